// Private: the outlines that follow a drag.
#pragma once

#include "platform/drawing/drawing_owners.h"
#include "platform/drawing/shapes.h"
#include "viewpane/viewpane.h"

namespace tools {

// The context of a control's window, set for a scope so that a figure which is drawn twice leaves no trace.
// Figures are hollow. A control that the skin draws has no context, and drawing does nothing.
class XorDrawing {
public:
    XorDrawing(ZelObject control, int penStyle, COLORREF color, int width = 1)
        : context_(Send(control, kImageControlGetContext)), pen_(CreatePen(penStyle, width, color)),
          oldPen_(SelectObject(context_, pen_.get())),
          oldBrush_(SelectObject(context_, GetStockObject(NULL_BRUSH))),
          oldMode_(SetROP2(context_, R2_XORPEN)) {}
    ~XorDrawing() {
        SetROP2(context_, oldMode_);
        SelectObject(context_, oldBrush_);
        SelectObject(context_, oldPen_);
    }

    operator HDC() const { return context_; }

private:
    const HDC context_;
    const DrawingObject pen_;
    const HGDIOBJ oldPen_, oldBrush_;
    const int oldMode_;
};

} // namespace tools
