// The tools that paint strokes, and b of their kToolSetParams; as constructed, each record is what a new tool
// has. A stroke shows its first dab at once and the others with each kToolRefresh and at its end, so a host
// sends kToolRefresh while the pointer is down. A stroke that painted is one step of the history, whether the
// picture's kPictureRecordsUndo is on or not. Radius and spacing are pixels of the picture. Part of
// tools/tools.h.
#pragma once

#include "imaging/imaging.h"

// The shape of a tip: 8 bits, rows from the top, 0 for transparent. It is copied.
using TipMaskRecord = BlockRecord;

// kClassPaintBrushTool, kClassPencilTool and kClassAirbrushTool. They also take kToolStrokeInput, whose
// pressure changes the opacity, the radius and the flow, in this order.
struct PaintToolParams {
    int32_t radius = 2;   // 0 paints nothing
    int32_t opacity = 39; // percent; a new tool has 100 of 255
    COLORREF color = 0x0000FF;
    int32_t spacing = 1;
    const TipMaskRecord* tip = nullptr; // in place of the radius
};

struct SoftBrushParams {
    int32_t radius = 2;
    int32_t opacity = 100; // of 255
    COLORREF color = 0x0000FF;
    int32_t spacing = 1;
    int32_t peak = 255; // the middle of the tip
};

// Darkens or lightens, by up to 128 levels.
struct ColorBrushParams {
    int32_t radius = 2;
    int32_t strength = 100; // percent
    int32_t reserved = 0;
    int32_t spacing = 1;
    int32_t lightens = 0;
};

struct EraserParams {
    int32_t radius = 2;
    int32_t opacity = 100; // percent
    int32_t spacing = 1;
    int32_t peak = 255;
    COLORREF color = 0; // painted in place of erasing where the layer's coverage is locked
};

struct BlurBrushParams {
    int32_t radius = 2;
    int32_t strength = 100; // percent
    int32_t reserved = 0;
    int32_t spacing = 1;
    int32_t sharpens = 0;
};

struct SmudgeParams {
    int32_t radius = 2;
    int32_t strength = 100; // percent; more than 80 counts as 80
    int32_t spacing = 1;
};

// A press with Shift sets the source, for all clone stamps of the process. Without one the host hears
// kNotifySourceMissing.
struct CloneStampParams {
    int32_t radius = 30;
    int32_t opacity = 100; // percent
    int32_t spacing = 1;
    int32_t isAligned = 0;         // later strokes keep the offset of the first
    int32_t samplesMerged = 0;     // all layers as they show
    int32_t usesSourcePicture = 0; // that of kToolSetSourcePicture
};

// Its source is set in the same way, and serves only the control in which it was set. Only for 24 bits.
struct HealingBrushParams {
    int32_t radius = 16;
    int32_t spacing = 1;
};
