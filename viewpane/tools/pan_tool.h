// Private: the tool that drags the picture about in its view.
#pragma once

#include "viewpane/viewpane.h"

namespace viewpane {

class PanTool : public ZelClass<PanTool, kClassPanTool, kClassTool> {
public:
    Word Handle(const Call& call);

private:
    void Begin(ZelObject control, POINT point);
    void Move(ZelObject control, POINT point);

    bool isDragging_ = false;
    POINT last_ = {};
    ScrollBarRecord bars_[2]; // how far it can go, and where it is
};

} // namespace viewpane
