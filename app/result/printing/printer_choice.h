// The printer, paper and media type that the print page works with. Where one of them has gone, the user is
// told so and the call answers false.
#pragma once

#include "app/result/printing/poster_layout.h"

#include <memory>
#include <string>

class CPrintDesk;

struct NamedChoices {
    std::vector<std::u16string> names;
    int32_t current = -1;
};

class CPrinterChoice {
public:
    CPrinterChoice();
    ~CPrinterChoice();

    // Comes first, before every visit. What was chosen stays, unless the machine's printers have changed.
    bool Prepare(bool portrait);

    NamedChoices Printers() const;
    NamedChoices Papers() const;
    // Empty for a printer that knows none.
    NamedChoices MediaTypes() const;
    SheetMetrics Sheet() const;

    bool SelectPrinter(int32_t index);
    bool SelectPaper(int32_t index);
    bool SelectMediaType(int32_t index);
    // The printer's own dialog; false also when it is cancelled.
    bool RunSetup(HWND owner);

    bool IsReadyToPrint() const;
    // As chosen, also when it only came with the printer: for what is printed on.
    void NotePaper();
    CPrintDesk& Desk() const { return *desk_; }

private:
    void MakeDesk();
    bool CheckPrinter(int32_t index) const;
    std::u16string PaperName() const;
    void KeepPaper();
    std::pair<double, double> SidesOfSheet(const std::u16string& paper,
                                           std::pair<double, double> sides) const;

    std::unique_ptr<CPrintDesk> desk_;
    bool isPortrait_ = false;
    // The last that the user chose. It stays also past a printer that doesn't have it.
    std::u16string chosenPaper_;
    SheetMetrics chosenSheet_;
    std::pair<double, double> chosenSides_;
};
