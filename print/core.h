// Private: what all desks of a process share.
#pragma once

#include "print/printers/printer_access.h"
#include "print/templates/catalog.h"

namespace printdesk {

struct ListedPrinter {
    std::u16string name, driver;
};

struct PrintDeskCore {
    void EnumeratePrinters();                       // the default one changes places with the first
    int32_t AddPrinter(const std::u16string& name); // answers its index
    // After a failure the one selected before stays.
    bool SelectPrinter(int32_t index, const DeviceMode* chosenSettings = nullptr);
    // Makes the printer's paper match. 1, kTemplateOnCustomPaper, or 0 without such a template or a printer.
    int32_t ApplyTemplate(std::u16string_view brand, std::u16string_view name);

    // Null without a catalogue too.
    TemplateBrand* FindBrand(std::u16string_view name) {
        return catalog ? catalog->FindBrand(name) : nullptr;
    }

    std::vector<ListedPrinter> printers;
    std::unique_ptr<CPrinterAccess> printer;
    std::unique_ptr<CTemplateCatalog> catalog;
    std::u16string appliedBrand;
};

PrintDeskCore& Core();

// The selected printer; null when there is none.
inline CPrinterAccess* Printer() {
    return Core().printer.get();
}

} // namespace printdesk
