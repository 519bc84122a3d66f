#include "platform/parallel.h"

#include "platform/locks.h"

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <exception>
#include <new>
#include <pthread.h>
#include <thread>
#include <vector>

namespace {

struct Loop {
    int count = 0;
    const std::function<void(int)>* work = nullptr;
    std::atomic<int> next{0};
    std::atomic<bool> stopped{false};
    Mutex lock;
    std::exception_ptr error GUARDED_BY(lock);

    // Keeps the exception now being caught, if it is the first.
    void Fail() {
        Guard guard(lock);
        if (!error)
            error = std::current_exception();
        stopped = true;
    }

    // Not followed: for the end, when no helper is at work on the loop any more.
    void PassOnFailure() NOT_FOLLOWED {
        if (error)
            std::rethrow_exception(error);
    }

    // Does the next item; false when there is none left.
    bool Step() {
        if (stopped)
            return false;
        const int item = next++;
        if (item >= count)
            return false;
        try {
            (*work)(item);
        } catch (...) {
            Fail();
        }
        return true;
    }
};

thread_local bool insideLoop = false;

// The helpers of the process: they sleep until a loop comes. One loop uses them at a time.
class Helpers {
public:
    ~Helpers() {
        {
            Guard guard(lock_);
            ending_ = true;
        }
        wake_.notify_all();
        for (std::thread& thread : threads_)
            thread.join();
    }

    // False when another thread has the helpers.
    bool Lend(Loop& loop) {
        {
            Guard guard(lock_);
            if (!hasBegun_)
                Begin();
            if (loop_ || threads_.empty())
                return false;
            loop_ = &loop;
            round_++;
        }
        wake_.notify_all();
        return true;
    }

    // Waits until no helper is at work on the loop any more.
    void TakeBack() {
        Guard guard(lock_);
        open_ = false;
        idle_.wait(guard, [this]() REQUIRES(lock_) { return working_ == 0; });
        loop_ = nullptr;
        open_ = true;
    }

private:
    void Begin() REQUIRES(lock_) {
        hasBegun_ = true;
        const unsigned cores = std::thread::hardware_concurrency();
        try {
            for (unsigned i = 1; i < cores; i++)
                threads_.emplace_back([this] { Run(); });
        } catch (const std::exception&) {
            // fewer helpers, the same result
        }
    }
    void Run() {
        insideLoop = true;
        Guard guard(lock_);
        for (unsigned long seen = 0;;) {
            wake_.wait(guard,
                       [&]() REQUIRES(lock_) { return ending_ || (loop_ && open_ && round_ != seen); });
            if (ending_)
                return;
            seen = round_;
            Loop* loop = loop_;
            working_++;
            guard.unlock();
            while (loop->Step()) {
            }
            guard.lock();
            if (--working_ == 0)
                idle_.notify_all();
        }
    }

    std::vector<std::thread> threads_;
    Mutex lock_;
    std::condition_variable wake_, idle_;
    Loop* loop_ GUARDED_BY(lock_) = nullptr;
    unsigned long round_ GUARDED_BY(lock_) = 0;
    int working_ GUARDED_BY(lock_) = 0;
    bool hasBegun_ GUARDED_BY(lock_) = false, open_ GUARDED_BY(lock_) = true,
                   ending_ GUARDED_BY(lock_) = false;
};

Helpers helpers;
// A forked process has none of these threads, and would wait for them. It gets its own.
[[maybe_unused]] const int atFork = pthread_atfork(nullptr, nullptr, [] { new (&helpers) Helpers; });

} // namespace

bool ParallelFor(int count, const std::function<void(int)>& work, const std::function<bool(int)>& goOn) {
    Loop loop;
    loop.count = count;
    loop.work = &work;
    const bool nested = insideLoop;
    const bool lent = !nested && count > 1 && helpers.Lend(loop);
    insideLoop = true;
    bool wanted = true;
    try {
        while (loop.Step()) {
            if (goOn && !goOn(std::min(loop.next.load(), count))) {
                wanted = false;
                loop.stopped = true;
            }
        }
    } catch (...) {
        loop.Fail();
    }
    insideLoop = nested;
    if (lent)
        helpers.TakeBack();
    loop.PassOnFailure();
    return wanted;
}

void ParallelFor(int count, const std::function<void(int)>& work) {
    ParallelFor(count, work, nullptr);
}
