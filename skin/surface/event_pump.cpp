// Sorts the messages of skinned windows and delivers them to the elements. Layout and repainting of what the
// elements changed follow each message, timers come last.
#include "skin/surface/event_pump.h"

#include "platform/system/clock.h"
#include "platform/windows/focus.h"
#include "platform/windows/input.h"
#include "platform/windows/window_painting.h"
#include "platform/windows/windows.h"
#include "port/port.h"
#include "skin/engine/element_calls.h"
#include "skin/surface/surface_object.h"

namespace {

GValueCallback programCallback = nullptr;
// The count of path changes that the layout files were last brought in line with.
int32_t knownPathChanges = 0;

// The cast to a signed type matters: left of or above the origin coordinates are negative, and
// 0xFFFB has to become -5, not 65531.
int16_t LowHalf(LPARAM value) {
    return static_cast<int16_t>(LOWORD(value));
}

int16_t HighHalf(LPARAM value) {
    return static_cast<int16_t>(HIWORD(value));
}

ZelObject SurfaceOfWindow(HWND window) {
    return CSurfaceManage::GetSurfaceManage()->GetSurface(window);
}

intptr_t ToPointerEvent(UINT message) {
    switch (message) {
    case WM_MOUSEMOVE:
        return static_cast<intptr_t>(PointerEvent::kMove);
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK: // the engine finds double clicks itself
        return static_cast<intptr_t>(PointerEvent::kLeftDown);
    case WM_LBUTTONUP:
        return static_cast<intptr_t>(PointerEvent::kLeftUp);
    case WM_RBUTTONDOWN:
        return static_cast<intptr_t>(PointerEvent::kRightDown);
    case WM_RBUTTONUP:
        return static_cast<intptr_t>(PointerEvent::kRightUp);
    case WM_MOUSEWHEEL:
        return static_cast<intptr_t>(PointerEvent::kWheel);
    }
    // Mouse messages without an event of their own, such as those of the middle button, end up
    // here. They are still delivered, but without a pointer record.
    return 0;
}

// ---- Sorting

constexpr int kNotForElements = 0;
// Any answer but 0 makes PumpSurfaceMessage dispatch the event and keep the message from
// DefWindowProcW.
constexpr int kDispatch = 1;
constexpr int kDispatchPaint = 2;

int SortPointer(const MSG& message, SurfaceEvent& event) {
    // Windows drops the request once it has sent WM_MOUSELEAVE, so it is renewed with each mouse
    // message.
    TRACKMOUSEEVENT request = {sizeof(request), TME_LEAVE, message.hwnd, 0};
    TrackMouseEvent(&request);
    event.code = ToPointerEvent(message.message);
    event.x = LowHalf(message.lParam);
    event.y = HighHalf(message.lParam);
    // The element with the capture decides the target, whichever window the message came to.
    if (ZelObject captured = Zel0GetGValue(kSlotCapture)) {
        event.target = SurfaceOf(captured);
        return kDispatch;
    }
    if (Zel0IsGValueFree(kSlotCapture))
        event.target = SurfaceOfWindow(message.hwnd);
    // The mouse is over nothing that can take it, so no element may stay hovered.
    if (!event.target)
        Zel0SetGValue(kSlotHover, nullptr);
    return event.target ? kDispatch : kNotForElements;
}

// `keeps`: the event is needed until the end of the message, whatever the answer is.
int Sort(const MSG& message, SurfaceEvent& event, bool* keeps) {
    *keeps = false;
    if (message.message >= WM_MOUSEFIRST && message.message <= WM_MOUSELAST)
        return SortPointer(message, event);
    switch (message.message) {
    case WM_KEYDOWN:
    case WM_KEYUP:
    case WM_SYSKEYDOWN:
    case WM_SYSKEYUP:
        *keeps = true;
        // Keys reach the elements here already, during sorting. The answer only settles whether
        // DefWindowProcW gets the key as well.
        return RouteKey(message, SurfaceOfWindow(message.hwnd)) ? kDispatch : kNotForElements;
    case WM_PAINT:
        event.kind = kEventPaint;
        event.target = SurfaceOfWindow(message.hwnd);
        return event.target ? kDispatchPaint : kNotForElements;
    case WM_ACTIVATE:
        if (LOWORD(message.wParam) > 2)
            return kNotForElements;
        // The low word is 0 when the window loses activation, 1 or 2 when it gains it. The code
        // carries the handle of the other window, which Deactivate passes on to the elements.
        event.kind = LOWORD(message.wParam) ? kEventActivate : kEventDeactivate;
        event.code = message.lParam;
        event.target = SurfaceOfWindow(message.hwnd);
        return kDispatch;
    case WM_ACTIVATEAPP:
        // Only the loss matters here. The event has no surface to aim at, but Deactivate finds the
        // elements through their slots.
        event.kind = kEventDeactivate;
        return message.wParam ? kNotForElements : kDispatch;
    case WM_MOUSELEAVE:
        event.code = static_cast<intptr_t>(PointerEvent::kLeftWindow);
        event.target = SurfaceOfWindow(message.hwnd);
        return event.target ? kDispatch : kNotForElements;
    case WM_TIMER:
        // Not dispatched, but kept: Zel0EndUseEvent runs the timers only when it gets an event, so
        // without `keeps` WM_TIMER would set nothing going.
        event.kind = kEventTimer;
        *keeps = true;
        return kNotForElements;
    }
    return kNotForElements;
}

// ---- What follows every message

void FlushRedraws() {
    const auto surfaces = SurfaceManagerInsides::Surfaces();
    if (surfaces.empty())
        return;
    Send(SurfaceManagerInsides::TimerWindow(), kTimerWindowPaintOff);
    for (const auto& [window, surface] : surfaces)
        Send(surface, kRootRepaintChanged);
}

// Layout files may lie somewhere else now.
void FollowPaths() {
    if (knownPathChanges == Zel0FSValGetModifyAccount())
        return;
    // Stored before the reload, so that a nested call finds nothing to do, and once more
    // afterwards, so that changes made by the reload itself don't start another one with the next
    // message.
    knownPathChanges = Zel0FSValGetModifyAccount();
    ObjectRef file = ObjectRef::New(kClassLayoutFile);
    Send(file, kFileReloadLinked);
    Send(file, kFileForgetReplaced);
    knownPathChanges = Zel0FSValGetModifyAccount();
}

// While messages keep coming, windows still get their paint 30 times a second.
void UpdateNowAndThen() {
    // Whole milliseconds: 2000 / 60 is 33. After an update at tick 1000 the next comes at 1034 at
    // the earliest.
    constexpr uint64_t kMilliseconds = 2 * 1000 / 60;
    static uint64_t next = 0;
    const uint64_t now = GetTickCount64();
    if (now <= next)
        return;
    next = now + kMilliseconds;
    UpdateAllSurfaceWindows();
}

bool IsWaiting(UINT first, UINT last) {
    MSG message;
    // PM_NOREMOVE leaves the message in the queue; this only looks.
    return PeekMessageW(&message, nullptr, first, last, PM_NOREMOVE);
}

void RunTimers() {
    // Held for the whole function, since handlers of the first tick may do anything, even drop the
    // timer.
    ObjectRef timer = ObjectRef::Keep(SurfaceManagerInsides::Timer());
    Send(timer, kTimerTickPrompt);
    // Idle work gives way to waiting keys, buttons and wheel turns. The range starts after
    // WM_MOUSEMOVE, so mere movement doesn't hold it up.
    if (!IsWaiting(WM_KEYFIRST, WM_KEYLAST) && !IsWaiting(WM_LBUTTONDOWN, WM_MOUSELAST))
        Send(timer, kTimerTickIdle);
}

// ---- Delivering

void DeliverPointer(const SurfaceEvent& event) {
    // The reference keeps the root alive while its handlers run, even if one of them closes the
    // window.
    const ObjectRef root = ObjectRef::Keep(Send(event.target, kSurfaceGetRoot));
    PointerRecord record = {event.x, event.y, {}, 8, event.message};
    const auto kind = static_cast<PointerEvent>(event.code);
    // Leaving the window has no position to report, so the root gets null instead of a record.
    const bool hasRecord = event.code && kind != PointerEvent::kLeftWindow;
    Send(root, kRootPointerEvent, kind, hasRecord ? &record : nullptr);
}

void Deactivate(const SurfaceEvent& event) {
    Send(event.target, kSurfaceDeactivated);
    // One element may be hovered, captured and focused at once; those already told are remembered
    // so that they aren't told again. The array is indexed by slot, so the three slot numbers must
    // stay below 3.
    ObjectRef told[3];
    for (int slot : {kSlotHover, kSlotCapture, kSlotFocus}) {
        ObjectRef element = ObjectRef::Keep(Zel0GetGValue(slot));
        if (!element || element == told[0] || element == told[1])
            continue;
        told[slot] = element;
        Send(element, kElementInput, Input::kDeactivated, event.code);
    }
    // The slot is read anew, because the elements may have changed it while they were being told.
    Send(SurfaceOf(Zel0GetGValue(kSlotHover)), kSurfaceDeactivated);
    CSurfaceManage* manager = CSurfaceManage::GetSurfaceManage();
    if (Send(manager->GetPopupSurface(), kSurfaceIsKind, kSurfacePopup))
        manager->DestroyPopupSurface();
}

} // namespace

// Sorts a message and says whether it needs dispatching. When `out` is filled, the caller owns the
// event and must hand it to Zel0EndUseEvent, even if the answer is 0. Redraws and path changes are
// followed up either way.
int Zel0EventKind(MSG* message, SurfaceEvent** out) {
    if (out)
        *out = nullptr;
    if (!message || !out)
        return kNotForElements;
    // A window procedure isn't given the time and the mouse position, so they are fetched from the
    // message being handled.
    message->time = static_cast<DWORD>(GetMessageTime());
    const DWORD position = GetMessagePos();
    message->pt = {LowHalf(position), HighHalf(position)};

    auto event = std::make_unique<SurfaceEvent>();
    event->message = message;
    bool keeps;
    const int answer = Sort(*message, *event, &keeps);
    if (answer || keeps) {
        // Balanced by the release in Zel0EndUseEvent.
        Zel0Retain(event->target); // until the event ends
        *out = event.release();
    }
    FlushRedraws();
    FollowPaths();
    return answer;
}

void Zel0DispatchEvent(SurfaceEvent** given) {
    if (!given || !*given)
        return;
    // Works on a copy, so nothing below reads the caller's event again after handlers have run.
    const SurfaceEvent event = **given;
    switch (event.kind) {
    case kEventPointer:
        DeliverPointer(event);
        FlushRedraws();
        UpdateNowAndThen();
        break;
    // Painting is followed by neither a flush nor an update of the windows, unlike pointer events
    // and deactivation.
    case kEventPaint:
        PaintSurfaceWindow(event.target);
        break;
    case kEventDeactivate:
        Deactivate(event);
        FlushRedraws();
        UpdateNowAndThen();
        break;
    case kEventActivate:
        Send(event.target, kSurfaceActivated);
        FlushRedraws();
        break;
    }
}

void Zel0EndUseEvent(SurfaceEvent** event) {
    if (!event || !*event)
        return;
    // Clearing the caller's pointer first makes a second call for the same event harmless.
    SurfaceEvent* ended = std::exchange(*event, nullptr);
    const bool wasPaint = ended->kind == kEventPaint;
    Zel0Release(ended->target);
    delete ended;
    // Else a timer whose drawing takes longer than a tick would go from paint to paint, and no timer of a
    // window would ever elapse.
    if (!wasPaint)
        RunTimers();
}

// Runs one message through sorting, delivery and ending, in that order. A timer message or an
// untaken key goes to DefWindowProcW and still reaches Zel0EndUseEvent with an event, so the
// timers run after it; with no event the last call does nothing.
LRESULT PumpSurfaceMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    MSG record = {window, message, wParam, lParam, 0, {}};
    SurfaceEvent* event = nullptr;
    LRESULT answer = 0;
    if (Zel0EventKind(&record, &event))
        Zel0DispatchEvent(&event);
    else
        answer = DefWindowProcW(window, message, wParam, lParam);
    Zel0EndUseEvent(&event);
    return answer;
}

GValueCallback Zel0SetGValueProc(GValueCallback callback) {
    return programCallback = callback;
}

void UpdateAllSurfaceWindows() {
    // UpdateWindow sends WM_PAINT directly, past the queue, and only to windows with something
    // left to paint.
    for (const auto& [window, surface] : SurfaceManagerInsides::Surfaces())
        UpdateWindow(window);
}

LRESULT TimerMessageHook(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    // The timer window has no elements, so only its ticks go through the pump.
    return (message == WM_TIMER ? PumpSurfaceMessage : DefWindowProcW)(window, message, wParam, lParam);
}

// Phase 0 carries the engine's slots over to Windows: capture and focus go to the window of the
// element. The program's callback hears of each slot and phase afterwards, and its answer is the
// one that counts.
int FollowElementSlots(int slot, ZelObject element, int phase) {
    if (phase == 0 && slot == kSlotCapture) {
        if (element)
            SetCapture(Send(SurfaceOf(element), kSurfaceGetWindow));
        else
            ReleaseCapture();
    } else if (phase == 0 && slot == kSlotFocus) {
        HWND window = Send(element, kElementGetWindow); // an edit field has one of its own
        if (!window)
            window = Send(SurfaceOf(element), kSurfaceGetWindow);
        SetFocus(window);
    }
    return programCallback ? programCallback(slot, element, phase) : 0;
}
