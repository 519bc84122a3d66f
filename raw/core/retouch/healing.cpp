#include "raw/core/retouch/healing.h"

#include <array>
#include <cmath>
#include <numeric>
#include <utility>
#include <vector>

namespace raw {
namespace {

constexpr int32_t kSourceBits = 4, kSourceBias = 2;
constexpr int32_t kWorstScoreBits = 28; // for each square of the radius
constexpr int32_t kFullMask = 255;
constexpr int32_t kCellsPerStep = 20;
constexpr int32_t kMostSweeps = 60;
constexpr double kSettled = 64; // the largest change of a sample in a sweep
constexpr double kRowDamping = 0.6;
constexpr double kNoDescent = 1e-19;

constexpr int32_t PackedSource(int32_t dx, int32_t dy) {
    return ((dy + kSourceBias) << kSourceBits) + dx + kSourceBias;
}

// Calls visit(pixel, its source) wherever both lie in the image.
template <typename Sample, typename Visit>
void ForEachPair(PixelView<Sample> image, const SpotPoint& point, Visit visit) {
    const Rect box = BoxOf(point), source = SourceBoxOf(point), whole = image.Extent().Whole();
    const int32_t dx = source.left - box.left, dy = source.top - box.top;
    const Rect both = box.Within(whole).Within(whole.Moved(-dx, -dy));
    for (int32_t y = both.top; y < both.bottom; ++y)
        for (int32_t x = both.left; x < both.right; ++x)
            visit(x, y, image.At(x + dx, y + dy));
}

// Full inside, falling to 0 over the two pixels around the radius.
uint8_t CircleMask(const SpotPoint& point, int32_t x, int32_t y) {
    const auto square = [](int64_t value) { return value * value; };
    const int64_t inner = square(point.radius - 1), outer = square(point.radius + 1);
    const int64_t distance = square(x - point.x) + square(y - point.y);
    if (distance <= inner)
        return kFullMask;
    return static_cast<uint8_t>(
        std::max<int64_t>(outer - distance, 0) * (kFullMask * kFixedOne / (outer - inner)) >> 10);
}

// A column or row of cells, from its first masked one to its last.
struct Line {
    size_t first, step, count;

    size_t Cell(size_t index) const { return first + index * step; }
};

// The circle's box and its border, cut to the image: a cell for each pixel, row by row.
struct HealGrid {
    HealGrid(Size image, const SpotPoint& point)
        : area(BoxOf(point).Grown(kHealBorder).Within(image.Whole())),
          mask(size_t(area.Width()) * area.Height()) {
        const Rect box = BoxOf(point).Within(area);
        for (int32_t y = box.top; y < box.bottom; ++y)
            for (int32_t x = box.left; x < box.right; ++x)
                mask[CellAt(x, y)] = CircleMask(point, x, y);
        const size_t width = area.Width(), height = area.Height();
        for (size_t x = 0; x < width; ++x)
            AddMaskedPart(columns, {x, width, height});
        for (size_t y = 0; y < height; ++y)
            AddMaskedPart(rows, {y * width, 1, width});
    }

    size_t CellAt(int32_t x, int32_t y) const {
        return size_t(y - area.top) * area.Width() + (x - area.left);
    }

    template <typename Visit>
    void ForEachCell(Visit visit) const {
        for (int32_t y = area.top; y < area.bottom; ++y)
            for (int32_t x = area.left; x < area.right; ++x)
                visit(x, y, CellAt(x, y));
    }

    // Longer lines get more steps of the solver.
    size_t StepsPerLine() const {
        const auto span = [](const std::vector<Line>& lines) {
            size_t sum = 0;
            for (const Line& line : lines)
                sum += line.count - 1;
            return sum / lines.size();
        };
        return 2 * (std::max(span(columns), span(rows)) / kCellsPerStep) + 2;
    }

    Rect area;
    std::vector<uint8_t> mask;
    std::vector<Line> columns, rows;

private:
    void AddMaskedPart(std::vector<Line>& lines, Line line) const {
        for (; line.count > 0 && !mask[line.first]; --line.count)
            line.first += line.step;
        while (line.count > 0 && !mask[line.Cell(line.count - 1)])
            --line.count;
        if (line.count > 0)
            lines.push_back(line);
    }
};

using Vector = std::vector<double>;

double Dot(const Vector& a, const Vector& b) {
    return std::inner_product(a.begin(), a.end(), b.begin(), 0.0);
}

// What a line's values should meet: the patch's second differences, and the known pixels near its marked
// cells. The matrix has -1 on both sides of its diagonal.
struct LineSystem {
    Line line;
    Vector diagonal, wanted;

    void Multiply(const Vector& x, Vector& product) const {
        product.resize(x.size());
        for (size_t i = 0; i < x.size(); ++i)
            product[i] = diagonal[i] * x[i] - (i > 0 ? x[i - 1] : 0) - (i + 1 < x.size() ? x[i + 1] : 0);
    }
};

// One channel of the patch on its way into its surroundings, solved by columns and rows in turn.
class ChannelSolver {
public:
    ChannelSolver(const HealGrid& grid, Pixels image, int32_t channel)
        : grid_(grid), values_(grid.mask.size()), guide_(values_.size()), marked_(values_.size()) {
        grid.ForEachCell([&](int32_t x, int32_t y, size_t cell) { values_[cell] = image.At(x, y)[channel]; });
        grid.ForEachCell([&](int32_t x, int32_t y, size_t cell) {
            if (grid.mask[cell])
                FindGuide(x, y, cell);
        });
        columns_ = SystemsOf(grid.columns);
        rows_ = SystemsOf(grid.rows);
        for (const auto* systems : {&columns_, &rows_})
            for (const LineSystem& system : *systems)
                Eliminate(system);
        Limit();
    }

    // Gives the largest change.
    double Sweep(size_t steps) {
        previous_ = values_;
        for (const LineSystem& system : columns_)
            Descend(system, steps, 1);
        for (const LineSystem& system : rows_)
            Descend(system, steps, kRowDamping);
        Limit();
        double change = 0;
        for (size_t cell = 0; cell < values_.size(); ++cell)
            change = std::max(change, std::abs(values_[cell] - previous_[cell]));
        return change;
    }

    int32_t Value(size_t cell) const { return static_cast<int32_t>(values_[cell]); }

private:
    // The mean of the known pixels nearby; the nearer, the heavier.
    void FindGuide(int32_t x, int32_t y, size_t cell) {
        const Rect near = Rect{x, x + 1, y, y + 1}.Grown(kHealBorder).Within(grid_.area);
        double sum = 0, weights = 0;
        for (int32_t row = near.top; row < near.bottom; ++row)
            for (int32_t column = near.left; column < near.right; ++column)
                if (const size_t other = grid_.CellAt(column, row); !grid_.mask[other]) {
                    const double weight = 1.0 / (std::abs(column - x) + std::abs(row - y));
                    sum += weight * values_[other];
                    weights += weight;
                }
        marked_[cell] = weights > 0;
        guide_[cell] = marked_[cell] ? sum / weights : 0;
    }

    // A line that crosses the whole image and sees no known pixel has no solution, and is left out.
    std::vector<LineSystem> SystemsOf(const std::vector<Line>& lines) const {
        std::vector<LineSystem> systems;
        for (const Line& line : lines) {
            LineSystem system{line, Vector(line.count), Vector(line.count)};
            bool anchored = false;
            for (size_t i = 0; i < line.count; ++i) {
                const size_t cell = line.Cell(i);
                system.diagonal[i] = (i > 0) + (i + 1 < line.count) + marked_[cell];
                system.wanted[i] = WantedAt(line, i);
                anchored |= marked_[cell];
            }
            if (anchored)
                systems.push_back(std::move(system));
        }
        return systems;
    }

    double WantedAt(const Line& line, size_t index) const {
        const size_t cell = line.Cell(index);
        const double guide = guide_[cell], own = values_[cell];
        if (line.count == 1)
            return guide;
        if (index == 0)
            return guide - (values_[cell + line.step] - own);
        if (index + 1 < line.count)
            return guide - (values_[cell + line.step] - 2 * own + values_[cell - line.step]);
        const double rise = own - values_[cell - line.step];
        return marked_[cell] ? guide - rise : rise;
    }

    void Eliminate(const LineSystem& system) {
        Vector pivots = system.diagonal, sums = system.wanted;
        for (size_t i = 1; i < sums.size(); ++i) {
            pivots[i] -= 1 / pivots[i - 1];
            sums[i] += sums[i - 1] / pivots[i - 1];
        }
        double next = 0;
        for (size_t i = sums.size(); i-- > 0;)
            values_[system.line.Cell(i)] = next = (sums[i] + next) / pivots[i];
    }

    // Conjugate gradients, from the values that are there.
    void Descend(const LineSystem& system, size_t steps, double damping) {
        const Line& line = system.line;
        if (line.count == 1)
            return Eliminate(system);
        direction_.resize(line.count);
        for (size_t i = 0; i < line.count; ++i)
            direction_[i] = values_[line.Cell(i)];
        system.Multiply(direction_, residual_);
        for (size_t i = 0; i < line.count; ++i)
            direction_[i] = residual_[i] = system.wanted[i] - residual_[i];

        for (double error = Dot(residual_, residual_); steps > 0; --steps) {
            system.Multiply(direction_, product_);
            const double curvature = Dot(direction_, product_);
            if (std::abs(curvature) < kNoDescent || error == 0)
                return;
            const double length = error / curvature;
            for (size_t i = 0; i < line.count; ++i) {
                values_[line.Cell(i)] += damping * length * direction_[i];
                residual_[i] -= length * product_[i];
            }
            const double before = std::exchange(error, Dot(residual_, residual_));
            for (size_t i = 0; i < line.count; ++i)
                direction_[i] = error / before * direction_[i] + residual_[i];
        }
    }

    void Limit() {
        for (double& value : values_)
            value = std::clamp<double>(value, 0, kMaxSample);
    }

    const HealGrid& grid_;
    Vector values_, guide_;
    std::vector<uint8_t> marked_; // masked, with known pixels nearby
    std::vector<LineSystem> columns_, rows_;
    Vector previous_, direction_, residual_, product_;
};

using Solvers = std::array<ChannelSolver, kSamplesPerPixel>;

int32_t Settle(Solvers& solvers, size_t steps, AbortCallback abort) {
    for (int32_t sweep = 0; sweep < kMostSweeps; ++sweep) {
        if (abort.WantsStop())
            return kIspAborted;
        std::array<double, kSamplesPerPixel> changes;
        ParallelFor(kSamplesPerPixel, [&](int channel) { changes[channel] = solvers[channel].Sweep(steps); });
        if (std::ranges::max(changes) < kSettled)
            break;
    }
    return kIspOk;
}

} // namespace

Rect BoxOf(const SpotPoint& point) {
    return Rect{point.x, point.x + 1, point.y, point.y + 1}.Grown(point.radius);
}

Rect SourceBoxOf(const SpotPoint& point) {
    const auto distance = [&](int32_t packed) {
        return ((packed & ((1 << kSourceBits) - 1)) - kSourceBias) * 2 * point.radius;
    };
    return BoxOf(point).Moved(distance(point.source), distance(point.source >> kSourceBits));
}

int32_t FindSpotSource(PixelView<const uint16_t> image, const SpotPoint& point) {
    const auto pixelsOf = [](Rect rect) { return int64_t{rect.Width()} * rect.Height(); };
    const int64_t pixels = pixelsOf(BoxOf(point).Within(image.Extent().Whole()));
    const int64_t worstScore = int64_t{point.radius} * point.radius << kWorstScoreBits;
    // What is missing of a patch scores nothing, so without the first key the emptiest one would win.
    std::pair<int64_t, int64_t> best = {pixels, 0};
    int32_t source = PackedSource(0, 0);
    for (int32_t dy = -1; dy <= 1; ++dy)
        for (int32_t dx = -1; dx <= 1; ++dx) {
            if (dx == 0 && dy == 0)
                continue;
            int64_t missing = pixels, score = 0;
            const SpotPoint candidate = {point.x, point.y, point.radius, PackedSource(dx, dy)};
            ForEachPair(image, candidate, [&](int32_t x, int32_t y, const uint16_t* from) {
                --missing;
                for (int32_t channel = 0; channel < kSamplesPerPixel; ++channel) {
                    const int64_t difference = from[channel] - image.At(x, y)[channel];
                    score += difference * difference;
                }
            });
            if (score < worstScore && std::pair(missing, score) < best) {
                best = {missing, score};
                source = candidate.source;
            }
        }
    return source;
}

int32_t HealSpot(Pixels image, const SpotPoint& point, AbortCallback abort) {
    if (BoxOf(point).Within(image.Extent().Whole()).IsEmpty())
        return kIspOk;
    const HealGrid grid(image.Extent(), point);
    if (grid.columns.empty())
        return kIspOk;
    std::vector<std::array<uint16_t, kSamplesPerPixel>> before(grid.mask.size());
    grid.ForEachCell([&](int32_t x, int32_t y, size_t cell) {
        std::copy_n(image.At(x, y), kSamplesPerPixel, before[cell].begin());
    });
    ForEachPair(image, point, [&](int32_t x, int32_t y, const uint16_t* from) {
        if (grid.mask[grid.CellAt(x, y)])
            for (int32_t channel = 0; channel < kSamplesPerPixel; ++channel)
                image.At(x, y)[channel] = from[channel];
    });

    Solvers solvers = {
        {{grid, image, kBlueChannel}, {grid, image, kGreenChannel}, {grid, image, kRedChannel}}};
    if (const int32_t status = Settle(solvers, grid.StepsPerLine(), abort))
        return status;
    grid.ForEachCell([&](int32_t x, int32_t y, size_t cell) {
        for (int32_t channel = 0; channel < kSamplesPerPixel; ++channel) {
            const int32_t old = before[cell][channel];
            image.At(x, y)[channel] =
                static_cast<uint16_t>(old + ((solvers[channel].Value(cell) - old) * grid.mask[cell] >> 8));
        }
    });
    return kIspOk;
}

} // namespace raw
