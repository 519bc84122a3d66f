// Private: finds the order in which pictures overlap: a row, a column, a ring, or a grid of columns and rows.
#pragma once

#include "stitch/session/session.h"

#include <vector>

constexpr double kNoArrangement = 2050; // the mean cost when nothing fits

// A link must cost less than this; one that is not known counts as much.
constexpr double LinkThreshold(int layout) {
    return layout == kLayoutTiles ? 2050 : 1650;
}

// 1 counts as one: the question is whether pictures fill a grid.
bool IsPrime(int n);

// One place of an arrangement. Offsets are in pixels of the coarsest level.
struct OrderSlot {
    int picture = 0;                // its index in the list as it stands
    int rightDx = 0, rightDy = 0;   // where the next picture lies relative to it; after the last of a row or
                                    // ring comes the first
    int lowerDx = 0, lowerDy = 0;   // where the picture below lies (tiles)
    double cost = 0, lowerCost = 0; // of these two links
};

struct Arrangement {
    std::vector<OrderSlot> slots; // in grid order; empty when nothing fits
    int columns = 0, rows = 0;    // a grid is chosen even then
    double meanCost = kNoArrangement;

    bool Found() const { return !slots.empty(); }
};

// Compares every picture with every other at the coarsest level, once. A run as tiles serves the runs as a
// row and as a column after it.
class ImageOrderer {
public:
    explicit ImageOrderer(StitchSession& session) : session_(session) {}

    // Finding nothing is no error.
    Arrangement Run(int layout, int maximumColumns, int maximumRows, ProgressBand band);

private:
    // A neighbour that is possible, and where it lies.
    struct Candidate {
        int picture, dx, dy;
        double cost;
    };
    struct CandidateList {
        std::vector<Candidate> all; // the kept ones first, the best at the front
        int kept = 0;
        const Candidate* Find(int picture) const;
    };
    struct Window;
    struct Search;
    struct LineSearch;
    struct GridSearch;

    void EvaluateAll(int layout, ProgressBand band);
    void TrimLists(int layout);
    Arrangement SearchLine(int layout, ProgressBand band);
    Arrangement SearchGrid(int maximumColumns, int maximumRows, ProgressBand band);

    StitchSession& session_;
    std::vector<CandidateList> right_, lower_;
    bool haveTiles_ = false;
};

// Gives the list the order and the grid the shape of an arrangement.
void ApplyArrangement(StitchSession& session, const Arrangement& arrangement, ProgressBand band);
