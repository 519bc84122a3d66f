#include "raw/core/rendering/work_space.h"

namespace raw {
namespace {

using Color = std::array<int64_t, kSamplesPerPixel>;

constexpr int64_t kToeWidth = 2048, kSmallestToeDepth = 128;

// More saturation for reds, the more the closer they are to the primary.
void BoostRed(Color& color) {
    const auto [blue, green, red] = color;
    if (red <= green || red <= blue)
        return;
    const int64_t distance = std::abs(green - blue) * kFixedOne / (red - std::min(green, blue));
    const int64_t boost = std::max<int64_t>(kFixedOne / 2 - distance, 0) / 4;
    for (int64_t& own : color)
        own = ((kFixedOne + 2 * boost) * own - boost * (blue + green + red - own)) >> 10;
}

// Lifts the channels that lie far below the brightest, along a parabola that joins the identity.
void LiftToe(Color& color) {
    const int64_t depth =
        std::max(kToeWidth - (std::max({color[0], color[1], color[2]}) >> 1), kSmallestToeDepth);
    for (int64_t& own : color) {
        if (own < kToeWidth - depth) {
            const int64_t t = std::max<int64_t>(own + depth + kToeWidth, 0);
            own = t * t / (4 * kToeWidth) - depth;
        }
    }
}

ColorSpaceMode ModeFor(const RawContext& context, const RecordValues& record) {
    if (context.isX3F || context.isPanasonic)
        return ColorSpaceMode::kHighlightToe;
    return context.nikonRedBoost && !record.isTemporary ? ColorSpaceMode::kRedBoost : ColorSpaceMode::kPlain;
}

} // namespace

WorkSpaceConversion GetWorkSpaceMatrix(const RawContext& context, const RecordValues& record) {
    const ColorSpace& from = BuiltInSpace(context.srgbPrimaries ? kIspSrgb : kIspProPhotoRgb);
    const ColorSpace& to =
        BuiltInSpace(IsBuiltInSpace(record.workColorSpace) ? record.workColorSpace : kIspSrgb);
    return {Matrix3CopyReversed(Matrix3Mul(record.colorModeMatrix, Matrix3Mul(to.fromXYZ, from.toXYZ))),
            to.encode, ModeFor(context, record)};
}

int32_t ColorSpaceStage(const RawContext& context, const RecordValues& record, PixelBlock image) {
    if (const int32_t status = EnsureSdkStarted(); status != kIspOk)
        return status;
    const WorkSpaceConversion conversion = GetWorkSpaceMatrix(context, record);
    const std::array<int32_t, 9> matrix = Matrix3ToFixed(conversion.matrix);
    const Table14& encode = Sdk().*conversion.encode;
    ForEachPixel(image, [&](uint16_t* pixel) {
        Color in = {pixel[0], pixel[1], pixel[2]}, out;
        if (conversion.mode == ColorSpaceMode::kRedBoost)
            BoostRed(in);
        for (int c = 0; c < kSamplesPerPixel; ++c)
            out[c] = WeightedSum(&matrix[3 * c], in[0], in[1], in[2]);
        if (conversion.mode == ColorSpaceMode::kHighlightToe)
            LiftToe(out);
        for (int c = 0; c < kSamplesPerPixel; ++c)
            pixel[c] = encode[ClampSample(out[c])];
    });
    return kIspOk;
}

} // namespace raw
