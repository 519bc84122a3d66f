/*
 * Checks at compile time that a property id fits one kind of object and one type of value, and at
 * run time how a layer is divided into blocks. The concepts hold when a call with the given types
 * would compile, so a wrong pairing shows as a failed build.
 */
#include "imaging/layers.h"

#include <gtest/gtest.h>

namespace {

// Each kind of object has properties of its own, and each property holds values of its own.
template <class Object, class Id>
concept Has = requires(Object* object, Id id) {
    PropertyOf(object, id);
};
template <class Object, class Id, class Value>
concept Takes = requires(Object* object, Id id, Value value) {
    SetPropertyOf(object, id, value);
};

static_assert(Has<ZelLayer, decltype(kLayerRect)> && !Has<ZelPicture, decltype(kLayerRect)>);
static_assert(Has<ZelPicture, decltype(kPictureWidth)> && !Has<ZelLayer, decltype(kPictureWidth)>);
static_assert(Has<ZelView, decltype(kViewZoom)> && !Has<ZelPicture, decltype(kViewZoom)>);
static_assert(!Has<ZelEngineObject, decltype(kLayerRect)> && !Has<ZelLayer, int32_t>);
static_assert(Takes<ZelLayer, decltype(kLayerRect), RECT> && !Takes<ZelLayer, decltype(kLayerRect), int32_t>);

TEST(Layers, ArePaintedByRectangleAndKnowWhereNothingWasWritten) {
    const OwnedLayer layer = NewLayer({5, 7, 905, 1007}, kPixel24);
    ASSERT_TRUE(SetPropertyOf(layer, kLayerBlockWidth, 300) && SetPropertyOf(layer, kLayerBlockHeight, 4000));
    // The layer is 900 by 1000, so the block height of 4000 comes down to 1000 while 300 stays.
    EXPECT_EQ(BlockSizeOf(layer).cx, 300);
    EXPECT_EQ(BlockSizeOf(layer).cy, 1000);

    ASSERT_TRUE(FillPixels(layer, {310, 20, 320, 30}, 0x030201));
    // The fill spans columns 310 to 319, which lie in the second block, the one that begins at
    // column 300.
    EXPECT_FALSE(HasBlockAt(layer, {299, 25}));
    EXPECT_TRUE(HasBlockAt(layer, {300, 999}));
    std::array<uint8_t, 3> pixel;
    ASSERT_TRUE(ReadPixels(layer, {310, 20, 311, 21}, pixel.data(), sizeof pixel));
    EXPECT_EQ(pixel, (std::array<uint8_t, 3>{3, 2, 1}));
}

} // namespace
