// Private: lets an animation step at regular times.
#pragma once

#include "platform/types.h"
#include "skin/engine/engine.h"

#include <atomic>

// Ticks on a thread of its own, and posts one message at a time to the thread that started it.
class AnimationClock {
public:
    AnimationClock() = default;
    AnimationClock(const AnimationClock&) = delete;
    ~AnimationClock();

    void Start(ZelObject animation, int stepsInASecond);
    void Stop();

private:
    static void Tick(UINT timer, UINT, uintptr_t clock, uintptr_t, uintptr_t);
    static LRESULT HandleMessage(HWND window, UINT message, WPARAM clock, LPARAM);

    ZelObject animation_ = nullptr;
    HWND window_ = nullptr;
    UINT timer_ = 0;
    std::atomic<bool> isWaiting_ = false;
};
