// Photo sizes tiled over the printable area of the current paper, upright or turned, whichever gives more.
#include "platform/numbers.h"
#include "platform/rects.h"
#include "print/names.h"
#include "print/templates/catalog.h"

#include <algorithm>

namespace printdesk {

namespace {

constexpr double kGapInInches = 0.2;

// A record without cells, with what it inherits.
tagTPLABEL OnPaper(const tagTPLABEL& source, const CurrentPaper& paper) {
    // Name, cells and filter state are left to the caller. Lengths are in the paper's resolution,
    // not in the source's.
    tagTPLABEL label;
    label.sourceFile = source.sourceFile;
    label.category = source.category;
    label.unit = source.unit;
    label.perforated = source.perforated;
    label.goodForGreetingCard = source.goodForGreetingCard;
    label.rollPaper = source.rollPaper;
    label.paper = paper.size;
    label.resolution = paper.resolution;
    label.portrait = paper.portrait;
    return label;
}

// `size` is at the resolution `from`.
std::vector<LabelCell> Tiles(SIZE size, SIZE from, const CurrentPaper& paper) {
    const RECT& area = paper.printable;
    // Tiling starts at the printable corner; centring comes later. A cell of 2400 by 3600 at 600
    // dots per inch becomes 1200 by 1800 at 300.
    const LabelCell first = {area.left, area.top, Rescaled(size.cx, from.cx, paper.resolution.cx),
                             Rescaled(size.cy, from.cy, paper.resolution.cy)};
    // The pitch is a cell plus the gap, which at 300 dots per inch is 60 dots: cells 1200 wide
    // start 1260 apart.
    const SIZE pitch = {first.width + RoundHalfAway(paper.resolution.cx * kGapInInches),
                        first.height + RoundHalfAway(paper.resolution.cy * kGapInInches)};
    // A size that doesn't fit even once gives no cells, and neither does one so small that
    // Repeated refuses the number. Both are then left out of the brand.
    return Repeated(first, pitch, CountFitting(area.left, first.width, pitch.cx, area.right),
                    CountFitting(area.top, first.height, pitch.cy, area.bottom))
        .value_or(std::vector<LabelCell>());
}

// With equal counts the cell lies on the paper as it does in its source.
std::vector<LabelCell> BestTiles(const tagTPLABEL& source, const CurrentPaper& paper) {
    if (source.cells.empty())
        return {};
    // The first cell stands for the whole source; just its size is used.
    const LabelCell& cell = source.cells.front();
    std::vector<LabelCell> preferred = Tiles({cell.width, cell.height}, source.resolution, paper);
    // Turning swaps the resolutions along with the sides, so each side is still rescaled from the
    // resolution of its own axis.
    std::vector<LabelCell> other =
        Tiles({cell.height, cell.width}, {source.resolution.cy, source.resolution.cx}, paper);
    if (source.portrait != paper.portrait)
        preferred.swap(other);
    // The comparison is strict, so the turned layout has to hold more cells to win.
    return other.size() > preferred.size() ? other : preferred;
}

bool Fills(const tagTPLABEL& label, const RECT& area) {
    // Needs a label with cells. The caller has dropped those without before it asks.
    const LabelCell& cell = label.cells.front();
    return (cell.width == WidthOf(area) && cell.height == HeightOf(area)) ||
           (cell.width == HeightOf(area) && cell.height == WidthOf(area));
}

// Name "4x6", count 6 and suffix "Matte" give "4x6 (6) - Matte". The length is limited last, so
// that it covers the additions too.
std::u16string FullName(std::u16string name, std::optional<size_t> count, std::u16string_view suffix) {
    if (count)
        name += ToUtf16(" (" + std::to_string(*count) + ")");
    if (!suffix.empty())
        name.append(u" - ").append(suffix);
    return Fitted(name, kLabelNameSize);
}

} // namespace

bool CTemplateCatalog::BuildGenericBrands(const CurrentPaper& paper, bool countInName,
                                          std::u16string_view suffix) {
    // Checked before the old list is cleared, so a refused paper leaves the former brands usable.
    // The resolutions also serve as divisors when the cells are centred.
    if (std::min({paper.size.cx, paper.size.cy, paper.resolution.cx, paper.resolution.cy}) < 1 ||
        IsEmpty(paper.printable))
        return false;
    genericBrands_.clear();
    for (const TemplateBrand& brand : brands_) {
        if (!brand.isGenericSource)
            continue;
        std::vector<tagTPLABEL> labels;
        for (const tagTPLABEL& source : brand.templates) {
            tagTPLABEL label = OnPaper(source, paper);
            label.cells = BestTiles(source, paper);
            label.filterState = source.filterState;
            label.name =
                FullName(source.name, countInName ? std::optional(label.cells.size()) : std::nullopt, suffix);
            if (!label.cells.empty())
                labels.push_back(std::move(label));
        }
        // Holds for an empty list as well, so a brand in which no size fits still offers the whole
        // area.
        if (std::ranges::none_of(labels,
                                 [&](const tagTPLABEL& label) { return Fills(label, paper.printable); })) {
            // Inherits category, unit and flags from the brand's first template, or the defaults
            // if the brand has none. It has no cells yet, which is why it is added after the test
            // with Fills.
            labels.push_back(
                OnPaper(brand.templates.empty() ? tagTPLABEL() : brand.templates.front(), paper));
            labels.back().name = Fitted(fitAreaName, kLabelNameSize);
        }
        for (tagTPLABEL& label : labels) // which also gives the last its one cell
            CentreLabelCells(label, paper.resolution, paper.printable);
        // The generic brands follow the order of the file brands, so they need no sorting of their
        // own.
        genericBrands_.push_back({brand.name, brand.sourceFile, brand.title, std::move(labels)});
    }
    return true;
}

} // namespace printdesk
