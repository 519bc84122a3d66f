// Turning a layer by whole degrees: right angles move pixels, the others go through the engine's transform.
#include "ops/geometry/geometry.h"
#include "ops/geometry/rearranging.h"
#include "platform/numbers.h"

#include <cmath>

using namespace ops;

namespace {

constexpr double kRadiansPerDegree = 0.017453292519943295;

// For 90, 180 and 270 degrees.
constexpr Rearrangement kTurns[] = {{true, true, false}, {false, true, true}, {true, false, true}};

// Fills in the new size as the other two ways do, so a caller can read it after a turn by 0 too.
OwnedLayer Unturned(ZelLayer* layer, RotateParams& params) {
    OwnedLayer copy = CopyOf(layer);
    DropTextContent(copy);
    params.newWidth = params.width;
    params.newHeight = params.height;
    return copy;
}

OwnedLayer RotateRightAngle(ZelLayer* layer, RotateParams& params, const Progress& progress) {
    // 90, 180 and 270 give 0, 1 and 2. An angle of 0 would give -1, so the caller has to sort it
    // out first.
    const Rearrangement how = kTurns[params.angle / 90 - 1];
    const SIZE picture{params.width, params.height};
    OwnedLayer result = Rearranged(layer, how, picture, progress, progress.Silent());
    if (params.useCentre) { // the centre goes back to where it was
        // A rectangle without size stands for the point. At 90 degrees in a 100 by 50 picture the
        // centre 30, 20 goes to 20, 70, and the layer then moves by 10, -50.
        const RECT centre = how.Apply(RectAt({params.centreX, params.centreY}, {0, 0}), picture);
        const RECT rect = RectOf(result);
        MoveLayer(result, int64_t{rect.left} + params.centreX - centre.left,
                  int64_t{rect.top} + params.centreY - centre.top);
    }
    params.newWidth = how.swapsAxes ? picture.cy : picture.cx;
    params.newHeight = how.swapsAxes ? picture.cx : picture.cy;
    return result;
}

OwnedLayer RotateByMatrix(ZelLayer* layer, RotateParams& params) {
    const double x = params.useCentre ? params.centreX : params.width / 2;
    const double y = params.useCentre ? params.centreY : params.height / 2;
    const double clockwise = (360 - params.angle) * kRadiansPerDegree;
    const double cos = std::cos(clockwise), sin = std::sin(clockwise);
    // The last three terms keep the centre in place: cos * x - sin * y + (1 - cos) * x + sin * y
    // is x again.
    const TransformMatrix matrix{
        {cos, sin, 0, -sin, cos, 0, (1 - cos) * x + sin * y, (1 - cos) * y - sin * x, 1}};

    const RECT picture{0, 0, params.width, params.height};
    RECT bounds;
    // The picture's bounds are turned, not the layer's, so layers of one picture shift alike.
    // Bounds that start at -20 move the layer 20 to the right.
    zopTransformRect(&bounds, &picture, matrix.m);
    Expect(!IsEmpty(bounds));

    OwnedLayer result = Made(zelCropTransform(layer, nullptr, &matrix, 1, 0));
    zelLayerRaster(result); // an outline that stays one cuts the same edges
    const RECT rect = RectOf(result);
    MoveLayer(result, int64_t{rect.left} - bounds.left, int64_t{rect.top} - bounds.top);
    params.newWidth = ToInt(double(bounds.right) - bounds.left);
    params.newHeight = ToInt(double(bounds.bottom) - bounds.top);
    return result;
}

} // namespace

ZelLayer* zopRotateLayer(ZelLayer* layer, RotateParams* params, FilterProgress* progress, int32_t*) {
    return Operation([&] {
        Require(params);
        // Brings the angle into 0 to 359 and leaves it in the record: -90 becomes 270 and 450
        // becomes 90.
        params->angle = (params->angle % 360 + 360) % 360;
        CheckLayer(layer);
        if (params->angle == 0)
            return Unturned(layer, *params);
        return params->angle % 90 == 0 ? RotateRightAngle(layer, *params, progress)
                                       : RotateByMatrix(layer, *params);
    });
}
