// Private: what stands behind the picture of a JPEG file: the film of a phone, the other eye's photograph,
// the gain map of an HDR picture, previews, a maker's own. A segment of the first picture is the index of the
// pictures, and its XMP may tell their lengths.
#pragma once

#include "codec/bytes.h"

#include <functional>
#include <string>

// Bytes of a file, from `begin` up to `end`.
struct FileRange {
    int64_t begin = 0, end = 0;
};

// The first application segment of this marker whose payload begins with the name, from its marker on, in the
// picture that begins at `picture`. An empty range behind its first marker when there is none. Raises
// kErrorUnsupported for a damaged file.
FileRange FindSegment(ZelIOStream* stream, uint8_t marker, std::string_view name, int64_t picture = 0);

// Behind the end marker of the picture that begins there; 0 when it lacks one.
int64_t EndOfPicture(ZelIOStream* stream, int64_t begin);

// Whether a segment is the index, or says that a gain map follows.
bool SpeaksOfFurtherPictures(uint8_t marker, std::span<const uint8_t> payload);

// All that follows the first picture of a file, on its way behind that picture's new form.
class Followers {
public:
    // The bytes of the turned picture; none when it can't be turned.
    using TurnPicture = std::function<std::vector<uint8_t>(std::span<const uint8_t> jpeg)>;

    // The first picture ends at `end`. What lies on it, as a gain map does, is turned with it. Raises
    // kErrorUnsupported when that is damaged. The file must outlive this.
    Followers(ZelIOStream* file, int64_t end, const TurnPicture& turn);

    // Previews and filling are no loss.
    bool WouldBeMissed() const;
    // Whether the segments that speak of further pictures still have a meaning.
    bool HasPictures() const { return !pictures_.empty(); }
    // Makes the lengths and offsets in the first picture's XMP true.
    void UpdateXmp(std::string& xmp) const;
    // Writes them behind the first picture, at whose end the stream stands, and makes its index true.
    void Write(ZelIOStream* to) const;

private:
    struct Picture {
        FileRange place;
        bool isPreview;
        std::vector<uint8_t> turned; // empty: as it was
    };
    int64_t NewPlace(int64_t old) const;
    void WriteIndex(ZelIOStream* to, int64_t newEnd) const;

    ZelIOStream* file_;
    int64_t end_, size_;
    std::vector<Picture> pictures_; // in the order of the file
};

// Tells the index that a segment at `place` has grown.
void GrowSegment(ZelIOStream* stream, int64_t place, uint32_t growth);
