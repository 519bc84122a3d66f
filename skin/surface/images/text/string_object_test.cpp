#include "skin/surface/images/text/string_object.h"

#include "skin/surface/images/test_images.h"

namespace {

class Strings : public ImagesTest {
protected:
    static std::u16string Text(ZelObject string) {
        const char16_t* text = TextOf(string);
        return text ? text : u"-";
    }
};

TEST_F(Strings, ShareEqualTexts) {
    ObjectRef first = NewString(u"same");
    ObjectRef second = ObjectRef::New(kClassString);
    Send(second, kTextSetA, 0, "same");
    EXPECT_EQ(TextOf(first), TextOf(second));
    ObjectRef copy = ObjectRef::Take(Zel0CopyObject(first));
    Send(copy, kTextSet, 0, u"other");
    first.Reset();
    EXPECT_EQ(Text(second), u"same");
    EXPECT_EQ(Text(copy), u"other");
}

TEST_F(Strings, AreCutBeforeALetterThatDoesNotFit) {
    ObjectRef text = NewString(u"abcdef");
    char buffer[8] = {};
    EXPECT_EQ(Send(text, kTextGetA, 4, buffer), 3);
    EXPECT_STREQ(buffer, "abc");
    EXPECT_EQ(Send(text, kTextGetA, 4), 6);
    Send(text, kTextSet, 0, u"aé€");
    EXPECT_EQ(Send(text, kTextGetA, 5, buffer), 3);
    EXPECT_STREQ(buffer, "aé");
    buffer[0] = '!';
    EXPECT_EQ(Send(text, kTextGetA, 0, buffer), 0);
    EXPECT_EQ(buffer[0], '!');
    char16_t units[3];
    EXPECT_EQ(Send(text, kTextGet, 3, units), 2);
    EXPECT_EQ(std::u16string(units), u"aé");
}

TEST_F(Strings, PartsAndChanges) {
    ObjectRef text = NewString(u"abcde"), end = NewString(u"de"), two = NewString(u"XY");
    EXPECT_EQ(Send(text, kTextFind, 0, end.Get()), 3);
    EXPECT_EQ(Send(text, kTextFind, 4, end.Get()), -1);
    EXPECT_EQ(Send(text, kTextFind, 5, end.Get()), -1);
    EXPECT_EQ(Text(ObjectRef::Take(Send(text, kTextPart, 1, 3))), u"bcd");
    EXPECT_EQ(Text(ObjectRef::Take(Send(text, kTextPart, 1, 0))), u"bcde");
    EXPECT_FALSE(Send(text, kTextPart, 3, 3));
    EXPECT_EQ(Text(ObjectRef::Take(Send(text, kTextJoin, 0, two.Get()))), u"abcdeXY");
    const POINT range = {1, 3}, beyond = {3, 3};
    EXPECT_FALSE(Send(text, kTextReplace, &beyond, two.Get()));
    EXPECT_TRUE(Send(text, kTextReplace, &range, two.Get()));
    EXPECT_EQ(Text(text), u"aXYe");
    EXPECT_TRUE(Send(text, kTextInsert, 4, two.Get()));
    EXPECT_FALSE(Send(text, kTextInsert, 7, two.Get()));
    EXPECT_EQ(Text(text), u"aXYeXY");
    EXPECT_EQ(Send(text, kTextCompare, 0, two.Get()), 1);
    EXPECT_EQ(Send(text, kTextCompare, 0, ObjectRef::New(kClassString).Get()), -3);
}

TEST_F(Strings, Encodings) {
    const struct {
        int32_t encoding;
        std::string bytes;
    } cases[] = {{kTextAnsi, "é!"},
                 {kTextUtf8, "é!"},
                 {kTextUtf16BigEndian, {"\0\xE9\0!", 4}},
                 {kTextUtf16LittleEndian, {"\xE9\0!\0", 4}}};
    for (const auto& each : cases) {
        ObjectRef text = ObjectRef::New(kClassString);
        std::string bytes = each.bytes;
        EncodedText source = {bytes.data(), static_cast<int32_t>(bytes.size()), each.encoding};
        Send(text, kTextSetEncoded, 0, &source);
        EXPECT_EQ(Text(text), u"é!");
        std::string out(16, '?');
        EncodedText target = {out.data(), 16, each.encoding};
        Send(text, kTextGetEncoded, 0, &target);
        EXPECT_EQ(out.substr(0, each.bytes.size() + 1), each.bytes + '\0');
    }
    ObjectRef text = NewString(u"kept");
    char broken[] = "\xC0\x80";
    EncodedText source = {broken, 2, kTextUtf8};
    Send(text, kTextSetEncoded, 0, &source);
    EXPECT_EQ(Text(text), u"kept");
}

TEST_F(Strings, Fonts) {
    ObjectRef font = ObjectRef::New(kClassFont);
    FontRecord record = {12, 0, {1}, u"A name of more than thirty let"};
    record.face[30] = u'é'; // its second byte has no room in the 8-bit form
    Send(font, kFontSet, 0, &record);
    const FontRecordA* narrow = Send(font, kFontGetA);
    EXPECT_STREQ(narrow->face, "A name of more than thirty let");
    EXPECT_EQ(narrow->attributes[0], 1);
    Send(font, kFontSetA, 0, narrow);
    const FontRecord* wide = Send(font, kFontGet);
    EXPECT_EQ(std::u16string(wide->face), u"A name of more than thirty let");
}

} // namespace
