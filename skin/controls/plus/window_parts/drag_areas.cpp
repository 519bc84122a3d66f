/*
 * Lets an element move or size its window by the mouse. Both areas hand their input to a
 * WindowDrag, which takes the capture at the press and remembers the window and the cursor, both
 * in screen coordinates. Each later step passes the whole travel since the press to the follow
 * function, so steps do not add up errors.
 */
#include "skin/controls/plus/window_parts/drag_areas.h"

#include "platform/rects.h"
#include "platform/windows/cursors.h"
#include "platform/windows/messages.h"
#include "platform/windows/window_placement.h"
#include "skin/engine/element_calls.h"

namespace {

HWND WindowOf(ZelObject element) {
    return Send(element, kElementGetWindow);
}

void MoveWindowBy(ZelObject area, const RECT& start, POINT travel) {
    if (travel.x || travel.y)
        SetWindowPos(WindowOf(area), HWND_TOP, start.left + travel.x, start.top + travel.y, 0, 0, SWP_NOSIZE);
}

// Both the window and its root element have a say.
SIZE SmallestSize(ZelObject grip) {
    MINMAXINFO limits = {};
    // The record starts as zeros, so where the window fills in nothing the minimum of the root
    // element decides.
    SendMessageW(WindowOf(grip), WM_GETMINMAXINFO, 0, reinterpret_cast<LPARAM>(&limits));
    LayoutSpec root = {};
    Send(Send(Send(grip, kElementGetRoot), kRootGetElement), kElementGetLayoutSpec, 0, &root);
    return {std::max(limits.ptMinTrackSize.x, root.minimum.cx),
            std::max(limits.ptMinTrackSize.y, root.minimum.cy)};
}

// In a mirrored window the grip is at the left, and the right edge stays.
void ResizeWindowBy(ZelObject grip, const RECT& start, POINT travel) {
    const bool isMirrored = IsRightToLeft();
    // Mirrored, a window 300 wide at left 100 that is dragged by -20 gets width 320 and left 80,
    // so its right edge stays at 400.
    int32_t width = WidthOf(start) + (isMirrored ? -travel.x : travel.x);
    const int32_t height = HeightOf(start) + travel.y;
    const HWND window = WindowOf(grip);
    if (width < 0 || height < 0 || !window)
        return;
    const SIZE smallest = SmallestSize(grip);
    int32_t left = start.left;
    if (!isMirrored) {
        width = std::max(width, smallest.cx);
    } else if (width > smallest.cx) {
        left += travel.x;
    } else {
        // At the smallest width the left edge must not follow the pointer, or the right edge would
        // shift. The current left and width stay, and only the height still changes.
        RECT now = {};
        GetWindowRect(window, &now);
        left = now.left;
        width = WidthOf(now);
    }
    SetWindowPos(window, HWND_TOP, left, start.top, width, std::max(height, smallest.cy), SWP_SHOWWINDOW);
}

} // namespace

void WindowDrag::Begin(ZelObject element) {
    if (!SurfaceOf(element))
        return;
    Zel0SetGValue(kSlotCapture, element);
    if (Start start = {}; GetWindowRect(WindowOf(element), &start.window) && GetCursorPos(&start.cursor))
        start_ = start;
}

bool WindowDrag::TakeInput(ZelObject element, Input input, void (*follow)(ZelObject, const RECT&, POINT)) {
    const bool isHeld = Zel0GetGValue(kSlotCapture) == element;
    // Copied before the release clears start_, because the release still makes a last step from
    // it.
    const std::optional<Start> start = start_;
    if (input == Input::kLeftDown)
        Begin(element);
    if (input == Input::kLeftUp || input == Input::kDeactivated) {
        start_.reset();
        if (isHeld)
            Zel0SetGValue(kSlotCapture, nullptr);
    }
    // Kept from before the press or release was handled. Deactivation ends the drag without a
    // step.
    const bool isStep = isHeld && (input == Input::kMove || input == Input::kLeftUp);
    if (POINT cursor = {}; isStep && start && !isDisabled_ && GetCursorPos(&cursor))
        follow(element, start->window, {cursor.x - start->cursor.x, cursor.y - start->cursor.y});
    return isHeld || input != Input::kMove;
}

Word MoveArea::Handle(const Call& call) {
    switch (call.message) {
    case kMoveAreaSetDisabled:
        drag_.SetDisabled(call.A(kMoveAreaSetDisabled));
        return 0;
    case kElementInput: {
        // Moving the window runs other handlers, so the element holds on to itself until the base
        // has answered.
        const ObjectRef kept = ObjectRef::Keep(self);
        return drag_.TakeInput(self, call.A(kElementInput), MoveWindowBy) ? call.Base() : Word(0);
    }
    }
    return call.Base();
}

Word ResizeGrip::Handle(const Call& call) {
    switch (call.message) {
    case kResizeGripSetDisabled:
        drag_.SetDisabled(call.A(kResizeGripSetDisabled));
        return 0;
    case kElementInput: {
        const ObjectRef kept = ObjectRef::Keep(self);
        FollowWithCursor(call.A(kElementInput));
        return drag_.TakeInput(self, call.A(kElementInput), ResizeWindowBy) ? call.Base() : Word(0);
    }
    }
    return call.Base();
}

// The pointer runs ahead of the grip while it is dragged, and keeps its shape then.
void ResizeGrip::FollowWithCursor(Input input) {
    const HCURSOR sizing = LoadCursorW(nullptr, IsRightToLeft() ? IDC_SIZENESW : IDC_SIZENWSE);
    if (input == Input::kEnter || input == Input::kMove || input == Input::kLeftDown) {
        // Remembered only when the cursor really changes; otherwise the second move would store
        // the sizing cursor as the one to restore.
        if (const HCURSOR before = SetCursor(sizing); before != sizing)
            cursorBefore_ = before;
    } else if (input == Input::kLeave && cursorBefore_ && Zel0GetGValue(kSlotCapture) != self) {
        SetCursor(cursorBefore_);
    }
}
