// One pixel, read back from the planes or the result of the last development.
#include "raw/core/context/pixel_walk.h"
#include "raw/core/geometry/point_maps.h"
#include "raw/core/output/writers.h"
#include "raw/core/pipeline/work_image.h"
#include "raw/gpu/planes.h"
#include "raw/raw.h"
#include "raw/stages/geometry.h"

#include <numbers>
#include <optional>

using namespace raw;

namespace {

// Null outside the plane, or without one.
const uint16_t* PixelOf(const uint16_t* plane, Size size, int64_t x, int64_t y) {
    // Coordinates are 64 bits wide, so a point far outside is turned away here before any pointer
    // is formed from it.
    const bool inside = plane && x >= 0 && y >= 0 && x < size.width && y < size.height;
    // With a width of 100, the point (3, 2) is pixel 2 * 100 + 3 = 203 and starts at sample 609.
    return inside ? plane + (y * size.width + x) * kSamplesPerPixel : nullptr;
}

// The point is given in full-size picture coordinates, and the stage picks the plane and the
// rectangle that go with it. The result points into that plane and is not a copy, so read it
// before the planes are built again. Null stands for an unknown stage, a missing plane or a point
// outside it.
const uint16_t* PixelAtStage(const RawContext& context, const ParamRecord& record, int64_t x, int64_t y,
                             int32_t stage) {
    // A plane holds only its rectangle of the picture, hence the subtraction of left and top. In a
    // reduced plane a picture point has no sample of its own, so a shift other than 0 gives null.
    const auto inPlane = [&](PixelBlock plane, Rect rect) {
        return record.builtViewShift == 0 ? PixelOf(plane.samples, SizeOf(rect), x - rect.left, y - rect.top)
                                          : nullptr;
    };
    const HostPlanes& planes = record.viewPlanes;
    switch (stage) {
    case kIspStageSensor:
    case kIspStageFullImage:
        // PixelOf checks against the whole full image, margins included. This test keeps the point
        // inside the visible picture, which begins at visibleLeft and visibleTop.
        if (!context.fullImage || x < 0 || y < 0 || x >= context.orientedWidth || y >= context.orientedHeight)
            return nullptr;
        // Pixels that are not square are stored once and shown several times: with fullAspectX at
        // 2, x = 10 and x = 11 both read column visibleLeft + 5.
        return PixelOf(context.fullImage.data(), {context.fullWidth, context.fullHeight},
                       context.visibleLeft + x / context.fullAspectX,
                       context.visibleTop + y / context.fullAspectY);
    case kIspStageViewSource:
        return inPlane(planes.source, record.planeRects.back());
    case kIspStageDeveloped:
        return inPlane(planes.developed, record.planeRects[2]);
    case kIspStageDetailed:
        // Shares rectangle 0 with the finished plane, while the developed plane has a rectangle of
        // its own.
        return inPlane(DetailedOf(record, planes), record.planeRects[0]);
    case kIspStageFinished:
        return inPlane(planes.finished, record.planeRects[0]);
    default:
        return nullptr;
    }
}

// A host paints its warnings into the result, in pure red and blue; the thumbnail has none. It is of use only
// while it is the record's preview.
void LookUnderWarning(const RawImageInfo& info, const ParamRecord& record, int64_t x, int64_t y,
                      uint8_t* pixel) {
    const bool warns = record.exposureWarnShadow || record.exposureWarnHighlight;
    const Picture8 thumbnail = {info.thumbnail, {info.thumbnailWidth, info.thumbnailHeight}};
    // One of the two channels at its top level is enough to look underneath. A thumbnail of
    // another size than the preview belongs to a different reduction, and its places would not
    // match.
    if (!warns || (pixel[kBlueChannel] != kMaxLevel && pixel[kRedChannel] != kMaxLevel) || !thumbnail.bytes ||
        thumbnail.size != record.previewSize)
        return;
    // The last places can fall past the thumbnail when its size was rounded down: with a shift of
    // 3 and 12 columns, place 100 gives 12 and is held at 11.
    const auto reduced = [&](int64_t place, int32_t count) {
        return static_cast<int32_t>(std::min<int64_t>(place >> record.previewImageShift, count - 1));
    };
    std::copy_n(thumbnail.Row(reduced(y, thumbnail.size.height)) +
                    reduced(x, thumbnail.size.width) * kSamplesPerPixel,
                kSamplesPerPixel, pixel);
}

// Where a point of the canvas lies in the picture before its turn.
Place BeforeTurn(const RawContext& context, const RecordValues& record, int64_t x, int64_t y) {
    // The record keeps its rotation in degrees, the map takes radians. Corners of the canvas can
    // land outside the picture, so callers must check the result.
    const RotationMap map(OrientedSize(context), context.canvasMarginX, context.canvasMarginY,
                          record.rotation * std::numbers::pi / 180);
    return map(static_cast<int32_t>(x), static_cast<int32_t>(y));
}

// The pixel of a finished picture that shows a point of the frame.
std::optional<Point> PlaceOf(const ShownPart& part, Size picture, int64_t x, int64_t y) {
    if (x < part.area.left || x >= part.area.right || y < part.area.top || y >= part.area.bottom)
        return std::nullopt;
    // After a quarter turn the stored picture has its sides swapped. Positions are first worked
    // out in the upright picture and turned afterwards.
    const bool sideways = part.turn % 180 != 0;
    const Size upright = sideways ? Size{picture.height, picture.width} : picture;
    // Scales by size: with an area 400 wide and a picture 100 wide, offset 399 gives 99, so the
    // last point stays inside.
    const auto right = static_cast<int32_t>((x - part.area.left) * upright.width / part.area.Width());
    const auto down = static_cast<int32_t>((y - part.area.top) * upright.height / part.area.Height());
    // For an upright picture of 100 x 50 turned by 90, right 10 and down 5 become x = 50 - 1 - 5 =
    // 44, y = 10.
    Point place = part.turn == 90    ? Point{upright.height - 1 - down, right}
                  : part.turn == 180 ? Point{upright.width - 1 - right, upright.height - 1 - down}
                  : part.turn == 270 ? Point{down, upright.width - 1 - right}
                                     : Point{right, down};
    // The flip comes after the turn and therefore uses the stored picture's own width or height,
    // not the upright one.
    if (part.flip == kIspFlipMirror)
        place.x = picture.width - 1 - place.x;
    if (part.flip == kIspFlipUpsideDown)
        place.y = picture.height - 1 - place.y;
    return place;
}

// The planes hold only the last tile. An export in 16 bits leaves the 8-bit picture that the host shows; it
// is read itself where there is no other.
void ReadResult(const RawImageInfo& info, ParamRecord& record, int64_t x, int64_t y, uint8_t* pixel) {
    const RawContext& context = *info.context;
    const Place inPicture =
        switches.rotationExt ? BeforeTurn(context, record, x, y) : Place{x + 0.0, y + 0.0};
    // Tested before the turn, so the empty corners of a rotated canvas are refused although they
    // lie on the canvas.
    if (inPicture.x < 0 || inPicture.y < 0 || inPicture.x >= context.orientedWidth ||
        inPicture.y >= context.orientedHeight)
        throw CodedError(kIspBadArgument);
    if (record.outputImage) {
        const Picture8 picture = {record.outputImage.data(), record.output};
        // Takes the canvas point itself, because the finished picture is already turned; the
        // thumbnail lookup below uses the place before the turn.
        const std::optional<Point> place = PlaceOf(record.outputPart, picture.size, x, y);
        if (!place)
            throw CodedError(kIspBadArgument);
        std::copy_n(picture.Row(place->y) + place->x * kSamplesPerPixel, kSamplesPerPixel, pixel);
        LookUnderWarning(info, record, static_cast<int64_t>(inPicture.x), static_cast<int64_t>(inPicture.y),
                         pixel);
        return;
    }
    const std::optional<Point> place =
        record.tiffImage ? PlaceOf(record.tiffPart, record.tiffSize, x, y) : std::nullopt;
    if (!place)
        throw CodedError(kIspBadArgument);
    const uint16_t* wide =
        record.tiffImage + place->y * (record.tiffRowStride / sizeof(uint16_t)) + place->x * kSamplesPerPixel;
    // Keeps the high byte: 0x80FF becomes 128 and 0xFFFF becomes 255.
    std::transform(wide, wide + kSamplesPerPixel, pixel, [](uint16_t sample) { return sample >> 8; });
}

void ReadFinishedPlane(const RawImageInfo& info, const ParamRecord& record, int64_t x, int64_t y,
                       uint8_t* pixel) {
    const RawContext& context = *info.context;
    // A whole view is turned only after its plane is written.
    if (!record.geometryApplied && (switches.rotationExt || IsSet(record.rotation))) {
        const Place place = BeforeTurn(context, record, x, y);
        x = std::llround(place.x);
        y = std::llround(place.y);
    }
    const Rect rect = record.planeRects[0];
    // The right shift keeps a negative offset negative (-1 >> 2 is -1), so PixelOf refuses it. A
    // division would round it to 0 and return an edge pixel.
    const uint16_t* samples =
        PixelOf(record.viewPlanes.finished.samples, record.planeSizes[0],
                (x - rect.left) >> record.builtViewShift, (y - rect.top) >> record.builtViewShift);
    if (!samples)
        throw CodedError(kIspBadArgument);
    EnsureSdkStarted();
    ConvertRow8(record, samples, 1, pixel);
}

} // namespace

int32_t ispGetImageInfo(RawImageInfo* info, uint16_t* red, uint16_t* green, uint16_t* blue, int32_t x,
                        int32_t y, int32_t stage) {
    ParamRecord* record = GetCurrentRecord(info);
    if (!record || !red || !green || !blue)
        return kIspBadArgument;
    *red = *green = *blue = 0;
    // PixelAtStage reads only the host's planes, so what the device holds must come over first.
    // The outputs are already 0 if this fails.
    if (const int32_t status = Guarded([&] { GpuDownloadRegion(*info->context, *record); }))
        return status;
    const RawContext& context = *info->context;
    const uint16_t* pixel = record->viewShift == 0 ? PixelAtStage(context, *record, x, y, stage) : nullptr;
    if (!pixel)
        return kIspBadArgument;
    // Samples lie blue first, while the caller names red first.
    uint16_t* const outputs[] = {blue, green, red};
    for (int c = 0; c < kSamplesPerPixel; ++c) {
        // The full image carries the camera's white balance, which the sensor stage takes out
        // again. The multipliers lie red first, hence 2 - c: a blue sample of 3000 with a
        // multiplier of 1.5 gives 2000.
        const double divisor =
            stage == kIspStageSensor ? UsableMultiplier(context.cameraWbMultipliers[2 - c]) : 1;
        *outputs[c] = static_cast<uint16_t>(Truncated(pixel[c] / divisor, 0, UINT16_MAX));
    }
    return kIspOk;
}

int32_t ispGetImageInfoByCoordinate(RawImageInfo* info, int32_t x, int32_t y, uint8_t* red, uint8_t* green,
                                    uint8_t* blue) {
    // Unlike ispGetImageInfo, this does not clear the outputs: they are written only once the
    // pixel has been read, and a failure leaves them alone.
    if (!red || !green || !blue)
        return kIspBadArgument;
    return RunExport(info, GetCurrentRecord(info), [&](RawImageInfo& picture, ParamRecord& record) {
        uint8_t pixel[PaddedRowBytes(1)] = {};
        record.convertRunning ? ReadResult(picture, record, x, y, pixel)
                              : ReadFinishedPlane(picture, record, x, y, pixel);
        *blue = pixel[0];
        *green = pixel[1];
        *red = pixel[2];
    });
}

int32_t ispGetImageInfoByCoordinateW(RawImageInfo* info, int32_t x, int32_t y, uint8_t* red, uint8_t* green,
                                     uint8_t* blue) {
    return ispGetImageInfoByCoordinate(info, x, y, red, green, blue);
}
