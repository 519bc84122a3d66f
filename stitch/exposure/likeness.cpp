#include "stitch/exposure/likeness.h"

#include "platform/parallel.h"
#include "stitch/align/transforms.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <vector>

namespace {

constexpr int kBlock = 12;         // pixels of the level at work
constexpr double kLeastSpread = 4; // of the brightness in a block that shows something
constexpr int kFewBlocks = 8;
constexpr double kLeastLikeness = 0.3;
constexpr double kNearColours = 32; // levels

// How the levels of two pictures go together, whatever their exposure.
struct Correlation {
    double aa = 0, bb = 0, ab = 0; // variances and covariance

    double Spread() const { return std::sqrt(std::max({aa, bb, 0.0})); }
    double Value() const { return aa * bb > 0 ? ab / std::sqrt(aa * bb) : 0; }
    void Add(const Correlation& other) {
        aa += other.aa;
        bb += other.bb;
        ab += other.ab;
    }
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

int Brightness(const uint8_t* pixel) {
    return pixel[0] + 5 * pixel[1] + 2 * pixel[2];
}

class LinkJudge {
public:
    LinkJudge(const StitchSession& session, const GridPair& pair, const CImage& here, const CImage& there,
              int level)
        : session_(session), pair_(pair), here_(here), there_(there), level_(level) {}

    void Judge() {
        FindPlaces();
        NeighbourLink& link = pair_.Link();
        // Among waves a single rock tells more than the usual block.
        link.fits = Likeness() >= kLeastLikeness || likenessTogether_ >= kLeastLikeness;
        // Bare walls and skies confirm nothing, but a step would show there most. Where their colours are
        // near, levelling does no harm even to the wrong ones.
        link.showsLittle = blocks_ < kFewBlocks;
        link.sharesLight = link.fits || (link.showsLittle && HaveNearColours());
    }

private:
    void FindPlaces() {
        for (int y = 0; y < there_.Height(); y++)
            for (int x = 0; x < there_.Width(); x++) {
                const POINT place = PlaceInPicture(session_, pair_, level_, {x, y});
                if (!Contains({0, 0, here_.Width(), here_.Height()}, place)) {
                    seenHere_.push_back(-1);
                    continue;
                }
                const uint8_t *a = here_.Row(place.y) + 3 * place.x, *b = there_.Row(y) + 3 * x;
                for (int c = 0; c < 3; c++)
                    difference_[c] += b[c] - a[c];
                seenHere_.push_back(Brightness(a));
                shared_++;
            }
    }

    // Of the blocks that both pictures hold and that show something, the median.
    double Likeness() {
        const int width = there_.Width(), height = there_.Height();
        std::vector<double> found;
        Correlation together;
        for (int top = 0; top + kBlock <= height; top += kBlock / 2)
            for (int left = 0; left + kBlock <= width; left += kBlock / 2) {
                BlockCorrelation block;
                bool isWhole = true;
                for (int y = 0; y < kBlock && isWhole; y++)
                    for (int x = 0; x < kBlock; x++) {
                        const int seen = seenHere_[size_t(top + y) * width + left + x];
                        isWhole = isWhole && seen >= 0;
                        block.Add(seen / 8.0, Brightness(there_.Row(top + y) + 3 * (left + x)) / 8.0, x, y);
                    }
                if (const Correlation levels = block.Levels(); isWhole && levels.Spread() >= kLeastSpread) {
                    found.push_back(levels.Value());
                    together.Add(levels);
                }
            }
        blocks_ = static_cast<int>(found.size());
        if (found.empty())
            return 0;
        const auto median = found.begin() + blocks_ / 2;
        std::ranges::nth_element(found, median);
        const double trust = double(blocks_) / (blocks_ + 3); // a few blocks may agree by chance
        likenessTogether_ = together.Value() * trust;
        return *median * trust;
    }

    bool HaveNearColours() const {
        return shared_ > 0 && std::ranges::all_of(difference_, [&](int64_t sum) {
                   return std::abs(static_cast<double>(sum) / shared_) < kNearColours;
               });
    }

    const StitchSession& session_;
    const GridPair& pair_;
    const CImage &here_, &there_;
    const int level_;
    std::vector<int> seenHere_; // for each of the neighbour's pixels, how bright this picture is; or -1
    int blocks_ = 0, shared_ = 0;
    double likenessTogether_ = 0; // of all these blocks as one
    std::array<int64_t, 3> difference_{};
};

} // namespace

POINT PlaceInPicture(const StitchSession& session, const GridPair& pair, int level, POINT inNeighbour) {
    const Matrix3d& m = pair.Link().transform;
    const double scale = 1 << (level - session.finestLevel); // a planar transform is in its pixels
    const auto [x, y] = inNeighbour;
    if (session.IsPlanar())
        return {static_cast<int>(std::floor(m.m00 * x + m.m01 * y + m.m02 / scale + 0.5)),
                static_cast<int>(std::floor(m.m10 * x + m.m11 * y + m.m12 / scale + 0.5))};
    return ProjectThroughRotation(m, session.camera.focalLength / (1 << level), inNeighbour,
                                  PictureCentre(*pair.picture, level), PictureCentre(*pair.neighbour, level));
}

void JudgeLinks(StitchSession& session) {
    // Large enough to show something, and so small that near things hardly shift. A narrow overlap shows
    // enough only in larger pictures: these may speak for a pair, but not against it.
    const int first = std::max(session.coarsestLevel - 1, session.finestLevel);
    const int last = std::max(first - 1, session.finestLevel);
    std::vector<GridPair> pairs = session.grid.Pairs();
    for (int level = first; level >= last && !pairs.empty(); level--) {
        std::map<ImageEntry*, LevelPicture> pictures;
        for (const GridPair& pair : pairs)
            for (ImageEntry* entry : {pair.picture, pair.neighbour})
                pictures.try_emplace(entry, session, *entry, level);
        ParallelFor(static_cast<int>(pairs.size()), [&](int i) {
            const GridPair& pair = pairs[i];
            NeighbourLink& link = pair.Link();
            const NeighbourLink before = link;
            LinkJudge(session, pair, *pictures.at(pair.picture), *pictures.at(pair.neighbour), level).Judge();
            if (level < first && !link.fits)
                link = before;
        });
        std::erase_if(pairs, [](const GridPair& pair) { return pair.Link().fits; });
    }
}
