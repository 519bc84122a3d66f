// Pens and brushes: each is one block of memory that drwDeleteObject frees.
#include "drw/drw.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <new>
#include <type_traits>

namespace {

// One block that holds the record and `extra` bytes behind it.
template <class Record>
Record* Allocate(size_t extra) {
    // std::free runs no destructor, so a record whose destructor does any work must not compile
    // here.
    static_assert(std::is_trivially_destructible_v<Record>);
    void* const memory = std::malloc(sizeof(Record) + extra);
    return memory ? new (memory) Record() : nullptr;
}

// Both places are reserved even when the caller passes neither, which keeps the offset of the
// colour transform fixed.
constexpr size_t kTransformBytes = sizeof(DrawMatrix) + sizeof(DrawColorTransform);

// Copies the matrix and the colour transform behind the record and points to them.
void SetTransforms(DrawBrush& brush, void* behind, const DrawMatrix* matrix,
                   const DrawColorTransform* transform) {
    auto* const place = static_cast<uint8_t*>(behind);
    if (matrix)
        brush.matrix = new (place) DrawMatrix(*matrix);
    if (transform)
        brush.colorTransform = new (place + sizeof(DrawMatrix)) DrawColorTransform(*transform);
}

// A pattern without length, or with a piece that runs backwards, would never end.
double PatternLength(const DrawPenSpec& spec) {
    double length = 0;
    for (int32_t i = 0; spec.dashes && i < spec.dashCount; i++) {
        // The negated comparison also catches not-a-number.
        if (!(spec.dashes[i] >= 0))
            return 0;
        length += spec.dashes[i];
    }
    // An infinite piece, or a sum that overflows, counts as no pattern.
    return std::isfinite(length) ? length : 0;
}

} // namespace

DrawPen* drwCreatePen(const DrawPenSpec* spec) {
    if (!spec || spec->dashCount < 0)
        return nullptr;
    const double length = PatternLength(*spec);
    // An odd pattern is stored twice, so that drawn and skipped pieces alternate in every period.
    const size_t pieces = length > 0 ? size_t(spec->dashCount) << (spec->dashCount & 1) : 0;
    // One slot more than the pieces, for the length of the period. A solid pen gets no table at
    // all.
    auto* const pen = Allocate<DrawPen>(pieces ? (pieces + 1) * sizeof(double) : 0);
    if (!pen)
        return nullptr;
    *pen = {spec->width,      spec->color, spec->cap, spec->join, spec->miterFactor * spec->width * 0.5,
            spec->dashOffset, 0,           nullptr};
    if (pieces) {
        // The table lies in the pen's own block, so freeing the pen frees it too. The dashes {3,
        // 1, 2} have length 6 and become {12, 3, 1, 2, 3, 1, 2}, with a count of 7.
        auto* const table = reinterpret_cast<double*>(pen + 1);
        table[0] = spec->dashCount & 1 ? 2 * length : length;
        for (size_t i = 0; i < pieces; i++)
            table[i + 1] = spec->dashes[i % spec->dashCount];
        pen->dashCount = static_cast<int32_t>(pieces + 1);
        pen->dashes = table;
    }
    return pen;
}

DrawSolidBrush* drwCreateSolidBrush(uint32_t color) {
    auto* const brush = Allocate<DrawSolidBrush>(0);
    if (!brush)
        return nullptr;
    brush->type = kDrawSolidBrush;
    brush->color = color;
    return brush;
}

DrawGradientBrush* drwCreateGradientBrush(int32_t type, int32_t stopCount, const DrawGradientStop* stops,
                                          int32_t spread, double focalX, double focalY,
                                          const DrawMatrix* matrix, const DrawColorTransform* transform) {
    // Types are excluded one by one, so an unknown type such as 0 or 6 passes and still yields a
    // brush.
    if (type == kDrawSolidBrush || type == kDrawTiledBitmap || type == kDrawClampedBitmap || stopCount <= 0 ||
        !stops)
        return nullptr;
    const size_t stopBytes = stopCount * sizeof(DrawGradientStop);
    auto* const brush = Allocate<DrawGradientBrush>(stopBytes + kTransformBytes);
    if (!brush)
        return nullptr;
    brush->type = static_cast<uint32_t>(type);
    brush->stopCount = static_cast<uint32_t>(stopCount);
    brush->spread = spread;
    brush->focalX = focalX;
    brush->focalY = focalY;
    // The block holds the record, the stops, the matrix and the colour transform in this order.
    // The caller's originals may go once this returns.
    auto* const copies = reinterpret_cast<DrawGradientStop*>(brush + 1);
    std::copy(stops, stops + stopCount, copies);
    SetTransforms(*brush, copies + stopCount, matrix, transform);
    return brush;
}

DrawBitmapBrush* drwCreateBmpBrush(int32_t type, const DrawImageDesc* image, const uint8_t* alphaPlane,
                                   int32_t alphaStride, const DrawMatrix* matrix,
                                   const DrawColorTransform* transform) {
    if (type == kDrawSolidBrush || type == kDrawLinearGradient || type == kDrawRadialGradient || !image ||
        image->width < 1 || image->height < 1 || !image->bits)
        return nullptr;
    auto* const brush = Allocate<DrawBitmapBrush>(kTransformBytes);
    if (!brush)
        return nullptr;
    brush->type = static_cast<uint32_t>(type);
    brush->alphaPlane = alphaPlane;
    brush->alphaStride = alphaStride;
    // Only the descriptor is copied. Its bits and palette, like the alpha plane above, stay the
    // caller's and must outlive all painting with the brush.
    brush->image = *image;
    // The palette readers compare an index with this count before they touch the palette, so 0
    // keeps them off the null pointer.
    if (!image->palette)
        brush->image.paletteCount = 0;
    SetTransforms(*brush, brush + 1, matrix, transform);
    return brush;
}

// Serves pens and brushes alike, since their copies lie within the block and whatever else they
// point to belongs to the caller. Null is accepted, as std::free ignores it.
void drwDeleteObject(void* penOrBrush) {
    std::free(penOrBrush);
}
