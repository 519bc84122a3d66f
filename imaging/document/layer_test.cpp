/*
 * Checks what a layer accepts and remembers: the limits of its size, its numbered properties, its
 * text, and what passes to a clone. Get and Set wrap the property calls and take the buffer size
 * from the type of the value, so the type written in a test is part of what it checks. Several
 * tests change a property after the grid or the pixels exist, because the two have to keep
 * agreeing.
 */
#include "imaging/test_objects.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace {

template <class Value = int32_t>
Value Get(ZelLayer* object, int32_t id) {
    // Zeroed first, so a property that writes nothing reads as 0 or null.
    Value value{};
    zelGetLayerProperty(object, id, &value, sizeof(value), nullptr);
    return value;
}

template <class Value>
int32_t Set(ZelLayer* object, int32_t id, const Value& value) {
    // The size follows from the deduced type: an int32_t offered for a rectangle arrives as 4
    // bytes and is refused below.
    return zelSetLayerProperty(object, id, &value, sizeof(value), 0);
}

TEST(Layer, HasLimits) {
    // The error starts at 5 to show whether a call wrote to it. Success and reversed rectangles
    // leave the 5, while sides of 60000 or more give -22. In the last case the width does not fit
    // 32 bits: a wrapped subtraction would give -1 and pass for a reversed rectangle.
    struct {
        RECT rect;
        bool isMade;
        int32_t error;
    } const cases[] = {
        {{0, 0, 59999, 59999}, true, 5},
        {{0, 0, 0, 0}, true, 5},
        {{0, 0, 60000, 10}, false, -22},
        {{0, 0, 10, 60000}, false, -22},
        {{10, 0, 5, 5}, false, 5},
        {{0, 10, 5, 5}, false, 5},
        {{INT32_MIN, 0, INT32_MAX, 5}, false, -22},
    };
    for (const auto& [rect, isMade, expected] : cases)
        for (auto create : {zelCreateLayer, zelCreateDibLayer}) {
            int32_t error = 5;
            HandleGuard layer(create(rect.left, rect.top, rect.right, rect.bottom, &error));
            EXPECT_EQ(layer != nullptr, isMade) << rect.right;
            EXPECT_EQ(error, expected) << rect.right;
        }
}

TEST(Layer, AnswersItsProperties) {
    auto layer = NewLayer(600, 300);
    struct {
        int32_t id, value;
    } const defaults[] = {{-108, 255}, {-110, 1}, {-112, 24}, {-113, 256}, {-114, 256},
                          {-103, 6},   {-111, 0}, {-105, 0},  {-121, 0}};
    for (const auto& [id, value] : defaults)
        EXPECT_EQ(Get(layer, id), value) << id;
    // Two bytes are asked for, and the upper one must come back as 0.
    EXPECT_EQ(Get<uint16_t>(layer, kLayerOpacity), 0x00FF);
    // The answer is the size of the value even though the property stays 0, so it does not prove a
    // change.
    EXPECT_EQ(Set(layer, kLayerIsBitmap, 1), 4);
    EXPECT_EQ(Get(layer, kLayerIsBitmap), 0);

    // Refused values change nothing.
    for (int32_t id : {-112, -113, -114})
        EXPECT_EQ(Set(layer, id, int32_t{0}), kImagingArgument) << id;
    EXPECT_EQ(Set(layer, kLayerRect, int32_t{0}), kImagingArgument);
    EXPECT_EQ(Set(layer, kLayerRect, RECT{0, 0, -1, 0}), kImagingArgument);
    EXPECT_EQ(Get(layer, kLayerBlockCount), 6);

    // The layer keeps the pointer and not a copy, so the effect has to outlive its use. It is
    // destroyed before the layer here, and clearing the property first leaves no dangling pointer.
    LayerEffect effect{};
    Set<const LayerEffect*>(layer, kLayerEffect, &effect);
    EXPECT_EQ(Get<const LayerEffect*>(layer, kLayerEffect), &effect);
    zelSetLayerProperty(layer, kLayerEffect, nullptr, 0, 0);
    EXPECT_EQ(Get<const LayerEffect*>(layer, kLayerEffect), nullptr);
}

TEST(Layer, AFormatSetBeforeThereArePixelsHoldsForThem) {
    auto layer = NewLayer(10, 10, 24);
    EXPECT_EQ(Get(layer, kLayerBlockCount), 1); // makes the grid
    // The grid was made for 24 bits and must follow. Otherwise the write below would take three
    // bytes from a buffer of one.
    Set(layer, kLayerBitsPerPixel, 8);
    const uint8_t pixel = 7;
    EXPECT_EQ(zelSetLayerBits(&pixel, layer, 9, 9, 10, 10, 1, 0), 0);
    // The second byte stays 0 only if the read copies a single byte.
    uint8_t read[2] = {};
    zelGetLayerBits(read, layer, 9, 9, 10, 10, 1);
    EXPECT_THAT(read, testing::ElementsAre(7, 0));
}

TEST(Layer, ANewSizeGivesANewGrid) {
    auto layer = NewLayer(300, 300, 8);
    zelSetLayerBits(nullptr, layer, 0, 0, 300, 300, 0, 5);
    // The size is still 300 by 300, so grid and pixels stay, and pixel coordinates do not move
    // with the layer.
    Set(layer, kLayerRect, RECT{7, 7, 307, 307}); // only moved
    uint8_t pixel = 0;
    zelGetLayerBits(&pixel, layer, 299, 299, 300, 300, 1);
    EXPECT_EQ(pixel, 5);
    Set(layer, kLayerRect, RECT{0, 0, 600, 600});
    // 600 pixels need 3 blocks of 256 each way, which makes 9 cells where 300 by 300 had 4.
    EXPECT_EQ(Get(layer, kLayerBlockCount), 9);
    EXPECT_EQ(zelSetLayerBits(nullptr, layer, 599, 599, 600, 600, 0, 6), 0);
    zelGetLayerBits(&pixel, layer, 599, 599, 600, 600, 1);
    EXPECT_EQ(pixel, 6);
}

TextLayerRecord TextOf(const char16_t* text) {
    TextLayerRecord record{};
    record.textLength = static_cast<int32_t>(zelStrLen(text));
    // The text is a heap block that the caller frees.
    record.text = zelHeapAlloc(nullptr, zelStrSize(text), 0);
    zelStrCopy(static_cast<char16_t*>(zelHeapLock(nullptr, record.text, 0)), text);
    return record;
}

TEST(Layer, CopiesItsTextBothWays) {
    auto layer = NewLayer(10, 10);
    TextLayerRecord record = TextOf(u"Alps"), read{};
    EXPECT_EQ(zelGetTextProperty(layer, kLayerTextRecord, &read, sizeof(read), nullptr), 0);
    EXPECT_GT(zelSetTextProperty(layer, kLayerTextRecord, &record, sizeof(record), 0), 0);
    // Freed at once, so the text read later can only come from a copy that the layer made.
    zelHeapFree(nullptr, record.text);

    HandleGuard clone(zelCloneLayer(layer, 0, nullptr));
    // A null record removes the text. The clone must still have its own afterwards.
    EXPECT_GT(zelSetTextProperty(layer, kLayerTextRecord, nullptr, 0, 0), 0);
    EXPECT_EQ(zelGetTextProperty(layer, kLayerTextRecord, &read, sizeof(read), nullptr), 0);
    EXPECT_GT(zelGetTextProperty(clone, kLayerTextRecord, &read, sizeof(read), nullptr), 0);
    EXPECT_EQ(std::u16string(static_cast<char16_t*>(zelHeapLock(nullptr, read.text, 0))), u"Alps");
    // Each read hands out a text block that the reader has to free.
    zelHeapFree(nullptr, read.text);
}

TEST(Layer, ACloneHasEverythingButMasksAndPlace) {
    auto picture = NewPicture();
    ZelLayer* layer = zelCreateLayer(1, 2, 31, 42, nullptr);
    HANDLE palette = zelHeapAlloc(nullptr, sizeof(LayerPalette), 0);
    Set(layer, kLayerPalette, palette);
    Set(layer, kLayerOpacity, uint8_t{100});
    Set(layer, kLayerBitsPerPixel, 8);
    Set(layer, kLayerElement, &picture);
    Set(layer, kLayerName, u'N');
    // Set directly in the field, before the layer is inserted into the picture.
    Find<CLayer>(layer)->mask = zelCreateLayer(1, 2, 31, 42, nullptr);
    zelInsertLayer(picture, layer, 1);

    HandleGuard clone(zelCloneLayer(layer, 0, nullptr));
    const CLayer& copy = *Find<CLayer>(clone);
    EXPECT_TRUE(AreEqual(copy.rect, {1, 2, 31, 42}));
    EXPECT_EQ(copy.opacity, 100);
    EXPECT_EQ(copy.bitsPerPixel, 8);
    // The clone has a palette block of its own, not the same handle.
    EXPECT_NE(copy.palette, palette);
    EXPECT_NE(copy.palette, nullptr);
    EXPECT_EQ(Get<HANDLE>(clone, kLayerElement), nullptr);
    EXPECT_EQ(Get<char16_t>(clone, kLayerName), u'N');
    EXPECT_EQ(copy.mask, nullptr);
    EXPECT_EQ(copy.picture, nullptr);
    // Positions in a picture count from 1, so 0 goes with having no picture.
    EXPECT_EQ(copy.position, 0);
    EXPECT_EQ(copy.Data(), nullptr);
}

} // namespace
