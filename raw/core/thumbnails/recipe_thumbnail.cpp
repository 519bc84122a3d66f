/*
 * Develops the RGB preview embedded in a file with the settings of a recipe and leaves the result
 * as the info's thumbnail. RenderRecipeThumbnail sets the parameters, maps the crop from picture
 * to embedded pixels, makes a preview of the wanted size, has ResampleEmbeddedRgb fill it and
 * DevelopRecipe run the stages over it. All state passes through the current ParamRecord, so the
 * order is fixed: defaults before recipe values, the new preview before its samples, the tables
 * before the stages that read them.
 */
#include "raw/core/thumbnails/recipe_thumbnail.h"

#include "raw/core/output/writers.h"
#include "raw/core/pipeline/stages.h"
#include "raw/core/pipeline/work_image.h"
#include "raw/core/rendering/work_space.h"
#include "raw/core/thumbnails/quick_thumbnails.h"
#include "raw/core/tone/channel_maps.h"
#include "raw/core/tone/exposure.h"
#include "raw/core/tone/levels.h"
#include "raw/raw.h"

namespace raw {
namespace {

constexpr int32_t kRecipeInForce = 1;
constexpr int32_t kEmbeddedBlack = 1024; // of 16-bit samples
constexpr uint32_t kByteGain = 4;        // for 8-bit ones
constexpr uint32_t kWeightOne = 256;

void SetCurve(RawImageInfo& info, const DppMapInfo& recipe, int32_t channel) {
    // The count comes from the file, so it is held to the size of the two local arrays before
    // anything is copied into them.
    const int32_t count = std::clamp<int32_t>(recipe.curvePointCounts[channel], 0, kIspRecipeCurvePoints);
    float xs[kIspRecipeCurvePoints], ys[kIspRecipeCurvePoints];
    std::copy_n(recipe.curveXs[channel], count, xs);
    std::copy_n(recipe.curveYs[channel], count, ys);
    int32_t samples = 0;
    // With null in place of the curve's out-pointers the callee frees its sampled arrays itself. A
    // refused curve stores nothing, so the channel keeps its default.
    ispGenerateBSplineAndSetCurve(&info, nullptr, nullptr, &samples, xs, ys, count, channel);
}

// A value that its setter refuses keeps its default.
void SetRecipe(RawImageInfo& info, const DppMapInfo& recipe) {
    ispSetParamLinearAdjust(&info, recipe.levelLow, recipe.levelHigh);
    ispSetParamTemperatureTint(&info, recipe.whiteBalance, recipe.temperature, recipe.tint);
    ispSetParamExposure(&info, recipe.exposure, 0);
    ispSetParamContrast(&info, recipe.contrast, 0);
    ispSetParamSaturation(&info, recipe.saturation);
    ispSetParamDPPHueSaturation(&info, recipe.colorToneHue, recipe.colorToneSaturation);
    ispSetParamSharpness(&info, recipe.sharpness);
    for (int32_t channel = 0; channel < kIspChannelCount; ++channel)
        SetCurve(info, recipe, channel);
    ispSetParamCurve(&info);
}

void DevelopRecipe(RawImageInfo& info, ParamRecord& record) {
    RawContext& context = *info.context;
    const PixelBlock image = record.previewPlanes.image, source = record.previewPlanes.source;
    // The caller has resampled into the image plane, so the source plane gets the same samples
    // before the stages that take both.
    CopyPixels(image, source);
    AllocateToneTables(record);
    BalanceThumbnailPreview(context, record);
    // Both sets of tables must be built before Expose, since the stages below only look values up
    // in them.
    BuildDevelopTables(context, record);
    BuildFinishTables(context, record);
    Expose(image, source, ExposureTablesOf(context, record));
    ApplyTable(record.workingCurve.data(), image);
    ColorSpaceStage(context, record, image);
    ApplyCurvesAndLevels(image, LevelTablesOf(record));
    WriteThumbnail8(info, record, image);
}

// The two neighbours of an output pixel along one axis and the share of the second. Pixel centres
// are matched: for 4 pixels out of 0 to 2, index 1 lies at 1.5 * 2 / 4 - 0.5 = 0.25, which gives
// first 0, second 1 and weight 64.
struct Between {
    int32_t first, second;
    uint32_t weight; // of the second

    Between(int32_t index, int32_t count, int32_t from, int32_t to, int32_t available) {
        // The clamp is to the whole image and not to the rectangle, so an edge pixel may blend
        // with a neighbour just outside the crop. At the last sample first and second are equal
        // and the weight is 0.
        const double place =
            std::clamp((index + 0.5) * (to - from) / count + from - 0.5, 0.0, available - 1.0);
        first = static_cast<int32_t>(place);
        second = std::min(first + 1, available - 1);
        weight = static_cast<uint32_t>((place - first) * kWeightOne);
    }

    // The result is 256 times too large. Blending twice gives at most 65535 * 65536, which still
    // fits 32 bits, so the division can wait until the end.
    uint32_t Blend(uint32_t a, uint32_t b) const { return a * (kWeightOne - weight) + b * weight; }
};

} // namespace

void RenderRecipeThumbnail(RawImageInfo& info, const DppMapInfo& recipe, Size box) {
    RawContext& context = *info.context;
    const Rect crop = {std::max(recipe.cropLeft, 0), std::min<int32_t>(recipe.cropRight, info.width),
                       std::max(recipe.cropTop, 0), std::min<int32_t>(recipe.cropBottom, info.height)};
    if (!context.embeddedRgbImage || crop.IsEmpty() || box.Whole().IsEmpty())
        throw CodedError(kIspBadArgument);
    // Defaults come first, so nothing from an earlier development remains where the recipe is not
    // applied or a setter refuses its value.
    Require(ispSetParamDefault(&info));
    if (recipe.pictureStyle == kRecipeInForce)
        SetRecipe(info, recipe);

    const Size embedded = context.embeddedRgbSize;
    // The 64-bit parameter keeps the product of two lengths from overflowing before the division.
    const auto across = [&](int64_t x) { return static_cast<int32_t>(x * embedded.width / info.width); };
    const auto down = [&](int64_t y) { return static_cast<int32_t>(y * embedded.height / info.height); };
    const Rect rect = {across(crop.left), across(crop.right), down(crop.top), down(crop.bottom)};
    // The larger ratio makes the crop cover the box; the last factor turns it from picture pixels
    // into embedded ones. An 80 by 40 picture with a 2 by 1 preview and a 20 by 20 box gives 0.5 *
    // 80 / 2 = 20, hence a thumbnail of 40 by 20.
    const double scale = std::max(double(box.width) / crop.Width(), double(box.height) / crop.Height()) *
                         info.width / embedded.width;
    const auto scaled = [scale](int32_t length) { return Truncated(length * scale + 0.5, 1, UINT16_MAX); };
    ParamRecord& record = context.Current();
    NewThumbnailPreview(context, record, {scaled(rect.Width()), scaled(rect.Height())});
    ResampleEmbeddedRgb(context, rect, record.previewPlanes.image);
    DevelopRecipe(info, record);
}

void ResampleEmbeddedRgb(const RawContext& context, Rect rect, PixelBlock out) {
    const Size size = context.embeddedRgbSize;
    const uint8_t* bytes = context.embeddedRgbImage.data();
    // The file has red first.
    const auto sample = [&](int32_t x, int32_t y, int32_t channel) -> uint32_t {
        // Channel 0 reads offset 2, so the output has blue first. The index counts samples, not
        // bytes, and serves both depths.
        const size_t index =
            (size_t(y) * size.width + x) * kSamplesPerPixel + (kSamplesPerPixel - 1 - channel);
        // The subtraction is done in signed int, so a sample below black becomes 0 and does not
        // wrap round.
        return context.embeddedRgbIs16
                   ? std::max(reinterpret_cast<const uint16_t*>(bytes)[index] - kEmbeddedBlack, 0)
                   : bytes[index] * kByteGain;
    };
    uint16_t* to = out.samples;
    for (int32_t y = 0; y < out.size.height; ++y) {
        const Between rows(y, out.size.height, rect.top, rect.bottom, size.height);
        for (int32_t x = 0; x < out.size.width; ++x) {
            const Between columns(x, out.size.width, rect.left, rect.right, size.width);
            for (int32_t c = 0; c < kSamplesPerPixel; ++c) {
                const auto along = [&](int32_t row) {
                    return columns.Blend(sample(columns.first, row, c), sample(columns.second, row, c));
                };
                *to++ = static_cast<uint16_t>(rows.Blend(along(rows.first), along(rows.second)) /
                                              (kWeightOne * kWeightOne));
            }
        }
    }
}

} // namespace raw

using namespace raw;

// Recipes lie in maker notes, which a DNG's reader does not open.
int32_t IspQueryDPPMapInfo(RawImageInfo*, DppMapInfo* recipe) {
    // The recipe is reset even though the call fails, so a caller never reads uninitialised
    // fields.
    if (recipe)
        *recipe = {};
    return kIspBadArgument;
}

int32_t IspQueueDPPThumbnail(RawImageInfo* info, int32_t boxWidth, int32_t boxHeight) {
    return RunExport(info, GetCurrentRecord(info), [&](RawImageInfo& picture, ParamRecord&) {
        DppMapInfo recipe;
        Require(IspQueryDPPMapInfo(info, &recipe));
        RenderRecipeThumbnail(picture, recipe, {boxWidth, boxHeight});
    });
}
