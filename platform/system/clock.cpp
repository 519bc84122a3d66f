/*
 * Tells the time and runs callbacks at set intervals, each timer on a detached thread of its own.
 * timeSetEvent enters a timer in a shared map under a new id; RunTimer sleeps on the timer's
 * condition variable, so timeKillEvent can wake it early, and removes the entry when it ends.
 * Thread and killer share ownership of the timer. The lock of the map and that of a timer are
 * never held together, which rules out a deadlock between them. The tick functions share one
 * clock, which tests can set to a fixed time.
 */
#include "platform/system/clock.h"

#include "platform/locks.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <ctime>
#include <map>
#include <memory>
#include <system_error>
#include <thread>

namespace {

constexpr TIMECAPS kPeriods = {1, 1'000'000};

std::atomic<uint64_t> standingAt = 0;

// The split is localtime_r or gmtime_r. A tm counts years from 1900 and months from 0, so 125 and
// 0 become January 2025.
void Fill(SYSTEMTIME* time, tm* (*split)(const time_t*, tm*)) {
    timespec now;
    clock_gettime(CLOCK_REALTIME, &now);
    tm parts = {};
    split(&now.tv_sec, &parts);
    *time = {WORD(parts.tm_year + 1900), WORD(parts.tm_mon + 1),       WORD(parts.tm_wday),
             WORD(parts.tm_mday),        WORD(parts.tm_hour),          WORD(parts.tm_min),
             WORD(parts.tm_sec),         WORD(now.tv_nsec / 1'000'000)};
}

// Two flags for two directions: stopped is the killer's request, ended the thread's reply that no
// callback will follow. The thread's id tells timeKillEvent whether it was called from within the
// callback.
struct Timer {
    Mutex lock;
    std::condition_variable changed;
    std::thread::id thread GUARDED_BY(lock);
    bool stopped GUARDED_BY(lock) = false;
    bool ended GUARDED_BY(lock) = false;
};

struct Timers {
    Mutex lock;
    std::map<UINT, std::shared_ptr<Timer>> running GUARDED_BY(lock);
    UINT last GUARDED_BY(lock) = 0;
};

Timers& TheTimers() {
    // Never deleted, because detached threads may still reach for it while the process destroys
    // its statics.
    static Timers& timers = *new Timers;
    return timers;
}

void RunTimer(std::shared_ptr<Timer> timer, UINT id, std::chrono::milliseconds period, TimeCallback callback,
              uintptr_t user, bool repeats) {
    using Clock = std::chrono::steady_clock;
    auto due = Clock::now() + period;
    Guard guard(timer->lock);
    timer->thread = std::this_thread::get_id();
    // The wait yields true once stopped, which ends the loop, and false when the time is due.
    while (!timer->changed.wait_until(guard, due, [&]() REQUIRES(timer->lock) { return timer->stopped; })) {
        // The callback runs without the lock, or a callback that kills its own timer would block
        // on it.
        guard.unlock();
        callback(id, 0, user, 0, 0);
        guard.lock();
        if (!repeats)
            break;
        due += period;
        // Skips missed ticks but keeps the rhythm. With a period of 5, a tick due at 100 whose
        // callback ends at 113 gives 105, late by 8, so (8 / 5 + 1) * 5 = 10 is added and the next
        // comes at 115.
        if (const auto late = Clock::now() - due; late.count() > 0)
            due += (late / period + 1) * period;
    }
    timer->ended = true;
    timer->changed.notify_all();
    guard.unlock();
    Timers& timers = TheTimers();
    const Guard all(timers.lock);
    timers.running.erase(id);
}

} // namespace

void GetLocalTime(SYSTEMTIME* time) {
    Fill(time, localtime_r);
}

void GetSystemTime(SYSTEMTIME* time) {
    Fill(time, gmtime_r);
}

uint64_t GetTickCount64() {
    if (const uint64_t standing = standingAt.load(std::memory_order_relaxed))
        return standing;
    timespec now;
    // This clock also counts the time that the machine is suspended.
    clock_gettime(CLOCK_BOOTTIME, &now);
    return uint64_t(now.tv_sec) * 1000 + uint64_t(now.tv_nsec) / 1'000'000;
}

DWORD GetTickCount() {
    // Keeps the low 32 bits, which start again at 0 after about 49.7 days.
    return static_cast<DWORD>(GetTickCount64());
}

DWORD timeGetTime() {
    return GetTickCount();
}

void SetTickCountForTests(uint64_t milliseconds) {
    standingAt = milliseconds;
}

UINT timeGetDevCaps(TIMECAPS* caps, UINT size) {
    if (!caps || size < sizeof *caps)
        return TIMERR_NOCANDO;
    *caps = kPeriods;
    return TIMERR_NOERROR;
}

// The clock is always as fine as it can be.
UINT timeBeginPeriod(UINT milliseconds) {
    return milliseconds >= kPeriods.wPeriodMin ? TIMERR_NOERROR : TIMERR_NOCANDO;
}

UINT timeEndPeriod(UINT milliseconds) {
    return timeBeginPeriod(milliseconds);
}

UINT timeSetEvent(UINT milliseconds, UINT, TimeCallback callback, uintptr_t user, UINT flags) {
    if (!callback || milliseconds < kPeriods.wPeriodMin || milliseconds > kPeriods.wPeriodMax)
        return 0;
    const auto timer = std::make_shared<Timer>();
    Timers& timers = TheTimers();
    // Held until the entry is in the map. Otherwise a short one-shot could end and erase its id
    // before it was entered, leaving a dead entry for good.
    const Guard guard(timers.lock);
    const UINT id = ++timers.last;
    try {
        std::thread(RunTimer, timer, id, std::chrono::milliseconds(milliseconds), callback, user,
                    bool(flags & TIME_PERIODIC))
            .detach();
    } catch (const std::system_error&) {
        return 0;
    }
    timers.running.emplace(id, timer);
    return id;
}

UINT timeKillEvent(UINT id) {
    std::shared_ptr<Timer> timer;
    {
        Timers& timers = TheTimers();
        const Guard guard(timers.lock);
        const auto found = timers.running.find(id);
        if (found == timers.running.end())
            return TIMERR_NOCANDO;
        // This share keeps the timer alive after its thread has erased the entry.
        timer = found->second;
    }
    Guard guard(timer->lock);
    timer->stopped = true;
    timer->changed.notify_all();
    // From within the callback the wait would never end, as ended is set only after the callback
    // returns.
    if (timer->thread != std::this_thread::get_id())
        timer->changed.wait(guard, [&]() REQUIRES(timer->lock) { return timer->ended; });
    return TIMERR_NOERROR;
}
