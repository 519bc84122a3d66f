// Private: what the exported calls set and the stages of a shape read.
#pragma once

#include "drw/paint/painter_table.h"
#include "drw/pixels/canvas.h"

struct DrawState {
    DrawCanvasDesc canvas;
    DrawClipRecord clip;
    int32_t quality = 1;  // 1 to 3
    DrawMatrix transform; // the caller's, in pixels; not scaled by the quality level

    int32_t fillMode = 1;
    int32_t lineMode = 1;
    PainterTable painters;
    int32_t leftFill = 0; // what the edges that follow have on their left and right
    int32_t rightFill = 0;

    const DrawPen* const* pens = nullptr; // entry 0 draws nothing
    int32_t penCount = 0;

    uint32_t errors = 0; // bit 0: memory ran out

    // Pixels along the edge of a unit.
    int32_t UnitSize() const { return 1 << (quality - 1); }
    // Units per pixel: 1, 0.5 or 0.25.
    double Scale() const { return 1.0 / UnitSize(); }
};

constexpr uint32_t kDrawOutOfMemory = 1;
