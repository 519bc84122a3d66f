// Private: where a picture is white over a large area, as a burnt-out sky is, and not only in glints.
#pragma once

#include "stitch/session/picture.h"

#include <vector>

class WhiteAreas {
public:
    explicit WhiteAreas(const CImage& picture);

    // How much each pixel of a row belongs to such an area, 0 to 1. It fades out around the areas, so
    // that the sky between the leaves of a tree belongs to them too.
    void ReadRow(int y, std::vector<float>& shares) const;

private:
    int cell_, columns_, rows_; // pixels that a cell is wide and high; cells
    std::vector<float> shares_;
};
