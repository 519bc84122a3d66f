// Private: the papers of a printer by number, and what a sheet measures in device pixels.
#pragma once

#include "platform/printing/printer_table.h"

constexpr int kPaperUnitsPerInch = 2540;
constexpr int kPaperUnitsPerTenth = 10; // settings count tenths of a millimetre

struct NumberedPaper : PrinterPaper {
    int16_t id;
};

std::vector<PrinterPaper> CommonPapers();

// The last is DMPAPER_USER, in the size of the settings, when the printer takes free sizes. A paper keeps its
// number whatever other papers the printer has.
std::vector<NumberedPaper> PapersOf(const PrinterDescription& printer, const DEVMODEW* settings);
// The one that the settings name, else the printer's own choice.
NumberedPaper ChosenPaper(const PrinterDescription& printer, const DEVMODEW& settings);
POINT SizeInTenths(const PrinterPaper& paper);

// Turned with the paper.
struct Sheet {
    SIZE resolution;
    SIZE size;
    RECT printable;
};

Sheet SheetOf(const PrinterDescription& printer, const DEVMODEW& settings);
