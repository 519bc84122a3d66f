// Private: what a JPEG file says besides its pixels: the application segments and comments, and the
// information items as which they travel.
#pragma once

#include "codec/metadata/exif_leftovers.h"
#include "codec/metadata/segment_chain.h"
#include "codec/metadata/xmp_text.h"

#include <string>

class JpegMetadata {
public:
    // A segment without its marker and length.
    void ReadSegment(uint8_t marker, std::span<const uint8_t> payload);
    // After the last segment.
    void FinishReading();

    // Reports everything but the thumbnail.
    void Report(InfoItemCallback callback, void* user) const;
    void ReportThumbnail(InfoItemCallback callback, void* user);
    // False when the item is none of ours or can't be used.
    bool Take(int32_t id, const void* data, int32_t size);

    // Before writing: the XMP packet says the same of the picture as the tags.
    void Describe(int32_t width, int32_t height) {
        DescribePicture(xmp_, width, height, OrientationOf(exif));
    }

    // Hands over the segments in the order in which they are written. `write` may raise.
    using SegmentWriter = void (*)(uint8_t marker, std::span<const uint8_t> payload, void* to);
    void WriteSegments(SegmentWriter write, void* to) const;

    ExifGroups exif;
    std::optional<Thumbnail> thumbnail;
    std::vector<uint8_t> colorProfile;

private:
    void ReadApp1(std::span<const uint8_t> payload);
    void ReadApp2(std::span<const uint8_t> payload);
    void Keep(uint8_t marker, std::span<const uint8_t> payload);
    std::vector<uint8_t> ExifSegment() const;
    void ReportFlashPix(InfoItemCallback callback, void* user) const;
    void WriteXmp(SegmentWriter write, void* to) const;
    void WriteFlashPix(SegmentWriter write, void* to) const;

    std::vector<uint8_t> xmp_;
    std::array<std::vector<Segment>, 16> others_; // by marker
    std::vector<uint8_t> flashPix_;
    std::u16string flashPixFile_; // to be written
    struct ProfileChunk {
        uint8_t number;
        std::vector<uint8_t> bytes;
    };
    std::vector<ProfileChunk> profileChunks_;
};

// Thumbnails as blocks of the default heap, as items carry them.
HANDLE MakeThumbnailBlock(const Thumbnail& thumbnail);
std::optional<Thumbnail> CopyThumbnailBlock(HANDLE block);
