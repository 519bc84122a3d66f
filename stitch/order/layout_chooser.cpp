// Keypoints say where each picture lies. The pictures are lined up there in every number of columns that is
// possible, and keypoints must confirm the arrangement that is taken.
#include "stitch/order/layout_chooser.h"

#include "stitch/order/circle.h"
#include "stitch/order/overlap_witness.h"

#include <algorithm>
#include <optional>
#include <tuple>
#include <utility>

namespace {

// The one that keypoints doubt least, of all with one of these numbers of columns. The present order is
// tried first.
Arrangement Arrange(StitchSession& session, const std::vector<int>& widths,
                    std::optional<OverlapWitness>& witness) {
    ReportProgress(0);
    Arrangement best;
    const auto consider = [&](Arrangement one) {
        if (best.pictures.empty() || std::tuple(one.Doubt(), one.backward, one.isSteep) <
                                         std::tuple(best.Doubt(), best.backward, best.isSteep))
            best = std::move(one);
    };
    const std::vector<int> present = AllPictures(session);
    const int level = ChooseKeypointLevel(session);
    // Narrow overlaps and fine detail have their keypoints only in larger pictures.
    for (int finer = level; finer >= std::max(level - 1, session.finestLevel); --finer) {
        const int start = finer == level ? 0 : 50; // percent
        witness.emplace(session, finer).Look(present, {start, start + 25});
        consider(witness->Judge({present, widths[0]}));
        // A grid may hold together although two of its pictures are exchanged, and a row taken in small steps
        // from right to left. A column taken in such steps may pass for a row.
        if (best.holdsTogether && best.elsewhere == 0 && best.backward == 0 && !best.isSteep)
            break;
        witness->FindPlaces({start + 25, start + 50});
        for (const int columns : widths)
            consider(witness->LineUp(columns));
        if (best.holdsTogether)
            break;
    }
    ReportProgress(100);
    return best;
}

// All numbers of columns that so many pictures can have: first a row, then a column, then grids.
std::vector<int> PossibleWidths(int count) {
    std::vector<int> widths{count, 1};
    for (int columns = count - 1; columns > 1; --columns)
        if (count % columns == 0)
            widths.push_back(columns);
    return widths;
}

// Whether a picture lies on the other one, or up to so many times as far beside it.
bool IsRepeated(OverlapWitness& witness, int picture, int other, double times) {
    const auto [witnesses, shift] = witness.StepBetween(other, picture);
    return witnesses > 0 && IsSamePlace(shift.x / times, shift.y / times, 1, 1);
}

// A view that was taken twice has no place in a grid. Here the one that repeats most others gives way, since
// these may lead on to all its sides, and of equals the last.
std::vector<int> WithoutMiddleViews(OverlapWitness& witness, const std::vector<int>& pictures, double times) {
    std::vector<int> kept = pictures;
    const auto repeated = [&](int picture) {
        return std::ranges::count_if(
            kept, [&](int other) { return other != picture && IsRepeated(witness, picture, other, times); });
    };
    while (true) {
        const auto most = std::ranges::max_element(kept.rbegin(), kept.rend(), {}, repeated);
        if (repeated(*most) == 0)
            return kept;
        kept.erase(std::next(most).base());
    }
}

// Here each one that repeats an earlier one.
std::vector<int> WithoutLaterViews(OverlapWitness& witness, const std::vector<int>& pictures, double times) {
    std::vector<int> kept;
    for (const int picture : pictures)
        if (std::ranges::none_of(kept, [&](int other) { return IsRepeated(witness, picture, other, times); }))
            kept.push_back(picture);
    return kept;
}

// For pictures that would be refused: the looser rules would lead astray where several arrangements compete.
std::optional<Arrangement> LookAgain(StitchSession& session, OverlapWitness& witness) {
    const std::vector<int> all = AllPictures(session);
    // Of views that lie about, each may leave some that fit nowhere. The first mostly keeps more of them.
    for (const auto without : {WithoutMiddleViews, WithoutLaterViews}) {
        const std::vector<int> once = without(witness, all, 1), fewer = without(witness, all, 2);
        // What leaves out least comes first; but loosely, a grid with a view taken twice may pass for a row.
        for (const auto& [isLoose, pictures] : {std::pair(false, all),
                                                {false, once},
                                                {true, all},
                                                {true, once},
                                                {false, fewer},
                                                {true, fewer}}) {
            std::vector<int> widths = PossibleWidths(int(pictures.size()));
            // The row comes last: it could also run up and down between the two rows of a grid.
            std::ranges::rotate(widths, widths.begin() + 1);
            // A single picture is left over where the others lead on to all sides.
            for (const int columns : widths)
                if (Arrangement one = witness.LineUp(pictures, columns, isLoose);
                    one.holdsTogether && one.elsewhere == 0 && one.confirmed > 0)
                    return one;
        }
    }
    return std::nullopt;
}

// Pictures that the arrangement leaves out come last.
void Apply(StitchSession& session, const Arrangement& arrangement) {
    ImageGrid& grid = session.grid;
    std::vector<int> target(grid.count, -1);
    int place = 0;
    for (const int picture : arrangement.pictures)
        target[picture] = place++;
    for (int& leftOut : target)
        if (leftOut < 0)
            leftOut = place++;
    grid.Reshape(arrangement.columns, int(arrangement.pictures.size()) / arrangement.columns);
    for (int i = 0; i < grid.count; ++i)
        while (target[i] != i) {
            SwapEntries(grid.entries[i], grid.entries[target[i]]);
            std::swap(target[i], target[target[i]]);
        }
}

// Whether a row leads all the way round. It may go on beyond its first picture: gives how many of its last
// ones are superfluous then.
std::optional<int> CloseRow(StitchSession& session, OverlapWitness& witness, std::vector<int>& row) {
    Circle circle(witness, row);
    if (!circle.IsClosed()) {
        if (!circle.Close())
            return std::nullopt;
        OverlapWitness closer(session, std::max(ChooseKeypointLevel(session) - 1, session.finestLevel));
        closer.Look({row.back(), row.front()}, {100, 100});
        if (!closer.AreNeighbours(row.back(), row.front(), true))
            return std::nullopt;
    }
    const int surplus = circle.PutSurplusLast();
    row = circle.Pictures();
    return surplus;
}

} // namespace

void OrderPictures(StitchSession& session, const std::vector<int>& widths) {
    std::optional<OverlapWitness> witness;
    Apply(session, Arrange(session, widths, witness));
}

void ChooseAutoStyleLayout(StitchSession& session) {
    EndingProgress([&] {
        std::optional<OverlapWitness> witness;
        Arrangement chosen = Arrange(session, PossibleWidths(session.grid.count), witness);
        // Of some pairs keypoints know nothing, such as those of a bare wall. One gap is named afterwards:
        // there a picture is missing, or one doesn't belong to the others. The lines of a grid that lacks a
        // picture have one too, as the files follow each other, but don't lie side by side.
        if (!chosen.holdsTogether)
            chosen = witness->LineUp(chosen.columns);
        const bool hasOneGap = chosen.confirmed > 0 && chosen.links - chosen.confirmed == 1;
        if (chosen.elsewhere > 0 || !(chosen.holdsTogether || hasOneGap)) {
            const std::optional<Arrangement> second = LookAgain(session, *witness);
            if (!second)
                throw CodedError(kStitchNoArrangement);
            chosen = *second;
        }
        const int count = int(chosen.pictures.size());
        std::optional<int> surplus;
        if (chosen.columns == count && !session.IsPlanar())
            surplus = CloseRow(session, *witness, chosen.pictures);
        session.grid.mode = surplus                   ? kLayoutRing
                            : chosen.columns == count ? kLayoutRow
                            : chosen.columns == 1     ? kLayoutColumn
                                                      : kLayoutTiles;
        if (!session.IsPlanar())
            session.projection = session.grid.mode == kLayoutTiles ? kProjectionSphere : kProjectionCylinder;
        Apply(session, chosen);
        while (session.grid.count > count - surplus.value_or(0))
            session.grid.Drop(session.grid.count - 1);
    });
}
