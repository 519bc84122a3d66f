/*
 * Turns decoded sensor samples into the upright three-channel image that developments start from,
 * then derives the small scaled image and a record's preview. EnsureFullImage leads through the
 * steps in order: buffers and sizes, a white balance if the camera gave none, the turn, the
 * missing colours, the scaled image. Flags and buffers in the context tell what is done, so a call
 * after a failure does not repeat a finished turn. A record's buffers take their sizes from the
 * context, which is why EnsureImageReady prepares the context first.
 */
#include "raw/core/pipeline/work_image.h"

#include "raw/core/context/tone_tables.h"
#include "raw/core/output/exposure_warning.h"
#include "raw/core/parameters/camera_white.h"
#include "raw/core/parameters/detail.h"
#include "raw/core/parameters/regions.h"
#include "raw/core/pipeline/demosaic_step.h"
#include "raw/core/pipeline/downscale.h"
#include "raw/core/rendering/color_scale.h"
#include "raw/core/sensor/sensor_grid.h"
#include "raw/core/tone/exposure.h"
#include "raw/gpu/full_image.h"
#include "raw/gpu/planes.h"
#include "raw/stages/demosaic.h"
#include "raw/stages/fill_light.h"

namespace raw {
namespace {

constexpr int32_t kSharpDemosaicMethod = 7;

// The sensor's place for an upright one.
struct Turn {
    int32_t degrees;
    Size sensor;

    // At 90 degrees the upright top left corner is the sensor's bottom left: on a sensor of 6000
    // by 4000, (0, 0) reads row 3999, column 0.
    int32_t Row(int32_t x, int32_t y) const {
        return degrees == 90    ? sensor.height - 1 - x
               : degrees == 180 ? sensor.height - 1 - y
               : degrees == 270 ? x
                                : y;
    }
    int32_t Column(int32_t x, int32_t y) const {
        return degrees == 90    ? y
               : degrees == 180 ? sensor.width - 1 - x
               : degrees == 270 ? sensor.width - 1 - y
                                : x;
    }
    // Counts sensor sites, not samples, so a layout of three samples per site has to multiply the
    // result. The row is widened first to keep the product out of 32 bits.
    ptrdiff_t Index(int32_t x, int32_t y) const { return ptrdiff_t{Row(x, y)} * sensor.width + Column(x, y); }
    bool IsSideways() const { return degrees == 90 || degrees == 270; }
};

// Reads the filter colour under 16 upright places, two across and eight down, and packs each into
// two bits. Place 5, for instance, is x 1, y 2 and fills bits 10 and 11. The sensor's real size
// matters here, because counting from the far edge of an odd height or width shifts the pattern.
uint32_t TurnedPattern(uint32_t pattern, Turn turn) {
    constexpr int32_t kPatternPlaces = 16;
    uint32_t turned = 0;
    for (int32_t place = 0; place < kPatternPlaces; ++place) {
        const int32_t x = place % 2, y = place / 2;
        turned |= uint32_t(FilterColor(pattern, turn.Row(x, y), turn.Column(x, y))) << (2 * place);
    }
    return turned;
}

void SetUprightGeometry(RawContext& context, Turn turn) {
    const int32_t right = context.rawWidth - context.leftMargin - context.visibleWidth;
    const int32_t bottom = context.rawHeight - context.topMargin - context.visibleHeight;
    // A clockwise quarter turn brings the left margin (index 3) to the top and the bottom one
    // (index 2) to the left. The remainder takes index 4 of an unturned image back to 0. Degrees
    // must be 0, 90, 180 or 270 to stay within the array.
    const int32_t clockwise[] = {context.topMargin, right, bottom, context.leftMargin};
    context.visibleTop = clockwise[(4 - turn.degrees / 90) % 4];
    context.visibleLeft = clockwise[3 - turn.degrees / 90];

    // The inputs are the sensor's own fields, which stay unchanged, so a repeated call after an
    // abort gives the same geometry.
    const auto set = [&](int32_t& across, int32_t& down, int32_t sensorAcross, int32_t sensorDown) {
        across = turn.IsSideways() ? sensorDown : sensorAcross;
        down = turn.IsSideways() ? sensorAcross : sensorDown;
    };
    set(context.fullWidth, context.fullHeight, context.rawWidth, context.rawHeight);
    set(context.fullAspectX, context.fullAspectY, context.pixelAspectX, context.pixelAspectY);
    set(context.orientedWidth, context.orientedHeight, context.visibleWidth * context.pixelAspectX,
        context.visibleHeight * context.pixelAspectY);
    // TurnRow looks colours up by upright place, so this has to be set before a row is turned.
    context.fullFilterPattern = TurnedPattern(context.filterPattern, turn);
}

void TurnRow(const RawContext& context, Turn turn, int32_t y, uint16_t* pixel) {
    // Along an upright row the sensor index changes by a constant: 1 without a turn, -1 at 180
    // degrees, minus one sensor row at 90 and plus one at 270.
    const ptrdiff_t step = turn.Index(1, y) - turn.Index(0, y);
    ptrdiff_t from = turn.Index(0, y);
    const uint16_t* samples = context.rawSamples.data();
    if (context.sampleLayout == kThreeSamples) {
        for (int32_t x = context.fullWidth; x > 0; --x, from += step)
            pixel = std::copy_n(samples + from * kSamplesPerPixel, kSamplesPerPixel, pixel);
        return;
    }
    // A fourth colour is a second green.
    const auto channel = [&](int32_t x) {
        const int32_t color = FilterColor(context.fullFilterPattern, y, x);
        return color < kSamplesPerPixel ? color : kGreenChannel;
    };
    // The colours repeat after two columns, so two lookups serve the whole row. Only the measured
    // channel of a pixel is written; FillMissingColors has to supply the other two.
    const int32_t channels[] = {channel(0), channel(1)};
    for (int32_t x = 0, width = context.fullWidth; x < width; ++x, from += step, pixel += kSamplesPerPixel)
        pixel[channels[x & 1]] = samples[from];
}

// Two makes need their whole demosaic at once; the others get a quick one that the real one overwrites.
void FillMissingColors(RawImageInfo& info, AbortCallback abort) {
    RawContext& context = *info.context;
    const bool diagonal =
        MakeOf(info) == "FUJIFILM" && ModelOf(info) != "FinePix S5500" && !context.fujiPrepared;
    if (!diagonal && MakeOf(info) != "Sharp")
        return DemosaicBlocks(info, abort, kBilinearDemosaic);

    DemosaicWhole(info, abort, diagonal ? switches.demosaicMethod : kSharpDemosaicMethod);
    if (diagonal) {
        // The image may be rotated only once; the flag makes `diagonal` false in later calls.
        FujiRotate45(context);
        context.fujiPrepared = true;
    }
}

// After a failure the next call goes on where this one stopped.
void PrepareFullImage(RawImageInfo& info, AbortCallback abort) {
    RawContext& context = *info.context;
    // Samples still present mean that the turn was not completed, so the steps before it run again
    // too. BuildFullImage gives the samples up at its end, and a later call then goes straight to
    // the missing colours.
    if (context.rawSamples) {
        PrepareContextBuffers(info);
        // A first multiplier near zero counts as no white balance from the camera.
        if (std::abs(context.cameraWbMultipliers[0]) < kNegligible)
            EstimateWhiteBalance(context);
        BuildFullImage(info, abort);
    }
    if (!context.fullImage)
        throw CodedError(kIspBadArgument);
    FillMissingColors(info, abort);
    // Made now, the automatic values don't depend on how much has been demosaiced when they are asked for.
    PrepareScaledImage(context);
    // Set last, so that after an exception EnsureFullImage comes back here.
    context.fullImageReady = true;
}

Size ScaledSize(const RawContext& context) {
    return {context.scaledWidth, context.scaledHeight};
}

} // namespace

void EnsureFullImage(RawImageInfo& info, AbortCallback abort) {
    EnsureSdkStarted();
    if (!info.context->fullImageReady)
        PrepareFullImage(info, abort);
}

void EnsureImageReady(RawImageInfo& info, ParamRecord& record) {
    EnsureFullImage(info, record.recordAbort);
    PrepareRecordBuffers(*info.context, record);
    GpuAllocRecordBuffers(*info.context, record);
}

void PrepareContextBuffers(RawImageInfo& info) {
    RawContext& context = *info.context;
    context.fullImage.Release();
    GpuFreeImageBuffers(context);
    context.fullImageReady = false;
    context.scaledImageValid &= context.preFilterDone; // a copy has brought it along
    context.orientedWidth = info.width;
    context.orientedHeight = info.height;
    context.scaleLevel = ShrinkLevelFor(std::max(info.width, info.height), kScaledSide);
    const Size scaled = Reduced(SizeOf(info), context.scaleLevel);
    context.scaledWidth = scaled.width;
    context.scaledHeight = scaled.height;

    // The block states cover the raw size, margins included, whereas the scaled image follows the
    // size in info.
    const Size blocks = BlockGrid({context.rawWidth, context.rawHeight}, kDemosaicBlockSide);
    if (!context.blockStates.Allocate(PixelCount(blocks)) ||
        (!context.scaledImageValid && !context.scaledImage.Allocate(PixelCount(scaled) * kSamplesPerPixel)))
        throw std::bad_alloc();
    BuildContextToneTables(context);
    ResetWarningMap(info, SizeOf(info));
}

void BuildFullImage(RawImageInfo& info, AbortCallback recordAbort) {
    RawContext& context = *info.context;
    const Turn turn = {info.rotation, {context.rawWidth, context.rawHeight}};
    SetUprightGeometry(context, turn);
    // Either callback can stop the work. They are asked once up front, because the path that only
    // moves the buffer has no other place to stop.
    const auto goOn = [&](int) { return !context.abort.WantsStop() && !recordAbort.WantsStop(); };
    if (!goOn(0))
        throw CodedError(kIspAborted);
    if (turn.degrees == 0 && context.sampleLayout == kThreeSamples) {
        context.fullImage = std::move(context.rawSamples);
        return;
    }

    Buffer<uint16_t> image;
    const size_t rowSamples = size_t(context.fullWidth) * kSamplesPerPixel;
    if (!image.Allocate(rowSamples * context.fullHeight))
        throw std::bad_alloc();
    // Bands write separate rows and so need no lock. 4000 rows make 63 bands, the last with 32
    // rows.
    constexpr int32_t kBandRows = 64;
    const auto turnBand = [&](int band) {
        for (int32_t y = band * kBandRows; y < std::min(context.fullHeight, (band + 1) * kBandRows); ++y)
            TurnRow(context, turn, y, image.data() + y * rowSamples);
    };
    if (!ParallelFor((context.fullHeight + kBandRows - 1) / kBandRows, turnBand, goOn))
        throw CodedError(kIspAborted);
    // Up to here the turned pixels sit in a local buffer, so an abort or a failed allocation
    // leaves rawSamples whole for another try.
    context.fullImage = std::move(image);
    context.rawSamples.Release();
}

void ReleaseFullImage(RawContext& context) {
    context.fullImage.Release();
    GpuFreeImageBuffers(context);
    // With preFilterDone cleared, the next PrepareContextBuffers drops scaledImageValid too. The
    // row counter at 0 lets white balance begin at the top of the next image.
    context.fullImageReady = context.preFilterDone = context.wbScaleDone = context.demosaicDone = false;
    context.wbRowCounter = 0;
}

void PrepareRecordBuffers(const RawContext& context, ParamRecord& record) {
    // Comes before the early return, so that a record that is otherwise ready still gets these
    // tables once the switch is on.
    if (switches.isFilllight && !record.fillLightTables) {
        if (!record.fillLightTables.Allocate(kGainTableCount * kGainTableSize))
            throw std::bad_alloc();
        record.Raise(kFillLightDirty | kHighlightShadowDirty);
    }
    if (record.imageReady)
        return;
    EnsureDenoiseHandle(context, record);
    record.Raise(kAllDirty & ~kThumbDirty);
    const size_t samples = PixelCount(ScaledSize(context)) * kSamplesPerPixel;
    AllocateToneTables(record);
    // Room for two scaled images, the source and the working copy that CopyScaledToRecord fills.
    if (!record.previewBuffer.Allocate(2 * samples))
        throw std::bad_alloc();
    record.previewPlanes = {};
    record.previewShift = context.scaleLevel;
    record.previewSize = ScaledSize(context);
    record.imageReady = true;
}

void PrepareScaledImage(RawContext& context) {
    if (context.scaledImageValid)
        return;
    const PixelBlock scaled = {context.scaledImage.data(), ScaledSize(context)};
    BoxDownscaleHost(context, 0, 0, context.scaleLevel, scaled);
    // Once wbScaleDone is set, fullImage already carries the gains, and applying them here would
    // scale twice.
    if (!context.wbScaleDone) {
        ComputeWbGains(context);
        ApplyWbGains(context, scaled);
    }
    context.scaledImageValid = true;
}

void CopyScaledToRecord(RawContext& context, ParamRecord& record) {
    PrepareScaledImage(context);
    const PixelBlock scaled = {context.scaledImage.data(), ScaledSize(context)};
    // Has to precede the copies: PrepareRecordBuffers leaves previewPlanes empty, and they write
    // through it.
    ShowPreview(record, record.previewBuffer.data(), scaled.size);
    record.previewImageShift = record.previewShift;
    CopyPixels(scaled, record.previewPlanes.source);
    CopyPixels(scaled, record.previewPlanes.image);
    ShowGainPlane(context, record, record.fillLightBuffer);
}

} // namespace raw
