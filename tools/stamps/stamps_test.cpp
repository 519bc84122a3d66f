/*
 * Drives the crop, stamp fill and pattern fill tools with mouse input and checks composed pixels,
 * notifications and undo steps. The fixture puts a blue layer over part of a green picture and
 * makes it current, so a colour tells whether the layer, the picture below or the paint shows.
 * Later tests turn the picture grey or give it a palette, and random moves for all three tools are
 * registered at the end.
 */
#include "tools/base/picture_edit.h"
#include "tools/test_moves.h"

namespace {

using namespace tools;

constexpr uint32_t kGreen = 0x00FF00, kBlue = 0x0000FF;

// Twice as wide as high; its last quarter is open. All rows are the same.
uint8_t stampLevels[12] = {255, 255, 255, 255, 255, 255, 255, 255, 255};
// The last value is the distance from row to row; with 0, all six rows read the same 12 bytes.
const LayerBitsRecord kStamp = {kBlockTopDown, stampLevels, {0, 0, 12, 6}, kPixel8, 0};

// Each pixel's blue is ten times its row plus its column.
uint8_t patternLevels[] = {0, 0, 0, 1, 0, 0, 2, 0, 0, 3, 0, 0, 10, 0, 0, 11, 0, 0, 12, 0, 0, 13, 0, 0};
const LayerBitsRecord kPattern = {kBlockTopDown, patternLevels, {0, 0, 4, 2}, kPixel24, 12};

// A blue layer over a part of a green one.
class Stamps : public ToolsTest {
protected:
    Stamps() {
        OpenView(400, 300);
        Show(NewTestPicture(300, 280, Plain(kGreen)));
        AddTestLayer(picture, NewTestLayer({20, 20, 120, 120}, Plain(kBlue)));
        Send(picture, kPictureSetCurrentIndex, 2);
    }

    void DragBox(POINT from, POINT to) { Press(from.x, from.y), Drag(5, 5), Release(to.x, to.y); }
    uint32_t At(int x, int y) const { return ComposedPixel(picture, x, y); }
};

TEST_F(Stamps, CropLeavesTheShapeOfTheLayer) {
    SelectRect(picture, {30, 30, 50, 50});
    const PictureState before = State();
    UseTool(kClassCropTool, CropToolParams{0, 1, 0, &kStamp});
    // The box of 90 by 90 shrinks to 90 by 45 to keep the stamp's ratio.
    DragBox({0, 40}, {90, 130});
    EXPECT_TRUE(AreEqual(RectOf(LayerAt(2)), {0, 40, 90, 85}));
    // Column 10 is in the box but left of the blue layer. Column 88 is in the stamp's open
    // quarter, which starts at 9 * 7.5 = 67.5.
    EXPECT_EQ((std::array{At(10, 50), At(30, 50), At(88, 50)}), (std::array{kGreen, kBlue, kGreen}));
    EXPECT_FALSE(Send(picture, kPictureGetSelection));
    ExpectOneStepSince(before);
}

TEST_F(Stamps, FillPaintsTheShapeAndGrowsALayerThatIsNotLocked) {
    UseTool(kClassStampFillTool, StampFillParams{{1, 0, 128, &kStamp}, RGB(255, 0, 0)});
    for (bool isLocked : {true, false}) {
        SetPropertyOf(LayerAt(2), kLayerCoverageLock, int32_t{isLocked});
        const PictureState before = State();
        // The drag starts in the middle and goes 80 across and 179 down. Only 100 rows fit above
        // the middle, so the box is cut evenly to rows 0 to 199, and row 200 stays green.
        DragBox({120, 100}, {200, 279});
        // Transparency 128 leaves an opacity of 127, which is 0x7F of red, and 0x80 of the blue
        // below.
        EXPECT_EQ(At(50, 50), 0x7F0080u);
        // Row 199 is below the blue layer, so it takes paint only if the layer may grow.
        EXPECT_EQ(At(50, 199), isLocked ? kGreen : 0x7F8000u);
        EXPECT_EQ((std::array{At(30, 50), At(50, 200), At(195, 50)}), (std::array{kBlue, kGreen, kGreen}));
        ExpectOneStepSince(before);
        Undo();
    }
}

TEST_F(Stamps, ChangeNothingWhenNothingComesOfThem) {
    const PictureState before = State();
    // A stamp without height is refused, so the whole drag has no effect.
    const LayerBitsRecord flat = {kBlockTopDown, stampLevels, {0, 0, 4, 0}, kPixel8, 4};
    UseTool(kClassCropTool, CropToolParams{0, 1, 0, &flat});
    DragBox({30, 30}, {90, 90});
    const ZelObject tool = UseTool(kClassCropTool, CropToolParams{0, 0, 0, &kStamp});
    Click(50, 50);
    // This box lies to the right of the picture, which is 300 wide. Like the click and the
    // cancelled drag, it must not reach the host as a stamp that came to nothing.
    DragBox({320, 30}, {390, 90});
    Press(30, 30), Send(tool, kToolCancel, control), Release(90, 90);
    EXPECT_EQ(TimesHeard(kNotifyRectDone), 0);

    // Three real boxes from here on: a crop beside the blue layer, a crop at full transparency,
    // and a fill at full transparency. Each leaves no coverage under the imprint and is reported
    // once.
    DragBox({150, 150}, {200, 200});
    UseTool(kClassCropTool, CropToolParams{0, 0, 255, &kStamp});
    DragBox({30, 30}, {90, 90});
    UseTool(kClassStampFillTool, StampFillParams{{0, 0, 255, &kStamp}, 0});
    DragBox({150, 150}, {200, 200});
    EXPECT_EQ(TimesHeard(kNotifyRectDone), 3);
    EXPECT_EQ(State(), before);
    EXPECT_EQ(StepsDone(), 0);
}

TEST_F(Stamps, AClickDropsTheSelectionInAStep) {
    SelectRect(picture, {30, 30, 50, 50});
    const PictureState before = State();
    UseTool(kClassStampFillTool, StampFillParams{{0, 0, 0, &kStamp}, 0});
    Click(50, 50);
    // A step that only drops the selection must not mark the picture as modified.
    EXPECT_FALSE(Send(picture, kPictureGetSelection) || Send(picture, kPictureIsModified));
    ExpectOneStepSince(before);
}

TEST_F(Stamps, PatternsAreLaidPlainlyAsBricksOrMirrored) {
    using Levels = std::array<uint32_t, 6>;
    // Row 258 is the first row of copy 129, an odd one. Bricks therefore start at column 2 of the
    // pattern, and the mirrored tiling shows the pattern's lower row. Column 280 begins copy 70,
    // which runs forwards, and column 284 the next, which runs backwards from 13.
    for (const auto& [tiling, thirdRow] : {std::pair{PatternTiling::kPlain, Levels{0, 1, 2, 3, 0, 1}},
                                           {PatternTiling::kBrick, Levels{2, 3, 0, 1, 2, 3}},
                                           {PatternTiling::kMirrored, Levels{10, 11, 12, 13, 13, 12}}}) {
        const PictureState before = State();
        UseTool(kClassPatternFillTool, PatternParams{tiling, 100, 0, &kPattern});
        // The point is outside the picture: where the click lands does not matter to this tool.
        Click(390, 290);
        for (int x = 0; x < 6; x++)
            EXPECT_EQ(At(x + 280, 258), thirdRow[x]);
        ExpectOneStepSince(before);
    }
}

TEST_F(Stamps, APatternStaysInTheSelection) {
    uint8_t white[] = {255, 255, 255};
    const LayerBitsRecord bits = {kBlockTopDown, white, {0, 0, 1, 1}, kPixel24, 3};
    // The selection straddles the blue layer's right edge at column 120.
    SelectRect(picture, {100, 100, 140, 140});
    for (int32_t screens : {0, 1}) {
        UseTool(kClassPatternFillTool, PatternParams{PatternTiling::kPlain, 50, screens, &bits});
        Click(5, 5);
        EXPECT_EQ(At(110, 110), screens ? 0x7F7FFFu : 0x8080FFu);
        // Screening changes samples but no coverage, so the part into which the layer has grown
        // stays transparent and the green shows. Painting adds coverage there.
        EXPECT_EQ(At(130, 130), screens ? kGreen : 0x80FF80u);
        EXPECT_EQ((std::array{At(99, 110), At(140, 130)}), (std::array{kBlue, kGreen}));
        Undo();
    }
    UseTool(kClassPatternFillTool, PatternParams{PatternTiling::kPlain, 50, 0, &kStamp});
    Click(5, 5);
    EXPECT_EQ(StepsDone(), 0) << "with a pattern of 8 bits";
}

TEST_F(Stamps, PaintGreysOnAGreyPicture) {
    Apply(kClassGrayOper);
    UseTool(kClassStampFillTool, StampFillParams{{0, 0, 0, &kStamp}, RGB(255, 0, 0)});
    DragBox({30, 30}, {90, 90});
    // Pure red has the luma 76 on a grey layer.
    EXPECT_EQ(PixelsOf(LayerAt(2), {40, 40, 41, 41})[0], 76);
    UseTool(kClassPatternFillTool, PatternParams{PatternTiling::kPlain, 100, 0, &kPattern});
    Click(5, 5);
    // The pattern's last column holds blue 3 and 13. At 11 hundredths each, that is 0.33 and 1.43,
    // cut to 0 and 1.
    EXPECT_EQ(PixelsOf(LayerAt(2), {3, 0, 4, 2}), (std::vector<uint8_t>{0, 1}));
}

TEST_F(Stamps, PaintNothingOnAPictureWithAPalette) {
    Apply(kClassGrayOper);
    HeapBlock palette(sizeof(LayerPalette));
    // The picture keeps its 8 bits, so the palette alone makes the difference to the test above,
    // where painting works.
    palette.As<LayerPalette>()->count = 256;
    SetPropertyOf(Send(picture, kPictureGetHandle), kPicturePalette, palette.Handle());
    const PictureState before = State();
    UseTool(kClassStampFillTool, StampFillParams{{0, 0, 0, &kStamp}, RGB(255, 0, 0)});
    DragBox({30, 30}, {90, 90});
    UseTool(kClassPatternFillTool, PatternParams{PatternTiling::kPlain, 100, 0, &kPattern});
    Click(5, 5);
    UseTool(kClassPaintBrushTool, PaintToolParams{});
    Click(50, 50);
    UseTool(kClassSoftBrushTool, SoftBrushParams{});
    Click(50, 50);
    Send(UseTool(kClassCloneStampTool, CloneStampParams{.usesSourcePicture = 1}), kToolSetSourcePicture, 0,
         NewTestPicture(300, 200, Plain(0x123456)));
    Click(50, 50);
    EXPECT_EQ(State(), before);
    EXPECT_EQ(std::ranges::count(heard, Heard{kNotifyPictureChanged, kPixel8}), 3);
}

CropToolParams SomeShape(RandomSequence& test) {
    // Transparency ends at 200, so an imprint keeps an opacity of at least 55.
    return {test.Between(0, 1), test.Between(0, 1), test.Between(0, 200), &kStamp};
}

const AddMoves moves({
    [](RandomSequence& test) { test.UseTool(kClassCropTool, SomeShape(test)), test.DragSomewhere(); },
    [](RandomSequence& test) {
        test.UseTool(kClassStampFillTool, StampFillParams{SomeShape(test), RGB(200, 30, 90)});
        test.DragSomewhere();
    },
    [](RandomSequence& test) {
        test.UseTool(kClassPatternFillTool,
                     PatternParams{PatternTiling(test.Between(0, 2)), test.Between(0, 120),
                                   test.Between(0, 1), &kPattern});
        test.DragSomewhere();
    },
});

} // namespace
