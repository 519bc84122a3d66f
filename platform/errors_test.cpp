/*
 * Checks that threads don't share the last error, and which code Answer makes of each kind of
 * exception.
 */
#include "platform/errors.h"

#include <gtest/gtest.h>

#include <thread>

TEST(Errors, LastErrorBelongsToTheThread) {
    SetLastError(ERROR_ALREADY_EXISTS);
    // Neither code expected below, so a thread that read nothing would show.
    DWORD other = 1;
    std::thread([&] { other = GetLastError(); }).join();
    EXPECT_EQ(other, ERROR_SUCCESS);
    EXPECT_EQ(GetLastError(), ERROR_ALREADY_EXISTS);
}

TEST(Errors, RaisedExceptionCarriesTheCode) {
    constexpr FailureCodes codes{-1, -2};
    EXPECT_EQ(Answer(codes, []() -> int32_t { RaiseException(static_cast<DWORD>(-22), 0, 0, nullptr); }),
              -22);
    EXPECT_EQ(Answer(codes, []() -> int32_t { throw std::bad_alloc(); }), -1);
    EXPECT_EQ(Answer(codes, []() -> int32_t { throw 0; }), -2);
}
