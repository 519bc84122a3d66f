// The time, and callbacks at regular times on a thread of their own.
#pragma once

#include "platform/export.h"
#include "platform/types.h"

struct SYSTEMTIME {
    WORD wYear, wMonth, wDayOfWeek, wDay, wHour, wMinute, wSecond, wMilliseconds;
};

EXPORTED_C void GetLocalTime(SYSTEMTIME* time);
EXPORTED_C void GetSystemTime(SYSTEMTIME* time); // UTC

// Milliseconds of one steady clock; in 32 bits they wrap.
EXPORTED_C DWORD GetTickCount();
EXPORTED_C uint64_t GetTickCount64();
EXPORTED_C DWORD timeGetTime();

// For tests: the clock stands still at this time until it is given another, or 0 to let it run again.
EXPORTED_C void SetTickCountForTests(uint64_t milliseconds);

struct TIMECAPS {
    UINT wPeriodMin, wPeriodMax;
};

constexpr UINT TIMERR_NOERROR = 0;
constexpr UINT TIMERR_NOCANDO = 97;
constexpr UINT TIME_ONESHOT = 0;
constexpr UINT TIME_PERIODIC = 1;

using TimeCallback = void (*)(UINT timer, UINT reserved, uintptr_t user, uintptr_t reserved1,
                              uintptr_t reserved2);

EXPORTED_C UINT timeGetDevCaps(TIMECAPS* caps, UINT size);
EXPORTED_C UINT timeBeginPeriod(UINT milliseconds);
EXPORTED_C UINT timeEndPeriod(UINT milliseconds);
// The timer's id, 0 on failure. Periods that were missed are not made up for.
EXPORTED_C UINT timeSetEvent(UINT milliseconds, UINT resolution, TimeCallback callback, uintptr_t user,
                             UINT flags);
// Returns once no callback runs any more, unless the callback itself calls it.
EXPORTED_C UINT timeKillEvent(UINT timer);
