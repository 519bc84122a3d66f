// Private: changing the zoom of a control so that its scroll bars and its origin stay right. The operation,
// and the tool that zooms out by clicks.
#pragma once

#include "viewpane/viewpane.h"

namespace viewpane {

// Tools zoom from 1 : kZoomLimit to kZoomLimit : 1.
constexpr int32_t kZoomLimit = 16;

// To the next whole ratio.
ZoomFactor OneStepIn(ZoomFactor zoom);
ZoomFactor OneStepOut(ZoomFactor zoom);

// What lies at the point of the view comes to its middle.
void ZoomAbout(ZelObject control, ZoomFactor zoom, POINT point);

struct ZoomOper : ZelClass<ZoomOper, kClassZoomOper, kClassOper> {
    Word Handle(const Call& call);
};

struct ZoomOutTool : ZelClass<ZoomOutTool, kClassZoomOutTool, kClassTool> {
    Word Handle(const Call& call);
};

} // namespace viewpane
