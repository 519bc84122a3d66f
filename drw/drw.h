// Draws anti-aliased filled and stroked paths into a caller's pixel buffer, optionally through 8-bit masks.
//
// One context draws into one bitmap:
//   drwCreate, drwSetQualityLevel, drwBeginCanvas(1)
//   drwBeginShape, brushes and pens, drwMoveTo, drwLineTo ..., drwEndShape      as often as needed
//   drwEndCanvas(1), drwDeleteObject for every pen and brush, drwDestroy
// Pens, brushes and their tables belong to the caller and stay valid until the last shape that uses them.
#pragma once

#include "platform/export.h"

#include <cstdint>

// Colours are 32-bit values whose bytes are, from the lowest, red, green, blue and alpha (255 opaque).

enum DrawPixelFormat : int32_t {
    kDrawGray8 = 8,
    kDrawRgb12 = 12,       // 16-bit words: red in bits 8..11
    kDrawRgb15 = 15,       // red in bits 10..14
    kDrawRgb16 = 16,       // red in bits 11..15
    kDrawRgb18 = 18,       // three bytes: red in bits 12..17
    kDrawRgb24 = 24,       // bytes blue, green, red
    kDrawRgb32 = 32,       // bytes red, green, blue, 0
    kDrawRgb12Plain = 268, // the same pixels as kDrawRgb12
    kDrawRgba32 = 4128,    // bytes red, green, blue, alpha; the colours are multiplied by alpha
};

// The target of a context. x and y place its top left pixel in canvas coordinates.
struct DrawBitmap {
    int32_t x;
    int32_t y;
    int32_t width;
    int32_t height;
    int32_t bitsPerPixel; // a DrawPixelFormat; a negative one exchanges red and blue
    int32_t stride;
    void* bits;
};

struct DrawPoint {
    double x;
    double y;
};

// Maps (x, y) to (a x + b y + tx, c x + d y + ty).
struct DrawMatrix {
    double a = 1;
    double b = 0;
    double tx = 0;
    double c = 0;
    double d = 1;
    double ty = 0;
};

// Each channel becomes offset + multiplier x channel / 256, held in 0..255.
struct DrawColorTransform {
    int16_t alphaMultiplier = 256;
    int16_t alphaOffset = 0;
    int16_t redMultiplier = 256;
    int16_t redOffset = 0;
    int16_t greenMultiplier = 256;
    int16_t greenOffset = 0;
    int16_t blueMultiplier = 256;
    int16_t blueOffset = 0;
};

enum DrawCap : uint16_t { kDrawCapRound = 0, kDrawCapButt = 1, kDrawCapSquare = 2 };
enum DrawJoin : uint16_t { kDrawJoinRound = 0, kDrawJoinMiter = 1, kDrawJoinBevel = 2 };

struct DrawPenSpec {
    double width;       // in path units; 0 draws nothing
    uint32_t color;     // alpha 0 draws nothing
    uint16_t cap;       // DrawCap
    uint16_t join;      // DrawJoin
    double miterFactor; // miter limit as a multiple of half the width; 0 or less bevels
    double dashOffset;  // where in the dash pattern every sub-path starts
    int32_t dashCount;
    const double* dashes; // lengths, alternately drawn and skipped
};

// As made by drwCreatePen. dashes[0] is the length of one period of the pattern, dashes[1] the first drawn
// piece, dashes[2] the first gap and so on; dashCount counts entry 0 too, and is 0 for a solid pen.
struct DrawPen {
    double width;
    uint32_t color;
    uint16_t cap;
    uint16_t join;
    double miterLimit; // in path units
    double dashOffset;
    int32_t dashCount;
    const double* dashes;
};

enum DrawBrushType : uint32_t {
    kDrawSolidBrush = 1,
    kDrawLinearGradient = 2,
    kDrawRadialGradient = 3,
    kDrawTiledBitmap = 4,
    kDrawClampedBitmap = 5,
};

// What every brush record starts with.
struct DrawBrush {
    uint32_t type; // DrawBrushType
    const DrawMatrix* matrix;
    const DrawColorTransform* colorTransform;
};

struct DrawSolidBrush : DrawBrush {
    uint32_t color;
};

struct DrawGradientStop {
    uint32_t position; // 0..255
    uint32_t color;
};

enum DrawSpread : int32_t { kDrawSpreadPad = 1, kDrawSpreadReflect = 2, kDrawSpreadRepeat = 3 };

struct DrawGradientBrush : DrawBrush {
    uint32_t stopCount;
    int32_t spread;
    double focalX; // focal point of a radial gradient in canvas pixels, with kDrawSpreadPad only
    double focalY;

    // They follow the record.
    const DrawGradientStop* Stops() const { return reinterpret_cast<const DrawGradientStop*>(this + 1); }
};

// The source image of a bitmap brush. The format says what its pixels are:
//   8 bits: 8 gray, 24 or 280 palette     16 bits: 12 or 15     24 bits: 24     32 bits: 32 or 280 (alpha
//   first)
struct DrawImageDesc {
    uint32_t format;
    int32_t width;
    int32_t height;
    uint16_t storageBits;
    uint16_t stride;
    const uint8_t* bits;
    const uint8_t* palette;
    int32_t paletteCount;
};

struct DrawBitmapBrush : DrawBrush {
    const uint8_t* alphaPlane;
    int32_t alphaStride;
    DrawImageDesc image; // its pixels, palette and alpha plane stay the caller's
};

struct DrawBox {
    double xmin;
    double ymin;
    double xmax;
    double ymax;
};

enum DrawQueryType : int32_t { kDrawQueryPoint = 1, kDrawQueryBox = 2 };

// Asks a shape a question instead of painting it.
struct DrawQuery {
    int32_t type; // DrawQueryType
    void* data;   // DrawPoint: does the shape cover it? DrawBox: receives the shape's bounds
};

struct DrawContext;
struct DrawMask;

// Null for a null bitmap, a size or format that can't be drawn on, or no memory. All calls bear that.
EXPORTED_C DrawContext* drwCreate(const DrawBitmap* bitmap);
EXPORTED_C void drwDestroy(DrawContext* context);

// Bit 0: memory ran out since the last call, and something was left out. -1 without a context.
EXPORTED_C int32_t drwGetLastError(DrawContext* context);

// 1: 4 x 4 samples a pixel, 2: 2 x 2 samples, 3: one sample.
EXPORTED_C void drwSetQualityLevel(DrawContext* context, int32_t level);
// 0 promises that the path stays inside the clip box. Nothing depends on it: every line is cut to the box.
EXPORTED_C void drwSetClipFlag(DrawContext* context, int32_t flag);
// In canvas pixels; right and bottom lie outside.
EXPORTED_C void drwSetClipBox(DrawContext* context, int32_t left, int32_t top, int32_t right, int32_t bottom);
EXPORTED_C void drwSetTransform(DrawContext* context, const double matrix[6]);

// Fills the clip box with {red, green, blue, alpha}.
EXPORTED_C int32_t drwClear(DrawContext* context, const uint8_t color[4]);

// Type 1 paints, 2 opens a mask that takes the coverage of shapes, 3 one that takes the brightness of
// brushes. An ended mask weights all later painting until drwDestroyMask removes it. 0 when nothing can be
// drawn.
EXPORTED_C int32_t drwBeginCanvas(DrawContext* context, int32_t type);
EXPORTED_C int32_t drwEndCanvas(DrawContext* context, int32_t type);
EXPORTED_C DrawMask* drwDestroyMask(DrawContext* context);
EXPORTED_C int32_t drwMoveMask(DrawContext* context, int32_t dx, int32_t dy);

// Fill mode 1 is the non-zero rule, any other the even-odd rule. With fill mode 1, line mode 1 fills with
// brush 1, and any other line mode picks the brush by how often the area is wound round.
EXPORTED_C int32_t drwBeginShape(DrawContext* context, int32_t fillMode, int32_t lineMode,
                                 const DrawQuery* query);
EXPORTED_C int32_t drwEndShape(DrawContext* context);

EXPORTED_C DrawPen* drwCreatePen(const DrawPenSpec* spec);
EXPORTED_C DrawSolidBrush* drwCreateSolidBrush(uint32_t color);
// Null also for a type of another kind. A type that no kind has paints nothing.
EXPORTED_C DrawGradientBrush* drwCreateGradientBrush(int32_t type, int32_t stopCount,
                                                     const DrawGradientStop* stops, int32_t spread,
                                                     double focalX, double focalY, const DrawMatrix* matrix,
                                                     const DrawColorTransform* transform);
EXPORTED_C DrawBitmapBrush* drwCreateBmpBrush(int32_t type, const DrawImageDesc* image,
                                              const uint8_t* alphaPlane, int32_t alphaStride,
                                              const DrawMatrix* matrix, const DrawColorTransform* transform);
EXPORTED_C void drwDeleteObject(void* penOrBrush);

EXPORTED_C void drwSetPen(DrawContext* context, const DrawPen* pen);
EXPORTED_C void drwSetBrush(DrawContext* context, const DrawBrush* brush);
// Entry 0 of a table is the one that draws nothing.
EXPORTED_C void drwSetBrushes(DrawContext* context, const DrawBrush* const* brushes, int32_t count);
EXPORTED_C void drwSetPens(DrawContext* context, const DrawPen* const* pens, int32_t count);
// The brushes on the left and on the right of the edges that follow.
EXPORTED_C void drwUseBrush(DrawContext* context, int32_t left, int32_t right);
EXPORTED_C void drwUsePen(DrawContext* context, int32_t index);

EXPORTED_C int32_t drwMoveTo(DrawContext* context, double x, double y);
EXPORTED_C int32_t drwLineTo(DrawContext* context, double x, double y);
EXPORTED_C int32_t drwCurveTo(DrawContext* context, double controlX, double controlY, double x, double y);
EXPORTED_C int32_t drwCubicCurveTo(DrawContext* context, double firstX, double firstY, double secondX,
                                   double secondY, double x, double y);
EXPORTED_C int32_t drwArcTo(DrawContext* context, double rx, double ry, double degrees, int32_t largeArc,
                            int32_t sweep, double x, double y);

EXPORTED_C DrawPoint drwGetEllipseCenter(double x0, double y0, double rx, double ry, double degrees,
                                         int32_t largeArc, int32_t sweep, double x1, double y1);
// Writes the arc's quadratic segments, at most 17 points, and gives their number; -1 without an array.
EXPORTED_C int32_t drwArcToBezier(DrawPoint* points, double x0, double y0, double rx, double ry,
                                  double degrees, int32_t largeArc, int32_t sweep, double x1, double y1);

// Lays a kDrawRgba32 bitmap over the background where all three meet; output may be the background itself.
EXPORTED_C int32_t drwCombineOffScr(const DrawBitmap* source, const DrawBitmap* background,
                                    const DrawBitmap* output);
