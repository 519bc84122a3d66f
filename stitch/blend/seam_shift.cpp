#include "stitch/blend/seam_shift.h"

#include "platform/numbers.h"
#include "platform/parallel.h"
#include "platform/vector_code.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <utility>

namespace {

// The shifts that are tried, row by row: places where the second picture may show what the first one does.
constexpr int kSide = 2 * kFarthestShift + 1;
constexpr int kPlaces = kSide * kSide;
constexpr int kUnmoved = kPlaces / 2;
using PerPlace = std::array<float, kPlaces>;

int ColumnOf(int place) {
    return place % kSide - kFarthestShift;
}
int RowOf(int place) {
    return place / kSide - kFarthestShift;
}

// Each picture moves by half of a shift: the first one against it, the second one with it.
constexpr int kFarthestHalf = kFarthestShift / 2, kHalves = 2 * kFarthestHalf + 1;
template <class T>
using PerHalf = std::array<T, kHalves * kHalves>;

constexpr int HalfOf(int column, int row) {
    return (row + kFarthestHalf) * kHalves + column + kFarthestHalf;
}

// Windows follow the seam in strips of a few rows.
constexpr int kWindow = 32, kStrips = kWindow / kRowsPerWindow; // cells
// What may break is only what lies right at the seam: a pole beside it doesn't.
constexpr int kBreaks = 4;
// The farthest that the middle of a window can lie from what it is compared with.
constexpr int kMargin = kWindow / 2 + kFarthestHalf;

// Sums over any part of a plane.
class Sums {
public:
    template <class Value>
    Sums(int width, int height, Value valueAt) : cells_(width + 1, height + 1) {
        for (int y = 0; y < height; y++) {
            uint32_t sum = 0;
            for (int x = 0; x < width; x++)
                cells_.Row(y + 1)[x + 1] = cells_.Row(y)[x + 1] + (sum += valueAt(x, y));
        }
    }
    int Of(int x, int y, int width, int height) const {
        const uint32_t *top = cells_.Row(y) + x, *bottom = cells_.Row(y + height) + x;
        return static_cast<int>(bottom[width] - bottom[0] - top[width] + top[0]);
    }

private:
    Plane<uint32_t> cells_; // of all that lies above and to the left
};

constexpr int kSurroundings = 8;

// What stands out from its surroundings, strong edges no more than fine print, in cells that both pictures
// show. `sums` are those of all columns before each one, and `soft` has one more column on each side.
VECTOR_CODE void FindDetail(const int* sums, int rows, const int* soft, const uint8_t* shared, int width,
                            int16_t* detail) {
    constexpr int kStrongest = 16;
    for (int x = 0; x < width; x++) {
        const int columns = std::min(x + kSurroundings + 1, width) - std::max(x - kSurroundings, 0);
        // Both are small enough for the quotient to be cut as the whole numbers would be.
        const int mean = static_cast<int>(static_cast<float>(sums[x + 2 * kSurroundings + 1] - sums[x]) /
                                          static_cast<float>(columns * rows));
        // Softened, so that a fine line is alike wherever it lies between the cells.
        const int here = (soft[x] + 2 * soft[x + 1] + soft[x + 2] + 8) / 16;
        detail[x] = static_cast<int16_t>(shared[x] * std::clamp(here - mean, -kStrongest, kStrongest));
    }
}

Plane<int16_t> FindDetail(const Plane<uint8_t>& picture, const Plane<uint8_t>& shared) {
    const int width = picture.width, height = picture.height;
    const Sums sums(width, height, [&](int x, int y) { return picture.Row(y)[x]; });
    Plane<int16_t> detail(width, height);
    std::vector<int> before(width + 2 * kSurroundings + 1), soft(width + 2);
    for (int y = 0; y < height; y++) {
        const int top = std::max(y - kSurroundings, 0), rows = std::min(y + kSurroundings + 1, height) - top;
        for (int x = 0; x <= width; x++)
            before[x + kSurroundings] = sums.Of(0, top, x, rows);
        std::fill_n(before.end() - kSurroundings, kSurroundings, before[width + kSurroundings]);
        const uint8_t *above = picture.Row(std::max(y - 1, 0)), *here = picture.Row(y),
                      *below = picture.Row(std::min(y + 1, height - 1));
        for (int x = 0; x < width; x++)
            soft[x + 1] = above[x] + 2 * here[x] + below[x];
        soft.front() = soft[1];
        soft.back() = soft[width];
        FindDetail(before.data(), rows, soft.data(), shared.Row(y), width, detail.Row(y));
    }
    return detail;
}

struct Detail {
    const Plane<int16_t> cells;
    const Sums energy; // squares

    explicit Detail(Plane<int16_t> found)
        : cells(std::move(found)), energy(cells.width, cells.height, [this](int x, int y) {
              return cells.Row(y)[x] * cells.Row(y)[x];
          }) {}
};

// A row of shifts: what both pictures show in a strip, multiplied cell by cell and summed up over all its
// columns and over those at the seam.
VECTOR_CODE void Multiply(const int16_t* a, const int16_t* b, ptrdiff_t stride, int* all, int* atSeam) {
    for (int column = -kFarthestShift; column <= kFarthestShift; column++) {
        const int16_t *cellsA = a - (column >> 1), *cellsB = b + column - (column >> 1);
        int16_t sums[kWindow] = {};
        for (int y = 0; y < kRowsPerWindow; y++, cellsA += stride, cellsB += stride)
            for (int x = 0; x < kWindow; x++)
                sums[x] = static_cast<int16_t>(sums[x] + cellsA[x] * cellsB[x]);
        int sum = 0, breaks = 0;
        for (int x = 0; x < kWindow; x++)
            sum += sums[x];
        for (int x = (kWindow - kBreaks) / 2; x < (kWindow + kBreaks) / 2; x++)
            breaks += sums[x];
        *all++ = sum;
        *atSeam++ = breaks;
    }
}

// What the pictures show beside a few rows of the seam.
struct Strip {
    std::array<int, kPlaces> products, differences; // the latter at the seam, as squares
    PerHalf<int> energyA, energyB;

    Strip() {} // clearing them would take as long as comparing
    void Compare(const Detail& a, const Detail& b, int seam, int y) {
        const int left = seam - kWindow / 2, breaks = seam - kBreaks / 2;
        PerHalf<int> breaksA, breaksB;
        for (int row = -kFarthestHalf; row <= kFarthestHalf; row++)
            for (int column = -kFarthestHalf; column <= kFarthestHalf; column++) {
                const int half = HalfOf(column, row);
                energyA[half] = a.energy.Of(left + column, y + row, kWindow, kRowsPerWindow);
                energyB[half] = b.energy.Of(left + column, y + row, kWindow, kRowsPerWindow);
                breaksA[half] = a.energy.Of(breaks + column, y + row, kBreaks, kRowsPerWindow);
                breaksB[half] = b.energy.Of(breaks + column, y + row, kBreaks, kRowsPerWindow);
            }
        for (int place = 0; place < kPlaces; place += kSide) {
            const int row = RowOf(place), up = -(row >> 1), down = row + up;
            Multiply(a.cells.Row(y + up) + left, b.cells.Row(y + down) + left, a.cells.width,
                     &products[place], &differences[place]);
            for (int i = place; i < place + kSide; i++) {
                const int toLeft = -(ColumnOf(i) >> 1), toRight = ColumnOf(i) + toLeft;
                differences[i] =
                    breaksA[HalfOf(toLeft, up)] + breaksB[HalfOf(toRight, down)] - 2 * differences[i];
            }
        }
    }
};

// How strong the lines are that run along the seam, in levels: the strongest ones that move with it. Those
// farther away move less.
float ContrastOfLines(const Detail& picture, int seam, int y) {
    constexpr float kTexture = 0.15f;
    float most = 0;
    const int end = std::min(seam + kRestsAt, picture.cells.width);
    for (int x = std::max(seam - kRestsAt, 0); x + kWindow <= end; x += kWindow / 2) {
        std::array<int, kWindow> columns{};
        const int16_t* cells = picture.cells.Row(y - kWindow / 2) + x;
        for (int row = 0; row < kWindow; row++, cells += picture.cells.width)
            std::transform(columns.begin(), columns.end(), cells, columns.begin(), std::plus());
        float energy = 0;
        for (const int sum : columns)
            energy += static_cast<float>(sum) * static_cast<float>(sum);
        // Even texture has some of it.
        energy = std::max(energy / kWindow -
                              kTexture * float(picture.energy.Of(x, y - kWindow / 2, kWindow, kWindow)),
                          0.0f);
        const float share = 1 - static_cast<float>(std::abs(x + kWindow / 2 - seam)) / kRestsAt;
        most = std::max(most, share * std::sqrt(energy) / kWindow);
    }
    return most;
}

constexpr float kAlike = 0.6f; // less are other things

// What the pictures show beside a part of the seam.
struct Window {
    PerPlace likeness; // 1 for the same
    PerPlace costs;    // of each shift
    float contrast;    // in levels
    float lines;       // the contrast of those along the seam, here and beside it

    Window() {} // as a strip
    void Compare(const Strip* strips);
};

VECTOR_CODE void Window::Compare(const Strip* strips) {
    constexpr float kNoise = kWindow * kWindow;
    PerHalf<float> energyA, energyB, sizeA, sizeB;
    for (int half = 0; half < kHalves * kHalves; half++) {
        int ofA = 0, ofB = 0;
        for (int i = 0; i < kStrips; i++) {
            ofA += strips[i].energyA[half];
            ofB += strips[i].energyB[half];
        }
        energyA[half] = static_cast<float>(ofA);
        energyB[half] = static_cast<float>(ofB);
        sizeA[half] = 1 / std::sqrt(energyA[half] + kNoise);
        sizeB[half] = 1 / std::sqrt(energyB[half] + kNoise);
    }
    constexpr int kNotMoved = HalfOf(0, 0);
    contrast = std::sqrt(std::min(energyA[kNotMoved], energyB[kNotMoved]) + 1) / kWindow;

    PerPlace broken; // what changes at the seam from one picture to the other, in levels
    for (int place = 0; place < kPlaces; place++) {
        int product = 0, difference = 0;
        for (int i = 0; i < kStrips; i++) {
            product += strips[i].products[place];
            difference += strips[i].differences[place];
        }
        likeness[place] = static_cast<float>(std::max(product, 0));
        broken[place] = std::sqrt(static_cast<float>(difference) / (kWindow * kBreaks));
    }
    // To break more is worse than to mend as much is good, and where the pictures show other things there is
    // nothing to mend. Shifts along a line fit equally well: the smallest will do.
    constexpr float kHarm = 2, kAgainst = 1, kFar = 0.001f;
    for (int row = -kFarthestShift, place = 0; row <= kFarthestShift; row++) {
        const float *a = &sizeA[HalfOf(0, -(row >> 1))], *b = &sizeB[HalfOf(0, row - (row >> 1))];
        for (int column = -kFarthestShift; column <= kFarthestShift; column++, place++) {
            likeness[place] = likeness[place] * a[-(column >> 1)] * b[column - (column >> 1)];
            const float mended = broken[kUnmoved] - broken[place];
            const float cost = broken[place] + kHarm * std::max(-mended, 0.0f) +
                               kFar * static_cast<float>(std::abs(column) + std::abs(row));
            const float against = std::max(mended, 0.0f) + kAgainst;
            costs[place] = cost + (likeness[place] < kAlike ? against : 0);
        }
    }
}

// From one window to the next a shift changes by no more than a cell to any side, and rather not at all: that
// bends what is to be seen there.
constexpr float kStep = 0.3f;

// What it costs to go on to the next window one cell beside this one.
struct Steps {
    float across, along;

    Steps(const Window& here, const Window& next) {
        // A change across the seam bends every line that runs along it.
        constexpr float kLines = 12;
        const float contrast = std::min(here.contrast, next.contrast);
        across = kStep * std::max(contrast, kLines * std::min(here.lines, next.lines));
        along = kStep * contrast;
    }
};

VECTOR_CODE void TakeCheapest(const float* costs, int count, int beside, float more, float* cheapest) {
    for (int i = 0; i < count; i++) {
        const float before = costs[i - beside] + more, after = costs[i + beside] + more;
        const float least = before < costs[i] ? before : costs[i];
        cheapest[i] = after < least ? after : least;
    }
}

// Adds to the costs of a window those of the cheapest ways to each place.
void AddWays(const PerPlace& before, const Steps& steps, PerPlace& costs) {
    PerPlace inRow = before;
    for (int y = 0; y < kPlaces; y += kSide)
        TakeCheapest(&before[y + 1], kSide - 2, 1, steps.across, &inRow[y + 1]);
    PerPlace ways = inRow;
    TakeCheapest(&inRow[kSide], kPlaces - 2 * kSide, kSide, steps.along, &ways[kSide]);
    std::ranges::transform(ways, costs, costs.begin(), std::plus());
}

// Where the cheapest of these ways comes from.
int PlaceBefore(const PerPlace& before, const Steps& steps, int place) {
    struct Way {
        float cost;
        int from;

        void TakeCheaper(const Way& other, float more) {
            if (other.cost + more < cost)
                *this = {other.cost + more, other.from};
        }
    };
    const auto inRow = [&](int at) {
        Way way{before[at], at};
        if (std::abs(ColumnOf(at)) < kFarthestShift)
            for (const int beside : {at - 1, at + 1})
                way.TakeCheaper({before[beside], beside}, steps.across);
        return way;
    };
    Way way = inRow(place);
    if (std::abs(RowOf(place)) < kFarthestShift)
        for (const int beside : {place - kSide, place + kSide})
            way.TakeCheaper(inRow(beside), steps.along);
    return way.from;
}

// Neighbours settle on places that go together: the cheapest way along the seam. The costs of each window
// become those of the ways there.
std::vector<int> Settle(std::vector<Window>& windows) {
    const size_t count = windows.size();
    for (size_t i = 1; i < count; i++)
        AddWays(windows[i - 1].costs, {windows[i - 1], windows[i]}, windows[i].costs);
    std::vector<int> places(count);
    const PerPlace& last = windows.back().costs;
    places.back() = static_cast<int>(std::ranges::min_element(last) - last.begin());
    for (size_t i = count - 1; i > 0; i--)
        places[i - 1] = PlaceBefore(windows[i - 1].costs, {windows[i - 1], windows[i]}, places[i]);
    return places;
}

// By how much the top of a curve through three values lies beside the middle one.
float Peak(float before, float middle, float after) {
    const float bend = 2 * middle - before - after;
    return bend > 0 ? std::clamp((after - before) / (2 * bend), -0.5f, 0.5f) : 0;
}

SeamShift ShiftAt(const PerPlace& likeness, int place) {
    SeamShift shift{float(ColumnOf(place)), float(RowOf(place))};
    if (likeness[place] < kAlike)
        return shift;
    if (std::abs(ColumnOf(place)) < kFarthestShift)
        shift.column += Peak(likeness[place - 1], likeness[place], likeness[place + 1]);
    if (std::abs(RowOf(place)) < kFarthestShift)
        shift.row += Peak(likeness[place - kSide], likeness[place], likeness[place + kSide]);
    return shift;
}

// With empty cells on either side, where the search needs room, and drawn together along the seam by a share.
Plane<int16_t> Widen(const Plane<int16_t>& plane, float stretch) {
    Plane<int16_t> wide(plane.width + 2 * kMargin, plane.height);
    const int middle = plane.height / 2;
    for (int y = 0; y < plane.height; y++)
        if (const int from = y + static_cast<int>(std::lrint(stretch * float(y - middle)));
            from >= 0 && from < plane.height)
            std::copy_n(plane.Row(from), plane.width, wide.Row(y) + kMargin);
    return wide;
}

struct Followed {
    std::vector<SeamShift> shifts{};
    float seen = 0, alike = 0; // what there is to see, and what of it is alike
};

// Once things are as large in one picture as in the other, half of it done by each.
Followed Follow(const Plane<int16_t>& ofA, const Plane<int16_t>& ofB, const std::vector<int>& seam,
                float stretch) {
    const int height = ofA.height;
    const Detail a(Widen(ofA, -stretch / 2)), b(Widen(ofB, stretch / 2));
    constexpr int kFirstRow = kFarthestHalf + kRowsPerWindow / 2;
    std::vector<Strip> strips((height - kFarthestHalf - kFirstRow) / kRowsPerWindow);
    ParallelFor(static_cast<int>(strips.size()), [&](int i) {
        const int y = kFirstRow + i * kRowsPerWindow;
        strips[i].Compare(a, b, seam[y + kRowsPerWindow / 2] + kMargin, y);
    });
    std::vector<Window> windows(DivideUp(height, kRowsPerWindow));
    ParallelFor(static_cast<int>(windows.size()), [&](int i) {
        windows[i].Compare(&strips[std::clamp(i - kStrips, 0, static_cast<int>(strips.size()) - kStrips)]);
        const int y = std::clamp(i * kRowsPerWindow + kRowsPerWindow / 2, kMargin, height - kMargin),
                  column = seam[y] + kMargin;
        windows[i].lines = std::max(ContrastOfLines(a, column, y), ContrastOfLines(b, column, y));
    });
    const std::vector<int> places = Settle(windows);
    Followed followed;
    for (size_t i = 0; i < windows.size(); i++) {
        followed.shifts.push_back(ShiftAt(windows[i].likeness, places[i]));
        followed.shifts[i].row += stretch * ((float(i) + 0.5f) * kRowsPerWindow - float(height / 2));
        followed.seen += windows[i].contrast;
        if (const float alike = windows[i].likeness[places[i]]; alike > kAlike)
            followed.alike += alike * windows[i].contrast;
    }
    return followed;
}

} // namespace

std::vector<SeamShift> FollowShifts(const GreyPair& pictures, const std::vector<int>& seam) {
    if (pictures.a.height < 2 * kMargin + kRowsPerWindow)
        return {};
    const Plane<int16_t> a = FindDetail(pictures.a, pictures.shared),
                         b = FindDetail(pictures.b, pictures.shared);
    Followed best = Follow(a, b, seam, 0);
    // Who turns about a point beside the camera goes nearer from picture to picture, or farther away: what is
    // right before it grows or shrinks. Then some of it fits, but not all, and clearly more once that is
    // undone.
    constexpr float kGrows = 0.06f, kMost = 0.6f, kClearly = 1.02f;
    if (best.alike > 0 && best.alike < kMost * best.seen)
        for (const float stretch : {-kGrows, kGrows})
            if (Followed other = Follow(a, b, seam, stretch); other.alike > kClearly * best.alike)
                best = std::move(other);
    return best.shifts;
}
