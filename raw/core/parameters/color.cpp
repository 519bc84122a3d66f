// The parameters of colour: hue and saturation, the classes of colours, monochrome, spaces and primaries.
#include "raw/core/parameters/setting.h"
#include "raw/raw.h"

using namespace raw;

namespace {

constexpr Range kHues = {-180, 180};
constexpr Range kDppHues = {-30, 30};

// What one unit of each weight adds to the identity; red, green, blue.
constexpr Matrix3 kProfileSteps[kIspCameraProfileCount] = {
    {-0.0005, 0.0014, -0.0009, 0.0015, -0.0019, 0.0004, -0.0021, -0.0003, 0.0024},
    {0.0019, -0.0012, -0.0007, -0.0023, 0.0027, -0.0004, -0.0022, -0.0011, 0.0033},
    {0.0025, -0.0041, 0.0016, -0.0003, 0.0004, -0.0001, 0.0002, 0.003, -0.0032},
    {0.0033, -0.0037, 0.0004, -0.0004, 0.0006, -0.0002, -0.0003, -0.0035, 0.0037},
    {-0.0034, -0.0037, 0.0071, 0.0008, 0.0029, -0.0037, 0.0002, -0.0003, -0.0001},
    {0.0036, 0.0001, -0.0037, 0.0002, 0.0035, -0.0037, -0.0001, -0.0003, 0.0004},
};

// Multiplies one matrix per weight, each the identity plus the weighted step. A weight of 0 leaves
// the product as it is, so all zeroes give the identity.
Matrix3 ProfileMatrixOf(const CameraProfile& weights) {
    Matrix3 product = kIdentity;
    for (size_t k = 0; k < weights.size(); ++k) {
        Matrix3 step = kIdentity;
        for (size_t i = 0; i < step.size(); ++i)
            step[i] += weights[k] * kProfileSteps[k][i];
        // The new step goes on the left and so acts after the earlier ones. Matrix products do not
        // commute, so the order of the rows in kProfileSteps matters.
        product = Matrix3Mul(step, product);
    }
    // The steps are written for red, green, blue, while the record holds its matrix in reversed
    // channel order.
    return Matrix3CopyReversed(product);
}

int32_t SetColorSpace(RawImageInfo* info, int32_t RecordValues::*field, int32_t code, uint32_t flags) {
    return WithRecord(info, [&](ParamRecord& record) {
        // Choosing the same space again costs nothing: no conversion is set up and no flag raised.
        if (record.*field == code)
            return;
        record.*field = code;
        // The conversion depends on both spaces, so a change of either sets it up anew. It must
        // come after the assignment to see the new code.
        record.colorSpaceState = SetupOutputConversion(record.workColorSpace, record.outputColorSpace);
        record.Raise(flags);
    });
}

} // namespace

int32_t ispSetParamHue(RawImageInfo* info, int32_t degrees) {
    return SetInteger(info, &RecordValues::hue, degrees, kHues, kHueSatDirty | kFinishDirty);
}

int32_t ispGetParamHue(RawImageInfo* info, int32_t* degrees) {
    return GetInteger(info, &RecordValues::hue, kHues, degrees);
}

int32_t ispSetParamSaturation(RawImageInfo* info, int32_t saturation) {
    return SetInteger(info, &RecordValues::saturation, saturation, kSignedPercent,
                      kHueSatDirty | kFinishDirty);
}

int32_t ispGetParamSaturation(RawImageInfo* info, int32_t* saturation) {
    return GetInteger(info, &RecordValues::saturation, kSignedPercent, saturation);
}

int32_t ispSetParamDPPHueSaturation(RawImageInfo* info, int32_t hue, int32_t saturation) {
    // Hue and saturation are stored by separate calls with flags of their own, so a change of one
    // does not need a change of the other.
    SetInteger(info, &RecordValues::dppHue, hue, kDppHues, kHueSatDirty | kFinishDirty);
    return SetInteger(info, &RecordValues::dppSaturation, saturation, kSignedPercent, kFinishDirty);
}

// The length is not passed: the array must hold kIspColorAdjustmentCount values.
int32_t ispSetParamColorAdjustment(RawImageInfo* info, const int32_t* values) {
    if (!values)
        return kIspBadArgument;
    return WithRecord(info, [&](ParamRecord& record) {
        // Only the last kColorClassCount adjustments have a flag in colorAdjustHueDirty; the entry
        // at kFirstFlagged belongs to flag 0.
        constexpr int32_t kFirstFlagged = kIspColorAdjustmentCount - kColorClassCount;
        for (int32_t k = 0; k < kIspColorAdjustmentCount; ++k) {
            // Entries are compared one by one, so a class whose value stays the same is not
            // marked, and an identical array raises nothing.
            if (record.colorAdjustment[k] == values[k])
                continue;
            record.colorAdjustment[k] = values[k];
            if (k >= kFirstFlagged)
                record.colorAdjustHueDirty[k - kFirstFlagged] = true;
            record.Raise(kFinishDirty);
        }
    });
}

int32_t ispGetParamColorAdjustment(RawImageInfo* info, int32_t* values) {
    // The caller's array must have room for the whole of colorAdjustment.
    if (!values)
        return kIspBadArgument;
    return WithRecord(info, [&](ParamRecord& record) { std::ranges::copy(record.colorAdjustment, values); });
}

int32_t ispSetParamMonoMixRGB(RawImageInfo* info, int32_t first, int32_t second, int32_t third,
                              int32_t fourth, uint8_t mode) {
    // The weights and the mode are kept in two fields, and a change of either calls for finishing
    // again.
    SetField(info, &RecordValues::monoMixRGB, {first, second, third, fourth}, kFinishDirty);
    return SetField(info, &RecordValues::monoMix, mode, kFinishDirty);
}

int32_t ispSetParamWorkColorSpace(RawImageInfo* info, int32_t code) {
    // The host's own space is refused here, as it is valid just for the output.
    if (!IsBuiltInSpace(code))
        return kIspBadArgument;
    return SetColorSpace(info, &RecordValues::workColorSpace, code, kGroupsDirty);
}

int32_t ispSetParamOutputColorSpace(RawImageInfo* info, int32_t code) {
    // kIspHostColorSpace is not built in but is accepted for the output; while it is chosen,
    // setting the 8-bit colour hook raises kFinishDirty as well.
    if (!IsBuiltInSpace(code) && code != kIspHostColorSpace)
        return kIspBadArgument;
    // Changing the output raises kFinishDirty, whereas the working space raises kGroupsDirty.
    return SetColorSpace(info, &RecordValues::outputColorSpace, code, kFinishDirty);
}

int32_t ispSetParamCameraProfile(RawImageInfo* info, const int32_t* weights) {
    if (!weights)
        return kIspBadArgument;
    return WithRecord(info, [&](ParamRecord& record) {
        // Reads as many weights as the record holds, so the host's array must be at least that
        // long. Equal weights skip both the matrix and the flags.
        if (std::equal(record.cameraProfile.begin(), record.cameraProfile.end(), weights))
            return;
        std::copy_n(weights, kIspCameraProfileCount, record.cameraProfile.begin());
        // Derived from the weights just stored, so the two must be changed together.
        record.profileMatrix = ProfileMatrixOf(record.cameraProfile);
        record.Raise(kScaleDirty | kGroupsDirty);
    });
}
