// For tests: how long a part of a journey takes, in seconds.
#pragma once

#include "platform/windows/timers.h"

#include <algorithm>
#include <chrono>
#include <functional>

inline double SecondsFor(const std::function<void()>& work) {
    using Clock = std::chrono::steady_clock;
    const Clock::time_point start = Clock::now();
    work();
    return std::chrono::duration<double>(Clock::now() - start).count();
}

// The longest time in which no message was handled.
inline double LongestStopDuring(const std::function<void()>& work) {
    using Clock = std::chrono::steady_clock;
    static Clock::time_point last;
    static Clock::duration longest;
    last = Clock::now();
    longest = {};
    const uintptr_t timer = SetTimer(nullptr, 0, 10, [](HWND, UINT, uintptr_t, DWORD) {
        longest = std::max(longest, Clock::now() - last);
        last = Clock::now();
    });
    work();
    KillTimer(nullptr, timer);
    return std::chrono::duration<double>(longest).count();
}
