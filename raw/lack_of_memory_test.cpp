// Each allocation of a piece of work fails in turn, and the failure has to come out as an exception. This is
// about vector code, which sanitized builds don't have: they keep their own operator new, and skip it.
#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__) && !defined(__clang__)

#include "raw/core/context/restoring.h"
#include "raw/core/context/switches.h"
#include "raw/core/delight/analysis.h"
#include "raw/core/local/masks.h"
#include "raw/core/retouch/healing.h"
#include "raw/raw.h"
#include "raw/test_dng.h"

#include <gtest/gtest.h>

#include <malloc.h>

namespace {

constexpr int64_t kNever = -1;
thread_local int64_t allocationsBeforeFailure = kNever;

void* Allocate(size_t bytes, size_t alignment) {
    const bool fails = allocationsBeforeFailure != kNever && allocationsBeforeFailure-- == 0;
    if (void* block = fails ? nullptr : memalign(alignment, bytes))
        return block;
    throw std::bad_alloc();
}

} // namespace

// The standard operator delete gives these to free().
void* operator new(size_t bytes) {
    return Allocate(bytes, alignof(std::max_align_t));
}
void* operator new(size_t bytes, std::align_val_t alignment) {
    return Allocate(bytes, static_cast<size_t>(alignment));
}

namespace raw {
namespace {

// How many there are. Inside a loop, all further loops stay on this thread.
template <typename Work>
int64_t FailEachAllocation(Work work) {
    int64_t count = 0;
    ParallelFor(1, [&](int) {
        for (bool failed = true; failed; count += failed) {
            const Restoring failure(allocationsBeforeFailure, count);
            failed = Guarded([&] { return work(), kIspOk; }) == kIspOutOfMemory;
        }
    });
    return count;
}

TEST(LackOfMemory, DoesNotEndTheProcessInVectorCode) {
    constexpr Size kSize = {48, 32};
    std::vector<uint16_t> samples(PixelCount(kSize) * kSamplesPerPixel, kMaxSample / 2);
    const Pixels image{samples.data(), kSize.width, kSize.height};
    EXPECT_GT(FailEachAllocation([&] { DelightBuildAnalysis(image); }), 0);

    StoredStroke stroke{};
    stroke.values.radius = 8;
    stroke.values.feather = stroke.values.density = 50;
    stroke.xs = {20, 30};
    stroke.ys = {15, 15};
    stroke.values.pointCount = 2;
    EXPECT_GT(FailEachAllocation([&] { BuildStrokeMask(kSize, stroke); }), 0);

    SpotPoint spot = {24, 16, 4, kIspChoose};
    spot.source = FindSpotSource({samples.data(), kSize.width, kSize.height}, spot);
    for (const bool widest : {false, true}) {
        const Restoring vectorBodies(switches.vectorBodies, widest);
        const auto heal = [&] {
            std::list<SolvedPatch> solved;
            HealSpot(image, spot, solved, {});
        };
        EXPECT_GT(FailEachAllocation(heal), 0);
    }
}

TEST(LackOfMemory, IsNotTakenForADamagedFile) {
    dng::TestDng lossy;
    lossy.planes = 3;
    lossy.bits = 8;
    lossy.compression = dng::kLossyJpeg;
    lossy.sample = [](int32_t x, int32_t y, int32_t) -> uint16_t { return x + y; };
    const std::vector<uint8_t> file = lossy.Write();
    RawImageInfo info;
    ASSERT_EQ(IspQueryImageInfo(file.data(), file.size(), &info), kIspOk);
    int32_t status = kIspBadArgument;
    EXPECT_GT(FailEachAllocation([&] { Require(status = IspQueryImageData(&info)); }), 0);
    EXPECT_EQ(status, kIspOk);
    ispDisposeRawImage(&info);
}

} // namespace
} // namespace raw

#endif
