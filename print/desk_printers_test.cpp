/*
 * Checks the choice of printers and papers, the settings kept for them, the setup dialogs, and
 * saving and loading a snapshot of the setup. The tests work on tables of made-up printers, call
 * the desk and read the outcome back as names, numbers or the print area in dots. Dialogs are
 * answered by a prepared function, which must be set before the call that opens one.
 */
#include "platform/shell/common_dialogs.h"
#include "print/test_printing.h"

#include <thread>

using testing::ElementsAre;

namespace {

class Printers : public PrintTest {
protected:
    // Has two paper sources and takes free sizes from 50 by 50 to 330 by 1200 millimetres.
    PrinterDescription PhotoPrinter(std::u16string printerName = u"Photo") const {
        PrinterDescription printer = Printer(std::move(printerName));
        printer.sources = {{u"Rear"}, {u"Tray"}};
        printer.smallestPaper = {5000, 5000};
        printer.largestPaper = {33000, 120000};
        return printer;
    }

    static void AnswerDialog(std::vector<std::pair<std::string, std::u16string>> choices, int button = IDOK) {
        // The choices are captured by copy, as the function runs later, when the dialog opens.
        UseNextDialogForTests([=](ShownDialog& dialog) {
            for (const auto& [list, line] : choices)
                EXPECT_TRUE(dialog.ChooseLine(list, line)) << list;
            dialog.Press(button);
        });
    }

    std::vector<BYTE> Snapshot() {
        auto* block = static_cast<BYTE*>(desk.SavePrinterSetting());
        const std::vector<BYTE> bytes(block, block + kPrinterSettingSize);
        // The block comes from the process heap and belongs to the caller.
        HeapFree(GetProcessHeap(), 0, block);
        return bytes;
    }
};

TEST_F(Printers, TheDefaultComesFirstAndOneThatCannotBeOpenedIsPassedOver) {
    std::vector<PrinterDescription> table = {Printer(u"A"), Printer(u"B"), Printer(u"C")};
    table[2].isDefault = true;
    table[2].driver = u"Maker, Model";
    // Without papers it cannot be opened, though it is listed.
    table[2].papers.clear();
    SetPrinterTable(table);
    // What Init selects on one thread must hold for the others too.
    std::thread([&] { desk.Init(); }).join();
    EXPECT_EQ(desk.GetPrinterNameByIndex(0, name), std::u16string(u"C"));
    EXPECT_EQ(desk.GetPrinterDriverNameByIndex(0, name), std::u16string(u"Maker"));
    EXPECT_EQ(desk.GetPrinterNameByIndex(2, name), std::u16string(u"A"));
    // The first cannot be opened and the others are no index; B, selected by Init, stays.
    EXPECT_FALSE(desk.SelectPrinter(0) || desk.SelectPrinter(3) || desk.SelectPrinter(-1));
    EXPECT_EQ(PrinterName(), u"B");
    EXPECT_TRUE(desk.SelectPrinter(2));
    EXPECT_EQ(desk.GetCurrentPrinterIndex(), 2);

    // Only the printer that cannot be opened is left: Init finds it, answers 1 and empties the
    // list.
    SetPrinterTable({{table[2]}});
    desk.UnInit();
    EXPECT_EQ(desk.Init(), 1);
    EXPECT_EQ(desk.GetPrinterCount(), 0);
}

TEST_F(Printers, WithoutOneEveryCallAnswersItsFailure) {
    Install({});
    int32_t x = 1, y = 1;
    int16_t quality;
    WCHAR path[] = u"/tmp/";
    EXPECT_EQ(PrinterName() + PaperName(), u"");
    EXPECT_THAT(
        (std::array{desk.GetCurrentPrinterIndex(), desk.GetCurrentMediaType(), desk.GetPrintSource()}),
        testing::Each(-1));
    // The list is worked out from left to right, so `x` is read after GetPaperSize and must be 0
    // by then.
    EXPECT_THAT(
        (std::array{desk.Init(), desk.GetSupportPaperCount(), desk.SelectPaperName(u"A4"),
                    desk.GetPixel(&x, &y), desk.GetPaperSize(&x, &y), x, desk.SetPortrait(1),
                    desk.GetPrintQuality(quality), desk.SetMargin(1, 1, 1), desk.SetBorderless(1),
                    desk.SelectCDPrint(), desk.SetCollate(1), desk.DoPrintSetup(nullptr, nullptr, nullptr),
                    desk.DoPrintSetup2(nullptr, nullptr, nullptr), desk.LoadLabelSpec(path),
                    desk.SelectTemplateByName(u"", u""), desk.StartPrint(u"")}),
        testing::Each(0));
    EXPECT_EQ(desk.GetPrintCopies(), 1);
    EXPECT_EQ(desk.LoadPrinterSetting(Snapshot().data(), 0), kSettingPrinterGone);
}

TEST_F(Printers, PapersAreChosenByNameOrSizeAndTurn) {
    EXPECT_THAT(Area(), ElementsAre(20, 20, 807, 1149));
    // Names must match in case, and this printer takes no free sizes.
    EXPECT_FALSE(desk.SelectPaperName(u"a3") || desk.SetPaperSize(5, 20));
    EXPECT_TRUE(desk.SelectPaperName(u"10 x 15 cm") && desk.SetPortrait(0));
    // 150 by 100 millimetres are 591 by 394 dots, less 20 at each edge.
    EXPECT_THAT(Area(), ElementsAre(20, 20, 571, 374));
    // Given lying down, the size still finds Letter.
    EXPECT_TRUE(desk.SetPaperSize(11, 8.5));
    EXPECT_EQ(PaperName(), u"Letter");

    Install({PhotoPrinter()});
    EXPECT_TRUE(desk.SetPaperSize(20, 5));
    EXPECT_THAT(Area(), ElementsAre(20, 20, 480, 1980));
    EXPECT_TRUE(desk.SetPaperSize(5, 1e9)); // as far as the printer can
    // The longest sheet, 1200 millimetres, is 4724 dots.
    EXPECT_EQ(Area()[3], 4724 - 20);
}

TEST_F(Printers, SettingsStayWithinWhatThePrinterOffers) {
    EXPECT_EQ(desk.GetPrintSource(), -1);
    Install({PhotoPrinter()});
    EXPECT_THAT((std::array{desk.SetPrintCopies(0), desk.SetPrintCopies(1000), desk.SetPrintCopies(999)}),
                ElementsAre(0, 0, 1));
    // The second number would equal a real source if it were cut to 16 bits.
    EXPECT_FALSE(desk.SetPrintSource(DMBIN_USER + 2) || desk.SetPrintSource(0x10000 + DMBIN_USER + 1));
    EXPECT_TRUE(desk.SetPrintSource(DMBIN_USER + 1) && desk.SetPrintQuality(DMRES_HIGH) &&
                desk.SetCollate(0));
    desk.SetPortrait(0);
    desk.GetPortrait(); // all is read anew
    int16_t quality = 0;
    desk.GetPrintQuality(quality);
    EXPECT_EQ(
        std::tuple(desk.GetPrintCopies(), desk.GetPrintSource(), quality, desk.IsCollate(), desk.IsColor()),
        std::tuple(999, DMBIN_USER + 1, DMRES_HIGH, 0, 1));

    POINT offset;
    desk.SetMargin(500, -50, 1);
    desk.GetMargin(&offset.x, &offset.y, 0);
    // At 100 dots per inch, 500 dots are cut to one inch, 64 in the other unit, and -50 are half
    // an inch.
    EXPECT_EQ(std::pair(offset.x, offset.y), std::pair(64, -32));
}

TEST_F(Printers, TheDialogsChangePaperAndPrinter) {
    const std::u16string model(40, u'M'); // longer than the name in the settings
    Install({Printer(model + u"1")});
    AnswerDialog({{"paper", u"A3"}}, IDCANCEL);
    EXPECT_EQ(desk.DoPrintSetup(nullptr, u"", u""), 0);
    EXPECT_EQ(PaperName(), u"A4");
    AnswerDialog({{"paper", u"A3"}});
    EXPECT_EQ(desk.DoPrintSetup(nullptr, u"", u""), 1);
    EXPECT_THAT(Area(), ElementsAre(20, 20, 1149, 1634));
    AnswerDialog({{"paper", u"Letter"}});
    EXPECT_EQ(desk.DoPrintSetup2(nullptr, nullptr, nullptr), 1);

    // The second printer is new to the desk's list, so it is added at index 1. Its name differs
    // from the first only in the last letter, which a shortened name lacks.
    SetPrinterTable({{Printer(model + u"1"), PhotoPrinter(model + u"2")}});
    AnswerDialog({{"printer", model + u"2"}, {"source", u"Tray"}});
    EXPECT_EQ(desk.DoPrintSetup2(nullptr, nullptr, nullptr), kOtherPrinterChosen);
    EXPECT_EQ(desk.GetCurrentPrinterIndex(), 1);
    EXPECT_EQ(PaperName(), u"Letter");
    EXPECT_EQ(desk.GetPrintSource(), DMBIN_USER + 1);
}

TEST_F(Printers, ASnapshotRestoresTheSetup) {
    Install({Printer(), PhotoPrinter()});
    desk.SelectPrinter(1);
    desk.SetPaperSize(5, 20);
    desk.SetPortrait(0);
    desk.SetMargin(3, -4, 0);
    desk.EnableIndexPrint(1);
    const std::vector<BYTE> saved = Snapshot();
    desk.Init();
    EXPECT_EQ(desk.LoadPrinterSetting(saved.data(), 1), kSettingRestored);
    EXPECT_THAT(Area(), ElementsAre(20, 20, 1980, 480));
    // With 1 the index print is not brought back; with 0 the whole setup is, as the equal snapshot
    // below shows.
    EXPECT_FALSE(desk.IsIndexPrint());
    EXPECT_EQ(desk.LoadPrinterSetting(saved.data(), 0), kSettingTemplateGone);
    EXPECT_EQ(Snapshot(), saved);
    EXPECT_EQ(desk.LoadPrinterSetting(nullptr, 0), kSettingMissing);
}

TEST_F(Printers, ADamagedSnapshotChangesNoSettings) {
    // The settings begin at kSettings in the snapshot, and kSize is the place of their dmSize; the
    // two bytes after it are dmDriverExtra.
    constexpr size_t kSettings = 2108, kSize = kSettings + offsetof(DEVMODEW, dmSize);
    // The last case touches only dmDriverExtra, which becomes 0x7F7F, or 32639 bytes.
    const struct {
        size_t from, to;
        BYTE fill;
        Mos_ERROR result;
    } cases[] = {{0, kPrinterSettingSize, 0xFF, kSettingPrinterGone},
                 {520, kPrinterSettingSize, 0xFF, kSettingRejected},
                 {kSettings, kPrinterSettingSize, 0, kSettingRejected},
                 {kSize + 2, kSize + 4, 0x7F, kSettingRejected}};
    const std::vector<BYTE> saved = Snapshot();
    // Differs from the saved A4, so a partial load would show.
    desk.SelectPaperName(u"A3");
    for (const auto& each : cases) {
        std::vector<BYTE> damaged = saved;
        std::fill(damaged.begin() + each.from, damaged.begin() + each.to, each.fill);
        EXPECT_EQ(desk.LoadPrinterSetting(damaged.data(), 0), each.result) << each.from;
        EXPECT_EQ(PaperName(), u"A3");
    }
    std::vector<BYTE> wild = saved; // sound sizes, but endless names and wild values
    // The four bytes between the two fills stay as they were: they hold dmSize and dmDriverExtra.
    std::fill(wild.begin() + 520, wild.begin() + kSize, 0x7F);
    std::fill(wild.begin() + kSize + 4, wild.end(), 0x7F);
    EXPECT_EQ(desk.LoadPrinterSetting(wild.data(), 0), kSettingTemplateGone);
    EXPECT_THAT(Area(), ElementsAre(20, 20, 807, 1149));
}

TEST_F(Printers, TheReportsLieBesideTheLibrary) {
    // Writes a report, reads it from the folder of the running program and removes it, so that a
    // later check cannot read an old one.
    const auto report = [](void (*write)(), const char* file) {
        write();
        const auto path = std::filesystem::read_symlink("/proc/self/exe").parent_path() / file;
        std::stringstream text;
        text << std::ifstream(path).rdbuf();
        std::filesystem::remove(path);
        return text.str();
    };
    // The umlaut must arrive in the file as UTF-8.
    SetPrinterTable({{PhotoPrinter(u"Büro")}});
    EXPECT_EQ(report(PrintMediatype, "printmedia.txt"), "print_1 name= Büro\nnot support mediatype set\n\n");
    EXPECT_EQ(report(PrintPaperSource, "papersource.txt"),
              "print_1 name= Büro\nsource_1   value= 256   \t name= Rear\nsource_2   value= 257   \t name= "
              "Tray\n\n");
    SetPrinterTable({{}});
    EXPECT_EQ(report(PrintPaperSource, "papersource.txt"), "No printers found\n");
}

} // namespace
