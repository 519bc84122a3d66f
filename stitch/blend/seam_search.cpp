#include "stitch/blend/seam_search.h"

#include "platform/system/memory.h"
#include "platform/vector_code.h"

#include <algorithm>

namespace {

constexpr int32_t kDead = 1 << 30;  // beyond the cost of any seam
constexpr int kLongestSide = 65533; // what the words of a seam can tell

struct RowRange {
    int first = 0, last = -1;
    bool Empty() const { return first >= last; }
};

bool HalfCovered(const SeamMap& map, int row) {
    const uint16_t* cells = map.Row(row);
    return map.width - std::count(cells, cells + map.width, SeamMap::kUncovered) >= map.width / 2;
}

RowRange UsableRows(const SeamMap& map) {
    RowRange rows{0, map.height - 1};
    while (rows.first <= rows.last && !HalfCovered(map, rows.first))
        rows.first++;
    while (rows.last >= rows.first && !HalfCovered(map, rows.last))
        rows.last--;
    return rows;
}

// Cuts the range off at rows in its middle that the pictures hardly share.
RowRange TrimmedRows(const SeamMap& map) {
    RowRange rows = UsableRows(map);
    for (int row = rows.first; row < rows.last; row++) {
        if (HalfCovered(map, row))
            continue;
        if (row - rows.first >= rows.last - row) {
            rows.last = row - 1;
            break;
        }
        rows.first = row + 1;
    }
    return rows;
}

// Reaches the cells of a row from the row before, each from the cheapest of three: `from` and `to` hold what
// it costs to get there, kDead where no way leads. Gives whether any cell was reached.
VECTOR_CODE bool StepOn(const uint16_t* cells, const int32_t* from, int32_t* to, int8_t* offsets, int count) {
    int32_t reached = 0;
    for (int x = 0; x < count; x++) {
        const int32_t a = from[x - 1], b = from[x], c = from[x + 1];
        const int32_t ab = a < b ? a : b;
        const int32_t best = c < ab ? c : ab;
        const bool dead = (cells[x] == SeamMap::kUncovered) | (best == kDead);
        to[x] = dead ? kDead : best + cells[x];
        offsets[x] = c < ab ? 1 : a < b ? -1 : 0;
        reached |= dead ? 0 : 1;
    }
    return reached != 0;
}

// The cheapest ways through the map from one row on, in either direction. Every cell remembers by how many
// columns it lies beside the cell that it is reached from.
class Passage {
public:
    // The first row holds what its cells cost by themselves.
    Passage(const SeamMap& map, int firstRow, int step)
        : map_(map), step_(step), start_(firstRow), end_(firstRow), costs_(map.width + 2, kDead),
          next_(map.width + 2, kDead) {
        ReserveInLargePages(offsets_, map.cells.size());
    }

    void StartEverywhere() { std::copy_n(map_.Row(start_), map_.width, costs_.begin() + 1); }
    void StartAt(int column) { costs_[column + 1] = map_.Row(start_)[column]; }

    // Goes one row on; false when no cell of that row can be reached.
    bool Advance(bool straightFirst) {
        const size_t width = map_.width;
        const int row = end_ + step_;
        offsets_.resize(offsets_.size() + width);
        int8_t* offsets = offsets_.data() + offsets_.size() - width;
        const int32_t* from = costs_.data() + 1;
        // Columns beside the map cost kDead, so that the edges need no rule of their own; only a tie at the
        // left edge goes inwards.
        const bool reached = StepOn(map_.Row(row), from, next_.data() + 1, offsets, map_.width);
        if (!straightFirst && width > 1 && from[0] == from[1])
            offsets[0] = 1;
        if (!reached) {
            offsets_.resize(offsets_.size() - width);
            return false;
        }
        costs_.swap(next_);
        end_ = row;
        return true;
    }

    int End() const { return end_; }
    bool Reaches(int column) const {
        return column >= 0 && column < map_.width && costs_[column + 1] < kDead;
    }
    int CheapestColumn() const {
        return static_cast<int>(std::min_element(costs_.begin() + 1, costs_.end() - 1) - costs_.begin()) - 1;
    }

    // Of columns side by side that cost the same, the one in the middle. So a seam that ends in a white sky
    // leaves room to both sides for the pictures to go over into each other.
    int MiddleOfCheapest() const {
        const int first = CheapestColumn();
        int last = first;
        while (costs_[last + 2] == costs_[first + 1])
            last++;
        return (first + last) / 2;
    }

    // Writes the columns of the way that ends in a column of the last row; index 0 is row `base`.
    void Trace(int column, std::vector<uint16_t>& columns, int base) const {
        const size_t width = map_.width;
        size_t offsets = offsets_.size();
        for (int row = end_; row != start_; row -= step_) {
            columns[row - base] = static_cast<uint16_t>(column);
            offsets -= width;
            column += offsets_[offsets + column];
        }
        columns[start_ - base] = static_cast<uint16_t>(column);
    }

private:
    const SeamMap& map_;
    int step_, start_, end_;
    std::vector<int32_t> costs_, next_;
    std::vector<int8_t> offsets_;
};

// Follows the way from a point to the row of an anchor, or to the last row that can be reached.
struct Leg {
    Passage passage;
    bool anchored;

    Leg(const SeamMap& map, POINT from, int lastRow, int step, bool anchored)
        : passage(map, from.y, step), anchored(anchored) {
        passage.StartAt(from.x);
        while (passage.End() != lastRow && passage.Advance(true)) {
        }
        this->anchored &= passage.End() == lastRow;
    }

    // False when the way can't reach its anchor.
    bool Trace(POINT anchor, std::vector<uint16_t>& columns, int base) const {
        if (anchored && !passage.Reaches(anchor.x))
            return false;
        passage.Trace(anchored ? anchor.x : passage.CheapestColumn(), columns, base);
        return true;
    }
};

} // namespace

SeamLine::SeamLine(int firstRow, const std::vector<uint16_t>& columns) {
    words_.reserve(columns.size() + 2);
    words_.push_back(static_cast<uint16_t>(columns.size() + 2));
    words_.push_back(static_cast<uint16_t>(firstRow + columns.size() - 1));
    words_.insert(words_.end(), columns.rbegin(), columns.rend());
}

SeamLine FindSeam(const SeamMap& map) {
    if (map.height > kLongestSide || map.width > kLongestSide + 2)
        return {};
    const RowRange rows = TrimmedRows(map);
    if (rows.Empty())
        return {};
    std::vector<uint16_t> columns(rows.last - rows.first + 1, SeamLine::kNoColumn);
    Passage down(map, rows.first, 1);
    down.StartEverywhere();
    while (down.End() < rows.last && down.Advance(false)) {
    }
    down.Trace(down.MiddleOfCheapest(), columns, rows.first);
    if (down.End() < rows.last) {
        // The pictures part in between: the rest is searched from the other end, as far as it is free.
        Passage up(map, rows.last, -1);
        up.StartEverywhere();
        while (up.End() > down.End() + 1 && up.Advance(false)) {
        }
        up.Trace(up.MiddleOfCheapest(), columns, rows.first);
    }
    return SeamLine(rows.first, columns);
}

void GoOnBeyond(int firstRow, int lastRow, SeamMap& map) {
    constexpr uint16_t kAside = 400; // more than most pictures differ
    const RowRange usable = UsableRows(map);
    if (firstRow > 0)
        std::replace(map.Row(0), map.Row(usable.first), SeamMap::kUncovered, kAside);
    if (lastRow < map.height)
        std::replace(map.Row(usable.last + 1), map.Row(map.height), SeamMap::kUncovered, kAside);
}

std::optional<SeamLine> RerouteSeam(const SeamMap& map, const SeamLine& old, const SeamPull& edit) {
    if (old.Rows() == 0)
        return std::nullopt;
    const auto [point, upper, lower] = edit;
    if (point.x == -1 && point.y == -1) {
        SeamLine fresh = FindSeam(map);
        return fresh.Rows() < kShortestSeam ? std::nullopt : std::optional(std::move(fresh));
    }
    if (old.Holds(point.y) && old.Column(point.y) == point.x && point.y != upper.y && point.y != lower.y)
        return std::nullopt;

    const RowRange usable = UsableRows(map);
    const int top = upper.y == -1 ? usable.first : upper.y;
    const int bottom = lower.y == -1 ? usable.last : lower.y;
    if (usable.first > usable.last || point.y < top || point.y > bottom || top < 0 || bottom >= map.height)
        return std::nullopt;
    if (point.x < 0 || point.x >= map.width || map.Row(point.y)[point.x] == SeamMap::kUncovered)
        return std::nullopt;

    const Leg down(map, point, bottom, 1, lower.y != -1);
    const Leg up(map, point, top, -1, upper.y != -1);
    const int first = up.anchored ? std::min(old.FirstRow(), top) : up.passage.End();
    const int last = down.anchored ? std::max(old.LastRow(), bottom) : down.passage.End();
    if (last - first + 1 < kShortestSeam)
        return std::nullopt;
    // What lies beyond the anchors stays.
    std::vector<uint16_t> columns(last - first + 1);
    for (int row = first; row <= last; row++)
        columns[row - first] = old.Holds(row) ? old.Column(row) : SeamLine::kNoColumn;
    if (!down.Trace(lower, columns, first) || !up.Trace(upper, columns, first))
        return std::nullopt;
    return SeamLine(first, columns);
}
