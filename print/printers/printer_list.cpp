/*
 * Asks the Windows spooler which printers there are and what port and driver belong to them, and
 * works out a printer's type from its driver name. Names and details come through one enumeration
 * helper, which fills a buffer of its caller; text is taken out of the records before that buffer
 * goes. The type rests on the lookup by name, so a printer that isn't found counts as generic.
 * Nothing is kept between calls.
 */
#include "print/printers/printer_list.h"
#include "platform/printing/printers.h"
#include "print/names.h"

#include <algorithm>
#include <span>

namespace printdesk {

namespace {

constexpr size_t kInfoFieldSize = 256;
constexpr DWORD kDetails = 2, kNamesOnly = 4; // levels of records

std::u16string UpToComma(const WCHAR* text) {
    const std::u16string_view whole = NameOf(text);
    return Fitted(whole.substr(0, whole.find(u',')), kInfoFieldSize);
}

// The records lie in `buffer`.
template <class Record>
std::span<const Record> Enumerate(DWORD level, std::vector<BYTE>& buffer) {
    constexpr int kTries = 3; // the first learns the size, and a printer may come meanwhile
    for (int i = 0; i < kTries; ++i) {
        DWORD needed = 0, count = 0;
        // The strings that a record points to lie in the buffer as well, so the span and its text
        // last as long as the buffer is neither resized nor destroyed.
        if (EnumPrintersW(PRINTER_ENUM_LOCAL | PRINTER_ENUM_CONNECTIONS, nullptr, level, buffer.data(),
                          static_cast<DWORD>(buffer.size()), &needed, &count))
            return {reinterpret_cast<const Record*>(buffer.data()), count};
        buffer.resize(needed);
    }
    // A spooler that keeps failing looks to callers just like a machine without printers.
    return {};
}

} // namespace

std::vector<std::u16string> EnumPrinterNames() {
    std::vector<BYTE> buffer;
    std::vector<std::u16string> names;
    for (const PRINTER_INFO_4W& record : Enumerate<PRINTER_INFO_4W>(kNamesOnly, buffer))
        names.push_back(Fitted(NameOf(record.pPrinterName)));
    return names;
}

std::optional<PrinterInfo> FindPrinterInfo(std::u16string_view name) {
    std::vector<BYTE> buffer;
    const auto records = Enumerate<PRINTER_INFO_2W>(kDetails, buffer);
    if (records.empty())
        return std::nullopt;
    for (const PRINTER_INFO_2W& record : records) {
        if (SameIgnoringCase(NameOf(record.pPrinterName), name))
            return PrinterInfo{Fitted(name, kInfoFieldSize), UpToComma(record.pPortName),
                               UpToComma(record.pDriverName)};
    }
    return PrinterInfo{Fitted(name, kInfoFieldSize), {}, {}};
}

std::optional<PrinterInfo> QueryPrinterInfo(std::u16string_view name, HANDLE printer) {
    DWORD size = 0;
    // With no buffer this call can't deliver a record; it is made for the size alone.
    GetPrinterW(printer, kDetails, nullptr, 0, &size);
    std::vector<BYTE> buffer(size);
    if (!GetPrinterW(printer, kDetails, buffer.data(), size, &size))
        return std::nullopt;
    const auto* record = reinterpret_cast<const PRINTER_INFO_2W*>(buffer.data());
    return PrinterInfo{Fitted(name, kInfoFieldSize), UpToComma(record->pPortName), {}};
}

std::u16string GetDefaultPrinterName() {
    WCHAR device[kPrintNameSize] = {};
    GetProfileStringW(u"Windows", u"Device", u"", device, kPrintNameSize);
    // The entry has the form "name,driver,port", so the name is what precedes the first comma.
    // Commas in front are skipped, or the name would come out empty. The terminating null is no
    // comma, so the search ends inside the array.
    return UpToComma(std::ranges::find_if(device, [](WCHAR unit) { return unit != u','; }));
}

PRINTER_TYPE DetectPrinterType(std::u16string_view name) {
    constexpr std::pair<const WCHAR*, PRINTER_TYPE> kMakers[] = {
        {u"canon", kCanonPrinter}, {u"epson", kEpsonPrinter}, {u"hp", kHpPrinter}};
    std::u16string driver = FindPrinterInfo(name).value_or(PrinterInfo()).driver;
    std::ranges::transform(driver, driver.begin(), LowerCase);
    // Tried in this order against the lowered driver name: "HP LaserJet" contains "hp" and gives
    // kHpPrinter, while a name with both "canon" and "hp" counts as Canon.
    for (const auto& [maker, type] : kMakers) {
        if (driver.find(maker) != driver.npos)
            return type;
    }
    return kGenericPrinter;
}

} // namespace printdesk
