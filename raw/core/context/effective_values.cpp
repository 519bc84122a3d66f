/*
 * Exposure multiplies its parts, while brightness and shadows add theirs. The others start at the
 * base and go a share of the way to a limit, so a full setting ends at that limit whatever the
 * base. Nothing is stored; each call reads the values as they stand.
 */
#include "raw/core/context/effective_values.h"

#include <cmath>

namespace raw {

int32_t MoveTowardLimit(int32_t value, int32_t base) {
    // In 64 bits, because bases and colour adjustments are stored unchecked.
    constexpr int64_t kLimit = 100;
    // The way is measured to the limit on the value's side. With base 20, a value of 50 gives 20 +
    // 80 / 2 = 60, and -50 gives 20 - 120 / 2 = -40.
    const int64_t way = value < 0 ? kLimit + base : kLimit - base;
    return static_cast<int32_t>(std::clamp<int64_t>(base + way * value / kLimit, INT32_MIN, INT32_MAX));
}

float GetExposureGain(const RawContext& context, const RecordValues& record) {
    // The base is in stops, the other two are factors already.
    const double base = static_cast<float>(std::pow(2.0, record.base.exposure));
    return static_cast<float>(base * record.exposureGain * context.modeGain);
}

float GetEffectiveBrightness(const RawContext& context, const RecordValues& record) {
    const double base = static_cast<float>(record.base.brightness * 0.01);
    return static_cast<float>(base + record.brightness + context.modeBrightness * 0.01);
}

float GetEffectiveShadows(const RawContext& context, const RecordValues& record) {
    return static_cast<float>(context.modeShadows * 0.001 + record.shadows);
}

float GetEffectiveFillLight(const RecordValues& record) {
    const double base = record.base.fillLight;
    // Half the setting is the share of the way to 2 or -2: base 1 and setting 1 give 1.5.
    const double way = record.fillLight >= 0 ? 2 - base : 2 + base;
    return static_cast<float>(base + way * 0.5 * record.fillLight);
}

float GetEffectiveContrast(const RecordValues& record) {
    const double base = static_cast<float>(1 + record.base.contrast * 0.005);
    // Here 1 is neutral and the limits are 0.5 and 1.5. A base of 20 becomes 1.1, and a setting of
    // 1.25 then gives 1.1 + 0.5 * 0.4 = 1.3.
    const double way = record.contrast >= 1 ? 1.5 - base : base - 0.5;
    return static_cast<float>(base + 2 * (record.contrast - 1.0) * way);
}

int32_t GetEffectiveSaturation(const RecordValues& record) {
    return MoveTowardLimit(record.saturation, record.base.saturation);
}

int32_t GetEffectiveSharpness(const RecordValues& record) {
    return MoveTowardLimit(record.sharpness, record.base.sharpness);
}

ColorAdjustment GetEffectiveColorAdjustment(const RecordValues& record) {
    ColorAdjustment values;
    for (size_t k = 0; k < values.size(); ++k)
        values[k] = MoveTowardLimit(record.colorAdjustment[k], record.base.colorAdjustment[k]);
    return values;
}

} // namespace raw
