// What a JPEG file says besides its pixels: the application segments and comments, and the information items
// as which they travel.
#pragma once

#include "codec/exif_structure.h"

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

    // Segments in the order in which they are written; a false answer ends it.
    using SegmentWriter = void (*)(uint8_t marker, std::span<const uint8_t> payload, void* to);
    void WriteSegments(SegmentWriter write, void* to) const;

    ExifGroups exif;
    std::optional<Thumbnail> thumbnail;
    std::vector<uint8_t> colorProfile;

private:
    void ReadApp1(std::span<const uint8_t> payload);
    void ReadApp2(std::span<const uint8_t> payload);
    void Keep(uint8_t marker, std::span<const uint8_t> payload);
    void ReportFlashPix(InfoItemCallback callback, void* user) const;
    void WriteFlashPix(SegmentWriter write, void* to) const;

    std::vector<uint8_t> xmp_;
    // Segments of no known meaning, a chain for each application marker; comments travel in the first one. An
    // entry is its marker and its length, 32 bits each, and its payload.
    std::array<ByteRecord, 16> chains_;
    std::vector<uint8_t> flashPix_;
    std::u16string flashPixFile_; // to be written
    struct ProfileChunk {
        uint8_t number;
        std::vector<uint8_t> bytes;
    };
    std::vector<ProfileChunk> profileChunks_;
};

constexpr uint8_t kApp0 = 0xE0;
constexpr uint8_t kComment = 0xFE;
constexpr size_t kLongestSegment = 65533;

// Thumbnails as blocks of the default heap, as items carry them.
HANDLE MakeThumbnailBlock(const Thumbnail& thumbnail);
std::optional<Thumbnail> CopyThumbnailBlock(HANDLE block);
