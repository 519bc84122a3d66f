/*
 * Stores settings for the whole process by writing the shared `switches` object. A value is taken
 * as given, and a call is refused just for a null pointer or an info without a context, before
 * anything is written.
 */
#include "raw/core/context/switches.h"

#include "raw/core/context/context.h"
#include "raw/raw.h"

using namespace raw;

namespace {

// The type comes from the setting alone, so a braced list such as {low, high} converts to whatever
// the setting holds.
template <typename Value>
int32_t Switch(Value& setting, std::type_identity_t<Value> value) {
    setting = value;
    return kIspOk;
}

} // namespace

int32_t ispSetParamRotationExt(uint8_t on) {
    return Switch(switches.rotationExt, on != 0);
}

int32_t ispSetParamIsFilllight(uint8_t on) {
    return Switch(switches.isFilllight, on != 0);
}

int32_t ispSetParamIsScale(uint8_t on) {
    return Switch(switches.isScale, on != 0);
}

int32_t ispSetParamEnableCuda(uint8_t on) {
    return Switch(switches.enableCuda, on != 0);
}

int32_t ispSetParamIsDefaultDenoiseSharp(uint8_t on) {
    return Switch(switches.isDefaultDenoiseSharp, on != 0);
}

int32_t ispSetNoiseType(int32_t type) {
    return Switch(switches.noiseType, type);
}

// The info is checked for a context and then plays no part: the method applies to the process, not
// to that picture.
int32_t ispSetParamIntmethod(RawImageInfo* info, int32_t method) {
    return ContextOf(info) ? Switch(switches.demosaicMethod, method) : kIspBadArgument;
}

// Needs at least three readable bytes.
int32_t ispSetParamGlobalSetting(const uint8_t* bytes) {
    if (!bytes)
        return kIspBadArgument;
    ispSetParamRotationExt(bytes[0]);
    ispSetParamIsFilllight(bytes[1]);
    return ispSetParamIsScale(bytes[2]);
}

int32_t ispSetParamBackGroundColor(uint8_t red, uint8_t green, uint8_t blue) {
    return Switch(switches.background, {blue, green, red});
}

int32_t ispSetParamExposureWarningValue(int32_t low, int32_t high) {
    return Switch(switches.exposureWarning, {low, high});
}

// Reads a fresh WarningLevels, so it gives 3 and 254 even after the setting was changed.
int32_t ispGetParamDefaultExposureWarningValue(int32_t* low, int32_t* high) {
    if (!low || !high)
        return kIspBadArgument;
    *low = WarningLevels{}.low;
    *high = WarningLevels{}.high;
    return kIspOk;
}
