#include "raw/core/local/local_stage.h"

#include "raw/core/color/sdk_tables.h"
#include "raw/core/local/brush_mask.h"
#include "raw/core/local/effects.h"

namespace raw {
namespace {

constexpr int32_t kSamplesPerLevel = 64;
constexpr int32_t kOpacity = 3; // in an overlay colour

uint16_t Mixed(int32_t old, int32_t other, int32_t share) {
    return static_cast<uint16_t>((old * (256 - share) + other * share) >> 8);
}

uint16_t BlendPlainly(int32_t old, int32_t adjusted, int32_t share, int32_t) {
    return Mixed(old, adjusted, share);
}

// The image in work, and how an effect is put onto a part of it.
class LocalPass {
public:
    LocalPass(RawImageInfo& info, ParamRecord& record)
        : info_(info), record_(record), view_(PlacementInWork(record)) {
        const PixelBlock image = ImageInWork(record);
        image_ = image.View();
    }

    int32_t Shift() const { return view_.shift; }

    template <typename Effect, typename Blend>
    int32_t Paint(const LocalAdjust& adjustment, Effect effect, Blend blend) const {
        StrokeMask mask;
        if (const int32_t status = BuildLocalMask(info_, record_, adjustment, view_, mask))
            return status;
        Apply(mask.bounds, mask, 0, effect, blend);
        return kIspOk;
    }

    template <typename Effect>
    void Graduate(const GraduatedAdjust& filter, Effect effect) const {
        for (const StrokeMask& mask : filter.tables.masks)
            Apply(mask.bounds.Halved(view_.shift).Within(view_.rect), mask, view_.shift, effect,
                  BlendPlainly);
    }

private:
    // effect(copy of the rectangle), then blend(old, adjusted, share, channel) wherever the mask is not 0.
    template <typename Effect, typename Blend>
    void Apply(Rect rect, const StrokeMask& mask, int32_t maskShift, Effect effect, Blend blend) const {
        if (rect.IsEmpty())
            return;
        const Pixels part{image_.At(rect.left - view_.rect.left, rect.top - view_.rect.top), rect.Width(),
                          rect.Height(), image_.step, image_.rowSamples};
        const auto samples = std::make_unique_for_overwrite<uint16_t[]>(part.Count() * kSamplesPerPixel);
        const Pixels copy{samples.get(), part.width, part.height};
        for (int32_t y = 0; y < part.height; ++y)
            std::copy_n(part.At(0, y), copy.rowSamples, copy.At(0, y));
        effect(copy);
        RunKernel(part.Extent(), [&](int32_t x, int32_t y) {
            const int32_t share = mask.At((rect.left + x) << maskShift, (rect.top + y) << maskShift);
            if (share == 0)
                return;
            uint16_t* pixel = part.At(x, y);
            for (int32_t channel = 0; channel < kSamplesPerPixel; ++channel)
                pixel[channel] = blend(pixel[channel], copy.At(x, y)[channel], share, channel);
        });
    }

    RawImageInfo& info_;
    ParamRecord& record_;
    ViewPlacement view_;
    Pixels image_;
};

int32_t ApplyExposures(const LocalPass& pass, const RecordEdits& edits) {
    const auto exposureOf = [](const auto& adjustment) {
        return [&adjustment](Pixels image) {
            ApplyLocalExposure(image, LocalEffects(adjustment.values), adjustment.tables);
        };
    };
    // A brush's soft edge is even to the eye, not in linear light.
    const auto blendEncoded = [&sdk = Sdk()](int32_t old, int32_t adjusted, int32_t share, int32_t) {
        const auto encoded = [&](int32_t sample) { return sdk.srgbEncode14[ClampSample(sample)]; };
        return sdk.srgbDecode16[((256 - share) * encoded(old) + share * encoded(adjusted)) >> 6];
    };
    for (const LocalAdjust& brush : edits.localAdjusts)
        if (!brush.tables.exposure.empty())
            if (const int32_t status = pass.Paint(brush, exposureOf(brush), blendEncoded))
                return status;
    for (const GraduatedAdjust& filter : edits.graduatedAdjusts)
        if (!filter.tables.exposure.empty())
            pass.Graduate(filter, exposureOf(filter));
    return kIspOk;
}

int32_t ApplyEffects(const LocalPass& pass, const RecordEdits& edits, bool showsMasks) {
    const auto effectsOf = [&pass](const auto& adjustment) {
        return [&adjustment, shift = pass.Shift()](Pixels image) {
            ApplyLocalEffects(image, LocalEffects(adjustment.values), adjustment.tables, shift);
        };
    };
    for (const LocalAdjust& brush : edits.localAdjusts) {
        const uint8_t* tint = brush.values.overlayColor;
        const int32_t opacity = showsMasks && brush.values.showMask ? tint[kOpacity] : 0;
        const auto blend = [=](int32_t old, int32_t adjusted, int32_t share, int32_t channel) {
            return Mixed(Mixed(old, adjusted, share), tint[channel] * kSamplesPerLevel, share * opacity >> 8);
        };
        if (opacity > 0 || HasLocalEffects(LocalEffects(brush.values), brush.tables))
            if (const int32_t status = pass.Paint(brush, effectsOf(brush), blend))
                return status;
    }
    for (const GraduatedAdjust& filter : edits.graduatedAdjusts)
        if (HasLocalEffects(LocalEffects(filter.values), filter.tables))
            pass.Graduate(filter, effectsOf(filter));
    return kIspOk;
}

} // namespace

int32_t LocalExposureStage(RawImageInfo& info, ParamRecord& record) {
    return CatchingOutOfMemory([&] { return ApplyExposures({info, record}, *record.edits); });
}

int32_t LocalAdjustStage(RawImageInfo& info, ParamRecord& record) {
    const bool showsMasks = !record.previewMode && !record.convertActive;
    return CatchingOutOfMemory([&] { return ApplyEffects({info, record}, *record.edits, showsMasks); });
}

int32_t LocalAdjustReach(const ParamRecord& record) {
    int32_t reach = 0;
    for (const LocalAdjust& brush : record.edits->localAdjusts)
        reach += LocalEffects(brush.values).Reach(record.viewShift);
    for (const GraduatedAdjust& filter : record.edits->graduatedAdjusts)
        reach += LocalEffects(filter.values).Reach(record.viewShift);
    return reach;
}

} // namespace raw
