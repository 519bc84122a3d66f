// Until composing lands: layers over each other at 1:1, as if they were opaque.
#include "imaging/composition.h"

// The definition is weak, so a strong one elsewhere replaces it at link time. Layers are copied
// from the bottom up, so the higher position wins where two overlap.
__attribute__((weak)) void Compose(CPicture& picture, CLayer& destination, const RECT& area, ZoomFactor,
                                   const std::vector<int32_t>* visibility, int32_t firstPosition, int32_t) {
    for (int32_t position = std::max(firstPosition, 1); position <= picture.LayerCount(); ++position) {
        CLayer* layer = picture.Layer(position);
        // A word of 0 hides the layer and 1 shows it; other words, or no list at all, leave it to
        // the layer's own flag. Position 1 has index 0.
        const int32_t word = visibility ? (*visibility)[position - 1] : 2;
        if (!(word == 0 ? 0 : word == 1 ? 1 : layer->isVisible))
            continue;
        RECT shared = Intersect(Intersect(area, layer->rect), destination.rect);
        if (IsEmpty(shared))
            continue;
        const int32_t step = WidthOf(shared) * BytesPerPixel(layer->bitsPerPixel);
        std::vector<uint8_t> pixels(size_t(step) * HeightOf(shared));
        layer->ReadPixels(pixels.data(), layer->ToLayer(shared), step);
        destination.WritePixels(pixels.data(), destination.ToLayer(shared), step);
    }
}

__attribute__((weak)) void TileBlockOverLayer(CLayer& layer, const RECT* rect, const BlockRecord& tile) {
    RECT area = rect ? *rect : layer.rect;
    for (int32_t y = area.top; y < area.bottom; ++y)
        for (int32_t x = area.left; x < area.right; ++x) {
            const RECT pixel = layer.ToLayer({x, y, x + 1, y + 1});
            // The tile repeats from the picture's origin, not from the area's corner, so
            // neighbouring areas join up: x = 130 takes column 2, and x = -1 takes column 127.
            layer.WritePixels(tile.data + (y & 127) * tile.stride + (x & 127) * 3, pixel, 3);
        }
}

extern "C" EXPORTED __attribute__((weak)) int32_t zelGetPictureBits(BlockRecord* block, HANDLE picture,
                                                                    int32_t left, int32_t top, int32_t right,
                                                                    int32_t bottom, int32_t) {
    auto found = Find<CPicture>(picture);
    CBlock* target = CBlock::Of(block);
    for (int32_t position = 1; found && target && position <= found->LayerCount(); ++position) {
        CLayer* layer = found->Layer(position);
        // The block's first pixel stands for (left, top): with left = 10, a layer that begins at
        // 25 is written 15 pixels into the row. Places that no layer covers keep their bytes.
        RECT shared = Intersect({left, top, right, bottom}, layer->rect);
        if (layer->isVisible && !IsEmpty(shared))
            layer->ReadPixels(block->data + (shared.top - top) * ptrdiff_t{block->stride} +
                                  (shared.left - left) * BytesPerPixel(block->bitsPerPixel),
                              layer->ToLayer(shared), block->stride);
    }
    return 0;
}
