// All tests of this room keep their pixels in a small paging heap, so that what was not marked as changed
// gets lost. Sanitized builds use the default heap, where they see every byte beyond a block.
#include "imaging/imaging.h"

#include <gtest/gtest.h>

namespace {

class RunHeap : public testing::Environment {
public:
    void SetUp() override {
#ifndef __SANITIZE_ADDRESS__
        EXPECT_EQ(zelInitRunHeap(nullptr), 0);
        EXPECT_EQ(zelInitRunHeap(first_), 1);
        EXPECT_EQ(zelInitRunHeap(second_), 0);
#endif
    }
    void TearDown() override {
        zelHeapDestroy(first_);
        zelHeapDestroy(second_);
    }

private:
    ZelHeap first_ = zelHeapCreate(1 << 20), second_ = zelHeapCreate(1 << 20);
};

const auto* const registered = testing::AddGlobalTestEnvironment(new RunHeap);

} // namespace
