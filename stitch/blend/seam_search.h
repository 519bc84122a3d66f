// Private: where one picture ends and the next begins: the line through their overlap along which they differ
// least.
//
// The search always runs from the first row of its map to the last. For pictures one above the other the map
// is turned: its rows are the columns of the overlap.
#pragma once

#include "platform/types.h"

#include <cstdint>
#include <optional>
#include <vector>

// How much the two pictures differ, pixel by pixel: the sum over the three channels, or kUncovered.
struct SeamMap {
    static constexpr uint16_t kUncovered = 0xFFFF;

    int width = 0, height = 0;
    std::vector<uint16_t> cells;

    const uint16_t* Row(int row) const { return cells.data() + static_cast<size_t>(row) * width; }
    uint16_t* Row(int row) { return cells.data() + static_cast<size_t>(row) * width; }
};

// A seam as the host reads it: the number of words, the last row, then a column a row from the last row up.
// kNoColumn stands where the pictures share no reachable pixel; no words at all: no seam.
class SeamLine {
public:
    static constexpr uint16_t kNoColumn = 0xFFFF;

    SeamLine() = default;
    explicit SeamLine(const uint16_t* words) : words_(words, words + words[0]) {}
    // Columns from the first row down.
    SeamLine(int firstRow, const std::vector<uint16_t>& columns);

    const std::vector<uint16_t>& Words() const { return words_; }
    int Rows() const { return words_.size() < 2 ? 0 : static_cast<int>(words_.size()) - 2; }
    int LastRow() const { return words_[1]; }
    int FirstRow() const { return LastRow() - Rows() + 1; }
    bool Holds(int row) const { return Rows() > 0 && row >= FirstRow() && row <= LastRow(); }
    uint16_t Column(int row) const { return words_[2 + LastRow() - row]; }

private:
    std::vector<uint16_t> words_;
};

// Shorter seams are not worth a blend.
constexpr int kShortestSeam = 32;

SeamLine FindSeam(const SeamMap& map);

// Lets a seam go on beyond some rows where the pictures share too little for one. It may leave what they
// share there, at a price.
void GoOnBeyond(int firstRow, int lastRow, SeamMap& map);

// A point that the seam has to pass, between two that hold the rest of it in place; -1 where there is none.
// Points are {column, row} of the map; the upper anchor has the smaller row.
struct SeamPull {
    POINT through, upper, lower;
};

// The seam led through a point. None when the point changes nothing or can't be reached.
std::optional<SeamLine> RerouteSeam(const SeamMap& map, const SeamLine& old, const SeamPull& edit);
