// Private: which keypoints of two pictures look alike, wherever they lie.
#pragma once

#include "stitch/align/keypoints.h"

struct Lookalike {
    const SiftKeypoint *a, *b;
};

// For each keypoint of B the nearest one of A, when it is clearly nearer than the second, in B's order; and
// the same with A and B exchanged, which costs hardly more.
struct Lookalikes {
    std::vector<Lookalike> ofB, ofA;
};
Lookalikes FindLookalikes(const SiftContext& a, const SiftContext& b);

// What SiftMatchContexts gives, from the lookalikes of B; or not a sample but all, whose number tells how
// much the pictures share.
std::vector<KeypointPair> AgreeingPairs(const std::vector<Lookalike>& lookalikes, const PlaceTest& mayLie,
                                        bool wantsAll = false);
