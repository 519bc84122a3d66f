// Threads that may hang on a disk that doesn't answer. When it has been silent for a while, nobody waits for
// them any more.
#pragma once

#include "platform/errand.h"
#include "platform/export.h"

#include <chrono>
#include <functional>
#include <memory>
#include <string>
#include <type_traits>
#include <vector>

EXPORTED void StartBackgroundThread(std::function<void()> work);

// Whether all of them have ended, or do within that time. What they use must stay until then.
EXPORTED bool WaitForBackgroundThreads(std::chrono::milliseconds atMost);

// For whoever waits for work on those files.
class EXPORTED DiskWatch {
public:
    explicit DiskWatch(std::vector<std::u16string> paths, std::chrono::seconds patience = kLongPatience)
        : paths_(std::move(paths)), patience_(patience) {}
    // False once a disk has been silent for that time. To be asked again and again.
    bool IsHeardOf();

private:
    const std::vector<std::u16string> paths_;
    const std::chrono::seconds patience_;
    std::chrono::steady_clock::time_point lastHeard_ = std::chrono::steady_clock::now();
};

// Has such a thread work on the files, unless their disks are near, and returns when it has ended. False when
// a disk is silent: the work then goes on alone, so it has to own all that it uses. With `meanwhile`, which
// is called again and again, there always is a thread.
EXPORTED bool WorkOnDisk(const std::vector<std::u16string>& paths, std::function<void()> work,
                         const std::function<void()>& meanwhile = nullptr);

// The same for work that finds something out: its result, or an empty one.
template <class Work, class Result = std::invoke_result_t<Work>>
Result AskDisk(const std::vector<std::u16string>& paths, Work work,
               const std::function<void()>& meanwhile = nullptr) {
    const auto result = std::make_shared<Result>();
    const bool isKnown = WorkOnDisk(
        paths, [=] { *result = work(); }, meanwhile);
    return isKnown ? std::move(*result) : Result();
}
