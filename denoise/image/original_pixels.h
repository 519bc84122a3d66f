// Private: keeps what a picture held before it was denoised in place, as far as tiles still need it.
#pragma once

#include "denoise/image/planes.h"

namespace denoise {

// Lines of tiles follow each other along the longer side of the picture, so that a line is short. A line
// needs the original pixels of itself and of `context` around it.
struct TileGrid {
    Size image, tile;
    int context;

    bool LinesAreColumns() const { return image.width > image.height; }
    int LineLength() const { return LinesAreColumns() ? tile.width : tile.height; }
    int Length() const { return LinesAreColumns() ? image.width : image.height; }
    int TilesInLine() const {
        return LinesAreColumns() ? (image.height + tile.height - 1) / tile.height
                                 : (image.width + tile.width - 1) / tile.width;
    }
    int Lines() const { return (Length() + LineLength() - 1) / LineLength(); }
    int Count() const { return TilesInLine() * Lines(); }
    Rect Tile(int index) const {
        const int line = index / TilesInLine(), place = index % TilesInLine();
        const int left = (LinesAreColumns() ? line : place) * tile.width;
        const int top = (LinesAreColumns() ? place : line) * tile.height;
        return {left, top, left + tile.width, top + tile.height};
    }
};

class OriginalPixels {
public:
    OriginalPixels(DenoisePool* pool, const ImageView& image, const TileGrid& grid);

    // Called before the tiles from `tile` on are worked on; nothing beyond the lines given out so far may
    // have been changed. Answers the number of tiles, at least 1, whose surroundings Pixels() holds.
    int Prepare(int tile);

    const ImageView& Pixels() const { return kept_; }

private:
    void Copy(const ImageView& from, int start, int end);
    void MoveOrigin(int start);

    const ImageView image_;
    const TileGrid grid_;
    int capacity_;
    int start_ = 0, end_ = 0; // what is kept, along the longer side
    PoolArray<uint8_t> buffer_;
    ImageView kept_;
};

} // namespace denoise
