// The binary layout file: texts, fonts and pictures by number, and the markup that refers to them.
#pragma once

#include "skin/compiler/definitions.h"

#include <cstdint>
#include <map>
#include <string>
#include <vector>

// Bytes of a file whose numbers have their high byte first.
class Bytes {
public:
    Bytes& Word16(uint32_t value);
    Bytes& Word32(uint32_t value);
    Bytes& Raw(std::string_view bytes);
    const std::string& Get() const { return bytes_; }

private:
    std::string bytes_;
};

// Records that are the same get the same number.
class RecordTable {
public:
    int Add(const std::string& record);
    bool IsEmpty() const { return records_.empty(); }
    const std::vector<std::string>& Records() const { return records_; }

private:
    std::vector<std::string> records_;
    std::map<std::string, int> numbers_;
};

class VuiFile {
public:
    explicit VuiFile(const Definitions& definitions);

    // The number of a text that the sources define, or of one that is the same in all languages.
    int UseText(const std::string& name, const Place& place);
    int UseLiteral(const std::string& text);

    int UseFont(const Font& font, int alignment);

    RecordTable images, imageSets;

    std::string Write(const std::string& markup);

private:
    int NextNumber();
    void StoreText(int number, const std::string& text);
    std::string TextChunk() const;
    std::string RuleChunk();
    std::string FontChunk() const;
    static std::string PictureChunk(std::string_view tag, const RecordTable& records);

    const Definitions& definitions_;
    std::map<std::string, int> named_, literals_;
    std::map<int, const Text*> translated_;
    std::map<int, std::u16string> texts_;
    std::set<int> taken_;
    int lastNumber_ = 0;
    RecordTable fonts_;
};

// Numbers and texts as the markup has them.
std::string MarkupInteger(int64_t value);
std::string MarkupText(const std::string& text, const Place& place);
