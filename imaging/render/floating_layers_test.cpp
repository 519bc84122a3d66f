/*
 * Follows a selection from being lifted to being put down again: what the floating layer and its
 * mask contain, what the cut leaves in the source, and whether the picture looks the same
 * afterwards. Layers hold noise, so misplaced pixels show up as differences. One test refuses
 * memory at each allocation in turn and expects the source unchanged each time. Coordinates in the
 * checks are those of the picture, which the byte reader converts for each layer.
 */
#include "imaging/document/masks.h"
#include "imaging/render/stack_drawing.h"
#include "imaging/test_objects.h"
#include "outside/zelsys/test_counted_heap.h"

#include <gtest/gtest.h>

namespace {

Owned<CLayer> Selection(const RECT& rect, uint8_t value) {
    auto selection = CLayer::Make(rect);
    selection->bitsPerPixel = kPixel8;
    // Just the first ten columns are filled, counted from the selection's own left edge. With a
    // rectangle from -5 that selects x = -5 to 4, and the rest counts as not selected.
    selection->FillPixels({0, 0, 10, HeightOf(rect)}, value);
    return selection;
}

uint8_t ByteAt(CLayer& layer, int32_t x, int32_t y) {
    // Six bytes have room for a pixel of the largest format, 48 bits.
    uint8_t bytes[6] = {};
    layer.ReadPixels(bytes, layer.ToLayer({x, y, x + 1, y + 1}), 6);
    return bytes[0];
}

TEST(FloatingLayers, HoldWhatIsSelected) {
    // A maskOfLayer of -1 stands for a layer without a mask, where the selection's 128 is taken
    // over as it is. With a mask, its 200 is kept or dropped.
    struct {
        int32_t maskOfLayer, selected, maskOfFloating;
    } const cases[] = {{-1, 128, 128}, {200, 128, 200}, {200, 0, 0}};
    for (const auto& test : cases) {
        const Owned<CLayer> layer(&NoiseLayer({0, 0, 300, 100}, kPixel24, 64, 1));
        if (test.maskOfLayer >= 0)
            AttachMask(*layer, Selection(layer->rect, static_cast<uint8_t>(test.maskOfLayer)).release());
        // The selection sticks out of the layer on the left and below, so x = -2 is selected but
        // has no pixel behind it.
        const auto selection = Selection({-5, 20, 290, 120}, static_cast<uint8_t>(test.selected));
        // Starting from 7 shows that the call really writes the 0.
        int32_t error = 7;
        const HandleGuard handle(zelCreateFloatLayer(layer->Handle(), selection->Handle(), 1, &error));
        CLayer& floating = *Find<CLayer>(handle);
        EXPECT_EQ(error, 0);
        EXPECT_TRUE(AreEqual(floating.rect, selection->rect));
        EXPECT_EQ(ByteAt(*floating.Mask(), 3, 30), test.maskOfFloating);
        EXPECT_EQ(ByteAt(*floating.Mask(), -2, 30), 0); // outside the layer
        EXPECT_EQ(ByteAt(floating, -2, 30), 255);
        // x = 200 is not selected, yet its pixel is lifted: the mask alone separates the two.
        EXPECT_EQ(ByteAt(floating, 200, 30), ByteAt(*layer, 200, 30));
        EXPECT_EQ(layer->mask != nullptr, test.maskOfLayer >= 0);
    }
}

TEST(FloatingLayers, AreTransparentWhereTheLayerHasNoBlock) {
    const auto layer = CLayer::Make({7, 3, 607, 103}), selection = CLayer::Make({20, 10, 500, 50});
    layer->bitsPerPixel = kPixel24;
    selection->bitsPerPixel = kPixel8;
    selection->FillPixels(selection->Bounds(), 255);
    const auto coverageAt = [&](int32_t x) {
        const HandleGuard handle(zelCreateFloatLayer(layer->Handle(), selection->Handle(), 1, nullptr));
        return ByteAt(*Find<CLayer>(handle)->Mask(), x, 30);
    };
    EXPECT_EQ(coverageAt(30), 0);
    // Painting ten by ten pixels creates the first block. The rest of that block then counts as
    // present, so the coverage changes at the block's edge and not at the painted one.
    layer->FillPixels({0, 0, 10, 10}, 0x808080);
    const int32_t edge = layer->rect.left + layer->blockWidth;
    EXPECT_EQ(coverageAt(edge - 1), 255);
    EXPECT_EQ(coverageAt(edge), 0);
}

TEST(FloatingLayers, LeaveAHoleInTheMask) {
    const Owned<CLayer> layer(&NoiseLayer({0, 0, 300, 100}, kPixel24, 64, 1));
    // The weakest selection, 1, has to cut completely. The checks sit around the corner of the
    // hole: column 5 is the first one beyond it, and row 19 the last one above it.
    const auto selection = Selection({-5, 20, 290, 120}, 1);
    EXPECT_EQ(zelCutLayer(layer->Handle(), nullptr), 0);
    EXPECT_EQ(zelCutLayer(nullptr, selection->Handle()), kImagingArgument);
    EXPECT_EQ(zelCutLayer(layer->Handle(), selection->Handle()), 1);
    EXPECT_EQ(ByteAt(*layer->Mask(), 4, 20), 0);
    EXPECT_EQ(ByteAt(*layer->Mask(), 5, 20), 255);
    EXPECT_EQ(ByteAt(*layer->Mask(), 4, 19), 255);
}

// Each block of memory that the work needs is refused in turn.
TEST(FloatingLayers, LeaveTheLayerWholeWhenMemoryRunsOut) {
    const Owned<CLayer> layer(&NoiseLayer({0, 0, 600, 100}, kPixel24, 64, 1));
    const auto selection = CLayer::Make(layer->rect);
    selection->bitsPerPixel = kPixel8;
    selection->FillPixels(selection->Bounds(), 255);
    for (const bool hasMask : {false, true}) {
        if (hasMask)
            AttachMask(*layer, &NoiseLayer(layer->rect, kPixel8, 64, 2));
        // The mask is what the cut changes, so its bytes are compared after each failure. Without
        // one, the check is that none was left behind.
        const Bytes before = hasMask ? StoredPixels(*layer->Mask()) : Bytes();
        ZelLayer* floating = nullptr;
        int failures = 0;
        for (;; ++failures) {
            // With n here, n allocations succeed and the next one fails. The loop raises n until
            // the whole call gets through.
            blocksBeforeFailure = failures;
            floating = zelCreateFloatLayer(layer->Handle(), selection->Handle(), 0, nullptr);
            // The limit is lifted at once, because the checks below need memory themselves.
            blocksBeforeFailure = -1;
            if (floating)
                break;
            ASSERT_EQ(layer->mask != nullptr, hasMask);
            ASSERT_TRUE(!hasMask || StoredPixels(*layer->Mask()) == before) << failures;
        }
        DestroyObject(floating);
        // Guards the test itself: if the counter had no effect, the first attempt would succeed
        // and nothing would have been tried.
        EXPECT_GT(failures, 10);
        // In the first round this is the mask that the successful cut added. It has to go before
        // the next round attaches its own.
        DestroyObject(std::exchange(layer->mask, nullptr));
    }
}

// Lifted, moved and put down: the picture looks the same before and after.
TEST(FloatingLayers, ArePutDownWhereTheyAre) {
    const HandleGuard picture = NewPicture();
    CPicture& stack = *Find<CPicture>(picture);
    stack.width = 300;
    stack.height = 100;
    stack.InsertLayer(NoiseLayer({0, 0, 300, 100}, kPixel24, 64, 1), 0);
    CLayer& layer = NoiseLayer({20, 10, 280, 90}, kPixel24, 64, 2);
    // Inserting at 0 puts a layer on top, so this one has position 2.
    stack.InsertLayer(layer, 0);
    const intptr_t element = 77;
    layer.SetProperty(kLayerElement, &element, sizeof(element));
    const auto shown = [&] {
        const HandleGuard merged(zelMergeLayers(picture, 1, 1, nullptr, nullptr, 0, nullptr));
        return StoredPixels(*Find<CLayer>(merged));
    };
    int32_t error = 0;
    // Nothing floats on the layer yet, so there is nothing to put down.
    EXPECT_EQ(zelDiscardFloatLayer(layer.Handle(), &error), nullptr);
    EXPECT_EQ(error, kImagingArgument);

    const Bytes before = shown();
    const auto selection = Selection({30, 20, 100, 60}, 255);
    ZelLayer* const floating = zelCreateFloatLayer(layer.Handle(), selection->Handle(), 0, nullptr);
    // The cut alone changes the picture, as the lower layer shows through the hole. Attaching the
    // floating layer fills it again.
    EXPECT_NE(shown(), before);
    zelLayerAttachFloat(layer.Handle(), floating);
    EXPECT_EQ(shown(), before);
    EXPECT_EQ(zelFindLayerWithFloat(picture), 2);
    zelLayerAttachFloat(floating, layer.Handle()); // no layer floats on itself

    // The size stays 70 by 40, so this is a pure move. It reaches past the layer's right edge at
    // 280, which is why the merged layer grows to 320.
    const RECT moved{250, 50, 320, 90};
    zelSetLayerProperty(floating, kLayerRect, &moved, sizeof(moved), 0);
    const Bytes lifted = shown();
    ZelLayer* const merged = zelDiscardFloatLayer(layer.Handle(), nullptr);
    EXPECT_TRUE(AreEqual(Find<CLayer>(merged)->rect, {20, 10, 320, 90}));
    EXPECT_EQ(stack.LayerHandle(2), layer.Handle());
    intptr_t handedOver = 0;
    zelGetLayerProperty(merged, kLayerElement, &handedOver, sizeof(handedOver), nullptr);
    EXPECT_EQ(handedOver, element);
    // Putting down doesn't touch the stack, so the test exchanges the layers itself before it
    // compares.
    zelDestroyLayer(zelRemoveLayer(picture, 2, nullptr));
    zelInsertLayer(picture, merged, 2);
    EXPECT_EQ(shown(), lifted);
}

} // namespace
