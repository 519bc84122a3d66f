// Selecting the printer, its settings other than the paper, and its dialogs.
#include "print/printers/printer_access.h"
#include "platform/shell/common_dialogs.h"
#include "platform/system/memory.h"
#include "print/names.h"

#include <algorithm>

namespace printdesk {

namespace {

// For a dialog that gave no paper: the printer's own settings, with what the user can have chosen.
void CompleteSettings(ChosenPrinter& chosen) {
    CGenericPrinter printer;
    if (!printer.Open(chosen.name))
        return;
    const DEVMODEW kept = *chosen.settings.Get();
    DeviceMode& settings = chosen.settings = *printer.GetDevMode();
    settings->dmFields |= DM_PAPERSIZE | DM_ORIENTATION | DM_COPIES;
    settings->dmPaperSize = kept.dmPaperSize;
    settings->dmOrientation = kept.dmOrientation;
    settings->dmCopies = kept.dmCopies;
    if (kept.dmPaperSize == DMPAPER_USER) {
        settings->dmFields |= DM_PAPERLENGTH | DM_PAPERWIDTH;
        settings->dmPaperWidth = kept.dmPaperWidth;
        settings->dmPaperLength = kept.dmPaperLength;
    }
    CommitDevMode(printer.GetHandle(), chosen.name, *settings.Get());
}

std::optional<ChosenPrinter> AskForPrinter(HWND owner, const std::u16string& name, const DEVMODEW& settings) {
    PRINTDLGW dialog = {.hwndOwner = owner,
                        .hDevMode = GlobalCopyOf(&settings, SizeOf(settings)),
                        .hDevNames = MakeDevNames(name.c_str()),
                        .Flags = PD_PRINTSETUP};
    std::optional<ChosenPrinter> chosen;
    if (PrintDlgW(&dialog)) {
        chosen = {Fitted(NameOf(PrinterInDevNames(dialog.hDevNames))),
                  DeviceMode::CopyOf(*static_cast<const DEVMODEW*>(GlobalLock(dialog.hDevMode)))};
    }
    GlobalFree(dialog.hDevMode);
    GlobalFree(dialog.hDevNames);
    return chosen;
}

} // namespace

CPrinterAccess::CPrinterAccess(std::u16string name, std::unique_ptr<CPrinter> object, DeviceMode settings,
                               bool detached)
    : name_(std::move(name)), settings_(std::move(settings)), object_(std::move(object)),
      detached_(detached) {
    object_->AttachDevMode(settings_.Get());
}

std::unique_ptr<CPrinterAccess> CPrinterAccess::Select(const std::u16string& name, bool detached,
                                                       const DeviceMode* chosenSettings) {
    std::unique_ptr<CPrinter> object = CreatePrinterObject(name);
    const std::optional<DeviceMode> own = object ? GetDriverDevMode(object->GetHandle(), name) : std::nullopt;
    if (!own)
        return nullptr;
    std::unique_ptr<CPrinterAccess> printer(
        new CPrinterAccess(name, std::move(object), chosenSettings ? *chosenSettings : *own, detached));
    if (!chosenSettings)
        printer->SetBorderless(true);
    printer->papers_ = printer->BuildPaperList();
    if (printer->papers_.empty())
        return nullptr;
    printer->canCollate_ = printer->Ask(DC_COLLATE) > 0;
    printer->RefreshDeviceCaps();
    printer->ReadSources();
    return printer;
}

int CPrinterAccess::Ask(WORD question, void* list) const {
    return DeviceCapabilitiesW(name_.c_str(), object_->GetPort().c_str(), question, list, settings_.Get());
}

void CPrinterAccess::ReadSources() {
    const int count = Ask(DC_BINS);
    if (count <= 0)
        return;
    std::vector<WORD> ids(count, UINT16_MAX);
    std::vector<WCHAR> names(size_t(std::max(count, Ask(DC_BINNAMES))) * kBinNameSize + 1);
    Ask(DC_BINS, ids.data());
    Ask(DC_BINNAMES, names.data());
    for (size_t i = 0; i < ids.size(); ++i)
        sources_.push_back({ids[i], std::u16string(TextInField(&names[i * kBinNameSize], kBinNameSize + 1))});
}

void CPrinterAccess::Attach() {
    if (!detached_)
        object_->AttachDevMode(settings_.Get());
}

bool CPrinterAccess::Commit() {
    const bool isAccepted = CommitDevMode(GetHandle(), name_, *settings_.Get()) == IDOK;
    Attach();
    return isAccepted;
}

void CPrinterAccess::TakeSettings(DeviceMode settings) {
    settings_ = std::move(settings);
    object_->AttachDevMode(settings_.Get()); // also when detached: the ones that it knew are gone
    RefreshPapers();
    RefreshDeviceCaps();
}

bool CPrinterAccess::SetDevMode(const DEVMODEW& wanted) {
    std::optional<DeviceMode> merged = GetDriverDevMode(GetHandle(), name_);
    if (!merged || DocumentPropertiesW(nullptr, GetHandle(), name_.c_str(), merged->Get(), &wanted,
                                       DM_IN_BUFFER | DM_OUT_BUFFER) != IDOK)
        return false;
    TakeSettings(std::move(*merged));
    return true;
}

HDC CPrinterAccess::CreateDC() {
    isPortrait_ = settings_->dmOrientation == DMORIENT_PORTRAIT;
    paperIndex_ = FindPaperById(settings_->dmPaperSize);
    copies_ = std::max<int32_t>(settings_->dmCopies, 1);
    source_ = settings_->dmDefaultSource;
    quality_ = settings_->dmPrintQuality;
    isColor_ = settings_->dmColor == DMCOLOR_COLOR;
    collates_ = canCollate_ && settings_->dmCollate == 1;
    return CreateDCW(u"WINSPOOL", name_.c_str(), nullptr, settings_.Get());
}

void CPrinterAccess::SetCopies(int16_t copies) {
    if (!Offers(DM_COPIES) || copies == settings_->dmCopies)
        return;
    settings_->dmCopies = copies;
    Commit();
    copies_ = std::max<int32_t>(settings_->dmCopies, 1);
}

bool CPrinterAccess::SetPrintQuality(int16_t quality) {
    if (!Offers(DM_PRINTQUALITY))
        return false;
    const bool isAccepted = std::exchange(settings_->dmPrintQuality, quality) == quality || Commit();
    quality_ = settings_->dmPrintQuality;
    return isAccepted;
}

bool CPrinterAccess::SetPrintSource(int32_t source) {
    if (!Offers(DM_DEFAULTSOURCE))
        return false;
    if (source == settings_->dmDefaultSource)
        return true;
    if (std::ranges::count(sources_, source, &PaperSource::id) == 0)
        return false;
    settings_->dmDefaultSource = static_cast<int16_t>(source);
    const bool isAccepted = Commit();
    source_ = settings_->dmDefaultSource;
    return isAccepted;
}

bool CPrinterAccess::SetCollate(bool on) {
    if (!canCollate_ || !Offers(DM_COLLATE))
        return false;
    if (std::exchange(settings_->dmCollate, on) != on)
        Commit();
    collates_ = on;
    return true;
}

void CPrinterAccess::SetBorderless(bool on) {
    if (!object_->CanBorderless() || object_->IsBorderless() == on)
        return;
    object_->SetBorderless(on);
    capabilitiesStale_ = true;
    RefreshPapers();
}

bool CPrinterAccess::SelectCDPrint() {
    SetBorderless(false);
    capabilitiesStale_ = true; // discs have a paper of their own
    return object_->SelectCDPrint();
}

int32_t CPrinterAccess::GetMediaTypeCount() {
    return object_->IsSupportMediaType() ? object_->GetMediaTypeCount() : 0;
}

bool CPrinterAccess::SelectMediaType(int32_t index) {
    return index >= 0 && index < GetMediaTypeCount() && object_->SelectMediaType(index);
}

bool CPrinterAccess::SelectMediaTypeByValue(int32_t value) {
    const bool isSelected = object_->SelectMediaTypeByValue(value);
    capabilitiesStale_ |= isSelected;
    return isSelected;
}

int32_t CPrinterAccess::DoPrintSetup(HWND owner, std::optional<ChosenPrinter>& other) {
    std::optional<ChosenPrinter> chosen = AskForPrinter(owner, name_, GetDevMode());
    if (!chosen || detached_)
        return 0;
    // By the whole name: the one in the settings is cut, and printers of one model differ only at the end.
    if (SameIgnoringCase(chosen->name, name_)) {
        TakeSettings(std::move(chosen->settings));
        return 1;
    }
    if (!(chosen->settings->dmFields & DM_PAPERSIZE))
        CompleteSettings(*chosen);
    other = std::move(chosen);
    return kOtherPrinterChosen;
}

bool CPrinterAccess::DoPrintSetup2(HWND owner) {
    DeviceMode edited = settings_;
    if (DocumentPropertiesW(owner, GetHandle(), name_.c_str(), edited.Get(), edited.Get(),
                            DM_IN_PROMPT | DM_IN_BUFFER | DM_OUT_BUFFER) != IDOK)
        return false;
    TakeSettings(std::move(edited));
    return true;
}

} // namespace printdesk
