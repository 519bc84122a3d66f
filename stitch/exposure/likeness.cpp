#include "stitch/exposure/likeness.h"

#include "platform/parallel.h"
#include "stitch/align/alignment.h"
#include "stitch/align/transforms.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <vector>

namespace {

constexpr int kBlock = 12;         // pixels of the level at work
constexpr double kLeastSpread = 4; // of the brightness in a block that shows something
constexpr int kFewBlocks = 8;
constexpr int kFarthestOff = 4; // pixels
// In its place, and in any of the places around it, some of which always agree by chance.
constexpr double kLeastLikeness = 0.3, kLeastNearby = 0.5;
constexpr double kNearColours = 32;

// For a pair that doesn't fit: how far around a better place is looked for, of the picture's sides, and how
// alike the pictures must be there. Strangers hardly ever are, wherever they are laid.
constexpr double kFarthestAlong = 0.35, kFarthestAcross = 0.04;
constexpr double kSureLikeness = 0.6;
constexpr int kLargestToSearch = 480; // pixels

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
        link.fits = Likeness({0, 0}) >= kLeastLikeness || likenessTogether_ >= kLeastLikeness;
        // Bare walls and skies confirm nothing, but a step would show there most. Where their colours are
        // near, levelling does no harm even to the wrong ones.
        link.showsLittle = blocks_ < kFewBlocks;
        link.sharesLight = link.fits || (link.showsLittle && HaveNearColours());
        // Pictures that belong together may lie a little wrong.
        for (int y = -kFarthestOff; y <= kFarthestOff; y++)
            for (int x = -kFarthestOff; x <= kFarthestOff && !link.sharesLight; x++)
                link.sharesLight = Likeness({x, y}) >= kLeastNearby;
    }

    // Moves the link to the place around its own where both pictures are most alike, if they fit there.
    void LookAround() {
        const int width = here_.Width(), height = here_.Height();
        if (session_.IsPlanar() || std::max(width, height) > kLargestToSearch)
            return;
        NeighbourLink& link = pair_.Link();
        const Matrix3d before = link.transform;
        const int along = int(kFarthestAlong * (pair_.toRight ? width : height));
        const int across = int(kFarthestAcross * (pair_.toRight ? height : width));
        const int step = 2;
        POINT shift{};
        double best = 0;
        for (int u = -along; u <= along; u += step)
            for (int v = -across; v <= across; v += step) {
                const POINT tried = pair_.toRight ? POINT{u, v} : POINT{v, u};
                if (const double likeness = Likeness(tried); likeness > best && blocks_ >= kFewBlocks) {
                    best = likeness;
                    shift = tried;
                }
            }

        // The camera's turn that makes this shift at the rim, where the overlap is; then smaller and smaller
        // turns about all axes.
        const double focal = session_.camera.focalLength / (1 << level_);
        const double rim = (pair_.toRight ? width : height) / 2.0 / focal, stretch = 1 + rim * rim;
        const Vector3d sideways{0, -1, 0}, upwards{1, 0, 0}, round{0, 0, 1};
        link.transform = Matrix3d::FromAxisAngle(sideways, shift.x / focal / (pair_.toRight ? stretch : 1)) *
                         Matrix3d::FromAxisAngle(upwards, shift.y / focal / (pair_.toRight ? 1 : stretch)) *
                         before;
        best = LikenessThroughLink();
        for (double pixels = 2 * step; pixels >= 0.5; pixels /= 2)
            for (bool hasMoved = true; hasMoved;) {
                hasMoved = false;
                for (const Vector3d& axis : {sideways, upwards, round})
                    for (const double way : {-pixels, pixels}) {
                        const Matrix3d settled = link.transform;
                        const double radius = axis.z != 0 ? std::max(width, height) / 2.0 : focal;
                        link.transform = Matrix3d::FromAxisAngle(axis, way / radius) * settled;
                        if (const double likeness = LikenessThroughLink();
                            likeness > best && blocks_ >= kFewBlocks) {
                            best = likeness;
                            hasMoved = true;
                        } else {
                            link.transform = settled;
                        }
                    }
            }
        if (best < kSureLikeness) {
            link.transform = before;
            return;
        }
        link.fits = link.sharesLight = true;
        TakePoints();
    }

private:
    // Gives the link points that its transform joins.
    void TakePoints() {
        constexpr int kRows = 6, kColumns = 50;
        const int level = session_.finestLevel;
        const RECT whole{0, 0, pair_.picture->width >> level, pair_.picture->height >> level};
        const int width = pair_.neighbour->width >> level, height = pair_.neighbour->height >> level;
        std::vector<LinkPoint> found;
        for (int row = 0; row < kRows; row++)
            for (int column = 0; column < kColumns; column++) {
                const POINT there{(2 * column + 1) * width / (2 * kColumns),
                                  (2 * row + 1) * height / (2 * kRows)};
                if (const POINT place = PlaceInPicture(session_, pair_, level, there); Contains(whole, place))
                    found.push_back({place.x, place.y, there.x, there.y});
            }
        NeighbourLink& link = pair_.Link();
        const size_t count = std::min<size_t>(found.size(), kMaximumLinkPoints);
        link.syntheticPoints = false;
        link.points.count = 0;
        for (size_t i = 0; i < count; i++)
            link.points.Add(found[i * found.size() / count]);
    }

    double LikenessThroughLink() {
        places_.clear();
        FindPlaces();
        return Likeness({0, 0});
    }

    void FindPlaces() {
        for (int y = 0; y < there_.Height(); y++)
            for (int x = 0; x < there_.Width(); x++) {
                const POINT place = PlaceInPicture(session_, pair_, level_, {x, y});
                places_.push_back(place);
                if (!Contains(whole_, place))
                    continue;
                const uint8_t *a = here_.Row(place.y) + 3 * place.x, *b = there_.Row(y) + 3 * x;
                for (int c = 0; c < 3; c++)
                    difference_[c] += b[c] - a[c];
                shared_++;
            }
    }

    // Of the blocks that both pictures hold and that show something, the median.
    double Likeness(POINT shift) {
        const int width = there_.Width(), height = there_.Height();
        std::vector<int> seenHere(places_.size(), -1);
        for (size_t i = 0; i < places_.size(); i++)
            if (const POINT place{places_[i].x + shift.x, places_[i].y + shift.y}; Contains(whole_, place))
                seenHere[i] = Brightness(here_.Row(place.y) + 3 * place.x);
        std::vector<double> found;
        Correlation together;
        for (int top = 0; top + kBlock <= height; top += kBlock / 2)
            for (int left = 0; left + kBlock <= width; left += kBlock / 2) {
                const size_t corner = size_t(top) * width + left,
                             last = corner + (kBlock - 1) * size_t(width + 1);
                if (seenHere[corner] < 0 || seenHere[last] < 0)
                    continue;
                BlockCorrelation block;
                bool isWhole = true;
                for (int y = 0; y < kBlock && isWhole; y++)
                    for (int x = 0; x < kBlock; x++) {
                        const int seen = seenHere[corner + size_t(y) * width + x];
                        isWhole = isWhole && seen >= 0;
                        block.Add(seen / 8.0, Brightness(there_.Row(top + y) + 3 * (left + x)) / 8.0, x, y);
                    }
                if (const Correlation levels = block.Levels(); isWhole && levels.Spread() >= kLeastSpread) {
                    found.push_back(levels.Value());
                    together.Add(levels);
                }
            }
        blocks_ = static_cast<int>(found.size());
        likenessTogether_ = 0;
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
    const RECT whole_{0, 0, here_.Width(), here_.Height()};
    std::vector<POINT> places_; // of the neighbour's pixels here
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
            LinkJudge judge(session, pair, *pictures.at(pair.picture), *pictures.at(pair.neighbour), level);
            judge.Judge();
            if (level < first && !link.fits) {
                link = before;
                judge.LookAround();
            }
        });
        std::erase_if(pairs, [](const GridPair& pair) { return pair.Link().fits; });
    }
    FitLinkTransforms(session, session.finestLevel);
}
