// What sources define by name for the layouts that include them.
#pragma once

#include "skin/compiler/source.h"

#include <array>
#include <cstdint>
#include <map>
#include <set>

struct Color {
    uint8_t red = 0, green = 0, blue = 0;
    uint8_t alpha = 255;
    bool operator==(const Color&) const = default;
};

struct Font {
    std::string face;
    int height = 0;
    bool bold = false, italic = false;
};

struct Text {
    Place place;
    int number = 0; // 0: the compiler numbers it
    // By language; only one when all have the same. Languages that the source does not name have empty ones.
    std::vector<std::string> variants;
    bool isOwn = false; // of the layout itself, not of a source that it includes
};

// A look, an icon or a piece stays as it was written until a layout uses it.
class Definitions {
public:
    // Reads a source and what it includes.
    void Load(const std::filesystem::path& file);
    // The same with the text at hand.
    void Load(const std::string& text, const std::filesystem::path& file);

    std::vector<std::string> languages; // two letters each; the first one stands in for all others
    std::map<std::string, std::string> fallbacks;
    std::map<std::string, Text> texts;
    std::map<std::string, Color> colors;
    std::map<std::string, Font> fonts;
    std::map<std::string, Statement> icons, looks, pieces;
    // The one element below "layout"; none in sources that only define.
    std::vector<Statement> layouts;
    std::set<std::filesystem::path> files;

    // The colour of this name, or of the form #RRGGBB.
    Color FindColor(const Word& word, const Place& place) const;

private:
    void Take(const Statement& statement, const std::filesystem::path& file, bool isOwn);
    void TakeAll(const std::vector<Statement>& statements, const std::filesystem::path& file, bool isOwn);
    void GoOnFrom(Statement& look, const std::string& other) const;
    void Claim(const std::string& kind, const std::string& name, const Place& place, bool isOwn);
    void TakeTexts(const Statement& statement, bool isOwn);
    void TakeFont(const Statement& statement);
    size_t LanguageIndex(const std::string& language, const Place& place);

    // Where each name was defined, by its kind.
    struct Origin {
        Place place;
        bool isOwn;
    };
    std::map<std::pair<std::string, std::string>, Origin> origins_;
};

// A whole number; decimal, or hexadecimal after 0x.
int64_t ReadNumber(const Word& word, const Place& place);
bool IsNumber(const Word& word);
double ReadReal(const std::string& text, const Place& place);
