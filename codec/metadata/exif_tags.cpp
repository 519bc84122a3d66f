// The tags that travel as information items, by the directory in which they stand. An item is named by a
// tag's number in its group, which never changes.
#include "codec/metadata/exif_tags.h"

#include "outside/zelsys/zelsys.h"

#include <optional>

namespace {

// How an item holds its values.
enum ItemType : int32_t {
    // KeepKnownTags drops such tags on reading and FindRow doesn't find them, so they are neither
    // reported nor taken.
    kPrivate = -2,  // never in a file nor in an item
    kAsStored = -1, // by the type of the file's value; in an item: the tag's own type
    // From here on the numbers are indices into the table of FieldTypeOf, and they are written
    // into the items themselves. Changing one breaks both.
    kBytesRaw = 0,
    kSignedBytes = 5,
    kBytes = 6,
    kSignedShorts = 7,
    kShorts = 8,
    kSignedLongs = 9,
    kLongs = 10,
    kText = 12, // UTF-16 in items, 8 bits in files
    kRationals = 14,
    kSignedRationals = 15,
};

// Ties the tag in a file to its number in an item id. The type says which form the item should
// have, though the file's value may override it, see ItemTypeOf.
struct TagRow {
    uint16_t tag;
    uint8_t number;
    int8_t type;
};

// Serves the picture and the thumbnail alike. Rows are searched one by one, so their order doesn't
// matter, but numbers must be unique in a table, as FindRow takes the first match. Each row also
// raises by one the number of entries that KeepKnownTags accepts.
constexpr TagRow kPictureRows[] = {
    {0x000B, 39, kBytes},     // ACDCOMMENT
    {0x00FE, 40, kBytes},     // SUBFILETYPE
    {0x0100, 1, kLongs},      // IMAGEWIDTH
    {0x0101, 2, kLongs},      // IMAGELENGTH
    {0x0102, 3, kShorts},     // BITSPERSAMPLE
    {0x0103, 4, kShorts},     // COMPRESSION
    {0x0106, 5, kShorts},     // PHOTOMETRIC
    {0x010D, 41, kBytes},     // DOCUMENTNAME
    {0x010E, 6, kText},       // IMAGEDESCRIPTION
    {0x010F, 7, kText},       // MAKE
    {0x0110, 8, kText},       // MODEL
    {0x0111, 9, kLongs},      // STRIPOFFSETS
    {0x0112, 10, kShorts},    // ORIENTATION
    {0x0115, 11, kShorts},    // SAMPLESPERPIXEL
    {0x0116, 12, kLongs},     // ROWSPERSTRIP
    {0x0117, 13, kLongs},     // STRIPBYTECOUNTS
    {0x0118, 42, kBytes},     // MINSAMPLEVALUE
    {0x0119, 43, kBytes},     // MAXSAMPLEVALUE
    {0x011A, 14, kRationals}, // XRESOLUTION
    {0x011B, 15, kRationals}, // YRESOLUTION
    {0x011C, 16, kShorts},    // PLANARCONFIG
    {0x011D, 44, kBytes},     // PAGENAME
    {0x011E, 45, kBytes},     // XPOSITION
    {0x011F, 46, kBytes},     // YPOSITION
    {0x0128, 17, kShorts},    // RESOLUTIONUNIT
    {0x0129, 47, kBytes},     // PAGENUMBER
    {0x012C, 48, kBytes},     // COLORRESPONSEUNIT
    {0x012D, 18, kShorts},    // TRANSFERFUNCTION
    {0x0131, 19, kText},      // SOFTWARE
    {0x0132, 20, kText},      // DATETIME
    {0x013B, 21, kText},      // ARTIST
    {0x013C, 49, kBytes},     // HOSTCOMPUTER
    {0x013D, 50, kBytes},     // PREDICTOR
    {0x013E, 22, kRationals}, // WHITEPOINT
    {0x013F, 23, kRationals}, // PRIMARYCHROMATICITIES
    {0x014A, 51, kBytes},     // SUBIFD
    {0x0201, 24, kLongs},     // JPEGIFOFFSET
    {0x0202, 25, kLongs},     // JPEGIFBYTECOUNT
    {0x0211, 26, kRationals}, // YCBCRCOEFFICIENTS
    {0x0212, 27, kShorts},    // YCBCRSUBSAMPLING
    {0x0213, 28, kShorts},    // YCBCRPOSITIONING
    {0x0214, 29, kRationals}, // REFERENCEBLACKWHITE
    {0x0320, 52, kBytes},     // TITLETEXT
    {0x4746, 53, kShorts},    // XPRATING
    {0x4747, 54, kBytes},     // DIPTAGS
    {0x827D, 55, kBytes},     // CAMERANUMBER
    {0x8298, 30, kText},      // COPYRIGHT
    {0x8769, 31, kLongs},     // EXIFIFD
    {0x8825, 32, kLongs},     // GPSIFD
    {0x9C9B, 34, kBytes},     // XPTITLE
    {0x9C9C, 35, kBytes},     // XPCOMMENT
    {0x9C9D, 36, kBytes},     // XPAUTHOR
    {0x9C9E, 37, kBytes},     // XPKEYWORD
    {0x9C9F, 38, kBytes},     // XPSUBJECT
    {0xC4A5, 56, kBytes},     // PRINTIM
    {0xFD56, 33, kPrivate},   // THUMB
};

// Number 58 is not in use, so a loop over the numbers has to cope with a gap.
constexpr TagRow kExifRows[] = {
    {0x829A, 1, kRationals},        // ExposureTime
    {0x829D, 2, kRationals},        // FNumber
    {0x8822, 3, kShorts},           // ExposureProgram
    {0x8824, 4, kText},             // SpectralSensitivity
    {0x8827, 5, kShorts},           // ISOSpeedRatings
    {0x8828, 6, kBytesRaw},         // OECF
    {0x9000, 7, kBytesRaw},         // ExifVersion
    {0x9003, 8, kText},             // DateTimeOriginal
    {0x9004, 9, kText},             // DateTimeDigitized
    {0x9101, 10, kBytesRaw},        // ComponentsConfiguration
    {0x9102, 11, kRationals},       // CompressedBitsPerPixel
    {0x9201, 12, kSignedRationals}, // ShutterSpeedValue
    {0x9202, 13, kRationals},       // ApertureValue
    {0x9203, 14, kSignedRationals}, // BrightnessValue
    {0x9204, 15, kSignedRationals}, // ExposureBiasValue
    {0x9205, 16, kRationals},       // MaxApertureValue
    {0x9206, 17, kRationals},       // SubjectDistance
    {0x9207, 18, kShorts},          // MeteringMode
    {0x9208, 19, kShorts},          // LightSource
    {0x9209, 20, kShorts},          // Flash
    {0x920A, 21, kRationals},       // FocalLength
    {0x9213, 59, kText},            // History
    {0x9214, 44, kShorts},          // SubjectArea
    {0x927C, 22, kBytesRaw},        // MakerNote
    {0x9286, 23, kBytesRaw},        // UserComment
    {0x9290, 24, kText},            // SubSecTime
    {0x9291, 25, kText},            // SubSecTimeOriginal
    {0x9292, 26, kText},            // SubSecTimeDigitized
    {0xA000, 27, kBytesRaw},        // FlashPixVersion
    {0xA001, 28, kShorts},          // ColorSpace
    {0xA002, 29, kLongs},           // PixelXDimension
    {0xA003, 30, kLongs},           // PixelYdimension
    {0xA004, 31, kText},            // RelatedSoundFile
    {0xA005, 32, kLongs},           // IOIFDPointer
    {0xA20B, 33, kRationals},       // FlashEnergy
    {0xA20C, 34, kBytesRaw},        // SpatialFrequencyResponse
    {0xA20E, 35, kRationals},       // FocalPlaneXResolution
    {0xA20F, 36, kRationals},       // FocalPlaneYResolution
    {0xA210, 37, kShorts},          // FocalPlaneResolutionUnit
    {0xA214, 38, kShorts},          // SubjectLocation
    {0xA215, 39, kRationals},       // ExposureIndex
    {0xA217, 40, kShorts},          // SensingMethod
    {0xA300, 41, kBytesRaw},        // FileSource
    {0xA301, 42, kBytesRaw},        // SceneType
    {0xA302, 43, kBytesRaw},        // CFAPattern
    {0xA401, 45, kShorts},          // CustomRendered
    {0xA402, 46, kShorts},          // ExposureMode
    {0xA403, 47, kShorts},          // WhiteBalance
    {0xA404, 48, kRationals},       // DigitalZoomRatio
    {0xA405, 49, kShorts},          // FocalLengthIn35mmFilm
    {0xA406, 50, kShorts},          // SceneCaptureType
    {0xA407, 51, kShorts},          // GainControl
    {0xA408, 52, kShorts},          // Contrast
    {0xA409, 53, kShorts},          // Saturation
    {0xA40A, 54, kShorts},          // Sharpness
    {0xA40B, 55, kBytesRaw},        // DeviceSettingDescription
    {0xA40C, 56, kShorts},          // SubjectDistanceRange
    {0xA420, 57, kText},            // ImageUniqueID
};

// Tags begin at 0 here, and each number is its tag plus one, which keeps number 0 free.
constexpr TagRow kGpsRows[] = {
    {0x0000, 1, kBytes},      // GPSVersionID
    {0x0001, 2, kText},       // GPSLatitudeRef
    {0x0002, 3, kRationals},  // GPSLatitude
    {0x0003, 4, kText},       // GPSLongitudeRef
    {0x0004, 5, kRationals},  // GPSLongitude
    {0x0005, 6, kBytes},      // GPSAltitudeRef
    {0x0006, 7, kRationals},  // GPSAltitude
    {0x0007, 8, kRationals},  // GPSTimeStamp
    {0x0008, 9, kText},       // GPSSatellites
    {0x0009, 10, kText},      // GPSStatus
    {0x000A, 11, kText},      // GPSMeasureMode
    {0x000B, 12, kRationals}, // GPSDOP
    {0x000C, 13, kText},      // GPSSpeedRef
    {0x000D, 14, kRationals}, // GPSSpeed
    {0x000E, 15, kText},      // GPSTrackRef
    {0x000F, 16, kRationals}, // GPSTrack
    {0x0010, 17, kText},      // GPSImgDirectionRef
    {0x0011, 18, kRationals}, // GPSImgDirection
    {0x0012, 19, kText},      // GPSMapDatum
    {0x0013, 20, kText},      // GPSDestLatitudeRef
    {0x0014, 21, kRationals}, // GPSDestLatitude
    {0x0015, 22, kText},      // GPSDestLongitudeRef
    {0x0016, 23, kRationals}, // GPSDestLongitude
    {0x0017, 24, kText},      // GPSDestBearingRef
    {0x0018, 25, kRationals}, // GPSDestBearing
    {0x0019, 26, kText},      // GPSDestDistanceRef
    {0x001A, 27, kRationals}, // GPSDest1Distance
    {0x001B, 28, kRationals}, // GPSProcMethod
    {0x001C, 29, kRationals}, // GPSAreaInformation
    {0x001D, 30, kRationals}, // GPSDateStamp
    {0x001E, 31, kRationals}, // GPSDiffCorr
};

constexpr TagRow kInteropRows[] = {
    {0x0001, 1, kText},     // InterIndex
    {0x0002, 2, kBytesRaw}, // InterIndex2
    {0x1000, 5, kLongs},    // Format
    {0x1001, 3, kLongs},    // ScrWidth
    {0x1002, 4, kLongs},    // ScrHeight
};

// No tag here has a type of its own. Values are reported by the type they have in the file, and an
// item that names no type is written back as raw bytes.
constexpr TagRow kMakerRows[] = {
    {0x0002, 1, kAsStored},  // CameraSerialNumber
    {0x0003, 2, kAsStored},  // DriveMode
    {0x0004, 3, kAsStored},  // PictureQualityMode
    {0x0005, 4, kAsStored},  // AutoFocusMode
    {0x0006, 5, kAsStored},  // FocusMode
    {0x0007, 6, kAsStored},  // WhiteBalanceMode
    {0x0008, 7, kAsStored},  // CameraExposureMode
    {0x0009, 8, kAsStored},  // AEMode
    {0x000A, 9, kAsStored},  // LensFRange
    {0x000B, 10, kAsStored}, // MakerColorSpace
    {0x000C, 11, kAsStored}, // ExposureAdjustment
    {0x000D, 12, kAsStored}, // Contrast
    {0x000E, 13, kAsStored}, // Shadow
    {0x000F, 14, kAsStored}, // Highlight
    {0x0010, 15, kAsStored}, // Saturation
    {0x0011, 16, kAsStored}, // Sharpness
    {0x0012, 17, kAsStored}, // FillLight
    {0x0014, 18, kAsStored}, // ColorAdjustment
    {0x0015, 19, kAsStored}, // PPSettingMode
    {0x0016, 20, kAsStored}, // JpegQuarity
    {0x0017, 21, kAsStored}, // DigitalFirmwareVersion
    {0x0018, 22, kAsStored}, // PhotoProVersion
    {0x0019, 23, kAsStored}, // AutoBracketingMode
    {0x001A, 24, kAsStored}, // PreviewOffset
    {0x001B, 25, kAsStored}, // PreviewSize
    {0x001C, 26, kAsStored}, // PreviewResolution
    {0x001D, 27, kAsStored}, // PreviewVersion
    {0x001E, 28, kAsStored}, // FlashMode
    {0x001F, 29, kAsStored}, // AfAreaMode
    {0x0020, 30, kAsStored}, // SceneMode
    {0x0021, 31, kAsStored}, // RetouchMode
    {0x0022, 32, kAsStored}, // FileMode
    {0x0023, 33, kAsStored}, // LensID
    {0x0024, 34, kAsStored}, // CalibrationInfo
    {0x0025, 35, kAsStored}, // ContentVersionNumber
    {0x0026, 36, kAsStored}, // CameraAdjust0
    {0x0027, 37, kAsStored}, // CameraAdjust1
    {0x0028, 38, kAsStored}, // CameraAdjust2
    {0x0029, 39, kAsStored}, // CameraAdjust3
    {0x002A, 40, kAsStored}, // CameraAdjust4
    {0x002B, 41, kAsStored}, // CameraAdjust5
    {0x002C, 42, kAsStored}, // CameraAdjust6
    {0x002D, 43, kAsStored}, // CameraAdjust7
    {0x002E, 44, kAsStored}, // CameraAdjust8
    {0x002F, 45, kAsStored}, // MarkBits
    {0x0030, 46, kAsStored}, // LensARange
    {0x0031, 47, kAsStored}, // ApertureDesc
    {0x0032, 48, kAsStored}, // ShutterDesc
    {0x0033, 49, kAsStored}, // IntegrationTime
    {0x0034, 50, kAsStored}, // NumOfBurst
    {0x0035, 51, kAsStored}, // ExpNet
    {0x0036, 52, kAsStored}, // CamName
    {0x0037, 53, kAsStored}, // ImagerBoardID
    {0x0038, 54, kAsStored}, // SensorID
    {0x0039, 55, kAsStored}, // ImagerTemp
    {0x003A, 56, kAsStored}, // FlashExpComp
    {0x003B, 57, kAsStored}, // CameraFirmwareVersion
    {0x003C, 58, kAsStored}, // WhiteBalanceDesc
};

// The filter runs before ReadMeta looks for the face directory, so the tag that names it has to be
// in this table, or face data would be lost on reading.
constexpr TagRow kMetaRows[] = {
    {0xC365, 1, kBytesRaw}, // METAVERSION
    {0xC36B, 2, kText},     // ENHANCEVER
    {0xC46F, 3, kShorts},   // ENHANCEUSED
    {0xC69B, 4, kLongs},    // FACEDETECTPOINT
    {0xC700, 5, kText},     // LOCATION
};

// With four rows, a face directory of five or more entries is dropped whole by KeepKnownTags.
constexpr TagRow kFaceRows[] = {
    {0x0001, 1, kText},     // FACEDET_ALG
    {0x0003, 2, kShorts},   // FACEDET_ZEROPT
    {0x0004, 3, kBytesRaw}, // FACEDET_FEATRUE
    {0x0005, 4, kBytesRaw}, // FACEDET_OBJFEATRUE
};

// Item ids of a group lie between firstItem and endOfItems, both excluded. Orientation, number 10,
// is 11010 in the picture and 11310 in the thumbnail.
struct Group {
    std::span<const TagRow> rows;
    int32_t firstItem; // id of the tag with number 0
    int32_t endOfItems;
};

// In the order of TagGroup: the group is used as an index here, and TakeTag turns a position back
// into a group. The ranges must not overlap. Ids from 12100 to 12200 belong to no group.
constexpr Group kGroups[kTagGroupCount] = {
    {kPictureRows, 11000, 11300}, {kPictureRows, 11300, 11500}, {kExifRows, 11500, 11700},
    {kGpsRows, 11700, 11800},     {kInteropRows, 11800, 11900}, {kMakerRows, 11900, 12100},
    {kMetaRows, 12200, 12300},    {kFaceRows, 12300, 12400},
};

// Values, two bytes without a meaning, and the item type.
constexpr size_t kItemTail = 6;
// Applies to the values alone, without the tail, both when reporting and when taking.
constexpr size_t kLongestItem = 65535;

// Null for a number that no row has, and for a private tag. Callers rely on that for gaps and for
// foreign ids.
const TagRow* FindRow(TagGroup group, int32_t number) {
    for (const TagRow& row : kGroups[group].rows) {
        if (row.number == number && row.type != kPrivate)
            return &row;
    }
    return nullptr;
}

// The TIFF type in which an item's values are stored. 0 means that there is none, as for 13, for
// negative numbers and for those past the table.
uint16_t FieldTypeOf(int32_t itemType) {
    constexpr uint8_t kTypes[] = {kTagUndefined,     kTagLong, kTagLong,        kTagLong,  kTagLong,
                                  kTagSignedByte,    kTagByte, kTagSignedShort, kTagShort, kTagSignedLong,
                                  kTagLong,          kTagLong, kTagAscii,       0,         kTagRational,
                                  kTagSignedRational};
    return itemType >= 0 && itemType < static_cast<int32_t>(std::size(kTypes)) ? kTypes[itemType] : 0;
}

// The table is indexed by the TIFF type, 0 to 12, and value.type has to be one of these. Floating
// numbers become signed longs.
int32_t ItemTypeOf(const TiffValue& value, const TagRow& row) {
    constexpr int8_t kTypes[] = {kBytesRaw,        kBytes,       kText,       kShorts,       kLongs,
                                 kRationals,       kSignedBytes, kBytesRaw,   kSignedShorts, kSignedLongs,
                                 kSignedRationals, kSignedLongs, kSignedLongs};
    const bool isShort = value.type == kTagShort || value.type == kTagSignedShort;
    // Files may store a short where the tag usually has a long or a rational. The item then gets
    // the tag's type: a width stored as a short is reported as kLongs, and ItemBytes widens it.
    // For tags of bytes, raw data or text a short remains a short.
    const bool takesNumbers = row.type >= kSignedShorts && row.type != kText;
    return isShort && takesNumbers ? row.type : kTypes[value.type];
}

// Gives exactly value.count UTF-16 units, with zeros behind a shorter text: "Acme" with its end
// has count 5 and makes 10 bytes.
std::vector<uint8_t> TextItem(const TiffValue& value) {
    // Stops at the first zero. Without one the whole value is the text, as files don't always end
    // it.
    const std::string text(value.bytes.begin(), std::find(value.bytes.begin(), value.bytes.end(), 0));
    // One unit more than the count, so that the end still fits when the text fills all of it. That
    // unit isn't copied into the item.
    std::vector<char16_t> units(value.count + 1);
    zelStrFromCStr(units.data(), text.c_str());
    std::vector<uint8_t> bytes(value.count * sizeof(char16_t));
    std::memcpy(bytes.data(), units.data(), bytes.size());
    return bytes;
}

// The values in the form of the item type.
std::vector<uint8_t> ItemBytes(const TiffValue& value, int32_t itemType) {
    if (itemType == kText)
        return TextItem(value);
    // Values of equal width pass unchanged. A float is as wide as a signed long, so without the
    // first condition its bits would be passed off as an integer.
    const bool sameForm = value.type != kTagFloat && value.type != kTagDouble &&
                          exDataTypeWidth(value.type) == exDataTypeWidth(FieldTypeOf(itemType));
    if (sameForm)
        return value.bytes;
    // Shorts for a tag of longs or rationals get here, and so do floating numbers. Each becomes 32
    // bits, and a rational gets the denominator 1: the short 72 turns into 72/1.
    ByteRecord numbers;
    for (uint32_t i = 0; i < value.count; i++) {
        numbers.U32(value.Number(i));
        if (itemType == kRationals || itemType == kSignedRationals)
            numbers.U32(1);
    }
    return numbers.Get();
}

// The way back from TextItem. An odd byte at the end is ignored.
TiffValue TextValue(std::span<const uint8_t> bytes) {
    std::u16string units(bytes.size() / 2, 0);
    // Copied, because the caller's bytes needn't be aligned for 16-bit units.
    std::memcpy(units.data(), bytes.data(), units.size() * 2);
    // UTF-8 needs at most three bytes for a unit, as a surrogate pair takes four for two. One more
    // is for the end.
    std::vector<char> text(units.size() * 3 + 1);
    // Conversion begins from a C string, so it ends at the first zero and the padding of TextItem
    // doesn't get into the file.
    zelStrToCStr(text.data(), units.c_str());
    return TiffValue::Text(text.data());
}

} // namespace

// Returns true even if no tag is left. That matters to ReadExif, which would otherwise stop at a
// picture directory of unknown tags and miss the thumbnail and the directories behind it.
bool KeepKnownTags(TagGroup group, uint32_t entryCount, TiffDirectory& directory) {
    const auto rows = kGroups[group].rows;
    // Compares the number of entries in the file, not of those that could be read. An
    // interoperability directory of six entries is taken for garbage, since five tags are known.
    if (entryCount > rows.size())
        return false;
    std::erase_if(directory, [&](const auto& entry) {
        const auto row = std::find_if(rows.begin(), rows.end(),
                                      [&](const TagRow& known) { return known.tag == entry.first; });
        return row == rows.end() || row->type == kPrivate;
    });
    return true;
}

// Calls back once for each tag that has a value, in the order of the numbers and not of the tags.
// The result tells whether there was any call.
bool ReportTags(TagGroup group, const TiffDirectory& directory, InfoItemCallback callback, void* user) {
    bool any = false;
    // The highest number needn't be in the last row: in the picture table that one has 33, while
    // the highest is 56.
    const int32_t last = std::ranges::max(kGroups[group].rows, {}, &TagRow::number).number;
    for (int32_t number = 1; number <= last; number++) {
        const TagRow* row = FindRow(group, number);
        const TiffValue* value = row ? FindValue(directory, row->tag) : nullptr;
        // An item of nothing but the tail would say nothing; TakeTag ignores such a one as well.
        if (!value || value->bytes.empty())
            continue;
        const int32_t itemType = ItemTypeOf(*value, *row);
        std::vector<uint8_t> item = ItemBytes(*value, itemType);
        // Text doubles its size on the way, so 40000 characters in a file become 80000 bytes and
        // are left out, without counting as reported.
        if (item.size() > kLongestItem)
            continue;
        // The new bytes are zero, and the type then fills the last four. An orientation makes 2 +
        // 2 + 4 = 8 bytes.
        item.resize(item.size() + kItemTail);
        std::memcpy(&item[item.size() - sizeof itemType], &itemType, sizeof itemType);
        // The size includes the tail. The data belongs to this round of the loop, so a callback
        // that wants to keep it has to copy it.
        callback(kGroups[group].firstItem + number, static_cast<int32_t>(item.size()), item.data(), user);
        any = true;
    }
    return any;
}

// Says that an id lies in the range of all groups, not that a tag has it. TakeTag accepts and
// ignores those without one.
bool IsTagItem(int32_t id) {
    return id >= kItemTagsPicture && id < kItemTagsEnd;
}

// The reverse of ReportTags for one item. False means malformed data; an id without a tag or an
// item without values gives true and changes nothing. A value that is already there for the tag is
// replaced.
bool TakeTag(ExifGroups& groups, int32_t id, const void* data, int32_t size) {
    const auto* bytes = static_cast<const uint8_t*>(data);
    // Also keeps the subtraction of the tail further down from going below zero.
    if (!bytes || size < static_cast<int32_t>(kItemTail))
        return false;
    const auto found = std::find_if(std::begin(kGroups), std::end(kGroups), [&](const Group& group) {
        return id > group.firstItem && id < group.endOfItems;
    });
    // One past the last group when none was found. It isn't used as an index then, because the row
    // is null and the function returns first.
    const auto group = static_cast<TagGroup>(found - std::begin(kGroups));
    const TagRow* row = found == std::end(kGroups) ? nullptr : FindRow(group, id - found->firstItem);
    const std::span<const uint8_t> values(bytes, size - kItemTail);
    if (!row || values.empty())
        return true; // nothing that a file could hold
    if (values.size() > kLongestItem)
        return false;

    // The last four bytes, wherever they lie: sizes of values may be odd, so the number needn't be
    // aligned.
    int32_t itemType = LoadAs<int32_t>(bytes + size - sizeof itemType);
    // The tag's own type may itself be kAsStored, as in the whole maker table. Raw bytes stand in
    // then, since -1 has no TIFF type.
    if (itemType == kAsStored)
        itemType = std::max<int32_t>(row->type, kBytesRaw);
    const uint16_t type = FieldTypeOf(itemType);
    // Needs at least one whole value: 3 bytes don't make a long. Of 5 bytes of shorts, two values
    // are taken and the last byte is dropped by the division below.
    if (type == 0 || values.size() < static_cast<size_t>(exDataTypeWidth(type)))
        return false;
    // Comes after all checks, so that a refused item doesn't leave an empty group behind.
    if (!groups[group])
        groups[group].emplace();
    (*groups[group])[row->tag] =
        type == kTagAscii ? TextValue(values)
                          : TiffValue::Of(type, values.data(),
                                          static_cast<uint32_t>(values.size() / exDataTypeWidth(type)));
    return true;
}

// Empty both when there is no picture directory and when it lacks the tag. The number is passed on
// as stored, without a check that it is one of the eight orientations.
std::optional<uint32_t> OrientationOf(const ExifGroups& groups) {
    const TiffValue* value =
        groups[kGroupPicture] ? FindValue(*groups[kGroupPicture], kTagOrientation) : nullptr;
    return value ? std::optional(value->Number()) : std::nullopt;
}

// Text without its end and padding. A tag stored with any other type counts as missing, even if
// its bytes could be read as text.
std::optional<std::u16string> TextOf(const TiffDirectory& directory, uint16_t tag) {
    const TiffValue* value = FindValue(directory, tag);
    if (!value || value->type != kTagAscii)
        return std::nullopt;
    const std::vector<uint8_t> bytes = TextItem(*value);
    // TextItem gives two bytes for each of value->count, which is just what this string holds.
    std::u16string text(value->count, 0);
    std::memcpy(text.data(), bytes.data(), bytes.size());
    // If there is no zero, find gives npos and substr keeps the whole text.
    return text.substr(0, text.find(u'\0'));
}
