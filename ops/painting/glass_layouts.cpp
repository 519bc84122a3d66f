// The windows for layers that have no room for hexagons. Their samples need not lie in their panes.
#include "ops/painting/glass_window.h"
#include "platform/numbers.h"

namespace ops {
namespace {

// Where the difference in y is 0, that in x stands for the slope.
template <class Number>
Number Slope(POINT a, POINT b) {
    // The change in x for each row. With an integer Number the division drops the fraction, so 30
    // columns over 40 rows give 0.
    return a.y == b.y ? Number(a.x - b.x) : Number(a.x - b.x) / (a.y - b.y);
}

// Sorting the ends makes a given draw yield the same value whichever way round they are passed.
double RandomAmong(double a, double b) {
    return RandomBetween(std::min(a, b), std::max(a, b));
}

// Base of the windows with a fixed number of panes. They ignore the area and visit their whole
// design each time, which the interface allows.
class Layout : public GlassWindow {
public:
    explicit Layout(SIZE size) : width(size.cx), height(size.cy), right(size.cx - 1), bottom(size.cy - 1) {}

protected:
    int32_t AboveBottom(double distance) const { return ToInt(bottom - distance); }

    // The corners below are initialised from right and bottom, so those must be declared first.
    const int32_t width, height, right, bottom;
    const POINT topLeft{0, 0}, topRight{right, 0}, bottomLeft{0, bottom}, bottomRight{right, bottom};
};

class TwoPanes : public Layout {
public:
    using Layout::Layout;

    void ForPanes(const RECT&, const PaneVisit& visit) const override {
        // Multiplies before dividing to lose less to rounding: 5 sixths of 100 are 83, not 80. A
        // factor of 6 gives x = width, one past the last column, which is allowed for a sample.
        const auto sixths = [&](int32_t x, int32_t y) { return POINT{x * width / 6, y * height / 6}; };
        visit({sixths(2, 4), sixths(1, 2), sixths(1, 5), sixths(4, 5)}, {{bottomLeft, topLeft, topRight}});
        visit({sixths(4, 2), sixths(5, 4), sixths(6, 1), sixths(2, 1)},
              {{bottomLeft, bottomRight, topRight}});
    }
    void ForLeads(const RECT&, const LeadVisit& visit) const override { visit(bottomLeft, topRight); }
};

// Three leads run from a hub to the bottom and to both sides.
class ThreePanes : public Layout {
public:
    explicit ThreePanes(SIZE size) : Layout(size) {
        // The foot falls between 0.1 and 0.9 of the width. The ends at the sides lie 0.3 to 0.9 of
        // the height above the bottom, since 0.4 * -0.5 + 0.5 is 0.3.
        foot_ = {ToInt((0.4 * RandomBetween(-1, 1) + 0.5) * width), bottom};
        left_ = {0, AboveBottom((0.4 * RandomBetween(-0.5, 1) + 0.5) * height)};
        right_ = {right, AboveBottom((0.4 * RandomBetween(-0.5, 1) + 0.5) * height)};
        // Draws a slope between those of the lines from the foot to the two side ends, so these
        // three points must be set before.
        const double slope = RandomAmong(Slope<double>(foot_, left_), Slope<double>(foot_, right_));
        hub_.y = AboveBottom(RandomBetween(5, std::min(left_.y, right_.y)));
        hub_.x = ToInt(hub_.y * slope + foot_.x);
    }

    void ForPanes(const RECT&, const PaneVisit& visit) const override {
        visit({Midpoint(hub_, topLeft), {foot_.x / 2, left_.y / 2}},
              {{bottomLeft, hub_, left_}, {bottomLeft, hub_, foot_}});
        visit({Midpoint(right_, foot_), Midpoint(hub_, topRight)},
              {{hub_, foot_, bottomRight}, {hub_, bottomRight, right_}});
        // The upper pane has five corners and is cut into three triangles that meet at the hub.
        visit({Midpoint(left_, bottomRight), Midpoint(right_, bottomLeft)},
              {{topLeft, left_, hub_}, {topLeft, hub_, topRight}, {topRight, right_, hub_}});
    }
    void ForLeads(const RECT&, const LeadVisit& visit) const override {
        for (POINT end : {left_, right_, foot_})
            visit(end, hub_);
    }

private:
    POINT foot_, left_, right_, hub_;
};

// A stem rises to a fork. Each of its two branches has a knee and an elbow, from which leads run to its side
// of the layer, and ends at the top.
class SevenPanes : public Layout {
public:
    // The points on the edges and the fork come first, the knees are placed from them, and the
    // elbows from the knees. The placements draw from one random sequence, so a change of order
    // changes the window that a given sequence yields.
    explicit SevenPanes(SIZE size) : Layout(size) {
        const auto up = [&](double from, double to) {
            return AboveBottom(RandomBetween(from * height, to * height));
        };
        const auto across = [&](double from, double to) {
            return ToInt(RandomBetween(from * width, to * width));
        };
        foot_ = {ToInt(RandomBetween(0.2 * width, 0.8 * height)), bottom};
        right_.low = {right, up(0.05, 0.2)};
        left_.low = {0, up(0.05, 0.2)};
        left_.high = {0, up(0.7, 0.9)};
        right_.high = {width, up(0.7, 0.9)};
        // The ranges end at 0.49 and start at 0.51, so the two tops do not cross.
        left_.top = {across(0.25, 0.49), 0};
        right_.top = {across(0.51, 0.75), 0};
        fork_.x = across(0.4, 0.6);
        fork_.y = up(0.2, 0.4);
        // The left knee lies in the part left of the fork, the right one in the rest: with the
        // fork at 100 and right at 200, their x is 30 to 60 and 130 to 160.
        PlaceKnee(left_, 0, fork_.x);
        PlaceKnee(right_, fork_.x, right - fork_.x);
        PlaceElbow(left_);
        PlaceElbow(right_);
    }

    void ForPanes(const RECT&, const PaneVisit& visit) const override {
        // Five corners, namely the layer's corner, the low end, the knee, the fork and the foot,
        // are fanned out from the layer's corner.
        const auto foot = [&](const Branch& side, POINT corner, POINT opposite) {
            visit({Midpoint(fork_, opposite)},
                  {{corner, side.low, side.knee}, {corner, side.knee, fork_}, {corner, fork_, foot_}});
        };
        // The sample is passed in because the left side takes it between elbow and low end, the
        // right side between high end and knee.
        const auto flank = [&](const Branch& side, POINT sample) {
            visit({sample}, {{side.low, side.high, side.elbow}, {side.low, side.elbow, side.knee}});
        };
        const auto head = [&](const Branch& side, POINT corner) {
            visit({Midpoint(side.top, side.high)},
                  {{corner, side.high, side.elbow}, {corner, side.elbow, side.top}});
        };
        foot(left_, bottomLeft, topLeft);
        foot(right_, bottomRight, topRight);
        flank(left_, Midpoint(left_.elbow, left_.low));
        flank(right_, Midpoint(right_.high, right_.knee));
        head(left_, topLeft);
        head(right_, topRight);
        // The middle pane lies between the branches. It is a fan from the fork over the six other
        // corners, which makes five triangles.
        visit({Midpoint(right_.top, fork_)}, {{fork_, left_.knee, left_.elbow},
                                              {fork_, left_.elbow, left_.top},
                                              {fork_, left_.top, right_.top},
                                              {fork_, right_.top, right_.elbow},
                                              {fork_, right_.elbow, right_.knee}});
    }
    void ForLeads(const RECT&, const LeadVisit& visit) const override {
        visit(foot_, fork_);
        // With the stem's one lead and five for each branch there are eleven.
        for (const Branch& side : {left_, right_}) {
            visit(fork_, side.knee);
            visit(side.knee, side.low);
            visit(side.knee, side.elbow);
            visit(side.elbow, side.high);
            visit(side.elbow, side.top);
        }
    }
    // The shorter side decides: a layer of 140 by 900 gets 3.
    int32_t ThinnestLead() const override { return std::min(width, height) < 150 ? 3 : 1; }

private:
    struct Branch {
        POINT low, high, top; // on the layer's edges
        POINT knee, elbow;
    };

    void PlaceKnee(Branch& side, int32_t start, int32_t room) const {
        // y grows downwards, so the larger value is the lower of the two places.
        const int32_t lower = std::max(side.low.y, fork_.y);
        side.knee.x = ToInt(RandomBetween(0.3, 0.6) * room + start);
        side.knee.y = AboveBottom(RandomBetween(0.2, 0.4) * (side.high.y - lower) + lower);
    }
    void PlaceElbow(Branch& side) const {
        // Both slopes are whole numbers here. With the knee at (30, 60), the high end at (0, 20)
        // and the top at (40, 0), 30 / 40 and -10 / 60 both become 0, and the elbow gets the
        // knee's x.
        const double slope =
            RandomAmong(Slope<int32_t>(side.knee, side.high), Slope<int32_t>(side.knee, side.top));
        side.elbow.y = AboveBottom(RandomBetween(0.3, 0.6) * (side.high.y - side.knee.y) + side.knee.y);
        // Follows the slope from the knee to the elbow's row, so the elbow's y must be set before.
        side.elbow.x = ToInt((side.elbow.y - side.knee.y) * slope + side.knee.x);
    }

    POINT foot_, fork_;
    Branch left_, right_;
};

} // namespace

// Draws no random numbers: the same size gives the same window.
std::unique_ptr<GlassWindow> DesignTwoPanes(SIZE size) {
    return std::make_unique<TwoPanes>(size);
}

std::unique_ptr<GlassWindow> DesignThreePanes(SIZE size) {
    return std::make_unique<ThreePanes>(size);
}

// The random numbers are drawn during this call, and the window then stays as it is.
std::unique_ptr<GlassWindow> DesignSevenPanes(SIZE size) {
    return std::make_unique<SevenPanes>(size);
}

} // namespace ops
