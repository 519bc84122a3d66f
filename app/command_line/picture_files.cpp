/*
 * Reads and writes picture files through the imaging functions. Sizes come from an import for
 * information only, pictures come as upright bitmaps, and the panorama is copied into a document
 * of one layer and exported. Paths are made absolute and converted before they go to those
 * functions. The checks on names and sides tell the caller beforehand, or after a failure, why a
 * file can't be written.
 */
#include "app/command_line/picture_files.h"

#include "app/decoding/turning.h"
#include "app/decoding/upright_bitmap.h"
#include "codec/rewriting.h"
#include "imaging/layers.h"
#include "platform/drawing/bitmaps.h"
#include "platform/numbers.h"
#include "platform/system/memory.h"
#include "platform/system/text.h"
#include "port/port.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <filesystem>

#include <fcntl.h>
#include <strings.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

constexpr int32_t kQuality = 95;
constexpr int32_t kLongestJpegSide = 65500, kLongestTgaSide = 60000;

FileReference ReferenceTo(const std::string& path) {
    return FileReference(Zel0FSRCreateAbs(FromHostPath(std::filesystem::absolute(path)).c_str()));
}

// Null when the file can't be read.
OwnedPicture Import(const std::string& path, int32_t mode) {
    OwnedPicture document(zelCreatePicture(nullptr));
    ImportOptions options{};
    options.size = sizeof options;
    options.flags = kImport24;
    options.mode = mode;
    if (zelImportToPictureRef(nullptr, document, ReferenceTo(path).get(), &options) != 0)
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
    const OwnedPicture document = Import(path, kImportInformation);
    if (!document)
        return std::nullopt;
    // The size after the document's turn, so that it matches the upright picture from LoadPicture.
    return PixelTurn::OfDocument(document).SizeAfter(StoredSize(document));
}

bool IsCutOff(const std::string& path) {
    return zelIsCutOff(FromHostPath(std::filesystem::absolute(path)).c_str());
}

HANDLE LoadPicture(const std::string& path) {
    return LoadUprightDib(FromHostPath(std::filesystem::absolute(path)), nullptr).Release();
}

bool HasLongPath(const std::string& path) {
    // MAX_PATH includes the end mark, so of its 260 units a path may use 259.
    return FromHostPath(std::filesystem::absolute(path)).size() >= MAX_PATH;
}

const char* WhyNotForSaving(const std::string& path) {
    struct stat found {};
    const bool isThere = lstat(path.c_str(), &found) == 0;
    // A single name can be too long for the file system though the whole path is short enough;
    // only lstat tells.
    if (HasLongPath(path) || (!isThere && errno == ENAMETOOLONG))
        return "its name or the path to it is too long";
    if (isThere && S_ISDIR(found.st_mode))
        return "a folder has this name";
    // Made absolute first, since a bare "a.jpg" has no parent folder to ask about.
    return access(std::filesystem::absolute(path).parent_path().c_str(), W_OK) == 0
               ? nullptr
               : "choose another folder with --output";
}

std::string TakeFreeName(const std::string& folder) {
    for (int i = 1;; ++i) {
        const std::string name = i == 1 ? "panorama.jpg" : "panorama-" + std::to_string(i) + ".jpg";
        const std::string path = std::filesystem::path(folder) / name;
        // O_EXCL makes looking and taking one step: an existing panorama.jpg leads on to
        // panorama-2.jpg, and two programs don't take the same name. After an error other than
        // EEXIST the path is returned all the same, and saving is left to report the failure.
        const int file = open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL, 0666);
        if (file >= 0)
            close(file);
        if (file >= 0 || errno != EEXIST)
            return path;
    }
}

bool IsTooLongFor(const std::string& path, int32_t side) {
    const std::string ending = std::filesystem::path(path).extension();
    const auto endsIn = [&](const char* known) { return strcasecmp(ending.c_str(), known) == 0; };
    // A side of 62000 fits a .jpg but not a .tga; other endings have no limit here.
    return endsIn(".tga") ? side > kLongestTgaSide
                          : (endsIn(".jpg") || endsIn(".jpeg")) && side > kLongestJpegSide;
}

int32_t SavePicture(const std::string& path, HANDLE picture, const RECT& part, CancelFunction cancel,
                    const std::function<void()>& whenCopied) {
    const int32_t width = part.right - part.left, height = part.bottom - part.top;
    const OwnedPicture document(zelCreatePicture(nullptr));
    OwnedLayer made = NewLayer({0, 0, width, height}, kPixel24);
    if (zelInsertLayer(document, made, 0) <= 0)
        return kImagingMemory;
    // The document owns the layer from here on. Had the insertion failed, made would still hold
    // it.
    ZelLayer* const layer = made.release();
    SetPropertyOf(document, kPictureWidth, width);
    SetPropertyOf(document, kPictureHeight, height);
    SetPropertyOf(document, kPictureBitsPerPixel, kPixel24);
    SetPropertyOf(document, kSaveQuality, kQuality);

    const auto* block = static_cast<const uint8_t*>(GlobalLock(picture));
    if (!block)
        return kImagingMemory;
    BITMAPINFOHEADER header;
    std::memcpy(&header, block, sizeof header);
    const int32_t rowBytes = RowStride(header.biWidth);
    // Rows are stored from the bottom up, so the top one is row part.bottom - 1, and the negative
    // step walks down from there: with a bottom of 100 it starts at row 99. size_t keeps the
    // product from overflowing in large panoramas.
    const uint8_t* topLeft = block + sizeof header + size_t(rowBytes) * (part.bottom - 1) + part.left * 3;
    const bool isCopied = WritePixels(layer, {0, 0, width, height}, topLeft, -rowBytes);
    GlobalUnlock(picture);
    if (!isCopied)
        return kImagingNotMade;
    // The bitmap isn't touched after this point, so the caller may release what it came from while
    // the export runs.
    if (whenCopied)
        whenCopied();
    ExportOptions options{};
    options.size = sizeof options;
    options.cancel = cancel;
    return zelExportImageRef(nullptr, ReferenceTo(path).get(), document, &options);
}
