/*
 * Paints a stroke with pixels taken from another place, a fixed offset away. For each masked
 * rectangle the source is read at the shifted position, brought to the depth of the painted layer
 * and blended with it. Healing paints in the same way and also records coverage as it goes. When
 * the stroke ends it lays the source over the painted area, lets the solver fit it to its
 * surroundings, and mixes the result with the original by that coverage.
 */
#include "tools/brushes/clone_brushes.h"

#include "platform/errors.h"
#include "tools/brushes/healing_solver.h"

namespace tools::brushes {
namespace {

ZelLayer* LayerOf(const CloneSource& source) {
    ZelPicture* picture = Send(source.picture, kPictureGetHandle);
    return UppermostAt(picture, source.layerIndex).In(picture);
}

// It shares the pixels of the picture. A plain copy would lack the floating layer.
ObjectRef SnapshotOf(const Site& site) {
    ObjectRef copy = ObjectRef::Take(Zel0CopyObject(site.element));
    const int32_t index = zelFindLayerWithFloat(site.picture);
    // The clone of the float is released to this carrier; a copy without a layer at that index
    // stays as it was.
    if (ZelLayer* carrier = zelGetLayer(Send(copy, kPictureGetHandle), index, nullptr))
        zelLayerAttachFloat(carrier, CloneWholeLayer(LayerPlace{index, true}.In(site.picture)).release());
    return copy;
}

// Between grey and colour. Other depths give nothing to paint with.
void Convert(LayerPatch& patch, int32_t channels) {
    const Patch& from = patch.pixels;
    if (from.channels == channels)
        return;
    Patch to(from.rect, channels);
    for (size_t i = 0; i < patch.alpha.bytes.size(); i++) {
        const uint8_t* pixel = &from.bytes[i * from.channels];
        // The weights of the colour case add up to 256, so white stays 255, and pure red gives 76
        // * 255 >> 8 = 75.
        if (from.channels == 1)
            std::fill_n(&to.bytes[i * channels], channels, *pixel);
        else if (from.channels == kColorChannels)
            to.bytes[i] =
                static_cast<uint8_t>((151 * pixel[kGreen] + 76 * pixel[kRed] + 29 * pixel[kBlue]) >> 8);
        else
            patch.alpha.bytes[i] = 0;
    }
    // from refers to patch.pixels, so the move has to wait until the loop has read it all.
    patch.pixels = std::move(to);
}

} // namespace

// ---- Cloning

CloneBrush::CloneBrush(const BrushSetup& setup, const CloneSource& source, int32_t opacity, StrokeNeeds needs)
    : StrokeMaskBrush(setup, needs), source_(source), isOwnLayer_(LayerOf(source) == context.Layer()),
      opacity_(opacity) {
    // Only what is sampled gets merged, so the picture that is being painted must hold still.
    if (source.isMerged && source.picture.Get() == setup.site.element)
        source_.picture = SnapshotOf(setup.site);
    if (!source.isMerged && HasOutlineMask(LayerOf(source)))
        readable_ = CloneWithPixelMask(LayerOf(source));
}

LayerPatch CloneBrush::ReadSource(const RECT& rect) const {
    // Tested first because it also serves the stroke's own layer when that has an outline mask.
    if (readable_)
        return ReadLayerPatch(readable_, rect);
    if (!source_.isMerged)
        return isOwnLayer_ ? context.Original(rect) : ReadLayerPatch(LayerOf(source_), rect);
    ZelPicture* picture = Send(source_.picture, kPictureGetHandle);
    const RECT area = Intersect(rect, RectAt({}, PictureSize(picture)));
    const LooseLayer merged(zelMergeLayers(picture, 1, 1, nullptr, &area, 0, nullptr));
    return ReadLayerPatch(merged, rect);
}

LayerPatch CloneBrush::SourceFor(const RECT& rect) const {
    // With an offset of (100, 10), destination column 150 is read from source column 50; the next
    // line gives the rectangles the destination's place again without moving a byte.
    LayerPatch patch = ReadSource(Moved(rect, -source_.offset.x, -source_.offset.y));
    patch.pixels.rect = patch.alpha.rect = rect;
    Convert(patch, DepthOf(context.Layer()) / kPixel8);
    return patch;
}

void CloneBrush::Paint(Patch& mask, LayerPatch& live) {
    ScaleMask(mask, opacity_);
    CloneKernel(mask, live, context.Original(mask.rect), SourceFor(mask.rect), opacity_,
                context.IsCoverageLocked());
}

// ---- Healing

HealingBrush::HealingBrush(const BrushSetup& setup, const CloneSource& source)
    : CloneBrush(setup, source, kOpaque, {}), coverage_(NewLayer(context.Reach(), kPixel8)) {}

void HealingBrush::Paint(Patch& mask, LayerPatch& live) {
    CloneBrush::Paint(mask, live);
    Patch most = ReadPatch(coverage_, mask.rect);
    // Overlapping dabs do not add up: a pixel given 100 and then 60 keeps 100.
    std::ranges::transform(most.bytes, mask.bytes, most.bytes.begin(), std::ranges::max);
    most.WriteTo(coverage_);
    painted_ = Unite(painted_, mask.rect);
}

void HealingBrush::EndStroke() {
    // Comes first, since it may still put down waiting dabs, which coverage_ and painted_ must
    // include.
    CloneBrush::EndStroke();
    const HostProgress progress(context.Control());
    progress.Report(0);
    if (!IsEmpty(painted_) && context.IsIntact())
        AnswerOr(false, [&] { return Heal(), true; });
    progress.Report(HostProgress::kAll);
    Send(context.Control(), kImageControlRedraw);
}

void HealingBrush::Heal() {
    const RECT box = Intersect(Inflated(painted_, kHealingMargin, kHealingMargin), context.Reach());
    const Patch coverage = ReadPatch(coverage_, box);
    std::vector<RECT> parts; // of the box: those with paint on them
    Patch healed = ReadPatch(context.Layer(), box);
    ForCells(context.Reach(), kTileSize, painted_, [&](const RECT& tile) {
        const RECT part = Intersect(tile, painted_);
        if (ReadPatch(coverage_, part).IsBlank())
            return;
        parts.push_back(part);
        const Patch source = SourceFor(part).pixels;
        ForMasked(coverage, part, [&](int32_t x, int32_t y, int32_t) {
            // Full source pixels even where the coverage is weak; the share is applied only once,
            // in the last loop.
            std::copy_n(source.At(x, y), healed.channels, healed.At(x, y));
        });
    });

    SolveHealing(coverage, healed);

    for (const RECT& part : parts) {
        // The original and not the live layer, whose plain clone would otherwise show through at
        // soft edges.
        const Patch base = context.Original(part).pixels;
        context.Change(part, [&](LayerPatch& live) {
            ForMasked(coverage, part, [&](int32_t x, int32_t y, int32_t share) {
                for (int32_t c = 0; c < healed.channels; c++)
                    live.pixels.At(x, y)[c] =
                        static_cast<uint8_t>(ProductTable(healed.At(x, y)[c], share) +
                                             InverseProductTable(base.At(x, y)[c], share));
            });
        });
    }
}

} // namespace tools::brushes
