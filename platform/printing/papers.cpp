/*
 * Numbers a printer's papers for the settings record and turns a chosen paper into device pixels.
 * PapersOf gives each paper a number through IdOf and may append a free size, ChosenPaper finds
 * the number of the settings in that list, and SheetOf turns and scales the result. Lengths are in
 * hundredths of a millimetre until SheetOf makes pixels of them.
 */
#include "platform/printing/papers.h"
#include "platform/numbers.h"
#include "platform/rects.h"
#include "platform/shell/shell_private.h"
#include "platform/system/system.h"

#include <algorithm>

namespace {

constexpr SIZE kLetter = {21590, 27940}, kA3 = {29700, 42000}, kA4 = {21000, 29700};

// Sizes are upright, so a paper that is reported lying on its side finds no match here.
constexpr struct {
    int16_t id;
    SIZE size;
} kStandardPapers[] = {
    {DMPAPER_LETTER, kLetter}, {5, {21590, 35560}}, {8, kA3}, {DMPAPER_A4, kA4}, {11, {14800, 21000}}};

// The first paper of a standard size gets the standard number. A second one of that size, such as
// a borderless variant, finds it taken and is numbered by its text.
int16_t IdOf(const PrinterPaper& paper, const std::vector<NumberedPaper>& before) {
    // A4 in whole points is 595 x 842, or about 20990 x 29704 in these units, and still counts as
    // 21000 x 29700.
    constexpr int kTolerance = 40; // drivers round to whole points
    constexpr int kOwnIds = INT16_MAX - DMPAPER_USER;
    const auto isFree = [&](int id) { return std::ranges::count(before, id, &NumberedPaper::id) == 0; };
    for (const auto& standard : kStandardPapers) {
        if (std::abs(paper.size.cx - standard.size.cx) <= kTolerance &&
            std::abs(paper.size.cy - standard.size.cy) <= kTolerance && isFree(standard.id)) {
            return standard.id;
        }
    }
    // The number comes from the text and not from the place in the list, so it holds when papers
    // are added or reordered, unless two texts collide. "ab" gives 97 * 31 + 98 = 3105 and so the
    // number 257 + 3105 = 3362.
    uint32_t hash = 0;
    for (const char16_t unit : paper.numberedBy.empty() ? paper.name : paper.numberedBy) {
        hash = hash * 31 + unit;
    }
    // The range runs from DMPAPER_USER + 1 to INT16_MAX. DMPAPER_USER itself is left for the free
    // size.
    const auto id = [&] { return static_cast<int16_t>(DMPAPER_USER + 1 + hash % kOwnIds); };
    for (int tries = 0; tries < kOwnIds && !isFree(id()); ++tries) {
        ++hash;
    }
    return id();
}

// It has the margins of the printer's own choice.
NumberedPaper FreePaper(const PrinterDescription& printer, const DEVMODEW* settings) {
    // Needs at least one paper, which PapersOf checks before the call.
    PrinterPaper paper = printer.papers.front();
    paper.name = TextOf(ShellText::kCustomSize);
    // Both sides must be given. With one missing, the size of the first paper stays.
    if (settings && settings->dmPaperWidth > 0 && settings->dmPaperLength > 0) {
        paper.size = {settings->dmPaperWidth * kPaperUnitsPerTenth,
                      settings->dmPaperLength * kPaperUnitsPerTenth};
    }
    paper.size = {std::min(std::max(paper.size.cx, printer.smallestPaper.cx), printer.largestPaper.cx),
                  std::min(std::max(paper.size.cy, printer.smallestPaper.cy), printer.largestPaper.cy)};
    return {paper, DMPAPER_USER};
}

} // namespace

std::vector<PrinterPaper> CommonPapers() {
    // 2540 / 5 = 508, about 5 mm on each side.
    constexpr int kMargin = kPaperUnitsPerInch / 5;
    constexpr RECT kMargins = {kMargin, kMargin, kMargin, kMargin};
    return {{u"A4", kA4, kMargins},
            {u"Letter", kLetter, kMargins},
            {u"A3", kA3, kMargins},
            {u"10 x 15 cm", {10000, 15000}, kMargins}};
}

// The order matters: each paper sees the numbers given before it, and the first one is what
// ChosenPaper falls back on.
std::vector<NumberedPaper> PapersOf(const PrinterDescription& printer, const DEVMODEW* settings) {
    std::vector<NumberedPaper> papers;
    for (const PrinterPaper& paper : printer.papers) {
        papers.push_back({paper, IdOf(paper, papers)});
    }
    if (!papers.empty() && printer.largestPaper.cx > 0) {
        papers.push_back(FreePaper(printer, settings));
    }
    return papers;
}

// The printer must have at least one paper, or there is nothing to fall back on.
NumberedPaper ChosenPaper(const PrinterDescription& printer, const DEVMODEW& settings) {
    const std::vector<NumberedPaper> papers = PapersOf(printer, &settings);
    const auto found = std::ranges::find(papers, settings.dmPaperSize, &NumberedPaper::id);
    return found == papers.end() ? papers.front() : *found;
}

POINT SizeInTenths(const PrinterPaper& paper) {
    // MulDiv rounds to the nearest, where a plain division would cut off: 20996 becomes 2100, not
    // 2099.
    return {MulDiv(paper.size.cx, 1, kPaperUnitsPerTenth), MulDiv(paper.size.cy, 1, kPaperUnitsPerTenth)};
}

Sheet SheetOf(const PrinterDescription& printer, const DEVMODEW& settings) {
    PrinterPaper paper = ChosenPaper(printer, settings);
    SIZE resolution = printer.resolution;
    if (settings.dmOrientation == DMORIENT_LANDSCAPE) {
        // Servers differ in which way they turn a page: the margins hold for both.
        const int across = std::max(paper.margins.top, paper.margins.bottom);
        // After the turn the old top and bottom lie at the sides. With 300 at the top and 500 at
        // the bottom, both sides get 500.
        const int down = std::max(paper.margins.left, paper.margins.right);
        paper.margins = {across, down, across, down};
        std::swap(paper.size.cx, paper.size.cy);
        std::swap(resolution.cx, resolution.cy);
    }
    // Rounds up, so that the printable area does not reach into the margin: 423 at 600 dots per
    // inch is 99.9 and becomes 100 pixels.
    const auto margin = [](int64_t length, int dots) {
        return static_cast<LONG>(DivideUp(length * dots, kPaperUnitsPerInch));
    };
    // A4 at 600 dots per inch gives 4961 x 7016 pixels. With margins of 508, or 120 pixels, the
    // printable area is 4721 x 6776.
    const SIZE size = {MulDiv(paper.size.cx, resolution.cx, kPaperUnitsPerInch),
                       MulDiv(paper.size.cy, resolution.cy, kPaperUnitsPerInch)};
    const RECT printable = {margin(paper.margins.left, resolution.cx),
                            margin(paper.margins.top, resolution.cy),
                            size.cx - margin(paper.margins.right, resolution.cx),
                            size.cy - margin(paper.margins.bottom, resolution.cy)};
    // Margins that leave nothing to print on are ignored, and the whole sheet counts as printable.
    return {resolution, size, IsEmpty(printable) ? RectAt({0, 0}, size) : printable};
}
