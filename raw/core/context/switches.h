// Private to raw/. The settings that hold for every picture of the process; raw/raw.h explains them.
#pragma once

#include <array>
#include <cstdint>

namespace raw {

// In 8-bit levels: a pixel below `low` is a lost shadow, one above `high` a lost highlight.
struct WarningLevels {
    int32_t low = 3, high = 254;

    bool operator==(const WarningLevels&) const = default;
};

struct Switches {
    bool rotationExt = false;
    bool isFilllight = false;
    bool isScale = true;
    bool enableCuda = true;
    bool vectorBodies = true;    // only tests turn them off, to compare
    int32_t demosaicMethod = 13; // as given: the demosaic stage refuses what it does not know
    bool isDefaultDenoiseSharp = true;
    int32_t noiseType = 0;
    std::array<uint8_t, 3> background = {128, 128, 128}; // blue, green, red: where no picture falls
    WarningLevels exposureWarning;

    bool operator==(const Switches&) const = default;
};

inline Switches switches;

} // namespace raw
