// The tools in a view that is zoomed and scrolled.
#include "tools/select/test_selecting.h"

namespace {

// Drives the tools with pointer messages in a scrolled view at several zooms and compares what the
// screen shows. A Use holds a tool that is chosen only when Begin runs; Begin, MoveTo and a
// release or some clicks then make one stroke. Shown reads the screen as the tool left it, while
// Redrawn first has everything drawn again, so a difference between the two is an area the tool
// failed to update. Each use is undone, so that the next one starts from the same picture.
uint8_t stampLevels[] = {255, 255, 255, 255, 255, 255, 255, 255};
const LayerBitsRecord kStamp = {kBlockTopDown, stampLevels, {0, 0, 4, 2}, kPixel8, 4};
constexpr GradientStop kStops[] = {{0, 0, 0, 0}, {100, 255, 255, 255}};
constexpr uint32_t kPaper = 0x336699;

class ZoomedView : public SelectingTest, public testing::WithParamInterface<std::pair<int, int>> {
protected:
    static constexpr POINT kOrigin = {37, 23};

    struct Use {
        std::function<ZelObject()> select;
        // Such a tool sets its points by clicks, so the pointer moves with the button up between
        // them.
        bool goesByClicks = false;
    };

    ZoomedView() {
        // At 1:3 this picture is still 500 by 400, so the farthest pointer used, (390, 290), lies
        // over it even with the origin added: (427, 313).
        Start(NewTestPicture(1500, 1200, Plain(kPaper)));
        Zoom(GetParam().first, GetParam().second);
        Send(control, kImageControlSetOrigin, 0, &kOrigin);
    }

    template <class Params>
    Use UseOf(uint32_t toolClass, Params params, bool goesByClicks = false) {
        // The parameters are captured by value, because the tool is chosen long after this call
        // has returned.
        return {[=, this] { return UseTool(toolClass, params); }, goesByClicks};
    }
    std::vector<Use> ToolsWithOutlines() {
        std::vector<Use> uses = {
            UseOf(kClassMarqueeSelectTool, MarqueeParams{}),
            UseOf(kClassMarqueeSelectTool, MarqueeParams{.shape = MarqueeShape::kCircle, .isCentred = 1}),
            UseOf(kClassMarqueeSelectTool,
                  MarqueeParams{.shape = MarqueeShape::kRounded, .cornerWidth = 20, .cornerHeight = 20}),
            UseOf(kClassLineTool, LineParams{.width = 5, .opacity = 100}),
            UseOf(kClassCropTool, CropToolParams{0, 1, 0, &kStamp}),
            UseOf(kClassStampFillTool, StampFillParams{{1, 0, 0, &kStamp}, 0})};
        for (uint32_t toolClass : {kClassLassoTool, kClassPolygonLassoTool, kClassShapeSelectTool})
            uses.push_back(UseOf(toolClass, OutlineParams{}, true));
        for (GradientType type : {GradientType::kLinear, GradientType::kEllipse, GradientType::kSquare})
            uses.push_back(
                UseOf(kClassGradientTool, GradientParams{type, 0, 100, {}, 2, kStops, 0, 0, nullptr}));
        return uses;
    }

    void Begin(const Use& use, POINT at) {
        Wait();
        use.select();
        Press(at.x, at.y);
        if (use.goesByClicks)
            Release(at.x, at.y);
    }
    void MoveTo(const Use& use, POINT to) {
        Mouse(WM_MOUSEMOVE, to.x, to.y, use.goesByClicks ? 0 : MK_LBUTTON);
    }
    std::vector<uint32_t> Redrawn() {
        Send(control, kImageControlRedraw);
        return Shown();
    }
    // Turns a point of the view into one of the picture by hand, as a check on the control's own
    // conversion: at 7:5, x = 200 gives (200 + 37) * 5 / 7 = 169.
    uint32_t PixelUnder(POINT inView) const {
        const auto [numerator, denominator] = GetParam();
        return ComposedPixel(picture, (inView.x + kOrigin.x) * denominator / numerator,
                             (inView.y + kOrigin.y) * denominator / numerator);
    }
};

TEST_P(ZoomedView, OutlinesLeaveNoTrace) {
    const std::vector<uint32_t> clean = Redrawn();
    const std::vector<Use> uses = ToolsWithOutlines();
    for (const Use& use : uses) {
        SCOPED_TRACE(&use - uses.data());
        Begin(use, {101, 82});
        MoveTo(use, {200, 151});
        const std::vector<uint32_t> first = Shown();
        // Without a visible outline the checks for leftovers would prove nothing.
        EXPECT_TRUE(first != clean);
        // The last of these points is where the outline stood first, so whatever the others left
        // behind shows as a difference.
        for (const POINT pointer : {POINT{281, 40}, {5, 190}, {101, 82}, {390, 290}, {200, 151}})
            MoveTo(use, pointer);
        EXPECT_TRUE(Shown() == first);
        // The tool loses its input in mid-stroke; the release that follows must not finish the
        // work.
        Send(control, kElementInput, Input::kDeactivated);
        Release(200, 151);
        EXPECT_TRUE(Shown() == clean) << "after a cancel";

        Begin(use, {101, 82});
        MoveTo(use, {200, 151});
        if (use.goesByClicks)
            ClickAround({{200, 151}, {90, 170}});
        else
            Release(200, 151);
        const std::vector<uint32_t> done = Shown();
        // Shown has to be read before Redrawn, which would paint over a missing update.
        EXPECT_TRUE(done == Redrawn()) << "after the work";
        EXPECT_TRUE(Undo());
        EXPECT_TRUE(Redrawn() == clean);
    }
}

TEST_P(ZoomedView, PaintLandsUnderThePointerAndShowsAtOnce) {
    const Use uses[] = {UseOf(kClassPencilTool, PaintToolParams{4, 100, 0}),
                        UseOf(kClassLineTool, LineParams{.width = 8, .opacity = 100})};
    for (const Use& use : uses) {
        SCOPED_TRACE(&use - uses);
        Begin(use, {100, 80});
        MoveTo(use, {300, 180});
        Release(300, 180);
        // (200, 130) is the middle of the stroke from (100, 80) to (300, 180).
        EXPECT_EQ(PixelUnder({200, 130}), 0u);
        // This is 30 view pixels below the middle. Even at 3:1 the line of width 8 reaches only 12
        // to each side, so the paper must be untouched.
        EXPECT_EQ(PixelUnder({200, 160}), kPaper);
        const std::vector<uint32_t> done = Shown();
        EXPECT_TRUE(done == Redrawn());
        Undo();
    }
}

// One whole enlargement, one that does not come out even in pixels, and one reduction.
INSTANTIATE_TEST_SUITE_P(Zooms, ZoomedView,
                         testing::Values(std::pair(3, 1), std::pair(7, 5), std::pair(1, 3)));

} // namespace
