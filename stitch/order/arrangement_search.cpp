// Finds the arrangement whose links cost least: depth first, the cheapest candidate first, leaving out
// whatever can't become better than the best one found so far.
#include "stitch/order/orderer.h"

#include <algorithm>
#include <limits>
#include <utility>

namespace {

// Enough for any set that overlaps; pictures that don't would otherwise be tried for hours.
constexpr int kMaximumSteps = 20'000'000;
constexpr int kStepsBetweenReports = 1 << 16;

} // namespace

// What both searches share. Every start goes on from the best arrangement of those before it.
struct ImageOrderer::Search {
    double best = std::numeric_limits<double>::max();
    // The best ones stay empty until a whole arrangement is found, which is how the callers
    // recognise a search without result.
    std::vector<OrderSlot> slots, bestSlots;

    Search(int pictures, ProgressBand band)
        : slots(pictures), used_(pictures), cheapest_(pictures, kUnreachable), band_(band) {}
    virtual ~Search() = default;

    // Starts with the bound over all pictures; Place then takes the start's own share off, since
    // no link has to lead to it. If one picture is in no kept list, only an arrangement that
    // starts with it can pass.
    void From(int start) {
        rest_ = {};
        for (const double cheapest : cheapest_)
            rest_.Add(cheapest);
        slots[0] = {.picture = start};
        if (Place(start, 0)) {
            Extend(1, 0);
            TakeBack(start);
        }
    }

protected:
    // Fills the places from this one on; the links so far cost so much.
    virtual void Extend(int place, double cost) = 0;

    // What the kept candidates of the lists cost at least.
    void SetCheapest(const std::vector<CandidateList>& lists) {
        // Keeps the minimum over all calls, so a grid can call it once for each direction.
        // Whichever link brings a picture in, it then costs no less than this.
        for (const CandidateList& list : lists)
            for (int i = 0; i < list.kept; ++i) {
                double& cheapest = cheapest_[list.all[i].picture];
                cheapest = std::min(cheapest, list.all[i].cost);
            }
    }

    // Marks a picture as placed and tells whether the rest can still beat the best. Every picture left costs
    // at least its cheapest link; the slack covers the rounding of this other order of adding.
    bool Place(int picture, double cost) {
        // Written so that a cost that equals the best is refused, and one that is not a number as
        // well.
        if (used_[picture] || !(cost < best))
            return false;
        Rest rest = rest_;
        rest.Add(cheapest_[picture], -1);
        // With a best of 10, links of 6 so far and at least 4.5 for the rest, the branch ends
        // here. GoOn comes last, so only candidates that pass the other tests count as steps.
        if (rest.unreachable > 0 || cost + rest.cost > best * (1 + 1e-9) || !GoOn())
            return false;
        used_[picture] = true;
        // The former bound is kept as a whole, because subtracting and adding again would gather
        // rounding errors. TakeBack must therefore follow each successful Place, in reverse order,
        // and never a refused one.
        before_.push_back(std::exchange(rest_, rest));
        return true;
    }
    void TakeBack(int picture) {
        used_[picture] = false;
        rest_ = before_.back();
        before_.pop_back();
    }

    static void SetRightLink(OrderSlot& slot, const Candidate& link) {
        slot.rightDx = link.dx;
        slot.rightDy = link.dy;
        slot.cost = link.cost;
    }

private:
    static constexpr double kUnreachable = std::numeric_limits<double>::infinity();

    // What the pictures that are left cost at least.
    struct Rest {
        // Unreachable pictures are counted apart from the sum: taking infinity off an infinite sum
        // would give no number.
        double cost = 0;
        int unreachable = 0;

        void Add(double cheapest, int sign = 1) {
            if (cheapest == kUnreachable)
                unreachable += sign;
            else
                cost += sign * cheapest;
        }
    };

    // Steps are counted over all starts and, in a grid, all widths. Once they run out, each
    // further Place is refused, so the recursion unwinds and the best arrangement so far remains.
    // Progress has 20,000,000 / 65,536 + 1 = 306 parts.
    bool GoOn() {
        if (++steps_ % kStepsBetweenReports == 0)
            band_.Report(steps_ / kStepsBetweenReports, kMaximumSteps / kStepsBetweenReports + 1);
        return steps_ < kMaximumSteps;
    }

    std::vector<char> used_;
    std::vector<double> cheapest_;
    Rest rest_;
    std::vector<Rest> before_; // as it was before each picture placed
    ProgressBand band_;
    int steps_ = 0;
};

// Chains pictures through their right links alone. A column is searched in the same way; only the
// shape that SearchLine reports differs.
struct ImageOrderer::LineSearch : Search {
    const std::vector<CandidateList>& right;
    bool isRing;

    LineSearch(const std::vector<CandidateList>& right, int layout, ProgressBand band)
        : Search(int(right.size()), band), right(right), isRing(layout == kLayoutRing) {
        SetCheapest(right);
    }

    void Extend(int place, double cost) override {
        // The reference stays valid through the recursion, as the slots never change their number.
        OrderSlot& last = slots[place - 1];
        const CandidateList& list = right[last.picture];
        if (place == int(slots.size())) {
            // The link from the last picture to the first is recorded for every layout, but only a
            // ring pays for it. Where it is unknown, the ring pays the threshold instead of being
            // given up.
            const Candidate* closing = list.Find(slots[0].picture);
            SetRightLink(last, closing ? *closing : Candidate{0, 0, 0, LinkThreshold(kLayoutRing)});
            cost += isRing ? last.cost : 0;
            // Needed although Place has compared the cost: the closing link was added since.
            if (cost < best) {
                best = cost;
                bestSlots = slots;
            }
            return;
        }
        for (int i = 0; i < list.kept; ++i) {
            const Candidate& next = list.all[i];
            if (!Place(next.picture, cost + next.cost))
                continue;
            SetRightLink(last, next);
            // Assigning a fresh slot also clears the links that an earlier branch left there.
            slots[place] = {.picture = next.picture};
            Extend(place + 1, cost + next.cost);
            TakeBack(next.picture);
        }
    }
};

Arrangement ImageOrderer::SearchLine(int layout, ProgressBand band) {
    const int count = session_.grid.count;
    Arrangement found;
    found.columns = layout == kLayoutColumn ? 1 : count;
    found.rows = layout == kLayoutColumn ? count : 1;
    LineSearch search(right_, layout, band);
    for (int start = 0; start < count; ++start)
        search.From(start);
    // The search often ends long before its steps run out, so the band is completed here.
    ReportProgress(band.end);
    if (search.bestSlots.empty())
        return found;
    found.slots = std::move(search.bestSlots);
    // Five pictures have 5 links in a ring and 4 otherwise. A single picture in a row has none,
    // hence the test before dividing.
    const int links = layout == kLayoutRing ? count : count - 1;
    found.meanCost = links > 0 ? search.best / links : 0;
    return found;
}

// Fills the rows one after the other.
struct ImageOrderer::GridSearch : Search {
    const std::vector<CandidateList>&right, &lower;
    // The width must be set before From is called, since Extend divides by it. The best one is
    // stored with its slots, because one search goes through several widths.
    int columns = 0, bestColumns = 0;

    GridSearch(const std::vector<CandidateList>& right, const std::vector<CandidateList>& lower,
               ProgressBand band)
        : Search(int(right.size()), band), right(right), lower(lower) {
        SetCheapest(right);
        SetCheapest(lower);
    }

    void Extend(int place, double cost) override {
        if (place == int(slots.size())) {
            // No comparison is needed: Place let the last picture in only because this same total
            // was below the best.
            best = cost;
            bestSlots = slots;
            bestColumns = columns;
            return;
        }
        // With 3 columns, place 3 takes its candidates from below slot 0, and place 4 from the
        // right of slot 3 with slot 1 above it. Places start from 1 here, so the first of a row
        // always has one above.
        const bool firstOfRow = place % columns == 0;
        OrderSlot* above = place >= columns ? &slots[place - columns] : nullptr;
        const CandidateList& list = firstOfRow ? lower[above->picture] : right[slots[place - 1].picture];
        for (int i = 0; i < list.kept; ++i) {
            const Candidate& next = list.all[i];
            // A pair that isn't known to lie one above the other costs the threshold but stays
            // possible. In the top row there is nothing to pay.
            Candidate vertical{next.picture, 0, 0, above ? LinkThreshold(kLayoutTiles) : 0};
            if (firstOfRow)
                vertical = next;
            else if (const Candidate* known = above ? lower[above->picture].Find(next.picture) : nullptr)
                vertical = *known;
            // For the first of a row the candidate is itself the vertical link, so it is added
            // only once.
            const double total = cost + vertical.cost + (firstOfRow ? 0 : next.cost);
            if (!Place(next.picture, total))
                continue;
            slots[place] = {.picture = next.picture};
            if (!firstOfRow)
                SetRightLink(slots[place - 1], next);
            if (above) {
                above->lowerDx = vertical.dx;
                above->lowerDy = vertical.dy;
                above->lowerCost = vertical.cost;
            }
            Extend(place + 1, total);
            TakeBack(next.picture);
        }
    }
};

Arrangement ImageOrderer::SearchGrid(int maximumColumns, int maximumRows, ProgressBand band) {
    const ImageGrid& grid = session_.grid;
    const int count = grid.count;
    const auto fits = [&](int columns) {
        return columns > 0 && count % columns == 0 && columns <= maximumColumns &&
               count / columns <= maximumRows;
    };
    std::vector<int> widths;
    if (!session_.chooseGrid) {
        widths.push_back(grid.columns);
    } else {
        // A single row or column is no grid, so 12 pictures are tried from 2 to 6 columns; fits
        // then drops 5, which leaves a remainder.
        for (int columns = 2; columns <= std::min(count / 2, maximumColumns); ++columns)
            widths.push_back(columns);
    }

    GridSearch search(right_, lower_, band);
    int fallback = 0;
    for (int columns : widths) {
        if (!fits(columns))
            continue;
        if (fallback == 0)
            fallback = columns;
        // The best cost carries over from one width to the next, so a later width must beat the
        // totals of the earlier ones.
        search.columns = columns;
        for (int start = 0; start < count; ++start)
            search.From(start);
    }
    ReportProgress(band.end);
    Arrangement found;
    if (search.bestSlots.empty()) {
        // Without a result only the shape is given: the first width that fits, or else at most two
        // columns. With no pictures both numbers are 0.
        found.columns = fallback > 0 ? fallback : std::min(2, count);
        found.rows = found.columns > 0 ? count / found.columns : 0;
        return found;
    }
    found.slots = std::move(search.bestSlots);
    found.columns = search.bestColumns;
    found.rows = count / found.columns;
    // Links to the right plus links downwards: 4 columns and 3 rows have 3 * 3 + 4 * 2 = 17.
    const int links = found.rows * (found.columns - 1) + found.columns * (found.rows - 1);
    found.meanCost = links > 0 ? search.best / links : 0;
    return found;
}
