/*
 * Compares small versions of all pictures pairwise, keeps the few cheapest neighbours of each, and
 * hands them to a search for a line or a grid. Run evaluates, trims and searches in that order;
 * the lists of right and lower neighbours carry the results from one step to the next and, after a
 * run as tiles, into later runs. The arrangement found changes nothing in the session until
 * ApplyArrangement reshapes the grid and moves the entries.
 */
#include "stitch/order/orderer.h"

#include "platform/vector_code.h"
#include "stitch/session/rows.h"

#include <algorithm>
#include <limits>
#include <utility>

namespace {

constexpr int kKeptCandidates = 4;

// A small picture, ready to be laid over others.
struct Sample {
    // These must stay ahead of the vectors, since members are initialised in order of declaration
    // and the vectors take their sizes from them.
    int width = 0, height = 0;
    std::vector<int16_t> values; // three a pixel
    std::vector<int64_t> sums;   // of all values above and left of each pixel corner

    explicit Sample(const CImage& picture)
        : width(picture.Width()), height(picture.Height()), values(size_t(width) * height * 3),
          sums(size_t(width + 1) * (height + 1)) {
        for (int y = 0; y < height; ++y) {
            const uint8_t* row = picture.Row(y);
            std::copy(row, row + width * 3, &values[size_t(y) * width * 3]);
            int64_t line = 0;
            for (int x = 0; x < width; ++x) {
                // The sum of this row so far, plus the total above it, gives the total for the
                // corner. The first row and column of sums stay zero, so Sum needs no special case
                // at the edges.
                line += row[3 * x] + row[3 * x + 1] + row[3 * x + 2];
                sums[size_t(y + 1) * (width + 1) + x + 1] = sums[size_t(y) * (width + 1) + x + 1] + line;
            }
        }
    }

    // Right and bottom are exclusive, and the rectangle must lie within the picture. The part
    // above and left of it is subtracted twice, hence added once again.
    int64_t Sum(const RECT& r) const {
        const auto at = [&](int x, int y) { return sums[size_t(y) * (width + 1) + x]; };
        return at(r.right, r.bottom) - at(r.left, r.bottom) - at(r.right, r.top) + at(r.left, r.top);
    }
};

// 16 times the mean difference over the overlap once both have the same mean brightness; infinite as soon as
// it is known to reach `best`.
VECTOR_CODE double OverlapCost(const Sample& a, const Sample& b, const RECT& overlap, int dx, int dy,
                               double best) {
    const int width = WidthOf(overlap), height = HeightOf(overlap);
    const int64_t area = int64_t{width} * height;
    // The overlap is given in coordinates of a, so it is moved back by the offset for b. With
    // means of 100 in a and 120 in b this is 20, and a value of 100 then matches one of 120
    // exactly. The overlap must not be empty, as its area is a divisor.
    const int offset = int(b.Sum(Moved(overlap, -dx, -dy)) / (3 * area)) - int(a.Sum(overlap) / (3 * area));
    const int16_t* rowA = &a.values[(size_t(overlap.top) * a.width + overlap.left) * 3];
    const int16_t* rowB = &b.values[(size_t(overlap.top - dy) * b.width + overlap.left - dx) * 3];
    int64_t difference = 0;
    for (int y = 0; y < height; ++y, rowA += a.width * 3, rowB += b.width * 3) {
        int row = 0;
        for (int i = 0; i < width * 3; ++i)
            row += std::abs(rowA[i] + offset - rowB[i]);
        difference += row;
        // The sum can only grow, so a part of it that already reaches the best cost settles the
        // matter. Three channels that each differ by 10 give 30 a pixel, a cost of 480.
        if (16.0 * double(difference) / double(area) >= best)
            return std::numeric_limits<double>::infinity();
    }
    return 16.0 * double(difference) / double(area);
}

// Brings the cheapest ones to the front, in order.
template <class Candidate>
void SelectCheapest(std::vector<Candidate>& list, int count) {
    // Sorts only the first places and leaves the rest in no particular order. The count must not
    // exceed the size of the list.
    for (int i = 0; i < count; ++i)
        std::iter_swap(list.begin() + i,
                       std::min_element(list.begin() + i, list.end(),
                                        [](const auto& a, const auto& b) { return a.cost < b.cost; }));
}

} // namespace

bool IsPrime(int n) {
    for (int i = 2; i * i <= n; ++i)
        if (n % i == 0)
            return false;
    return true;
}

// Where a neighbour's corner is looked for; right and bottom lie outside.
struct ImageOrderer::Window {
    RECT offsets;

    static Window Lower(int width, int height) {
        const int side = std::max(width / 10, 6);
        // For a picture of 60 by 40 this tries dx from -6 to 5 and dy from 0 to 32, so that
        // pictures of equal size still share 8 rows.
        return {{-side, 0, side, std::max(5 * height / 6, height - 8)}};
    }
    static Window Right(int width, int height, bool narrow) {
        // At 64 by 48 the usual window has 56 by 12 offsets, the narrow one 52 by 8: 416 positions
        // to compare instead of 672.
        const int side = std::max(height / 10, narrow ? 4 : 6);
        const int reach = narrow ? std::max(3 * width / 4, width - 12) : std::max(7 * width / 8, width - 8);
        return {{0, -side, reach, side}};
    }
};

const ImageOrderer::Candidate* ImageOrderer::CandidateList::Find(int picture) const {
    // Candidates beyond the kept ones are found too, since trimming lowers the count but leaves
    // the list whole. A picture is not in its own list.
    for (const Candidate& candidate : all)
        if (candidate.picture == picture)
            return &candidate;
    return nullptr;
}

void ImageOrderer::EvaluateAll(int layout, ProgressBand band) {
    const int count = session_.grid.count;
    std::vector<Sample> samples;
    for (int i = 0; i < count; ++i)
        samples.emplace_back(*LevelPicture(session_, session_.grid.entries[i], session_.coarsestLevel));

    const auto search = [&](int from, int to, const Window& window) {
        const Sample &a = samples[from], &b = samples[to];
        // If no offset leaves enough overlap, this cost stays and lies above every threshold.
        Candidate found{to, 0, 0, std::numeric_limits<double>::max()};
        for (int dy = window.offsets.top; dy < window.offsets.bottom; ++dy)
            for (int dx = window.offsets.left; dx < window.offsets.right; ++dx) {
                const RECT overlap =
                    Intersect({0, 0, a.width, a.height}, {dx, dy, dx + b.width, dy + b.height});
                if (WidthOf(overlap) <= 2 || HeightOf(overlap) <= 2)
                    continue;
                const double cost = OverlapCost(a, b, overlap, dx, dy, found.cost);
                if (cost < found.cost)
                    found = {to, dx, dy, cost};
            }
        return found;
    };

    const auto fresh = [&](std::vector<CandidateList>& lists) {
        lists.assign(count, {});
        for (CandidateList& list : lists) {
            // The lists have their full size before the parallel loop, so each task writes only to
            // its own place and needs no lock.
            list.all.resize(count - 1);
            list.kept = count - 1;
        }
    };
    fresh(right_);
    fresh(lower_);
    ParallelFor(count * (count - 1), band, [&](int pair) {
        // Pairs are ordered, and a picture skips itself. With 4 pictures, pair 7 is picture 2 with
        // 1, and pair 8 is picture 2 with 3.
        const int from = pair / (count - 1), place = pair % (count - 1);
        const int to = place < from ? place : place + 1;
        const int width = samples[from].width, height = samples[from].height;
        const Window below = Window::Lower(width, height);
        const Window beside = Window::Right(width, height, layout == kLayoutRing || count > 10);
        // For a line these lists hold whatever comes next, so in a column they hold the picture
        // below.
        right_[from].all[place] = search(from, to, layout == kLayoutColumn ? below : beside);
        if (layout == kLayoutTiles)
            lower_[from].all[place] = search(from, to, below);
    });
    ReportProgress(band.end);
}

void ImageOrderer::TrimLists(int layout) {
    const double threshold = LinkThreshold(layout);
    for (std::vector<CandidateList>* lists : {&right_, &lower_})
        for (CandidateList& list : *lists) {
            const int looked = std::min(list.kept, kKeptCandidates);
            SelectCheapest(list.all, looked);
            // The front is sorted, so the number below the threshold is also the length of the
            // part to keep. Costs of 900, 1500, 1700 and 2000 leave two for a row and all four for
            // tiles.
            list.kept = int(std::count_if(list.all.begin(), list.all.begin() + looked,
                                          [&](const Candidate& c) { return c.cost < threshold; }));
        }
    // Only one picture of a line is the last. Two without a neighbour have one after all, only a bad match.
    const auto isLast = [](const CandidateList& list) { return list.kept == 0; };
    if (layout != kLayoutTiles && std::ranges::count_if(right_, isLast) > 1)
        for (CandidateList& list : right_)
            if (isLast(list))
                list.kept = std::min(int(list.all.size()), kKeptCandidates);
}

Arrangement ImageOrderer::Run(int layout, int maximumColumns, int maximumRows, ProgressBand band) {
    ReportProgress(band.start);
    const bool reuse = haveTiles_ && layout != kLayoutTiles && !IsPrime(session_.grid.count);
    const ProgressBand evaluation{band.start, band.At(8, 9)};
    if (reuse) {
        if (layout == kLayoutColumn)
            right_ = lower_;
    } else {
        EvaluateAll(layout, evaluation);
    }
    // A fresh evaluation for a line replaces the lists of the tiles, after which there is nothing
    // left to reuse.
    haveTiles_ = layout == kLayoutTiles || reuse;
    TrimLists(layout);
    const ProgressBand search{evaluation.end, band.end};
    return layout == kLayoutTiles ? SearchGrid(maximumColumns, maximumRows, search)
                                  : SearchLine(layout, search);
}

void ApplyArrangement(StitchSession& session, const Arrangement& arrangement, ProgressBand band) {
    ImageGrid& grid = session.grid;
    // Maps each picture to its new place. The slots must name every picture exactly once, or the
    // swapping below would not end.
    std::vector<int> target(grid.count);
    for (int place = 0; place < int(arrangement.slots.size()); ++place)
        target[arrangement.slots[place].picture] = place;
    // Whoever gives up still has the old order.
    ReportProgress(band.start);
    ReportProgress(band.end);
    grid.Reshape(arrangement.columns, arrangement.rows);
    for (int i = 0; i < grid.count && arrangement.Found(); ++i)
        while (target[i] != i) {
            // Each swap brings one entry to its final place. Slots with pictures 2, 0, 1 give
            // targets 1, 2, 0; swapping entries 0 and 1, then 0 and 2, yields that order. The
            // entries go first, because the next line changes the target they are found by.
            SwapEntries(grid.entries[i], grid.entries[target[i]]);
            std::swap(target[i], target[target[i]]);
        }
}
