// The host's picture style: camera matrices, a tone curve and a hue and saturation map, for a whole picture.
#include "raw/core/color/spline.h"
#include "raw/core/context/tone_tables.h"
#include "raw/core/parameters/camera_white.h"
#include "raw/core/parameters/setting.h"
#include "raw/core/parameters/tone.h"
#include "raw/raw.h"

using namespace raw;

namespace {

constexpr Range kCalibrationModes = {0, 2};
constexpr double kMaxLookupEntries = 1 << 24;
constexpr size_t kValuesPerEntry = 3;

int32_t ReadCalibration(const PictureStyleModeParam& style, Calibration& calibration) {
    if (style.calibrationMode == 0)
        return kIspOk;
    calibration.mode = style.calibrationMode;
    std::ranges::copy(style.matrix1, calibration.matrix1.begin());
    std::ranges::copy(style.matrix2, calibration.matrix2.begin());
    const bool sound = kCalibrationModes.Holds(calibration.mode) && Matrix3Invert(calibration.matrix1) &&
                       (calibration.mode < 2 || Matrix3Invert(calibration.matrix2));
    return sound ? kIspOk : kIspBadArgument;
}

int32_t BuildStyleToneTable(const PictureStyleModeParam& style, RawContext& context,
                            Buffer<uint16_t>& table) {
    if (style.pointCount == 0)
        return kIspOk;
    if (style.pointCount < 0 || style.pointCount > kSampleCount || !style.inputs || !style.outputs)
        return kIspBadArgument;
    std::vector<NaturalSpline::Point> points;
    for (int32_t i = 0; i < style.pointCount; ++i)
        points.push_back({double{style.inputs[i]} * kMaxSample, double{style.outputs[i]} * kMaxLevel});
    if (!NaturalSpline::Accepts(points))
        return kIspBadArgument;

    const bool darkened = context.contextExposure < 0;
    if (darkened && !context.contextExposureCurve && BuildContextToneTables(context) != kIspOk)
        return kIspOutOfMemory;
    if (!table.Allocate(kSampleCount))
        return kIspOutOfMemory;
    const NaturalSpline curve(std::move(points));
    for (int32_t i = 0; i < kSampleCount; ++i) {
        const double level =
            std::clamp<double>(curve.At(darkened ? context.contextExposureCurve[i] : i), 0, kMaxLevel);
        table[i] = static_cast<uint16_t>(level * kMaxSample / kMaxLevel + 0.5);
    }
    return kIspOk;
}

int32_t CopyLookupTable(const PictureStyleModeParam& style, Buffer<int16_t>& table) {
    if (!style.hasLookupTable)
        return kIspOk;
    const double entries = 1.0 * style.valueDivisions * style.hueDivisions * style.saturationDivisions;
    if (!style.lookupTable || style.valueDivisions < 1 || style.hueDivisions < 1 ||
        style.saturationDivisions < 2 || entries > kMaxLookupEntries)
        return kIspBadArgument;
    if (!table.Allocate(static_cast<size_t>(entries) * kValuesPerEntry))
        return kIspOutOfMemory;
    std::copy_n(style.lookupTable, table.size(), table.data());
    return kIspOk;
}

int32_t Install(const PictureStyleModeParam& style, RawContext& context) {
    Calibration calibration = context.decoder.calibration;
    Buffer<uint16_t> toneTable;
    Buffer<int16_t> lookupTable;
    if (const int32_t status = ReadCalibration(style, calibration))
        return status;
    if (const int32_t status = BuildStyleToneTable(style, context, toneTable))
        return status;
    if (const int32_t status = CopyLookupTable(style, lookupTable))
        return status;

    context.calibration = calibration;
    context.styleToneMode = style.pointCount;
    if (toneTable)
        context.styleToneTable = std::move(toneTable);
    context.pictureStyleActive = style.hasLookupTable != 0;
    context.styleLutSizeA = style.valueDivisions;
    context.styleLutSizeB = style.hueDivisions;
    context.styleLutSizeC = style.saturationDivisions;
    context.styleLut = std::move(lookupTable);
    context.delightAnalysis.reset();

    // The style belongs to the context, so what any record has built is out of date.
    for (ParamRecord& record : context.records) {
        TempTintToWhiteBalance(context, record);
        record.Raise(kWhiteBalanceDirty);
    }
    return kIspOk;
}

} // namespace

int32_t ispSetPictureStyleMode(RawImageInfo* info, const PictureStyleModeParam* style) {
    if (!ContextOf(info) || !style)
        return kIspBadArgument;
    return CatchingOutOfMemory([&] { return Install(*style, *info->context); });
}
