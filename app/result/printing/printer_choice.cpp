#include "app/result/printing/printer_choice.h"

#include "app/shell/base/folders.h"
#include "app/shell/base/texts.h"
#include "app/shell/dialogs/long_work.h"
#include "app/shell/dialogs/message_dialog.h"
#include "platform/system/text.h"
#include "print/print.h"

#include <algorithm>

namespace {

// `read` writes the name of an index into a buffer.
template <class Read>
std::vector<std::u16string> ReadNames(CPrintDesk& desk, int32_t count, Read read) {
    std::vector<std::u16string> names;
    for (int32_t i = 0; i < count; i++) {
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

bool Refuse(StringId reason, uint32_t icon = kIconError) {
    ShowMessageById(reason, icon);
    return false;
}

} // namespace

CPrinterChoice::CPrinterChoice() = default;
CPrinterChoice::~CPrinterChoice() = default;

void CPrinterChoice::MakeDesk() {
    desk_.reset();
    AskServer([this] {
        desk_ = std::make_unique<CPrintDesk>();
        std::u16string templates = GetProgramFolder() + u"Template/";
        if (desk_->GetPrinterCount() > 0)
            desk_->LoadLabelSpec(templates.data());
    });
}

bool CPrinterChoice::Prepare(bool portrait) {
    if (!desk_ || !std::ranges::is_permutation(Printers().names, InstalledPrinters()))
        MakeDesk();
    if (desk_->GetPrinterCount() == 0)
        return Refuse(kStringNoPrinter, kIconWarning);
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
    papers.current = IndexOf(papers.names, PaperName());
    return papers;
}

NamedChoices CPrinterChoice::MediaTypes() const {
    if (!desk_->IsSupportMediaType())
        return {};
    NamedChoices types = {ReadNames(*desk_, desk_->GetMediaTypeCount(), &CPrintDesk::GetMediaTypeName),
                          std::max(desk_->GetCurrentMediaType(), 0)};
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

bool CPrinterChoice::CheckPrinter(int32_t index) const {
    const std::vector<std::u16string> installed = InstalledPrinters();
    if (installed.empty())
        return Refuse(kStringNoPrinter, kIconWarning);
    char16_t name[kPrintNameSize] = {};
    return IndexOf(installed, desk_->GetPrinterNameByIndex(index, name)) >= 0 || Refuse(kStringPrinterGone);
}

bool CPrinterChoice::IsReadyToPrint() const {
    return CheckPrinter(desk_->GetCurrentPrinterIndex()) &&
           (Papers().current >= 0 || Refuse(kStringPaperGone));
}

// Where it is no longer offered, the first paper takes its place.
void CPrinterChoice::KeepPaper(const std::u16string& name) {
    const NamedChoices papers = Papers();
    if (!papers.names.empty())
        desk_->SelectPaperName(papers.names[std::max(IndexOf(papers.names, name), 0)].c_str());
}

bool CPrinterChoice::SelectPrinter(int32_t index) {
    const std::u16string paper = PaperName();
    if (!CheckPrinter(index))
        return false;
    bool isSelected = false;
    AskServer([&] { isSelected = desk_->SelectPrinter(index); });
    if (!isSelected)
        return Refuse(kStringPrinterGone);
    KeepPaper(paper);
    desk_->SetPortrait(isPortrait_);
    return true;
}

bool CPrinterChoice::SelectPaper(int32_t index) {
    char16_t name[kPrintNameSize] = {};
    return CheckPrinter(desk_->GetCurrentPrinterIndex()) &&
           ((desk_->GetSupportPaperName(index, name) && desk_->SelectPaperName(name)) ||
            Refuse(kStringPaperGone));
}

bool CPrinterChoice::SelectMediaType(int32_t index) {
    const std::u16string paper = PaperName();
    if (!desk_->SelectMediaType(index))
        return false;
    KeepPaper(paper);
    return true;
}

bool CPrinterChoice::RunSetup(HWND owner) {
    return CheckPrinter(desk_->GetCurrentPrinterIndex()) && desk_->DoPrintSetup(owner, nullptr, nullptr);
}
