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
    std::lock_guard lock(references_);
    if (referenceCount_++ > 0)
        return;
    // What can't be started is done by the others.
    try {
        for (int i = 1; i < runners_; ++i)
            workers_.emplace_back([this, i] { Work(i); });
    } catch (const std::system_error&) {
    } catch (const std::bad_alloc&) {
    }
}

void WorkerPool::ReleaseReference() {
    std::lock_guard lock(references_);
    if (--referenceCount_ == 0)
        Stop();
}

void WorkerPool::Stop() {
    {
        std::lock_guard lock(state_);
        stopping_ = true;
    }
    wake_.notify_all();
    for (std::thread& worker : workers_)
        worker.join();
    workers_.clear();
    stopping_ = false;
}

void WorkerPool::Run(int count, const Task& task) {
    std::lock_guard one(oneRun_);
    std::unique_lock lock(state_);
    task_ = &task;
    next_ = 0;
    count_ = count;
    if (count > 1)
        wake_.notify_all();
    TakeTasks(lock, 0);
    idle_.wait(lock, [this] { return busy_ == 0; });
    task_ = nullptr;
    count_ = 0;
}

void WorkerPool::Work(int runner) {
    std::unique_lock lock(state_);
    while (true) {
        wake_.wait(lock, [this] { return stopping_ || next_ < count_; });
        if (stopping_)
            return;
        ++busy_;
        TakeTasks(lock, runner);
        if (--busy_ == 0)
            idle_.notify_all();
    }
}

void WorkerPool::TakeTasks(std::unique_lock<std::mutex>& lock, int runner) {
    while (next_ < count_) {
        const int index = next_++;
        lock.unlock();
        (*task_)(index, runner);
        lock.lock();
    }
}

} // namespace denoise
