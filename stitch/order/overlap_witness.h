// Private: asks keypoints whether pictures really overlap where an arrangement puts them. The cost of an
// arrangement can't tell: any bare wall fits any other.
#pragma once

#include "stitch/align/lookalikes.h"
#include "stitch/order/orderer.h"

#include <map>
#include <memory>
#include <optional>
#include <tuple>
#include <utility>
#include <vector>

// The level at which keypoints are looked for: the first at which the smallest picture is small enough.
int ChooseKeypointLevel(StitchSession& session);

class OverlapWitness {
public:
    OverlapWitness(StitchSession& session, int level) : session_(session), level_(level) {}

    // Finds the keypoints of every picture.
    void Look(ProgressBand band);

    // Whether the second picture lies to the right of the first one, or below it, and shares a part with it.
    // Pictures are named by their index in the list.
    bool AreNeighbours(int first, int second, bool toRight);

    // By how many widths the second picture lies to the right of the first one, when they share a part.
    std::optional<double> ShiftTo(int first, int second);

    struct Verdict {
        double doubt;       // which part of the links keypoints don't confirm
        bool holdsTogether; // by those that they confirm
    };
    Verdict Judge(const Arrangement& arrangement);

    // Finds where keypoints put each picture.
    void FindPlaces(int percent);
    // The pictures as they lie there, in lines of so many; nothing when keypoints don't join them all. Its
    // cost says how many links lack confirmation.
    Arrangement LineUp(int columns);

private:
    // Where the second picture may lie, seen from the first one.
    enum Side { kToRight, kBelow, kAnywhere };
    struct Step {
        size_t witnesses = 0; // none: they share nothing
        PlanePoint shift;     // in widths and heights
    };
    const Step& StepTo(int first, int second, Side side);
    Step StepBetween(int first, int second);
    // The keypoints of the second picture that are found again in the first one.
    const std::vector<Lookalike>& LookalikesOf(int first, int second);

    StitchSession& session_;
    const int level_;
    std::vector<std::shared_ptr<SiftContext>> pictures_;
    std::map<std::pair<int, int>, std::vector<Lookalike>> lookalikes_;
    std::map<std::tuple<int, int, Side>, Step> steps_;
    std::vector<PlanePoint> places_; // in widths and heights
};
