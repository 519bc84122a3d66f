// The pictures are arranged three times, as a grid, as a row and as a column. Where two arrangements are
// about equally good, keypoints tell whether pictures really overlap where one of them puts them. In the end
// keypoints must confirm the one that is taken.
#include "stitch/order/layout_chooser.h"

#include "stitch/align/keypoints.h"
#include "stitch/order/circle.h"
#include "stitch/order/orderer.h"
#include "stitch/order/overlap_witness.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <tuple>

namespace {

constexpr double kClose = 0.21;     // of the better cost
constexpr double kSameShift = 0.05; // of a picture's width
constexpr int kFewestInCircle = 6;  // of the widest lenses
constexpr double kMostDoubt = 0.25; // of the links, when keypoints hold the pictures together elsewhere

// The host hears all of it as one run. Keypoints take most of the time.
constexpr ProgressBand kArranging{0, 10}, kLooking{10, 80}, kClosing{80, 100};
// For what is needed only now and then.
constexpr ProgressBand kDoubting{kLooking.end, kLooking.end};

struct Offset {
    int dx, dy;
};

class LayoutChooser {
public:
    explicit LayoutChooser(StitchSession& session)
        : session_(session), width_(session.largestWidth >> session.coarsestLevel),
          height_(session.largestHeight >> session.coarsestLevel) {}

    void Run(int maximumColumns, int maximumRows) {
        const int count = session_.grid.count;
        maximum_ = {maximumColumns, maximumRows};
        ChooseKeypointLevel(session_);
        ArrangeAll(nullptr);
        const Arrangement* chosen = FindConfirmed(session_.keypointLevel, kLooking);
        // Narrow overlaps and fine detail have their keypoints only in larger pictures.
        if (!chosen && session_.keypointLevel > session_.finestLevel)
            chosen = FindConfirmed(session_.keypointLevel - 1, kDoubting);
        if (!chosen)
            chosen = ArrangeByPlaces(*witness_);
        if (!chosen)
            throw CodedError(kStitchNoArrangement);

        int layout = chosen == &grid_ ? kLayoutTiles : chosen == &row_ ? kLayoutRow : kLayoutColumn;
        if (layout == kLayoutRow && count >= kFewestInCircle && !session_.IsPlanar() && CloseRow())
            layout = kLayoutRing;
        session_.grid.mode = layout;
        if (!session_.IsPlanar())
            session_.projection = layout == kLayoutTiles ? kProjectionSphere : kProjectionCylinder;
        ApplyArrangement(session_, *chosen, {kClosing.end, kClosing.end});
        for (int i = 0; i < surplus_; ++i)
            session_.grid.Drop(session_.grid.count - 1);
    }

private:
    void ArrangeAll(const ImageOrderer::Witness& witness) {
        const int count = session_.grid.count;
        ImageOrderer orderer(session_, witness);
        auto arrange = [&](int layout, ProgressBand share) {
            const ProgressBand band{kArranging.At(share.start, 100), kArranging.At(share.end, 100)};
            return orderer.Run(layout, maximum_.cx, maximum_.cy, witness ? kDoubting : band);
        };
        // A grid needs at least two rows of two.
        const bool gridPossible = count > 3 && !IsPrime(count);
        if (gridPossible)
            grid_ = arrange(kLayoutTiles, {0, 80});
        row_ = arrange(kLayoutRow, gridPossible ? ProgressBand{80, 90} : ProgressBand{0, 50});
        column_ = arrange(kLayoutColumn, gridPossible ? ProgressBand{90, 100} : ProgressBand{50, 100});
    }

    // When none of the arrangements is confirmed, they are made again of confirmed links alone.
    const Arrangement* FindConfirmed(int level, ProgressBand band) {
        OverlapWitness& witness = witness_.emplace(session_, level);
        witness.Look(band);
        if (const Arrangement* chosen = ChooseConfirmed(witness))
            return chosen;
        ArrangeAll([&](int first, int second, bool toRight) {
            return witness.AreNeighbours(first, second, toRight);
        });
        return ChooseConfirmed(witness);
    }

    // The arrangement that keypoints doubt least, if they confirm it: of several the favourite, else the
    // cheapest.
    const Arrangement* ChooseConfirmed(OverlapWitness& witness) {
        const Arrangement* favourite = Choose();
        std::vector<Arrangement*> all{&grid_, &row_, &column_};
        std::ranges::stable_sort(all, {}, [&](const Arrangement* one) {
            return std::tuple(witness.Doubt(*one), one != favourite, one->meanCost);
        });
        return witness.Confirms(*all[0]) ? all[0] : nullptr;
    }

    // At the coarsest level a picture may cost as much where it doesn't belong. In the end keypoints alone
    // say where each one lies.
    const Arrangement* ArrangeByPlaces(OverlapWitness& witness) {
        witness.FindPlaces(kDoubting.end);
        const int count = session_.grid.count;
        Arrangement best;
        for (int columns = count; columns >= 1; --columns)
            if (count % columns == 0 && columns <= maximum_.cx && count / columns <= maximum_.cy)
                if (Arrangement found = witness.LineUp(columns); found.meanCost < best.meanCost)
                    best = std::move(found);
        if (best.meanCost > kMostDoubt * kNoArrangement)
            return nullptr;
        Arrangement& kind = best.rows == 1 ? row_ : best.columns == 1 ? column_ : grid_;
        return &(kind = std::move(best));
    }

    // The cheapest arrangement, unless the second is close and the keypoints speak for it.
    const Arrangement* Choose() {
        const double row = row_.meanCost, column = column_.meanCost, grid = grid_.meanCost;
        const Arrangement *best, *second;
        if (row < column && row < grid) {
            best = &row_;
            second = column < grid ? &column_ : &grid_;
        } else if (column < row && column < grid) {
            best = &column_;
            second = row < grid ? &row_ : &grid_;
        } else {
            best = &grid_;
            second = row < column ? &row_ : &column_;
        }
        if (!second->Found() || (second->meanCost - best->meanCost) / best->meanCost >= kClose)
            return best;

        // One of the two is a line; the keypoints confirm the other or leave it at that line.
        const bool withRow = best == &row_ || second == &row_, withGrid = best == &grid_ || second == &grid_;
        if (withGrid)
            return GridPairOverlaps(!withRow) ? &grid_ : withRow ? &row_ : &column_;
        return NoRowPairLooksVertical() ? &row_ : &column_;
    }

    // Whether a neighbour lies where one below would lie, or one beside.
    bool LooksVertical(const Offset& o) const {
        return o.dy >= height_ / 4 || (o.dx <= o.dy && std::abs(o.dx) >= width_ / 10);
    }
    bool LooksHorizontal(const Offset& o) const {
        return o.dx >= width_ / 4 || (o.dy <= o.dx && std::abs(o.dy) >= height_ / 10);
    }

    bool NoRowPairLooksVertical() {
        for (size_t i = 0; i + 1 < row_.slots.size(); ++i) {
            const OrderSlot& slot = row_.slots[i];
            const Offset offset{slot.rightDx, slot.rightDy};
            if (LooksVertical(offset) && Overlap(slot, row_.slots[i + 1], offset, session_.keypointLevel))
                return false;
        }
        return row_.Found();
    }

    // Whether the grid is right about pictures side by side, or about those one above the other.
    bool GridPairOverlaps(bool sideBySide) {
        if (!grid_.Found())
            return false;
        const int columns = grid_.columns, rows = grid_.rows;
        const int lines = sideBySide ? rows : columns, pairs = (sideBySide ? columns : rows) - 1;
        for (int line = 0; line < lines; ++line) {
            for (int i = 0; i < pairs; ++i) {
                const int at = sideBySide ? line * columns + i : i * columns + line;
                const OrderSlot &slot = grid_.slots[at], &next = grid_.slots[at + (sideBySide ? 1 : columns)];
                const Offset offset =
                    sideBySide ? Offset{slot.rightDx, slot.rightDy} : Offset{slot.lowerDx, slot.lowerDy};
                if ((sideBySide ? LooksHorizontal(offset) : LooksVertical(offset)) &&
                    Overlap(slot, next, offset, session_.keypointLevel))
                    return true;
            }
        }
        return false;
    }

    // Whether the row leads all the way round. It may go on beyond its first picture, or have found its way
    // to and fro between pictures of the same part.
    bool CloseRow() {
        std::vector<int> pictures;
        for (const OrderSlot& slot : row_.slots)
            pictures.push_back(slot.picture);
        Circle circle(*witness_, std::move(pictures));
        if (!circle.IsClosed()) {
            if (!ClosingPairOverlaps())
                return false;
            circle.Close();
        }
        if (!circle.IsInOrder())
            circle.Sort();
        surplus_ = circle.PutSurplusLast();
        for (size_t i = 0; i < row_.slots.size(); ++i)
            row_.slots[i].picture = circle.Pictures()[i];
        return true;
    }

    bool ClosingPairOverlaps() {
        const OrderSlot& last = row_.slots.back();
        // A last picture that repeats the first closes the circle; one that lies beyond the first can't.
        if (const int first = row_.slots.front().picture; witness_->AreNeighbours(first, last.picture, true))
            return witness_->AreNeighbours(last.picture, first, true);
        const Offset offset{last.rightDx, last.rightDy};
        if (offset.dx < offset.dy && offset.dx < width_ / 4)
            return false;
        // When the keypoints of the whole pictures put it there too, nobody needs to look closer.
        if (const std::optional<double> shift = witness_->ShiftTo(last.picture, row_.slots.front().picture);
            shift && std::abs(*shift - double(offset.dx) / width_) < kSameShift)
            return true;
        const bool coarse = row_.slots.size() > 20 && double(offset.dx) / width_ < 0.4;
        const int level = std::max(session_.keypointLevel - (coarse ? 0 : 1), session_.finestLevel);
        return Overlap(last, row_.slots.front(), offset, level, kClosing);
    }

    // Whether two pictures show the same scene where the second lies at the offset from the first.
    bool Overlap(const OrderSlot& first, const OrderSlot& second, const Offset& offset, int level,
                 ProgressBand band = kDoubting) {
        ImageEntry* const entries[] = {&session_.grid.entries[first.picture],
                                       &session_.grid.entries[second.picture]};
        const int scale = 1 << (session_.coarsestLevel - level);
        const int dx = offset.dx * scale, dy = offset.dy * scale;
        RECT whole[2];
        for (int i = 0; i < 2; ++i)
            whole[i] = {0, 0, (entries[i]->width - 1) >> level, (entries[i]->height - 1) >> level};
        const SiftContext a = FindKeypoints(*entries[0], level, Intersect(whole[0], Moved(whole[1], dx, dy)),
                                            {band.start, band.At(1, 2)});
        const SiftContext b = FindKeypoints(
            *entries[1], level, Intersect(whole[1], Moved(whole[0], -dx, -dy)), {band.At(1, 2), band.end});
        return !SiftMatchContexts(a, b).empty();
    }

    SiftContext FindKeypoints(ImageEntry& entry, int level, const RECT& region, ProgressBand band) {
        LevelPicture picture(session_, entry, level);
        SiftContext found({WidthOf(region), HeightOf(region), picture->Stride(),
                           picture->Row(region.top) + 3 * region.left});
        found.Detect(band.start, band.end, ReportProgress);
        return found;
    }

    StitchSession& session_;
    int width_, height_; // of the largest pictures at the coarsest level
    SIZE maximum_{};     // columns and rows of a grid
    Arrangement grid_, row_, column_;
    std::optional<OverlapWitness> witness_;
    int surplus_ = 0; // pictures at the end of a circle
};

} // namespace

void ChooseAutoStyleLayout(StitchSession& session, int maximumColumns, int maximumRows) {
    EndingProgress([&] { LayoutChooser(session).Run(maximumColumns, maximumRows); });
}
