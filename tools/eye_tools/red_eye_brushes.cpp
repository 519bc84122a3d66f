// The two brushes that take the red out of what they pass.
#include "tools/brushes/stroke_tool.h"
#include "tools/eye_tools/eye_tools.h"

namespace tools::brushes {
namespace {

constexpr int32_t kSpacing = 1;

// The mean is rounded down and must be exceeded: red 100 with green and blue 200 fails, 200 with
// 60 and 40 passes.
bool IsReddish(const uint8_t* pixel) {
    return pixel[kRed] > (pixel[kGreen] + pixel[kBlue]) / 2;
}

// Green weighs double, so 200, 60, 40 gives 360 / 4 = 90. The sum is at most 4 x 255, so the
// result fits a byte. Where green and blue are higher than red, the value goes up.
uint8_t CorrectedRed(const uint8_t* pixel) {
    return static_cast<uint8_t>((pixel[kRed] + 2 * pixel[kGreen] + pixel[kBlue]) / 4);
}

// The code below addresses three colour bytes per pixel, so one layer of another depth is enough
// to rule painting out.
bool IsInColor(const Site& site) {
    return PropertyOf(site.picture, kPictureBitsPerPixel) == kPixel24 &&
           DepthOf(site.CurrentLayer()) == kPixel24 &&
           DepthOf(UppermostAt(site.picture, site.CurrentIndex()).In(site.picture)) == kPixel24;
}

// Elsewhere the stroke runs and paints nothing.
BrushSetup OnlyInColor(BrushSetup setup) {
    if (!IsInColor(setup.site))
        setup.tip = nullptr;
    return setup;
}

// ---- The plain brush

class RedEyeBrush : public StrokeMaskBrush {
public:
    explicit RedEyeBrush(const BrushSetup& setup) : StrokeMaskBrush(OnlyInColor(setup), {}) {}

private:
    // Coverage sets how far red moves towards its corrected value: at about half, 200 moves to
    // about 145 on its way to 90.
    void Paint(Patch& mask, LayerPatch& live) override {
        ForMasked(mask, mask.rect, [&](int32_t x, int32_t y, int32_t coverage) {
            if (uint8_t* pixel = live.pixels.At(x, y); IsReddish(pixel))
                pixel[kRed] = Mixed(pixel[kRed], CorrectedRed(pixel), coverage);
        });
    }
};

struct RedEyeBrushTool : StrokeTool<RedEyeBrushTool, kClassRedEyeBrushTool, RedEyeBrushParams,
                                    Manners{.cancel = Manners::kEndsStroke}> {
    Pressed Press(const Site& site, Dab) {
        return HasColorLayer(site) ? std::make_unique<RedEyeBrush>(SoftSetup(site, kSpacing)) : nullptr;
    }
};

// ---- The brush that leaves marks

class RedEyeMaskBrush : public StrokeMaskBrush {
public:
    RedEyeMaskBrush(const BrushSetup& setup, ObjectRef marks)
        : StrokeMaskBrush(OnlyInColor(setup), {.isAlwaysRecorded = false}), marks_(std::move(marks)) {}

private:
    // Coverage is ignored here, so a pixel at the faint rim is corrected and marked in full. The
    // marks layer was created with the rectangle of the current layer, which is why `mask.rect`
    // fits both. Reading the patch first preserves marks from earlier calls of the same stroke.
    void Paint(Patch& mask, LayerPatch& live) override {
        ZelLayer* recordLayer = Send(marks_, kLayerGetHandle);
        Patch marked = ReadPatch(recordLayer, mask.rect);
        ForMasked(mask, mask.rect, [&](int32_t x, int32_t y, int32_t) {
            if (uint8_t* pixel = live.pixels.At(x, y); IsReddish(pixel)) {
                pixel[kRed] = CorrectedRed(pixel);
                *marked.At(x, y) = kOpaque;
            }
        });
        if (!marked.IsBlank())
            marked.WriteTo(recordLayer);
    }

    const ObjectRef marks_; // layer element
};

// The layer that the element had ends, unless a picture holds it.
bool StartMarks(ZelObject element, const RECT& rect) {
    // The old handle has to be fetched before kLayerCreate replaces it, and is disposed of only
    // once the new layer exists.
    ZelLayer* old = Send(element, kLayerGetHandle);
    if (!Send(element, kLayerCreate, 0, &rect))
        return false;
    if (old && !PropertyOf(old, kLayerPicture))
        DisposeLayer(old);
    return Send(element, kLayerSetDepth, kPixel8);
}

// The two layers are laid corner on corner.
void CorrectMarked(ZelLayer* target, ZelLayer* marks) {
    const RECT whole = RectOf(target), from = RectOf(marks);
    ForCells(whole, kTileSize, whole, [&](const RECT& tile) {
        // With the target at (0, 0) and the marks at (100, 50), the tile at (0, 0) reads its marks
        // from (100, 50).
        Patch marked = ReadPatch(marks, Moved(tile, from.left - whole.left, from.top - whole.top));
        // A tile that lacks a block in the target is skipped whole, so its gaps are not filled by
        // the write below.
        if (marked.IsBlank() || !MissingBlocks(target, tile).empty())
            return;
        // Relabels the marks with target coordinates, so that one x and y serve both patches.
        marked.rect = tile;
        Patch pixels = ReadPatch(target, tile);
        ForMasked(marked, tile, [&](int32_t x, int32_t y, int32_t) {
            pixels.At(x, y)[kRed] = CorrectedRed(pixels.At(x, y));
        });
        pixels.WriteTo(target);
    });
}

bool ApplyMarks(const Site& site, const RedEyeMaskBrushParams* params) {
    ZelPicture* marks = Send(params ? params->marks : nullptr, kPictureGetHandle);
    if (!site || !marks || !IsInColor(site))
        return false;
    // Layers count from 1 until none is returned. Each layer corrects what the one before left: a
    // pixel of 200, 60, 40 marked in two of them goes to 90 and then to 62.
    for (int32_t index = 1; ZelLayer* layer = zelGetLayer(marks, index, nullptr); index++)
        if (PropertyOf(layer, kLayerVisible) && DepthOf(layer) == kPixel8) {
            CorrectMarked(site.CurrentLayer(), layer);
            Send(site.element, kPictureSetModified, 1);
        }
    return true;
}

struct RedEyeMaskBrushTool
    : StrokeTool<RedEyeMaskBrushTool, kClassRedEyeMaskBrushTool, RedEyeMaskBrushParams, Manners{}> {
    Word Answer(const Call& call) {
        if (call.message == kToolApply)
            return ApplyMarks(Site::OfTool(self), ParamsOf<RedEyeMaskBrushParams>(call));
        return StrokeTool::Answer(call);
    }

    void SetParams(RedEyeMaskBrushParams& given) {
        // Written into the caller's record, before the base class gets it.
        given.isAcknowledged = 1;
        StrokeTool::SetParams(given);
        mask = ObjectRef::Keep(given.mask);
    }

    Pressed Press(const Site& site, Dab) {
        // Each press begins with an empty marks layer. Without a mask element this fails and no
        // stroke starts.
        if (!StartMarks(mask, RectOf(site.CurrentLayer())))
            return nullptr;
        return std::make_unique<RedEyeMaskBrush>(SoftSetup(site, kSpacing), mask);
    }

    ObjectRef mask;
};

const ModuleClasses<RedEyeBrushTool, RedEyeMaskBrushTool> classes;

} // namespace
} // namespace tools::brushes
