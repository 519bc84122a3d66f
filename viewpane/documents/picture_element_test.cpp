/*
 * Drives picture elements through messages, as a caller would, and checks both the answers and who
 * owns the layers afterwards. The pictures come from helpers that paint known colours, so a pixel
 * can be compared with PlaceColor of its place. Most tests work on one thread with files in a
 * temporary folder or with layers alone; the last loads files on two threads while a view is in
 * use.
 */
#include "ops/geometry/geometry.h"
#include "platform/kernel/test_folder.h"
#include "viewpane/test_view.h"

#include <atomic>
#include <thread>

namespace {

int32_t SaveAs(ZelObject picture, const std::u16string& path) {
    PictureSaveRecord record = {};
    record.size = sizeof record;
    return Send(picture, kPictureSave, &record, path.c_str());
}

// Asked below about a pointer whose layer may have ended, to see whether the engine still knows it
// as a layer.
bool IsLayer(ZelLayer* layer) {
    return zelCheckBaseObjectType(layer, kTypeLayer);
}

TEST_F(PictureTest, SavesAndLoads) {
    const TestFolder folder;
    picture = NewTestPicture(300, 70);
    Send(picture, kPictureSetResolutionX, 240);
    Send(picture, kPictureSetResolutionY, 180);
    Send(picture, kPictureSetModified, 1);
    // The folder does not exist, so the save fails and the mark set above must survive it.
    EXPECT_LT(SaveAs(picture, folder / "missing/a.tif"), 0);
    EXPECT_EQ(Send(picture, kPictureIsModified), 1);
    ASSERT_EQ(SaveAs(picture, folder / "a.tif"), 0);
    EXPECT_EQ(Send(picture, kPictureIsModified), 0);
    // Saving does not give the picture a format; it is still kFormatAny, which is answered as
    // kImagingFailed. The loaded picture below does have one.
    EXPECT_EQ(Send(picture, kPictureGetFormat), -1);

    const ObjectRef loaded = NewTestPicture(5, 5); // what it holds is replaced
    ASSERT_EQ(Send(loaded, kPictureLoad, nullptr, (folder / "a.tif").c_str()), 0);
    EXPECT_EQ(ComposedPixels(loaded), ComposedPixels(picture));
    EXPECT_EQ(Send(loaded, kPictureGetFormat), kFormatTiff);
    EXPECT_EQ(Send(loaded, kPictureGetResolutionX), 240);
    EXPECT_EQ(Send(loaded, kPictureGetResolutionY), 180);
    char16_t path[MAX_PATH] = {};
    Send(loaded, kPictureGetPath, 0, path);
    EXPECT_TRUE(path == folder / "a.tif");

    PictureLoadRecord small = DefaultLoadRecord();
    small.mode = kImportSized;
    small.width = small.height = 150;
    ASSERT_EQ(Send(loaded, kPictureLoad, &small, (folder / "a.tif").c_str()), 0);
    // The box is 150 by 150, but the proportions are kept: 300 by 70 is halved to 150 by 35.
    EXPECT_THAT(RectOfLayer(Send(loaded, kPictureGetLayer, 1)), testing::FieldsAre(0, 0, 150, 35));
}

TEST_F(PictureTest, APictureThatWillNotLoadGivesItsAnswer) {
    const TestFolder folder;
    folder.Write("text.jpg", "This is no picture, whatever its name says.");
    folder.Write("empty.jpg", "");
    picture = ObjectRef::New(kClassPicture);
    PictureSaveRecord save = {};
    // The element has no picture yet. Without a record the argument is at fault first; with one,
    // in the next line, the missing picture is.
    EXPECT_EQ(Send(picture, kPictureSave, nullptr, u"a.jpg"), kImagingArgument);
    EXPECT_EQ(Send(picture, kPictureSave, &save, u"a.jpg"), kImagingRefused);
    EXPECT_EQ(Send(picture, kPictureUndo), kImagingFailed);
    EXPECT_EQ(Send(picture, kPictureReadTargetBits), kImagingHistory);
    EXPECT_EQ(Send(picture, kPictureGetLayerCount), 0);

    EXPECT_EQ(Send(picture, kPictureLoad, nullptr, (folder / "text.jpg").c_str()), kImagingFile);
    EXPECT_EQ(Send(picture, kPictureLoad, nullptr, (folder / "empty.jpg").c_str()), kImagingFile);
    EXPECT_EQ(Send(picture, kPictureLoad, nullptr, (folder / "none.jpg").c_str()), kImagingOpen);
    EXPECT_LT(Send(picture, kPictureLoad), 0);
    PictureLoadRecord wrong = DefaultLoadRecord();
    // The file is no picture either, so the answer shows that the mode is refused before the
    // content matters.
    wrong.mode = 10;
    EXPECT_EQ(Send(picture, kPictureLoad, &wrong, (folder / "text.jpg").c_str()), kImagingArgument);
    // The failed loads have left a picture, but one without layers.
    EXPECT_EQ(Send(picture, kPictureGetLayerCount), 0);
}

TEST_F(PictureTest, LendsTheElementsOfItsLayersAndHandsOverRemovedOnes) {
    picture = NewTestPicture(40, 30);
    const ZelObject top = AddTestLayer(picture, NewTestLayer({10, 10, 20, 20}, Plain(0xFF0000)));
    EXPECT_EQ(Send(picture, kPictureGetLayer, 2), top);
    EXPECT_EQ(Send(top, kLayerGetOwner), picture);
    EXPECT_FALSE(Send(picture, kPictureGetLayer, 3));
    // A new element has no layer in it, so there is nothing to insert and the answer is 0.
    EXPECT_EQ(Send(picture, kPictureInsertLayer, 1, ObjectRef::New(kClassLayer)), 0);

    // Copy and flat layer are both made while the red square is there, so they must keep it when
    // it leaves the picture.
    const ObjectRef copy = ObjectRef::Take(Zel0CopyObject(picture));
    const ObjectRef flat = ObjectRef::Take(Send(picture, kPictureFlatten));
    ZelLayer* layer = Send(top, kLayerGetHandle);
    ASSERT_EQ(Send(picture, kPictureRemoveLayer, 2), top);
    // Removal handed the element over, and this was the last reference, so the layer ends with it.
    Zel0Release(top);
    EXPECT_FALSE(IsLayer(layer));
    EXPECT_EQ(Send(picture, kPictureGetLayerCount), 1);
    EXPECT_EQ(ComposedPixel(picture, 15, 15), PlaceColor(15, 15));
    EXPECT_EQ(ComposedPixel(copy, 15, 15), 0xFF0000u);
    // The flattened layer covers the picture, and so brings back the look that the copy has kept.
    AddTestLayer(picture, flat);
    EXPECT_EQ(ComposedPixels(picture), ComposedPixels(copy));

    picture.Reset(); // a layer that somebody keeps outlives it
    EXPECT_TRUE(IsLayer(Send(flat, kLayerGetHandle)));
    EXPECT_FALSE(Send(flat, kLayerGetOwner));
}

TEST_F(PictureTest, SettingASelectionHandsOverTheOneBefore) {
    picture = NewTestPicture(40, 30);
    // Released from its reference, because the picture takes the mask over in the next step.
    const ZelObject first = NewTestLayer({5, 5, 10, 10}, Plain(255), kPixel8).Release();
    const POINT inside = {7, 7};
    EXPECT_FALSE(Send(picture, kPictureSetSelection, first));
    // The same mask again must not be handed back, since it is still the selection.
    EXPECT_FALSE(Send(picture, kPictureSetSelection, first));
    EXPECT_EQ(Send(picture, kPictureGetSelection), first);
    EXPECT_TRUE(Send(picture, kPictureIsPointSelected, 0, &inside));
    // Setting none returns the mask, and Take makes this temporary reference release it.
    EXPECT_EQ(ObjectRef::Take(Send(picture, kPictureSetSelection)), first);
    EXPECT_FALSE(Send(picture, kPictureIsPointSelected, 0, &inside));
}

TEST_F(PictureTest, ComposesIntoABottomUpBuffer) {
    picture = NewTestPicture(300, 300);
    constexpr int32_t kStride = RowStride(21);
    std::vector<uint8_t> bytes(kStride * 2);
    // Two rows of 21 pixels, from 250 to 271. Data points at the second row of the buffer and the
    // stride is negative, so row 255 lands there and row 256 at the start.
    const LayerBitsRecord bits = {kBlockTopDown, &bytes[kStride], {250, 255, 271, 257}, kPixel24, -kStride};
    ASSERT_EQ(Send(picture, kPictureReadBits, 0, &bits), 1);
    uint32_t bottomRight = 0, topLeft = 0;
    // Pixel 20 of the first row in memory is column 270 of row 256. Three bytes are copied into a
    // zeroed number, so its top byte stays 0.
    zelMemCopy(&bottomRight, &bytes[20 * 3], 3);
    zelMemCopy(&topLeft, &bytes[kStride], 3);
    EXPECT_EQ(topLeft, PlaceColor(250, 255));
    EXPECT_EQ(bottomRight, PlaceColor(270, 256));
}

TEST_F(PictureTest, ConvertsAllLayersOrNone) {
    picture = NewTestPicture(40, 30);
    AddTestLayer(picture, NewTestLayer({10, 10, 20, 20}));
    const ObjectRef deep = ObjectRef::Take(Send(picture, kPictureConvert, kConvertTo48));
    EXPECT_EQ(Send(deep, kPictureGetDepth), kPixel48);
    EXPECT_EQ(Send(Send(deep, kPictureGetLayer, 2), kLayerGetDepth), kPixel48);
    EXPECT_EQ(ComposedPixels(ObjectRef::Take(Send(deep, kPictureConvert, kConvertTo24))),
              ComposedPixels(picture));

    // The modes end at 3, so 4 is the first that is refused.
    EXPECT_FALSE(Send(picture, kPictureConvert, 4));
    // This layer cannot be converted, and for its sake the whole picture is not, though the two
    // others could be.
    AddTestLayer(picture, NewTestLayer({0, 0, 5, 5}, Plain(1), kPixel32));
    EXPECT_FALSE(Send(picture, kPictureConvert, kConvertTo48));
    const SIZE half = {20, 15};
    // There are three layers now, and ResizeBitmap takes a picture with just one.
    EXPECT_EQ(Send(picture, kPictureResizeBitmap, kPixel24, &half), 0);
}

// As the loader of thumbnails does. The thread sanitizer is the judge of this one.
TEST_F(ViewTest, OtherThreadsLoadPicturesMeanwhile) {
    const TestFolder folder;
    OpenView(200, 150);
    Show(NewTestPicture(600, 400));
    UseTool(kClassPanTool);
    ASSERT_EQ(SaveAs(picture, folder / "a.bmp"), 0);
    ASSERT_EQ(SaveAs(picture, folder / "a.jpg"), 0);

    std::atomic<int> running = 2, failures = 0;
    const auto load = [&](const std::u16string& path) {
        PictureLoadRecord record = DefaultLoadRecord();
        record.width = record.height = 120;
        for (int i = 0; i < 20; i++) {
            // Even rounds flatten the file and odd ones size it, so both ways of loading run
            // against the view.
            record.mode = i % 2 ? kImportSized : kImportFlattened;
            const ObjectRef loaded = ObjectRef::New(kClassPicture);
            failures += Send(loaded, kPictureLoad, &record, path.c_str()) != 0;
            AddTestLayer(loaded, NewTestLayer({0, 0, 8, 8}));
            // The file gives one layer and the line above adds another, so the copy must have a
            // layer 2.
            failures += !Send(ObjectRef::Take(Zel0CopyObject(loaded)), kPictureGetLayer, 2);
        }
        running--;
    };
    {
        // The threads are joined at the end of this block, also when an assertion leaves the test
        // early, so the counters and paths outlive them and failures is read when both are done.
        const std::jthread first(load, folder / "a.bmp"), second(load, folder / "a.jpg");
        do {
            Show(NewTestPicture(300, 200));
            Press(100, 100), Drag(60, 80), Release(60, 80);
            // The drag from 100, 100 to 60, 80 moves the picture by 40 to the left and 20 up, so
            // its point 40, 20 comes to the corner.
            ASSERT_EQ(Screen().At(0, 0), PlaceColor(40, 20));
        } while (running);
    }
    EXPECT_EQ(failures, 0);
}

} // namespace
