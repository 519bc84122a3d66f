// Converts pictures between blue-green-red and the YCbCr formats (BT.601, full range, integer arithmetic).
#include "denoise/image/image_formats.h"
#include "denoise/pools/memory_pool.h"

namespace denoise {

namespace {

// What differs between 8-bit and 14-bit YCbCr samples.
struct Depth {
    int shift; // from the scaled sums to a sample
    // The sample that stands for no colour, and the upper limit when chroma is clamped.
    int center, highest;
};

constexpr Depth kEightBits = {15, 128, 255};
// Six bits less are shifted out than for 8 bits, so samples are 64 times as large: white has a
// luma of 255 * 64 = 16320.
constexpr Depth kFourteenBits = {9, 8192, 16383};

struct ScaledPixel {
    int luma, blueness, redness;
};

// All three results are scaled by 2^15. The luma is cut to a scale of 2^7 before the differences
// are multiplied, since the products would overflow an int otherwise. For pure blue, luma7 is 3721
// and (32640 - 3721) * 18492 = 534770148 still fits; Chroma turns that into 255.
ScaledPixel FromBGR(const uint8_t* pixel) {
    const int luma = 3736 * pixel[0] + 19235 * pixel[1] + 9798 * pixel[2];
    const int luma7 = luma >> 8;
    return {luma, ((pixel[0] * 128 - luma7) * 18492) >> 7, ((pixel[2] * 128 - luma7) * 23372) >> 7};
}

// Halves round up, for negative values too. The shift must be at least 1.
int Rounded(int scaled, int shift) {
    return (scaled + (1 << (shift - 1))) >> shift;
}

// extraShift divides a sum over 2 or 4 pixels in the same step as the scale, so it is rounded
// once. The centre is added before clamping because the scaled value is signed.
int Chroma(int scaled, const Depth& depth, int extraShift = 0) {
    return std::clamp(Rounded(scaled, depth.shift + extraShift) + depth.center, 0, depth.highest);
}

// The index counts samples, not bytes. The value must already be in range, as the cast would wrap
// it.
void Store(uint8_t* row, intptr_t index, SampleType type, int value) {
    if (type == SampleType::kU16)
        reinterpret_cast<uint16_t*>(row)[index] = static_cast<uint16_t>(value);
    else
        row[index] = static_cast<uint8_t>(value);
}

int Load(const uint8_t* row, intptr_t index, SampleType type) {
    return type == SampleType::kU16 ? reinterpret_cast<const uint16_t*>(row)[index] : row[index];
}

// These two formats average the chroma of their pixels before it is rounded to samples.
bool AveragesBeforeRounding(const Format& format) {
    return format.layout == Layout::kGroups || format.layout == Layout::kSemiPlanar;
}

void FromBGR(const ImageView& source, const ImageView& target) {
    const Format& format = *target.format;
    const Depth& depth = format.type == SampleType::kU16 ? kFourteenBits : kEightBits;
    const int columns = format.ColumnsPerChroma(), rows = format.RowsPerChroma();
    // The logarithm of the number of pixels that share a chroma sample: 0, 1 or 2.
    const int averageShift = (columns == 2) + (rows == 2);
    const bool early = AveragesBeforeRounding(format);
    const ChannelLayout luma = format.Channel(0), blue = format.Channel(1), red = format.Channel(2);
    // Groups hold 8 pixels, so the loop ends at a multiple of 8: a width of 20 is converted up to
    // column 16.
    const int width = format.layout == Layout::kGroups ? source.width & ~7 : source.width;
    for (int y = 0; y < source.height; y += rows) {
        uint8_t* blueRow = target.At(blue.plane, 0, y);
        uint8_t* redRow = target.At(red.plane, 0, y);
        for (int x = 0; x < width; x += columns) {
            int blueness = 0, redness = 0;
            // Walks the pixels that share one chroma pair, row by row. Nothing here tests for the
            // picture's end; Convert has made sure that the size divides evenly.
            for (int i = 0; i < rows * columns; ++i) {
                const int dx = i % columns, dy = i / columns;
                const ScaledPixel pixel = FromBGR(source.At(0, x + dx, y + dy));
                Store(target.At(luma.plane, 0, y + dy), luma.Index(x + dx), format.type,
                      Rounded(pixel.luma, depth.shift));
                blueness += early ? pixel.blueness : Chroma(pixel.blueness, depth);
                redness += early ? pixel.redness : Chroma(pixel.redness, depth);
            }
            // Early formats sum scaled values and round once; the others sum finished samples and
            // round again. For four samples with a sum of 514 that is (514 + 2) >> 2 = 129. A
            // shift of 0 adds nothing.
            const auto average = [&](int sum) {
                return early ? Chroma(sum, depth, averageShift)
                             : (sum + (1 << averageShift >> 1)) >> averageShift;
            };
            Store(blueRow, blue.Index(x / columns), format.type, average(blueness));
            Store(redRow, red.Index(x / columns), format.type, average(redness));
        }
    }
}

void ToBGR(const ImageView& source, const ImageView& target) {
    const Format& format = *source.format;
    const Depth& depth = format.type == SampleType::kU16 ? kFourteenBits : kEightBits;
    // Brings 14-bit samples down to bytes by dividing by another 64.
    const int shift = 15 + (format.type == SampleType::kU16 ? 6 : 0);
    const int columns = format.ColumnsPerChroma();
    const ChannelLayout luma = format.Channel(0), blue = format.Channel(1), red = format.Channel(2);
    const int width = format.layout == Layout::kGroups ? source.width & ~7 : source.width;
    // Packed pairs grow: from the end, they can be expanded within one buffer.
    const bool backwards = format.layout == Layout::kPairs || format.layout == Layout::kPairsCbFirst;
    for (int row = 0; row < source.height; ++row) {
        // The rows have to run backwards as well, since output rows may be longer than input rows.
        const int y = backwards ? source.height - 1 - row : row;
        const uint8_t* lumaRow = source.At(luma.plane, 0, y);
        const uint8_t* blueRow = source.At(blue.plane, 0, y);
        const uint8_t* redRow = source.At(red.plane, 0, y);
        uint8_t* out = target.At(0, 0, y);
        for (int column = 0; column < width; column += columns) {
            const int x = backwards ? width - columns - column : column;
            // 64 bits, because a stored 16-bit sample may exceed 14 bits: 58065 * (65535 - 8192)
            // is about 3.3 billion, too much for an int.
            const int64_t blueness = Load(blueRow, blue.Index(x / columns), format.type) - depth.center;
            const int64_t redness = Load(redRow, red.Index(x / columns), format.type) - depth.center;
            // Both lumas are read before a pixel is written. Within one buffer, the first pixel of
            // a kPairs row covers bytes 0 to 2, and byte 2 is the second luma.
            int64_t lumas[2];
            for (int i = 0; i < columns; ++i)
                lumas[i] = int64_t(Load(lumaRow, luma.Index(x + i), format.type)) << 15;
            const auto sample = [&](int64_t scaled) {
                return static_cast<uint8_t>(
                    std::clamp<int64_t>((scaled + (int64_t(1) << (shift - 1))) >> shift, 0, 255));
            };
            for (int i = 0; i < columns; ++i) {
                uint8_t* pixel = out + 3 * intptr_t(x + i);
                // The factors are scaled by 2^15 like the lumas. In 8 bits, a luma of 100 with a
                // Cb of 138 gives 3276800 + 580650, which rounds to a blue of 118.
                pixel[0] = sample(lumas[i] + 58065 * blueness);
                pixel[1] = sample(lumas[i] - 11277 * blueness - 23401 * redness);
                pixel[2] = sample(lumas[i] + 45941 * redness);
            }
        }
    }
}

void Convert(const ImageView& source, const ImageView& target) {
    if (target.width < source.width || target.height < source.height)
        throw CodedError(kDenoiseBadRecord);
    // Views point into one table of formats, so equal pointers mean equal formats. Copying comes
    // before the checks below, so it also serves kDenoiseThreeChannels and odd sizes.
    if (source.format == target.format)
        return CopyPixels(source, target);
    // Exactly one side must be blue-green-red; there is no direct way between two YCbCr formats.
    if (source.format->isBGR == target.format->isBGR || source.format->code == kDenoiseThreeChannels ||
        target.format->code == kDenoiseThreeChannels)
        throw CodedError(kDenoiseBadFormat);
    // The source's size is tested against both formats, as it is the area that gets converted.
    for (const ImageView* side : {&source, &target}) {
        if (source.width % side->format->ColumnsPerChroma() != 0 ||
            source.height % side->format->RowsPerChroma() != 0)
            throw CodedError(kDenoiseOddSize);
    }
    if (source.format->isBGR)
        FromBGR(source, target);
    else
        ToBGR(source, target);
}

} // namespace

} // namespace denoise

int32_t NRX_ImgFmtTrans(const DenoiseImage* source, DenoiseImage* destination) {
    if (!source || !destination)
        return kDenoiseBadRecord;
    return Answer(denoise::kFailureCodes, [&] {
        // ViewOf throws for bad records and unknown formats, so it is called inside the lambda
        // too.
        denoise::Convert(denoise::ViewOf(*source), denoise::ViewOf(*destination));
        return 0;
    });
}
