// The thumbnail that follows every change of a parameter. It keeps its reduced source, and runs every stage
// but those of the detail group on every call.
#include "raw/core/context/restoring.h"
#include "raw/core/output/finishing.h"
#include "raw/core/output/writers.h"
#include "raw/core/parameters/regions.h"
#include "raw/core/pipeline/demosaic_step.h"
#include "raw/core/pipeline/downscale.h"
#include "raw/core/pipeline/pipelines.h"
#include "raw/core/pipeline/stages.h"
#include "raw/core/pipeline/work_image.h"
#include "raw/core/retouch/red_eyes.h"
#include "raw/gpu/planes.h"
#include "raw/raw.h"

using namespace raw;

namespace {

constexpr int32_t kInWorkingSpace = 1;
constexpr float kStopsAboveGray = 4;

struct Request {
    Size size;
    uint32_t* lumaHistogram;
    uint32_t* inputHistogram;
    uint32_t outputFlag; // kThumbDirty, or none
};

bool ShowsWholePicture(const RawContext& context, Rect region) {
    return region.left <= context.canvasMarginX &&
           region.right >= context.canvasMarginX + context.orientedWidth &&
           region.top <= context.canvasMarginY &&
           region.bottom >= context.canvasMarginY + context.orientedHeight;
}

int32_t RefreshThumbRegion(RawImageInfo& info, const ParamRecord& record, Request request) {
    ParamRecord copy = MakeRectangleCopy(record);
    if (const int32_t status = SetRectRegion(info, copy, record.thumbRegion, &request.size))
        return status;
    copy.histogramAfter = request.lumaHistogram;
    copy.histogramBefore = request.inputHistogram;
    copy.showCrop = true;
    copy.Raise(request.outputFlag);
    return RunConvertPipeline(info, copy);
}

int32_t ReduceForRefresh(RawImageInfo& info, ParamRecord& record, int32_t level, Size size) {
    const RawContext& context = *info.context;
    if (!context.hostImageMode)
        if (const int32_t status = FinishImageUnder(info, record.recordAbort, OrientedSize(context).Whole()))
            return status;
    const size_t samples = PixelCount(size) * kSamplesPerPixel;
    Buffer<uint16_t> pair;
    if (!pair.Allocate(2 * samples))
        return kIspOutOfMemory;
    if (const int32_t status = BoxDownscaleHost(context, 0, 0, level, {pair.data() + samples, size}))
        return status;
    record.thumbBuffer = std::move(pair);
    record.thumbShift = level;
    record.thumbFillPlane.Release();
    return kIspOk;
}

// Makes the picture at that level the record's preview.
int32_t PrepareRefreshImage(RawImageInfo& info, ParamRecord& record, int32_t level) {
    if (level >= record.previewShift)
        return CopyScaledToRecord(*info.context, record);
    const Size size = Reduced(OrientedSize(*info.context), level);
    if (!record.thumbBuffer || record.thumbShift != level)
        if (const int32_t status = ReduceForRefresh(info, record, level, size))
            return status;
    ShowPreview(record, record.thumbBuffer.data(), size);
    record.previewImageShift = level;
    return ShowGainPlane(*info.context, record, record.thumbFillPlane);
}

int32_t DevelopPreview(RawImageInfo& info, ParamRecord& record, Request request) {
    RawContext& context = *info.context;
    BuildDevelopTables(context, record);
    if (const int32_t status = BuildFinishTables(context, record))
        return status;
    ColorAndFillLightStages(context, record);
    if (const int32_t status = InputHistogramStage(context, record, request.inputHistogram))
        return status;
    ClipRampStage(context, record);
    if (const int32_t status = StyleAndExposureStages(info, record))
        return status;
    if (const int32_t status = RetouchAndLensStages(info, record))
        return status;
    if (const int32_t status = FinishStages(context, record, request.lumaHistogram))
        return status;

    record.Raise(request.outputFlag);
    const OnLeaving endOutput([&] { record.Clear(kThumbDirty); });
    if (const int32_t status = WriteThumbnail8(info, record, record.previewPlanes.finished))
        return status;
    return FinishViewOutput(info, record);
}

int32_t RunRefreshThumbPipeline(RawImageInfo& info, ParamRecord& record, Request request) {
    if (const int32_t status = PrepareDevelopment(info, record))
        return status;
    if (!ShowsWholePicture(*info.context, record.thumbRegion))
        return RefreshThumbRegion(info, record, request);

    const Restoring previewMode(record.previewMode, true);
    const Restoring runsToItsEnd(record.recordAbort, {});
    const int32_t level = std::max(ShrinkLevelFor(info.width, request.size.width),
                                   ShrinkLevelFor(info.height, request.size.height));
    if (const int32_t status = PrepareRefreshImage(info, record, level))
        return status;
    const Restoring leavesDevice(record.previewOnDevice, false), endsHostPass(record.imageOnHost, false);
    if (info.context->useGpu)
        if (const int32_t status = GpuCopyImageToRecord(*info.context, record))
            return status;
    return DevelopPreview(info, record, request);
}

int32_t Refresh(RawImageInfo* info, uint32_t* lumaHistogram, uint8_t** picture, int32_t* width,
                int32_t* height, uint32_t* inputHistogram, int32_t mode) {
    if (!picture || !width || !height)
        return kIspBadArgument;
    const Request request = {
        {*width, *height}, lumaHistogram, inputHistogram, mode == kInWorkingSpace ? kThumbDirty : 0u};
    const int32_t status =
        RunExport(info, GetCurrentRecord(info), [&](RawImageInfo& opened, ParamRecord& record) {
            return RunRefreshThumbPipeline(opened, record, request);
        });
    if (status == kIspOk) {
        *picture = info->thumbnail;
        *width = info->thumbnailWidth;
        *height = info->thumbnailHeight;
    }
    return status;
}

} // namespace

int32_t ispGetRefreshThumbImage(RawImageInfo* info, uint32_t* lumaHistogram, uint8_t** picture,
                                int32_t* width, int32_t* height) {
    return Refresh(info, lumaHistogram, picture, width, height, nullptr, 0);
}

int32_t ispGetRefreshThumbImageW(RawImageInfo* info, uint32_t* lumaHistogram, uint8_t** picture,
                                 int32_t* width, int32_t* height) {
    return Refresh(info, lumaHistogram, picture, width, height, nullptr, kInWorkingSpace);
}

int32_t ispGetRefreshThumbImage2(RawImageInfo* info, uint32_t* lumaHistogram, uint8_t** picture,
                                 int32_t* width, int32_t* height, uint32_t* inputHistogram, int32_t mode,
                                 float* low, float* high) {
    if (!ContextOf(info) || !low || !high)
        return kIspBadArgument;
    *low = kStopsAboveGray - static_cast<float>(info->context->sampleBits);
    *high = kStopsAboveGray;
    return Refresh(info, lumaHistogram, picture, width, height, inputHistogram, mode);
}
