// Private: the connected red pixels in a window around a region, found with a threshold of the window's own.
#pragma once

#include "tools/redeye/base/measures.h"

namespace redeye {

class Blob {
public:
    // `levels` holds the window's redness levels; both are at most 255 pixels a side.
    Blob(const YccPicture& window, const Plane& levels)
        : window_(window), levels_(levels), rows_(window.height) {}

    // Takes the one blob above the threshold that has clearly the most pixels around the region. False when
    // there is none.
    bool Find(int threshold, const Box& region);
    // Lets it take in what continues it. False when that doesn't end within the window and the extent, or
    // leaves it oblong.
    bool GrowEyeRegion(int threshold, int extent);

    const Box& Bounds() const { return box_; }
    template <class Visit>
    void ForPixels(Visit visit) const {
        for (int y = box_.top; y <= box_.bottom; ++y)
            for (const Run& run : rows_[y])
                for (int x = run.first; x <= run.last; ++x)
                    visit(x, y);
    }
    bool Holds(int x, int y) const {
        return std::ranges::any_of(rows_[y], [&](const Run& run) { return x >= run.first && x <= run.last; });
    }

private:
    struct Run {
        int first, last, label = 0;
    };

    bool Follows(int x, int y, int fromX, int fromY) const;
    int ExtendRun(Run& run, int y, int previousEnd, int nextStart) const;
    bool CollectRuns();
    int LabelBlobs();
    bool ChooseBlob(int count, const Box& region);
    int GrowRunsInRows();
    int GrowRunsFrom(Run run, int from, int y);

    const YccPicture window_;
    const Plane levels_;
    std::vector<std::vector<Run>> rows_; // each in the order of its columns
    int runCount_ = 0, threshold_ = 0;
    Box box_{};
};

} // namespace redeye
