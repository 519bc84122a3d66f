// Splits a loop over the cores. What an item computes must not depend on the others, so that the result is
// the same whatever the number of cores.
#pragma once

#include "platform/export.h"

#include <functional>

// Runs work(0) .. work(count - 1), on the caller's thread and on helpers. A loop inside an item runs on that
// item's thread. The first exception of an item reaches the caller, after the items in hand have ended.
EXPORTED void ParallelFor(int count, const std::function<void(int)>& work);

// The same, and between its own items the caller's thread is asked whether to go on, with the number of items
// handed out so far. Gives false when it said no; the remaining items are then left out.
EXPORTED bool ParallelFor(int count, const std::function<void(int)>& work,
                          const std::function<bool(int)>& goOn);
