/*
 * Keeps a position within a range and shows it by the layout: the areas before and after the thumb
 * get weights that push it into place. Children known by name receive a handler that leads back to
 * the bar, where arrows and page areas go through TakeArrow and Step, and the thumb through
 * TakeThumb and Drag. Steps set the position and derive the weights from it; a drag goes the other
 * way, from pixels to weights and position, until the release lays the bar out by position again.
 * The drag record is shared by all bars and filled at the press, so Drag relies on a press before
 * it.
 */
#include "skin/controls/scrolling/scroll_bar.h"

#include <algorithm>
#include <iterator>

namespace {

// In the order of Part, which serves as the index here and, in HandlerOf, for the table of
// handlers too.
constexpr const char* kPartNames[] = {"polarul", "polardr", "pageul", "pagedr", "thumb"};

// One thumb is dragged at a time. Lengths in pixels.
struct {
    int32_t start = 0;                     // the position then
    int32_t freeBefore = 0, freeAfter = 0; // how far the thumb can go
    // Becomes the thumb's weight during a drag, next to areas that are weighed in pixels as well.
    int32_t thumb = 0;
} drag;

// The right and lower borders are outside, so an empty size contains no point.
bool IsWithin(const POINT& point, const SIZE& size) {
    return point.x >= 0 && point.y >= 0 && point.x < size.cx && point.y < size.cy;
}

} // namespace

// The parts may live on in somebody's hands.
void ScrollBar::OnDestroy() {
    ForEachChild(self, [](ZelObject child, int) {
        // Only the parts that the bar would have given its handler lose it; that handler carries a
        // pointer to the bar.
        if (HandlerOf(child))
            Send(child, kElementSetHandler);
    });
}

Word ScrollBar::Handle(const Call& call) {
    // Listeners are told from within these calls and may drop the last other reference to the bar.
    const ObjectRef kept = ObjectRef::Keep(self);
    // Lays out again only for a new value. The position stays as it is; bringing it into range is
    // the work of SetPosition.
    auto change = [&](int32_t& field, MessageOf<void(int32_t)> message) {
        const int32_t value = call.A(message);
        if (std::exchange(field, value) != value)
            Arrange();
        return 1;
    };
    switch (call.message) {
    case kScrollGetPosition:
        return position;
    case kScrollSetPosition:
        SetPosition(static_cast<int32_t>(call.A(kScrollSetPosition)));
        return 1;
    case kScrollGetInfo:
        if (ScrollInfo* info = call.B(kScrollGetInfo)) {
            GetInfo(*info);
            return 1;
        }
        return 0;
    case kScrollSetInfo:
        if (const ScrollInfo* info = call.B(kScrollSetInfo)) {
            SetInfo(*info);
            return 1;
        }
        return 0;
    case kScrollSetMinimum:
        return change(minimum, kScrollSetMinimum);
    case kScrollSetMaximum:
        return change(maximum, kScrollSetMaximum);
    case kScrollSetPage:
        return change(page, kScrollSetPage);
    case kScrollSetPageStep:
        pageStep = call.A(kScrollSetPageStep);
        return 1;
    case kScrollSetLineStep:
        lineStep = call.A(kScrollSetLineStep);
        return 1;
    case kScrollSetPageClickSteps:
        pageClicksStep = call.A(kScrollSetPageClickSteps);
        return 1;
    case kScrollSetRepeatDelay:
        repeatDelay = call.A(kScrollSetRepeatDelay);
        return 1;
    case kScrollSetRepeatInterval:
        repeatInterval = call.A(kScrollSetRepeatInterval);
        return 1;
    case kScrollEnableArrows: {
        const int32_t which = call.A(kScrollEnableArrows);
        // 0 enables both arrows, 1 only the forward one, 2 only the back one, and another value
        // neither.
        Send(Find(Part::kBackArrow), kElementSetEnabled, which == 0 || which == 2);
        Send(Find(Part::kForwardArrow), kElementSetEnabled, which == 0 || which == 1);
        return 1;
    }

    case kScrollGetSnapDistance:
    case kScrollSetSnapDistance:
        return Send(Find(Part::kThumb), call.message, call.a, call.b);
    case kScrollGetThumbMinimum:
    case kScrollSetThumbMinimum: {
        const ZelObject thumb = Find(Part::kThumb);
        // Read first in both cases, so that setting the length along the bar keeps the minimum
        // across it.
        SIZE least = {};
        Send(thumb, kElementGetMinimumSize, 0, &least);
        if (call.message == kScrollGetThumbMinimum)
            return LengthOf(least);
        (IsHorizontal() ? least.cx : least.cy) = call.A(kScrollSetThumbMinimum);
        Send(thumb, kElementSetMinimumSize, 0, &least);
        return thumb != nullptr;
    }
    case kScrollGetThumbMode:
        return Send(Find(Part::kThumb), IsHorizontal() ? kElementGetWidthMode : kElementGetHeightMode);
    case kScrollSetThumbMode:
        Send(Find(Part::kThumb), IsHorizontal() ? kElementSetWidthMode : kElementSetHeightMode,
             call.A(kScrollSetThumbMode));
        return 0;

    case kLoaded:
        Arrange();
        break;
    case kElementRepaint:
        if (isDragging)
            HoverThumb();
        break;
    case kNodeInsertChild: {
        // The child must have its name by now, since the handler is chosen by name at this moment
        // and not later.
        const ZelObject child = call.A(kNodeInsertChild);
        const Word accepted = call.Base();
        if (const ControlHandler handler = accepted ? HandlerOf(child) : nullptr)
            Send(child, kElementSetHandler, handler, self);
        return accepted;
    }
    case kNodeRemoveChild: {
        // Held because HandlerOf still reads the child after the base has taken it out.
        const ObjectRef child = ObjectRef::Keep(call.B(kNodeRemoveChild));
        const Word removed = call.Base();
        if (removed && HandlerOf(child))
            Send(child, kElementSetHandler);
        return removed;
    }
    }
    return call.Base();
}

// ---- Its parts

ZelObject ScrollBar::Find(Part part) const {
    // Looked up anew each time, so parts can come and go without a stale pointer in the bar.
    return FindBelow(self, kPartNames[static_cast<int>(part)]);
}

ControlHandler ScrollBar::HandlerOf(ZelObject part) {
    constexpr ControlHandler kHandlers[] = {HandlePart<Part::kBackArrow>, HandlePart<Part::kForwardArrow>,
                                            HandlePart<Part::kBackPage>, HandlePart<Part::kForwardPage>,
                                            HandlePart<Part::kThumb>};
    // A part of another class is still found by name for the layout but gets no handler. The
    // comparison answers 0 for equal names.
    if (IsA(part, kClassButton))
        for (size_t i = 0; i < std::size(kPartNames); i++)
            if (!Send(part, kNodeCompareName, 0, kPartNames[i]))
                return kHandlers[i];
    return nullptr;
}

template <ScrollBar::Part part>
intptr_t ScrollBar::HandlePart(ZelObject element, uint32_t code, intptr_t param, intptr_t user) {
    // `user` is the bar that was passed along with the handler. Both objects are held because a
    // listener may destroy either one during the notice.
    const ObjectRef kept = ObjectRef::Keep(reinterpret_cast<ZelObject>(user));
    const ObjectRef keptPart = ObjectRef::Keep(element);
    ScrollBar* bar = Of(kept);
    if (!bar)
        return 0;
    return part == Part::kThumb ? bar->TakeThumb(element, code, param)
                                : bar->TakeArrow(element, code, part, param);
}

bool ScrollBar::IsMirrored() const {
    return IsRightToLeft() && IsHorizontal();
}

// Where lines run from the right, the first parts lie at the right of the thumb.
bool ScrollBar::StartsAtRight() const {
    if (!IsMirrored())
        return false;
    const ZelObject thumb = Find(Part::kThumb);
    bool isPast = false;
    bool startsThere = false;
    // Goes through the children in their order: a back part that comes before the thumb lies to
    // its right when lines run from there. With the forward parts first, the back parts are at the
    // left even in a mirrored bar.
    ForEachChild(self, [&](ZelObject child, int) {
        isPast |= child == thumb;
        startsThere |= !isPast && (child == Find(Part::kBackArrow) || child == Find(Part::kBackPage));
    });
    return startsThere;
}

bool ScrollBar::HasProportionalThumb() const {
    const ZelObject thumb = Find(Part::kThumb);
    // A bar without a thumb counts as proportional, which spares the callers a case of their own.
    return !thumb ||
           Send(thumb, IsHorizontal() ? kElementGetWidthMode : kElementGetHeightMode) == kSizeWeighted;
}

void ScrollBar::Arrange() {
    const bool isProportional = HasProportionalThumb();
    // Everything fits on one page: a proportional thumb fills the whole track, while one of fixed
    // length stays at the start with all the room behind it.
    if (page >= maximum)
        return Arrange({0, isProportional ? 0 : 1, isProportional ? 1 : 0});
    // With minimum 0, maximum 100, page 20 and position 30 the weights are 30, 50 and 20.
    const int32_t before = position - minimum;
    Arrange({before, maximum - page - before, page});
}

void ScrollBar::Arrange(const Weights& weights) {
    const bool isHorizontal = IsHorizontal();
    bool changed = false;
    auto weigh = [&](Part part, int32_t weight) {
        const ZelObject element = Find(part);
        SIZE spec = {};
        // A bar may lack this part; then there is nothing to weigh.
        if (!Send(element, kElementGetSpec, 0, &spec))
            return;
        // Refers into spec, so the exchange below both compares the old weight and writes the new
        // one for the store.
        LONG& length = isHorizontal ? spec.cx : spec.cy;
        if (std::exchange(length, weight) == weight)
            return;
        Send(element, kElementStoreSpec, 0, &spec);
        changed = true;
    };
    weigh(Part::kBackPage, weights.before);
    weigh(Part::kForwardPage, weights.after);
    // A thumb of fixed length keeps its own measure.
    if (HasProportionalThumb())
        weigh(Part::kThumb, weights.thumb);
    // One redraw for all the parts together, and none if the weights were right already.
    if (changed && Send(self, kElementIsVisible))
        Send(self, kElementRedraw);
}

// The thumb that is dragged comes to lie under the pointer by the layout, not by a move of the mouse.
void ScrollBar::HoverThumb() {
    const ObjectRef thumb = ObjectRef::Keep(Find(Part::kThumb));
    POINT point = {};
    // A thumb that is hovered already ends this, so repeated repaints do not send it kEnter again.
    if (!thumb || (StateOf(thumb) & kStateHovered) || !GetCursorIn(thumb, &point) ||
        !Send(thumb, kElementIsInside, 0, &point))
        return;
    Zel0SetGValue(kSlotHover, thumb);
    Send(thumb, kElementInput, Input::kEnter);
}

// ---- The position

int32_t ScrollBar::LastPosition() const {
    // The maximum counts from the minimum: with minimum 10, maximum 100 and page 20 the last
    // position is 90. A page longer than the maximum leaves only the minimum.
    return minimum + std::max(0, maximum - page);
}

void ScrollBar::SetPosition(int64_t wanted) {
    // Callers add steps in 64 bits, so a sum beyond the 32-bit range is cut to the limits before
    // it is narrowed.
    position = static_cast<int32_t>(std::max<int64_t>(minimum, std::min<int64_t>(wanted, LastPosition())));
    // Needed for an unchanged position too: after a drag the weights are still in pixels, and this
    // brings them back.
    Arrange();
}

void ScrollBar::GetInfo(ScrollInfo& info) const {
    const auto fill = [&](uint32_t bit, int32_t& field, int32_t value) {
        // Fields that the mask does not name keep what the caller had in them.
        if (info.mask & bit)
            field = value;
    };
    fill(kScrollMinimum, info.minimum, minimum);
    fill(kScrollMaximum, info.maximum, maximum);
    fill(kScrollPosition, info.position, position);
    fill(kScrollPage, info.page, page);
    fill(kScrollPageStep, info.pageStep, pageStep);
    fill(kScrollLineStep, info.lineStep, lineStep);
}

void ScrollBar::SetInfo(const ScrollInfo& info) {
    bool changed = false;
    auto take = [&](uint32_t bit, int32_t& field, int32_t value) {
        if (info.mask & bit)
            changed |= std::exchange(field, value) != value;
    };
    // The limits are taken before the position, so that a new position is measured against the new
    // ones.
    take(kScrollMinimum, minimum, info.minimum);
    take(kScrollMaximum, maximum, info.maximum);
    take(kScrollPage, page, info.page);
    take(kScrollPageStep, pageStep, info.pageStep);
    take(kScrollLineStep, lineStep, info.lineStep);
    if ((info.mask & kScrollPosition) && info.position != position)
        SetPosition(info.position);
    else if (changed)
        SetPosition(position);
}

// ---- Steps

// A jump covers whole pages.
int64_t ScrollBar::RoundedToPages(int64_t distance) const {
    // Goes past the distance, by up to one page: with a step of 10, a distance of 0 gives 10, 20
    // gives 30 and 25 gives 30. So even a press right beside the thumb moves it.
    return pageStep ? (distance + pageStep) / pageStep * pageStep : distance;
}

int64_t ScrollBar::PageBackTarget(const POINT* point) const {
    const ZelObject area = Find(Part::kBackPage);
    const SIZE size = SizeOf(area);
    // In this mode a press moves by one page and stops once the pointer is off the area, as when
    // the thumb has come to lie under it.
    if (pageClicksStep)
        return point && area && !IsWithin(*point, size) ? position : int64_t{position} - pageStep;
    if (!area)
        return position;
    const int32_t length = LengthOf(size);
    const int32_t at = !point ? 0 : IsHorizontal() ? point->x : point->y;
    const int64_t range = int64_t{position} - minimum;
    int64_t distance = 0;
    // The distance grows away from the thumb, which is at the far end of the area, or at its near
    // end when mirrored. At position 60 from minimum 0, a press at 25 of 100 pixels gives 45,
    // which page steps of 10 make 50, so the target is 10.
    if (length)
        distance = IsMirrored() ? range * at / length : int64_t{length - at} * range / length;
    return position - RoundedToPages(distance);
}

int64_t ScrollBar::PageForwardTarget(const POINT* point) const {
    const ZelObject area = Find(Part::kForwardPage);
    const SIZE size = SizeOf(area);
    if (pageClicksStep)
        return point && area && !IsWithin(*point, size) ? position : int64_t{position} + pageStep;
    // A point within the area also means that its length is not zero, which the division below
    // depends on.
    if (!area || !point || !IsWithin(*point, size))
        return position;
    const int32_t length = LengthOf(size);
    const int32_t at = IsHorizontal() ? point->x : point->y;
    // What is left up to LastPosition. With 50 left, a press at 40 of 100 pixels gives 20, and
    // page steps of 10 make that 30.
    const int64_t range = int64_t{maximum} - page + minimum - position;
    return position + RoundedToPages(range * (IsMirrored() ? length - at : at) / length);
}

Word ScrollBar::Step(ScrollStep step, const POINT* point) {
    int64_t target = position;
    switch (step) {
    case ScrollStep::kLineBack:
        target -= lineStep;
        break;
    case ScrollStep::kLineForward:
        target += lineStep;
        break;
    case ScrollStep::kPageBack:
        target = PageBackTarget(point);
        break;
    case ScrollStep::kPageForward:
        target = PageForwardTarget(point);
        break;
    case ScrollStep::kToStart:
        target = minimum;
        break;
    case ScrollStep::kToEnd:
        target = LastPosition();
        break;
    case ScrollStep::kDrag:
        break;
    }
    // The target is not clamped yet, so a step beyond the last position passes here and is told.
    if (target == position)
        return 0;
    SetPosition(target);
    return Tell(kNotifyScrolled, static_cast<int32_t>(step));
}

Word ScrollBar::Tell(uint32_t code, int32_t how) {
    // Lives on the stack, so listeners may use it only during the notice.
    ScrollMoved moved = {position, how};
    return notifies ? Notify(self, code, &moved) : Word(0);
}

// ---- Arrows and the areas beside the thumb

Word ScrollBar::TakeArrow(ZelObject element, uint32_t code, Part part, Word param) {
    // Comes first, so that the timer for the next tick is set before Step tells anybody.
    Repeat(element, code);
    const bool isPage = part == Part::kBackPage || part == Part::kForwardPage;
    const ScrollStep step = static_cast<ScrollStep>(part); // both count alike
    switch (code) {
    case kNotifyPress: {
        const auto* record = param.As<const PointerRecord*>();
        const POINT point = record ? POINT{record->x, record->y} : POINT{};
        return Step(step, isPage && record ? &point : nullptr);
    }
    case kNotifyTimer: {
        if (!isHeld)
            return 0;
        // A point that IsWithin refuses for any size, standing for a pointer that is not over the
        // area.
        POINT point = {-1, -1};
        if (isPage && !GetCursorIn(element, &point))
            point = {-1, -1};
        return Step(step, isPage ? &point : nullptr);
    }
    case kNotifyClick:
    case kNotifyPressEnded:
        return Tell(kNotifyScrollEnded, static_cast<int32_t>(part));
    }
    return 0;
}

// It goes on while the part is held and the pointer stays over it.
void ScrollBar::Repeat(ZelObject element, uint32_t code) {
    constexpr uint32_t kMovedOver = kNotifyInput + static_cast<uint32_t>(Input::kMove);
    constexpr int32_t kPaused = -1;
    switch (code) {
    case kNotifyPress:
        isHeld = true;
        StartRepeat(element);
        break;
    case kNotifyTimer:
        // The first tick ends the delay; from here on StartRepeat uses the shorter or longer
        // interval instead.
        isRepeating |= hasRepeatTimer;
        if (isHeld)
            StartRepeat(element);
        break;
    case kNotifyCaptureLost:
    case kNotifyClick:
    case kNotifyPressEnded:
        isHeld = false;
        // Leaves the timer of the element alone unless the bar has started it.
        if (hasRepeatTimer || isRepeating) {
            hasRepeatTimer = isRepeating = false;
            Send(element, kTimerStop);
        }
        break;
    case kMovedOver:
        if (!isHeld || !(StateOf(element) & kStatePressed))
            break;
        // Leaving the part only pauses the timer. The hold goes on, so coming back starts the
        // steps again without a new press.
        if (StateOf(element) & kStateHovered)
            StartRepeat(element);
        else
            Send(element, kTimerStart, kPaused);
        break;
    }
}

void ScrollBar::StartRepeat(ZelObject element) {
    Send(element, kTimerStart, isRepeating ? repeatInterval : repeatDelay);
    hasRepeatTimer = true;
}

// ---- Thumb

Word ScrollBar::TakeThumb(ZelObject thumb, uint32_t code, Word param) {
    switch (code) {
    case kNotifyPress: {
        // How far the thumb can push into an area: one of 60 pixels with a minimum of 10 gives 50.
        auto lengthBeyondMinimum = [&](Part part) {
            const ZelObject area = Find(part);
            SIZE least = {};
            Send(area, kElementGetMinimumSize, 0, &least);
            return LengthOf(SizeOf(area)) - LengthOf(least);
        };
        drag = {position, lengthBeyondMinimum(Part::kBackPage), lengthBeyondMinimum(Part::kForwardPage),
                LengthOf(SizeOf(thumb))};
        isDragging = isHeld = true;
        return 1;
    }
    case kNotifyDragStart:
    case kNotifyDragEnd:
        return Notify(self, code, param);
    case kNotifyDrag:
        return param ? Drag(*param.As<const POINT*>()) : Word(0);
    case kNotifyClick:
    case kNotifyPressEnded:
        isDragging = wasDragged = false;
        // Replaces the pixel weights of the drag by those of the position, so the thumb settles
        // where the position puts it.
        SetPosition(position);
        // The end is told once for each press, even if a second ending notice follows.
        return std::exchange(isHeld, false) ? Tell(kNotifyScrollEnded, static_cast<int32_t>(Part::kThumb))
                                            : Word(1);
    }
    return 0;
}

Word ScrollBar::Drag(const POINT& moved) {
    const int32_t room = drag.freeBefore + drag.freeAfter;
    // Both areas are at their minimum, so the thumb cannot move, and there is nothing to divide
    // by.
    if (room < 1)
        return 0;
    const int32_t before = position;
    const int32_t distance = IsHorizontal() ? moved.x : moved.y;
    if (distance) {
        wasDragged = true;
        // The distance counts from the press. With 50 pixels free before and 90 after, 20 forward
        // gives 70 of 140; where the first parts lie at the right, moving left is what goes
        // forward.
        const int32_t free = std::clamp(drag.freeBefore + (StartsAtRight() ? -distance : distance), 0, room);
        // Weighed by pixels and not by the rounded position, so the thumb follows the pointer even
        // when one pixel is worth many positions or none.
        Arrange({free, room - free, drag.thumb});
        const int32_t range = std::max(0, maximum - page);
        // A range of 80 at 70 of 140 pixels gives 40 above the minimum. The product is taken in 64
        // bits because it can exceed 32.
        position = minimum + static_cast<int32_t>(int64_t{range} * free / room);
    } else if (std::exchange(wasDragged, false)) {
        // Back at the point of the press the old position is restored exactly, where working it
        // out from pixels could round it to another one.
        SetPosition(drag.start);
    }
    // Small moves can leave the position unchanged, and then nobody is told.
    return position != before ? Tell(kNotifyDrag, static_cast<int32_t>(ScrollStep::kDrag)) : Word(0);
}
