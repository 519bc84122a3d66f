// Private: internal to the composition: what its variants share.
#pragma once

#include "stitch/session/layer.h"
#include "stitch/session/session.h"
#include "stitch/warp/canvas.h"

class Compositor {
public:
    Compositor(StitchSession& session, const CanvasLayout& layout)
        : session_(session), grid_(session.grid), layout_(layout) {}

    // Rows, columns and rings, picture by picture.
    void Cylinder();
    // Tile grids: each row is joined in a strip, and the strips to the canvas.
    void Sphere();
    // Flat pictures, which only fade into each other.
    void Planar();

    // The finished picture, once a variant has ended.
    Layer& Canvas() { return canvas_; }

private:
    ImageEntry* Before(GridCell cell);
    Layer Warp(GridCell cell, ProgressBand band);
    void CutTriple(GridCell cell, Layer& tile);
    void Crop(Layer& layer, const RECT& rect);

    void JoinToRing(GridCell cell, Layer& tile, ProgressBand band);
    void CloseRing(ProgressBand band);

    void JoinRow(int row, Layer& strip, ProgressBand band);

    StitchSession& session_;
    ImageGrid& grid_;
    const CanvasLayout& layout_;
    Layer canvas_;
    // In a ring: the pictures across its end, and the first picture as it was warped.
    Layer wrap_, first_;
};
