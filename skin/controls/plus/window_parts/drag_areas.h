// Private: the areas by which a window without a frame is moved and sized.
#pragma once

#include "skin/controls/controls.h"
#include "skin/controls/plus/window_parts.h"

#include <optional>

// From the press on an element to the release.
class WindowDrag {
public:
    // The mouse input of both areas. Calls `follow` for each step that the window is to make. False for a
    // move that the class below must not see.
    bool TakeInput(ZelObject element, Input input,
                   void (*follow)(ZelObject, const RECT& start, POINT travel));
    void SetDisabled(bool isDisabled) { isDisabled_ = isDisabled; }

private:
    struct Start {
        POINT cursor;
        RECT window;
    };
    void Begin(ZelObject element);

    std::optional<Start> start_;
    bool isDisabled_ = false;
};

struct MoveArea : ZelClass<MoveArea, kClassMoveArea, kClassContainer> {
    Word Handle(const Call& call);

private:
    WindowDrag drag_;
};

struct ResizeGrip : ZelClass<ResizeGrip, kClassResizeGrip, kClassButton> {
    Word Handle(const Call& call);

private:
    void FollowWithCursor(Input input);

    WindowDrag drag_;
    HCURSOR cursorBefore_ = nullptr;
};
