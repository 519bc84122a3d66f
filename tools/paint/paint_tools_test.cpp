/*
 * Drives the paint bucket and the line through pointer messages, as a user would, and compares the
 * composed picture with a snapshot taken before. Most checks name the rectangle that must carry
 * the paint and demand that everything outside it is unchanged. Undo and step counts show that one
 * gesture makes one step, and that refused gestures make none. Random moves with both tools close
 * the file.
 */
#include "tools/select/test_selecting.h"
#include "tools/test_moves.h"

#include <numeric>

namespace {

constexpr uint32_t kPaper = 0x204060, kPaint = 0xF08010; // 0xRRGGBB
constexpr FillToolParams kBucket = {.color = RGB(0xF0, 0x80, 0x10)};
constexpr LineParams kPen = {.width = 6, .red = 0xF0, .green = 0x80, .blue = 0x10, .opacity = 100};

// The helpers choose the tool anew for every gesture, so a test can mix both tools freely.
class BucketAndLine : public SelectingTest {
protected:
    // The pixels that are not of the paint inside, or have changed outside.
    int CountMispainted(const std::vector<uint32_t>& before, const Inside& isInside) const {
        // Compares pixel by pixel with the snapshot, so the picture must still have the size it
        // had then.
        const std::vector<uint32_t> now = ComposedPixels(picture);
        const int width = tools::PictureSize(Engine()).cx;
        int count = 0;
        for (int i = 0; i < std::ssize(now); i++)
            count += now[i] != (isInside(i % width, i / width) ? kPaint : before[i]);
        return count;
    }
    void UseLayer(ObjectRef layer) {
        AddTestLayer(picture, std::move(layer));
        // The pictures here start with one layer, so the added one has index 2.
        Send(picture, kPictureSetCurrentIndex, 2);
    }
    void Fill(POINT at) {
        UseTool(kClassFillTool, kBucket);
        Click(at.x, at.y);
    }
    void Line(POINT from, POINT to, const LineParams& params = kPen, WPARAM keys = 0) {
        UseTool(kClassLineTool, params);
        DragAlong({from, to}, keys);
    }
};

TEST_F(BucketAndLine, TheBucketFillsUpToAWallAndWithinTheSelection) {
    // A black column at x 300 parts the paper; the fill must stop there although the colour goes
    // on behind it.
    Start(NewTestPicture(380, 280, [](int x, int) { return x == 300 ? 0 : kPaper; }));
    const std::vector<uint32_t> pixels = ComposedPixels(picture);
    const PictureState before = State();
    Fill({10, 10});
    EXPECT_EQ(CountMispainted(pixels, In({0, 0, 300, 280})), 0);
    EXPECT_TRUE(Send(picture, kPictureIsModified));
    ExpectOneStepSince(before);

    Undo();
    SelectRect(picture, {250, 20, 350, 40});
    // The first click is in the picture but not selected, the second lies beyond its width of 380.
    // Neither may leave a step.
    Fill({10, 10});
    Fill({390, 30});
    EXPECT_EQ(StepsDone(), 0);
    Fill({260, 30});
    // The selection reaches to 350, but its part behind the wall is not connected with the click.
    EXPECT_EQ(CountMispainted(pixels, In({250, 20, 300, 40})), 0);
}

TEST_F(BucketAndLine, ALayerGrowsUnlessItsCoverageIsLocked) {
    Start(NewTestPicture(300, 200));
    UseLayer(NewTestLayer({50, 50, 90, 90}, Plain(kPaper)));
    const std::vector<uint32_t> pixels = ComposedPixels(picture);
    const PictureState before = State();
    Fill({10, 10});
    // The click is beside the small layer. Once that has grown to the picture, the transparent
    // surroundings are one connected area, and the square itself keeps its colour.
    EXPECT_EQ(CountMispainted(pixels, std::not_fn(In({50, 50, 90, 90}))), 0);
    ExpectOneStepSince(before);

    Undo();
    SetPropertyOf(LayerAt(2), kLayerCoverageLock, 1);
    // The locked layer does not grow, so this click finds nothing to fill. The line of width 6
    // around y 70 covers rows 67 to 72, cut to the layer's columns. The one step is the line's.
    Fill({10, 10});
    Line({10, 70}, {200, 70});
    EXPECT_EQ(CountMispainted(pixels, In({50, 67, 90, 73})), 0);
    EXPECT_EQ(StepsDone(), 1);
}

TEST_F(BucketAndLine, ALayerWithoutPixelsStaysTransparentBesideTheLine) {
    Start(NewTestPicture(300, 200));
    // Has a rectangle but no pixels yet, so painting must first make the blocks without making the
    // rest of the layer opaque.
    ObjectRef empty = ObjectRef::New(kClassLayer);
    const RECT whole = {0, 0, 300, 200};
    Send(empty, kLayerCreate, 0, &whole);
    UseLayer(std::move(empty));
    const std::vector<uint32_t> pixels = ComposedPixels(picture);
    // Runs past the right edge, so that the round end does not show inside the picture.
    Line({0, 70}, {310, 70});
    EXPECT_EQ(CountMispainted(pixels, In({0, 67, 300, 73})), 0);
    Undo();
    EXPECT_TRUE(ComposedPixels(picture) == pixels);
}

TEST_F(BucketAndLine, TextBecomesPixelsAndAnotherLayersFloatIsPutDown) {
    Start(NewTestPicture(300, 200));
    UseLayer(NewTestLayer({0, 0, 300, 200}, Plain(kPaper)));
    SetPropertyOf(LayerAt(2), kLayerContentKind, kContentText);
    // Turning the text into pixels must not lose this setting of the layer.
    SetPropertyOf(LayerAt(2), kLayerOpacity, 100);
    Float(1, {10, 10, 60, 60});
    Send(picture, kPictureSetCurrentIndex, 2);
    const PictureState before = State();
    for (const bool fills : {true, false}) {
        fills ? Fill({20, 20}) : Line({0, 20}, {99, 30});
        EXPECT_FALSE(IsTextLayer(LayerAt(2)));
        EXPECT_EQ(PropertyOf(LayerAt(2), kLayerOpacity), 100);
        // The bucket puts the other layer's float down and paints on layer 2 itself, while the
        // line also lifts the selection into a new float there.
        EXPECT_EQ(zelFindLayerWithFloat(Engine()), fills ? 0 : 2);
        ExpectOneStepSince(before);
        Undo();
    }
}

// The bucket leaves the reduction to grey to the fill operation, while the line computes it
// itself, so the two could drift apart.
TEST_F(BucketAndLine, BothPaintTheSameGreyOnAGreyPicture) {
    Start(NewTestPicture(380, 280, Plain(kPaper)));
    Apply(kClassGrayOper);
    Fill({10, 10});
    const uint32_t grey = ComposedPixel(picture, 50, 50);
    Undo();
    Line({20, 50}, {90, 50});
    EXPECT_EQ(ComposedPixel(picture, 50, 50), grey);
}

TEST_F(BucketAndLine, ALineIsSmoothUnlessJaggedAndAsFaintAsAsked) {
    Start(NewTestPicture(380, 280, Plain(0)));
    const PictureState before = State();
    for (const bool isJagged : {false, true}) {
        Line({20, 20}, {360, 270}, {.width = 9, .isJagged = isJagged, .blue = 255, .opacity = 50});
        const std::vector<uint32_t> pixels = ComposedPixels(picture);
        const uint32_t full = std::ranges::max(pixels);
        // Half of 255 on black, in blue only, so the value of a composed pixel is the coverage
        // itself.
        ASSERT_NEAR(full, 127, 1);
        // Without smoothing a pixel is either black or full; with it, some must lie in between.
        EXPECT_EQ(std::ranges::all_of(pixels, [&](uint32_t pixel) { return pixel % full == 0; }), isJagged);
        // A bar 9 wide and 422 long plus two half circles make about 3862 pixels; 2 percent, or
        // 77, may be missing or too many.
        const double area = 9 * std::hypot(340, 250) + M_PI * 4.5 * 4.5;
        EXPECT_NEAR(std::accumulate(pixels.begin(), pixels.end(), 0.0) / full, area, area / 50);
        ExpectOneStepSince(before);
        Undo();
    }
}

TEST_F(BucketAndLine, ALineInASelectionFloatsWithinIt) {
    Start(NewTestPicture(300, 200));
    SelectRect(picture, {100, 50, 150, 90});
    const std::vector<uint32_t> pixels = ComposedPixels(picture);
    // The first line lifts the selection into a float, the second paints on that same float. Each
    // must be a step of its own.
    for (const int y : {60, 80}) {
        const PictureState before = State();
        Line({10, y}, {290, y});
        EXPECT_EQ(zelFindLayerWithFloat(Engine()), 1);
        ExpectOneStepSince(before);
    }
    EXPECT_EQ(CountMispainted(pixels,
                              [](int x, int y) {
                                  return In({100, 57, 150, 63})(x, y) || In({100, 77, 150, 83})(x, y);
                              }),
              0);
}

TEST_F(BucketAndLine, ALineKeepsItsDirection) {
    using enum LineDirection;
    // Each row gives the constraint, the keys, where the pointer goes and where the line must end.
    // The plain line to that end is drawn first and undone, and the constrained one must then
    // leave the same picture state.
    const struct {
        LineDirection direction;
        WPARAM keys;
        POINT pointer, end;
    } cases[] = {
        {kHorizontal, 0, {250, 20}, {250, 100}},   {kVertical, 0, {250, 20}, {150, 20}},
        {kFree, MK_SHIFT, {250, 82}, {250, 100}},  {kFree, MK_SHIFT, {250, 42}, {208, 42}},
        {kFree, MK_SHIFT, {100, 187}, {100, 150}}, {kFree, MK_SHIFT, {100, 13}, {100, 50}},
        {kFree, MK_SHIFT, {160, 180}, {150, 180}},
    };
    Start(NewTestPicture(300, 200, Plain(kPaper)));
    for (const auto& each : cases) {
        Line({150, 100}, each.end);
        const PictureState wanted = State();
        Undo();
        LineParams params = kPen;
        params.direction = each.direction;
        params.shiftSnaps = 1;
        Line({150, 100}, each.pointer, params, each.keys);
        // The number of the row, shown when the comparison fails.
        EXPECT_EQ(State(), wanted) << &each - cases;
        Undo();
    }
}

TEST_F(BucketAndLine, NothingChangesWithoutALengthAWidthALayerOrAFittingDepth) {
    Start(NewTestPicture(300, 200));
    const PictureState before = State();
    // A press and release at one point, then a pen without width: both must leave the state
    // untouched.
    Line({50, 50}, {50, 50});
    Line({50, 50}, {90, 50}, {.width = 0, .opacity = 100});
    EXPECT_EQ(State(), before);

    // With its only layer gone the picture offers nothing to paint on, so the press of the line
    // tool is refused.
    const ObjectRef removed = ObjectRef::Take(Send(picture, kPictureRemoveLayer, 1));
    EXPECT_FALSE(Tell(UseTool(kClassLineTool, kPen), kToolPointerDown, {9, 9}));
    Fill({9, 9});

    UseLayer(NewTestLayer({0, 0, 300, 200}));
    Send(picture, kPictureSetCurrentIndex, 1);
    // Neither tool works at this depth, and both refuse the press itself.
    Send(picture, kPictureSetDepth, kPixel48);
    EXPECT_FALSE(Tell(UseTool(kClassLineTool, kPen), kToolPointerDown, {9, 9}));
    EXPECT_FALSE(Tell(UseTool(kClassFillTool, kBucket), kToolPointerDown, {9, 9}));
    EXPECT_EQ(std::ranges::count(heard, Heard{kNotifyPictureChanged, kPixel48}), 2);
    EXPECT_EQ(StepsDone(), 0);
}

const AddMoves moves({
    [](RandomSequence& test) {
        test.UseTool(kClassFillTool, FillToolParams{30, static_cast<uint8_t>(test.Between(0, 99)), kPaint});
        test.DragSomewhere();
    },
    [](RandomSequence& test) {
        // The width may be 0, so the sequence also meets lines that paint nothing.
        test.UseTool(kClassLineTool, LineParams{.width = test.Between(0, 20), .red = 200, .opacity = 70});
        test.DragSomewhere();
    },
});

} // namespace
