// Saves a developed picture with its EXIF block and thumbnail.
#include "platform/kernel/file_replacement.h"
#include "raw/jpeg/encoder.h"
#include "raw/jpeg/exif.h"

#include <cstdio>
#include <vector>

namespace raw {
namespace {

constexpr int kPictureQuality = 100;
constexpr int kThumbnailQuality = 50;

// Empty if there is none, or if it comes out much larger than its pixels.
std::vector<uint8_t> EncodeThumbnail(const JpegExifInfo& info) {
    constexpr size_t kRoomForHeaders = 1024;
    const jpeg::Picture picture{info.thumbnail, info.thumbnailWidth, info.thumbnailHeight,
                                info.thumbnailStride};
    std::vector<uint8_t> stream;
    const auto collect = [&](std::span<const uint8_t> bytes) {
        stream.insert(stream.end(), bytes.begin(), bytes.end());
        // The piece that crosses the limit has already been collected when this returns false, so
        // the caller must drop the whole stream.
        return stream.size() <= static_cast<size_t>(picture.height) * picture.stride + kRoomForHeaders;
    };
    if (!jpeg::EncodeJpeg(picture, jpeg::Chroma::kHalfWidth, kThumbnailQuality, {}, collect))
        stream.clear();
    return stream;
}

bool WriteStream(const jpeg::Picture& picture, const JpegExifInfo& info, std::FILE* file) {
    const auto write = [file](std::span<const uint8_t> bytes) {
        // Written as one item, a piece counts as 1 only when it is complete. An empty piece would
        // give 0, hence the separate test.
        return bytes.empty() || std::fwrite(bytes.data(), bytes.size(), 1, file) == 1;
    };
    // Catching here keeps the promise to throw nothing and lets the caller go on to close the
    // file.
    try {
        // The block is finished before the first write, so a refused info leaves the file empty.
        // The string must outlive the encoding, which gets only a view of it.
        const std::optional<std::string> exif = jpeg::MakeExifBlock(info, EncodeThumbnail(info));
        return exif &&
               jpeg::EncodeJpeg(picture, jpeg::Chroma::kFull, kPictureQuality,
                                {reinterpret_cast<const uint8_t*>(exif->data()), exif->size()}, write);
    } catch (const std::bad_alloc&) {
        return false;
    }
}

} // namespace

JpegStatus WriteJpegFromTemplate(const uint8_t* pixels, int32_t width, int32_t height, int32_t stride,
                                 const JpegExifInfo* exifInfo, const char* path) {
    const jpeg::Picture picture{pixels, width, height, stride};
    // Checked before the file is opened, so a bad argument neither creates nor truncates anything.
    if (!picture.IsEncodable() || !exifInfo || !path)
        return kJpegBadArgument;
    std::FILE* file = std::fopen(path, "wbe");
    if (!file)
        return kJpegCannotOpen;
    const bool written = WriteStream(picture, *exifInfo, file);
    // The position has to be asked for while the stream is still open.
    const long size = std::ftell(file);
    // fclose stands first so that the file is closed even after a failed write. It also flushes
    // the buffer, which can bring out a write error that fwrite did not see.
    return std::fclose(file) == 0 && written && HasArrived(path, uint64_t(size)) ? kJpegOk : kJpegFailed;
}

} // namespace raw
