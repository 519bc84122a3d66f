/*
 * Checks the promises of ParallelFor: each item runs once, nested and simultaneous loops finish,
 * the caller can stop a loop, exceptions come back, and a forked process can run loops too.
 */
#include "platform/parallel.h"

#include "platform/kernel/test_forks.h"

#include <gtest/gtest.h>

#include <atomic>
#include <stdexcept>
#include <thread>
#include <vector>

TEST(Parallel, DoesEveryItemOnce) {
    std::vector<int> done(1000);
    // Many short rounds make the helpers pass from one loop to the next again and again.
    for (int round = 0; round < 200; round++)
        ParallelFor(1000, [&](int i) { done[i]++; });
    EXPECT_EQ(done, std::vector<int>(1000, 200));
}

TEST(Parallel, LoopsInsideLoopsAndOnOtherThreadsRun) {
    std::atomic<int> sum{0};
    auto nested = [&] { ParallelFor(20, [&](int) { ParallelFor(20, [&](int) { sum++; }); }); };
    std::thread other(nested);
    nested();
    other.join();
    // Two threads with 20 times 20 items each.
    EXPECT_EQ(sum, 800);
}

TEST(Parallel, AsksTheCallerAndStops) {
    const std::thread::id caller = std::this_thread::get_id();
    std::atomic<bool> asked{false};
    std::atomic<int> done{0};
    auto work = [&](int) {
        // Helpers hold back, so that the caller surely gets an item.
        while (std::this_thread::get_id() != caller && !asked)
            std::this_thread::yield();
        done++;
    };
    EXPECT_FALSE(ParallelFor(100000, work, [&](int) {
        EXPECT_EQ(std::this_thread::get_id(), caller);
        asked = true;
        return false;
    }));
    EXPECT_LT(done, 100000);
}

TEST(Parallel, AnErrorReachesTheCaller) {
    EXPECT_THROW(ParallelFor(100, [](int i) { i == 50 ? throw std::runtime_error("fifty") : void(); }),
                 std::runtime_error);
    int after = 0;
    // A loop of one item borrows no helpers, so a plain int is enough to show that loops still run
    // after a failure.
    ParallelFor(1, [&](int) { after = 1; });
    EXPECT_EQ(after, 1);
}

TEST(Parallel, RunsInForkedProcesses) {
    EXPECT_TRUE(WorksInForkedProcesses([] { ParallelFor(20, [](int) {}); }));
}
