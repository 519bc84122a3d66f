// Timers whose readings are added to a text file.
#include "imaging/imaging.h"
#include "platform/system/clock.h"

#include <cstdio>
#include <memory>

namespace {

constexpr uint32_t kTimerSignature = 0x54494D52;

struct DebugTimer {
    uint32_t elapsed; // milliseconds of the last run
    uint32_t running;
    uint32_t start; // in ticks, which wrap
    uint32_t signature;

    // Only a running timer takes a new reading; a paused one keeps its last. The unsigned
    // difference is right even when the ticks wrap: from 0xFFFFFFF0 to 0x10 it is 32.
    void Read() {
        if (running)
            elapsed = GetTickCount() - start;
    }
};

DebugTimer* FindTimer(HANDLE handle) {
    // The size is compared first, so that the signature is read only from a block that is large
    // enough to have one.
    if (zelHeapSize(nullptr, handle) != sizeof(DebugTimer))
        return nullptr;
    auto timer = static_cast<DebugTimer*>(zelHeapLock(nullptr, handle, 0));
    return timer && timer->signature == kTimerSignature ? timer : nullptr;
}

} // namespace

// The timer runs at once. Its block passes to the caller, who gives it back with DbgTimerClear.
DbgTimer* DbgTimerStart() {
    HeapBlock block(sizeof(DebugTimer));
    if (!block)
        return nullptr;
    *block.As<DebugTimer>() = {0, 1, GetTickCount(), kTimerSignature};
    return static_cast<DbgTimer*>(block.Release());
}

void DbgTimerPause(DbgTimer* timer) {
    if (DebugTimer* found = FindTimer(timer)) {
        found->Read();
        found->running = 0;
    }
}

void DbgTimerResume(DbgTimer* timer) {
    DebugTimer* found = FindTimer(timer);
    if (found && !found->running) {
        found->running = 1;
        // Counts from here again, so the reading becomes the length of this run alone and not a
        // sum.
        found->start = GetTickCount();
    }
}

int32_t DbgTimerWriteLog(DbgTimer* timer, const char* path, const char* label) {
    DebugTimer* found = FindTimer(timer);
    if (!found || !path || !label)
        return 0;
    found->Read();
    std::unique_ptr<FILE, int (*)(FILE*)> file(std::fopen(path, "ab"), std::fclose);
    return file &&
           std::fprintf(file.get(), "%s:\t%d(ms)\r\n", label, static_cast<int32_t>(found->elapsed)) > 0;
}

int32_t DbgTimerClear(DbgTimer* timer) {
    if (FindTimer(timer))
        zelHeapFree(nullptr, timer);
    return 0;
}
