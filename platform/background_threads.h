// Threads that may hang on a disk that doesn't answer. When it has been silent for a while, nobody waits for
// them any more.
#pragma once

#include "platform/export.h"

#include <chrono>
#include <functional>

// False when the system gives no further thread. What the work throws ends only the thread.
[[nodiscard]] EXPORTED bool StartBackgroundThread(std::function<void()> work);

// Whether all of them have ended, or do within that time. What they use must stay until then.
EXPORTED bool WaitForBackgroundThreads(std::chrono::milliseconds atMost);
