/*
 * Collects languages, texts, colours, fonts, icons, looks, pieces and layouts from parsed
 * statements. Load passes the statements of a source in their order to Take, which picks a branch
 * by keyword; an include runs TakeAll at that very spot. So a colour or a look can build only on
 * what was read before it. Claim guards the names through origins_, and isOwn, handed down with
 * each statement, tells the layout's own ones from included ones. Mistakes end the loading with a
 * SourceError, and what was taken until then stays in the maps.
 */
#include "skin/compiler/definitions.h"

#include <algorithm>
#include <charconv>

namespace {

// Succeeds when the number takes up the whole text: '12px' fails because from_chars stops at the
// 'p', and empty text fails too. Format is the base for integers and nothing for doubles.
template <class Number, class... Format>
bool Read(std::string_view text, Number& value, Format... format) {
    const auto result = std::from_chars(text.data(), text.data() + text.size(), value, format...);
    return result.ec == std::errc() && result.ptr == text.data() + text.size();
}

bool ReadWhole(std::string_view text, int64_t& value) {
    return text.starts_with("0x") ? Read(text.substr(2), value, 16) : Read(text, value, 10);
}

void ExpectWords(const Statement& statement, size_t least, const char* form, size_t most = SIZE_MAX) {
    if (statement.words.size() < least || statement.words.size() > most)
        throw SourceError(statement.place, std::string("expected: ") + form);
}

// What nobody would read is a mistake.
void RefuseRest(const Statement& statement, bool takesProperties, bool takesLines) {
    if (!takesProperties && !statement.properties.empty())
        throw SourceError(statement.properties[0].place,
                          "'" + statement.properties[0].name + ":' can't stand here");
    if (!takesLines && !statement.children.empty())
        throw SourceError(statement.children[0].place,
                          "nothing can stand below '" + statement.Keyword() + "'");
}

void ExpectLanguage(const std::string& language, const Place& place) {
    if (language.size() != 2)
        throw SourceError(place, "languages have two letters, unlike '" + language + "'");
}

} // namespace

bool IsNumber(const Word& word) {
    int64_t value;
    return !word.quoted && ReadWhole(word.text, value);
}

// The range joins those of signed and unsigned 32 bits, -2147483648 to 4294967295. A caller that
// casts to int turns values above 2147483647 negative.
int64_t ReadNumber(const Word& word, const Place& place) {
    int64_t value = 0;
    if (word.quoted || !ReadWhole(word.text, value) || value < INT32_MIN || value > UINT32_MAX)
        throw SourceError(place, "'" + word.text + "' is not a number");
    return value;
}

double ReadReal(const std::string& text, const Place& place) {
    double value = 0;
    if (!Read(text, value))
        throw SourceError(place, "'" + text + "' is not a number");
    return value;
}

void Definitions::Load(const std::filesystem::path& file) {
    // Noted before reading, so that a source which includes itself, directly or through others, is
    // not read again.
    files.insert(file.lexically_normal());
    TakeAll(ReadSource(file), file, true);
}

void Definitions::Load(const std::string& text, const std::filesystem::path& file) {
    TakeAll(ParseSource(text, file.string()), file, true);
}

void Definitions::TakeAll(const std::vector<Statement>& statements, const std::filesystem::path& file,
                          bool isOwn) {
    for (const Statement& statement : statements)
        Take(statement, file, isOwn);
}

void Definitions::Take(const Statement& statement, const std::filesystem::path& file, bool isOwn) {
    const std::string& keyword = statement.Keyword();
    const Place& place = statement.place;
    const bool isLook = keyword == "look" || keyword == "piece";
    RefuseRest(statement, isLook, isLook || keyword == "texts" || keyword == "layout");
    if (keyword == "include") {
        ExpectWords(statement, 2, "include \"path from this file\"", 2);
        // Starts from the including source, not from the working directory: in skin/main,
        // "../base" is base. The normal form lets files recognise a source whose path is written
        // differently.
        const auto included = (file.parent_path() / statement.words[1].text).lexically_normal();
        if (!std::filesystem::is_regular_file(included))
            throw SourceError(place, "there is no file " + included.string());
        // A source is taken once, however many others include it; a second time its names would
        // clash in Claim.
        if (files.insert(included).second)
            TakeAll(ReadSource(included), included, false);
    } else if (keyword == "texts") {
        TakeTexts(statement, isOwn);
    } else if (keyword == "fallback") {
        ExpectWords(statement, 3, "fallback language other-language", 3);
        ExpectLanguage(statement.words[1].text, place);
        ExpectLanguage(statement.words[2].text, place);
        fallbacks[statement.words[1].text] = statement.words[2].text;
    } else if (keyword == "colour") {
        ExpectWords(statement, 3, "colour name #RRGGBB", 3);
        Claim(keyword, statement.words[1].text, place, isOwn);
        // The right side of the assignment runs first: 'colour edge edge' finds an included 'edge'
        // or fails, but not the black entry that colors[...] would create.
        colors[statement.words[1].text] = FindColor(statement.words[2], place);
    } else if (keyword == "font") {
        // Comes before Claim because it checks that there are enough words for words[1] to exist.
        TakeFont(statement);
        Claim(keyword, statement.words[1].text, place, isOwn);
    } else if (keyword == "icon" || keyword == "look" || keyword == "piece") {
        ExpectWords(statement, 2, (keyword + " name ...").c_str());
        Claim(keyword, statement.words[1].text, place, isOwn);
        auto& named = keyword == "icon" ? icons : keyword == "look" ? looks : pieces;
        // An own look overwrites the included one of its name before GoOnFrom searches for a base,
        // so it can't continue the look that it replaces.
        Statement& stored = named[statement.words[1].text] = statement;
        if (keyword == "look" && statement.words.size() > 2)
            GoOnFrom(stored, statement.words[2].text);
    } else if (keyword == "layout") {
        if (statement.children.empty())
            throw SourceError(place, "there is no element below 'layout'");
        if (isOwn)
            layouts.insert(layouts.end(), statement.children.begin(), statement.children.end());
    } else {
        throw SourceError(place, "'" + keyword +
                                     "' is none of include, texts, fallback, colour, font, icon, look, piece "
                                     "and layout");
    }
}

// look name other-look: begins with what the other one says.
void Definitions::GoOnFrom(Statement& look, const std::string& other) const {
    // The new look is in the map already and could find itself. Comparing addresses rules that
    // out, and with it inserting a vector's elements into the same vector.
    const auto found = looks.find(other);
    if (found == looks.end() || &found->second == &look)
        throw SourceError(look.place, "there is no look '" + other + "' before this one");
    const Statement& base = found->second;
    look.properties.insert(look.properties.begin(), base.properties.begin(), base.properties.end());
    look.children.insert(look.children.begin(), base.children.begin(), base.children.end());
}

// A layout's own definition takes the place of one that it includes. Nothing else is defined twice.
void Definitions::Claim(const std::string& kind, const std::string& name, const Place& place, bool isOwn) {
    // A known name may be taken again in one case: an include defined it and now the layout itself
    // does. Own twice, included twice and included after own all fail, so the include must stand
    // above the definition that replaces part of it. The kind belongs to the key: a colour and a
    // font can share a name.
    const auto [known, isNew] = origins_.try_emplace({kind, name}, Origin{place, isOwn});
    Origin& origin = known->second;
    if (!isNew && (origin.isOwn || !isOwn))
        throw SourceError(place, "the " + kind + " '" + name + "' is defined already, in " +
                                     *origin.place.file + ":" + std::to_string(origin.place.line));
    origin = {place, isOwn};
}

size_t Definitions::LanguageIndex(const std::string& language, const Place& place) {
    ExpectLanguage(language, place);
    const auto found = std::ranges::find(languages, language);
    if (found == languages.end())
        languages.push_back(language);
    // Searches again because push_back may have moved what found points into. New languages go to
    // the end, so indices given out earlier stay right.
    return static_cast<size_t>(std::ranges::find(languages, language) - languages.begin());
}

// texts en de
//     1019 ok "OK"
//     cancel "Cancel" "Abbrechen"
void Definitions::TakeTexts(const Statement& statement, bool isOwn) {
    ExpectWords(statement, 2, "texts language language ...");
    // Leads from this block's order to that of languages: with en and de known, 'texts de en'
    // gives 1, 0.
    std::vector<size_t> columns;
    for (size_t i = 1; i < statement.words.size(); i++)
        columns.push_back(LanguageIndex(statement.words[i].text, statement.place));
    for (const Statement& line : statement.children) {
        RefuseRest(line, false, false);
        Text text{line.place, 0, {}, isOwn};
        size_t next = 0;
        // In '1019 ok "OK"' the number is 1019, the name ok, and one text is left. In '1019 "OK"'
        // a quoted word follows the number, so next stays 1 and 1019 serves as the name too.
        if (line.words.size() > 1 && IsNumber(line.words[0]))
            text.number = static_cast<int>(ReadNumber(line.words[next++], line.place));
        // What the program asks for by its number needs no name.
        const Word& name = next && line.words[1].quoted ? line.words[0] : line.words[next++];
        const size_t given = line.words.size() - next;
        if (name.quoted || (given != 1 && given != columns.size()))
            throw SourceError(line.place,
                              "expected: number or name \"text\", with one text or one for each language");
        // Sized by all languages known so far, since columns holds indices into those. Languages
        // that a later block adds lie beyond the end of this vector.
        if (given > 1)
            text.variants.resize(languages.size());
        for (size_t i = 0; i < given; i++) {
            if (!line.words[next + i].quoted)
                throw SourceError(line.place, "texts stand in quotation marks");
            if (given > 1 && line.words[next + i].text.empty())
                throw SourceError(line.place, "the text '" + name.text + "' is missing in '" +
                                                  languages[columns[i]] + "'");
            if (given == 1)
                text.variants = {line.words[next].text};
            else
                text.variants[columns[i]] = line.words[next + i].text;
        }
        // Happens when a block leaves out the first language: after 'texts en de', a line with two
        // texts below 'texts de fr' has none for en.
        if (given > 1 && text.variants[0].empty())
            throw SourceError(line.place,
                              "the text '" + name.text + "' is missing in '" + languages[0] + "'");
        Claim("text", name.text, line.place, isOwn);
        texts[name.text] = text;
    }
}

// font body "Inter" 13 bold
void Definitions::TakeFont(const Statement& statement) {
    ExpectWords(statement, 4, "font name \"Face\" height [bold] [italic]");
    Font font{statement.words[2].text, static_cast<int>(ReadNumber(statement.words[3], statement.place))};
    // Also catches heights above 2147483647, which the cast to int has made negative.
    if (font.height < 1)
        throw SourceError(statement.place, "a font is at least 1 pixel high");
    for (size_t i = 4; i < statement.words.size(); i++) {
        const std::string& word = statement.words[i].text;
        if (word != "bold" && word != "italic")
            throw SourceError(statement.place, "a font is bold or italic, not '" + word + "'");
        (word == "bold" ? font.bold : font.italic) = true;
    }
    fonts[statement.words[1].text] = font;
}

Color Definitions::FindColor(const Word& word, const Place& place) const {
    uint32_t value = 0;
    // '#FF8000' is read as 0xFF8000, and the shifts give red 255, green 128 and blue 0. What isn't
    // hexadecimal, such as '#GG0000', is looked up as a name instead.
    if (word.text.size() == std::string_view("#RRGGBB").size() && word.text[0] == '#' &&
        Read(std::string_view(word.text).substr(1), value, 16))
        return {static_cast<uint8_t>(value >> 16), static_cast<uint8_t>(value >> 8),
                static_cast<uint8_t>(value)};
    const auto found = colors.find(word.text);
    if (found == colors.end())
        throw SourceError(place, "there is no colour '" + word.text + "'");
    return found->second;
}
