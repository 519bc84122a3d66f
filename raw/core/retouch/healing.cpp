/*
 * Picks a patch for a round spot, lays it over the spot and shifts its colours until they meet the
 * pixels around it. HealSpot marks the circle's cells in a HealGrid, copies the patch in, has
 * Solve find or compute the corrected colours, and blends them in by the mask. PatchSolver treats
 * the circle as columns and rows: it first solves each line exactly, then improves both directions
 * in turn until little changes. FindSpotSource is a separate entry that only reads the image and
 * returns the packed offset a SpotPoint carries as its source.
 */
#include "raw/core/retouch/healing.h"

#include "platform/system/memory.h"
#include "raw/core/retouch/line_solver.h"

#include <atomic>
#include <cmath>
#include <tuple>
#include <utility>
#include <vector>

namespace raw {
namespace {

using Pixel = SolvedPatch::Pixel;

constexpr int32_t kSourceBits = 4, kSourceBias = 2;
constexpr int64_t kCleanRatio = 8; // between a spot's contrast and the largest of a patch without one
constexpr int32_t kFullMask = 255;
constexpr int32_t kCellsPerStep = 20;
constexpr int32_t kMostSweeps = 60;
constexpr double kSettled = 64; // the largest change of a sample in a sweep
constexpr double kRowDamping = 0.6;

// Offsets count steps of two radii, x in the low four bits and y above them. The bias keeps both
// from being negative: (1, -1) packs to (1 << 4) + 3 = 19, and (0, 0) to 34.
constexpr int32_t PackedSource(int32_t dx, int32_t dy) {
    return ((dy + kSourceBias) << kSourceBits) + dx + kSourceBias;
}

// Calls visit(pixel, its source) wherever both lie in the image.
template <typename Sample, typename Visit>
void ForEachPair(PixelView<Sample> image, const SpotPoint& point, Visit visit) {
    const Rect box = BoxOf(point), source = SourceBoxOf(point), whole = image.Extent().Whole();
    const int32_t dx = source.left - box.left, dy = source.top - box.top;
    // The image moved back by the offset covers just the pixels whose source is inside it. In an
    // image 100 wide with dx = 20, x stops before 80.
    const Rect both = box.Within(whole).Within(whole.Moved(-dx, -dy));
    for (int32_t y = both.top; y < both.bottom; ++y)
        for (int32_t x = both.left; x < both.right; ++x)
            visit(x, y, image.At(x + dx, y + dy));
}

// Full inside, falling to 0 over the two pixels around the radius.
uint8_t CircleMask(const SpotPoint& point, int32_t x, int32_t y) {
    const auto square = [](int64_t value) { return value * value; };
    // The mask falls evenly with the squared distance, so no root is needed. For a radius of 10 it
    // is full up to 81 and 0 from 121. The ramp is 4 * radius wide, so a radius of 0 would divide
    // by zero.
    const int64_t inner = square(point.radius - 1), outer = square(point.radius + 1);
    const int64_t distance = square(x - point.x) + square(y - point.y);
    if (distance <= inner)
        return kFullMask;
    return static_cast<uint8_t>(
        std::max<int64_t>(outer - distance, 0) * (kFullMask * kFixedOne / (outer - inner)) >> 10);
}

int64_t SquaredDifference(const uint16_t* pixel, const uint16_t* other) {
    int64_t sum = 0;
    for (int32_t channel = 0; channel < kSamplesPerPixel; ++channel) {
        // In 64 bits, since a difference of 60000 squares to 3.6 billion, too much for an int32_t.
        const int64_t difference = int64_t{pixel[channel]} - other[channel];
        sum += difference * difference;
    }
    return sum;
}

// The mean colour around a point's circle, in the corners of its box.
class SpotSurroundings {
public:
    // A source without an offset pairs each pixel with itself, so this walks the point's own box,
    // cut to the image. If no pixel lies outside the circle, the mean is 0.
    SpotSurroundings(PixelView<const uint16_t> image, const SpotPoint& point) : image_(image), point_(point) {
        int64_t count = 0;
        std::array<int64_t, kSamplesPerPixel> sums{};
        ForEachPair(image, WithSource(PackedSource(0, 0)), [&](int32_t x, int32_t y, const uint16_t* pixel) {
            if (IsInside(x, y))
                return;
            ++count;
            for (int32_t channel = 0; channel < kSamplesPerPixel; ++channel)
                sums[channel] += pixel[channel];
        });
        for (int32_t channel = 0; channel < kSamplesPerPixel; ++channel)
            mean_[channel] = static_cast<uint16_t>(sums[channel] / std::max<int64_t>(count, 1));
    }

    // How far a patch would stand out from them.
    int64_t Contrast(int32_t source) const {
        // The circle is tested at the spot's position but the pixel is read at the source, so only
        // the round part of a patch counts. Without an offset this measures the blemish itself.
        int64_t sum = 0;
        ForEachPair(image_, WithSource(source), [&](int32_t x, int32_t y, const uint16_t* pixel) {
            if (IsInside(x, y))
                sum += SquaredDifference(pixel, mean_.data());
        });
        return sum;
    }

private:
    SpotPoint WithSource(int32_t source) const { return {point_.x, point_.y, point_.radius, source}; }
    bool IsInside(int64_t x, int64_t y) const {
        return (x - point_.x) * (x - point_.x) + (y - point_.y) * (y - point_.y) <=
               int64_t{point_.radius} * point_.radius;
    }

    PixelView<const uint16_t> image_;
    SpotPoint point_;
    Pixel mean_;
};

// The circle's box and its border, cut to the image: a cell for each pixel, row by row.
struct HealGrid {
    // The order matters: the area gives the mask its size, and the mask trims the lines.
    HealGrid(Size image, const SpotPoint& point)
        : area(BoxOf(point).Grown(kHealBorder).Within(image.Whole())),
          mask(size_t(area.Width()) * area.Height()) {
        // Beyond the box the distance is at least radius + 1, where the mask has reached 0, so
        // only the box is computed.
        const Rect box = BoxOf(point).Within(area);
        ForEachCell([&](int32_t x, int32_t y, size_t cell) {
            if (x >= box.left && x < box.right && y >= box.top && y < box.bottom)
                mask[cell] = CircleMask(point, x, y);
        });
        // A line is its first cell, the step to the next one and a count. In an area 10 wide,
        // column 3 has the cells 3, 13, 23 and row 2 has 20, 21, 22.
        const size_t width = area.Width(), height = area.Height();
        for (size_t x = 0; x < width; ++x)
            AddMaskedPart(columns, {x, width, height});
        for (size_t y = 0; y < height; ++y)
            AddMaskedPart(rows, {y * width, 1, width});
    }

    size_t CellAt(int32_t x, int32_t y) const {
        return size_t(y - area.top) * area.Width() + (x - area.left);
    }

    // On all cores.
    template <typename Visit>
    void ForEachCell(Visit visit) const {
        // Visits run at the same time, so each may write only to its own cell or to something
        // atomic.
        RunKernel({area.Width(), area.Height()}, [&](int32_t column, int32_t row) {
            visit(area.left + column, area.top + row, size_t(row) * area.Width() + column);
        });
    }

    LargeVector<Pixel> PixelsOf(Pixels image) const {
        LargeVector<Pixel> pixels(mask.size());
        ForEachCell([&](int32_t x, int32_t y, size_t cell) {
            std::copy_n(image.At(x, y), kSamplesPerPixel, pixels[cell].begin());
        });
        return pixels;
    }

    // Longer lines get more steps of the solver.
    size_t StepsPerLine() const {
        // An average span of 100 gives 2 * (100 / 20) + 2 = 12 steps, and one below 20 gives 2.
        // Without lines the average would divide by zero, so the grid must have some masked cell.
        const auto span = [](const std::vector<Line>& lines) {
            size_t sum = 0;
            for (const Line& line : lines)
                sum += line.count - 1;
            return sum / lines.size();
        };
        return 2 * (std::max(span(columns), span(rows)) / kCellsPerStep) + 2;
    }

    Rect area;
    LargeVector<uint8_t> mask;
    std::vector<Line> columns, rows;

private:
    // Cuts the unmasked cells off both ends. A straight line meets a circle in one piece, so what
    // remains is masked throughout, which FindGuide needs. Lines without a masked cell are
    // dropped.
    void AddMaskedPart(std::vector<Line>& lines, Line line) const {
        for (; line.count > 0 && !mask[line.first]; --line.count)
            line.first += line.step;
        while (line.count > 0 && !mask[line.Cell(line.count - 1)])
            --line.count;
        if (line.count > 0)
            lines.push_back(line);
    }
};

// Shares lines among the cores, unless waking them would take longer: work(first, count) gets a batch. False
// after an abort.
template <typename Work>
bool ForEachBatch(size_t lines, Work work, AbortCallback abort) {
    constexpr size_t kFewLines = 128;
    // This few lines run in one call on the caller's thread, and the abort callback is not asked.
    if (lines <= kFewLines) {
        work(0, lines);
        return true;
    }
    return ParallelFor(
        int((lines + kLinesAtOnce - 1) / kLinesAtOnce),
        [&](size_t batch) {
            work(batch * kLinesAtOnce, std::min(kLinesAtOnce, lines - batch * kLinesAtOnce));
        },
        [&](int) { return !abort.WantsStop(); });
}

template <typename Work>
bool ForEachLine(size_t lines, Work work, AbortCallback abort) {
    const auto batch = [&](size_t first, size_t count) {
        for (size_t line = first; line < first + count; ++line)
            work(line);
    };
    return ForEachBatch(lines, batch, abort);
}

// The patch on its way into its surroundings, solved by columns and rows in turn. The lines of one direction
// share no cell, so they are solved side by side.
class PatchSolver {
public:
    PatchSolver(const HealGrid& grid, const LargeVector<Pixel>& patched) : grid_(grid) {
        for (Colors* table : {&values_, &previous_}) {
            ReserveInLargePages(*table, patched.size());
            table->resize(patched.size());
        }
        grid.ForEachCell([&](int32_t, int32_t, size_t cell) {
            for (int32_t channel = 0; channel < kSamplesPerPixel; ++channel)
                values_[cell].lanes[channel] = patched[cell][channel];
        });
    }

    // Each pass starts from the values the other direction left, so columns and rows approach a
    // common result. It ends after a sweep in which no sample changed by 64 or more, or after 60
    // sweeps, and throws on an abort.
    void Settle(AbortCallback abort) {
        if (!SolveOnce(abort))
            throw CodedError(kIspAborted);
        const size_t steps = grid_.StepsPerLine();
        // Damping shortens how far the values move, while the residual takes the whole step: of a
        // length of 10, the rows move by 6.
        const auto descend = [&](std::span<const LineSystem> systems, double damping) {
            const auto batch = [&](size_t first, size_t count) {
                DescendLines(systems.subspan(first, count), steps, damping, values_.data());
                // DescendLines passes over lines of a single cell, so they are set to their guide
                // here.
                for (const LineSystem& system : systems.subspan(first, count))
                    if (system.line.count == 1)
                        Eliminate(system);
            };
            return ForEachBatch(systems.size(), batch, abort);
        };
        for (int32_t sweep = 0; sweep < kMostSweeps; ++sweep) {
            // The helpers may take all lines before the caller's thread is asked.
            if (abort.WantsStop() || !descend(columns_, 1) || !descend(rows_, kRowDamping))
                throw CodedError(kIspAborted);
            if (EndSweep())
                break;
        }
    }

    // The cast drops the fraction, so 100.9 becomes 100. It relies on EndSweep having limited the
    // values, which is the last thing Settle does to them.
    LargeVector<Pixel> Result() const {
        LargeVector<Pixel> pixels(values_.size());
        grid_.ForEachCell([&](int32_t, int32_t, size_t cell) {
            for (int32_t channel = 0; channel < kSamplesPerPixel; ++channel)
                pixels[cell][channel] = static_cast<uint16_t>(values_[cell].lanes[channel]);
        });
        return pixels;
    }

private:
    // Exactly, but each line by itself. False after an abort.
    bool SolveOnce(AbortCallback abort) {
        const auto eliminate = [&](const std::vector<LineSystem>& systems) {
            return ForEachLine(
                systems.size(), [&](size_t index) { Eliminate(systems[index]); }, abort);
        };
        // Both directions are set up before either is solved, because AddTexture reads the patch's
        // texture from values_, which solving overwrites. Eliminate does not read values_, so the
        // rows replace what the columns found, except in rows that were left out.
        if (!SetUp(grid_.columns, columns_, abort) || !SetUp(grid_.rows, rows_, abort) ||
            !eliminate(columns_) || !eliminate(rows_))
            return false;
        // The answer is not needed here. The call limits the values and stores them for the first
        // sweep to be compared with.
        EndSweep();
        return true;
    }

    // Limits the values, and tells whether they have settled since the last time.
    bool EndSweep() {
        // Atomic, because cells are visited on several cores. Once a cell has moved too far, the
        // comparison is skipped, but limiting and storing go on for the others.
        std::atomic<bool> settled = true;
        grid_.ForEachCell([&](int32_t, int32_t, size_t cell) {
            for (int32_t channel = 0; channel < kSamplesPerPixel; ++channel) {
                const double value = std::clamp<double>(values_[cell].lanes[channel], 0, kMaxSample);
                if (settled && std::abs(value - previous_[cell].lanes[channel]) >= kSettled)
                    settled = false;
                values_[cell].lanes[channel] = previous_[cell].lanes[channel] = value;
            }
        });
        return settled;
    }

    // The mean of the known pixels nearby; the nearer, the heavier. A cell that has such pixels is marked.
    bool FindGuide(size_t cell, Color& guide) const {
        // The cell itself must be masked, or its distance of 0 would divide by zero. Known pixels
        // of 100 at distance 1 and 160 at distance 2 give (100 + 80) / 1.5 = 120. Without known
        // pixels the guide is left as it came.
        const Rect area = grid_.area;
        const int32_t x = area.left + int32_t(cell % area.Width()),
                      y = area.top + int32_t(cell / area.Width());
        const Rect near = Rect{x, x + 1, y, y + 1}.Grown(kHealBorder).Within(area);
        double weights = 0;
        for (int32_t row = near.top; row < near.bottom; ++row)
            for (int32_t column = near.left; column < near.right; ++column)
                if (const size_t other = grid_.CellAt(column, row); !grid_.mask[other]) {
                    const double weight = 1.0 / (std::abs(column - x) + std::abs(row - y));
                    guide.lanes += weight * values_[other].lanes;
                    weights += weight;
                }
        if (weights > 0)
            guide.lanes /= weights;
        return weights > 0;
    }

    // A line that crosses the whole image and sees no known pixel has no solution, and is left out.
    bool SetUp(const std::vector<Line>& lines, std::vector<LineSystem>& systems, AbortCallback abort) const {
        systems.resize(lines.size());
        const auto setUp = [&](size_t index) {
            const Line& line = lines[index];
            LineSystem system{line, std::vector<double>(line.count), Colors(line.count)};
            bool anchored = false;
            for (size_t i = 0; i < line.count; ++i) {
                const bool marked = FindGuide(line.Cell(i), system.wanted[i]);
                // In a cell's equation, the diagonal times its value, less its neighbours in the
                // line, equals what is wanted. The diagonal counts those neighbours, plus one for
                // a guide: 2 for a marked end, 2 for an unmarked cell between others and 3 for a
                // marked one.
                system.diagonal[i] = (i > 0) + (i + 1 < line.count) + marked;
                AddTexture(line, i, marked, system.wanted[i]);
                anchored |= marked;
            }
            // Three cells without a mark have the diagonal 1, 2, 1, which Eliminate would turn
            // into the pivots 1, 1, 0 and then divide by the last. Such a system stays empty,
            // which is how it is recognized below.
            if (anchored)
                systems[index] = std::move(system);
        };
        if (!ForEachLine(lines.size(), setUp, abort))
            return false;
        // Only after all lines are done, since the threads write to the systems by index.
        std::erase_if(systems, [](const LineSystem& system) { return system.wanted.empty(); });
        return true;
    }

    // Makes of a cell's guide what is wanted of it.
    void AddTexture(const Line& line, size_t index, bool marked, Color& guide) const {
        // A single cell has no neighbour to differ from, so its equation is just that it equals
        // its guide.
        if (line.count == 1)
            return;
        // The steps between neighbours in the patch are the texture to keep. Where a line holds
        // 10, 30, 20, the middle cell wants its guide less (20 - 60 + 10), which is 30 above the
        // guide.
        const Color* own = &values_[line.Cell(index)];
        const auto step = static_cast<ptrdiff_t>(line.step);
        if (index == 0)
            guide.lanes -= own[step].lanes - own->lanes;
        else if (index + 1 < line.count)
            guide.lanes -= own[step].lanes - 2 * own->lanes + own[-step].lanes;
        else if (marked)
            guide.lanes -= own->lanes - own[-step].lanes;
        else
            guide.lanes = own->lanes - own[-step].lanes;
    }

    // Going down the line removes the previous cell from each equation, and coming back fills in
    // the values. It works on copies, as the sweeps use the systems again. Take two cells of a
    // flat patch, the first with a guide of 100: the diagonal 2, 1 and the wanted 100, 0 become
    // pivots 2, 0.5 and sums 100, 50. Backwards that gives 50 / 0.5 = 100 and (100 + 100) / 2 =
    // 100, so both take the guide's colour.
    void Eliminate(const LineSystem& system) {
        std::vector<double> pivots = system.diagonal;
        Colors sums = system.wanted;
        for (size_t i = 1; i < sums.size(); ++i) {
            pivots[i] -= 1 / pivots[i - 1];
            sums[i].lanes += sums[i - 1].lanes / pivots[i - 1];
        }
        Color next;
        for (size_t i = sums.size(); i-- > 0;) {
            next.lanes = (sums[i].lanes + next.lanes) / pivots[i];
            values_[system.line.Cell(i)] = next;
        }
    }

    const HealGrid& grid_;
    Colors values_, previous_;
    std::vector<LineSystem> columns_, rows_;
};

// Brings the patch to the front of the list, solving it if it is not there.
void Solve(const HealGrid& grid, SolvedPatch patch, std::list<SolvedPatch>& solved, AbortCallback abort) {
    // These three settle the whole solution, as the mask follows from the radius and the area. The
    // area is relative to the point, so a spot elsewhere with equal pixels is found too.
    const auto known = std::ranges::find_if(solved, [&](const SolvedPatch& other) {
        return other.area == patch.area && other.radius == patch.radius && other.patched == patch.patched;
    });
    if (known != solved.end()) {
        // Moves the list node itself, without copying its pixels.
        solved.splice(solved.begin(), solved, known);
        return;
    }
    // An abort throws before the patch is added, so no unfinished solution gets into the list.
    PatchSolver solver(grid, patch.patched);
    solver.Settle(abort);
    patch.solution = solver.Result();
    solved.push_front(std::move(patch));
}

} // namespace

Rect BoxOf(const SpotPoint& point) {
    // The box is 2 * radius + 1 pixels wide: a radius of 10 at x = 50 covers 40 to 60.
    return Rect{point.x, point.x + 1, point.y, point.y + 1}.Grown(point.radius);
}

Rect SourceBoxOf(const SpotPoint& point) {
    // Undoes PackedSource and scales by two radii. With a radius of 10, 19 gives (3 - 2) * 20 = 20
    // across and, from 19 >> 4 = 1, (1 - 2) * 20 = -20 down.
    const auto distance = [&](int32_t packed) {
        return ((packed & ((1 << kSourceBits) - 1)) - kSourceBias) * 2 * point.radius;
    };
    return BoxOf(point).Moved(distance(point.source), distance(point.source >> kSourceBits));
}

int32_t FindSpotSource(PixelView<const uint16_t> image, const SpotPoint& point) {
    const Rect box = BoxOf(point).Within(image.Extent().Whole());
    const int64_t pixels = int64_t{box.Width()} * box.Height();
    const SpotSurroundings surroundings(image, point);
    const int64_t blemish = surroundings.Contrast(PackedSource(0, 0));
    // What is missing of a patch scores nothing, so without the first key the emptiest one would win. And
    // without the second, it would be one with another spot. Where all have one, the most similar patch has
    // the most similar spot, so the one that stands out least is taken.
    std::tuple<int64_t, bool, int64_t> best = {pixels, false, 0};
    // This stays the answer if no patch has a pixel in the image: the key of such a patch equals
    // the first best and is not less.
    int32_t source = PackedSource(0, 0);
    for (int32_t dy = -1; dy <= 1; ++dy)
        for (int32_t dx = -1; dx <= 1; ++dx) {
            if (dx == 0 && dy == 0)
                continue;
            int64_t missing = pixels, score = 0;
            const SpotPoint candidate = {point.x, point.y, point.radius, PackedSource(dx, dy)};
            ForEachPair(image, candidate, [&](int32_t x, int32_t y, const uint16_t* from) {
                --missing;
                score += SquaredDifference(from, image.At(x, y));
            });
            const int64_t contrast = surroundings.Contrast(candidate.source);
            // With a blemish of 8000, a patch above 1000 counts as having a spot. Contrast looks
            // at the circle alone, while the score compares the whole box with the pixels to be
            // replaced.
            const bool hasSpot = contrast > blemish / kCleanRatio;
            // Strictly less, so among equal patches the first one found is kept.
            if (const std::tuple key(missing, hasSpot, hasSpot ? contrast : score); key < best) {
                best = key;
                source = candidate.source;
            }
        }
    return source;
}

void HealSpot(Pixels image, const SpotPoint& point, std::list<SolvedPatch>& solved, AbortCallback abort) {
    if (BoxOf(point).Within(image.Extent().Whole()).IsEmpty())
        return;
    const HealGrid grid(image.Extent(), point);
    // A corner of the box can reach into the image where the circle does not. There is nothing to
    // heal then, and StepsPerLine would divide by zero.
    if (grid.columns.empty())
        return;
    // Saved before the patch goes in, because the final blend starts from the old pixels.
    const LargeVector<Pixel> before = grid.PixelsOf(image);
    // A masked pixel whose source lies outside the image keeps its own colour and goes into the
    // solver with it.
    ForEachPair(image, point, [&](int32_t x, int32_t y, const uint16_t* from) {
        if (grid.mask[grid.CellAt(x, y)])
            for (int32_t channel = 0; channel < kSamplesPerPixel; ++channel)
                image.At(x, y)[channel] = from[channel];
    });

    SolvedPatch patch = {grid.area.Moved(-point.x, -point.y), point.radius, grid.PixelsOf(image), {}};
    Solve(grid, std::move(patch), solved, abort);
    // Solve leaves the right patch in front whether it was found or newly solved.
    const LargeVector<Pixel>& solution = solved.front().solution;
    grid.ForEachCell([&](int32_t x, int32_t y, size_t cell) {
        for (int32_t channel = 0; channel < kSamplesPerPixel; ++channel) {
            // A mask of 255 takes 255/256 of the change: from 1000 towards 2000 it adds 1000 * 255
            // >> 8 = 996. Where the mask is 0, the old value is written back, so the border does
            // not change.
            const int32_t old = before[cell][channel];
            image.At(x, y)[channel] =
                static_cast<uint16_t>(old + ((solution[cell][channel] - old) * grid.mask[cell] >> 8));
        }
    });
}

} // namespace raw
