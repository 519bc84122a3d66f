// Memory runs out in the middle of a correction and stays out until the call returns: whatever puts things
// back has to do without.
#include "platform/kernel/test_lack_of_memory.h"

#ifdef CAN_RUN_OUT_OF_MEMORY
#include "platform/kernel/test_folder.h"
#include "stitch/stitched_world.h"

#include <gtest/gtest.h>

#include <cstdlib>

namespace {

TEST(LackOfMemory, LeavesACorrectionUndone) {
    const TestFolder folder; // its long path takes memory of its own
    setenv("TMPDIR", folder.Path().c_str(), 1);
    StitchedWorld stitched({{"a", 0, 0}, {"b", 31, 0}}, kLayoutRow, 0, 2, 1);
    unsetenv("TMPDIR");
    ASSERT_EQ(stitched.code, 0);
    MatchPointSet points;
    ASSERT_EQ(MosGetBestPoints(stitched.stitch, 0, 0, 1, &points), 0);
    int failures = 0;
    for (int32_t code = kStitchNoMemory; code != 0; ++failures) {
        MatchPointSet again = points;
        allocationsLeft = failures < 30 ? failures : 50 * (failures - 29);
        code = MosFineTune(stitched.stitch, &again, 0, 0, 1, &stitched.result, nullptr, nullptr, nullptr,
                           nullptr, nullptr);
        allocationsLeft = INT64_MAX;
        ASSERT_TRUE(code == 0 || code == kStitchNoMemory) << code;
        ASSERT_GE(stitched.stitch->grid.entries[0].composed.tile.image, 0) << "the seams can still be moved";
    }
    EXPECT_GT(failures, 35);
}

} // namespace

#endif
