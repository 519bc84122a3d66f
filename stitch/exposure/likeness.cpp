#include "stitch/exposure/likeness.h"

#include "platform/parallel.h"
#include "stitch/align/transforms.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <vector>

namespace {

constexpr int kBlock = 12; // pixels of the level at work
constexpr int kGreen = 1;  // the channel that stands for brightness

// How the levels of two pictures go together, whatever their exposure.
struct Correlation {
    double aa = 0, bb = 0, ab = 0; // variances and covariance

    double Value() const { return aa * bb > 0 ? ab / std::sqrt(aa * bb) : 0; }
};

// That of a block, without what gets evenly brighter towards one side: the sea does so wherever pictures are
// laid.
class BlockCorrelation {
public:
    void Add(double a, double b, int x, int y) {
        const double values[] = {a, b, x - kMiddle, y - kMiddle, 1};
        for (int i = 0, k = 0; i < 2; i++)
            for (int j = i; j < 5; j++)
                sums_[k++] += values[i] * values[j];
    }
    Correlation Levels() const {
        constexpr double kPixels = kBlock * kBlock, kSlope = kPixels * (kBlock * kBlock - 1) / 12;
        const auto [aa, ab, ax, ay, a, bb, bx, by, b] = sums_;
        const auto rest = [&](double product, double x, double y, double mean) {
            return (product - mean / kPixels - (x + y) / kSlope) / kPixels;
        };
        return {rest(aa, ax * ax, ay * ay, a * a), rest(bb, bx * bx, by * by, b * b),
                rest(ab, ax * bx, ay * by, a * b)};
    }

private:
    static constexpr double kMiddle = (kBlock - 1) / 2.0;
    std::array<double, 9> sums_{};
};

// Of each block that both pictures hold.
std::vector<Correlation> CompareBlocks(const StitchSession& session, const GridPair& pair, const CImage& here,
                                       const CImage& there, int level) {
    const int width = there.Width(), height = there.Height();
    constexpr double kNothing = -1;
    std::vector<double> seenHere(size_t(width) * height, kNothing); // at each of the neighbour's pixels
    for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++) {
            const POINT place = PlaceInPicture(session, pair, level, {x, y});
            if (Contains({0, 0, here.Width(), here.Height()}, place))
                seenHere[size_t(y) * width + x] = here.Row(place.y)[3 * place.x + kGreen];
        }
    std::vector<Correlation> found;
    for (int top = 0; top + kBlock <= height; top += kBlock / 2)
        for (int left = 0; left + kBlock <= width; left += kBlock / 2) {
            BlockCorrelation block;
            bool isWhole = true;
            for (int y = top; y < top + kBlock && isWhole; y++)
                for (int x = left; x < left + kBlock; x++) {
                    const double seen = seenHere[size_t(y) * width + x];
                    isWhole = isWhole && seen != kNothing;
                    block.Add(seen, there.Row(y)[3 * x + kGreen], x - left, y - top);
                }
            if (const Correlation levels = block.Levels(); isWhole)
                found.push_back(levels);
        }
    return found;
}

// Near things hide what lies behind them, so with many points pictures needn't look much alike. A wrong place
// has nearly as many at times, on lawns, but hardly looks alike. And those of a picture that was reduced lie
// nearer to each other than in its neighbour.
double LeastLikeness(const std::vector<LinkPoint>& points) {
    constexpr double kUsual = 0.28, kOfMany = 0.1;
    constexpr ptrdiff_t kMany = 25;
    constexpr double kMostGrowth = 1.2;
    double here = 0, there = 0;
    for (const LinkPoint& a : points)
        for (const LinkPoint& b : points) {
            here += std::hypot(a.x - b.x, a.y - b.y);
            there += std::hypot(a.neighbourX - b.neighbourX, a.neighbourY - b.neighbourY);
        }
    const bool areAsLarge = std::max(here, there) < kMostGrowth * std::min(here, there);
    return std::ssize(points) >= kMany && areAsLarge ? kOfMany : kUsual;
}

} // namespace

double Likeness(const StitchSession& session, const GridPair& pair, const CImage& here, const CImage& there,
                int level) {
    Correlation together;
    for (const Correlation& levels : CompareBlocks(session, pair, here, there, level))
        together = {together.aa + levels.aa, together.bb + levels.bb, together.ab + levels.ab};
    return together.Value();
}

double MedianLikeness(const StitchSession& session, const GridPair& pair, const CImage& here,
                      const CImage& there, int level) {
    constexpr double kLeastVariance = 16, kFewBlocks = 3; // so few agree by chance at times
    std::vector<double> found;
    for (const Correlation& levels : CompareBlocks(session, pair, here, there, level))
        if (std::max(levels.aa, levels.bb) >= kLeastVariance)
            found.push_back(levels.Value());
    if (found.empty())
        return 0;
    const auto median = found.begin() + std::ssize(found) / 2;
    std::ranges::nth_element(found, median);
    return *median * double(found.size()) / (double(found.size()) + kFewBlocks);
}

void JudgeLinks(StitchSession& session, std::vector<GridPair> pairs) {
    // Large enough to show something, and so small that near things hardly shift. A narrow overlap shows
    // enough only in larger pictures.
    const int usual = std::max(session.coarsestLevel - 1, session.finestLevel);
    for (int level = usual; level >= std::max(usual - 2, session.finestLevel); level--) {
        std::map<ImageEntry*, LevelPicture> pictures;
        for (const GridPair& pair : pairs)
            for (ImageEntry* entry : {pair.picture, pair.neighbour})
                pictures.try_emplace(entry, session, *entry, level);
        ParallelFor(static_cast<int>(pairs.size()), [&](int i) {
            const GridPair& pair = pairs[i];
            NeighbourLink& link = pair.Link();
            link.fits = Likeness(session, pair, *pictures.at(pair.picture), *pictures.at(pair.neighbour),
                                 level) >= LeastLikeness(link.points);
        });
        std::erase_if(pairs, [](const GridPair& pair) { return pair.Link().fits; });
    }
}
