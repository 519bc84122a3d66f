/*
 * Finds one brightness offset per picture so that neighbours agree, and the level to show in place
 * of burnt-out white. Measure compares a pair where it overlaps, stores the step in the link of
 * the left or upper picture and collects in whites_ what one shows where the other is white. Loop
 * or Grid turns the steps into offsets whose mean is about zero. LevelWhites comes last, as it
 * needs both whites_ and the final offsets. ShiftByBrightness stands apart: it spreads an offset
 * over a table indexed by the channel sum.
 */
#include "stitch/exposure/brightness.h"

#include "stitch/exposure/exposure_curve.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace {

// Sums of the three channels outside this range are black or burnt out.
constexpr int kDarkest = 46, kBrightest = 719;
// Lies above kBrightest, so a pixel that counts as white never enters the averages in Measure.
constexpr int kWhite = 3 * 250;
constexpr double kShadow = 60; // up to this level more light changes a pixel in proportion

int PixelSum(const uint8_t* pixel) {
    return pixel[0] + pixel[1] + pixel[2];
}

class BrightnessLeveler {
public:
    explicit BrightnessLeveler(StitchSession& session) : session_(session), grid_(session.grid) {}

    // Around a ring the mismatch that is left over is shared out evenly.
    void Loop() {
        const int count = grid_.columns;
        std::vector<int> offsets(count);
        int before = 0, total = 0;
        for (int i = 0; i < count; i++) {
            Measure({i, 0}, true);
            const ImageEntry* picture = grid_.GetItem(i, 0);
            const int step = picture ? picture->right.brightnessStep : 0;
            before = step;
            total += step;
        }
        // With a pair that shares no light the ring is open, so there is no mismatch to share out.
        // The piece starts behind that pair, so that none is cut in two where the count ends.
        for (int i = 0; i < count; i++)
            if (const ImageEntry* picture = grid_.GetItem(i, 0); picture && !picture->right.sharesLight)
                return Pieces(i + 1);
        // Each offset undoes the steps before it and takes back an equal share of their total.
        // Steps of 10, 0, -2 and 0 add up to 8: the offsets become 0, -8, -6 and -2, then 4, -4,
        // -2 and 2 without their mean, which leaves a mismatch of 2 at every seam, the closing one
        // included.
        for (int i = 0; i < count; i++) {
            offsets[i] = -before + i * total / count;
            if (const ImageEntry* picture = grid_.GetItem(i, 0))
                before += picture->right.brightnessStep;
        }
        const int mean = count ? std::accumulate(offsets.begin(), offsets.end(), 0) / count : 0;
        for (int i = 0; i < count; i++)
            if (ImageEntry* picture = grid_.GetItem(i, 0))
                picture->brightnessOffset = offsets[i] - mean;
    }

    void Grid() {
        cells_ = grid_.VisitOrder();
        for (const GridCell& cell : cells_)
            grid_.GetItem(cell.column, cell.row)->brightnessOffset = 0;
        // Looking only to the right and down measures each pair once. Listed searches cells_,
        // which must be filled by now.
        for (const GridCell& cell : cells_) {
            if (Listed(cell.column + 1, cell.row))
                Measure(cell, true);
            if (Listed(cell.column, cell.row + 1))
                Measure(cell, false);
        }
        for (int pass = 0; pass < 50; pass++)
            Relax();
    }

    // A burnt-out sky gets the level that other pictures mostly show in the same place; it stays white where
    // they show it white, or don't show it.
    void LevelWhites() {
        for (const GridCell& cell : grid_.VisitOrder()) {
            ImageEntry& picture = *grid_.GetItem(cell.column, cell.row);
            for (int c = 0; c < 3; c++) {
                Histogram levels{};
                for (const White& white : whites_)
                    if (white.picture == &picture) {
                        levels[255] += white.shared;
                        for (int v = 0; v < 256; v++)
                            levels[std::clamp(v + white.other->brightnessOffset, 0, 255)] +=
                                white.levels[c][v];
                    }
                // The median, counted down from white. Of 100 pixels with 30 white and 70 at 190,
                // left starts at 50, drops to 20 at 255 and passes zero at 190. If half are white,
                // or nothing was collected, it stops at 255 at once.
                int level = 255;
                for (int left = std::accumulate(levels.begin(), levels.end(), 0) / 2; level > 0; level--)
                    if ((left -= levels[level]) <= 0)
                        break;
                picture.white[c] = static_cast<uint8_t>(level);
            }
        }
    }

private:
    // What another picture shows where this one is burnt out.
    struct White {
        const ImageEntry *picture, *other;
        int32_t shared = 0; // pixels that are white there too
        Histogram levels[3] = {};

        void Add(const uint8_t* pixel) {
            if (PixelSum(pixel) >= kWhite) {
                shared++;
                return;
            }
            for (int c = 0; c < 3; c++)
                levels[c][pixel[c]]++;
        }
    };

    // A ring with pairs that take no part falls into pieces; one begins with the picture `first`.
    void Pieces(int first) {
        const int count = grid_.columns;
        // An open chain can be matched exactly: steps of 10 and 4 give 0, -10 and -14, and 8, -2
        // and -6 once the mean of -8 is taken off.
        for (int done = 0; done < count;) {
            std::vector<ImageEntry*> piece;
            int offset = 0, total = 0;
            do {
                piece.push_back(grid_.GetItem((first + done++) % count, 0));
                piece.back()->brightnessOffset = offset;
                total += offset;
                offset -= piece.back()->right.brightnessStep;
            } while (done < count && piece.back()->right.sharesLight);
            for (ImageEntry* picture : piece)
                picture->brightnessOffset -= total / static_cast<int>(piece.size());
        }
    }

    ImageEntry* Listed(int column, int row) {
        const bool listed = std::any_of(cells_.begin(), cells_.end(), [&](const GridCell& cell) {
            return cell.column == column && cell.row == row;
        });
        return listed ? grid_.GetItem(column, row) : nullptr;
    }

    // Moves each picture by half its mean excess over its neighbours; later cells already see the
    // new values. If the right one of two is brighter by 12, the left goes to 6 and the right to
    // -3, and taking off the mean of 1 leaves 5 and -4. Whole-number division stops the changes
    // once the excess is small.
    void Relax() {
        int total = 0;
        for (const auto [column, row] : cells_) {
            ImageEntry& picture = *grid_.GetItem(column, row);
            int sum = 0, count = 0;
            auto compare = [&](const ImageEntry* neighbour, const NeighbourLink& link, int sign) {
                if (!neighbour || !link.sharesLight)
                    return;
                sum += picture.brightnessOffset - neighbour->brightnessOffset + sign * link.brightnessStep;
                count++;
            };
            // A link belongs to the left or upper picture, hence the opposite signs. Without a
            // neighbour the picture's own link only fills the reference; compare returns before
            // reading it.
            const ImageEntry *left = Listed(column - 1, row), *above = Listed(column, row - 1);
            compare(left, left ? left->right : picture.right, 1);
            compare(Listed(column + 1, row), picture.right, -1);
            compare(above, above ? above->lower : picture.lower, 1);
            compare(Listed(column, row + 1), picture.lower, -1);
            if (count)
                picture.brightnessOffset += sum / (-2 * count);
            total += picture.brightnessOffset;
        }
        const int mean = cells_.empty() ? 0 : total / static_cast<int>(cells_.size());
        for (const auto [column, row] : cells_)
            grid_.GetItem(column, row)->brightnessOffset -= mean;
    }

    // How much brighter the neighbour is where both show the same, at the coarsest level.
    void Measure(GridCell cell, bool toRight) {
        ImageEntry* a = grid_.GetItem(cell.column, cell.row);
        ImageEntry* b = grid_.Neighbour(cell.column, cell.row, toRight);
        if (!a)
            return;
        NeighbourLink& link = a->Link(toRight);
        // Each early return below thus leaves the pair counted as equally bright.
        link.brightnessStep = 0;
        if (!b || link.points.count == 0 || !link.sharesLight)
            return;
        const int level = session_.coarsestLevel;
        LevelPicture pictureA(session_, *a, level), pictureB(session_, *b, level);
        if (pictureA.Error() || pictureB.Error())
            return;

        int64_t sumX = 0, sumY = 0;
        for (const LinkPoint& point : link.points) {
            sumX += point.x - point.neighbourX;
            sumY += point.y - point.neighbourY;
        }
        // The mean shift between matching points, scaled from the finest level to the coarsest.
        // With levels 1 and 4, two points that are 800 apart give 1600 * 2 / 16 / 2 = 100.
        // Dividing last keeps the rounding small.
        const int64_t fine = int64_t{1} << session_.finestLevel, coarse = int64_t{1} << level;
        const int dx = static_cast<int>(sumX * fine / coarse / link.points.count);
        const int dy = static_cast<int>(sumY * fine / coarse / link.points.count);
        const RECT overlap = Intersect({0, 0, pictureA->Width(), pictureA->Height()},
                                       Moved({0, 0, pictureB->Width(), pictureB->Height()}, dx, dy));
        if (IsEmpty(overlap))
            return;

        int64_t count = 0, sumA = 0, sumB = 0;
        White whiteA{a, b}, whiteB{b, a};
        for (int y = overlap.top; y < overlap.bottom; y++)
            for (int x = overlap.left; x < overlap.right; x++) {
                const uint8_t *pixelA = pictureA->Row(y) + 3 * x,
                              *pixelB = pictureB->Row(y - dy) + 3 * (x - dx);
                const int u = PixelSum(pixelA), v = PixelSum(pixelB);
                // Has to come before the test below, which drops every white pixel.
                if (u >= kWhite)
                    whiteA.Add(pixelB);
                if (v >= kWhite)
                    whiteB.Add(pixelA);
                if (std::min(u, v) < kDarkest || std::max(u, v) > kBrightest ||
                    link.movedHere.Has(x, y, level) || link.movedThere.Has(x - dx, y - dy, level))
                    continue;
                count++;
                sumA += u;
                sumB += v;
            }
        whites_.push_back(whiteA);
        whites_.push_back(whiteB);
        // Less than a tenth of the overlap is too little to judge by. The check for zero is still
        // needed: for an overlap under 10 pixels the tenth rounds down to 0, and the division
        // would fail.
        if (count > 0 && count >= int64_t{WidthOf(overlap)} * HeightOf(overlap) / 10)
            link.brightnessStep = static_cast<int>(sumB / (3 * count) - sumA / (3 * count));
    }

    StitchSession& session_;
    ImageGrid& grid_;
    std::vector<GridCell> cells_;
    std::vector<White> whites_;
};

} // namespace

void LevelBrightness(StitchSession& session) {
    BrightnessLeveler leveler(session);
    const bool isRing = session.grid.mode == kLayoutRing;
    isRing ? leveler.Loop() : leveler.Grid();
    if (isRing || session.IsPlanar())
        leveler.LevelWhites();
}

BrightnessShift ShiftByBrightness(int offset) {
    // Over how many levels it fades. Darkening takes back what brightening does to shadows.
    const double atWhite = offset > 0 ? 2 * offset : 0, atBlack = kShadow + std::max(-offset, 0);
    BrightnessShift shift;
    for (int sum = 0; sum < int(shift.size()); sum++) {
        const double level = sum / 3.0;
        // For an offset of 20, level 30 gets 30 / 60 of it and level 235 gets 20 / 40, so both
        // rise by 10, while level 130 gets all 20. Towards white the rise shrinks by half a level
        // per level, so the order of levels is kept. When darkening, atWhite is 0 and must not be
        // divided by.
        const double share = std::min({1.0, level / atBlack, atWhite > 0 ? (255 - level) / atWhite : 1.0});
        shift[sum] = static_cast<int>(std::lround(offset * share));
    }
    return shift;
}
