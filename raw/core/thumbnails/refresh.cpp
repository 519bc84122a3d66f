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

// The mode for which a refresh raises kThumbDirty while its output is written; any other mode
// raises nothing.
constexpr int32_t kInWorkingSpace = 1;
// Upper end of the range that ispGetRefreshThumbImage2 reports. The range is sampleBits long, so
// 14 bits give -10 to 4.
constexpr float kStopsAboveGray = 4;

struct Request {
    Size size;
    uint32_t* lumaHistogram;
    uint32_t* inputHistogram;
    uint32_t outputFlag; // kThumbDirty, or none
};

// The region is in canvas coordinates, where the picture starts at the margins. One that reaches
// beyond the picture still counts as whole.
bool ShowsWholePicture(const RawContext& context, Rect region) {
    return region.left <= context.canvasMarginX &&
           region.right >= context.canvasMarginX + context.orientedWidth &&
           region.top <= context.canvasMarginY &&
           region.bottom >= context.canvasMarginY + context.orientedHeight;
}

// A partial region goes through the convert pipeline on a copy of the record, so the region,
// histogram pointers and flag set here never reach the record itself. The request is passed by
// value, so SetRectRegion may also change its size freely.
void RefreshThumbRegion(RawImageInfo& info, const ParamRecord& record, Request request) {
    ParamRecord copy = MakeRectangleCopy(record);
    SetRectRegion(info, copy, record.thumbRegion, &request.size);
    copy.histogramAfter = request.lumaHistogram;
    copy.histogramBefore = request.inputHistogram;
    copy.showCrop = true;
    copy.Raise(request.outputFlag);
    RunConvertPipeline(info, copy);
}

// Fills the record's cached reduction. The buffer holds two pictures of the same size in one
// block, and the reduced samples go into the second half.
void ReduceForRefresh(RawImageInfo& info, ParamRecord& record, int32_t level, Size size) {
    const RawContext& context = *info.context;
    if (!context.hostImageMode)
        FinishImageUnder(info, record.recordAbort, OrientedSize(context).Whole());
    const size_t samples = PixelCount(size) * kSamplesPerPixel;
    Buffer<uint16_t> pair;
    if (!pair.Allocate(2 * samples))
        throw std::bad_alloc();
    BoxDownscaleHost(context, 0, 0, level, {pair.data() + samples, size});
    // The record changes only after the reduction has succeeded, so a throw above leaves the old
    // buffer and its thumbShift in step. The fill plane kept beside the old reduction is dropped
    // with it.
    record.thumbBuffer = std::move(pair);
    record.thumbShift = level;
    record.thumbFillPlane.Release();
}

// Makes the picture at that level the record's preview.
void PrepareRefreshImage(RawImageInfo& info, ParamRecord& record, int32_t level) {
    // A level at least as coarse as the record's previewShift is served by CopyScaledToRecord, and
    // the cached reduction is not consulted.
    if (level >= record.previewShift)
        return CopyScaledToRecord(*info.context, record);
    const Size size = Reduced(OrientedSize(*info.context), level);
    // The level is the whole key of the cache: for one picture the size follows from it. Changing
    // only parameters therefore costs no new reduction.
    if (!record.thumbBuffer || record.thumbShift != level)
        ReduceForRefresh(info, record, level, size);
    ShowPreview(record, record.thumbBuffer.data(), size);
    record.previewImageShift = level;
    ShowGainPlane(*info.context, record, record.thumbFillPlane);
}

// Runs the stages on the prepared preview in their fixed order. The input histogram is taken after
// colour and fill light but before the clip ramp, the luma histogram in the finishing stages, so
// moving a call changes what the host is shown.
void DevelopPreview(RawImageInfo& info, ParamRecord& record, Request request) {
    RawContext& context = *info.context;
    BuildDevelopTables(context, record);
    BuildFinishTables(context, record);
    ColorAndFillLightStages(context, record);
    InputHistogramStage(context, record, request.inputHistogram);
    ClipRampStage(context, record);
    StyleAndExposureStages(info, record);
    RetouchAndLensStages(info, record);
    FinishStages(context, record, request.lumaHistogram);

    record.Raise(request.outputFlag);
    // The flag is raised on the host's own record here, so it must come off even when writing
    // throws. It stays up until FinishViewOutput is done.
    const OnLeaving endOutput([&] { record.Clear(kThumbDirty); });
    WriteThumbnail8(info, record, record.previewPlanes.finished);
    FinishViewOutput(info, record);
}

void RunRefreshThumbPipeline(RawImageInfo& info, ParamRecord& record, Request request) {
    PrepareDevelopment(info, record);
    if (!ShowsWholePicture(*info.context, record.thumbRegion))
        return RefreshThumbRegion(info, record, request);

    // These hold until the function returns or throws. With recordAbort empty, the refresh cannot
    // be stopped halfway through the record's own abort.
    const Restoring previewMode(record.previewMode, true);
    const Restoring runsToItsEnd(record.recordAbort, {});
    // The coarser of the two levels wins. For an 800 by 400 picture, a request of 390 by 190 is
    // answered with 400 by 200.
    const int32_t level = std::max(ShrinkLevelFor(info.width, request.size.width),
                                   ShrinkLevelFor(info.height, request.size.height));
    PrepareRefreshImage(info, record, level);
    const Restoring leavesDevice(record.previewOnDevice, false), endsHostPass(record.imageOnHost, false);
    if (info.context->useGpu)
        GpuCopyImageToRecord(*info.context, record);
    DevelopPreview(info, record, request);
}

// Width and height are read as the wanted size and then overwritten with the real one. All three
// outputs are written only on success, and the picture is the info's own thumbnail, not a copy.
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
    // The context is checked here because sampleBits is read from it before Refresh runs. The
    // range is therefore set even if the refresh then fails.
    if (!ContextOf(info) || !low || !high)
        return kIspBadArgument;
    *low = kStopsAboveGray - static_cast<float>(info->context->sampleBits);
    *high = kStopsAboveGray;
    return Refresh(info, lumaHistogram, picture, width, height, inputHistogram, mode);
}
