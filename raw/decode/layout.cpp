/*
 * Turns the tags of a DNG's raw directory into a checked description of the picture: its kind of
 * samples, its nested areas, and the place of each strip or tile in the file. ReadSegments comes
 * last, since it needs the planes, bits and compression from ReadKind and the stored size from
 * ReadAreas. A tag outside its range ends the construction, so the decoders can rely on these
 * limits. SegmentAt then works out a segment from its index alone.
 */
#include "raw/decode/layout.h"

#include "raw/decode/jpeg_header.h"

#include <cmath>

namespace raw::dng {
namespace {

constexpr int32_t kShortestSide = 16, kLongestSide = 65535;
constexpr int32_t kWidestRatio = 64;
constexpr uint32_t kLongestStoredSide = 1 << 20;
constexpr int64_t kMostPixels = 1 << 28;
constexpr uint64_t kMostSamplesPerByte = 1024;
constexpr double kScaleTolerance = 1e-4;

// With sides of at most 2^20, the sum of two still fits in 32 bits, as the rounding up in
// ReadSegments needs.
int32_t StoredSide(uint32_t side) {
    RequireSound(side >= 1 && side <= kLongestStoredSide);
    return static_cast<int32_t>(side);
}

int32_t CutTo(uint32_t value, int32_t limit) {
    return static_cast<int32_t>(std::min<uint32_t>(value, limit));
}

// The file counts colours from red, a pattern word from blue.
uint32_t ReadFilterPattern(const Directory& raw) {
    const Field size = raw[Tag::kCfaRepeatPatternDim], cells = raw[Tag::kCfaPattern];
    const Field colors = raw[Tag::kCfaPlaneColor];
    RequireSupported(size.Whole(0, 2) == 2 && size.Whole(1, 2) == 2 && colors.count <= 3 &&
                     raw.Whole(Tag::kCfaLayout, 1) == 1);
    RequireSound(cells.count == 4);
    for (uint32_t plane = 0; plane < 3; ++plane)
        RequireSupported(colors.Whole(plane, plane) == plane);
    // Two bits a cell, the first cell lowest. Red, green, green, blue is 0, 1, 1, 2 in the file
    // and gives 2 + (1 << 2) + (1 << 4) + 0 = 0x16.
    uint32_t byte = 0;
    for (uint32_t cell = 0; cell < 4; ++cell) {
        RequireSupported(cells.Whole(cell) <= 2);
        byte |= (2 - cells.Whole(cell)) << (2 * cell);
    }
    constexpr uint32_t kBayerPhases[] = {0x16, 0x49, 0x61, 0x94};
    RequireSupported(std::ranges::count(kBayerPhases, byte) == 1);
    return byte * 0x01010101u;
}

} // namespace

Layout::Layout(const Directory& raw) : file_(raw.File()) {
    ReadKind(raw);
    ReadAreas(raw);
    ReadSegments(raw);
}

void Layout::ReadKind(const Directory& raw) {
    const uint32_t photometric = raw.Whole(Tag::kPhotometric), samples = raw.Whole(Tag::kSamplesPerPixel, 1);
    const bool mosaic = photometric == kColorFilterArray && samples == 1;
    RequireSupported(mosaic || (photometric == kLinearRaw && samples == kSamplesPerPixel));
    RequireSupported(mosaic || raw.Whole(Tag::kPlanarConfiguration, 1) == 1);
    RequireSupported(raw.Whole(Tag::kSampleFormat, 1) == 1 && raw.Whole(Tag::kRowInterleaveFactor, 1) == 1 &&
                     raw.Whole(Tag::kColumnInterleaveFactor, 1) == 1);
    planes = static_cast<int32_t>(samples);
    filterPattern = mosaic ? ReadFilterPattern(raw) : 0;

    const Field depths = raw[Tag::kBitsPerSample];
    const uint32_t depth = depths.Whole(0, 1);
    RequireSupported(depth >= 8 && depth <= 16 && depths.Whole(1, depth) == depth &&
                     depths.Whole(2, depth) == depth);
    bits = static_cast<int32_t>(depth);
    compression = raw.Whole(Tag::kCompression, kUncompressed);
    RequireSupported(compression == kUncompressed || compression == kLosslessJpeg ||
                     (compression == kLossyJpeg && !mosaic && bits == 8));

    const Field scale = raw[Tag::kDefaultScale];
    RequireSupported(std::abs(scale.Real(0, 1) - scale.Real(1, 1)) <= kScaleTolerance);
}

void Layout::ReadAreas(const Directory& raw) {
    stored = {StoredSide(raw.Whole(Tag::kImageWidth)), StoredSide(raw.Whole(Tag::kImageLength))};
    RequireSound(int64_t{stored.width} * stored.height <= kMostPixels);

    const Field area = raw[Tag::kActiveArea];
    // The tag's order is top, left, bottom, right, but Rect takes left, right, top, bottom.
    // Without the tag the whole stored picture is active.
    active = {CutTo(area.Whole(1), stored.width), CutTo(area.Whole(3, UINT32_MAX), stored.width),
              CutTo(area.Whole(0), stored.height), CutTo(area.Whole(2, UINT32_MAX), stored.height)};
    RequireSound(!active.IsEmpty() && std::max(active.Width(), active.Height()) <= kLongestSide);

    const Field origin = raw[Tag::kDefaultCropOrigin], size = raw[Tag::kDefaultCropSize];
    // The size is cut to what the origin leaves: in an active width of 4000, origin 8 and size
    // 4000 give 8 to 4000. So left and top are set first.
    visible.left = CutTo(origin.Whole(0), active.Width());
    visible.top = CutTo(origin.Whole(1), active.Height());
    visible.right = visible.left + CutTo(size.Whole(0, UINT32_MAX), active.Width() - visible.left);
    visible.bottom = visible.top + CutTo(size.Whole(1, UINT32_MAX), active.Height() - visible.top);
    const auto [shorter, longer] = std::minmax({visible.Width(), visible.Height()});
    RequireSound(shorter >= kShortestSide && longer <= shorter * kWidestRatio);
}

void Layout::ReadSegments(const Directory& raw) {
    const bool tiled = bool(raw[Tag::kTileOffsets]);
    offsets_ = raw[tiled ? Tag::kTileOffsets : Tag::kStripOffsets];
    byteCounts_ = raw[tiled ? Tag::kTileByteCounts : Tag::kStripByteCounts];
    // Without a row count, one strip holds the whole picture. A strip is never longer than the
    // picture, but a tile may be.
    if (tiled)
        segmentSize = {StoredSide(raw.Whole(Tag::kTileWidth)), StoredSide(raw.Whole(Tag::kTileLength))};
    else
        segmentSize = {stored.width,
                       StoredSide(CutTo(raw.Whole(Tag::kRowsPerStrip, UINT32_MAX), stored.height))};
    // Rounded up: a width of 1000 in tiles of 256 gives 1255 / 256 = 4 across.
    across_ = (stored.width + segmentSize.width - 1) / segmentSize.width;
    down_ = (stored.height + segmentSize.height - 1) / segmentSize.height;
    RequireSound(std::min(offsets_.count, byteCounts_.count) >= static_cast<uint32_t>(SegmentCount()));
    // Counts the overhang too, and so keeps the decoding work in proportion to the size of the
    // file.
    RequireSound(RowSamples() * segmentSize.height * SegmentCount() <= kMostSamplesPerByte * file_.Size());

    for (int32_t index = 0; index < SegmentCount(); ++index) {
        const Segment segment = SegmentAt(index);
        // The last segments may stop at the picture's bottom, but each row must have its full
        // width, overhang included.
        RequireSound(compression != kUncompressed ||
                     segment.bytes.Size() >= PackedRowBytes() * segment.area.Height());
    }
    if (compression != kUncompressed)
        RequireSupported(ReadJpegHeader(SegmentAt(0).bytes).frameMarker ==
                         (compression == kLosslessJpeg ? kLosslessFrame : kBaselineFrame));
}

// Indices run row by row. With 4 tiles of 256 across a width of 1000, index 7 is the last of the
// second row: left is 768, and right is cut from 1024 to 1000. The bytes still hold the uncut
// width.
Segment Layout::SegmentAt(int32_t index) const {
    const int32_t left = index % across_ * segmentSize.width, top = index / across_ * segmentSize.height;
    return {{left, std::min(left + segmentSize.width, stored.width), top,
             std::min(top + segmentSize.height, stored.height)},
            file_.View(offsets_.Whole(index), byteCounts_.Whole(index))};
}

} // namespace raw::dng
