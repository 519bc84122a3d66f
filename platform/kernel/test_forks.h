// For tests: what a forked process finds when its parent's other threads were busy.
#pragma once

#include <atomic>
#include <functional>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>
#include <vector>

// Whether each of many forked processes gets the work done that three threads of this one do all the time.
inline bool WorksInForkedProcesses(const std::function<void()>& work) {
#if defined __SANITIZE_ADDRESS__ || defined __SANITIZE_THREAD__
    constexpr int kOthers = 0; // their memory has locks of its own
#else
    constexpr int kOthers = 3;
#endif
    constexpr int kProcesses = 50;
    constexpr unsigned kLongest = 20; // seconds
    work();
    std::atomic<bool> isOver = false;
    std::vector<std::jthread> others;
    for (int i = 0; i < kOthers; i++)
        others.emplace_back([&] {
            while (!isOver)
                work();
        });
    int status = 0;
    for (int i = 0; i < kProcesses && status == 0; i++) {
        const pid_t child = fork();
        if (child == 0) {
            alarm(kLongest);
            work();
            _exit(0);
        }
        waitpid(child, &status, 0);
    }
    isOver = true;
    return status == 0;
}
