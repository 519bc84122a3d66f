// Listing and opening printers, and asking what they can do.
#include "platform/printing/printers.h"
#include "platform/kernel/kernel_objects.h"
#include "platform/printing/papers.h"
#include "platform/printing/print_dialog.h"
#include "platform/printing/spooler.h"
#include "platform/shell/common_dialogs.h"
#include "platform/system/memory.h"
#include "platform/system/text.h"

#include <algorithm>
#include <cstring>
#include <span>

namespace {

// What a printer handle stands for. The description is shared and constant, so calls on one handle
// agree with each other even when the printers change meanwhile.
struct OpenedPrinter : KernelObject {
    SharedPrinter description;
};

SharedPrinter PrinterOf(HANDLE handle) {
    const auto opened = FindObjectOf<OpenedPrinter>(handle);
    return opened ? opened->description : nullptr;
}

// Sets the error and answers FALSE, so that a caller can do both in one return statement.
BOOL Fail(DWORD error) {
    SetLastError(error);
    return FALSE;
}

// A record of either level is a row of addresses of texts.
BOOL WriteRecords(std::span<const PrinterDescription> printers, DWORD level, BYTE* buffer, DWORD size,
                  DWORD* needed) {
    if (!needed || (level != 2 && level != 4)) {
        return Fail(ERROR_INVALID_PARAMETER);
    }
    std::vector<const std::u16string*> texts;
    for (const PrinterDescription& printer : printers) {
        // The order must be that of the members of PRINTER_INFO_2W: name, port, driver. Level 4
        // has the name alone.
        texts.push_back(&printer.name);
        if (level == 2) {
            texts.insert(texts.end(), {&printer.port, &printer.driver});
        }
    }
    const auto bytesOf = [](const std::u16string* text) { return (text->size() + 1) * sizeof(WCHAR); };
    *needed = 0;
    // Each text costs one address and its units with the final zero. At level 4, "Office" takes 8
    // + 14 = 22 bytes where addresses have 8 bytes.
    for (const std::u16string* text : texts) {
        *needed += static_cast<DWORD>(sizeof(WCHAR*) + bytesOf(text));
    }
    // A null buffer counts as one of size 0, so a first call can ask for the size. Without
    // printers nothing is needed, and even that call succeeds.
    if (*needed > (buffer ? size : 0)) {
        return Fail(ERROR_INSUFFICIENT_BUFFER);
    }
    // The texts start behind the last address, not behind their own record. In the loop `buffer`
    // walks along the addresses while `next` walks along the texts.
    BYTE* next = buffer + texts.size() * sizeof(WCHAR*);
    for (const std::u16string* text : texts) {
        std::memcpy(buffer, &next, sizeof next);
        std::memcpy(next, text->c_str(), bytesOf(text));
        buffer += sizeof next;
        next += bytesOf(text);
    }
    return TRUE;
}

// Answers the count even when the list is null, so callers can ask first and allocate then. The
// room in the list is not passed in: the caller must provide for all entries.
template <class Item, class Entry, class Write>
int WriteList(const std::vector<Entry>& entries, void* list, Write write) {
    for (size_t i = 0; list && i < entries.size(); ++i) {
        write(entries[i], static_cast<Item*>(list)[i]);
    }
    return static_cast<int>(entries.size());
}

} // namespace

// OpenPrinterW, DeviceCapabilitiesW and MakeDevNames all go through here, so a printer without
// papers is to them the same as an unknown one.
SharedPrinter UsablePrinter(const WCHAR* name) {
    const SharedPrinter printer = name ? CurrentSpooler()->Describe(name) : nullptr;
    return printer && !printer->papers.empty() ? printer : nullptr;
}

BOOL EnumPrintersW(DWORD, const WCHAR*, DWORD level, BYTE* buffer, DWORD size, DWORD* needed, DWORD* count) {
    if (!count) {
        return Fail(ERROR_INVALID_PARAMETER);
    }
    // The list is fetched anew in each call. If printers were added since the caller asked for the
    // size, the call can fail again with a larger one.
    const std::vector<PrinterDescription> printers = CurrentSpooler()->List();
    const BOOL isWritten = WriteRecords(printers, level, buffer, size, needed);
    *count = isWritten ? static_cast<DWORD>(printers.size()) : 0;
    return isWritten;
}

BOOL PrintServerAnswers() {
    return CurrentSpooler()->ServerAnswers();
}

DWORD GetProfileStringW(const WCHAR* section, const WCHAR* key, const WCHAR* standard, WCHAR* value,
                        DWORD size) {
    // Without room for the final zero there would be no text for lstrlenW to measure at the end.
    if (!value || size == 0) {
        return 0;
    }
    std::u16string text = standard ? standard : u"";
    if (lstrcmpiW(section, u"Windows") == 0 && lstrcmpiW(key, u"Device") == 0) {
        for (const PrinterDescription& printer : CurrentSpooler()->List()) {
            if (printer.isDefault) {
                // A default printer "Office" at port "file" gives "Office,cups,file". When no
                // printer is the default, the caller's standard text stays.
                text = printer.name + u",cups," + printer.port;
            }
        }
    }
    CopyText(value, size, text);
    return static_cast<DWORD>(lstrlenW(value));
}

BOOL OpenPrinterW(const WCHAR* name, HANDLE* printer, const void*) {
    const auto opened = std::make_shared<OpenedPrinter>();
    opened->description = UsablePrinter(name);
    // Both checks come before KeepObject, so a failed call leaves no handle behind.
    if (!printer || !opened->description) {
        return Fail(ERROR_INVALID_PARAMETER);
    }
    *printer = KeepObject(opened);
    return TRUE;
}

BOOL ClosePrinter(HANDLE printer) {
    // The lookup comes first, so a handle that isn't an opened printer's is not forgotten here.
    return PrinterOf(printer) && ForgetObject(printer);
}

BOOL GetPrinterW(HANDLE handle, DWORD level, BYTE* buffer, DWORD size, DWORD* needed) {
    const SharedPrinter printer = PrinterOf(handle);
    return printer && WriteRecords({printer.get(), 1}, level, buffer, size, needed);
}

DWORD GetPrinterDataW(HANDLE handle, const WCHAR* name, DWORD*, BYTE* buffer, DWORD size, DWORD* needed) {
    const SharedPrinter printer = PrinterOf(handle);
    if (!printer || !name || !needed) {
        return ERROR_INVALID_PARAMETER;
    }
    // Errors are the return value here, unlike in the calls that use Fail. The size is stored
    // before the buffer is checked, so a call with a null buffer still learns it.
    const auto found = printer->data.find(name);
    if (found == printer->data.end()) {
        return ERROR_FILE_NOT_FOUND;
    }
    *needed = sizeof found->second;
    if (!buffer || size < *needed) {
        return ERROR_INSUFFICIENT_BUFFER;
    }
    std::memcpy(buffer, &found->second, *needed);
    return ERROR_SUCCESS;
}

LONG DocumentPropertiesW(HWND owner, HANDLE handle, const WCHAR*, DEVMODEW* out, const DEVMODEW* in,
                         DWORD mode) {
    const SharedPrinter printer = PrinterOf(handle);
    const bool reads = mode & DM_IN_BUFFER, writes = mode & DM_OUT_BUFFER;
    // A record that states a smaller dmSize is refused, because PrintSettings reads it as a full
    // DEVMODEW.
    if (!printer || (reads && (!in || in->dmSize < sizeof *in)) || (writes && !out)) {
        return -1;
    }
    const auto size = static_cast<LONG>(sizeof(DEVMODEW) + printer->driverPart.size());
    if (mode == 0) {
        return size;
    }
    const bool inPlace = reads && in == out;
    // The result overwrites the input, so the block must be as large as the answer to mode 0. With
    // 10 bytes of driver's part that is 220 + 10 = 230. A separate `out` isn't measured; its room
    // is up to the caller.
    if (inPlace && in->dmSize + in->dmDriverExtra < size) {
        return -1;
    }
    // In place, dmFields is passed over and every field is considered, since the caller's other
    // values would otherwise be replaced by the printer's own. The result is built in memory of
    // its own, so `out` stays untouched when the user cancels.
    PrintSettings settings(*printer, reads ? in : nullptr, inPlace || !reads ? kAllSettings : in->dmFields);
    if (mode & DM_IN_PROMPT && !AskForSettings(owner, printer, settings)) {
        return IDCANCEL;
    }
    if (writes) {
        std::memcpy(out, settings.Bytes().data(), settings.Bytes().size());
    }
    return IDOK;
}

int DeviceCapabilitiesW(const WCHAR* name, const WCHAR*, WORD question, void* list,
                        const DEVMODEW* settings) {
    const SharedPrinter printer = UsablePrinter(name);
    if (!printer) {
        return -1;
    }
    // The unit count comes from the array type of the entry, so one lambda serves paper names and
    // the shorter source names.
    const auto writeName = [](const auto& entry, auto& text) { CopyText(text, std::size(text), entry.name); };
    switch (question) {
    case DC_PAPERS:
        // Numbers, sizes and names all come from PapersOf, so a program that asks with the same
        // settings can match them by position.
        return WriteList<WORD>(PapersOf(*printer, settings), list,
                               [](auto& paper, WORD& id) { id = paper.id; });
    case DC_PAPERSIZE:
        return WriteList<POINT>(PapersOf(*printer, settings), list,
                                [](auto& paper, POINT& size) { size = SizeInTenths(paper); });
    case DC_PAPERNAMES:
        return WriteList<WCHAR[kPaperNameSize]>(PapersOf(*printer, settings), list, writeName);
    case DC_BINS:
        // Numbers run from DMBIN_USER in list order: three sources give 256, 257 and 258.
        // ChosenSource relies on this when it subtracts DMBIN_USER.
        return WriteList<WORD>(printer->sources, list,
                               [next = DMBIN_USER](auto&, WORD& id) mutable { id = next++; });
    case DC_BINNAMES:
        return WriteList<WCHAR[kBinNameSize]>(printer->sources, list, writeName);
    case DC_COLLATE:
        return printer->collates;
    default:
        return -1;
    }
}

HANDLE MakeDevNames(const WCHAR* name) {
    const SharedPrinter printer = UsablePrinter(name);
    if (!printer) {
        return nullptr;
    }
    // Leaves room for the record, 4 units, so the offsets that `append` answers already count from
    // the start of the block.
    std::u16string block(sizeof(DEVNAMES) / sizeof(WCHAR), 0);
    const auto append = [&](const std::u16string& text) {
        const auto offset = static_cast<WORD>(block.size());
        block.append(text.c_str(), text.size() + 1);
        return offset;
    };
    // Braces evaluate from left to right, so the driver's text comes first. For "PDF", "Office"
    // and "file" the offsets are 4, 8 and 15, and the block has 20 units. The record is copied in
    // last, because only now are the offsets known.
    const DEVNAMES offsets = {append(printer->driver), append(printer->name), append(printer->port), 0};
    std::memcpy(block.data(), &offsets, sizeof offsets);
    return GlobalCopyOf(block.data(), block.size() * sizeof(WCHAR));
}

const WCHAR* PrinterInDevNames(HANDLE names) {
    const auto* offsets = static_cast<const DEVNAMES*>(GlobalLock(names));
    // The offset counts units, not bytes, hence the cast before the addition.
    return offsets ? reinterpret_cast<const WCHAR*>(offsets) + offsets->wDeviceOffset : nullptr;
}
