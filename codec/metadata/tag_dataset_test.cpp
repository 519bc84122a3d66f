/*
 * Tests datasets through the ex functions: which types can be read as one another, what is freed
 * and when, and what survives a file. The ownership test watches a real file and a heap handle,
 * since their disappearance can be seen from outside. The file test exports once and then edits
 * the written bytes, so its offsets depend on the order of tags and on the sizes of the values set
 * before.
 */
#include "codec/metadata/tag_dataset.h"
#include "codec/test_pictures.h"
#include "outside/zelsys/zelsys.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;

namespace {

std::u16string Wide(const std::string& text) {
    return {text.begin(), text.end()};
}

bool Exists(const std::string& path) {
    return std::ifstream(path).good();
}

TEST(TagDataset, ReadsValuesAsRelatedTypes) {
    TagDataset* set = exDatsetCreate(5);
    const uint16_t shorts[] = {1, 0xFFFF, 3};
    const uint32_t longs[] = {0x12345, 7};
    const uint32_t rational[] = {1, 250};
    EXPECT_EQ(exTagSetValue(set, 30, kTagSignedShort, shorts, 3), 1);
    exTagSetValue(set, 20, kTagLong, longs, 2);
    exTagSetValue(set, 10, kTagRational, rational, 1);
    exTagSetValue(set, 11, kTagSignedRational, rational, 1);
    exTagSetValue(set, 40, kTagText, u"abc", 4);

    uint32_t wide[3] = {9, 9, 9};
    // Returns all 3 stored although 2 were asked for; the last 9 shows that nothing was written
    // past the maximum.
    EXPECT_EQ(exTagGetValue(set, 30, kTagLong, wide, 2), 3u);
    EXPECT_THAT(wide, ElementsAre(1, 0xFFFF, 9));
    uint16_t narrow[2] = {};
    EXPECT_EQ(exTagGetValue(set, 20, kTagShort, narrow, 2), 2u);
    EXPECT_THAT(narrow, ElementsAre(0x2345, 7));
    EXPECT_EQ(exTagGetValue(set, 20, kTagLong, nullptr, 0), 2u);
    EXPECT_EQ(exTagGetULong(set, 30, 8), 1u);
    EXPECT_EQ(exTagGetULong(set, 31, 8), 8u);
    EXPECT_EQ(exTagGetULong(set, 40, 8), 8u);
    // A rational may be read as a signed one, but a stored signed rational is refused even as its
    // own type.
    EXPECT_EQ(exTagGetValue(set, 10, kTagSignedRational, wide, 1), 1u);
    EXPECT_EQ(wide[1], 250u);
    EXPECT_EQ(exTagGetValue(set, 11, kTagSignedRational, wide, 1), 0u);
    char16_t text[4] = {};
    EXPECT_EQ(exTagGetWString(set, 40, text, 4), 4u);
    EXPECT_EQ(std::u16string(text), u"abc");

    // In the order of tags; up to four bytes come themselves.
    uint32_t tag, type, count;
    uintptr_t value;
    ASSERT_EQ(exTagGetItem(set, 0, &tag, &type, &value, &count), 1);
    EXPECT_EQ(tag, 10u);
    EXPECT_EQ(reinterpret_cast<uint32_t*>(value)[1], 250u);
    exTagSetSLong(set, 1, -2);
    exTagGetItem(set, 0, &tag, &type, &value, &count);
    EXPECT_EQ(value, 0xFFFFFFFEu);
    // Five tags and the one just set make six, so 6 is the first index past the end.
    EXPECT_EQ(exTagGetItem(set, 6, &tag, &type, &value, &count), 0);
    exDatsetClear(set);

    EXPECT_EQ(exTagGetULong(nullptr, 1, 3), 3u);
    EXPECT_EQ(exTagSetULong(nullptr, 1, 3), 0);
    EXPECT_EQ(exDatsetGetTagCount(nullptr), 0);
    exDatsetClear(nullptr);
}

TEST(TagDataset, OwnsWhatItsValuesName) {
    TestFolder folder;
    const std::string path = folder.File("temporary");
    WriteFileBytes(path, {1});
    TagDataset* set = exDatsetCreate(0);
    exTagSetValue(set, 1, kTagTempFile, Wide(path).c_str(), static_cast<uint32_t>(path.size() + 1));
    void* const block = HeapBlockAlloc(100);
    const HANDLE handle = zelHeapAlloc(nullptr, 100, 0);
    exTagSetValue(set, 2, kTagBlock, &block, 1);
    exTagSetValue(set, 3, kTagHandle, &handle, 1);
    exTagSetDatset(set, 4, exDatsetCreate(9));
    // Storing the same pointer again must not free it; the sign is read afterwards to prove that
    // the dataset still lives.
    exTagSetDatset(set, 4, exTagGetDatset(set, 4));
    EXPECT_EQ(exDatSetGetSign(exTagGetDatset(set, 4)), 9);
    EXPECT_TRUE(Exists(path));
    // Replacing the path by a number deletes the file at once, not when the dataset goes.
    exTagSetULong(set, 1, 0);
    EXPECT_FALSE(Exists(path));
    exTagSetDatset(set, 4, exDatsetCreate(10));
    exDatsetClear(set);
    // A freed handle can't be locked, which shows that clearing the set released it.
    EXPECT_EQ(zelHeapLock(nullptr, handle, 0), nullptr);
}

TEST(TagDataset, FilesKeepNestedValues) {
    TestFolder folder;
    const std::string path = folder.File("set");
    TagDataset* set = exDatsetCreate(-5);
    TagDataset* nested = exDatsetCreate(1);
    exTagSetValue(nested, 3, kTagText, u"name", 5);
    exTagSetDatset(set, 80000, nested);
    exTagSetULong(set, 7, 70);
    const HANDLE handle = zelHeapAlloc(nullptr, 8, 0);
    exTagSetValue(set, 8, kTagHandle, &handle, 1);
    ASSERT_EQ(exDatsetExport(set, Wide(path).c_str()), 1);
    exDatsetClear(set);

    const std::vector<uint8_t> bytes = ReadFileBytes(path);
    // Outer head 12, tag 7 with its long 12 + 4, nested head 12, text 12 + 10. The handle isn't
    // written.
    EXPECT_EQ(bytes.size(), 12u + 16 + 12 + 22);
    EXPECT_EQ(bytes[8], bytes.size() - 12);
    set = exDatsetImport(Wide(path).c_str());
    EXPECT_EQ(exDatSetGetSign(set), -5);
    EXPECT_EQ(exDatsetGetTagCount(set), 2);
    // A nested dataset's sign isn't in the file. The reader takes the tag for it, so 1 comes back
    // as 80000.
    EXPECT_EQ(exDatSetGetSign(exTagGetDatset(set, 80000)), 80000);
    char16_t text[5] = {};
    exTagGetWString(exTagGetDatset(set, 80000), 3, text, 5);
    EXPECT_EQ(std::u16string(text), u"name");
    exDatsetClear(set);

    // A cut file gives what it holds; a path and an unknown type in a file are never believed.
    WriteFileBytes(folder.File("cut"), {bytes.begin(), bytes.end() - 1});
    // The missing byte belongs to the nested text; tag 7 was read before it and stays.
    set = exDatsetImport(Wide(folder.File("cut")).c_str());
    EXPECT_EQ(exTagGetULong(set, 7, 0), 70u);
    exDatsetClear(set);
    WriteFileBytes(folder.File("victim"), {1});
    std::vector<uint8_t> hostile = bytes;
    // Byte 16 is in the type of tag 7's record, byte 32 in that of the nested one. The reader
    // skips both records by their length.
    hostile[12 + 4] = kTagTempFile;
    hostile[12 + 16 + 4] = 99;
    WriteFileBytes(folder.File("hostile"), hostile);
    set = exDatsetImport(Wide(folder.File("hostile")).c_str());
    EXPECT_EQ(exDatsetGetTagCount(set), 0);
    exDatsetClear(set);
    EXPECT_EQ(exDatsetImport(Wide(folder.File("none")).c_str()), nullptr);

    EXPECT_EQ(exDatsetExport(nullptr, Wide(folder.File("empty")).c_str()), 1);
    EXPECT_TRUE(Exists(folder.File("empty")));
    EXPECT_EQ(exDatsetExport(nullptr, Wide(folder.File("no/such")).c_str()), 0);
}

} // namespace
