// Private: printers that are set through their maker's kit: media types, borderless printing, and discs.
#pragma once

#include "print/printers/epson_kit.h"
#include "print/printers/printer.h"

namespace printdesk {

class CEpsonPrinter : public CPrinter {
public:
    bool Open(const std::u16string& name) override;
    bool IsOpen() const override { return kit_ != nullptr; }
    void Close() override;
    PRINTER_TYPE GetType() const override { return kEpsonPrinter; }
    std::optional<DeviceMode> GetDevMode() override;
    bool ApplyDevMode() override;
    void AttachDevMode(DEVMODEW* settings) override;

    bool IsBorderless() override;
    bool CanBorderless() override;
    bool SetBorderless(bool on) override;
    bool SelectCDPrint() override;

    bool IsSupportMediaType() override;
    int32_t GetMediaTypeCount() override;
    std::optional<std::u16string> GetMediaTypeName(int32_t index) override;
    std::optional<int32_t> GetMediaTypeValue(int32_t index) override;
    int32_t GetCurrentMediaType() override;
    bool SelectMediaType(int32_t index) override;
    bool SelectMediaTypeByValue(int32_t value) override;

private:
    void ChooseOpeningOption();
    void FillUnsetSettings();
    std::optional<PIC_RANGEINF> FreshRange();
    bool RefreshRange();
    std::optional<PIC_DATAINF> Data();
    std::vector<int32_t> MediaValues() const; // the available ones
    bool ChangeItem(int32_t item, int32_t value);
    void PushSettings();
    void PullSettings();

    std::unique_ptr<CPicPresetLink> kit_;
    PIC_PRINTERTYPE type_;
    PIC_RANGEINF range_; // as it was after the last change
};

} // namespace printdesk
