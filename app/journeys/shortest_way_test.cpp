// Choose, stitch, save.
#include "app/journeys/harness/journey.h"
#include "app/journeys/harness/result_steps.h"
#include "app/journeys/harness/steps.h"
#include "platform/rects.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// Whether there is an X server.
class ShortestWay : public Journey, public testing::WithParamInterface<bool> {};

// Looks at the border only. The top and bottom rows are read pixel by pixel; in the others the
// step is width - 1, so a picture 100 wide is read at x = 0 and x = 99. The width must be at least
// 2, or that step would be 0.
bool HasBlackEdge(const DecodedPicture& picture) {
    constexpr int kBlack = 8;
    for (int y = 0; y < picture.height; y++) {
        const bool isEdgeRow = y == 0 || y == picture.height - 1;
        for (int x = 0; x < picture.width; x += isEdgeRow ? 1 : picture.width - 1) {
            const uint8_t* pixel = &picture.rgb[3 * (size_t(y) * picture.width + x)];
            // The brightest channel decides: (7, 7, 7) counts as black, (0, 0, 8) does not. The
            // margin allows for JPEG, which seldom keeps pure black.
            if (std::max({pixel[0], pixel[1], pixel[2]}) < kBlack)
                return true;
        }
    }
    return false;
}

TEST_P(ShortestWay, LeadsFromAFolderToASavedPanorama) {
    // Has to be set before Start(), as the program meets its desktop there.
    desktop.hasXServer = GetParam();
    AddPictures(kRow);
    const std::string saved = Pictures("Panorama 1.JPG");
    Start({}, [&] {
        DismissSplash();
        ChooseFolder(Pictures("row"));
        ClickThumbnail("row-3.jpg");
        // One click on the middle picture is enough to choose the whole row of five.
        WaitForText("status_bar", "Pictures chosen: 5");
        Press("Return");
        WaitForPage(kPageResult);
        Screenshot("result");
        EXPECT_TRUE(IsChecked("chck_CropMarquee"));
        EXPECT_FALSE(IsEmpty(FrameOver()));
        EXPECT_FALSE(IsShown("butn_back"));
        EXPECT_THAT(CacheFiles(), ElementsAre("Result1.BMP"));

        OpenSaveDialog();
        Screenshot("save");
        EXPECT_EQ(TextOf("cedt_text"), "Panorama 1");
        EXPECT_THAT(Pictures(), HasSubstr(TextOf("cedt_text1")));
        EXPECT_THAT(TextOf("comb_size1"), HasSubstr("JPEG"));
        EXPECT_THAT(TextOf("comb_size11"), HasSubstr("100"));
        // The size fields are locked here and only show the size the file will get, which is
        // compared with the saved picture below.
        EXPECT_FALSE(IsEnabled("cedt_text2"));
        const SIZE size = {std::stoi(TextOf("cedt_text2")), std::stoi(TextOf("cedt_text3"))};
        // The five pictures overlap, so the test asks for more than three widths, not five.
        EXPECT_GT(size.cx, 3 * kRow.size.cx);
        Press("Return");
        // A file may exist before it is fully written, so the wait is for one that can be decoded.
        WaitFor("the file", [&] { return ReadJpeg(saved).width > 0; });
        WaitForPage(kPageResult);
        const DecodedPicture picture = ReadJpeg(saved);
        EXPECT_EQ(picture.width, size.cx);
        EXPECT_EQ(picture.height, size.cy);
        EXPECT_FALSE(HasBlackEdge(picture));
        WaitForText("status_bar", "Ready – “Panorama 1.JPG” was saved");

        Press("Ctrl+N");
        WaitForPage(kPageStep1);
        // A new start must also remove the cached result that was seen above.
        EXPECT_THAT(CacheFiles(), ElementsAre());
    });
    // Checked with a separate program, so that the file's resolution and EXIF entries are not
    // judged by the code that wrote them. The dots in the pattern stand for any digits of the
    // date, and grep's exit status is the verdict.
    EXPECT_TRUE(
        RunCommand("identify -units PixelsPerInch -format '%x %y %[EXIF:Software] %[EXIF:DateTime]' '" +
                   saved + "' | grep -q \"^250 250 Seamweave 20..:..:.. \""));
}

INSTANTIATE_TEST_SUITE_P(Desktops, ShortestWay, testing::Bool(),
                         [](const auto& run) { return run.param ? "OnAnXServer" : "InMemory"; });

} // namespace
