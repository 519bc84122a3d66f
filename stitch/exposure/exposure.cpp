#include "stitch/exposure/exposure.h"

#include "platform/parallel.h"
#include "stitch/exposure/exposure_curve.h"
#include "stitch/session/rows.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <iterator>
#include <map>
#include <memory>
#include <numeric>
#include <optional>
#include <tuple>

namespace {

constexpr int kChannels = 3;
constexpr double kLargeHarm = 0.01;                        // of one picture
using ColourHistograms = std::array<Histogram, kChannels>; // blue, green, red

// What a picture and its neighbour show of their overlap.
struct PairHistograms {
    ColourHistograms here, there;
};

// How the tones of one side of an overlap are spread.
struct ToneSpread {
    int range = 0, median = 0;
};

ToneSpread Spread(const ColourHistograms& colours) {
    Histogram mean;
    int64_t total = 0;
    for (int v = 0; v < 256; v++)
        total += mean[v] = (colours[0][v] + colours[1][v] + colours[2][v]) / 3;
    ToneSpread spread;
    int low = -1, high = -1;
    int64_t sum = 0;
    bool found = false;
    for (int v = 0; v < 256; v++) {
        if (mean[v]) {
            low = low < 0 ? v : low;
            high = v;
        }
        sum += mean[v];
        if (!found && sum > total / 2) {
            spread.median = v;
            found = true;
        }
    }
    spread.range = high - low;
    return spread;
}

void CountLevels(CImage& picture, int level, const RECT& rect, const PixelMarks& leftOut,
                 ColourHistograms& colours) {
    constexpr int kRows = 128; // of one piece of work
    std::vector<ColourHistograms> parts((HeightOf(rect) + kRows - 1) / kRows);
    ForRows(rect.top, rect.bottom, kRows, nullptr, [&](int y) {
        ColourHistograms& part = parts[(y - rect.top) / kRows];
        const uint8_t* pixel = picture.Row(y) + 3 * rect.left;
        for (int x = rect.left; x < rect.right; x++, pixel += 3) {
            if (leftOut.Has(x, y, level))
                continue;
            for (int c = 0; c < kChannels; c++)
                part[c][pixel[c]]++;
        }
    });
    colours = {};
    for (const ColourHistograms& part : parts)
        for (int c = 0; c < kChannels; c++)
            for (int v = 0; v < 256; v++)
                colours[c][v] += part[c][v];
}

// Two distributions are matched pixel by pixel, so the second gets as many as the first.
void MakeAsMany(const ColourHistograms& first, ColourHistograms& second) {
    const auto count = [](const ColourHistograms& colours) {
        return std::accumulate(colours[0].begin(), colours[0].end(), 0.0);
    };
    const double ratio = count(first) / std::max(count(second), 1.0);
    for (Histogram& levels : second)
        for (int32_t& level : levels)
            level = static_cast<int32_t>(std::lround(level * ratio));
}

RECT Reduced(const RECT& r, int level, const CImage& picture) {
    const int scale = 1 << level;
    return Intersect({r.left / scale, r.top / scale, r.right / scale, r.bottom / scale},
                     {0, 0, picture.Width(), picture.Height()});
}

// The share of a picture's pixels that its tables turn as bright as its white, or black, and that were far
// from it.
double LostShare(const CImage& picture, const uint8_t (&tables)[kChannels][256]) {
    constexpr int kNearlyWhite = 240, kBlack = 40, kFar = 24;
    const auto brightness = [](int blue, int green, int red) { return (blue + 5 * green + 2 * red) / 8; };
    const int white = brightness(tables[0][255], tables[1][255], tables[2][255]) * kNearlyWhite / 255;
    int lost = 0;
    for (int y = 0; y < picture.Height(); y++) {
        const uint8_t* pixel = picture.Row(y);
        for (int x = 0; x < picture.Width(); x++, pixel += 3) {
            const int before = brightness(pixel[0], pixel[1], pixel[2]);
            const int after = brightness(tables[0][pixel[0]], tables[1][pixel[1]], tables[2][pixel[2]]);
            lost += (after >= white && before < kNearlyWhite - kFar) ||
                    (after <= kBlack && before > after + kFar);
        }
    }
    return double(lost) / (picture.Width() * picture.Height());
}

using ColourCurves = std::array<ToneCurve, kChannels>;
using CurvesOfPictures = std::map<const ImageEntry*, ColourCurves>;

// How much of what is white in the source is white in the target too.
float SharedWhite(const Histogram& source, const Histogram& target) {
    constexpr int kBurntOut = 250;
    const auto count = [](const Histogram& levels) {
        return static_cast<float>(std::accumulate(levels.begin() + kBurntOut, levels.end(), 0));
    };
    const float white = count(source);
    return white > 0 ? std::min(count(target) / white, 1.0f) : 0;
}

// Also between two levels.
float At(const ToneCurve& curve, float level) {
    const int below = std::min(static_cast<int>(level), 254);
    return curve[below] + (level - static_cast<float>(below)) * (curve[below + 1] - curve[below]);
}

// One run over the pictures of a row, a column or a grid.
class ExposureEqualizer {
public:
    ExposureEqualizer(StitchSession& session, int level, bool quiet)
        : session_(session), grid_(session.grid), level_(level), quiet_(quiet),
          steps_(kChannels * (grid_.columns * grid_.rows - 1)) {}

    int Run() {
        if (const int error = MeasurePairs())
            return error;
        for (const Island& island : FindIslands())
            if (const int error = Level(island))
                return error;
        return 0;
    }

private:
    struct Pair {
        GridPair where;
        PairHistograms levels;
        std::optional<ColourCurves> fitHere, fitThere; // each to the other side, made when it is needed
        bool tints = false; // more than light does: a screen has other colours from each side
    };

    // Pictures that hang together by pairs that take part in the levelling.
    struct Island {
        std::vector<ImageEntry*> pictures;
        std::vector<Pair*> pairs;
    };

    int MeasurePairs() {
        for (const GridPair& where : grid_.Pairs()) {
            const int error = Measure(pairs_.emplace_back(Pair{where, {}, {}, {}, false}));
            // Rows of tiles also hang together by other columns.
            if (error == kStitchFailed && grid_.mode == kLayoutTiles && !where.toRight)
                pairs_.pop_back();
            else if (error)
                return error;
            else if (grid_.mode == kLayoutTiles && !JudgeColours(pairs_.back()))
                return kStitchCancelled;
        }
        return 0;
    }

    bool JudgeColours(Pair& pair) {
        constexpr int kGrey = 128, kMostTint = 64;
        if (!Fit(pair.fitThere, pair.levels.there, pair.levels.here))
            return false;
        const auto [least, most] =
            std::ranges::minmax(*pair.fitThere, {}, [](const ToneCurve& curve) { return curve[kGrey]; });
        pair.tints = most[kGrey] - least[kGrey] > kMostTint;
        return true;
    }

    int Measure(Pair& pair) {
        const NeighbourLink& link = pair.where.Link();
        for (auto [picture, rect, moved, colours] :
             {std::tuple(pair.where.picture, &link.overlapHere, &link.movedHere, &pair.levels.here),
              std::tuple(pair.where.neighbour, &link.overlapThere, &link.movedThere, &pair.levels.there)}) {
            // The next pair mostly begins with the picture that this one ends with.
            if (heldEntry_ != picture) {
                held_.reset();
                held_ = std::make_unique<LevelPicture>(session_, *picture, level_);
                heldEntry_ = picture;
            }
            if (held_->Error())
                return held_->Error();
            const RECT whole{0, 0, (*held_)->Width(), (*held_)->Height()};
            if (const auto [levels, isNew] = levels_.try_emplace(picture); isNew)
                CountLevels(**held_, level_, whole, {}, levels->second);
            const RECT reduced = moved->marks.empty() ? Reduced(*rect, level_, **held_) : whole;
            if (IsEmpty(reduced))
                return kStitchFailed;
            CountLevels(**held_, level_, reduced, *moved, *colours);
        }
        if (!link.movedThere.marks.empty())
            MakeAsMany(pair.levels.here, pair.levels.there);
        return 0;
    }

    std::vector<Island> FindIslands() {
        std::vector<Island> islands;
        for (const GridCell& cell : grid_.VisitOrder())
            islands.push_back({{grid_.GetItem(cell.column, cell.row)}, {}});
        const auto islandOf = [&](const ImageEntry* picture) {
            return std::ranges::find_if(islands, [&](const Island& island) {
                return std::ranges::count(island.pictures, picture) > 0;
            });
        };
        for (Pair& pair : pairs_) {
            if (!pair.where.Link().sharesLight)
                continue;
            const auto here = islandOf(pair.where.picture), there = islandOf(pair.where.neighbour);
            here->pairs.push_back(&pair);
            if (here == there)
                continue;
            std::ranges::copy(there->pictures, std::back_inserter(here->pictures));
            std::ranges::copy(there->pairs, std::back_inserter(here->pairs));
            islands.erase(there);
        }
        return islands;
    }

    // Unless the host marked the reference, all pictures are changed alike in the end, so that together they
    // are as bright as they were.
    int Level(const Island& island) {
        if (island.pairs.empty())
            return 0;
        const auto marked = std::ranges::find_if(island.pictures, &ImageEntry::isReference);
        const bool isMarked = marked != island.pictures.end();
        const ImageEntry* reference = isMarked ? *marked : ChooseReference(island);
        if (!isMarked)
            if (const int error = AvoidHarm(island, reference))
                return error;
        CurvesOfPictures curves;
        if (const int error = Follow(island, *reference, curves))
            return error;
        if (grid_.mode == kLayoutTiles)
            FitToAll(island, *reference, curves);
        if (!isMarked)
            KeepBrightness(island, curves);
        SetTables(island, curves);
        LevelWhites(island);
        return 0;
    }

    // From sun into shade, one end burns out or goes black when all follow a picture at the other end. Then
    // the reference is the one that does the least harm.
    int AvoidHarm(const Island& island, const ImageEntry*& reference) {
        const auto tryOut = [&](const ImageEntry& tried, double& harm) {
            CurvesOfPictures curves;
            if (const int error = Follow(island, tried, curves))
                return error;
            KeepBrightness(island, curves);
            SetTables(island, curves);
            return MeasureHarm(island, harm);
        };
        double least = 0, harm = 0;
        if (const int error = tryOut(*reference, least); error || least < kLargeHarm)
            return error;
        for (const ImageEntry* other : island.pictures) {
            if (const int error = tryOut(*other, harm))
                return error;
            if (harm < least) {
                least = harm;
                reference = other;
            }
        }
        return 0;
    }

    // The picture with the widest range of tones, the brighter one of equals: pair by pair, first the picture
    // on the near side, then its neighbour. Of three or more pictures the runner-up serves, for the widest
    // range often belongs to the picture with the sun in it.
    static const ImageEntry* ChooseReference(const Island& island) {
        struct Side {
            const ImageEntry* picture;
            ToneSpread spread;
        };
        std::vector<Side> sides(2 * island.pairs.size());
        ParallelFor(static_cast<int>(sides.size()), [&](int i) {
            const Pair& pair = *island.pairs[i / 2];
            sides[i] = i % 2 ? Side{pair.where.neighbour, Spread(pair.levels.there)}
                             : Side{pair.where.picture, Spread(pair.levels.here)};
        });
        const auto best = [&](const ImageEntry* skipped) {
            Side kept{sides[0].picture, {}};
            for (const Side& side : sides) {
                const int tenth = side.spread.range / 10;
                if (side.picture != skipped && (side.spread.range - tenth > kept.spread.range ||
                                                (kept.spread.range - tenth < side.spread.range &&
                                                 side.spread.median > kept.spread.median)))
                    kept = side;
            }
            return kept.picture;
        };
        const ImageEntry* first = best(nullptr);
        return island.pictures.size() < 3 ? first : best(first);
    }

    // Fits all pictures of an island to one, each to its neighbour on the way there: in a grid along the
    // reference's column, then along the rows, and over a pair that tints only where no other way is left.
    int Follow(const Island& island, const ImageEntry& reference, CurvesOfPictures& curves) {
        std::vector<Pair*> ways = island.pairs;
        const auto columnOf = [&](const ImageEntry& entry) {
            return (&entry - grid_.entries.data()) % grid_.columns;
        };
        std::ranges::stable_sort(ways, {}, [&](const Pair* pair) {
            return pair->tints                                 ? 3
                   : pair->where.toRight                       ? 1
                   : pair->where.column == columnOf(reference) ? 0
                                                               : 2;
        });
        curves[&reference].fill(IdentityCurve());
        while (curves.size() < island.pictures.size()) {
            Pair& pair = **std::ranges::find_if(ways, [&](const Pair* way) {
                return curves.contains(way->where.picture) != curves.contains(way->where.neighbour);
            });
            const bool isBefore = curves.contains(pair.where.neighbour);
            std::optional<ColourCurves>& fit = isBefore ? pair.fitHere : pair.fitThere;
            const ColourHistograms& source = isBefore ? pair.levels.here : pair.levels.there;
            const ColourHistograms& target = isBefore ? pair.levels.there : pair.levels.here;
            if (!fit && !Fit(fit, source, target))
                return kStitchCancelled;
            const ColourCurves& towards = curves[isBefore ? pair.where.neighbour : pair.where.picture];
            ColourCurves& own = curves[isBefore ? pair.where.picture : pair.where.neighbour];
            for (int c = 0; c < kChannels; c++)
                std::ranges::transform((*fit)[c], own[c].begin(),
                                       [&](float level) { return At(towards[c], level); });
        }
        return 0;
    }

    bool Fit(std::optional<ColourCurves>& fit, const ColourHistograms& source,
             const ColourHistograms& target) {
        fit.emplace();
        for (int c = 0; c < kChannels; c++) {
            (*fit)[c] = FitToneCurve(target[c], source[c]);
            done_++;
            if (!quiet_ && done_ <= steps_ &&
                !ReportProgress(static_cast<int>(std::lround(80 + 20.0 * done_ / steps_))))
                return false;
        }
        return true;
    }

    // Fits every picture of a grid but the reference to all its neighbours at once: what became of a sky
    // along its row must also agree with what lies below it.
    void FitToAll(const Island& island, const ImageEntry& reference, CurvesOfPictures& curves) {
        constexpr int kRounds = 10;
        for (int round = 0; round < kRounds; round++)
            for (const ImageEntry* picture : island.pictures) {
                ColourHistograms own{}, wanted{};
                for (const Pair* pair : island.pairs) {
                    const bool isHere = pair->where.picture == picture;
                    if (pair->tints || (!isHere && pair->where.neighbour != picture))
                        continue;
                    const ColourHistograms& source = isHere ? pair->levels.here : pair->levels.there;
                    const ColourHistograms& target = isHere ? pair->levels.there : pair->levels.here;
                    const ColourCurves& towards =
                        curves[isHere ? pair->where.neighbour : pair->where.picture];
                    for (int c = 0; c < kChannels; c++)
                        for (int v = 0; v < 256; v++) {
                            own[c][v] += source[c][v];
                            wanted[c][std::lround(towards[c][v])] += target[c][v];
                        }
                }
                if (picture != &reference && own != ColourHistograms{})
                    for (int c = 0; c < kChannels; c++)
                        curves[picture][c] = FitToneCurve(wanted[c], own[c]);
            }
    }

    // Changes all curves alike, so that what fits goes on fitting.
    void KeepBrightness(const Island& island, CurvesOfPictures& curves) {
        std::array<ToneChanges, kChannels> changes;
        for (const ImageEntry* picture : island.pictures)
            for (int c = 0; c < kChannels; c++)
                changes[c].Add(levels_[picture][c], curves[picture][c]);
        // One stretch for all channels, or the brightest parts would change their colour.
        float stretch = changes[0].Stretch();
        for (const ToneChanges& change : changes)
            stretch = std::min(stretch, change.Stretch());
        for (int c = 0; c < kChannels; c++) {
            const ToneCurve back = changes[c].FitReturn(stretch);
            for (auto& [picture, own] : curves)
                for (float& level : own[c])
                    level = At(back, level);
        }
    }

    static void SetTables(const Island& island, const CurvesOfPictures& curves) {
        for (ImageEntry* picture : island.pictures)
            for (int c = 0; c < kChannels; c++)
                std::ranges::transform(curves.at(picture)[c], picture->exposure[c],
                                       [](float level) { return static_cast<uint8_t>(std::lround(level)); });
    }

    // Where a neighbour shows a burnt-out sky white too, both are equally white. The whitest neighbour
    // counts.
    static void LevelWhites(const Island& island) {
        for (ImageEntry* picture : island.pictures)
            for (int c = 0; c < kChannels; c++)
                picture->white[c] = picture->exposure[c][255];
        const auto raise = [](ImageEntry& picture, const ColourHistograms& levels,
                              const ImageEntry& neighbour, const ColourHistograms& shown) {
            for (int c = 0; c < kChannels; c++) {
                const float white = std::lerp(float(picture.exposure[c][255]), float(neighbour.white[c]),
                                              SharedWhite(levels[c], shown[c]));
                picture.white[c] = std::max(picture.white[c], static_cast<uint8_t>(std::lround(white)));
            }
        };
        for (size_t step = 1; step < island.pictures.size(); step++)
            for (const Pair* pair : island.pairs) {
                raise(*pair->where.picture, pair->levels.here, *pair->where.neighbour, pair->levels.there);
                raise(*pair->where.neighbour, pair->levels.there, *pair->where.picture, pair->levels.here);
            }
    }

    // The largest share that a picture loses by the present tables.
    int MeasureHarm(const Island& island, double& harm) {
        harm = 0;
        for (ImageEntry* entry : island.pictures) {
            LevelPicture picture(session_, *entry, session_.coarsestLevel);
            if (picture.Error())
                return picture.Error();
            harm = std::max(harm, LostShare(*picture, entry->exposure));
        }
        return 0;
    }

    StitchSession& session_;
    ImageGrid& grid_;
    const int level_;
    const bool quiet_;
    const int steps_;
    int done_ = 0;
    std::deque<Pair> pairs_;
    std::map<const ImageEntry*, ColourHistograms> levels_; // of whole pictures
    std::unique_ptr<LevelPicture> held_;
    const ImageEntry* heldEntry_ = nullptr;
};

} // namespace

int EqualizeExposure(StitchSession& session, int level, bool quiet) {
    ImageGrid& grid = session.grid;
    for (const GridCell& cell : grid.VisitOrder()) {
        ImageEntry& picture = *grid.GetItem(cell.column, cell.row);
        for (auto& table : picture.exposure)
            std::ranges::copy(IdentityTable(), table);
        std::ranges::fill(picture.white, uint8_t{255});
    }
    if (grid.mode != kLayoutRing)
        return ExposureEqualizer(session, level, quiet).Run();
    // A ring is levelled when it is composed.
    for (int i = 1; i <= grid.columns; i++)
        if (!quiet && !ReportProgress(static_cast<int>(std::lround(80 + 20.0 * i / grid.columns))))
            return kStitchCancelled;
    return 0;
}
