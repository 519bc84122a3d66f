// Two lists of timers: idle ones tick when no input waits, prompt ones always. The one window behind them
// gets a timer message every 16 ms while anybody needs it; what to do with it is told by whoever runs the
// windows.
#include "skin/engine/base/timers.h"

#include "platform/locks.h"
#include "platform/system/clock.h"
#include "platform/windows/timers.h"
#include "skin/engine/base/message_window.h"

#include <algorithm>
#include <memory>
#include <vector>

namespace {

// Shared, so that Tick can go on using an entry that is erased from its list while the lock is
// open. An element has at most one entry in each list.
struct Timer {
    int32_t interval;
    int64_t last;
    ZelObject element;
};

// Elements of other threads stop their timers when they go.
RecursiveMutex lock;
std::vector<std::shared_ptr<Timer>> idle GUARDED_BY(lock), prompt GUARDED_BY(lock);

auto Find(std::vector<std::shared_ptr<Timer>>& timers, ZelObject element) {
    return std::ranges::find(timers, element, [](const auto& timer) { return timer->element; });
}

// ---- The window

constexpr uintptr_t kTimerId = 52222;
constexpr char16_t kWindowClass[] = u"ZelTimerManMessageWndClass";

HWND window = nullptr;
WNDPROC hook = nullptr;
// The bits of those who need the window's timer. It runs while any bit is set.
uint32_t wanted GUARDED_BY(lock) = 0;

LRESULT WindowProcedure(HWND target, UINT message, WPARAM wParam, LPARAM lParam) {
    return (hook ? hook : DefWindowProcA)(target, message, wParam, lParam);
}

HWND TheWindow() {
    if (!window)
        window = NewMessageWindow(kWindowClass, WindowProcedure);
    return window;
}

// The lock is open while an element is notified, so handlers may start and stop timers, and the
// list may shrink below the index. Walking down and checking the index again copes with that.
void Tick(bool isPrompt) {
    const int64_t now = TicksNow();
    Guard guard(lock);
    const auto& timers = isPrompt ? prompt : idle;
    for (size_t i = timers.size(); i--;) {
        if (i >= timers.size())
            continue;
        const std::shared_ptr<Timer> timer = timers[i];
        if (timer->interval < 0 || now < timer->last + timer->interval)
            continue;
        // Counted from now and not from when it was due, so missed ticks are dropped: with
        // interval 10, due at 100 but seen at 135, the next comes at 145. Set before the
        // notification, so a nested Tick doesn't find the same timer due.
        timer->last = now;
        ObjectRef element = ObjectRef::Keep(timer->element);
        guard.unlock();
        Send(element, kElementNotify, kNotifyTimer);
        // Dropped before the lock is taken again: if this was the last reference, the element goes
        // without the lock held.
        element.Reset();
        guard.lock();
    }
}

} // namespace

int64_t TicksNow() {
    // Milliseconds times 60 / 1000, multiplied first to lose less: 50 ms give 3 ticks, 16 ms give
    // 0.
    return static_cast<int64_t>(GetTickCount64() * 6 / 100);
}

// Only the first bit set and the last one cleared touch the window's timer. With timers and paint
// both on (3), turning timers off leaves 2 and the timer runs on; turning paint off leaves 0 and
// ends it.
void WantTicks(uint32_t who, bool on) {
    uint32_t before, after;
    {
        const Guard guard(lock);
        before = wanted;
        wanted = after = on ? wanted | who : wanted & ~who;
    }
    if (!before && after)
        SetTimer(TheWindow(), kTimerId, 16, nullptr);
    else if (before && !after)
        KillTimer(window, kTimerId);
}

// A known timer gets the new interval but keeps its last tick. A prompt request moves an idle
// timer over; an idle request beside a prompt timer adds a second entry, so one element may be in
// both lists.
Word StartTimer(ZelObject element, int32_t interval, bool isPrompt) {
    if (!element)
        return 0;
    {
        Guard guard(lock);
        auto known = Find(isPrompt ? prompt : idle, element);
        if (known != (isPrompt ? prompt : idle).end()) {
            (*known)->interval = interval;
        } else if (auto waiting = Find(idle, element); isPrompt && waiting != idle.end()) {
            (*waiting)->interval = interval;
            prompt.push_back(*waiting);
            idle.erase(waiting);
        } else {
            (isPrompt ? prompt : idle)
                .push_back(std::make_shared<Timer>(Timer{interval, TicksNow(), element}));
        }
    }
    Send(element, kElementHasTimer);
    WantTicks(kWantTimers, true);
    return 1;
}

// Removes one entry, the prompt one first. The element hears that it has no timer only when
// neither list holds it any more, and the messages go out after the lock is released.
Word StopTimer(ZelObject element) {
    bool isLast, areAllGone;
    {
        Guard guard(lock);
        auto found = Find(prompt, element);
        if (found != prompt.end())
            prompt.erase(found);
        else if (found = Find(idle, element); found != idle.end())
            idle.erase(found);
        else
            return 0;
        isLast = Find(prompt, element) == prompt.end() && Find(idle, element) == idle.end();
        areAllGone = prompt.empty() && idle.empty();
    }
    if (isLast)
        Send(element, kElementHasNoTimer);
    if (areAllGone)
        WantTicks(kWantTimers, false);
    return 1;
}

void StopAllTimers(ZelObject element) {
    while (StopTimer(element)) {
    }
}

void EndTimers() {
    {
        Guard guard(lock);
        idle.clear();
        prompt.clear();
    }
    // The timer is ended while its window still exists. The hook goes next, so that the messages
    // of DestroyWindow reach the default procedure and not the hook.
    WantTicks(kWantTimers | kWantPaint, false);
    hook = nullptr;
    if (HWND old = std::exchange(window, nullptr)) {
        DestroyWindow(old);
        UnregisterClassW(kWindowClass, nullptr);
    }
}

Word TimerObject::Handle(const Call& call) {
    switch (call.message) {
    case kTimerStart:
    case kTimerStartPrompt:
        return StartTimer(call.B(kTimerStart), call.A(kTimerStart), call.message == kTimerStartPrompt);
    case kTimerStop:
        return StopTimer(call.B(kTimerStop));
    case kTimerTickIdle:
        Tick(false);
        return 1;
    case kTimerTickPrompt:
        Tick(true);
        return 1;
    }
    return call.Base();
}

Word TimerWindowHook::Handle(const Call& call) {
    switch (call.message) {
    case kTimerWindowSetHook:
        // Made before the hook is set, so that a first hook doesn't see the messages of the
        // window's creation.
        TheWindow();
        hook = call.B(kTimerWindowSetHook);
        return 0;
    case kTimerWindowRemoveHook:
        hook = nullptr;
        return 0;
    case kTimerWindowTimersOn:
    case kTimerWindowTimersOff:
        WantTicks(kWantTimers, call.message == kTimerWindowTimersOn);
        return 0;
    case kTimerWindowPaintOn:
    case kTimerWindowPaintOff:
        WantTicks(kWantPaint, call.message == kTimerWindowPaintOn);
        return 0;
    }
    return call.Base();
}
