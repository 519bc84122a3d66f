// Private: EXIF data as a whole: a TIFF structure whose directories name each other.
#pragma once

#include "codec/metadata/exif_tags.h"
#include "codec/metadata/exif_thumbnail.h"

// Looks at a directory that was read and takes out what isn't wanted; false drops it.
using DirectoryFilter = bool (*)(TagGroup group, uint32_t entryCount, TiffDirectory& directory);

// Reads all directories into their groups. `exif` is the bytes from the TIFF header on.
void ReadExif(std::span<const uint8_t> exif, DirectoryFilter filter, ExifGroups& groups,
              std::optional<Thumbnail>& thumbnail);
// The EXIF directory with those that it names, and the GPS directory.
void ReadExifDirectory(const TiffStructure& exif, uint64_t offset, DirectoryFilter filter,
                       ExifGroups& groups);
void ReadGpsDirectory(const TiffStructure& exif, uint64_t offset, DirectoryFilter filter, ExifGroups& groups);
// Directories of another application segment, which name face data.
void ReadMeta(std::span<const uint8_t> meta, DirectoryFilter filter, ExifGroups& groups);

// The payload of an application segment, "Exif" included. Empty when there is nothing to write or when it
// doesn't fit into a segment. The thumbnail gets the room that the rest leaves, and is left out without any.
// A maker note that was read stays at its offset if it can.
std::vector<uint8_t> BuildExif(ExifGroups groups, const Thumbnail* thumbnail);
// One that says nothing but its byte order.
std::vector<uint8_t> BuildEmptyExif(bool isBigEndian);
std::vector<uint8_t> BuildMeta(ExifGroups groups);

// EXIF and GPS directories for a TIFF file, to be written at `offset`. A maker note stays at its offset as in
// BuildExif.
struct TiffExif {
    std::vector<uint8_t> bytes;
    uint32_t exifOffset = 0, gpsOffset = 0; // 0: there is none
};
TiffExif BuildTiffExif(ExifGroups groups, uint32_t offset);
