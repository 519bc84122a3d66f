/*
 * Runs the path functions over tables of inputs and expected texts, each row in a fresh buffer of
 * MAX_PATH units. Further checks cover the longest path that fits, separators at the end, and a
 * few paths of the running system such as /tmp and /dev/null.
 */
#include "platform/kernel/paths.h"

#include "platform/system/text.h"

#include <gtest/gtest.h>

TEST(Paths, AppendAndCombine) {
    const struct {
        const char16_t *path, *more, *appended, *combined;
    } cases[] = {
        {u"/a", u"b", u"/a/b", u"/a/b"},
        {u"/a/", u"/b", u"/a/b", u"/b"},
        {u"/a/b", u"../c", u"/a/c", u"/a/c"},
        {u"/", u"../..", u"/", u"/"},
        {u"/a", u"./b/", u"/a/b/", u"/a/b/"},
        {u"", u"/b", u"/b", u"/b"},
        {u"a", u"../../b", u"../b", u"../b"},
        {u"/a", u"", u"/a", u"/a"},
        {u"/a", u"..b/.c", u"/a/..b/.c", u"/a/..b/.c"},
    };
    // Both functions agree except in the second row: appending drops the separator at the start of
    // "/b", while combining takes it as an absolute path. Names like "..b" only look like ".." and
    // are kept.
    for (const auto& c : cases) {
        char16_t path[MAX_PATH], combined[MAX_PATH];
        lstrcpyW(path, c.path);
        EXPECT_TRUE(PathAppendW(path, c.more));
        EXPECT_EQ(std::u16string(path), c.appended);
        EXPECT_EQ(PathCombineW(combined, c.path, c.more), combined);
        EXPECT_EQ(std::u16string(combined), c.combined);
    }
    char16_t path[MAX_PATH] = u"/a";
    // "/a/" and 257 letters make 260 units, which leaves no room for the final zero. One letter
    // less gives 259 and fills the buffer, so not even a separator can follow.
    const std::u16string name(257, u'x');
    EXPECT_FALSE(PathAppendW(path, name.c_str()));
    EXPECT_EQ(std::u16string(path), u"/a");
    EXPECT_TRUE(PathAppendW(path, name.c_str() + 1));
    EXPECT_EQ(PathAddBackslashW(path), nullptr);
    EXPECT_EQ(PathCombineW(path, u"/a", name.c_str()), nullptr);
}

TEST(Paths, AreTakenApart) {
    // The dot in "/a.b/c" belongs to the folder, so that path has no ending.
    const struct {
        const char16_t *path, *folder, *name, *ending, *withoutEnding;
        bool cut;
    } cases[] = {
        {u"/a/b.c.jpg", u"/a", u"b.c.jpg", u".jpg", u"/a/b.c", true},
        {u"/a.b/c", u"/a.b", u"c", u"", u"/a.b/c", true},
        {u"/a", u"/", u"a", u"", u"/a", true},
        {u"/", u"/", u"", u"", u"/", false},
        {u"a.b", u"", u"a.b", u".b", u"a", true},
    };
    for (const auto& c : cases) {
        char16_t path[MAX_PATH];
        lstrcpyW(path, c.path);
        EXPECT_EQ(std::u16string(PathFindFileNameW(path)), c.name);
        EXPECT_EQ(std::u16string(PathFindExtensionW(path)), c.ending);
        EXPECT_EQ(PathRemoveFileSpecW(path), c.cut);
        EXPECT_EQ(std::u16string(path), c.folder);
        // PathRemoveFileSpecW has shortened the buffer, so the path is copied in again.
        lstrcpyW(path, c.path);
        PathRemoveExtensionW(path);
        EXPECT_EQ(std::u16string(path), c.withoutEnding);
    }
}

TEST(Paths, CommonPrefixHasWholeComponents) {
    const struct {
        const char16_t *a, *b, *common;
    } cases[] = {
        {u"/a/bc", u"/a/bd", u"/a"}, {u"/a/b", u"/a/b/c", u"/a/b"}, {u"/a/b", u"/a/bc", u"/a"},
        {u"/a", u"/b", u"/"},        {u"/a/b", u"/a/b", u"/a/b"},   {u"a", u"b", u""},
    };
    // The answer is the length of the copied prefix: 1 for the root alone, 0 for "a" and "b".
    for (const auto& c : cases) {
        char16_t common[MAX_PATH];
        EXPECT_EQ(PathCommonPrefixW(c.a, c.b, common), lstrlenW(c.common));
        EXPECT_EQ(std::u16string(common), c.common);
    }
}

TEST(Paths, SeparatorsAtTheEndAndTests) {
    char16_t path[MAX_PATH] = u"/a";
    EXPECT_EQ(PathAddBackslashW(path), path + 3);
    // A second call finds the separator there and adds none.
    EXPECT_EQ(PathAddBackslashW(path), path + 3);
    EXPECT_EQ(PathRemoveBackslashW(path), path + 2);
    // Leaves "/", whose separator must survive the next call.
    path[1] = 0;
    PathRemoveBackslashW(path);
    EXPECT_TRUE(PathIsRootW(path));
    EXPECT_TRUE(PathIsFileSpecW(u".config"));
    for (const char16_t* name : {u"", u".", u"..", u"a/b"})
        EXPECT_FALSE(PathIsFileSpecW(name));
    EXPECT_TRUE(PathIsDirectoryW(u"/tmp"));
    EXPECT_TRUE(PathFileExistsW(u"/dev/null"));
    // It exists, but is a device.
    EXPECT_FALSE(PathIsDirectoryW(u"/dev/null"));
    EXPECT_EQ(PathGetDriveNumberW(u"/nowhere"), -1);
    char16_t text[] = u"  a b\t";
    EXPECT_TRUE(StrTrimW(text, u" \t"));
    EXPECT_EQ(std::u16string(text), u"a b");
    // The blank inside is not at an end, so nothing is left to remove.
    EXPECT_FALSE(StrTrimW(text, u" \t"));
}
