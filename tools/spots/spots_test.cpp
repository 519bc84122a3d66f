/*
 * Checks the colour picker and the spot repair through clicks in a view, as a host would use them.
 * The fixture shows a skin-coloured picture with one red rectangle, and the tests compare composed
 * pixels, notifications and undo steps. At the end a random move is registered that stamps its own
 * blemish before it repairs.
 */
#include "tools/test_moves.h"

namespace {

using namespace tools;

constexpr uint32_t kSkin = 0xE0B090, kBlemish = 0xD02828;

class Spots : public ToolsTest {
protected:
    Spots() { OpenView(400, 300); }

    void ShowBlemish(const RECT& spot) {
        Show(NewTestPicture(300, 200, [=](int x, int y) {
            return Contains(spot, {x, y}) ? kBlemish : kSkin;
        }));
        UseTool(kClassSpotRepairTool, 0);
    }
    // -1 when the host hears none.
    intptr_t Picked(int32_t side, int x, int y) {
        heard.clear();
        UseTool(kClassColorPickerTool, ColorPickerParams{side});
        Click(x, y);
        const auto report = std::ranges::find(heard, kNotifyColorPicked, &Heard::code);
        return report == heard.end() ? -1 : report->a;
    }
};

TEST_F(Spots, ThePickerAveragesWhatLiesInThePicture) {
    Show(NewTestPicture(200, 100));
    EXPECT_EQ(Picked(1, 30, 20), RGB(30, 20, 0));
    // An even side reaches further to the left and up: columns 8 to 11 have the mean 9.5, which is
    // cut to 9.
    EXPECT_EQ(Picked(4, 10, 10), RGB(9, 9, 0));
    // Only the part inside the picture counts, here columns 0 to 4 and rows 95 to 99.
    EXPECT_EQ(Picked(9, 0, 99), RGB(2, 97, 0));
    EXPECT_EQ(Picked(INT32_MAX, 0, 0), RGB(99, 49, 0));
    EXPECT_EQ(Picked(3, 250, 20), -1);
    EXPECT_EQ(Picked(0, 30, 20), -1);
}

TEST_F(Spots, OnlySmallRoundOnesAreRepaired) {
    // The pairs around 100 columns mark the largest extent. The spot of 7 by 50 passes because
    // narrow ones may have any shape, 21 by 6 is too flat, and 2 by 2 is too small.
    const std::pair<RECT, bool> cases[] = {{{50, 50, 70, 70}, true},    {{0, 0, 12, 12}, true},
                                           {{50, 50, 57, 100}, true},   {{50, 50, 150, 150}, true},
                                           {{50, 50, 151, 150}, false}, {{50, 50, 71, 56}, false},
                                           {{50, 50, 52, 52}, false},   {{}, false}};
    for (const auto& [spot, isRepaired] : cases) {
        SCOPED_TRACE(testing::Message() << WidthOf(spot) << " by " << HeightOf(spot));
        ShowBlemish(spot);
        const PictureState before = State();
        Click(spot.left + 1, spot.top + 1);
        EXPECT_EQ(TimesHeard(kNotifyNothingToRepair), !isRepaired);
        if (!isRepaired) {
            EXPECT_EQ(State(), before);
            continue;
        }
        const uint32_t middle =
            ComposedPixel(picture, (spot.left + spot.right) / 2, (spot.top + spot.bottom) / 2);
        EXPECT_LT(middle >> 16, 0x30u);
        EXPECT_EQ(middle & 0xFFFF, kBlemish & 0xFFFF);
        ExpectOneStepSince(before);
    }
}

TEST_F(Spots, ARepairTurnsTextIntoPixelsUntilUndo) {
    ShowBlemish({50, 50, 70, 70});
    SetPropertyOf(LayerAt(1), kLayerContentKind, kContentText);
    SetPropertyOf(LayerAt(1), kLayerRect, RECT{30, 10, 330, 210});
    const PictureState before = State();
    // The moved layer has its blemish at 80 to 100 across and 60 to 80 down in the picture. Taken
    // as a place within the layer, the click would miss it.
    Click(95, 75);
    EXPECT_FALSE(IsTextLayer(LayerAt(1)));
    ExpectOneStepSince(before);
}

TEST_F(Spots, ARepairLeavesTheEmptyCellBesideItTransparent) {
    ShowBlemish({});
    LooseLayer sparse = NewLayer({0, 0, 300, 200}, kPixel24);
    const int32_t edge = PropertyOf(sparse, kLayerBlockWidth);
    // The blemish ends exactly at a block's edge, so the margin of the repair reaches one column
    // into the next block, which holds no pixels and has to stay that way.
    ASSERT_TRUE(FillPixels(sparse, {edge - 20, 20, edge, 40}, RGB(210, 40, 40)));
    zelInsertLayer(Send(picture, kPictureGetHandle), sparse.release(), 0);
    Send(picture, kPictureSetCurrentIndex, 2);
    const PictureState before = State();
    Click(edge - 10, 30);
    ExpectOneStepSince(before);
    EXPECT_EQ(ComposedPixel(picture, edge + 10, 30), kSkin);
}

// It first stamps a blemish.
const AddMoves moves({[](RandomSequence& test) {
    uint8_t level = 255;
    const LayerBitsRecord stamp = {kBlockTopDown, &level, {0, 0, 1, 1}, kPixel8, 1};
    const POINT at = test.Somewhere();
    // The drag is centred, so the stamp surrounds the point that is clicked afterwards.
    test.UseTool(kClassStampFillTool, StampFillParams{{1, 0, 0, &stamp}, RGB(210, 40, 40)});
    test.Press(at.x, at.y), test.Release(at.x + 6, at.y + 6);
    test.UseTool(kClassSpotRepairTool, 0);
    test.Click(at.x, at.y);
}});

} // namespace
