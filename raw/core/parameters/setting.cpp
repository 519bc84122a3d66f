/*
 * Sets and reads one number in the current record, reached through WithRecord. SetFraction is a
 * thin layer over SetReal; the setters raise their flags only when the given value differs from
 * the stored one.
 */
#include "raw/core/parameters/setting.h"

namespace raw {

int32_t SetInteger(const RawImageInfo* info, int32_t RecordValues::*field, int32_t value, Range range,
                   uint32_t flags) {
    return WithRecord(info, [&](ParamRecord& record) {
        if (record.*field == value)
            return;
        record.*field = range.Limit(value);
        record.Raise(flags);
    });
}

int32_t SetReal(const RawImageInfo* info, float RecordValues::*field, float value, float low, float high,
                uint32_t flags) {
    // NaN would pass std::clamp unchanged, as both of its comparisons fail.
    if (std::isnan(value))
        return kIspBadArgument;
    return WithRecord(info, [&](ParamRecord& record) {
        if (NearlyEqual(record.*field, value))
            return;
        record.*field = std::clamp(value, low, high);
        record.Raise(flags);
    });
}

int32_t SetFraction(const RawImageInfo* info, float RecordValues::*field, int32_t percent, Range range,
                    uint32_t flags) {
    // With kPercent, 150 becomes 1.5 and is cut to 1, since the limits are divided as well.
    const auto fraction = [](int32_t value) { return static_cast<float>(value / 100.0); };
    return SetReal(info, field, fraction(percent), fraction(range.low), fraction(range.high), flags);
}

int32_t GetInteger(const RawImageInfo* info, int32_t RecordValues::*field, Range range, int32_t* value) {
    if (!value)
        return kIspBadArgument;
    return WithRecord(info, [&](ParamRecord& record) { *value = range.Limit(record.*field); });
}

} // namespace raw
