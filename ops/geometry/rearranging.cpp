/*
 * Moves whole pixels to mirror a layer or turn it by right angles, and exchanges the layers of a
 * picture for new ones. The result is filled block by block: each cell is mapped back to the
 * rectangle of the source it comes from, and MovePixels walks that rectangle in signed byte steps.
 * Apply runs the same mapping forwards to place the result. Pixels and mask go through the same
 * Rearrange, one after the other.
 */
#include "ops/geometry/rearranging.h"

#include "platform/numbers.h"

namespace ops {
namespace {

RECT Transposed(const RECT& rect) {
    return {rect.top, rect.left, rect.bottom, rect.right};
}

// Measures the rectangle from the far edges: with a width of 100, left 10 and right 30 become 70
// and 90. Doing it twice gives the first rectangle again, so it serves both directions. The
// difference is taken in double, where it cannot overflow.
RECT Reversed(const RECT& rect, Rearrangement how, SIZE size) {
    const auto from = [](int32_t far, int32_t place) { return ToInt(double(far) - place); };
    return {how.reversesX ? from(size.cx, rect.right) : rect.left,
            how.reversesY ? from(size.cy, rect.bottom) : rect.top,
            how.reversesX ? from(size.cx, rect.left) : rect.right,
            how.reversesY ? from(size.cy, rect.top) : rect.bottom};
}

template <int32_t kPixelSize>
void MovePixels(const Pixels& source, Rearrangement how, const Pixels& target) {
    const RECT& rect = source.rect;
    const uint8_t* first =
        source.At(how.reversesX ? rect.right - 1 : rect.left, how.reversesY ? rect.bottom - 1 : rect.top);
    ptrdiff_t along = how.reversesX ? -kPixelSize : kPixelSize;
    ptrdiff_t down = how.reversesY ? -source.stride : source.stride;
    // A step right in the target is then a step down in the source. For {true, true, false} the
    // first target row is the source's right column from top to bottom.
    if (how.swapsAxes)
        std::swap(along, down);
    const int32_t width = target.Width();
    for (int32_t row = 0; row < target.Height(); ++row) {
        const uint8_t* from = first + row * down;
        uint8_t* to = target.Row(target.rect.top + row);
        for (int32_t x = 0; x < width; ++x)
            std::memcpy(to + x * kPixelSize, from + x * along, kPixelSize);
    }
}

// Reports the start of every strip of the source that the blocks so far amount to.
Walk StripWalk(const Progress& progress, int32_t height) {
    return {.progress = {}, .afterBlock = [progress, height, row = 0](int64_t done, int64_t total) mutable {
                // With 20 rows and half the blocks done, rows 0 and 8 are reported; row 16 follows
                // later.
                for (; row < height * done / total; row += kStripHeight) {
                    progress.Report(row, height);
                    progress.CheckCancel();
                }
            }};
}

void Rearrange(ZelLayer* layer, Rearrangement how, ZelLayer* target, const Progress& progress) {
    const LayerReader source(layer);
    const SIZE size{source.Bounds().right, source.Bounds().bottom};
    FillBlocks(target, StripWalk(progress, size.cy), [&](Cell& cell) {
        // Going back, the axes change places before the reversal; Apply does it the other way
        // round.
        const RECT from = Reversed(how.swapsAxes ? Transposed(cell.rect) : cell.rect, how, size);
        if (!source.HasPixelsIn(from))
            return;
        WithPixelSize(source.PixelSize(), [&]<int32_t kPixelSize>() {
            MovePixels<kPixelSize>(source.Fetch(from), how, cell.Block().View());
        });
    });
}

} // namespace

RECT Rearrangement::Apply(const RECT& rect, SIZE picture) const {
    const RECT reversed = Reversed(rect, *this, picture);
    return swapsAxes ? Transposed(reversed) : reversed;
}

OwnedLayer Rearranged(ZelLayer* layer, Rearrangement how, SIZE picture, const Progress& pixelProgress,
                      const Progress& maskProgress) {
    const OwnedLayer coverage = CoverageOf(layer);
    OwnedLayer result = EmptyLike(layer, how.Apply(RectOf(layer), picture));
    DropTextContent(result);
    Rearrange(layer, how, result, pixelProgress);
    if (coverage)
        Rearrange(coverage, how, AttachEmptyMask(result), maskProgress);
    return result;
}

bool ReplaceLayers(ZelPicture* picture, const Progress& progress, int32_t* status, const LayerMaker& make) {
    try {
        Require(zelCheckBaseObjectType(picture, kTypePicture));
        const int32_t count = PropertyOf(picture, kPictureLayerCount);
        std::vector<OwnedLayer> made;
        for (int32_t i = 0; i < count; ++i) {
            ZelLayer* layer = zelGetLayer(picture, i + 1, nullptr);
            CheckLayer(layer);
            made.push_back(make(layer, progress.Share(i, i + 1, count)));
        }
        // Read before the exchange, which may change it, and put back afterwards.
        const int32_t current = PropertyOf(picture, kPictureCurrentLayer);
        // Removing and inserting at the same index keeps the places of the layers still to come.
        // release() hands the new layer over to the picture.
        for (int32_t i = 0; i < count; ++i) {
            zelDestroyLayer(zelRemoveLayer(picture, i + 1, nullptr));
            zelInsertLayer(picture, made[i].release(), i + 1);
        }
        SetPropertyOf(picture, kPictureCurrentLayer, current);
        return true;
    } catch (...) {
        StoreFailure(status, Stores::kStatus);
        return false;
    }
}

} // namespace ops
