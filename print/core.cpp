/*
 * Keeps the one list of printers, the selected printer and the template catalogue that the whole
 * process shares. EnumeratePrinters fills the list, SelectPrinter opens an entry by its index, and
 * ApplyTemplate then fits that printer's paper to a label from the catalogue, so a printer has to
 * be selected first.
 */
#include "print/core.h"
#include "print/names.h"

#include <algorithm>

namespace printdesk {

// Never destroyed: at the end of the process the platform's handles may be gone before it.
PrintDeskCore& Core() {
    static auto* core = new PrintDeskCore;
    return *core;
}

void PrintDeskCore::EnumeratePrinters() {
    printers.clear();
    std::vector<std::u16string> names = EnumPrinterNames();
    const std::u16string usual = GetDefaultPrinterName();
    const auto found =
        std::ranges::find_if(names, [&](const auto& name) { return SameIgnoringCase(name, usual); });
    // With A, B, C and C as the default, the list becomes C, B, A.
    if (found != names.end())
        std::iter_swap(names.begin(), found);
    for (const std::u16string& name : names)
        AddPrinter(name);
}

int32_t PrintDeskCore::AddPrinter(const std::u16string& name) {
    printers.push_back({name, FindPrinterInfo(name).value_or(PrinterInfo()).driver});
    return static_cast<int32_t>(printers.size()) - 1;
}

bool PrintDeskCore::SelectPrinter(int32_t index, const DeviceMode* chosenSettings) {
    if (!IsIndexOf(printers, index))
        return false;
    const std::u16string& name = printers[index].name;
    // A printer that is already open is kept as it is, and `chosenSettings` are then not used.
    if (printer && printer->GetName() == name)
        return true;
    std::unique_ptr<CPrinterAccess> selected = CPrinterAccess::Select(name, false, chosenSettings);
    if (!selected)
        return false;
    printer = std::move(selected);
    return true;
}

int32_t PrintDeskCore::ApplyTemplate(std::u16string_view brand, std::u16string_view name) {
    const tagTPLABEL* label = catalog ? catalog->LookupTemplate(brand, name) : nullptr;
    if (!label || !printer)
        return 0;
    // Noted before the paper is matched, whatever comes of that.
    appliedBrand = brand;
    return printer->MatchTemplatePaper(label->paper, label->resolution, catalog->IsGenericBrand(brand));
}

} // namespace printdesk
