// The parameters of lens and geometry.
#include "raw/core/context/switches.h"
#include "raw/core/parameters/setting.h"
#include "raw/raw.h"

using namespace raw;

namespace {

// Vignetting goes without kRawEditDirty and raises kGroupsDirty alone, so the setters below do not
// all take the same flags.
constexpr uint32_t kPixelsMoved = kRawEditDirty | kGroupsDirty;
constexpr float kLargestRotation = 180;

} // namespace

int32_t ispSetParamChromRed(RawImageInfo* info, int32_t amount) {
    // The amount is limited to -100 to 100 and stored as a fraction, so 50 becomes 0.5 and 300
    // becomes 1. Storing the value already held raises no flag.
    return SetFraction(info, &RecordValues::chromRed, amount, kSignedPercent, kPixelsMoved);
}

int32_t ispSetParamChromBlue(RawImageInfo* info, int32_t amount) {
    return SetFraction(info, &RecordValues::chromBlue, amount, kSignedPercent, kPixelsMoved);
}

int32_t ispSetParamVignettingAmount(RawImageInfo* info, int32_t amount) {
    return SetFraction(info, &RecordValues::vignettingAmount, amount, kSignedPercent, kGroupsDirty);
}

int32_t ispSetParamVignettingMidpoint(RawImageInfo* info, int32_t midpoint) {
    return SetFraction(info, &RecordValues::vignettingMidpoint, midpoint, kPercent, kGroupsDirty);
}

int32_t ispSetParamDistortionRate(RawImageInfo* info, int32_t amount) {
    return SetFraction(info, &RecordValues::distortionRate, amount, kSignedPercent, kPixelsMoved);
}

int32_t ispSetParamDistortionCenter(RawImageInfo* info, int32_t amount) {
    return SetFraction(info, &RecordValues::distortionCenter, amount, kSignedPercent, kPixelsMoved);
}

int32_t ispSetParamPersVert(RawImageInfo* info, int32_t amount) {
    return SetFraction(info, &RecordValues::persVert, amount, kSignedPercent, kPixelsMoved);
}

int32_t ispSetParamPersHori(RawImageInfo* info, int32_t amount) {
    return SetFraction(info, &RecordValues::persHori, amount, kSignedPercent, kPixelsMoved);
}

int32_t ispSetParamDeblooming(RawImageInfo* info, uint8_t on) {
    return SetField(info, &RecordValues::deblooming, on, kPixelsMoved);
}

int32_t ispSetParamRotation(RawImageInfo* info, float degrees) {
    // The switch is read at each call. With it on, the picture lies on a larger square canvas, and
    // a new angle also puts the source stage out of date.
    const uint32_t flags = switches.rotationExt ? kPixelsMoved | kSourceDirty : kPixelsMoved;
    // An angle outside the limits is moved to the nearer one, so 200 is stored as 180, while NaN
    // is refused as a bad argument.
    return SetReal(info, &RecordValues::rotation, degrees, -kLargestRotation, kLargestRotation, flags);
}

int32_t ispSetParamImageCropResize(RawImageInfo* info, int32_t left, int32_t right, int32_t top,
                                   int32_t bottom, int32_t width, int32_t height) {
    return WithRecord(info, [&](ParamRecord& record) {
        // Both are stored as given, and no dirty flag is raised for them.
        record.crop = {left, right, top, bottom};
        record.resize = {width, height};
    });
}
