// Private: one queue of CUPS, for as long as the thread that asked for it needs it.
#pragma once

#include "platform/printing/spooler.h"

#include <cups/cups.h>

// Name, port, driver and default.
PrinterDescription OutlineOf(const cups_dest_t& queue);

class CupsQueue {
public:
    explicit CupsQueue(std::u16string_view name);
    CupsQueue(const CupsQueue&) = delete;
    ~CupsQueue();

    bool TakesJobs() const;
    // Null when the queue is not there.
    SharedPrinter Describe();
    bool Submit(const PrintJob& job, std::FILE* pdf);

private:
    bool AskAbilities();
    bool Supports(const char* option, const char* value) const;
    std::string DefaultOf(const char* option) const;
    bool DefaultPaper(cups_size_t& size) const;
    std::vector<PrinterPaper> Papers() const;
    std::vector<PrinterChoice> Choices(const char* option) const;
    void ReadFreeSizes(PrinterDescription& printer) const;
    int Resolution() const;

    cups_dest_t* queue_;
    cups_dinfo_t* abilities_ = nullptr;
};
