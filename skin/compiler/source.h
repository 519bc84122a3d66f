// The text that layouts are written in, as statements. README.md says what they mean.
#pragma once

#include <filesystem>
#include <memory>
#include <stdexcept>
#include <string>
#include <vector>

struct Place {
    std::shared_ptr<const std::string> file;
    int line = 0;
};

// Everything that can be wrong with a source.
class SourceError : public std::runtime_error {
public:
    SourceError(const Place& place, const std::string& message)
        : std::runtime_error(*place.file + ":" + std::to_string(place.line) + ": error: " + message) {}
};

struct Word {
    std::string text;
    bool quoted = false;
};

// "name: value value ..."
struct Property {
    std::string name;
    std::vector<Word> values;
    Place place;
};

// One line with what is indented below it. Lines below that begin with a property belong to this one.
struct Statement {
    Place place;
    std::vector<Word> words;
    std::vector<Property> properties;
    std::vector<Statement> children;

    const std::string& Keyword() const { return words.front().text; }
};

std::vector<Statement> ParseSource(const std::string& text, const std::string& fileName);
std::vector<Statement> ReadSource(const std::filesystem::path& file);
