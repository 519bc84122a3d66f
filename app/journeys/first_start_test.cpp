// The first start: splash, window, menus, help, and the end.
#include "app/journeys/harness/journey.h"
#include "app/shell/windows/application.h"
#include "platform/rects.h"
#include "platform/windows/focus.h"
#include "platform/windows/window_placement.h"

#include <gmock/gmock.h>

namespace {

SIZE WindowSize() {
    RECT place = {};
    GetWindowRect(MainFrameWindow(), &place);
    return {WidthOf(place), HeightOf(place)};
}

// Both sides must match, though the message names only the width. The size is polled, since it may
// come later than the state that asks for it.
void WaitForWindowSize(SIZE size) {
    WaitFor("a window " + std::to_string(size.cx) + " wide",
            [&] { return WindowSize().cx == size.cx && WindowSize().cy == size.cy; });
}

// Each TEST_P of this fixture runs twice, with an X server and without. The constructor puts the
// choice into desktop, so it is settled before a test calls Start.
class FirstStart : public Journey, public testing::WithParamInterface<bool> {
protected:
    FirstStart() { desktop.hasXServer = GetParam(); }
};

TEST_P(FirstStart, ShowsTheSplashAndEndsWithoutAQuestion) {
    Start({}, [&] {
        EXPECT_EQ(TextOf("version_num"), "1.0");
        EXPECT_FALSE(IsWindowEnabled(MainFrameWindow()));
        Screenshot("splash");
        WaitForPage(kPageStep1); // the splash goes by itself
        EXPECT_TRUE(IsZoomed(MainFrameWindow()));
        WaitForWindowSize(desktop.screen);
        EXPECT_FALSE(IsShown("hcata_resize"));
        Screenshot("window");
        Press("Ctrl+Q");
        WaitForEnd();
    });
    // FF FE is the byte order mark of UTF-16 with the low byte first. If the file is missing or
    // shorter, zeros stay in the mark and the comparison fails.
    std::string mark(2, 0);
    std::ifstream(SettingsFile()).read(mark.data(), 2);
    EXPECT_EQ(mark, "\xFF\xFE");
    EXPECT_TRUE(std::filesystem::is_empty(Home("tmp")));
}

TEST_F(Journey, TheWindowOpensOnTheMainMonitor) {
    // The main monitor then begins at x = 1600, so a window opened at 0 would be on the other one.
    desktop.otherScreen = 1600;
    Start({}, [&] {
        RECT place = {};
        GetWindowRect(MainFrameWindow(), &place);
        EXPECT_EQ(place.left, desktop.otherScreen);
        EXPECT_EQ(WidthOf(place), desktop.screen.cx);
    });
}

TEST_P(FirstStart, ShowsAFolderAndRemembersIt) {
    AddPictures(kRing);
    Start({}, [&] {
        DismissSplash();
        EXPECT_EQ(TextOf("text_folderpath"), Pictures());
        EXPECT_TRUE(IsChecked("rado_auto"));
        EXPECT_FALSE(IsEnabled("butn_next"));
        // Were the tree lower without its bar than with it, one that just fits would flicker between the two.
        WaitFor("a tree of full height",
                [] { return PlaceOf(Control("TreeControl")).bottom == PlaceOf(Control("trev1")).bottom; });
        EXPECT_EQ(StatusText(), "Ready");
        EXPECT_TRUE(IsShown("no_pictures"));

        ChooseFolder(Pictures("ring"));
        EXPECT_FALSE(IsShown("no_pictures"));
        Thumbnail("ring-12.jpg");
        EXPECT_EQ(ThumbnailNames().size(), 12u);
        Screenshot("folder");
        // Looked up anew at each use, so that no panel from before a change of size is held on to.
        const auto firstPicture = [] { return FindAllShown("PanelThumb", Thumbnail("ring-01.jpg")).at(0); };
        const std::string tip =
            TextOf(ZelObject(Send(FindAllShown("Warning", firstPicture()).at(0), kElementGetTooltip)));
        EXPECT_THAT(tip, testing::AllOf(testing::HasSubstr("ring-01.jpg"), testing::HasSubstr("420 X 560")));
        // Both other sizes are measured against this one: the bigger must exceed the middle, not
        // merely the smaller.
        const int middle = HeightOf(PlaceOf(firstPicture()));
        Click("rado_smaller");
        EXPECT_LT(HeightOf(PlaceOf(firstPicture())), middle);
        Click("rado_bigger");
        EXPECT_GT(HeightOf(PlaceOf(firstPicture())), middle);
        Click("chck");
        EXPECT_FALSE(IsShown("trev1"));
    });
    Start({}, [&] {
        // Asked for before the splash is dismissed: the remembered folder has to fill while the
        // splash is still up.
        Thumbnail("ring-01.jpg");
        Screenshot("again");
        DismissSplash();
        EXPECT_EQ(TextOf("text_folderpath"), Pictures("ring"));
    });
}

TEST_P(FirstStart, HasHelpAndAnAboutBox) {
    Start({}, [&] {
        DismissSplash();
        Click("menu_help");
        Screenshot("menu");
        Click("mece_about1");
        Control("cata_about");
        Screenshot("about");
        Press("Esc");
        WaitForPage(kPageStep1);
        // The second visit is there to close the box by a click on the window instead of Esc.
        ChooseMenu("menu_help", "mece_about1");
        Click("hcata");
        WaitForPage(kPageStep1);

        Press("F1");
        ChooseMenu("menu_help", "mece_howtoshoot");
        ChooseMenu("menu_help", "mece_checklist");
        WaitFor("three pages", [&] { return OpenedDocuments().size() == 3; });
        const std::vector<std::string> pages = OpenedDocuments();
        // The set drops duplicates, so one page opened three times would give 1 here.
        EXPECT_EQ(std::set(pages.begin(), pages.end()).size(), 3u);
        for (const std::string& page : pages)
            EXPECT_TRUE(std::filesystem::exists(page)) << page;
        // From here on the opener fails with code 3, and F1 has to end in a message. The temporary
        // stream is closed at the end of the statement, so the script is complete before the key
        // is pressed.
        std::ofstream(Home("bin/xdg-open")) << "#!/bin/sh\nexit 3\n";
        Press("F1");
        AnswerMessage(kStringNoBrowser);
        Click("butn_close");
        WaitForEnd();
    });
}

TEST_P(FirstStart, TheWindowCanBeSizedDownToItsLeast) {
    Start({}, [&] {
        DismissSplash();
        Click("chck_maxwindows");
        WaitForWindowSize({1024, 600});
        EXPECT_TRUE(IsChecked("chck_maxwindows"));
        // The grip moves with the window's corner, so each drag looks for it again, and only once
        // the window is on the screen.
        const auto dragGrip = [](int dx, int dy) {
            WaitFor("the desktop", [] { return IsOnScreen(MainFrameWindow()); });
            const POINT grip = MiddleOf(PlaceOf(Control("hcata_resize")));
            Drag(grip, {grip.x + dx, grip.y + dy});
        };
        // 1024 + 60 and 600 + 30 give 1084 by 630.
        dragGrip(60, 30);
        WaitForWindowSize({1084, 630});
        // This would give 784 by 430, so the window has to stop at its least size, 1024 by 600.
        dragGrip(-300, -200);
        WaitForWindowSize({1024, 600});
        Screenshot("restored");
        DoubleClick(MiddleOf(PlaceOf(Control("cata_titlebar"))));
        WaitForWindowSize(desktop.screen);
    });
}

TEST_P(FirstStart, ASecondStartBringsTheWindowBack) {
    Start({}, [&] {
        DismissSplash();
        Click("butn_minwindows");
        WaitFor("the minimised window", [] { return IsIconic(MainFrameWindow()); });
        // The second start has to return at once with 0 and leave the showing to the first, whose
        // window comes back maximised as it was before.
        EXPECT_EQ(StartAgain({}), 0);
        WaitFor("the window in front",
                [] { return IsZoomed(MainFrameWindow()) && HasKeyboard(MainFrameWindow()); });
    });
}

INSTANTIATE_TEST_SUITE_P(Desktops, FirstStart, testing::Bool(),
                         [](const auto& info) { return info.param ? "X" : "Offscreen"; });

} // namespace
