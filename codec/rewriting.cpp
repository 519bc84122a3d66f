/*
 * Finds out what a picture file holds beyond the one picture that reading delivers, and whether
 * its pixels are all there. Both exported checks open the file for reading, choose a helper by the
 * first bytes or by trying, and share one stream among the helpers, so a helper seeks to its own
 * start. StandsBehindZeros is the exception: it looks back from where LossOfJpeg has left the
 * stream and must run right after it. AnswerOr supplies the answer for a file on which a helper
 * raises.
 */
#include "codec/rewriting.h"

#include "codec/io/jpeg_library.h"
#include "codec/jpeg/further_pictures.h"
#include "codec/jpeg/jpeg_turning.h"
#include "codec/metadata/xmp_text.h"
#include "codec/tiff/tiff_library.h"
#include "platform/errors.h"
#include "platform/numbers.h"

#include <algorithm>
#include <array>
#include <cstdlib>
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
    // At an eighth of the size libjpeg makes one pixel of each 8 x 8 block, which saves most of
    // the arithmetic. The coded data is still gone through to its end, so damage shows all the
    // same.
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
    // libjpeg chooses CMYK output for files that store four inks, and those values do not survive
    // a rewrite in colours.
    return info.out_color_space == JCS_CMYK ? kRewriteLosesContent : kRewriteKeepsAll;
}

// Asked only after LossOfJpeg has found the picture itself whole. An end of 0 counts as nothing
// behind it, and a failure during the search counts as damage.
RewriteLoss LossBehindJpeg(ZelIOStream* stream) {
    return AnswerOr(kRewriteHidesDamage, [&] {
        const int64_t end = EndOfPicture(stream, 0);
        return end != 0 && Followers(stream, end, {}).WouldBeMissed() ? kRewriteLosesContent
                                                                      : kRewriteKeepsAll;
    });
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
    // The closing 0 makes this a C string, so find() looks for the two bytes before it.
    constexpr char kEndMarker[] = {'\xFF', static_cast<char>(JPEG_EOI), 0};
    // The search goes no further back than this, because a thumbnail within the metadata has an
    // end marker of its own.
    const int64_t pixelsStart = decoder->Position();
    std::string piece;
    // With 100000 bytes and pixels from 600, the first piece starts at 34464 and the second at
    // 600, not at a negative place.
    for (int64_t end = size; end > pixelsStart; end -= kPiece) {
        stream->seek(stream, std::max(end - kPiece, pixelsStart), SEEK_SET);
        piece.resize(kPiece + 1); // the marker may lie across two pieces
        // A short read shrinks the piece, so that the zeros from resize() are not searched; min()
        // keeps a larger count from growing it.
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
    // Widened before the minus sign: as uint32_t, -64 would be 4294967232 and the seek would go
    // forward.
    stream->seek(stream, -int64_t{kEnough}, SEEK_CUR);
    return stream->read(stream, tail.data(), kEnough) == kEnough && tail == decltype(tail){};
}

// Notices when more is asked of a file than it has.
struct WatchedStream : ZelIOStream {
    explicit WatchedStream(ZelIOStream* file) : ZelIOStream{}, file(file) {
        read = [](ZelIOStream* self, void* to, uint32_t count) {
            auto& watched = *static_cast<WatchedStream*>(self);
            const uint32_t got = watched.file->read(watched.file, to, count);
            // A short read is no proof, since a reader may ask for a full buffer near the end.
            // Getting nothing at all is.
            watched.isExhausted |= got == 0;
            return got;
        };
        seek = [](ZelIOStream* self, int64_t offset, int32_t origin) {
            ZelIOStream* file = static_cast<WatchedStream*>(self)->file;
            return file->seek(file, offset, origin);
        };
    }

    // Not owned; it must outlive this object.
    ZelIOStream* file;
    bool isExhausted = false;
};

// Only reading tells how far run lengths go. The last row may lack its end: some writers leave out marks.
bool LacksCodedRows(ZelIOStream* stream) {
    WatchedStream watched(stream);
    ImageInfo info{};
    info.size = sizeof info;
    RowFormat rows{};
    rows.size = sizeof rows;
    const FileImage image(zelIOOpenImage(nullptr, &watched, &info, kFormatAny, nullptr));
    if (!image || zelIOStartReadImage(image.get(), &rows) != 0)
        return false;
    std::vector<uint8_t> row(std::max<size_t>(rows.rowStep, size_t{4} * info.width));
    uint8_t* const planes[] = {row.data()};
    // Opening a small file may have met its end already, and only what the rows ask for counts.
    watched.isExhausted = false;
    // Starting at 1 leaves out the last row: of 4 rows 3 are read, and a picture of one row never
    // counts as cut.
    for (int32_t y = 1; y < info.height && !watched.isExhausted; y++)
        zelIOReadRows(image.get(), 1, planes, int32_t(row.size()));
    return watched.isExhausted;
}

// Of a BMP, TGA or PCX file.
bool LacksRows(ZelIOStream* stream) {
    constexpr uint32_t kOldHeader = 12, kRunLength8 = 1, kRunLength4 = 2;
    constexpr int kTgaHeader = 18, kPlainTypes = 3, kCodedTypes = 8, kPcxMark = '\n';
    const int64_t size = stream->seek(stream, 0, SEEK_END);
    std::array<uint8_t, 34> head;
    StreamReader(stream, 0, head.size()).ReadAll(head.data(), head.size());
    const ByteView view(head);
    // rowBytes stays 0 for a file of another kind, which makes the answer false. Otherwise the
    // rows present are rounded up: 45 bytes at 12 a row count as 4 rows, 36 bytes as 3.
    int64_t start = 0, rowBytes = 0, height = 0;
    if (BeginsWith(stream, "BM", 0)) {
        const uint32_t compression = view.U32(30);
        // The old header has narrower fields, so the offsets used below do not fit it.
        if (view.U32(14) <= kOldHeader)
            return false;
        if (compression == kRunLength8 || compression == kRunLength4)
            return LacksCodedRows(stream);
        start = view.U32(10);
        rowBytes = RowStride<int64_t>(view.I32(18), view.U16(28));
        // A negative height means rows from the top down. Widening comes first because the lowest
        // int32_t has no positive counterpart.
        height = std::abs(int64_t{view.I32(22)});
    } else if (view.U8(1) <= 1 && view.U8(2) >= 1 && view.U8(2) <= kPlainTypes) {
        // Pixels follow the header, the identification text and the colour map, whose bits are
        // rounded up to bytes: 256 entries of 24 bits take 768. A map type of 0 cancels that term.
        start = kTgaHeader + view.U8(0) + (view.U8(1) * view.U16(5) * view.U8(7) + 7) / 8;
        rowBytes = view.U16(12) * ((view.U8(16) + 7) / 8);
        height = view.U16(14);
    } else if (view.U8(0) == kPcxMark ||
               (view.U8(1) <= 1 && view.U8(2) > kCodedTypes && view.U8(2) <= kCodedTypes + kPlainTypes)) {
        return LacksCodedRows(stream);
    }
    // Some writers leave out the padding of the last row.
    return rowBytes > 0 && (size - start + rowBytes - 1) / rowBytes < height;
}

bool HasLayers(TIFF* tiff) {
    for (int i = 0; i < TIFFGetTagListCount(tiff); i++) {
        if (TIFFGetTagListEntry(tiff, i) == kLayersTag)
            return true;
    }
    return false;
}

bool IsPlainPicture(const TiffFile& file) {
    // TIFFGetField leaves these untouched when a tag is absent, so 0 must stand here beforehand.
    uint16_t extraSamples = 0, subPictures = 0;
    void* list = nullptr;
    TIFFGetField(file.Get(), TIFFTAG_EXTRASAMPLES, &extraSamples, &list);
    TIFFGetField(file.Get(), TIFFTAG_SUBIFD, &subPictures, &list);
    // The values up to PHOTOMETRIC_PALETTE are the two kinds of grey, RGB and palettes. Inks,
    // masks and Lab lie above it and fail the test.
    const auto colors = file.Field<uint16_t>(TIFFTAG_PHOTOMETRIC);
    return extraSamples == 0 && subPictures == 0 && !HasLayers(file.Get()) &&
           (colors <= PHOTOMETRIC_PALETTE || colors == PHOTOMETRIC_YCBCR);
}

// Raises when it is no TIFF. A preview behind the picture is no loss.
RewriteLoss LossOfTiff(ZelIOStream* stream) {
    stream->seek(stream, 0, SEEK_SET);
    // The "m" tells libtiff not to map the file into memory.
    const TiffFile file(stream, "rm");
    // Must come before the loop, as TIFFReadDirectory replaces the directory whose tags are asked
    // for.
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

// Reading takes the first picture and its colours, as far as the file goes.
RewriteLoss LossOfGif(ZelIOStream* stream) {
    constexpr int64_t kScreenAt = 6, kColorsAt = kScreenAt + 7;
    constexpr int kExtension = 0x21, kTimes = 0xF9, kPicture = 0x2C, kHasColors = 0x80, kIsTransparent = 1;
    // The low three bits give the size of the table: 0x83 stands for 2 << 3 = 16 colours, thus 48
    // bytes.
    const auto colorBytes = [](int packed) { return packed & kHasColors ? 3 * (2 << (packed & 7)) : 0; };
    StreamReader reader(stream, kScreenAt + 4);
    reader.Seek(kColorsAt + colorBytes(reader.Next()));
    const auto skipBlocks = [&] {
        // A size of 0 ends the chain of blocks, and so does the negative value at the end of the
        // file.
        for (int size = reader.Next(); size > 0; size = reader.Next())
            reader.Skip(size);
    };
    int pictures = 0;
    // Any other byte ends the loop, the end of the file included, so a cut GIF is judged by what
    // came before the cut.
    for (int kind = reader.Next(); kind == kExtension || kind == kPicture; kind = reader.Next()) {
        if (kind == kPicture) {
            pictures++;
            reader.Skip(8);
            // The added byte is the code size that stands before the pixel blocks.
            reader.Skip(colorBytes(reader.Next()) + 1);
        } else if (reader.Next() == kTimes) {
            const int size = reader.Next(), packed = reader.Next();
            // The end of the file gives a negative number, in which the transparency bit would be
            // set too.
            if (packed > 0 && packed & kIsTransparent)
                return kRewriteLosesContent;
            reader.Skip(size - 1);
        }
        skipBlocks();
    }
    return pictures > 1 ? kRewriteLosesContent : kRewriteKeepsAll;
}

} // namespace

RewriteLoss zelGetRewriteLoss(const char16_t* path) {
    return AnswerOr(kRewriteKeepsAll, [&] {
        const FileStream stream(zelIOCreateStdStream(path, kStreamReadOnly));
        if (!stream)
            return kRewriteHidesDamage;
        if (BeginsWith(stream.get(), "GIF8", 0))
            return LossOfGif(stream.get());
        const std::optional<RewriteLoss> ofJpeg = LossOfJpeg(stream.get());
        if (!ofJpeg)
            return LossOfTiff(stream.get());
        // What follows the picture matters only when the picture itself raised no objection.
        return *ofJpeg == kRewriteKeepsAll ? LossBehindJpeg(stream.get()) : *ofJpeg;
    });
}

bool zelIsCutOff(const char16_t* path) {
    return AnswerOr(false, [&] {
        const FileStream stream(zelIOCreateStdStream(path, kStreamReadOnly));
        if (!stream)
            return false;
        if (!BeginsWith(stream.get(), "\xFF\xD8", 0))
            return LacksRows(stream.get());
        // The search for the marker comes first because it spares whole files the decoding. A
        // missing marker alone is not enough, since all pixels may still be there: decoding must
        // fail too, or the pixels must end in zeros.
        return LacksEndMarker(stream.get()) &&
               (LossOfJpeg(stream.get()) == kRewriteHidesDamage || StandsBehindZeros(stream.get()));
    });
}

// Works on its own copy of the text, so the caller's string stays as it was unless it was moved
// in.
std::string TurnXmp(std::string xmp, JpegTransform transform) {
    const Turn turn = Turn::Of(transform);
    TurnRegions(xmp, turn.exchange, turn.mirrorX, turn.mirrorY);
    return xmp;
}
