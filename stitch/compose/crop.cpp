#include "stitch/compose/crop.h"

#include "stitch/session/layer.h"
#include "stitch/stitch.h"

#include <algorithm>
#include <vector>

namespace {

// Covered pixels of a row, from the first to before the last.
struct Run {
    int first, last;

    int Length() const { return last - first; }
};
using Runs = std::vector<Run>;

// What is covered in both, but for short pieces.
void FindCommon(const Runs& a, const Runs& b, int64_t shortest, Runs& common) {
    common.clear();
    for (auto p = a.begin(), q = b.begin(); p != a.end() && q != b.end();) {
        const Run both{std::max(p->first, q->first), std::min(p->last, q->last)};
        if (both.Length() >= shortest)
            common.push_back(both);
        p->last < q->last ? ++p : ++q;
    }
}

// The largest rectangle without a bare pixel that is at least so wide.
class LargestFrame {
public:
    LargestFrame(const std::vector<Runs>& rows, int narrowest)
        : rows_(rows), height_(static_cast<int>(rows.size())), narrowest_(narrowest) {
        // A first look at few rows finds one that is nearly as large, beside which most others are hopeless.
        constexpr int kFewRows = 64;
        for (int top = 0; top < height_; top += std::max(height_ / kFewRows, 1))
            TryFrom(top);
        for (int top = 0; top < height_; top++)
            TryFrom(top);
    }

    RECT rect{};

private:
    void TryFrom(int top) {
        // Further down a frame only gets narrower.
        const auto shortest = [&] { return std::max<int64_t>(narrowest_, area_ / (height_ - top) + 1); };
        FindCommon(rows_[top], rows_[top], shortest(), common_);
        for (int bottom = top + 1; !common_.empty(); bottom++) {
            const Run widest = *std::ranges::max_element(common_, {}, &Run::Length);
            if (const int64_t area = int64_t{widest.Length()} * (bottom - top); area > area_) {
                area_ = area;
                rect = {widest.first, top, widest.last, bottom};
            }
            if (bottom == height_)
                break;
            FindCommon(common_, rows_[bottom], shortest(), next_);
            common_.swap(next_);
        }
    }

    const std::vector<Runs>& rows_;
    const int height_, narrowest_;
    int64_t area_ = 0;
    Runs common_, next_;
};

} // namespace

RECT FindCrop(const CoverageMask& mask, int mode) {
    if (mask.IsEmpty() || mode < kLayoutRow || mode > kLayoutTiles)
        return {};
    std::vector<Runs> rows(mask.Height());
    for (int y = 0; y < mask.Height(); y++)
        ForEachRun(mask.Row(y), 0, mask.Width(), [&](int from, int to) { rows[y].push_back({from, to}); });
    if (mode == kLayoutRing)
        if (const RECT band = LargestFrame(rows, mask.Width()).rect; !IsEmpty(band))
            return band;
    return LargestFrame(rows, 1).rect;
}
