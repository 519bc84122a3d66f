/*
 * Sharpens by adding to a pixel's three samples a share of what its luminance has over the blurred
 * luminance around it. SharpeningOf turns a record's settings into strength, threshold and blur
 * weights, which UnsharpMaskStage then applies. The stage first fills two planes for the whole
 * source, the luminance and its blur along the rows. Only then does it write pixels, blurring down
 * the columns as it goes, which is why the destination may be the source itself.
 */
#include "raw/stages/unsharp_mask.h"

#include "platform/vector_code.h"
#include "raw/core/context/effective_values.h"
#include "raw/core/context/pixel_walk.h"
#include "raw/core/context/switches.h"

#include <cmath>

namespace raw {
namespace {

constexpr int32_t kStrengthPerAmount = 10; // in 256ths
// From this amount on, the threshold that comes from the amount is zero or negative, so it holds
// no detail back.
constexpr int32_t kAmountWithoutThreshold = 125;
constexpr int32_t kSoftestStrength = -256; // beyond it, edges would turn into their negative
constexpr int32_t kSamplesPerThreshold = 16;
// The largest detail is 65535, and 65535 * 32767 = 2147385345 is still below 2^31.
constexpr int32_t kLargestVectorStrength = INT16_MAX; // its products fit 32 bits

// The passes of kernels/sharpen.h for a row of pixels, in vector code.
VECTOR_CODE void BlurAlongRow(const uint16_t* __restrict pixels, int32_t width,
                              uint16_t* __restrict luminance, uint16_t* __restrict blurred) {
    for (ptrdiff_t x = 0; x < width; ++x)
        luminance[x] = static_cast<uint16_t>(PixelLuminance(pixels + x * kSamplesPerPixel));
    // The kBlurReach pixels at either end of the row are not written here. UnsharpMaskStage keeps
    // SharpenRow away from those columns.
    for (ptrdiff_t x = kBlurReach; x < width - kBlurReach; ++x)
        blurred[x] = static_cast<uint16_t>(Binomial(luminance + x, 1));
}

VECTOR_CODE void SharpenRow(const uint16_t* source, const uint16_t* luminance, const uint16_t* rowBlur,
                            ptrdiff_t rowStep, int32_t count, Sharpening sharpening, uint16_t* destination) {
    const auto strength = static_cast<int32_t>(sharpening.strength),
               threshold = static_cast<int32_t>(sharpening.threshold);
#pragma GCC ivdep
    // Each step reads and writes just its own pixel of the image, so source and destination may be
    // the same row.
    for (ptrdiff_t x = 0; x < count; ++x) {
        const int32_t detail = luminance[x] - Binomial(rowBlur + x, rowStep);
        // A detail of 40 with strength 250 gives 10000 >> 8 = 39, and -40 gives -40, as the shift
        // rounds down. A detail equal to the threshold changes nothing.
        const int32_t change = std::abs(detail) > threshold ? (detail * strength) >> 8 : 0;
        for (ptrdiff_t i = 0; i < kSamplesPerPixel; ++i)
            destination[x * kSamplesPerPixel + i] = static_cast<uint16_t>(
                std::min(std::max(source[x * kSamplesPerPixel + i] + change, 0), kMaxSample));
    }
}

// The sum is made in 64 bits so that the offset can't overflow it. A negative total becomes 0, so
// a record never softens by this way.
int32_t SharpenAmount(const RawContext& context, const RecordValues& record) {
    const int64_t offset = switches.isDefaultDenoiseSharp ? context.modeSharpness : 0;
    return static_cast<int32_t>(std::clamp<int64_t>(GetEffectiveSharpness(record) + offset, 0, INT32_MAX));
}

// Sigma must be above zero. The weights of 1 to reach count on both sides of the pixel, hence the
// factors of 2.
void SetGaussianBlur(Sharpening& sharpening, double sigma) {
    sharpening.reach = std::min(static_cast<int32_t>(std::ceil(2 * sigma)), kLargestBlurReach);
    const auto bell = [sigma](int32_t k) { return std::exp(-k * k / (2 * sigma * sigma)); };
    double total = 1;
    for (int32_t k = 1; k <= sharpening.reach; ++k)
        total += 2 * bell(k);
    // The centre starts with the whole and gives away what the others take, so the weights add up
    // to exactly 1 << kBlurWeightBits however they were rounded.
    sharpening.weights = {1 << kBlurWeightBits};
    for (int32_t k = 1; k <= sharpening.reach; ++k) {
        sharpening.weights[k] = static_cast<int32_t>(std::lround(bell(k) / total * (1 << kBlurWeightBits)));
        sharpening.weights[0] -= 2 * sharpening.weights[k];
    }
}

} // namespace

bool NeedsSharpen(const RawContext& context, const RecordValues& record) {
    return SharpenAmount(context, record) > 0 || record.usmStrength > 0;
}

// Amount 40 at shift 0 gives strength 400 and threshold 170, and at shift 1 half of each. The blur
// keeps its default weights and reach.
Sharpening SharpeningOf(int32_t amount, int32_t viewShift) {
    return {std::max<int64_t>(int64_t{amount} * kStrengthPerAmount, kSoftestStrength) >> viewShift,
            ((int64_t{kAmountWithoutThreshold} - amount) * 2) >> viewShift};
}

Sharpening SharpeningOf(const RawContext& context, const RecordValues& record) {
    const int32_t shift = record.viewShift;
    Sharpening sharpening = SharpeningOf(SharpenAmount(context, record), shift);
    // At shift 1, a usmStrength of 50 adds 250 and a usmThreshold of 4 adds 32.
    sharpening.strength += (record.usmStrength * kStrengthPerAmount) >> shift;
    sharpening.threshold += (record.usmThreshold * kSamplesPerThreshold) >> shift;
    // A reduced view has no finer blur than that of its own pixels.
    if (const double radius = record.usmRadius; radius > kNegligible)
        SetGaussianBlur(sharpening, std::max(std::ldexp(radius, -shift), std::min(radius, 1.0)));
    return sharpening;
}

void UnsharpMaskStage(Pixels source, Pixels destination, int32_t x0, int32_t y0,
                      const Sharpening& sharpening) {
    // The window is compared by subtraction, after x0 and y0 are known not to be negative, so no
    // sum can overflow.
    if (!source.data || !destination.data || x0 < 0 || y0 < 0 || destination.width > source.width - x0 ||
        destination.height > source.height - y0)
        throw CodedError(kIspBadArgument);
    Buffer<uint16_t> planes;
    if (!planes.Allocate(2 * source.Count()))
        throw std::bad_alloc();
    const Pixels luminance{planes.data(), source.width, source.height, 1};
    const Pixels rowBlur{planes.data() + source.Count(), source.width, source.height, 1};
    const bool usualBlur = sharpening.weights == Sharpening{}.weights && sharpening.reach == kBlurReach;
    // This walk must end before the next begins: the blur down the columns needs rows above and
    // below, and the next walk may overwrite the source.
    ForEachRow(source.height, [&](int32_t y) {
        BlurAlongRow(source.At(0, y), source.width, luminance.At(0, y), rowBlur.At(0, y));
        // BlurAlongRow is needed for its luminance in either case. For other weights its blur is
        // replaced here.
        for (int32_t x = 0; !usualBlur && x < source.width; ++x)
            BlurLuminanceRow(x, y, luminance, rowBlur, sharpening);
    });
    // Columns from first to end have room for the blur on both sides. The clamps keep 0 <= first
    // <= end <= width even for a narrow window, so the three calls below cover each column once.
    const int32_t first = std::clamp(kBlurReach - x0, 0, destination.width);
    const int32_t end = std::clamp(source.width - kBlurReach - x0, first, destination.width);
    ForEachRow(destination.height, [&](int32_t row) {
        const int32_t y = y0 + row;
        const auto plainly = [&](int32_t from, int32_t to) {
            for (int32_t x = from; x < to; ++x)
                SharpenPixel(x, row, source, luminance, rowBlur, destination, x0, y0, sharpening);
        };
        // The vector code knows just the default blur and has no edge handling, so other rows go
        // pixel by pixel.
        if (!usualBlur || !sharpening.HasRoom(y, source.height) ||
            sharpening.strength > kLargestVectorStrength)
            return plainly(0, destination.width);
        plainly(0, first);
        SharpenRow(source.At(x0 + first, y), luminance.At(x0 + first, y), rowBlur.At(x0 + first, y),
                   source.width, end - first, sharpening, destination.At(first, row));
        plainly(end, destination.width);
    });
}

} // namespace raw
