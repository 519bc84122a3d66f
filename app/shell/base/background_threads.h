// Threads that the window's thread never waits for: they may hang on a disk that doesn't answer.
#pragma once

#include <chrono>
#include <functional>

void StartBackgroundThread(std::function<void()> work);

// Whether all of them have ended, or do within that time. What they use must stay until then.
bool WaitForBackgroundThreads(std::chrono::milliseconds atMost);
