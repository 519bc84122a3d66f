// Compares the keypoints of two regions. Matches that disagree with the common change of position, scale and
// orientation go first, then the outliers of an affine mapping; what remains must be a plausible mapping.
#include "stitch/align/lookalikes.h"
#include "stitch/align/ransac.h"
#include "stitch/session/geometry.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <iterator>
#include <numbers>
#include <utility>

namespace {

constexpr float kPi = std::numbers::pi_v<float>;
constexpr int kFewestPairs = 5;
constexpr size_t kMatchesForVote = 41;

using Matches = std::vector<Lookalike>;

// One direction of the vote: eight bins over the range of a difference.
struct PoseAxis {
    static constexpr int kBins = 8;
    bool wraps = false;
    float start = 0, binWidth = 1;
    std::vector<float> values;

    struct Shares {
        int lower, upper;
        float ofLower, ofUpper;
    };

    void FindRange(float smallestRange) {
        const auto [low, high] = std::minmax_element(values.begin(), values.end());
        start = *low;
        binWidth = std::max(*high - *low, smallestRange) / kBins;
    }

    // A value counts for the two bins whose centres it lies between.
    Shares Share(size_t match) const {
        const float u = (values[match] - start) / binWidth - 0.5f, lower = std::floor(u), rest = u - lower;
        const auto bin = [&](int i) { return wraps ? (i + kBins) % kBins : std::clamp(i, 0, kBins - 1); };
        return {bin(int(lower)), bin(int(lower) + 1), 1 - rest, rest};
    }

    bool Near(size_t match, int bin) const {
        const float from = start + (float(bin) - 0.5f) * binWidth;
        return values[match] >= from && values[match] <= from + 2 * binWidth;
    }
};

// Of more matches than needed, those that disagree with most others go.
void FilterMatchesByPose(Matches& matches) {
    if (matches.size() <= kMatchesForVote)
        return;
    std::array<PoseAxis, 4> axes; // x, y, scale, direction
    for (const auto& [a, b] : matches) {
        const float differences[] = {b->x - a->x, b->y - a->y, b->sigma - a->sigma,
                                     std::remainder(b->angle - a->angle, 2 * kPi)};
        for (int i = 0; i < 4; ++i)
            axes[i].values.push_back(differences[i]);
    }
    axes[0].FindRange(1);
    axes[1].FindRange(1);
    axes[2].FindRange(0.001f);
    axes[3].start = -kPi;
    axes[3].binWidth = kPi / 4;
    axes[3].wraps = true;

    std::array<float, 4096> votes = {};
    for (size_t match = 0; match < matches.size(); ++match) {
        std::array<PoseAxis::Shares, 4> shares;
        for (int i = 0; i < 4; ++i)
            shares[i] = axes[i].Share(match);
        for (int cell = 0; cell < 16; ++cell) {
            int index = 0;
            float vote = 1;
            for (int i = 0; i < 4; ++i) {
                const bool upper = cell >> i & 1;
                index = index * PoseAxis::kBins + (upper ? shares[i].upper : shares[i].lower);
                vote *= upper ? shares[i].ofUpper : shares[i].ofLower;
            }
            votes[index] += vote;
        }
    }
    const int peak = int(std::max_element(votes.begin(), votes.end()) - votes.begin());
    size_t match = 0, left = matches.size();
    std::erase_if(matches, [&](const Lookalike&) {
        const size_t i = match++;
        const bool isNear = axes[0].Near(i, peak >> 9) && axes[1].Near(i, peak >> 6 & 7) &&
                            axes[2].Near(i, peak >> 3 & 7) && axes[3].Near(i, peak & 7);
        return !isNear && left > kMatchesForVote && left--;
    });
}

// x of B = a x + b y + tx, y of B = c x + d y + ty, with the point of A on the right.
struct AffineModel {
    float a = 0, b = 0, c = 0, d = 0, tx = 0, ty = 0;

    double Determinant() const { return double(a) * d - double(b) * c; }
};

// Both rows of the mapping have the same normal equations. Points on a line leave everything 0.
AffineModel FitAffineLeastSquares(const Matches& matches) {
    Matrix3d m;
    Vector3d toX, toY;
    for (const auto& [a, b] : matches) {
        const Vector3d from{a->x, a->y, 1};
        m = m + Matrix3d::FromColumns(from * a->x, from * a->y, from);
        toX = toX + from * b->x;
        toY = toY + from * b->y;
    }
    const Vector3d x = Solve(m, toX).value_or(Vector3d()), y = Solve(m, toY).value_or(Vector3d());
    return {float(x.x), float(x.y), float(y.x), float(y.y), float(x.z), float(y.z)};
}

// Whether a camera could have made the second view: bounded scale along both axes, and little shear.
bool IsPlausibleAffine(const AffineModel& model) {
    constexpr double kMostScale = 10, kMostShear = 2;
    const double a = model.a, b = model.b, c = model.c, d = model.d;
    const double m = a + d, o = b - c, r = std::hypot(m, o);
    const double scaleX = std::abs((m * a - o * c) / r), scaleY = std::abs((m * d + o * b) / r);
    const double shear = std::abs((m * c + o * a) / (r * r));
    // Of a model that puts all in one place these are no numbers.
    return scaleX >= 1 / kMostScale && scaleX <= kMostScale && scaleY >= 1 / kMostScale &&
           scaleY <= kMostScale && shear / scaleX <= kMostShear && shear / scaleY <= kMostShear;
}

void FilterMatchesByRansac(Matches& matches) {
    constexpr float kTolerance = 10; // pixels
    AffineModel model;
    const auto fit = [&](const Matches& sample) {
        model = FitAffineLeastSquares(sample);
        return std::abs(model.Determinant()) > 1e-10;
    };
    const auto agrees = [&](const Lookalike& match) {
        const float dx = model.a * match.a->x + model.b * match.a->y + model.tx - match.b->x;
        const float dy = model.c * match.a->x + model.d * match.a->y + model.ty - match.b->y;
        return dx * dx + dy * dy < kTolerance * kTolerance;
    };
    KeepAgreeing(matches, 2008, 0.95, fit, agrees);
}

bool SameSpot(int x1, int y1, int x2, int y2) {
    return std::abs(x1 - x2) < 2 && std::abs(y1 - y2) < 2;
}

} // namespace

std::vector<KeypointPair> AgreeingPairs(const std::vector<Lookalike>& lookalikes, const PlaceTest& mayLie,
                                        bool wantsAll) {
    Matches matches;
    std::ranges::copy_if(lookalikes, std::back_inserter(matches), [&](const Lookalike& match) {
        return !mayLie || mayLie(match.a->x - match.b->x, match.a->y - match.b->y);
    });
    if (!wantsAll)
        FilterMatchesByPose(matches);
    FilterMatchesByRansac(matches);
    if (!IsPlausibleAffine(FitAffineLeastSquares(matches)))
        return {};
    std::vector<KeypointPair> pairs;
    for (const auto& [ofA, ofB] : matches) {
        const KeypointPair pair = {int(ofA->x + 0.5f), int(ofA->y + 0.5f), int(ofB->x + 0.5f),
                                   int(ofB->y + 0.5f)};
        const bool taken = std::any_of(pairs.begin(), pairs.end(), [&](const KeypointPair& other) {
            return SameSpot(other.xA, other.yA, pair.xA, pair.yA) ||
                   SameSpot(other.xB, other.yB, pair.xB, pair.yB);
        });
        if (!taken)
            pairs.push_back(pair);
    }
    if (pairs.size() < kFewestPairs)
        pairs.clear();
    return pairs;
}

std::vector<KeypointPair> SiftMatchContexts(const SiftContext& a, const SiftContext& b,
                                            const PlaceTest& mayLie) {
    return AgreeingPairs(FindLookalikes(a, b).ofB, mayLie);
}
