// Shows in a panorama how it was put together.
#pragma once

#include "stitch/stitch.h"

#include <vector>

// What a stitch gives besides the picture, in result coordinates.
struct StitchPlan {
    int layout, columns, rows;
    std::vector<RECT> overlaps;
    std::vector<const uint16_t*> seams;
};

void DrawOverlaps(HANDLE panorama, const StitchPlan& plan);
void DrawSeams(HANDLE panorama, const StitchPlan& plan);
