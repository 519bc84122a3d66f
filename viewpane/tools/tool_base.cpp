#include "viewpane/tools/tool_base.h"

#include <algorithm>

namespace viewpane {
namespace {

template <class Value>
Value Asked(ZelObject control, Message question) {
    Value value = {};
    Send(control, question, 0, &value);
    return value;
}

} // namespace

ToolBase::ToolBase(const ToolBase& other) : ZelClass(other), view_(other.view_) {
    control_ = static_cast<ZelObject>(other.control_);
}

Word ToolBase::Handle(const Call& call) {
    switch (call.message) {
    case kToolAttach:
        if (call.a && Zel0GetType(call.a) != kClassImageControl)
            return 0;
        control_ = call.a;
        view_ = call.b;
        return 1;
    case kToolQuery:
        if (ZelObject* control = call.a)
            *control = control_;
        if (HANDLE* view = call.b)
            *view = control_ ? view_ : nullptr;
        return 1;
    }
    return call.Base();
}

Word OperBase::Handle(const Call& call) {
    switch (call.message) {
    case kOperPreview:
    case kOperApply:
    case kOperAppliesItself:
    case kOperWorksOnSelection:
        return 1;
    }
    return call.Base();
}

ZelObject ControlOf(ZelObject tool) {
    ZelObject control = nullptr;
    Send(tool, kToolQuery, &control);
    return control;
}

void TakeCapture(ZelObject control) {
    Zel0SetGValue(kSlotCapture, control);
}

void GiveCaptureBack(ZelObject control) {
    if (Zel0GetGValue(kSlotCapture) == control)
        Zel0SetGValue(kSlotCapture, nullptr);
}

RECT ViewRectOf(ZelObject control) {
    return Asked<RECT>(control, kImageControlGetViewRect);
}

SIZE DisplayedSizeOf(ZelObject control) {
    return Asked<SIZE>(control, kImageControlGetDisplayedSize);
}

POINT OriginOf(ZelObject control) {
    return Asked<POINT>(control, kImageControlGetOrigin);
}

ZoomFactor ZoomOf(ZelObject control) {
    ZoomFactor zoom = {1, 1};
    Send(control, kImageControlGetZoom, &zoom.numerator, &zoom.denominator);
    return zoom;
}

ZelObject PictureIn(ZelObject control) {
    return Asked<ZelObject>(control, kImageControlGetPicture);
}

POINT Converted(ZelObject control, Message conversion, POINT point) {
    Send(control, conversion, 1, &point);
    return point;
}

RECT Converted(ZelObject control, Message conversion, const RECT& rect) {
    const POINT first = Converted(control, conversion, POINT{rect.left, rect.top});
    const POINT end = Converted(control, conversion, POINT{rect.right, rect.bottom});
    return {first.x, first.y, end.x, end.y};
}

int32_t ClampedToBar(int64_t position, const ScrollBarRecord& bar) {
    const int64_t last = int64_t{bar.maximum} - bar.page;
    return static_cast<int32_t>(std::max<int64_t>(std::min(position, last), bar.minimum));
}

void MoveBar(ZelObject control, int axis, int32_t position) {
    const ScrollBarRecord record = {.mask = kBarPosition, .position = position};
    Send(control, kImageControlSetScrollBar, axis, &record);
}

} // namespace viewpane
