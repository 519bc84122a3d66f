// Private: the selected printer. Every setting goes through its working settings to the driver; what is read
// often is mirrored, and read again from a fresh device context after a change.
#pragma once

#include "print/printers/printer.h"

namespace printdesk {

struct PaperInfo {
    std::u16string name;
    int16_t id;
    double width, height; // inches
};

struct PaperSource {
    WORD id;
    std::u16string name;
};

// What the user has picked in the print dialog in place of the selected printer.
struct ChosenPrinter {
    std::u16string name;
    DeviceMode settings;
};

class CPrinterAccess {
public:
    // Null when the printer can't be opened. The changes of a detached one never reach its printer object.
    static std::unique_ptr<CPrinterAccess> Select(const std::u16string& name, bool detached = false,
                                                  const DeviceMode* chosenSettings = nullptr);

    const std::u16string& GetName() const { return name_; }
    HANDLE GetHandle() const { return object_->GetHandle(); }
    const DEVMODEW& GetDevMode() const { return *settings_.Get(); }
    bool SetDevMode(const DEVMODEW& wanted); // nothing changes when the driver refuses them
    HDC CreateDC();                          // the caller's

    // ---- Paper

    const std::vector<PaperInfo>& Papers() const { return papers_; }
    int32_t GetCurrentPaperIndex();
    void SelectPaper(int16_t id);
    bool SetPaperSize(double width, double height); // inches
    SIZE GetPaperSize();
    RECT GetPrintArea();
    SIZE GetResolution();
    bool IsPortrait();
    void SetPortrait(bool portrait);
    bool EnableFakeMode(bool on) { return std::exchange(fakeMode_, on); }
    // 1, or kTemplateOnCustomPaper when the template's size now stands for the paper's.
    int32_t MatchTemplatePaper(SIZE paper, SIZE resolution, bool isGeneric);

    // ---- Other settings

    int32_t GetCopies() const { return copies_; }
    void SetCopies(int16_t copies);
    int16_t GetPrintQuality() const { return quality_; }
    bool SetPrintQuality(int16_t quality);
    const std::vector<PaperSource>& Sources() const { return sources_; }
    int32_t GetPrintSource() const { return sources_.empty() || source_ < 0 ? -1 : source_; }
    bool SetPrintSource(int32_t source);
    bool IsColor() const { return isColor_; }
    bool IsSupportCollate() const { return canCollate_; }
    bool IsCollate() const { return collates_; }
    bool SetCollate(bool on);

    CPrinter& Object() { return *object_; } // for questions that change nothing
    void SetBorderless(bool on);
    bool SelectCDPrint();
    int32_t GetMediaTypeCount();
    bool SelectMediaType(int32_t index);
    bool SelectMediaTypeByValue(int32_t value);

    // ---- Dialogs

    // The print dialog. 0, 1, or kOtherPrinterChosen with `other` filled.
    int32_t DoPrintSetup(HWND owner, std::optional<ChosenPrinter>& other);
    bool DoPrintSetup2(HWND owner); // the driver's own

private:
    struct Capabilities {
        SIZE resolution, paper;
        RECT printable;
    };
    struct Inches {
        double width, height;
    };

    CPrinterAccess(std::u16string name, std::unique_ptr<CPrinter> object, DeviceMode settings, bool detached);

    int Ask(WORD question, void* list = nullptr) const;
    std::vector<PaperInfo> BuildPaperList() const;
    void ReadSources();
    void RefreshPapers();
    int32_t FindPaperById(int16_t id) const; // 0 when there is none
    void SetUserPaperSize(double width, double height);
    void RefreshDeviceCaps();
    const Capabilities& Measures();
    bool IsPaperFaked() const { return fakeMode_ && customPaper_; }
    bool Offers(DWORD field) const { return settings_->dmFields & field; }
    void Attach();
    bool Commit();
    void TakeSettings(DeviceMode settings);

    const std::u16string name_;
    DeviceMode settings_;
    const std::unique_ptr<CPrinter> object_; // points into the settings
    const bool detached_;

    std::vector<PaperInfo> papers_;
    std::vector<PaperSource> sources_;
    Capabilities capabilities_ = {};
    bool capabilitiesStale_ = true, papersStale_ = true;
    bool fakeMode_ = true;
    std::optional<Inches> customPaper_;

    int32_t paperIndex_ = 0, copies_ = 1;
    int16_t quality_ = -1, source_ = -1;
    bool isPortrait_ = true, isColor_ = true, canCollate_ = false, collates_ = false;
};

} // namespace printdesk
