#include "stitch/compose/crop.h"

#include "stitch/session/layer.h"
#include "stitch/stitch.h"

#include <vector>

namespace {

// The covered pixels of one row or column.
struct Line {
    int covered = 0;
    int first = -1, last = -1;

    void Add(int pixels, int from, int to) {
        covered += pixels;
        first = first < 0 ? from : first;
        last = to;
    }
    bool IsOneRun() const { return covered == last - first + 1; }
    int Threshold() const { return covered * 99 / 100; }
};

// Looks at a mask by rows and columns; turned, its columns are the rows.
class CropFinder {
public:
    CropFinder(const CoverageMask& mask, bool turned)
        : mask_(mask), width_(turned ? mask.Height() : mask.Width()),
          height_(turned ? mask.Width() : mask.Height()), turned_(turned), lines_(height_) {
        for (int y = 0; y < mask.Height(); y++)
            ForEachRun(mask.Row(y), 0, mask.Width(), [&](int from, int to) { Count(from, to, y); });
    }

    int Width() const { return width_; }
    int Height() const { return height_; }

    // The outermost rows that are covered nearly all the way across in one piece; a threshold of -1 measures
    // them against a row further in.
    void FindRows(int threshold) {
        const int near = height_ / 5, far = 4 * height_ / 5;
        auto longest = [&](int y, int wanted) { return lines_[y].IsOneRun() && lines_[y].covered >= wanted; };
        int wanted = threshold >= 0 ? threshold : lines_[near].Threshold();
        top = 0;
        while (top < near && !longest(top, wanted))
            top++;
        wanted = threshold >= 0 ? threshold : lines_[far].Threshold();
        bottom = height_;
        while (bottom - 1 > far && !longest(bottom - 1, wanted))
            bottom--;
    }

    // The outermost columns that are covered all the way between top and bottom.
    void FindColumns() {
        const int near = width_ / 5, far = 4 * width_ / 5;
        left = 0;
        while (left < near && !ColumnFull(left))
            left++;
        right = width_;
        while (right - 1 > far && !ColumnFull(right - 1))
            right--;
    }

    bool RowFull(int y) const {
        if (const Line& line = lines_[y]; left < right && line.IsOneRun())
            return line.first <= left && line.last >= right - 1;
        for (int x = left; x < right; x++)
            if (!Get(x, y))
                return false;
        return true;
    }

    bool ColumnFull(int x) const {
        for (int y = top; y < bottom; y++)
            if (!Get(x, y))
                return false;
        return true;
    }

    // Moves the upper edge out over full rows, or in when the row beside it has a gap.
    void SettleTop() {
        int gap = top - 1;
        while (gap >= 0 && RowFull(gap))
            gap--;
        if (gap < 0)
            return;
        if (gap < top - 1) {
            top = gap + 1;
            return;
        }
        for (int y = top + 1; y < bottom; y++)
            if (RowFull(y)) {
                top = y;
                return;
            }
    }

    void SettleBottom() {
        int gap = bottom;
        while (gap < height_ && RowFull(gap))
            gap++;
        if (gap >= height_)
            return;
        if (gap > bottom) {
            bottom = gap;
            return;
        }
        for (int y = bottom - 1; y > top; y--)
            if (RowFull(y)) {
                bottom = y + 1;
                return;
            }
    }

    // Moves the edges along the lines out over full lines only.
    void WidenTop() {
        int gap = top - 1;
        while (gap >= 0 && RowFull(gap))
            gap--;
        if (gap >= 0)
            top = gap + 1;
    }

    void WidenBottom() {
        int gap = bottom;
        while (gap < height_ && RowFull(gap))
            gap++;
        if (gap < height_)
            bottom = gap;
    }

    // Pictures far out of line leave bare corners further in than a fifth. The widest band of full rows is
    // taken then, as long as it goes, unless that loses more than half.
    void LeaveBareCorners() {
        if (IsNearlyFilled())
            return;
        int bandTop = 0, bandBottom = 0;
        for (int y = 0, from = 0; y < height_; y++) {
            if (!RowFull(y))
                from = y + 1;
            else if (y + 1 - from > bandBottom - bandTop)
                bandTop = from, bandBottom = y + 1;
        }
        if (2 * (bandBottom - bandTop) < bottom - top)
            return;
        top = bandTop, bottom = bandBottom;
        while (left > 0 && ColumnFull(left - 1))
            left--;
        while (right < width_ && ColumnFull(right))
            right++;
    }

    int left = 0, top = 0, right = 0, bottom = 0;

private:
    bool IsNearlyFilled() const {
        const RECT r = turned_ ? RECT{top, left, bottom, right} : RECT{left, top, right, bottom};
        int64_t covered = 0;
        for (int y = r.top; y < r.bottom; y++)
            ForEachRun(mask_.Row(y), r.left, r.right, [&](int from, int to) { covered += to - from; });
        return covered >= int64_t(right - left) * (bottom - top) * 99 / 100;
    }
    // A run of a mask row.
    void Count(int from, int to, int y) {
        if (!turned_)
            return lines_[y].Add(to - from, from, to - 1);
        for (int x = from; x < to; x++)
            lines_[x].Add(1, y, y);
    }
    bool Get(int x, int y) const { return turned_ ? mask_.Get(y, x) : mask_.Get(x, y); }

    const CoverageMask& mask_;
    const int width_, height_;
    const bool turned_;
    std::vector<Line> lines_;
};

} // namespace

RECT FindCrop(const CoverageMask& mask, int mode) {
    if (mask.IsEmpty() || mode < kLayoutRow || mode > kLayoutTiles)
        return {};
    CropFinder finder(mask, mode == kLayoutColumn);
    if (mode == kLayoutRing) {
        finder.FindRows(finder.Width());
        return {0, finder.top, finder.Width(), finder.bottom};
    }
    finder.FindRows(-1);
    finder.FindColumns();
    if (mode == kLayoutColumn) {
        finder.WidenTop();
        finder.WidenBottom();
        finder.LeaveBareCorners();
        return {finder.top, finder.left, finder.bottom, finder.right};
    }
    finder.SettleTop();
    finder.SettleBottom();
    finder.LeaveBareCorners();
    return {finder.left, finder.top, finder.right, finder.bottom};
}
