// Private to raw/. What all setters and getters do alike.
#pragma once

#include "raw/core/context/context.h"

#include <cmath>

namespace raw {

struct Range {
    int32_t low, high;

    int32_t Limit(int32_t value) const { return std::clamp(value, low, high); }
    bool Holds(int32_t value) const { return value >= low && value <= high; }
};
constexpr Range kPercent = {0, 100};
constexpr Range kSignedPercent = {-100, 100};

inline bool NearlyEqual(double a, double b) {
    return std::abs(a - b) < kNegligible;
}

// Runs `work` on the current record for an export.
template <typename Work>
int32_t WithRecord(const RawImageInfo* info, Work work) {
    ParamRecord* record = GetCurrentRecord(info);
    if (!record)
        return kIspBadArgument;
    return Guarded([&] { return work(*record); });
}

// Stores a value and raises the flags, unless it is there already.
template <typename Value>
int32_t SetField(const RawImageInfo* info, Value RecordValues::*field, const Value& value, uint32_t flags) {
    return WithRecord(info, [&](ParamRecord& record) {
        if (record.*field != value)
            record.Raise(flags);
        record.*field = value;
    });
}

// The same within limits. A value beyond them always counts as a change.
int32_t SetInteger(const RawImageInfo* info, int32_t RecordValues::*field, int32_t value, Range range,
                   uint32_t flags);
int32_t SetReal(const RawImageInfo* info, float RecordValues::*field, float value, float low, float high,
                uint32_t flags);
// Stores percent / 100.
int32_t SetFraction(const RawImageInfo* info, float RecordValues::*field, int32_t percent, Range range,
                    uint32_t flags);

int32_t GetInteger(const RawImageInfo* info, int32_t RecordValues::*field, Range range, int32_t* value);

} // namespace raw
