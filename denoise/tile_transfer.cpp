/*
 * Moves one tile between a picture's own sample layout and the finest planes of a pyramid set.
 * ImportTile reads, for each channel, the part of the plane that lies in the picture, row by row
 * with a loop chosen by sample type and layout, and then fills the rest by mirroring. ExportTile
 * takes the same path back but writes only the inner window, without the context. Both scale plane
 * positions up to picture positions for colour of lower resolution.
 */
#include "denoise/tile_transfer.h"

#include "platform/vector_code.h"

#include <cstring>

namespace denoise {

namespace {

// Forced inlining puts the loops into the VECTOR_CODE functions that call them, with the pitch as
// a constant.
#define ALWAYS_INLINE __attribute__((always_inline)) inline

// 16-bit pictures have 14 significant bits; planes use all that they have.
ALWAYS_INLINE void ToPlane(uint8_t from, uint8_t& to) {
    to = from;
}
ALWAYS_INLINE void ToPlane(uint16_t from, uint8_t& to) {
    // Rounds to the nearest; the largest 14-bit value, 16383, would give 256 and is held at 255.
    const int rounded = (from + 32) >> 6;
    to = static_cast<uint8_t>(rounded > 255 ? 255 : rounded);
}
ALWAYS_INLINE void ToPlane(uint16_t from, uint16_t& to) {
    to = static_cast<uint16_t>(from << 2);
}
ALWAYS_INLINE void ToImage(uint8_t from, uint8_t& to) {
    to = from;
}
ALWAYS_INLINE void ToImage(uint16_t from, uint16_t& to) {
    // Undoes the shift by 2 exactly for unfiltered samples: 1000 becomes 4000, and 4002 >> 2 is
    // 1000.
    to = static_cast<uint16_t>((from + 2) >> 2);
}

template <int kPitch, class From, class To>
ALWAYS_INLINE void ReadRow(const From* __restrict from, To* __restrict to, int count) {
    for (int i = 0; i < count; ++i)
        ToPlane(from[intptr_t(i) * kPitch], to[i]);
}

template <int kPitch, class Sample>
ALWAYS_INLINE void WriteRow(const Sample* __restrict from, Sample* __restrict to, int count) {
    for (int i = 0; i < count; ++i)
        ToImage(from[i], to[intptr_t(i) * kPitch]);
}

VECTOR_CODE void ReadWideTriples(const uint16_t* from, uint16_t* to, int count) {
    ReadRow<3>(from, to, count);
}
VECTOR_CODE void ReadWideTriples(const uint16_t* from, uint8_t* to, int count) {
    ReadRow<3>(from, to, count);
}
VECTOR_CODE void WriteWideTriples(const uint16_t* from, uint16_t* to, int count) {
    WriteRow<3>(from, to, count);
}

VECTOR_CODE void ReadBytes(const uint8_t* from, int pitch, uint8_t* to, int count) {
    // A pitch of 1 is copied by the callers; any pitch not listed here would leave the row unread.
    switch (pitch) {
    case 2:
        return ReadRow<2>(from, to, count);
    case 3:
        return ReadRow<3>(from, to, count);
    case 4:
        return ReadRow<4>(from, to, count);
    }
}

VECTOR_CODE void WriteBytes(const uint8_t* from, uint8_t* to, int pitch, int count) {
    switch (pitch) {
    case 2:
        return WriteRow<2>(from, to, count);
    case 3:
        return WriteRow<3>(from, to, count);
    case 4:
        return WriteRow<4>(from, to, count);
    }
}

// Only whole groups are in the picture. What is missing at the end of a row repeats its last sample.
void ReadGroups(const uint8_t* from, const ChannelLayout& layout, uint8_t* to, int count) {
    // With a runShift of 1 and a count of 5, four samples are read and the fifth repeats the
    // fourth. Without a whole group the row becomes 0.
    const int whole = count >> layout.runShift << layout.runShift;
    // layout.first is taken off because `from` already points to it.
    for (int i = 0; i < whole; ++i)
        to[i] = from[layout.Index(i) - layout.first];
    if (whole < count)
        memset(to + whole, whole > 0 ? to[whole - 1] : 0, count - whole);
}

void WriteGroups(const uint8_t* from, uint8_t* to, const ChannelLayout& layout, int count) {
    // The samples of an incomplete last group are not written, so the picture keeps its bytes
    // there.
    const int whole = count >> layout.runShift << layout.runShift;
    for (int i = 0; i < whole; ++i)
        to[layout.Index(i) - layout.first] = from[i];
}

} // namespace

void ImportTile(const ImageView& image, PyramidSet& set) {
    const Format& format = *image.format;
    for (int c = 0; c < 3; ++c) {
        const Plane& plane = set.channels[c].lowPass[0];
        const ChannelLayout layout = format.Channel(c);
        const int dx = c == 0 ? 1 : format.ColumnsPerChroma(), dy = c == 0 ? 1 : format.RowsPerChroma();
        const Rect valid = plane.Valid();
        const int count = valid.right - valid.left;
        for (int y = valid.top; y < valid.bottom; ++y) {
            const uint8_t* from =
                image.At(layout.plane, (plane.FirstX() + valid.left) * dx, (plane.FirstY() + y) * dy) +
                layout.first * BytesPerSample(format.type);
            // A 16-bit picture can be read into planes of either sample size.
            if (format.type == SampleType::kU16 && plane.type == SampleType::kU16)
                ReadWideTriples(reinterpret_cast<const uint16_t*>(from), plane.Row<uint16_t>(y) + valid.left,
                                count);
            else if (format.type == SampleType::kU16)
                ReadWideTriples(reinterpret_cast<const uint16_t*>(from), plane.Row<uint8_t>(y) + valid.left,
                                count);
            else if (layout.runShift > 0)
                ReadGroups(from, layout, plane.Row<uint8_t>(y) + valid.left, count);
            else if (layout.pitch == 1)
                memcpy(plane.Row<uint8_t>(y) + valid.left, from, count);
            else
                ReadBytes(from, layout.pitch, plane.Row<uint8_t>(y) + valid.left, count);
        }
        // Must follow the rows, as it extends what they brought; the pyramid is built on the whole
        // plane.
        MirrorExtend(plane);
    }
}

void ExportTile(const PyramidSet& set, const ImageView& image) {
    const Format& format = *image.format;
    for (int c = 0; c < 3; ++c) {
        const Plane& plane = set.channels[c].lowPass[0];
        const ChannelLayout layout = format.Channel(c);
        const int dx = c == 0 ? 1 : format.ColumnsPerChroma(), dy = c == 0 ? 1 : format.RowsPerChroma();
        const int count = plane.InnerWidth();
        for (int y = 0; y < plane.InnerHeight(); ++y) {
            uint8_t* to = image.At(layout.plane, plane.windowX * dx, (plane.windowY + y) * dy) +
                          layout.first * BytesPerSample(format.type);
            // Unlike the import, this takes a 16-bit plane for granted, which holds when the set
            // was made with the picture's own sample type.
            if (format.type == SampleType::kU16)
                WriteWideTriples(plane.Inner<uint16_t>(0, y), reinterpret_cast<uint16_t*>(to), count);
            else if (layout.runShift > 0)
                WriteGroups(plane.Inner<uint8_t>(0, y), to, layout, count);
            else if (layout.pitch == 1)
                memcpy(to, plane.Inner<uint8_t>(0, y), count);
            else
                WriteBytes(plane.Inner<uint8_t>(0, y), to, layout.pitch, count);
        }
    }
}

} // namespace denoise
