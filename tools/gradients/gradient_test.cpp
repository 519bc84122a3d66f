/*
 * Drives the gradient tool as a control would, with pointer messages over a green picture, and
 * compares composed pixels, window pixels and the picture's state with what the ramp's arithmetic
 * gives. The fixture's Paint makes a new tool for each drag and leaves it in a member, so a test
 * can go on sending messages to the same tool. Checks cover the shapes, colour mixing, layers and
 * selections, and drags that must leave nothing behind.
 */
#include "tools/base/picture_edit.h"
#include "tools/test_moves.h"

namespace {

using namespace tools;
using enum GradientType;

constexpr GradientStop kBlackToWhite[] = {{0, 0, 0, 0}, {100, 255, 255, 255}};
constexpr AlphaStop kFading[] = {{0, 255}, {100, 0}};
constexpr uint32_t kGreen = 0x00FF00;

GradientParams Gradient(GradientType type, bool repeats = false,
                        std::span<const GradientStop> stops = kBlackToWhite) {
    // The alpha stops are there from the start but stay without effect until a test sets hasAlpha.
    return {type, repeats, 100,    GradientColorMode::kRgb, static_cast<int32_t>(stops.size()), stops.data(),
            0,    2,       kFading};
}

class GradientTool : public ToolsTest {
protected:
    GradientTool() {
        OpenView(400, 300, Drawn::kInWindow);
        Show(NewTestPicture(300, 280, Plain(kGreen)));
    }

    bool Point(ToolInput message, POINT at) { return Send(tool, message, control, &at); }
    bool Paint(const GradientParams& params, POINT from, POINT to) {
        tool = UseTool(kClassGradientTool, params);
        Point(kToolPointerDown, from);
        // A stop on the way, so that an outline has to be erased again even when the drag ends
        // where it began.
        Point(kToolPointerMove, {77, 33});
        Point(kToolPointerMove, to);
        // The release does the painting, so its answer tells whether anything was painted.
        return Point(kToolPointerUp, to);
    }
    std::vector<COLORREF> Window() const {
        const HDC context = Send(control, kImageControlGetContext);
        std::vector<COLORREF> pixels;
        for (int i = 0; i < 120 * 120; i++)
            pixels.push_back(GetPixel(context, i % 120, i / 120));
        return pixels;
    }

    ZelObject tool = nullptr;
};

TEST_F(GradientTool, PaintsEveryShape) {
    struct Case {
        GradientParams params;
        POINT end; // from (50, 50)
        std::vector<std::pair<POINT, uint32_t>> greys;
    };
    // Half of a 100 pixel way is (50 * 255 + 50) / 100 = 128. Repeating, x = 150 opens the
    // backward round with entry 99, which is 252, not 255. The circle's shorter side of 30 shrinks
    // to a radius of 28, so 27 pixels out gives 246. The ellipse is dragged only 10 high, yet is
    // expected to reach its half tone 15 below the middle. The repeating rectangle shows 242 at
    // its edge, the last of 20 entries.
    const Case cases[] = {
        {Gradient(kLinear), {150, 50}, {{{10, 0}, 0}, {{100, 270}, 128}, {{150, 9}, 255}}},
        {Gradient(kLinear, true), {150, 50}, {{{150, 0}, 252}, {{249, 0}, 0}, {{251, 0}, 3}}},
        {Gradient(kCircle), {80, 90}, {{{50, 50}, 0}, {{50, 64}, 128}, {{23, 50}, 246}, {{78, 50}, 255}}},
        {Gradient(kEllipse), {350, 60}, {{{200, 50}, 128}, {{50, 65}, 128}, {{50, 80}, 255}}},
        {Gradient(kSquare), {80, 10}, {{{65, 55}, 128}, {{45, 35}, 128}, {{50, 80}, 255}}},
        {Gradient(kRectangle, true), {90, 70}, {{{70, 55}, 128}, {{55, 60}, 128}, {{50, 70}, 242}}},
    };
    for (const Case& some : cases) {
        const PictureState before = State();
        ASSERT_TRUE(Paint(some.params, {50, 50}, some.end));
        for (const auto& [at, grey] : some.greys)
            EXPECT_EQ(ComposedPixel(picture, at.x, at.y), grey * 0x010101)
                << "case " << &some - cases << " at " << at.x << ", " << at.y;
        ExpectOneStepSince(before);
    }
}

TEST_F(GradientTool, MixesByHueAndByAlpha) {
    // The hue climbs from 240 by 120 to red, passing 300, magenta, at x = 50. From red to blue it
    // climbs by 240, passing 120, green, at x = 150.
    constexpr GradientStop kBlueRedBlue[] = {{0, 0, 0, 255}, {50, 255, 0, 0}, {100, 0, 0, 255}};
    GradientParams params = Gradient(kLinear, false, kBlueRedBlue);
    params.colorMode = GradientColorMode::kHsv;
    Paint(params, {0, 0}, {200, 0});
    EXPECT_EQ(ComposedPixel(picture, 50, 0), 0xFF00FFu);
    EXPECT_EQ(ComposedPixel(picture, 150, 0), kGreen);

    // Without this the half transparent blue would mix with the first gradient instead of the
    // green.
    Undo();
    params.hasAlpha = 1;
    params.opacity = 50;
    Paint(params, {0, 0}, {200, 0});
    EXPECT_EQ(ComposedPixel(picture, 0, 0), 0x007F7Fu);
    EXPECT_EQ(ComposedPixel(picture, 200, 0), kGreen);
}

TEST_F(GradientTool, PaintsTheBrightnessOnAGreyPicture) {
    // Both stops are alike, so the place does not matter: full red has a brightness of 0.299 *
    // 255, about 76 or 0x4C.
    constexpr GradientStop kRedOnly[] = {{0, 255, 0, 0}, {100, 255, 0, 0}};
    Apply(kClassGrayOper);
    for (const GradientType type : {kLinear, kCircle, kSquare}) {
        ASSERT_TRUE(Paint(Gradient(type, false, kRedOnly), {50, 50}, {90, 90}));
        EXPECT_EQ(ComposedPixel(picture, 60, 60), 0x4C4C4Cu);
    }
}

TEST_F(GradientTool, BearsStopsThatOverrunTheWay) {
    // The first span asks for over 100 million entries on a way of 5, the second needs 64 bits.
    // Pixel 5 lies at the end of the way and takes the last stop, blue 7.
    constexpr GradientStop kWild[] = {{0, -9, 0, 0}, {INT32_MAX, 0, 999, 0}, {INT32_MIN, 0, 0, 7}};
    EXPECT_TRUE(Paint(Gradient(kLinear, false, kWild), {0, 0}, {5, 0}));
    EXPECT_EQ(ComposedPixel(picture, 5, 0), 7u);
}

TEST_F(GradientTool, GrowsALayerOrPaintsOnlyItsSelection) {
    AddTestLayer(picture, NewTestLayer({20, 20, 120, 120}));
    Send(picture, kPictureSetCurrentIndex, 2);
    Paint(Gradient(kLinear), {0, 0}, {100, 0});
    // This point lies outside the added layer, so it turns white only if the layer has grown.
    EXPECT_EQ(ComposedPixel(picture, 200, 200), 0xFFFFFFu);

    Undo();
    const auto upperHalf = [](int, int y) { return y < 20 ? 255 : 0; };
    Send(picture, kPictureSetSelection, NewTestLayer({40, 40, 80, 80}, upperHalf, kPixel8).Release());
    for (int end : {100, 10}) { // the second finds a floating layer
        const PictureState before = State();
        Paint(Gradient(kLinear), {0, 0}, {end, 0});
        EXPECT_EQ(ComposedPixel(picture, 50, 50), end == 100 ? 0x808080u : 0xFFFFFFu);
        // Row 70 is below the selected half, which ends at 60, and keeps the layer's own pixel at
        // (50 - 20, 70 - 20).
        EXPECT_EQ(ComposedPixel(picture, 50, 70), PlaceColor(30, 50));
        ExpectOneStepSince(before);
    }
}

TEST_F(GradientTool, FadesIntoALayerWithoutPixels) {
    const RECT whole = {0, 0, 300, 280};
    ObjectRef empty = ObjectRef::New(kClassLayer);
    Send(empty, kLayerCreate, 0, &whole);
    AddTestLayer(picture, std::move(empty));
    Send(picture, kPictureSetCurrentIndex, 2);
    GradientParams params = Gradient(kLinear);
    params.hasAlpha = 1;
    Paint(params, {0, 0}, {100, 0});
    EXPECT_EQ(ComposedPixel(picture, 0, 0), 0u);
    // Past the end the alpha is 0, so the new pixels must let the green through.
    EXPECT_EQ(ComposedPixel(picture, 200, 0), kGreen);
}

TEST_F(GradientTool, LeavesNoTraceOfADragThatPaintsNothing) {
    SelectRect(picture, {150, 150, 180, 180}); // beyond what is looked at
    const PictureState before = State();
    const auto shown = Window();
    EXPECT_FALSE(Paint(Gradient(kLinear), {50, 50}, {50, 50}));
    // From here on the drags have a size that passes the tool's first check, except for the
    // ellipse without width. The target is then prepared, selection included, before the fill is
    // refused, and the state must still come out unchanged.
    EXPECT_FALSE(Paint(Gradient(kLinear), {50, 50}, {51, 51}));
    EXPECT_FALSE(Paint(Gradient(kEllipse), {50, 50}, {50, 90}));
    EXPECT_FALSE(Paint(Gradient(GradientType(9)), {50, 50}, {90, 90}));
    EXPECT_FALSE(Paint(Gradient(kSquare, false, {}), {50, 50}, {90, 90}));
    EXPECT_TRUE(Window() == shown);
    EXPECT_EQ(State(), before);
    EXPECT_FALSE(Zel0GetGValue(kSlotCapture));

    // The tool is still the one without stops; its outline needs only the type.
    Point(kToolPointerDown, {50, 50});
    Point(kToolPointerMove, {90, 90});
    EXPECT_FALSE(Window() == shown);
    Point(kToolCancel, {});
    EXPECT_FALSE(Point(kToolPointerUp, {90, 90}));
    EXPECT_TRUE(Window() == shown);
    Send(picture, kPictureSetDepth, kPixel48);
    EXPECT_FALSE(Point(kToolPointerDown, {5, 5}));
    // The change of depth is still the last thing heard, so the refused press has announced
    // nothing.
    EXPECT_EQ(heard.back(), (Heard{kNotifyPictureChanged, kPixel48}));
}

const AddMoves moves({[](RandomSequence& test) {
    GradientParams params = Gradient(GradientType(test.Between(0, 4)), test.Between(0, 1));
    params.hasAlpha = test.Between(0, 1);
    test.UseTool(kClassGradientTool, params);
    test.DragSomewhere();
}});

} // namespace
