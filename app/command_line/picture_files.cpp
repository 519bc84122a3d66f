#include "app/command_line/picture_files.h"

#include "app/decoding/turning.h"
#include "app/decoding/upright_bitmap.h"
#include "codec/rewriting.h"
#include "platform/drawing/bitmaps.h"
#include "platform/numbers.h"
#include "platform/system/memory.h"
#include "platform/system/text.h"
#include "port/port.h"

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <memory>
#include <utility>

namespace {

constexpr int32_t kQuality = 95;

using Document = std::unique_ptr<ZelPicture, int32_t (*)(ZelPicture*)>;

FileReference ReferenceTo(const std::string& path) {
    return FileReference(Zel0FSRCreateAbs(FromHostPath(std::filesystem::absolute(path)).c_str()));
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

SIZE StoredSize(ZelPicture* document) {
    constexpr ZoomFactor kFullSize{1, 1};
    SIZE size{};
    zelPictureGetSize(document, &kFullSize, &size.cx, &size.cy);
    return size;
}

} // namespace

std::optional<SIZE> ReadPictureSize(const std::string& path) {
    const Document document = Import(path, kImportInformation);
    if (!document)
        return std::nullopt;
    return PixelTurn::OfDocument(document.get()).SizeAfter(StoredSize(document.get()));
}

bool IsCutOff(const std::string& path) {
    return zelIsCutOffJpeg(FromHostPath(std::filesystem::absolute(path)).c_str());
}

HANDLE LoadPicture(const std::string& path) {
    return LoadUprightDib(FromHostPath(std::filesystem::absolute(path)), nullptr).Release();
}

int32_t SavePicture(const std::string& path, HANDLE picture, const RECT& part, CancelFunction cancel,
                    const std::function<void()>& whenCopied) {
    const int32_t width = part.right - part.left, height = part.bottom - part.top, bits = 24;
    const Document document = NewDocument();
    ZelLayer* const layer = zelCreateLayer(0, 0, width, height, nullptr);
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
    if (whenCopied)
        whenCopied();
    ExportOptions options{};
    options.size = sizeof options;
    options.cancel = cancel;
    return zelExportImageRef(nullptr, ReferenceTo(path).get(), document.get(), &options);
}
