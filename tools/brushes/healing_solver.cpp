/*
 * Gives the pixels of a painted area the tone of their surroundings and keeps their texture. It
 * looks for levels whose steps from pixel to pixel are those of the pixels passed in and whose rim
 * meets the unpainted pixels nearby. Each row and column is a small tridiagonal system; the rows
 * are solved exactly for a start, then columns and rows are refined in turn. Boundary and lines
 * serve all channels, while the right sides and the plane belong to the channel in hand, so
 * channels are solved one after another.
 */
#include "tools/brushes/healing_solver.h"

#include "platform/parallel.h"
#include "tools/brushes/kernels.h"

#include <cmath>
#include <numeric>

namespace tools::brushes {
namespace {

constexpr int kPasses = 6;
constexpr double kColumnStep = 1, kRowStep = 0.6;
constexpr double kVanishing = 1e-19;
// A line gets this many iterations, and as many more for each such length of the mean line.
constexpr int32_t kIterations = 2, kLengthForMore = 20;

using Vector = std::vector<double>;

// A row or column from its first to its last painted pixel. Pixels are counted row by row through the patch.
struct Line {
    // The step is negative for columns: at a width of 10, column 3 of five rows has first 43 and
    // step -10, so s = 2 is pixel 23.
    size_t PixelAt(size_t s) const { return static_cast<size_t>(first + step * static_cast<ptrdiff_t>(s)); }

    ptrdiff_t first, step;
    size_t length;
    std::vector<uint8_t> diagonal; // all elements beside it are -1
    Vector rightSide;              // of the channel in hand
};

// ---- One line

double DotProduct(const Vector& a, const Vector& b) {
    return std::inner_product(a.begin(), a.end(), b.begin(), 0.0);
}

// Needs at least two pixels, since it reads x[1]; Update never passes on a shorter line.
void TridiagonalMultiply(const Line& line, const Vector& x, Vector& product) {
    const size_t last = line.length - 1;
    product[0] = line.diagonal[0] * x[0] - x[1];
    for (size_t s = 1; s < last; s++)
        product[s] = line.diagonal[s] * x[s] - x[s - 1] - x[s + 1];
    product[last] = line.diagonal[last] * x[last] - x[last - 1];
}

// A line without surroundings has no one solution and gives no numbers; the other direction then finds them.
void SolveExactly(const Line& line, Vector& x) {
    Vector pivot(line.diagonal.begin(), line.diagonal.end());
    x = line.rightSide;
    for (size_t s = 1; s < line.length; s++) {
        // Forward elimination, then substitution from the end. Diagonal {2, 2} and right side {10,
        // 20} give a last pivot of 1.5, the solution 25 / 1.5 = 16.67 for the last pixel and
        // (16.67 + 10) / 2 = 13.33 for the first.
        pivot[s] -= 1 / pivot[s - 1];
        x[s] += x[s - 1] / pivot[s - 1];
    }
    x.back() /= pivot.back();
    for (size_t s = line.length - 1; s-- > 0;)
        x[s] = (x[s + 1] + x[s]) / pivot[s];
}

void RefineByLineCG(const Line& line, Vector& x, int32_t iterations, double stepFactor) {
    Vector residual(line.length), product(line.length);
    TridiagonalMultiply(line, x, product);
    std::ranges::transform(line.rightSide, product, residual.begin(), std::minus());
    Vector direction = residual;
    double error = DotProduct(residual, residual);
    for (int32_t i = 0; i < iterations; i++) {
        TridiagonalMultiply(line, direction, product);
        const double curvature = DotProduct(direction, product);
        // Also the way out when x already solves the line: the direction is then zero, and the
        // division would give no number.
        if (std::abs(curvature) < kVanishing)
            return;
        const double distance = error / curvature;
        for (size_t s = 0; s < line.length; s++) {
            x[s] += stepFactor * distance * direction[s];
            residual[s] -= distance * product[s];
        }
        const double before = std::exchange(error, DotProduct(residual, residual));
        const double turn = error / before;
        for (size_t s = 0; s < line.length; s++)
            direction[s] = residual[s] + turn * direction[s];
    }
}

int32_t MeanExtent(const std::vector<Line>& lines) {
    size_t sum = 0;
    for (const Line& line : lines)
        sum += line.length - 1;
    return lines.empty() ? 0 : static_cast<int32_t>(sum / lines.size());
}

// ---- The painted area

class Solver {
public:
    Solver(const Patch& coverage, Patch& pixels)
        : coverage_(coverage), pixels_(pixels), width_(WidthOf(coverage.rect)),
          height_(HeightOf(coverage.rect)), isBoundary_(coverage.bytes.size()),
          plane_(coverage.bytes.size()) {
        // Before the lines, as AddLine puts the boundary into their diagonals.
        FindBoundary();
        for (ptrdiff_t y = 0; y < height_; y++)
            AddLine(rows_, y * width_, 1, width_);
        for (ptrdiff_t x = 0; x < width_; x++) // from the bottom up
            AddLine(columns_, (height_ - 1) * width_ + x, -width_, height_);
    }

    void Solve(int32_t channel) {
        channel_ = channel;
        for (size_t i = 0; i < plane_.size(); i++)
            plane_[i] = Seed(i);
        // The right sides come from the seeds, which stay as they are until the last loop writes
        // the result over them.
        for (std::vector<Line>* lines : {&rows_, &columns_})
            ParallelFor(static_cast<int>(lines->size()), [&](int i) { BuildLineRhs((*lines)[i]); });

        // The division drops the remainder: mean extents of 45 and 12 give 2 * (45 / 20 + 1) = 6
        // iterations.
        const int32_t iterations =
            kIterations * (std::max(MeanExtent(rows_), MeanExtent(columns_)) / kLengthForMore + 1);
        Update(rows_, SolveExactly);
        // Takes out what the exact solution left without a number before the columns read it, as
        // one such value would spread along its line.
        Clamp();
        for (int pass = 0; pass < kPasses; pass++) {
            Update(columns_,
                   [&](const Line& line, Vector& x) { RefineByLineCG(line, x, iterations, kColumnStep); });
            Update(rows_,
                   [&](const Line& line, Vector& x) { RefineByLineCG(line, x, iterations, kRowStep); });
            Clamp();
        }
        for (size_t i = 0; i < plane_.size(); i++)
            Seed(i) = static_cast<uint8_t>(plane_[i]);
    }

private:
    uint8_t& Seed(size_t pixel) const { return pixels_.bytes[pixel * pixels_.channels + channel_]; }

    // Calls back with each unpainted pixel near a painted one, and its weight.
    template <class Visit>
    void ForSurroundings(size_t pixel, Visit visit) const {
        const ptrdiff_t x = static_cast<ptrdiff_t>(pixel) % width_,
                        y = static_cast<ptrdiff_t>(pixel) / width_;
        constexpr ptrdiff_t kReach = kHealingMargin;
        // The bounds are cut to the patch. The weight falls with the steps across plus the steps
        // down and cannot divide by zero, because callers pass a painted pixel and only unpainted
        // ones are visited.
        for (ptrdiff_t v = std::max(y, kReach) - kReach; v < std::min(y + kReach + 1, height_); v++)
            for (ptrdiff_t u = std::max(x, kReach) - kReach; u < std::min(x + kReach + 1, width_); u++)
                if (const size_t other = v * width_ + u; coverage_.bytes[other] == 0)
                    visit(other, 1.0 / static_cast<double>(std::abs(u - x) + std::abs(v - y)));
    }

    void FindBoundary() {
        ParallelFor(static_cast<int>(height_), [&](int y) {
            for (size_t pixel = y * width_, end = pixel + width_; pixel < end; pixel++)
                if (coverage_.bytes[pixel])
                    ForSurroundings(pixel, [&](size_t, double) { isBoundary_[pixel] = 1; });
        });
    }

    // 0 for a pixel that is not on the boundary.
    double BoundaryValue(size_t pixel) const {
        if (!isBoundary_[pixel])
            return 0;
        double sum = 0, weights = 0;
        ForSurroundings(pixel, [&](size_t other, double weight) {
            sum += weight * Seed(other);
            weights += weight;
        });
        // weights is not zero, as a boundary pixel has at least one unpainted pixel in reach.
        // Levels 100 at distance 1 and 40 at distance 2 give (100 + 20) / 1.5 = 80.
        return sum / weights;
    }

    // The painted part of a whole row or column, if it has one.
    void AddLine(std::vector<Line>& lines, ptrdiff_t start, ptrdiff_t step, ptrdiff_t count) const {
        // Only the ends are trimmed. Unpainted pixels between painted ones stay in the line and
        // are changed with it, so a caller may take only painted pixels from the result.
        ptrdiff_t first = 0;
        while (first < count && coverage_.bytes[start + first * step] == 0)
            first++;
        while (count > first && coverage_.bytes[start + (count - 1) * step] == 0)
            count--;
        if (first == count)
            return;
        Line line = {start + first * step, step, static_cast<size_t>(count - first), {}, {}};
        // One for each neighbour in the line and one for the boundary: 2 inside, 3 inside on the
        // boundary, 1 at an end off it.
        for (size_t s = 0; s < line.length; s++)
            line.diagonal.push_back((s > 0) + (s + 1 < line.length) + isBoundary_[line.PixelAt(s)]);
        lines.push_back(std::move(line));
    }

    // For a line of one pixel it is the boundary value alone.
    void BuildLineRhs(Line& line) const {
        line.rightSide.resize(line.length);
        for (size_t s = 0; s < line.length; s++) {
            const int32_t here = Seed(line.PixelAt(s));
            const int32_t fromBefore = s > 0 ? here - Seed(line.PixelAt(s - 1)) : 0;
            const int32_t fromAfter = s + 1 < line.length ? here - Seed(line.PixelAt(s + 1)) : 0;
            // Seeds 50, 60, 55 give the middle pixel 10 + 5 = 15; a boundary value of 170 would
            // make it 185.
            line.rightSide[s] = fromBefore + fromAfter + BoundaryValue(line.PixelAt(s));
        }
    }

    // Lines of one direction share no pixel.
    template <class Improve>
    void Update(const std::vector<Line>& lines, Improve improve) {
        ParallelFor(static_cast<int>(lines.size()), [&](int i) {
            const Line& line = lines[i];
            Vector x(line.length);
            for (size_t s = 0; s < line.length; s++)
                x[s] = plane_[line.PixelAt(s)];
            if (line.length == 1)
                x = line.rightSide;
            else
                improve(line, x);
            for (size_t s = 0; s < line.length; s++)
                plane_[line.PixelAt(s)] = x[s];
        });
    }

    // What is not a number becomes 0.
    void Clamp() {
        for (double& value : plane_)
            value = value >= 0 ? std::min<double>(value, kFullLevel) : 0;
    }

    const Patch& coverage_;
    Patch& pixels_;
    const ptrdiff_t width_, height_;
    // Bytes and not a vector of bool: FindBoundary fills the rows in parallel, and packed bits of
    // two rows could share a word.
    std::vector<uint8_t> isBoundary_; // painted, and near an unpainted pixel
    std::vector<Line> rows_, columns_;
    int32_t channel_ = 0;
    Vector plane_;
};

} // namespace

void SolveHealing(const Patch& coverage, Patch& pixels) {
    Solver solver(coverage, pixels);
    for (int32_t channel = 0; channel < pixels.channels; channel++)
        solver.Solve(channel);
}

} // namespace tools::brushes
