#include "platform/background_threads.h"

#include "platform/locks.h"

#include <condition_variable>
#include <thread>

namespace {

struct Running {
    Mutex lock;
    std::condition_variable changed;
    int count GUARDED_BY(lock) = 0;
};

// It is never destroyed: a thread may come back while the process ends.
Running& Threads() {
    static auto& running = *new Running;
    return running;
}

void Count(int change) {
    const Guard guard(Threads().lock);
    Threads().count += change;
    Threads().changed.notify_all();
}

} // namespace

void StartBackgroundThread(std::function<void()> work) {
    Count(1);
    try {
        std::thread([work = std::move(work)]() mutable {
            work();
            work = nullptr; // what it holds goes first
            Count(-1);
        }).detach();
    } catch (...) {
        Count(-1);
        throw;
    }
}

bool WaitForBackgroundThreads(std::chrono::milliseconds atMost) {
    Guard guard(Threads().lock);
    return Threads().changed.wait_for(guard, atMost,
                                      []() REQUIRES(Threads().lock) { return Threads().count == 0; });
}
