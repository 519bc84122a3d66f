/*
 * Checks layout file objects from their bytes to the answers they give: texts by language and
 * encoding, resource rules, scripts, data, blocks, fonts and links between files. Most tests put a
 * file together from chunks in memory, open it under a path and send it messages; the one about
 * links also writes files to disk. Objects opened under the same path share one source, so a test
 * that needs different files must give them different paths. Language, scale and path values
 * outlast a single object, so they are put back after use.
 */
#include "platform/kernel/test_folder.h"
#include "skin/engine/base/settings.h"
#include "skin/engine/test_files.h"
#include "skin/engine/test_tree.h"
#include "skin/surface/images/images.h"

#include <gmock/gmock.h>

#include <cstdlib>

namespace {

class LayoutFileTest : public EngineTest {
protected:
    LayoutFileTest() {
        Zel0InitImage();
        TestStream::Register(0);
    }
    ~LayoutFileTest() override {
        // The language is reset here because tests change it and the next one must not inherit it.
        // The rest is undone in the reverse order of the constructor.
        SetSetting(kSettingLanguage, -1);
        TestStream::Unregister();
        Zel0UninitImage();
    }
};

std::string TextOf(ZelObject string) {
    // The buffer starts as "none", which remains if there is no string to fill it. The rule cases
    // below expect this word for hidden texts.
    char text[100] = "none";
    Send(string, kTextGetA, sizeof(text), text);
    return text;
}

std::string TextOf(ZelObject file, int id) {
    return TextOf(Send(file, kFileGetString, id));
}

const char kReference[] =
    "565549000001000156656c736f72612055492066696c65005441424c000000036c796f740000000074657874000000df72657376"
    "000001196c796f74000000d7636174617b6e616d657b726f6f747d6c796d647b23317d737061637b787b23617d7d626f72647b6c"
    "6566747b23357d746f707b23347d72696768747b23357d626f74746f6d7b23367d7d737562737b656c656d7b6e616d657b617d73"
    "7065637b787b2336347d797b23627d7d706f73697b23307d7d656c656d7b6e616d657b627d77636d647b23337d737065637b787b"
    "23317d797b2331347d7d6d696e667b787b2333327d7d706f73697b23327d7d656c656d7b6e616d657b637d77636d647b23337d73"
    "7065637b787b23327d797b2331347d7d7d7d7d00000014746578740000003a000000010000000200000001000000000000000200"
    "00000c480065006c006c006f00000048006f006c00610000000000001072657376000000e3000000020000000100000000000000"
    "02000000766974656d7b726573747b23317d696472677b69647b23317d7d726573767b73656c747b23327d7669746d7b73656c76"
    "7b23363536657d617272737b706169727b787b23317d797b23317d7d7d7d7669746d7b73656c767b23363537337d617272737b70"
    "6169727b787b23317d797b23327d7d7d7d7d7d6974656d7b73656c747b23327d73656c697b73656c767b23363536657d73756273"
    "7b73656c697b73656c767b23363537337d737562737b73656c697b73656c767b23366437387d7d7d7d7d7d7d";

std::string Reference() {
    std::string bytes;
    // Takes two digits for each byte, so the text needs an even number of them, or the step of two
    // would jump over its end.
    for (const char* digits = kReference; *digits; digits += 2)
        bytes += static_cast<char>(std::strtol(std::string(digits, 2).c_str(), nullptr, 16));
    return bytes;
}

TEST_F(LayoutFileTest, LaysTheReferenceOutAndFollowsTheLanguage) {
    ObjectRef file = OpenBytes(Reference());
    const std::pair<int, const char*> languages[] = {
        {0x656e, "Hello"}, {0x6a61, "Hello"}, {0x6573, "Hola"}, {0x6d78, "Hola"}};
    for (const auto& [language, text] : languages) {
        // One file object serves all rounds, so the text must follow the setting at the time of
        // the request, not at the time of opening.
        SetSetting(kSettingLanguage, language);
        EXPECT_EQ(TextOf(file, 1), text) << std::hex << language;
    }
    EXPECT_EQ(Send(file, kFileGetString, 3), nullptr);

    ZelObject root = Send(file, kFileGetRoot);
    ASSERT_TRUE(root);
    LayOut(root, 300, 60);
    // In a width of 300 the three stand side by side: gaps of 10 lie between them, from 105 to 115
    // and from 172 to 182, and 5 stay free at either end.
    EXPECT_EQ(PlaceOf(Send(root, kNodeFind, 0, "a")), (RECT{5, 23, 105, 34}));
    EXPECT_EQ(PlaceOf(Send(root, kNodeFind, 0, "b")), (RECT{115, 34, 172, 54}));
    EXPECT_EQ(PlaceOf(Send(root, kNodeFind, 0, "c")), (RECT{182, 4, 295, 24}));
}

TEST_F(LayoutFileTest, ReadsTextsInEveryEncoding) {
    // The lengths are given because the literals contain nulls. The number passed to Indexed tells
    // the encoding: 1 for the low byte first, 2 for the high byte first, 0 for single bytes.
    const std::string little("H\0i\0\0\0", 6), big("\0H\0i\0\0", 6);
    EXPECT_EQ(TextOf(OpenBytes(TestFile({Indexed("text", {{5, little}}, Bytes({1}))}), u"/1"), 5), "Hi");
    EXPECT_EQ(TextOf(OpenBytes(TestFile({Indexed("text", {{5, big}}, Bytes({2}))}), u"/2"), 5), "Hi");
    // These texts are given without a closing null, and the last one is asked for, so its end must
    // come from the size of the item.
    EXPECT_EQ(
        TextOf(OpenBytes(TestFile({Indexed("text", {{5, "Hi"}, {6, "no end"}}, Bytes({0}))}), u"/3"), 6),
        "no end");
}

TEST_F(LayoutFileTest, FilesAreSharedAndOutliveTheirObjects) {
    ObjectRef one = OpenBytes(TestFile({Tree("cata{}"), Indexed("text", {{1, "one"}}, Bytes({0}))}));
    // Opened under the same path as the first, so it gets the source that is already open and its
    // own bytes don't matter. The equal string objects below show the sharing.
    ObjectRef two = OpenBytes("damaged");
    EXPECT_EQ(Send(one, kFileGetString, 1), Send(two, kFileGetString, 1));
    ObjectRef root = ObjectRef::Keep(Send(one, kFileGetRoot));
    Send(root, kLoadProperty, Tag("    "), one.Get()); // takes the source
    // With both file objects gone, the source taken by the root must keep the layout open, and the
    // element must still be able to give out a file object for it.
    one.Reset();
    two.Reset();
    ObjectRef again = ObjectRef::Take(Send(root, kElementGetLayoutFile));
    EXPECT_EQ(TextOf(again, 1), "one");
}

TEST_F(LayoutFileTest, RulesMapHideAndPassOnResources) {
    const std::string texts[] = {"one", "two", "three"};
    auto resolve = [&](const std::string& rule, int id) {
        static int number = 0;
        // Every call needs a path of its own, or it would share the source of the first one. The
        // eleven cases use the letters a to k.
        const std::u16string path = u"/rules" + std::u16string(1, static_cast<char16_t>(u'a' + number++));
        return TextOf(
            OpenBytes(TestFile({Indexed("text", {{1, texts[0]}, {2, texts[1]}, {3, texts[2]}}, Bytes({0})),
                                Indexed("resv", {{1, "item{rest{#1}" + rule + "}"}})}),
                      path.c_str()),
            id);
    };
    SetSetting(kSettingLanguage, 0x6465);
    // Numbers in the rules are hexadecimal: #4d is this setting, 77, and #6465 is the language set
    // above.
    SetSetting(77, 2);
    // A pair maps x to y, and a y of 0 hides the text. Ids outside idrg keep their own text, and a
    // rule for another language still counts when it is the sole one. With expt 1 the numbers are
    // added: expc 1 turns id 1 into 2, and seli adds the setting, 1 + 2 = 3, or what its pair
    // makes of the setting, 1 + 1 = 2.
    const std::tuple<const char*, int, const char*> cases[] = {
        {"", 1, "one"},
        {"resv{selt{#2}vitm{selv{#6465}arrs{pair{x{#1}y{#0}}}}}", 1, "none"},
        {"idrg{rang{x{#2}y{#2}}}resv{selt{#2}vitm{selv{#6465}arrs{pair{x{#1}y{#0}}}}}", 1, "one"},
        {"idrg{rang{x{#1}y{#9}}rang{x{#2}y{#1}}}resv{selt{#2}vitm{selv{#6465}arrs{pair{x{#3}y{#0}}}}}", 3,
         "none"},
        {"resv{selt{#2}vitm{selv{#656e}arrs{list{id{#3}idrg{rang{x{#1}y{#2}}}}}}}", 2, "three"},
        {"resv{selt{#2}vitm{selv{#6465}resv{selt{#4d}vitm{selv{#2}arrs{pair{x{#1}y{#2}}}}}}}", 1, "two"},
        {"resv{expr{expt{#1}info{expc{#1}}}}", 1, "two"},
        {"resv{expr{expt{#1}info{seli{selt{#4d}selc{#1}}}}}", 1, "three"},
        {"resv{expr{expt{#1}info{seli{selt{#4d}selc{#1}sele{pair{x{#2}y{#1}}}}}}}", 1, "two"},
        {"resv{expr{expt{#1}info{seli{selt{#4d}selc{#1}}seli{selt{#4d}selc{#1}}}}}", 1, "one"},
        {"resv{expr{expt{#2}info{eaui{#1}}}}", 1, "one"},
    };
    for (const auto& [rule, id, text] : cases)
        EXPECT_EQ(resolve(rule, id), text) << rule;
    SetSetting(77, -1);
}

TEST_F(LayoutFileTest, ScriptsChangeElementsAfterLoading) {
    const TestChunk tree = Tree("cata{subs{elem{name{a}ptid{#7}}elem{name{b}ptid{#8}}}}");
    // Without rules scripts 7 and 8 rename a and b, while 9 finds no element and must not disturb
    // the load.
    const TestChunk scripts =
        Indexed("ptch", {{7, "scrt{name{seven}}"}, {8, "scrt{name{eight}}"}, {9, "scrt{name{nobody}}"}});
    ZelObject found = nullptr;
    ObjectRef all = OpenBytes(TestFile({tree, scripts}), u"/all");
    found = Send(all, kFileGetRoot);
    EXPECT_TRUE(Send(found, kNodeFind, 0, "seven"));
    EXPECT_TRUE(Send(found, kNodeFind, 0, "eight"));

    // With a rule only what it names happens: here 7 becomes 8.
    ObjectRef ruled = OpenBytes(
        TestFile(
            {tree, scripts,
             Indexed("resv", {{1, "item{rest{#3}idrg{id{#7}}resv{vitm{selv{#0}arrs{pair{x{#7}y{#8}}}}}}"}})}),
        u"/ruled");
    found = Send(ruled, kFileGetRoot);
    // Script 8 goes to element 7, so a is now called eight. Element 8 is not named by the rule and
    // stays b.
    EXPECT_TRUE(Send(found, kNodeFind, 0, "eight"));
    EXPECT_TRUE(Send(found, kNodeFind, 0, "b"));
}

TEST_F(LayoutFileTest, GivesDataBlocksAndFonts) {
    std::string face = "Inter";
    face.resize(32);
    // After the id 3 come height -12, width 0, eight bytes of attributes and a face filled up to
    // 32 bytes. That makes 4 + 4 + 8 + 32 = 48, the size given below.
    const std::string font =
        Bytes({3, static_cast<uint32_t>(-12), 0}, std::string("\1\0\0\0\0\0\0\0", 8) + face);
    const std::string lines[] = {std::string("stpr look 3") + '\0', std::string("key some value") + '\0',
                                 std::string("endp") + '\0'};
    std::string blocks = Bytes({20}, "macr") + Bytes({0, 0, 3});
    // Each line is listed by number and length, its closing null included: 12, 15 and 5.
    for (uint32_t i = 0; i < 3; i++)
        blocks += Bytes({i, static_cast<uint32_t>(lines[i].size())});
    ObjectRef file = OpenBytes(TestFile({{"data", Bytes({16}, "data") + Bytes({0, 1, 4, 0, 5}, "bytes")},
                                         {"font", Bytes({20}, "font") + Bytes({0, 48, 1}, font)},
                                         {"macr", blocks + lines[0] + lines[1] + lines[2]}}));

    char buffer[8] = {};
    DataRequest request = {0, 3, buffer};
    // Three of five bytes fit. The zeroed buffer supplies the null that ends the text.
    EXPECT_EQ(Send(file, kFileGetData, 4, &request), 3);
    EXPECT_STREQ(buffer, "byt");
    EXPECT_EQ(Send(file, kFileGetData, 4), 5);
    EXPECT_EQ(Send(file, kFileGetData, 5), 0);

    const double scale = 1.5, none = 1;
    Zel0ConfigEngine(kConfigScale, reinterpret_cast<intptr_t>(&scale));
    // The font is made while the scale is 1.5, so -12 becomes -18, and it keeps that height when
    // the scale is back at 1.
    const FontRecord* record = Send(Send(file, kFileGetFont, 3), kFontGet);
    Zel0ConfigEngine(kConfigScale, reinterpret_cast<intptr_t>(&none));
    ASSERT_TRUE(record);
    EXPECT_EQ(record->height, -18);
    EXPECT_EQ(std::u16string(record->face), u"Inter");
    int32_t ids[4] = {};
    EXPECT_EQ(Send(file, kFileFontCount), 1);
    EXPECT_EQ(Send(file, kFileGetFontIds, 4, ids), 1);
    EXPECT_EQ(ids[0], 3);

    struct Hook : ZelClass<Hook, Tag("hook")> {
        std::vector<PropertyBlock> blocks;
        Word Handle(const Call& call) {
            if (call.message == kHookSetBlocks)
                blocks = *call.B(kHookSetBlocks);
            return 1;
        }
    };
    Hook::Register(0);
    ObjectRef hook = ObjectRef::New(Hook::kId);
    EXPECT_EQ(Send(file, kFileSendBlocks, 0, hook.Get()), 1);
    const std::vector<PropertyBlock>& found = Hook::Of(hook)->blocks;
    ASSERT_EQ(found.size(), 1u);
    EXPECT_EQ(found[0].name, "look");
    EXPECT_EQ(found[0].number, 3);
    EXPECT_THAT(found[0].pairs, testing::ElementsAre(testing::Pair(u"key", u"some value")));
    // The object goes before its class does. The reference found points into it and ends here too.
    hook.Reset();
    Hook::Unregister();
}

// Files on the disk that refer to each other by a path value, which then changes.
TEST_F(LayoutFileTest, LinkedTextsFollowTheirPath) {
    const TestFolder temporary;
    const auto& folder = temporary.Path();
    auto write = [&](const char* name, const std::string& bytes) {
        std::filesystem::create_directories((folder / name).parent_path());
        std::ofstream(folder / name, std::ios::binary) << bytes;
    };
    auto texts = [](const char* text) { return TestFile({Indexed("text", {{1, text}}, Bytes({0}))}); };
    write("old/texts.vui", texts("old"));
    write("new/texts.vui", texts("new"));
    Zel0FSValRegister("texts", u"old");

    std::string path;
    // Writes the path in two-byte units, low byte first, closing null included. Its %texts part
    // stands for the registered value, so the same link leads to old first and to new later.
    for (char16_t unit : u"P/" + folder.u16string() + u"/%texts/texts.vui" + u'\0')
        path += {static_cast<char>(unit), '\0'};
    const TestChunk link = Indexed("path", {{1, path}}, Bytes({1}));
    ObjectRef file = OpenBytes(TestFile({link}));
    const std::string first = TextOf(file, 1);

    Zel0FSValRegister("texts", u"new");
    ObjectRef fresh = ObjectRef::New(kClassLayoutFile);
    LinkedLayout* held = Send(file, kFileGetLinked, 1);
    ASSERT_TRUE(held);
    // This object has no path: reloading and forgetting concern all linked layouts and are handled
    // before a source is needed.
    Send(fresh, kFileReloadLinked);
    ZelObject current = nullptr, previous = nullptr;
    // Between the two messages a link gives both layouts, so that elements can still compare or
    // use the replaced one.
    held->GetPair(&current, &previous);
    EXPECT_TRUE(current && previous && current != previous);
    Send(fresh, kFileForgetReplaced);
    held->GetPair(nullptr, &previous);
    EXPECT_FALSE(previous);
    EXPECT_EQ(TextOf(current, 1), "new");
    // The object opened before the change follows its link as well.
    EXPECT_EQ(TextOf(file, 1), "new");
    held->Release();
    EXPECT_EQ(first, "old");
    Zel0FSValRemove("texts");
}

} // namespace
