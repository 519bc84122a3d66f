/*
 * Runs whole print jobs through the desk and checks the pages that come out, dot by dot or by the
 * bounds of a colour. A test usually begins a job, draws, finishes it and only then reads the page
 * back; Begin and Finish wrap the calls this needs in their order. Other tests break a job off by
 * cancelling it, by taking the printer away or by a full disk, and check that no file is left
 * behind.
 */
#include "platform/drawing/drawing_owners.h"
#include "print/test_printing.h"

#include <csignal>
#include <sys/resource.h>

using testing::ElementsAre;

namespace {

constexpr uint32_t kRed = 0xFF0000, kBlue = 0x0000FF;

// Colours that jump from dot to dot, so that a shift or a blur shows. The unsigned product wraps,
// and the shift leaves 24 bits for red, green and blue.
uint32_t Noise(int x, int y) {
    return (x * 7919u + y * 104729u) * 2654435761u >> 8;
}

struct Lettering {
    explicit Lettering(uint32_t color) {
        GpFontFamily* family = nullptr;
        GdipCreateFontFamilyFromName(u"DejaVu Sans", nullptr, &family);
        GdipCreateFont(family, 40, 0, UnitPixel, &font);
        GdipDeleteFontFamily(family);
        GdipCreateSolidFill(0xFF000000 | color, &brush);
    }
    Lettering(const Lettering&) = delete;
    ~Lettering() {
        GdipDeleteBrush(brush);
        GdipDeleteFont(font);
    }

    GpFont* font = nullptr;
    GpBrush* brush = nullptr;
};

class Jobs : public PrintTest {
protected:
    void Begin() { ASSERT_TRUE(desk.StartPrint(u"Ferien 東京 (1)") && desk.StartPage()); }
    void Finish() { ASSERT_TRUE(desk.EndPage() && desk.EndPrint(0)); }
    bool NothingIsLeft() const { return std::filesystem::is_empty(folder.Path()); }
};

TEST_F(Jobs, CellsArriveAtTheirPixelsUnchanged) {
    desk.SetPortrait(0);
    Begin();
    // The place is as large as the cell, 201 by 303, so nothing is scaled.
    EXPECT_TRUE(desk.PrintOneCell({100, 50, 301, 353}, Cell(201, 303, Noise), 0));
    EXPECT_TRUE(desk.EndPage() && desk.StartPage());
    // Far larger than the sheet: it must be cut off at the print area.
    EXPECT_TRUE(desk.PrintOneCell({-500, -500, 5000, 5000}, Cell(kRed), 0));
    Finish();

    const PrintedPage first = Page(1);
    ASSERT_EQ(std::pair(first.width, first.height), std::pair(1169, 827));
    EXPECT_THAT(Sides(first.Bounds()), ElementsAre(100, 50, 301, 353));
    int wrong = 0;
    for (int y = 0; y < 303; ++y) {
        for (int x = 0; x < 201; ++x)
            wrong += first.At(100 + x, 50 + y) != Noise(x, y);
    }
    EXPECT_EQ(wrong, 0);
    EXPECT_EQ(Sides(Page(2).Bounds(kRed)), Area());
}

TEST_F(Jobs, ScaledCellsJoinWithoutALine) {
    const auto ramp = [](int start) {
        // Gray rises by 2 per source dot; the factor 0x010101 sets the three colours alike.
        return [=](int x, int) { return uint32_t(start + x) * 2 * 0x010101; };
    };
    Begin();
    desk.PrintOneCell({100, 100, 300, 140}, Cell(40, 8, ramp(0)), 0);
    desk.PrintOneCell({300, 100, 500, 140}, Cell(40, 8, ramp(40)), 0);
    // Squares of 8 by 8 source dots, half black and half white, go into one printed dot.
    desk.PrintOneCell({100, 200, 150, 250},
                      Cell(400, 400, [](int x, int y) { return (x + y) % 2 * kPaperWhite; }), 0);
    Finish();
    const PrintedPage page = Page();
    // Five printed dots show one source dot, so gray rises by 0.4 each; at the seam, 300, it is
    // about 79.
    for (int x = 100; x < 500; ++x)
        ASSERT_NEAR(page.At(x, 139) & 0xFF, (x - 102) * 0.4, 1.5) << x;
    EXPECT_NEAR(page.At(120, 220) & 0xFF, 128, 2); // what shrinks is averaged
}

TEST_F(Jobs, OffsetsMoveCellsAndLinesOnUnevenMarginsAndResolutions) {
    PrinterDescription printer = Printer();
    printer.resolution = {100, 200};
    // In hundredths of a millimetre: 1270 is half an inch, 50 dots across, and 2540 is an inch,
    // 200 dots taken off the 2339 of A4's height.
    printer.papers[0].margins = {1270, 508, 0, 2540};
    Install({printer});
    EXPECT_THAT(Area(), ElementsAre(50, 40, 827, 2139));
    // Arrives as 100 dots to the right and, at a quarter of an inch, 50 dots up.
    desk.SetMargin(100, -16, 0);
    Begin();
    desk.PrintOneCell({100, 100, 500, 500}, Cell(kRed), 0);
    const DrawingObject pen(CreatePen(PS_SOLID, 1, RGB(0, 0, 255)));
    EXPECT_TRUE(desk.DrawLine(pen.get(), {100, 900}, {200, 900}));
    Finish();
    const PrintedPage page = Page(1, "-rx 100 -ry 200");
    EXPECT_THAT(Sides(page.Bounds(kRed)), ElementsAre(200, 50, 600, 450));
    EXPECT_THAT(Sides(page.Bounds(kBlue)), ElementsAre(200, 850, 300, 851));
}

TEST_F(Jobs, ACellWithoutColorTableIsGrayAndADamagedOneEndsThePage) {
    const HANDLE cell = Cell(0x404040);
    auto& header = *static_cast<BITMAPINFOHEADER*>(GlobalLock(cell));
    Begin();
    // The bytes 0x40 are now read as gray level 64 of 256, which gives the same colour again.
    header.biBitCount = 8;
    header.biHeight = 2;
    desk.SetPrintMode(1);
    EXPECT_TRUE(desk.PrintOneCellNoPrinterICM({30, 30, 60, 60}, cell, 0));
    EXPECT_EQ(SetICMMode(desk.GetPrinterDC(), ICM_QUERY), ICM_DONE_OUTSIDEDC);
    // More rows than the block holds, so Lock refuses it and the page is ended; the EndPage below
    // therefore fails.
    header.biHeight = 5000;
    EXPECT_FALSE(desk.PrintOneCell({30, 30, 90, 90}, cell, 0));
    EXPECT_EQ(SetICMMode(desk.GetPrinterDC(), ICM_QUERY), ICM_OFF);
    EXPECT_FALSE(desk.EndPage());
    EXPECT_TRUE(desk.EndPrint(0));
    EXPECT_THAT(Sides(Page().Bounds(0x404040)), ElementsAre(30, 30, 60, 60));
}

TEST_F(Jobs, TextTurnsAboutTheMiddleOfItsBoxHoweverItIsAligned) {
    const Lettering red(kRed);
    GpStringFormat* format;
    GdipCreateStringFormat(0, 0, &format);
    const auto print = [&](int angle, int mirror, int alignment, const GpPointF* shadow = nullptr) {
        GdipSetStringFormatAlign(format, alignment);
        Begin();
        EXPECT_EQ(desk.DrawString(u"HHHHHH", -1, red.font, {300, 400}, format, red.brush, angle, mirror,
                                  shadow, 100, TextRenderingHintAntiAlias),
                  Ok);
        Finish();
        return Page().Bounds();
    };
    const RECT plain = print(0, 0, StringAlignmentNear);
    EXPECT_NEAR(plain.left, 303, 3);
    for (const auto [angle, mirror, alignment] :
         {std::array{0, 1, StringAlignmentFar}, {90, 0, StringAlignmentCenter}, {180, 1, 0}, {270, 1, 0}}) {
        const RECT turned = print(angle, mirror, alignment);
        // The sum of two edges is twice the middle, so 6 allows it to stray by 3 dots.
        EXPECT_NEAR(turned.left + turned.right, plain.left + plain.right, 6) << angle;
        EXPECT_NEAR(turned.top + turned.bottom, plain.top + plain.bottom, 6) << angle;
        EXPECT_NEAR(angle % 180 ? HeightOf(turned) : WidthOf(turned), WidthOf(plain), 2) << angle;
    }
    const GpPointF shadow = {310, 420};
    // The shadow lies 10 to the right and 20 below, so only those edges of the bounds move.
    EXPECT_THAT(Sides(print(0, 0, 0, &shadow)),
                ElementsAre(plain.left, plain.top, plain.right + 10, plain.bottom + 20));
    EXPECT_EQ(desk.DrawString(u"H", 1, red.font, {}, format, red.brush, 0, 0, nullptr, 0, 0),
              InvalidParameter); // no job
    GdipDeleteStringFormat(format);
}

TEST_F(Jobs, ABannerIsDrawnOnToItsEnd) {
    // Beyond 32767, so a place kept in 16 bits would go wrong.
    constexpr int kLength = 35000; // dots, as of three metres of roll paper
    PrinterDescription printer = Printer();
    printer.papers = {{u"Roll", {2540, kLength / kTestDots * 2540}}};
    Install({printer});
    desk.SetPortrait(0);
    const Lettering blue(kBlue);
    Begin();
    EXPECT_TRUE(desk.PrintOneCell({kLength - 400, 0, kLength, 100}, Cell(kRed), 0));
    for (const float x : {100, kLength - 200})
        desk.DrawString(u"HHH", -1, blue.font, {x, 20}, nullptr, blue.brush, 0, 0, nullptr, 0,
                        TextRenderingHintAntiAlias);
    Finish();
    const PrintedPage page = Page();
    EXPECT_THAT(Sides(page.Bounds(kRed)), ElementsAre(kLength - 400, 0, kLength, 100));
    EXPECT_NEAR(page.Bounds(kBlue).left, 104, 4);
    EXPECT_GT(page.Bounds(kBlue).right, kLength - 200);
}

TEST_F(Jobs, ACancelledJobPrintsNothing) {
    Begin();
    EXPECT_TRUE(desk.EndPage() && desk.StartPage());
    EXPECT_TRUE(desk.EndPrint(1));
    EXPECT_EQ(desk.GetPrinterDC(), nullptr);
    EXPECT_FALSE(desk.StartPage() || desk.PrintOneCell({0, 0, 9, 9}, Cell(kRed), 0));
    EXPECT_TRUE(desk.EndPrint(0));
    EXPECT_TRUE(NothingIsLeft());
}

TEST_F(Jobs, APrinterThatGoesAwayFailsTheJobAndTheNext) {
    Begin();
    // The table is emptied with the job open: the page can still end, but the job cannot.
    SetPrinterTable({{}});
    EXPECT_TRUE(desk.EndPage());
    EXPECT_FALSE(desk.EndPrint(0));
    EXPECT_FALSE(desk.StartPrint(u"again"));
    EXPECT_TRUE(CPrintDesk::GetInstalledPrinters().empty());
    EXPECT_TRUE(NothingIsLeft());
    desk.SetPortrait(0);
    EXPECT_THAT(Area(), ElementsAre(20, 20, 4820, 6140)); // layouts go on, as for Letter
}

TEST_F(Jobs, AFullDiskFailsThePageAndTheJob) {
    Begin();
    // Noise hardly packs, so the page needs more than the 4096 bytes allowed below.
    desk.PrintOneCell({20, 20, 420, 420}, Cell(400, 400, Noise), 0);
    rlimit before;
    getrlimit(RLIMIT_FSIZE, &before);
    const rlimit small = {4096, before.rlim_max};
    // By default the signal would end the process; ignored, it lets the write fail instead.
    const auto handler = std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &small);
    const bool isStored = desk.EndPage();
    // Restored before the checks, since the limit holds for the whole process.
    setrlimit(RLIMIT_FSIZE, &before);
    std::signal(SIGXFSZ, handler);
    EXPECT_FALSE(isStored || desk.StartPage() || desk.EndPrint(0));
    EXPECT_TRUE(NothingIsLeft());
}

TEST_F(Jobs, TheColorPageShowsNinePicturesAndLeavesTheSettings) {
    setenv("LC_MEASUREMENT", "de_DE.UTF-8", 1);
    // LC_ALL would take precedence over LC_MEASUREMENT, which asks for metric paper here.
    unsetenv("LC_ALL");
    tagColorManageDib square = {Cell(kRed), 10, 10, u"a"}, wide = {Cell(kBlue), 60, 10, u"Wide"};
    tagColorManageDib tenth = {Cell(0x00FF00), 1, 1};
    std::vector<tagColorManageDib*> pictures(9, &wide);
    pictures[0] = &square;
    // The tenth has no place on the sheet, so its green must not appear.
    pictures.push_back(&tenth);
    EXPECT_TRUE(desk.PrintColorManage(&pictures, nullptr));
    const PrintedPage page = Page(); // a grid of 970 x 670 in the middle of 1169 x 827
    // A cell is 300 by 200. The square fills its height and starts 50 into the cell at 99, 78.
    EXPECT_THAT(Sides(page.Bounds(kRed)), ElementsAre(149, 78, 349, 278));
    EXPECT_THAT(Sides(page.Bounds(kBlue)), ElementsAre(99, 153, 1069, 673));
    EXPECT_TRUE(IsEmpty(page.Bounds(0x00FF00)));
    EXPECT_GT(page.Bounds().bottom, 690); // the captions
    EXPECT_TRUE(desk.GetPortrait());

    PrinterDescription small = Printer();
    // Only the last paper remains, which is too far from A4 for the colour page.
    small.papers = {small.papers.back()};
    Install({small});
    EXPECT_FALSE(desk.PrintColorManage(&pictures, nullptr));
}

} // namespace
