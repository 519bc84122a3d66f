#include "imaging/imaging.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdio>
#include <fstream>
#include <sstream>
#include <thread>

TEST(DebugTimers, AddTheLastRunToTheLog) {
    std::string path = testing::TempDir() + "timers.log";
    std::ofstream(path) << "old\n";
    HANDLE timer = DbgTimerStart();
    std::this_thread::sleep_for(std::chrono::milliseconds(300));
    DbgTimerPause(timer);
    DbgTimerResume(timer);
    DbgTimerPause(timer);
    EXPECT_EQ(DbgTimerWriteLog(timer, path.c_str(), "load"), 1);
    EXPECT_EQ(DbgTimerWriteLog(timer, path.c_str(), "save"), 1);
    DbgTimerClear(timer);

    std::stringstream text;
    text << std::ifstream(path).rdbuf();
    EXPECT_THAT(text.str(),
                testing::MatchesRegex("old\nload:\t[0-9]?[0-9]\\(ms\\)\r\nsave:\t[0-9]?[0-9]\\(ms\\)\r\n"));
    std::remove(path.c_str());
}
