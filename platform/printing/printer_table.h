// What is known of a printer, and a table of printers for tests, which print into PDF files.
//
//     const PrintersForTests printers({PdfPrinter(u"Office", folder.File("job.pdf"))});
#pragma once

#include "platform/printing/printers.h"

#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

// Lengths are in hundredths of a millimetre, with the paper upright.
struct PrinterPaper {
    std::u16string name;
    SIZE size = {};
    RECT margins = {};
    std::u16string numberedBy = {}; // makes its number, which others store; none: the name does
};

// A paper source or a media type.
struct PrinterChoice {
    std::u16string name;
    std::string keyword = {}; // as the server knows it; none: a job says nothing about it
};

struct PrinterDescription {
    std::u16string name, port, driver;
    bool isDefault = false;
    SIZE resolution = {300, 300}; // dots an inch
    // Of each list the first is the printer's own choice. Without papers a printer can't be opened.
    std::vector<PrinterPaper> papers;
    std::vector<PrinterChoice> sources, mediaTypes;
    SIZE smallestPaper = {}, largestPaper = {}; // of free sizes; 0 when there are none
    bool hasColor = true, collates = true;
    int16_t quality = DMRES_MEDIUM;

    // Only in the table:
    std::string outputFile; // each finished job replaces it
    std::map<std::u16string, DWORD> data;
    std::vector<BYTE> driverPart;               // follows the settings, at first like this
    std::function<void(DEVMODEW&)> driverCheck; // has the last word on settings, with their driver's part
};

// A4, Letter, A3 and "10 x 15 cm", with margins of a fifth of an inch.
EXPORTED PrinterDescription PdfPrinter(std::u16string name, std::string outputFile, int dotsPerInch = 300);

// The table stands in place of the machine's printers until it is set to none. It may change at any time:
// that is how a printer goes away.
EXPORTED void SetPrinterTable(std::optional<std::vector<PrinterDescription>> table);

struct PrintersForTests {
    explicit PrintersForTests(std::vector<PrinterDescription> table) { SetPrinterTable(std::move(table)); }
    PrintersForTests(const PrintersForTests&) = delete;
    ~PrintersForTests() { SetPrinterTable(std::nullopt); }
};
