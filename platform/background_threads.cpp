#include "platform/background_threads.h"

#include "platform/kernel/mounts.h"
#include "platform/locks.h"
#include "platform/system/text.h"

#include <algorithm>
#include <condition_variable>
#include <future>
#include <memory>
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

bool DiskWatch::IsHeardOf() {
    const auto now = std::chrono::steady_clock::now();
    if (std::ranges::none_of(
            paths_, [](const auto& path) { return AnswersAt(ToHostPath(path)) == DiskAnswers::kNotNow; }))
        lastHeard_ = now;
    return now - lastHeard_ < patience_;
}

bool WorkOnDisk(const std::vector<std::u16string>& paths, std::function<void()> work,
                const std::function<void()>& meanwhile) {
    constexpr std::chrono::milliseconds kBetweenLooks(40);
    std::vector<std::u16string> far; // one for each folder
    const auto folderOf = [](const std::u16string& path) { return path.substr(0, path.rfind(u'/')); };
    for (const std::u16string& path : paths) {
        const DiskAnswers answers = AnswersAt(ToHostPath(path), true);
        if (answers == DiskAnswers::kNotNow)
            return false;
        if (answers == DiskAnswers::kFromAfar && (far.empty() || folderOf(far.back()) != folderOf(path)))
            far.push_back(path);
    }
    if (far.empty() && !meanwhile)
        return work(), true;
    const auto task = std::make_shared<std::packaged_task<void()>>(std::move(work));
    std::future<void> done = task->get_future();
    StartBackgroundThread([task] { (*task)(); });
    DiskWatch disks = meanwhile ? DiskWatch(std::move(far)) : DiskWatch(std::move(far), kShortPatience);
    while (done.wait_for(kBetweenLooks) != std::future_status::ready) {
        if (meanwhile)
            meanwhile();
        if (!disks.IsHeardOf())
            return false;
    }
    done.get();
    return true;
}
