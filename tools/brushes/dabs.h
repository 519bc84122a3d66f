// Private: the places along a stroke at which the tip is put down.
#pragma once

#include "platform/types.h"

#include <utility>
#include <vector>

namespace tools::brushes {

struct Dab {
    POINT at;       // in the picture
    float pressure; // 0 to 1; 0 also for the mouse, which has none
};

class DabList {
public:
    // The first dab lies on the first point. A spacing below 1 counts as 1.
    DabList(Dab first, int32_t spacing);

    // Places the dabs on the way to the next point of the stroke.
    void PlaceDabs(Dab point);
    // One more where the stroke is now.
    void RepeatLastPoint() { pending_.push_back(lastPoint_); }

    std::vector<Dab> TakePending() { return std::exchange(pending_, {}); }

private:
    std::vector<Dab> pending_;
    Dab lastPoint_;
    // These three are in sixteenths of a pixel.
    POINT lastDab_;
    double spacing_;
    double carried_ = 0;
};

} // namespace tools::brushes
