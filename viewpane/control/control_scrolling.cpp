// The scroll bars of an image control: when they show, and how they and the origin of the view follow each
// other.
#include "viewpane/control/image_control.h"

#include "skin/controls/controls.h"
#include "skin/engine/element_calls.h"

namespace viewpane {
namespace {

// Keeps scroll bars and view origin in step, both ways. A bar that the user moves reaches
// BarHandler, which shifts the window's pixels and then sends the control its scroll message;
// Scroll asks the host and sets the origin. From the other side, SetBar writes range, page and
// position into a bar and sends the same message if the position is new. ShowBar and SetBarMode
// decide which bars show, and a change there lays out the control again, because the bars take
// room from the view.
int AxisOf(int32_t bar) {
    return bar == 0 ? kBarHorizontal : kBarVertical;
}

MessageOf<void(int32_t origin)> ScrollMessage(int axis) {
    return axis == kBarHorizontal ? kImageControlScrollHorizontally : kImageControlScrollVertically;
}

// The caller fills in the size, so a record of another layout is refused before its fields are
// touched.
bool IsValid(const ScrollBarRecord* record) {
    return record && record->size == sizeof *record;
}

// Whatever its ancestors are.
bool IsShown(ZelObject element) {
    return StateOf(element) & kStateVisible;
}

// Whether that changed anything.
bool SetShown(ZelObject element, bool isShown) {
    if (!element || IsShown(element) == isShown)
        return false;
    Send(element, kElementSetVisible, isShown);
    return true;
}

} // namespace

Word ImageControl::HandleScrolling(const Call& call) {
    switch (call.message) {
    case kImageControlSetScrollBar:
        return SetBar(AxisOf(call.A(kImageControlSetScrollBar)), call.B(kImageControlSetScrollBar));
    case kImageControlGetScrollBar:
        return GetBar(AxisOf(call.A(kImageControlGetScrollBar)), call.B(kImageControlGetScrollBar));
    case kImageControlShowScrollBar:
        // The bar is enabled or disabled in every mode, but hidden or shown only when the mode
        // leaves that to need. The answer tells which was the case.
        ShowBar(AxisOf(call.A(kImageControlShowScrollBar)), call.B(kImageControlShowScrollBar),
                barMode_ == ScrollBarMode::kWhenNeeded);
        return barMode_ == ScrollBarMode::kWhenNeeded;
    case kImageControlUseScrollBars:
        // This switch knows only two modes; bars that always show have to be asked for with
        // kImageControlSetScrollBarMode.
        SetBarMode(call.A(kImageControlUseScrollBars) ? ScrollBarMode::kWhenNeeded : ScrollBarMode::kNever);
        return 1;
    case kImageControlSetScrollBarMode:
        SetBarMode(call.A(kImageControlSetScrollBarMode));
        return 1;
    case kImageControlScrollHorizontally:
        // The parent class gets the message only if the host has not refused the scroll.
        return Scroll(kBarHorizontal, call.A(kImageControlScrollHorizontally), call.b) ? call.Base() : Word();
    case kImageControlScrollVertically:
        return Scroll(kBarVertical, call.A(kImageControlScrollVertically), call.b) ? call.Base() : Word();
    }
    return call.Base();
}

// ---- The origin

POINT ImageControl::OriginWith(int axis, int32_t position) const {
    POINT origin = PropertyOf(view_, kViewScroll);
    (axis == kBarHorizontal ? origin.x : origin.y) = position;
    return origin;
}

bool ImageControl::Scroll(int axis, int32_t position, Word b) {
    // The host is asked before anything changes; a negative answer leaves the origin as it is.
    if (Tell(axis == kBarHorizontal ? kNotifyHorizontalScroll : kNotifyVerticalScroll, position, b) < 0)
        return false;
    const POINT origin = OriginWith(axis, position);
    Send(self, kImageControlSetOrigin, 0, &origin);
    return true;
}

void ImageControl::ScrollWindowTo(POINT origin) {
    // Read before the message below overwrites it, since the window needs the distance: from 100
    // to 140 gives -40, and the pixels move left.
    const auto before = PropertyOf(view_, kViewScroll);
    if (!window_ || (before.x == origin.x && before.y == origin.y))
        return;
    Send(self, kImageControlSetOrigin, 0, &origin);
    window_->Scroll(before.x - origin.x, before.y - origin.y);
}

intptr_t ImageControl::BarHandler(ZelObject bar, uint32_t code, intptr_t param, intptr_t user) {
    const auto* moved = reinterpret_cast<const ScrollMoved*>(param);
    if (!moved || (code != kNotifyScrolled && code != kNotifyScrollEnded && code != kNotifyDrag))
        return 0;
    // Holds the control until the end of the function, as a host that is told of the scroll may
    // let go of it and the control is still used afterwards.
    const ObjectRef kept = ObjectRef::Keep(reinterpret_cast<ZelObject>(user));
    ImageControl& control = *Of(kept);
    const int axis = bar == control.bars_[kBarHorizontal].bar ? kBarHorizontal : kBarVertical;
    // With a window the origin is already set when the scroll message goes out. Without one this
    // does nothing: the message sets the origin, and the redraw below brings the new part to the
    // screen.
    control.ScrollWindowTo(control.OriginWith(axis, moved->position));
    Send(kept, ScrollMessage(axis), moved->position);
    if (!control.window_)
        control.Redraw(nullptr, true);
    return 0;
}

// ---- The bars

bool ImageControl::SetBar(int axis, const ScrollBarRecord* record) {
    if (!IsValid(record))
        return false;
    const ZelObject bar = bars_[axis].bar;
    // Has to be found out before the new range goes in, because that can move the bar by itself.
    const bool movesBar = bar && Send(bar, kScrollGetPosition) != record->position;
    // The bar keeps its position within range and page, so these come first.
    ScrollInfo info = {.mask = 0, .minimum = record->minimum, .maximum = record->maximum};
    // The record has one page value, which serves as the size of the thumb's page and as the step.
    info.page = info.pageStep = record->page;
    info.mask |= record->mask & kBarRange ? kScrollMinimum | kScrollMaximum : 0;
    info.mask |= record->mask & kBarPage ? kScrollPage | kScrollPageStep : 0;
    Send(bar, kScrollSetInfo, 0, &info);
    if (!(record->mask & kBarPosition))
        return true;

    // A bar that is missing or never shows says nothing about where the view is.
    const auto origin = PropertyOf(view_, kViewScroll);
    // Only a record that sets nothing but the position can move the view this way; one that brings
    // a range or page as well just describes the bar.
    const bool movesView = record->mask == kBarPosition && (!bar || barMode_ == ScrollBarMode::kNever) &&
                           record->position != (axis == kBarHorizontal ? origin.x : origin.y);
    // A position that is already in place sends no message, so the host is not asked about a
    // scroll that changes nothing.
    if (movesBar || movesView)
        Send(self, ScrollMessage(axis), record->position);
    Send(bars_[axis].bar, kScrollSetPosition, record->position);
    return true;
}

// Fills in only the fields named in the mask. On false the record is left as it was, which
// includes the mode without bars.
bool ImageControl::GetBar(int axis, ScrollBarRecord* record) const {
    ScrollInfo info;
    if (barMode_ == ScrollBarMode::kNever || !IsValid(record) ||
        !Send(bars_[axis].bar, kScrollGetInfo, 0, &info))
        return false;
    if (record->mask & kBarRange) {
        record->minimum = info.minimum;
        record->maximum = info.maximum;
    }
    if (record->mask & kBarPage)
        record->page = info.page;
    if (record->mask & kBarPosition)
        record->position = info.position;
    return true;
}

void ImageControl::ShowBar(int axis, bool isOn, bool changesVisibility) {
    const ZelObject container = bars_[axis].container;
    if (static_cast<bool>(StateOf(container) & kStateEnabled) != isOn)
        Send(container, kElementSetEnabled, isOn);
    if (!changesVisibility)
        return;
    const bool hasChanged = SetShown(container, isOn);
    // The corner fills the gap between two bars, so it shows only when both do.
    const bool showsBoth = IsShown(bars_[kBarHorizontal].container) && IsShown(bars_[kBarVertical].container);
    // SetShown stands first because it must run each time; after hasChanged it would be skipped
    // just when a bar has changed. The layout is spared if nothing did.
    if (SetShown(corner_, showsBoth) || hasChanged)
        LayOutAroundBars();
}

void ImageControl::SetBarMode(ScrollBarMode mode) {
    barMode_ = mode;
    if (mode != ScrollBarMode::kNever && mode != ScrollBarMode::kAlways)
        return; // the next zoom decides
    for (int axis : {kBarHorizontal, kBarVertical})
        ShowBar(axis, mode == ScrollBarMode::kAlways, true);
}

// The zoom needs the new size of the view now; the repaint follows with the next one of the window.
void ImageControl::LayOutAroundBars() {
    Send(self, kElementLayOut);
    // Has to follow the layout, which gives the preview the room the bars leave; this passes the
    // new size on to the view.
    TakeSizeOfPreview();
    Send(self, kElementLayoutChanged);
}

} // namespace viewpane
