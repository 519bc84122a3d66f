// Private: the tool that zooms in, by a step with a click, or to a rectangle that is dragged.
#pragma once

#include "viewpane/viewpane.h"

namespace viewpane {

class ZoomRectTool : public ZelClass<ZoomRectTool, kClassZoomRectTool, kClassTool> {
public:
    Word Handle(const Call& call);

private:
    void Begin(ZelObject control, POINT point);
    void Move(ZelObject control, POINT point);
    void End(ZelObject control, POINT point);
    void ReplaceOutline(ZelObject control, const RECT& outline);

    // In view coordinates.
    bool isDragging_ = false;
    POINT start_ = {};
    RECT outline_ = {};
};

} // namespace viewpane
