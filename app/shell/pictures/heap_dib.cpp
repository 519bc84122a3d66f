/*
 * Moves pixels between picture elements and packed bitmaps in memory, and writes either of them as
 * BMP files. Copying in both directions first asks HasFormOf whether bitmap and picture match,
 * then describes the rows with RowsOf, which turns the bottom-up storage into coordinates that
 * count from the top. New layers are filled through the same description. The two file writers
 * share WriteBmpFile, which puts the file header in front and deletes what a failed attempt
 * leaves. A bitmap is written straight from its block, a picture in bands, read and written in
 * turn.
 */
#include "app/shell/pictures/heap_dib.h"

#include "app/decoding/upright_bitmap.h"
#include "app/shell/pictures/picture_layers.h"
#include "platform/kernel/files.h"
#include "platform/numbers.h"
#include "platform/rects.h"
#include "viewpane/viewpane.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <cstring>
#include <string>

namespace {

constexpr size_t kFileHeaderBytes = 14;
constexpr size_t kPaletteEntryBytes = 4;
// The most that one WriteFile call gets, and roughly the size of a band of picture rows.
constexpr size_t kBytesAtOnce = 10 << 20;

const BITMAPINFOHEADER* HeaderOf(HeapDib dib) {
    return static_cast<const BITMAPINFOHEADER*>(zelHeapLock(nullptr, dib, 0));
}

size_t PixelBytes(const BITMAPINFOHEADER& header) {
    return RowStride(size_t(header.biWidth), header.biBitCount) * std::abs(int64_t{header.biHeight});
}

// Of the header with its palette.
size_t HeadBytes(const BITMAPINFOHEADER& header) {
    // A palette count of 0 means a full palette up to 8 bits, but none above. An 8-bit bitmap with
    // 0 gives 40 + 4 * 256 = 1064 bytes, a 24-bit one just the 40 of the header.
    const bool hasFullPalette = header.biClrUsed == 0 && header.biBitCount <= 8;
    return sizeof header + kPaletteEntryBytes * (hasFullPalette ? 1u << header.biBitCount : header.biClrUsed);
}

// A bitmap stored top-down has a negative height and so fails here. RowsOf relies on that.
bool HasFormOf(const BITMAPINFOHEADER* header, ZelObject picture) {
    const SIZE size = PictureSize(picture);
    return picture && header && header->biBitCount == kPixel24 && header->biWidth == size.cx &&
           header->biHeight == size.cy;
}

// All rows of a 24-bit bitmap.
LayerBitsRecord RowsOf(const BITMAPINFOHEADER* header) {
    const ptrdiff_t stride = RowStride(header->biWidth);
    LayerBitsRecord rows;
    // The last row in memory is the top row of the picture, so the data starts there and a
    // negative stride leads down the picture. The const is cast away because the record serves for
    // reading and for writing.
    rows.data = reinterpret_cast<uint8_t*>(const_cast<BITMAPINFOHEADER*>(header + 1)) +
                stride * (header->biHeight - 1);
    rows.rect = {0, 0, header->biWidth, header->biHeight};
    rows.stride = static_cast<int32_t>(-stride);
    return rows;
}

std::array<uint8_t, kFileHeaderBytes> FileHeader(size_t fileBytes, size_t pixelOffset) {
    constexpr int kSizeAt = 2, kOffsetAt = 10;
    std::array<uint8_t, kFileHeaderBytes> bytes{'B', 'M'};
    // Both numbers are stored with the lowest byte first: an offset of 14 + 1064 = 1078 becomes
    // 0x36, 0x04, 0, 0.
    for (int i = 0; i < 4; ++i) {
        bytes[kSizeAt + i] = static_cast<uint8_t>(fileBytes >> 8 * i);
        bytes[kOffsetAt + i] = static_cast<uint8_t>(pixelOffset >> 8 * i);
    }
    return bytes;
}

bool WriteAll(HANDLE file, const void* data, size_t size) {
    // A call may write less than it was asked to, so the loop goes on from what was really
    // written. Success with 0 bytes counts as failure, or the loop would not end.
    for (size_t done = 0; done < size;) {
        DWORD written = 0;
        const auto piece = static_cast<DWORD>(std::min(size - done, kBytesAtOnce));
        if (!WriteFile(file, static_cast<const uint8_t*>(data) + done, piece, &written, nullptr) || !written)
            return false;
        done += written;
    }
    return true;
}

// `write` writes all that follows the file's own header: so many bytes.
bool WriteBmpFile(std::u16string_view path, const BITMAPINFOHEADER& header, size_t bytes,
                  const std::function<bool(HANDLE file)>& write) {
    // The file's own size field has 32 bits, and it counts the file header too.
    if (path.size() >= MAX_PATH || kFileHeaderBytes + bytes > UINT32_MAX)
        return false;
    const std::u16string name(path);
    const HANDLE file =
        CreateFileW(name.c_str(), GENERIC_WRITE, 0, nullptr, CREATE_ALWAYS, FILE_ATTRIBUTE_NORMAL, nullptr);
    if (file == INVALID_HANDLE_VALUE)
        return false;
    const auto fileHeader = FileHeader(kFileHeaderBytes + bytes, kFileHeaderBytes + HeadBytes(header));
    const bool isWritten = WriteAll(file, fileHeader.data(), fileHeader.size()) && write(file);
    // CloseHandle stands first so that the file is closed even after a failed write, and it must
    // be closed before it is deleted. A failed close counts as a failed write.
    if (CloseHandle(file) && isWritten)
        return true;
    DeleteFileW(name.c_str());
    return false;
}

} // namespace

void InitBitmapInfoHeader(BITMAPINFOHEADER& header, int32_t width, int32_t height, int32_t bits) {
    header.biSize = sizeof header;
    header.biWidth = width;
    header.biHeight = height;
    header.biPlanes = 1;
    header.biBitCount = bits <= 1 ? 1 : bits <= 4 ? 4 : bits <= 8 ? 8 : 24;
    header.biClrUsed = bits <= 8 ? 1u << header.biBitCount : 0;
    // Comes last, because PixelBytes reads the width, height and bit count set above.
    header.biSizeImage = static_cast<DWORD>(PixelBytes(header));
}

SIZE DibSize(HeapDib dib) {
    const BITMAPINFOHEADER* header = HeaderOf(dib);
    return header ? SIZE{header->biWidth, header->biHeight} : SIZE{};
}

HeapDib CreateDibFromPicture(ZelObject picture) {
    HeapBlock dib = NewDib(PictureSize(picture));
    // The caller gets the block, and has to free it, only after a successful copy. Otherwise it
    // stays with the HeapBlock.
    return CopyPictureIntoDib(picture, dib.Handle()) ? dib.Release() : nullptr;
}

bool CopyPictureIntoDib(ZelObject picture, HeapDib dib) {
    const BITMAPINFOHEADER* header = HeaderOf(dib);
    if (!HasFormOf(header, picture))
        return false;
    LayerBitsRecord rows = RowsOf(header);
    return Send(picture, kPictureReadBits, 0, &rows) != 0;
}

bool CopyDibIntoPicture(HeapDib dib, const RECT& part, ZelObject picture) {
    const BITMAPINFOHEADER* header = HeaderOf(dib);
    if (!HasFormOf(header, picture))
        return false;
    LayerBitsRecord rows = RowsOf(header);
    rows.rect = Intersect(rows.rect, part);
    // Moves the start to the first pixel of the clipped part. With top 2 and left 5 that is two
    // rows back in memory, as the stride is negative, and 15 bytes forward.
    rows.data = static_cast<uint8_t*>(rows.data) + ptrdiff_t{rows.stride} * rows.rect.top +
                rows.rect.left * (kPixel24 / 8);
    return Send(Send(picture, kPictureGetLayer, 1), kLayerWriteBits, 0, &rows) != 0;
}

ObjectRef CreateLayerFromDib(const void* dib) {
    const auto* header = static_cast<const BITMAPINFOHEADER*>(dib);
    // RowsOf needs a positive height, so bitmaps stored top-down are refused as well.
    if (!header || header->biBitCount != kPixel24 || header->biWidth <= 0 || header->biHeight <= 0)
        return {};
    LayerBitsRecord rows = RowsOf(header);
    ObjectRef layer = ObjectRef::New(kClassLayer);
    const bool isMade = Send(layer, kLayerCreate, 0, &rows.rect) && Send(layer, kLayerSetDepth, kPixel24) &&
                        Send(layer, kLayerWriteBits, 0, &rows);
    return isMade ? layer : ObjectRef();
}

ObjectRef CreatePictureFromDib(const void* dib) {
    return WrapImageInPicture(CreateLayerFromDib(dib));
}

ObjectRef CreatePictureFromDibHandle(HeapDib dib) {
    return CreatePictureFromDib(HeaderOf(dib));
}

bool IsDibTooLarge(HeapDib dib) {
    const BITMAPINFOHEADER* header = HeaderOf(dib);
    // 40000 x 40000 pixels in 24 bits already take 4.8 billion bytes, more than 32 bits can count.
    return header && (IsTooLargeForLayer(DibSize(dib)) ||
                      kFileHeaderBytes + HeadBytes(*header) + PixelBytes(*header) > UINT32_MAX);
}

bool WriteDibToBmpFile(std::u16string_view path, HeapDib dib) {
    const BITMAPINFOHEADER* header = HeaderOf(dib);
    if (!header)
        return false;
    // A size given in the header goes before the computed one, which would not hold for compressed
    // pixels. The check against the block's size keeps the writer from reading past its end.
    const size_t bytes =
        HeadBytes(*header) + (header->biSizeImage ? header->biSizeImage : PixelBytes(*header));
    return bytes <= zelHeapSize(nullptr, dib) &&
           WriteBmpFile(path, *header, bytes, [&](HANDLE file) { return WriteAll(file, header, bytes); });
}

bool WritePictureToBmpFile(std::u16string_view path, ZelObject picture,
                           const std::function<void(int percent)>& report) {
    const SIZE size = PictureSize(picture);
    if (size.cx <= 0 || size.cy <= 0)
        return false;
    BITMAPINFOHEADER header{};
    InitBitmapInfoHeader(header, size.cx, size.cy, kPixel24);
    // The added row keeps the count above 0 even for very wide pictures. A width of 4000 has rows
    // of 12000 bytes and gets bands of 873 + 1 = 874 rows.
    const int32_t stride = RowStride(size.cx), bandRows = static_cast<int32_t>(kBytesAtOnce / stride + 1);
    const HeapBlock band(size_t(stride) * bandRows);
    const auto writeBand = [&](HANDLE file, int32_t top, int32_t bottom) {
        const size_t bytes = size_t(stride) * (bottom - top);
        std::memset(band.As<void>(), UINT8_MAX, bytes); // shows where the picture is transparent
        const LayerBitsRecord rows = {.data = band.As<uint8_t>() + bytes - stride,
                                      .rect = {0, top, size.cx, bottom},
                                      .stride = -stride};
        return Send(picture, kPictureReadBits, 0, &rows) && WriteAll(file, band.As<void>(), bytes);
    };
    return band && WriteBmpFile(path, header, sizeof header + PixelBytes(header), [&](HANDLE file) {
               bool isWritten = WriteAll(file, &header, sizeof header);
               // BMP files begin with the lowest row, so the bands go upwards. With 2000 rows in
               // bands of 874 they are 1126 to 2000, 252 to 1126 and 0 to 252, and the reports are
               // 0, 43 and 87. 100 is not reported, as each report comes before its band.
               for (int32_t bottom = size.cy; bottom > 0 && isWritten; bottom -= bandRows) {
                   report(100 * (size.cy - bottom) / size.cy);
                   isWritten = writeBand(file, std::max(bottom - bandRows, 0), bottom);
               }
               return isWritten;
           });
}
