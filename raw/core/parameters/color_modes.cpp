// Colour modes: looks that were tuned for a few camera models.
#include "raw/core/parameters/camera_rules.h"
#include "raw/core/parameters/setting.h"
#include "raw/core/parameters/tone.h"
#include "raw/raw.h"

#include <span>

using namespace raw;

namespace {

// Gives the current record the look that belongs to a colour mode number. The setter stores the
// number, clears what the former mode left in the matrix and the offsets, and then picks a table
// by make and model. A plain look goes through the ordinary parameter setters and so replaces the
// record's own values. A matrix look instead writes offsets into the context, which the records
// share, and a matrix into the current record. The clearing has to come first, because plain looks
// touch neither matrix nor offsets.
struct Look {
    int32_t contrast, brightness, hue, sharpness;
    CameraProfile profile;
    ColorAdjustment adjustment;
};

// What every Nikon has for the modes from kFirstMatrixMode on.
struct MatrixLook {
    // Goes to the context's modeShadows, so the record's own shadows value stays as it was set.
    int32_t shadows;
    Matrix3 matrix;
    ColorAdjustment adjustment;
};
// Both Nikon tables hold three looks, for modes 1 to 3, so the matrix looks follow without a gap
// as modes 4 and 5.
constexpr int32_t kFirstMatrixMode = 4;
constexpr int32_t kMatrixLookBrightness = 20;
// In stops: the gain becomes 2 to the power of -0.28, about 0.82.
constexpr double kMatrixLookExposure = -0.28;

// clang-format off
// From mode 1 on.
constexpr Look kCanon350DLooks[] = {
    {20, 2, 0, 10, {},
     {5, 0, 20, -40, -8, 15, -20, -20, -10, -17, -35, -25, -55, -35, 20, -35, -90, -60, -50, -45, -25, 25, -5, -80}},
    {25, 3, -3, 10, {0, 10, 0, 0, 0, 0},
     {20, -20, 20, 8, -22, 0, -10, -40, 8, -20, 35, 94, -32, 20, 10, -34, -80, -60, -40, -15, -50, 15, -32, -30}},
    {25, 0, -3, 10, {},
     {0, 10, 0, -40, 70, 16, -19, 65, 20, -20, -20, 45, -23, 44, -5, -25, 10, -6, -30, 10, -30, 20, -65, -3}},
    {0, -5, -3, 0, {},
     {0, 0, 20, -28, -3, 7, 0, 19, -24, -42, -56, -68, -54, -50, 0, -45, -45, -95, -60, -60, -13, -5, 10, -51}},
    {0, -5, -3, 0, {},
     {-18, -30, -42, -26, -15, -9, -10, -58, -25, -40, -48, -75, -30, -38, -6, -38, -39, -85, -50, -80, -51, -40, -33, -50}},
};
constexpr Look kCanon5DLooks[] = {
    {20, -5, -3, 10, {5, 0, 5, 5, 2, 5},
     {-5, 0, 0, 15, 0, 0, 0, 0, 10, 10, -30, -5, -45, -55, 0, -20, 15, -35, -35, 10, 15, -15, 55, -30}},
    {20, 0, -3, 10, {},
     {-32, -10, 68, 15, 0, 4, 30, 85, -36, -40, 100, -5, -45, -27, 0, -30, -74, 0, -40, 10, -10, 40, 35, 35}},
    {25, 0, -3, 10, {-20, 20, 15, 50, -4, 0},
     {15, 0, -15, 0, 50, 20, 0, 70, 10, -15, -60, 10, -25, -20, 30, -20, 25, 20, -20, 45, 35, 50, 0, 45}},
    {0, -5, -3, 0, {},
     {-10, 15, 15, 0, 0, 25, 0, 0, 20, -25, -50, -35, -45, -60, 0, 0, -30, -50, -60, 0, 0, 0, -20, 0}},
    {10, -5, -3, 10, {},
     {-10, 5, 10, 10, 0, 20, 0, 45, 15, -30, -49, -45, 0, -50, 0, -35, -5, -30, -60, -30, 0, -5, 0, 40}},
};
constexpr Look kNikonD60Looks[] = {
    {20, 15, -3, 10, {0, 30, 0, 22, 14, 36},
     {-5, -6, -30, 13, -25, -19, 0, -12, -25, -1, -43, -64, -35, -30, -69, -30, 5, 1, 3, -8, -45, 36, 89, 5}},
    {0, 15, -3, 0, {},
     {7, 15, 3, -28, -7, 8, 2, -47, 4, -32, 67, 55, -15, -20, 8, 45, 45, 10, -10, 50, 29, 95, 94, 55}},
    {20, 15, -3, 10, {0, 50, 0, 35, 12, 30},
     {-15, -18, -20, -3, 0, -19, -5, -10, -33, -25, 15, 10, -35, -26, 0, -30, 65, 20, 0, 12, 0, 40, 55, 0}},
};
constexpr Look kNikonD80Looks[] = {
    {20, 15, 0, 10, {-5, 30, 0, 22, 0, 36},
     {7, -37, -28, 5, -13, 27, -5, 20, -40, -48, 3, -25, -60, -32, -45, -48, -25, -51, -20, 23, 80, 15, 72, -9}},
    {0, 15, -3, 0, {},
     {20, 21, 17, -13, -7, 15, 2, -8, -37, 25, 67, 49, -15, -36, 8, -20, -21, 10, -10, 40, 29, 95, 94, 15}},
    {20, 15, 0, 10, {0, 50, 0, 35, 0, 50},
     {0, -5, 0, 20, 0, 0, 0, 15, -45, -25, 15, -24, -73, 0, -40, -50, 0, 0, 0, 0, 0, 0, 44, 0}},
};
constexpr MatrixLook kNikonMatrixLooks[] = {
    {3, {0.95156, 0.112984, 0.043685, -0.047528, 1.13648, 0.056299, -0.02394, 0.001169, 1.21936},
     {0, 0, 0, 0, 0, 0, 0, 0, -35, -17, -42, 0, 0, -28, 21, 13, 0, 0, 0, 0, 0, 0, 0, 0}},
    {2, {1.0, -0.018463, 0.103343, -0.065065, 1.16166, 0.047007, -0.024096, -0.014478, 1.27489},
     {0, 0, 0, 20, 0, 18, 0, 0, -35, -20, -47, 0, 30, -25, 15, 37, 0, 24, 0, 0, 0, 23, 0, 0}},
};
// clang-format on

std::span<const Look> CanonLooks(std::string_view model) {
    // One camera sold under three names. The whole string has to match.
    if (model == "Canon EOS 350D DIGITAL" || model == "Canon EOS DIGITAL REBEL XT" ||
        model == "Canon EOS Kiss Digital N")
        return kCanon350DLooks;
    if (model == "Canon EOS 5D")
        return kCanon5DLooks;
    // With an empty span no mode from 1 on passes the size test in ApplyLookOfMode, so no look is
    // applied.
    return {};
}

std::span<const Look> NikonLooks(std::string_view model) {
    if (model == "NIKON D60")
        return kNikonD60Looks;
    if (model == "NIKON D80")
        return kNikonD80Looks;
    // Other Nikon models have no looks for modes 1 to 3 but still reach the matrix looks.
    return {};
}

// Writes all six settings, zeros included. That is why an empty Look serves as the way back to
// neutral, and why earlier values of hue or sharpness are lost.
void Apply(RawImageInfo& info, const Look& look) {
    SetManualContrast(info.context->Current(), look.contrast);
    SetManualBrightness(info.context->Current(), look.brightness);
    ispSetParamHue(&info, look.hue);
    ispSetParamSharpness(&info, look.sharpness);
    ispSetParamColorAdjustment(&info, look.adjustment.data());
    ispSetParamCameraProfile(&info, look.profile.data());
}

// The context's offsets outlast the mode.
void Apply(RawImageInfo& info, const MatrixLook& look) {
    RawContext& context = *info.context;
    context.modeBrightness = kMatrixLookBrightness;
    context.modeShadows = look.shadows;
    context.modeGain = static_cast<float>(std::exp2(kMatrixLookExposure));
    ispSetParamColorAdjustment(&info, look.adjustment.data());
    // Unlike the three offsets above, the matrix belongs to the current record alone.
    context.Current().colorModeMatrix = look.matrix;
    // Brightness, shadows and gain were changed for the whole context, so the other records have
    // to rebuild their tone stages too.
    for (ParamRecord& record : context.records)
        record.Raise(kCurveDirty | kExposureDirty | kContrastDirty | kToneDirty);
}

void ApplyLookOfMode(RawImageInfo& info, int32_t mode) {
    const bool nikon = Contains(MakeOf(info), "NIKON");
    // Other makes leave before the test for mode 0, so their contrast, hue and the rest are not
    // set to neutral.
    if (!nikon && MakeOf(info) != "Canon")
        return;
    const std::span<const Look> looks = nikon ? NikonLooks(ModelOf(info)) : CanonLooks(ModelOf(info));
    // Tables start at mode 1, hence the index mode - 1. On a NIKON D80 mode 3 takes looks[2], mode
    // 4 exceeds the three looks and takes kNikonMatrixLooks[0], mode 5 takes the second matrix
    // look, and mode 6 matches nothing. On a Canon EOS 5D mode 5 is the last one with a look.
    if (mode == 0)
        Apply(info, Look{});
    else if (mode <= std::ssize(looks))
        Apply(info, looks[mode - 1]);
    else if (nikon && mode >= kFirstMatrixMode && mode - kFirstMatrixMode < std::ssize(kNikonMatrixLooks))
        Apply(info, kNikonMatrixLooks[mode - kFirstMatrixMode]);
}

} // namespace

int32_t ispSetParamColorMode(RawImageInfo* info, int32_t mode) {
    if (mode < 0)
        return kIspBadArgument;
    return WithRecord(info, [&](ParamRecord& record) {
        // Choosing the same mode again must not overwrite values that were adjusted since it was
        // applied.
        if (mode == record.colorModeCode)
            return;
        record.colorModeCode = mode;
        // Has to precede ApplyLookOfMode, which may store a new matrix and new offsets that a
        // later reset would wipe out.
        record.colorModeMatrix = kIdentity;
        ResetColorModeOffsets(*info);
        ApplyLookOfMode(*info, mode);
        // What the context has analysed so far dates from the former look.
        info->context->delightAnalysis.reset();
        // The offsets hold for all records.
        for (ParamRecord& each : info->context->records)
            each.Raise(kScaleDirty | kGroupsDirty);
    });
}
