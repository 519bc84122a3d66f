#include "skin/compiler/vui_file.h"

#include <QString>
#include <algorithm>
#include <cstdio>

namespace {

constexpr uint32_t kVersion = 0x10001;
constexpr size_t kLongestMarkupText = 259;
constexpr size_t kLongestFace = 31;
constexpr int kLanguageKey = 2;
constexpr int kTextRule = 1;

std::string Record(std::string_view tag, const std::string& body) {
    return std::string(tag) + "{" + body + "}";
}

std::string NumberRecord(std::string_view tag, int64_t value) {
    return Record(tag, MarkupInteger(value));
}

int LanguageNumber(const std::string& language) {
    return language[0] << 8 | language[1];
}

std::u16string Utf16(const std::string& text) {
    return QString::fromStdString(text).toStdU16String();
}

std::string Utf16Bytes(const std::u16string& text) {
    std::string bytes;
    for (char16_t unit : text) {
        bytes += static_cast<char>(unit & 0xFF);
        bytes += static_cast<char>(unit >> 8);
    }
    return bytes;
}

using Items = std::vector<std::pair<uint32_t, std::string>>; // with their numbers

// Items one after the other, behind an index of where each begins. Texts say in the head how they are
// written.
std::string IndexedChunk(std::string_view tag, const Items& items, const std::string& encoding = {}) {
    if (items.empty())
        return {};
    Bytes index;
    std::string data;
    for (const auto& [number, item] : items) {
        index.Word32(number).Word32(static_cast<uint32_t>(data.size()));
        data += item;
    }
    const size_t head = 16 + encoding.size();
    return Bytes()
        .Word32(static_cast<uint32_t>(head))
        .Raw(tag)
        .Word32(static_cast<uint32_t>(head + index.Get().size() + data.size()))
        .Raw(encoding)
        .Word32(static_cast<uint32_t>(items.size()))
        .Raw(index.Get())
        .Raw(data)
        .Get();
}

} // namespace

Bytes& Bytes::Word16(uint32_t value) {
    bytes_ += static_cast<char>(value >> 8);
    bytes_ += static_cast<char>(value);
    return *this;
}

Bytes& Bytes::Word32(uint32_t value) {
    return Word16(value >> 16).Word16(value & 0xFFFF);
}

Bytes& Bytes::Raw(std::string_view bytes) {
    bytes_ += bytes;
    return *this;
}

int RecordTable::Add(const std::string& record) {
    const auto [found, isNew] = numbers_.emplace(record, static_cast<int>(records_.size()) + 1);
    if (isNew)
        records_.push_back(record);
    return found->second;
}

std::string MarkupInteger(int64_t value) {
    char text[16];
    std::snprintf(text, sizeof(text), "#%x", static_cast<uint32_t>(value));
    return text;
}

std::string MarkupText(const std::string& text, const Place& place) {
    if (text.find('{') != std::string::npos)
        throw SourceError(place, "'{' can't stand in a name");
    std::string cooked;
    bool isPlain = true;
    for (char letter : text) {
        if (std::string_view("\\'\"}").find(letter) != std::string_view::npos)
            cooked += '\\';
        cooked += letter;
        isPlain &= static_cast<unsigned char>(letter) > ' ';
    }
    if (cooked.size() > kLongestMarkupText)
        throw SourceError(place, "the name is too long");
    return isPlain ? cooked : '"' + cooked + '"';
}

VuiFile::VuiFile(const Definitions& definitions) : definitions_(definitions) {
    for (const auto& [name, text] : definitions.texts)
        if (text.number)
            taken_.insert(text.number);
}

int VuiFile::NextNumber() {
    while (taken_.contains(++lastNumber_)) {
    }
    return lastNumber_;
}

void VuiFile::StoreText(int number, const std::string& text) {
    texts_[number] = Utf16(text);
}

int VuiFile::UseText(const std::string& name, const Place& place) {
    const auto found = definitions_.texts.find(name);
    if (found == definitions_.texts.end())
        throw SourceError(place, "there is no text '" + name + "'");
    const auto [used, isNew] = named_.emplace(name, 0);
    if (isNew) {
        const Text& text = found->second;
        used->second = text.number ? text.number : NextNumber();
        if (texts_.contains(used->second))
            throw SourceError(text.place, "another text has the number " + std::to_string(used->second));
        StoreText(used->second, text.variants.front());
        if (text.variants.size() > 1)
            translated_[used->second] = &text;
    }
    return used->second;
}

int VuiFile::UseLiteral(const std::string& text) {
    const auto [used, isNew] = literals_.emplace(text, 0);
    if (isNew) {
        used->second = NextNumber();
        StoreText(used->second, text);
    }
    return used->second;
}

int VuiFile::UseFont(const Font& font, int alignment) {
    std::u16string face = Utf16(font.face).substr(0, kLongestFace);
    face.resize(kLongestFace + 1);
    const char attributes[8] = {font.bold, font.italic, 0, 0, static_cast<char>(alignment), 1, 0, 0};
    return fonts_.Add(Bytes()
                          .Word32(static_cast<uint32_t>(font.height))
                          .Word32(0)
                          .Raw({attributes, sizeof(attributes)})
                          .Raw(Utf16Bytes(face))
                          .Get());
}

// The translations lie behind all other texts, and a rule sends each language to its own.
std::string VuiFile::RuleChunk() {
    if (translated_.empty())
        return {};
    std::string ids;
    std::vector<std::string> pairs(definitions_.languages.size());
    int next = std::max(texts_.rbegin()->first, taken_.empty() ? 0 : *taken_.rbegin());
    auto addIds = [&](int first, int count) {
        ids += count == 1 ? NumberRecord("id", first)
                          : Record("rang", NumberRecord("x", first) + NumberRecord("y", count));
    };
    int first = 0, count = 0;
    for (const auto& [number, text] : translated_) {
        if (count && number != first + count) {
            addIds(first, count);
            count = 0;
        }
        first = count++ ? first : number;
        for (size_t language = 0; language < text->variants.size(); language++) {
            if (text->variants[language].empty())
                continue; // another language stands in
            int variant = number;
            if (language > 0 && text->variants[language] != text->variants[0])
                StoreText(variant = ++next, text->variants[language]);
            pairs[language] += Record("pair", NumberRecord("x", number) + NumberRecord("y", variant));
        }
    }
    addIds(first, count);

    std::string variants;
    for (size_t language = 0; language < pairs.size(); language++)
        variants += Record("vitm", NumberRecord("selv", LanguageNumber(definitions_.languages[language])) +
                                       Record("arrs", pairs[language]));
    Items records;
    records.emplace_back(1,
                         Record("item", NumberRecord("rest", kTextRule) + Record("idrg", ids) +
                                            Record("resv", NumberRecord("selt", kLanguageKey) + variants)));

    if (!definitions_.fallbacks.empty()) {
        // Languages that fall back to this one, with theirs inside them.
        auto tree = [&](auto& self, const std::string& language, int depth) -> std::string {
            std::string below;
            for (const auto& [from, to] : definitions_.fallbacks)
                if (to == language && depth < 16)
                    below += self(self, from, depth + 1);
            if (depth == 0)
                for (const std::string& other : definitions_.languages)
                    if (other != language && !definitions_.fallbacks.contains(other))
                        below += self(self, other, depth + 1);
            return Record("seli", NumberRecord("selv", LanguageNumber(language)) +
                                      (below.empty() ? "" : Record("subs", below)));
        };
        records.emplace_back(2, Record("item", NumberRecord("selt", kLanguageKey) +
                                                   tree(tree, definitions_.languages.front(), 0)));
    }

    return IndexedChunk("resv", records);
}

std::string VuiFile::TextChunk() const {
    Items items;
    for (const auto& [number, text] : texts_)
        items.emplace_back(static_cast<uint32_t>(number), Utf16Bytes(text + u'\0'));
    constexpr uint32_t kLowByteFirst = 1;
    return IndexedChunk("text", items, Bytes().Word32(kLowByteFirst).Get());
}

std::string VuiFile::FontChunk() const {
    if (fonts_.IsEmpty())
        return {};
    Bytes entries;
    uint32_t number = 0;
    for (const std::string& record : fonts_.Records())
        entries.Word32(++number).Raw(record);
    constexpr uint32_t kHead = 20;
    return Bytes()
        .Word32(kHead)
        .Raw("font")
        .Word32(static_cast<uint32_t>(kHead + entries.Get().size()))
        .Word32(static_cast<uint32_t>(fonts_.Records().front().size()))
        .Word32(number)
        .Raw(entries.Get())
        .Get();
}

std::string VuiFile::PictureChunk(std::string_view tag, const RecordTable& records) {
    Items items;
    for (const std::string& record : records.Records())
        items.emplace_back(static_cast<uint32_t>(items.size()) + 1, record);
    return IndexedChunk(tag, items);
}

std::string VuiFile::Write(const std::string& markup) {
    for (const auto& [name, text] : definitions_.texts)
        if (text.isOwn)
            UseText(name, text.place);
    const std::string rules = RuleChunk(); // before the texts, which it adds to
    std::vector<std::pair<std::string_view, std::string>> chunks;
    if (!markup.empty())
        chunks.emplace_back(
            "lyot", Bytes().Raw("lyot").Word32(static_cast<uint32_t>(markup.size())).Raw(markup).Get());
    chunks.emplace_back("text", TextChunk());
    chunks.emplace_back("font", FontChunk());
    chunks.emplace_back("lset", PictureChunk("lset", imageSets));
    chunks.emplace_back("lyr ", PictureChunk("lyr ", images));
    chunks.emplace_back("resv", rules);
    std::erase_if(chunks, [](const auto& chunk) { return chunk.second.empty(); });

    Bytes file;
    file.Raw({"VUI\0", 4}).Word32(kVersion).Raw({"Velsora UI file\0", 16});
    file.Raw("TABL").Word32(static_cast<uint32_t>(chunks.size()));
    uint32_t offset = 0;
    for (const auto& [tag, chunk] : chunks) {
        file.Raw(tag).Word32(offset);
        offset += static_cast<uint32_t>(chunk.size());
    }
    for (const auto& chunk : chunks)
        file.Raw(chunk.second);
    return file.Get();
}
