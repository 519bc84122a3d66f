// Private: the settings of a printer, made sound.
#pragma once

#include "platform/printing/printer_table.h"

constexpr int16_t kMostCopies = 999;

// Settings followed by the driver's part.
class PrintSettings {
public:
    // The printer's own, with the fields of `wanted` that `fields` names and the printer can do. `wanted` may
    // be null.
    PrintSettings(const PrinterDescription& printer, const DEVMODEW* wanted, DWORD fields);

    DEVMODEW& Record() { return *reinterpret_cast<DEVMODEW*>(bytes_.data()); }
    const std::vector<BYTE>& Bytes() const { return bytes_; }

private:
    std::vector<BYTE> bytes_;
};

constexpr DWORD kAllSettings = ~DWORD{0};

// Null when the printer has none.
const PrinterChoice* ChosenSource(const PrinterDescription& printer, const DEVMODEW& settings);
const PrinterChoice* ChosenMediaType(const PrinterDescription& printer, const DEVMODEW& settings);
