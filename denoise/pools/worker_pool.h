// Private: the threads that all handles of the process share.
#pragma once

#include <condition_variable>
#include <functional>
#include <mutex>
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

    // Calls task(index, runner) for every index below count, on the workers and the calling thread, and
    // returns when all are done. No two calls at the same time have the same runner. Callers wait for each
    // other.
    using Task = std::function<void(int index, int runner)>;
    void Run(int count, const Task& task);

private:
    WorkerPool();
    void Stop();
    void Work(int runner);
    void TakeTasks(std::unique_lock<std::mutex>& lock, int runner);

    const int runners_;
    std::mutex references_; // guards the workers' start and end
    int referenceCount_ = 0;
    std::vector<std::thread> workers_;

    std::mutex oneRun_;
    std::mutex state_; // guards what follows
    std::condition_variable wake_, idle_;
    const Task* task_ = nullptr;
    int next_ = 0, count_ = 0;
    int busy_ = 0; // workers inside the current run
    bool stopping_ = false;
};

} // namespace denoise
