// Finds the keypoints of a scale space: extrema of the differences between its levels, refined once, with
// their orientations and a descriptor for each.
#include "stitch/align/keypoints.h"

#include "platform/parallel.h"
#include "platform/system/memory.h"

#include <algorithm>
#include <cmath>
#include <new>
#include <numbers>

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

// Whether the sample stands above all its neighbours in its own level and the two beside it, or below them.
bool IsExtremum(const float* below, const float* here, const float* above, int width) {
    const float value = *here;
    auto beyondAll = [&](auto beyond) {
        for (const float* level : {here, below, above}) {
            for (int y = -width; y <= width; y += width) {
                for (int x = -1; x <= 1; ++x) {
                    const float* neighbour = level + y + x;
                    if (neighbour != here && !beyond(value, *neighbour))
                        return false;
                }
            }
        }
        return true;
    };
    return value > 0 ? beyondAll(std::greater<float>()) : beyondAll(std::less<float>());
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

struct Gradient {
    float magnitude, angle;
};

// Where a keypoint lies in its octave, with the square of samples around it that has gradients.
struct Place {
    float x, y, sigma;
    int nearestX, nearestY;
};

} // namespace

// The gradients of the levels in which keypoints lie, for one octave at a time.
struct SiftContext::Gradients {
    int octave = kFirstOctave - 1;
    int width = 0, height = 0;
    std::vector<Gradient> samples;

    void Take(int newOctave, const Octave& from) {
        if (octave == newOctave)
            return;
        octave = newOctave;
        width = from.width;
        height = from.height;
        const int levels = kLastSearched - kFirstSearched + 1;
        ReserveInLargePages(samples, size_t(levels) * width * height);
        samples.assign(size_t(levels) * width * height, {0, 0});
        ParallelFor(levels * height, [&](int item) {
            const int level = item / height, y = item % height;
            if (y < 1 || y > height - 2)
                return;
            const float* row = from.Gaussian(kFirstSearched + level) + size_t(y) * width;
            Gradient* out = samples.data() + size_t(item) * width;
            for (int x = 1; x <= width - 2; ++x) {
                const float gx = 0.5f * (row[x + 1] - row[x - 1]);
                const float gy = 0.5f * (row[x + width] - row[x - width]);
                out[x] = {std::sqrt(gx * gx + gy * gy), IntoCircle(std::atan2(gy, gx))};
            }
        });
    }

    const Gradient* Level(int level) const {
        return samples.data() + size_t(level - kFirstSearched) * width * height;
    }

    bool Locate(const SiftKeypoint& keypoint, Place& place) const {
        const float period = std::ldexp(1.0f, keypoint.octave);
        place = {keypoint.x / period, keypoint.y / period, keypoint.sigma / period, 0, 0};
        place.nearestX = int(place.x + 0.5f);
        place.nearestY = int(place.y + 0.5f);
        return place.nearestX >= 0 && place.nearestX < width && place.nearestY >= 0 &&
               place.nearestY < height && keypoint.level >= kFirstSearched && keypoint.level <= kLastSearched;
    }

    // Calls visit(dx, dy, angle, magnitude) for the samples within the radius that have gradients. Magnitudes
    // fall off with the distance as a Gaussian of the given width.
    template <class Visit>
    void ForSquare(const Place& place, int level, int radius, float fallOff, Visit visit) const {
        const int left = std::max(place.nearestX - radius, 1);
        const int right = std::min(place.nearestX + radius, width - 2);
        const int top = std::max(place.nearestY - radius, 1);
        const int bottom = std::min(place.nearestY + radius, height - 2);
        auto share = [&](float distance) { return std::exp(-distance * distance / (2 * fallOff * fallOff)); };
        std::vector<float> shares;
        for (int x = left; x <= right; ++x)
            shares.push_back(share(float(x) - place.x));
        for (int y = top; y <= bottom; ++y) {
            const Gradient* row = Level(level) + size_t(y) * width;
            const float dy = float(y) - place.y, rowShare = share(dy);
            for (int x = left; x <= right; ++x)
                visit(float(x) - place.x, dy, row[x].angle, rowShare * shares[x - left] * row[x].magnitude);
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
        ForSquare(place, keypoint.level, radius, window,
                  [&](float dx, float dy, float angle, float magnitude) {
                      if (dx * dx + dy * dy <= float(radius * radius) + 0.5f)
                          bins[std::min(int(kBins * angle / (2 * kPi)), kBins - 1)] += magnitude;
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
        const float cosine = std::cos(keypoint.angle) / cell, sine = std::sin(keypoint.angle) / cell;
        std::array<float, 128> histogram = {};
        ForSquare(place, keypoint.level, radius, 2 * cell,
                  [&](float dx, float dy, float angle, float magnitude) {
                      // 0 .. 3 are the centres of the cells; a sample counts for the four around it.
                      const float x = cosine * dx + sine * dy + 1.5f, y = -sine * dx + cosine * dy + 1.5f;
                      if (x <= -1 || x >= 4 || y <= -1 || y >= 4)
                          return;
                      const int column = int(x + 1) - 1, row = int(y + 1) - 1;
                      const float restX = x - float(column), restY = y - float(row);
                      const float direction = 8 * IntoCircle(keypoint.angle - angle) / (2 * kPi);
                      const int bin = int(direction);
                      const float rest = direction - float(bin);
                      for (int j = std::max(row, 0); j <= std::min(row + 1, 3); ++j) {
                          for (int i = std::max(column, 0); i <= std::min(column + 1, 3); ++i) {
                              const float share = magnitude * (i == column ? 1 - restX : restX) *
                                                  (j == row ? 1 - restY : restY);
                              float* directions = histogram.data() + j * 32 + i * 8;
                              directions[bin & 7] += share * (1 - rest);
                              directions[(bin + 1) & 7] += share * rest;
                          }
                      }
                  });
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

void SiftContext::SubtractLevels() {
    for (Octave& octave : octaves_) {
        const size_t samples = size_t(octave.width) * octave.height;
        ReserveInLargePages(octave.differences, samples * (kLevels - 1));
        octave.differences.resize(samples * (kLevels - 1));
        ParallelFor(kLevels - 1, [&](int level) {
            const float* finer = octave.gaussian.data() + level * samples;
            float* out = octave.differences.data() + level * samples;
            for (size_t i = 0; i < samples; ++i)
                out[i] = finer[samples + i] - finer[i];
        });
    }
}

std::vector<SiftKeypoint> SiftContext::FindExtrema() const {
    std::vector<SiftKeypoint> found;
    for (size_t o = 0; o < octaves_.size(); ++o) {
        const Octave& octave = octaves_[o];
        const int rows = std::max(octave.height - 2 * kBorder, 0);
        const int levels = kLastSearched - kFirstSearched + 1;
        std::vector<std::vector<SiftKeypoint>> ofRow(size_t(levels) * rows);
        ParallelFor(int(ofRow.size()), [&](int item) {
            const int level = kFirstSearched + item / rows, y = kBorder + item % rows;
            const size_t start = size_t(y) * octave.width;
            const float* below = octave.Difference(level - 1) + start;
            const float* here = octave.Difference(level) + start;
            const float* above = octave.Difference(level + 1) + start;
            for (int x = kBorder; x < octave.width - kBorder; ++x) {
                if (std::abs(here[x]) < kContrast ||
                    !IsExtremum(below + x, here + x, above + x, octave.width))
                    continue;
                SiftKeypoint candidate = {};
                candidate.octave = kFirstOctave + int(o);
                candidate.ix = x;
                candidate.iy = y;
                candidate.level = level;
                if (Refine(candidate))
                    ofRow[item].push_back(candidate);
            }
        });
        for (const auto& row : ofRow)
            found.insert(found.end(), row.begin(), row.end());
    }
    return found;
}

// One quadratic fit; the candidate never moves to a neighbouring sample.
bool SiftContext::Refine(SiftKeypoint& candidate) const {
    const Octave& octave = octaves_[candidate.octave - kFirstOctave];
    const int width = octave.width;
    const float* here = octave.Difference(candidate.level) + size_t(candidate.iy) * width + candidate.ix;
    const ptrdiff_t level = ptrdiff_t(width) * octave.height;
    auto slope = [&](ptrdiff_t step) { return 0.5f * (here[step] - here[-step]); };
    auto bend = [&](ptrdiff_t step) { return here[step] + here[-step] - 2 * here[0]; };
    auto twist = [&](ptrdiff_t a, ptrdiff_t b) {
        return 0.25f * (here[a + b] + here[-a - b] - here[a - b] - here[b - a]);
    };
    const float dx = slope(1), dy = slope(width), ds = slope(level);
    const float dxx = bend(1), dyy = bend(width), dss = bend(level);
    const float dxy = twist(1, width), dxs = twist(1, level), dys = twist(width, level);
    const auto [bx, by, bs] = Solve({{{dxx, dxy, dxs, -dx}, {dxy, dyy, dys, -dy}, {dxs, dys, dss, -ds}}});

    const float value = here[0] + 0.5f * (dx * bx + dy * by + ds * bs);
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

int SiftContext::Detect(int from, int to, const KeypointProgress& progress) try {
    const int built = int(float(from) + 0.2f * float(to - from));
    if (int result = BuildScaleSpace(from, built, progress))
        return result;
    SubtractLevels();
    const std::vector<SiftKeypoint> candidates = FindExtrema();
    for (Octave& octave : octaves_)
        octave.differences = std::vector<float>();

    Gradients gradients;
    float percent = float(built);
    int result = 0;
    for (size_t at = 0; at < candidates.size() && result == 0;) {
        // A batch lies in one octave, whose gradients it shares.
        size_t end = at;
        while (end < candidates.size() && end < at + kBatch &&
               candidates[end].octave == candidates[at].octave) {
            if (!progress(int(percent))) {
                result = -1;
                break;
            }
            percent += float(to - built) / float(candidates.size());
            ++end;
        }
        gradients.Take(candidates[at].octave, octaves_[candidates[at].octave - kFirstOctave]);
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
    return result;
} catch (const std::bad_alloc&) {
    octaves_.clear();
    grey_ = {};
    return -2;
}
