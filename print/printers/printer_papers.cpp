// The papers of the selected printer, and what the chosen one measures.
#include "platform/drawing/device_contexts.h"
#include "platform/numbers.h"
#include "platform/rects.h"
#include "print/names.h"
#include "print/printers/printer_access.h"

#include <algorithm>
#include <cmath>

namespace printdesk {

namespace {

constexpr int32_t kTenthsPerInch = 254;
// The division is done in float and then widened, so inches made from tenths of a millimetre are
// slightly off, and comparing them needs a tolerance.
constexpr double kInchesPerTenth = 1.0f / kTenthsPerInch; // of single precision

int16_t InTenths(double inches) {
    // Clamped before the cast, because the printer settings hold these lengths in 16 bits and a
    // long paper would otherwise wrap to a negative one.
    return static_cast<int16_t>(std::clamp(ToInt(inches * kTenthsPerInch + 0.5), 0, INT16_MAX));
}

} // namespace

std::vector<PaperInfo> CPrinterAccess::BuildPaperList() const {
    const int idCount = Ask(DC_PAPERS), sizeCount = Ask(DC_PAPERSIZE), nameCount = Ask(DC_PAPERNAMES);
    // The three lists can differ in length, and a failed query gives a negative count. The
    // shortest rules: 10 ids, 10 sizes and 9 names allow 9 papers at most. Past the check below
    // all three counts are positive, so the buffers can be sized by them.
    const int count = std::min({idCount, sizeCount, nameCount});
    if (count <= 0)
        return {};
    std::vector<WORD> ids(idCount);
    std::vector<POINT> sizes(sizeCount);
    // The spare slot at the end lets a whole field be read from any start that the loop accepts.
    std::u16string names(size_t(nameCount + 1) * kPaperNameSize, 0);
    Ask(DC_PAPERS, ids.data());
    Ask(DC_PAPERSIZE, sizes.data());
    Ask(DC_PAPERNAMES, names.data());

    std::vector<PaperInfo> papers;
    // Empty slots for names are passed over, while ids and sizes keep their places.
    for (size_t i = 0, name = 0; i < size_t(count) && name <= names.size() - kPaperNameSize; ++i) {
        papers.push_back({std::u16string(TextInField(&names[name], kPaperNameSize)),
                          static_cast<int16_t>(ids[i]), sizes[i].x * kInchesPerTenth,
                          sizes[i].y * kInchesPerTenth});
        // When nothing but nulls remain this is npos, which fails the loop's condition and ends
        // it.
        name = names.find_first_not_of(u'\0', name + kPaperNameSize);
    }
    // A positive count means that the loop ran at least once, so there is a last paper. The first
    // slot is taken even when it is empty; if no name follows it, that nameless entry is dropped
    // here.
    if (papers.back().name.empty())
        papers.pop_back();
    return papers;
}

void CPrinterAccess::RefreshPapers() {
    // Cleared before the query, so a printer that names no papers keeps its old list and isn't
    // asked again at every use.
    papersStale_ = false;
    std::vector<PaperInfo> papers = BuildPaperList();
    if (papers.empty())
        return;
    // The index belongs to the old list, so the id is taken before the list is replaced and then
    // looked up in the new one, where the paper may have another place.
    const int16_t current = papers_.empty() ? 0 : papers_[paperIndex_].id;
    papers_ = std::move(papers);
    paperIndex_ = FindPaperById(current);
}

int32_t CPrinterAccess::FindPaperById(int16_t id) const {
    const auto found = std::ranges::find(papers_, id, &PaperInfo::id);
    // An unknown id falls back to the first paper, so 0 doesn't prove that the id was found.
    return found == papers_.end() ? 0 : static_cast<int32_t>(found - papers_.begin());
}

void CPrinterAccess::RefreshDeviceCaps() {
    capabilitiesStale_ = false;
    const HDC context = CreateDC();
    // The corner of the last measures is kept. At 600 dots per inch the paper is 8.5 by 11 inches
    // and the printable part 8 by 10.2.
    if (!context) { // layouts still work, as on Letter
        const POINT corner = {capabilities_.printable.left, capabilities_.printable.top};
        capabilities_ = {
            .resolution = {600, 600}, .paper = {5100, 6600}, .printable = RectAt(corner, {4800, 6120})};
        return;
    }
    // Resolutions are divisors later on, so a driver that answers 0 must not get through.
    const auto atLeastOne = [&](int index) { return std::max(GetDeviceCaps(context, index), 1); };
    const SIZE paper = {GetDeviceCaps(context, PHYSICALWIDTH), GetDeviceCaps(context, PHYSICALHEIGHT)};
    const POINT corner = {GetDeviceCaps(context, PHYSICALOFFSETX), GetDeviceCaps(context, PHYSICALOFFSETY)};
    // Cut to what the paper leaves beyond the offset: a paper 5100 wide with an offset of 100 has
    // at most 5000 printable dots.
    const SIZE printable = {std::min(atLeastOne(HORZRES), paper.cx - corner.x),
                            std::min(atLeastOne(VERTRES), paper.cy - corner.y)};
    capabilities_ = {{atLeastOne(LOGPIXELSX), atLeastOne(LOGPIXELSY)}, paper, RectAt(corner, printable)};
    DeleteDC(context);
}

const CPrinterAccess::Capabilities& CPrinterAccess::Measures() {
    // Setters just mark the measures stale, so several changes in a row cost one query, at the
    // next reading.
    if (capabilitiesStale_)
        RefreshDeviceCaps();
    return capabilities_;
}

int32_t CPrinterAccess::GetCurrentPaperIndex() {
    Measures();
    return paperIndex_;
}

bool CPrinterAccess::IsPortrait() {
    Measures();
    return isPortrait_;
}

SIZE CPrinterAccess::GetResolution() {
    return Measures().resolution;
}

SIZE CPrinterAccess::GetPaperSize() {
    // A faked paper is kept in inches and follows the printer's resolution: 4 by 6 inches at 600
    // dots are 2400 by 3600.
    const SIZE dots = GetResolution();
    return IsPaperFaked() ? SIZE{ToInt(dots.cx * customPaper_->width), ToInt(dots.cy * customPaper_->height)}
                          : Measures().paper;
}

RECT CPrinterAccess::GetPrintArea() {
    const RECT area = Measures().printable;
    if (!IsPaperFaked())
        return area;
    // The real printer's corner stays, and the area may not pass the faked paper's far edges: with
    // a left margin of 100, a paper 2400 wide leaves 2300.
    const SIZE paper = GetPaperSize(), dots = GetResolution();
    return RectAt({area.left, area.top},
                  {std::min(paper.cx - area.left, RoundHalfAway(dots.cx * customPaper_->width)),
                   std::min(paper.cy - area.top, RoundHalfAway(dots.cy * customPaper_->height))});
}

void CPrinterAccess::SelectPaper(int16_t id) {
    if (!Offers(DM_PAPERSIZE))
        return;
    settings_->dmPaperSize = id;
    Commit();
    // Marked after the commit, so the next reading measures with the new paper.
    capabilitiesStale_ = true;
}

void CPrinterAccess::SetUserPaperSize(double width, double height) {
    if (!Offers(DM_PAPERSIZE))
        return;
    // The lengths must be in the settings before SelectPaper, whose commit sends them together
    // with the paper's id.
    settings_->dmFields |= DM_PAPERLENGTH | DM_PAPERWIDTH;
    settings_->dmPaperWidth = InTenths(width);
    settings_->dmPaperLength = InTenths(height);
    SelectPaper(DMPAPER_USER);
}

bool CPrinterAccess::SetPaperSize(double width, double height) {
    constexpr double kTolerance = 0.01;
    // Papers are looked up upright, so 11 by 8.5 finds the entry of 8.5 by 11. Orientation is a
    // setting of its own.
    if (width > height)
        std::swap(width, height);
    const auto found = std::ranges::find_if(papers_, [&](const PaperInfo& paper) {
        return std::abs(paper.width - width) < kTolerance && std::abs(paper.height - height) < kTolerance;
    });
    // The user-defined entry is no match even if its listed size fits, since choosing it requires
    // sending the lengths too.
    if (found != papers_.end() && found->id != DMPAPER_USER)
        SelectPaper(found->id);
    else if (std::ranges::count(papers_, DMPAPER_USER, &PaperInfo::id) > 0)
        SetUserPaperSize(width, height);
    else
        return false;
    return true;
}

void CPrinterAccess::SetPortrait(bool portrait) {
    const int16_t orientation = portrait ? DMORIENT_PORTRAIT : DMORIENT_LANDSCAPE;
    // The exchange stores the value and compares the old one, so an unchanged orientation costs no
    // commit and doesn't turn a faked paper.
    if (std::exchange(settings_->dmOrientation, orientation) == orientation)
        return;
    settings_->dmFields |= DM_ORIENTATION;
    Commit();
    capabilitiesStale_ = true;
    if (IsPaperFaked())
        std::swap(customPaper_->width, customPaper_->height);
}

int32_t CPrinterAccess::MatchTemplatePaper(SIZE paper, SIZE resolution, bool isGeneric) {
    constexpr int64_t kUnitsPerInch = 600, kTolerance = kUnitsPerInch / 5;
    // The old fake has to go first, or GetPaperSize below would report it in place of the
    // printer's real paper.
    customPaper_.reset();
    if (papersStale_)
        RefreshPapers();
    // Without a usable resolution the template's lengths are taken as dots of this printer.
    if (resolution.cx < 2 || resolution.cy < 2)
        resolution = GetResolution();
    const Inches wanted = {double(paper.cx) / resolution.cx, double(paper.cy) / resolution.cy};
    if (const SIZE now = GetPaperSize(); now.cx != paper.cx || now.cy != paper.cy)
        SetPaperSize(wanted.width, wanted.height);
    if (isGeneric)
        return 1;

    // Measured anew, as SetPaperSize may have changed the paper. Both sides are brought to 600
    // units per inch, since template and printer can differ in resolution.
    int64_t width = GetPaperSize().cx * kUnitsPerInch / GetResolution().cx;
    int64_t height = GetPaperSize().cy * kUnitsPerInch / GetResolution().cy;
    // Makes the sides agree with the orientation: portrait ends with the shorter one as width,
    // landscape with the longer.
    if (IsPortrait() == (width > height))
        std::swap(width, height);
    // The tolerance is 120 units, a fifth of an inch. A4 is about 4961 wide against 5100 for
    // Letter, a difference of 139, so the two don't pass for each other.
    if (std::abs(width - paper.cx * kUnitsPerInch / resolution.cx) <= kTolerance &&
        std::abs(height - paper.cy * kUnitsPerInch / resolution.cy) <= kTolerance)
        return 1;
    // From here on size and print area are computed from the wanted inches, while the printer
    // itself is set to Letter.
    customPaper_ = wanted;
    SelectPaper(DMPAPER_LETTER);
    return kTemplateOnCustomPaper;
}

} // namespace printdesk
