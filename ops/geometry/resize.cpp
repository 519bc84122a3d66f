// Scaling a layer by two fractions, whole or in part.
#include "ops/geometry/resampling.h"
#include "platform/numbers.h"

using namespace ops;

namespace {

constexpr int32_t kPixelsPercent = 70; // of the progress, when there is a mask too

// Has to run before the record is used: a null record or a term of 0 or less is refused here, and
// the later divisions rely on that.
void CheckResize(ZelLayer* layer, const ResizeParams* scale) {
    Require(scale && scale->xNum > 0 && scale->xDen > 0 && scale->yNum > 0 && scale->yDen > 0);
    CheckLayer(layer);
}

bool KeepsSize(const ResizeParams& scale) {
    return scale.xNum == scale.xDen && scale.yNum == scale.yDen;
}

// The 64-bit value keeps the product of two 32-bit numbers from overflowing. -1 by 1/2 gives -1
// here and 0 in ScaledUp.
int32_t ScaledDown(int64_t value, int32_t numerator, int32_t denominator) {
    return ToInt(DivideDown(value * numerator, denominator));
}

int32_t ScaledUp(int64_t value, int32_t numerator, int32_t denominator) {
    return ToInt(DivideUp(value * numerator, denominator));
}

// A side that would round to 0 stays one pixel long, as 1 by 1/3 does.
RECT ScaledBounds(ZelLayer* layer, const ResizeParams& scale) {
    const RECT bounds = BoundsOf(layer);
    return {0, 0, std::max(ScaledDown(bounds.right, scale.xNum, scale.xDen), 1),
            std::max(ScaledDown(bounds.bottom, scale.yNum, scale.yDen), 1)};
}

// Unscaled or by the nearest pixel.
OwnedLayer PickedPart(ZelLayer* layer, const CropResizeParams& params, const Progress& progress) {
    const Progress first = MaskOf(layer) ? progress.Share(0, kPixelsPercent, 100) : progress;
    const RECT place = RectOf(layer);
    // The rectangle has two meanings. When scaling, it is in the picture's scaled coordinates, so
    // the layer's place goes along; unscaled, it is in layer coordinates.
    if (!KeepsSize(params.resize))
        return NearestResize(layer, {place.left, place.top}, params.rect, params.resize, first);
    const OwnedLayer coverage = CoverageOf(layer);
    OwnedLayer result = CropCopy(layer, params.rect, first);
    if (coverage)
        AttachMask(result, CropCopy(coverage, params.rect, progress.Share(kPixelsPercent, 100, 100)));
    return result;
}

} // namespace

ZelLayer* zopResize(ZelLayer* layer, const ResizeParams* params, FilterProgress* progress, int32_t* error) {
    return Operation(error, Stores::kRefusals, [&] {
        CheckResize(layer, params);
        const ResizeParams scale = *params;
        if (KeepsSize(scale))
            return CopyOf(layer);
        const RECT place = RectOf(layer);
        // A mode that is neither linear nor by area, even an unknown one, takes the nearest pixel.
        const auto resize =
            scale.mode == kResizeLinear || scale.mode == kResizeByArea ? EngineResize : NearestResize;
        OwnedLayer result = resize(layer, {0, 0}, ScaledBounds(layer, scale), scale, progress);
        // The pixels were scaled from the layer's own corner, so its place is scaled apart: left
        // -7 by 5/2 becomes -18.
        MoveLayer(result, ScaledDown(place.left, scale.xNum, scale.xDen),
                  ScaledDown(place.top, scale.yNum, scale.yDen));
        return result;
    });
}

ZelLayer* zopCropResizeLayer(ZelLayer* layer, const CropResizeParams* params, FilterProgress* progress,
                             int32_t* error) {
    // Worked out before the checks, since it chooses what Operation stores; hence its own test for
    // null.
    const bool picks = params && (KeepsSize(params->resize) || params->resize.mode == kResizeNearest);
    return Operation(error, picks ? Stores::kFailures : Stores::kRefusals, [&] {
        CheckResize(layer, params ? &params->resize : nullptr);
        if (picks)
            return PickedPart(layer, *params, progress);
        const ResizeParams& scale = params->resize;
        Expect(scale.mode == kResizeLinear);
        const RECT place = RectOf(layer);
        // Rounded up, unlike the place in zopResize: left 31 by 1/2 is 16 here and 15 there.
        const POINT corner{ScaledUp(place.left, scale.xNum, scale.xDen),
                           ScaledUp(place.top, scale.yNum, scale.yDen)};
        return EngineResize(layer, corner, params->rect, scale, progress);
    });
}

ZelLayer* zopCropResizeLayerEx(ZelLayer* layer, const CropResizeParams* params, FilterProgress* progress,
                               int32_t* error) {
    return Operation(error, Stores::kRefusals, [&] {
        CheckResize(layer, params ? &params->resize : nullptr);
        const auto& [rect, scale] = *params;
        // This cut brings no mask, and the caller's progress is not used for it.
        if (KeepsSize(scale))
            return CropCopy(layer, rect, {});
        const RECT bounds = ScaledBounds(layer, scale);
        // A rectangle that reaches outside the scaled layer fails here, such as a right edge of
        // 110 for a scaled width of 80.
        Expect(rect.left >= 0 && rect.top >= 0 && rect.right <= bounds.right && rect.bottom <= bounds.bottom);
        // By area means the nearest pixel here, not the engine as in zopResize.
        const auto resize = scale.mode == kResizeLinear ? EngineResize : NearestResize;
        return resize(layer, {0, 0}, rect, scale, progress);
    });
}

// Rounds outwards, so the result covers the scaled rectangle. The four values are worked out
// before the assignment, so `out` may be the same as `in`. A null or a denominator of 0 or less
// leaves `out` untouched.
void zopCalcResizeRect(RECT* out, const RECT* in, const ZoomFactor* scaleX, const ZoomFactor* scaleY) {
    if (!out || !in || !scaleX || !scaleY || scaleX->denominator <= 0 || scaleY->denominator <= 0)
        return;
    *out = {ScaledDown(in->left, scaleX->numerator, scaleX->denominator),
            ScaledDown(in->top, scaleY->numerator, scaleY->denominator),
            ScaledUp(in->right, scaleX->numerator, scaleX->denominator),
            ScaledUp(in->bottom, scaleY->numerator, scaleY->denominator)};
}
