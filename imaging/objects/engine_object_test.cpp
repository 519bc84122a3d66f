/*
 * Tests the bag of property values through the exported picture calls, and the check that tells an
 * object from a copy of its bytes. IdsOf lists the ids in bag order, which is how the tests see
 * what was stored, replaced or removed.
 */
#include "imaging/test_objects.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;

namespace {

std::vector<int32_t> IdsOf(ZelPicture* object) {
    std::vector<int32_t> ids;
    zelEnumPictureProperties(
        object,
        [](ZelEngineObject*, int32_t id, void*, int32_t, intptr_t, void* user) {
            static_cast<std::vector<int32_t>*>(user)->push_back(id);
            // A 0 here would turn the result of the whole walk into kImagingFailed.
            return int32_t{1};
        },
        &ids);
    return ids;
}

TEST(PropertyBag, KeepsValuesAsTheyAreGiven) {
    auto object = NewPicture();
    const char text[] = "12345678";
    EXPECT_EQ(zelSetPictureProperty(object, 10, text, 4, 0), 4);
    EXPECT_EQ(zelSetPictureProperty(object, 11, text, 2, 0), 2);
    // The value grows from 4 to 8 bytes but keeps its place before 11.
    EXPECT_EQ(zelSetPictureProperty(object, 10, text, 8, 0), 8);
    EXPECT_THAT(IdsOf(object), ElementsAre(10, 11));

    char read[9] = "........";
    int32_t result = 0;
    // There is room for 4 of the 8 bytes: the dots behind them stay, and both answers give the
    // full size.
    EXPECT_EQ(zelGetPictureProperty(object, 10, read, 4, &result), 8);
    EXPECT_EQ(result, 8);
    EXPECT_STREQ(read, "1234....");
    EXPECT_EQ(zelGetPictureProperty(object, 10, nullptr, 0, nullptr), 8);
    EXPECT_EQ(zelGetPictureProperty(object, 12, read, 4, nullptr), 0);

    // Size 0 removes value 10, while a negative size stores nothing under 13.
    EXPECT_EQ(zelSetPictureProperty(object, 10, text, 0, 0), 0);
    EXPECT_EQ(zelSetPictureProperty(object, 13, text, -1, 0), 0);
    EXPECT_THAT(IdsOf(object), ElementsAre(11));
}

TEST(PropertyBag, IsCopiedFromTheLastValueToTheFirst) {
    auto source = NewPicture(), copy = NewPicture();
    for (int32_t id : {1, 2, 3})
        zelSetPictureProperty(source, id, &id, sizeof(id), 0);
    FindObject(copy)->CopyBag(*FindObject(source));
    EXPECT_THAT(IdsOf(copy), ElementsAre(3, 2, 1));
}

TEST(PropertyBag, MayChangeWhileItIsWalked) {
    auto object = NewPicture();
    for (int32_t id : {1, 2, 3})
        zelSetPictureProperty(object, id, &id, sizeof(id), 0);
    int32_t calls = 0;
    int32_t result = zelEnumPictureProperties(
        object,
        [](ZelEngineObject* object, int32_t id, void* value, int32_t, intptr_t, void* user) {
            auto walked = static_cast<ZelPicture*>(object);
            ++*static_cast<int32_t*>(user);
            // The first call removes 2 and 1, so 2 is skipped and the second call gets 3: two
            // calls in all.
            zelSetPictureProperty(walked, 2, nullptr, 0, 0);
            zelSetPictureProperty(walked, id, nullptr, 0, 0);
            // The value's own entry has just been removed, yet its bytes can still be read. They
            // equal the id, so the callback answers 0 and the walk reports a failure.
            return int32_t{*static_cast<int32_t*>(value) != id};
        },
        &calls);
    EXPECT_EQ(result, kImagingFailed);
    EXPECT_EQ(calls, 2);
}

TEST(EngineObject, ACopyOfItsBytesIsNone) {
    auto picture = NewPicture();
    // The copied head still names the first picture as itself, so the copy is not found and is
    // freed as a plain block.
    auto copy = static_cast<ZelPicture*>(CopyHeapBlock(picture));
    EXPECT_EQ(zelCheckBaseObjectType(picture, kTypePicture), 1);
    EXPECT_EQ(zelCheckBaseObjectType(copy, kTypePicture), 0);
    zelHeapFree(nullptr, copy);
}

} // namespace
