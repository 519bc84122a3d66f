#include "platform/errors.h"

#include <gtest/gtest.h>

#include <thread>

TEST(Errors, LastErrorBelongsToTheThread) {
    SetLastError(ERROR_ALREADY_EXISTS);
    DWORD other = 1;
    std::thread([&] { other = GetLastError(); }).join();
    EXPECT_EQ(other, ERROR_SUCCESS);
    EXPECT_EQ(GetLastError(), ERROR_ALREADY_EXISTS);
}

TEST(Errors, RaisedExceptionCarriesTheCode) {
    try {
        RaiseException(static_cast<DWORD>(-22), 0, 0, nullptr);
    } catch (const CodedError& error) {
        EXPECT_EQ(error.Code(), -22);
        return;
    }
}
