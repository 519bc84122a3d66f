// For tests: how long a part of a journey takes, in seconds, and how much memory.
#pragma once

#include "app/journeys/harness/user.h"
#include "app/shell/dialogs/progress_dialog.h"
#include "platform/windows/timers.h"

#include <algorithm>
#include <chrono>
#include <functional>
#include <sys/resource.h>
#include <utility>

inline double SecondsFor(const std::function<void()>& work) {
    using Clock = std::chrono::steady_clock;
    const Clock::time_point start = Clock::now();
    work();
    return std::chrono::duration<double>(Clock::now() - start).count();
}

// The most that this process has held so far.
inline long MostMegabytes() {
    rusage usage = {};
    getrusage(RUSAGE_SELF, &usage);
    return usage.ru_maxrss / 1024;
}

// From Esc, once the bar has come so far, until the page is free again. A key that is pressed during a stop
// under the bar waits for its end besides.
inline double SecondsToCancel(int percent, PageSlot page) {
    WaitFor("the bar", [&] { return ProgressIsOpen() && std::atoi(TextOf("view").c_str()) >= percent; });
    return SecondsFor([&] {
        Press("Esc");
        WaitForPage(page);
    });
}

// The longest times in which no message was handled.
struct Stops {
    double withoutBar = 0, withBar = 0;
};

inline Stops LongestStopsDuring(const std::function<void()>& work) {
    using Clock = std::chrono::steady_clock;
    static Clock::time_point last;
    static Stops stops;
    static bool hadBar;
    last = Clock::now();
    stops = {};
    hadBar = ProgressIsOpen();
    const uintptr_t timer = SetTimer(nullptr, 0, 10, [](HWND, UINT, uintptr_t, DWORD) {
        const Clock::time_point now = Clock::now();
        double& longest = std::exchange(hadBar, ProgressIsOpen()) ? stops.withBar : stops.withoutBar;
        longest = std::max(longest, std::chrono::duration<double>(now - std::exchange(last, now)).count());
    });
    work();
    KillTimer(nullptr, timer);
    return stops;
}
