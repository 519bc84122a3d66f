#include "print/printers/printer.h"
#include "print/printers/epson_printer.h"
#include "print/printers/hp_printer.h"

namespace printdesk {

bool CPrinter::OpenHandle(const std::u16string& name) {
    HANDLE handle = nullptr;
    if (!OpenPrinterW(name.c_str(), &handle, nullptr))
        return false;
    handle_.reset(handle);
    const std::optional<PrinterInfo> info = QueryPrinterInfo(name, handle);
    info_ = info.value_or(PrinterInfo());
    return info.has_value();
}

void CPrinter::CloseHandle() {
    handle_.reset();
    info_ = {};
}

bool CGenericPrinter::Open(const std::u16string& name) {
    if (IsOpen() || !OpenHandle(name))
        return false;
    own_ = GetDriverDevMode(GetHandle(), GetName());
    return own_.has_value();
}

void CGenericPrinter::Close() {
    own_.reset();
    CloseHandle();
}

bool CGenericPrinter::ApplyDevMode() {
    if (!own_)
        return false;
    (*own_)->dmFields = DM_ORIENTATION | DM_PAPERSIZE | DM_PAPERLENGTH | DM_PAPERWIDTH | DM_COPIES |
                        DM_PRINTQUALITY | DM_COLOR;
    return CommitDevMode(GetHandle(), GetName(), *own_->Get()) >= 0;
}

template <class Class>
static std::unique_ptr<CPrinter> Opened(const std::u16string& name) {
    auto printer = std::make_unique<Class>();
    return printer->Open(name) ? std::move(printer) : nullptr;
}

std::unique_ptr<CPrinter> CreatePrinterObject(const std::u16string& name) {
    const PRINTER_TYPE type = DetectPrinterType(name);
    std::unique_ptr<CPrinter> makers = type == kEpsonPrinter ? Opened<CEpsonPrinter>(name)
                                       : type == kHpPrinter  ? Opened<CHpPrinter>(name)
                                                             : nullptr;
    return makers ? std::move(makers) : Opened<CGenericPrinter>(name);
}

} // namespace printdesk
