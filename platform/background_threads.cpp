/*
 * Runs work on detached threads and counts them under one lock, so that a caller can wait, up to a
 * time limit, for the count to fall to zero. The count rises before a thread is made. It falls as
 * the last step of that thread, or at once when none could be made.
 */
#include "platform/background_threads.h"

#include "platform/errors.h"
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

bool StartBackgroundThread(std::function<void()> work) {
    // Counted here and not inside the thread: otherwise a wait that begins right after the start
    // could find zero and return too early.
    Count(1);
    const bool isStarted = AnswerOr(false, [&] {
        std::thread([work = std::move(work)]() mutable {
            AnswerOr(false, [&] { return work(), true; });
            work = nullptr; // what it holds goes first
            Count(-1);
        }).detach();
        return true;
    });
    if (!isStarted)
        Count(-1);
    return isStarted;
}

bool WaitForBackgroundThreads(std::chrono::milliseconds atMost) {
    Guard guard(Threads().lock);
    return Threads().changed.wait_for(guard, atMost,
                                      []() REQUIRES(Threads().lock) { return Threads().count == 0; });
}
