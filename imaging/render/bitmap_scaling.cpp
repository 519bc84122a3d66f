// Scaling layers of a single block straight into other layers, with fixed-point steps and 7-bit weights.
#include "imaging/render/transforms.h"

#include "imaging/render/layer_blending.h"
#include "platform/parallel.h"

namespace {

constexpr int32_t kBand = 32; // rows that one core draws at a time

// The byte of a source pixel that each byte of a target pixel comes from; -1 for none. False when there is no
// way from one format to the other.
bool MatchBytes(int32_t sourceBits, int32_t targetBits, int32_t (&bytes)[6]) {
    const bool isKnown =
        sourceBits == kPixel8 || sourceBits == kPixel16 || sourceBits == kPixel24 || sourceBits == kPixel48;
    if (!isKnown || (sourceBits != targetBits && targetBits != kPixel24 && targetBits != kPixel32))
        return false;
    for (int32_t i = 0; i < 6; ++i)
        bytes[i] = sourceBits == targetBits ? i
                   : i == 3                 ? -1
                   : sourceBits == kPixel8  ? 0
                   : sourceBits == kPixel16 ? 1
                   : sourceBits == kPixel24 ? i
                                            : 2 * i + 1;
    return true;
}

struct Column {
    int32_t at, next; // bytes from the start of the row
    int32_t weight;
};

// The place of a target's column or row, counted from where the bitmap begins, in 1/65536 pixels of the
// source.
int64_t PlaceOf(int32_t index, ZoomFactor zoom, int32_t size) {
    const int64_t step = (int64_t{zoom.denominator} << 16) / zoom.numerator;
    return std::min(index * step, (int64_t{size} << 16) - 1);
}

// The bitmap's corner comes to lie at `corner`; `area` is in picture coordinates of the target.
void ScaleBitmap(CLayer& target, CLayer& bitmap, POINT corner, const RECT& area, ZoomFactor zoom) {
    int32_t bytes[6];
    const LockedBlock source = bitmap.Data() ? bitmap.Data()->LockPixels(0, false) : LockedBlock();
    if (!source || !target.Data() || !MatchBytes(source->bitsPerPixel, target.bitsPerPixel, bytes))
        return;
    // A uniform block gets pixels for now.
    const LockedBlock withPixels = source->data ? LockedBlock() : bitmap.Data()->LockPixels(0);
    const int32_t width = WidthOf(source->rect), height = HeightOf(source->rect);
    const int32_t sourceSize = BytesPerPixel(source->bitsPerPixel), size = BytesPerPixel(target.bitsPerPixel);
    std::vector<Column> columns(WidthOf(area));
    for (int32_t i = 0; i < WidthOf(area); ++i) {
        const int64_t place = PlaceOf(area.left + i - corner.x, zoom, width);
        const int32_t column = static_cast<int32_t>(place >> 16);
        columns[i] = {column * sourceSize, std::min(column + 1, width - 1) * sourceSize,
                      static_cast<int32_t>(place & 0xFFFF) >> 9};
    }
    const auto drawRow = [&](const CBlock& block, const RECT& part, int32_t y) {
        const int64_t place = PlaceOf(target.rect.top + y - corner.y, zoom, height);
        const int32_t row = static_cast<int32_t>(place >> 16),
                      weight = static_cast<int32_t>(place & 0xFFFF) >> 9;
        const uint8_t* upper = source->Row(row);
        const uint8_t* lower = source->Row(std::min(row + 1, height - 1));
        uint8_t* to = block.Pixel(part.left, y);
        const Column* column = columns.data() + (target.rect.left + part.left - area.left);
        for (int32_t x = part.left; x < part.right; ++x, ++column, to += size)
            for (int32_t i = 0; i < size; ++i) {
                if (bytes[i] < 0) {
                    to[i] = 0;
                    continue;
                }
                const int32_t at = column->at + bytes[i], next = column->next + bytes[i];
                const int32_t top = (upper[next] - upper[at]) * column->weight + upper[at] * 128;
                const int32_t bottom = (lower[next] - lower[at]) * column->weight + lower[at] * 128;
                to[i] = static_cast<uint8_t>(((((bottom - top) * weight) >> 7) + top) >> 7);
            }
    };
    target.Data()->ForCellsOf(target.ToLayer(area), [&](int32_t cell) {
        LockedBlock block = target.Data()->LockPixels(cell);
        if (!block || block->bitsPerPixel != target.bitsPerPixel)
            return;
        const RECT part = Intersect(block->rect, target.ToLayer(area));
        ParallelFor((HeightOf(part) + kBand - 1) / kBand, [&](int band) {
            const int32_t first = part.top + band * kBand, end = std::min(first + kBand, part.bottom);
            for (int32_t y = first; y < end; ++y)
                drawRow(*block, part, y);
        });
        block.SetModified();
    });
}

} // namespace

void ScaleIntoLayer(CLayer& target, CLayer& bitmap, const RECT& rect, ZoomFactor zoom) {
    const RECT placed = ToTarget(bitmap.rect, zoom);
    const RECT area = Intersect(Intersect(placed, target.rect), rect);
    if (IsEmpty(area))
        return;
    if (target.isBitmap)
        target.EnsureBlocks(target.rect, -1);
    ScaleBitmap(target, bitmap, {placed.left, placed.top}, area, zoom);
}

ZelLayer* zelDibLayerLinearResize(ZelLayer* layer, int32_t bitsPerPixel, int32_t width, int32_t height) {
    return AnswerOr<ZelLayer*>(nullptr, [&]() -> ZelLayer* {
        auto found = Find<CLayer>(layer);
        int32_t ignored[6];
        if (!found || !found->isBitmap || width <= 0 || height <= 0 || IsEmpty(found->rect) ||
            !MatchBytes(found->bitsPerPixel, bitsPerPixel, ignored))
            return nullptr;
        auto result = CLayer::Make({0, 0, width, height}, true);
        result->bitsPerPixel = bitsPerPixel;
        result->EnsureBlocks(result->rect, -1);
        ScaleBitmap(*result, *found, {0, 0}, result->rect, {width, WidthOf(found->rect)});
        return result.release()->Handle();
    });
}
