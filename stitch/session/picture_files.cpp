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
// The signature takes 2 bytes, the length 4 and a zero 4, so the offset of the pixels stands at
// byte 10 and the head ends at 14.
constexpr size_t kFileHead = 14, kPixelOffsetAt = 10;

bool IsJpeg(const std::filesystem::path& path) {
    const std::string ending = path.extension();
    return strcasecmp(ending.c_str(), ".JPG") == 0 || strcasecmp(ending.c_str(), ".JPEG") == 0;
}

} // namespace

void CImage::Load(const char16_t* path, int firstRow, int lastRow) {
    // Copied first, because path_ is replaced below together with everything else and has to be
    // set again afterwards.
    const std::u16string name = path ? path : path_;
    CImage loaded;
    if (const std::filesystem::path file = ToHostPath(name); IsJpeg(file)) {
        BlockOwner picture;
        LoadHostPicture(name.c_str(), picture);
        // Attach can throw, and until release the block still belongs to picture, which then gives
        // it back.
        loaded.Attach(picture.get());
        picture.release();
    } else {
        loaded.ReadFile(file, firstRow, lastRow);
    }
    *this = std::move(loaded);
    path_ = name;
}

void CImage::ReadFile(const std::string& path, int firstRow, int lastRow) {
    File file(path.c_str(), O_RDONLY);
    const std::vector<uint8_t> bytes = file.ReadHead(kFileHead + sizeof(BITMAPINFOHEADER));
    const BoundedBytes<kStitchNoMemory> head(bytes);
    const auto info = LoadAs<BITMAPINFOHEADER>(&bytes[kFileHead]);
    // lastRow is the first row not wanted: of 60 rows, asking for 50 to 100 leaves 10.
    const int rows = std::min<int>(lastRow, info.biHeight) - firstRow;
    if (head.U16(0) != kSignature || info.biSize != sizeof info || !IsKnownDepth(info.biBitCount) ||
        info.biWidth < 1 || rows < 1)
        throw CodedError(kStitchNoMemory);
    const auto stride = RowStride<uint64_t>(info.biWidth, info.biBitCount);
    file.ExpectBytes(stride * info.biHeight);
    Create(info.biWidth, rows, info.biBitCount);
    file.Read(bytes.size(), pixels_ - PaletteSize(bits_) * sizeof(RGBQUAD),
              PaletteSize(bits_) * sizeof(RGBQUAD));
    // Rows before firstRow are skipped in the file: with 80 pixels of 24 bits a row takes 240
    // bytes, so row 10 begins 2400 bytes on.
    file.Read(head.U32(kPixelOffsetAt) + stride * firstRow, pixels_, PixelBytes());
    ToRgb24();
}

void CImage::Save(std::u16string_view path) const {
    std::filesystem::path name = ToHostPath(path);
    if (IsJpeg(name))
        name.replace_extension("BMP");
    const size_t headBytes = HeadBytes(bits_), bytes = headBytes + PixelBytes();
    File file(name.c_str(), File::kWriting);
    file.Write(ByteRecord().U16(kSignature).U32(kFileHead + bytes).U32(0).U32(kFileHead + headBytes).Get());
    // Header, palette and pixels lie in one stretch; with 24 bits there is no palette, and the
    // pixels begin at byte 14 + 40 = 54.
    file.Write(pixels_ - headBytes, bytes);
}
