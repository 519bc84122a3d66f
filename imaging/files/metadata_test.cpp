/*
 * Checks how items are stored and described, through the exported functions that hosts call. The
 * texts are tried first without a dictionary and then with a small one that is built, exported to
 * a test folder and loaded from there. The dictionary is shared by the whole process, so the test
 * that loads it also releases it; otherwise the plain texts expected elsewhere would change. The
 * last test sets items on a picture and compares sizes and bytes, thumbnail included.
 */
#include "imaging/files/metadata.h"

#include "imaging/test_objects.h"
#include "platform/kernel/test_folder.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace {

// Puts the raw bytes of the values before a tail of zeros. The class number in the tail can stay
// 0, because the texts take the class from the id.
template <class Value>
std::vector<uint8_t> Item(std::initializer_list<Value> values) {
    auto bytes = reinterpret_cast<const uint8_t*>(values.begin());
    std::vector<uint8_t> item(bytes, bytes + values.size() * sizeof(Value));
    item.resize(item.size() + kItemTailSize);
    return item;
}

// 600 units hold the longest possible answer: 511 of text, 32 each of prefix and postfix, a space
// and the final zero make 577. The returned length counts that zero.
std::u16string ValueText(int32_t id, const std::vector<uint8_t>& item) {
    char16_t text[600] = {};
    const int32_t length =
        zelGetPicturePropValueDesc(text, 600, id, item.data(), static_cast<int32_t>(item.size()));
    EXPECT_EQ(length, static_cast<int32_t>(zelStrLen(text)) + 1);
    return text;
}

std::u16string Description(int32_t id) {
    char16_t text[40] = {};
    EXPECT_GT(zelGetPicturePropDesc(text, 40, id), 0);
    return text;
}

TagDataset* Nested(TagDataset* parent, uint32_t tag) {
    TagDataset* made = exDatsetCreate(0);
    exTagSetDatset(parent, tag, made);
    return made;
}

void SetText(TagDataset* dataset, uint32_t tag, const char16_t* text) {
    exTagSetValue(dataset, tag, kTagText, text, static_cast<uint32_t>(zelStrLen(text)) + 1);
}

TEST(Metadata, TextsWithoutADictionary) {
    EXPECT_EQ(Description(11001), u"11001");
    // The space at the end stands before the postfix and stays when there is none.
    EXPECT_EQ(ValueText(11001, Item<uint32_t>({1, 2, 3})), u"1,2,3 ");
    // Two values of two numbers each: 1 / 4 is 0.25, and a divisor of 0 gives 0.00 instead of an
    // error.
    EXPECT_EQ(ValueText(11501, Item<uint32_t>({1, 4, 5, 0})), u"0.25,0.00 ");
    EXPECT_EQ(ValueText(11512, Item<int32_t>({-1, 2})), u"-0.50 ");
    EXPECT_EQ(ValueText(11006, Item<char16_t>({u'a', u'b', 0})), u"ab ");
    EXPECT_EQ(ValueText(11506, Item<uint8_t>({1, 2, 3})), u"Data Size(3) ");
    // The first id lies in a gap between two ranges, the second behind the last one.
    for (int32_t withoutClass : {11009, 11999})
        EXPECT_EQ(zelGetPicturePropValueDesc(nullptr, 0, withoutClass, "", 0), 0);

    // Too short a buffer, too short an item, none at all.
    char16_t small[3] = {u'x'};
    const auto long3 = Item<uint32_t>({1, 2, 3});
    // 18 bytes are three values of 4 and the tail. The text needs 7 units and the buffer has 3, so
    // nothing is written and the x survives.
    EXPECT_EQ(zelGetPicturePropValueDesc(small, 3, 11001, long3.data(), 18), 7);
    EXPECT_EQ(small[0], u'x');
    // An item shorter than its tail has no values. What remains is the space and the final zero,
    // hence 2.
    EXPECT_EQ(zelGetPicturePropValueDesc(small, 3, 11001, long3.data(), 4), 2);
    EXPECT_EQ(zelGetPicturePropValueDesc(nullptr, 0, 11001, nullptr, -5), 2);
    // Unlike the text of a value, a description is cut to fit: two characters and a zero, while
    // the answer is still the full 6.
    EXPECT_EQ(zelGetPicturePropDesc(small, 3, 11001), 6);
    EXPECT_EQ(std::u16string(small), u"11");
}

TEST(Metadata, TextsOfADictionary) {
    const TestFolder folder;
    const std::u16string path = folder / "tags.dat";
    TagDataset* root = exDatsetCreate(0);
    // The text at 80000 in dataset 0 names the dataset that holds the items, here 90001.
    SetText(Nested(root, 0), 80000, u"90001");
    TagDataset* items = Nested(root, 90001);
    // Every item gets enumeration 7, but only format 6 makes use of it.
    auto describe = [&](int32_t id, uint32_t format) {
        TagDataset* item = Nested(items, id);
        SetText(item, 1, u"What it is");
        exTagSetULong(item, 3, format);
        exTagSetULong(item, 6, 7);
        return item;
    };
    SetText(describe(11501, 1), 4, u"f/");
    SetText(describe(11502, 16), 5, u"s");
    describe(11506, 7);
    describe(11527, 10);
    describe(11503, 6);
    TagDataset* enumerations = Nested(root, 90003);
    SetText(Nested(enumerations, 0), 1, u"Unknown");
    SetText(Nested(enumerations, 7), 2, u"Centre");
    ASSERT_TRUE(exDatsetExport(root, path.c_str()));
    exDatsetClear(root);

    ASSERT_EQ(zelLoadExpertLib(path.c_str()), 1);
    // A file that can't be loaded leaves the loaded dictionary in place, as the next lines show.
    EXPECT_EQ(zelLoadExpertLib((folder / "none").c_str()), 0);
    EXPECT_EQ(Description(11501), u"What it is");
    EXPECT_EQ(Description(11001), u"11001");
    // Format 1 divides whole numbers: 28 / 5 is 5.
    EXPECT_EQ(ValueText(11501, Item<uint32_t>({28, 5})), u"f/5 ");
    EXPECT_EQ(ValueText(11501, Item<uint32_t>({28, 0})), u"f/0 ");
    EXPECT_EQ(ValueText(11502, Item<uint32_t>({1, 250})), u"1/250 s");
    EXPECT_EQ(ValueText(11506, Item<uint8_t>({'0', '2', '3', '0'})), u"2.3 ");
    EXPECT_EQ(ValueText(11506, Item<uint8_t>({'0', '2', '2', '1'})), u"2.21 ");
    // A version needs four characters.
    EXPECT_EQ(ValueText(11506, Item<uint8_t>({'0'})), u"Data Error ");
    // The first 8 bytes name the encoding and aren't shown.
    EXPECT_EQ(ValueText(11527, Item<uint8_t>({'A', 'S', 'C', 'I', 'I', 0, 0, 0, 'H', 'i', 0})), u"Hi ");
    EXPECT_EQ(ValueText(11503, Item<uint16_t>({2})), u"Centre ");
    // Enumeration 7 has no text for 3, so the common text of enumeration 0 is taken.
    EXPECT_EQ(ValueText(11503, Item<uint16_t>({3})), u"Unknown ");
    zelReleaseExpertLib();
    EXPECT_EQ(Description(11501), u"11501");
}

TEST(Metadata, ItemsOfAPicture) {
    auto picture = NewPicture();
    const uint32_t value = 77;
    // Four bytes of value and six of tail.
    EXPECT_EQ(zelSetExifInfo(picture, 11001, &value, 4), 10);
    uint8_t item[10] = {};
    EXPECT_EQ(zelGetExifInfo(picture, 11001, item, 10), 10);
    // The value 77, two zero bytes, then 10 as the class number of 4-byte integers, lowest byte
    // first.
    EXPECT_THAT(item, testing::ElementsAre(77, 0, 0, 0, 0, 0, 10, 0, 0, 0));
    EXPECT_EQ(zelSetExifInfo(picture, 11001, nullptr, 0), -1);
    EXPECT_EQ(zelSetExifInfo(picture, kItemXmp, "xmp", 3), 3);
    EXPECT_EQ(zelSetExifInfo(picture, kItemColorProfile, "icc", 3), 9);
    EXPECT_EQ(zelSetExifInfo(picture, kItemColorProfile, nullptr, 0), 0);
    EXPECT_EQ(zelGetExifInfo(picture, kItemColorProfile, nullptr, 0), 0);

    // Rows of 8 bytes with 6 in use, to see that the padding isn't copied.
    uint8_t pixels[2][8] = {{1, 2, 3, 4, 5, 6}, {7, 8, 9, 10, 11, 12}};
    const ThumbnailBitmap thumbnail{kColorRgb, 24, 2, 2, 8, pixels};
    const ThumbnailBitmap* address = &thumbnail;
    // The second round replaces a thumbnail that is already there. The answer 14 is a handle of 8
    // bytes and the tail.
    for (int i = 0; i < 2; ++i)
        EXPECT_EQ(zelSetExifInfo(picture, kItemThumbnail, &address, sizeof(address)), 14);
    HANDLE kept = nullptr;
    // Only the handle is fetched; the tail behind it doesn't fit and isn't needed.
    zelGetExifInfo(picture, kItemThumbnail, &kept, sizeof(kept));
    auto copy = static_cast<const ThumbnailBitmap*>(zelHeapLock(nullptr, kept, 0));
    ASSERT_TRUE(copy);
    EXPECT_EQ(copy->rowSize, 6);
    // With rows of 6 bytes, byte 6 is the start of the second row.
    EXPECT_EQ(static_cast<const uint8_t*>(copy->pixels)[6], 7);
    // Four bytes can't be an address here, so the data isn't even looked at.
    EXPECT_EQ(zelSetExifInfo(picture, kItemThumbnail, &address, 4), -1);
}

} // namespace
