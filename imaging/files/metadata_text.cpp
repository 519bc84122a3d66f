// Information items as people read them. What an item means and how its values are written comes from a
// dictionary that the host loads; without one, items are numbers and values plain lists.
#include "imaging/files/metadata.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <string>

namespace {

// Tags of the dictionary.
constexpr uint32_t kTexts = 0, kItemsGroupNumber = 80000, kEnumerations = 90003;
// Tags within the dataset of one item. kFieldEnumeration holds the number of a dataset below
// kEnumerations and matters only for kShowEnumeration.
enum ItemField : uint32_t {
    kFieldDescription = 1,
    kFieldFormat = 3,
    kFieldPrefix = 4,
    kFieldPostfix = 5,
    kFieldEnumeration = 6,
};

// Values of kFieldFormat. With any other number, or none, an item is shown as a plain list.
enum DisplayFormat : uint32_t {
    kShowNumber = 1,
    kShowText = 4,
    kShowEnumeration = 6,
    kShowVersion = 7,
    kShowUserComment = 10,
    kShowRational = 16,
};

constexpr size_t kLongestText = 500;
constexpr size_t kLongestShownText = 511; // of kShowText

struct DatasetRelease {
    void operator()(TagDataset* dataset) const { exDatsetClear(dataset); }
};
// Shared by all the functions below and null until a dictionary is loaded. Datasets found in it
// belong to it, so none may be kept across a load or release.
std::unique_ptr<TagDataset, DatasetRelease> dictionary;

// The buffer is zeroed and its last unit is held back, so the text ends in any case. If nothing is
// written the result is empty, which callers take as no entry.
std::u16string TextIn(TagDataset* dataset, uint32_t tag) {
    char16_t text[1024] = {};
    exTagGetWString(dataset, tag, text, std::size(text) - 1);
    return text;
}

// Finds an item in two steps, because the dictionary itself says where its items are. If the text
// at 80000 in dataset 0 is "90001", item 11501 is dataset 11501 within dataset 90001.
TagDataset* EntryOf(int32_t id) {
    const std::u16string group = TextIn(exTagGetDatset(dictionary.get(), kTexts), kItemsGroupNumber);
    if (group.empty())
        return nullptr;
    return exTagGetDatset(exTagGetDatset(dictionary.get(), zelStrToNum(group.c_str())), id);
}

// Widens char by char, which is enough for the digits and plain letters that Format produces.
std::u16string Widen(const std::string& text) {
    return {text.begin(), text.end()};
}

template <class... Values>
std::u16string Format(const char* format, Values... values) {
    // Enough for the numbers formatted here; the longest are two 32-bit numbers with a slash.
    // snprintf would cut anything longer.
    char text[64];
    std::snprintf(text, sizeof text, format, values...);
    return Widen(text);
}

// ---- Values

// The values of one item, which may be cut short.
struct ItemValues {
    const uint8_t* bytes;
    size_t size;
    uint32_t type;

    template <class Number>
    Number At(size_t index) const {
        Number value{};
        if ((index + 1) * sizeof(Number) <= size)
            std::memcpy(&value, bytes + index * sizeof(Number), sizeof(Number));
        return value;
    }
};

// From 8-bit or 16-bit units up to a zero, in a text that ends with a unit of its own.
template <class Unit>
std::u16string TextOf(const ItemValues& values, size_t from, size_t longest) {
    std::u16string text;
    const size_t units = values.size / sizeof(Unit);
    // The last unit is left out even if it isn't zero. Of the three units a, b and 0 the first two
    // are taken; three letters without a zero also give two.
    for (size_t i = from; i + 1 < units && text.size() < longest; ++i) {
        const Unit unit = values.At<Unit>(i);
        if (unit == 0)
            break;
        text += static_cast<char16_t>(unit);
    }
    return text;
}

template <class Number>
std::u16string Quotient(const ItemValues& values, size_t index) {
    // Value `index` is the pair at 2 * index and the number behind it. The division is done in
    // double, so -1 and 2 give -0.50.
    const auto upper = values.At<Number>(2 * index), lower = values.At<Number>(2 * index + 1);
    return Format("%2.2f", lower == 0 ? 0.0 : static_cast<double>(upper) / lower);
}

std::u16string ValueAt(const ItemValues& values, size_t index) {
    switch (values.type) {
    case kTagByte:
        return Format("%u", values.At<uint8_t>(index));
    case kTagShort:
        return Format("%u", values.At<uint16_t>(index));
    case kTagLong:
        return Format("%u", values.At<uint32_t>(index));
    case kTagRational:
        return Quotient<uint32_t>(values, index);
    // Only signed rationals are left: PlainText deals with undefined bytes and texts before it
    // gets here, and NumberText passes integers only.
    default:
        return Quotient<int32_t>(values, index);
    }
}

// The fallback for items without a usable format. `count` is the number of whole values, so a
// value cut short at the end isn't shown.
std::u16string PlainText(const ItemValues& values, size_t count) {
    if (values.type == kTagUndefined)
        return Format("Data Size(%d)", static_cast<int>(count));
    if (values.type == kTagText)
        return TextOf<char16_t>(values, 0, kLongestText);
    std::u16string text;
    for (size_t i = 0; i < count && text.size() < kLongestText; ++i)
        text += (i ? u"," : u"") + ValueAt(values, i);
    // The last value may have gone past the limit, so the list is cut once more and can end within
    // a number.
    return text.substr(0, kLongestText);
}

std::u16string NumberText(const ItemValues& values) {
    // Read as unsigned for both kinds of rationals and cast back for the signed one; the test for
    // 0 is the same either way.
    const auto lower = values.At<uint32_t>(1);
    switch (values.type) {
    case kTagByte:
    case kTagShort:
    case kTagLong:
        return ValueAt(values, 0);
    case kTagRational:
        // A whole quotient without its remainder: 28 / 5 shows as 5, and a divisor of 0 as 0.
        return Format("%u", lower == 0 ? 0 : values.At<uint32_t>(0) / lower);
    case kTagSignedRational: // in 64 bits, since the smallest number has no opposite
        return Format("%d", lower == 0 ? 0
                                       : static_cast<int32_t>(int64_t{values.At<int32_t>(0)} /
                                                              static_cast<int32_t>(lower)));
    }
    return u"*****Number, Unknown DataType***********";
}

// Uses the item's first value as a tag in the enumeration. An empty result means that there is no
// such enumeration, and the caller then shows a plain list.
std::u16string EnumerationText(const ItemValues& values, int32_t number) {
    TagDataset* enumerations = exTagGetDatset(dictionary.get(), kEnumerations);
    TagDataset* enumeration = number < 0 ? nullptr : exTagGetDatset(enumerations, number);
    if (!enumeration)
        return {};
    uint32_t value;
    if (values.type == kTagByte || values.type == kTagUndefined)
        value = values.At<uint8_t>(0);
    else if (values.type == kTagShort)
        value = values.At<uint16_t>(0);
    else if (values.type == kTagLong)
        value = values.At<uint32_t>(0);
    else
        return u"*********Unknown DataType***********";
    std::u16string text = TextIn(enumeration, value);
    // A value that the enumeration doesn't know gets the text at tag 1 of enumeration 0. If that
    // is missing too, a space keeps the result from being empty, so that the bare number isn't
    // shown instead.
    if (text.empty())
        text = TextIn(exTagGetDatset(enumerations, 0), 1);
    return text.empty() ? u" " : text;
}

// "0230" is 2.3 and "0221" is 2.21.
std::u16string VersionText(const ItemValues& values) {
    if (values.size < 4)
        return u"Data Error";
    std::u16string text;
    for (size_t i = 0; i < 4; ++i) {
        if (i == 2)
            text += u'.';
        // A zero is dropped only in the first and the last place; those beside the point stay, so
        // "0100" becomes 1.0 and "1000" becomes 10.0.
        if (const uint8_t digit = values.bytes[i]; digit != '0' || i == 1 || i == 2)
            text += digit;
    }
    return text;
}

std::u16string CommentText(const ItemValues& values) {
    // Eight bytes name the encoding, and at least one must follow.
    if (values.size < 9)
        return u"Data Error";
    // Four bytes are compared, which includes the zero behind JIS. Texts in this encoding and in
    // Unicode are only named, not decoded.
    if (std::memcmp(values.bytes, "JIS", 4) == 0)
        return u"********These are Jis codepage words*************";
    if (std::memcmp(values.bytes, "UNIC", 4) == 0)
        return u"*********Unicode***********";
    // Any other encoding name is passed over and the rest is taken as 8-bit characters. If nothing
    // remains, the empty result makes the caller show the size instead.
    return TextOf<uint8_t>(values, 8, kLongestText);
}

// Empty when the format has nothing to say of these values.
std::u16string FormattedText(const ItemValues& values, uint32_t format, int32_t enumeration) {
    switch (format) {
    case kShowNumber:
        return NumberText(values);
    case kShowText:
        return TextOf<char16_t>(values, 0, kLongestShownText);
    case kShowEnumeration:
        return EnumerationText(values, enumeration);
    case kShowVersion:
        return VersionText(values);
    case kShowUserComment:
        return CommentText(values);
    case kShowRational:
        // Shown as written, without reducing or dividing: 1 and 250 give 1/250. Types other than
        // the two rationals fall through to the empty text.
        if (values.type == kTagRational)
            return Format("%u/%u", values.At<uint32_t>(0), values.At<uint32_t>(1));
        if (values.type == kTagSignedRational)
            return Format("%d/%d", values.At<int32_t>(0), values.At<int32_t>(1));
    }
    return {};
}

} // namespace

// ---- Exports

int32_t zelLoadExpertLib(const ZelFileSpec* file) {
    TagDataset* loaded = file ? exDatsetImport(file) : nullptr;
    // Only a successful import replaces the dictionary, and reset clears the former one. After a
    // failure the old one stays in use.
    if (loaded)
        dictionary.reset(loaded);
    return loaded != nullptr;
}

int32_t zelReleaseExpertLib() {
    dictionary.reset();
    return 0;
}

int32_t zelGetPicturePropDesc(char16_t* buffer, int32_t length, int32_t id) {
    return AnswerOr(0, [&] {
        std::u16string text = TextIn(EntryOf(id), kFieldDescription);
        // Without a dictionary, or without an entry in it, the id itself serves as the
        // description.
        if (text.empty())
            text = Format("%d", id);
        if (buffer && length > 0) {
            // Cuts the text to leave room for the zero. The answer is the full length all the
            // same, so a caller can see that the buffer was too short: "11001" in 3 units gives
            // "11" and the answer 6.
            const size_t copied = std::min(text.size(), static_cast<size_t>(length) - 1);
            std::copy_n(text.begin(), copied, buffer);
            buffer[copied] = 0;
        }
        return static_cast<int32_t>(text.size()) + 1;
    });
}

int32_t zelGetPicturePropValueDesc(char16_t* buffer, int32_t length, int32_t id, const void* data,
                                   int32_t size) {
    return AnswerOr(0, [&] {
        const ItemClass itemClass = ClassOfItem(id);
        // Ids without a class give 0, which no other item does, since even an empty text needs 2
        // units.
        if (itemClass.number < 0)
            return 0;
        // Takes off the tail. Null data, or a size below that of the tail, counts as an item
        // without values, so a size of -5 does no harm.
        const size_t bytes = data ? std::max(size - kItemTailSize, 0) : 0;
        const ItemValues values{static_cast<const uint8_t*>(data), bytes, itemClass.type};

        TagDataset* entry = EntryOf(id);
        std::u16string text = FormattedText(values, exTagGetULong(entry, kFieldFormat, 0),
                                            static_cast<int32_t>(exTagGetULong(entry, kFieldEnumeration, 0)));
        // Either there is no format or it doesn't suit the type. The division counts whole values:
        // 18 bytes less the tail are 12, which is 3 values of 4 bytes.
        if (text.empty())
            text = PlainText(values, bytes / itemClass.width);
        constexpr size_t kLongestAffix = 32;
        // The space is there even without a postfix. Cutting both affixes keeps the whole text
        // within a known length however long the dictionary's texts are.
        text = TextIn(entry, kFieldPrefix).substr(0, kLongestAffix) + text + u" " +
               TextIn(entry, kFieldPostfix).substr(0, kLongestAffix);
        const auto needed = static_cast<int32_t>(text.size()) + 1;
        // All or nothing: a buffer that is too short stays untouched, and the answer tells the
        // size to come back with.
        if (buffer && length >= needed)
            std::copy_n(text.c_str(), needed, buffer);
        return needed;
    });
}
