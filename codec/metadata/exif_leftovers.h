// Private: EXIF tags that no information item carries, the byte order, and where the maker note stood: many
// maker notes count their offsets from outside. They travel with a picture as a segment of their own, an
// "Exif" structure without what the items have, in the item of its marker's segments.
#pragma once

#include "codec/metadata/exif_structure.h"

// For reading: every tag, and maker notes as they are.
bool KeepAllTags(TagGroup group, uint32_t entryCount, TiffDirectory& directory);

// What `all` has more than the items report.
ExifGroups FindLeftovers(const ExifGroups& all, const ExifGroups& reported);
// Those as the payload of a segment; empty when there is nothing to carry, not even a byte order.
std::vector<uint8_t> BuildLeftovers(const ExifGroups& all, const ExifGroups& reported);
// Adds them where nothing else is, and takes their byte order.
void AddLeftovers(const ExifGroups& leftovers, ExifGroups& groups);

bool IsExifSegment(std::span<const uint8_t> payload);
// The structure of such a segment, from the TIFF header on.
std::span<const uint8_t> ExifOf(std::span<const uint8_t> payload);
