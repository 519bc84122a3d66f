/*
 * Checks reading, writing and locking of settings files on real files in a temporary folder. Get
 * is the common way to read. The same text is read in both encodings, a series of writes is
 * compared with the exact bytes left in the file, and several processes write to one file at once.
 */
#include "platform/kernel/settings.h"

#include "platform/errors.h"
#include "platform/kernel/test_folder.h"

#include <gtest/gtest.h>

#include <sys/wait.h>

namespace {

std::string Get(const std::u16string& path, const char16_t* section, const char16_t* key, DWORD size = 200) {
    // size may be at most the 200 units of this buffer. The text is built from the answered
    // length, so the zeros inside a list are kept.
    char16_t value[200] = {};
    const DWORD length = GetPrivateProfileStringW(section, key, u"standard", value, size, path.c_str());
    return ToUtf8(std::u16string(value, length));
}

} // namespace

TEST(Settings, AreReadFromBothEncodings) {
    // Mixes line ends, blanks and cases. The commented [User] must not open a section, and the
    // Name in [Other] must not be taken for the user's.
    const std::u16string text =
        u"; [User]\r\n[Other]\r\nName=no\r\n [ user ] \r\n Name =  \u00E9 b \r\nquoted=\" c \"\n"
        u";name=comment\nHex=0x1F rest\nminus=-12\n[last]\nname=x";
    TestFolder folder;
    folder.Write("8", ToUtf8(text));
    std::string wide = "\xFF\xFE";
    for (const char16_t unit : text)
        wide.append({static_cast<char>(unit), static_cast<char>(unit >> 8)});
    folder.Write("16", wide);
    for (const char* name : {"8", "16"}) {
        const std::u16string path = folder / name;
        EXPECT_EQ(Get(path, u"USER", u"NAME"), "\u00E9 b");
        EXPECT_EQ(Get(path, u"user", u"quoted"), " c ");
        EXPECT_EQ(Get(path, u"user", u"missing"), "standard");
        // Three units hold two letters and the final zero.
        EXPECT_EQ(Get(path, u"user", u"quoted", 3), " c");
        EXPECT_EQ(Get(path, u"user", nullptr), std::string("Name\0quoted\0Hex\0minus\0", 22));
        EXPECT_EQ(Get(path, nullptr, nullptr), std::string("Other\0user\0last\0", 16));
        // Only the first name fits whole; the start of the second is dropped.
        EXPECT_EQ(Get(path, nullptr, nullptr, 8), std::string("Other\0", 6));
        EXPECT_EQ(GetPrivateProfileIntW(u"user", u"hex", 5, path.c_str()), 31u);
        EXPECT_EQ(GetPrivateProfileIntW(u"user", u"minus", 5, path.c_str()), static_cast<UINT>(-12));
        EXPECT_EQ(GetPrivateProfileIntW(u"user", u"none", 5, path.c_str()), 5u);
    }
    EXPECT_EQ(Get(folder / "none", u"a", u"b"), "standard");
}

TEST(Settings, WritingChangesOneLine) {
    TestFolder folder;
    folder.Write("s", "; mine\n[a]\nx=1\ny=2\n\n[b]\nx=3\n");
    const std::u16string path = folder / "s";
    const auto write = [&](const char16_t* section, const char16_t* key, const char16_t* value) {
        return WritePrivateProfileStringW(section, key, value, path.c_str());
    };
    EXPECT_TRUE(write(u"A", u"X", u" 9 "));
    EXPECT_TRUE(write(u"a", u"z", u"\u4E16"));
    EXPECT_TRUE(write(u"new", u"k", u"v"));
    EXPECT_TRUE(write(u"a", u"y", nullptr));
    EXPECT_TRUE(write(u"b", nullptr, nullptr));
    // Without its zero bytes UTF-16 text in ASCII reads as plain text; U+4E16 has none and stays
    // as 16 4E.
    std::string narrow;
    for (const char byte : folder.Read("s"))
        if (byte)
            narrow += byte;
    // X has replaced x, with quotes for its blanks; z stands before the blank line, not behind it;
    // y and all of [b] are gone.
    EXPECT_EQ(narrow, "\xFF\xFE; mine\n[a]\nX=\" 9 \"\nz=\x16\x4E\n\n[new]\nk=v\n");
    EXPECT_EQ(Get(path, u"a", u"x"), " 9 ");

    const std::string before = folder.Read("s");
    // Each of these would change the meaning of other lines or could not be found again.
    for (const auto& [section, key, value] : {std::tuple{u"a", u"x", u"1\n[b]"},
                                              {u"a]", u"x", u"1"},
                                              {u"a", u"x=", u"1"},
                                              {u"a", u"[x", u"1"},
                                              {u"", u"x", u"1"}})
        EXPECT_FALSE(write(section, key, value));
    EXPECT_EQ(folder.Read("s"), before);
}

TEST(Settings, ProcessesWaitForEachOther) {
    TestFolder folder;
    const std::u16string path = folder / "s";
    for (int process = 0; process < 4; process++)
        if (fork() == 0) {
            // The keys of the four processes differ (0 to 24, 100 to 124 and so on), so every
            // write adds a line.
            for (int i = 0; i < 25; i++)
                WritePrivateProfileStringW(u"a", ToUtf16(std::to_string(process * 100 + i)).c_str(), u"1",
                                           path.c_str());
            // Ends the child without the exit handlers it has inherited from the test program.
            _exit(0);
        }
    while (wait(nullptr) > 0) {
    }
    char16_t keys[2000];
    const DWORD length = GetPrivateProfileStringW(u"a", nullptr, nullptr, keys, 2000, path.c_str());
    // Each key ends in one zero, and the last zero of the list is not in length. A change lost
    // between two processes would make it fewer than 100.
    EXPECT_EQ(std::count(keys, keys + length, u'\0'), 100);
}
