// A picture's file is laid out like a bitmap file: a short head, then the picture's block as it is.
#include "platform/byte_record.h"
#include "platform/bytes.h"
#include "platform/system/text.h"
#include "stitch/session/file.h"
#include "stitch/session/picture.h"

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <strings.h>

namespace {

// No ordinary bitmap file begins with these bytes.
constexpr uint16_t kSignature = 0x424D;
constexpr size_t kFileHead = 14, kPixelOffsetAt = 10;

bool IsJpeg(const std::filesystem::path& path) {
    const std::string ending = path.extension();
    return strcasecmp(ending.c_str(), ".JPG") == 0 || strcasecmp(ending.c_str(), ".JPEG") == 0;
}

} // namespace

void CImage::Load(const char16_t* path, const RECT& part) {
    const std::u16string name = path ? path : path_;
    CImage loaded;
    if (const std::filesystem::path file = ToHostPath(name); IsJpeg(file)) {
        BlockOwner picture;
        LoadHostPicture(name.c_str(), picture);
        loaded.Attach(picture.get());
        picture.release();
    } else {
        loaded.ReadFile(file, part);
    }
    *this = std::move(loaded);
    path_ = name;
}

void CImage::ReadFile(const std::string& path, const RECT& part) {
    File file(path.c_str(), O_RDONLY);
    const std::vector<uint8_t> bytes = file.ReadHead(kFileHead + sizeof(BITMAPINFOHEADER));
    const BoundedBytes<kStitchNoMemory> head(bytes);
    const auto info = LoadAs<BITMAPINFOHEADER>(&bytes[kFileHead]);
    const RECT read = Intersect(part, {0, 0, info.biWidth, info.biHeight});
    if (head.U16(0) != kSignature || info.biSize != sizeof info || !IsKnownDepth(info.biBitCount) ||
        IsEmpty(read))
        throw CodedError(kStitchNoMemory);
    const auto stride = RowStride<uint64_t>(info.biWidth, info.biBitCount);
    file.ExpectBytes(stride * info.biHeight);
    Create(WidthOf(read), HeightOf(read), info.biBitCount);
    file.Read(bytes.size(), pixels_ - PaletteSize(bits_) * sizeof(RGBQUAD),
              PaletteSize(bits_) * sizeof(RGBQUAD));
    // Whole rows at once, or of each what is wanted.
    const uint64_t first = head.U32(kPixelOffsetAt) + stride * read.top + uint64_t(read.left) * bits_ / 8;
    if (uint64_t(stride_) == stride && read.left == 0)
        file.Read(first, pixels_, PixelBytes());
    else
        for (int row = 0; row < height_; ++row)
            file.Read(first + stride * row, Row(row), size_t(width_) * bits_ / 8);
    ToRgb24();
}

void CImage::Save(std::u16string_view path) const {
    std::filesystem::path name = ToHostPath(path);
    if (IsJpeg(name))
        name.replace_extension("BMP");
    const size_t headBytes = HeadBytes(bits_), bytes = headBytes + PixelBytes();
    File file(name.c_str(), File::kWriting);
    file.Write(ByteRecord().U16(kSignature).U32(kFileHead + bytes).U32(0).U32(kFileHead + headBytes).Get());
    file.Write(pixels_ - headBytes, bytes);
}
