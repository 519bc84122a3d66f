/*
 * Holds the kernels for reducing, mapping, sharpening, decoding and writing out device images, and
 * the functions that launch them. Most kernels pass one pixel to a shared pixel function and
 * settle which image is read, which is written and what becomes of the fourth sample, the gain.
 * The first argument of Launch sets the range of threads, so it is the destination where a window
 * is cut out and the tile where one is stored. Tables given as bare pointers must already be in
 * device memory, while those given as spans are uploaded for the call.
 */
#include "raw/gpu/modules/process.h"

namespace raw {
namespace {

using device::kHandleOf;

// Takes a 14-bit sample to an 8-bit level: 8192 becomes 128, and 16383 becomes 255.
constexpr int32_t kSampleToLevelShift = 6;

// ---- The kernels

struct Reduction {
    // A binning of 2 says the source is already halved along that axis. The level is the whole
    // reduction as a power of two, so 3 stands for 8 to 1; top and left count source pixels.
    int32_t binningX, binningY, top, left, level;
};

// At level 0 a binned axis repeats its pixels, as on the processor.
void ReduceBlock(int32_t x, int32_t y, const Pixels& source, const Pixels& destination, const Reduction& by) {
    // At level 2 with binningX 2 and binningY 1, the shifts are 1 and 2, so a block is 2 columns
    // by 4 rows. Pixel (3, 3) starts at column left + 6 and row top + 12. The maximum stops level
    // 0 with a binning of 2 from giving a shift of -1.
    const int32_t shiftX = std::max(by.level - (by.binningX == 2), 0),
                  shiftY = std::max(by.level - (by.binningY == 2), 0);
    const int32_t left = by.left + (x << by.level) / by.binningX,
                  top = by.top + (y << by.level) / by.binningY;
    int64_t sums[kDeviceSamplesPerPixel] = {};
    for (int32_t row = top; row < top + (1 << shiftY); ++row)
        for (int32_t column = left; column < left + (1 << shiftX); ++column) {
            const uint16_t* pixel = source.Nearest(column, row);
            for (int32_t c = 0; c < kSamplesPerPixel; ++c)
                sums[c] += pixel[c];
            // Gains have to be summed with their sign. For -1 and 1 the mean is 0, but their
            // unsigned forms 65535 and 1 would give 32768.
            sums[kGainSample] += GainOf(pixel);
        }
    // The shift divides by the number of pixels in the block and rounds down, for negative gains
    // too: -3 over two pixels gives -2. The cast keeps the bits that GainOf turns back into a
    // signed value.
    for (int32_t c = 0; c < kDeviceSamplesPerPixel; ++c)
        destination.At(x, y)[c] = static_cast<uint16_t>(sums[c] >> (shiftX + shiftY));
}

void CopyWindow(int32_t x, int32_t y, const Pixels& destination, const Pixels& source, int32_t top,
                int32_t left) {
    // Copies all four samples, so the window keeps its gains for a later fill light.
    std::copy_n(source.Nearest(left + x, top + y), kDeviceSamplesPerPixel, destination.At(x, y));
}

void ScaleColors(int32_t x, int32_t y, const Pixels& source, const Pixels& destination,
                 const ClipLevels& clip, const FixedMatrix& matrix) {
    ScaleColor(source.At(x, y), destination.At(x, y), matrix, clip);
    // The gain goes along unchanged, as the fill light kernels look for it in the image they work
    // on.
    destination.At(x, y)[kGainSample] = source.At(x, y)[kGainSample];
}

void MapTable(int32_t x, int32_t y, const Pixels& image, const uint16_t* table) {
    MapChannels(table, image.At(x, y));
}

void MapTone(int32_t x, int32_t y, const Pixels& image, const uint16_t* map) {
    MapKeepingHue(map, image.At(x, y));
}

void Darken(int32_t x, int32_t y, const Pixels& image, const Pixels& source, const uint16_t* map,
            const uint16_t* curve, const IndexWeights& weights) {
    DarkenAndMap(map, curve, weights, source.At(x, y), image.At(x, y));
}

// The mode is a template argument, so each mode is a kernel of its own and no thread has to
// choose.
template <ColorSpaceMode kMode>
void Encode(int32_t x, int32_t y, const Pixels& image, const uint16_t* encode, const FixedMatrix& matrix) {
    EncodeColor(image.At(x, y), matrix, encode, kMode);
}

void HueAndSaturation(int32_t x, int32_t y, const Pixels& source, const Pixels& destination, int32_t hue,
                      const int32_t* ownShares, const int32_t* largestShares, const int32_t* reciprocals) {
    // TurnAndSaturate works in place, so the colours are brought over first. The destination's
    // gain sample is not written.
    for (int32_t c = 0; c < kSamplesPerPixel; ++c)
        destination.At(x, y)[c] = source.At(x, y)[c];
    TurnAndSaturate(destination.At(x, y), hue, ownShares, largestShares, reciprocals);
}

void ChannelCurves(int32_t x, int32_t y, const Pixels& image, const ChannelMaps& maps) {
    MapThroughCurves(nullptr, maps, image.At(x, y));
}

void AllCurves(int32_t x, int32_t y, const Pixels& image, const uint16_t* parametric,
               const ChannelMaps& maps) {
    MapThroughCurves(parametric, maps, image.At(x, y));
}

void MonoMix(int32_t x, int32_t y, const Pixels& image, const GrayWeights& weights) {
    MixGray(image.At(x, y), weights);
}

void Sepia(int32_t x, int32_t y, const Pixels& image, const uint8_t* blue, const uint8_t* green,
           const uint8_t* red) {
    TintSepia(image.At(x, y), blue, green, red);
}

// The intermediate holds hue, saturation, value, and whether they differ from the pixel's.
constexpr int32_t kChangedSample = 3;

void FindAdjustment(int32_t x, int32_t y, const Pixels& image, const Pixels& intermediate,
                    const ColorAmounts& amounts) {
    // The fourth sample of the intermediate serves as a flag here, not as a gain.
    intermediate.At(x, y)[kChangedSample] = FindAdjustedColor(image.At(x, y), amounts, intermediate.At(x, y));
}

void StoreAdjustment(int32_t x, int32_t y, const Pixels& image, const Pixels& intermediate) {
    // An unchanged pixel keeps its exact samples, without a round trip through hue, saturation and
    // value.
    if (intermediate.At(x, y)[kChangedSample])
        StoreAdjustedColor(intermediate.At(x, y), image.At(x, y));
}

template <typename Sample>
void DecodeTile(int32_t x, int32_t y, const Pixels& image, const PixelView<const Sample>& tile, int32_t left,
                int32_t top, const uint16_t* decode) {
    // The raw sample is the index, so the table needs an entry for every value of its type: 256
    // for bytes, 65536 for 16-bit samples. The gain sample is left as it was.
    for (int32_t c = 0; c < kSamplesPerPixel; ++c)
        image.At(left + x, top + y)[c] = decode[tile.At(x, y)[c]];
}

// Null outside the picture.
uint8_t* OutputPixel(const Output24& output, int32_t x, int32_t y) {
    // Rows count from the picture's other end: with a height of 100, output.y 10 and y 5, the row
    // is 99 - 15 = 84.
    const int32_t column = output.x + x, row = output.picture.height - 1 - (output.y + y);
    const bool inside =
        column >= 0 && column < output.picture.width && row >= 0 && row < output.picture.height;
    return inside ? output.picture.At(column, row) : nullptr;
}

// Pixels that fall outside the picture are dropped, so a tile may overlap its edge. Samples must
// stay below 16384, since 16384 >> 6 is 256 and no longer fits a byte.
void WriteLevels(int32_t x, int32_t y, const Pixels& source, const Output24& output) {
    if (uint8_t* levels = OutputPixel(output, x, y))
        for (int32_t c = 0; c < kSamplesPerPixel; ++c)
            levels[c] = static_cast<uint8_t>(source.At(x, y)[c] >> kSampleToLevelShift);
}

void WriteConvertedLevels(int32_t x, int32_t y, const Pixels& source, const Output24& output,
                          const uint16_t* decode, const uint16_t* encode, const FixedMatrix& matrix) {
    // The conversion works on a copy, which leaves the source image as it is for later use.
    uint16_t pixel[kSamplesPerPixel];
    std::copy_n(source.At(x, y), kSamplesPerPixel, pixel);
    MapChannels(decode, pixel);
    EncodeColor(pixel, matrix, encode, ColorSpaceMode::kPlain);
    // The converted pixel is passed as an image of one pixel, so the thread's position moves into
    // the offset: thread (5, 7) with output.x 100 becomes (0, 0) with 105, and reaches the same
    // place.
    WriteLevels(0, 0, {pixel, 1, 1}, {output.picture, output.x + x, output.y + y});
}

const device::KernelModule cudaProcess = {
    {"cuda_CreateThumbImageKernel", kHandleOf<ReduceBlock>},
    {"cuda_SubImageDataInnerKernel", kHandleOf<CopyWindow>},
    {"cuda_ScaleColorsKernel", kHandleOf<ScaleColors>},
    {"cuda_ApplyExposureKernel1", kHandleOf<MapTable>},
    {"cuda_ApplyExposureKernelTone", kHandleOf<MapTone>},
    {"cuda_ApplyExposureKernel2", kHandleOf<Darken>},
    {"cuda_ApplyColorSpaceKernel1", kHandleOf<Encode<ColorSpaceMode::kHighlightToe>>},
    {"cuda_ApplyColorSpaceKernel2", kHandleOf<Encode<ColorSpaceMode::kRedBoost>>},
    {"cuda_ApplyColorSpaceKernel3", kHandleOf<Encode<ColorSpaceMode::kPlain>>},
    {"cuda_ProcessHueAndSaturationKernel", kHandleOf<HueAndSaturation>},
    {"cuda_ApplyCurveKernel1", kHandleOf<ChannelCurves>},
    {"cuda_ApplyCurveKernel2", kHandleOf<AllCurves>},
    {"cuda_MonoMixImageKernel", kHandleOf<MonoMix>},
    {"cuda_ApplySepiaKernel", kHandleOf<Sepia>},
    {"cuda_ColorAdjustKernel1", kHandleOf<FindAdjustment>},
    {"cuda_ColorAdjustKernel2", kHandleOf<StoreAdjustment>},
    {"cuda_FixUnsharpMaskFilterBorderKernel2", kHandleOf<StoreLuminance>},
    {"cuda_FixUnsharpMaskFilterBorderKernel3", kHandleOf<BlurLuminanceRow>},
    {"cuda_FixUnsharpMaskFilterBorderKernel4", kHandleOf<SharpenPixel>},
    {"cuda_CreateSubHDRImageInner8Kernel", kHandleOf<DecodeTile<uint8_t>>},
    {"cuda_CreateSubHDRImageInner16Kernel", kHandleOf<DecodeTile<uint16_t>>},
    {"cuda_Get24bitImageDataInnerKernel1", kHandleOf<WriteConvertedLevels>},
    {"cuda_Get24bitImageDataInnerKernel2", kHandleOf<WriteLevels>},
};

template <typename Tables>
auto UploadThree(const Tables& tables) {
    // The returned buffers own the device memory, so the caller must hold them until its kernel is
    // launched.
    return std::array{kDevice.TableFrom(tables[0]), kDevice.TableFrom(tables[1]),
                      kDevice.TableFrom(tables[2])};
}

} // namespace

// ---- Their launches

void LaunchThumbReduce(Pixels source, int32_t binningX, int32_t binningY, int32_t top, int32_t left,
                       Pixels destination, int32_t level) {
    // One thread for each reduced pixel: the destination's size decides how much of the source is
    // read.
    Launch<ReduceBlock>(destination, source, destination, Reduction{binningX, binningY, top, left, level});
}

void LaunchSubImage(Pixels destination, Pixels source, int32_t top, int32_t left) {
    Launch<CopyWindow>(destination, destination, source, top, left);
}

void LaunchScaleColors(Pixels source, Pixels destination, const FixedMatrix& matrix, const ClipLevels& clip) {
    Launch<ScaleColors>(destination, source, destination, clip, matrix);
}

// With factors, the result is made from the source and written to the image. Without them the
// image is mapped in place and the source is not read.
void LaunchExposure(Pixels image, Pixels source, const ExposureTables& tables) {
    if (tables.factors)
        Launch<Darken>(image, image, source, tables.map, tables.factors, tables.weights);
    else
        Launch<MapTone>(image, image, tables.map);
}

void LaunchTableMap(Pixels image, const uint16_t* table) {
    Launch<MapTable>(image, image, table);
}

void LaunchColorSpace(Pixels image, const uint16_t* encode, const FixedMatrix& matrix, ColorSpaceMode mode) {
    // Turns a mode known only at run time into one of the three compiled kernels.
    switch (mode) {
    case ColorSpaceMode::kHighlightToe:
        return Launch<Encode<ColorSpaceMode::kHighlightToe>>(image, image, encode, matrix);
    case ColorSpaceMode::kRedBoost:
        return Launch<Encode<ColorSpaceMode::kRedBoost>>(image, image, encode, matrix);
    case ColorSpaceMode::kPlain:
        return Launch<Encode<ColorSpaceMode::kPlain>>(image, image, encode, matrix);
    }
}

void LaunchHueSaturation(Pixels source, Pixels destination, int32_t hue,
                         std::span<const Buffer<int32_t>, 3> tables) {
    const auto copies = UploadThree(tables);
    Launch<HueAndSaturation>(destination, source, destination, hue, copies[0].data(), copies[1].data(),
                             copies[2].data());
}

void LaunchCurves(Pixels image, const LevelTables& tables) {
    // The choice is made once for the launch, and ChannelCurves then passes a null for the missing
    // parametric curve.
    if (tables.parametric)
        Launch<AllCurves>(image, image, tables.parametric, tables.maps);
    else
        Launch<ChannelCurves>(image, image, tables.maps);
}

void LaunchToneCurve(Pixels image, std::span<const uint16_t> tables) {
    const Buffer<uint16_t> copy = kDevice.TableFrom(tables);
    // The span holds three curves end to end and must have 3 * kSampleCount entries. One upload
    // serves all three, and the leading null selects ChannelCurves.
    LaunchCurves(image, {nullptr, {copy.data(), copy.data() + kSampleCount, copy.data() + 2 * kSampleCount}});
}

void LaunchMonoMix(Pixels image, const GrayWeights& weights) {
    Launch<MonoMix>(image, image, weights);
}

void LaunchSepia(Pixels image,
                 std::span<const std::array<uint8_t, kCurvePointCount>, kSamplesPerPixel> tables) {
    const auto copies = UploadThree(tables);
    Launch<Sepia>(image, image, copies[0].data(), copies[1].data(), copies[2].data());
}

void LaunchColorAdjust(Pixels image, const ColorAmounts& amounts) {
    // Taken before either launch, so a lack of memory leaves the image unchanged.
    Buffer<uint16_t> memory = kDevice.Allocate<uint16_t>(image.Count() * kDeviceSamplesPerPixel);
    const Pixels intermediate = DeviceImage(memory.data(), image.Extent());
    Launch<FindAdjustment>(image, image, intermediate, amounts);
    Launch<StoreAdjustment>(image, image, intermediate);
}

void LaunchUnsharpMask(Pixels source, Pixels destination, int32_t x0, int32_t y0,
                       const Sharpening& sharpening) {
    // One allocation holds two planes of one sample for each pixel: the luminance first, and its
    // row blur from source.Count() on.
    Buffer<uint16_t> planes = kDevice.Allocate<uint16_t>(2 * source.Count());
    const Pixels luminance{planes.data(), source.width, source.height, 1};
    const Pixels rowBlur{planes.data() + source.Count(), source.width, source.height, 1};
    // The order is fixed, as the second kernel reads the luminance of the first and the third
    // reads both planes. The first two cover the whole source, but the last runs only over the
    // pixels of the destination.
    Launch<StoreLuminance>(source, source, luminance);
    Launch<BlurLuminanceRow>(source, luminance, rowBlur, sharpening);
    Launch<SharpenPixel>(destination, source, luminance, rowBlur, destination, x0, y0, sharpening);
}

// Runs over the tile, so a narrow one at the picture's edge writes only its own part. Here x and y
// are the image position of the tile's corner, and the tile must fit into the image from there.
void LaunchSubHdr(Pixels image, PixelView<const uint8_t> tile, int32_t x, int32_t y, const uint16_t* decode) {
    Launch<DecodeTile<uint8_t>>(tile, image, tile, x, y, decode);
}

void LaunchSubHdr(Pixels image, PixelView<const uint16_t> tile, int32_t x, int32_t y,
                  const uint16_t* decode) {
    Launch<DecodeTile<uint16_t>>(tile, image, tile, x, y, decode);
}

void LaunchOutput24Copy(Pixels source, const Output24& output) {
    Launch<WriteLevels>(source, source, output);
}

void LaunchOutput24Convert(Pixels source, const Output24& output, const uint16_t* decode,
                           const uint16_t* encode, const FixedMatrix& matrix) {
    Launch<WriteConvertedLevels>(source, source, output, decode, encode, matrix);
}

} // namespace raw
