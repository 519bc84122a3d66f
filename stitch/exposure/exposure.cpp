#include "stitch/exposure/exposure.h"

#include "platform/parallel.h"
#include "stitch/exposure/exposure_curve.h"
#include "stitch/session/rows.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <optional>
#include <tuple>
#include <utility>

namespace {

constexpr int kChannels = 3;
constexpr double kLargeHarm = 0.05;                        // of one picture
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

void CountLevels(CImage& picture, const RECT& rect, ColourHistograms& colours) {
    constexpr int kRows = 128; // of one piece of work
    std::vector<ColourHistograms> parts((HeightOf(rect) + kRows - 1) / kRows);
    ForRows(rect.top, rect.bottom, kRows, nullptr, [&](int y) {
        ColourHistograms& part = parts[(y - rect.top) / kRows];
        const uint8_t* pixel = picture.Row(y) + 3 * rect.left;
        for (int x = rect.left; x < rect.right; x++, pixel += 3)
            for (int c = 0; c < kChannels; c++)
                part[c][pixel[c]]++;
    });
    colours = {};
    for (const ColourHistograms& part : parts)
        for (int c = 0; c < kChannels; c++)
            for (int v = 0; v < 256; v++)
                colours[c][v] += part[c][v];
}

RECT Reduced(const RECT& r, int level, const CImage& picture) {
    const int scale = 1 << level;
    return Intersect({r.left / scale, r.top / scale, r.right / scale, r.bottom / scale},
                     {0, 0, picture.Width(), picture.Height()});
}

// The share of a picture's pixels that its tables turn white or black and that were far from it.
double LostShare(const CImage& picture, const uint8_t (&tables)[kChannels][256]) {
    constexpr int kWhite = 240, kBlack = 40, kFar = 24;
    const auto brightness = [](int blue, int green, int red) { return (blue + 5 * green + 2 * red) / 8; };
    int lost = 0;
    for (int y = 0; y < picture.Height(); y++) {
        const uint8_t* pixel = picture.Row(y);
        for (int x = 0; x < picture.Width(); x++, pixel += 3) {
            const int before = brightness(pixel[0], pixel[1], pixel[2]);
            const int after = brightness(tables[0][pixel[0]], tables[1][pixel[1]], tables[2][pixel[2]]);
            lost += (after >= kWhite && before < after - kFar) || (after <= kBlack && before > after + kFar);
        }
    }
    return double(lost) / (picture.Width() * picture.Height());
}

class ExposureEqualizer {
public:
    ExposureEqualizer(StitchSession& session, int level, bool quiet)
        : session_(session), grid_(session.grid), level_(level), quiet_(quiet) {}

    int Run() {
        for (int row = 0; row < grid_.rows; row++)
            for (int column = 0; column < grid_.columns; column++)
                if (ImageEntry* picture = grid_.GetItem(column, row))
                    SetIdentity(*picture);
        steps_ = grid_.mode == kLayoutRing ? grid_.columns : kChannels * (grid_.columns * grid_.rows - 1);
        switch (grid_.mode) {
        case kLayoutRing:
            return Ring();
        case kLayoutTiles:
            return Tiles();
        default:
            return Line();
        }
    }

private:
    static void SetIdentity(ImageEntry& picture) {
        for (auto& table : picture.exposure) {
            const ToneTable identity = IdentityTable();
            std::copy(identity.begin(), identity.end(), table);
        }
    }

    // One of the equal steps from 80 to 100.
    bool Step() {
        done_++;
        return quiet_ ||
               ReportProgress(static_cast<int>(std::lround(80 + 20.0 * done_ / std::max(steps_, 1))));
    }

    int Ring() {
        for (int i = 0; i < grid_.columns; i++)
            if (!Step())
                return kStitchCancelled;
        return 0;
    }

    int Measure(GridCell cell, bool toRight, PairHistograms& pair) {
        ImageEntry* a = grid_.GetItem(cell.column, cell.row);
        ImageEntry* b = grid_.Neighbour(cell.column, cell.row, toRight);
        if (!a || !b)
            return kStitchNoPicture;
        const NeighbourLink& link = a->Link(toRight);
        for (auto [picture, rect, colours] :
             {std::tuple(a, &link.overlapHere, &pair.here), std::tuple(b, &link.overlapThere, &pair.there)}) {
            // The next pair mostly begins with the picture that this one ends with.
            if (heldEntry_ != picture) {
                held_.reset();
                held_ = std::make_unique<LevelPicture>(session_, *picture, level_);
                heldEntry_ = picture;
            }
            if (held_->Error())
                return held_->Error();
            const RECT reduced = Reduced(*rect, level_, **held_);
            if (IsEmpty(reduced))
                return kStitchFailed;
            CountLevels(**held_, reduced, *colours);
        }
        return 0;
    }

    // The picture with the widest range of tones, the brighter one of equals: pair by pair, first the picture
    // on the near side, then its neighbour. Of three or more pictures the runner-up serves, for the widest
    // range often belongs to the picture with the sun in it. Gives an index along the line.
    static int ChooseReference(const std::vector<const PairHistograms*>& pairs) {
        const int count = 2 * static_cast<int>(pairs.size());
        std::vector<ToneSpread> spreads(count);
        ParallelFor(count,
                    [&](int i) { spreads[i] = Spread(i % 2 ? pairs[i / 2]->there : pairs[i / 2]->here); });
        auto best = [&](auto skipped) {
            int chosen = 0;
            ToneSpread kept;
            for (int i = 0; i < count; i++) {
                const ToneSpread& spread = spreads[i];
                const int tenth = spread.range / 10;
                if (skipped(i))
                    continue;
                if (spread.range - tenth > kept.range ||
                    (kept.range - tenth < spread.range && spread.median > kept.median)) {
                    chosen = i;
                    kept = spread;
                }
            }
            return chosen;
        };
        const int first = best([](int) { return false; });
        if (count < 3)
            return first;
        const int twin = first == 0 || first == count - 1 ? first : first % 2 ? first + 1 : first - 1;
        return best([&](int i) { return i == first || i == twin; });
    }

    // Fits a picture to its neighbour on the side of the reference.
    bool Fit(ImageEntry& picture, const ColourHistograms& source, const ImageEntry& towards,
             const ColourHistograms& target) {
        for (int c = 0; c < kChannels; c++) {
            const ToneTable table = FitToneTable(target[c], source[c]);
            for (int v = 0; v < 256; v++)
                picture.exposure[c][v] = towards.exposure[c][table[v]];
            if (!Step())
                return false;
        }
        return true;
    }

    // Works outwards from the reference along a row or a column of pictures; pairs[i] joins i and i + 1 and
    // may be missing.
    template <class PictureAt>
    int FitLine(int count, int reference, PictureAt at,
                const std::vector<std::optional<PairHistograms>>& pairs) {
        for (int i = reference - 1; i >= 0; i--)
            if (pairs[i] && !Fit(*at(i), pairs[i]->here, *at(i + 1), pairs[i]->there))
                return kStitchCancelled;
        for (int i = reference + 1; i < count; i++)
            if (pairs[i - 1] && !Fit(*at(i), pairs[i - 1]->there, *at(i - 1), pairs[i - 1]->here))
                return kStitchCancelled;
        return 0;
    }

    // The largest share that a picture loses by the present tables.
    int MeasureHarm(double& harm) {
        held_.reset(); // a small picture's coarsest level is the full one, which goes back after its use here
        heldEntry_ = nullptr;
        harm = 0;
        for (const GridCell& cell : grid_.VisitOrder()) {
            ImageEntry& entry = *grid_.GetItem(cell.column, cell.row);
            LevelPicture picture(session_, entry, session_.coarsestLevel);
            if (picture.Error())
                return picture.Error();
            harm = std::max(harm, LostShare(*picture, entry.exposure));
        }
        return 0;
    }

    // From sun into shade, one end burns out or goes black when all follow a picture at the other end. Then
    // the reference is the one that does the least harm. `follow` fits all pictures to the one in a cell.
    template <class Follow>
    int FollowHarmlessly(GridCell chosen, Follow follow) {
        const auto tryOut = [&](GridCell reference, double& harm) {
            SetIdentity(*grid_.GetItem(reference.column, reference.row));
            const int error = follow(reference);
            return error ? error : MeasureHarm(harm);
        };
        double least = 0, harm = 0;
        if (const int error = tryOut(chosen, least); error || least < kLargeHarm)
            return error;
        quiet_ = true; // the progress is at its end
        for (const GridCell& other : grid_.VisitOrder()) {
            if (tryOut(other, harm) == 0 && harm < least) {
                least = harm;
                chosen = other;
            }
        }
        return tryOut(chosen, harm);
    }

    int Line() {
        const bool right = grid_.mode == kLayoutRow;
        const int count = right ? grid_.columns : grid_.rows;
        auto cell = [&](int i) { return right ? GridCell{i, 0} : GridCell{0, i}; };
        auto at = [&](int i) { return grid_.GetItem(cell(i).column, cell(i).row); };
        std::vector<std::optional<PairHistograms>> pairs(std::max(count - 1, 0));
        std::vector<const PairHistograms*> known;
        int reference = -1;
        for (int i = 0; i < count; i++) {
            if (i + 1 < count) {
                if (const int error = Measure(cell(i), right, pairs[i].emplace()))
                    return error;
                known.push_back(&*pairs[i]);
            }
            if (reference < 0 && at(i) && at(i)->isReference)
                reference = i;
        }
        if (reference >= 0 || known.empty())
            return FitLine(count, std::max(reference, 0), at, pairs);
        const int set = ChooseReference(known);
        return FollowHarmlessly(cell(set == 0 ? 0 : (set - 1) / 2 + 1), [&](GridCell chosen) {
            return FitLine(count, right ? chosen.column : chosen.row, at, pairs);
        });
    }

    int Tiles() {
        const int columns = grid_.columns, rows = grid_.rows;
        // Side by side first; where a picture is missing there is no pair.
        std::vector<std::vector<std::optional<PairHistograms>>> across(rows);
        std::vector<const PairHistograms*> known;
        std::vector<GridCell> knownCells;
        GridCell reference{-1, 0};
        for (int row = 0; row < rows; row++) {
            across[row].resize(std::max(columns - 1, 0));
            for (int column = 0; column < columns; column++) {
                const ImageEntry* picture = grid_.GetItem(column, row);
                if (picture && picture->isReference && reference.column < 0)
                    reference = {column, row};
                if (!picture || column + 1 >= columns || !grid_.GetItem(column + 1, row))
                    continue;
                if (const int error = Measure({column, row}, true, across[row][column].emplace()))
                    return error;
                known.push_back(&*across[row][column]);
                knownCells.push_back({column, row});
            }
        }
        auto choose = [&] {
            if (known.empty())
                return GridCell{0, 0};
            const int set = ChooseReference(known);
            return GridCell{knownCells[set / 2].column + set % 2, knownCells[set / 2].row};
        };
        const auto follow = [&](GridCell chosen) {
            std::vector<std::optional<PairHistograms>> down;
            int error = MeasureDown(chosen.column, down);
            if (!error)
                error = FitLine(
                    rows, chosen.row, [&](int i) { return grid_.GetItem(chosen.column, i); }, down);
            for (int row = 0; row < rows && !error; row++)
                error = FitLine(
                    columns, chosen.column, [&](int i) { return grid_.GetItem(i, row); }, across[row]);
            return error;
        };
        // A marked picture whose column has an empty overlap can't serve.
        const int error = reference.column >= 0 ? follow(reference) : kStitchFailed;
        return error == 0 || error == kStitchCancelled ? error : FollowHarmlessly(choose(), follow);
    }

    int MeasureDown(int column, std::vector<std::optional<PairHistograms>>& pairs) {
        pairs.assign(std::max(grid_.rows - 1, 0), std::nullopt);
        for (int row = 0; row + 1 < grid_.rows; row++)
            if (grid_.GetItem(column, row) && grid_.GetItem(column, row + 1))
                if (const int error = Measure({column, row}, false, pairs[row].emplace()))
                    return error;
        return 0;
    }

    StitchSession& session_;
    ImageGrid& grid_;
    const int level_;
    bool quiet_;
    int steps_ = 0, done_ = 0;
    std::unique_ptr<LevelPicture> held_;
    const ImageEntry* heldEntry_ = nullptr;
};

} // namespace

int EqualizeExposure(StitchSession& session, int level, bool quiet) {
    return ExposureEqualizer(session, level, quiet).Run();
}
