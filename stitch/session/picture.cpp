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

void CImage::Create(int width, int height, int bits) {
    Free();
    const int stride = RowStride(width, bits);
    const uint64_t pixelBytes = uint64_t(stride) * height;
    Take(AllocateBlock(HeadBytes(bits) + pixelBytes), false, width, height, bits);
    const LockedBlock locked(block_);
    std::memset(locked.Bytes(), 0, sizeof(BITMAPINFOHEADER));
    auto* header = reinterpret_cast<BITMAPINFOHEADER*>(locked.Bytes());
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
}

void CImage::Copy(const CImage& other) {
    CImage copy;
    copy.Create(other.width_, other.height_, other.bits_);
    const LockedBlock from(other.block_), to(copy.block_);
    const size_t bytes = HeadBytes(other.bits_) + other.PixelBytes();
    ParallelFor(static_cast<int>((bytes + kPiece - 1) / kPiece), [&](int piece) {
        const size_t at = piece * kPiece;
        std::memcpy(to.Bytes() + at, from.Bytes() + at, std::min(kPiece, bytes - at));
    });
    *this = std::move(copy);
}

void CImage::Attach(void* block) {
    Free();
    if (!block)
        throw CodedError(kStitchNoPicture);
    auto* header = static_cast<BITMAPINFOHEADER*>(LockBlock(block));
    if (!header)
        throw std::bad_alloc();
    const int width = header->biWidth, height = header->biHeight, bits = header->biBitCount;
    if (!IsKnownDepth(bits) || width < 1 || height < 1) {
        UnlockBlock(block);
        throw CodedError(kStitchNoPicture);
    }
    header->biSizeImage = static_cast<DWORD>(uint64_t(RowStride(width, bits)) * height);
    Take(block, true, width, height, bits);
    pixels_ = reinterpret_cast<uint8_t*>(header) + HeadBytes(bits);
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

void CImage::Lock() {
    if (pixels_)
        return;
    auto* bytes = static_cast<uint8_t*>(LockBlock(block_));
    if (!bytes)
        throw std::bad_alloc();
    pixels_ = bytes + HeadBytes(bits_);
}

void CImage::Unlock() {
    if (std::exchange(pixels_, nullptr))
        UnlockBlock(block_);
}

void CImage::ToRgb24() {
    if (bits_ != 8)
        return;
    CImage wide;
    wide.Create(width_, height_);
    wide.Lock();
    Lock();
    for (int y = 0; y < height_; ++y)
        for (int x = 0; x < width_; ++x)
            std::memset(wide.Row(y) + 3 * x, Row(y)[x], 3);
    wide.Unlock();
    wide.path_ = std::move(path_);
    *this = std::move(wide);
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
