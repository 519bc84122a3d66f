// Reads the picture of a TIFF file and what the file says of it.
#include "codec/format_plug.h"
#include "codec/metadata/exif_leftovers.h"
#include "codec/metadata/image_resources.h"
#include "codec/tiff/tiff_format.h"
#include "codec/tiff/tiff_rows.h"

#include <iterator>

namespace {

// What is reported of the picture's own directory. The rest describes the file.
constexpr uint16_t kReportedTags[] = {0x010D, 0x010E, 0x010F, 0x0110, kTagOrientation, 0x011D, 0x0131,
                                      0x0132, 0x013B, 0x013C, 0x013E, 0x013F,          0x0213, 0x4746,
                                      0x8298, 0x9C9B, 0x9C9C, 0x9C9D, 0x9C9E,          0x9C9F};

// Works with two views of one stream: libtiff, through file_, decodes the pixels, while a
// TiffStructure made afresh where needed reads the tags. The constructor settles which directory
// holds the picture. ReadInfo must come before the rows, as it creates rows_ and fills info;
// without it StartReadImage raises and ReadRows gives 0.
class TiffReader : public Format {
public:
    static constexpr int32_t kOnlyError = kErrorUnsupported;

    TiffReader(ZelIOStream* stream, int32_t mode);

    void ReadInfo();
    void EnumImageInfo(InfoItemCallback callback, void* user);
    void StartReadImage(RowFormat& rows);
    void StartReadLayer(RowFormat& rows) { StartReadImage(rows); }
    int ReadRows(int count, uint8_t* const* planes, int step);

private:
    static bool IsRaw(const TiffStructure& tiff, uint64_t first);
    static uint64_t FindPicture(const TiffStructure& tiff, uint64_t first);
    std::span<const uint8_t> BytesOf(const TiffDirectory& picture, uint16_t tag) const;
    void ReportBytes(int32_t id, const TiffDirectory& picture, uint16_t tag, InfoItemCallback callback,
                     void* user) const;
    void ReportImageResources(const TiffStructure& tiff, const TiffDirectory& picture,
                              InfoItemCallback callback, void* user) const;

    TiffFile file_; // at the picture's directory
    // An offset in the file, not a page number, since the picture may stand in a directory below a
    // page.
    uint64_t directory_;
    // Null until ReadInfo has run.
    std::unique_ptr<TiffRows> rows_;
    Resolution resolution_;
};

TiffReader::TiffReader(ZelIOStream* stream, int32_t mode) : Format(stream, mode), file_(stream, "rm") {
    StreamSource source(stream);
    TiffStructure tiff{source};
    const uint64_t first = tiff.ReadHeader();
    if (IsRaw(tiff, first))
        throw CodedError(kErrorUnsupported);
    directory_ = FindPicture(tiff, first);
    // libtiff stands at the first directory after opening, so it has to move only when the picture
    // is elsewhere. It takes an offset here, which reaches pages and directories below them alike.
    if (directory_ != first && !TIFFSetSubDirectory(file_.Get(), directory_))
        throw CodedError(kErrorUnsupported);
}

// Raw files of one maker begin like TIFF; a tag of their maker notes gives them away.
bool TiffReader::IsRaw(const TiffStructure& tiff, uint64_t first) {
    constexpr uint16_t kRawTag = 0x0081;
    const TiffDirectory picture = tiff.ReadDirectory(first).values;
    if (TextOf(picture, kTagMake) != u"Canon")
        return false;
    // The make alone is not enough: the maker note must be found and hold the tag, so other TIFF
    // files of that maker are still read.
    const auto notes = tiff.FindWord(NumberOf(picture, kTagExifDirectory), kTagMakerNote);
    return notes && tiff.FindWord(*notes, kRawTag);
}

// The first page, unless that is a thumbnail. Those of cameras and editors are marked as reduced; others are
// known by a later page, or one below them, that is much larger. None is marked as a page of a document.
uint64_t TiffReader::FindPicture(const TiffStructure& tiff, uint64_t first) {
    constexpr size_t kMostPages = 100; // a damaged file may lead in a circle
    constexpr int kMuchLarger = 8;     // pages of one document differ by less
    uint64_t found = first, enough = 0;
    std::vector<uint64_t> pages = {first};
    // The list grows while it is walked, directories below a page before the page after it. It is
    // indexed rather than iterated because push_back may move its elements.
    for (size_t i = 0; i < pages.size() && i < kMostPages; i++) {
        const auto [page, entryCount, next] = tiff.ReadDirectory(pages[i]);
        const TiffValue* const below = FindValue(page, TIFFTAG_SUBIFD);
        for (uint32_t k = 0; below && k < below->count; k++)
            pages.push_back(below->Number(k));
        if (next != 0)
            pages.push_back(next);
        const uint64_t pixels =
            uint64_t{NumberOf(page, TIFFTAG_IMAGEWIDTH)} * NumberOf(page, TIFFTAG_IMAGELENGTH);
        const uint32_t kind = NumberOf(page, TIFFTAG_SUBFILETYPE);
        const bool isPicture =
            !(kind & (FILETYPE_REDUCEDIMAGE | FILETYPE_MASK)) &&
            NumberOf(page, TIFFTAG_PHOTOMETRIC) <= PHOTOMETRIC_ITULAB; // those behind are of raw files
        // The first page is taken whatever it is, so there is always a result.
        if (i == 0 || (isPicture && pixels >= enough)) {
            found = pages[i];
            // An unmarked first page of 160 x 120 has 19200 pixels, so a later one needs 153600 to
            // replace it. If the first is marked as reduced, 19200 are enough.
            enough = isPicture ? kMuchLarger * pixels : pixels;
            // A picture marked as a page of a document is final, however large a later page is.
            if (isPicture && kind & FILETYPE_PAGE)
                break;
        }
    }
    return found;
}

void TiffReader::ReadInfo() {
    const int64_t fileSize = stream->seek(stream, 0, 2);
    rows_ = std::make_unique<TiffRows>(file_, fileSize);
    info = {};
    info.size = sizeof info;
    info.format = kFormatTiff;
    rows_->Describe(info);

    // The type given to Field must be the one libtiff stores for the tag, as it writes through an
    // untyped pointer. 100 dots per centimetre become 254 per inch; the clamp turns negative
    // values into 0 and keeps large ones within int32_t.
    const auto unit = file_.Field<uint16_t>(TIFFTAG_RESOLUTIONUNIT);
    const double scale = unit == RESUNIT_CENTIMETER ? 2.54 : 1;
    const auto dots = [&](uint32_t tag) {
        return static_cast<int32_t>(std::clamp(file_.Field<float>(tag) * scale, 0.0, 1e9));
    };
    resolution_ = {dots(TIFFTAG_XRESOLUTION), dots(TIFFTAG_YRESOLUTION)};
}

void TiffReader::EnumImageInfo(InfoItemCallback callback, void* user) {
    resolution_.Report(callback, user);
    callback(kItemFullHeight, sizeof info.height, &info.height, user);
    callback(kItemFullWidth, sizeof info.width, &info.width, user);

    StreamSource source(stream);
    TiffStructure tiff{source};
    const uint64_t first = tiff.ReadHeader();
    TiffDirectory picture = tiff.ReadDirectory(directory_).values;
    // merge adds only tags that the picture's directory lacks, so its own values win.
    if (directory_ != first) // what is said of both may stand with the thumbnail alone
        picture.merge(tiff.ReadDirectory(first).values);
    const auto findDirectory = [&](uint16_t tag) {
        return tiff.FindWord(directory_, tag).value_or(tiff.FindWord(first, tag).value_or(0));
    };
    const uint64_t exifOffset = findDirectory(kTagExifDirectory);
    const uint64_t gpsOffset = findDirectory(kTagGpsDirectory);
    if (exifOffset != 0 || gpsOffset != 0) {
        const int32_t hasTags = 1;
        callback(kItemHasTags, sizeof hasTags, &hasTags, user);
        // The directories are read twice with different filters: groups gets the known tags, which
        // are reported group by group, and all gets the unknown ones too, so that BuildLeftovers
        // can compare the two.
        ExifGroups groups, all;
        ReadExifDirectory(tiff, exifOffset, KeepKnownTags, groups);
        ReadGpsDirectory(tiff, gpsOffset, KeepKnownTags, groups);
        ReadExifDirectory(tiff, exifOffset, KeepAllTags, all);
        ReadGpsDirectory(tiff, gpsOffset, KeepAllTags, all);
        const std::vector<uint8_t> leftovers = BuildLeftovers(all, groups);
        if (!leftovers.empty())
            ReportSegments(1, {{kApp0 + 1, leftovers}}, callback, user);
        for (TagGroup group : {kGroupExif, kGroupGps, kGroupInterop, kGroupMaker}) {
            if (groups[group])
                ReportTags(group, *groups[group], callback, user);
        }
    }
    ReportImageResources(tiff, picture, callback, user);
    // A copy is cut down, since picture must still offer the profile and XMP below.
    TiffDirectory reported = picture;
    std::erase_if(reported, [](const auto& entry) {
        return std::find(std::begin(kReportedTags), std::end(kReportedTags), entry.first) ==
               std::end(kReportedTags);
    });
    ReportTags(kGroupPicture, reported, callback, user);
    if (rows_ && !rows_->IsConvertedInk()) // a profile of inks says nothing of the colours that are delivered
        ReportBytes(kItemColorProfile, picture, TIFFTAG_ICCPROFILE, callback, user);
    ReportBytes(kItemXmp, picture, TIFFTAG_XMLPACKET, callback, user);
}

// libtiff sees only the current directory, so picture, which may hold tags of the first page too,
// is asked second. The result is a view into libtiff's memory or into picture and must not outlive
// its source. The limit on size suits the int32_t that ReportBytes passes on.
std::span<const uint8_t> TiffReader::BytesOf(const TiffDirectory& picture, uint16_t tag) const {
    uint32_t size = 0;
    const uint8_t* bytes = nullptr;
    if (TIFFGetField(file_.Get(), tag, &size, &bytes) && size <= INT32_MAX)
        return {bytes, size};
    const TiffValue* const value = FindValue(picture, tag);
    return value ? std::span(value->bytes) : std::span<const uint8_t>();
}

void TiffReader::ReportBytes(int32_t id, const TiffDirectory& picture, uint16_t tag,
                             InfoItemCallback callback, void* user) const {
    if (const auto bytes = BytesOf(picture, tag); !bytes.empty())
        callback(id, static_cast<int32_t>(bytes.size()), bytes.data(), user);
}

void TiffReader::ReportImageResources(const TiffStructure& tiff, const TiffDirectory& picture,
                                      InfoItemCallback callback, void* user) const {
    ImageResources resources = SplitImageResources(BytesOf(picture, kTagImageResources));
    if (const TiffValue* words = FindValue(picture, kTagPressWords)) {
        resources.words = words->bytes;
        // They are bytes even where the file calls them numbers.
        if (words->type == kTagLong && tiff.bigEndian) {
            // Bytes 1C 02 78 00 taken as a big-endian number are held as 00 78 02 1C; reversing
            // each group of four restores them. Steps of four fit, since a LONG takes four bytes.
            for (auto at = resources.words.begin(); at != resources.words.end(); at += 4)
                std::reverse(at, at + 4);
        }
    }
    const std::vector<uint8_t> all = JoinImageResources(resources);
    ReportSegments(kImageResourcesMarker - kApp0, SegmentsOfImageResources(all), callback, user);
}

void TiffReader::StartReadImage(RowFormat& rows) {
    if (!rows_)
        throw CodedError(kErrorUnsupported);
    rows.planeCount = info.channelCount;
    rows.hasMask = rows_->HasAlpha();
    CopyPalette(rows);
    // Rows have no padding: 5 pixels of 24 bits take 15 bytes. The product needs 64 bits, but the
    // result fits, since TiffRows limits the width to INT32_MAX / 8 and a pixel takes at most 6
    // bytes.
    rows.rowStep = static_cast<int32_t>((int64_t{info.width} * info.bits + 7) / 8);
}

// A result below count means the end of the picture or a row that could not be decoded.
int TiffReader::ReadRows(int count, uint8_t* const* planes, int step) {
    return rows_ ? rows_->Read(count, planes, step) : 0;
}

} // namespace

PlugInstance* MakeTiffReader(ZelIOStream* stream) {
    return MakePlug<TiffReader>(stream, kPlugRead);
}
