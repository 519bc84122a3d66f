// Private: makes an eye of a red region, if its blob has a pupil's colour, surroundings and round edge.
#pragma once

#include "tools/redeye/automatic/red_regions.h"

namespace redeye {

struct EyeRecord {
    Eye eye;
    int insideLevel = 0, outsideLevel = 0;
    bool isSuppressed = false;

    int Contrast() const { return insideLevel - outsideLevel; }
};

constexpr int kLargestWindow = 255;

// The window is a part of the picture, and so is the region's box; `levels` has room for the largest window.
// The eye is in the picture's coordinates.
std::optional<EyeRecord> FitEye(const YccPicture& picture, const Box& window, const Box& box,
                                const RedRegion& region, int extent, uint8_t* levels);

} // namespace redeye
