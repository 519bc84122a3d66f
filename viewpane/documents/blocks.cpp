/*
 * Copies the pixels that a caller's record describes into a new engine block, row by row.
 */
#include "viewpane/documents/blocks.h"

#include "platform/rects.h"

#include <cstdlib>

namespace viewpane {

OwnedBlock CopyIntoBlock(const BlockRecord& source) {
    if (!source.data || IsEmpty(source.rect))
        return nullptr;
    // The copy's stride is positive even if the source's is not. With -8, rows are read at 0, -8,
    // -16 and stored at 0, 8, 16.
    const ptrdiff_t rowSize = std::abs(ptrdiff_t{source.stride}), rows = HeightOf(source.rect);
    OwnedBlock block(zelCreateBlock(rowSize * rows, source.kind, nullptr));
    if (!block || !block->data)
        return nullptr;
    block->rect = source.rect;
    block->bitsPerPixel = source.bitsPerPixel;
    block->stride = static_cast<int32_t>(rowSize);
    for (ptrdiff_t row = 0; row < rows; row++)
        zelMemCopy(block->data + row * rowSize, source.data + row * source.stride, rowSize);
    return block;
}

} // namespace viewpane
