// Frame, texts and grid over a picture, on the screen.
#include "app/journeys/harness/journey.h"
#include "app/journeys/harness/result_steps.h"
#include "app/result/printing/grid_overlay.h"
#include "app/shell/windows/application.h"
#include "app/shell/windows/elements.h"
#include "app/view/image_controls.h"
#include "app/view/overlays/frame_overlay.h"
#include "app/view/overlays/gdi_renderer.h"
#include "app/view/overlays/text_overlay.h"
#include "platform/rects.h"
#include "skin/engine/element_calls.h"

namespace {

// Probes in the tests are given in pixels of this picture; at half size it takes 1024 by 512 on
// the screen.
constexpr SIZE kPicture = {2048, 1024};

// The picture shows at half its size, with an image control of the test's own over it.
class OverlaysOnScreen : public Journey {
protected:
    // Runs the script once the picture is open and the second control lies over it. The tests
    // build their overlays inside the script, so these are gone before the controls are released.
    void OverPicture(const std::function<void()>& script) {
        desktop.screen = {1024, 800};
        DrawSphere(Pictures("sphere.jpg"), {kPicture.cx / 2, kPicture.cy}, 2);
        Start({}, [&] {
            DismissSplash();
            OpenPicture(Pictures("sphere.jpg"));
            Click("chck_CropMarquee");
            below = Control<kClassImageControl>("imgc_imagcontrol");
            // Holds the loaded layout until its control has been moved into the page.
            const ObjectRef spare = App().LoadLayoutObject(u"fullscreen.vui");
            above = FindIn<kClassImageControl>(spare, "imgc_textsm");
            // As the last child of the same parent, the control lies over the picture's own.
            Send(above, kElementMove, Send(below, kElementGetParent), kLastChild);
            Settle();
            script();
            // The fixture outlives the program, so its references have to be dropped while the
            // program still runs.
            below.Reset();
            above.Reset();
        });
    }

    POINT InView(int x, int y) const {
        // Halves the pixel, then takes off the scrolled part: (440, 450) is (220, 225) unscrolled,
        // and (120, 225) when scrolled 100 to the right.
        return {x / 2 - ScrollOriginOf(below).x, y / 2 - ScrollOriginOf(below).y};
    }
    uint32_t ColorAt(POINT view) const {
        return ScreenColorAt({PlaceOf(below).left + view.x, PlaceOf(below).top + view.y});
    }

    // The program's control with the picture, and the test's own, in which overlays draw.
    ImageControl below, above;
    CResultDoc document;
};

TEST_F(OverlaysOnScreen, TheFrameFollowsTheDocument) {
    OverPicture([&] {
        // Taken before the frame exists, to show later that the frame leaves this pixel alone.
        const uint32_t inside = ColorAt(InView(52, 500));
        CFrameOverlay frame;
        frame.SetElement(above);
        frame.SetFollowedControl(below);
        frame.SetPicture(ShownPictureOf(below));
        frame.Attach(&document);
        frame.SetOrigin(ScrollOriginOf(below).x, ScrollOriginOf(below).y);
        frame.SetScale(1, 2);
        document.SetFrameMargins({46, 46, 46, 92});
        document.SetFrameColor(0xFF0000);
        document.SetFrameStyle(1);
        document.Notify();
        // The document keeps red in the lowest byte and the screen in the highest, so 0xFF0000
        // shows as 0x0000FF.
        WaitFor("the frame", [&] { return ColorAt(InView(46, 500)) == 0x0000FF; });
        // The bottom margin of 92 begins at 1024 - 92 = 932, so 934 lies just inside it. At the
        // left, 46 is view column 23 and 52 is column 26, on either side of the edge.
        EXPECT_EQ(ColorAt(InView(1000, kPicture.cy - 90)), 0x0000FFu);
        EXPECT_EQ(ColorAt(InView(48, 500)), 0x0000FFu); // may be mixed with what the frame hides
        EXPECT_EQ(ColorAt(InView(52, 500)), inside);
        document.SetFrameStyle(0);
        document.Notify();
        WaitFor("the frame to go", [&] { return ColorAt(InView(46, 500)) != 0x0000FF; });
    });
}

TEST_F(OverlaysOnScreen, ATextIsChosenDraggedAndKeptInside) {
    OverPicture([&] {
        CTextOverlay texts;
        texts.Attach(above);
        texts.SetTag(below);
        texts.SetEditable(true);
        texts.Attach(&document);
        texts.SetOffset(ScrollOriginOf(below).x, ScrollOriginOf(below).y);
        texts.SetScale(1, 2);
        TextItem item = {.text = GetSkinString(kStringPlaceholderText), .color = 0xFF, .pointSize = 60};
        document.AddItem(item);
        // Full blocks leave no gaps as letters do, so a probe inside them surely meets the text's
        // colour.
        item.text = u"██";
        item.x = item.y = 400;
        document.AddItem(item);
        texts.RebuildLayers(false);
        WaitFor("the text", [&] { return ColorAt(InView(440, 450)) == 0xFF0000; });
        EXPECT_EQ(texts.HitTestItem(InView(40, 50)), 0);
        // The item still holds the second text, so this expects the frame round the text added
        // last, at half size and give or take a pixel of rounding.
        EXPECT_NEAR(WidthOf(FrameOver()), CGdiRenderer::MeasureTextItem(item, 0.5).cx, 1);

        // A press beside the texts is not taken and ends the choice, which empties the frame.
        EXPECT_FALSE(texts.OnButtonDown(0, InView(900, 900)));
        EXPECT_TRUE(IsEmpty(FrameOver()));
        ASSERT_TRUE(texts.OnButtonDown(0, InView(440, 450)));
        // Far outside at the right and the top: the text stops with 30 pixels left in the picture,
        // at x 2018, and at y 0.
        texts.OnMouseMove(0, InView(5000, -500));
        EXPECT_EQ(document.GetItem(1)->x, kPicture.cx - 30);
        EXPECT_EQ(document.GetItem(1)->y, 0);
        // The grip is still the one from the press, 40 and 50 into the text, despite the stop at
        // the edge. So the text lands at (1000, 600), and its frame begins at 500 in the view.
        texts.OnMouseMove(0, InView(1040, 650));
        texts.OnButtonUp(0, InView(1040, 650));
        WaitFor("the moved text", [&] { return ColorAt(InView(1040, 650)) == 0xFF0000; });
        EXPECT_NE(ColorAt(InView(440, 450)), 0xFF0000u);
        EXPECT_EQ(FrameOver().left, 500);
        Screenshot("text");
    });
}

TEST_F(OverlaysOnScreen, TheGridDividesEvenly) {
    constexpr uint32_t kLineColor = 0xFE6720;
    OverPicture([&] {
        const SIZE area = UsableAreaOf(below);
        CGridOverlay grid;
        // Without a line in either direction there is no grid.
        EXPECT_FALSE(grid.Create(below, 0, 0));
        // One line across halves the height, and two upright lines divide the width into thirds.
        // Probes 5 pixels from an edge meet one line without the other.
        ASSERT_TRUE(grid.Create(below, 1, 2));
        WaitFor("the lines", [&] { return ColorAt({5, area.cy / 2}) == kLineColor; });
        EXPECT_EQ(ColorAt({area.cx / 3 * 2, 5}), kLineColor);
        ZelObject mask = Control("cata_mask");
        // The last child is the second upright line, as the probe at two thirds shows. The fill
        // colour has red and blue the other way round from the screen.
        FillElementImage(Send(mask, kContainerGetChild, Send(mask, kContainerChildCount) - 1), 0x102030);
        WaitFor("a line in another colour", [&] { return ColorAt({area.cx / 3 * 2, 5}) == 0x302010; });
        grid.Clear();
        WaitFor("the lines to go", [&] { return ColorAt({5, area.cy / 2}) != kLineColor; });
    });
}

} // namespace
