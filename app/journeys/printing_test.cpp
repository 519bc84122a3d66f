// The print page, and what arrives at a printer: a PDF file, which poppler turns into pictures.
#include "app/journeys/harness/frame_steps.h"
#include "app/journeys/harness/journey.h"
#include "app/journeys/harness/processes.h"
#include "app/journeys/harness/the_panorama.h"
#include "app/shell/dialogs/progress_dialog.h"
#include "platform/printing/printer_table.h"
#include "platform/rects.h"
#include "platform/shell/common_dialogs.h"
#include "platform/system/text.h"
#include "skin/controls/plus/fields.h"

#include <atomic>
#include <span>
#include <unistd.h>

namespace fs = std::filesystem;

namespace {

// Drives the print page of a running program and compares the PDF that reaches the printer with
// the picture it was made from. WithPicture brings the program to an opened picture, the test sets
// up printers and options, and PrintAndJoin prints, lets poppler rasterise the sheets and joins
// them into one poster. ExpectPrintOf then measures that poster with the helper functions: the
// inked area, the mean colours of squares, and the lightness of lines. It also reads the size text
// from the screen, so it has to run while the print page is still open with the printed settings.
constexpr int kDotsPerInch = 150;
// 150 / 5 = 30 dots, a fifth of an inch, which PrintAndJoin skips at the left and top of a sheet.
constexpr int kPaperMargin = kDotsPerInch / 5;
constexpr uint32_t kPaperColor = 0xFFFFFF, kLineColor = 0xFE6720, kGreen = 0x495A3A;

// Points at the three bytes red, green, blue inside the picture's own buffer, so the picture must
// outlive the pointer. Coordinates are not checked. Rows follow each other without padding, and
// size_t{1} comes first so that the product is not computed as int.
const uint8_t* PixelOf(const DecodedPicture& picture, int x, int y) {
    return &picture.rgb[(size_t{1} * y * picture.width + x) * 3];
}

// One of the files that poppler writes.
DecodedPicture ReadSheet(const std::string& path) {
    // A file that cannot be opened leaves the sizes at 0 and gives an empty page, which
    // PrintAndJoin recognises by its size.
    std::ifstream file(path, std::ios::binary);
    std::string kind;
    int width = 0, height = 0, white = 0;
    file >> kind >> width >> height >> white;
    // One whitespace byte ends the header. Left unread, it would shift the pixels by one byte and
    // mix up the channels.
    file.ignore();
    DecodedPicture page = {width, height, std::vector<uint8_t>(size_t{3} * width * height)};
    file.read(reinterpret_cast<char*>(page.rgb.data()), std::ssize(page.rgb));
    return page;
}

// Where the paper is not blank.
RECT InkOf(const DecodedPicture& picture) {
    // Stays an empty rectangle when the whole picture is blank.
    RECT ink = {};
    for (int y = 0; y < picture.height; y++) {
        for (int x = 0; x < picture.width; x++) {
            // The darkest channel decides, so a pure colour counts as ink even if its other
            // channels are full: (255, 249, 255) is ink, (250, 250, 250) still passes as paper.
            if (std::ranges::min(std::span(PixelOf(picture, x, y), 3)) < 250)
                ink = Unite(ink, RectAt({x, y}, {1, 1}));
        }
    }
    return ink;
}

// The mean green of each column, or row, of a part.
std::vector<double> MeansOfLines(const DecodedPicture& picture, const RECT& part, bool columns) {
    std::vector<double> lines(columns ? WidthOf(part) : HeightOf(part));
    for (int y = 0; y < HeightOf(part); y++) {
        for (int x = 0; x < WidthOf(part); x++)
            lines[columns ? x : y] += PixelOf(picture, part.left + x, part.top + y)[1];
    }
    // A column has as many pixels as the part is high, and a row as many as it is wide, hence the
    // crossed divisors.
    for (double& sum : lines)
        sum /= columns ? HeightOf(part) : WidthOf(part);
    return lines;
}

// No line of the print is lighter than the picture is thereabouts.
void ExpectNoLightLine(const std::vector<double>& printed, const std::vector<double>& wanted) {
    // The lines of print and picture do not match exactly after scaling, so neighbours up to two
    // lines away count too.
    constexpr ptrdiff_t kReach = 2;
    for (ptrdiff_t i = 0; i < std::ssize(printed); i++) {
        const ptrdiff_t line = i * std::ssize(wanted) / std::ssize(printed);
        const double lightest =
            *std::max_element(wanted.begin() + std::max<ptrdiff_t>(line - kReach, 0),
                              wanted.begin() + std::min(line + kReach + 1, std::ssize(wanted)));
        // ASSERT leaves this function at the first light line, so a gap in the print gives one
        // message and not one for every line after it.
        ASSERT_LT(printed[i], lightest + 4) << "line " << i << " of " << printed.size();
    }
}

// Between the mean colours of squares, so that a pixel's shift does not count.
int LargestDifference(const DecodedPicture& print, const RECT& ink, const DecodedPicture& picture) {
    // Both areas must be at least 64 x 32 pixels. In a smaller one some squares would hold no
    // pixel, and the mean divides by their area.
    constexpr int kAcross = 64, kDown = 32;
    const auto mean = [](const DecodedPicture& from, const RECT& whole, int column, int row, int channel) {
        // Multiplying before dividing makes the end of one square the start of the next, so the
        // squares cover the area without gap or overlap even if it is not a multiple of 64 or 32.
        const RECT part = {column * WidthOf(whole) / kAcross, row * HeightOf(whole) / kDown,
                           (column + 1) * WidthOf(whole) / kAcross, (row + 1) * HeightOf(whole) / kDown};
        int sum = 0;
        for (int y = part.top; y < part.bottom; y++) {
            for (int x = part.left; x < part.right; x++)
                sum += PixelOf(from, whole.left + x, whole.top + y)[channel];
        }
        return sum / (WidthOf(part) * HeightOf(part));
    };
    int largest = 0;
    // One counter runs over channels, then columns, then rows: i = 200 is channel 2 of square 66,
    // which is column 2 in row 1.
    for (int i = 0; i < kAcross * kDown * 3; i++) {
        const int column = i / 3 % kAcross, row = i / 3 / kAcross;
        largest = std::max(
            largest, std::abs(mean(print, ink, column, row, i % 3) -
                              mean(picture, {0, 0, picture.width, picture.height}, column, row, i % 3)));
    }
    return largest;
}

class Printing : public Journey {
protected:
    // The script runs inside Start, after the splash is gone and the sphere is opened.
    void WithPicture(const std::function<void()>& script) {
        InOwnProcess([&] { DrawSphere(Pictures("sphere.jpg"), {1024, 1024}, 2); });
        Start({}, [&] {
            DismissSplash();
            OpenPicture(Pictures("sphere.jpg"));
            script();
        });
    }

    // Prints at the resolution at which PrintAndJoin has poppler draw, so a dot of the printer
    // becomes a pixel.
    PrinterDescription Office() const { return PdfPrinter(u"Office", Job(), kDotsPerInch); }
    // The path is the same for each print of a test. PrintAndJoin waits for this file to appear,
    // so a job left from an earlier print would end that wait too soon.
    std::string Job() const { return Home("job.pdf"); }

    static void OpenPrintPage() {
        Click("butn_print");
        WaitForPage(kPagePrint);
    }

    // A line that is not in the list fails the test and returns from here before anything is
    // chosen, but the calling script goes on.
    static void Choose(const char* list, const char16_t* line) {
        const intptr_t index = Send(Control<kClassComboBox>(list), kComboFind, 0, line);
        ASSERT_GE(index, 0) << ToUtf8(line);
        ChooseLine(list, static_cast<int>(index));
    }

    // Width over height of the sheets as drawn on the page. The factor 1.0 keeps the division from
    // being done in whole numbers.
    static double ShapeOfSheets() {
        const RECT sheets = PlaceOf(Control("hcata_paperSize"));
        return 1.0 * WidthOf(sheets) / HeightOf(sheets);
    }

    // Prints with Enter, cuts the margins off the sheets, and lays them side by side.
    DecodedPicture PrintAndJoin(int columns, int rows) {
        // At 150 dots an inch lying A4 is 1754 x 1240 dots, and 30 dots less on each side leave
        // 1694 x 1180.
        constexpr SIZE kPrintable = {1694, 1180}; // of A4, lying
        Press("Return");
        // That the file exists does not mean it is complete. The return of the page and the
        // message in the status bar have to come before poppler reads it.
        WaitFor("the job", [&] { return fs::exists(Job()); });
        WaitForPage(kPagePrint);
        WaitForText("status_bar", ToUtf8(GetSkinString(kStringPrintSent)));
        ChildProcess poppler({"pdftoppm", "-r", std::to_string(kDotsPerInch), Job(), Home("sheet")});
        EXPECT_EQ(poppler.Wait(), 0);
        // poppler counts pages from 1 and pads the number to the digits of the last page, so this
        // name fits jobs of up to nine sheets.
        const auto pathOf = [&](int sheet) { return Home("sheet-" + std::to_string(sheet + 1) + ".ppm"); };
        // Looks for one sheet too many: after a 2 x 1 print, sheet-3.ppm must not exist.
        EXPECT_FALSE(fs::exists(pathOf(columns * rows)));
        DecodedPicture poster = {columns * kPrintable.cx, rows * kPrintable.cy, {}};
        poster.rgb.resize(size_t{3} * poster.width * poster.height);
        for (int i = 0; i < columns * rows; i++) {
            const DecodedPicture page = ReadSheet(pathOf(i));
            // The copy below reads 1694 x 1180 pixels from (30, 30) on, so a page under 1724 x
            // 1210 would be read past its end.
            if (page.width < kPrintable.cx + kPaperMargin || page.height < kPrintable.cy + kPaperMargin) {
                ADD_FAILURE() << "Sheet " << i << " is missing or too small";
                break;
            }
            // Sheets come column by column, from top to bottom. In a 3 x 2 poster, sheet 3 lies in
            // row 3 % 2 = 1 and column 3 / 2 = 1, so its corner goes to (1694, 1180).
            for (int y = 0; y < kPrintable.cy; y++)
                std::copy_n(PixelOf(page, kPaperMargin, kPaperMargin + y), 3 * kPrintable.cx,
                            &poster.rgb[3 * (size_t(i % rows * kPrintable.cy + y) * poster.width +
                                             i / rows * kPrintable.cx)]);
        }
        if (const char* folder = std::getenv("JOURNEY_SHOTS"))
            fs::copy_file(Job(), fs::path(folder) / "job.pdf", fs::copy_options::overwrite_existing);
        return poster;
    }

    static void ExpectPrintOf(const DecodedPicture& picture, const DecodedPicture& poster) {
        const RECT ink = InkOf(poster);
        double width = 0, height = 0;
        ASSERT_EQ(std::sscanf(TextOf("view123111").c_str(), "%lf x %lf", &width, &height), 2);
        // For centimetres this is 150 / 2.54 = 59.06 dots, so a width of 20 cm should be 1181 dots
        // of ink, give or take 2.
        const double dotsPerUnit = kDotsPerInch / (TextOf("view123111").ends_with("cm") ? 2.54 : 1);
        EXPECT_NEAR(WidthOf(ink), width * dotsPerUnit, 2);
        EXPECT_NEAR(HeightOf(ink), height * dotsPerUnit, 2);
        EXPECT_LT(LargestDifference(poster, ink, picture), 12);
        // Looks for light lines in both directions, since sheets meet side by side as well as one
        // above the other.
        for (const bool columns : {true, false})
            ExpectNoLightLine(MeansOfLines(poster, ink, columns),
                              MeansOfLines(picture, {0, 0, picture.width, picture.height}, columns));
    }
};

TEST_F(Printing, TwoSheetsGiveThePictureInTheSizeShown) {
    WithPicture([&] {
        const std::string pixels = ShownPixels();
        // Points CUPS at a socket that does not exist. This must happen before a table of test
        // printers is in place, as the first click is about a missing service and the second about
        // a service without printers.
        setenv("CUPS_SERVER", Home("no.socket").c_str(), 1);
        Click("butn_print");
        AnswerMessage(kStringNoPrintService);
        const PrintersForTests none({});
        Click("butn_print");
        AnswerMessage(kStringNoPrinter);
        WaitForPage(kPageResult);

        SetPrinterTable({{Office()}});
        OpenPrintPage();
        EXPECT_EQ(TextOf("comb_papersize"), "A4");
        EXPECT_NEAR(ShapeOfSheets(), 1694.0 / 1180, 0.01);
        const RECT sheet = PlaceOf(Control("hcata_paperSize"));
        EXPECT_GT(sheet.left, PlaceOf(Control("whole_sheets")).left); // no printer reaches the edge
        const int middle = MiddleOf(sheet).y;
        // The picture reaches the side of the sheet at half height, while the corner stays paper.
        WaitFor("the picture", [&] { return ScreenColorAt({sheet.left + 4, middle}) != kPaperColor; });
        EXPECT_EQ(ScreenColorAt({sheet.left + 4, sheet.top + 4}), kPaperColor);
        Screenshot("print");

        // With two sheets side by side the line between them runs through the middle of the area.
        Choose("comb_zoom", u"2 x 1 ");
        WaitFor("the line",
                [] { return ScreenColorAt(MiddleOf(PlaceOf(Control("hcata_paperSize")))) == kLineColor; });
        const std::string largest = TextOf("view123111");
        const POINT corner = ScreenPointOf({0, 0});
        DragSlider("Srcl_Thumb", -80);
        EXPECT_LT(std::stod(TextOf("view123111")), std::stod(largest));
        EXPECT_GT(ScreenPointOf({0, 0}).x, corner.x);
        const std::string dragged = TextOf("view123111");
        Press("Ctrl++");
        EXPECT_GT(std::stod(TextOf("view123111")), std::stod(dragged));
        EXPECT_EQ(TextOf("butn_cancel"), "Cancel");
        // PrintAndJoin is an argument and so has finished before ExpectPrintOf reads the size on
        // the page.
        ExpectPrintOf(ReadJpeg(Pictures("sphere.jpg")), PrintAndJoin(2, 1));
        EXPECT_EQ(TextOf("butn_cancel"), "Back");
        Screenshot("printed");

        Choose("comb_papersize", u"Letter");
        // Letter is 11 x 8.5 inches, less 0.2 on each side.
        EXPECT_NEAR(ShapeOfSheets(), 10.6 / 8.1, 0.01);
        // Has to be set before the click that opens the dialog.
        UseNextDialogForTests([](ShownDialog& dialog) {
            dialog.ChooseLine("paper", u"A3");
            dialog.Press(IDOK);
        });
        Click("butn_printsetup");
        WaitForText("comb_papersize", "A3");
        // A3 is 420 x 297 mm, less 5.1 mm on each side.
        EXPECT_NEAR(ShapeOfSheets(), 409.8 / 286.8, 0.01);
        Click("butn_cancel");
        WaitForPage(kPageResult);
        EXPECT_TRUE(ShownPixels() == pixels);
    });
}

TEST_F(Printing, APosterOfSixSheetsHasFrameTextAndCaption) {
    WithPicture([&] {
        const PrintersForTests printers({Office()});
        OpenFramePage();
        ChooseFrameColor(8);
        AddText("Across the edge of four sheets");
        Drag(MiddleOfText(1), ScreenPointOf({740, 630}));
        AddCaption("Ada");
        const POINT text = MiddleOf(BoxOfText(1));
        Click("butn_save1");
        Click("butn_Ok");
        // The saved file is what the print is compared with below, so it has to be complete first.
        WaitFor("the file", [] { return !ThePanorama().IsModified(); });

        OpenPrintPage();
        Choose("comb_zoom", u"3 x 2 ");
        Screenshot("poster");
        EXPECT_EQ(ScreenColorAt(MiddleOfText(0)), kGreen); // no placeholder
        ExpectPrintOf(ReadJpeg(Pictures("Panorama 1.JPG")), PrintAndJoin(3, 2));
        Click("butn_cancel");
        WaitForPage(kPageFrame);
        // The text is still an item that a click selects, at the place it had before printing.
        Click(ScreenPointOf(text));
        EXPECT_EQ(ThePanorama().ResultDoc().CurrentItem(), 1);
    });
}

TEST_F(Printing, ThePageFollowsTheWindowAndSavesBeforeTheEnd) {
    WithPicture([&] {
        const PrintersForTests printers({Office()});
        OpenFramePage();
        OpenPrintPage();
        const int widthBefore = WidthOf(PlaceOf(Control("hcata_paperSize")));
        Click("chck_maxwindows");
        WaitFor("a smaller sheet",
                [&] { return WidthOf(PlaceOf(Control("hcata_paperSize"))) < widthBefore; });
        EXPECT_NEAR(ScreenPointOf({ShownSize().cx, 0}).x, PlaceOf(Control("hcata_paperSize")).right, 3);
        // Taken with the frame around the picture, to show at the end that the saved file has the
        // frame too.
        const SIZE framed = ShownSize();
        Press("Ctrl+Q");
        AnswerMessage(kStringSaveChanges, "butn_yes");
        // Giving up the save also gives up closing, and leads back to the print page. The second
        // Ctrl+Q then goes through.
        Press("Esc");
        WaitForPage(kPagePrint);
        Press("Ctrl+Q");
        AnswerMessage(kStringSaveChanges, "butn_yes");
        Click("butn_Ok");
        WaitForEnd();
        EXPECT_EQ(ReadJpeg(Pictures("Panorama 1.JPG")).width, framed.cx);
    });
}

TEST_F(Printing, AJobThatIsStoppedOrFailsPrintsNothing) {
    WithPicture([&] {
        PrinterDescription photo = PdfPrinter(u"Photo", Home("missing/job.pdf"), kDotsPerInch);
        // Atomic because the check may set it from another thread, and declared before the table
        // of printers so that it outlives the callback there. On Linux only the main thread has a
        // thread id equal to the process id.
        std::atomic<bool> isOpenedAside = false; // a slow server must not hold up the window
        photo.driverCheck = [&](DEVMODEW&) { isOpenedAside = isOpenedAside || gettid() != getpid(); };
        const PrintersForTests printers({Office(), photo});
        OpenPrintPage();
        Choose("comb_zoom", u"3 x 2 ");
        Press("Return");
        WaitFor("the progress", ProgressIsOpen);
        Press("Esc");
        WaitForPage(kPagePrint);
        EXPECT_EQ(StatusText(), "Ready");

        Choose("comb_printer", u"Photo");
        EXPECT_TRUE(isOpenedAside);
        EXPECT_FALSE(IsShown("comb_mediatype"));
        Choose("comb_zoom", u"1 x 1 ");
        Click("butn_print");
        AnswerMessage(kStringPrintFailed);
        // The table changes while the page still has Photo chosen, so the page names a printer
        // that is no longer there.
        SetPrinterTable({{Office()}});
        Click("butn_print");
        AnswerMessage(kStringPrinterGone);
        SetPrinterTable(std::vector<PrinterDescription>());
        Click("butn_print");
        AnswerMessage(kStringNoPrinter);
        EXPECT_FALSE(fs::exists(Job()));
        // Neither the stopped job nor the failed one may leave a temporary file.
        EXPECT_TRUE(fs::is_empty(Home("tmp")));
    });
}

} // namespace
