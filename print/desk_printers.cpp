// The desk: its life, the list of printers, and the setup dialogs.
#include "platform/errors.h"
#include "print/core.h"
#include "print/names.h"

#include <algorithm>

using namespace printdesk;

CPrintDesk::CPrintDesk() {
    Init();
}

CPrintDesk::CPrintDesk(const CPrintDesk&) = default;
CPrintDesk& CPrintDesk::operator=(const CPrintDesk&) = default;

CPrintDesk::~CPrintDesk() {
    UnInit();
}

// Opens the first printer that lets itself be selected, beginning with the default one. When none
// does, the list is emptied, but the answer is still 1 if printers were found, because `count` was
// taken before.
int32_t CPrintDesk::Init() {
    brandName_[0] = templateName_[0] = 0;
    CopyName(indexBrandName_, u"Index Print Layouts");
    offsetX_ = offsetY_ = indexPrint_ = borderlessOffByUser_ = 0;
    printerDC_ = nullptr;
    indexInfo_ = {};
    return AnswerOr(false, [&] {
        Core().EnumeratePrinters();
        const int32_t count = GetPrinterCount();
        for (int32_t i = 0; i < count; ++i) {
            if (Core().SelectPrinter(i))
                return true;
        }
        SetNoPrinterAvailable();
        return count > 0;
    });
}

// The catalogue and the selected printer belong to the process, so other desks lose them too.
void CPrintDesk::UnInit() {
    Core().catalog.reset();
    Core().printer.reset();
}

void CPrintDesk::SetNoPrinterAvailable() {
    Core().printers.clear();
}

// Asks the platform anew, so this can differ from the desk's own list.
std::vector<std::u16string> CPrintDesk::GetInstalledPrinters() {
    return EnumPrinterNames();
}

int32_t CPrintDesk::GetPrinterCount() {
    return static_cast<int32_t>(Core().printers.size());
}

WCHAR* CPrintDesk::GetPrinterNameByIndex(int32_t index, WCHAR* buffer) {
    return CopyName(buffer, IsIndexOf(Core().printers, index) ? Core().printers[index].name : u"");
}

WCHAR* CPrintDesk::GetPrinterDriverNameByIndex(int32_t index, WCHAR* buffer) {
    return CopyName(buffer, IsIndexOf(Core().printers, index) ? Core().printers[index].driver : u"");
}

WCHAR* CPrintDesk::GetCurrentPrinterName(WCHAR* buffer) {
    return CopyName(buffer, Printer() ? Printer()->GetName() : u"");
}

int32_t CPrintDesk::GetCurrentPrinterIndex() {
    // Searches from the last entry down and ends at -1 when the name is not listed or no printer
    // is selected.
    int32_t index = Printer() ? GetPrinterCount() - 1 : -1;
    while (index >= 0 && Core().printers[index].name != Printer()->GetName())
        --index;
    return index;
}

int32_t CPrintDesk::SelectPrinter(int32_t index) {
    if (!AnswerOr(false, [&] { return Core().SelectPrinter(index); }))
        return 0;
    // The user's choice held for the printer before.
    borderlessOffByUser_ = 0;
    ReloadGenericTemplate(nullptr);
    return 1;
}

PRINTER_TYPE CPrintDesk::GetPrinterType(const char*) {
    return kGenericPrinter;
}

// Templates switch borderless printing on, unless the user has switched it off.
void CPrintDesk::PreferBorderless() {
    if (!borderlessOffByUser_ && !IsBorderless())
        SetBorderless(1);
}

int32_t CPrintDesk::FinishSetup(bool wasBorderless, const WCHAR* brand, const WCHAR* name) {
    // Only a change made in the dialog counts: switching off sets the flag, switching on clears
    // it, and otherwise an earlier choice stands.
    if (wasBorderless != bool(IsBorderless()))
        borderlessOffByUser_ = wasBorderless;
    if (brand && name)
        return ReloadTemplateBaseOnPaper(brand, name);
    if (IsGenericBrand(brandName_))
        ReloadGenericTemplate(nullptr);
    return 1;
}

int32_t CPrintDesk::DoPrintSetup(HWND owner, const WCHAR* brand, const WCHAR* name) {
    // Read before the dialog, for FinishSetup to compare with.
    const bool wasBorderless = IsBorderless();
    return Printer() && Printer()->DoPrintSetup2(owner) ? FinishSetup(wasBorderless, brand, name) : 0;
}

int32_t CPrintDesk::DoPrintSetup2(HWND owner, const WCHAR* brand, const WCHAR* name) {
    const bool wasBorderless = IsBorderless();
    // Filled when the user picks another printer; only then does the selection change.
    std::optional<ChosenPrinter> other;
    if (!Printer() || Printer()->DoPrintSetup(owner, other) == 0)
        return 0;
    if (!other)
        return FinishSetup(wasBorderless, brand, name);

    const std::vector<ListedPrinter>& printers = Core().printers;
    const auto listed = std::ranges::find_if(
        printers, [&](const ListedPrinter& each) { return SameIgnoringCase(each.name, other->name); });
    // A printer that the list does not have yet is added at its end.
    const auto index = listed == printers.end() ? Core().AddPrinter(other->name)
                                                : static_cast<int32_t>(listed - printers.begin());
    // The first call opens the printer with the settings from the dialog. The second finds it
    // selected already and does not open it again, so those settings stay, and does the rest: it
    // clears the borderless choice and reloads the generic template.
    return Core().SelectPrinter(index, &other->settings) && SelectPrinter(index) ? kOtherPrinterChosen : 0;
}
