// For tests: other processes, none of which outlives its owner.
#pragma once

#include "platform/types.h"

#include <functional>
#include <optional>
#include <string>
#include <sys/types.h>
#include <vector>

class ChildProcess {
public:
    // A copy of this process, which must have only one thread, does the work.
    explicit ChildProcess(const std::function<void()>& work);
    explicit ChildProcess(const std::vector<std::string>& command);
    ChildProcess(const ChildProcess&) = delete;
    ChildProcess& operator=(const ChildProcess&) = delete;
    ~ChildProcess();

    bool HasEnded();
    // The exit code, or 128 and the number of the signal.
    int Wait();

private:
    void Reap(int options);

    pid_t id_ = -1;
    std::optional<int> result_;
};

// Xvfb with a window manager.
class XServer {
public:
    // Keeps its files in the folder.
    XServer(SIZE screen, const std::string& folder);

    // Empty when it did not start.
    const std::string& Display() const { return display_; }

private:
    std::optional<ChildProcess> server_, manager_;
    std::string display_;
};
