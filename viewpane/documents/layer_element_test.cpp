/*
 * Tests layer and action elements through their messages, with pictures and the engine behind
 * them. The layer tests cover refusals, ownership of mask and floating layer, operations and the
 * import of packed bitmaps built in memory. The action tests record the callbacks in `calls` and
 * compare the whole sequence, so a missing or repeated call shows as well. Each of them clears
 * that shared list before it starts.
 */
#include "ops/geometry/geometry.h"
#include "platform/system/memory.h"
#include "viewpane/test_view.h"

namespace {

using testing::ElementsAre;
using testing::FieldsAre;

uint32_t PixelOf(ZelObject layer, int x, int y) {
    // Bytes that the layer's depth doesn't fill stay 0, and a failed read gives 0 too. With 24
    // bits blue is the lowest byte.
    uint32_t pixel = 0;
    const LayerBitsRecord bits = {kBlockTopDown, &pixel, {x, y, x + 1, y + 1}, kPixel24, sizeof pixel};
    Send(layer, kLayerReadBits, 0, &bits);
    return pixel;
}

TEST_F(PictureTest, ALayerElementRefusesWhatItCannotDo) {
    const ObjectRef layer = ObjectRef::New(kClassLayer);
    const RECT inverted = {5, 0, 4, 4}, rect = {10, 20, 14, 24};
    EXPECT_EQ(Send(layer, kLayerCreate, 0, &inverted), 0);
    // Nothing has been created yet, as the rectangle before was refused, so there is no layer to
    // take an opacity.
    EXPECT_EQ(Send(layer, kLayerSetOpacity, 7), 0);
    ASSERT_EQ(Send(layer, kLayerCreate, 0, &rect), 1);
    Send(layer, kLayerSetDepth, kPixel16);
    EXPECT_EQ(Send(layer, kLayerFill, 1), 0);
    Send(layer, kLayerSetDepth, kPixel24);
    EXPECT_EQ(Send(layer, kLayerFill, RGB(1, 2, 3)), 1);
    // RGB has red in the lowest byte and the pixel has blue there, so 1, 2, 3 reads as 0x010203.
    EXPECT_EQ(PixelOf(layer, 3, 3), 0x010203u);
    EXPECT_FALSE(Send(layer, kLayerConvert, nullptr, static_cast<LayerConversion>(8)));
}

TEST_F(PictureTest, ALayerEndsWithItsMaskAndItsFloatingLayer) {
    ObjectRef layer = NewTestLayer({0, 0, 20, 20});
    const ObjectRef selection = NewTestLayer({5, 5, 10, 10}, Plain(255), kPixel8);
    // Kept as a plain object: its reference passes to the layer below and ends with it.
    const ZelObject floating = Send(layer, kLayerCreateFloat, selection, 0); // cutting makes a mask
    Send(layer, kLayerSetFloat, floating);
    EXPECT_EQ(Send(layer, kLayerGetFloat), floating);
    // The handles are collected while the elements still live; after the reset there is nobody
    // left to ask.
    ZelLayer* const parts[] = {Send(layer, kLayerGetHandle), Send(floating, kLayerGetHandle),
                               Send(Send(layer, kLayerGetMask), kLayerGetHandle)};
    // Shows that the check recognises living layers, without which the expectations after the
    // reset would prove little.
    for (ZelLayer* part : parts)
        ASSERT_TRUE(zelCheckBaseObjectType(part, kTypeLayer));
    layer.Reset();
    for (ZelLayer* part : parts)
        EXPECT_FALSE(zelCheckBaseObjectType(part, kTypeLayer));
}

TEST_F(PictureTest, OperationsMakeNewLayersAndLeaveTheirSource) {
    picture = NewTestPicture(600, 400);
    const ZelObject layer = Send(picture, kPictureGetLayer, 1);
    const auto made = [&](auto message, auto... given) {
        return ObjectRef::Take(Send(layer, message, given...));
    };

    // Mirrored sideways in a picture 600 wide, column 0 shows what was in column 599.
    EXPECT_EQ(PixelOf(made(kLayerFlip, nullptr, true), 0, 7), PlaceColor(599, 7));
    const ResizeParams half = {1, 2, 1, 2, kResizeNearest};
    EXPECT_THAT(RectOfLayer(made(kLayerResize, nullptr, &half)), FieldsAre(0, 0, 300, 200));
    RotateParams quarter = {90, 600, 400, 0, 0, 0, 0, 0};
    // The top right corner comes to the top left, so a positive angle turns counterclockwise.
    EXPECT_EQ(PixelOf(made(kLayerRotate, nullptr, &quarter), 0, 0), PlaceColor(599, 0));
    EXPECT_THAT(RectOfLayer(made(kLayerCrop, NewTestLayer({5, 6, 9, 8}, Plain(255), kPixel8))),
                FieldsAre(5, 6, 9, 8));
    // Without a selection the pixels keep their places.
    EXPECT_EQ(PixelOf(made(kLayerCrop), 9, 8), PlaceColor(9, 8));
    EXPECT_EQ(Send(made(kLayerConvert, nullptr, LayerConversion::kTo8), kLayerGetDepth), kPixel8);
    // This clone is asked for without its pixels.
    EXPECT_EQ(PixelOf(made(kLayerClone, true), 9, 8), 0u);

    // The reduced copy stays the layer's.
    ZelLayer* reduced = Send(made(kLayerGetReduced, 100), kLayerGetHandle);
    // The element that borrowed this layer was released at the end of the statement above; the
    // layer has to survive that.
    ASSERT_TRUE(reduced);
    EXPECT_LT(RectOf(reduced).right, 600);
    EXPECT_GE(RectOf(reduced).right, 100);
    // The source is still the same object and its pixels are where they were.
    EXPECT_EQ(Send(picture, kPictureGetLayer, 1), layer);
    EXPECT_EQ(ComposedPixel(picture, 0, 7), PlaceColor(0, 7));
}

// ---- Packed bitmaps

ObjectRef Import(int width, int height, WORD depth, const std::vector<RGBQUAD>& colors,
                 const std::vector<uint8_t>& rows, DWORD compression = BI_RGB) {
    // A positive height stores the bottom row first, a negative one the top row. The colour count
    // is written as given, so an empty table leaves it at 0.
    const BITMAPINFOHEADER header = {sizeof header,        width, height, 1, depth, compression, 0, 0, 0,
                                     DWORD(colors.size()), 0};
    const size_t tableSize = colors.size() * sizeof(RGBQUAD);
    const HeapBlock block(sizeof header + tableSize + rows.size());
    *block.As<BITMAPINFOHEADER>() = header;
    std::ranges::copy(colors, block.As<BITMAPINFO>()->bmiColors + 0);
    std::ranges::copy(rows, block.As<uint8_t>() + sizeof header + tableSize);
    // The element that receives the message has no layer of its own; the import answers with a new
    // element, or null.
    return ObjectRef::Take(Send(ObjectRef::New(kClassLayer), kLayerFromBitmap, block.Handle()));
}

int PaletteSizeOf(ZelObject layer) {
    const auto* palette =
        static_cast<const LayerPalette*>(zelHeapLock(nullptr, Send(layer, kLayerGetPalette), 0));
    return palette ? palette->count : 0;
}

TEST_F(PictureTest, PackedBitmapsBecomeLayers) {
    // Three bytes and one of padding per row: one pixel at 24 bits, three at 8.
    const std::vector<uint8_t> twoRows = {1, 2, 3, 0, 4, 5, 6, 0};
    // The second row stored is the top one here, so its bytes 4, 5, 6 are read as 0x060504. The
    // negative height below makes it the first row.
    EXPECT_EQ(PixelOf(Import(1, 2, 24, {}, twoRows), 0, 0), 0x060504u);
    EXPECT_EQ(PixelOf(Import(1, -2, 24, {}, twoRows), 0, 0), 0x030201u);

    std::vector<RGBQUAD> ramp;
    for (int i = 0; i < 256; i++)
        ramp.push_back({BYTE(i), BYTE(i), BYTE(i), 0});
    const ObjectRef grey = Import(3, 2, 8, ramp, twoRows);
    // A full grey ramp says nothing that the pixel values don't, and is left out. Cut to 16
    // entries it differs from the ramp and is kept.
    EXPECT_EQ(PaletteSizeOf(grey), 0);
    EXPECT_EQ(PixelOf(grey, 2, 1), 3u);
    ramp.resize(16);
    EXPECT_EQ(PaletteSizeOf(Import(3, 2, 8, ramp, twoRows)), 16);

    ramp.resize(2);
    // Ten pixels take two bytes, padded to four. Pixel 0 is the top bit of 0x80, and pixel 9 the
    // second bit of 0x40; pixel 1 is clear.
    const ObjectRef bits = Import(10, 1, 1, ramp, {0x80, 0x40, 0, 0});
    EXPECT_EQ(PaletteSizeOf(bits), 256);
    EXPECT_THAT((std::array{PixelOf(bits, 0, 0), PixelOf(bits, 1, 0), PixelOf(bits, 9, 0)}),
                ElementsAre(255, 0, 255));

    EXPECT_FALSE(Import(1, 2, 4, ramp, twoRows));
    EXPECT_FALSE(Import(1, 3, 24, {}, twoRows)); // a row is missing
    EXPECT_FALSE(Import(-1, 2, 24, {}, twoRows));
}

TEST_F(PictureTest, RunLengthBitmapsAreDecoded) {
    const std::vector<RGBQUAD> colors(16);
    // Decoding starts in the bottom row: the run of nine 7s is cut to four. The next row gets 1,
    // 2, 3, the step goes up one row in the same column, 3, and a single 5 lands there. Read from
    // the top, that is 0 0 0 5, 1 2 3 0, 7 7 7 7.
    const std::vector<uint8_t> code = {9, 7, 0, 0,       // a run past the edge, next row
                                       0, 3, 1, 2, 3, 0, // a stretch and its padding
                                       0, 2, 0, 1,       // a step upwards
                                       1, 5, 0, 1};
    const ObjectRef layer = Import(4, 3, 8, colors, code, BI_RLE8);
    std::vector<uint32_t> pixels;
    for (int i = 0; i < 12; i++)
        pixels.push_back(PixelOf(layer, i % 4, i / 4));
    EXPECT_THAT(pixels, ElementsAre(0, 0, 0, 5, 1, 2, 3, 0, 7, 7, 7, 7));
    // The stretch announces 200 pixels and only two bytes follow.
    EXPECT_FALSE(Import(4, 3, 8, colors, {0, 200, 1, 2}, BI_RLE8));
    EXPECT_FALSE(Import(1, 1, 24, {}, code, BI_RLE8));
}

// ---- Actions

std::vector<std::pair<intptr_t, int32_t>> calls; // the creator's word, and the operation

ZelObject NewAction(intptr_t word) {
    const ActionDescriptor descriptor = {
        &calls, 0,
        [](ZelObject action, HANDLE, int32_t operation, intptr_t creatorWord) {
            calls.emplace_back(creatorWord, operation);
            // Gives up the reference from Zel0CreateObj, so the tests needn't release an action
            // that was dropped.
            if (operation == kActionDropped)
                Zel0Release(action);
            return 0;
        },
        777};
    const ZelObject action = Zel0CreateObj(kClassAction);
    // The descriptor is a local; the element keeps a copy of it, which the later callbacks use.
    Send(action, kActionCreate, word, &descriptor);
    return action;
}

TEST_F(PictureTest, ActionsHearOfUndoRedoAndTheirEndOnce) {
    using testing::Pair;
    calls.clear();
    picture = NewTestPicture(4, 4);
    const ZelObject first = NewAction(1), second = NewAction(2);
    EXPECT_EQ(Send(first, kActionInsertInPicture, picture), 1);
    EXPECT_EQ(Send(second, kActionInsertInPicture, picture), 1);
    EXPECT_EQ(Send(second, kActionInsertInPicture, picture), 0); // it is there already, and stays

    ActionQuery query = {};
    // The action has no children, so the query isn't filled in and its element stays null.
    EXPECT_EQ(Send(second, kActionGetChild, 0, &query), 0);
    EXPECT_EQ(query.element, nullptr);
    // There are two steps, and offset 0 is the newest.
    EXPECT_EQ(Send(picture, kPictureGetAction, 0, &query), 2);
    EXPECT_EQ(query.element, second);
    EXPECT_EQ(query.description.data, 777);

    Send(picture, kPictureUndo);
    Send(picture, kPictureRedo);
    picture.Reset();
    // Undo and redo reach only the newest step, and the picture drops its steps from the newest
    // back. The repeated insertion left no trace, as a step already in a list isn't reported as
    // dropped.
    EXPECT_THAT(calls, ElementsAre(Pair(2, kActionUndo), Pair(2, kActionRedo), Pair(2, kActionDropped),
                                   Pair(1, kActionDropped)));

    calls.clear();
    picture = NewTestPicture(4, 4);
    // With no room for steps the engine refuses the insertion, and the element itself has to
    // report the drop. It comes exactly once.
    Send(picture, kPictureSetUndoCapacity, 0);
    EXPECT_EQ(Send(NewAction(3), kActionInsertInPicture, picture), 0);
    EXPECT_THAT(calls, ElementsAre(Pair(3, kActionDropped)));
}

TEST_F(PictureTest, ACopyOfAnActionIsAStepOfItsOwn) {
    using testing::Pair;
    calls.clear();
    picture = NewTestPicture(4, 4);
    const ZelObject first = NewAction(1);
    Send(first, kActionInsertInPicture, picture);
    Zel0Release(Zel0CopyObject(first)); // takes nothing along
    const ZelObject copy = Zel0CopyObject(first);
    EXPECT_EQ(Send(copy, kActionInsertInPicture, picture), 1);

    ActionQuery query = {};
    EXPECT_EQ(Send(picture, kPictureGetAction, 0, &query), 2);
    // The copy has a link of its own; the finder must not come up with the original.
    EXPECT_EQ(query.element, copy);
    EXPECT_EQ(query.description.data, 777);
    Send(picture, kPictureUndo);
    picture.Reset();
    // Both steps report the word 1, because the copy shares its creator's word. Undo concerns the
    // copy alone, then each step is dropped once; the copy released earlier was in no list and is
    // not heard of.
    EXPECT_THAT(calls, ElementsAre(Pair(1, kActionUndo), Pair(1, kActionDropped), Pair(1, kActionDropped)));
}

} // namespace
