// Private: letting Qt handle what comes from the desktop. Its handlers only leave records in
// the input queue; window procedures run later, when the program takes its messages.
#pragma once

#include "platform/types.h"

#include <chrono>
#include <optional>

// Handles what is there. Costs little, so it is done whenever the queue is empty, and every few milliseconds
// while it is not.
void HandleDesktopEvents();
bool DesktopEventsAreOverdue();
// Sleeps until something comes from the desktop or another thread, or until the time has come.
void WaitForDesktopEvents(std::optional<std::chrono::steady_clock::time_point> end);
// From now on messages and drawing also go on inside loops that Qt runs of its own. Called once.
void ServeForeignLoops();
// Ends that sleep when it is this thread that waits for the desktop.
void WakeDesktopThread(DWORD thread);
