// Texts, lines and bands as layers with a mask, to be laid over a picture; and texts on a printer's page. The
// calls keep nothing. A layer comes as its element, or empty when there is nothing to show or no memory.
#pragma once

#include "app/view/overlays/result_document.h"
#include "outside/zelbase/zelbase.h"
#include "platform/drawing/smooth_text.h"

#include <array>
#include <span>
#include <string_view>

// The outline of an overlap, or its seam.
struct SeamMaskSpec {
    RECT area = {};   // the overlap
    RECT output = {}; // what the layer covers; all in the same coordinates
    COLORREF color = 0;
    std::span<const POINT> seam;
    std::span<const POINT> secondLine;
    std::span<const POINT> controlPoints; // each gets a small square
    bool showsSeams = false;              // else only the outline of the area
};

// A text on a printer's page. Font, format and brush stay the caller's.
struct PrintTextSpec {
    HDC context = nullptr;
    RECT printArea = {};    // in device pixels of the sheet, as are clip and origin
    SIZE resolution = {};   // dots an inch
    POINT userOffsets = {}; // in 1/64 inch
    RECT clip = {};
    std::u16string_view text;
    const GpFont* font = nullptr;
    float x = 0, y = 0; // the upper left corner of the text's box
    GpStringFormat* format = nullptr;
    const GpBrush* brush = nullptr;
};

class CGdiRenderer {
public:
    // {0, 0} without a text, else at least one pixel each way.
    static SIZE MeasureTextItem(const TextItem& item, double zoom);
    // The layer begins at (0, 0) and covers the part of the text's box that lies in `clip`.
    static ObjectRef RenderTextItem(const TextItem& item, double zoom, const RECT* clip = nullptr);
    static ObjectRef RenderSeamMask(const SeamMaskSpec& spec);
    // White, as large as `output`, with the rectangles cut out where they are.
    static ObjectRef RenderRectMask(std::span<const RECT> holes, const RECT& output);
    // Answers the first status that is not Ok.
    static GpStatus DrawTextItem(const PrintTextSpec& spec);
    static GpStatus FillRectangles(HDC context, std::span<const RECT> rectangles, const GpBrush* brush);
};

// Font and format that set a text item at `zoom` times its size in the picture.
class TextItemStyle {
public:
    TextItemStyle(const TextItem& item, double zoom);
    TextItemStyle(const TextItemStyle&) = delete;
    TextItemStyle& operator=(const TextItemStyle&) = delete;
    ~TextItemStyle();

    GpFont* font = nullptr;
    GpStringFormat* format = nullptr;
};

// The bands of a frame around a picture of that size: top, bottom, left, right.
using FrameBands = std::array<RECT, 4>;
FrameBands BandsOfFrame(SIZE picture, const RECT& margins);

// A layer of one colour that shows only inside the bands, which count from its corner.
ObjectRef CreateCropMaskImage(const RECT& layerRect, const FrameBands& bands, COLORREF color);

// Whether so many letters of that size in points give a layer that is too wide.
bool IsTextTooLarge(int32_t pointSize, size_t length);

// Paints an element whose look is one plain canvas.
void FillElementImage(ZelObject element, COLORREF color);
