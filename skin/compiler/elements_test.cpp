/*
 * Compiles short layout sources that stand in the tests and checks what comes out: the whole file
 * byte for byte, the markup cut out of it, the names of its elements, or the start of an error
 * message. Compile is the way in for sources without includes; Markup cuts the element tree out of
 * its result, and Faces in turn reads the picture entries of one element from that. Tests that
 * include other sources load their Definitions themselves, because they need a path of their own.
 * Each test has its own Definitions, so no names carry over from one to the next.
 */
#include "platform/kernel/test_folder.h"
#include "skin/compiler/elements.h"

#include <gmock/gmock.h>

namespace {

using testing::HasSubstr;

// The source comes from the string, not from disk. The name given here is what errors start with,
// so the messages expected in NamesFileAndLineOfErrors depend on it.
std::string Compile(const std::string& source) {
    Definitions definitions;
    definitions.Load(source, "window.layout");
    return CompileLayout(definitions);
}

// Counts braces from the root on and stops behind the one that brings the depth back to 0, which
// leaves out the bytes around the tree. It finds the root by its tag, so the outermost element of
// the source has to be a cata.
std::string Markup(const std::string& source) {
    const std::string file = Compile(source);
    const size_t begin = file.find("cata{");
    size_t end = begin;
    int depth = 0;
    do
        depth += file[end] == '{' ? 1 : file[end] == '}' ? -1 : 0;
    while (file[end++] != '}' || depth);
    return file.substr(begin, end - begin);
}

// Takes two digits for each byte, so the digits have to come in pairs.
std::string FromHex(const std::string& digits) {
    std::string bytes;
    for (size_t i = 0; i < digits.size(); i += 2)
        bytes += static_cast<char>(std::stoi(digits.substr(i, 2), nullptr, 16));
    return bytes;
}

TEST(LayoutCompiler, WritesTheBytesThatTheEngineReads) {
    // Compares the whole file, so a change in the order of its parts, in a length or in the way
    // numbers are written fails here, even where the other tests, which look at parts, still pass.
    EXPECT_EQ(
        Compile(R"(
texts en es
    hello "Hello" "Hola"
fallback es en
fallback mx es
layout
    cata root  flow: right  gap: 10  pad: 5 4 5 6
        elem a  size: 100 11  place: centre
        elem b  size: fill 20  least: 50  place: end
        elem c  size: fill*2 20
)"),
        FromHex("565549000001000156656c736f72612055492066696c65005441424c000000036c796f740000000074657874"
                "000000df72657376000001196c796f74000000d7636174617b6e616d657b726f6f747d6c796d647b23317d73"
                "7061637b787b23617d7d626f72647b6c6566747b23357d746f707b23347d72696768747b23357d626f74746f"
                "6d7b23367d7d737562737b656c656d7b6e616d657b617d737065637b787b2336347d797b23627d7d706f7369"
                "7b23307d7d656c656d7b6e616d657b627d77636d647b23337d737065637b787b23317d797b2331347d7d6d69"
                "6e667b787b2333327d7d706f73697b23327d7d656c656d7b6e616d657b637d77636d647b23337d737065637b"
                "787b23327d797b2331347d7d7d7d7d00000014746578740000003a0000000100000002000000010000000000"
                "0000020000000c480065006c006c006f00000048006f006c0061000000000000107265737600"
                "0000e300000002000000010000000000000002000000766974656d7b726573747b23317d696472677b69647b"
                "23317d7d726573767b73656c747b23327d7669746d7b73656c767b23363536657d617272737b706169727b78"
                "7b23317d797b23317d7d7d7d7669746d7b73656c767b23363537337d617272737b706169727b787b23317d79"
                "7b23327d7d7d7d7d7d6974656d7b73656c747b23327d73656c697b73656c767b23363536657d737562737b73"
                "656c697b73656c767b23363537337d737562737b73656c697b73656c767b23366437387d7d7d7d7d7d7d"));
}

TEST(LayoutCompiler, PutsPiecesIn) {
    // The piece bar builds on row, and row on cata. The gap of 2 where bar is used wins over the 4
    // from row, and flow: right comes through from row. The line .thumb changes the size from 8 8
    // to 6 8 without adding an element, while after is added behind it. The piece's place-inside
    // reaches only children without a place: after gets posi 2, thumb keeps its own 1.
    EXPECT_EQ(Markup(R"(
piece row cata  flow: right  gap: 4
piece bar row  size: fill 12  place-inside: end
    elem thumb  size: 8 8  place: start
layout
    cata
        bar zoom  gap: 2
            .thumb  size: 6 8   // goes on with the piece's own element
            elem after
)"),
              "cata{subs{cata{name{zoom}lymd{#1}spac{x{#2}}wcmd{#3}spec{x{#1}y{#c}}subs{"
              "elem{name{thumb}spec{x{#6}y{#8}}posi{#1}}elem{name{after}posi{#2}}}}}}");
}

// The piece that no layout uses adds nothing, and neither does the element without a name. The
// name zoom has the kind cata, which its piece is made of, not the name of the piece. The pairs
// come sorted by name, as they do from a set.
TEST(LayoutCompiler, KnowsTheNamesAndKindsOfAllElements) {
    Definitions definitions;
    definitions.Load(R"(
piece unused cata
    elem ghost
piece bar cata
    elem thumb
layout
    cata root
        bar zoom
            elem after
        elem
)",
                     "window.layout");
    EXPECT_THAT(NamedElementsOf(definitions),
                testing::ElementsAre(testing::Pair("after", "elem"), testing::Pair("root", "cata"),
                                     testing::Pair("thumb", "elem"), testing::Pair("zoom", "cata")));
}

// The names of the pictures that an element gets, in order, and how many of them differ.
std::pair<std::string, size_t> Faces(const std::string& element) {
    const std::string markup = Markup(R"(
colour text #FFFFFF
colour off #808080
font body "Inter" 13
icon dot  dot 12,12 5
icon ring  ring 12,12 5
look toggle  corners: 4
    hover          fill: off
    checked        fill: text
    checked hover  outline: off
    disabled       ink: off
look still  fill: off
layout
    cata
        )" + element);
    // Goes past the element's own tag to the first entry inside it. The loop then takes a tag of
    // four letters and the number behind it, up to the brace that closes the element. That works
    // only while the entries hold plain numbers and no braces of their own.
    const size_t begin = markup.find('{', markup.find("subs{") + 5) + 1;
    std::string tags;
    std::set<std::string> sets;
    for (size_t at = begin; markup[at] != '}'; at = markup.find('}', at) + 1) {
        tags += markup.substr(at, 4) + " ";
        // Entries with the same number count once, so the size tells how many pictures really
        // differ.
        sets.insert(markup.substr(at + 4, markup.find('}', at) - at - 4));
    }
    return {tags, sets.size()};
}

TEST(LayoutCompiler, GivesControlsAPictureForEveryStateThatTheirLookTells) {
    using testing::Pair;
    EXPECT_THAT(Faces("butn look: toggle"), Pair("norm roll disa ", 2)); // nothing shows in the disabled one
    // With an icon there is something for the ink to colour, so the disabled picture now differs
    // from the normal one.
    EXPECT_THAT(Faces("butn look: toggle  icon: dot"), Pair("norm roll disa ", 3));
    // The four are: nothing at all (unor, ugrd), the hover fill (urol), the checked fill (cnor,
    // cgrd), and crol, which has an outline as well. The look has no line for pressed, so no
    // pressed picture is written.
    EXPECT_THAT(Faces("chck look: toggle"), Pair("unor urol ugrd cnor crol cgrd ", 4));
    // The look has no states, but icon-checked alone calls for all the checked pictures. They
    // share one number with the ring; unor has the dot.
    EXPECT_THAT(Faces("chck icon: dot  icon-checked: ring  look: still"),
                Pair("unor cnor crol cpsh cgrd cnrf crlf ", 2));
    EXPECT_THAT(Faces("cata look: still  text: \"x\""), Pair("norm ", 1));
    // Here the text goes into titl as a number of its own and not into the picture. Both numbers
    // happen to be the same, so the set holds one.
    EXPECT_THAT(Faces("mece text: \"x\"  icon: dot"), Pair("titl norm ", 1));
}

TEST(LayoutCompiler, KeepsWhatIncludedSourcesOfferOnlyWhereItIsUsed) {
    const TestFolder temporary;
    const auto& folder = temporary.Path();
    std::filesystem::create_directories(folder / "shared");
    Definitions definitions;
    {
        // The file has to be closed before Load reads it, as fputs may keep the text in its buffer
        // until then.
        FILE* file = fopen((folder / "shared/texts.skin").c_str(), "w");
        fputs("texts de en\n    1019 ok \"Gut\" \"OK\"\n    1020 no \"Nein\" \"No\"\n", file);
        fclose(file);
    }
    definitions.Load("include \"shared/texts.skin\"\ntexts en de\n    own \"Own\"\nlayout\n    cata tip: no",
                     folder / "window.layout");
    const std::string file = CompileLayout(definitions);
    // 1020 in hexadecimal: the number that the included source gives to the text is kept.
    EXPECT_THAT(file, HasSubstr("tips{#3fc}"));
    // Texts have two bytes for each character and end with a zero. The length is given because the
    // literal holds zeros; the last of the 8 bytes is the literal's own end. The text own is
    // written although nothing uses it, since it stands in the layout's own source, unlike ok
    // below.
    EXPECT_THAT(file, HasSubstr(std::string("O\0w\0n\0\0", 8)));
    EXPECT_THAT(file, HasSubstr(std::string("N\0e\0i\0n\0\0", 10)));
    EXPECT_THAT(file, Not(HasSubstr(std::string("G\0u\0t\0", 6))));
}

TEST(LayoutCompiler, TakesTheFirstLanguageWhereOneIsNotNamed) {
    const std::string file =
        Compile("texts en de\n  a \"A\" \"B\"\ntexts en fr\n  c \"C\" \"D\"\nlayout\n  cata");
    // Only French has another text for the second one.
    EXPECT_THAT(file, HasSubstr("vitm{selv{#6465}arrs{pair{x{#1}y{#3}}}}"));
    // The texts of the first language take 1 and 2, so "B" is 3 and "D" is 4. Each other language
    // lists only the texts that it has itself: German replaces 1 and French replaces 2.
    EXPECT_THAT(file, HasSubstr("vitm{selv{#6672}arrs{pair{x{#2}y{#4}}}}"));
}

// Pieces are only looked at where a layout uses them.
TEST(LayoutCompiler, TheProgramsOwnPiecesAreInOrder) {
    Definitions definitions;
    // The path is relative, so the test has to run in the folder that holds resources.
    definitions.Load("include \"resources/skin/pieces.skin\"\nlayout\n    cata", "all.layout");
    Statement& root = definitions.layouts[0];
    for (const auto& [name, piece] : definitions.pieces)
        root.children.push_back({piece.place, {{name}}, {}, {}});
    // A look is checked only when an element uses it, so each one gets a butn, which has pictures
    // to write. The place of the look goes along, so that an error points to its definition.
    for (const auto& [name, look] : definitions.looks)
        root.children.push_back({look.place, {{"butn"}}, {{"look", {{name}}, look.place}}, {}});
    EXPECT_NO_THROW(CompileLayout(definitions));
}

TEST(LayoutCompiler, NamesFileAndLineOfErrors) {
    const std::pair<const char*, const char*> cases[] = {
        {"layout\n  cata\n    buton x", "window.layout:3: error: 'buton' is neither"},
        {"layout\n  cata sise: 3", "window.layout:2: error: there is no property 'sise'"},
        {"layout\n  cata\n    pamt\n      @trgi ctrl: x",
         "window.layout:4: error: there is no property '@trgi'"},
        {"layout\n  cata tip: lost", "window.layout:2: error: there is no text 'lost'"},
        {"layout\n  cata\n      size: 3", "window.layout:3: error: expected: size: width height"},
        {"piece a cata\n  a\nlayout\n  a", "window.layout:1: error: 'cata' holds itself"},
        {"texts en de\n  x \"open", "window.layout:2: error: the text has no closing"},
        {"texts en de\n  x \"a\" \"b\" \"c\"", "window.layout:2: error: expected: number or name"},
        {"layout\n  elem", "window.layout:2: error: the outermost element must be"},
        {"include \"lost.skin\"", "window.layout:1: error: there is no file lost.skin"},
        {"texts en de\n  x \"a\" \"\"", "window.layout:2: error: the text 'x' is missing in 'de'"},
        {"texts en\n  x \"a\"\n  x \"b\"",
         "window.layout:3: error: the text 'x' is defined already, in window.layout:2"},
        {"texts en\n  x: \"a\"", "window.layout:2: error: 'x:' can't stand here"},
        {"look a\nlook a", "window.layout:2: error: the look 'a' is defined already, in window.layout:1"},
        {"layout\n  cata look: a", "window.layout:2: error: there is no look 'a'"},
        {"look a\n  hovr fill: #000000\nlayout\n  cata look: a",
         "window.layout:2: error: there is no state 'hovr'"},
        {"look a\n  hover fil: #000000\nlayout\n  cata look: a",
         "window.layout:2: error: looks have no 'fil'"},
        {"look a fill: #000000  ink #FFFFFF\nlayout\n  cata look: a",
         "window.layout:1: error: 'ink' can't stand behind a colour"},
        {"look a\nlayout\n  cata look: a  visible no",
         "window.layout:3: error: 'visible' is too much for 'look'"},
        {"look a corners: 99999  fill: #000000\nlayout\n  cata look: a",
         "window.layout:1: error: '99999' is not from 0 to 2000"},
        {"look a\nlayout\n  cata entries: a", "window.layout:3: error: there is no font 'body'"},
        {"layout\n  cata size: 1 1  size: 2 2", "window.layout:2: error: 'size' stands here twice"},
        {"layout\n  cata // not more;\n    lost", "window.layout:3: error: 'lost' is neither"},
    };
    // Only the start of a message is compared. A source that compiles without an error is a
    // failure too, and an exception of another type leaves the loop and fails the test.
    for (const auto& [source, message] : cases) {
        try {
            Compile(source);
            ADD_FAILURE() << source;
        } catch (const SourceError& error) {
            EXPECT_THAT(error.what(), testing::StartsWith(message));
        }
    }
}

} // namespace
