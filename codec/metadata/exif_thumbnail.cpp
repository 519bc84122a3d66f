/*
 * Turns the thumbnail of an EXIF directory into a Thumbnail and back into JPEG bytes that fit a
 * given space. ReadThumbnail fills either the pixels or the JPEG bytes, depending on how the
 * picture is stored, and Decode makes pixels from the JPEG when they are first wanted.
 * CompressThumbnail hands back the stored JPEG if it fits and otherwise encodes the pixels, so a
 * thumbnail whose JPEG is too long must have been decoded before.
 */
#include "codec/metadata/exif_thumbnail.h"

#include "codec/io/jpeg_library.h"
#include "codec/io/streams.h"
#include "codec/metadata/exif_tags.h"

#include <memory>
#include <utility>

namespace {

constexpr uint32_t kPlainPixels = 1, kJpeg = 6;
constexpr uint64_t kMostPixels = 1 << 22;

// Both callers pass 32-bit sizes, so with the width capped at 2^22 the product stays below 2^54
// and can't wrap. 2048 x 2048 is just allowed, which limits the pixels to 12 MiB.
bool IsSensible(uint64_t width, uint64_t height) {
    return width > 0 && height > 0 && width <= kMostPixels && width * height <= kMostPixels;
}

bool DecodeJpeg(std::span<const uint8_t> bytes, Thumbnail& thumbnail) {
    JpegDecoder decoder(bytes.data(), bytes.size());
    jpeg_decompress_struct& jpeg = decoder.info;
    // Grayscale and four-component pictures are refused here, before anything is allocated for
    // them.
    if (!decoder.ReadHeader(static_cast<int64_t>(bytes.size())) || jpeg.num_components != 3 ||
        !IsSensible(jpeg.image_width, jpeg.image_height))
        return false;
    jpeg.out_color_space = JCS_EXT_BGR;
    jpeg.dct_method = JDCT_IFAST;
    jpeg.do_fancy_upsampling = FALSE;
    thumbnail.width = static_cast<int>(jpeg.image_width);
    thumbnail.height = static_cast<int>(jpeg.image_height);
    const size_t rowBytes = static_cast<size_t>(thumbnail.width) * 3;
    thumbnail.pixels.resize(rowBytes * thumbnail.height);
    uint8_t* const pixels = thumbnail.pixels.data();
    const bool good = decoder.Try([&] {
        jpeg_start_decompress(&jpeg);
        while (jpeg.output_scanline < jpeg.output_height) {
            JSAMPROW row = pixels + jpeg.output_scanline * rowBytes;
            jpeg_read_scanlines(&jpeg, &row, 1);
        }
    });
    // Decode takes any pixels as a finished result, so a half-filled buffer left here would pass
    // for a picture at the next call.
    if (!good)
        thumbnail.pixels.clear();
    return good;
}

std::optional<Thumbnail> ReadPixels(const TiffStructure& exif, const TiffDirectory& directory) {
    const uint32_t width = NumberOf(directory, kTagImageWidth), height = NumberOf(directory, kTagImageLength);
    // In TIFF terms: interleaved samples, RGB, three of them, 8 bits each. No other layout is
    // read.
    if (NumberOf(directory, kTagPlanarConfig) != 1 || NumberOf(directory, kTagPhotometric) != 2 ||
        NumberOf(directory, kTagSamplesPerPixel) != 3 || NumberOf(directory, kTagBitsPerSample) != 8 ||
        !IsSensible(width, height))
        return std::nullopt;
    const TiffValue* offsets = FindValue(directory, kTagStripOffsets);
    const TiffValue* counts = FindValue(directory, kTagStripByteCounts);
    if (!offsets || !counts)
        return std::nullopt;
    Thumbnail thumbnail{static_cast<int>(width), static_cast<int>(height), {}, {}};
    thumbnail.pixels.resize(size_t{width} * height * 3);
    size_t done = 0;
    for (uint32_t i = 0; i < offsets->count; i++) {
        // The last strip may be longer than what is left, so it is cut. At 160 x 120 there are
        // 57600 bytes, and two strips of 30000 give 30000 and 27600.
        const size_t part = std::min<size_t>(counts->Number(i), thumbnail.pixels.size() - done);
        if (!exif.bytes.Read(exif.start + offsets->Number(i), thumbnail.pixels.data() + done, part))
            return std::nullopt;
        done += part;
    }
    // TIFF stores red first, Thumbnail blue first.
    for (size_t i = 0; i < thumbnail.pixels.size(); i += 3)
        std::swap(thumbnail.pixels[i], thumbnail.pixels[i + 2]);
    return thumbnail;
}

} // namespace

bool Thumbnail::Decode() {
    return !pixels.empty() || (!jpeg.empty() && DecodeJpeg(jpeg, *this));
}

std::optional<Thumbnail> ReadThumbnail(const TiffStructure& exif, const TiffDirectory& directory) {
    const uint32_t compression = NumberOf(directory, kTagCompression);
    if (compression == kPlainPixels)
        return ReadPixels(exif, directory);
    const uint32_t size = NumberOf(directory, kTagJpegByteCount);
    // Checked before the resize, so that a damaged count can't ask for more than 1 MiB.
    if ((compression != kJpeg && compression != 0) || size == 0 || size > 1 << 20)
        return std::nullopt;
    // Width and height stay 0 until Decode reads them from the JPEG.
    Thumbnail thumbnail;
    thumbnail.jpeg.resize(size);
    if (!exif.bytes.Read(exif.start + NumberOf(directory, kTagJpegOffset), thumbnail.jpeg.data(), size))
        return std::nullopt;
    return thumbnail;
}

std::vector<uint8_t> CompressThumbnail(const Thumbnail& thumbnail, size_t room) {
    if (!thumbnail.jpeg.empty() && thumbnail.jpeg.size() <= room)
        return thumbnail.jpeg;
    const size_t rowBytes = static_cast<size_t>(thumbnail.width) * 3;
    if (thumbnail.width <= 0 || thumbnail.height <= 0 ||
        thumbnail.pixels.size() < rowBytes * thumbnail.height)
        return {};
    std::vector<uint8_t> bytes(room);
    // Qualities 91, 81 and so on down to 1. Each try has a new stream over the same buffer and so
    // overwrites the one before.
    for (int quality = 91; quality > 0; quality -= 10) {
        // A result that doesn't fit fails as on a full disk.
        const OwnedMemoryStream stream(MemoryStreamCreate(bytes.data(), true, static_cast<uint32_t>(room)));
        if (!stream)
            break;
        JpegEncoder encoder(stream.get());
        jpeg_compress_struct& jpeg = encoder.info;
        const bool good = encoder.Try([&] {
            jpeg.image_width = thumbnail.width;
            jpeg.image_height = thumbnail.height;
            jpeg.input_components = 3;
            jpeg.in_color_space = JCS_EXT_BGR;
            // Needs the input color space and resets the fields below, so it has to stand between
            // them.
            jpeg_set_defaults(&jpeg);
            jpeg.write_JFIF_header = FALSE;
            jpeg.comp_info[0].h_samp_factor = 2;
            jpeg.comp_info[0].v_samp_factor = 1;
            jpeg_set_quality(&jpeg, quality, TRUE);
            jpeg_start_compress(&jpeg, TRUE);
            while (jpeg.next_scanline < jpeg.image_height) {
                auto* row = const_cast<JSAMPROW>(thumbnail.pixels.data() + jpeg.next_scanline * rowBytes);
                jpeg_write_scanlines(&jpeg, &row, 1);
            }
            jpeg_finish_compress(&jpeg);
        });
        if (good) {
            // A seek by 0 from the current position tells how much was written; the rest of the
            // buffer is cut off.
            bytes.resize(static_cast<size_t>(stream->seek(stream.get(), 0, 1)));
            return bytes;
        }
    }
    return {};
}
