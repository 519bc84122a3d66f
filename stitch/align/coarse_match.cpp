/*
 * Finds the offset and the small rotation at which a neighbour best continues a picture, by
 * comparing local contrast where there are edges. Each picture becomes a map of contrasts and edge
 * marks. The matcher scores every offset of a window with the unturned neighbour, marks the
 * surroundings of the peaks, scores these again with turned copies and then chooses one. These
 * steps share one grid of cells and overwrite it, so their order matters.
 */
#include "stitch/align/coarse_match.h"

#include "platform/vector_code.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numbers>

namespace {

constexpr int kEdgeThreshold = 26;
// Half of the 768 that three equal colour channels reach together.
constexpr int kStrongAgreement = 384;
constexpr int kMostDegrees = 5;
constexpr int kLanes = 8; // of a vector

// The values serve as bits: CompareRows combines them with masks, so they can't be renumbered
// freely.
enum Kind : int32_t { kPlain = 0, kEdge = 1, kNoPixel = 2 };

struct Row {
    const int32_t* kinds;
    const float* contrast[3];
};

struct Tally {
    int sum = 0, counted = 0, strong = 0;
};

// 256 when two contrasts are equal, -256 when they are opposite. The quotient is never so near to a whole
// number that single precision could cut it differently, and next to any contrast the last summand is
// nothing.
inline int Agreement(float a, float b) {
    // Contrasts of 10 and 20 give 512 * 200 / 500, cut to 204. The tiny summand keeps two zeros
    // from dividing by zero.
    return int(512 * a * b / (a * a + b * b + 1e-30f));
}

// Without branches, so that it becomes vector code, and in whole vectors: both rows can be read that far.
VECTOR_CODE Tally CompareRows(const Row& a, const Row& b, int count) {
    const int32_t *kindsA = a.kinds, *kindsB = b.kinds;
    const float *a0 = a.contrast[0], *a1 = a.contrast[1], *a2 = a.contrast[2];
    const float *b0 = b.contrast[0], *b1 = b.contrast[1], *b2 = b.contrast[2];
    int sum = 0, counted = 0, strong = 0;
    for (int i = 0; i < (count + kLanes - 1) / kLanes * kLanes; ++i) {
        // 1 for a real pixel, 0 for the filling of the last vector: with a count of 10 the loop
        // runs to 16, and 10 to 15 add nothing.
        const int counts = (i - count) >> 31 & 1;
        const int t = Agreement(a0[i], b0[i]) + Agreement(a1[i], b1[i]) + Agreement(a2[i], b2[i]);
        const int both = kindsA[i] & kindsB[i] & counts;
        // An edge in just one of the rows. Where `b` has no pixel the result is 0, but `a` isn't
        // asked, so a turned map must be the second one.
        const int one = (kindsA[i] ^ kindsB[i]) & ~(kindsB[i] >> 1) & counts;
        // As a mask, -both keeps or clears all bits of `t`. An edge without a partner costs 256,
        // as much as one channel of opposite contrast.
        sum += (-both & t) - 256 * one;
        counted += both + one;
        strong += both & int(t > kStrongAgreement);
    }
    return {sum, counted, strong};
}

struct Cell {
    double score = 0, angle = 0;
    int strong = 0;
    bool promising = false;
};

} // namespace

// The spare lanes at the end let CompareRows read past the last pixel. As `kinds_` takes its size
// from `edges_`, `edges_` must be declared before it.
ContrastMap::ContrastMap(int width, int height)
    : width_(width), height_(height), edges_(size_t(width) * height), kinds_(edges_.size() + kLanes) {
    for (auto& channel : contrast_)
        channel.resize(kinds_.size());
}

ContrastMap::ContrastMap(const CImage& picture) : ContrastMap(picture.Width(), picture.Height()) {
    // Repeats the border pixels outwards, so that gradients exist there too.
    const auto at = [&](int x, int y, int c) {
        return int(picture.Row(std::clamp(y, 0, height_ - 1))[std::clamp(x, 0, width_ - 1) * 3 + c]);
    };
    for (int y = 0; y < height_; ++y)
        for (int x = 0; x < width_; ++x) {
            const size_t here = size_t(y) * width_ + x;
            int steepest = 0;
            for (int c = 0; c < 3; ++c) {
                const int gx = at(x + 1, y - 1, c) + 2 * at(x + 1, y, c) + at(x + 1, y + 1, c) -
                               at(x - 1, y - 1, c) - 2 * at(x - 1, y, c) - at(x - 1, y + 1, c);
                const int gy = at(x - 1, y + 1, c) + 2 * at(x, y + 1, c) + at(x + 1, y + 1, c) -
                               at(x - 1, y - 1, c) - 2 * at(x, y - 1, c) - at(x + 1, y - 1, c);
                steepest = std::max(steepest, std::abs(gx) + std::abs(gy));

                // Unlike the gradient, the mean takes only real pixels: nine inside, six at a
                // side, four in a corner.
                int sum = 0, count = 0;
                for (int v = std::max(y - 1, 0); v <= std::min(y + 1, height_ - 1); ++v)
                    for (int u = std::max(x - 1, 0); u <= std::min(x + 1, width_ - 1); ++u, ++count)
                        sum += at(u, v, c);
                contrast_[c][here] = float(at(x, y, c) - sum / count);
            }
            // Halved and capped to fit a byte. An edge needs more than 26 here, thus a gradient
            // sum of at least 54.
            edges_[here] = uint8_t(std::min(steepest / 2, 254));
            kinds_[here] = edges_[here] > kEdgeThreshold ? kEdge : kPlain;
        }
}

// Goes through the pixels of the new map and looks up where each came from, so no holes arise. The
// new map's own `edges_` stay zero; only an unturned map can be turned.
ContrastMap ContrastMap::Turned(double angle) const {
    const double c = std::cos(angle), s = std::sin(angle);
    const double centreX = (width_ - 1) / 2.0, centreY = (height_ - 1) / 2.0;
    // The corners lie symmetrically about the centre.
    const double halfWidth = std::fabs(c) * centreX + std::fabs(s) * centreY;
    const double halfHeight = std::fabs(s) * centreX + std::fabs(c) * centreY;
    ContrastMap turned(int(2 * halfWidth + 2), int(2 * halfHeight + 2));
    turned.angle_ = angle;
    // Where the first pixel lies as seen from the centre; TryTurned needs this to line the maps
    // up.
    turned.left_ = -halfWidth;
    turned.top_ = -halfHeight;
    for (int j = 0; j < turned.height_; ++j)
        for (int i = 0; i < turned.width_; ++i) {
            const size_t here = size_t(j) * turned.width_ + i;
            const double u = turned.left_ + i, v = turned.top_ + j;
            const double x = c * u - s * v + centreX, y = s * u + c * v + centreY;
            if (!(x >= 0 && x <= width_ - 1 && y >= 0 && y <= height_ - 1)) {
                turned.kinds_[here] = kNoPixel;
                continue;
            }
            const int left = int(x), top = int(y);
            const int fx = int((x - left) * 1024 + 0.5), fy = int((y - top) * 1024 + 0.5);
            const size_t from = size_t(top) * width_ + left;
            // On a whole coordinate the next pixel isn't read. In the last column `x` is width_ -
            // 1 and `fx` is 0, so nothing beyond the row is touched.
            const size_t right = fx ? 1 : 0, below = fy ? size_t(width_) : 0;
            const auto mix = [&](const auto& values) {
                const int p = int(values[from]), q = int(values[from + right]);
                const int r = int(values[from + below]), t = int(values[from + below + right]);
                // Both weights have ten binary digits, which the shift by 20 removes. Even 255 *
                // 1024 * 1024 fits an int.
                return ((1024 - fy) * ((1024 - fx) * p + fx * q) + fy * ((1024 - fx) * r + fx * t)) >> 20;
            };
            // The edge strengths are mixed first and judged afterwards, by the same threshold as
            // in the unturned map.
            turned.kinds_[here] = mix(edges_) > kEdgeThreshold ? kEdge : kPlain;
            for (int channel = 0; channel < 3; ++channel)
                turned.contrast_[channel][here] = float(mix(contrast_[channel]));
        }
    return turned;
}

// Holds references to both maps, which must outlive it. A cell stands for one offset of the
// neighbour's first pixel, column by column in `cells_`.
class CoarseMatcher {
public:
    CoarseMatcher(const ContrastMap& a, const ContrastMap& b, bool toRight) : a_(a), b_(b) {
        // For a picture of 200 x 100 and a neighbour on the right, dx runs from 0 to 180 and dy
        // from -10 to 10, both ends included: 181 x 21 cells.
        const int w = a.Width(), h = a.Height();
        const int sideX = std::max(w / 10, 10), sideY = std::max(h / 10, 10);
        if (toRight)
            SetWindow(0, 9 * w / 10, -sideY, sideY);
        else
            SetWindow(-sideX, sideX, 0, 9 * h / 10);
        for (int degrees = 1; degrees <= kMostDegrees; ++degrees)
            for (int sign : {1, -1})
                turned_.push_back(b.Turned(sign * degrees * std::numbers::pi / 180));
    }

    CoarseMatch Search(bool planar) {
        ScorePlain();
        MarkPeaks();
        TryTurned();
        return Choose(planar);
    }

private:
    void SetWindow(int left, int right, int top, int bottom) {
        left_ = left;
        top_ = top;
        across_ = right - left + 1;
        down_ = bottom - top + 1;
        cells_.resize(size_t(across_) * down_);
    }
    Cell& At(int i, int j) { return cells_[size_t(i) * down_ + j]; }

    // Whether all cells that are so near pass the test.
    template <class Test>
    bool AllAround(int i, int j, int columns, int rows, Test test) {
        // Cells beyond the window are left out, so those at its edge have fewer neighbours to
        // pass.
        for (int u = std::max(i - columns, 0); u <= std::min(i + columns, across_ - 1); ++u)
            for (int v = std::max(j - rows, 0); v <= std::min(j + rows, down_ - 1); ++v)
                if (!test(At(u, v)))
                    return false;
        return true;
    }

    static Row RowAt(const ContrastMap& map, int x, int y) {
        const size_t at = size_t(y) * map.width_ + x;
        return {&map.kinds_[at], {&map.contrast_[0][at], &map.contrast_[1][at], &map.contrast_[2][at]}};
    }

    // Compares the pixels x0 .. x1 of the rows y0 .. y1 of the picture with those that `rowOf` and `shift`
    // name.
    template <class RowOf>
    Cell Score(const ContrastMap& other, int x0, int x1, int y0, int y1, int shift, RowOf rowOf) const {
        Tally all;
        // Keeps x + shift inside the other map: a shift of -30 starts at x = 30. When nothing is
        // left, the loop doesn't run at all.
        x0 = std::max(x0, -shift);
        x1 = std::min(x1, other.Width() - 1 - shift);
        for (int y = y0; y <= y1 && x0 <= x1; ++y) {
            const int row = rowOf(y);
            if (row < 0 || row >= other.Height())
                continue;
            const Tally tally = CompareRows(RowAt(a_, x0, y), RowAt(other, x0 + shift, row), x1 - x0 + 1);
            all.sum += tally.sum;
            all.counted += tally.counted;
            all.strong += tally.strong;
        }
        // The mean is cut to a whole number before it is scaled, so scores are steps of 1/256
        // between -3 and 3. Without any edge to compare the score is 0.
        return {all.counted ? (all.sum / all.counted) / 256.0 : 0, other.angle_, all.strong};
    }

    // Leaves out the border of both pictures, where contrast is unsure.
    void ScorePlain() {
        for (int i = 0; i < across_; ++i)
            for (int j = 0; j < down_; ++j) {
                const int dx = left_ + i, dy = top_ + j;
                // With widths of 100 and dx = 30, columns 31 to 98 meet the neighbour's 1 to 68.
                At(i, j) = Score(b_, std::max(dx + 1, 1), std::min(a_.Width(), b_.Width() + dx) - 2,
                                 std::max(dy + 1, 1), std::min(a_.Height(), b_.Height() + dy) - 2, -dx,
                                 [&](int y) { return y - dy; });
            }
    }

    void MarkPeaks() {
        for (int i = 0; i < across_; ++i)
            for (int j = 0; j < down_; ++j) {
                const Cell& here = At(i, j);
                const auto isLower = [&](const Cell& cell) {
                    return &cell == &here || cell.score < here.score;
                };
                // A peak must be higher than all cells up to two away; equal neighbours rule each
                // other out. The second call tests nothing: its assignment yields true, so it
                // reaches and marks all 5 x 3 cells.
                if (AllAround(i, j, 2, 2, isLower))
                    AllAround(i, j, 2, 1, [](Cell& cell) { return cell.promising = true; });
            }
    }

    void TryTurned() {
        const double centreX = (a_.Width() - 1) / 2.0, centreY = (a_.Height() - 1) / 2.0;
        for (int i = 0; i < across_; ++i)
            for (int j = 0; j < down_; ++j) {
                if (!At(i, j).promising)
                    continue;
                const int dx = left_ + i, dy = top_ + j;
                for (const ContrastMap& copy : turned_) {
                    // Aligns the centres: x - centreX - dx is the place as seen from the
                    // neighbour's centre, and taking away `left_` makes it a column of the copy.
                    const Cell cell =
                        Score(copy, 0, a_.Width() - 1, 0, a_.Height() - 1, int(-centreX - dx - copy.left_),
                              [&](int y) { return int(y - centreY - dy - copy.top_); });
                    if (cell.score > At(i, j).score)
                        At(i, j) = cell;
                }
            }
    }

    // Among the peaks that come near the best score, the one with the most agreeing pixels. What lies at the
    // window's edge may be the slope of a peak beyond it.
    CoarseMatch Choose(bool planar) {
        CoarseMatch chosen{.score = -HUGE_VAL};
        const auto choose = [&](auto isBetter) {
            for (int i = 1; i < across_ - 1; ++i)
                for (int j = 1; j < down_ - 1; ++j)
                    if (const Cell& cell = At(i, j); isBetter(i, j, cell))
                        chosen = {left_ + i, top_ + j, cell.angle, cell.score};
        };
        // The first pass only finds the best score. Its cell remains the answer if the second pass
        // accepts none.
        choose([&](int, int, const Cell& cell) { return cell.score > chosen.score; });
        const double best = chosen.score;
        // A best score of 1.5 admits peaks above 1.35 when planar and above 0.45 otherwise. The
        // absolute value keeps the threshold below a negative best as well.
        const double threshold = best - std::fabs(best) * (planar ? 0.1 : best > 0 ? 0.7 : 1);
        double most = -1;
        choose([&](int i, int j, const Cell& cell) {
            const double agreement = cell.strong * std::fabs(cell.score);
            // Equal neighbours are allowed here, unlike in MarkPeaks, so a flat top can still be
            // chosen.
            if (cell.score <= threshold || agreement <= most ||
                !AllAround(i, j, 1, 1, [&](const Cell& other) { return other.score <= cell.score; }))
                return false;
            most = agreement;
            return true;
        });
        return chosen;
    }

    const ContrastMap &a_, &b_;
    std::vector<ContrastMap> turned_;
    int left_ = 0, top_ = 0, across_ = 0, down_ = 0;
    std::vector<Cell> cells_;
};

CoarseMatch MatchCoarsely(const ContrastMap& picture, const ContrastMap& neighbour, bool toRight,
                          bool planar) {
    return CoarseMatcher(picture, neighbour, toRight).Search(planar);
}
