/*
 * Drives the control by messages and mouse input, then checks the screen, the tools and the
 * notifications to the host. Pictures have either a colour that depends on the place, so that a
 * pixel tells which point of the picture it shows, or one plain colour that can be counted. The
 * tests read what the host was told from `heard` and play a host that objects by setting `answer`.
 * Listener is a tool that records what reaches it.
 */
#include "viewpane/test_view.h"
#include "viewpane/tools/tool_base.h"

namespace {

using namespace viewpane;
using testing::ElementsAre;
using testing::FieldsAre;

// Whether an area of the screen has the picture's pixels from a point on.
testing::AssertionResult Shows(const Picture& screen, RECT area, POINT from) {
    // The top left corner of the area must show `from`, and the other pixels follow from there:
    // with area {0, 40, 900, 540} and from {123, 0}, screen pixel 10, 45 must be picture point
    // 133, 5. The first mismatch ends the search and is reported.
    for (int y = area.top; y < area.bottom; y++)
        for (int x = area.left; x < area.right; x++)
            if (screen.At(x, y) != PlaceColor(from.x + x - area.left, from.y + y - area.top))
                return testing::AssertionFailure()
                       << "at " << x << ", " << y << ": " << std::hex << screen.At(x, y);
    return testing::AssertionSuccess();
}

// Goes through kImageControlApply, so the control needs its tool list. Without a centre the
// operation gets a null pointer.
void Zoom(ZelObject control, ZoomFactor zoom, const POINT* centre = nullptr) {
    const ZoomParams params = {centre, zoom};
    Send(control, kImageControlApply, kClassZoomOper, &params);
    Send(control, kImageControlRedraw);
}

TEST_F(ViewTest, TheSkinShowsThePixelsOfThePicture) {
    OpenView(900, 620);
    for (int32_t layout : {0, 1}) { // the rows of the cache lie bottom-up, or top-down
        ObjectRef shown = NewTestPicture(1200, 500);
        SetPropertyOf(Send(shown, kPictureGetHandle), kPictureBitmapLayout, layout);
        Show(shown);
        // The window is 900 wide in the first round and 901 in the second; the change of size is
        // what forces the new cache.
        MoveWindow(window, 0, 0, 900 + layout, 620, TRUE); // for a new cache
        Settle();
        // The negative y puts the picture 40 rows below the top edge. To the right of x = 123
        // there are 1077 columns left, enough to fill the width.
        const POINT origin = {123, -40};
        Send(control, kImageControlSetOrigin, 0, &origin);
        Send(control, kImageControlRedraw);
        const Picture screen = Screen();
        EXPECT_TRUE(Shows(screen, {0, 40, 900, 540}, {123, 0}));
        // The 500 rows of the picture leave 620 - 500 = 120 rows of ground, 40 above and 80 below.
        EXPECT_EQ(screen.Count(kGround), screen.width * 120);
    }
    picture.Reset(); // the control only borrows it
    Send(control, kImageControlRedraw);
    // The window still has the 901 columns of the last round.
    EXPECT_EQ(Screen().Count(kGround), 901 * 620);
    EXPECT_EQ(PictureIn(control), nullptr);
}

TEST_F(ViewTest, FitsAndCentres) {
    OpenView(400, 300);
    // The view is 400 by 300. Fitting 800 by 200 takes the smaller ratio, 400/800, which shows 400
    // by 100 and centres at (100 - 300) / 2 = -100. Filling takes the larger, 300/200, which shows
    // 1200 by 300 and centres at (1200 - 400) / 2 = 400.
    const struct {
        FitMode mode;
        SIZE picture;
        ZoomFactor zoom;
        POINT origin;
    } cases[] = {
        {FitMode::kFit, {800, 200}, {400, 800}, {0, -100}},
        {FitMode::kFit, {30, 100}, {300, 100}, {-155, 0}},
        {FitMode::kFill, {800, 200}, {300, 200}, {400, 0}},
        {FitMode::kFitWithoutEnlarging, {101, 100}, {1, 1}, {-149, -100}},
        {FitMode::kFitWithoutEnlarging, {100, 600}, {300, 600}, {-175, 0}},
    };
    // A picture of 101 by 100 is smaller than the view, so it stays at 1/1; (101 - 400) / 2 is
    // -149.5 and is cut towards zero to -149. The zoom is compared as an unreduced fraction,
    // 300/600 and not 1/2.
    for (const auto& each : cases) {
        Show(NewTestPicture(each.picture.cx, each.picture.cy));
        Send(control, kImageControlSetFitMode, each.mode);
        EXPECT_THAT(ZoomOf(control), FieldsAre(each.zoom.numerator, each.zoom.denominator));
        EXPECT_THAT(OriginOf(control), FieldsAre(each.origin.x, each.origin.y));
    }
}

TEST_F(ViewTest, FollowsTheSizeOfItsWindow) {
    OpenView(400, 300);
    Show(NewTestPicture(800, 400, Plain(0x204060)));
    Send(control, kImageControlSetFitMode, FitMode::kFit);
    Send(root, kElementRedraw);
    // A redraw without a change of size must not be reported as a new placement.
    EXPECT_EQ(TimesHeard(kNotifyViewPlaced), 0);

    MoveWindow(window, 0, 0, 1000, 950, TRUE);
    // The width decides: 1000/800 is less than 950/400, so 800 by 400 grows to 1000 by 500.
    EXPECT_EQ(Screen().Count(0x204060), 1000 * 500);
    EXPECT_EQ(TimesHeard(kNotifyViewPlaced), 1);
    EXPECT_EQ(TimesHeard(kNotifyViewRedrawn), 1);

    heard.clear();
    // By answering -1 to the placement the host keeps the control from redrawing.
    answer = [](uint32_t code, intptr_t, intptr_t) { return code == kNotifyViewPlaced ? -1 : 0; };
    MoveWindow(window, 0, 0, 200, 200, TRUE);
    Settle();
    EXPECT_EQ(TimesHeard(kNotifyViewRedrawn), 0);
}

TEST_F(ViewTest, ScrollBarsShowWhenNeededAndScroll) {
    OpenView(400, 300, Drawn::kBySkin, ScrollBarMode::kWhenNeeded);
    Show(NewTestPicture(1000, 295)); // it fits in height until the other bar is there
    Zoom(control, {1, 1});
    // The width of 1000 calls for a horizontal bar, which takes 12 rows. The 288 left are fewer
    // than 295, so the vertical bar comes too and takes 12 columns.
    EXPECT_THAT(ViewRectOf(control), FieldsAre(0, 0, 388, 288));
    EXPECT_TRUE(Send(Find("Imgc_Internal_cataCorner"), kElementIsVisible));
    ScrollBarRecord bar;
    ASSERT_TRUE(Send(control, kImageControlGetScrollBar, kBarHorizontal, &bar));
    // The range is the picture's width of 1000 at zoom 1/1, and 388 is the part in view.
    EXPECT_THAT(bar, FieldsAre(sizeof bar, kBarAll, 0, 1000, 0, 388));

    const ScrollMoved moved = {77, 0};
    Notify(Find("Imgc_Internal_HoriScroll"), kNotifyDrag, &moved);
    EXPECT_TRUE(Shows(Screen(), {0, 0, 388, 288}, {77, 0}));

    answer = [](uint32_t code, intptr_t, intptr_t) { return code == kNotifyHorizontalScroll ? -1 : 0; };
    MoveBar(control, kBarHorizontal, 200);
    // When the host answers -1 the bar still moves to 200, but the picture stays at 77.
    EXPECT_EQ(Send(Find("Imgc_Internal_HoriScroll"), kScrollGetPosition), 200);
    EXPECT_EQ(OriginOf(control).x, 77);
    // A record whose size field is not that of the structure is refused.
    bar.size = 20;
    EXPECT_EQ(Send(control, kImageControlSetScrollBar, kBarHorizontal, &bar), 0);

    Zoom(control, {1, 4});
    EXPECT_THAT(ViewRectOf(control), FieldsAre(0, 0, 400, 300));
    // At 1/4 the picture is 250 wide and about 74 high, so both bars go and it is centred: (250 -
    // 400) / 2 = -75 and (74 - 300) / 2 = -113.
    EXPECT_THAT(OriginOf(control), FieldsAre(-75, -113));
    Send(control, kImageControlSetScrollBarMode, ScrollBarMode::kAlways);
    EXPECT_THAT(ViewRectOf(control), FieldsAre(0, 0, 388, 288));
    EXPECT_NE(Screen().At(200, 150), kGround);
}

TEST_F(ViewTest, ZoomingKeepsTheCentreInPlace) {
    OpenView(400, 300);
    Show(NewTestPicture(1000, 1000));
    const POINT centre = {100, 50};
    Zoom(control, {4, 1}, &centre);
    // View point 100, 50 showed picture point 100, 50 before. At zoom 4 that point lies at 400,
    // 200, so the origin has to become 300, 150 to keep it there.
    EXPECT_THAT(Converted(control, kImageControlViewToPicture, centre), FieldsAre(100, 50));
    EXPECT_THAT(DisplayedSizeOf(control), FieldsAre(4000, 4000));
    EXPECT_THAT(ViewRectOf(control), FieldsAre(0, 0, 400, 300));
}

// Albums copy their cells.
TEST_F(ViewTest, ACopyShowsAPictureOfItsOwn) {
    OpenView(200, 200);
    Show(NewTestPicture(200, 200, Plain(0xFF0000)));
    const ObjectRef copy = ObjectRef::Take(Zel0CopyObject(control));
    const ObjectRef other = NewTestPicture(20, 10, Plain(0x0000FF));
    Send(copy, kElementMove, root, kLastChild);
    Send(copy, kImageControlSetPicture, other);
    Send(copy, kImageControlSetFitMode, FitMode::kFit);
    const Picture screen = Screen();
    // The 20 by 10 picture is enlarged tenfold to 200 by 100, half of the screen; the original
    // keeps the other half.
    EXPECT_EQ(screen.Count(0xFF0000), 200 * 100);
    EXPECT_EQ(screen.Count(0x0000FF), 200 * 100);
}

// ---- Input

struct Listener : ZelClass<Listener, Tag("lstn"), kClassTool> {
    std::vector<std::pair<uint32_t, ZelObject>> got; // code and a

    Word Handle(const Call& call) {
        // Attaching and detaching belong to the same group as input, so they are recorded as well.
        if (call.message.group == kToolAttach.group)
            got.emplace_back(call.message.code, call.a);
        return call.Base();
    }
};

TEST_F(ViewTest, InputReachesToolAndHost) {
    using testing::Pair;
    Listener::Register(0);
    OpenView(200, 200);
    auto& got = Listener::Of(UseTool(Listener::kId))->got;
    // Choosing the same tool again must not attach it twice, hence the single entry below.
    UseTool(Listener::kId);
    EXPECT_THAT(got, ElementsAre(Pair(kToolAttach.code, control)));
    EXPECT_EQ(Send(UseTool(Listener::kId), kToolAttach, root), 0);

    // Entering and the first move are got over with here, so that only the press is recorded after
    // the clearing.
    Mouse(WM_MOUSEMOVE, 20, 30);
    got.clear(), heard.clear();
    Mouse(WM_LBUTTONDOWN, 20, 30, MK_LBUTTON);
    EXPECT_THAT(got, ElementsAre(Pair(kToolPointerDown.code, control)));
    EXPECT_THAT(
        heard, ElementsAre(Heard{kNotifyInputEvent, kToolPointerDown.code}, Heard{kToolPointerDown.code, 0}));
    Release(20, 30);

    got.clear(), heard.clear();
    WheelRecord wheel = {};
    Send(Find("Imgc_Preview"), kElementInput, Input::kWheel, Word(&wheel));
    // The wheel has no tool code: it arrives under its own number, without the control, and
    // kNotifyInputEvent is not sent.
    EXPECT_THAT(got, ElementsAre(Pair(uint32_t(Input::kWheel), nullptr)));
    EXPECT_EQ(TimesHeard(kNotifyInputEvent), 0);

    Zel0SetGValue(kSlotCapture, control);
    Send(control, kElementInput, Input::kDeactivated);
    EXPECT_EQ(Zel0GetGValue(kSlotCapture), nullptr);
    EXPECT_THAT(got.back(), Pair(kToolCancel.code, control));
    Send(control, kImageControlSelectTool, 0, kClassPanTool); // there is none
    // Though no pan tool is found, the old tool has been detached, which it sees as an attach to
    // null.
    EXPECT_THAT(got.back(), Pair(kToolAttach.code, nullptr));
    // The tool leaves the list before its class is unregistered; `got` is a member of that tool
    // and is not used after this.
    Send(Send(tools, kToolListFind, 0, Listener::kId), kElementMove, nullptr);
    Listener::Unregister();
}

// ---- The child window

uint32_t PixelIn(HDC context, int x, int y) {
    // GetPixel has red in the lowest byte, the pictures have blue there. Swapping the two makes
    // the values comparable.
    const COLORREF color = GetPixel(context, x, y);
    return RGB(GetBValue(color), GetGValue(color), GetRValue(color));
}

TEST_F(ViewTest, AChildWindowShowsThePictureAndFollowsThePanTool) {
    OpenView(400, 300, Drawn::kInWindow);
    UseTool(kClassPanTool);
    for (int direct : {0, 1}) {
        Send(control, kImageControlSetDirectPaint, direct);
        Show(NewTestPicture(800, 600));
        const HDC context = Send(control, kImageControlGetContext);
        ASSERT_TRUE(context);
        EXPECT_EQ(PixelIn(context, 399, 299), PlaceColor(399, 299));
        // Dragging from 200, 200 to 150, 180 moves the origin by 50, 20, so the corner 399, 299
        // then shows 449, 319.
        Press(200, 200), Drag(150, 180), Release(150, 180);
        EXPECT_EQ(PixelIn(context, 0, 0), PlaceColor(50, 20));
        EXPECT_EQ(PixelIn(context, 399, 299), PlaceColor(449, 319));
        EXPECT_GT(TimesHeard(kNotifyViewPainted), 0);
    }
    Send(control, kImageControlSetDrawnBySkin, 1);
    Send(control, kImageControlRedraw);
    EXPECT_FALSE(Send(control, kImageControlGetContext));
    // Changing to drawing by the skin keeps the origin that the last drag left.
    EXPECT_TRUE(Shows(Screen(), {0, 0, 400, 300}, {50, 20}));
}

TEST_F(ViewTest, AChildWindowShowsOutlines) {
    OpenView(100, 100, Drawn::kInWindow);
    Show(NewTestPicture(100, 100, Plain(0x808080)));
    const HDC context = Send(control, kImageControlGetContext);
    // Counts the pixels of a row that no longer have the picture's grey, that is, those an outline
    // covers.
    const auto changedInRow = [&](int y) {
        int count = 0;
        for (int x = 0; x < 100; x++)
            count += PixelIn(context, x, y) != 0x808080;
        return count;
    };
    UseTool(kClassZoomRectTool);
    Press(10, 10), Drag(60, 50), Drag(60, 70);
    EXPECT_GT(changedInRow(69), 10);
    // The outline first ended at row 49. Once it has grown to row 69 only its left and right edges
    // may cross the old row, at most 2 pixels.
    EXPECT_LE(changedInRow(49), 2);
    Send(control, kElementInput, Input::kDeactivated);
    EXPECT_EQ(changedInRow(69), 0);

    SelectRect(picture, {20, 30, 80, 60});
    EXPECT_EQ(Send(control, kImageControlShowSelection, 1), 1);
    // The upper edge of the selection lies at y = 30 and may be drawn on either side of it, so
    // both rows are counted.
    EXPECT_GT(changedInRow(29) + changedInRow(30), 10);
    EXPECT_EQ(changedInRow(20), 0);
}

} // namespace
