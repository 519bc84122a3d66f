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

// Mode 0 leaves the given calibration untouched. A second matrix is needed, and must be
// invertible, only in mode 2.
void ReadCalibration(const PictureStyleModeParam& style, Calibration& calibration) {
    if (style.calibrationMode == 0)
        return;
    calibration.mode = style.calibrationMode;
    std::ranges::copy(style.matrix1, calibration.matrix1.begin());
    std::ranges::copy(style.matrix2, calibration.matrix2.begin());
    const bool sound = kCalibrationModes.Holds(calibration.mode) && Matrix3Invert(calibration.matrix1) &&
                       (calibration.mode < 2 || Matrix3Invert(calibration.matrix2));
    if (!sound)
        throw CodedError(kIspBadArgument);
}

// Leaves the table empty if the style has no points, which Install takes as a sign to keep the old
// one.
void BuildStyleToneTable(const PictureStyleModeParam& style, RawContext& context, Buffer<uint16_t>& table) {
    if (style.pointCount == 0)
        return;
    if (style.pointCount < 0 || style.pointCount > kSampleCount || !style.inputs || !style.outputs)
        throw CodedError(kIspBadArgument);
    std::vector<NaturalSpline::Point> points;
    for (int32_t i = 0; i < style.pointCount; ++i)
        points.push_back({double{style.inputs[i]} * kMaxSample, double{style.outputs[i]} * kMaxLevel});
    if (!NaturalSpline::Accepts(points))
        throw CodedError(kIspBadArgument);

    // With a negative context exposure, the curve is read through the exposure curve, so one
    // lookup does both. That curve may not exist yet and is built on demand.
    const bool darkened = context.contextExposure < 0;
    if (darkened && !context.contextExposureCurve)
        BuildContextToneTables(context);
    if (!table.Allocate(kSampleCount))
        throw std::bad_alloc();
    const NaturalSpline curve(std::move(points));
    for (int32_t i = 0; i < kSampleCount; ++i) {
        // A spline can swing beyond its points, so the level is limited before it is scaled back
        // to the sample range and rounded.
        const double level =
            std::clamp<double>(curve.At(darkened ? context.contextExposureCurve[i] : i), 0, kMaxLevel);
        table[i] = static_cast<uint16_t>(level * kMaxSample / kMaxLevel + 0.5);
    }
}

void CopyLookupTable(const PictureStyleModeParam& style, Buffer<int16_t>& table) {
    if (!style.hasLookupTable)
        return;
    // The product is taken in double because three 32-bit counts could overflow an integer before
    // the limit is checked.
    const double entries = 1.0 * style.valueDivisions * style.hueDivisions * style.saturationDivisions;
    if (!style.lookupTable || style.valueDivisions < 1 || style.hueDivisions < 1 ||
        style.saturationDivisions < 2 || entries > kMaxLookupEntries)
        throw CodedError(kIspBadArgument);
    if (!table.Allocate(static_cast<size_t>(entries) * kValuesPerEntry))
        throw std::bad_alloc();
    std::copy_n(style.lookupTable, table.size(), table.data());
}

// All that can be refused is prepared in local variables first, so a bad style leaves the active
// one in place.
void Install(const PictureStyleModeParam& style, RawContext& context) {
    // Starts from the decoder's calibration and not from the active one, so a style with mode 0
    // brings back the camera's own.
    Calibration calibration = context.decoder.calibration;
    Buffer<uint16_t> toneTable;
    Buffer<int16_t> lookupTable;
    ReadCalibration(style, calibration);
    BuildStyleToneTable(style, context, toneTable);
    CopyLookupTable(style, lookupTable);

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
        // Must follow the assignment of the calibration above, since the white balance is worked
        // out from the context.
        TempTintToWhiteBalance(context, record);
        record.Raise(kWhiteBalanceDirty);
    }
}

} // namespace

int32_t ispSetPictureStyleMode(RawImageInfo* info, const PictureStyleModeParam* style) {
    if (!ContextOf(info) || !style)
        return kIspBadArgument;
    // Guarded turns the exceptions thrown on the way into status codes, so none of them reaches
    // the host.
    return Guarded([&] { return Install(*style, *info->context); });
}
