/*
 * Checks the readers of values against short texts, and then against a source that fills the
 * window several times. Read() puts a text into a stream in memory and returns a reader over all
 * of it. Each short case makes its own reader, so a failed one cannot disturb the next.
 */
#include "skin/engine/test_files.h"
#include "skin/engine/test_tree.h"

namespace {

class MarkupReaderTest : public EngineTest {
protected:
    MarkupReaderTest() { TestStream::Register(0); }
    ~MarkupReaderTest() override { TestStream::Unregister(); }

    static MarkupReader Read(const std::string& text) {
        ObjectRef stream = ObjectRef::New(kClassFileStream);
        TestStream::Of(stream)->bytes = text;
        return MarkupReader(FileBytes(stream), 0, text.size());
    }
};

TEST_F(MarkupReaderTest, Values) {
    // With a size of 9, eight letters are the most. Quotation marks keep blanks but do not hide a
    // brace, so the text 'a}b' ends after the a.
    const std::pair<const char*, std::optional<std::string>> texts[] = {
        {"a b}", "ab"},
        {"'a b' c}", "a bc"},
        {"a\\}b}", "a}b"},
        {"a\\qb}", "a\\qb"},
        {"\\\"x\\'\\\\}", "\"x'\\"},
        {"'a}b'}", "a"},
        {"12345678}", "12345678"},
        {"123456789}", std::nullopt},
        {"no end", std::nullopt},
    };
    for (const auto& [source, text] : texts)
        EXPECT_EQ(Read(source).ReadText(9), text) << source;

    // Nine f's stop at the largest number, which is -1 as a signed one. Eleven digits push the
    // brace out of the 12 letters that are looked at.
    const std::pair<const char*, std::optional<int32_t>> integers[] = {
        {"#1f}", 31},
        {"# 1 F }", 31},
        {"#ffffffff}", -1},
        {"#fffffffff}", -1},
        {"#-2}", -2},
        {"#}", 0},
        {"#12345678901}", std::nullopt},
        {"12}", std::nullopt},
        {"#12", std::nullopt},
        {"#1g}", std::nullopt},
    };
    for (const auto& [source, value] : integers)
        EXPECT_EQ(Read(source).ReadInteger(), value) << source;

    EXPECT_EQ(Read("~f03f}").ReadReal(), 1.0);
    EXPECT_EQ(Read("~000000000000f03f}").ReadReal(), 1.0);
    EXPECT_EQ(Read("~}").ReadReal(), 0.0);
    EXPECT_LT(*Read("~3ff}").ReadReal(), -1e300); // the highest bytes are 03 and ff
    EXPECT_FALSE(Read("~000000000000f03f0}").ReadReal());

    const std::optional<RECT> rectangle = Read("top{#2}left{#1}bottom{#4}right{#3}}").ReadRectangle();
    ASSERT_TRUE(rectangle);
    EXPECT_EQ(*rectangle, (RECT{1, 2, 3, 4}));
    EXPECT_FALSE(Read("x{#1}z{#2}}").ReadPoint());
    const std::optional<POINT> point = Read("x{#1}z{#2}y{#3}}").ReadPoint(true);
    ASSERT_TRUE(point);
    EXPECT_EQ(point->y, 3);
}

TEST_F(MarkupReaderTest, RecordsThatAreLongerThanTheWindow) {
    std::string source;
    // A record cooks down to 27 letters, so 300 of them make 8100, nearly eight windows, whose
    // borders fall at different places in the records.
    for (int i = 0; i < 300; i++)
        source += "item{ value {#" + std::to_string(i % 10) + "} text{'a \\} b'} }\n";
    MarkupReader reader = Read(source + "last{}");
    for (int i = 0; i < 300; i++) {
        ASSERT_EQ(reader.ReadShortTag(), Tag("item"));
        if (i % 3 == 0) {
            // The escaped brace in the text must not count here, or Skip() would stop too early.
            ASSERT_TRUE(reader.Skip());
            continue;
        }
        ASSERT_EQ(reader.ReadTag(6), "value");
        ASSERT_EQ(reader.ReadInteger(), i % 10);
        ASSERT_EQ(reader.ReadShortTag(), Tag("text"));
        ASSERT_EQ(reader.ReadText(20), "a } b");
        ASSERT_TRUE(reader.IsAtEnd());
    }
    EXPECT_EQ(reader.ReadShortTag(), Tag("last"));
    EXPECT_TRUE(reader.IsAtEnd());
    EXPECT_FALSE(reader.Skip());
}

} // namespace
