// The tools that rework what is there: lighten and darken, erase, blur and sharpen, smudge.
#include "tools/brushes/stroke_tool.h"

namespace tools::brushes {
namespace {

// Cancel keeps its default here, so a cancel message leaves the stroke running.
constexpr Manners kAnswersUpWithZero = {.answerToUp = 0};

// Within 100 either way.
int32_t SignedPercent(int32_t percent, bool isNegated) {
    // Clamped before the sign is turned, so -150 with isNegated becomes 100.
    return std::clamp(percent, -kPercent, kPercent) * (isNegated ? -1 : 1);
}

// ---- Lighten and darken

class ColorBlendBrush : public StrokeMaskBrush {
public:
    // Turns percent into levels of at most 128 either way, rounded by adding half of the divisor:
    // 50 gives (6400 + 50) / 100 = 64. The product is formed in 64 bits, so a strength far out of
    // range is clamped and cannot overflow first.
    ColorBlendBrush(const BrushSetup& setup, int64_t percent)
        : StrokeMaskBrush(setup, {.growsLayer = true}),
          levels_(static_cast<int32_t>(
              std::clamp((percent * kMostLevels + kPercent / 2) / kPercent, -kMostLevels, kMostLevels))) {}

private:
    static constexpr int64_t kMostLevels = 128;

    // The kernel gets the live pixels together with the original ones of the same rectangle, and
    // the sign of levels_ tells it whether to lighten or darken.
    void Paint(Patch& mask, LayerPatch& live) override {
        ColorKernel(mask, live.pixels, context.Original(mask.rect).pixels, levels_);
    }

    const int32_t levels_;
};

struct ColorBrushTool : StrokeTool<ColorBrushTool, kClassColorBrushTool, ColorBrushParams,
                                   Manners{.cancel = Manners::kEndsStroke, .answerToUp = 0}> {
    Pressed Press(const Site& site, Dab) {
        if (!site.CanPaintOn(site.CurrentLayer()))
            return nullptr;
        // Held in 64 bits so that even the lowest 32-bit value can be negated.
        const int64_t strength = params.strength;
        return std::make_unique<ColorBlendBrush>(SoftSetup(site, params.spacing),
                                                 params.lightens ? strength : -strength);
    }
};

// ---- Erase

class EraserBrush : public StrokeMaskBrush {
public:
    EraserBrush(const BrushSetup& setup, COLORREF color, int32_t opacity)
        : StrokeMaskBrush(setup, {.needsMask = true}), color_(color), opacity_(opacity) {}

private:
    // Erasing has two meanings. While coverage may change, the stroke is painted into the alpha
    // and the colours stay. When coverage is locked, the alpha stays and the stroke paints the
    // eraser's colour over the pixels instead.
    void Paint(Patch& mask, LayerPatch& live) override {
        const LayerPatch saved = context.Original(mask.rect);
        if (!context.IsCoverageLocked())
            return PaintOpaqueKernel(mask, live.alpha, saved.alpha, Ink{}, opacity_);
        Ink ink = InkOf(color_, kColorChannels);
        // A layer of one channel has room for one level only, so the red part of the colour stands
        // for all: 0x808080 paints 0x80.
        if (live.pixels.channels == 1)
            ink = {ink[kRed]};
        PaintOpaqueKernel(mask, live.pixels, saved.pixels, ink, opacity_);
    }

    const COLORREF color_;
    const int32_t opacity_;
};

struct EraserTool
    : StrokeTool<EraserTool, kClassEraserTool, EraserParams, Manners{.cancel = Manners::kEndsStroke}> {
    Pressed Press(const Site& site, Dab) {
        if (!site.CanPaintOn(site.CurrentLayer()))
            return nullptr;
        // The peak shapes the tip itself, while the opacity goes separately to the kernel as a
        // level.
        return std::make_unique<EraserBrush>(SoftSetup(site, params.spacing, params.peak), params.color,
                                             LevelOfPercent(params.opacity));
    }
};

// ---- Blur and sharpen

class BlurBrush : public StrokeMaskBrush {
public:
    BlurBrush(const BrushSetup& setup, int32_t strength) : StrokeMaskBrush(setup, {}), strength_(strength) {}

private:
    void Paint(Patch& mask, LayerPatch& live) override {
        // One pixel more on each side gives the kernel neighbours for the pixels at the rim: a
        // mask from 10 to 20 reads 9 to 21. Where that passes the reach of the stroke, the nearest
        // pixels inside are repeated, so that the zeros of an empty patch do not bleed into the
        // edge.
        Patch saved = context.Original(Inflated(mask.rect, 1, 1)).pixels;
        saved.RepeatEdgesOf(context.Reach());
        BlurKernel(mask, live.pixels, saved, strength_);
    }

    const int32_t strength_;
};

struct BlurBrushTool : StrokeTool<BlurBrushTool, kClassBlurBrushTool, BlurBrushParams, kAnswersUpWithZero> {
    Pressed Press(const Site& site, Dab) {
        if (!site.CanPaintOn(site.CurrentLayer()))
            return nullptr;
        // The sign chooses between blurring and sharpening: 30 with `sharpens` set arrives as -30.
        return std::make_unique<BlurBrush>(SoftSetup(site, params.spacing),
                                           SignedPercent(params.strength, params.sharpens));
    }
};

// ---- Smudge

// Picks up the pixels where it first meets the layer, and drags them along dab by dab.
class SmudgeBrush : public BrushBase {
public:
    SmudgeBrush(const BrushSetup& setup, int32_t strength) : BrushBase(setup, {}), strength_(strength) {}

    // The stamp is taken before the base class gets the point, because a dab rendered without one
    // does nothing.
    void BeginStroke(Dab point) override {
        GrabStamp(point.at);
        BrushBase::BeginStroke(point);
    }

    // A stroke that began outside the reach has no stamp yet. Each further point tries again until
    // one touches it, and that stamp then stays for the rest of the stroke.
    void AddPoint(Dab point) override {
        if (!stamp_)
            GrabStamp(point.at);
        BrushBase::AddPoint(point);
    }

private:
    void GrabStamp(POINT at) {
        const RECT square = DabRect(*tip, at);
        // RepeatEdgesOf needs rectangles that meet, so a square wholly outside leaves stamp_
        // empty.
        if (IsEmpty(Intersect(square, context.Reach())))
            return;
        stamp_ = context.Original(square);
        stamp_->pixels.RepeatEdgesOf(context.Reach());
        stamp_->alpha.RepeatEdgesOf(context.Reach());
    }

    // Dabs are handled one by one and in order, since each changes the pixels that an overlapping
    // next one meets.
    void Render(const std::vector<Dab>& pending) override {
        for (const Dab& dab : pending)
            Smudge(DabRect(*tip, dab.at));
    }

    void Smudge(const RECT& place) {
        const RECT inside = Intersect(place, context.Reach());
        if (!stamp_ || IsEmpty(inside))
            return;
        // A copy, because the tip is shared with the tool and cutting to the selection changes the
        // mask.
        Patch mask = *tip;
        // Only the rectangles move; the bytes stay, and so the picked-up pixels travel to the new
        // dab. This holds because the stamp and every place are squares of the same tip, and so of
        // one size.
        mask.rect = stamp_->pixels.rect = stamp_->alpha.rect = place;
        context.CutToSelection(mask);
        if (mask.IsBlank())
            return;
        context.Change(inside, [&](LayerPatch& live) {
            StampKernel(mask, live.pixels, stamp_->pixels, strength_, context.IsCoverageLocked());
            StampKernel(mask, live.alpha, stamp_->alpha, strength_, context.IsCoverageLocked());
        });
    }

    const int32_t strength_;
    std::optional<LayerPatch> stamp_;
};

struct SmudgeTool : StrokeTool<SmudgeTool, kClassSmudgeTool, SmudgeParams, kAnswersUpWithZero> {
    // Press keeps the strength from 1 to this: 0 becomes 1 and 100 becomes 80.
    static constexpr int32_t kMostStrength = 80;

    Pressed Press(const Site& site, Dab) {
        if (!site.CanPaintOn(site.CurrentLayer()))
            return nullptr;
        return std::make_unique<SmudgeBrush>(SoftSetup(site, params.spacing),
                                             std::clamp(params.strength, 1, kMostStrength));
    }
};

const ModuleClasses<ColorBrushTool, EraserTool, BlurBrushTool, SmudgeTool> classes;

} // namespace
} // namespace tools::brushes
