#include "stitch/exposure/exposure.h"

#include "platform/parallel.h"
#include "stitch/exposure/exposure_curve.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <optional>
#include <tuple>
#include <utility>

namespace {

constexpr int kChannels = 3;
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
    colours = {};
    for (int y = rect.top; y < rect.bottom; y++) {
        const uint8_t* pixel = picture.Row(y) + 3 * rect.left;
        for (int x = rect.left; x < rect.right; x++, pixel += 3)
            for (int c = 0; c < kChannels; c++)
                colours[c][pixel[c]]++;
    }
}

RECT Reduced(const RECT& r, int level, const CImage& picture) {
    const int scale = 1 << level;
    return Intersect({r.left / scale, r.top / scale, r.right / scale, r.bottom / scale},
                     {0, 0, picture.Width(), picture.Height()});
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
        if (reference < 0 && !known.empty()) {
            const int set = ChooseReference(known);
            reference = set == 0 ? 0 : (set - 1) / 2 + 1;
        }
        return FitLine(count, std::max(reference, 0), at, pairs);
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
        const bool marked = reference.column >= 0;
        if (!marked)
            reference = choose();

        std::vector<std::optional<PairHistograms>> down;
        int error = MeasureDown(reference.column, down);
        if (error && marked) {
            reference = choose();
            error = MeasureDown(reference.column, down);
        }
        if (error)
            return error;

        error = FitLine(
            rows, reference.row, [&](int i) { return grid_.GetItem(reference.column, i); }, down);
        for (int row = 0; row < rows && !error; row++)
            error = FitLine(
                columns, reference.column, [&](int i) { return grid_.GetItem(i, row); }, across[row]);
        return error;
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
    const bool quiet_;
    int steps_ = 0, done_ = 0;
    std::unique_ptr<LevelPicture> held_;
    const ImageEntry* heldEntry_ = nullptr;
};

} // namespace

int EqualizeExposure(StitchSession& session, int level, bool quiet) {
    return ExposureEqualizer(session, level, quiet).Run();
}
