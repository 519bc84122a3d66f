// The makers' classes, against doubles of a driver and of the kit.
#include "print/printers/epson_kit.h"
#include "print/printers/printer.h"
#include "print/test_printing.h"

using namespace printdesk;

namespace {

constexpr size_t kItem = 40;

// Borders 10 and 11, of which the second is none; media types 50, 51 (not available) and 52.
struct KitState {
    KitState() {
        for (size_t item = 0; item < 13; ++item)
            data.Set(item * kItem, -1);
        List(4, {{10, 1}, {11, 1}});
        List(1712, {{20, 0}, {21, 1}});
        List(7620, {{50, 1}, {51, 0}, {52, 1}});
        List(9132, {{70, 0}, {71, 1}});
        range.Set(8488, 1);
        range.Set(9300, 88);
    }
    void List(size_t at, std::vector<std::pair<int32_t, int32_t>> entries) {
        range.Set(at, static_cast<int32_t>(entries.size()));
        for (size_t i = 0; i < entries.size(); ++i) {
            range.Set(at + 24 + 28 * i, entries[i].first);
            range.Set(at + 28 + 28 * i, entries[i].second);
        }
    }
    int32_t Item(size_t item) const { return data.At(item * kItem); }

    PIC_RANGEINF range;
    PIC_DATAINF data;
    std::vector<BYTE> settings;
    int32_t failure = 0;
};

struct KitDouble : CPicPresetLink {
    explicit KitDouble(KitState& shared) : state(shared) {}

    int32_t PIC_PrinterSpecifies(PIC_PRINTERTYPE&, const char*) override { return state.failure; }
    int32_t PIC_SetToDriver() override { return state.failure; }
    int32_t PIC_GetDevMode(BYTE* settings, int32_t& size) override {
        size = static_cast<int32_t>(state.settings.size());
        if (settings)
            std::ranges::copy(state.settings, settings);
        return 0;
    }
    int32_t PIC_SetDevMode(const BYTE* settings) override {
        state.settings.assign(settings, settings + settings[36] + settings[38]);
        return 0;
    }
    int32_t PIC_GetPrintingInfo(PIC_PRINTINGINF& info) override {
        info.Set(4, 100), info.Set(8, 200), info.Set(12, state.Item(0) == 11 ? 100 : 90);
        return 0;
    }
    int32_t PIC_SetData(const BYTE*, const PIC_DATAINF& data) override {
        for (size_t at = 0; at < sizeof data.bytes; at += kItem) {
            if (data.At(at + 4) == 1)
                state.data.Set(at, data.At(at));
        }
        return 0;
    }
    int32_t PIC_GetData(BYTE*, PIC_DATAINF& data) override { return data = state.data, 0; }
    int32_t PIC_GetRange(PIC_RANGEINF& range) override { return range = state.range, 0; }
    int32_t PIC_GetString(char* text, int32_t, int32_t value) override {
        return std::snprintf(text, kKitTextSize, "Medium %d", value), 0;
    }

    KitState& state;
};

class Makers : public PrintTest {
protected:
    ~Makers() override {
        desk.UnInit();
        makeEpsonKit = noKit_;
    }

    PrinterDescription WithDriver(std::u16string driver) const {
        PrinterDescription printer = Printer();
        printer.driver = std::move(driver);
        return printer;
    }

    void InstallEpson() {
        makeEpsonKit = [this](int32_t) { return std::make_unique<KitDouble>(kit); };
        PrinterDescription printer = WithDriver(u"EPSON Photo");
        printer.driverPart = {1, 2, 3};
        Install({printer});
    }

    // Its record lies at an odd address, and ends with the settings in the middle of a name.
    void InstallHp(DWORD offset, int32_t step) {
        PrinterDescription printer = WithDriver(u"HP Photo");
        printer.mediaTypes = {{u"One"}, {u"Two"}, {u"Three"}};
        printer.data[u"CmdBufOffset"] = offset;
        printer.driverPart = {0, 0x17, 0xCC, 0xDA, 0xBA};
        printer.driverPart.resize(1 + 16 + 4);
        printer.driverCheck = [step](DEVMODEW& settings) {
            BYTE* record = reinterpret_cast<BYTE*>(&settings + 1) + 1;
            if (record[4] != 3)
                return;
            const int32_t value = DMMEDIA_USER + (record[6] - 1) * step;
            const WCHAR answer[] = {u'M', WCHAR(u'0' + record[6])};
            record[5] = step != 0 && record[6] > 3;
            std::memcpy(record + 12, &value, sizeof value);
            std::memcpy(record + 16, answer, sizeof answer);
        };
        Install({printer});
    }

    std::u16string MediaName(int32_t index) { return desk.GetMediaTypeName(index, name) ? name : u""; }

    KitState kit;

private:
    const decltype(makeEpsonKit) noKit_ = makeEpsonKit;
};

TEST_F(Makers, TheDriverNameDecidesAndTheGenericClassStandsIn) {
    const std::tuple<const WCHAR*, PRINTER_TYPE, PRINTER_TYPE> cases[] = {
        {u"Epson for CANON", kCanonPrinter, kGenericPrinter},
        {u"ePSon", kEpsonPrinter, kGenericPrinter}, // there is no kit
        {u"Techprint", kHpPrinter, kHpPrinter},
        {u"Other, HP", kGenericPrinter, kGenericPrinter}};
    for (const auto& [driver, detected, made] : cases) {
        SetPrinterTable({{WithDriver(driver)}});
        EXPECT_EQ(DetectPrinterType(u"office"), detected);
        const auto printer = CreatePrinterObject(u"Office");
        EXPECT_EQ(printer->GetType(), made);
        EXPECT_TRUE(printer->ApplyDevMode() && !printer->IsSupportMediaType());
    }
}

TEST_F(Makers, EpsonFillsWhatIsUnsetAndStartsBorderless) {
    InstallEpson();
    EXPECT_THAT((std::array{kit.Item(0), kit.Item(1), kit.Item(2), kit.Item(7), kit.Item(8), kit.Item(12)}),
                testing::ElementsAre(11, 21, -1, 50, 88, 2));
    EXPECT_EQ(kit.settings.size(), 156u + 3);
    EXPECT_TRUE(desk.IsBorderless() && desk.SelectCDPrint());
    EXPECT_EQ(std::pair(kit.Item(0), kit.Item(7)), std::pair(10, 283));
    const DeviceMode settings = *DevModeAToW(kit.settings);
    EXPECT_EQ(std::tuple(settings->dmPaperSize, settings->dmDefaultSource, settings->dmSize),
              std::tuple(9, 4, 220));
    EXPECT_EQ(settings->dmDeviceName + std::u16string(settings->dmFormName), u"OfficeA4");
    desk.ReloadGenericTemplate(nullptr);
    EXPECT_TRUE(desk.IsBorderless());
}

TEST_F(Makers, EpsonCountsOnlyAvailableMediaTypes) {
    InstallEpson();
    EXPECT_EQ(desk.GetMediaTypeCount(), 2);
    EXPECT_EQ(MediaName(1) + MediaName(2), u"Medium 52");
    EXPECT_TRUE(desk.SelectMediaType(1));
    EXPECT_EQ(desk.GetCurrentMediaType(), 1);

    void* saved = desk.SavePrinterSetting();
    desk.SelectMediaTypeByValue(50);
    EXPECT_EQ(desk.LoadPrinterSetting(saved, 1), kSettingRestored);
    EXPECT_EQ(kit.Item(7), 52);
    kit.range.Set(7620, 1);
    kit.range.Set(4, INT32_MAX); // a count beyond the record does no harm
    EXPECT_EQ(desk.LoadPrinterSetting(saved, 1), kSettingMediaTypeGone);
    HeapFree(GetProcessHeap(), 0, saved);

    kit.settings.resize(156 + 200); // nor do settings that have grown
    kit.settings[38] = 200;
    EXPECT_TRUE(desk.SetBorderless(0));
    EXPECT_EQ(PaperName(), u"A4");
    kit.failure = 4;
    EXPECT_FALSE(desk.SelectMediaType(0));
}

TEST_F(Makers, HpAsksItsDriverForMediaTypes) {
    InstallHp(1, 1);
    desk.SelectPaperName(u"A3");
    EXPECT_EQ(desk.GetMediaTypeCount(), 3);
    EXPECT_EQ(MediaName(2) + MediaName(3) + MediaName(-1), u"M3");
    EXPECT_TRUE(desk.SelectMediaType(2));
    EXPECT_EQ(desk.GetCurrentMediaType(), 2);
    EXPECT_FALSE(desk.SelectMediaTypeByValue(7));
    EXPECT_TRUE(desk.SelectMediaTypeByValue(DMMEDIA_USER + 1));
    EXPECT_EQ(desk.GetCurrentMediaType(), 1);
    EXPECT_EQ(PaperName(), u"A3");

    InstallHp(1, 0); // the same answer for ever
    EXPECT_EQ(desk.GetMediaTypeCount(), 1);
    desk.SelectMediaTypeByValue(DMMEDIA_USER + 1);
    EXPECT_EQ(desk.GetCurrentMediaType(), -1);
    for (const DWORD offset : {2u, 4u, 0xFFFFFFF0u}) { // no signature there, or no room
        InstallHp(offset, 1);
        EXPECT_FALSE(desk.IsSupportMediaType() || desk.SelectMediaTypeByValue(DMMEDIA_USER));
    }
}

} // namespace
