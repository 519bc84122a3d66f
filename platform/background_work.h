// What work in the background owes to the rest: it ends early when nobody waits for its result any more, and
// its threads don't all fill the memory at once. Whoever begins such work says so, and the loops that run
// long, in whatever library, ask here.
#pragma once

#include "platform/export.h"

#include <atomic>
#include <cstdint>

class EXPORTED BackgroundWork {
public:
    // This thread works in the background until the end of the scope. Setting the flag interrupts it.
    explicit BackgroundWork(const std::atomic<bool>& stop);
    ~BackgroundWork();
    BackgroundWork(const BackgroundWork&) = delete;
    BackgroundWork& operator=(const BackgroundWork&) = delete;

private:
    const std::atomic<bool>* outside_;
};

// Loops then give up, as if their file had ended. Never true for a thread that is neither in the background
// nor on an errand.
EXPORTED bool IsInterrupted();

// Holds room for what can't be done piece by piece. In the background it waits until others have given back
// enough of theirs, unless it is interrupted. A thread may hold several: only the first one waits.
class EXPORTED LargeMemory {
public:
    explicit LargeMemory(int64_t bytes);
    ~LargeMemory();
    LargeMemory(const LargeMemory&) = delete;
    LargeMemory& operator=(const LargeMemory&) = delete;

private:
    int64_t held_ = 0;
};
