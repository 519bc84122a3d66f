/*
 * Keeps the print desk with its printer, paper and media type, and answers what they offer and
 * measure. Prepare makes the desk and has to come first, since the other public methods use desk_
 * without a test. The paper the user settled on is remembered apart from the one the desk has now:
 * NotePaper records it when a desk is made, a paper picked or the setup accepted. SelectPrinter
 * and SelectMediaType call KeepPaper instead, which looks for its nearest match.
 */
#include "app/result/printing/printer_choice.h"

#include "app/shell/base/folders.h"
#include "app/shell/base/texts.h"
#include "app/shell/dialogs/long_work.h"
#include "app/shell/dialogs/message_dialog.h"
#include "platform/printing/printers.h"
#include "platform/rects.h"
#include "platform/system/text.h"
#include "print/print.h"

#include <algorithm>
#include <cmath>
#include <tuple>

namespace {

// `read` writes the name of an index into a buffer.
template <class Read>
std::vector<std::u16string> ReadNames(CPrintDesk& desk, int32_t count, Read read) {
    std::vector<std::u16string> names;
    for (int32_t i = 0; i < count; i++) {
        // Cleared for each name, so one that can't be read stays empty and the later ones keep
        // their index. Callers pass these indices back to the desk.
        char16_t name[kPrintNameSize] = {};
        (desk.*read)(i, name);
        names.emplace_back(name);
    }
    return names;
}

int32_t IndexOf(const std::vector<std::u16string>& names, const std::u16string& wanted) {
    const auto found = std::ranges::find_if(
        names, [&](const std::u16string& name) { return SameIgnoringCase(name, wanted); });
    return found == names.end() ? -1 : static_cast<int32_t>(found - names.begin());
}

// On another thread, because a print server may be slow to answer.
void AskServer(const std::function<void()>& question) {
    LongWork(kStringFindingPrinters).RunAside(question);
}

std::vector<std::u16string> InstalledPrinters() {
    std::vector<std::u16string> names;
    AskServer([&] { names = CPrintDesk::GetInstalledPrinters(); });
    return names;
}

// Returns false so that a caller can report and fail in one expression, also after `||`.
bool Refuse(StringId reason, uint32_t icon = kIconError) {
    ShowMessageById(reason, icon);
    return false;
}

bool RefuseWithoutPrinters() {
    // Tells a system without printers from a print service that does not answer, as each has its
    // own message.
    bool serverAnswers = false;
    AskServer([&] { serverAnswers = PrintServerAnswers(); });
    return Refuse(serverAnswers ? kStringNoPrinter : kStringNoPrintService, kIconWarning);
}

bool IsBorderless(const SheetMetrics& sheet) {
    return WidthOf(sheet.printArea) == sheet.paper.cx && HeightOf(sheet.printArea) == sheet.paper.cy;
}

// In inches, the shorter one first.
using Sides = std::pair<double, double>;

Sides SidesOf(const SheetMetrics& sheet) {
    return std::minmax(
        {1.0 * sheet.paper.cx / sheet.dotsPerInch.cx, 1.0 * sheet.paper.cy / sheet.dotsPerInch.cy});
}

double Difference(const Sides& a, const Sides& b) {
    return std::max(std::abs(a.first - b.first), std::abs(a.second - b.second));
}

constexpr double kRounding = 4 / 72.0; // drivers know whole points, and some are three of them off

} // namespace

// Defined here, where CPrintDesk is a complete type, as the unique_ptr needs it to delete the
// desk.
CPrinterChoice::CPrinterChoice() = default;
CPrinterChoice::~CPrinterChoice() = default;

void CPrinterChoice::MakeDesk() {
    // The old desk goes before the new one is made, so the two don't exist side by side.
    desk_.reset();
    AskServer([this] {
        desk_ = std::make_unique<CPrintDesk>();
        std::u16string templates = GetProgramFolder() + u"Template/";
        if (desk_->GetPrinterCount() > 0)
            desk_->LoadLabelSpec(templates.data());
    });
    NotePaper();
}

bool CPrinterChoice::Prepare(bool portrait) {
    // The order of the names does not count. A printer added or removed since the last visit leads
    // to a new desk, and the earlier choices are lost with the old one.
    if (!desk_ || !std::ranges::is_permutation(Printers().names, InstalledPrinters()))
        MakeDesk();
    if (desk_->GetPrinterCount() == 0)
        return RefuseWithoutPrinters();
    isPortrait_ = portrait;
    desk_->SetPortrait(portrait);
    return true;
}

NamedChoices CPrinterChoice::Printers() const {
    return {ReadNames(*desk_, desk_->GetPrinterCount(), &CPrintDesk::GetPrinterNameByIndex),
            desk_->GetCurrentPrinterIndex()};
}

NamedChoices CPrinterChoice::Papers() const {
    NamedChoices papers = {
        ReadNames(*desk_, desk_->GetSupportPaperCount(), &CPrintDesk::GetSupportPaperName)};
    // This is -1 if the printer no longer lists its current paper, and IsReadyToPrint then
    // refuses.
    papers.current = IndexOf(papers.names, PaperName());
    return papers;
}

NamedChoices CPrinterChoice::MediaTypes() const {
    if (!desk_->IsSupportMediaType())
        return {};
    NamedChoices types = {ReadNames(*desk_, desk_->GetMediaTypeCount(), &CPrintDesk::GetMediaTypeName),
                          std::max(desk_->GetCurrentMediaType(), 0)};
    // Trimmed for display alone; a media type is selected by its index.
    for (std::u16string& name : types.names)
        name = TrimTrailingSpaces(name);
    return types;
}

SheetMetrics CPrinterChoice::Sheet() const {
    SheetMetrics sheet;
    desk_->GetPixel(&sheet.dotsPerInch.cx, &sheet.dotsPerInch.cy);
    desk_->GetPrintArea(&sheet.printArea);
    desk_->GetPaperSize(&sheet.paper.cx, &sheet.paper.cy);
    return sheet;
}

std::u16string CPrinterChoice::PaperName() const {
    char16_t name[kPrintNameSize] = {};
    desk_->GetCurrentPaperName(name);
    return name;
}

// Asks for the installed printers afresh, because one may have been removed while the page was
// open. Each way to false shows its message first.
bool CPrinterChoice::CheckPrinter(int32_t index) const {
    const std::vector<std::u16string> installed = InstalledPrinters();
    if (installed.empty())
        return RefuseWithoutPrinters();
    char16_t name[kPrintNameSize] = {};
    return IndexOf(installed, desk_->GetPrinterNameByIndex(index, name)) >= 0 || Refuse(kStringPrinterGone);
}

bool CPrinterChoice::IsReadyToPrint() const {
    return CheckPrinter(desk_->GetCurrentPrinterIndex()) &&
           (Papers().current >= 0 || Refuse(kStringPaperGone));
}

void CPrinterChoice::NotePaper() {
    chosenPaper_ = PaperName();
    chosenSheet_ = Sheet();
    // Worked out from the two fields above, so it has to come last.
    chosenSides_ = SidesOfSheet(chosenPaper_, SidesOf(chosenSheet_));
}

// To print beyond the edges, a borderless paper may be some millimetres larger than the sheet. Its name then
// begins with that of the sheet.
Sides CPrinterChoice::SidesOfSheet(const std::u16string& paper, Sides sides) const {
    constexpr double kMostBeyond = 10 / 25.4;
    const std::vector<std::u16string> names = Papers().names;
    for (int32_t i = 0; i < std::ssize(names); i++) {
        double width = 0, height = 0;
        desk_->GetPaperSizeByIndex(i, width, height);
        const Sides sheet = std::minmax({width, height});
        // "A4 Borderless" of 216 x 303 mm is 6 mm, or 0.24 inches, larger each way than "A4" of
        // 210 x 297 mm. That is above kRounding and below the 10 mm limit, so the sides of A4 are
        // returned. A paper does not match itself, as its difference is zero.
        if (paper.starts_with(names[i]) && sides.first - sheet.first > kRounding &&
            sides.second - sheet.second > kRounding && Difference(sheet, sides) <= kMostBeyond)
            return sheet;
    }
    return sides;
}

// What has the size of the chosen paper, if possible with its name, or else upright, and with or without
// white edges as there. Where that goes beyond the sheet, one that does so as well comes first, and without
// such a sheet, what is as large as the print. Where the printer takes no such size, its own choice comes.
void CPrinterChoice::KeepPaper() {
    const std::vector<std::u16string> names = Papers().names;
    const Sides printed = SidesOf(chosenSheet_);
    // Tuples compare from the left, so an earlier property outweighs all later ones. This start is
    // lower than any candidate, even one with no property fulfilled.
    std::tuple mostAlike(false, false, false, false, false, -HUGE_VAL);
    int32_t best = -1;
    for (int32_t i = 0; i < std::ssize(names); i++) {
        double width = 0, height = 0;
        desk_->GetPaperSizeByIndex(i, width, height);
        const Sides sides = std::minmax({width, height});
        const double difference = Difference(SidesOfSheet(names[i], sides), chosenSides_);
        const bool isPrinted = Difference(sides, printed) <= kRounding;
        if (difference > kRounding && !isPrinted)
            continue;
        // The white edges are known only for the paper that is selected, so each candidate is
        // tried on the desk. Whichever came last stays selected until the best one is chosen after
        // the loop.
        desk_->SelectPaperName(names[i].c_str());
        // The printed sides differ from the chosen ones just when SidesOfSheet found a smaller
        // sheet, that is, when the print goes beyond the edges.
        const std::tuple likeness(difference <= kRounding, printed != chosenSides_ && isPrinted,
                                  SameIgnoringCase(names[i], chosenPaper_), width <= height,
                                  IsBorderless(Sheet()) == IsBorderless(chosenSheet_), -difference);
        // Among equals the first in the printer's list stays.
        if (likeness > mostAlike) {
            mostAlike = likeness;
            best = i;
        }
    }
    // With no candidate, the size itself is requested and then read back, since the printer may
    // settle on another one. If it is off by more than kRounding, the first paper in the list is
    // taken.
    if (best >= 0)
        desk_->SelectPaperName(names[best].c_str());
    else if (!names.empty() && (!desk_->SetPaperSize(chosenSides_.first, chosenSides_.second) ||
                                Difference(SidesOf(Sheet()), chosenSides_) > kRounding))
        desk_->SelectPaperName(names.front().c_str());
}

bool CPrinterChoice::SelectPrinter(int32_t index) {
    if (!CheckPrinter(index))
        return false;
    bool isSelected = false;
    AskServer([&] { isSelected = desk_->SelectPrinter(index); });
    if (!isSelected)
        return Refuse(kStringPrinterGone);
    // The remembered paper is not replaced here. A printer without A3 gets a substitute, and going
    // back to one that has it brings A3 back.
    KeepPaper();
    // Set again because the orientation was given to the desk for the printer before.
    desk_->SetPortrait(isPortrait_);
    return true;
}

bool CPrinterChoice::SelectPaper(int32_t index) {
    char16_t name[kPrintNameSize] = {};
    if (!CheckPrinter(desk_->GetCurrentPrinterIndex()))
        return false;
    // The desk selects papers by name, so the index is turned into a name first; a failure of
    // either step gives the same message.
    if (!desk_->GetSupportPaperName(index, name) || !desk_->SelectPaperName(name))
        return Refuse(kStringPaperGone);
    NotePaper();
    return true;
}

bool CPrinterChoice::SelectMediaType(int32_t index) {
    if (!desk_->SelectMediaType(index))
        return false;
    // The list of papers may depend on the media type, so the remembered paper is looked up again.
    KeepPaper();
    return true;
}

bool CPrinterChoice::RunSetup(HWND owner) {
    if (!CheckPrinter(desk_->GetCurrentPrinterIndex()) || !desk_->DoPrintSetup(owner, nullptr, nullptr))
        return false;
    // The dialog can change the paper as well, and what the user accepts there becomes the paper
    // to keep.
    NotePaper();
    return true;
}
