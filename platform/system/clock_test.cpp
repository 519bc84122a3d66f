/*
 * Tests the clock against real time and against a fixed one, and timers for repeating, for being
 * killed from outside and for killing themselves. To show that a killed timer is silent, the tests
 * let a second timer tick three times and then compare the count of calls. The counters are static
 * because the callbacks are plain function pointers and can capture nothing.
 */
#include "platform/system/clock.h"

#include "platform/kernel/threads.h"

#include <gtest/gtest.h>

#include <atomic>
#include <ctime>

// Long enough for a timer of 5 ms that is still alive to tick again, however busy the machine is.
static void WaitForAnotherTimer() {
    static std::atomic<int> ticks;
    ticks = 0;
    const UINT timer = timeSetEvent(
        5, 0, [](UINT, UINT, uintptr_t, uintptr_t, uintptr_t) { ticks++; }, 0, TIME_PERIODIC);
    while (ticks < 3)
        Sleep(1);
    timeKillEvent(timer);
}

TEST(Clock, TicksAndCanStandStill) {
    const uint64_t before = GetTickCount64();
    Sleep(15);
    // One less than 15, as both readings are cut to whole milliseconds.
    EXPECT_GE(GetTickCount64(), before + 14);
    // Just above 32 bits, so the short clocks must wrap to 5.
    SetTickCountForTests(0x1'0000'0005);
    EXPECT_EQ(GetTickCount(), 5u);
    EXPECT_EQ(timeGetTime(), 5u);
    SetTickCountForTests(0);
    EXPECT_GE(GetTickCount64(), before);
    EXPECT_NE(GetTickCount64(), 0x1'0000'0005u);

    SYSTEMTIME now;
    GetSystemTime(&now);
    const std::time_t seconds = std::time(nullptr);
    // The year may change between the two calls.
    EXPECT_NEAR(now.wYear, std::gmtime(&seconds)->tm_year + 1900, 1);
    EXPECT_TRUE(now.wMonth >= 1 && now.wMonth <= 12);
}

TEST(Clock, TimersRepeatUntilKilledAndNeverAfterwards) {
    static std::atomic<int> calls, running;
    calls = running = 0;
    const TimeCallback callback = [](UINT, UINT, uintptr_t user, uintptr_t, uintptr_t) {
        running++;
        // Makes it likely that the kill below arrives during a callback; running must be 0
        // afterwards, which shows that the kill waited for it.
        Sleep(3);
        calls++;
        running--;
        EXPECT_EQ(user, 77u);
    };
    const UINT timer = timeSetEvent(5, 0, callback, 77, TIME_PERIODIC);
    while (calls < 3)
        Sleep(1);
    EXPECT_EQ(timeKillEvent(timer), TIMERR_NOERROR);
    EXPECT_EQ(running, 0);
    const int then = calls;
    WaitForAnotherTimer();
    EXPECT_EQ(calls, then);
    // The wait above also gave the timer's thread time to take its id out of the map.
    EXPECT_EQ(timeKillEvent(timer), TIMERR_NOCANDO);
    EXPECT_EQ(timeSetEvent(0, 0, callback, 0, TIME_PERIODIC), 0u);
}

TEST(Clock, ATimerMayKillItself) {
    static std::atomic<int> calls;
    calls = 0;
    timeSetEvent(
        1, 0,
        [](UINT timer, UINT, uintptr_t, uintptr_t, uintptr_t) {
            calls++;
            // Must return at once, since waiting for its own end would hang here.
            EXPECT_EQ(timeKillEvent(timer), TIMERR_NOERROR);
        },
        0, TIME_PERIODIC);
    while (calls == 0)
        Sleep(1);
    WaitForAnotherTimer();
    EXPECT_EQ(calls, 1);
}
