// A picture's file is laid out like a bitmap file: a short head, then the picture's block as it is.
#include "platform/system/text.h"
#include "stitch/session/file.h"
#include "stitch/session/host_callbacks.h"
#include "stitch/session/picture.h"

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <strings.h>

using namespace stitch_files;

namespace {

// No ordinary bitmap file begins with these bytes.
constexpr uint8_t kSignature[2] = {0x4D, 0x42};
constexpr size_t kFileHead = 14, kFileSizeAt = 2, kPixelOffsetAt = 10;

bool IsJpeg(const std::filesystem::path& path) {
    const std::string ending = path.extension();
    return strcasecmp(ending.c_str(), ".JPG") == 0 || strcasecmp(ending.c_str(), ".JPEG") == 0;
}

} // namespace

void CImage::Load(const char16_t* path, const RECT& part) {
    CImage loaded;
    loaded.path_ = path ? path : path_;
    if (const std::filesystem::path file = ToHostPath(loaded.path_); IsJpeg(file)) {
        HostPicture picture;
        LoadHostPicture(loaded.path_.c_str(), picture);
        loaded.Attach(picture.get());
        picture.release();
    } else {
        loaded.ReadFile(file, part);
    }
    *this = std::move(loaded);
}

void CImage::ReadFile(const std::string& path, const RECT& part) {
    File file(path, O_RDONLY);
    uint8_t head[kFileHead];
    BITMAPINFOHEADER info;
    file.Read(head, sizeof head);
    file.Read(&info, sizeof info);
    const uint64_t pixelOffset = uint32_t(Get(head + kPixelOffsetAt));
    if (std::memcmp(head, kSignature, sizeof kSignature) != 0 || info.biSize != sizeof info ||
        !IsKnownDepth(info.biBitCount) || info.biWidth < 1 || info.biHeight < 1)
        throw CodedError(kStitchNoMemory);
    const auto stride = RowStride<uint64_t>(info.biWidth, info.biBitCount);
    if (stride > INT32_MAX || file.Size() < pixelOffset + stride * info.biHeight)
        throw CodedError(kStitchNoMemory);

    const RECT read = Intersect(part, {0, 0, info.biWidth, info.biHeight});
    if (IsEmpty(read))
        throw CodedError(kStitchNoMemory);
    Create(WidthOf(read), HeightOf(read), info.biBitCount);
    Lock();
    const DWORD room = PaletteSize(bits_), colors = info.biClrUsed ? std::min(info.biClrUsed, room) : room;
    file.Read(pixels_ - room * sizeof(RGBQUAD), colors * sizeof(RGBQUAD));
    // Whole rows at once, or of each what is wanted.
    const uint64_t first = pixelOffset + stride * read.top + uint64_t(read.left) * bits_ / 8;
    if (uint64_t(stride_) == stride)
        file.ReadAt(first, pixels_, PixelBytes() - (first - pixelOffset) % stride);
    else
        for (int row = 0; row < height_; ++row)
            file.ReadAt(first + stride * row, Row(row), size_t(width_) * bits_ / 8);
    Unlock();
    ToRgb24();
}

void CImage::Save(std::u16string_view path) const {
    std::filesystem::path name = ToHostPath(path);
    if (IsJpeg(name))
        name.replace_extension("BMP");
    const LockedBlock block(block_);
    const size_t bytes = HeadBytes(bits_) + PixelBytes();
    uint8_t head[kFileHead] = {kSignature[0], kSignature[1]};
    Put(head + kFileSizeAt, int32_t(uint32_t(kFileHead + bytes)));
    Put(head + kPixelOffsetAt, int32_t(kFileHead + HeadBytes(bits_)));
    File file(name, kWriting);
    file.Write(head, sizeof head);
    file.Write(block.Bytes(), bytes);
}
