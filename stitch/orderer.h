// Finds the order in which pictures overlap: a row, a column, a ring, or a grid of columns and rows.
#pragma once

#include "stitch/session.h"

#include <optional>
#include <vector>

constexpr double kNoArrangement = 2050; // the mean cost when nothing fits

// One position of an arrangement.
struct OrderSlot {
    int column = 0, row = 0;        // of its picture in the current grid
    int rightDx = 0, rightDy = 0;   // the next picture's place relative to it, at the coarsest level; for the
                                    // last of a row the first picture's place
    int lowerDx = 0, lowerDy = 0;   // that of the picture below (tiles)
    int index = 0;                  // its position, or in a predecessor's list that of this picture
    double cost = 0, lowerCost = 0; // of these links
};

class ImageOrderer {
public:
    explicit ImageOrderer(StitchSession& session);

    // `comparing` is for the unordered stitch, which runs a grid, a row and a column one after the other and
    // compares them: the arrangement found is then only written into the entries as their targets.
    int Run(int maximumColumns, int maximumRows, bool comparing);
    // Moves every picture to its target.
    int Apply();

    double MeanCost() const { return meanCost_; }
    const std::vector<OrderSlot>& Arrangement() const { return best_; }

private:
    struct Search;

    int EvaluateAll();
    void TrimLists();
    void TrimList(std::vector<OrderCandidate>& list, int keep, double threshold, int& acceptable);

    StitchSession& session_;
    std::vector<OrderSlot> best_;
    double meanCost_ = kNoArrangement;
    bool comparing_ = false;
};
