// Private: what the spooler says of the machine's printers.
#pragma once

#include "print/print.h"

#include <optional>

namespace printdesk {

// Port and driver end before their first comma.
struct PrinterInfo {
    std::u16string name, port, driver;
};

std::vector<std::u16string> EnumPrinterNames();
// None when there are no printers; without port and driver when none has the name.
std::optional<PrinterInfo> FindPrinterInfo(std::u16string_view name);
// Of an open printer; without the driver.
std::optional<PrinterInfo> QueryPrinterInfo(std::u16string_view name, HANDLE printer);
std::u16string GetDefaultPrinterName(); // empty when there is none
PRINTER_TYPE DetectPrinterType(std::u16string_view name);

} // namespace printdesk
