// Private: the threads that all handles of the process share.
#pragma once

#include "platform/locks.h"

#include <condition_variable>
#include <functional>
#include <thread>
#include <vector>

namespace denoise {

class WorkerPool {
public:
    static WorkerPool& Shared();
    ~WorkerPool();

    // The first reference starts the workers, the last one stops them.
    void AddReference();
    void ReleaseReference();

    // The number of threads that work on a run, the caller's included.
    int Runners() const { return runners_; }

    // Calls task(index) for every index below count, on the workers and the calling thread, and returns when
    // all are done. Callers wait for each other.
    using Task = std::function<void(int index)>;
    void Run(int count, const Task& task);

private:
    WorkerPool();
    void Stop() REQUIRES(references_);
    void Work();
    void TakeTasks(Guard<Mutex>& lock) REQUIRES(state_);

    const int runners_;
    Mutex references_; // also while the workers start and end
    int referenceCount_ GUARDED_BY(references_) = 0;
    std::vector<std::thread> workers_ GUARDED_BY(references_);

    Mutex oneRun_;
    Mutex state_;
    std::condition_variable wake_, idle_;
    const Task* task_ GUARDED_BY(state_) = nullptr;
    int next_ GUARDED_BY(state_) = 0, count_ GUARDED_BY(state_) = 0;
    int busy_ GUARDED_BY(state_) = 0; // workers inside the current run
    bool stopping_ GUARDED_BY(state_) = false;
};

} // namespace denoise
