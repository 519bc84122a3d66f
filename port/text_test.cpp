// Conversion between UTF-8 and UTF-16, and what it refuses.
#include "port/port.h"

#include <gtest/gtest.h>

#include <string>

namespace {

// Checks the strict text conversions in both directions, then the input they must turn down. The
// valid cases run each pair both ways, from empty text up to surrogate pairs. Results belong to
// the caller, so each one is released after it is compared.
TEST(Text, GoesBothWays) {
    const struct {
        const char* narrow;
        const char16_t* wide;
    } cases[] = {
        {"", u""},
        {"plain", u"plain"},
        {"\xC3\xBC\xE2\x82\xAC", u"\u00FC\u20AC"},
        {"\xF0\x9F\x98\x80.jpg", u"\xD83D\xDE00.jpg"},
        {"\xF4\x8F\xBF\xBF\xED\x9F\xBF", u"\xDBFF\xDFFF\xD7FF"},
    };
    for (const auto& c : cases) {
        char16_t* wide = Zel0UTF16FromUTF8(c.narrow);
        char* narrow = Zel0UTF8FromUTF16(c.wide);
        // A null would break the string constructors below, so the test stops here.
        ASSERT_TRUE(wide && narrow);
        EXPECT_EQ(std::u16string(wide), c.wide);
        EXPECT_EQ(std::string(narrow), c.narrow);
        Zel0UTFRelease(wide);
        Zel0UTFRelease(narrow);
    }
}

TEST(Text, RefusesWhatIsNotValid) {
    // Overlong forms, an encoded surrogate, stray or absent continuation bytes, a five-byte lead
    // and a value above U+10FFFF.
    for (const char* text : {"\xC0\x80", "\xED\xA0\x80", "a\x80", "\xE2\x82", "\xE2\x82z", "\xF4\x90\x80\x80",
                             "\xF8\x88\x80\x80\x80", "\xE0\x9F\xBF", "\xF0\x8F\xBF\xBF"})
        EXPECT_EQ(Zel0UTF16FromUTF8(text), nullptr) << testing::PrintToString(text);
    // Surrogates without their partner: a high one at the end, before a letter or before another
    // high one, and a low one that comes first.
    const char16_t lone[][3] = {{u'a', 0xD800, 0}, {0xD800, u'a', 0}, {0xDC00, u'a', 0}, {0xD800, 0xD800, 0}};
    for (const auto& text : lone)
        EXPECT_EQ(Zel0UTF8FromUTF16(text), nullptr);
    EXPECT_EQ(Zel0UTF16FromUTF8(nullptr), nullptr);
    EXPECT_EQ(Zel0UTF8FromUTF16(nullptr), nullptr);
    Zel0UTFRelease(nullptr);
}

} // namespace
