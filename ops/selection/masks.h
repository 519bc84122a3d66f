// Private. What the operations on selections share.
#pragma once

#include "ops/frame/operation.h"
#include "ops/frame/paint.h"

namespace ops {

constexpr int32_t kSelected = 255;

// A selection has no palette of its own, but its picture may have one.
constexpr uint32_t kSelectionFormats = kGrey8 | kPalette8;

// Lets all cores read a selection in the coordinates of another layer. It is 0 outside its rectangle.
class SelectionReader {
public:
    // `frame` is the rectangle of that other layer.
    SelectionReader(ZelLayer* selection, const RECT& frame)
        : reader_(selection), dx_(frame.left - RectOf(selection).left),
          dy_(frame.top - RectOf(selection).top) {}

    // The target is 0 at first.
    void Read(const Pixels& target) const { reader_.Read(target.MovedBy(dx_, dy_)); }

    PixelBuffer Fetch(const RECT& rect) const {
        PixelBuffer buffer(rect, 1);
        Read(buffer);
        return buffer;
    }

private:
    const LayerReader reader_;
    const int32_t dx_, dy_;
};

// A new selection of any rectangle. Each block holds the source's values at its place when `change` gets it.
inline OwnedLayer MapSelection(ZelLayer* source, const RECT& rect, const Progress& progress,
                               const PixelWork& change) {
    OwnedLayer result = Made(NewLayer(rect, kPixel8));
    const SelectionReader reader(source, rect);
    FillBlocks(result, {progress}, [&](Cell& cell) {
        const Pixels block = cell.Block().View();
        reader.Read(block);
        change(block);
    });
    return result;
}

} // namespace ops
