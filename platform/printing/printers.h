// Printers, their settings, and jobs. The printers are the queues of CUPS. Any thread may call, but the
// dialogs need the desktop's.
#pragma once

#include "platform/export.h"
#include "platform/types.h"

#include <functional>

// ---- Settings

// Which fields of a DEVMODEW count.
constexpr DWORD DM_ORIENTATION = 0x0001;
constexpr DWORD DM_PAPERSIZE = 0x0002;
constexpr DWORD DM_PAPERLENGTH = 0x0004;
constexpr DWORD DM_PAPERWIDTH = 0x0008;
constexpr DWORD DM_COPIES = 0x0100;
constexpr DWORD DM_DEFAULTSOURCE = 0x0200;
constexpr DWORD DM_PRINTQUALITY = 0x0400;
constexpr DWORD DM_COLOR = 0x0800;
constexpr DWORD DM_COLLATE = 0x8000;
constexpr DWORD DM_MEDIATYPE = 0x02000000;

constexpr int16_t DMORIENT_PORTRAIT = 1;
constexpr int16_t DMORIENT_LANDSCAPE = 2;
constexpr int16_t DMPAPER_LETTER = 1;
constexpr int16_t DMPAPER_A4 = 9;
constexpr int16_t DMPAPER_USER = 256; // its size stands in the settings; the printer's own papers follow
constexpr int16_t DMBIN_MANUAL = 4;
constexpr int16_t DMBIN_USER = 256; // the printer's first source
constexpr DWORD DMMEDIA_USER = 256; // its first media type
constexpr int16_t DMRES_DRAFT = -1;
constexpr int16_t DMRES_MEDIUM = -3;
constexpr int16_t DMRES_HIGH = -4;
constexpr int16_t DMCOLOR_MONOCHROME = 1;
constexpr int16_t DMCOLOR_COLOR = 2;

constexpr int CCHDEVICENAME = 32;

// Programs store it byte for byte. dmDriverExtra bytes of the driver follow the first dmSize.
struct DEVMODEW {
    WCHAR dmDeviceName[CCHDEVICENAME];
    WORD dmSpecVersion, dmDriverVersion, dmSize, dmDriverExtra;
    DWORD dmFields;
    int16_t dmOrientation, dmPaperSize;
    int16_t dmPaperLength, dmPaperWidth; // tenths of a millimetre
    int16_t dmScale, dmCopies, dmDefaultSource, dmPrintQuality, dmColor, dmDuplex, dmYResolution, dmTTOption,
        dmCollate;
    WCHAR dmFormName[CCHDEVICENAME];
    WORD dmLogPixels;
    DWORD dmBitsPerPel, dmPelsWidth, dmPelsHeight, dmDisplayFlags, dmDisplayFrequency, dmICMMethod,
        dmICMIntent, dmMediaType, dmDitherType, dmReserved1, dmReserved2, dmPanningWidth, dmPanningHeight;
};

static_assert(sizeof(DEVMODEW) == 220);

// ---- Printers

constexpr DWORD PRINTER_ENUM_LOCAL = 2;
constexpr DWORD PRINTER_ENUM_CONNECTIONS = 4;

struct PRINTER_INFO_4W {
    WCHAR* pPrinterName;
};

struct PRINTER_INFO_2W {
    WCHAR* pPrinterName;
    WCHAR* pPortName;
    WCHAR* pDriverName; // maker and model
};

// Records of level 2 or 4 with their texts behind them. FALSE, with the bytes needed, when the buffer is too
// small. Without a server there are no printers.
EXPORTED_C BOOL EnumPrintersW(DWORD flags, const WCHAR* server, DWORD level, BYTE* buffer, DWORD size,
                              DWORD* needed, DWORD* count);
// False while the print server is off or silent.
EXPORTED_C BOOL PrintServerAnswers();
// Only the key "Device" of the section "Windows" has a value: "default printer,spooler,port".
EXPORTED_C DWORD GetProfileStringW(const WCHAR* section, const WCHAR* key, const WCHAR* standard,
                                   WCHAR* value, DWORD size);

// By exact name. The handle keeps what the printer could do at this moment.
EXPORTED_C BOOL OpenPrinterW(const WCHAR* name, HANDLE* printer, const void* defaults);
EXPORTED_C BOOL ClosePrinter(HANDLE printer);
// One record, as for EnumPrintersW.
EXPORTED_C BOOL GetPrinterW(HANDLE printer, DWORD level, BYTE* buffer, DWORD size, DWORD* needed);
// A number that the driver offers by name. Answers an error code, 0 for success.
EXPORTED_C DWORD GetPrinterDataW(HANDLE printer, const WCHAR* name, DWORD* type, BYTE* buffer, DWORD size,
                                 DWORD* needed);

constexpr DWORD DM_OUT_BUFFER = 2;
constexpr DWORD DM_IN_PROMPT = 4;
constexpr DWORD DM_IN_BUFFER = 8;

// With mode 0 it answers the bytes that settings take. Otherwise it starts from the printer's own settings,
// takes the fields that `in` names as far as the printer can do them, lets the user change them, and fills
// `out`. When both are one block, the fields that it does not name stay too. IDOK, IDCANCEL, or below 0 for
// an error.
EXPORTED_C LONG DocumentPropertiesW(HWND owner, HANDLE printer, const WCHAR* name, DEVMODEW* out,
                                    const DEVMODEW* in, DWORD mode);

constexpr WORD DC_PAPERS = 2;      // a WORD each
constexpr WORD DC_PAPERSIZE = 3;   // a POINT each, in tenths of a millimetre
constexpr WORD DC_BINS = 6;        // a WORD each
constexpr WORD DC_BINNAMES = 12;   // kBinNameSize units each
constexpr WORD DC_PAPERNAMES = 16; // kPaperNameSize units each
constexpr WORD DC_COLLATE = 22;    // answers 1 or 0
constexpr int kBinNameSize = 24, kPaperNameSize = 64;

// Answers the count, and fills the list unless that is null; -1 for an error.
EXPORTED_C int DeviceCapabilitiesW(const WCHAR* name, const WCHAR* port, WORD question, void* list,
                                   const DEVMODEW* settings);

// ---- Choosing a printer

constexpr DWORD PD_PRINTSETUP = 0x40;

// The texts follow; the offsets count units from the start of the record.
struct DEVNAMES {
    WORD wDriverOffset, wDeviceOffset, wOutputOffset, wDefault;
};

struct PRINTDLGW {
    DWORD lStructSize = sizeof(PRINTDLGW);
    HWND hwndOwner = nullptr;
    // Blocks of GlobalAlloc, or null. After OK they are freed and replaced.
    HANDLE hDevMode = nullptr, hDevNames = nullptr;
    DWORD Flags = 0;
};

// FALSE when it was cancelled, or there is no printer.
EXPORTED_C BOOL PrintDlgW(PRINTDLGW* request);
// A block of GlobalAlloc with the DEVNAMES of a printer; null when that can't be opened.
EXPORTED_C HANDLE MakeDevNames(const WCHAR* name);
// It lies in the block; null when there is no block.
EXPORTED_C const WCHAR* PrinterInDevNames(HANDLE names);

// ---- Jobs

// A context that measures like the paper of the settings, with its origin at the corner of the printable
// area. DeleteDC ends it, and with it a job that is not finished.
EXPORTED_C HDC CreateDCW(const WCHAR* driver, const WCHAR* name, const WCHAR* port, const DEVMODEW* settings);

struct DOCINFOW {
    int cbSize = sizeof(DOCINFOW);
    const WCHAR* lpszDocName = nullptr;
};

// All answer more than 0 for success. The printer gets nothing before EndDoc, and nothing of a job in which
// a page has failed.
EXPORTED_C int StartDocW(HDC context, const DOCINFOW* document);
EXPORTED_C int StartPage(HDC context);
EXPORTED_C int EndPage(HDC context);
EXPORTED_C int EndDoc(HDC context);
// Called again and again while EndDoc waits for the print server; false gives the job up.
EXPORTED void WatchPrintJob(HDC context, std::function<bool()> goesOn);
EXPORTED_C int AbortDoc(HDC context);
