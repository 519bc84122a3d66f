// Private: the small picture that EXIF data carries.
#pragma once

#include "codec/metadata/tiff_directory.h"

#include <optional>
#include <vector>

struct Thumbnail {
    int width = 0, height = 0;
    std::vector<uint8_t> pixels; // blue, green, red; packed, top row first
    std::vector<uint8_t> jpeg;   // as it was read, if it was stored so and not changed since

    // Pixels and size come with the first need for them. False when there are none.
    bool Decode();
};

// The thumbnail that a directory describes, stored as JPEG or as plain pixels.
std::optional<Thumbnail> ReadThumbnail(const TiffStructure& exif, const TiffDirectory& directory);

// As JPEG in the best quality that fits into so many bytes; empty when none does.
std::vector<uint8_t> CompressThumbnail(const Thumbnail& thumbnail, size_t room);
