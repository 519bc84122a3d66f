// The LL functions: a JPEG file is turned or mirrored into a new one without decoding its pixels. What it
// says of itself, its thumbnail and all that stands behind the picture go along.
#include "codec/format_plug.h"
#include "codec/io/streams.h"
#include "codec/jpeg/further_pictures.h"
#include "codec/jpeg/jpeg_metadata.h"
#include "codec/jpeg/jpeg_turning.h"
#include "codec/metadata/exif_leftovers.h"
#include "codec/metadata/xmp_text.h"
#include "outside/zelsys/zelsys.h"
#include "platform/system/clock.h"
#include "platform/system/text.h"
#include "port/port.h"

#include <algorithm>
#include <filesystem>
#include <memory>

namespace {

constexpr uint8_t kAdobeMarker = kApp0 + 14;

// The directories by which callers name their tags.
constexpr uint32_t kOtherSegments = 80010;
// LLJpegSetExifString takes the first entry for the picture's own tags, so that one has to stay in
// front.
constexpr std::pair<uint32_t, TagGroup> kDirectories[] = {{80011, kGroupPicture},
                                                          {80012, kGroupExif},
                                                          {80013, kGroupInterop},
                                                          {80015, kGroupGps},
                                                          {80016, kGroupThumbnail}};

} // namespace

struct LLJpegHandle {
    explicit LLJpegHandle(ZelIOStream* stream) : stream(stream), decoder(stream) {}

    FileStream file; // empty for a picture inside another one's file
    ZelIOStream* stream;
    // Declared after `file`, so that it is destroyed before the stream it reads from is closed.
    JpegDecoder decoder;
    bool used = false; // a transform takes the source with it
    ExifGroups exif;
    std::optional<Thumbnail> thumbnail;
    std::vector<std::vector<uint8_t>> otherSegments; // of the marker that EXIF data has, without it
};

namespace {

// Sorts the segments of the EXIF marker: EXIF data is taken apart into groups and thumbnail, and
// the others are copied whole. Segments of other markers stay in the decoder's list, where
// ExchangeResolutions and WriteSegments find them.
void ReadSegments(LLJpegHandle& jpeg) {
    for (auto marker = jpeg.decoder.info.marker_list; marker; marker = marker->next) {
        if (marker->marker != kApp0 + 1)
            continue;
        const std::span<const uint8_t> payload(marker->data, marker->data_length);
        if (IsExifSegment(payload))
            ReadExif(ExifOf(payload), KeepAllTags, jpeg.exif, jpeg.thumbnail);
        else
            jpeg.otherSegments.emplace_back(payload.begin(), payload.end());
    }
}

// Null when it is no JPEG file.
std::unique_ptr<LLJpegHandle> Open(ZelIOStream* stream) {
    // Measures the stream, which must then be back at its start before the decoder reads from it.
    const int64_t size = stream->seek(stream, 0, 2);
    stream->seek(stream, 0, 0);
    auto jpeg = std::make_unique<LLJpegHandle>(stream);
    jpeg->decoder.AllowTwoStarts();
    const bool good = jpeg->decoder.Try([&] {
        // libjpeg drops these segments unless it is told before the header is read. The limit of
        // 0xFFFF keeps them at full length.
        for (int marker = kApp0; marker < kApp0 + 16; marker++)
            jpeg_save_markers(&jpeg->decoder.info, marker, 0xFFFF);
        jpeg_save_markers(&jpeg->decoder.info, kComment, 0xFFFF);
    });
    if (!good || !jpeg->decoder.ReadHeader(size))
        return nullptr;
    ReadSegments(*jpeg);
    return jpeg;
}

// Takes the stream over. It moves into the handle only after the file has been opened as a JPEG;
// otherwise it is closed on return. The caller owns the handle and gives it back with LLCloseJpeg.
LLJpegHandle* Import(FileStream stream) {
    return AnswerOr(static_cast<LLJpegHandle*>(nullptr), [&] {
        std::unique_ptr<LLJpegHandle> jpeg = stream ? Open(stream.get()) : nullptr;
        if (jpeg)
            jpeg->file = std::move(stream);
        return jpeg.release();
    });
}

void SetTimeOfChange(TiffDirectory& tags) {
    SYSTEMTIME now;
    GetLocalTime(&now);
    char text[64];
    // EXIF wants colons in the date too, and always two digits for the smaller parts.
    std::snprintf(text, sizeof text, "%04d:%02d:%02d %02d:%02d:%02d", now.wYear, now.wMonth, now.wDay,
                  now.wHour, now.wMinute, now.wSecond);
    tags[kTagDateTime] = TiffValue::Text(text);
}

// When rows become columns: faxes have fewer of the one to the inch.
void ExchangeResolutions(LLJpegHandle& jpeg) {
    // Offsets in the JFIF payload: five bytes of name with its zero, two of version and one of
    // unit come before the two densities of two bytes each.
    constexpr size_t kJfifAcross = 8, kJfifDown = 10, kJfifEnd = 12;
    if (auto& tags = jpeg.exif[kGroupPicture];
        tags && FindValue(*tags, kTagXResolution) && FindValue(*tags, kTagYResolution))
        std::swap((*tags)[kTagXResolution], (*tags)[kTagYResolution]);
    // Changed in place, because WriteSegments later copies this very list into the new file.
    for (auto marker = jpeg.decoder.info.marker_list; marker; marker = marker->next) {
        const std::span<uint8_t> payload(marker->data, marker->data_length);
        if (marker->marker == kApp0 && payload.size() >= kJfifEnd &&
            std::memcmp(payload.data(), "JFIF", 5) == 0)
            std::swap_ranges(&payload[kJfifAcross], &payload[kJfifDown], &payload[kJfifDown]);
    }
}

// The picture's sizes, and that it stands upright now.
void UpdateExif(ExifGroups& exif, const TurnedSize& size, const Turn& turn) {
    if (auto& tags = exif[kGroupExif]) {
        (*tags)[kTagPixelXDimension] = TiffValue::Long(size.width);
        (*tags)[kTagPixelYDimension] = TiffValue::Long(size.height);
        (*tags)[kTagExifVersion] = TiffValue::Of(kTagUndefined, "0220", 4);
    }
    if (auto& tags = exif[kGroupPicture]) {
        // Without another date, this one is taken for that of the photograph.
        if (exif[kGroupExif] && FindValue(*exif[kGroupExif], kTagDateTimeOriginal))
            SetTimeOfChange(*tags);
        // A plain copy keeps the old orientation, since its pixels haven't moved. A turned picture
        // gets 1, or viewers would turn it once more.
        if (FindValue(*tags, kTagOrientation) && !turn.IsNothing())
            (*tags)[kTagOrientation] = TiffValue::Short(1);
    }
    // These tags describe the old thumbnail, while BuildExif is handed the turned one itself.
    if (exif[kGroupThumbnail])
        exif[kGroupThumbnail]->clear();
}

bool WriteMarker(JpegEncoder& target, uint8_t marker, std::span<const uint8_t> payload) {
    return target.Try([&] {
        jpeg_write_marker(&target.info, marker, payload.data(), static_cast<unsigned>(payload.size()));
    });
}

// Puts EXIF data first, then the other segments of its marker, then the rest in their old order.
// It has to run after compression has started and before the first row, and stops at the first
// failure.
bool WriteSegments(const LLJpegHandle& jpeg, const std::vector<uint8_t>& exif, const Followers& followers,
                   JpegEncoder& target) {
    if (!exif.empty() && !WriteMarker(target, kApp0 + 1, exif))
        return false;
    for (const std::vector<uint8_t>& payload : jpeg.otherSegments) {
        if (!WriteMarker(target, kApp0 + 1, payload))
            return false;
    }
    for (auto marker = jpeg.decoder.info.marker_list; marker; marker = marker->next) {
        // The EXIF marker's segments are already out, and libjpeg writes the Adobe segment itself
        // when that flag is set; copied here as well, it would appear twice.
        const bool written =
            marker->marker == kApp0 + 1 || (marker->marker == kAdobeMarker && target.info.write_Adobe_marker);
        const std::span<const uint8_t> payload(marker->data, marker->data_length);
        // In a gain map, they are its own.
        const bool hasMeaning =
            !jpeg.file || followers.HasPictures() || !SpeaksOfFurtherPictures(marker->marker, payload);
        if (!written && hasMeaning && !WriteMarker(target, marker->marker, payload))
            return false;
    }
    return true;
}

// Rewrites the XMP segments in the handle, so it must run before WriteSegments. The orientation
// follows the same rule as in UpdateExif: 1 after a turn, the old one after a plain copy.
void UpdateXmp(LLJpegHandle& jpeg, const TurnedSize& size, const Turn& turn, const Followers& followers) {
    for (std::vector<uint8_t>& payload : jpeg.otherSegments) {
        if (!StartsWith(payload, kXmpName))
            continue;
        std::string xmp(payload.begin(), payload.end());
        DescribePicture(xmp, size.width, size.height, turn.IsNothing() ? OrientationOf(jpeg.exif) : 1);
        TurnRegions(xmp, turn.exchange, turn.mirrorX, turn.mirrorY);
        followers.UpdateXmp(xmp);
        payload.assign(xmp.begin(), xmp.end());
    }
}

enum class Edges { Trim, Keep };

// Only mirrors can trim, so an exchange alone, or a picture whose mirrored edges end on a whole
// block, keeps to the coefficients even with Edges::Keep.
bool NeedsEncoding(const LLJpegHandle& jpeg, const Turn& turn, Edges edges) {
    return edges == Edges::Keep && SizeAfter(jpeg.decoder.info, turn).trimmed;
}

// Declared early, because Transform and TurnInner call each other: pictures behind the main one
// are turned as JPEG files of their own.
bool Transform(LLJpegHandle& jpeg, const Turn& turn, Edges edges, ZelIOStream* to);

// A picture that lies on a turned one. Empty when it is damaged.
std::vector<uint8_t> TurnInner(std::span<const uint8_t> picture, const Turn& turn) {
    constexpr size_t kLargest = 1 << 28, kMostGrowth = 4, kMoreSegments = 1 << 17;
    if (picture.size() > kLargest)
        return {};
    // Memory for the result is set aside at once: a picture of 1 MiB gets 4 MiB and 128 KiB. With
    // the largest picture allowed, the sum is a little over 1 GiB and still fits the 32 bits that
    // the memory stream takes.
    const size_t room = picture.size() * kMostGrowth + kMoreSegments;
    const auto bytes = std::make_unique_for_overwrite<uint8_t[]>(room);
    const OwnedMemoryStream from(MemoryStreamCreate(const_cast<uint8_t*>(picture.data()), false,
                                                    static_cast<uint32_t>(picture.size())));
    const OwnedMemoryStream to(MemoryStreamCreate(bytes.get(), true, static_cast<uint32_t>(room)));
    const std::unique_ptr<LLJpegHandle> jpeg = from && to ? Open(from.get()) : nullptr;
    // Edges are kept here even if the main picture is being trimmed.
    if (!jpeg || !Transform(*jpeg, turn, Edges::Keep, to.get()))
        return {};
    return {bytes.get(), bytes.get() + to->seek(to.get(), 0, 2)};
}

// Writes the whole turned file to `to`. The EXIF data, thumbnail, JFIF densities and XMP in the
// handle are changed on the way and the decoder is read to its end, so a handle can go through
// this only once, whether it succeeds or not.
bool Transform(LLJpegHandle& jpeg, const Turn& turn, Edges edges, ZelIOStream* to) {
    const bool isEncoded = NeedsEncoding(jpeg, turn, edges);
    // When pixels are encoded anew, mirrors cut nothing off, so only the exchange counts.
    // TurnPixels works out its size in the same way, and the two must agree, as the rows are
    // written by this one.
    const TurnedSize size =
        SizeAfter(jpeg.decoder.info, isEncoded ? Turn{turn.exchange, false, false} : turn);
    UpdateExif(jpeg.exif, size, turn);
    if (turn.exchange)
        ExchangeResolutions(jpeg);
    // A thumbnail that can't be turned is left out, as it would no longer match the picture.
    if (jpeg.thumbnail && !TurnThumbnail(*jpeg.thumbnail, turn))
        jpeg.thumbnail.reset();
    const std::vector<uint8_t> exif = BuildExif(jpeg.exif, jpeg.thumbnail ? &*jpeg.thumbnail : nullptr);

    // A turned picture without what it said before would be a loss.
    const bool hasTags =
        std::ranges::any_of(jpeg.exif, [](const auto& tags) { return tags && !tags->empty(); });
    // Empty EXIF data is fine only if there were no tags to put in it.
    if (exif.empty() && hasTags)
        return false;

    JpegEncoder target(to);
    jvirt_barray_ptr* arrays = nullptr;
    std::vector<uint8_t> pixels;
    const bool isTurned = isEncoded ? TurnPixels(jpeg.decoder, turn, target, pixels)
                                    : TurnCoefficients(jpeg.decoder, turn, target, arrays);
    if (!isTurned || jpeg.decoder.IsCut())
        return false;
    // The position is right only now, when the source has been read to its end; what follows the
    // picture is looked for from there.
    const Followers followers(
        jpeg.stream, jpeg.decoder.Position(),
        turn.IsNothing() ? Followers::TurnPicture()
                         : [&](std::span<const uint8_t> picture) { return TurnInner(picture, turn); });
    // Needs the followers, which have their own changes to make to the XMP text.
    UpdateXmp(jpeg, size, turn, followers);

    // The old file's JFIF segment is among the saved markers and is copied by WriteSegments;
    // libjpeg would add a second one. Describe has set the defaults before, so this holds.
    target.info.write_JFIF_header = FALSE;
    const bool good = target.Try([&] {
        if (isEncoded)
            jpeg_start_compress(&target.info, TRUE);
        else
            jpeg_write_coefficients(&target.info, arrays);
    }) && WriteSegments(jpeg, exif, followers, target) &&
                      target.Try([&] {
                          const size_t rowBytes = size_t{size.width} * target.info.num_components;
                          // next_scanline moves on with each row written and so ends the loop.
                          // Coefficients need no rows: libjpeg encodes them from the arrays in the
                          // finishing call, for which the source must still be alive.
                          while (isEncoded && target.info.next_scanline < size.height) {
                              JSAMPROW row = pixels.data() + target.info.next_scanline * rowBytes;
                              jpeg_write_scanlines(&target.info, &row, 1);
                          }
                          jpeg_finish_compress(&target.info);
                      });
    // The other pictures stand behind the end marker, so they can follow only when the main one is
    // complete.
    if (good)
        followers.Write(to);
    return good;
}

bool IsSameFile(ZelIOStream* stream, const char16_t* path) {
    // Compares the files and not their names, so another spelling of the path is noticed as well.
    // A target that doesn't exist yet sets the error and gives false, without an exception.
    std::error_code error;
    return std::filesystem::equivalent(ToHostPath(FileNameOf(stream)), ToHostPath(path), error);
}

int32_t TransformTo(const char16_t* path, LLJpegHandle& jpeg, int32_t transform, Edges edges) {
    return AnswerOr(0, [&] {
        // The source is still being read while the new file is written, so it can't be its own
        // target.
        if (!path || IsSameFile(jpeg.stream, path))
            return 0;
        NewFile file(path);
        if (!file.Stream())
            return 0;
        // Set only once there is a file to write to, so a bad path leaves the handle fit for
        // another attempt. From here on it is spent, even if the transform fails.
        jpeg.used = true;
        // The new file takes its place under the name only after a complete transform.
        return Transform(jpeg, Turn::Of(transform), edges, file.Stream()) && file.PutInPlace() ? 1 : 0;
    });
}

// The block is ours when it was taken.
bool ReplaceSegment(LLJpegHandle& jpeg, uint32_t number, HANDLE block) {
    // Segments are counted from 1: number 1 is otherSegments[0]. Segments can be replaced but not
    // added.
    if (number < 1 || number > jpeg.otherSegments.size())
        return false;
    {
        // The inner scope unlocks the block before it is freed. On each failure the block remains
        // the caller's.
        const HeapLock lock(nullptr, block);
        const size_t size = lock ? zelHeapSize(nullptr, block) : 0;
        if (size == 0 || size > kLongestSegment)
            return false;
        jpeg.otherSegments[number - 1].assign(lock.As<uint8_t>(), lock.As<uint8_t>() + size);
    }
    zelHeapFree(nullptr, block);
    return true;
}

bool IsTransform(int32_t transform) {
    return transform >= kTransformNone && transform <= kRotate270;
}

} // namespace

LLJpegHandle* LLImportJpeg(const char16_t* path) {
    return Import(FileStream(zelIOCreateStdStream(path, kStreamReadOnly)));
}

LLJpegHandle* LLImportJpegRef(ZelFSRef* file) {
    return Import(FileStream(zelIOCreateStdStreamRef(file, kStreamReadOnly)));
}

int32_t LLJpegSetExifString(LLJpegHandle* jpeg, uint32_t tag, const char* text) {
    // The count includes the closing zero, so a text of five letters is passed on as 6.
    return text ? LLJpegSetExifInfo(jpeg, kDirectories[0].first, tag, kTagAscii, text,
                                    static_cast<uint32_t>(std::strlen(text) + 1))
                : 0;
}

int32_t LLJpegSetExifInfo(LLJpegHandle* jpeg, uint32_t directory, uint32_t tag, uint32_t type,
                          const void* data, uint32_t count) {
    if (!jpeg || !data || count == 0)
        return 0;
    try {
        // In this directory the tag is the number of a segment, and the data is one handle to a
        // memory block.
        if (directory == kOtherSegments)
            return type == kTagHandle && count == 1 && ReplaceSegment(*jpeg, tag, LoadAs<HANDLE>(data));
        for (const auto& [name, group] : kDirectories) {
            if (name != directory)
                continue;
            // Tags have 16 bits, and the types are limited to the range from kTagByte to
            // kTagDouble. A group that the file doesn't have isn't created, so setting a tag in it
            // gives 0.
            const bool fits = tag <= 0xFFFF && type >= kTagByte && type <= kTagDouble && count <= 0xFFFF;
            if (!fits || !jpeg->exif[group])
                return 0;
            (*jpeg->exif[group])[static_cast<uint16_t>(tag)] =
                TiffValue::Of(static_cast<uint16_t>(type), data, count);
            return 1;
        }
    } catch (...) {
    }
    return 0;
}

// Answers 0 for impossible, 1 for a transform that keeps everything and 2 for one that cuts edges.
// Mirrored across with blocks 16 wide, a width of 96 gives 1, 100 gives 2 because 96 remain, and
// 10 gives 0 because nothing does.
int32_t LLJpegCanTrans(LLJpegHandle* jpeg, int32_t transform) {
    if (!jpeg || jpeg->used || !IsTransform(transform))
        return 0;
    const TurnedSize size = SizeAfter(jpeg->decoder.info, Turn::Of(transform));
    return size.width == 0 || size.height == 0 ? 0 : size.trimmed ? 2 : 1;
}

int32_t LLTransJpeg(LLJpegHandle* jpeg, int32_t transform, const char16_t* path) {
    return LLJpegCanTrans(jpeg, transform) ? TransformTo(path, *jpeg, transform, Edges::Trim) : 0;
}

// Where LLTransJpeg would trim, this encodes the picture anew, so small pictures without a single
// whole block can be turned too.
int32_t LLTransWholeJpeg(LLJpegHandle* jpeg, int32_t transform, const char16_t* path) {
    if (!jpeg || jpeg->used || !IsTransform(transform))
        return 0;
    constexpr int kMostColors = 3;
    // Pictures with more than three components are refused only if they would have to be encoded;
    // otherwise their coefficients are turned like any others.
    if (jpeg->decoder.info.num_components > kMostColors &&
        NeedsEncoding(*jpeg, Turn::Of(transform), Edges::Keep))
        return kErrorUnsupported;
    return TransformTo(path, *jpeg, transform, Edges::Keep);
}

int32_t LLTransJpegRef(LLJpegHandle* jpeg, int32_t transform, ZelFSRef* file) {
    char16_t path[260] = {};
    return file && ZelFSRef2ZelFileSpec(file, path) ? LLTransJpeg(jpeg, transform, path) : 0;
}

void LLCloseJpeg(LLJpegHandle* jpeg) {
    // Also closes the file that an import opened, since the handle owns it. Null is allowed.
    delete jpeg;
}
