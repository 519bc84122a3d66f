/*
 * Keeps for each thread the flag that can interrupt its background work, and one count, shared by
 * all threads, of the large memory in use there.
 */
#include "platform/background_work.h"

#include "platform/errand.h"
#include "platform/locks.h"

#include <chrono>
#include <condition_variable>
#include <utility>

namespace {

constexpr int64_t kMostTogether = int64_t{512} << 20;

thread_local const std::atomic<bool>* interruption = nullptr;
thread_local int heldHere = 0;

Mutex lock;
std::condition_variable givenBack;
int64_t inUse GUARDED_BY(lock) = 0;

} // namespace

BackgroundWork::BackgroundWork(const std::atomic<bool>& stop)
    : outside_(std::exchange(interruption, &stop)) {}

BackgroundWork::~BackgroundWork() {
    interruption = outside_;
}

bool IsInterrupted() {
    return (interruption && *interruption) || IsGivenUp();
}

LargeMemory::LargeMemory(int64_t bytes) {
    if (!interruption)
        return;
    constexpr std::chrono::milliseconds kNextLook(20); // whether it was interrupted
    Guard guard(lock);
    // With nothing in use even a request above the limit passes, or it would wait for ever. With
    // 400 MiB in use, 100 more pass and 200 wait. Setting the flag wakes nobody, hence the regular
    // look.
    while (heldHere == 0 && inUse > 0 && inUse + bytes > kMostTogether && !IsInterrupted())
        givenBack.wait_for(guard, kNextLook);
    held_ = bytes;
    inUse += bytes;
    ++heldHere;
}

LargeMemory::~LargeMemory() {
    if (held_ == 0)
        return;
    {
        const Guard guard(lock);
        inUse -= held_;
        --heldHere;
    }
    givenBack.notify_all();
}
