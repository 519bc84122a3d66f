/*
 * Checks pictures through the same calls that hosts use, and looks into the objects only where
 * those calls show too little. Two small helpers read and write properties, and a third walks the
 * stack and checks on the way that each layer knows its place and its picture. Most cases are
 * about ownership: who ends a layer, palette, selection, colour transform or temporary file once
 * it has been handed over, cloned or replaced. The guards end their objects with the scope, so the
 * order of scopes is part of some tests.
 */
#include "imaging/test_objects.h"
#include "platform/kernel/test_folder.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <fstream>

using testing::ElementsAre;

namespace {

int32_t Get(ZelPicture* picture, int32_t id) {
    // A value that no test expects, so that a call which writes nothing is noticed.
    int32_t value = -99;
    zelGetPictureProperty(picture, id, &value, sizeof(value), nullptr);
    return value;
}

template <class Value>
int32_t Set(ZelPicture* picture, int32_t id, const Value& value) {
    // The type of the value decides the size that is passed: a uint8_t gives 1 byte, a handle 8.
    return zelSetPictureProperty(picture, id, &value, sizeof(value), 0);
}

std::vector<ZelLayer*> StackOf(ZelPicture* picture) {
    std::vector<ZelLayer*> layers;
    // The walk ends at the first position without a layer, which is one past the top.
    for (int32_t position = 1; ZelLayer* layer = zelGetLayer(picture, position, nullptr); ++position) {
        EXPECT_EQ(Find<CLayer>(layer)->position, position);
        EXPECT_EQ(Find<CLayer>(layer)->picture, picture);
        layers.push_back(layer);
    }
    return layers;
}

ZelLayer* SmallLayer(int32_t left = 0) {
    return zelCreateLayer(left, 0, left + 10, 10, nullptr);
}

TEST(Picture, AnswersItsProperties) {
    auto picture = NewPicture();
    struct {
        int32_t id, value;
    } const defaults[] = {{-208, 24}, {-219, 1}, {-209, 0}, {-206, 0}, {-215, 0}, {-214, 0}};
    for (const auto& [id, value] : defaults)
        EXPECT_EQ(Get(picture, id), value) << id;
    // The count follows the stack alone, so setting it changes nothing.
    Set(picture, kPictureLayerCount, 9);
    EXPECT_EQ(Get(picture, kPictureLayerCount), 0);
    EXPECT_EQ(Set(picture, kPictureWidth, uint8_t{1}), kImagingArgument);

    Set(picture, kPictureWidth, 100);
    Set(picture, kPictureHeight, 50);
    int32_t width = 0, height = 0;
    const ZoomFactor third{1, 3}, broken{1, 0};
    EXPECT_EQ(zelPictureGetSize(picture, &third, &width, &height), 0);
    // Fractions are cut off, not rounded: 100 / 3 gives 33 and 50 / 3 gives 16, though 16.7 is
    // nearer to 17.
    EXPECT_THAT((std::vector{width, height}), ElementsAre(33, 16));
    EXPECT_EQ(zelPictureGetSize(picture, &broken, &width, &height), kImagingArgument);
}

TEST(Picture, KeepsItsCurrentLayerThroughChangesOfTheStack) {
    auto picture = NewPicture();
    ZelLayer *a = SmallLayer(), *b = SmallLayer(), *c = SmallLayer();
    EXPECT_EQ(zelInsertLayer(picture, a, 0), 1);
    // 9 is beyond a stack of one layer, so the layer goes to the end and gets 2.
    EXPECT_EQ(zelInsertLayer(picture, b, 9), 2);
    Set(picture, kPictureCurrentLayer, 1);
    EXPECT_EQ(zelInsertLayer(picture, c, 1), 1);
    EXPECT_THAT(StackOf(picture), ElementsAre(c, a, b));
    // Layer a was current at 1 and has been pushed to 2 by c.
    EXPECT_EQ(Get(picture, kPictureCurrentLayer), 2);

    EXPECT_EQ(zelSwapLayer(picture, 2, 3), 0);
    EXPECT_THAT(StackOf(picture), ElementsAre(c, b, a));
    // Still layer a, which the swap took from 2 to 3.
    EXPECT_EQ(Get(picture, kPictureCurrentLayer), 3);
    EXPECT_EQ(zelSwapLayer(picture, 1, 4), kImagingArgument);

    EXPECT_EQ(zelRemoveLayer(picture, 3, nullptr), a);
    // The current layer has gone, so b, the one before it, takes over.
    EXPECT_EQ(Get(picture, kPictureCurrentLayer), 2);
    EXPECT_EQ(zelRemoveLayer(picture, 3, nullptr), nullptr);
    // Layer a is out of the stack and belongs to the test; c is still inside and has to leave the
    // stack as it ends.
    zelDestroyLayer(a);
    zelDestroyLayer(c);
    EXPECT_THAT(StackOf(picture), ElementsAre(b));
    Set(picture, kPictureCurrentLayer, 5);
    EXPECT_EQ(Get(picture, kPictureCurrentLayer), 1);
}

TEST(Picture, TellsItsViewsOfTheStack) {
    auto view = MakeObject<NoticeLog>();
    {
        auto picture = NewPicture();
        Find<CPicture>(picture)->AttachView(view->Handle());
        // A view that is attached twice counts once, or each notice below would appear twice.
        Find<CPicture>(picture)->AttachView(view->Handle());
        EXPECT_EQ(Get(picture, kPictureViewCount), 1);
        ZelLayer* layer = SmallLayer();
        zelInsertLayer(picture, layer, 1);
        zelInsertLayer(picture, SmallLayer(20), 1);
        // Each insertion tells the view of the new entry first and of the changed area after it.
        EXPECT_EQ(view->Take(), "+1 1003(0,0,10,10) +1 1003(20,0,30,10) ");
        zelSwapLayer(picture, 1, 2);
        // Position 2 is told before position 1, and the layer at 20 has just moved there.
        EXPECT_EQ(view->Take(), "1003(20,0,30,10) 1003(0,0,10,10) ");
        zelDestroyLayer(layer);
        // The swap brought this layer to position 1, so that is the entry the view loses.
        EXPECT_EQ(view->Take(), "-1 1003(0,0,10,10) ");
    }
    // The other layer ends together with the picture and sends no notice of its own.
    EXPECT_EQ(view->Take(), "left ");
}

TEST(Picture, ALayerLeavesTheStackItWasIn) {
    auto first = NewPicture(), second = NewPicture();
    ZelLayer *bottom = SmallLayer(), *moved = SmallLayer();
    zelInsertLayer(first, bottom, 1);
    zelInsertLayer(first, moved, 2);
    // The layer is still in the first stack; inserting it in the second has to take it out there.
    zelInsertLayer(second, moved, 1);
    EXPECT_THAT(StackOf(first), ElementsAre(bottom));

    // A mask knows the picture but has no place in its stack.
    ZelLayer* mask = SmallLayer();
    Find<CLayer>(mask)->SetPicture(first);
    Find<CLayer>(mask)->position = 7;
    zelDestroyLayer(mask);
    EXPECT_THAT(StackOf(first), ElementsAre(bottom));
}

TEST(Picture, EveryPaletteHasOneOwner) {
    auto picture = NewPicture();
    ZelLayer* layer = SmallLayer();
    HANDLE palette = zelHeapAlloc(nullptr, sizeof(LayerPalette), 0);
    static_cast<LayerPalette*>(zelHeapLock(nullptr, palette, 0))->count = 5;
    // The layer takes over this very block and does not copy it.
    zelSetLayerProperty(layer, kLayerPalette, &palette, sizeof(palette), 0);
    zelInsertLayer(picture, layer, 1);
    // By now there are three palettes: the layer's, the picture's copy of it and the clone's.
    HandleGuard clone(zelClonePicture(picture, 1, nullptr));
    zelDestroyLayer(layer);
    // The block ended with its layer, so its handle can no longer be locked.
    EXPECT_EQ(zelHeapLock(nullptr, palette, 0), nullptr);
    ASSERT_TRUE(Find<CPicture>(picture)->Palette());
    EXPECT_EQ(Find<CPicture>(picture)->Palette()->count, 5);

    HANDLE own = zelHeapAlloc(nullptr, sizeof(LayerPalette), 0);
    EXPECT_EQ(Set(picture, kPicturePalette, own), 8);
    // The picture made its own copy, so the block is still the test's to free.
    zelHeapFree(nullptr, own);
    EXPECT_EQ(Find<CPicture>(picture)->Palette()->count, 0);
    EXPECT_EQ(Find<CPicture>(clone)->Palette()->count, 5);
}

TEST(Picture, PalettesMayHoldFewColours) {
    struct {
        int32_t count;
        PaletteColor colors[2];
    } const two{200, {{1, 2, 3, 0}, {4, 5, 6, 0}}}; // and say that there are more
    HandleGuard layer = NewLayer(3, 1, kPixel8);
    HANDLE block = zelHeapAlloc(nullptr, sizeof(two), 0);
    zelMemCopy(zelHeapLock(nullptr, block, 0), &two, sizeof(two));
    zelSetLayerProperty(layer, kLayerPalette, &block, sizeof(block), 0);
    const Bytes indices{1, 0, 255};
    // The indices pick the second colour, the first, and one far beyond the block.
    zelSetLayerBits(indices.data(), layer, 0, 0, 3, 1, 3, -1);
    const HandleGuard shown = NewLayer(3, 1);
    // White beneath, so that the black of index 255 can only come from the merge.
    zelSetLayerBits(nullptr, shown, 0, 0, 3, 1, 0, 0xFFFFFF);
    EXPECT_EQ(zelMergeLayersEx(shown, layer, nullptr), 0);
    EXPECT_EQ(StoredPixels(*Find<CLayer>(shown)), (Bytes{4, 5, 6, 1, 2, 3, 0, 0, 0}));
    // The count follows the size of the block, not the 200 that it claims.
    EXPECT_EQ(Find<CLayer>(layer)->Palette()->count, 2);
}

TEST(Picture, AClonesLayersHaveMasksOfTheirOwn) {
    auto picture = NewPicture();
    ZelLayer *layer = SmallLayer(), *mask = SmallLayer();
    Find<CLayer>(layer)->mask = mask;
    zelSetLayerBits(nullptr, mask, 0, 0, 10, 10, 0, 0x010203);
    zelInsertLayer(picture, layer, 1);
    zelInsertLayer(picture, SmallLayer(), 2);
    zelSetPictureProperty(picture, kItemThumbnail, &mask, sizeof(mask), 0);

    HandleGuard clone(zelClonePicture(picture, 1, nullptr));
    HANDLE none = nullptr;
    // The mask belongs to the layer, so the picture must let go of it as a thumbnail before it
    // ends.
    zelSetPictureProperty(picture, kItemThumbnail, &none, sizeof(none), 0);
    ASSERT_EQ(StackOf(clone).size(), 2u);
    const CLayer* copy = Find<CPicture>(clone)->Layer(1);
    ASSERT_TRUE(copy->Mask());
    EXPECT_NE(copy->mask, mask);
    uint8_t pixel[3] = {};
    zelGetLayerBits(pixel, copy->mask, 3, 3, 4, 4, 3);
    EXPECT_THAT(pixel, ElementsAre(1, 2, 3));
    // Starts as the mask, so the null below can only have come from the call.
    HANDLE thumbnail = mask;
    zelGetPictureProperty(clone, kItemThumbnail, &thumbnail, sizeof(thumbnail), nullptr);
    EXPECT_EQ(thumbnail, nullptr);
}

TEST(Picture, OwnsItsSelection) {
    auto picture = NewPicture();
    ZelLayer *first = SmallLayer(), *second = SmallLayer();
    EXPECT_EQ(zelSetSelection(picture, first, nullptr), nullptr);
    EXPECT_EQ(zelSetSelection(picture, second, nullptr), first);
    EXPECT_EQ(zelGetSelection(picture, nullptr), second);
    // The first selection came back to the test when it was replaced; the second ends with the
    // picture.
    zelDestroyLayer(first);
}

TEST(Picture, RemovesItsTemporaryFileOnce) {
    const TestFolder folder;
    const std::string path = folder.File("picture.tmp");
    std::u16string wide(path.begin(), path.end());
    std::ofstream(path) << "x";
    auto exists = [&] { return std::ifstream(path).good(); };
    {
        auto picture = NewPicture();
        zelSetPictureProperty(picture, kItemFlashPixFile, wide.c_str(),
                              static_cast<int32_t>(wide.size() * 2 + 2), 0);
        Set(picture, kItemFlashPixReported, 1);
        // The clone ends within this line, and the file must outlive it because it belongs to the
        // first picture alone.
        HandleGuard(zelClonePicture(picture, 0, nullptr));
        EXPECT_TRUE(exists());
    }
    EXPECT_FALSE(exists());
}

TEST(Picture, OwnsItsColorTransform) {
    const ZelColorSystem* colors = zelGetDefaultColorSystem();
    ZelProfile screen = colors->defaultProfile(colors);
    auto picture = NewPicture();
    for (int i = 0; i < 2; ++i) {
        ZelColorTransform transform = colors->createTransform(screen, screen, 0, 3);
        ASSERT_TRUE(transform);
        EXPECT_EQ(Set(picture, kPictureColorTransform, transform), 8);
        // Setting the transform that is already there must not release it. The second round then
        // replaces it with another one.
        EXPECT_EQ(Set(picture, kPictureColorTransform, transform), 8);
    }
    // A transform is made for one profile, so it goes when the profile changes.
    Set(picture, kItemColorProfile, 1); // another profile
    EXPECT_EQ(Find<CPicture>(picture)->colorTransform, nullptr);
}

} // namespace
