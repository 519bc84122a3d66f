#include "stitch/exposure/likeness.h"

#include "platform/parallel.h"
#include "stitch/align/transforms.h"

#include <algorithm>
#include <cmath>
#include <deque>

namespace {

constexpr int kBlock = 12;         // pixels of the level at work
constexpr double kLeastSpread = 4; // of the brightness in a block that shows something
constexpr int kFewBlocks = 8;
constexpr int kFarthestOff = 4; // pixels
constexpr double kLeastLikeness = 0.4;
constexpr double kNearColours = 32;

// How the levels of two pictures go together, whatever their exposure.
class Correlation {
public:
    void Add(double a, double b) {
        count_++;
        a_ += a;
        b_ += b;
        aa_ += a * a;
        bb_ += b * b;
        ab_ += a * b;
    }
    int Count() const { return count_; }
    double Spread() const { return std::sqrt(std::max({VarianceOfA(), VarianceOfB(), 0.0})); }
    double Value() const {
        const double variances = VarianceOfA() * VarianceOfB();
        return variances > 0 ? (ab_ / count_ - a_ / count_ * b_ / count_) / std::sqrt(variances) : 0;
    }

private:
    double VarianceOfA() const { return aa_ / count_ - a_ / count_ * a_ / count_; }
    double VarianceOfB() const { return bb_ / count_ - b_ / count_ * b_ / count_; }

    int count_ = 0;
    double a_ = 0, b_ = 0, aa_ = 0, bb_ = 0, ab_ = 0;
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
        link.fits = Likeness({0, 0}) >= kLeastLikeness;
        // Bare walls and skies confirm nothing, but a step would show there most. Where their colours are
        // near, levelling does no harm even to the wrong ones.
        link.showsLittle = blocks_ < kFewBlocks;
        link.sharesLight = link.fits || (link.showsLittle && HaveNearColours());
        // Pictures that belong together may lie a little wrong.
        for (int y = -kFarthestOff; y <= kFarthestOff; y++)
            for (int x = -kFarthestOff; x <= kFarthestOff && !link.sharesLight; x++)
                link.sharesLight = Likeness({x, y}) >= kLeastLikeness;
    }

private:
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
        for (int top = 0; top + kBlock <= height; top += kBlock / 2)
            for (int left = 0; left + kBlock <= width; left += kBlock / 2) {
                Correlation block;
                for (int y = top; y < top + kBlock; y++)
                    for (int x = left; x < left + kBlock; x++)
                        if (const int seen = seenHere[size_t(y) * width + x]; seen >= 0)
                            block.Add(seen / 8.0, Brightness(there_.Row(y) + 3 * x) / 8.0);
                if (block.Count() == kBlock * kBlock && block.Spread() >= kLeastSpread)
                    found.push_back(block.Value());
            }
        blocks_ = static_cast<int>(found.size());
        if (found.empty())
            return 0;
        const auto median = found.begin() + blocks_ / 2;
        std::ranges::nth_element(found, median);
        return *median * blocks_ / (blocks_ + 3); // a few blocks may agree by chance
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

int JudgeLinks(StitchSession& session) {
    // Large enough to show something, and so small that near things hardly shift.
    const int level = std::max(session.coarsestLevel - 1, session.finestLevel);
    std::deque<LevelPicture> pictures;
    for (const GridCell& cell : session.grid.VisitOrder())
        if (pictures.emplace_back(session, *session.grid.GetItem(cell.column, cell.row), level).Error())
            return kStitchNoPicture;
    const auto pictureOf = [&](const ImageEntry* entry) -> const CImage& {
        return *pictures[entry - session.grid.entries.data()];
    };
    const std::vector<GridPair> pairs = session.grid.Pairs();
    ParallelFor(static_cast<int>(pairs.size()), [&](int i) {
        LinkJudge(session, pairs[i], pictureOf(pairs[i].picture), pictureOf(pairs[i].neighbour), level)
            .Judge();
    });
    return 0;
}
