// The desk: paper and other settings of the selected printer. Without one every call answers its failure.
#include "platform/numbers.h"
#include "print/core.h"
#include "print/names.h"

#include <algorithm>

using namespace printdesk;

static constexpr int32_t kMostCopies = 999;

// For a change that can't fail.
template <class Change>
static int32_t WithPrinter(Change change) {
    if (Printer())
        change(*Printer());
    return Printer() != nullptr;
}

static const PaperInfo* PaperAt(int32_t index) {
    return Printer() && IsIndexOf(Printer()->Papers(), index) ? &Printer()->Papers()[index] : nullptr;
}

int32_t CPrintDesk::EnableFakeMode(int32_t on) {
    return Printer() && Printer()->EnableFakeMode(on);
}

int32_t CPrintDesk::IsColor() {
    return Printer() && Printer()->IsColor();
}

// ---- Paper

int32_t CPrintDesk::GetSupportPaperCount() {
    return Printer() ? static_cast<int32_t>(Printer()->Papers().size()) : 0;
}

int32_t CPrintDesk::GetSupportPaperName(int32_t index, WCHAR* buffer) {
    const PaperInfo* paper = PaperAt(index);
    return paper && CopyName(buffer, paper->name);
}

int32_t CPrintDesk::GetCurrentPaperName(WCHAR* buffer) {
    CopyName(buffer, u"");
    return Printer() && GetSupportPaperName(Printer()->GetCurrentPaperIndex(), buffer);
}

int32_t CPrintDesk::SelectPaperName(const WCHAR* name) {
    if (!name || !Printer())
        return 0;
    const auto found = std::ranges::find(Printer()->Papers(), NameOf(name), &PaperInfo::name);
    if (found == Printer()->Papers().end())
        return 0;
    Printer()->SelectPaper(found->id);
    return 1;
}

int32_t CPrintDesk::GetPrintArea(RECT* area) {
    if (area)
        *area = Printer() ? Printer()->GetPrintArea() : RECT{};
    return area && Printer();
}

int32_t CPrintDesk::GetPaperSize(int32_t* width, int32_t* height) {
    return GiveBoth(Printer() ? Printer()->GetPaperSize() : SIZE{}, width, height) && Printer();
}

int32_t CPrintDesk::SetPaperSize(double width, double height) {
    return Printer() && Printer()->SetPaperSize(width, height);
}

int32_t CPrintDesk::GetPaperSizeByIndex(int32_t index, double& width, double& height) {
    const PaperInfo* paper = PaperAt(index);
    if (paper) {
        width = paper->width;
        height = paper->height;
    }
    return paper != nullptr;
}

int32_t CPrintDesk::GetPixel(int32_t* x, int32_t* y) {
    return GiveBoth(Printer() ? Printer()->GetResolution() : SIZE{}, x, y) && Printer();
}

int32_t CPrintDesk::GetPortrait() {
    return Printer() && Printer()->IsPortrait();
}

int32_t CPrintDesk::SetPortrait(int32_t portrait) {
    return WithPrinter([&](CPrinterAccess& printer) { printer.SetPortrait(portrait); });
}

// ---- Media types

int32_t CPrintDesk::IsSupportMediaType() {
    return Printer() && Printer()->Object().IsSupportMediaType();
}

int32_t CPrintDesk::GetMediaTypeCount() {
    return Printer() ? Printer()->GetMediaTypeCount() : 0;
}

int32_t CPrintDesk::GetMediaTypeName(int32_t index, WCHAR* buffer) {
    const auto name = Printer() ? Printer()->Object().GetMediaTypeName(index) : std::nullopt;
    return name && CopyName(buffer, *name);
}

int32_t CPrintDesk::GetMediaTypeValue(int32_t index, int32_t& value) {
    const auto found = Printer() ? Printer()->Object().GetMediaTypeValue(index) : std::nullopt;
    value = found.value_or(value);
    return found.has_value();
}

int32_t CPrintDesk::GetCurrentMediaType() {
    return Printer() ? Printer()->Object().GetCurrentMediaType() : -1;
}

int32_t CPrintDesk::SelectMediaType(int32_t index) {
    return Printer() && Printer()->SelectMediaType(index);
}

int32_t CPrintDesk::SelectMediaTypeByValue(int32_t value) {
    return Printer() && Printer()->SelectMediaTypeByValue(value);
}

// ---- Quality, source, copies

int32_t CPrintDesk::GetPrintQuality(int16_t& quality) {
    return WithPrinter([&](CPrinterAccess& printer) { quality = printer.GetPrintQuality(); });
}

int32_t CPrintDesk::SetPrintQuality(int16_t quality) {
    return Printer() && Printer()->SetPrintQuality(quality);
}

int32_t CPrintDesk::GetPrintSource() {
    return Printer() ? Printer()->GetPrintSource() : -1;
}

int32_t CPrintDesk::SetPrintSource(int32_t source) {
    return Printer() && Printer()->SetPrintSource(source);
}

int32_t CPrintDesk::GetPrintCopies() {
    return Printer() ? Printer()->GetCopies() : 1;
}

int32_t CPrintDesk::SetPrintCopies(int32_t copies) {
    if (copies < 1 || copies > kMostCopies)
        return 0;
    const int32_t before = GetPrintCopies();
    if (Printer() && copies != before)
        Printer()->SetCopies(static_cast<int16_t>(copies));
    return before;
}

int32_t CPrintDesk::IsSupportCollate() {
    return Printer() && Printer()->IsSupportCollate();
}

int32_t CPrintDesk::IsCollate() {
    return Printer() && Printer()->IsCollate();
}

int32_t CPrintDesk::SetCollate(int32_t on) {
    return Printer() && Printer()->SetCollate(on);
}

// ---- Offsets and borders

int32_t CPrintDesk::SetMargin(int32_t x, int32_t y, int32_t inPixels) {
    if (!Printer())
        return 0;
    const SIZE perInch =
        inPixels ? Printer()->GetResolution() : SIZE{kPrintOffsetsPerInch, kPrintOffsetsPerInch};
    offsetX_ = Rescaled(std::clamp(x, -perInch.cx, perInch.cx), perInch.cx, kPrintOffsetsPerInch);
    offsetY_ = Rescaled(std::clamp(y, -perInch.cy, perInch.cy), perInch.cy, kPrintOffsetsPerInch);
    return 1;
}

int32_t CPrintDesk::GetMargin(int32_t* x, int32_t* y, int32_t inPixels) {
    if (!inPixels)
        return GiveBoth({offsetX_, offsetY_}, x, y);
    const SIZE dots = Printer() ? Printer()->GetResolution() : SIZE{};
    return GiveBoth({Rescaled(offsetX_, kPrintOffsetsPerInch, dots.cx),
                     Rescaled(offsetY_, kPrintOffsetsPerInch, dots.cy)},
                    x, y) &&
           Printer();
}

int32_t CPrintDesk::IsBorderless() {
    return Printer() && Printer()->Object().IsBorderless();
}

int32_t CPrintDesk::CanBorderless() {
    return Printer() && Printer()->Object().CanBorderless();
}

int32_t CPrintDesk::SetBorderless(int32_t on) {
    return WithPrinter([&](CPrinterAccess& printer) { printer.SetBorderless(on); });
}

int32_t CPrintDesk::SelectCDPrint() {
    return Printer() && Printer()->SelectCDPrint();
}
