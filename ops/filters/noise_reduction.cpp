// Denoises tile by tile, each by the noise that is measured in it, in luma and colour differences.
#include "denoise/denoise.h"
#include "ops/filters/filters.h"
#include "ops/frame/operation.h"
#include "ops/frame/tile_walk.h"

using namespace ops;

namespace {

constexpr size_t kPoolSize = 34'680'000;
constexpr int32_t kMargin = 64, kShortestSide = 9, kNeutral = 128;
constexpr int32_t kLuminance = 0, kChrominance = 1, kReduction = 2;

void ToYuv(const uint8_t* from, int32_t pixelSize, uint8_t* to) {
    const bool isGrey = pixelSize == 1;
    // The weights add up to 1024, so white stays 255, and 512 rounds the shift.
    const int32_t luma =
        isGrey ? from[0] : (117 * from[kBlue] + 601 * from[kGreen] + 306 * from[kRed] + 512) >> 10;
    to[0] = static_cast<uint8_t>(luma);
    // 131584 is 128 * 1024 + 512, the neutral value and the rounding in one, so equal samples give
    // exactly 128. Strong colours go beyond a byte and are clipped, which FromYuv can't undo.
    to[1] = isGrey ? kNeutral : Clamped((504 * (from[kBlue] - luma) + 131584) >> 10);
    to[2] = isGrey ? kNeutral : Clamped((898 * (from[kRed] - luma) + 131584) >> 10);
}

void FromYuv(const uint8_t* from, int32_t pixelSize, uint8_t* to) {
    if (pixelSize == 1) {
        to[0] = from[0];
        return;
    }
    // The 512 in luma rounds all three shifts below.
    const int32_t luma = 1024 * from[0] + 512, u = from[1] - kNeutral, v = from[2] - kNeutral;
    to[kBlue] = Clamped((luma + 2081 * u) >> 10);
    to[kGreen] = Clamped((luma - 403 * u - 595 * v) >> 10);
    to[kRed] = Clamped((luma + 1167 * v) >> 10);
}

// pixelSize is that of the layer's side in both directions; the YUV side has three channels even
// for grey. Both sides are addressed by the same coordinates, so `to` must cover the rectangle of
// `from`.
template <auto convert>
void ConvertAll(const Pixels& from, const Pixels& to, int32_t pixelSize) {
    Spread(from.Height(), [&](int row) {
        for (int32_t x = from.rect.left, y = from.rect.top + row; x < from.rect.right; ++x)
            convert(from.At(x, y), pixelSize, to.At(x, y));
    });
}

// Works in place: the image borrows the memory of yuv and is both input and output. The noise has
// to be measured before the call that overwrites it.
void Denoise(DenoiseHandle* denoiser, const Pixels& yuv) {
    DenoiseImage image{};
    image.width = yuv.Width();
    image.height = yuv.Height();
    image.format = kDenoiseYCbCr444;
    image.stride = yuv.stride;
    image.pixels = yuv.data;
    NRX_NoiseConfigFromImage(denoiser, &image);
    NRX_SetDenoiserType(denoiser, 0);
    NRX_SetTunerLevel(denoiser, 80, kLuminance, kReduction);
    NRX_SetTunerLevel(denoiser, 90, kChrominance, kReduction);
    Expect(NRX_Denoise(denoiser, &image, &image, nullptr, nullptr) != kDenoiseOutOfMemory);
}

} // namespace

ZelLayer* zopNoiseReduction(ZelLayer* layer, FilterProgress* progress, int32_t* error) {
    return Operation(error, [&] {
        CheckLayer(layer, kGrey8 | kColor24);

        const HeapBlock pool(kPoolSize); // without it the denoiser takes the process heap
        DenoiseHandle* made = nullptr;
        Expect(NRX_CreateHandle(PoolInit(pool.As<uint8_t>(), kPoolSize), &made) == 0);
        // Declared after the pool so that it is released first, while the memory it lives in still
        // exists.
        const std::unique_ptr<DenoiseHandle, void (*)(DenoiseHandle*)> denoiser(made, NRX_ReleaseHandle);
        // One handle serves all tiles and holds the noise of the current one, so two tiles must
        // not be denoised at once.
        return FilterTiles(layer, progress, {kMargin, kMargin}, Masking::kCopy, [&](const Tile& tile) {
            const PixelBuffer yuv(tile.source.rect, kChannels);
            ConvertAll<ToYuv>(tile.source, yuv, tile.source.pixelSize);
            // Smaller tiles still go through both conversions, so their colours can shift a
            // little.
            if (std::min(yuv.Width(), yuv.Height()) >= kShortestSide)
                Denoise(denoiser.get(), yuv);
            ConvertAll<FromYuv>(yuv, tile.destination, tile.source.pixelSize);
            return tile.destination;
        });
    });
}
