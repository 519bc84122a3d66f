// Three marks on each of two neighbouring pictures, which are meant to stand on the same details.
#pragma once

#include "stitch/stitch.h"

#include <array>

constexpr int kMarkCount = 3;
// In pixels of their picture, with rows counted from the top.
using Marks = std::array<POINT, kMarkCount>;

struct MarkedPicture {
    SIZE size = {};
    Marks marks = {};
};
// The left or upper one, then the other.
using MarkedPair = std::array<MarkedPicture, 2>;

// Which of the two the engine takes as the picture; the other is its neighbour.
constexpr int OwnSideOf(bool isSideBySide) {
    return isSideBySide ? 0 : 1;
}

// Between the rows of the screen and the engine's, either way.
constexpr POINT TurnedOver(POINT point, SIZE picture) {
    return {point.x, picture.cy - point.y};
}

void PlaceMarks(MarkedPair& pair, const MatchPointSet& points, bool isSideBySide);
// For pictures of which the engine knows no common details: apart from each other, where the two face.
void SpreadMarks(MarkedPair& pair, bool isSideBySide);
MatchPointSet PointsOf(const MarkedPair& pair, bool isSideBySide);

// On one line, within a pixel; two on the same spot are.
bool IsDegenerateTriangle(const Marks& marks);
// The most by which a side of the one triangle is longer than that of the other.
int32_t TriangleDifference(const MarkedPair& pair);
