// The tools that select. Each record is b of kToolSetParams, whose a is the image control. A floating layer
// is put down before the selection changes, and undo lifts it again. Part of tools/tools.h.
#pragma once

#include "viewpane/viewpane.h"

// How a new shape meets the selection. Without a selection the shape becomes it, whatever the mode.
enum class SelectCombineMode : int32_t {
    kReplace = 0,
    kAdd = 1,
    kSubtract = 2,
    kIntersect = 3,
    kSubtractFromShape = 4,
};

// ---- kClassMarqueeSelectTool: drag out a box

enum class MarqueeShape : int32_t { kRectangle = 0, kSquare = 1, kEllipse = 2, kCircle = 3, kRounded = 4 };

// Lengths are pixels of the picture.
struct MarqueeParams {
    MarqueeShape shape = MarqueeShape::kRectangle;
    SelectCombineMode mode = SelectCombineMode::kReplace;
    int32_t isCentred = 0;         // on the press
    int32_t hasFixedSize = 0;      // a click places the shape
    int32_t width = 0, height = 0; // the fixed size, or the ratio
    int32_t keepsRatio = 0;
    int32_t cornerWidth = 0, cornerHeight = 0; // of the ellipse that rounds the corners
    int32_t shiftMakesSquare = 0;
    int32_t shiftNeedsRelease = 0; // Shift that is held since the press does not count
};

enum class SelectCommand : int32_t { kAll = 0, kInvert = 1, kNone = 2 };

// What kOperApply is to the marquee itself.
constexpr MessageOf<void(ZelObject control, SelectCommand command)> kMarqueeCommand{kOperApply.group,
                                                                                    kOperApply.code};

// ---- kClassWandSelectTool: click on a colour of the current layer

struct WandParams {
    SelectCombineMode mode = SelectCombineMode::kReplace;
    int32_t isContiguous = 0;             // 0: wherever the layer has the colour
    int32_t red = 0, green = 0, blue = 0; // tolerances in levels
};

// ---- Outlines that a double click closes. The element "Imgc_Preview" must not take double clicks.
//
// kClassLassoTool          follows the picture's edges from click to click; the right button goes back
// kClassPolygonLassoTool   straight between clicks, freehand while the button is held
// kClassShapeSelectTool    the same, and the outline's own pixels are selected too
//
// The first and the last want their parameters anew for each outline, also after kToolCancel.

struct OutlineParams {
    SelectCombineMode mode = SelectCombineMode::kReplace;
};

// ---- kClassElementMoveTool drags the selection without its pixels. It has no parameters.
