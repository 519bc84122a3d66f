// One small allocation fails, or all that follow: a document that is saved or merged stays as it is, its old
// file too, and the process lives on.
#include "platform/kernel/test_lack_of_memory.h"

#ifdef CAN_RUN_OUT_OF_MEMORY
#include "imaging/test_files.h"
#include "platform/callers_patience.h"

#include <gtest/gtest.h>

// Thousands of files are saved here.
extern "C" int fsync(int) {
    // Success is answered without waiting for the disk, so a save goes on as if its data had been
    // flushed.
    return 0;
}

namespace {

// Answers how often the work failed.
int FailEachAllocation(
    const std::function<bool()>& work, const std::function<void(bool isDone)>& check = [](bool) {}) {
    // Counts only the runs where the work itself reports failure; a run may lose an allocation and
    // still succeed.
    int failures = 0;
    // The first round fails a single allocation, the second fails that one and all after it.
    for (const int64_t atOnce : {int64_t{1}, INT64_MAX})
        for (int64_t before = 0, left = -1; left < 0; ++before) {
            allocationsLeft = before;
            allocationsFailing = atOnce;
            const bool isDone = work();
            // Memory is given back before the check, whose own allocations must not fail.
            left = std::exchange(allocationsLeft, INT64_MAX);
            failures += !isDone;
            check(isDone);
        }
    return failures;
}

// Shown, and with a layer above the first.
struct ShownDocument {
    // Declared before the view, so the view that shows it is destroyed first.
    HandleGuard<ZelPicture> picture = PictureOf(37, 23, SoftScene);
    HandleGuard<ZelView> view{zelCreateView(nullptr, nullptr)};

    ShownDocument() {
        ZelPicture* const shown = picture;
        zelSetViewProperty(view, kViewPicture, &shown, sizeof(shown), 0);
        zelInsertLayer(picture, NoiseLayer({5, 5, 30, 20}, kPixel24, 7, 1).Handle(), 2);
        const RECT place{0, 0, 37, 23};
        zelSetViewProperty(view, kViewRect, &place, sizeof(place), 0);
        zelGetViewCache(view, 1);
    }
};

TEST(LackOfMemory, LeavesTheOldFile) {
    const ShownDocument document;
    // The second round repeats everything while a CallersPatience of sixty seconds is alive.
    for (const bool byErrand : {false, true}) {
        std::optional<CallersPatience> patience;
        if (byErrand)
            patience.emplace(Patience{std::chrono::seconds(60)});
        for (const char* name : {"a.jpg", "a.tif"}) {
            const TestFolder folder;
            const std::u16string path = folder / name;
            ASSERT_EQ(Save(document.picture, path, kFormatAny), 0);
            // Saved with memory to spare, this is what each later successful save must match byte
            // for byte.
            const std::string whole = folder.Read(name);
            const auto save = [&] { return Save(document.picture, path, kFormatAny) == 0; };
            const auto check = [&](bool isSaved) {
                EXPECT_TRUE(folder.Read(name) == (isSaved ? whole : "old")) << name;
                // Puts the old file back, as the next run may fail and is then compared with it.
                folder.Write(name, "old");
            };
            folder.Write(name, "old");
            EXPECT_GT(FailEachAllocation(save, check), 0) << name;
            const auto open = [&] {
                return bool(FileStream(zelIOCreateStdStream(path.c_str(), kStreamReadOnly)));
            };
            EXPECT_GT(FailEachAllocation(open), 0) << name;
            // The one entry is the file itself: failed saves leave no partial or temporary files
            // beside it.
            EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.Path()), {}), 1) << name;
        }
    }
}

TEST(LackOfMemory, EndsNoProcessThatMergesOrCutsLayers) {
    const ShownDocument document;
    ZelLayer* const below = zelGetLayer(document.picture, 1, nullptr);
    ZelLayer* const above = zelGetLayer(document.picture, 2, nullptr);
    const auto draw = [&] { return zelMergeLayersEx(below, above, nullptr) == 0; };
    const auto merge = [&] {
        // The guard destroys the merged layer on each pass, so results don't pile up.
        return HandleGuard(zelMergeLayers(document.picture, 1, 1, nullptr, nullptr, 0, nullptr)).Get() !=
               nullptr;
    };
    EXPECT_GT(FailEachAllocation(draw), 0);
    EXPECT_GT(FailEachAllocation(merge), 0);
    const HandleGuard<ZelLayer> selection = NewLayer(20, 20, kPixel8);
    Find<CLayer>(selection)->FillPixels({0, 0, 20, 20}, 255);
    // Success is 1 here, while drawing one layer into another answers 0.
    EXPECT_GT(FailEachAllocation([&] { return zelCutLayer(below, selection) == 1; }), 0);
}

} // namespace
#endif
