// What tools ask of the image control that they work in: the picture view's own, and those of other modules.
#pragma once

#include "viewpane/viewpane.h"

#include <algorithm>

// What the callback of a control answers; 0 without one.
inline int NotifyHost(ZelObject control, uint32_t code, Word a = {}, Word b = {}) {
    intptr_t user = 0;
    const ImageControlCallback callback = Send(control, kImageControlGetCallback, 0, &user);
    return callback ? callback(control, code, a, b, user) : 0;
}

namespace viewpane {

// Null while the tool is not attached.
inline ZelObject ControlOf(ZelObject tool) {
    ZelObject control = nullptr;
    Send(tool, kToolQuery, &control);
    return control;
}

// The record with the parameters that came with a message to a tool or an operation.
template <class Params>
const Params* ParamsOf(const Call& call) {
    return static_cast<const Params*>(call.B(kToolSetParams));
}

// The control gets all of the mouse's input from the one call until the other.
inline void TakeCapture(ZelObject control) {
    Zel0SetGValue(kSlotCapture, control);
}

inline void GiveCaptureBack(ZelObject control) {
    if (Zel0GetGValue(kSlotCapture) == control)
        Zel0SetGValue(kSlotCapture, nullptr);
}

// ---- A control's view

template <class Value>
Value Asked(ZelObject control, MessageOf<void(Unused, Value* answer)> question) {
    Value value = {};
    Send(control, question, 0, &value);
    return value;
}

inline RECT ViewRectOf(ZelObject control) {
    return Asked(control, kImageControlGetViewRect);
}

inline SIZE DisplayedSizeOf(ZelObject control) {
    return Asked(control, kImageControlGetDisplayedSize);
}

inline POINT OriginOf(ZelObject control) {
    return Asked(control, kImageControlGetOrigin);
}

inline ZoomFactor ZoomOf(ZelObject control) {
    ZoomFactor zoom = {1, 1};
    Send(control, kImageControlGetZoom, &zoom.numerator, &zoom.denominator);
    return zoom;
}

inline ZelObject PictureIn(ZelObject control) {
    return Asked(control, kImageControlGetPicture);
}

// Between the coordinates of the view and those of the picture; `conversion` is kImageControlViewToPicture or
// its opposite.
using PointConversion = MessageOf<void(int32_t count, POINT* points)>;
inline POINT Converted(ZelObject control, PointConversion conversion, POINT point) {
    Send(control, conversion, 1, &point);
    return point;
}

inline RECT Converted(ZelObject control, PointConversion conversion, const RECT& rect) {
    const POINT first = Converted(control, conversion, POINT{rect.left, rect.top});
    const POINT end = Converted(control, conversion, POINT{rect.right, rect.bottom});
    return {first.x, first.y, end.x, end.y};
}

// Between two opposite corners.
constexpr RECT BoxOf(POINT a, POINT b) {
    return {std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.x, b.x), std::max(a.y, b.y)};
}

// ---- Scrolling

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
inline int32_t ClampedToBar(int64_t position, const ScrollBarRecord& bar) {
    const int64_t last = int64_t{bar.maximum} - bar.page;
    return static_cast<int32_t>(std::max<int64_t>(std::min(position, last), bar.minimum));
}

inline void MoveBar(ZelObject control, int axis, int32_t position) {
    const ScrollBarRecord record = {.mask = kBarPosition, .position = position};
    Send(control, kImageControlSetScrollBar, axis, &record);
}

// How far the view should follow a pointer that has left it.
inline POINT DistanceToScroll(ZelObject control, POINT pointer) {
    POINT origin = OriginOf(control), distance = {};
    for (int axis : kAxes) {
        const int32_t inView = Along(axis, ViewRectOf(control)),
                      whole = Along(axis, DisplayedSizeOf(control));
        const int32_t at = Along(axis, pointer), start = Along(axis, origin);
        if (inView < whole && at > inView)
            Along(axis, distance) = std::min(at - inView, whole - inView - start);
        else if (inView < whole && at < 0)
            Along(axis, distance) = std::max(at, -start);
    }
    return distance;
}

// Without scroll bars the host is asked to. Answers how far the view did move.
inline POINT ScrollBy(ZelObject control, POINT distance) {
    const POINT before = OriginOf(control);
    ScrollBarRecord bars[2];
    if (Send(control, kImageControlGetScrollBar, kBarHorizontal, &bars[kBarHorizontal]) &&
        Send(control, kImageControlGetScrollBar, kBarVertical, &bars[kBarVertical])) {
        for (int axis : kAxes)
            MoveBar(control, axis,
                    ClampedToBar(int64_t{bars[axis].position} + Along(axis, distance), bars[axis]));
    } else {
        NotifyHost(control, kNotifyDragPosition, before.x + distance.x, before.y + distance.y);
    }
    Send(control, kImageControlRedraw);
    const POINT now = OriginOf(control);
    return {now.x - before.x, now.y - before.y};
}

} // namespace viewpane
