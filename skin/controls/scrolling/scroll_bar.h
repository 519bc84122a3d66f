// Private: the scroll bar. It is a container whose layout shows the position: the areas before and after the
// thumb, and a proportional thumb itself, have weights that the bar sets.
#pragma once

#include "skin/controls/controls.h"
#include "skin/engine/element_calls.h"

struct ScrollBar : ZelClass<ScrollBar, kClassScrollBar, kClassFocusStrip> {
    // In the order of their numbers in kNotifyScrollEnded.
    enum class Part { kBackArrow, kForwardArrow, kBackPage, kForwardPage, kThumb };

    int32_t minimum = 0;
    int32_t position = 0;
    int32_t maximum = 105; // positions end where a page is left
    int32_t page = 5;
    int32_t pageStep = 5;
    int32_t lineStep = 1;
    int32_t repeatDelay = 24; // 1/60 s
    int32_t repeatInterval = 3;
    bool notifies = true;
    bool pageClicksStep = true;

    bool hasRepeatTimer = false;
    bool isRepeating = false; // the delay is over
    bool isHeld = false;
    bool isDragging = false;
    bool wasDragged = false;

    void OnCreate() { Send(self, kElementSetTakesFocus, 0); }
    void OnDestroy();
    Word Handle(const Call& call);

private:
    struct Weights {
        int32_t before, after, thumb;
    };

    template <Part part>
    static intptr_t HandlePart(ZelObject element, uint32_t code, intptr_t param, intptr_t bar);
    static ControlHandler HandlerOf(ZelObject part);

    ZelObject Find(Part part) const;
    bool IsHorizontal() const { return Send(self, kContainerIsHorizontal); }
    bool IsMirrored() const;
    bool StartsAtRight() const;
    int32_t LengthOf(SIZE size) const { return IsHorizontal() ? size.cx : size.cy; }
    int32_t LastPosition() const;

    void SetPosition(int64_t wanted);
    void SetInfo(const ScrollInfo& info);
    void GetInfo(ScrollInfo& info) const;
    bool HasProportionalThumb() const;
    void Arrange();
    void Arrange(const Weights& weights);
    void HoverThumb();

    Word Step(ScrollStep step, const POINT* point = nullptr);
    int64_t PageBackTarget(const POINT* point) const;
    int64_t PageForwardTarget(const POINT* point) const;
    int64_t RoundedToPages(int64_t distance) const;
    Word TakeArrow(ZelObject element, uint32_t code, Part part, Word param);
    Word TakeThumb(ZelObject thumb, uint32_t code, Word param);
    Word Drag(const POINT& moved);
    Word Tell(uint32_t code, int32_t how);
    void Repeat(ZelObject element, uint32_t code);
    void StartRepeat(ZelObject element);
};
