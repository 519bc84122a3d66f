/*
 * Finds property values in XMP text by plain string search and overwrites them in place, so the
 * rest of the markup keeps its bytes. ChangeXmp does all the writing: PrefixOf tells which prefix
 * is bound to a name space, ValueBehind marks the range of a value, and a callback decides on the
 * new text. TurnRegions and both forms of DescribePicture go through it, and so leave a text alone
 * that does not declare their name spaces. In TurnRegions the exchange has to come before the
 * mirroring, because the mirror flags refer to the axes after the exchange.
 */
#include "codec/metadata/xmp_text.h"

#include <charconv>
#include <iterator>
#include <utility>

namespace {

constexpr std::string_view kSpaces = " \t\r\n";
constexpr std::string_view kTiffSpace = "http://ns.adobe.com/tiff/1.0/";
constexpr std::string_view kExifSpace = "http://ns.adobe.com/exif/1.0/";
constexpr std::string_view kAreaSpace = "http://ns.adobe.com/xmp/sType/Area#";
constexpr std::string_view kSizeSpace = "http://ns.adobe.com/xap/1.0/sType/Dimensions#";

// What stands for the name space in the names of the text. Empty when nothing does.
std::string PrefixOf(std::string_view xmp, std::string_view nameSpace) {
    constexpr std::string_view kDeclaration = "xmlns:";
    // The address may also occur as plain text or as the start of a longer one, so each find is
    // checked and a failed one sends the search one character further.
    for (size_t at = xmp.find(nameSpace); at != xmp.npos; at = xmp.find(nameSpace, at + 1)) {
        const size_t begin = xmp.rfind(kDeclaration, at);
        const size_t end = begin == xmp.npos ? xmp.npos : xmp.find_first_of("= \t\r\n", begin);
        // In xmlns:tiff="..." the prefix ends at the equals sign; just that, spaces and a quote
        // may lie before the address, and a quote has to follow it. Without a declaration in
        // front, end is npos and fails the first test, so the prefix is never cut from a bad
        // range.
        const bool isDeclared = end < at && xmp.find_first_not_of("= \t\r\n\"'", end) == at &&
                                at + nameSpace.size() < xmp.size() &&
                                (xmp[at + nameSpace.size()] == '"' || xmp[at + nameSpace.size()] == '\'');
        if (isDeclared)
            return std::string(xmp.substr(begin + kDeclaration.size(), end - begin - kDeclaration.size()));
    }
    return {};
}

// Where the value behind a name begins and ends; none when the name has none.
std::optional<std::pair<size_t, size_t>> ValueBehind(std::string_view xmp, size_t nameEnd, bool isElement) {
    size_t begin = xmp.find_first_not_of(kSpaces, nameEnd);
    if (isElement) {
        begin = xmp.find('>', nameEnd);
        // An element closed in itself, such as one ending in />, has no text to change.
        if (begin == xmp.npos || xmp[begin - 1] == '/')
            return std::nullopt;
        // The value runs to the next tag, so <a:b>6</a:b> gives the range of "6".
        const size_t end = xmp.find('<', ++begin);
        return end == xmp.npos ? std::nullopt : std::optional(std::pair(begin, end));
    }
    if (begin == xmp.npos || xmp[begin] != '=')
        return std::nullopt;
    begin = xmp.find_first_not_of(kSpaces, begin + 1);
    if (begin == xmp.npos || (xmp[begin] != '"' && xmp[begin] != '\''))
        return std::nullopt;
    // The closing quote must be of the same kind as the opening one; the other kind may stand
    // inside the value. An empty value gives an empty range, which differs from none.
    const size_t end = xmp.find(xmp[begin], begin + 1);
    return end == xmp.npos ? std::nullopt : std::optional(std::pair(begin + 1, end));
}

} // namespace

void ChangeXmp(std::string& xmp, std::string_view nameSpace, std::string_view property,
               const XmpChange& change) {
    const std::string prefix = PrefixOf(xmp, nameSpace);
    if (prefix.empty())
        return;
    const std::string name = prefix + ":" + std::string(property);
    // Going on from the start of the name, not from the end of the value, keeps the position valid
    // when a replacement changes the length.
    for (size_t at = xmp.find(name); at != xmp.npos; at = xmp.find(name, at + 1)) {
        const size_t end = at + name.size();
        // Refuses longer names that merely contain this one, and closing tags, where a slash
        // stands before the name.
        const bool isWhole = at > 0 && (xmp[at - 1] == '<' || kSpaces.find(xmp[at - 1]) != kSpaces.npos) &&
                             end < xmp.size() &&
                             (xmp[end] == '=' || xmp[end] == '>' || kSpaces.find(xmp[end]) != kSpaces.npos);
        const auto value = isWhole ? ValueBehind(xmp, end, xmp[at - 1] == '<') : std::nullopt;
        if (!value)
            continue;
        // This view points into the text itself and ends with the replacement, so a callback has
        // to copy what it wants to keep.
        const std::string_view old = std::string_view(xmp).substr(value->first, value->second - value->first);
        if (const std::optional<std::string> changed = change(old))
            xmp.replace(value->first, old.size(), *changed);
    }
}

void TurnRegions(std::string& xmp, bool exchange, bool mirrorX, bool mirrorY) {
    // Uses ChangeXmp as a reader: the callback copies the value and returns none, which leaves the
    // text as it is.
    const auto valuesOf = [&](std::string_view nameSpace, std::string_view property) {
        std::vector<std::string> values;
        ChangeXmp(xmp, nameSpace, property, [&](std::string_view value) {
            values.emplace_back(value);
            return std::nullopt;
        });
        return values;
    };
    const auto setValues = [&](std::string_view nameSpace, std::string_view property,
                               const std::vector<std::string>& values) {
        // A value may itself look like this property, so that there are more of them now.
        ChangeXmp(xmp, nameSpace, property, [&, next = values.begin()](std::string_view) mutable {
            return next == values.end() ? std::nullopt : std::optional(*next++);
        });
    };
    // Both lists are read before either is written; otherwise the second would pick up values
    // already exchanged. Values pair up by their order in the text: x of 0.2, 0.7 and y of 0.5,
    // 0.1 become x of 0.5, 0.1 and y of 0.2, 0.7. With unequal counts the pairs are unknown and
    // nothing changes.
    const auto exchangeValues = [&](std::string_view nameSpace, std::string_view a, std::string_view b) {
        const std::vector<std::string> ofA = valuesOf(nameSpace, a), ofB = valuesOf(nameSpace, b);
        if (ofA.size() != ofB.size())
            return;
        setValues(nameSpace, a, ofB);
        setValues(nameSpace, b, ofA);
    };
    if (exchange) {
        exchangeValues(kAreaSpace, "x", "y");
        exchangeValues(kAreaSpace, "w", "h");
        exchangeValues(kSizeSpace, "w", "h");
    }
    // Of the region's middle.
    const auto mirror = [](std::string_view old) -> std::optional<std::string> {
        double place = 0;
        const auto [end, error] = std::from_chars(old.data(), old.data() + old.size(), place);
        // The number must fill the whole value and lie between 0 and 1; anything else stays as
        // written.
        if (error != std::errc() || end != old.data() + old.size() || place < 0 || place > 1)
            return std::nullopt;
        char text[32];
        // 0.25 becomes 0.75. Six significant digits also cut the noise of the subtraction:
        // 0.123456789 becomes 0.876543.
        return std::string(
            text, std::to_chars(text, std::end(text), 1 - place, std::chars_format::general, 6).ptr - text);
    };
    if (mirrorX)
        ChangeXmp(xmp, kAreaSpace, "x", mirror);
    if (mirrorY)
        ChangeXmp(xmp, kAreaSpace, "y", mirror);
}

// Rewrites what the text already has and adds no property. Without an orientation the one in the
// text stays.
void DescribePicture(std::string& xmp, uint32_t width, uint32_t height, std::optional<uint32_t> orientation) {
    const auto set = [&](std::string_view nameSpace, std::string_view property, uint32_t value) {
        ChangeXmp(xmp, nameSpace, property, [&](std::string_view) { return std::to_string(value); });
    };
    if (orientation)
        set(kTiffSpace, "Orientation", *orientation);
    set(kTiffSpace, "ImageWidth", width);
    set(kTiffSpace, "ImageLength", height);
    set(kExifSpace, "PixelXDimension", width);
    set(kExifSpace, "PixelYDimension", height);
}

void DescribePicture(std::vector<uint8_t>& xmp, uint32_t width, uint32_t height,
                     std::optional<uint32_t> orientation) {
    // The text may grow or shrink, as when a width of 800 becomes 1600, so the bytes are assigned
    // anew with their new length.
    std::string text(xmp.begin(), xmp.end());
    DescribePicture(text, width, height, orientation);
    xmp.assign(text.begin(), text.end());
}
