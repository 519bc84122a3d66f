// Layers and rectangles through a matrix.
#include "ops/frame/matrix.h"
#include "ops/frame/operation.h"
#include "ops/geometry/geometry.h"
#include "platform/numbers.h"

using namespace ops;

namespace {

// Carries layers and rectangles through a 3×3 matrix. The layer calls unpack a record and hand it
// to the engine, giving null when there is no record. Rectangles are mapped here corner by corner,
// and the inverse direction reuses the forward one with an inverted matrix.
Matrix3 MatrixAt(const double* entries) {
    Matrix3 matrix;
    std::copy_n(entries, matrix.size(), matrix.begin());
    return matrix;
}

RECT MapRect(const RECT& rect, const Matrix3& m) {
    RECT bounds{INT32_MAX, INT32_MAX, INT32_MIN, INT32_MIN};
    for (double x : {rect.left, rect.right})
        for (double y : {rect.top, rect.bottom}) {
            // Points are row vectors, so m[6] and m[7] hold the shift. Edges round outward: 0.5 to
            // 2.5 becomes 0 to 3.
            const double mappedX = x * m[0] + y * m[3] + m[6], mappedY = x * m[1] + y * m[4] + m[7];
            bounds = {std::min(bounds.left, FloorToInt(mappedX)), std::min(bounds.top, FloorToInt(mappedY)),
                      std::max(bounds.right, CeilToInt(mappedX)),
                      std::max(bounds.bottom, CeilToInt(mappedY))};
        }
    return bounds;
}

} // namespace

ZelLayer* zopTransform(ZelLayer* layer, const TransformRecord* record) {
    return zopTransformEx(layer, nullptr, record);
}

ZelLayer* zopTransformEx(ZelLayer* layer, const RECT* crop, const TransformRecord* record) {
    return record ? zelCropTransform(layer, crop, &record->matrix, record->widenSource, 0) : nullptr;
}

ZelLayer* zopTransformEx2(ZelLayer* layer, const RECT* crop, const TransformRecord* record) {
    return record ? zelCropTransformEx(layer, crop, &record->matrix, record->widenSource, 0, record->fill)
                  : nullptr;
}

// The bounds are complete before out is written, so in and out may be the same rectangle.
int32_t zopTransformRect(RECT* out, const RECT* in, const double* matrix) {
    if (!out || !in || !matrix)
        return 0;
    *out = MapRect(*in, MatrixAt(matrix));
    return out->bottom;
}

int32_t zopUntransformRect(RECT* out, const RECT* in, const double* matrix) {
    return matrix ? zopTransformRect(out, in, Inverse(MatrixAt(matrix)).data()) : 0;
}
