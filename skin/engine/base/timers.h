// Private: the ticks of elements. Intervals are in 1/60 s; a negative one pauses.
#pragma once

#include "skin/engine/engine.h"

// A steady clock in 1/60 s.
int64_t TicksNow();

// A prompt timer also ticks while the mouse and the keys have work waiting.
Word StartTimer(ZelObject element, int32_t interval, bool prompt);
// Answers 1 when there was one.
Word StopTimer(ZelObject element);
void StopAllTimers(ZelObject element);

// For the last stop of the engine: forgets all timers and closes the window behind them.
void EndTimers();

// Who wants the window's 16 ms timer.
constexpr uint32_t kWantTimers = 1;
constexpr uint32_t kWantPaint = 2;
void WantTicks(uint32_t who, bool on);

struct TimerObject : ZelClass<TimerObject, kClassTimer> {
    Word Handle(const Call& call);
};

struct TimerWindowHook : ZelClass<TimerWindowHook, kClassTimerWindow> {
    Word Handle(const Call& call);
};
