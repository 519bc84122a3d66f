// Private: pictures and coverage masks, the material of every stage.
#pragma once

#include "platform/drawing/bitmaps.h"
#include "platform/numbers.h"
#include "platform/rects.h"
#include "stitch/session/host_callbacks.h"

#include <climits>
#include <string>
#include <vector>

// A packed bitmap of 1, 8, 24 or 32 bits a pixel in a block that stays locked; the stages work on 24 bits. It
// owns the block when it made it; an attached block belongs to somebody else and is never freed here.
class CImage {
public:
    static constexpr int kRgbBits = 24;

    // The pixels are not set yet; only what pads the rows is. A palette runs from black to white.
    void Create(int width, int height, int bits = kRgbBits);
    // Throws kStitchNoPicture when the block holds none.
    void Attach(void* block);
    // Hands the block over to the caller.
    void* Detach();
    void Free() { *this = {}; }

    // A JPEG file comes from the host and is attached: the caller gives its block back. Any other file is one
    // that Save wrote; 8 bits become 24. Of such a file some rows will do.
    // Null means the file loaded last.
    void Load(const char16_t* path, int firstRow = 0, int lastRow = INT_MAX);
    // In the engine's own format, so the ending of a JPEG file gives way to ".BMP".
    void Save(std::u16string_view path) const;
    // Of 8 bits: each index becomes that grey, whatever the palette says.
    void ToRgb24();

    void* Block() const { return block_.get(); }
    int Width() const { return width_; }
    int Height() const { return height_; }
    bool IsRgb24() const { return bits_ == kRgbBits; }
    int Stride() const { return stride_; }
    size_t PixelBytes() const { return size_t(stride_) * height_; }

    uint8_t* Pixels() const { return pixels_; }
    uint8_t* Row(int y) const { return pixels_ + size_t(y) * stride_; }
    void FillColor(COLORREF colour); // of 24 bits

private:
    static bool IsKnownDepth(int bits) { return bits == 1 || bits == 8 || bits == kRgbBits || bits == 32; }
    static int PaletteSize(int bits) { return bits <= 8 ? 1 << bits : 0; }
    // From the start of the block to the pixels.
    static size_t HeadBytes(int bits) {
        return sizeof(BITMAPINFOHEADER) + PaletteSize(bits) * sizeof(RGBQUAD);
    }
    void SetFormat(int width, int height, int bits);
    void ReadFile(const std::string& path, int firstRow, int lastRow);

    BlockOwner block_;
    uint8_t* pixels_ = nullptr;
    int width_ = 0, height_ = 0, bits_ = 0, stride_ = 0;
    std::u16string path_; // of the file loaded last
};

// One bit a pixel, 1 where a picture covers the canvas; pixel x is bit x % 8 of byte x / 8.
class CoverageMask {
public:
    CoverageMask() = default;
    CoverageMask(int width, int height)
        : width_(width), height_(height), stride_(RowStride(width, 1)), bits_(size_t(stride_) * height) {}

    int Width() const { return width_; }
    int Height() const { return height_; }
    int Stride() const { return stride_; }
    bool IsEmpty() const { return bits_.empty(); }
    uint8_t* Row(int y) { return bits_.data() + size_t(y) * stride_; }
    const uint8_t* Row(int y) const { return bits_.data() + size_t(y) * stride_; }
    bool Get(int x, int y) const { return Row(y)[x >> 3] >> (x & 7) & 1; }
    const std::vector<uint8_t>& Bits() const { return bits_; }
    void Set(int x, int y) { Row(y)[x >> 3] |= uint8_t(1 << (x & 7)); }

    RECT place{}; // in canvas coordinates

private:
    int width_ = 0, height_ = 0, stride_ = 0;
    std::vector<uint8_t> bits_;
};
