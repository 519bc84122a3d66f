/*
 * Runs a timer twice under a clock set by hand and checks that the log gets the second run alone,
 * behind what the file held before.
 */
#include "imaging/imaging.h"
#include "platform/kernel/test_folder.h"
#include "platform/system/clock.h"

#include <gtest/gtest.h>

#include <fstream>

TEST(DebugTimers, AddTheLastRunToTheLog) {
    const TestFolder folder;
    const std::string path = folder.File("timers.log");
    std::ofstream(path) << "old\n";
    SetTickCountForTests(1000);
    DbgTimer* timer = DbgTimerStart();
    SetTickCountForTests(1300);
    DbgTimerPause(timer);
    DbgTimerResume(timer);
    SetTickCountForTests(1320);
    DbgTimerPause(timer);
    // A paused timer no longer looks at the clock, so this must not change the reading.
    SetTickCountForTests(0);
    EXPECT_EQ(DbgTimerWriteLog(timer, path.c_str(), "load"), 1);
    EXPECT_EQ(DbgTimerWriteLog(timer, path.c_str(), "save"), 1);
    DbgTimerClear(timer);

    EXPECT_EQ(folder.Read("timers.log"), "old\nload:\t20(ms)\r\nsave:\t20(ms)\r\n");
}
