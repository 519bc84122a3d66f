// Pictures that memory cannot hold. The tests of this room give pixels a megabyte of it.
#include "imaging/test_files.h"

#include <gtest/gtest.h>

namespace {

// In megabytes, with what is mapped of files.
int64_t MostMemoryUsed() {
    // VmHWM is the peak of resident memory in kB, hence the division; without that line the answer
    // is 0.
    std::ifstream status("/proc/self/status");
    for (std::string word; status >> word;)
        if (word == "VmHWM:") {
            status >> word;
            return std::stoll(word) / 1024;
        }
    return 0;
}

void ForgetMostMemoryUsed() {
    // Writing 5 makes Linux lower the recorded peak to what is resident now.
    std::ofstream("/proc/self/clear_refs") << 5;
}

TEST(LargePicture, IsOpenedShownAndSaved) {
#if defined __SANITIZE_ADDRESS__ || defined __SANITIZE_THREAD__
    GTEST_SKIP() << "sanitizers need memory of their own";
#endif
    constexpr int32_t kWidth = 7000, kHeight = 5500; // 115 MB
    const TestFolder folder;
    const std::u16string path = folder / "large.bmp";
    {
        // Lives in a scope of its own, so the picture is gone before memory is measured.
        auto picture = NewPicture();
        Find<CPicture>(picture)->width = kWidth;
        Find<CPicture>(picture)->height = kHeight;
        ZelLayer* layer = zelCreateLayer(0, 0, kWidth, kHeight, nullptr);
        // Fills 55 bands of 100 rows, each with its own value, so a misplaced band would show in
        // the comparison.
        for (int32_t y = 0; y < kHeight; y += 100)
            zelSetLayerBits(nullptr, layer, 0, y, kWidth, y + 100, 0, y * 0x0103);
        zelInsertLayer(picture, layer, 1);
        ASSERT_EQ(Save(picture, path, kFormatBmp), 0);
    }
    // Must come after the scope above and before loading, or the peak of making the file would
    // hide that of reading it.
    ForgetMostMemoryUsed();
    const int64_t before = MostMemoryUsed();

    auto picture = Load(path);
    ASSERT_EQ(Find<CPicture>(picture)->LayerCount(), 1);
    HandleGuard view(zelCreateView(nullptr, nullptr));
    ZelPicture* shown = picture;
    const RECT window{0, 0, 600, 500};
    // At one to eleven the window spans 6600 of the 7000 columns and all 5500 rows, so nearly the
    // whole picture is drawn.
    const ZoomFactor zoom{1, 11};
    zelSetViewProperty(view, kViewRect, &window, sizeof(window), 0);
    zelSetViewProperty(view, kViewZoom, &zoom, sizeof(zoom), 0);
    zelSetViewProperty(view, kViewPicture, &shown, sizeof(shown), 0);
    ASSERT_TRUE(zelGetViewCache(view, 1));
    ASSERT_EQ(Save(picture, folder / "again.bmp", kFormatBmp), 0);
    // Holding all the pixels at once would take about 115 MB and break this limit.
    EXPECT_LT(MostMemoryUsed() - before, 80) << "with blocks in hand for every core";
    const std::string files =
        (folder.Path() / "large.bmp").string() + " " + (folder.Path() / "again.bmp").string();
    // cmp runs as its own process and exits with 0 only when both files are identical.
    EXPECT_EQ(std::system(("cmp -s " + files).c_str()), 0);
}

} // namespace
