#include "raw/core/pipeline/view_source.h"

#include "raw/core/detail/denoising.h"
#include "raw/core/parameters/regions.h"
#include "raw/core/pipeline/demosaic_step.h"
#include "raw/core/pipeline/downscale.h"
#include "raw/core/pipeline/host_image.h"
#include "raw/core/pipeline/work_image.h"
#include "raw/gpu/planes.h"
#include "raw/stages/lens.h"

namespace raw {
namespace {

constexpr size_t kAlignedSamples = 16 / sizeof(uint16_t);
constexpr int32_t kFilteredPlane = 2; // the rectangle that the lens stage leaves in the image

size_t Aligned(size_t samples) {
    return (samples + kAlignedSamples - 1) / kAlignedSamples * kAlignedSamples;
}

void MapRegion(const RawImageInfo& info, ParamRecord& record) {
    const RawContext& context = *info.context;
    if (!record.regionPartial)
        return record.planeRects.fill(OrientedSize(context).Whole());
    ClampRegionToImage(info, record);
    ExpandRegionForFilters(context, record);
    MapRegionBeforeRotation(context, record);
    MapRegionBeforePerspective(context, record);
    MapRegionBeforeDistortion(context, record, *record.edits);
}

// A failure leaves the record without planes.
void LayOutPlanes(const RawContext& context, ParamRecord& record) {
    for (int32_t plane = 0; plane < kPlaneCount; ++plane)
        record.planeSizes[plane] = Reduced(SizeOf(record.planeRects[plane]), record.viewShift);
    const Size source = Reduced(SizeOf(record.planeRects.back()), record.viewShift),
               developed = record.planeSizes[kFilteredPlane], result = record.planeSizes[0];
    record.viewImage = result;

    const size_t pixels = std::max(PixelCount(source), PixelCount(developed));
    const size_t large = Aligned(pixels * kSamplesPerPixel), small = YccImage::SamplesFor(developed);
    const size_t needed = 2 * (large + small) + (HasGainPlane(context) ? pixels : 0);
    record.viewPlanes = {};
    record.devicePlanes = {};
    // The next change may give a region a wider rim, and should not have to wait for memory.
    const size_t spare =
        record.regionPartial && !record.isTemporary && !record.convertActive ? needed / 2 : 0;
    if (needed > record.hostBuffer.size() && !record.hostBuffer.Allocate(needed + spare))
        throw std::bad_alloc();

    uint16_t *first = record.hostBuffer.data(), *image = first + large, *detailed = image + large,
             *finished = detailed + small, *gains = finished + small;
    record.viewPlanes = {
        {{first, source}, {image, source}, {image, developed}, {detailed, result}, {finished, result}},
        HasGainPlane(context) ? reinterpret_cast<int16_t*>(gains) : nullptr};
}

// A reduced view too is made of finished pixels, so that it is the same whatever was developed before. Only
// a host's hook is spared the pixels that such a view does not show.
void FillSourceImage(RawImageInfo& info, ParamRecord& record) {
    const RawContext& context = *info.context;
    const Rect rect = record.planeRects.back();
    const PixelBlock source = record.viewPlanes.source;
    if (record.viewShift > 0 && WaitsForHook(context)) {
        BoxDownscaleHost(context, rect.left, rect.top, record.viewShift, source);
    } else {
        FinishImageUnder(info, record.recordAbort, rect);
        CopyFromFullImage(context, rect.left, rect.top, record.viewShift, source);
    }
    if (int16_t* gains = record.viewPlanes.gains)
        DownscaleGainPlane(context, rect.left, rect.top, record.viewShift, gains, source.size);
}

// The device cuts its source out of a finished image. Pixels that wait for a hook or are to be stretched it
// takes from the host.
void FillDeviceSource(RawImageInfo& info, ParamRecord& record) {
    RawContext& context = *info.context;
    const bool stretched = record.viewShift == 0 && context.fullAspectX * context.fullAspectY > 1;
    if (!WaitsForHook(context) && !stretched) {
        FinishImageUnder(info, record.recordAbort, record.planeRects.back());
        if (context.useGpu)
            return GpuPrepareRegionImage(context, record);
    }
    FillSourceImage(info, record);
    if (context.useGpu)
        GpuUploadSourceImage(context, record);
}

void BuildPlanes(RawImageInfo& info, ParamRecord& record, bool onDevice) {
    record.Raise(kSourceDirty | kGroupsDirty);
    LayOutPlanes(*info.context, record);
    record.builtViewShift = record.viewShift;
    onDevice ? FillDeviceSource(info, record) : FillSourceImage(info, record);
}

} // namespace

void PrepareViewSource(RawImageInfo& info, ParamRecord& record) {
    if (!info.context->fullImage)
        throw CodedError(kIspBadArgument);
    // Many values decide how wide a region's rim is, so the rectangles themselves are compared.
    const auto built = record.planeRects;
    MapRegion(info, record);
    const bool upToDate = !record.IsDirty(kViewDirty | kSourceDirty) && record.planeRects == built &&
                          record.builtViewShift == record.viewShift &&
                          HasGainPlane(*info.context) == (record.viewPlanes.gains != nullptr);
    if (!upToDate)
        BuildPlanes(info, record, info.context->useGpu);
    record.Clear(kViewDirty | kSourceDirty | kRawEditDirty);
}

void SetupViewPlanes(RawImageInfo& info, ParamRecord& record) {
    record.planeRects.fill(OrientedSize(*info.context).Whole());
    BuildPlanes(info, record, false);
}

void ClampRegionToImage(const RawImageInfo& info, RecordValues& record) {
    const Size frame = ViewFrame(info);
    const int32_t shift = record.viewShift;
    const auto clamp = [shift](int32_t& from, int32_t& to, int32_t count) {
        from = std::max(from, 0);
        const int32_t length = std::max((std::min(to, count) - from) >> shift, 1);
        const int32_t first = std::max(std::min(from >> shift, (count >> shift) - length), 0);
        from = first << shift;
        to = std::min((first + length) << shift, count);
    };
    Rect& rect = record.planeRects[0] = record.region;
    clamp(rect.left, rect.right, frame.width);
    clamp(rect.top, rect.bottom, frame.height);
}

} // namespace raw
