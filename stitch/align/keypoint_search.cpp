// Finds the keypoints of a scale space: extrema of the differences between its levels, refined once, with
// their orientations and a descriptor for each.
#include "stitch/align/keypoints.h"

#include "platform/parallel.h"
#include "platform/vector_code.h"
#include "stitch/align/gradients.h"
#include "stitch/session/rows.h"

#include <algorithm>
#include <cmath>
#include <new>
#include <numbers>

// For loops that choose between numbers: nothing here asks whether a calculation went wrong.

namespace {

constexpr float kPi = std::numbers::pi_v<float>;
constexpr float kContrast = 0.0025f; // of grey values in 0 .. 1
constexpr float kMostEdgeLike = 12.1f;
constexpr int kBorder = 5;
constexpr int kFirstSearched = SiftContext::kFirstLevel + 1;
constexpr int kLastSearched = SiftContext::kLastLevel - 2;
constexpr int kBatch = 64;

// From above -2 pi .. 2 pi to 0 .. below 2 pi.
float IntoCircle(float angle) {
    if (angle < 0)
        angle += 2 * kPi;
    return angle < 2 * kPi ? angle : 0;
}

VECTOR_CODE void SubtractRow(const float* a, const float* b, int count, float* __restrict difference) {
    for (int i = 0; i < count; ++i)
        difference[i] = a[i] - b[i];
}

// Marks the samples that have contrast and stand above the four nearest around them, or below. Few do.
VECTOR_CODE void FindStanding(const float* here, const float* below, const float* above, int count,
                              uint8_t* __restrict stands) {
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
                    if (neighbour != here && !beyond(*here, *neighbour))
                        return false;
                }
        return true;
    };
    return *here > 0 ? beyondAll(std::greater<float>()) : beyondAll(std::less<float>());
}

// Solves three equations with partial pivoting. A system without a clear answer gives no offset.
std::array<float, 3> Solve(std::array<std::array<float, 4>, 3> m) {
    for (int column = 0; column < 3; ++column) {
        int pivot = column;
        for (int row = column + 1; row < 3; ++row) {
            if (std::abs(m[row][column]) > std::abs(m[pivot][column]))
                pivot = row;
        }
        if (std::abs(m[pivot][column]) < 1e-10f)
            return {0, 0, 0};
        std::swap(m[column], m[pivot]);
        for (int row = column + 1; row < 3; ++row) {
            const float factor = m[row][column] / m[column][column];
            for (int i = column; i < 4; ++i)
                m[row][i] -= factor * m[column][i];
        }
    }
    std::array<float, 3> result;
    for (int row = 2; row >= 0; --row) {
        float value = m[row][3];
        for (int i = row + 1; i < 3; ++i)
            value -= m[row][i] * result[i];
        result[row] = value / m[row][row];
    }
    return result;
}

// Where a keypoint lies in its octave, with the square of samples around it that has gradients.
struct Place {
    float x, y, sigma;
    int nearestX, nearestY;
};

} // namespace

// The gradients of one level at a time. They take the place of the octave's last two levels, which are needed
// only until the extrema are found.
struct SiftContext::Gradients {
    int octave = kFirstOctave - 1, level = 0;
    int width = 0, height = 0;
    float *magnitudes = nullptr, *angles = nullptr;

    void Take(const SiftKeypoint& keypoint, Octave& from) {
        static_assert(kLastSearched < kLastLevel - 1);
        if (octave == keypoint.octave && level == keypoint.level)
            return;
        width = from.width;
        height = from.height;
        magnitudes = from.Gaussian(kLastLevel - 1);
        angles = from.Gaussian(kLastLevel);
        octave = keypoint.octave;
        level = keypoint.level;
        ForRows(1, height - 1, [&](int y) {
            const size_t at = size_t(y) * width;
            FindGradients(from.Gaussian(level) + at, width, &magnitudes[at], &angles[at]);
        });
    }

    bool Locate(const SiftKeypoint& keypoint, Place& place) const {
        const float period = std::ldexp(1.0f, keypoint.octave);
        place = {keypoint.x / period, keypoint.y / period, keypoint.sigma / period, 0, 0};
        place.nearestX = int(place.x + 0.5f);
        place.nearestY = int(place.y + 0.5f);
        return place.nearestX >= 0 && place.nearestX < width && place.nearestY >= 0 &&
               place.nearestY < height;
    }

    // Calls visit(row, dy) for the rows of samples within the radius that have gradients. They count
    // less with the distance, as a Gaussian of the given width: by their row's share and their own.
    template <class Visit>
    void ForSquare(const Place& place, int radius, float fallOff, Visit visit) const {
        const int left = std::max(place.nearestX - radius, 1);
        const int right = std::min(place.nearestX + radius, width - 2);
        const int top = std::max(place.nearestY - radius, 1);
        const int bottom = std::min(place.nearestY + radius, height - 2);
        auto share = [&](float distance) { return std::exp(-distance * distance / (2 * fallOff * fallOff)); };
        std::vector<float> shares;
        for (int x = left; x <= right; ++x)
            shares.push_back(share(float(x) - place.x));
        for (int y = top; y <= bottom; ++y) {
            const size_t at = size_t(y) * width + left;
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
        Place place;
        if (!Locate(keypoint, place))
            return angles;
        const float window = 1.5f * place.sigma;
        const int radius = int(std::ceil(3 * window));
        std::array<float, kBins> bins = {};
        ForSquare(place, radius, window, [&](const GradientRow& row, float dy) {
            for (int i = 0; i < row.count; ++i) {
                const float dx = float(row.first + i) - place.x;
                if (dx * dx + dy * dy <= float(radius * radius) + 0.5f)
                    bins[std::min(int(kBins * row.angles[i] / (2 * kPi)), kBins - 1)] +=
                        row.share * row.shares[i] * row.magnitudes[i];
            }
        });
        for (int pass = 0; pass < 3; ++pass) {
            const auto before = bins;
            for (int i = 0; i < kBins; ++i)
                bins[i] = (before[(i + kBins - 1) % kBins] + 2 * before[i] + before[(i + 1) % kBins]) / 4;
        }
        const float highest = *std::max_element(bins.begin(), bins.end());
        for (int i = 0; i < kBins && angles.size() < kMost; ++i) {
            const float previous = bins[(i + kBins - 1) % kBins], here = bins[i],
                        next = bins[(i + 1) % kBins];
            if (here > 0.8f * highest && here > previous && here > next) {
                const float shift = -0.5f * (next - previous) / (next + previous - 2 * here);
                angles.push_back(IntoCircle(2 * kPi * (float(i) + shift + 0.5f) / kBins));
            }
        }
        return angles;
    }

    // Histograms of eight directions in four by four cells that turn and grow with the keypoint.
    void Describe(SiftKeypoint& keypoint) const {
        Place place;
        if (!Locate(keypoint, place))
            return;
        const float cell = 3 * place.sigma;
        const int radius = int(std::floor(std::numbers::sqrt2_v<float> * cell * 5 / 2 + 0.5f));
        Descriptor descriptor(place.x, keypoint.angle, cell);
        ForSquare(place, radius, 2 * cell,
                  [&](const GradientRow& row, float dy) { descriptor.Add(row, dy); });
        std::array<float, 128> histogram = descriptor.Histograms();
        auto normalise = [&] {
            float sum = 0;
            for (float value : histogram)
                sum += value * value;
            const float length = std::sqrt(sum);
            if (length > 0) {
                for (float& value : histogram)
                    value /= length;
            }
        };
        normalise();
        for (float& value : histogram)
            value = std::min(value, 0.2f);
        normalise();
        for (size_t i = 0; i < histogram.size(); ++i)
            keypoint.descriptor[i] = uint8_t(std::min(int(512 * histogram[i]), 255));
    }
};

// The extrema of the differences between neighbouring levels.
std::vector<SiftKeypoint> SiftContext::FindExtrema() const {
    constexpr int kDifferences = kLevels - 1, kSearched = kLastSearched - kFirstSearched + 1;
    std::vector<SiftKeypoint> found;
    for (size_t o = 0; o < octaves_.size(); ++o) {
        const Octave& octave = octaves_[o];
        const int width = octave.width, rows = std::max(octave.height - 2 * kBorder, 0);
        const int pieces = DivideUp(rows, kRowsPerPiece);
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
                subtract(y + 1);
                for (int i = 0; i < kSearched; ++i) {
                    FindStanding(rowOf(i + 1, y), rowOf(i, y), rowOf(i + 2, y), width, stands.data());
                    for (int x = kBorder; x < width - kBorder; ++x) {
                        if (!stands[x] ||
                            !IsExtremum([&](int level, int dy) { return rowOf(i + level, y + dy) + x; }))
                            continue;
                        SiftKeypoint candidate = {};
                        candidate.octave = kFirstOctave + int(o);
                        candidate.ix = x;
                        candidate.iy = y;
                        candidate.level = kFirstSearched + i;
                        if (Refine(candidate))
                            ofPiece[size_t(i) * pieces + piece].push_back(candidate);
                    }
                }
            }
        });
        for (const auto& piece : ofPiece)
            found.insert(found.end(), piece.begin(), piece.end());
    }
    return found;
}

// One quadratic fit; the candidate never moves to a neighbouring sample.
bool SiftContext::Refine(SiftKeypoint& candidate) const {
    const Octave& octave = octaves_[candidate.octave - kFirstOctave];
    const int width = octave.width;
    const float* sample = octave.Gaussian(candidate.level) + size_t(candidate.iy) * width + candidate.ix;
    const ptrdiff_t level = ptrdiff_t(width) * octave.height;
    auto here = [&](ptrdiff_t step) { return sample[step + level] - sample[step]; };
    auto slope = [&](ptrdiff_t step) { return 0.5f * (here(step) - here(-step)); };
    auto bend = [&](ptrdiff_t step) { return here(step) + here(-step) - 2 * here(0); };
    auto twist = [&](ptrdiff_t a, ptrdiff_t b) {
        return 0.25f * (here(a + b) + here(-a - b) - here(a - b) - here(b - a));
    };
    const float dx = slope(1), dy = slope(width), ds = slope(level);
    const float dxx = bend(1), dyy = bend(width), dss = bend(level);
    const float dxy = twist(1, width), dxs = twist(1, level), dys = twist(width, level);
    const auto [bx, by, bs] = Solve({{{dxx, dxy, dxs, -dx}, {dxy, dyy, dys, -dy}, {dxs, dys, dss, -ds}}});

    const float value = here(0) + 0.5f * (dx * bx + dy * by + ds * bs);
    const float edge = (dxx + dyy) * (dxx + dyy) / (dxx * dyy - dxy * dxy);
    const float x = float(candidate.ix) + bx, y = float(candidate.iy) + by;
    const float refinedLevel = float(candidate.level) + bs;
    const bool good = std::abs(value) > kContrast && edge >= 0 && edge < kMostEdgeLike &&
                      std::abs(bx) < 1.5f && std::abs(by) < 1.5f && std::abs(bs) < 1.5f && x >= kBorder &&
                      x <= float(width - kBorder) && y >= kBorder && y <= float(octave.height - kBorder) &&
                      refinedLevel >= kFirstLevel && refinedLevel <= kLastLevel;
    if (!good)
        return false;
    const float period = std::ldexp(1.0f, candidate.octave);
    candidate.x = x * period;
    candidate.y = y * period;
    candidate.refinedLevel = refinedLevel;
    candidate.sigma = LevelSigma(candidate.octave, int(refinedLevel));
    return true;
}

void SiftContext::Detect(int from, int to, const KeypointProgress& progress) {
    const int built = int(float(from) + 0.2f * float(to - from));
    BuildScaleSpace(from, built, progress);
    const std::vector<SiftKeypoint> candidates = FindExtrema();

    Gradients gradients;
    float percent = float(built);
    for (size_t at = 0; at < candidates.size();) {
        // A batch lies in one level, whose gradients it shares.
        size_t end = at;
        while (end < candidates.size() && end < at + kBatch &&
               candidates[end].octave == candidates[at].octave &&
               candidates[end].level == candidates[at].level) {
            progress(int(percent));
            percent += float(to - built) / float(candidates.size());
            ++end;
        }
        gradients.Take(candidates[at], octaves_[candidates[at].octave - kFirstOctave]);
        std::vector<std::vector<SiftKeypoint>> described(end - at);
        ParallelFor(int(described.size()), [&](int i) {
            for (float angle : gradients.Orientations(candidates[at + i])) {
                SiftKeypoint keypoint = candidates[at + i];
                keypoint.angle = angle;
                gradients.Describe(keypoint);
                described[i].push_back(keypoint);
            }
        });
        for (const auto& keypoints : described)
            keypoints_.insert(keypoints_.end(), keypoints.begin(), keypoints.end());
        at = end;
    }
    octaves_.clear();
}
