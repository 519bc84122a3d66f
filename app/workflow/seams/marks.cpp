/*
 * Converts between the marks on two pictures and the flat point set of the engine, and measures
 * the triangles that the marks form. PlaceMarks and PointsOf are inverses: both turn y over and
 * share IndexInPointSet, so a change to the layout belongs there.
 */
#include "app/workflow/seams/marks.h"

#include <algorithm>
#include <cmath>

namespace {

std::array<double, kMarkCount> SidesOf(const Marks& marks) {
    std::array<double, kMarkCount> sides;
    for (int i = 0; i < kMarkCount; i++) {
        const POINT from = marks[i], to = marks[(i + 1) % kMarkCount];
        sides[i] = std::hypot(to.x - from.x, to.y - from.y);
    }
    return sides;
}

// Of the x of a mark; its y follows.
int IndexInPointSet(int mark, int side, bool isSideBySide) {
    // Each mark has four values, x and y for the own side and then for the other. Mark 2 starts at
    // 8 on its own side and at 10 on the other.
    return 4 * mark + (side == OwnSideOf(isSideBySide) ? 0 : 2);
}

} // namespace

void PlaceMarks(MarkedPair& pair, const MatchPointSet& points, bool isSideBySide) {
    for (int side : {0, 1}) {
        for (int mark = 0; mark < kMarkCount; mark++) {
            const int32_t* values = &points.values[IndexInPointSet(mark, side, isSideBySide)];
            pair[side].marks[mark] = TurnedOver({values[0], values[1]}, pair[side].size);
        }
    }
}

void SpreadMarks(MarkedPair& pair, bool isSideBySide) {
    constexpr int32_t kParts = 8;
    // In those parts: towards the second picture, and along the edge that they share.
    constexpr std::array<Marks, 2> kPlaces = {Marks{{{6, 2}, {7, 4}, {6, 6}}},
                                              Marks{{{1, 2}, {2, 4}, {1, 6}}}};
    for (int side : {0, 1}) {
        for (int mark = 0; mark < kMarkCount; mark++) {
            const auto [towards, along] = kPlaces[side][mark];
            // Multiplied before dividing, to lose less in whole numbers. For the first mark in a
            // first picture of 800 by 600, {6, 2} gives (600, 150) side by side and (200, 450) one
            // above the other.
            pair[side].marks[mark] = {pair[side].size.cx * (isSideBySide ? towards : along) / kParts,
                                      pair[side].size.cy * (isSideBySide ? along : towards) / kParts};
        }
    }
}

MatchPointSet PointsOf(const MarkedPair& pair, bool isSideBySide) {
    MatchPointSet points = {};
    for (int side : {0, 1}) {
        for (int mark = 0; mark < kMarkCount; mark++) {
            const POINT point = TurnedOver(pair[side].marks[mark], pair[side].size);
            int32_t* values = &points.values[IndexInPointSet(mark, side, isSideBySide)];
            values[0] = point.x;
            values[1] = point.y;
        }
    }
    return points;
}

bool IsDegenerateTriangle(const Marks& marks) {
    const auto [a, b, c] = SidesOf(marks);
    // On a straight line the longest side equals the other two together. Sides 10, 10 and 20 give
    // 0 and count as degenerate, while 3, 4 and 5 give 2 and don't. Marks that coincide also give
    // 0.
    return std::abs(a + b + c - 2 * std::max({a, b, c})) <= 1;
}

int32_t TriangleDifference(const MarkedPair& pair) {
    const auto here = SidesOf(pair[0].marks), there = SidesOf(pair[1].marks);
    int32_t most = 0;
    for (int i = 0; i < kMarkCount; i++)
        most = std::max(most, std::abs(static_cast<int32_t>(here[i]) - static_cast<int32_t>(there[i])));
    return most;
}
