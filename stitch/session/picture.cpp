/*
 * Keeps a bitmap's header, palette and pixels in one block behind a handle. Create makes a block
 * of its own and Attach borrows one; either stays locked while it is held, because the pixel
 * pointer is only good for that long. The release function stored with the block tells the two
 * apart: an own block is unlocked and freed, a borrowed one only unlocked.
 */
#include "stitch/session/picture.h"

#include "stitch/session/rows.h"

#include <algorithm>
#include <cstring>
#include <utility>

// Large blocks are filled by all cores, so many bytes at a time.
template <class Work>
static void ForRowsInPieces(int height, int stride, Work work) {
    constexpr int kPiece = 2 << 20;
    // The added 1 keeps a piece from having no rows when a single row is longer than 2 MB.
    ForRows(0, height, kPiece / stride + 1, nullptr, work);
}

static void UnlockAndFree(void* block) {
    UnlockBlock(block);
    FreeBlock(block);
}

void CImage::SetFormat(int width, int height, int bits) {
    width_ = width;
    height_ = height;
    bits_ = bits;
    stride_ = RowStride(width, bits);
}

void CImage::Create(int width, int height, int bits) {
    Free();
    SetFormat(width, height, bits);
    // Until the block is locked, its owner must only free it, should the locking throw.
    BlockOwner block(AllocateBlock(HeadBytes(bits) + PixelBytes()));
    auto* header = static_cast<BITMAPINFOHEADER*>(LockBlock(block.get()));
    // From here on it must be unlocked before it is freed.
    block_ = BlockOwner(block.release(), {UnlockAndFree});
    pixels_ = reinterpret_cast<uint8_t*>(header) + HeadBytes(bits);

    const int colors = PaletteSize(bits);
    *header = {};
    header->biSize = sizeof *header;
    header->biWidth = width;
    header->biHeight = height;
    header->biPlanes = 1;
    header->biBitCount = static_cast<WORD>(bits);
    header->biSizeImage = static_cast<DWORD>(PixelBytes());
    header->biClrUsed = static_cast<DWORD>(colors);
    auto* palette = reinterpret_cast<RGBQUAD*>(header + 1);
    for (int i = 0; i < colors; ++i) {
        // Even steps from black to white: two colours give 0 and 255, and with 256 each index is
        // its own grey.
        const auto grey = static_cast<uint8_t>(i * UINT8_MAX / (colors - 1));
        palette[i] = {grey, grey, grey, 0};
    }
    // Up to four bytes from the end of each row. This is where the system hands out the pages, so all cores
    // do it.
    constexpr int kMostPadding = 4;
    // The end of a row is reached from the start of the next. Pixels among these bytes don't
    // matter yet, as the picture is still to be filled.
    ForRowsInPieces(height, stride_, [&](int y) { std::memset(Row(y + 1) - kMostPadding, 0, kMostPadding); });
}

void CImage::Attach(void* block) {
    Free();
    if (!block)
        throw CodedError(kStitchNoPicture);
    auto* header = static_cast<BITMAPINFOHEADER*>(LockBlock(block));
    // The block stays the caller's, even when the header is refused below.
    block_ = BlockOwner(block, {UnlockBlock});
    if (!IsKnownDepth(header->biBitCount) || header->biWidth < 1 || header->biHeight < 1) {
        Free();
        throw CodedError(kStitchNoPicture);
    }
    SetFormat(header->biWidth, header->biHeight, header->biBitCount);
    // The header of an uncompressed bitmap may hold 0 here, so the size is worked out from the
    // format.
    header->biSizeImage = static_cast<DWORD>(PixelBytes());
    pixels_ = reinterpret_cast<uint8_t*>(header) + HeadBytes(bits_);
}

void* CImage::Detach() {
    // release() gives the block up without running its release function, so the unlocking is done
    // by hand. The caller has to free an own block from now on.
    UnlockBlock(block_.get());
    return block_.release();
}

void CImage::ToRgb24() {
    if (bits_ != 8)
        return;
    // The old rows are read until the last pixel is done; only then does the new picture take
    // their place.
    CImage wide;
    wide.Create(width_, height_);
    for (int y = 0; y < height_; ++y)
        for (int x = 0; x < width_; ++x)
            std::memset(wide.Row(y) + 3 * x, Row(y)[x], 3);
    *this = std::move(wide);
}

void CImage::FillColor(COLORREF colour) {
    // A COLORREF holds red in its lowest byte, while a bitmap stores blue first: 0x0000FF becomes
    // 0, 0, 255.
    const uint8_t bytes[3] = {uint8_t(colour >> 16), uint8_t(colour >> 8), uint8_t(colour)};
    uint8_t* first = Row(0);
    for (int x = 0; x < width_; ++x)
        std::memcpy(first + 3 * x, bytes, 3);
    // The finished first row is the source for the others, so they start at row 1. Three bytes a
    // pixel are written, which takes a 24-bit picture.
    ForRowsInPieces(height_ - 1, stride_, [&](int y) { std::memcpy(Row(y + 1), first, size_t(width_) * 3); });
}
