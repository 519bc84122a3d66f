// Private: EXIF tags in groups, a group for each directory that a picture can have, and the information items
// in which their values travel.
#pragma once

#include "codec/metadata/tiff_directory.h"

#include <array>
#include <optional>
#include <string>

enum TagGroup {
    kGroupPicture,
    kGroupThumbnail,
    kGroupExif,
    kGroupGps,
    kGroupInterop,
    kGroupMaker, // of one maker, whose notes are a directory
    kGroupMeta,
    kGroupFace,
    kTagGroupCount
};

using ExifDirectories = std::array<std::optional<TiffDirectory>, kTagGroupCount>;

struct ExifGroups : ExifDirectories {
    // Of the file that they came from. Maker notes and Unicode comments are plain bytes to us but are in this
    // order, so they must be written in it again.
    bool isBigEndian = false;
};

// Tags with a meaning for more than their item.
enum ExifTag : uint16_t {
    kTagImageWidth = 0x0100,
    kTagImageLength = 0x0101,
    kTagBitsPerSample = 0x0102,
    kTagCompression = 0x0103,
    kTagPhotometric = 0x0106,
    kTagMake = 0x010F,
    kTagModel = 0x0110,
    kTagStripOffsets = 0x0111,
    kTagOrientation = 0x0112,
    kTagSamplesPerPixel = 0x0115,
    kTagStripByteCounts = 0x0117,
    kTagXResolution = 0x011A,
    kTagYResolution = 0x011B,
    kTagPlanarConfig = 0x011C,
    kTagResolutionUnit = 0x0128,
    kTagDateTime = 0x0132,
    kTagJpegOffset = 0x0201,
    kTagJpegByteCount = 0x0202,
    kTagExifDirectory = 0x8769,
    kTagGpsDirectory = 0x8825,
    kTagExifVersion = 0x9000,
    kTagDateTimeOriginal = 0x9003,
    kTagMakerNote = 0x927C,
    kTagPixelXDimension = 0xA002,
    kTagPixelYDimension = 0xA003,
    kTagInteropDirectory = 0xA005,
    kTagFaceDirectory = 0xC69B,
};

// Takes out what no item names. False for a directory with more entries than its group has tags.
bool KeepKnownTags(TagGroup group, uint32_t entryCount, TiffDirectory& directory);

// Whether anything was reported.
bool ReportTags(TagGroup group, const TiffDirectory& directory, InfoItemCallback callback, void* user);

bool IsTagItem(int32_t id);
// Stores a tag item in its group, which is made when it is missing. False when the item can't be taken.
bool TakeTag(ExifGroups& groups, int32_t id, const void* data, int32_t size);

// How the picture has to be turned to be seen upright, 1 to 8; none when the tags don't say.
std::optional<uint32_t> OrientationOf(const ExifGroups& groups);

// The text of a tag, none when it has no text.
std::optional<std::u16string> TextOf(const TiffDirectory& directory, uint16_t tag);
