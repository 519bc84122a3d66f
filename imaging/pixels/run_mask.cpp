/*
 * Turns a rectangle carried through a matrix into antialiased coverage, one row of pixels at a
 * time. Rasterise keeps the runs it has when the linear part of the matrix is unchanged; otherwise
 * it hands the mask to a ScanConversion. That maps and orders the corners, sizes the tables of the
 * rows, gathers signed sums for the pixels along the sides, and at last clamps them into bytes and
 * points the runs at them. Rows are counted from the top of the bounds, which is why LineAt and
 * Read start from there and why Move can shift a finished mask without rasterising it again.
 */
#include "imaging/pixels/run_mask.h"

#include "platform/numbers.h"

#include <cmath>

namespace {

constexpr double kNearly = 1e-10;
// Limits width and height in pixels, so the row count and the length of a run stay far inside
// int32_t.
constexpr double kSizeLimit = 1 << 20;

struct Point {
    double x, y;
};

// A side of the shape, from its upper to its lower end. Level sides stay all zero.
struct Edge {
    double bottom = 0, top = 0, xAtTop = 0, slope = 0;

    Edge() = default;
    Edge(Point a, Point b) {
        // A nearly level side would divide by almost zero below and get a huge or infinite slope.
        if (std::fabs(a.y - b.y) < kNearly)
            return;
        bottom = std::max(a.y, b.y);
        top = std::min(a.y, b.y);
        xAtTop = a.y < b.y ? a.x : b.x;
        // Change of x for one step down. Swapping a and b flips both differences, so their order
        // does not matter. From (4, 0) to (0, 8) it is -0.5, and At(2) gives 2 * -0.5 + 4 = 3.
        slope = (b.x - a.x) / (b.y - a.y);
    }
    double At(double y) const { return (y - top) * slope + xAtTop; }
    double XAtBottom() const { return (bottom - top) * slope + xAtTop; }
};

} // namespace

// Fills the rows of one mask.
class ScanConversion {
public:
    ScanConversion(CRunMask& mask, const TransformMatrix& matrix) : mask_(mask) {
        const RECT& from = mask.source_;
        const double sides[4][2] = {{double(from.left), double(from.top)},
                                    {double(from.left), double(from.bottom)},
                                    {double(from.right), double(from.bottom)},
                                    {double(from.right), double(from.top)}};
        const double* m = matrix.m;
        for (int i = 0; i < 4; ++i)
            corners_[i] = {sides[i][0] * m[0] + sides[i][1] * m[3] + m[6],
                           sides[i][0] * m[1] + sides[i][1] * m[4] + m[7]};
        OrderCorners(from);
    }

    bool Run() {
        const Point* c = corners_;
        // Written as a negated "less than" so that NaN is refused along with infinity and huge
        // values. The casts to int32_t further down depend on this.
        for (int i = 0; i < 4; ++i)
            if (!(std::fabs(c[i].x) < INT32_MAX / 2) || !(std::fabs(c[i].y) < INT32_MAX / 2))
                return false;
        // After ordering, corner 0 is the top, 1 the left turn, 2 the bottom and 3 the right turn,
        // so three corners are enough for either extreme.
        const double left = std::floor(std::min({c[0].x, c[1].x, c[2].x}));
        const double right = std::ceil(std::max({c[0].x, c[2].x, c[3].x}));
        if (right - left > kSizeLimit || c[2].y - c[0].y > kSizeLimit)
            return false;
        mask_.bounds_ = {static_cast<int32_t>(left), FloorToInt(c[0].y), static_cast<int32_t>(right),
                         CeilToInt(c[2].y)};
        const size_t rows = std::max(HeightOf(mask_.bounds_), 0);
        mask_.lines_.assign(rows, {});
        // LinkRuns stores pointers into this vector, so its size must not change once the rows are
        // linked.
        mask_.runs_.assign(2 * rows, {});
        runCounts_.assign(rows, 0);
        for (int i = 0; i < 4; ++i)
            edges_[i] = Edge(c[i], c[(i + 1) % 4]);

        const bool isUpright = std::fabs(c[0].x - c[1].x) < kNearly || std::fabs(c[0].y - c[1].y) < kNearly;
        const bool isDone = isUpright ? ConvertRectangle() : ConvertSlanted();
        // Also done after a failed conversion: rows that were reached get their bytes, and the
        // rest become empty lines instead of lines without pointers.
        LinkRuns();
        return isDone;
    }

private:
    // From the topmost corner down the left side to the bottom, and up the right.
    void OrderCorners(const RECT& from) {
        Point* c = corners_;
        // The cross product of the first and last side before the matrix, by the same formula as
        // the one after it. Opposite signs mean that the walk around the shape now runs the other
        // way; swapping corners 1 and 3 turns it back and leaves corner 0 in place.
        const double before = -(double(from.right) - from.left) * (double(from.bottom) - from.top);
        const double after = (c[3].y - c[0].y) * (c[1].x - c[0].x) - (c[1].y - c[0].y) * (c[3].x - c[0].x);
        if (before * after < 0) // the matrix mirrors
            std::swap(c[1], c[3]);
        int first = 0;
        // With a level top side two corners share the smallest y. Taking the one with the smaller
        // x makes the walk start at the left end, so side 0 still goes down the left.
        for (int i = 1; i < 4; ++i)
            if (std::fabs(c[i].y - c[first].y) < kNearly ? c[i].x < c[first].x : c[i].y < c[first].y)
                first = i;
        // A rotation keeps the order around the shape, which a sort by y would destroy.
        std::rotate(c, c + first, c + 4);
    }

    // ---- Runs of the row in hand

    // Coverage that is being added up; it may leave the range of a byte on the way.
    struct RunSums {
        // Points into sums_, so it is good until the next AddRun, which may reallocate that
        // vector.
        int16_t* sums;
        int32_t x, count;
    };

    // Up to two a row. The sums move when the next run comes.
    RunSums AddRun(int32_t row, int32_t x, int32_t end, uint8_t coverage = 0) {
        // A side on a whole x has floor equal to ceiling and gives a run of no pixels. It still
        // takes a place in the row, because Read uses the two runs to find the solid part between
        // them.
        const int32_t count = std::max(end - x, 0);
        const size_t at = sums_.size();
        sums_.resize(at + count, coverage);
        mask_.runs_[2 * row + runCounts_[row]++] = {x, count, nullptr};
        return {sums_.data() + at, x, count};
    }

    // Must come after the last AddRun, when the sums have their final size. Runs were added row by
    // row and left to right, so one pointer moving on by the count of the run finds the bytes of
    // each. Rounding may leave a sum at -2 or 257; the clamp makes these 0 and 255.
    void LinkRuns() {
        mask_.bytes_.resize(sums_.size());
        std::transform(sums_.begin(), sums_.end(), mask_.bytes_.begin(),
                       [](int16_t sum) { return static_cast<uint8_t>(std::clamp<int16_t>(sum, 0, 255)); });
        uint8_t* bytes = mask_.bytes_.data();
        for (size_t row = 0; row < mask_.lines_.size(); ++row) {
            MaskRun* first = &mask_.runs_[2 * row];
            mask_.lines_[row] = {0, first, first + runCounts_[row], first + 2};
            for (MaskRun* run = first; run != first + runCounts_[row]; ++run) {
                run->coverage = bytes;
                bytes += run->count;
            }
        }
    }

    // Cuts the fraction off, so 127.5 becomes 127. The step through int32_t matters because
    // converting a double outside 0 to 255 straight to a byte is undefined.
    static uint8_t Byte(double coverage) { return static_cast<uint8_t>(static_cast<int32_t>(coverage)); }

    enum Direction { Rising, Falling };

    // Adds the area under a line that goes from 0 to `height` or back between two x, pixel by pixel. Sign -1
    // takes it away.
    static void AddRamp(const RunSums& run, double x0, double x1, Direction direction, double height,
                        int sign = 1) {
        const int32_t first = FloorToInt(x0), pixels = std::abs(CeilToInt(x1) - first);
        if (pixels < 1)
            return;
        // The amount is cut to a whole number before the sign is applied, so taking a ramp away
        // removes exactly what adding the same ramp put in. Pixels outside the run are dropped.
        const auto change = [&](int32_t x, double amount) {
            if (x >= run.x && x < run.x + run.count)
                run.sums[x - run.x] += static_cast<int16_t>(sign * static_cast<int32_t>(amount));
        };
        // Within one pixel the area is a triangle, half of width times height, hence half of 255.
        // From 0.25 to 0.75 at height 1 it gives 63.
        if (pixels == 1)
            return change(first, (x1 - x0) * height * 127.5);
        const double slope = (direction == Rising ? height : -height) / (x1 - x0);
        double before = direction == Rising ? 0 : height;
        for (int32_t i = 0; i < pixels; ++i) {
            // The first and last pixel are crossed in part. The last width is 0.25 for x1 = 3.25
            // and 1 for x1 = 3, where x1 minus its floor would give 0.
            const double width = i == 0 ? first + 1 - x0 : i == pixels - 1 ? x1 - std::ceil(x1) + 1 : 1;
            const double after = before + slope * width;
            // Mean height times width, the area of a trapezoid. Rising from 0.5 to 2.5 at height 1
            // adds 15, 127 and 111. What lies to the right of 2.5 in the last pixel is left to the
            // caller.
            change(first + i, (before + after) * 0.5 * width * 255);
            before = after;
        }
    }

    static void AddTo(const RunSums& run, int32_t x, int32_t amount) {
        // Also covers an empty run, whose last pixel, x + count - 1, would lie before its start.
        if (x >= run.x && x < run.x + run.count)
            run.sums[x - run.x] += static_cast<int16_t>(amount);
    }

    // ---- Shapes whose first side is upright or level

    bool ConvertRectangle() {
        const double left = corners_[1].x, right = corners_[3].x;
        const double top = corners_[0].y, bottom = corners_[2].y;
        for (int32_t y = mask_.bounds_.top; y < mask_.bounds_.bottom; ++y) {
            const int32_t row = y - mask_.bounds_.top;
            // True when the top or bottom lies strictly inside the row. On whole coordinates
            // neither holds, and the row counts as full.
            const bool endsHere = bottom > y && bottom<y + 1, beginsHere = top> y && top < y + 1;
            if (!endsHere && !beginsHere) {
                // A full row needs bytes just for the partly covered pixel at either end. A left
                // side at 0.5 gives pixel 0 the value 127; a left side at 0 gives an empty run.
                AddRun(row, FloorToInt(left), CeilToInt(left), Byte((std::ceil(left) - left) * 255));
                AddRun(row, FloorToInt(right), CeilToInt(right), Byte((right - std::floor(right)) * 255));
                continue;
            }
            const double height = endsHere && beginsHere ? bottom - top
                                  : endsHere             ? bottom - std::floor(bottom)
                                                         : std::ceil(top) - top;
            // Here the middle is not fully covered either, so one run spans the whole width. A
            // shape from 0.25 to 0.75 has height 0.5, and the run starts out filled with 127.
            RunSums run = AddRun(row, FloorToInt(left), CeilToInt(right), Byte(height * 255));
            if (run.count == 0)
                return false;
            int16_t& first = run.sums[0];
            int16_t& last = run.sums[run.count - 1];
            // Scales the outer pixels by the part of their width that is inside. A whole
            // coordinate gives a factor of 1 and leaves them as they are.
            first = Byte(first * (std::floor(left) + 1 - left));
            last = Byte(last * (right - std::ceil(right) + 1));
        }
        return true;
    }

    // ---- All others

    const Edge* LeftAt(double y) const { return IsOutside(y) ? nullptr : &edges_[y < corners_[1].y ? 0 : 1]; }
    const Edge* RightAt(double y) const {
        return IsOutside(y) ? nullptr : &edges_[y < corners_[3].y ? 3 : 2];
    }
    bool IsOutside(double y) const { return y < corners_[0].y || y > corners_[2].y; }

    bool ConvertSlanted() {
        double y = mask_.bounds_.top;
        // The sides at the top of a row and where they are, then the same at its bottom.
        const Edge *left = LeftAt(y), *right = RightAt(y);
        double leftX = left ? left->At(y) : 0, rightX = right ? right->At(y) : 0;
        for (size_t row = 0; row < mask_.lines_.size(); ++row, ++y) {
            const Edge *nextLeft = left, *nextRight = right;
            double nextLeftX, nextRightX;
            // Sides are looked up again just when the row starts above the shape or one of them
            // ends in it. Elsewhere one step of the slope gives the next x. Testing `left` alone
            // is enough, since `right` is null together with it.
            if (!left || y + 1 > left->bottom || y + 1 > right->bottom) {
                nextLeft = LeftAt(y + 1);
                nextRight = RightAt(y + 1);
                if (!left && !nextLeft) { // all of it lies in this row
                    nextLeft = &edges_[1];
                    nextRight = &edges_[2];
                }
                nextLeftX = nextLeft ? nextLeft->At(y + 1) : 0;
                nextRightX = nextRight ? nextRight->At(y + 1) : 0;
            } else {
                nextLeftX = leftX + left->slope;
                nextRightX = rightX + right->slope;
            }
            // The first row has no side at its top, the last none at its bottom. A top corner at y
            // = 2.25 in row 2 fills 3 - 2.25 = 0.75 of the height. In the rows between, a changed
            // side means a corner in this row, and the new side begins there.
            if (!left)
                AddCorner(row, y + 1 - (nextLeft->top + nextRight->top) / 2, nextLeft->xAtTop,
                          nextRight->xAtTop, nextLeftX, nextRightX);
            else if (!nextLeft)
                AddCorner(row, (left->bottom + right->bottom) / 2 - y, left->XAtBottom(), right->XAtBottom(),
                          leftX, rightX);
            else
                AddBetween(row, {leftX, nextLeftX, left != nextLeft, nextLeft->xAtTop},
                           {rightX, nextRightX, right != nextRight, nextRight->xAtTop});
            left = nextLeft;
            right = nextRight;
            leftX = nextLeftX;
            rightX = nextRightX;
        }
        return true;
    }

    // A row in which both sides meet, or are joined by a level side of the shape: where they are there, and
    // where they are at the other end of the row. The shape fills `height` of the row.
    void AddCorner(int32_t row, double height, double cornerLeft, double cornerRight, double left,
                   double right) {
        const double l0 = std::min(left, cornerLeft), l1 = std::max(left, cornerLeft);
        const double r0 = std::min(right, cornerRight), r1 = std::max(right, cornerRight);
        // With two separate corners the row gets one flat value over its whole width instead of
        // ramps.
        if (std::fabs(cornerLeft - cornerRight) >= kNearly) {
            AddRun(row, FloorToInt(l0), CeilToInt(r1), Byte(height * 255));
            return;
        }
        const RunSums run = AddRun(row, FloorToInt(l0), CeilToInt(r1));
        // With the corner at 4, the left side at 2, the right side at 7 and height 0.5, coverage
        // climbs from 0 at 2 to 0.5 at 4 and falls to 0 at 7. If both sides lean left, the ramp of
        // the right side is taken off that of the left one, and they cancel out at the corner.
        if (cornerLeft > left) { // the shape lies to the left of the corner, or on both sides
            AddRamp(run, l0, l1, Rising, height);
            if (cornerRight >= right)
                AddRamp(run, r0, r1, Rising, height, -1);
            else
                AddRamp(run, r0, r1, Falling, height);
        } else {
            AddRamp(run, r0, r1, Falling, height, cornerRight > right ? -1 : 1);
            AddRamp(run, l0, l1, Falling, height, -1);
        }
    }

    // Where a side is in a row, and whether it turns there.
    struct Crossing {
        double atTop, atBottom;
        bool turns;
        double corner;
    };

    void AddBetween(int32_t row, const Crossing& left, const Crossing& right) {
        double l0 = std::min(left.atTop, left.atBottom), l1 = std::max(left.atTop, left.atBottom);
        double r0 = std::min(right.atTop, right.atBottom), r1 = std::max(right.atTop, right.atBottom);
        // A corner inside the row can stick out further than the side does at the top or bottom of
        // the row, so the run has to reach it.
        if (left.turns)
            l0 = std::min(l0, left.corner);
        if (right.turns)
            r1 = std::max(r1, right.corner);
        const int32_t covered = CeilToInt(l1);
        // Two runs would overlap here, and Read would let the second overwrite the first. One run
        // takes both sides: first what lies right of the left side is added, then what lies right
        // of the right side is taken away.
        if (FloorToInt(r0) < covered) { // the sides share pixels
            RunSums run = AddRun(row, FloorToInt(l0), CeilToInt(r1));
            AddRamp(run, l0, l1, Rising, 1);
            if (std::floor(l1) != l1)
                AddTo(run, FloorToInt(l1), static_cast<int32_t>((std::ceil(l1) - l1) * 255));
            // The left ramp ends before this column, so these pixels are still 0 and can be set
            // outright.
            for (int32_t x = covered; x < CeilToInt(r1); ++x)
                run.sums[x - run.x] = 255;
            AddRamp(run, r0, r1, Rising, 1, -1);
            // The last pixel also loses the strip beyond r1: for r1 = 5.25 that is 0.75 * 255, cut
            // to 191.
            AddTo(run, run.x + run.count - 1, -static_cast<int32_t>((std::ceil(r1) - r1) * 255));
            return;
        }
        RunSums run = AddRun(row, FloorToInt(l0), covered);
        AddRamp(run, l0, l1, Rising, 1);
        // The ramp stops at l1; the rest of that pixel is fully inside the shape.
        AddTo(run, run.x + run.count - 1, static_cast<int32_t>((std::ceil(l1) - l1) * 255));
        // The left run has to be finished by now, since this call may move its sums. Pixels
        // between the two runs are not stored and count as covered.
        run = AddRun(row, FloorToInt(r0), CeilToInt(r1));
        AddRamp(run, r0, r1, Falling, 1);
        AddTo(run, run.x, static_cast<int32_t>((r0 - std::floor(r0)) * 255));
    }

    CRunMask& mask_;
    Point corners_[4];
    Edge edges_[4];
    // How many of the two places of a row are taken, and so where AddRun puts the next run.
    std::vector<uint8_t> runCounts_;
    std::vector<int16_t> sums_; // of all runs, row by row
};

bool CRunMask::Rasterise(const TransformMatrix& matrix) {
    // Entries 6 and 7, the translation, are not compared. NaN is never the same as anything, so
    // such a matrix always reaches Run and is refused there.
    const auto isSame = [&](int i) { return std::fabs(matrix.m[i] - matrix_.m[i]) < kNearly; };
    if (isRasterised_ && isSame(0) && isSame(1) && isSame(2) && isSame(3) && isSame(4) && isSame(5))
        return true;
    matrix_ = matrix;
    // A refused matrix leaves this false, so asking again with the same one does not pass for a
    // mask that is ready.
    isRasterised_ = ScanConversion(*this, matrix).Run();
    return isRasterised_;
}

// Lines point at the runs and rows count from the top of the bounds, so neither lines nor bytes
// need a change.
void CRunMask::Move(int32_t dx, int32_t dy) {
    bounds_ = Moved(bounds_, dx, dy);
    for (MaskRun& run : runs_)
        run.x += dx;
}

const MaskLine* CRunMask::LineAt(int32_t y) const {
    // In 64 bits the difference cannot overflow, whatever y is. Before the first conversion there
    // are no lines, and the answer is null.
    const int64_t row = int64_t{y} - bounds_.top;
    return row >= 0 && row < static_cast<int64_t>(lines_.size()) ? &lines_[row] : nullptr;
}

void CRunMask::Read(const RECT& part, uint8_t* target, ptrdiff_t step) const {
    // Cuts a stretch to the part asked for, and skips as many bytes as were cut on the left: a run
    // from 0 read from 2 on starts at its third byte. Null bytes mean full coverage.
    const auto fill = [&](int32_t left, int32_t right, const uint8_t* bytes) {
        const int32_t from = std::max(left, part.left), to = std::min(right, part.right);
        if (from >= to)
            return;
        if (bytes)
            zelMemCopy(target + (from - part.left), bytes + (from - left), to - from);
        else
            zelMemSet(target + (from - part.left), 255, to - from);
    };
    for (int32_t y = part.top; y < part.bottom; ++y, target += step) {
        // Pixels beyond the runs and rows outside the mask are not written again, so they must be
        // cleared first.
        zelMemSet(target, 0, WidthOf(part));
        const MaskLine* line = LineAt(y);
        const MaskRun* run = line ? line->begin : nullptr;
        if (!run || run == line->end)
            continue;
        fill(run->x, run->x + run->count, run->coverage);
        if (line->end - run < 2)
            continue;
        // For a rectangle on whole pixels both runs are empty, and this fill alone writes the row.
        fill(run->x + run->count, run[1].x, nullptr);
        fill(run[1].x, run[1].x + run[1].count, run[1].coverage);
    }
}
