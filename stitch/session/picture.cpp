#include "stitch/session/picture.h"

#include "platform/parallel.h"
#include "stitch/session/host_callbacks.h"
#include "stitch/session/rows.h"

#include <algorithm>
#include <cstring>
#include <utility>

// Large blocks are filled by all cores, so many bytes at a time.
static constexpr size_t kPiece = 1 << 20;

template <class Work>
static void ForRowsInPieces(int height, int stride, Work work) {
    ForRows(0, height, static_cast<int>(2 * kPiece / stride + 1), nullptr, work);
}

CImage::CImage(CImage&& other) noexcept {
    *this = std::move(other);
}

CImage& CImage::operator=(CImage&& other) noexcept {
    if (this != &other) {
        Free();
        block_ = std::exchange(other.block_, nullptr);
        attached_ = std::exchange(other.attached_, false);
        pixels_ = std::exchange(other.pixels_, nullptr);
        width_ = other.width_;
        height_ = other.height_;
        bits_ = other.bits_;
        stride_ = other.stride_;
        path_ = std::move(other.path_);
    }
    return *this;
}

int CImage::Create(int width, int height, int bits) {
    Free();
    if (!IsKnownDepth(bits))
        return kPictureNotThere;
    const int stride = RowStride(width, bits);
    const uint64_t pixelBytes = uint64_t(stride) * height;
    void* block = AllocateBlock(HeadBytes(bits) + pixelBytes);
    auto* header = static_cast<BITMAPINFOHEADER*>(LockBlock(block));
    if (!header) {
        FreeBlock(block);
        return kPictureNoMemory;
    }
    std::memset(static_cast<void*>(header), 0, sizeof(BITMAPINFOHEADER));
    auto* palette = reinterpret_cast<RGBQUAD*>(header + 1);
    const int colors = PaletteSize(bits);
    for (int i = 0; i < colors; ++i) {
        const auto grey = static_cast<uint8_t>(i * UINT8_MAX / (colors - 1));
        palette[i] = {grey, grey, grey, 0};
    }
    // Up to four bytes from the end of each row. This is where the system hands out the pages, so all cores
    // do it.
    constexpr int kMostPadding = 4;
    ForRowsInPieces(height, stride, [&](int y) {
        std::memset(reinterpret_cast<uint8_t*>(palette + colors) + size_t(y + 1) * stride - kMostPadding, 0,
                    kMostPadding);
    });
    header->biSize = sizeof(BITMAPINFOHEADER);
    header->biWidth = width;
    header->biHeight = height;
    header->biPlanes = 1;
    header->biBitCount = static_cast<WORD>(bits);
    header->biClrUsed = static_cast<DWORD>(colors);
    header->biSizeImage = static_cast<DWORD>(pixelBytes);
    UnlockBlock(block);
    Take(block, false, width, height, bits);
    return 0;
}

int CImage::Copy(const CImage& other) {
    CImage copy;
    const void* from = LockBlock(other.block_);
    void* to =
        from && copy.Create(other.width_, other.height_, other.bits_) == 0 ? LockBlock(copy.block_) : nullptr;
    if (to) {
        const size_t bytes = HeadBytes(other.bits_) + other.PixelBytes();
        ParallelFor(static_cast<int>((bytes + kPiece - 1) / kPiece), [&](int piece) {
            const size_t at = piece * kPiece;
            std::memcpy(static_cast<uint8_t*>(to) + at, static_cast<const uint8_t*>(from) + at,
                        std::min(kPiece, bytes - at));
        });
        UnlockBlock(copy.block_);
    }
    if (from)
        UnlockBlock(other.block_);
    if (!to)
        return kPictureNoMemory;
    *this = std::move(copy);
    return 0;
}

int CImage::Attach(void* block) {
    Free();
    if (!block)
        return kPictureNotThere;
    auto* header = static_cast<BITMAPINFOHEADER*>(LockBlock(block));
    if (!header)
        return kPictureNoMemory;
    const int width = header->biWidth, height = header->biHeight, bits = header->biBitCount;
    const bool usable = IsKnownDepth(bits) && width > 0 && height > 0;
    if (usable)
        header->biSizeImage = static_cast<DWORD>(uint64_t(RowStride(width, bits)) * height);
    UnlockBlock(block);
    if (!usable)
        return kPictureNotThere;
    Take(block, true, width, height, bits);
    return 0;
}

void CImage::Take(void* block, bool attached, int width, int height, int bits) {
    block_ = block;
    attached_ = attached;
    width_ = width;
    height_ = height;
    bits_ = bits;
    stride_ = RowStride(width, bits);
}

void* CImage::Detach() {
    Unlock();
    attached_ = false;
    return std::exchange(block_, nullptr);
}

void CImage::Free() {
    const bool owned = !attached_;
    void* block = Detach();
    if (owned)
        FreeBlock(block);
}

int CImage::Lock() {
    if (pixels_)
        return 0;
    auto* bytes = static_cast<uint8_t*>(LockBlock(block_));
    if (!bytes)
        return kPictureNoMemory;
    pixels_ = bytes + HeadBytes(bits_);
    return 0;
}

void CImage::Unlock() {
    if (std::exchange(pixels_, nullptr))
        UnlockBlock(block_);
}

int CImage::ToRgb24() {
    if (bits_ != 8)
        return 0;
    CImage wide;
    if (wide.Create(width_, height_) != 0 || wide.Lock() != 0 || Lock() != 0)
        return kPictureNoMemory;
    for (int y = 0; y < height_; ++y)
        for (int x = 0; x < width_; ++x)
            std::memset(wide.Row(y) + 3 * x, Row(y)[x], 3);
    wide.Unlock();
    wide.path_ = std::move(path_);
    *this = std::move(wide);
    return 0;
}

void CImage::FillByte(uint8_t value) {
    std::memset(pixels_, value, PixelBytes());
}

void CImage::FillColor(COLORREF colour) {
    const uint8_t bytes[3] = {uint8_t(colour >> 16), uint8_t(colour >> 8), uint8_t(colour)};
    if (height_ == 0)
        return;
    uint8_t* first = Row(0);
    for (int x = 0; x < width_; ++x)
        std::memcpy(first + 3 * x, bytes, 3);
    ForRowsInPieces(height_ - 1, stride_, [&](int y) { std::memcpy(Row(y + 1), first, size_t(width_) * 3); });
}
