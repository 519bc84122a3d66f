// Private: JPEG files that hold further pictures behind their own: previews, the gain map of an HDR picture.
// A segment of the first picture is their index. Whoever writes the first picture anew leaves out both, since
// the others would no longer belong to it.
#pragma once

#include "codec/bytes.h"

// Bytes of a file, from `begin` up to `end`.
struct FileRange {
    int64_t begin = 0, end = 0;
};

// The first application segment of this marker whose payload begins with the name, from its marker on. An
// empty range behind the first marker of the file when there is none. Raises kErrorUnsupported for a damaged
// file.
FileRange FindSegment(ZelIOStream* stream, uint8_t marker, std::string_view name);

// Whether a segment is the index, or says that a gain map follows.
bool SpeaksOfFurtherPictures(uint8_t marker, std::span<const uint8_t> payload);

// Copies what lies behind the first picture, which ends at `end`, but for the pictures that the index lists.
void CopyRestWithoutFurtherPictures(ZelIOStream* from, int64_t end, ZelIOStream* to);

// Tells the index that a segment in front of it has grown. The other pictures are counted from the index
// itself.
void GrowFirstPicture(ZelIOStream* stream, uint32_t growth);
