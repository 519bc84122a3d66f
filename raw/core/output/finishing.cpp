/*
 * Finishes a written 8-bit result: red eyes are repaired, then the picture is cropped, scaled,
 * turned or flipped as its kind demands. Views and previews are flipped when they arrive here,
 * while tiled results are flipped last. Steps that change the shape build a new picture, hand it
 * to `KeepResult` and remake the warning map, which must match the new rows. A `Picture8` taken
 * before such a step is out of date after it and has to be fetched again with `ResultOf`.
 */
#include "raw/core/output/finishing.h"

#include "raw/core/context/restoring.h"
#include "raw/core/geometry/inner_rect.h"
#include "raw/core/output/exposure_warning.h"
#include "raw/core/retouch/red_eyes.h"
#include "raw/raw.h"
#include "raw/stages/rotation.h"

#include <numbers>

namespace raw {
namespace {

// Where the picture lies on a new one.
struct Canvas {
    Size size;
    int32_t marginX = 0, marginY = 0;
};

// The source is a view of the record's present result, so the turned picture needs a buffer of its
// own, and replaces the old one only when it is complete.
void TurnOnto(RawImageInfo& info, ParamRecord& record, Canvas canvas) {
    const Picture8 source = ResultOf(info, record);
    OwnedPicture8 owner;
    if (!owner.Allocate(canvas.size))
        throw std::bad_alloc();
    const Picture8 turned = owner.View();
    // The picture is flipped already, and must turn as its mirror image does.
    const double degrees = info.context->flipMode == kIspFlipNone ? record.rotation : -record.rotation;
    RotateImage16({source.bytes, source.size.width, source.size.height, kSamplesPerPixel, source.Stride()},
                  {turned.bytes, turned.size.width, turned.size.height, kSamplesPerPixel, turned.Stride()},
                  canvas.marginX, canvas.marginY, degrees * std::numbers::pi / 180);
    KeepResult(info, record, std::move(owner), 0, 0);
    RemakeWarningMap(info, record);
}

// What the lens corrections leave ragged is cut straight.
void PaintLensBorder(RawImageInfo& info, ParamRecord& record) {
    if (!IsSet(record.persVert) && !IsSet(record.persHori) && !IsSet(record.distortionRate))
        return;
    const RawContext& context = *info.context;
    GeometryParam unturned = GeometryOf(context, record);
    // The border is painted before the picture is turned, so the inner rectangle has to be that of
    // the unturned one.
    unturned.rotation = 0;
    const Rect inner = InnerRect(unturned);
    const int32_t shift = record.viewShift;
    // The inner rectangle is measured on the canvas, the picture starts at its margins. With left
    // 120, margin 40 and shift 1, the kept part starts at 60 - 20 = 40.
    const int32_t x0 = context.canvasMarginX >> shift, y0 = context.canvasMarginY >> shift;
    const Rect kept = {(inner.left >> shift) - x0, (inner.right >> shift) - x0, (inner.top >> shift) - y0,
                       (inner.bottom >> shift) - y0};
    const Picture8 picture = ResultOf(info, record);
    // `kept` is in unflipped coordinates. Flipping is its own inverse, so the same call afterwards
    // restores the order.
    FlipImage8(picture, context.flipMode);
    RunKernel(picture.size, [&](int32_t x, int32_t y) {
        if (x < kept.left || x >= kept.right || y < kept.top || y >= kept.bottom)
            std::ranges::copy(switches.background, picture.Row(y) + x * kSamplesPerPixel);
    });
    FlipImage8(picture, context.flipMode);
}

void RotatePreview(RawImageInfo& info, ParamRecord& record) {
    const RawContext& context = *info.context;
    const Size size = record.previewSize;
    // Without a canvas, or for a preview of just a part of it, the picture keeps its size and
    // turns in place, and a rotation of 0 leaves nothing to do.
    if (!switches.rotationExt ||
        record.thumbRegion != Size{context.canvasWidth, context.canvasHeight}.Whole()) {
        if (IsSet(record.rotation))
            TurnOnto(info, record, {size});
        return;
    }
    // The canvas is scaled as the preview is: 200 pixels for an oriented width of 1000 become 300
    // on a canvas of 1500. The product is taken in 64 bits.
    const Size canvas = {
        static_cast<int32_t>(int64_t{size.width} * context.canvasWidth / context.orientedWidth),
        static_cast<int32_t>(int64_t{size.height} * context.canvasHeight / context.orientedHeight)};
    // Runs for a rotation of 0 as well, since the picture must still be laid on the canvas with
    // its margins.
    TurnOnto(info, record,
             {canvas, context.canvasMarginX >> record.previewImageShift,
              context.canvasMarginY >> record.previewImageShift});
}

// The eyes are known in the unflipped picture.
void RepairViewEyes(RawImageInfo& info, ParamRecord& record) {
    if (record.edits->redEyePoints.empty())
        return;
    const Picture8 picture = ResultOf(info, record);
    // Tells the repair where the picture's corner lies and how far it is reduced. A preview starts
    // at 0, 0; other views start at their first plane's rectangle.
    FinishedPicture view = {picture.bytes, picture.size, 0, 0, record.previewImageShift, false};
    if (!record.previewMode)
        view = {picture.bytes,    picture.size,        record.planeRects[0].left, record.planeRects[0].top,
                record.viewShift, record.regionPartial};
    FlipImage8(picture, info.context->flipMode);
    // Flips back on the way out, even if the repair throws.
    const OnLeaving flipBack([&] { FlipImage8(picture, info.context->flipMode); });
    RedEyeRepairPass(*info.context, record, *record.edits, view);
}

} // namespace

void FinishViewOutput(RawImageInfo& info, ParamRecord& record) {
    // Must precede the turn: the origin and shift handed to the repair describe the picture before
    // it is laid on a canvas.
    RepairViewEyes(info, record);
    RotateOutputStage(info, record);
}

void RotateOutputStage(RawImageInfo& info, ParamRecord& record) {
    if (record.previewMode)
        return RotatePreview(info, record);
    if (record.regionPartial)
        return;
    if (!switches.rotationExt) {
        if (IsSet(record.rotation))
            TurnOnto(info, record, {record.viewImage});
        return;
    }

    // Inset means away from both the left and the top edge; a region that touches either one does
    // not count.
    const auto isInset = [](Rect rect) { return rect.left > 0 && rect.top > 0; };
    if (!IsSet(record.rotation) && (isInset(record.crop) || isInset(record.region)))
        return;
    // Before the turn, so that the painted border turns along with the picture.
    PaintLensBorder(info, record);
    const RawContext& context = *info.context;
    const int32_t shift = record.viewShift;
    TurnOnto(info, record,
             {Reduced({context.canvasWidth, context.canvasHeight}, shift), context.canvasMarginX >> shift,
              context.canvasMarginY >> shift});
}

void FinishTiledOutput(RawImageInfo& info, ParamRecord& record, Size size, bool widened) {
    const RawContext& context = *info.context;
    const Picture8 tiles = ResultOf(info, record);
    // Tiles are unflipped and at full scale here, hence the shift of 0 and no flipping around the
    // repair.
    RedEyeRepairPass(context, record, *record.edits,
                     {tiles.bytes, tiles.size, record.outputX, record.outputY, 0, true});
    if (widened) {
        // The crop would otherwise adjust its offsets for a flip that has not been made yet. The
        // mode comes back at the end of this block, in time for the flip below.
        const Restoring notFlippedYet(info.context->flipMode, kIspFlipNone);
        CropOutputToRegion(info, record);
        size = record.output;
    }
    // Fetched again because the crop may have replaced the result. The position is read here too,
    // and handed on unchanged to `KeepResult`.
    const Picture8 developed = ResultOf(info, record);
    const int32_t x = record.outputX, y = record.outputY;
    if (size == developed.size && context.outputRotation == 0 && context.flipMode == kIspFlipNone)
        return;

    OwnedPicture8 picture;
    if (!picture.Allocate(size))
        throw std::bad_alloc();
    if (size == developed.size)
        std::copy_n(developed.bytes, picture.buffer.size(), picture.buffer.data());
    else
        ScaleBgr24Mitchell(developed.bytes, picture.buffer.data(), developed.size, size);
    RotateImage8(picture, context.outputRotation);
    // The view is taken after the turn, as a quarter turn exchanges width and height.
    FlipImage8(picture.View(), context.flipMode);
    KeepResult(info, record, std::move(picture), x, y);
    RemakeWarningMap(info, record);
}

void CropOutputToRegion(RawImageInfo& info, ParamRecord& record) {
    const Picture8 widened = ResultOf(info, record);
    const Rect asked = record.redEyeSavedRegion;
    const Size size = Reduced(SizeOf(asked), record.outputShift);
    if (size == widened.size)
        return;
    // Where the asked region starts inside the widened one, in output pixels. If it does not fit,
    // the throw comes before anything has changed.
    int32_t x = (asked.left - record.outputX) >> record.outputShift;
    int32_t y = (asked.top - record.outputY) >> record.outputShift;
    const int32_t spareX = widened.size.width - size.width, spareY = widened.size.height - size.height;
    if (x < 0 || y < 0 || x > spareX || y > spareY)
        throw CodedError(kIspBadArgument);
    if (info.context->flipMode == kIspFlipMirror)
        x = spareX - x;
    if (info.context->flipMode != kIspFlipUpsideDown)
        y = spareY - y; // in rows of memory

    OwnedPicture8 picture;
    if (!picture.Allocate(size))
        throw std::bad_alloc();
    CropCopyBgr24(widened.bytes, picture.buffer.data(), widened.size,
                  {x, x + size.width, y, y + size.height});
    KeepResult(info, record, std::move(picture), asked.left, asked.top);
    RemakeWarningMap(info, record);
}

} // namespace raw

using namespace raw;

namespace {

int32_t SetOutputOption(RawImageInfo* info, int32_t ContextValues::*option, int32_t value, bool known) {
    RawContext* context = ContextOf(info);
    if (!context || !known)
        return kIspBadArgument;
    // Setting the same value again raises nothing; a change marks all records of the context, as
    // they share the option.
    if (std::exchange(context->*option, value) != value)
        for (ParamRecord& record : context->records)
            record.Raise(kFinishDirty);
    return kIspOk;
}

} // namespace

int32_t ispFlipImage(RawImageInfo* info, int32_t mode) {
    return SetOutputOption(info, &ContextValues::flipMode, mode,
                           mode >= kIspFlipMirror && mode <= kIspFlipUpsideDown);
}

int32_t ispRotateImage(RawImageInfo* info, int32_t degrees) {
    // Accepts 0, 90, 180 and 270; 360 and negative turns are refused.
    return SetOutputOption(info, &ContextValues::outputRotation, degrees,
                           degrees >= 0 && degrees < 360 && degrees % 90 == 0);
}
