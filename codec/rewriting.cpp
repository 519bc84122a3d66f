#include "codec/rewriting.h"

#include "codec/io/jpeg_library.h"
#include "codec/tiff/tiff_library.h"
#include "platform/errors.h"

#include <algorithm>
#include <array>
#include <optional>
#include <string>

namespace {

constexpr uint32_t kLayersTag = 37724; // where picture editors keep the layers of a TIFF file
constexpr unsigned kCoarsestScale = 8;

// None when it is no JPEG. Where nothing is damaged, the stream is left behind the pixels.
std::optional<RewriteLoss> LossOfJpeg(ZelIOStream* stream) {
    const int64_t size = stream->seek(stream, 0, SEEK_END);
    stream->seek(stream, 0, SEEK_SET);
    const auto decoder = std::make_unique<JpegDecoder>(stream);
    decoder->AllowTwoStarts();
    if (!decoder->ReadHeader(size))
        return std::nullopt;
    jpeg_decompress_struct& info = decoder->info;
    info.scale_denom = kCoarsestScale;
    const bool isRead = decoder->Try([&] {
        jpeg_start_decompress(&info);
        const JSAMPARRAY row = info.mem->alloc_sarray(reinterpret_cast<j_common_ptr>(&info), JPOOL_IMAGE,
                                                      info.output_width * info.output_components, 1);
        while (info.output_scanline < info.output_height)
            jpeg_read_scanlines(&info, row, 1);
    });
    if (!isRead || decoder->IsCut())
        return kRewriteHidesDamage;
    stream->seek(stream, decoder->Position(), SEEK_SET);
    return info.out_color_space == JCS_CMYK ? kRewriteLosesContent : kRewriteKeepsAll;
}

// Coded pixels never hold these two bytes. False also when it is no JPEG.
bool LacksEndMarker(ZelIOStream* stream) {
    const int64_t size = stream->seek(stream, 0, SEEK_END);
    stream->seek(stream, 0, SEEK_SET);
    const auto decoder = std::make_unique<JpegDecoder>(stream);
    if (!decoder->ReadHeader(size))
        return false;
    // From the end, where it stands unless the camera has put something behind it.
    constexpr int64_t kPiece = 64 * 1024;
    constexpr char kEndMarker[] = {'\xFF', static_cast<char>(JPEG_EOI), 0};
    const int64_t pixelsStart = decoder->Position();
    std::string piece;
    for (int64_t end = size; end > pixelsStart; end -= kPiece) {
        stream->seek(stream, std::max(end - kPiece, pixelsStart), SEEK_SET);
        piece.resize(kPiece + 1); // the marker may lie across two pieces
        piece.resize(std::min<size_t>(stream->read(stream, piece.data(), kPiece + 1), piece.size()));
        if (piece.find(kEndMarker) != piece.npos)
            return false;
    }
    return true;
}

// As after a copy that broke off when the file had its whole length already. Zeros decode without a fault.
bool StandsBehindZeros(ZelIOStream* stream) {
    constexpr uint32_t kEnough = 64;
    std::array<char, kEnough> tail;
    stream->seek(stream, -int64_t{kEnough}, SEEK_CUR);
    return stream->read(stream, tail.data(), kEnough) == kEnough && tail == decltype(tail){};
}

bool HasLayers(TIFF* tiff) {
    for (int i = 0; i < TIFFGetTagListCount(tiff); i++) {
        if (TIFFGetTagListEntry(tiff, i) == kLayersTag)
            return true;
    }
    return false;
}

bool IsPlainPicture(const TiffFile& file) {
    uint16_t extraSamples = 0, subPictures = 0;
    void* list = nullptr;
    TIFFGetField(file.Get(), TIFFTAG_EXTRASAMPLES, &extraSamples, &list);
    TIFFGetField(file.Get(), TIFFTAG_SUBIFD, &subPictures, &list);
    const auto colors = file.Field<uint16_t>(TIFFTAG_PHOTOMETRIC);
    return extraSamples == 0 && subPictures == 0 && !HasLayers(file.Get()) &&
           (colors <= PHOTOMETRIC_PALETTE || colors == PHOTOMETRIC_YCBCR);
}

// Raises when it is no TIFF. A preview behind the picture is no loss.
RewriteLoss LossOfTiff(ZelIOStream* stream) {
    stream->seek(stream, 0, SEEK_SET);
    const TiffFile file(stream, "rm");
    if (!IsPlainPicture(file))
        return kRewriteLosesContent;
    while (!TIFFLastDirectory(file.Get())) {
        if (!TIFFReadDirectory(file.Get()))
            return kRewriteHidesDamage;
        if (!(file.Field<uint32_t>(TIFFTAG_SUBFILETYPE) & FILETYPE_REDUCEDIMAGE))
            return kRewriteLosesContent;
    }
    return kRewriteKeepsAll;
}

} // namespace

RewriteLoss zelGetRewriteLoss(const char16_t* path) {
    return AnswerOr(kRewriteKeepsAll, [&] {
        const FileStream stream(zelIOCreateStdStream(path, kStreamReadOnly));
        if (!stream)
            return kRewriteHidesDamage;
        const std::optional<RewriteLoss> ofJpeg = LossOfJpeg(stream.get());
        return ofJpeg ? *ofJpeg : LossOfTiff(stream.get());
    });
}

bool zelIsCutOffJpeg(const char16_t* path) {
    return AnswerOr(false, [&] {
        const FileStream stream(zelIOCreateStdStream(path, kStreamReadOnly));
        return stream && LacksEndMarker(stream.get()) &&
               (LossOfJpeg(stream.get()) == kRewriteHidesDamage || StandsBehindZeros(stream.get()));
    });
}
