#include "app/command_line/picture_files.h"

#include "platform/drawing/bitmaps.h"
#include "platform/numbers.h"
#include "platform/system/memory.h"
#include "port/port.h"

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <memory>
#include <utility>

namespace {

constexpr int32_t kQuality = 95;
constexpr int32_t kOrientation = kItemTagsPicture + 10;

using Document = std::unique_ptr<void, int32_t (*)(HANDLE)>;

FileReference ReferenceTo(const std::string& path) {
    return FileReference(Zel0FSRCreateAbs(std::filesystem::absolute(path).u16string().c_str()));
}

Document NewDocument() {
    return {zelCreatePicture(nullptr), zelDestroyPicture};
}

// Null when the file can't be read.
Document Import(const std::string& path, int32_t mode) {
    Document document = NewDocument();
    ImportOptions options{};
    options.size = sizeof options;
    options.flags = kImport24;
    options.mode = mode;
    if (zelImportToPictureRef(nullptr, document.get(), ReferenceTo(path).get(), &options) != 0)
        document = nullptr;
    return document;
}

SIZE StoredSize(HANDLE document) {
    constexpr ZoomFactor kFullSize{1, 1};
    SIZE size{};
    zelPictureGetSize(document, &kFullSize, &size.cx, &size.cy);
    return size;
}

// How the stored rows and columns become those of the upright picture.
struct Turn {
    bool fromRight = false, fromBottom = false; // where the upright picture's top left corner is stored
    bool liesOnSide = false;                    // its rows are stored as columns

    static Turn Of(HANDLE document) {
        constexpr Turn kTurns[] = {{},
                                   {true, false, false},
                                   {true, true, false},
                                   {false, true, false},
                                   {false, false, true},
                                   {false, true, true},
                                   {true, true, true},
                                   {true, false, true}};
        uint16_t orientation = 0; // 1 to 8, as EXIF counts them
        zelGetPictureProperty(document, kOrientation, &orientation, sizeof orientation, nullptr);
        return orientation >= 1 && orientation <= std::size(kTurns) ? kTurns[orientation - 1] : Turn{};
    }
    SIZE SizeAfter(const SIZE& stored) const { return liesOnSide ? SIZE{stored.cy, stored.cx} : stored; }
};

// An empty bitmap in a block of the platform, which is locked.
uint8_t* NewBitmap(int32_t width, int32_t height, HANDLE& block) {
    const size_t bytes = size_t(RowStride(width)) * height;
    block = GlobalAlloc(GMEM_MOVEABLE, sizeof(BITMAPINFOHEADER) + bytes);
    auto* start = static_cast<uint8_t*>(block ? GlobalLock(block) : nullptr);
    if (!start)
        return nullptr;
    BITMAPINFOHEADER header{};
    header.biSize = sizeof header;
    header.biWidth = width;
    header.biHeight = height;
    header.biPlanes = 1;
    header.biBitCount = 24;
    header.biSizeImage = DWORD(bytes);
    std::memcpy(start, &header, sizeof header);
    return start + sizeof header;
}

// From rows that begin at the top to rows that begin at the bottom.
void CopyUpright(const uint8_t* stored, const SIZE& storedSize, const Turn& turn, uint8_t* rows) {
    constexpr int kPixel = 3;
    // Rows that are written side by side, so that a stored row is not fetched anew for each of its pixels.
    constexpr int kBand = 8;
    const ptrdiff_t storedRow = RowStride(storedSize.cx);
    const uint8_t* corner = stored + (turn.fromRight ? kPixel * (storedSize.cx - 1) : 0) +
                            (turn.fromBottom ? storedRow * (storedSize.cy - 1) : 0);
    ptrdiff_t right = turn.fromRight ? -kPixel : kPixel, down = turn.fromBottom ? -storedRow : storedRow;
    if (turn.liesOnSide)
        std::swap(right, down);

    const SIZE size = turn.SizeAfter(storedSize);
    const ptrdiff_t row = RowStride(size.cx);
    uint8_t* top = rows + row * (size.cy - 1);
    if (right == kPixel) {
        for (int y = 0; y < size.cy; ++y)
            std::memcpy(top - row * y, corner + down * y, row);
        return;
    }
    for (int band = 0; band < size.cy; band += kBand)
        for (int x = 0; x < size.cx; ++x)
            for (int y = band; y < std::min(band + kBand, size.cy); ++y)
                std::memcpy(top - row * y + kPixel * x, corner + right * x + down * y, kPixel);
}

} // namespace

std::optional<SIZE> ReadPictureSize(const std::string& path) {
    const Document document = Import(path, kImportInformation);
    if (!document)
        return std::nullopt;
    return Turn::Of(document.get()).SizeAfter(StoredSize(document.get()));
}

bool IsCutOff(const std::string& path) {
    constexpr char kMarker = '\xFF';
    constexpr int kStart = 0xD8, kEnd = 0xD9, kFirstRestart = 0xD0;
    std::ifstream file(path, std::ios::binary);
    std::string bytes(std::filesystem::file_size(path), 0);
    file.read(bytes.data(), std::streamsize(bytes.size()));
    const auto byteAt = [&](size_t i) { return i < bytes.size() ? uint8_t(bytes[i]) : 0; };
    if (byteAt(0) != uint8_t(kMarker) || byteAt(1) != kStart)
        return false;
    for (size_t at = 2; (at = bytes.find(kMarker, at)) != bytes.npos;) {
        const int kind = byteAt(++at);
        if (kind == kEnd)
            return false;
        // Within the pixels markers are escaped, repeated, or mark a restart; all others have a length.
        const bool isWithinPixels = kind == 0 || (kind >= kFirstRestart && kind < kStart);
        if (kind != uint8_t(kMarker))
            at += isWithinPixels ? 1 : 1 + byteAt(at + 1) * 256 + byteAt(at + 2);
    }
    return true;
}

HANDLE LoadPicture(const std::string& path) {
    Document document = Import(path, kImportFlattened);
    if (!document)
        return nullptr;
    const Turn turn = Turn::Of(document.get());
    const SIZE size = StoredSize(document.get());
    const int32_t rowBytes = RowStride(size.cx);
    const std::unique_ptr<BlockRecord, int32_t (*)(BlockRecord*)> seen(
        zelCreateBlock(int64_t{rowBytes} * size.cy, kBlockTopDown, nullptr), zelDestroyBlock);
    if (!seen)
        return nullptr;
    seen->rect = {0, 0, size.cx, size.cy};
    seen->bitsPerPixel = 24;
    seen->stride = rowBytes;
    std::memset(seen->data, 255, size_t(rowBytes) * size.cy);
    if (zelGetPictureBits(seen.get(), document.get(), 0, 0, size.cx, size.cy, 0) != 0)
        return nullptr;
    document = nullptr; // its pixels may be many

    const SIZE upright = turn.SizeAfter(size);
    HANDLE bitmap = nullptr;
    uint8_t* rows = NewBitmap(upright.cx, upright.cy, bitmap);
    if (!rows)
        return nullptr;
    CopyUpright(seen->data, size, turn, rows);
    GlobalUnlock(bitmap);
    return bitmap;
}

int32_t SavePicture(const std::string& path, HANDLE picture, const RECT& part, CancelFunction cancel) {
    const int32_t width = part.right - part.left, height = part.bottom - part.top, bits = 24;
    const Document document = NewDocument();
    const HANDLE layer = zelCreateLayer(0, 0, width, height, nullptr);
    if (zelInsertLayer(document.get(), layer, 0) == 0) {
        zelDestroyLayer(layer);
        return kImagingMemory;
    }
    for (const auto& [id, value] :
         {std::pair{kPictureWidth, width}, {kPictureHeight, height}, {kPictureBitsPerPixel, bits}})
        zelSetPictureProperty(document.get(), id, &value, sizeof value, 0);
    zelSetPictureProperty(document.get(), kSaveQuality, &kQuality, sizeof kQuality, 0);
    zelSetLayerProperty(layer, kLayerBitsPerPixel, &bits, sizeof bits, 0);

    const auto* block = static_cast<const uint8_t*>(GlobalLock(picture));
    if (!block)
        return kImagingMemory;
    BITMAPINFOHEADER header;
    std::memcpy(&header, block, sizeof header);
    const int32_t rowBytes = RowStride(header.biWidth);
    const uint8_t* topLeft = block + sizeof header + size_t(rowBytes) * (part.bottom - 1) + part.left * 3;
    const int32_t error = zelSetLayerBits(topLeft, layer, 0, 0, width, height, -rowBytes, 0);
    GlobalUnlock(picture);
    if (error != 0)
        return error;
    ExportOptions options{};
    options.size = sizeof options;
    options.cancel = cancel;
    return zelExportImageRef(nullptr, ReferenceTo(path).get(), document.get(), &options);
}
