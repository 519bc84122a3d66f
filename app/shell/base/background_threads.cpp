#include "app/shell/base/background_threads.h"

#include <condition_variable>
#include <mutex>
#include <thread>

namespace {

struct Running {
    std::mutex lock;
    std::condition_variable changed;
    int count = 0;
};

// It is never destroyed: a thread may come back while the process ends.
Running& Threads() {
    static auto& running = *new Running;
    return running;
}

void Count(int change) {
    const std::lock_guard guard(Threads().lock);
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
    std::unique_lock guard(Threads().lock);
    return Threads().changed.wait_for(guard, atMost, [] { return Threads().count == 0; });
}
