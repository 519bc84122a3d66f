/*
 * Checks the tools' shared groundwork against the real engine: class registration, scratch memory,
 * growing layers, edits that can be taken back, and XOR outlines. ValueAt is the common probe,
 * which reads one pixel at a point of the picture. Several tests run the same body twice and let
 * the second pass verify what the first left behind, so the order of the passes matters.
 */
#include "skin/engine/element_calls.h"
#include "tools/base/picture_edit.h"
#include "tools/base/scratch_buffer.h"
#include "tools/base/xor_drawing.h"
#include "tools/test_tools.h"

#include <thread>

namespace {

TEST(Module, TheLastStopUnregistersTheClasses) {
    const TestDesktop desktop;
    ImageCtrlInit();
    EXPECT_FALSE(ObjectRef::New(kClassFlipOper));
    BrushworkInit();
    BrushworkInit();
    // Starts are counted: after two starts and one stop the classes must still be there, and only
    // the second stop removes them.
    BrushworkUninit();
    EXPECT_TRUE(ObjectRef::New(kClassFlipOper));
    BrushworkUninit();
    EXPECT_FALSE(ObjectRef::New(kClassFlipOper));
    ImageCtrlUninit();
}

TEST_F(ToolsTest, EveryClassIsRegisteredUnderItsParent) {
    const auto isUnused = [](uint32_t id) { return id == 537 || id == 776 || id == 806; };
    for (uint32_t id = kClassMarqueeSelectTool; id <= kClassNoiseReductionOper; id++) {
        const bool isOperation = id == kClassNewLayerOper || id >= kClassColorToneOper;
        // Ids between the last tool and the first of the later operations are skipped, except
        // kClassNewLayerOper, which lies apart from the other operations.
        if (isUnused(id) || (!isOperation && id > kClassPatternFillTool))
            continue;
        EXPECT_TRUE(IsA(ObjectRef::New(id), isOperation ? kClassOper : kClassTool)) << id;
    }
}

TEST(ScratchBuffer, EachThreadKeepsItsOwn) {
    const uint8_t* own = tools::GetScratchBuffer().data();
    EXPECT_EQ(tools::GetScratchBuffer().data(), own);
    // Joined before the release below, so both buffers exist at once and equal addresses can't
    // come from reused memory.
    std::thread([&] { EXPECT_NE(tools::GetScratchBuffer().data(), own); }).join();
    tools::ReleaseScratchBuffer();
    // Asking after a release has to give a full buffer of 16 MiB again.
    EXPECT_EQ(tools::GetScratchBuffer().size(), 16u << 20);
    tools::ReleaseScratchBuffer();
}

uint32_t ValueAt(ZelLayer* layer, int x, int y) {
    const RECT rect = RectOf(layer);
    // Starts at zero because a layer of 8 bits fills just the lowest byte, and one of 24 bits the
    // lower three.
    uint32_t value = 0;
    ReadPixels(layer, RectAt({x - rect.left, y - rect.top}, {1, 1}), &value, sizeof value);
    return value;
}

TEST_F(ToolsTest, AGrownLayerIsTransparentWhereTheSourceHadNothing) {
    const RECT rect = {-30, 20, 400, 90};
    const ObjectRef element = ObjectRef::New(kClassLayer);
    Send(element, kLayerCreate, 0, &rect);
    ZelLayer* source = Send(element, kLayerGetHandle);
    // Counted from the layer's corner, so in the picture the filled block spans -30 to 226 and
    // rows 20 to 90. That makes 225 the last column with pixels and 226 the first without.
    FillPixels(source, {0, 0, 256, 70}, 0x010203); // the second block stays missing

    for (uint32_t coverage : {255, 77}) {
        const LooseLayer grown = tools::CopyLayerToRect(source, {0, 0, 500, 300}, nullptr, tools::kWhite);
        ZelLayer* mask = MaskOf(grown);
        for (POINT inside : {POINT{0, 20}, POINT{225, 89}}) {
            // The colour 0x010203 has blue 1, green 2 and red 3. Blue is stored first, so the
            // bytes read back as 0x030201.
            EXPECT_EQ(ValueAt(grown, inside.x, inside.y), 0x030201u);
            EXPECT_EQ(ValueAt(mask, inside.x, inside.y), coverage);
        }
        for (POINT outside : {POINT{0, 19}, POINT{226, 89}, POINT{225, 90}, POINT{499, 299}}) {
            EXPECT_EQ(ValueAt(grown, outside.x, outside.y), tools::kWhite);
            EXPECT_EQ(ValueAt(mask, outside.x, outside.y), 0u);
        }
        // The first pass copies a source without a mask, which counts as opaque; the mask added
        // here gives the second pass its 77.
        if (!MaskOf(source))
            tools::AttachNewMask(source, 77);
    }
    FilterProgress cancelling = {0, 100, nullptr, nullptr, [](void*) { return 1; }};
    EXPECT_FALSE(tools::CopyLayerToRect(source, {0, 0, 500, 300}, &cancelling));
}

TEST_F(ToolsTest, ALayerIsMadeOfBits) {
    uint8_t pixels[] = {1, 2, 0, 0, 3, 4, 0, 0};
    LayerBitsRecord bits = {kBlockTopDown, pixels, {10, 10, 12, 12}, kPixel8, 4};
    // Only the size of the rectangle counts, so the layer starts at (0, 0) and not at (10, 10).
    // The second row starts after 4 bytes, which puts 4 at (1, 1).
    EXPECT_EQ(ValueAt(tools::CreateLayerFromBits(&bits), 1, 1), 4u);
    bits.rect.right = 9;
    EXPECT_FALSE(tools::CreateLayerFromBits(&bits));
}

TEST_F(ToolsTest, AnEditIsTakenBackUnlessItIsRecorded) {
    OpenView(100, 100);
    Show(NewTestPicture(80, 60));
    const PictureState before = State();
    for (bool isRecorded : {false, true}) {
        // On the second pass this proves that the first edit, dropped without being recorded, put
        // everything back.
        EXPECT_EQ(State(), before);
        tools::PictureEdit edit(tools::Site::OfControl(control));
        edit.SetSelection(tools::NewFilledLayer({5, 5, 30, 30}, kPixel8, tools::kOpaque));
        EXPECT_TRUE(edit.LiftSelection(1));
        // Needs the float that lifting the selection has just made.
        EXPECT_TRUE(edit.ReplaceFloat(1, tools::NewFilledLayer({9, 9, 40, 40}, kPixel24, 0)));
        EXPECT_TRUE(edit.MergeFloat());
        EXPECT_FALSE(edit.ReplaceLayer(2, tools::NewFilledLayer({0, 0, 1, 1}, kPixel24, 0)));
        if (isRecorded)
            edit.Record(kClassFillTool, {.redraws = true});
    }
    ExpectOneStepSince(before);
    EXPECT_EQ(Screen().At(20, 20), 0u);
}

TEST_F(ToolsTest, AnOutlineDrawnTwiceLeavesNoTrace) {
    OpenView(100, 100, Drawn::kInWindow);
    Show(NewTestPicture(80, 60));
    HDC context = Send(control, kImageControlGetContext);
    const COLORREF before = GetPixel(context, 10, 20), inside = GetPixel(context, 20, 20);
    for (COLORREF expected : {before ^ tools::kWhite, before}) {
        // The temporary lives to the end of this statement, so the outline is finished before the
        // pixels are read. (10, 20) lies on its left side.
        Rectangle(tools::XorDrawing(control, PS_SOLID, tools::kWhite), 10, 10, 40, 40);
        EXPECT_EQ(GetPixel(context, 10, 20), expected);
        EXPECT_EQ(GetPixel(context, 20, 20), inside);
    }
}

} // namespace
