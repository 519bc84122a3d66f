// The levelling of whole stitches.
#include "stitch/align/alignment.h"
#include "stitch/photographed_world.h"
#include "stitch/session/session.h"

#include <gtest/gtest.h>

#include <map>
#include <mutex>

namespace {

std::mutex locking;
std::map<void*, int> locks; // of the host's blocks
int releasedLocked = 0;

} // namespace

TEST(Exposure, SmallPicturesGoBackToTheHostUnlocked) {
    PhotographedWorld world({{"a", 0, 0, 62, 56}, {"b", 6, 0, 62, 56}, {"c", 12, 0, 62, 56}});
    StitchCallbacks callbacks = world.Callbacks();
    callbacks.lock = [](void* block) {
        const std::lock_guard guard(locking);
        ++locks[block];
        return block;
    };
    callbacks.unlock = [](void* block) {
        const std::lock_guard guard(locking);
        return int32_t{--locks[block]};
    };
    callbacks.releaseImage = [](void** dib, void*) {
        const std::lock_guard guard(locking);
        releasedLocked += locks[*dib] != 0;
        --PhotographedWorld::blocks;
        std::free(std::exchange(*dib, nullptr));
    };
    StitchSession* stitch = MosCreateStitch(kLayoutRow, 0, kModelOptionRotation, &callbacks);
    ASSERT_EQ(MosLoadImages(stitch, world.Count(), world.Paths(), world.Sizes()), 0);
    ASSERT_EQ(stitch->coarsestLevel, 0);
    EXPECT_EQ(AlignPictures(*stitch), 0);
    MosReleaseStitch(stitch);
    EXPECT_EQ(releasedLocked, 0);
}
