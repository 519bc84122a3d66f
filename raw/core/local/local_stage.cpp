/*
 * Puts brush adjustments and graduated filters onto an image in place, in one pass for exposure
 * and one for the other effects. Each adjustment is wrapped as an Effect; LocalPass finds its
 * mask, runs the effect on a copy without padding, and blends the copy into the image by the
 * mask's shares. Adjustments follow one another, brushes before filters, so a later one works on
 * what the earlier ones left. That is why LocalAdjustReach adds their reaches up.
 */
#include "raw/core/local/local_stage.h"

#include "raw/core/color/sdk_tables.h"
#include "raw/core/local/brush_mask.h"
#include "raw/core/local/effects.h"
#include "raw/core/local/masks.h"
#include "raw/stages/machine.h"

namespace raw {
namespace {

// Brings the 8-bit levels of an overlay colour to the scale of the samples: 255 becomes 16320.
constexpr int32_t kSamplesPerLevel = 64;
constexpr int32_t kOpacity = 3; // in an overlay colour

// The share counts in 256ths: 1000 and 2000 with a share of 128 give 1500, and a share of 0 gives
// back the old value.
uint16_t Mixed(int32_t old, int32_t other, int32_t share) {
    return static_cast<uint16_t>((old * (256 - share) + other * share) >> 8);
}

// What changes the pixels of an image without padding, and how far around each it reads.
struct Effect {
    std::function<void(Pixels)> change;
    int32_t reach;
};

// Without padding.
Buffer<uint16_t> CopyOf(Pixels part) {
    Buffer<uint16_t> samples = kProcessor.Allocate<uint16_t>(part.Count() * kSamplesPerPixel);
    const Pixels copy{samples.data(), part.width, part.height};
    // Goes row by row because the rows of the part may lie further apart than its width.
    ForEachRow(part.height, [&](int32_t y) { std::copy_n(part.At(0, y), copy.rowSamples, copy.At(0, y)); });
    return samples;
}

template <typename Blend>
VECTOR_CODE void BlendRow(uint16_t* __restrict pixel, const uint16_t* __restrict adjusted,
                          std::span<const uint8_t> shares, Blend blend) {
    for (const int32_t share : shares) {
        // A share of 0 leaves the pixel exactly as it was, without calling the blend.
        for (int32_t channel = 0; channel < kSamplesPerPixel && share != 0; ++channel)
            pixel[channel] = blend(pixel[channel], adjusted[channel], share, channel);
        pixel += kSamplesPerPixel;
        adjusted += kSamplesPerPixel;
    }
}

// The image in work, and how an effect is put onto a part of it.
class LocalPass {
public:
    LocalPass(RawImageInfo& info, const RecordValues& record, PixelBlock image)
        : info_(info), record_(record), view_(PlacementOf(record, image)), image_(image.View()) {}

    int32_t Shift() const { return view_.shift; }

    template <typename Blend>
    void Paint(const LocalAdjust& adjustment, const Effect& effect, Blend blend) const {
        StrokeMask mask;
        BuildLocalMask(info_, record_, adjustment, view_, mask);
        // The row has the width of the mask's box, because Apply gets that box as its rectangle.
        // An empty mask has no row to point at, but Apply returns before asking for one.
        const auto maskRow = [&](int32_t y, std::span<uint8_t> shares) {
            std::copy_n(&mask.At(mask.bounds.left, y), shares.size(), shares.begin());
        };
        Apply(mask.bounds, maskRow, effect, blend);
    }

    void Graduate(const GraduatedAdjust& filter, const Effect& effect) const {
        // A filter without a line has no mask and changes nothing.
        if (!filter.line)
            return;
        // A gradient has no box of its own, so it covers as much of the picture as the view shows.
        const Rect rect = SizeOf(info_).Whole().Halved(view_.shift).Within(view_.rect);
        const auto maskRow = [&](int32_t y, std::span<uint8_t> shares) {
            BuildGraduatedMaskRow(*filter.line, rect.left, y, view_.shift, shares);
        };
        Apply(rect, maskRow, effect, [](int32_t old, int32_t adjusted, int32_t share, int32_t) {
            return Mixed(old, adjusted, share);
        });
    }

private:
    // Changes a copy of the rectangle, then blend(old, adjusted, share, channel) wherever the mask is not 0.
    // An effect without reach gets one row at a time, which stays in the cache.
    template <typename MaskRow, typename Blend>
    void Apply(Rect rect, MaskRow maskRow, const Effect& effect, Blend blend) const {
        if (rect.IsEmpty())
            return;
        // The image starts at the corner of the view's rectangle, so that corner is subtracted.
        // The step and row length stay those of the image, as the part is only a window into it.
        const Pixels part{image_.At(rect.left - view_.rect.left, rect.top - view_.rect.top), rect.Width(),
                          rect.Height(), image_.step, image_.rowSamples};
        const auto changed = [&](Pixels pixels) {
            Buffer<uint16_t> copy = CopyOf(pixels);
            effect.change(Pixels{copy.data(), pixels.width, pixels.height});
            return copy;
        };
        // An effect that reads neighbours needs the rows around it, so the whole rectangle is
        // copied and changed before the first row is blended. Otherwise it would read pixels that
        // are already blended.
        const Buffer<uint16_t> whole = effect.reach > 0 ? changed(part) : Buffer<uint16_t>();
        ForEachRow(part.height, [&](int32_t y) {
            std::vector<uint8_t> shares(part.width);
            maskRow(rect.top + y, shares);
            // Rows the mask does not touch are spared the copy and the effect. The rectangle is
            // not empty here, so there is a largest share to find.
            if (std::ranges::max(shares) == 0)
                return;
            const Buffer<uint16_t> row = whole ? Buffer<uint16_t>() : changed({part.At(0, y), part.width, 1});
            BlendRow(part.At(0, y), whole ? &whole[size_t(y) * part.width * kSamplesPerPixel] : row.data(),
                     shares, blend);
        });
    }

    RawImageInfo& info_;
    const RecordValues& record_;
    ViewPlacement view_;
    Pixels image_;
};

void ApplyExposures(const LocalPass& pass, const RecordEdits& edits) {
    const auto exposureOf = [](const auto& adjustment) {
        // Refers to the adjustment instead of copying it, so the effect must not outlive the
        // edits. It is used up within one Paint or Graduate.
        const auto change = [&adjustment](Pixels image) {
            ApplyLocalExposure(image, LocalEffects(adjustment.values), adjustment.tables);
        };
        return Effect{change, 0};
    };
    // A brush's soft edge is even to the eye, not in linear light.
    const auto blendEncoded = [&sdk = Sdk()](int32_t old, int32_t adjusted, int32_t share, int32_t) {
        const auto encoded = [&](int32_t sample) { return sdk.srgbEncode14[ClampSample(sample)]; };
        // The shares add up to 256, and the shift by 6 takes out only 64 of that, so the index is
        // on four times the scale of the encoded values. Two codes of 1000 give 4000 for any
        // share.
        return sdk.srgbDecode16[((256 - share) * encoded(old) + share * encoded(adjusted)) >> 6];
    };
    for (const LocalAdjust& brush : edits.localAdjusts)
        if (!brush.tables.exposure.empty())
            pass.Paint(brush, exposureOf(brush), blendEncoded);
    for (const GraduatedAdjust& filter : edits.graduatedAdjusts)
        if (!filter.tables.exposure.empty())
            pass.Graduate(filter, exposureOf(filter));
}

void ApplyEffects(const LocalPass& pass, const RecordEdits& edits, bool showsMasks) {
    const auto effectsOf = [&pass](const auto& adjustment) {
        const LocalEffects effects(adjustment.values);
        // The effects are copied into the closure because they are local here, while the
        // adjustment belongs to the edits and is only referred to.
        const auto change = [&adjustment, effects, shift = pass.Shift()](Pixels image) {
            ApplyLocalEffects(image, effects, adjustment.tables, shift);
        };
        return Effect{change, effects.Reach(pass.Shift())};
    };
    for (const LocalAdjust& brush : edits.localAdjusts) {
        const uint8_t* tint = brush.values.overlayColor;
        const int32_t opacity = showsMasks && brush.values.showMask ? tint[kOpacity] : 0;
        const auto blend = [=](int32_t old, int32_t adjusted, int32_t share, int32_t channel) {
            // The effect is mixed in first and the tint laid over the result. The tint's share is
            // the mask's share times the opacity: 255 with an opacity of 128 gives 127. With an
            // opacity of 0 the outer mix changes nothing.
            return Mixed(Mixed(old, adjusted, share), tint[channel] * kSamplesPerLevel, share * opacity >> 8);
        };
        // A brush without effects is still painted if its mask is to be seen; the copy then stays
        // unchanged and only the tint shows.
        if (opacity > 0 || HasLocalEffects(LocalEffects(brush.values), brush.tables))
            pass.Paint(brush, effectsOf(brush), blend);
    }
    for (const GraduatedAdjust& filter : edits.graduatedAdjusts)
        if (HasLocalEffects(LocalEffects(filter.values), filter.tables))
            pass.Graduate(filter, effectsOf(filter));
}

} // namespace

void LocalExposureStage(RawImageInfo& info, const RecordValues& record, const RecordEdits& edits,
                        PixelBlock image) {
    ApplyExposures({info, record, image}, edits);
}

void LocalAdjustStage(RawImageInfo& info, const RecordValues& record, const RecordEdits& edits,
                      PixelBlock image) {
    // The tint is a help for editing, so it is kept out of previews and conversions.
    const bool showsMasks = !record.previewMode && !record.convertActive;
    ApplyEffects({info, record, image}, edits, showsMasks);
}

int32_t LocalAdjustReach(const RecordEdits& edits, int32_t viewShift) {
    // Exposure adds nothing to the sum, as it reads no neighbours.
    int32_t reach = 0;
    for (const LocalAdjust& brush : edits.localAdjusts)
        reach += LocalEffects(brush.values).Reach(viewShift);
    for (const GraduatedAdjust& filter : edits.graduatedAdjusts)
        reach += LocalEffects(filter.values).Reach(viewShift);
    return reach;
}

} // namespace raw
