// For tests: the administrator may read and write everything, so tests of what is forbidden run as another
// user.
#pragma once

#include <gtest/gtest.h>
#include <unistd.h>

class AsOrdinaryUser {
public:
    AsOrdinaryUser() { EXPECT_TRUE(user_ != 0 || seteuid(kNobody) == 0); }
    ~AsOrdinaryUser() { EXPECT_EQ(seteuid(user_), 0); }

private:
    static constexpr uid_t kNobody = 65534;
    const uid_t user_ = geteuid();
};
