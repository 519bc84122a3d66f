// Private: where printers come from and jobs go to: CUPS, or the table of the tests.
#pragma once

#include "platform/printing/printer_table.h"

#include <cstdio>
#include <memory>

using SharedPrinter = std::shared_ptr<const PrinterDescription>;

using SharedFile = std::shared_ptr<std::FILE>;

struct PrintJob {
    std::u16string title;
    SharedPrinter printer;
    DEVMODEW settings; // checked
};

class Spooler {
public:
    virtual ~Spooler() = default;

    virtual bool ServerAnswers() { return true; }
    // Only names, ports, drivers and the default need be filled.
    virtual std::vector<PrinterDescription> List() = 0;
    // Null when there is no such printer.
    virtual SharedPrinter Describe(std::u16string_view name) = 0;
    virtual bool TakesJobs(std::u16string_view name) = 0;
    // Reads the PDF from its start. After a failure nothing is printed and nothing left. `goesOn` is called
    // again and again while others are slow; false gives the job up.
    virtual bool Submit(const PrintJob& job, const SharedFile& pdf, const std::function<bool()>& goesOn) = 0;
};

std::shared_ptr<Spooler> CurrentSpooler();
// One that knows of no printer yet.
std::shared_ptr<Spooler> MakeCupsSpooler();

// Null also when it has no papers, or the name is null.
SharedPrinter UsablePrinter(const WCHAR* name);

// Hands the rest of a file to `take`, a block at a time. False when reading or taking fails.
bool ForEachBlock(std::FILE* file, const std::function<bool(std::string_view)>& take);
