// File references, path expressions and the registries behind them.
#include "port/port.h"

#include "platform/kernel/test_forks.h"

#include <gtest/gtest.h>

#include <string>
#include <thread>
#include <vector>

namespace {

// Checks how paths are shared, folded and resolved, through the exported calls. PathOf and TextOf
// turn a result into text and release it, so a result can be passed straight in; null reads as
// "(none)". Resolve runs an expression through its whole life, from text to path. The registries
// and the reference table belong to the process and outlive a test, which is why registered values
// are removed at the end.
std::u16string PathOf(ZelFSRef* reference) {
    if (!reference)
        return u"(none)";
    std::u16string path(Zel0FSRToUTF16(reference, nullptr, 0), u'\0');
    Zel0FSRToUTF16(reference, path.data(), int32_t(path.size()));
    path.pop_back();
    Zel0FSRRelease(reference);
    return path;
}

std::u16string TextOf(ZelFSExp* expression) {
    if (!expression)
        return u"(none)";
    // The first call only asks for the size, terminator included; the second fills the text, and
    // the terminator is then dropped.
    std::u16string text(Zel0FSExpGetExp(expression, nullptr, 0), u'\0');
    Zel0FSExpGetExp(expression, text.data(), int32_t(text.size()));
    text.pop_back();
    Zel0FSExpRelease(expression);
    return text;
}

// Takes exactly four characters and a terminator, and copies the four as they lie in memory, as
// Resolve in the expressions does.
PathKey Key(const char (&name)[5]) {
    PathKey key;
    memcpy(&key, name, 4);
    return key;
}

std::u16string Resolve(const char16_t* text, const char16_t* base = nullptr) {
    ZelFSExp* expression = Zel0FSExpCreateExp(text);
    // A null base gives a null reference, which resolving and releasing both accept.
    ZelFSRef* baseReference = Zel0FSRCreateAbs(base);
    std::u16string path = PathOf(Zel0FSExpCalculateFSRCreate(expression, baseReference));
    Zel0FSRRelease(baseReference);
    Zel0FSExpRelease(expression);
    return path;
}

TEST(FileReferences, OnePathIsOneRecord) {
    ZelFSRef* first = Zel0FSRCreateAbs(u"/one/path");
    ZelFSRef* second = Zel0FSRCreateWithPath(u"/one/path");
    ZelFSRef* other = Zel0FSRCreateAbs(u"/one/Path");
    EXPECT_EQ(first, second);
    EXPECT_NE(first, other);
    // Two creations make a count of 2, and retaining answers the count before its own. The three
    // releases below then use up all of them.
    EXPECT_EQ(Zel0FSRRetain(first), 2);
    for (int i = 0; i < 3; ++i)
        Zel0FSRRelease(first);
    Zel0FSRRelease(other);
    ZelFSRef* again = Zel0FSRCreateAbs(u"/one/path");
    // An answer of 1 shows a new record: the earlier one left the table with its last release.
    EXPECT_EQ(Zel0FSRRetain(again), 1);
    Zel0FSRRelease(again);
    Zel0FSRRelease(again);

    char16_t small[4] = u"abc";
    ZelFSRef* reference = Zel0FSRCreateAbs(u"/abc");
    // Four units and the terminator need 5, so the buffer of 4 keeps its old text.
    EXPECT_EQ(Zel0FSRToAbs(reference, small, 4), 5);
    EXPECT_EQ(std::u16string(small), u"abc");
    Zel0FSRRelease(reference);
}

TEST(FileReferences, SeveralThreadsShareTheTable) {
    std::vector<std::thread> threads;
    for (int t = 0; t < 4; ++t) {
        threads.emplace_back([] {
            for (int i = 0; i < 5000; ++i) {
                // Only seven paths for four threads, so the same records are constantly made,
                // shared and dropped at the same time.
                const char16_t path[] = {u'/', char16_t(u'a' + i % 7), 0};
                EXPECT_EQ(PathOf(Zel0FSRCreateAbs(path)), path);
            }
        });
    }
    for (auto& thread : threads)
        thread.join();
}

TEST(FileReferences, AreMadeInForkedProcesses) {
    // The new process must be able to take the table's lock, which the fork handlers release
    // there.
    EXPECT_TRUE(WorksInForkedProcesses([] { PathOf(Zel0FSRCreateAbs(u"/one/path")); }));
}

TEST(PathExpressions, Resolve) {
    const PathKey program = Key("PROG");
    Zel0TranPathRegister(&program, u"/opt/program");
    // The leading separator and the "%skipped" segment are both expected to vanish when the value
    // is inserted.
    Zel0FSValRegister("pics", u"/Photos/%skipped/2009");
    // Three dots remove two segments, so they work after "/a/b" but not after "/a". In "$$/a/b"
    // the unit after the dollars belongs to the key, so the key text reaches up to the second
    // separator and only "b" is left.
    const struct {
        const char16_t *text, *base, *path;
    } cases[] = {
        {u"P//a/./b/../c", nullptr, u"/a/c"},
        {u"P//a/..", nullptr, u"/"},
        {u"P//..", nullptr, u"(none)"},
        {u"P//a/.../x", nullptr, u"(none)"},
        {u"P//a/b/.../x", nullptr, u"/x"},
        {u"P//u/.local/..x/a.b/c.", nullptr, u"/u/.local/..x/a.b/c."},
        {u"P//a/", nullptr, u"/a"},
        {u"P//a//x", nullptr, u"/a/x"},
        {u"P//", nullptr, u"/"},
        {u"P//c:/a\\b", nullptr, u"/c:/a\\b"},
        {u"nothing", nullptr, u"(none)"},
        {u"$NONE/x/y", nullptr, u"x/y"},
        {u"$PROG", nullptr, u"/opt/program"},
        {u"$PROGRAM/UI/a.vui", nullptr, u"/opt/program/UI/a.vui"},
        {u"$PROG/../other", nullptr, u"/opt/other"},
        {u"$/x", nullptr, u"(none)"},
        {u"$$K/a/b", u"/base", u"/base/a/b"},
        {u"$$K/a/b", nullptr, u"(none)"},
        {u"$$/a/b", u"/base", u"/base/b"},
        {u"P//x/%pics/y", nullptr, u"/x/Photos/2009/y"},
        {u"P//x/%unknown/y", nullptr, u"/x/y"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(Resolve(c.text, c.base), c.path) << testing::PrintToString(c.text);

    std::u16string deep = u"P/";
    // 129 names and the root make 130 segments, the most that is accepted; one more name is
    // refused.
    for (int i = 0; i < 129; ++i)
        deep += u"/a";
    EXPECT_NE(Resolve(deep.c_str()), u"(none)");
    EXPECT_EQ(Resolve((deep + u"/a").c_str()), u"(none)");
    // The separator in front makes 518 units, one over the limit.
    EXPECT_EQ(Resolve((u"P//" + std::u16string(517, u'a')).c_str()), u"(none)");
    Zel0FSValRemove("pics");
}

TEST(PathExpressions, GrowBySegments) {
    ZelFSRef* layout = Zel0FSRCreateAbs(u"/s/UI/Main.vui");
    ZelFSExp* expression = Zel0FSExpCreateAbs(layout);
    // The dots stay in the text, as the last check shows, and take effect only on resolving.
    EXPECT_TRUE(Zel0FSExpAppendSeg(expression, u".."));
    EXPECT_TRUE(Zel0FSExpAppendSeg(expression, u"b.vui"));
    EXPECT_EQ(PathOf(Zel0FSExpCalculateFSRCreate(expression, nullptr)), u"/s/UI/b.vui");
    EXPECT_EQ(TextOf(expression), u"P//s/UI/Main.vui/../b.vui");

    // Only the first four characters of the key are kept.
    expression = Zel0FSExpCreateTK("PROGRAM");
    // This separator and the one in front of "b" must merge into one.
    EXPECT_TRUE(Zel0FSExpAppendSeg(expression, u"a/"));
    EXPECT_TRUE(Zel0FSExpAppendSeg(expression, u"/b"));
    EXPECT_TRUE(Zel0FSExpAppendVal(expression, "lang"));
    char16_t exact[16] = u"untouched";
    // The text has 15 units, so 15 is one short for the terminator and nothing is written.
    EXPECT_EQ(Zel0FSExpGetExp(expression, exact, 15), 16);
    EXPECT_EQ(std::u16string(exact), u"untouched");
    EXPECT_EQ(TextOf(expression), u"$PROG/a/b/%lang");
    Zel0FSRRelease(layout);
}

TEST(PathExpressions, NameAFileRelativeToAFolder) {
    const PathKey data = Key("DATA"), unknown = Key("LOST"), empty = 0;
    Zel0TranPathRegister(&data, u"/home/u/data");
    ZelFSRef* file = Zel0FSRCreateAbs(u"/home/u/data/a/b.jpg");
    // Begins with the same characters as the data folder without lying below it.
    ZelFSRef* sibling = Zel0FSRCreateAbs(u"/home/u/database");
    ZelFSRef* home = Zel0FSRCreateAbs(u"/home/u");
    ZelFSRef* root = Zel0FSRCreateAbs(u"/");
    EXPECT_EQ(TextOf(Zel0FSExpCreateAbsOnKey(file, &data, nullptr)), u"$DATA/a/b.jpg");
    // The base decides what is cut off, although the key has a folder of its own; the key only
    // appears in the text.
    EXPECT_EQ(TextOf(Zel0FSExpCreateAbsOnKey(file, &data, home)), u"$$DATA/data/a/b.jpg");
    EXPECT_EQ(TextOf(Zel0FSExpCreateAbsOnKey(home, &data, home)), u"$$DATA");
    EXPECT_EQ(TextOf(Zel0FSExpCreateAbsOnKey(home, &data, root)), u"$$DATA/home/u");
    EXPECT_EQ(TextOf(Zel0FSExpCreateAbsOnKey(sibling, &data, nullptr)), u"(none)");
    // A key of zero is refused even with a base.
    EXPECT_EQ(TextOf(Zel0FSExpCreateAbsOnKey(file, &empty, home)), u"(none)");
    EXPECT_EQ(Zel0FSRIsBaseOnKey(file, &data, nullptr), 1);
    EXPECT_EQ(Zel0FSRIsBaseOnKey(sibling, &data, nullptr), 0);
    // No folder is registered for this key, so nothing lies below it.
    EXPECT_EQ(Zel0FSRIsBaseOnKey(file, &unknown, nullptr), 0);
    for (ZelFSRef* reference : {file, sibling, home, root})
        Zel0FSRRelease(reference);
}

TEST(PathExpressions, TellWhetherTheyNeedABase) {
    char16_t key[8];
    int32_t size = 8;
    ZelFSExp* expression = Zel0FSExpCreateExp(u"$$DATA/x");
    EXPECT_TRUE(Zel0FSExpIsRelPath(expression, nullptr, nullptr));
    EXPECT_TRUE(Zel0FSExpIsRelPath(expression, key, &size));
    EXPECT_EQ(size, 4);
    EXPECT_EQ(std::u16string(key), u"DATA");
    // The size is still 4 from the call before, too little for four characters and a terminator.
    // The answer stays true and the size drops to 0.
    EXPECT_TRUE(Zel0FSExpIsRelPath(expression, key, &size));
    EXPECT_EQ(size, 0);
    Zel0FSExpRelease(expression);
    expression = Zel0FSExpCreateExp(u"$DATA/x");
    EXPECT_FALSE(Zel0FSExpIsRelPath(expression, nullptr, nullptr));
    Zel0FSExpRelease(expression);
}

TEST(FileReferences, NamesAndParents) {
    // The root is its own name and has no parent, and neither has a relative name without a
    // separator.
    const struct {
        const char16_t *path, *parent, *name;
    } cases[] = {
        {u"/a/b.jpg", u"/a", u"b.jpg"}, {u"/a/b/", u"/a", u"b"}, {u"/a", u"/", u"a"},
        {u"/", u"(none)", u"/"},        {u"a", u"(none)", u"a"},
    };
    for (const auto& c : cases) {
        char16_t name[32], same[32];
        ZelFSRef* reference = Zel0FSRCreateAbs(c.path);
        EXPECT_EQ(PathOf(Zel0FSRRemoveLastPathComponent(reference, name, 32)), c.parent);
        EXPECT_EQ(Zel0FSRGetLastPathComponent(reference, same, 32), 1);
        EXPECT_EQ(std::u16string(name), c.name);
        EXPECT_EQ(std::u16string(same), c.name);
        // Room for two units leaves one for the name: "b.jpg" is cut to "b", and the call still
        // succeeds.
        EXPECT_EQ(Zel0FSRGetLastPathComponent(reference, same, 2), 1);
        EXPECT_EQ(std::u16string(same), std::u16string(c.name).substr(0, 1));
        Zel0FSRRelease(reference);
    }
    Zel0FSValRegister("year", u"2009");
    // The "%" in the folder's own path must survive, while the one in an appended segment is
    // looked up.
    ZelFSRef* folder = Zel0FSRCreateAbs(u"/p/%odd");
    EXPECT_EQ(PathOf(Zel0FSRAppendPathComponent(folder, u".config")), u"/p/%odd/.config");
    EXPECT_EQ(PathOf(Zel0FSRAppendPathComponent(folder, u"%year")), u"/p/%odd/2009");
    // The dots remove "%odd", and the separator at the end is not kept.
    EXPECT_EQ(PathOf(Zel0FSRAppendPathComponent(folder, u"../x/")), u"/p/x");
    Zel0FSRRelease(folder);
    Zel0FSValRemove("year");
}

TEST(PathValues, CountTheirChanges) {
    const int32_t before = Zel0FSValGetModifyAccount();
    // Copied at once, since the pointer does not outlast the next registration under this name.
    EXPECT_EQ(std::u16string(Zel0FSValRegister("skin", u"/a")), u"/a");
    EXPECT_EQ(std::u16string(Zel0FSValRegister("skin", u"/b")), u"/b");
    EXPECT_EQ(std::u16string(Zel0FSValRegister("skin", nullptr)), u"/b");
    Zel0FSValRemove("skin");
    Zel0FSValRemove("skin");
    EXPECT_EQ(Zel0FSValRegister("skin", nullptr), nullptr);
    EXPECT_EQ(Zel0FSValRegister("a name of 16 uni", u"/a"), nullptr);
    // Two registrations and one removal count. Asking with a null path, removing a missing name
    // and the refused name of 16 characters do not.
    EXPECT_EQ(Zel0FSValGetModifyAccount(), before + 3);
}

} // namespace
