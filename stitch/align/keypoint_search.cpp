// Finds the keypoints of a scale space: extrema of the differences between its levels, refined once, with
// their orientations and a descriptor for each.
#include "stitch/align/keypoints.h"

#include "platform/parallel.h"
#include "platform/vector_code.h"
#include "stitch/align/gradients.h"
#include "stitch/session/geometry.h"
#include "stitch/session/rows.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numbers>
#include <optional>

namespace {

constexpr float kPi = std::numbers::pi_v<float>;
constexpr float kContrast = 0.0025f; // of grey values in 0 .. 1
// Compared with the squared sum of two curvatures over their product. If one is r times the other,
// that is (r + 1) * (r + 1) / r, so the limit of 12.1 is a ratio of ten.
constexpr float kMostEdgeLike = 12.1f;
constexpr int kBorder = 5;
// A difference has the number of its lower level and is searched against the one on either side.
// Levels -1 to 4 give differences -1 to 3, so 0 to 2 are left.
constexpr int kFirstSearched = SiftContext::kFirstLevel + 1;
constexpr int kLastSearched = SiftContext::kLastLevel - 2;
constexpr int kBatch = 64;

VECTOR_CODE void SubtractRow(const float* a, const float* b, int count, float* __restrict difference) {
    for (int i = 0; i < count; ++i)
        difference[i] = a[i] - b[i];
}

// Marks the samples that have contrast and stand above the four nearest around them, or below. Few do.
VECTOR_CODE void FindStanding(const float* here, const float* below, const float* above, int count,
                              uint8_t* __restrict stands) {
    // `below` and `above` are the same row in the neighbouring differences, not rows of the
    // picture. The first and last entry are not written. & instead of && keeps branches out of the
    // loop.
    for (int i = 1; i < count - 1; ++i) {
        const float v = here[i], a = here[i - 1], b = here[i + 1], c = below[i], d = above[i];
        const int isHigh = (v >= kContrast) & (v > a) & (v > b) & (v > c) & (v > d);
        const int isLow = (v <= -kContrast) & (v < a) & (v < b) & (v < c) & (v < d);
        stands[i] = uint8_t(isHigh | isLow);
    }
}

// Whether a sample stands above all its neighbours in its own level and the two beside it, or below them.
// `at` gives it, and those in its column in the three levels and rows.
template <class At>
bool IsExtremum(At at) {
    const float* here = at(1, 0);
    const auto beyondAll = [&](auto beyond) {
        for (int level = 0; level < 3; ++level)
            for (int y = -1; y <= 1; ++y)
                for (int x = -1; x <= 1; ++x) {
                    const float* neighbour = at(level, y) + x;
                    // An equal neighbour rules the sample out too, so a flat top gives no
                    // keypoint.
                    if (neighbour != here && !beyond(*here, *neighbour))
                        return false;
                }
        return true;
    };
    return *here > 0 ? beyondAll(std::greater<float>()) : beyondAll(std::less<float>());
}

// Where a keypoint lies among the samples of its octave.
struct Place {
    float x, y, sigma;
};

} // namespace

// The gradients of one level at a time. They take the place of the octave's last two levels, which are needed
// only until the extrema are found.
struct SiftContext::Gradients {
    const Octave& octave;
    int rowStep; // the odd rows, or all
    float *magnitudes, *angles;

    Gradients(const Octave& from, int level, int step)
        : octave(from), rowStep(step), magnitudes(from.Gaussian(kLastLevel - 1)),
          angles(from.Gaussian(kLastLevel)) {
        // The level that the gradients are taken from must not be one that they overwrite: the
        // highest searched is 2, and they go into 3 and 4.
        static_assert(kLastSearched < kLastLevel - 1);
        ForRows(0, DivideUp(octave.height - 2, rowStep), [&](int row) {
            const size_t at = size_t(row * rowStep + 1) * octave.width;
            FindGradients(octave.Gaussian(level) + at, octave.width, &magnitudes[at], &angles[at]);
        });
    }

    // Valid only while the keypoint is measured from the corner of the region. With the first
    // octave's period of 0.5, 40 pixels are sample 80.
    Place PlaceOf(const SiftKeypoint& keypoint) const {
        return {keypoint.x / octave.period, keypoint.y / octave.period, keypoint.sigma / octave.period};
    }

    // Calls visit(row, dy) for the rows of samples within the radius that have gradients. They count
    // less with the distance, as a Gaussian of the given width: by their row's share and their own.
    template <class Visit>
    void ForSquare(const Place& place, int radius, float fallOff, Visit visit) const {
        const int x0 = int(place.x + 0.5f), y0 = int(place.y + 0.5f);
        const int left = std::max(x0 - radius, 1), right = std::min(x0 + radius, octave.width - 2);
        // With a step of 2 this makes the top odd, 6 becoming 7, since only odd rows were filled.
        // With 1 it changes nothing. The mask doesn't suit larger steps.
        const int top = std::max(y0 - radius, 1) | (rowStep - 1),
                  bottom = std::min(y0 + radius, octave.height - 2);
        auto share = [&](float distance) { return std::exp(-distance * distance / (2 * fallOff * fallOff)); };
        std::vector<float> shares;
        // The columns' shares are the same for each row, so they are worked out once. Times the
        // row's share they make a Gaussian of the full distance.
        for (int x = left; x <= right; ++x)
            shares.push_back(share(float(x) - place.x));
        for (int y = top; y <= bottom; y += rowStep) {
            const size_t at = size_t(y) * octave.width + left;
            const float dy = float(y) - place.y;
            visit(
                GradientRow{left, int(shares.size()), &magnitudes[at], &angles[at], shares.data(), share(dy)},
                dy);
        }
    }

    // At most four, from the peaks of a histogram of directions around the keypoint.
    std::vector<float> Orientations(const SiftKeypoint& keypoint) const {
        constexpr int kBins = 36;
        constexpr size_t kMost = 4;
        std::vector<float> angles;
        const Place place = PlaceOf(keypoint);
        const float window = 1.5f * place.sigma;
        const int radius = int(std::ceil(3 * window));
        std::array<float, kBins> bins = {};
        ForSquare(place, radius, window, [&](const GradientRow& row, float dy) {
            for (int i = 0; i < row.count; ++i) {
                const float dx = float(row.first + i) - place.x;
                // Cuts the square to a circle. The bin is capped because rounding can take an
                // angle just below 2 pi to bin 36.
                if (dx * dx + dy * dy <= float(radius * radius) + 0.5f)
                    bins[std::min(int(kBins * row.angles[i] / (2 * kPi)), kBins - 1)] +=
                        row.share * row.shares[i] * row.magnitudes[i];
            }
        });
        // Each pass weighs a bin and its neighbours 1, 2, 1 around the circle, reading from a
        // copy. The sums aren't divided by 4, as the peaks are only compared with each other.
        for (int pass = 0; pass < 3; ++pass) {
            const auto before = bins;
            for (int i = 0; i < kBins; ++i)
                bins[i] = before[(i + kBins - 1) % kBins] + 2 * before[i] + before[(i + 1) % kBins];
        }
        const float highest = *std::max_element(bins.begin(), bins.end());
        // Takes the first four by direction, not the highest four. Where there are no gradients
        // the bins are all 0, none passes, and the keypoint is dropped by Detect.
        for (int i = 0; i < kBins && angles.size() < kMost; ++i) {
            const float previous = bins[(i + kBins - 1) % kBins], here = bins[i],
                        next = bins[(i + 1) % kBins];
            if (here > 0.8f * highest && here > previous && here > next) {
                // The top of a parabola through the three bins. As `here` is above both others,
                // the divisor is below zero and the shift less than half a bin. 8, 10 and 9 give a
                // shift of 1/6; with the half that leads to the middle of the bin, bin 0 yields
                // 2/3 of ten degrees.
                const float shift = -0.5f * (next - previous) / (next + previous - 2 * here);
                angles.push_back(2 * kPi * (float(i) + shift + 0.5f) / kBins);
            }
        }
        return angles;
    }

    void Describe(SiftKeypoint& keypoint) const {
        const Place place = PlaceOf(keypoint);
        const float cell = 3 * place.sigma;
        // Half of five cells, one more than the descriptor has across, times the root of 2 to
        // reach the corners when it is turned. A sigma of 2 makes cells of 6 and a radius of 21.
        const int radius = int(std::floor(std::numbers::sqrt2_v<float> * cell * 5 / 2 + 0.5f));
        Descriptor descriptor(place.x, keypoint.angle, cell);
        ForSquare(place, radius, 2 * cell,
                  [&](const GradientRow& row, float dy) { descriptor.Add(row, dy); });
        std::array<float, 128> histogram = descriptor.Histograms();
        auto normalise = [&] {
            float sum = 0;
            for (float value : histogram)
                sum += value * value;
            for (float& value : histogram)
                value /= std::sqrt(sum);
        };
        // This removes the overall contrast. The cap then limits what a few strong gradients can
        // do, and the second call brings the length back to 1.
        normalise();
        for (float& value : histogram)
            value = std::min(value, 0.2f);
        normalise();
        // 0.2 becomes 102; values from 0.5 up end at 255, which is all a byte holds.
        for (size_t i = 0; i < histogram.size(); ++i)
            keypoint.descriptor[i] = uint8_t(std::min(int(512 * histogram[i]), 255));
    }
};

// One quadratic fit to the differences around a sample; the keypoint never moves to a neighbouring one.
bool SiftContext::Refine(const Octave& octave, int ix, int iy, SiftKeypoint& keypoint) {
    const ptrdiff_t row = octave.width, at = iy * row + ix;
    // The difference so many levels up, and so many samples on.
    auto there = [&](int up, ptrdiff_t step) {
        // With keypoint.level from 0 to 2 and `up` from -1 to 1 this reads levels -1 to 4, so it
        // must run before Gradients reuses the last two.
        const int level = keypoint.level + up;
        return octave.Gaussian(level + 1)[at + step] - octave.Gaussian(level)[at + step];
    };
    const float here = there(0, 0);
    auto slope = [&](int up, ptrdiff_t step) { return 0.5f * (there(up, step) - there(-up, -step)); };
    auto bend = [&](int up, ptrdiff_t step) { return there(up, step) + there(-up, -step) - 2 * here; };
    auto twist = [&](int up, ptrdiff_t a, ptrdiff_t b) {
        return 0.25f * (there(up, a + b) + there(-up, -a - b) - there(-up, a - b) - there(up, b - a));
    };
    const Vector3d slopes{slope(0, 1), slope(0, row), slope(1, 0)};
    const double dxx = bend(0, 1), dyy = bend(0, row), dss = bend(1, 0);
    const double dxy = twist(0, 1, row), dxs = twist(1, 1, 0), dys = twist(1, row, 0);
    // The offset at which the fitted slope is zero. Without a solution it is zero and the keypoint
    // stays on its sample.
    const Vector3d off = Solve({dxx, dxy, dxs, dxy, dyy, dys, dxs, dys, dss}, -slopes).value_or(Vector3d());

    // Equal curvatures give 4, and the value grows as they differ. Opposite signs, as on a saddle,
    // make it negative, which is refused below.
    const double edge = (dxx + dyy) * (dxx + dyy) / (dxx * dyy - dxy * dxy);
    const double x = ix + off.x, y = iy + off.y, refinedLevel = keypoint.level + off.z;
    // The contrast is that of the fit at the offset, not of the sample. The offset may be more
    // than half a sample, though the fit is not repeated at the nearer one.
    const bool isGood = std::abs(here + 0.5 * Dot(slopes, off)) > kContrast && edge >= 0 &&
                        edge < kMostEdgeLike &&
                        std::max({std::abs(off.x), std::abs(off.y), std::abs(off.z)}) < 1.5 && x >= kBorder &&
                        x <= octave.width - kBorder && y >= kBorder && y <= octave.height - kBorder &&
                        refinedLevel >= kFirstLevel;
    if (!isGood)
        return false;
    keypoint.x = float(x) * octave.period;
    keypoint.y = float(y) * octave.period;
    // Of the whole level below, and twice as wide as the octave's samples are blurred.
    const float octaves = float(int(refinedLevel) - kFirstLevel) / kLevelsPerOctave;
    // The fraction of the level is dropped: in the first octave a refined level of 1.7 counts as
    // 1, two steps above the lowest, and gives 2 * 0.5 * 1.6 * 1.587, about 2.54 pixels.
    keypoint.sigma = 2 * octave.period * kBaseSigma * std::exp2(octaves);
    return true;
}

// The extrema of the differences between neighbouring levels.
std::vector<SiftKeypoint> SiftContext::FindExtrema() const {
    constexpr int kDifferences = kLevels - 1, kSearched = kLastSearched - kFirstSearched + 1;
    std::vector<SiftKeypoint> found;
    for (size_t o = 0; o < octaves_.size(); ++o) {
        const Octave& octave = octaves_[o];
        // A width of ten or less has nothing between the borders. Having no rows then also keeps
        // the length for memchr below from going negative.
        const int width = octave.width,
                  rows = width > 2 * kBorder ? std::max(octave.height - 2 * kBorder, 0) : 0;
        const int pieces = DivideUp(rows, kRowsPerPiece);
        // A list for each level and piece, so that pieces don't share one. With the level first,
        // the joined list has each level in one run, which Detect relies on, and its order doesn't
        // depend on which piece ends first.
        std::vector<std::vector<SiftKeypoint>> ofPiece(size_t(kSearched) * pieces);
        ParallelFor(pieces, [&](int piece) {
            const int first = kBorder + piece * kRowsPerPiece;
            const int end = std::min(first + kRowsPerPiece, kBorder + rows);
            // Three rows of each difference take turns.
            std::vector<float> differences(size_t(kDifferences) * 3 * width);
            std::vector<uint8_t> stands(width);
            const auto rowOf = [&](int i, int y) { return &differences[size_t(i * 3 + y % 3) * width]; };
            const auto subtract = [&](int y) {
                for (int i = 0; i < kDifferences; ++i)
                    SubtractRow(octave.Gaussian(kFirstLevel + i + 1) + size_t(y) * width,
                                octave.Gaussian(kFirstLevel + i) + size_t(y) * width, width, rowOf(i, y));
            };
            subtract(first - 1);
            subtract(first);
            for (int y = first; y < end; ++y) {
                // Overwrites row y - 2, which has the same remainder by 3. Rows y - 1 and y are
                // there from earlier steps or from the two calls before the loop.
                subtract(y + 1);
                for (int i = 0; i < kSearched; ++i) {
                    FindStanding(rowOf(i + 1, y), rowOf(i, y), rowOf(i + 2, y), width, stands.data());
                    const auto nextAfter = [&](int x) {
                        // Looks from x + 1 to width - kBorder - 1. At the last of these the length
                        // is 0 and the result is width, which ends the loop.
                        const void* next = std::memchr(&stands[x + 1], 1, width - kBorder - x - 1);
                        return next ? int(static_cast<const uint8_t*>(next) - stands.data()) : width;
                    };
                    for (int x = nextAfter(kBorder - 1); x < width; x = nextAfter(x)) {
                        if (!IsExtremum([&](int level, int dy) { return rowOf(i + level, y + dy) + x; }))
                            continue;
                        SiftKeypoint keypoint{.octave = int(o), .level = kFirstSearched + i};
                        if (Refine(octave, x, y, keypoint))
                            ofPiece[size_t(i) * pieces + piece].push_back(keypoint);
                    }
                }
            }
        });
        for (const auto& piece : ofPiece)
            found.insert(found.end(), piece.begin(), piece.end());
    }
    return found;
}

void SiftContext::Detect(const KeypointProgress& progress) {
    BuildScaleSpace(progress);
    // Must come before the first Gradients, which overwrites levels that are read here. An empty
    // region has no octaves and so no candidates.
    const std::vector<SiftKeypoint> candidates = FindExtrema();

    std::optional<Gradients> gradients;
    for (size_t at = 0, end; at < candidates.size(); at = end) {
        // A batch lies in one level, whose gradients it shares.
        const auto isBeside = [&](size_t other) {
            return candidates[other].octave == candidates[at].octave &&
                   candidates[other].level == candidates[at].level;
        };
        // 150 candidates of one level make batches of 64, 64 and 22, but only one set of
        // gradients.
        if (at == 0 || !isBeside(at - 1))
            gradients.emplace(octaves_[candidates[at].octave], candidates[at].level, rowStep_);
        end = at + 1;
        while (end < candidates.size() && end < at + kBatch && isBeside(end))
            ++end;
        // Called between batches, outside the parallel work, so an exception ends the search here.
        // At 64 of 200 it reports 20 + 80 * 64 / 200 = 45; `at` stays below the count, so 100
        // isn't reached.
        progress(kPercentOfScaleSpace + (100 - kPercentOfScaleSpace) * int(at) / int(candidates.size()));
        std::vector<std::vector<SiftKeypoint>> described(end - at);
        ParallelFor(int(described.size()), [&](int i) {
            // One keypoint for each orientation. Each candidate has its own list, so the order
            // stays that of the candidates.
            for (float angle : gradients->Orientations(candidates[at + i])) {
                SiftKeypoint keypoint = candidates[at + i];
                keypoint.angle = angle;
                gradients->Describe(keypoint);
                // Only after Describe, which needs the place within the region.
                keypoint.x += float(region_.left);
                keypoint.y += float(region_.top);
                described[i].push_back(keypoint);
            }
        });
        for (const auto& keypoints : described)
            keypoints_.insert(keypoints_.end(), keypoints.begin(), keypoints.end());
    }
    // The gradients point into these samples and must not be used after this.
    octaves_.clear();
}
