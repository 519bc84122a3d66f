// How images hand out their pixels: records of the kImage... messages and of whoever draws through them.
//
// Colour has 3 bytes a pixel, blue first; alpha has 1, from 0 (transparent) to 255. Areas of one value are
// passed as that value, without pixels: colour is 0x00RRGGBB.
#pragma once

#include "outside/zelbase/zelbase.h"

constexpr int32_t kReadPixels = 0;
constexpr int32_t kWritePixels = 1;

// Pixels from the point that was asked for. The size is what the image has in all.
struct PixelSpan {
    uint8_t* pixels;  // null: `value` everywhere
    ptrdiff_t stride; // from a row to the next one below, negative when that lies before it
    uint32_t value;
    SIZE size;
};

// What an image keeps between the messages about one rectangle. The caller starts it with zeros.
struct SpanExtra {
    // Images that repeat: the size of the period, and where in it the first pixel lies.
    POINT tileOffset;
    SIZE tileSize;
    void* part; // the image's own
    int32_t access;
};

// b of kImageLock, which fills the span.
struct PixelAccess {
    PixelSpan* span;
    POINT* point; // the image may change it
    SpanExtra* extra;
    int32_t access; // kReadPixels or kWritePixels
};

// What an image looks like from a point on, up to the end of the run: the answer of kImageRun.
enum class RunKind : int32_t {
    kNone,
    kPixels,
    kConstant,    // any colour, or an alpha between the next two
    kOpaque,      // alpha 255
    kTransparent, // alpha 0
};

// Lengths of runs that never end; the second one when the image is cut to a rectangle.
constexpr int32_t kEndlessRun = 0x1FFFFFFF;
constexpr int32_t kEndlessCutRun = 0x3FFFFFFF;

struct RunInfo {
    int32_t width; // not read
    int32_t rows;
};

// b of kImageRows: for how many rows a run of this width goes on.
struct RunQuery {
    POINT* point; // the image may change it
    int32_t width;
    RunInfo* out;
    SpanExtra* extra;
};

// ---- Layers on top of each other

// The pixels of one layer within a rectangle where no layer changes its kind.
struct LayerSpan {
    ZelObject image; // null: nothing to draw
    uint8_t* pixels; // null: `value` everywhere
    ptrdiff_t stride;
    uint32_t value;
    POINT tileOffset;
    SIZE tileSize; // 0: the pixels don't repeat
};

// Draws one rectangle: `origin` and `size` say which, and there is one span for every layer, bottom first.
using LayerCallback = void (*)(const LayerSpan* spans, const POINT* origin, const SIZE* size, void* user);

// What kCanvasDrawAlpha takes: makes a new alpha plane and lets the callback draw into it.
struct AlphaDrawRecord {
    const RECT* area;
    void* user;
    LayerCallback callback;
};

// b of kSurfaceBlit.
struct BlitRecord {
    const POINT* origin;
    const SIZE* size;
    const LayerSpan* span; // not a repeating one
};
