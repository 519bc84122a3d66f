#include "stitch/blend/seam_shift.h"

#include "platform/numbers.h"
#include "platform/parallel.h"
#include "platform/vector_code.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <limits>
#include <numeric>
#include <random>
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

const PerPlace kDistances = [] {
    PerPlace distances;
    for (int place = 0; place < kPlaces; place++)
        distances[place] = std::hypot(float(ColumnOf(place)), float(RowOf(place)));
    return distances;
}();

constexpr int kWindow = 32; // cells
// What may break is only what lies right at the seam, in a strip down the window: a pole beside it doesn't.
constexpr int kStrip = 4;
// From the middle of a window to the farthest cell that it is compared with: each picture moves by half.
constexpr int kMargin = kWindow / 2 + kFarthestShift / 2;
constexpr int kStripMargin = kStrip + kFarthestShift / 2;

// What stands out from its surroundings, strong edges no more than fine print, in cells that both pictures
// show.
class Detail {
public:
    Detail(const Plane<uint8_t>& picture, const Plane<uint8_t>& shared);

    const int16_t* Cells(int x, int y) const { return cells_.Row(y) + x; }
    int Stride() const { return cells_.width; }
    // The squares of a window, summed up.
    float Energy(int x, int y) const {
        const uint32_t *top = energy_.Row(y) + x, *bottom = energy_.Row(y + kWindow) + x;
        return static_cast<float>(bottom[kWindow] - bottom[0] - top[kWindow] + top[0]);
    }

private:
    Plane<int16_t> cells_;
    Plane<uint32_t> energy_; // of all cells above and to the left
};

Detail::Detail(const Plane<uint8_t>& picture, const Plane<uint8_t>& shared)
    : cells_(picture.width, picture.height), energy_(picture.width + 1, picture.height + 1) {
    constexpr int kSurroundings = 8, kStrongest = 16;
    const int width = picture.width, height = picture.height;
    Plane<uint32_t> sums(width + 1, height + 1);
    for (int y = 0; y < height; y++) {
        uint32_t sum = 0;
        for (int x = 0; x < width; x++)
            sums.Row(y + 1)[x + 1] = sums.Row(y)[x + 1] + (sum += picture.Row(y)[x]);
    }
    for (int y = 0; y < height; y++) {
        const int top = std::max(y - kSurroundings, 0), bottom = std::min(y + kSurroundings + 1, height);
        const uint32_t *above = sums.Row(top), *below = sums.Row(bottom);
        const uint8_t *before = picture.Row(std::max(y - 1, 0)), *here = picture.Row(y),
                      *after = picture.Row(std::min(y + 1, height - 1));
        const auto column = [&](int x) { return before[x] + 2 * here[x] + after[x]; };
        uint32_t sum = 0;
        for (int x = 0; x < width; x++) {
            const int left = std::max(x - kSurroundings, 0), right = std::min(x + kSurroundings + 1, width);
            const int mean = static_cast<int>((below[right] - below[left] - above[right] + above[left]) /
                                              ((right - left) * (bottom - top)));
            // Softened, so that a fine line is alike wherever it lies between the cells.
            const int soft =
                (column(std::max(x - 1, 0)) + 2 * column(x) + column(std::min(x + 1, width - 1)) + 8) / 16;
            const int detail = shared.Row(y)[x] * std::clamp(soft - mean, -kStrongest, kStrongest);
            cells_.Row(y)[x] = static_cast<int16_t>(detail);
            energy_.Row(y + 1)[x + 1] = energy_.Row(y)[x + 1] + (sum += detail * detail);
        }
    }
}

VECTOR_CODE int32_t MultiplyWindows(const int16_t* a, const int16_t* b, ptrdiff_t stride) {
    int32_t sum = 0;
    for (int y = 0; y < kWindow; y++, a += stride, b += stride)
        for (int x = 0; x < kWindow; x++)
            sum += a[x] * b[x];
    return sum;
}

VECTOR_CODE int32_t CompareStrips(const int16_t* a, const int16_t* b, ptrdiff_t stride) {
    int32_t sum = 0;
    for (int y = 0; y < kWindow; y++, a += stride, b += stride)
        for (int x = 0; x < kStrip; x++)
            sum += (a[x] - b[x]) * (a[x] - b[x]);
    return sum;
}

// How strong the lines are that run along the seam, in levels: the strongest ones that move with it. Those
// farther away move less.
float ContrastOfLines(const Detail& picture, int seam, int y) {
    constexpr int kFarthest = 128;
    constexpr float kTexture = 0.15f;
    float most = 0;
    const int end = std::min(seam + kFarthest, picture.Stride());
    for (int x = std::max(seam - kFarthest, 0); x + kWindow <= end; x += kWindow / 2) {
        std::array<int, kWindow> columns{};
        const int16_t* cells = picture.Cells(x, y - kWindow / 2);
        for (int row = 0; row < kWindow; row++, cells += picture.Stride())
            std::transform(columns.begin(), columns.end(), cells, columns.begin(), std::plus());
        float energy = 0;
        for (const int sum : columns)
            energy += static_cast<float>(sum) * static_cast<float>(sum);
        // Even texture has some of it.
        energy = std::max(energy / kWindow - kTexture * picture.Energy(x, y - kWindow / 2), 0.0f);
        const float share = 1 - static_cast<float>(std::abs(x + kWindow / 2 - seam)) / kFarthest;
        most = std::max(most, share * std::sqrt(energy) / kWindow);
    }
    return most;
}

// What the pictures show beside a part of the seam.
struct Window {
    PerPlace likeness; // 1 for the same
    PerPlace broken;   // what changes at the seam from one picture to the other, in levels
    PerPlace costs;    // of each shift
    float contrast;    // in levels
    float lines;       // the contrast of those along the seam, here and beside it
    int best;          // the place that is most alike
    float enough;      // as alike as that, but for noise
    bool isOneOnly;    // nothing else fits as well

    Window() = default;
    // The seam may run beside the middle.
    Window(const Detail& a, const Detail& b, int x, int y, int seam);
    // Noise weighs more where there is little to see.
    bool IsAlike(int place) const {
        constexpr float kLeast = 0.9f, kNoise = 1;
        return likeness[place] > 0.5f && likeness[place] + kNoise / (contrast * contrast) >= kLeast;
    }
    bool Fits(int place) const { return likeness[place] >= enough; }
    void SetCosts(bool counts);

private:
    bool FitsElsewhere() const;
};

Window::Window(const Detail& a, const Detail& b, int x, int y, int seam) {
    constexpr float kNoise = kWindow * kWindow;
    lines = std::max(ContrastOfLines(a, seam, y), ContrastOfLines(b, seam, y));
    for (int place = 0; place < kPlaces; place++) {
        const int column = ColumnOf(place), row = RowOf(place);
        const int left = -(column >> 1), ay = y - kWindow / 2 - (row >> 1), by = ay + row;
        const int ax = x - kWindow / 2 + left, bx = ax + column;
        const float energyA = a.Energy(ax, ay), energyB = b.Energy(bx, by);
        likeness[place] = std::max(MultiplyWindows(a.Cells(ax, ay), b.Cells(bx, by), a.Stride()), 0) /
                          std::sqrt((energyA + kNoise) * (energyB + kNoise));
        if (place == kUnmoved)
            contrast = std::sqrt(std::min(energyA, energyB) + 1) / kWindow;
        const int strip = seam - kStrip / 2 + left;
        const int difference = CompareStrips(a.Cells(strip, ay), b.Cells(strip + column, by), a.Stride());
        constexpr float kGrain = 2;
        broken[place] = std::sqrt(std::max(float(difference) / (kWindow * kStrip) - kGrain, 0.0f));
    }
    best = static_cast<int>(std::ranges::max_element(likeness) - likeness.begin());
    // Shifts along a line fit equally well.
    enough = likeness[best] - 0.01f - (1 - likeness[best]) / 2;
    isOneOnly = !FitsElsewhere();
}

void Window::SetCosts(bool counts) {
    // To break more is worse than to mend as much is good. A shift that mends nothing costs something where
    // there is much to see, and where the pictures clearly show another one. Of equal ones the smallest will
    // do.
    constexpr float kHarm = 2, kIdle = 0.001f, kAgainst = 1, kFar = 0.001f;
    for (int place = 0; place < kPlaces; place++) {
        const float far = kDistances[place];
        const float more = std::max(broken[place] - broken[kUnmoved], 0.0f);
        costs[place] = broken[place] + kHarm * more + kFar * far;
        if (!counts || !Fits(place))
            costs[place] += std::max(broken[kUnmoved] - broken[place], 0.0f) +
                            kIdle * contrast * contrast * far + (counts ? kAgainst : 0);
    }
}

// Whether what fits best fits as well somewhere else, with worse places in between.
bool Window::FitsElsewhere() const {
    constexpr float kBetween = 0.05f;
    std::array<bool, kPlaces> reached{};
    std::vector<int> open{best};
    reached[best] = true;
    while (!open.empty()) {
        const int x = open.back() % kSide, y = open.back() / kSide;
        open.pop_back();
        for (int row = std::max(y - 1, 0); row <= std::min(y + 1, kSide - 1); row++)
            for (int column = std::max(x - 1, 0); column <= std::min(x + 1, kSide - 1); column++)
                if (const int next = row * kSide + column;
                    !reached[next] && likeness[next] >= enough - kBetween) {
                    reached[next] = true;
                    open.push_back(next);
                }
    }
    for (int place = 0; place < kPlaces; place++)
        if (!reached[place] && Fits(place))
            return true;
    return false;
}

// The places that fit a window and lie beside one of others.
std::vector<int> GoOn(const Window& window, const std::vector<int>& places) {
    std::array<bool, kPlaces> taken{};
    std::vector<int> next;
    for (const int place : places)
        for (int row = -1; row <= 1; row++)
            for (int column = -1; column <= 1; column++) {
                if (std::abs(ColumnOf(place) + column) > kFarthestShift ||
                    std::abs(RowOf(place) + row) > kFarthestShift)
                    continue;
                const int beside = place + row * kSide + column;
                if (!taken[beside] && window.Fits(beside)) {
                    taken[beside] = true;
                    next.push_back(beside);
                }
            }
    return next;
}

// A shift counts where the pictures are alike, and where they are less so too, as near ground is that lies
// askew in them, if it goes on from window to window.
void SetCosts(std::vector<Window>& windows) {
    constexpr size_t kGoesOn = 8;
    constexpr float kLeast = 0.6f;
    const auto isGood = [](const Window& window) {
        return window.isOneOnly && window.likeness[window.best] >= kLeast;
    };
    for (size_t first = 0, end; first < windows.size(); first = end) {
        end = first + 1;
        if (isGood(windows[first])) {
            std::vector<int> places = GoOn(windows[first], {windows[first].best});
            while (end < windows.size() && isGood(windows[end]) &&
                   !(places = GoOn(windows[end], places)).empty())
                end++;
        }
        for (size_t i = first; i < end; i++)
            windows[i].SetCosts(windows[i].isOneOnly &&
                                (end - first >= kGoesOn || windows[i].IsAlike(windows[i].best)));
    }
}

// From one window to the next a shift changes by no more than two cells to any side, rather by one, and
// rather not at all: that bends what is to be seen there.
constexpr int kFarthestStep = 2;
constexpr float kStepCosts[kFarthestStep + 1] = {0, 0.3f, 1.2f};

// The cheapest ways along the seam to each place, and where they came from.
struct Ways {
    PerPlace costs;
    std::array<int, kPlaces> from;
};

VECTOR_CODE void TakeCheaper(const Ways& ways, int first, int count, int step, float more, Ways& cheapest) {
    for (int i = first; i < first + count; i++)
        for (const int beside : {i - step, i + step}) {
            const float cost = ways.costs[beside] + more, least = cheapest.costs[i];
            const int from = ways.from[beside], best = cheapest.from[i];
            cheapest.costs[i] = cost < least ? cost : least;
            cheapest.from[i] = cost < least ? from : best;
        }
}

void StepOn(Ways& ways, const Window& here, const Window& next) {
    // A change across the seam bends every line that runs along it.
    constexpr float kLines = 12;
    const float along = std::min(here.contrast, next.contrast);
    const float across = std::max(along, kLines * std::min(here.lines, next.lines));
    std::iota(ways.from.begin(), ways.from.end(), 0);
    for (int step = 1; step <= kFarthestStep; step++) {
        const float more = kStepCosts[step] - kStepCosts[step - 1];
        Ways rows = ways;
        for (int y = 0; y < kPlaces; y += kSide)
            TakeCheaper(ways, y + 1, kSide - 2, 1, across * more, rows);
        ways = rows;
        TakeCheaper(rows, kSide, kPlaces - 2 * kSide, kSide, along * more, ways);
    }
}

struct Settled {
    std::vector<int> places; // one for each window
    float cost;
};

// Neighbours settle on places that go together: the cheapest way along the seam.
Settled Settle(const std::vector<Window>& windows) {
    const size_t count = windows.size();
    std::vector<Ways> ways(count);
    ways[0].costs = windows[0].costs;
    for (size_t i = 1; i < count; i++) {
        ways[i].costs = ways[i - 1].costs;
        StepOn(ways[i], windows[i - 1], windows[i]);
        std::ranges::transform(ways[i].costs, windows[i].costs, ways[i].costs.begin(), std::plus());
    }
    std::vector<int> places(count);
    places.back() = static_cast<int>(std::ranges::min_element(ways.back().costs) - ways.back().costs.begin());
    for (size_t i = count - 1; i > 0; i--)
        places[i - 1] = ways[i].from[places[i]];
    return {places, ways.back().costs[places.back()]};
}

// By how much the top of a curve through three values lies beside the middle one.
float Peak(float before, float middle, float after) {
    const float bend = 2 * middle - before - after;
    return bend > 0.01f ? std::clamp((after - before) / (2 * bend), -1.0f, 1.0f) : 0;
}

SeamShift ShiftAt(const PerPlace& likeness, int place) {
    SeamShift shift{float(ColumnOf(place)), float(RowOf(place))};
    if (std::abs(ColumnOf(place)) < kFarthestShift)
        shift.column += Peak(likeness[place - 1], likeness[place], likeness[place + 1]);
    if (std::abs(RowOf(place)) < kFarthestShift)
        shift.row += Peak(likeness[place - kSide], likeness[place], likeness[place + kSide]);
    return shift;
}

SeamShift Between(const SeamShift& a, const SeamShift& b, float share) {
    return {a.column + share * (b.column - a.column), a.row + share * (b.row - a.row)};
}

// Smoothed over some windows, those that know best weighing most.
std::vector<SeamShift> Smooth(const std::vector<Window>& windows, const std::vector<int>& places) {
    constexpr int kSmoothed = 2;
    constexpr float kUnsure = 0.1f;
    const int count = static_cast<int>(windows.size());
    std::vector<SeamShift> smooth(count);
    for (int i = 0; i < count; i++) {
        float sum = 0;
        for (int k = std::max(i - kSmoothed, 0); k <= std::min(i + kSmoothed, count - 1); k++) {
            const bool sure = windows[k].IsAlike(places[k]);
            const float weight = float(kSmoothed + 1 - std::abs(k - i)) * (sure ? 1 : kUnsure);
            const SeamShift shift = sure ? ShiftAt(windows[k].likeness, places[k])
                                         : SeamShift{float(ColumnOf(places[k])), float(RowOf(places[k]))};
            smooth[i] = Between(smooth[i], shift, weight / (sum += weight));
        }
    }
    return smooth;
}

// What is right before the camera and lies askew in the pictures shifts more and more along the seam, far up
// one way and far down the other. That bends no line, as long as it changes evenly. One shift for each
// window.
using Slant = std::vector<SeamShift>;

// Through the best places of three windows.
Slant SlantThrough(const std::vector<Window>& windows, const std::array<int, 3>& at) {
    Slant slant(windows.size());
    for (int i = 0; i < static_cast<int>(slant.size()); i++)
        for (int k = 0; k < 3; k++) {
            const int here = at[k], p = at[(k + 1) % 3], q = at[(k + 2) % 3], place = windows[here].best;
            const float share = float((i - p) * (i - q)) / float((here - p) * (here - q));
            slant[i].column += share * float(ColumnOf(place));
            slant[i].row += share * float(RowOf(place));
        }
    return slant;
}

// No more than the most that it may cost.
float CostOf(const Slant& slant, const std::vector<Window>& windows, float most) {
    float cost = 0;
    for (size_t i = 0; i < windows.size() && cost < most; i++) {
        const int column = static_cast<int>(std::lrint(slant[i].column)),
                  row = static_cast<int>(std::lrint(slant[i].row));
        const int farthest = std::max(std::abs(column), std::abs(row));
        if (farthest > kFarthestSlant)
            return most;
        cost += windows[i].costs[farthest > kFarthestShift ? kUnmoved : kUnmoved + row * kSide + column];
    }
    return std::min(cost, most);
}

// The cheapest of many; none where too little is clear.
Slant FindSlant(const std::vector<Window>& windows) {
    constexpr int kTrials = 3000, kApart = 10;
    constexpr size_t kFewest = 16;
    constexpr float kClear = 0.8f;
    std::vector<int> clear;
    for (size_t i = 0; i < windows.size(); i++)
        if (windows[i].isOneOnly && windows[i].likeness[windows[i].best] > kClear)
            clear.push_back(static_cast<int>(i));
    Slant cheapest;
    if (clear.size() < kFewest)
        return cheapest;
    float least = std::numeric_limits<float>::max();
    std::minstd_rand random;
    const auto any = [&] { return clear[random() % clear.size()]; };
    for (int trial = 0; trial < kTrials; trial++) {
        std::array<int, 3> at{any(), any(), any()};
        std::ranges::sort(at);
        if (at[1] - at[0] < kApart || at[2] - at[1] < kApart)
            continue;
        Slant slant = SlantThrough(windows, at);
        if (const float cost = CostOf(slant, windows, least); cost < least) {
            least = cost;
            cheapest = std::move(slant);
        }
    }
    return cheapest;
}

// Compares both pictures along their seam, with so many empty cells on either side.
class Comparison {
public:
    Comparison(const GreyPair& pictures, const std::vector<int>& seam, int beside)
        : pictures_(pictures), seam_(seam), beside_(beside) {}

    // Once the slant is taken away, half of it from each.
    std::vector<Window> Compare(const Slant& slant) const {
        const Detail a(Move(pictures_.a, slant, false), Move(pictures_.shared, slant, false)),
            b(Move(pictures_.b, slant, true), Move(pictures_.shared, slant, true));
        const int height = pictures_.a.height, width = pictures_.a.width + 2 * beside_;
        std::vector<Window> windows(DivideUp(height, kRowsPerWindow));
        ParallelFor(static_cast<int>(windows.size()), [&](int i) {
            const int y = std::min(i * kRowsPerWindow + kRowsPerWindow / 2, height - 1);
            const int column = seam_[y] + beside_;
            windows[i] = Window(a, b, std::clamp(column, kMargin, width - kMargin),
                                std::clamp(y, kMargin, height - kMargin),
                                std::clamp(column, kStripMargin, width - kStripMargin));
        });
        SetCosts(windows);
        return windows;
    }

private:
    Plane<uint8_t> Move(const Plane<uint8_t>& plane, const Slant& slant, bool isSecond) const {
        Plane<uint8_t> moved(plane.width + 2 * beside_, plane.height);
        for (int y = 0; y < plane.height; y++) {
            int right = 0, down = 0;
            if (!slant.empty()) {
                const BetweenBlocks between(y, kRowsPerWindow, slant.size());
                const SeamShift shift = Between(slant[between.first], slant[between.next], between.share);
                const int column = static_cast<int>(std::lrint(shift.column)),
                          row = static_cast<int>(std::lrint(shift.row));
                right = (isSecond ? column : 0) - (column >> 1);
                down = (isSecond ? row : 0) - (row >> 1);
            }
            if (y + down < 0 || y + down >= plane.height)
                continue;
            const int first = std::max(right - beside_, 0),
                      last = std::min(moved.width + right - beside_, plane.width);
            if (first < last)
                std::copy(plane.Row(y + down) + first, plane.Row(y + down) + last,
                          moved.Row(y) + first - right + beside_);
        }
        return moved;
    }

    const GreyPair& pictures_;
    const std::vector<int>& seam_;
    const int beside_;
};

} // namespace

std::vector<SeamShift> FollowShifts(const GreyPair& pictures, const std::vector<int>& seam) {
    if (pictures.a.height < 2 * kMargin)
        return {};
    // In a narrow overlap the search needs room too.
    const Comparison comparison(pictures, seam, std::max(kMargin - pictures.a.width / 2, 0));
    const std::vector<Window> windows = comparison.Compare({});
    const Settled settled = Settle(windows);
    // A slant bends what is far too, so it has to mend much, and some of that where it shows clearly.
    constexpr float kMuch = 250, kClearly = 40; // levels, over all windows
    if (const Slant slant = settled.cost > kMuch ? FindSlant(windows) : Slant(); !slant.empty()) {
        const std::vector<Window> slanted = comparison.Compare(slant);
        const Settled more = Settle(slanted);
        float clearly = 0;
        for (size_t i = 0; i < windows.size(); i++)
            if (slanted[i].IsAlike(more.places[i]))
                clearly += windows[i].costs[settled.places[i]] - slanted[i].costs[more.places[i]];
        if (settled.cost - more.cost > kMuch && clearly > kClearly) {
            std::vector<SeamShift> shifts = Smooth(slanted, more.places);
            for (size_t i = 0; i < shifts.size(); i++)
                shifts[i] = {shifts[i].column + slant[i].column, shifts[i].row + slant[i].row};
            return shifts;
        }
    }
    return Smooth(windows, settled.places);
}
