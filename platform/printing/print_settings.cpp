/*
 * Builds a settings record that suits one printer, from the printer's own values and a caller's
 * wishes. The constructor of PrintSettings writes the printer's values, lets TakeOver lay the
 * acceptable wishes over them, has SettlePaper bring the paper fields into line, and gives
 * driverCheck, if there is one, the last word. The steps work on the same bytes, so their order
 * matters. ChosenSource and ChosenMediaType turn the stored numbers back into the printer's
 * entries.
 */
#include "platform/printing/print_settings.h"
#include "platform/printing/papers.h"
#include "platform/system/text.h"

#include <algorithm>
#include <cstring>

namespace {

constexpr WORD kRecordVersion = 0x0401;

// The index is signed, so a number below the first choice arrives negative and answers null.
const PrinterChoice* ChoiceAt(const std::vector<PrinterChoice>& choices, int64_t index) {
    return index >= 0 && index < std::ssize(choices) ? &choices[static_cast<size_t>(index)] : nullptr;
}

DEVMODEW OwnSettings(const PrinterDescription& printer) {
    DEVMODEW own = {};
    CopyText(own.dmDeviceName, CCHDEVICENAME, printer.name);
    own.dmSpecVersion = kRecordVersion;
    own.dmSize = sizeof own;
    own.dmDriverExtra = static_cast<WORD>(printer.driverPart.size());
    // TakeOver accepts no field whose bit is missing here, so a printer without sources ignores a
    // wanted source.
    own.dmFields = DM_ORIENTATION | DM_PAPERSIZE | DM_COPIES | DM_PRINTQUALITY | DM_COLOR |
                   (printer.largestPaper.cx > 0 ? DM_PAPERLENGTH | DM_PAPERWIDTH : 0) |
                   (printer.collates ? DM_COLLATE : 0) | (printer.sources.empty() ? 0 : DM_DEFAULTSOURCE) |
                   (printer.mediaTypes.empty() ? 0 : DM_MEDIATYPE);
    own.dmOrientation = DMORIENT_PORTRAIT;
    own.dmCopies = 1;
    own.dmDefaultSource = printer.sources.empty() ? 0 : DMBIN_USER;
    own.dmMediaType = printer.mediaTypes.empty() ? 0 : DMMEDIA_USER;
    own.dmPrintQuality = printer.quality;
    own.dmColor = printer.hasColor ? DMCOLOR_COLOR : DMCOLOR_MONOCHROME;
    own.dmCollate = printer.collates;
    return own;
}

void TakeOver(const PrinterDescription& printer, const DEVMODEW& wanted, DWORD fields, DEVMODEW& settings) {
    const auto take = [&](DWORD field, auto DEVMODEW::*value, int64_t lowest, int64_t highest) {
        // The caller must name the field, the printer must have it, and the value must be in
        // range; otherwise the printer's own value stays. With two sources the range is 256 to
        // 257, so a wanted 258 changes nothing.
        if (fields & settings.dmFields & field && wanted.*value >= lowest && wanted.*value <= highest) {
            settings.*value = wanted.*value;
        }
    };
    take(DM_ORIENTATION, &DEVMODEW::dmOrientation, DMORIENT_PORTRAIT, DMORIENT_LANDSCAPE);
    take(DM_PAPERSIZE, &DEVMODEW::dmPaperSize, 1, INT16_MAX);
    take(DM_PAPERWIDTH, &DEVMODEW::dmPaperWidth, 1, INT16_MAX);
    take(DM_PAPERLENGTH, &DEVMODEW::dmPaperLength, 1, INT16_MAX);
    take(DM_COPIES, &DEVMODEW::dmCopies, 1, kMostCopies);
    take(DM_DEFAULTSOURCE, &DEVMODEW::dmDefaultSource, DMBIN_USER,
         DMBIN_USER + std::ssize(printer.sources) - 1);
    take(DM_MEDIATYPE, &DEVMODEW::dmMediaType, DMMEDIA_USER,
         DMMEDIA_USER + std::ssize(printer.mediaTypes) - 1);
    take(DM_PRINTQUALITY, &DEVMODEW::dmPrintQuality, DMRES_HIGH, DMRES_DRAFT);
    take(DM_COLOR, &DEVMODEW::dmColor, DMCOLOR_MONOCHROME,
         printer.hasColor ? DMCOLOR_COLOR : DMCOLOR_MONOCHROME);
    take(DM_COLLATE, &DEVMODEW::dmCollate, 0, 1);
}

void SettlePaper(const PrinterDescription& printer, DEVMODEW& settings) {
    // Reads the paper fields that TakeOver has filled. Number, size and name are then all written
    // back from this one paper, so they agree.
    const NumberedPaper paper = ChosenPaper(printer, settings);
    const POINT size = SizeInTenths(paper);
    settings.dmPaperSize = paper.id;
    // The field has 16 bits: a longer side is capped at 32767 instead of turning negative.
    settings.dmPaperWidth = static_cast<int16_t>(std::min<LONG>(size.x, INT16_MAX));
    settings.dmPaperLength = static_cast<int16_t>(std::min<LONG>(size.y, INT16_MAX));
    CopyText(settings.dmFormName, CCHDEVICENAME, paper.name);
}

} // namespace

PrintSettings::PrintSettings(const PrinterDescription& printer, const DEVMODEW* wanted, DWORD fields)
    : bytes_(sizeof(DEVMODEW) + printer.driverPart.size()) {
    std::ranges::copy(printer.driverPart, bytes_.begin() + sizeof(DEVMODEW));
    DEVMODEW& settings = Record() = OwnSettings(printer);
    if (wanted) {
        TakeOver(printer, *wanted, fields, settings);
        // The driver's bytes are taken whole or not at all, whatever `fields` says. Equal sizes
        // show that they start right behind the record, at wanted + 1, and fill the same room.
        if (wanted->dmSize == settings.dmSize && wanted->dmDriverExtra == settings.dmDriverExtra) {
            std::memcpy(bytes_.data() + sizeof settings, wanted + 1, settings.dmDriverExtra);
        }
    }
    SettlePaper(printer, settings);
    if (printer.driverCheck) {
        printer.driverCheck(settings);
    }
}

const PrinterChoice* ChosenSource(const PrinterDescription& printer, const DEVMODEW& settings) {
    return ChoiceAt(printer.sources, settings.dmDefaultSource - DMBIN_USER);
}

const PrinterChoice* ChosenMediaType(const PrinterDescription& printer, const DEVMODEW& settings) {
    // dmMediaType is unsigned; widened first, 0 gives -256 instead of wrapping.
    return ChoiceAt(printer.mediaTypes, int64_t{settings.dmMediaType} - DMMEDIA_USER);
}
