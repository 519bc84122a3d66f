// Private: the shape of a window from a mask. Its straight edges make a polygon and its corners are kept row
// by row, so that one mask serves a window of any size.
#pragma once

#include "skin/controls/plus/window_parts.h"
#include "skin/engine/region.h"

#include <array>

struct RegionVector : ZelClass<RegionVector, kClassRegionVector> {
    Word Handle(const Call& call);

private:
    void AddRows(const RegionRowRecord& record);

    Region region_;
};

struct ShapeBuilder : ZelClass<ShapeBuilder, kClassShapeBuilder> {
    Word Handle(const Call& call);

private:
    enum Corner { kTopLeft, kTopRight, kBottomRight, kBottomLeft, kCorners };
    static constexpr int kPointsOfCorner = 3;

    // Everything counts from that corner of the window.
    struct CornerShape {
        std::array<POINT, kPointsOfCorner> points = {}; // of the polygon, clockwise
        OwnObject rows;                                 // region vector
        POINT offset = {};                              // of the rows
    };

    void Build(ZelObject image);
    void Build(const PixelSpan& pixels);
    HRGN MadeRegion();

    std::array<CornerShape, kCorners> corners_;
    Region region_;
    SIZE size_ = {};
    POINT origin_ = {};
};
