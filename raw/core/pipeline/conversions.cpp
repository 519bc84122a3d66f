// A record's whole result, in 8 or 16 bits, and rectangles of it. What is large or has to be scaled is
// developed in tiles, so that the planes stay small.
#include "raw/core/context/restoring.h"
#include "raw/core/output/exposure_warning.h"
#include "raw/core/output/finishing.h"
#include "raw/core/output/tiff_image.h"
#include "raw/core/output/writers.h"
#include "raw/core/parameters/regions.h"
#include "raw/core/pipeline/demosaic_step.h"
#include "raw/core/pipeline/pipelines.h"
#include "raw/core/pipeline/work_image.h"
#include "raw/core/retouch/red_eyes.h"
#include "raw/gpu/planes.h"
#include "raw/raw.h"
#include "raw/stages/geometry.h"

namespace raw {
namespace {

constexpr int32_t kTileSide = 512;
// 1572864, as in 1536 by 1024. A plain picture of just this size already goes in tiles.
constexpr size_t kSmallestTiledRegion = 0x180000;     // pixels
// 268435455 pixels of up to 8 bytes make 2147483640 bytes, which int32_t still holds.
constexpr int32_t kLongestOutputSide = INT32_MAX / 8; // its rows' bytes are told in 32 bits

// What the tiles cover, and the size that this gets.
struct TiledJob {
    Rect area;
    Size size;
    bool isWhole; // no crop and no size are asked for
    bool isPlain; // nor a flip or a turn

    // Starts from the record's crop and size. If these ask for the picture as it is, the view's
    // region may take their place, and then nothing is left to scale.
    TiledJob(const RawImageInfo& info, const RecordValues& record) : size(record.resize) {
        const RawContext& context = *info.context;
        const Rect frame = ViewFrame(info).Whole(), whole = OrientedSize(context).Whole();
        const Rect onCanvas = whole.Moved(context.canvasMarginX, context.canvasMarginY);
        area = record.crop.Within(frame);
        const bool isPicture = area == onCanvas && !(switches.rotationExt && IsSet(record.rotation));
        // For a picture of 4000 by 3000 the crop must cover all of it and the size must be 4000 by
        // 3000. With a size of 2000 by 1500 the crop stays the area, to be scaled afterwards.
        isWhole = (isPicture || area == whole) && SizeOf(whole) == size;
        isPlain = isWhole && context.flipMode == kIspFlipNone && context.outputRotation == 0;
        // 16 bits have no view, but on the canvas the region tells what is wanted.
        if (isWhole && (switches.rotationExt || !record.regionFromConvert)) {
            area = record.region.Within(isPicture ? onCanvas : frame);
            size = SizeOf(area);
        }
    }

    bool IsSound() const {
        // A crop that leaves nothing of the frame fails here, before memory is reserved.
        return !area.IsEmpty() && !size.Whole().IsEmpty() &&
               std::max(size.width, size.height) <= kLongestOutputSide;
    }
};

// Tiles are regions at full size. Afterwards the record has its own view again, but not that view's planes.
void DevelopTiles(RawImageInfo& info, ParamRecord& record, Rect area) {
    const Restoring region(record.region);
    const Restoring partial(record.regionPartial, true);
    // Runs on an exception too. The planes then hold the last tile, so the next run must not take
    // them for the view's.
    const OnLeaving forgetPlanes([&] {
        record.Raise(kSourceDirty | kGroupsDirty);
        record.solvedPatches.clear();
    });
    record.convertRunning = true;

    const Size grid = BlockGrid(SizeOf(area), kTileSide);
    const int32_t count = grid.width * grid.height;
    for (int32_t tile = 0; tile < count; ++tile) {
        // With 3 tiles to a row over an area of 1100 by 700 at 0, 0, tile 5 starts at left 1024
        // and top 512. The area's edges cut it to 76 by 188 pixels.
        const int32_t left = area.left + tile % grid.width * kTileSide,
                      top = area.top + tile / grid.width * kTileSide;
        record.region = {left, std::min(left + kTileSide, area.right), top,
                         std::min(top + kTileSide, area.bottom)};
        record.Raise(kSourceDirty);
        RunFullPipeline(info, record);
        record.recordProgress.Report(tile + 1, count);
        if (record.recordAbort.WantsStop())
            throw CodedError(kIspAborted);
    }
}

// Into the reserved output, which gets the tiles that are done on every way out.
void GatherTiles(RawImageInfo& info, ParamRecord& record, Rect area) {
    if (info.context->useGpu && DeviceCanWrite8(record))
        GpuAllocOutputBuffer(record);
    const OnLeaving fetch([&] { GpuDownloadOutput(record); });
    DevelopTiles(info, record, area);
}

void ConvertInTiles(RawImageInfo& info, ParamRecord& record, const TiledJob& job) {
    // Comes first, so that an unsound job leaves the earlier result as it was.
    if (!job.IsSound())
        throw CodedError(kIspBadArgument);
    record.Raise(kFinishDirty); // the view's result is about to be lost
    // The tiles are put together at full size here; job.size matters only to FinishTiledOutput at
    // the end.
    ReserveResult(info, record, SizeOf(job.area), job.area.left, job.area.top);
    ResetWarningMap(info, SizeOf(job.area));
    GatherTiles(info, record, job.area);
    // Only a whole job has taken its area from the view's region, which may have been widened for
    // red eyes. The part told is then the region saved before that.
    const bool widened = job.isWhole && record.regionWidened;
    record.outputPart = {widened ? record.redEyeSavedRegion : job.area, info.context->outputRotation,
                         info.context->flipMode};
    FinishTiledOutput(info, record, job.size, widened);
}

// Of the frame, by a result that was written in one run.
Rect ShownArea(const RawImageInfo& info, const RecordValues& record) {
    if (record.regionWidened)
        return record.redEyeSavedRegion;
    if (record.regionPartial)
        return record.planeRects[0];
    const Size frame = ViewFrame(info);
    // An output of the frame's own halved size shows all of it. Otherwise planeRects[0] is taken
    // as lying on the picture, and the margins move it onto the canvas.
    return record.output == Reduced(frame, record.viewShift)
               ? frame.Whole()
               : record.planeRects[0].Moved(info.context->canvasMarginX, info.context->canvasMarginY);
}

void ConvertDirectly(RawImageInfo& info, ParamRecord& record) {
    record.convertRunning = false;
    if (!record.outputImage)
        record.Raise(kFinishDirty);
    SetConvertRegion(info, record, record.region);
    // A small picture is to get what the tiles of a large one get. Only the whole canvas is turned last.
    const bool isLast =
        switches.rotationExt && (!IsSet(record.rotation) || record.region == ViewFrame(info).Whole());
    // At full size the record counts as partial for this run, as it does for tiles, unless the
    // turn comes last. A record that is partial already stays so.
    const Restoring partial(record.regionPartial, record.regionPartial || (record.viewShift == 0 && !isLast));
    RunFullPipeline(info, record);
    // ShownArea reads regionPartial, so it has to be called while the value above is in force.
    record.outputPart = {ShownArea(info, record), 0, info.context->flipMode};
    if (record.regionWidened)
        CropOutputToRegion(info, record);
}

// Halved views and rectangles never go in tiles. A small picture may, if it is to be cropped,
// scaled, flipped or turned, as it is then not plain.
bool IsDirect(const RawImageInfo& info, const RecordValues& record, const TiledJob& job) {
    const bool isCanvas = switches.rotationExt && job.isWhole && job.size == ViewFrame(info) &&
                          info.context->outputRotation == 0;
    return record.convertActive || record.viewShift != 0 || isCanvas ||
           (job.isPlain && PixelCount(job.size) < kSmallestTiledRegion);
}

// What a rectangle is made with: kWorkingSpace raises kThumbDirty before the run, and
// kDefaultValues runs with noise values of 0, the full linear range and empty picture styles.
enum class RectangleKind { kOutputSpace, kWorkingSpace, kDefaultValues };

void DevelopRectangle(RawImageInfo& info, const ParamRecord& record, Rect rect, RectangleKind kind) {
    ParamRecord copy = MakeRectangleCopy(record);
    const Rect inFrame = rect.Within(ViewFrame(info).Whole());
    Size size = inFrame.IsEmpty() ? Size{} : SizeOf(inFrame);
    SetRectRegion(info, copy, inFrame.IsEmpty() ? rect : inFrame, &size);
    copy.viewShift = 0;
    if (kind == RectangleKind::kWorkingSpace)
        copy.Raise(kThumbDirty);
    if (kind != RectangleKind::kDefaultValues)
        return RunConvertPipeline(info, copy);

    copy.noiseLuminance = copy.noiseChroma = copy.noiseThird = 0;
    copy.linearLow = 0;
    copy.linearHigh = kMaxLevel;
    // These lie in the context and not in the copy, so they have to be put back.
    const Restoring luminance(info.context->modeNoiseLuminance, 0), chroma(info.context->modeNoiseChroma, 0),
        third(info.context->modeNoiseThird, 0);
    const Restoring styles(copy.edits->pictureStyles, {});
    RunConvertPipeline(info, copy);
}

int32_t ConvertRectangle(RawImageInfo* given, uint8_t* destination, int32_t rowBytes, Rect rect,
                         RectangleKind kind) {
    if (!destination || rowBytes <= 0)
        return kIspBadArgument;
    return RunExport(given, GetCurrentRecord(given), [&](RawImageInfo& info, ParamRecord& record) {
        // Has to wait until the rows are copied, since `picture` points to the thumbnail; it also
        // runs if developing fails.
        const OnLeaving release([&] {
            if (kind == RectangleKind::kDefaultValues)
                KeepThumbnail(info, {});
        });
        DevelopRectangle(info, record, rect, kind);
        const Picture8 picture = {info.thumbnail, {info.thumbnailWidth, info.thumbnailHeight}};
        // In 64 bits, as bottom - top can leave the range of int32_t. With top 100, bottom 300 and
        // a picture of 150 rows, 150 are copied. The destination needs room for at most rowBytes
        // times (bottom - top) bytes.
        const int64_t rows = std::min<int64_t>(picture.size.height, int64_t{rect.bottom} - rect.top);
        for (int32_t row = 0; row < rows; ++row)
            std::copy_n(picture.StoredRow(row), std::min<size_t>(picture.Stride(), rowBytes),
                        destination + size_t(row) * rowBytes);
    });
}

void TellGeometry(Size size, size_t rowBytes, int32_t* width, int32_t* height, int32_t* stride) {
    if (width)
        *width = size.width;
    if (height)
        *height = size.height;
    if (stride)
        *stride = static_cast<int32_t>(rowBytes);
}

} // namespace

ParamRecord MakeRectangleCopy(const ParamRecord& record) {
    ParamRecord copy = MakeWorkCopy(record);
    copy.isTemporary = record.isTemporary;
    // Makes IsDirect choose the direct way, whatever the size.
    copy.convertActive = true;
    copy.regionWidened = false;
    return copy;
}

void RunConvertPipeline(RawImageInfo& info, ParamRecord& record) {
    // TiledJob reads regionFromConvert, so it must be cleared before the job is made.
    record.previewMode = record.regionFromConvert = false;
    EnsureImageReady(info, record);
    // A halved or partial view goes on without this step.
    if (record.viewShift == 0 && !record.regionPartial)
        RunDemosaicStep(info, record.recordAbort);
    PrepareDevelopment(info, record);
    if (record.recordAbort.WantsStop())
        throw CodedError(kIspAborted);
    const TiledJob job(info, record);
    IsDirect(info, record, job) ? ConvertDirectly(info, record) : ConvertInTiles(info, record, job);
}

void RunTiffPipeline(RawImageInfo& info, ParamRecord& record) {
    record.previewMode = false;
    EnsureImageReady(info, record);
    // Without switches.rotationExt this keeps the view's region out of TiledJob, so the crop
    // decides what is made.
    const Restoring toTiff(record.regionFromConvert, true);
    const TiledJob job(info, record);
    if (!job.IsSound())
        throw CodedError(kIspBadArgument);
    RunDemosaicStep(info, record.recordAbort);
    PrepareDevelopment(info, record);

    // For the rest of the run the crop is the area in work and the view is not halved; both values
    // come back at the end.
    const Restoring crop(record.crop, job.area);
    const Restoring shift(record.viewShift, 0);
    NewTiffImage(info, record, SizeOf(job.area));
    DevelopTiles(info, record, job.area);
    ApplyRedEyeToTiff(info, record);
    if (switches.rotationExt && !record.isTemporary)
        PaintTiffBackground(*info.context, record);
    // Red eyes and background are done by now, at full size. Scaling comes after them and the flip
    // last.
    ResizeTiffImage(info, record, job.size);
    FlipImage16(record, info.context->flipMode);
    record.tiffPart = {job.area, 0, info.context->flipMode};
}

} // namespace raw

using namespace raw;

int32_t ispConvertImageByParam(RawImageInfo* info, int32_t index, uint8_t** picture, int32_t* width,
                               int32_t* height, int32_t* stride) {
    ParamRecord* record = GetParamRecord(info, index);
    const int32_t status = RunExport(info, record, RunConvertPipeline);
    // Told whatever the status, so after an abort the host still gets what is there. The record
    // keeps the image; the host only gets a pointer to it. Without `picture` the width, height and
    // stride are not told either.
    if (record && picture) {
        *picture = record->outputImage.data();
        info->outputBytes = record->outputBytes;
        TellGeometry(record->output, PaddedRowBytes(record->output.width), width, height, stride);
    }
    return status;
}

int32_t ispConvertImage(RawImageInfo* info) {
    // The test keeps the address of the field from being taken through a null `info`.
    return ispConvertImageByParam(info, 0, info ? &info->outputImage : nullptr, nullptr, nullptr, nullptr);
}

int32_t ispConvertRectImage(RawImageInfo* info, uint8_t* destination, int32_t rowBytes, int32_t left,
                            int32_t right, int32_t top, int32_t bottom) {
    return ConvertRectangle(info, destination, rowBytes, {left, right, top, bottom},
                            RectangleKind::kOutputSpace);
}

int32_t ispConvertRectImageW(RawImageInfo* info, uint8_t* destination, int32_t rowBytes, int32_t left,
                             int32_t right, int32_t top, int32_t bottom) {
    return ConvertRectangle(info, destination, rowBytes, {left, right, top, bottom},
                            RectangleKind::kWorkingSpace);
}

int32_t ispConvertRectImageDefaultParam(RawImageInfo* info, uint8_t* destination, int32_t rowBytes,
                                        int32_t left, int32_t right, int32_t top, int32_t bottom) {
    return ConvertRectangle(info, destination, rowBytes, {left, right, top, bottom},
                            RectangleKind::kDefaultValues);
}

int32_t ispGetTiffImageByParam(RawImageInfo* info, int32_t index, uint16_t** picture, int32_t* width,
                               int32_t* height, int32_t* stride) {
    ParamRecord* record = GetParamRecord(info, index);
    const int32_t status = RunExport(info, record, RunTiffPipeline);
    // As in ispConvertImageByParam, the pointer and the geometry are told on failure too.
    if (record && picture) {
        *picture = record->tiffImage;
        TellGeometry(record->tiffSize, record->tiffRowStride, width, height, stride);
    }
    return status;
}

int32_t ispGetTiffImage(RawImageInfo* info) {
    return ispGetTiffImageByParam(info, 0, info ? &info->tiffImage : nullptr, nullptr, nullptr, nullptr);
}
