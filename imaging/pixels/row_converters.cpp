/*
 * Converts between file rows, in planes or interleaved, and layer rows, whose colours lie as blue,
 * green, red. ConvertFileRows and ExtractAlphaRows serve reading: they try the pairs of formats
 * one after the other and hand back the file's own memory where it already fits. SplitLayerRows
 * and StoreMaskRows serve writing, one for the colours and the other for the coverage plane after
 * them. Samples of 16 bits have their high byte second, which is why many offsets add 1.
 */
#include "imaging/pixels/row_converters.h"

#include "imaging/imaging.h"
#include "imaging/pixels/blend_tables.h"
#include "platform/vector_code.h"

#include <algorithm>

namespace {

// Where the blue, green and red samples of a file's pixels lie.
struct Channels {
    // In the order blue, green, red, whatever the order in the file.
    const uint8_t* first[3]; // of the highest byte of a sample
    int32_t pixelStep;
    int32_t sampleSize;
};

// False when the file has no colours of this kind.
bool FindChannels(uint8_t* const* planes, const ImageInfo& info, Channels& channels) {
    // This model has red first even when its pixels are interleaved, at 24 or 32 bits.
    const bool isRedFirst = info.colorModel == kColorPlanar;
    const int32_t size = info.bits == 16 || info.bits == 48 ? 2 : 1;
    channels.sampleSize = size;
    channels.pixelStep = info.bits / 8;
    // All three channels point at the one grey sample, so the result is a neutral colour.
    if (info.colorModel == kColorGrey && (info.bits == 8 || info.bits == 16)) {
        std::fill_n(channels.first, 3, planes[0] + size - 1);
        return true;
    }
    if (info.colorModel != kColorPlanar && info.colorModel != kColorRgb)
        return false;
    // At 8 or 16 bits each colour has a plane of its own; above that all of them lie in planes[0].
    const bool isPlanar = info.bits == 8 || info.bits == 16;
    if (!isPlanar && info.bits != 24 && info.bits != 32 && (info.bits != 48 || isRedFirst))
        return false;
    for (int32_t i = 0; i < 3; ++i) {
        const int32_t inFile = isRedFirst ? 2 - i : i;
        // The last term moves to the high byte. Green of a 48-bit pixel is at 1 * 2 + 1 = 3; blue
        // of a 24-bit pixel with red first is at 2.
        channels.first[i] = (isPlanar ? planes[inFile] : planes[0] + inFile * size) + size - 1;
    }
    return true;
}

// A step known at compile time lets the compiler make vectors of the loop.
template <int32_t kStep>
VECTOR_CODE void InterleaveBytes(const uint8_t* blue, const uint8_t* green, const uint8_t* red, int32_t width,
                                 uint8_t* output) {
    for (int32_t x = 0; x < width; ++x) {
        output[3 * x] = blue[kStep * x];
        output[3 * x + 1] = green[kStep * x];
        output[3 * x + 2] = red[kStep * x];
    }
}

void InterleaveBytes(const Channels& from, ptrdiff_t offset, int32_t width, uint8_t* output) {
    const uint8_t *blue = from.first[0] + offset, *green = from.first[1] + offset,
                  *red = from.first[2] + offset;
    switch (from.pixelStep) {
    case 1:
        return InterleaveBytes<1>(blue, green, red, width, output);
    case 2:
        return InterleaveBytes<2>(blue, green, red, width, output);
    case 3:
        return InterleaveBytes<3>(blue, green, red, width, output);
    case 4:
        return InterleaveBytes<4>(blue, green, red, width, output);
    default:
        // FindChannels lets through no other step than 6 here, the one of 48-bit pixels.
        return InterleaveBytes<6>(blue, green, red, width, output);
    }
}

// 16-bit samples; a byte is repeated.
void InterleaveWords(const Channels& from, ptrdiff_t offset, int32_t width, uint8_t* output) {
    // Two-byte samples have their low byte just before the high one. For single bytes both reads
    // hit the same byte, so 255 becomes 65535 and the full range is kept.
    const ptrdiff_t low = from.sampleSize == 2 ? -1 : 0;
    for (int32_t x = 0; x < width; ++x, offset += from.pixelStep) {
        for (const uint8_t* channel : from.first) {
            *output++ = channel[offset + low];
            *output++ = channel[offset];
        }
    }
}

// One 8-bit grey or two bytes of it from a file's grey.
void ConvertGrey(const uint8_t* samples, int32_t fileBits, int32_t width, int32_t layerBits,
                 uint8_t* output) {
    // Takes the high byte alone. Grey of 8 bits for an 8-bit layer never gets here, as
    // ConvertFileRows returns it unchanged.
    if (layerBits == kPixel8) {
        for (int32_t x = 0; x < width; ++x)
            output[x] = samples[2 * x + 1]; // only 16-bit files need it
        return;
    }
    for (int32_t x = 0; x < width; ++x) {
        output[2 * x] = samples[fileBits == 16 ? 2 * x : x];
        output[2 * x + 1] = samples[fileBits == 16 ? 2 * x + 1 : x];
    }
}

void ConvertIndices(const uint8_t* indices, const PaletteColor* colors, int32_t width, int32_t layerBits,
                    uint8_t* output) {
    for (int32_t x = 0; x < width; ++x) {
        const PaletteColor& color = colors[indices[x]];
        // An 8-bit layer gets the brightness of the palette colour, not its index.
        if (layerBits == kPixel8) {
            *output++ = GreyOf(color.blue, color.green, color.red);
            continue;
        }
        for (uint8_t sample : {color.blue, color.green, color.red}) {
            *output++ = sample;
            if (layerBits == kPixel48)
                *output++ = sample;
        }
    }
}

// Entries that the file does not have are black.
void TakePalette(const ImageInfo& info, const RowFormat& format, PaletteColor (&colors)[256]) {
    const int32_t count = format.hasPalette ? format.paletteCount : info.paletteCount;
    // A palette that comes with the rows goes before the one of the picture. The clamp keeps a bad
    // count from running past the 256 entries.
    std::copy_n(format.hasPalette ? format.palette : info.palette, std::clamp(count, 0, 256), colors);
}

// Four planes: red, green, blue and what the black ink leaves of them.
void ConvertInks(uint8_t* const* planes, ptrdiff_t offset, int32_t width, uint8_t* output) {
    for (int32_t x = 0; x < width; ++x) {
        // The fourth plane is a factor: 255 keeps a colour, 0 makes it black, 128 turns 200 into
        // 100.
        const auto& light = MulTable[planes[3][offset + x]];
        // Counts down because the planes begin with red and the output with blue.
        for (int32_t plane = 2; plane >= 0; --plane)
            *output++ = light[planes[plane][offset + x]];
    }
}

} // namespace

// The order of the cases matters: rows that fit are returned before anything is written, and the
// general case comes last. `output` is filled only when it is also the result, so callers must
// read from the returned pointer.
const uint8_t* ConvertFileRows(uint8_t* output, uint8_t* const* planes, int32_t layerBits, bool keepsPalette,
                               const ImageInfo& info, const RowFormat& format, int32_t rowCount) {
    const int32_t width = format.rect.right - format.rect.left;
    const int32_t model = info.colorModel, bits = info.bits;
    // Bytes per row within one plane, without padding: 10 pixels take 10 bytes in each 8-bit plane
    // and 30 when interleaved at 24 bits.
    const ptrdiff_t fileStep = ptrdiff_t{width} * (bits / 8), layerStep = ptrdiff_t{width} * (layerBits / 8);

    // 32-bit files are left out, so their pixels lose the fourth byte in the general case below.
    const bool isAsFile = (model == kColorRgb && bits == layerBits && bits >= 24 && bits != 32) ||
                          (model == kColorGrey && bits == layerBits && bits <= 16) ||
                          (model == kColorPalette && bits == 8 && layerBits == kPixel8 && keepsPalette);
    if (isAsFile)
        return planes[0];

    // Calls convert(offset into the file's planes, output row) for every row.
    auto forRows = [&](auto convert) {
        for (int32_t row = 0; row < rowCount; ++row)
            convert(row * fileStep, output + row * layerStep);
        return output;
    };
    // Palette rows arrive here for 8 bits only when the indices are not kept.
    if (model == kColorPalette && bits == 8 && layerBits != kPixel16 && layerBits != kPixel32) {
        PaletteColor colors[256] = {};
        TakePalette(info, format, colors);
        return forRows([&](ptrdiff_t offset, uint8_t* to) {
            ConvertIndices(planes[0] + offset, colors, width, layerBits, to);
        });
    }
    if (model == kColorCmyk && bits == 8 && layerBits == kPixel24)
        return forRows([&](ptrdiff_t offset, uint8_t* to) { ConvertInks(planes, offset, width, to); });
    if (model == kColorGrey && (bits == 8 || bits == 16) && (layerBits == kPixel8 || layerBits == kPixel16))
        return forRows([&](ptrdiff_t offset, uint8_t* to) {
            ConvertGrey(planes[0] + offset, bits, width, layerBits, to);
        });
    if (model == kColorRgb && bits == 24 && layerBits == kPixel8)
        return forRows([&](ptrdiff_t offset, uint8_t* to) {
            const uint8_t* from = planes[0] + offset;
            for (int32_t x = 0; x < width; ++x, from += 3)
                to[x] = GreyOf(from[0], from[1], from[2]);
        });
    // What remains needs three colours in the layer; a pair that finds no channels gives null.
    Channels channels;
    if ((layerBits != kPixel24 && layerBits != kPixel48) || !FindChannels(planes, info, channels))
        return nullptr;
    return forRows([&](ptrdiff_t offset, uint8_t* to) {
        if (layerBits == kPixel24)
            InterleaveBytes(channels, offset, width, to);
        else
            InterleaveWords(channels, offset, width, to);
    });
}

const uint8_t* ExtractAlphaRows(uint8_t* output, uint8_t* const* planes, const ImageInfo& info,
                                const RowFormat& format, int32_t rowCount) {
    const bool isColor = info.colorModel == kColorPlanar || info.colorModel == kColorRgb;
    // With 8 bits the coverage is a plane of its own after the colours, returned without a copy:
    // the fourth, the fifth with inks, or the second with grey.
    if (info.bits == 8) {
        if (isColor)
            return planes[3];
        return info.colorModel == kColorCmyk   ? planes[4]
               : info.colorModel == kColorGrey ? planes[1]
                                               : nullptr;
    }
    if (info.bits == 48 || (info.bits == 16 && info.colorModel == kColorGrey)) {
        // A second plane of 16-bit samples, whose rows lie as far apart as those of the first.
        const ptrdiff_t width = format.rect.right - format.rect.left;
        // The row distance is that of the first plane: at 48 bits and width 10, row 1 begins at
        // byte 60, though its samples fill only 20 bytes. The high byte of each is taken.
        for (int32_t row = 0; row < rowCount; ++row)
            for (ptrdiff_t x = 0; x < width; ++x)
                output[row * width + x] = planes[1][row * width * (info.bits / 8) + 2 * x + 1];
        return output;
    }
    if (!isColor || info.bits != 32)
        return nullptr;
    // Rows are packed, so one loop runs over all of them; 64 bits keep the product from
    // overflowing.
    const int64_t count = int64_t{format.rect.right - format.rect.left} * rowCount;
    for (int64_t i = 0; i < count; ++i)
        output[i] = planes[0][4 * i + 3];
    return output;
}

uint8_t** SplitLayerRows(int32_t width, int32_t rowCount, uint8_t** source, int32_t layerBits,
                         int32_t sourceStep, const FilePlanes& file) {
    // Rows can be handed on as they are only if there is a single plane with the same distance
    // between rows.
    const bool isUnchanged = sourceStep == file.step && file.count == 1;
    // Only the first plane is filled here; a second one is left for StoreMaskRows.
    if (layerBits == kPixel8 && !isUnchanged) {
        for (int32_t row = 0; row < rowCount; ++row)
            std::copy_n(source[0] + ptrdiff_t{sourceStep} * row, width,
                        file.planes[0] + ptrdiff_t{file.step} * row);
        return file.planes;
    }
    if (layerBits == kPixel8 || layerBits == kPixel16)
        return isUnchanged ? source : nullptr;
    if (layerBits != kPixel24 && layerBits != kPixel48)
        return nullptr;
    if (file.colorModel == kColorRgb && file.bits == layerBits)
        return isUnchanged ? source : nullptr;
    // 1 byte for 24-bit layers, 2 for 48-bit ones.
    const int32_t size = layerBits / 24; // of a sample
    if (file.colorModel != kColorPlanar || file.bits != 8 * size || file.count < 3)
        return nullptr;
    for (int32_t row = 0; row < rowCount; ++row) {
        const uint8_t* from = source[0] + ptrdiff_t{sourceStep} * row;
        // `from` starts at blue, which belongs in the third plane, and moves on to green and red
        // as the plane number falls.
        for (int32_t plane = 2; plane >= 0; --plane, from += size) {
            uint8_t* to = file.planes[plane] + ptrdiff_t{file.step} * row;
            for (int32_t x = 0; x < width; ++x)
                std::copy_n(from + ptrdiff_t{3 * size} * x, size, to + ptrdiff_t{size} * x);
        }
    }
    return file.planes;
}

void StoreMaskRows(int32_t width, int32_t rowCount, const uint8_t* mask, int32_t maskStep,
                   const FilePlanes& file) {
    const int32_t plane = file.colorModel == kColorPlanar ? 3 : file.colorModel == kColorGrey ? 1 : -1;
    // A file without a plane for coverage gets none, and nothing is written: planar colours need a
    // count of at least 4, grey at least 2.
    if (plane < 0 || plane >= file.count)
        return;
    for (int32_t row = 0; row < rowCount; ++row)
        std::copy_n(mask + ptrdiff_t{maskStep} * row, width, file.planes[plane] + ptrdiff_t{file.step} * row);
}
