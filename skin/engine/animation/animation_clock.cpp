/*
 * Turns a periodic system timer into animation steps. The timer callback only posts a message, and
 * the window's handler takes the step on the thread that created the window. While a message waits
 * or its step runs, further ticks are dropped.
 */
#include "skin/engine/animation/animation_clock.h"

#include "platform/system/clock.h"
#include "platform/windows/messages.h"
#include "skin/engine/animation/animation.h"
#include "skin/engine/base/message_window.h"

#include <algorithm>

namespace {

constexpr UINT kTickMessage = 0x464;
constexpr char16_t kWindowClass[] = u"ZelAnimationMessageWndClass";
constexpr double kLongestPeriod = 60000;

} // namespace

AnimationClock::~AnimationClock() {
    Stop();
    if (window_)
        DestroyWindow(window_);
}

void AnimationClock::Start(ZelObject animation, int stepsInASecond) {
    Stop();
    animation_ = animation;
    if (!window_)
        window_ = NewMessageWindow(kWindowClass, HandleMessage);
    TIMECAPS caps = {};
    timeGetDevCaps(&caps, sizeof(caps));
    // The half rounds to the nearest millisecond: 60 steps a second give 17.17, cut to 17. A rate
    // of zero or less steps once a minute.
    const double period =
        stepsInASecond > 0 ? std::min(1000.0 / stepsInASecond + 0.5, kLongestPeriod) : kLongestPeriod;
    const UINT delay = std::min(std::max(static_cast<UINT>(period), caps.wPeriodMin), caps.wPeriodMax);
    timer_ = timeSetEvent(delay, 0, Tick, reinterpret_cast<uintptr_t>(this), TIME_PERIODIC);
}

void AnimationClock::Stop() {
    if (const UINT timer = std::exchange(timer_, 0))
        timeKillEvent(timer);
}

void AnimationClock::Tick(UINT, UINT, uintptr_t user, uintptr_t, uintptr_t) {
    auto* clock = reinterpret_cast<AnimationClock*>(user);
    if (!clock->isWaiting_.exchange(true))
        PostMessageW(clock->window_, kTickMessage, user, 0);
}

LRESULT AnimationClock::HandleMessage(HWND window, UINT message, WPARAM user, LPARAM more) {
    if (message != kTickMessage || !user)
        return DefWindowProcW(window, message, user, more);
    auto* clock = reinterpret_cast<AnimationClock*>(user);
    // The clock is a member of the animation, so this reference must also outlive the write to
    // isWaiting_ after the step.
    const ObjectRef kept = ObjectRef::Keep(clock->animation_);
    Animation::Of(kept)->Tick();
    clock->isWaiting_ = false;
    return 0;
}
