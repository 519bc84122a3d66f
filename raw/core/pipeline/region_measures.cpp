// White balance and exposure from a rectangle that the user has picked.
#include "raw/core/geometry/point_maps.h"
#include "raw/core/parameters/camera_white.h"
#include "raw/core/parameters/regions.h"
#include "raw/core/parameters/tone.h"
#include "raw/core/pipeline/demosaic_step.h"
#include "raw/core/pipeline/downscale.h"
#include "raw/core/pipeline/work_image.h"
#include "raw/core/rendering/color_scale.h"
#include "raw/core/tone/channel_maps.h"
#include "raw/core/tone/exposure.h"
#include "raw/raw.h"

using namespace raw;

namespace {

constexpr double kMiddleGray = 0.18;
// The search in ExposeFor runs from -4 to +4, so a region's exposure cannot end outside this
// range.
constexpr float kWidestExposure = 4;    // EV
constexpr float kExposureStep = 0.005f; // half of what the host is told

// The box around the place in the full image that a rectangle of the corrected picture shows.
Rect BeforeCorrections(const RawContext& context, const RecordValues& record, Rect rect) {
    const GeometryParam geometry = GeometryOf(context, record);
    Rect box;
    for (const int32_t y : {rect.top, rect.bottom - 1})
        for (const int32_t x : {rect.left, rect.right - 1}) {
            // Right and bottom are exclusive, so the corners are the last pixels inside. Each
            // mapped corner adds a box of one pixel, which keeps its own row and column in the
            // result.
            const Point corner = PointBefore(geometry, {x, y});
            box = box.With({corner.x, corner.x + 1, corner.y, corner.y + 1});
        }
    return box.Within(OrientedSize(context).Whole());
}

// Blue, green, red, as the full image holds them: with the camera's white balance.
void MeanOfRegion(RawImageInfo& info, ParamRecord& record, Rect shown, Vec3& mean) {
    EnsureImageReady(info, record);
    const RawContext& context = *info.context;
    shown = shown.Within(ViewFrame(info).Whole());
    // An empty rectangle is not mapped: its corners would still add pixels and make it look
    // filled.
    const Rect rect = shown.IsEmpty() ? shown : BeforeCorrections(context, record, shown);
    if (rect.IsEmpty())
        throw CodedError(kIspBadArgument);
    // The full image may not be finished everywhere yet; only the part about to be read is
    // completed.
    FinishImageUnder(info, record.recordAbort, rect);

    mean = {};
    // One row at a time is enough, which keeps memory small for a large region.
    std::vector<uint16_t> row(size_t(rect.Width()) * kSamplesPerPixel);
    for (int32_t y = rect.top; y < rect.bottom; ++y) {
        CopyFromFullImage(context, rect.left, y, 0, {row.data(), {rect.Width(), 1}});
        for (size_t i = 0; i < row.size(); ++i)
            mean[i % kSamplesPerPixel] += row[i];
    }
    // The rectangle was found not empty above, so the count is never zero.
    for (double& sum : mean)
        sum /= PixelCount(SizeOf(rect));
}

void BalanceOn(RawImageInfo& info, ParamRecord& record, const Vec3& mean) {
    const RawContext& context = *info.context;
    // A channel without light would be divided by later and has no usable multiplier.
    if (std::ranges::min(mean) <= 0)
        throw CodedError(kIspBadArgument);
    Vec3 neutral;
    // Turns blue-first means into red-first values and takes the camera's balance out: a red mean
    // of 3000 with a multiplier of 2 gives 1500. X3F values are used as they are.
    for (int32_t c = 0; c < kSamplesPerPixel; ++c)
        neutral[c] = mean[2 - c] / (context.isX3F ? 1 : UsableMultiplier(context.cameraWbMultipliers[c]));
    // A copy of the values takes the trial multipliers. Only the temperature and tint found from
    // them reach the record, through the public setter.
    RecordValues light = record;
    light.wbMultipliers = MultipliersFor(neutral);
    WhiteBalanceToTempTint(context, light);
    Require(ispSetParamTemperatureTint(&info, kIspWbCustom, light.temperature, light.tint));
}

// The luminance, 0 to 1, that a colour has behind the record's exposure and the camera's tone curve.
double ExposedLuminance(const RawContext& context, ParamRecord& record, const Vec3& color) {
    uint16_t samples[kSamplesPerPixel], pixel[kSamplesPerPixel];
    std::ranges::transform(color, samples, RoundedSample);
    const PixelBlock source = {samples, {1, 1}}, image = {pixel, {1, 1}};
    // Sends a single pixel through the scale, clip ramp and exposure in the order of a
    // development. A change to that order in the stages has to be made here too.
    BuildColorScale(context, record);
    BuildExposureTables(context, record);
    ScaleColors(source, image, record.scaleMatrix, record.clipLevels);
    ApplyTable(context.clipRampTable.data(), image);
    Expose(image, source, ExposureTablesOf(context, record));
    const Matrix3& toXYZ = BuiltInSpace(context.srgbPrimaries ? kIspSrgb : kIspProPhotoRgb).toXYZ;
    // The pixel lies blue first and the matrix takes red first; element 1 of the product is Y, the
    // luminance.
    return Matrix3MulVec3(toXYZ, {double(pixel[2]), double(pixel[1]), double(pixel[0])})[1] / kMaxSample;
}

void ExposeFor(RawImageInfo& info, ParamRecord& record, const Vec3& mean) {
    const RawContext& context = *info.context;
    // The trial exposures go to a work copy, so the record changes only once, when the search is
    // over.
    ParamRecord trial = MakeWorkCopy(record);
    trial.Raise(kScaleDirty);
    AllocateToneTables(trial);
    float low = -kWidestExposure, high = kWidestExposure;
    // Halves the range, which relies on luminance rising with exposure. From 8 EV it takes 11
    // rounds to reach 8 / 2048, about 0.004. A region too dark for middle gray ends just under +4.
    while (high - low > kExposureStep) {
        const float middle = (low + high) / 2;
        SetManualExposure(trial, middle);
        (ExposedLuminance(context, trial, mean) < kMiddleGray ? low : high) = middle;
    }
    Require(SetManualExposure(record, (low + high) / 2));
}

int32_t SetFromRegion(RawImageInfo* given, Rect rect, void (*set)(RawImageInfo&, ParamRecord&, const Vec3&)) {
    return RunExport(given, GetCurrentRecord(given), [&](RawImageInfo& info, ParamRecord& record) {
        Vec3 mean;
        // A rectangle that is refused throws here, before the setter has changed anything.
        MeanOfRegion(info, record, rect, mean);
        set(info, record, mean);
    });
}

} // namespace

int32_t ispRegionWhiteBalance(RawImageInfo* info, int32_t left, int32_t right, int32_t top, int32_t bottom) {
    return SetFromRegion(info, {left, right, top, bottom}, BalanceOn);
}

int32_t ispRegionExposure(RawImageInfo* info, int32_t left, int32_t right, int32_t top, int32_t bottom) {
    return SetFromRegion(info, {left, right, top, bottom}, ExposeFor);
}
