/*
 * Loads a template file as an XML tree and hands its paper definitions, then its categories, to
 * the readers of the two dialects. These share the path and title kept in the reader, and use the
 * helpers here to turn text into numbers and lengths. The size filter gathers bits from the cells
 * of one layout: cells are shown to it first, and the state is asked for at the end.
 */
#include "print/templates/template_files.h"
#include "platform/numbers.h"
#include "platform/system/text.h"

#include <algorithm>
#include <charconv>

namespace printdesk {

void TemplateReader::Read(const std::u16string& path) {
    const std::optional<XmlElement> document = LoadXmlFile(path);
    if (!document)
        return;
    path_ = path;
    title_ = FromHostPath(ToHostPath(path).stem());
    LoadPaperDefinitions(FindXmlElements(*document, u"PaperDefinition"));
    for (const FoundXmlElement& found : FindXmlElements(*document, u"Templates"))
        LoadTemplateCategories(*found.element);
}

// Text after the number is ignored, so " +2.5in" gives 2.5. Blanks and a plus are skipped by hand
// because from_chars accepts neither.
double NumberIn(std::u16string_view text) {
    const std::string letters = ToUtf8(text);
    // For blank text `start` is the size, where a string holds a zero character, so the next line
    // may read it.
    size_t start = std::min(letters.find_first_not_of(" \t\r\n"), letters.size());
    start += letters[start] == '+';
    double number = 0;
    std::from_chars(letters.data() + start, letters.data() + letters.size(), number);
    return number - number == 0 ? number : 0; // it also reads "inf" and "nan"
}

int32_t ToTemplateUnits(std::u16string_view text, std::u16string_view unit, int32_t base) {
    constexpr double kPerCentimeter = 236.22047244094486, kPerMillimeter = 23.62204724409449;
    // The limit of 10000 inches either way leaves room to add lengths without overflow.
    constexpr int32_t kLongest = 10000 * kTemplateUnitsPerInch;
    const double number = NumberIn(text);
    // 2.54 cm come to 600 units, and the added half absorbs small errors that would spoil the
    // exact comparisons in Classify. An unknown unit, or a percentage without a base, leaves the
    // number as it is.
    const double units = unit == u"inch"                      ? number * kTemplateUnitsPerInch
                         : unit == u"cm"                      ? number * kPerCentimeter + 0.5
                         : unit == u"mm"                      ? number * kPerMillimeter + 0.5
                         : unit == u"percentage" && base != 0 ? base * number + 0.5
                                                              : number;
    return std::clamp(ToInt(units), -kLongest, kLongest);
}

std::u16string_view AttributeOr(const XmlElement& element, std::u16string_view name,
                                std::u16string_view missing) {
    const std::u16string_view text = element.Attribute(name);
    return text.empty() ? missing : text;
}

double ScalingOf(const XmlElement& element) {
    return NumberIn(AttributeOr(element, u"RecommendedScaling", u"100")) * 0.01;
}

void SizeFilter::Classify(const LabelCell& cell) {
    // In the order of their bits: 1.5 x 1.5 inches, then 2.5 x 3.5, 3.5 x 5, 4 x 6, 5 x 7 and 8 x 10, each
    // both ways.
    constexpr SIZE kPhotoSizes[] = {{900, 900},   {1500, 2100}, {2100, 1500}, {2100, 3000},
                                    {3000, 2100}, {2400, 3600}, {3600, 2400}, {3000, 4200},
                                    {4200, 3000}, {4800, 6000}, {6000, 4800}};
    constexpr int32_t kSquareSides[] = {900, 1200, 1800};
    for (size_t bit = 0; bit < std::size(kPhotoSizes); ++bit) {
        // Only exact sizes count: 2100 x 1500 sets bit 2.
        if (cell.width == kPhotoSizes[bit].cx && cell.height == kPhotoSizes[bit].cy)
            sizes_ |= 1u << bit;
    }
    metSquareSize_ |= cell.width == cell.height && std::ranges::count(kSquareSides, cell.width) > 0;
}

void SizeFilter::TestSquare(const LabelCell& cell) {
    // Each cell is compared with the one before, the first with itself. One mismatch settles it
    // for good.
    allSquare_ &= cell.width == cell.height && cell.width == side_.value_or(cell.width);
    side_ = cell.width;
}

uint32_t SizeFilter::State() const {
    constexpr uint32_t kAllSquares = 0x10000;
    // Without a tested cell `allSquare_` is still true, hence the check of `side_`. Cells of 1200
    // x 1200 give 0x10000, those of 900 x 900 give 0x10001.
    return sizes_ | (side_ && allSquare_ && metSquareSize_ ? kAllSquares : 0);
}

} // namespace printdesk
