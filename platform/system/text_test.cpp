/*
 * Pins down how text is converted, compared and cut; the tests share no state, and the expected
 * sizes are written out as numbers, so that a change in how zeros, surrogate pairs or broken bytes
 * are counted shows at once.
 */
#include "platform/system/text.h"

#include "platform/errors.h"

#include <gtest/gtest.h>

#include <cstring>

TEST(Text, ConvertsBothWaysAndTellsTheSize) {
    const char utf8[] = "a\u00E9\u4E16\U0001F600";
    const char16_t utf16[] = u"a\u00E9\u4E16\U0001F600";
    EXPECT_EQ(ToUtf16(utf8), utf16);
    EXPECT_EQ(ToUtf8(utf16), utf8);

    char16_t wide[16];
    // One unit each for the first three letters, two for the last, which needs a surrogate pair,
    // and one for the zero: 6.
    EXPECT_EQ(MultiByteToWideChar(CP_ACP, 0, utf8, -1, nullptr, 0), 6);
    EXPECT_EQ(MultiByteToWideChar(CP_ACP, 0, utf8, -1, wide, 6), 6);
    EXPECT_STREQ(reinterpret_cast<const char*>(ToUtf8(wide).c_str()), utf8);
    EXPECT_EQ(MultiByteToWideChar(CP_ACP, 0, utf8, -1, wide, 5), 0);
    EXPECT_EQ(GetLastError(), ERROR_INSUFFICIENT_BUFFER);
    char narrow[16];
    EXPECT_EQ(WideCharToMultiByte(CP_ACP, 0, utf16, -1, nullptr, 0, nullptr, nullptr), 11);
    // A given length adds no zero: 1 byte for the first letter and 2 for the second.
    EXPECT_EQ(WideCharToMultiByte(CP_ACP, 0, utf16, 2, narrow, 16, nullptr, nullptr), 3);
    EXPECT_EQ(std::memcmp(narrow, utf8, 3), 0);
}

TEST(Text, InvalidInputIsReplacedOrRefused) {
    // Overlong, an encoded surrogate, cut short, beyond the last character, a stray byte.
    for (const char* bad : {"\xC0\x80", "\xED\xA0\x80", "\xE4\xB8", "\xF4\x90\x80\x80", "\x80"}) {
        // One U+FFFD for each bad byte, not for each bad sequence.
        EXPECT_EQ(ToUtf16(bad), std::u16string(std::strlen(bad), u'\uFFFD')) << bad;
        EXPECT_EQ(MultiByteToWideChar(CP_UTF8, MB_ERR_INVALID_CHARS, bad, -1, nullptr, 0), 0);
    }
    const char16_t half[] = {u'a', 0xD83D, 0};
    EXPECT_EQ(ToUtf8(half), "a\uFFFD");
    EXPECT_EQ(WideCharToMultiByte(CP_UTF8, WC_ERR_INVALID_CHARS, half, -1, nullptr, 0, nullptr, nullptr), 0);
}

TEST(Text, EveryFileNameSurvives) {
    // The third name is U+DC80 itself, encoded in three bytes. It must come back as those three,
    // not as the single byte 0x80.
    for (const char* name : {"/a/b\u00E9.jpg", "/old\xE9.jpg", "/\xED\xB2\x80", "\xFF\xFE"})
        EXPECT_EQ(ToHostPath(FromHostPath(name)).native(), name);
}

TEST(Text, NamesFitOnOneLine) {
    EXPECT_EQ(OnOneLine(FromHostPath("two\r\nlines\u2028\t\x7F\xE9é 山😀")), u"two↵↵lines↵���é 山😀");
}

TEST(Text, ComparesAndCuts) {
    EXPECT_EQ(lstrcmpiW(u"Photo.JPG", u"photo.jpg"), 0);
    EXPECT_LT(lstrcmpiW(u"photo", u"Photos"), 0);
    EXPECT_NE(lstrcmpiW(u"\u00C9", u"\u00E9"), 0);
    EXPECT_LT(lstrcmpW(nullptr, u"a"), 0);

    char16_t buffer[4];
    EXPECT_TRUE(CopyText(buffer, 4, u"abc"));
    // Three units would fit before the zero, but the third is half a pair, so the cut falls after
    // "ab".
    EXPECT_FALSE(CopyText(buffer, 4, u"ab\U0001F600"));
    EXPECT_EQ(std::u16string_view(buffer), u"ab");
}
