// The landscape as the camera sees it all around, in a strip of equal angles. Views are cut from it.
#pragma once

#include "app/sample/landscape.h"

#include <vector>

class Strip {
public:
    // Reaches so many radians to either side, below and above.
    Strip(float spread, float below, float above, float pixelsPerRadian);

    Light At(float heading, float elevation) const;

private:
    // Column by column, each from the bottom.
    struct Layer {
        std::vector<Light> light;
        std::vector<float> distance;
    };

    float Heading(float column) const { return column / scale_ - spread_; }
    float Elevation(float row) const { return row / scale_ - below_; }
    float Row(float height, float distance) const { return (std::atan2(height, distance) + below_) * scale_; }
    size_t Index(int column, int row) const { return size_t(column) * height_ + row; }

    void PaintColumn(int column);
    void PaintTree(const Tree& tree, float eye, Layer& layer) const;
    void PaintWater(int column);

    float spread_, below_, scale_;
    int width_, height_;
    Layer seen_, mirrored_; // the second as from below the water, which is what the lake shows
};
