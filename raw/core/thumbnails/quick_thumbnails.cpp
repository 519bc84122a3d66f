/*
 * Renders thumbnails with the camera's default values instead of the user's. Each entry point runs
 * inside WithCameraValues, which resets the parameters before its lambda works on the record. The
 * preview thumbnail goes through the preview pipeline. The two faster ones average the raw samples
 * straight into a small preview, balance it, and apply an exposure curve where the decoder allows.
 * The paths meet in EncodeAndWrite, which takes its picture from the record's previewPlanes, so
 * these must be set up first.
 */
#include "raw/core/thumbnails/quick_thumbnails.h"

#include "raw/core/context/tone_tables.h"
#include "raw/core/output/writers.h"
#include "raw/core/parameters/regions.h"
#include "raw/core/parameters/tone.h"
#include "raw/core/pipeline/pipelines.h"
#include "raw/core/pipeline/stages.h"
#include "raw/core/pipeline/work_image.h"
#include "raw/core/rendering/color_scale.h"
#include "raw/core/rendering/work_space.h"
#include "raw/core/sensor/sensor_grid.h"
#include "raw/core/tone/channel_maps.h"
#include "raw/core/tone/exposure.h"
#include "raw/raw.h"
#include "raw/stages/pixels.h"

namespace raw {
namespace {

constexpr int32_t kLargeThumbnailWidth = 640;
// The side of the smallest square of mosaic samples that is averaged as a unit.
constexpr int32_t kCellSide = 2;

// The samples are checked before the defaults are set, so a missing picture leaves the parameters
// alone. The defaults can turn a four-colour mosaic into three samples a pixel, so `render` must
// read the sample layout itself and not rely on an earlier value.
template <typename Render>
void WithCameraValues(RawImageInfo& info, Render render) {
    ParamRecord& record = info.context->Current();
    if (!info.context->rawSamples)
        throw CodedError(kIspBadArgument);
    Require(ispSetParamDefault(&info));
    record.previewMode = true;
    // These come after the defaults, so that the zeros are what `render` sees.
    SetManualContrast(record, 0);
    SetManualBrightness(record, 0);
    SetManualShadows(record, 0);
    SetManualExposure(record, 0);
    render(record);
}

// Converts the preview in place, so the picture it held before is gone afterwards.
void EncodeAndWrite(RawImageInfo& info, ParamRecord& record) {
    const PixelBlock image = record.previewPlanes.image;
    ColorSpaceStage(*info.context, record, image);
    WriteThumbnail8(info, record, image);
}

void DevelopQuickly(RawImageInfo& info, ParamRecord& record) {
    BalanceThumbnailPreview(*info.context, record);
    // A picture that is rendered already gets no tone curve in its full development either.
    if (info.context->decoder.colorimetricReference == 0)
        ApplyExposureMap(info.context->contextToneCurve.data(), record.previewPlanes.image);
    EncodeAndWrite(info, record);
}

// The size with square pixels: 3000 x 4000 at a horizontal aspect of 2 becomes 6000 x 4000.
Size StretchedSize(const RawContext& context) {
    return {context.visibleWidth * context.pixelAspectX, context.visibleHeight * context.pixelAspectY};
}

void BinAndDevelop(RawImageInfo& info, ParamRecord& record) {
    RawContext& context = *info.context;
    const Size size = StretchedSize(context);
    // Each level halves the picture, so the result is a power of two smaller than the stretched
    // size and has no fixed width.
    const int32_t shift = ShrinkLevelFor(std::max(size.width, size.height), kScaledSide);
    // Has to come before the binning, which writes into the preview planes set up here.
    NewThumbnailPreview(context, record, Reduced(size, shift));
    CfaBinDownscale(context, record.previewPlanes.image, shift);
    DevelopQuickly(info, record);
}

} // namespace

void RenderPreviewThumbnail(RawImageInfo& info) {
    return WithCameraValues(info, [&](ParamRecord& record) {
        RawContext& context = *info.context;
        RunPreviewPipeline(info, record);
        // Runs after the pipeline and before the colours are scaled, as the steps below take the
        // matrix, clip levels and curve from the record.
        BuildDevelopTables(context, record);
        const HostPlanes& planes = record.previewPlanes;
        ScaleColors(planes.source, planes.image, record.scaleMatrix, record.clipLevels);
        // The large picture is let go as soon as its colours are scaled; the remaining steps work
        // on the record's planes.
        ReleaseFullImage(context);
        Expose(planes.image, planes.source, ExposureTablesOf(context, record));
        ApplyTable(record.workingCurve.data(), planes.image);
        return EncodeAndWrite(info, record);
    });
}

void RenderQuickThumbnail(RawImageInfo& info) {
    return WithCameraValues(info, [&](ParamRecord& record) { return BinAndDevelop(info, record); });
}

void RenderThumbnail640(RawImageInfo& info) {
    return WithCameraValues(info, [&](ParamRecord& record) {
        RawContext& context = *info.context;
        // A stretched picture of 6000 x 4000 gives a scale of 9.375 and a height of 426.67, cut to
        // 426. The lower bound of 1 keeps a very flat picture from having no rows.
        const double scale = static_cast<double>(StretchedSize(context).width) / kLargeThumbnailWidth;
        const Size size = {kLargeThumbnailWidth,
                           Truncated(StretchedSize(context).height / scale, 1, INT32_MAX)};
        // Area averaging needs a mosaic and blocks of at least one 2 x 2 cell. The other way also
        // takes three-sample pictures, but its result need not be 640 wide.
        if (context.sampleLayout == kThreeSamples || scale < kCellSide)
            return BinAndDevelop(info, record);
        NewThumbnailPreview(context, record, size);
        // The blocks may not fit the visible area. BinAndDevelop then sets up a new preview of its
        // own size in place of this one.
        if (!CfaAreaDownscale(context, record.previewPlanes.image, scale))
            return BinAndDevelop(info, record);
        return DevelopQuickly(info, record);
    });
}

void CfaBinDownscale(const RawContext& context, PixelBlock out, int32_t shift) {
    const bool mosaic = context.sampleLayout != kThreeSamples;
    // The samples along one side for an output pixel. A mosaic needs at least the cell that they lie in.
    const auto span = [&](int32_t place, int32_t aspect, int32_t visible) {
        const int32_t unit = mosaic ? kCellSide : 1;
        // At shift 3 and an aspect of 1, place 5 covers samples 40 to 47; an aspect of 2 makes it
        // 20 to 23. At shift 0 a mosaic still takes two samples, so places 4 and 5 share the cell
        // at 4. The visible side must hold at least one unit.
        const int32_t length = std::clamp((1 << shift) / aspect, unit, visible / unit * unit);
        // Rounds the start down to a whole cell, then pulls the last span back inside the visible
        // area.
        const int32_t first = std::min((place << shift) / aspect / unit * unit, visible - length);
        return std::pair(first, first + length);
    };
    RunKernel(out.size, [&](int32_t x, int32_t y) {
        const auto [left, right] = span(x, context.pixelAspectX, context.visibleWidth);
        const auto [top, bottom] = span(y, context.pixelAspectY, context.visibleHeight);
        uint64_t sums[4] = {}, counts[4] = {}; // a pattern word can name a fourth colour
        for (int32_t row = context.topMargin + top; row < context.topMargin + bottom; ++row)
            for (int32_t column = context.leftMargin + left; column < context.leftMargin + right; ++column) {
                const size_t index = size_t(row) * context.rawWidth + column;
                for (int32_t c = 0; c < (mosaic ? 1 : kSamplesPerPixel); ++c) {
                    // The pattern is asked at absolute positions, margins included, so an odd
                    // margin does not swap colours.
                    const int32_t color = mosaic ? FilterColor(context.filterPattern, row, column) : c;
                    sums[color] += context.rawSamples[mosaic ? index : index * kSamplesPerPixel + c];
                    ++counts[color];
                }
            }
        uint16_t* pixel = out.samples + (size_t(y) * out.size.width + x) * kSamplesPerPixel;
        // A colour without samples in the span becomes 0 instead of dividing by zero.
        for (int c = 0; c < kSamplesPerPixel; ++c)
            pixel[c] = static_cast<uint16_t>(sums[c] / std::max<uint64_t>(counts[c], 1));
    });
}

// Gives the record an empty preview of this size. The picture must still be written into
// previewPlanes.image before BalanceThumbnailPreview reads it.
void NewThumbnailPreview(RawContext& context, ParamRecord& record, Size size) {
    const size_t samples = PixelCount(size) * kSamplesPerPixel;
    BuildContextToneTables(context);
    // Room for two pictures of this size. A failure throws before the record is pointed at the new
    // buffer.
    if (!record.previewBuffer.Allocate(2 * samples))
        throw std::bad_alloc();
    record.imageReady = false;
    record.previewMode = true;
    ShowPreview(record, record.previewBuffer.data(), size);
}

// Works in place on the small picture. The order matters: the gains are computed before they are
// applied, and BuildColorScale precedes the step that uses the record's matrix and clip levels. A
// second call would balance the picture twice.
void BalanceThumbnailPreview(RawContext& context, ParamRecord& record) {
    const PixelBlock image = record.previewPlanes.image;
    ComputeWbGains(context);
    ApplyWbGains(context, image);
    BuildColorScale(context, record);
    ScaleColors(image, image, record.scaleMatrix, record.clipLevels);
}

} // namespace raw
