// The desk: the whole setup as one block that a caller stores, and trusts no more than any file.
#include "platform/system/memory.h"
#include "print/core.h"
#include "print/names.h"

#include <algorithm>
#include <bit>
#include <cstring>

using namespace printdesk;

namespace {

// As it is stored. The device settings in it are the platform's bytes.
struct PrinterSettingBlob {
    WCHAR printer[kPrintNameSize], brand[kPrintNameSize], layout[kPrintNameSize], mediaType[kPrintNameSize];
    int32_t offsetX, offsetY, indexPrint;
    _IndexPrintInfo indexInfo;
    DEVMODEW settings; // all zero when they did not fit
    BYTE driverPart[4096];
};

constexpr size_t kRoomForSettings = sizeof(DEVMODEW) + sizeof PrinterSettingBlob::driverPart;

static_assert(sizeof(PrinterSettingBlob) == kPrinterSettingSize &&
              offsetof(PrinterSettingBlob, offsetX) == 2080 &&
              offsetof(PrinterSettingBlob, settings) == 2108 && std::endian::native == std::endian::little);

PrinterSettingBlob ReadBlob(const void* block) {
    PrinterSettingBlob blob;
    std::memcpy(&blob, block, sizeof blob);
    for (WCHAR* text : {blob.printer, blob.brand, blob.layout, blob.mediaType})
        text[kPrintNameSize - 1] = 0;
    return blob;
}

bool SelectMediaTypeNamed(CPrinterAccess& printer, std::u16string_view name) {
    for (int32_t i = 0, count = printer.GetMediaTypeCount(); i < count; ++i) {
        if (printer.Object().GetMediaTypeName(i) == name) {
            printer.SelectMediaType(i);
            return true;
        }
    }
    return false;
}

} // namespace

void* CPrintDesk::SavePrinterSetting() {
    void* block = HeapAlloc(GetProcessHeap(), HEAP_ZERO_MEMORY, kPrinterSettingSize);
    if (!block)
        return nullptr;
    auto& blob = *static_cast<PrinterSettingBlob*>(block);
    GetCurrentPrinterName(blob.printer);
    GetCurrentTemplateName(blob.brand, blob.layout);
    if (Printer() && SizeOf(Printer()->GetDevMode()) <= kRoomForSettings) {
        std::memcpy(static_cast<BYTE*>(block) + offsetof(PrinterSettingBlob, settings),
                    &Printer()->GetDevMode(), SizeOf(Printer()->GetDevMode()));
    }
    if (IsSupportMediaType())
        GetMediaTypeName(GetCurrentMediaType(), blob.mediaType);
    blob.offsetX = offsetX_;
    blob.offsetY = offsetY_;
    blob.indexPrint = indexPrint_;
    blob.indexInfo = indexInfo_;
    return block;
}

Mos_ERROR CPrintDesk::LoadPrinterSetting(const void* block, int32_t withoutTemplate) {
    if (!block)
        return kSettingMissing;
    const PrinterSettingBlob blob = ReadBlob(block);
    const auto listed = std::ranges::find(Core().printers, NameOf(blob.printer), &ListedPrinter::name);
    if (!SelectPrinter(static_cast<int32_t>(listed - Core().printers.begin())))
        return kSettingPrinterGone;
    if (SizeOf(blob.settings) > kRoomForSettings || !Printer()->SetDevMode(blob.settings))
        return kSettingRejected;
    ReloadGenericTemplate(nullptr);
    const bool hasMediaType = !IsSupportMediaType() || SelectMediaTypeNamed(*Printer(), blob.mediaType);
    SetMargin(blob.offsetX, blob.offsetY, 0);
    brandName_[0] = templateName_[0] = 0;
    if (!withoutTemplate) {
        indexPrint_ = blob.indexPrint;
        indexInfo_ = blob.indexInfo;
        if (SelectTemplateByName(blob.brand, blob.layout) == 0)
            return kSettingTemplateGone;
    }
    return hasMediaType ? kSettingRestored : kSettingMediaTypeGone;
}
