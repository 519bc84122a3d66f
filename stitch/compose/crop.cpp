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

void FindCommon(const Runs& a, const Runs& b, Runs& common) {
    common.clear();
    for (auto p = a.begin(), q = b.begin(); p != a.end() && q != b.end();) {
        const Run both{std::max(p->first, q->first), std::min(p->last, q->last)};
        if (both.Length() > 0)
            common.push_back(both);
        p->last < q->last ? ++p : ++q;
    }
}

// The largest rectangle without a bare pixel that is at least so wide.
RECT FindLargest(const std::vector<Runs>& rows, int narrowest) {
    const int height = static_cast<int>(rows.size());
    RECT largest{};
    int64_t area = 0;
    Runs common, next;
    for (int top = 0; top < height; top++) {
        common = rows[top];
        for (int bottom = top + 1; !common.empty(); bottom++) {
            const Run widest = *std::ranges::max_element(common, {}, &Run::Length);
            // Further down it only gets narrower.
            if (widest.Length() < narrowest || int64_t{widest.Length()} * (height - top) <= area)
                break;
            if (const int64_t found = int64_t{widest.Length()} * (bottom - top); found > area) {
                area = found;
                largest = {widest.first, top, widest.last, bottom};
            }
            if (bottom == height)
                break;
            FindCommon(common, rows[bottom], next);
            common.swap(next);
        }
    }
    return largest;
}

} // namespace

RECT FindCrop(const CoverageMask& mask, int mode) {
    if (mask.IsEmpty() || mode < kLayoutRow || mode > kLayoutTiles)
        return {};
    std::vector<Runs> rows(mask.Height());
    for (int y = 0; y < mask.Height(); y++)
        ForEachRun(mask.Row(y), 0, mask.Width(), [&](int from, int to) { rows[y].push_back({from, to}); });
    if (mode == kLayoutRing)
        if (const RECT band = FindLargest(rows, mask.Width()); !IsEmpty(band))
            return band;
    return FindLargest(rows, 1);
}
