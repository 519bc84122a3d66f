// The pictures are arranged three times, as a grid, as a row and as a column. Keypoints tell whether pictures
// really overlap where each arrangement puts them, and must confirm the one that is taken.
#include "stitch/order/layout_chooser.h"

#include "stitch/align/keypoints.h"
#include "stitch/order/circle.h"
#include "stitch/order/orderer.h"
#include "stitch/order/overlap_witness.h"

#include <algorithm>
#include <optional>
#include <utility>

namespace {

constexpr int kFewestInCircle = 6;  // of the widest lenses
constexpr double kMostDoubt = 0.25; // of the links, when keypoints hold the pictures together elsewhere

// The host hears all of it as one run. Keypoints take most of the time.
constexpr ProgressBand kArranging{0, 10}, kLooking{10, 80}, kClosing{80, 100};
// For what is needed only now and then.
constexpr ProgressBand kDoubting{kLooking.end, kLooking.end};

class LayoutChooser {
public:
    explicit LayoutChooser(StitchSession& session)
        : session_(session), width_(session.largestWidth >> session.coarsestLevel) {}

    void Run() {
        const int count = session_.grid.count;
        ChooseKeypointLevel(session_);
        ArrangeAll();
        const int level = session_.keypointLevel;
        const Arrangement* chosen = FindConfirmed(level, kLooking, 0);
        // Narrow overlaps and fine detail have their keypoints only in larger pictures.
        if (!chosen)
            chosen = FindConfirmed(std::max(level - 1, session_.finestLevel), kDoubting, kMostDoubt);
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
    void ArrangeAll() {
        const int count = session_.grid.count;
        ImageOrderer orderer(session_);
        const auto arrange = [&](int layout, int start, int end) {
            return orderer.Run(layout, count, count, {kArranging.At(start, 100), kArranging.At(end, 100)});
        };
        // A grid needs at least two rows of two.
        const bool gridPossible = count > 3 && !IsPrime(count);
        if (gridPossible)
            grid_ = arrange(kLayoutTiles, 0, 80);
        row_ = arrange(kLayoutRow, gridPossible ? 80 : 0, gridPossible ? 90 : 50);
        column_ = arrange(kLayoutColumn, gridPossible ? 90 : 50, 100);
    }

    // The arrangement that keypoints doubt least, of several the cheapest. When they don't confirm it, the
    // one that they make themselves, with so many doubtful links at most.
    const Arrangement* FindConfirmed(int level, ProgressBand band, double mostDoubt) {
        witness_.emplace(session_, level).Look(band);
        const Arrangement* best =
            std::ranges::min({&row_, &column_, &grid_}, {}, [&](const Arrangement* one) {
                return std::pair(witness_->Judge(*one).doubt, one->meanCost);
            });
        return witness_->Judge(*best).holdsTogether ? best : ArrangeByPlaces(mostDoubt);
    }

    // At the coarsest level a picture may cost as much where it doesn't belong. Then keypoints alone say
    // where each one lies.
    const Arrangement* ArrangeByPlaces(double mostDoubt) {
        witness_->FindPlaces(kDoubting.end);
        const int count = session_.grid.count;
        Arrangement best;
        for (int columns = count; columns >= 1; --columns)
            if (count % columns == 0)
                if (Arrangement found = witness_->LineUp(columns); found.meanCost < best.meanCost)
                    best = std::move(found);
        if (best.meanCost > mostDoubt * kNoArrangement)
            return nullptr;
        Arrangement& kind = best.rows == 1 ? row_ : best.columns == 1 ? column_ : grid_;
        return &(kind = std::move(best));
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
        const OrderSlot &last = row_.slots.back(), &first = row_.slots.front();
        if (witness_->AreNeighbours(last.picture, first.picture, true))
            return true;
        // One that lies beyond the first can't close the circle.
        if ((last.rightDx < last.rightDy && last.rightDx < width_ / 4) ||
            witness_->AreNeighbours(first.picture, last.picture, true))
            return false;
        return Overlap(last, first, std::max(session_.keypointLevel - 1, session_.finestLevel));
    }

    // Whether two pictures show the same scene where the second is said to lie beside the first.
    bool Overlap(const OrderSlot& first, const OrderSlot& second, int level) {
        ImageEntry* const entries[] = {&session_.grid.entries[first.picture],
                                       &session_.grid.entries[second.picture]};
        const int scale = 1 << (session_.coarsestLevel - level);
        const int dx = first.rightDx * scale, dy = first.rightDy * scale;
        RECT whole[2];
        for (int i = 0; i < 2; ++i)
            whole[i] = {0, 0, (entries[i]->width - 1) >> level, (entries[i]->height - 1) >> level};
        const SiftContext a = FindKeypoints(*entries[0], level, Intersect(whole[0], Moved(whole[1], dx, dy)),
                                            {kClosing.start, kClosing.At(1, 2)});
        const SiftContext b =
            FindKeypoints(*entries[1], level, Intersect(whole[1], Moved(whole[0], -dx, -dy)),
                          {kClosing.At(1, 2), kClosing.end});
        return !SiftMatchContexts(a, b).empty();
    }

    SiftContext FindKeypoints(ImageEntry& entry, int level, const RECT& region, ProgressBand band) {
        LevelPicture picture(session_, entry, level);
        SiftContext found(*picture, region);
        found.Detect(band.start, band.end, ReportProgress);
        return found;
    }

    StitchSession& session_;
    int width_; // of the largest pictures at the coarsest level
    Arrangement grid_, row_, column_;
    std::optional<OverlapWitness> witness_;
    int surplus_ = 0; // pictures at the end of a circle
};

} // namespace

void ChooseAutoStyleLayout(StitchSession& session) {
    EndingProgress([&] { LayoutChooser(session).Run(); });
}
