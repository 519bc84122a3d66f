/*
 * Checks finding, comparing, converting and printing against literal results. Conversions are also
 * run back where the way is reversible. The buffers are fixed arrays chosen large enough for these
 * texts, because the calls cannot check the room.
 */
#include "outside/zelsys/zelsys.h"

#include <gtest/gtest.h>

#include <string>

TEST(Strings, FindCompareAndChange) {
    char16_t text[260];
    zelStrCat(zelStrCopy(text, u"a/b"), u"/c.jpg");
    EXPECT_EQ(std::u16string(text), u"a/b/c.jpg");
    EXPECT_EQ(zelStrLen(text), 9u);
    // Nine units and the zero, two bytes each.
    EXPECT_EQ(zelStrSize(text), 20u);
    EXPECT_EQ(zelStrChar(text, u'/'), text + 1);
    EXPECT_EQ(zelStrRChar(text, u'/'), text + 3);
    EXPECT_EQ(zelStrChar(text, u'?'), nullptr);
    EXPECT_EQ(zelStrRChar(text, u'?'), nullptr);
    EXPECT_EQ(zelStrCmp(text, u"a/b/c.jpg"), 0);
    EXPECT_LT(zelStrCmp(u"a", u"ab"), 0);
    // Fails if units are compared as signed 16-bit numbers, where 0xFFFD would be negative.
    EXPECT_GT(zelStrCmp(u"\uFFFD", u"a"), 0);
    EXPECT_EQ(std::u16string(zelStrUppercase(text)), u"A/B/C.JPG");
}

TEST(Strings, EightBitTextIsUtf8AndOldTextsStayReadable) {
    // After valid sequences of two, three and four bytes come a lone Latin-1 letter, two sequences
    // cut short, an overlong zero with an encoded surrogate, and bytes that UTF-8 never uses.
    // Bytes read as Latin-1 return as UTF-8 and so differ from the input, which is why those rows
    // are not converted back.
    struct Case {
        const char* bytes;
        const char16_t* text;
        bool goesBack;
    } cases[] = {
        {"Caf\xC3\xA9 \xE2\x82\xAC \xF0\x9F\x93\xB7", u"Caf\u00E9 \u20AC \U0001F4F7", true},
        {"Caf\xE9", u"Caf\u00E9", false},
        {"\xC3", u"\u00C3", false},
        {"\xF0\x9F\x93", u"\u00F0\u009F\u0093", false},
        {"\xC0\x80\xED\xA0\x80", u"\u00C0\u0080\u00ED\u00A0\u0080", false},
        {"\xFF\xFE", u"\u00FF\u00FE", false},
        {"", u"", true},
    };
    for (const Case& c : cases) {
        char16_t wide[40];
        EXPECT_EQ(std::u16string(zelStrFromCStr(wide, c.bytes)), c.text) << c.bytes;
        char narrow[120];
        if (c.goesBack) {
            EXPECT_STREQ(zelStrToCStr(narrow, wide), c.bytes);
        }
    }
    // The first half of a surrogate pair without its second becomes U+FFFD, three bytes in UTF-8,
    // and the x after it survives.
    const char16_t half[] = {0xD83D, u'x', 0};
    char narrow[16];
    EXPECT_STREQ(zelStrToCStr(narrow, half), "\xEF\xBF\xBDx");
}

TEST(Strings, NumbersBothWays) {
    char16_t text[16];
    // The smallest value is written as a difference because 2147483648 does not fit an int.
    for (int32_t value : {0, -7, 2147483647, -2147483647 - 1})
        EXPECT_EQ(zelStrToNum(zelStrFromNum(text, value, 1)), value);
    EXPECT_EQ(zelStrToNum(u" +12px"), 12);
    EXPECT_EQ(zelStrToNum(u"px"), 0);
    // The value lies beyond 32 bits and comes back as the smallest number.
    EXPECT_EQ(zelStrToNum(u"-99999999999"), -2147483647 - 1);
}

TEST(Strings, Print) {
    char16_t text[200];
    // Here "%5d" fills on the left and "%-4s" on the right, "%.2s" cuts xyz to xy, and 5000000000
    // needs the l because it exceeds an int.
    int length = zelStrPrintF(text, u"%s|%S|%5d|%-4s|%.2s|%02x|%.2f|%c|%%|%ld", u"\u00E9", "\xC3\xA9", -12,
                              u"ab", u"xyz", 10, 1.005e3, u'\u00DF', 5'000'000'000L);
    std::u16string expected = u"\u00E9|\u00E9|  -12|ab  |xy|0a|1005.00|\u00DF|%|5000000000";
    EXPECT_EQ(std::u16string(text), expected);
    EXPECT_EQ(length, static_cast<int>(expected.size()));
    // The text is argument and destination at once, so it must be read in full before it is
    // overwritten.
    zelStrPrintF(text, u"%s+", text);
    EXPECT_EQ(std::u16string(text), expected + u"+");
}
