/*
 * Shares out the indices of one run at a time between the calling thread and workers that sleep
 * between runs. Run publishes the task under state_ and wakes the workers; both sides then draw
 * indices through TakeTasks. Without a reference there are no workers, and the caller does
 * everything itself.
 */
#include "denoise/pools/worker_pool.h"

#include <algorithm>
#include <system_error>

namespace denoise {

WorkerPool& WorkerPool::Shared() {
    static WorkerPool pool;
    return pool;
}

WorkerPool::WorkerPool() : runners_(std::max(1, static_cast<int>(std::thread::hardware_concurrency()))) {}

WorkerPool::~WorkerPool() {
    Stop();
}

void WorkerPool::AddReference() {
    Guard lock(references_);
    if (referenceCount_++ > 0)
        return;
    // What can't be started is done by the others.
    try {
        for (int i = 1; i < runners_; ++i)
            workers_.emplace_back([this] { Work(); });
    } catch (const std::system_error&) {
    } catch (const std::bad_alloc&) {
    }
}

void WorkerPool::ReleaseReference() {
    Guard lock(references_);
    if (--referenceCount_ == 0)
        Stop();
}

void WorkerPool::Stop() {
    {
        Guard lock(state_);
        stopping_ = true;
    }
    wake_.notify_all();
    for (std::thread& worker : workers_)
        worker.join();
    workers_.clear();
    const Guard lock(state_);
    // Otherwise workers started by a later reference would end at once.
    stopping_ = false;
}

void WorkerPool::Run(int count, const Task& task) {
    Guard one(oneRun_);
    Guard lock(state_);
    task_ = &task;
    next_ = 0;
    count_ = count;
    if (count > 1)
        wake_.notify_all();
    TakeTasks(lock);
    // No index is left, but workers may still be inside the task, which belongs to the caller.
    idle_.wait(lock, [this]() REQUIRES(state_) { return busy_ == 0; });
    task_ = nullptr;
    count_ = 0;
}

void WorkerPool::Work() {
    Guard lock(state_);
    while (true) {
        wake_.wait(lock, [this]() REQUIRES(state_) { return stopping_ || next_ < count_; });
        if (stopping_)
            return;
        // Raised under the same lock as the test of next_, so Run can't return in between.
        ++busy_;
        TakeTasks(lock);
        if (--busy_ == 0)
            idle_.notify_all();
    }
}

// Not followed, because the caller's lock is open during a task.
void WorkerPool::TakeTasks(Guard<Mutex>& lock) NOT_FOLLOWED {
    while (next_ < count_) {
        const int index = next_++;
        lock.unlock();
        (*task_)(index);
        lock.lock();
    }
}

} // namespace denoise
