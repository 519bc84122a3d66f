/*
 * Converts between the sample layouts of pictures and the separate planes of a tile. Interleaved
 * pictures go through typed row functions that handle three channels at once, and the other
 * layouts are moved as bytes, one channel after the other. Importing reads what the picture has of
 * a plane, margins included, and then mirrors it into the rest. Exporting reads the inner regions
 * alone, so tiles written one after the other don't overwrite each other with their margins.
 */
#include "denoise/image/tile_transfer.h"

#include "platform/vector_code.h"

#include <cstring>

namespace denoise {

namespace {

// Puts the loops inside the VECTOR_CODE functions that call them, so that they are compiled with
// whatever that macro gives those functions.
#define ALWAYS_INLINE __attribute__((always_inline)) inline

// 16-bit pictures have 14 significant bits; planes use all that they have.
ALWAYS_INLINE void ToPlane(uint8_t from, uint8_t& to) {
    to = from;
}
// Rounds to the nearest of 256 steps. From 16352 on the rounding gives 256, as (16352 + 32) >> 6
// does, which would wrap to 0 in a byte without the limit.
ALWAYS_INLINE void ToPlane(uint16_t from, uint8_t& to) {
    const int rounded = (from + 32) >> 6;
    to = static_cast<uint8_t>(rounded > 255 ? 255 : rounded);
}
// Fills the upper 14 bits: 16383 becomes 65532. A sample with more than 14 bits would lose its
// highest ones here.
ALWAYS_INLINE void ToPlane(uint16_t from, uint16_t& to) {
    to = static_cast<uint16_t>(from << 2);
}
ALWAYS_INLINE void ToImage(uint8_t from, uint8_t& to) {
    to = from;
}
// Undoes the shift of the import exactly, as (65532 + 2) >> 2 is 16383, and rounds values that
// were changed in between. The sum is an int, so it can't wrap.
ALWAYS_INLINE void ToImage(uint16_t from, uint16_t& to) {
    to = static_cast<uint16_t>((from + 2) >> 2);
}

// Three channels at once, from and to pixels that have their samples side by side.
template <class From, class To>
ALWAYS_INLINE void Split(const From* __restrict pixels, To* __restrict first, To* __restrict second,
                         To* __restrict third, int count) {
    // The buffers must not overlap: __restrict promises that to the compiler, which may then
    // handle many pixels at a time.
    for (int i = 0; i < count; ++i) {
        ToPlane(pixels[3 * i], first[i]);
        ToPlane(pixels[3 * i + 1], second[i]);
        ToPlane(pixels[3 * i + 2], third[i]);
    }
}

template <class Sample>
ALWAYS_INLINE void Join(const Sample* __restrict first, const Sample* __restrict second,
                        const Sample* __restrict third, Sample* __restrict pixels, int count) {
    for (int i = 0; i < count; ++i) {
        ToImage(first[i], pixels[3 * i]);
        ToImage(second[i], pixels[3 * i + 1]);
        ToImage(third[i], pixels[3 * i + 2]);
    }
}

VECTOR_CODE void SplitRow(const uint8_t* pixels, uint8_t* a, uint8_t* b, uint8_t* c, int count) {
    Split(pixels, a, b, c, count);
}
VECTOR_CODE void SplitRow(const uint16_t* pixels, uint8_t* a, uint8_t* b, uint8_t* c, int count) {
    Split(pixels, a, b, c, count);
}
VECTOR_CODE void SplitRow(const uint16_t* pixels, uint16_t* a, uint16_t* b, uint16_t* c, int count) {
    Split(pixels, a, b, c, count);
}
VECTOR_CODE void JoinRow(const uint8_t* a, const uint8_t* b, const uint8_t* c, uint8_t* pixels, int count) {
    Join(a, b, c, pixels, count);
}
VECTOR_CODE void JoinRow(const uint16_t* a, const uint16_t* b, const uint16_t* c, uint16_t* pixels,
                         int count) {
    Join(a, b, c, pixels, count);
}

// All three planes cover the same pixels.
template <class From, class To>
void ImportInterleaved(const ImageView& image, const PyramidSet& set) {
    // These are copies of the descriptions, not of the samples, so writing through them fills the
    // set although it is const.
    const Plane planes[] = {set.channels[0].lowPass[0], set.channels[1].lowPass[0],
                            set.channels[2].lowPass[0]};
    // Counted in the plane with its margins: the part that the picture has samples for. The rest
    // is left to MirrorExtend.
    const Rect valid = planes[0].Valid();
    const int rowBytes = 3 * (valid.right - valid.left) * static_cast<int>(sizeof(From));
    for (int y = valid.top; y < valid.bottom; ++y) {
        // FirstX and FirstY turn places of the plane into places of the picture.
        const uint8_t* pixels = image.At(0, planes[0].FirstX() + valid.left, planes[0].FirstY() + y);
        // Rows of a tile are too short for the processor to see the next one coming.
        if (y + 4 < valid.bottom) {
            // Four rows ahead, one request for every 64 bytes. The condition above keeps the
            // address within rows that will be read.
            const uint8_t* ahead = pixels + 4 * image.stride[0];
            for (int i = 0; i < rowBytes; i += 64)
                __builtin_prefetch(ahead + i);
        }
        SplitRow(reinterpret_cast<const From*>(pixels), planes[0].Row<To>(y) + valid.left,
                 planes[1].Row<To>(y) + valid.left, planes[2].Row<To>(y) + valid.left,
                 valid.right - valid.left);
    }
}

template <class Sample>
void ExportInterleaved(const PyramidSet& set, const ImageView& image) {
    const Plane planes[] = {set.channels[0].lowPass[0], set.channels[1].lowPass[0],
                            set.channels[2].lowPass[0]};
    for (int y = 0; y < planes[0].InnerHeight(); ++y) {
        // The window is the place of the inner region in the picture, so row 0 of the inner region
        // belongs at windowY.
        uint8_t* pixels = image.At(0, planes[0].windowX, planes[0].windowY + y);
        JoinRow(planes[0].Inner<Sample>(0, y), planes[1].Inner<Sample>(0, y), planes[2].Inner<Sample>(0, y),
                reinterpret_cast<Sample*>(pixels), planes[0].InnerWidth());
    }
}

// ---- The other layouts, which are of bytes, channel by channel

template <int kPitch>
ALWAYS_INLINE void ReadEvery(const uint8_t* __restrict from, uint8_t* __restrict to, int count) {
    // The pitch is a template argument so that the compiler knows the distance between samples and
    // can build the loop for it.
    for (int i = 0; i < count; ++i)
        to[i] = from[intptr_t(i) * kPitch];
}

template <int kPitch>
ALWAYS_INLINE void WriteEvery(const uint8_t* __restrict from, uint8_t* __restrict to, int count) {
    for (int i = 0; i < count; ++i)
        to[intptr_t(i) * kPitch] = from[i];
}

// Takes 2 or 4 as the pitch: anything else is read as 4. The callers copy rows of pitch 1
// themselves.
VECTOR_CODE void ReadSpread(const uint8_t* from, int pitch, uint8_t* to, int count) {
    if (pitch == 2)
        ReadEvery<2>(from, to, count);
    else
        ReadEvery<4>(from, to, count);
}

// Writes only every second or fourth byte. Those between belong to other channels and must keep
// their values.
VECTOR_CODE void WriteSpread(const uint8_t* from, uint8_t* to, int pitch, int count) {
    if (pitch == 2)
        WriteEvery<2>(from, to, count);
    else
        WriteEvery<4>(from, to, count);
}

// Only whole groups are in the picture. What is missing at the end of a row repeats its last sample.
void ReadGroups(const uint8_t* from, const ChannelLayout& layout, uint8_t* to, int count) {
    // Rounds down to whole groups: with a runShift of 2, 13 samples give 13 >> 2 << 2 = 12, and
    // the thirteenth repeats the twelfth.
    const int whole = count >> layout.runShift << layout.runShift;
    // The caller has already moved the pointer by layout.first, which Index counts in, so it is
    // taken off again.
    for (int i = 0; i < whole; ++i)
        to[i] = from[layout.Index(i) - layout.first];
    // With less than one group there is no sample to repeat, and the row becomes 0.
    if (whole < count)
        memset(to + whole, whole > 0 ? to[whole - 1] : 0, count - whole);
}

void WriteGroups(const uint8_t* from, uint8_t* to, const ChannelLayout& layout, int count) {
    // The samples after the last whole group aren't written, as the picture has no place for them.
    const int whole = count >> layout.runShift << layout.runShift;
    for (int i = 0; i < whole; ++i)
        to[layout.Index(i) - layout.first] = from[i];
}

void ImportChannel(const ImageView& image, const Plane& plane, int channel) {
    const Format& format = *image.format;
    const ChannelLayout layout = format.Channel(channel);
    // Planes of colour count in colour samples, but image.At takes pixels. With two columns to a
    // colour sample, column 10 of the plane is column 20 of the picture.
    const int dx = channel == 0 ? 1 : format.ColumnsPerChroma(),
              dy = channel == 0 ? 1 : format.RowsPerChroma();
    const Rect valid = plane.Valid();
    const int count = valid.right - valid.left;
    for (int y = valid.top; y < valid.bottom; ++y) {
        // ReadGroups numbers its samples from 0 at this address, so the valid part has to begin
        // with a group.
        const uint8_t* from =
            image.At(layout.plane, (plane.FirstX() + valid.left) * dx, (plane.FirstY() + y) * dy) +
            layout.first;
        uint8_t* to = plane.Row<uint8_t>(y) + valid.left;
        // Groups are asked for first, because their samples aren't evenly spaced and the pitch
        // alone can't place them.
        if (layout.runShift > 0)
            ReadGroups(from, layout, to, count);
        else if (layout.pitch == 1)
            memcpy(to, from, count);
        else
            ReadSpread(from, layout.pitch, to, count);
    }
}

void ExportChannel(const Plane& plane, const ImageView& image, int channel) {
    const Format& format = *image.format;
    const ChannelLayout layout = format.Channel(channel);
    const int dx = channel == 0 ? 1 : format.ColumnsPerChroma(),
              dy = channel == 0 ? 1 : format.RowsPerChroma();
    const int count = plane.InnerWidth();
    for (int y = 0; y < plane.InnerHeight(); ++y) {
        uint8_t* to = image.At(layout.plane, plane.windowX * dx, (plane.windowY + y) * dy) + layout.first;
        const uint8_t* from = plane.Inner<uint8_t>(0, y);
        if (layout.runShift > 0)
            WriteGroups(from, to, layout, count);
        else if (layout.pitch == 1)
            memcpy(to, from, count);
        else
            WriteSpread(from, to, layout.pitch, count);
    }
}

} // namespace

void ImportTile(const ImageView& image, PyramidSet& set) {
    if (image.format->layout != Layout::kInterleaved) {
        for (int c = 0; c < 3; ++c)
            ImportChannel(image, set.channels[c].lowPass[0], c);
    } else if (image.format->type == SampleType::kU8) {
        ImportInterleaved<uint8_t, uint8_t>(image, set);
    } else if (set.channels[0].lowPass[0].type == SampleType::kU8) {
        // The planes decide here: a 16-bit picture may be reduced to 8 bits, as the noise estimate
        // does.
        ImportInterleaved<uint16_t, uint8_t>(image, set);
    } else {
        ImportInterleaved<uint16_t, uint16_t>(image, set);
    }
    // Comes last, since it reflects the samples just read. Coarser levels are still unset and are
    // made by Decompose.
    for (const ChannelPyramid& channel : set.channels)
        MirrorExtend(channel.lowPass[0]);
}

void ExportTile(const PyramidSet& set, const ImageView& image) {
    if (image.format->layout != Layout::kInterleaved) {
        for (int c = 0; c < 3; ++c)
            ExportChannel(set.channels[c].lowPass[0], image, c);
    } else if (image.format->type == SampleType::kU8) {
        ExportInterleaved<uint8_t>(set, image);
    } else {
        // Reads the planes as 16-bit too, so a set that was imported into 8-bit planes can't be
        // exported to a 16-bit picture.
        ExportInterleaved<uint16_t>(set, image);
    }
}

} // namespace denoise
