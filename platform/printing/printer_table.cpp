/*
 * Serves printers from a fixed list and decides whether that list or CUPS answers. SetPrinterTable
 * swaps the whole spooler under tableLock, and CurrentSpooler hands out a shared pointer, so a
 * caller in the middle of its work keeps the spooler it began with. A job for a listed printer
 * ends as a copy of its PDF in the printer's output file.
 */
#include "platform/kernel/file_replacement.h"
#include "platform/locks.h"
#include "platform/printing/papers.h"
#include "platform/printing/spooler.h"

#include <algorithm>
#include <fstream>

namespace {

class TableSpooler : public Spooler {
public:
    explicit TableSpooler(std::vector<PrinterDescription> printers) : printers_(std::move(printers)) {}

    std::vector<PrinterDescription> List() override { return printers_; }

    // Answers a copy, which stays valid after the table has been replaced.
    SharedPrinter Describe(std::u16string_view name) override {
        const auto found = std::ranges::find(printers_, name, &PrinterDescription::name);
        return found == printers_.end() ? nullptr : std::make_shared<PrinterDescription>(*found);
    }

    bool TakesJobs(std::u16string_view name) override { return Describe(name) != nullptr; }

    bool Submit(const PrintJob& job, const SharedFile& pdf, const std::function<bool()>&) override {
        // Looked up again by name, so a job fails when this table doesn't list its printer, even
        // though the job still holds a description.
        const SharedPrinter printer = Describe(job.printer->name);
        if (!printer) {
            return false;
        }
        FileReplacement output(printer->outputFile);
        std::ofstream file(output.Path(), std::ios::binary);
        const bool isCopied =
            ForEachBlock(pdf.get(), [&](std::string_view block) { return bool(file << block); });
        // Closing writes out what is still buffered, and an error in that shows in the state of
        // `file`. It has to come before the test and the commit.
        file.close();
        return isCopied && file && output.Commit(false);
    }

private:
    const std::vector<PrinterDescription> printers_;
};

Mutex tableLock;
std::shared_ptr<Spooler> table GUARDED_BY(tableLock);

} // namespace

PrinterDescription PdfPrinter(std::u16string name, std::string outputFile, int dotsPerInch) {
    PrinterDescription printer;
    printer.name = std::move(name);
    printer.port = u"file";
    printer.driver = u"PDF";
    printer.resolution = {dotsPerInch, dotsPerInch};
    printer.papers = CommonPapers();
    printer.outputFile = std::move(outputFile);
    return printer;
}

void SetPrinterTable(std::optional<std::vector<PrinterDescription>> printers) {
    const Guard guard(tableLock);
    // An empty list is still a table, one without printers; only nullopt brings back the CUPS
    // spooler.
    table = printers ? std::make_shared<TableSpooler>(std::move(*printers)) : nullptr;
}

std::shared_ptr<Spooler> CurrentSpooler() {
    static const std::shared_ptr<Spooler> queues = MakeCupsSpooler();
    const Guard guard(tableLock);
    return table ? table : queues;
}

bool ForEachBlock(std::FILE* file, const std::function<bool(std::string_view)>& take) {
    constexpr size_t kBlockSize = 1 << 16;
    std::string block(kBlockSize, 0);
    // A count of 0 means the end or an error, which ferror tells apart below. The buffer is used
    // again, so `take` must not keep the view. 150000 bytes arrive as 65536, 65536 and 18928.
    while (const size_t count = std::fread(block.data(), 1, block.size(), file)) {
        if (!take({block.data(), count})) {
            return false;
        }
    }
    return !std::ferror(file);
}
