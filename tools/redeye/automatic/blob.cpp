/*
 * Splits the red pixels of a window into horizontal runs, row by row, and keeps the one connected
 * blob that best covers a region. Finding starts runs at clearly red pixels, labels those that
 * touch across rows and drops all but the winner. Growing then alternates between lengthening runs
 * along their rows and starting new ones above and below, until nothing is added. It relies on the
 * runs and the box that finding has left.
 */
#include "tools/redeye/automatic/blob.h"

namespace redeye {
namespace {

constexpr int kMostRuns = 4096;

bool HasBlobColor(Ycc c) {
    return c.cr >= 8 && c.y >= 25 && c.y <= 199 && LeansToRed(c, 20, 16);
}

} // namespace

// Judges a pixel by a lower redness limit than HasBlobColor, but also against the neighbour it is
// reached from: gradual shading is followed, while a jump of more than 63 levels stops the growth.
bool Blob::Follows(int x, int y, int fromX, int fromY) const {
    const Ycc c = window_.YccAt(x, y);
    const int level = levels_.At(x, y);
    return c.y >= 25 && c.cr >= 6 && LeansToRed(c, 12, 10) && level >= threshold_ &&
           std::abs(level - levels_.At(fromX, fromY)) <= 63 &&
           std::abs(c.y - window_.YccAt(fromX, fromY).y) <= kFarLuma;
}

// Answers the pixels added.
int Blob::ExtendRun(Run& run, int y, int previousEnd, int nextStart) const {
    // `previousEnd` and `nextStart` are not taken themselves, so -1 and the window's width keep
    // the run inside. Growing from 5..7 to 3..8 answers 3.
    const int before = run.last - run.first;
    while (run.first - 1 > previousEnd && Follows(run.first - 1, y, run.first, y))
        --run.first;
    while (run.last + 1 < nextStart && Follows(run.last + 1, y, run.last, y))
        ++run.last;
    return run.last - run.first - before;
}

bool Blob::CollectRuns() {
    for (int y = 0; y < window_.height; ++y) {
        std::vector<Run>& row = rows_[y];
        const auto reaches = [&](int x, int level) {
            return x < window_.width && levels_.At(x, y) >= level && HasBlobColor(window_.YccAt(x, y));
        };
        for (int x = 0; x < window_.width; ++x) {
            // A run has to start above the threshold, but may go on at it.
            if (!reaches(x, threshold_ + 1))
                continue;
            Run run{x, x};
            while (reaches(run.last + 1, threshold_))
                ++run.last;
            ExtendRun(run, y, row.empty() ? -1 : row.back().last, window_.width);
            // Runs that touch become one, so a row's runs stay apart.
            if (!row.empty() && row.back().last + 1 == run.first)
                row.back().last = run.last;
            else if (row.push_back(run); ++runCount_ > kMostRuns)
                return false;
            x = run.last;
        }
    }
    return true;
}

// A blob's label is the number of its first run. Answers the number of runs.
int Blob::LabelBlobs() {
    std::vector<int> earlier;
    const auto firstOf = [&](int label) {
        while (earlier[label] != label)
            label = earlier[label];
        return label;
    };
    for (size_t y = 0; y < rows_.size(); ++y) {
        for (Run& run : rows_[y]) {
            earlier.push_back(run.label = static_cast<int>(earlier.size()));
            for (const Run& above : y > 0 ? std::span(rows_[y - 1]) : std::span<Run>()) {
                if (run.first <= above.last && above.first <= run.last) {
                    // The smaller number wins, so links lead down to a first run. If runs 0 and 1
                    // both lie over run 2, first 2 is linked to 0, then 1 to 0, and all three
                    // share a label.
                    const int one = firstOf(run.label), other = firstOf(above.label);
                    earlier[std::max(one, other)] = std::min(one, other);
                }
            }
        }
    }
    for (std::vector<Run>& row : rows_)
        for (Run& run : row)
            run.label = firstOf(run.label);
    return static_cast<int>(earlier.size());
}

bool Blob::ChooseBlob(int count, const Box& region) {
    struct Tally {
        std::optional<Box> box;
        int inSquare = 0;
    };
    const Box square =
        Box::Around(region.CenterX(), region.CenterY(), std::max(region.Width(), region.Height()) >> 1);
    std::vector<Tally> blobs(count);
    for (int y = 0; y < window_.height; ++y) {
        for (const Run& run : rows_[y]) {
            const Box line{run.first, y, run.last, y};
            Tally& blob = blobs[run.label];
            blob.box = blob.box.value_or(line).With(line);
            blob.inSquare += line.Within(square).Area();
        }
    }
    // A blob at the window's border may go on outside it, so it can't win. This also leaves growth
    // a free pixel on each side.
    for (Tally& blob : blobs)
        if (blob.box && !window_.Bounds().Grown(-1).Encloses(*blob.box))
            blob.inSquare = 0;
    const auto best = std::ranges::max_element(blobs, {}, &Tally::inSquare);
    // The best one counts itself, so more than one means a rival: against 100 pixels in the
    // square, 91 make the choice fail and 90 don't.
    if (best == blobs.end() || best->inSquare == 0 || std::ranges::count_if(blobs, [&](const Tally& blob) {
                                                          return 10 * blob.inSquare > 9 * best->inSquare;
                                                      }) > 1)
        return false;
    for (std::vector<Run>& row : rows_)
        runCount_ -= static_cast<int>(
            std::erase_if(row, [&](const Run& run) { return run.label != best - blobs.begin(); }));
    box_ = *best->box;
    return true;
}

// Adds to the rows without clearing them, so a Blob can be searched only once.
bool Blob::Find(int threshold, const Box& region) {
    threshold_ = threshold;
    return CollectRuns() && ChooseBlob(LabelBlobs(), region);
}

// Answers the pixels added.
int Blob::GrowRunsInRows() {
    int added = 0;
    for (int y = box_.top; y <= box_.bottom; ++y) {
        std::vector<Run>& row = rows_[y];
        for (size_t i = 0; i < row.size(); ++i) {
            added += ExtendRun(row[i], y, i > 0 ? row[i - 1].last : -1,
                               i + 1 < row.size() ? row[i + 1].first : window_.width);
            box_ = box_.With({row[i].first, y, row[i].last, y});
            if (i > 0 && row[i - 1].last + 1 == row[i].first) {
                row[i - 1].last = row[i].last;
                // Stepping back makes the loop go on with the run that has moved into this place.
                row.erase(row.begin() + static_cast<ptrdiff_t>(i--));
                --runCount_;
            }
        }
    }
    return added;
}

// New runs in row y where it is still free beside a run of the row `from`. Answers how many.
int Blob::GrowRunsFrom(Run run, int from, int y) {
    const auto joins = [&](int x) { return x <= run.last && !Holds(x, y) && Follows(x, y, x, from); };
    int added = 0;
    for (int x = run.first; x <= run.last; ++x) {
        if (!joins(x))
            continue;
        const int first = x;
        while (joins(x + 1))
            ++x;
        // The new run may touch others in its row. GrowRunsInRows joins them in the next round,
        // and needs the column order for it.
        rows_[y].insert(std::ranges::upper_bound(rows_[y], first, {}, &Run::first), {first, x});
        box_ = box_.With({first, y, x, y});
        ++added;
    }
    runCount_ += added;
    return added;
}

bool Blob::GrowEyeRegion(int threshold, int extent) {
    threshold_ = threshold;
    const Box inner = window_.Bounds().Grown(-1);
    for (int added = 1; added > 0;) {
        added = GrowRunsInRows();
        // `box_.bottom` is read anew each time, so growth can run down in one pass but rises by
        // one row a round. The rows y - 1 and y + 1 exist because the box was inside `inner`
        // before the round.
        for (int y = box_.top; y <= std::min(box_.bottom, inner.bottom); ++y)
            for (const Run& run : rows_[y])
                added += GrowRunsFrom(run, y, y - 1) + GrowRunsFrom(run, y, y + 1);
        if (!inner.Encloses(box_) || box_.Width() > extent || box_.Height() > extent || runCount_ > kMostRuns)
            return false;
    }
    const int width = box_.Width(), height = box_.Height();
    // A box of 16 by 5 just passes; 17 by 5 is too oblong.
    return 32 * height >= 10 * width && 32 * width >= 10 * height && std::abs(width - height) <= 18 &&
           (width >= 2 || height >= 2);
}

} // namespace redeye
