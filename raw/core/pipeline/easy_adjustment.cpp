// Eight variants of a rectangle for the host to show side by side: in each, the hue and saturation of the
// rectangle's main class of colours are moved a step. They are developed from a work copy, so that they don't
// depend on what the record's own planes hold.
#include "raw/core/context/effective_values.h"
#include "raw/core/context/restoring.h"
#include "raw/core/output/picture8.h"
#include "raw/core/parameters/regions.h"
#include "raw/core/parameters/setting.h"
#include "raw/core/pipeline/pipelines.h"
#include "raw/core/pipeline/view_source.h"
#include "raw/core/pipeline/work_image.h"
#include "raw/raw.h"
#include "raw/stages/hsv.h"

using namespace raw;

namespace {

constexpr int32_t kStep = 30;

struct Steps {
    int32_t hue, saturation;
};
constexpr Steps kVariants[] = {{-kStep, -kStep}, {-kStep, 0},     {-kStep, kStep}, {0, -kStep},
                               {0, kStep},       {kStep, -kStep}, {kStep, 0},      {kStep, kStep}};
constexpr int32_t kVariantCount = std::size(kVariants);

// Hundredths of a degree. Above the last, red begins again.
constexpr int32_t kLastHueOfClass[kColorClassCount] = {1500, 4500, 8000, 13500, 19000, 24000, 30000, 34500};

int32_t ClassOfHue(int32_t hue) {
    return (std::ranges::lower_bound(kLastHueOfClass, hue) - kLastHueOfClass) % kColorClassCount;
}

// Reds lie on both sides of 0: if the hues of the first half circle are reddish, they count as beyond the
// second half. If they are not, they alone decide.
int32_t DominantHue(Picture8 picture) {
    constexpr int32_t kSamplesPerLevel = kSampleCount / (kMaxLevel + 1);
    uint64_t lowSum = 0, lowCount = 0, highSum = 0;
    for (int32_t y = 0; y < picture.size.height; ++y)
        for (int32_t x = 0; x < picture.size.width; ++x) {
            uint16_t pixel[kSamplesPerPixel];
            for (int32_t c = 0; c < kSamplesPerPixel; ++c)
                pixel[c] = picture.Row(y)[x * kSamplesPerPixel + c] * kSamplesPerLevel;
            RgbToHsv16(pixel);
            const bool isLow = pixel[0] <= kHueCircle / 2;
            (isLow ? lowSum : highSum) += pixel[0];
            lowCount += isLow;
        }
    if (lowCount > 0 && lowSum / lowCount >= kHueCircle / 4)
        return static_cast<int32_t>(lowSum / lowCount);
    const auto mean =
        static_cast<int32_t>((lowCount * kHueCircle + lowSum + highSum) / PixelCount(picture.size));
    return mean > kHueCircle ? mean - kHueCircle : mean;
}

// Also tells the result the three values of its class.
ColorAdjustment EasyAdjustVariant(ColorAdjustment values, int32_t variant, EasyAdjustResult& result) {
    const auto move = [&](int32_t group, int32_t step) {
        int32_t& value = values[group * kColorClassCount + result.hueClass];
        return value = kSignedPercent.Limit(kSignedPercent.Limit(value) + step);
    };
    result.hues[variant] = move(0, kVariants[variant].hue);
    result.saturations[variant] = move(1, kVariants[variant].saturation);
    result.lightnesses[variant] = move(2, 0);
    return values;
}

// Makes the copy's region what its view shows of the rectangle, in whole pixels of that view.
bool ChooseRegion(const RawImageInfo& info, ParamRecord& copy, Rect rect) {
    ClampRegionToImage(info, copy);
    const int32_t shift = copy.viewShift;
    const Rect shown = copy.regionPartial ? copy.planeRects[0] : ViewFrame(info).Whole();
    const Rect inView = rect.Halved(shift).Within(shown.Halved(shift));
    if (inView.IsEmpty())
        return false;
    copy.region = {inView.left << shift, inView.right << shift, inView.top << shift, inView.bottom << shift};
    copy.regionPartial = true;
    return true;
}

// For the host's result; ispRegionEasyAdjustFree releases it.
template <typename Value>
Value* NewArray(size_t count) {
    if (void* block = std::calloc(count, sizeof(Value)))
        return static_cast<Value*>(block);
    throw std::bad_alloc();
}

void StartResult(Picture8 shown, EasyAdjustResult& result) {
    result.hueClass = ClassOfHue(DominantHue(shown));
    result.count = kVariantCount;
    result.width = shown.size.width;
    result.height = shown.size.height;
    result.stride = static_cast<int32_t>(shown.Stride());
    for (int32_t** values : {&result.hues, &result.saturations, &result.lightnesses})
        *values = NewArray<int32_t>(kVariantCount);
    result.images = NewArray<uint8_t*>(kVariantCount);
}

void DevelopVariants(RawImageInfo& info, const ParamRecord& record, Rect rect, EasyAdjustResult& result) {
    result = {};
    ParamRecord copy = MakeRectangleCopy(record);
    copy.convertActive = copy.convertRunning = copy.previewMode = copy.regionFromConvert = false;
    copy.exposureWarnShadow = copy.exposureWarnHighlight = false;
    copy.Clear(kThumbDirty);
    if (!ChooseRegion(info, copy, rect))
        throw CodedError(kIspBadArgument);
    const Restoring unflipped(info.context->flipMode, kIspFlipNone);
    PrepareDevelopment(info, copy);
    RunFullPipeline(info, copy);
    StartResult(ResultOf(info, copy), result);

    const Restoring eyes(copy.edits->redEyePoints, {});
    const ColorAdjustment inForce = GetEffectiveColorAdjustment(copy);
    std::ranges::fill(copy.base.colorAdjustment, 0);
    const size_t bytes = size_t(result.stride) * result.height;
    for (int32_t variant = 0; variant < kVariantCount; ++variant) {
        copy.colorAdjustment = EasyAdjustVariant(inForce, variant, result);
        copy.Raise(kFinishDirty);
        RunFullPipeline(info, copy);
        result.images[variant] = NewArray<uint8_t>(bytes);
        std::copy_n(ResultOf(info, copy).bytes, bytes, result.images[variant]);
    }
}

} // namespace

int32_t ispRegionEasyAdjust(RawImageInfo* info, int32_t left, int32_t right, int32_t top, int32_t bottom,
                            EasyAdjustResult* result) {
    if (!result)
        return kIspBadArgument;
    return RunExport(info, GetCurrentRecord(info), [&](RawImageInfo& picture, ParamRecord& record) {
        return DevelopVariants(picture, record, {left, right, top, bottom}, *result);
    });
}

int32_t ispRegionEasyAdjustFree(EasyAdjustResult* result) {
    if (!result)
        return kIspBadArgument;
    for (int32_t** values : {&result->hues, &result->saturations, &result->lightnesses})
        std::free(std::exchange(*values, nullptr));
    for (int32_t variant = 0; result->images && variant < result->count; ++variant)
        std::free(result->images[variant]);
    std::free(std::exchange(result->images, nullptr));
    return kIspOk;
}

int32_t ispGetZoomValue(RawImageInfo* info, uint32_t* zoom) {
    if (!zoom)
        return kIspBadArgument;
    return WithRecord(info, [&](ParamRecord& record) { *zoom = 1u << record.viewShift; });
}
