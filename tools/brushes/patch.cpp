/*
 * Moves rectangles of pixels between layers and plain memory. A patch keeps its rectangle in
 * picture coordinates, and PlaceIn turns that into the layer's own before each read or write,
 * refusing a layer whose channel count differs. Swapping is built from a read followed by a write,
 * and ReadLayerPatch joins pixels with an alpha that is cleared where the layer has nothing.
 */
#include "tools/brushes/patch.h"

#include "platform/errors.h"

namespace tools::brushes {
namespace {

// The floor of 1 keeps the stride from becoming 0 for depths below 8: 24 bits give 3 channels, 1
// bit gives 1 instead of 0.
int32_t ChannelsOf(ZelLayer* layer) {
    return std::max(DepthOf(layer) / kPixel8, 1);
}

// In the coordinates of a layer whose pixels are of the patch's size.
RECT PlaceIn(ZelLayer* layer, const Patch& patch) {
    if (ChannelsOf(layer) != patch.channels)
        throw CodedError(kImagingArgument);
    const RECT whole = RectOf(layer);
    return Moved(patch.rect, -whole.left, -whole.top);
}

void Fill(Patch& patch, const RECT& part, uint8_t value) {
    const RECT inside = Intersect(patch.rect, part);
    for (int32_t y = inside.top; y < inside.bottom; y++)
        std::fill_n(patch.At(inside.left, y), WidthOf(inside) * patch.channels, value);
}

} // namespace

bool Patch::IsBlank() const {
    return std::ranges::all_of(bytes, [](uint8_t value) { return value == 0; });
}

void Patch::ReadFrom(ZelLayer* layer) {
    if (layer && !ReadPixels(layer, PlaceIn(layer, *this), bytes.data(), Stride()))
        throw CodedError(kImagingNotMade);
}

void Patch::WriteTo(ZelLayer* layer) const {
    if (!layer || bytes.empty())
        return;
    const RECT place = PlaceIn(layer, *this);
    if (!(keepsGaps ? OverwritePixels(layer, place, bytes.data(), Stride())
                    : WritePixels(layer, place, bytes.data(), Stride())))
        throw CodedError(kImagingNotMade);
}

// The layer is read before it is overwritten, or its old pixels would be lost.
void Patch::SwapWith(ZelLayer* layer) {
    Patch other = ReadPatch(layer, rect);
    WriteTo(layer);
    bytes = std::move(other.bytes);
}

// If the layer had left 10 then and has 30 now, a patch at 15 is swapped at 35. Its rectangle is
// put back to 15 afterwards, so a later swap can be given the same `then`.
void Patch::SwapWithMoved(ZelLayer* layer, const RECT& then) {
    const RECT now = RectOf(layer), place = rect;
    rect = Moved(place, now.left - then.left, now.top - then.top);
    SwapWith(layer);
    rect = place;
}

// Sources lie inside `known` and targets outside it, so the order of the loops does not matter.
// With `known` from 10 to 20, x = 23 copies from 19.
void Patch::RepeatEdgesOf(const RECT& inside) {
    const RECT known = Intersect(rect, inside);
    for (const RECT& margin : Around(rect, known))
        for (int32_t y = margin.top; y < margin.bottom; y++)
            for (int32_t x = margin.left; x < margin.right; x++)
                std::copy_n(At(std::clamp(x, known.left, known.right - 1),
                               std::clamp(y, known.top, known.bottom - 1)),
                            channels, At(x, y));
}

Patch ReadPatch(ZelLayer* layer, const RECT& rect, uint8_t missing) {
    Patch patch(rect, ChannelsOf(layer), missing);
    patch.ReadFrom(layer);
    return patch;
}

LayerPatch ReadLayerPatch(ZelLayer* layer, const RECT& rect) {
    // A layer without a mask counts as opaque here, so the two loops below must come after this to
    // clear what the layer does not cover.
    LayerPatch patch = {ReadPatch(layer, rect), ReadPatch(MaskOf(layer), rect, kOpaque)};
    for (const RECT& outside : Around(rect, RectOf(layer)))
        Fill(patch.alpha, outside, 0);
    for (const RECT& cell : MissingBlocks(layer, rect))
        Fill(patch.alpha, cell, 0);
    return patch;
}

std::vector<RECT> MissingBlocks(ZelLayer* layer, const RECT& rect) {
    std::vector<RECT> missing;
    const SIZE block = BlockSizeOf(layer);
    ForCells(RectOf(layer), block, rect, [&](const RECT& cell) {
        if (!HasBlockUnder(layer, {cell.left, cell.top}))
            missing.push_back(cell);
    });
    return missing;
}

} // namespace tools::brushes
