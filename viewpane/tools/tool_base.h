// Private: the parents of all tools and of all operations, and what the module's own tools ask of their
// control.
#pragma once

#include "viewpane/viewpane.h"

namespace viewpane {

// Knows the control that it is attached to.
class ToolBase : public ZelClass<ToolBase, kClassTool, kClassElement> {
public:
    ToolBase() = default;
    ToolBase(const ToolBase& other);

    Word Handle(const Call& call);

private:
    ElementLink control_;
    HANDLE view_ = nullptr; // the control's
};

// Applies itself, and does nothing.
struct OperBase : ZelClass<OperBase, kClassOper, kClassElement> {
    Word Handle(const Call& call);
};

// Null while the tool is not attached.
ZelObject ControlOf(ZelObject tool);

// The control gets all of the mouse's input from the one call until the other.
void TakeCapture(ZelObject control);
void GiveCaptureBack(ZelObject control);

// ---- A control's view

RECT ViewRectOf(ZelObject control);
SIZE DisplayedSizeOf(ZelObject control);
POINT OriginOf(ZelObject control);
ZoomFactor ZoomOf(ZelObject control);
ZelObject PictureIn(ZelObject control);

// Between the coordinates of the view and those of the picture; `conversion` is kImageControlViewToPicture or
// its opposite.
POINT Converted(ZelObject control, Message conversion, POINT point);
RECT Converted(ZelObject control, Message conversion, const RECT& rect);

// For code that serves both directions. `axis` is kBarHorizontal or kBarVertical.
constexpr int kAxes[] = {kBarHorizontal, kBarVertical};

constexpr LONG& Along(int axis, POINT& point) {
    return axis == kBarHorizontal ? point.x : point.y;
}
constexpr LONG Along(int axis, const SIZE& size) {
    return axis == kBarHorizontal ? size.cx : size.cy;
}
constexpr LONG Along(int axis, const RECT& rect) {
    return axis == kBarHorizontal ? rect.right - rect.left : rect.bottom - rect.top;
}

// Within what a bar can scroll.
int32_t ClampedToBar(int64_t position, const ScrollBarRecord& bar);
void MoveBar(ZelObject control, int axis, int32_t position);

} // namespace viewpane
