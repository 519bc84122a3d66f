/*
 * Checks which paper CPrinterChoice shows after a change of printer, and that the way back brings
 * the first paper again. Lengths are in hundredths of a millimetre, so 21000 by 29700 is A4. The
 * cases of one orientation share one CPrinterChoice, and the checks behind their loop start from
 * what the last case has chosen.
 */
#include "app/result/printing/printer_choice.h"

#include "app/shell/windows/application.h"
#include "platform/printing/printer_table.h"

#include <gtest/gtest.h>

TEST(PrinterChoice, AnotherPrinterKeepsTheSizeOfThePaper) {
    CSkinAppBase app; // shows a progress dialog when the machine is busy
    app.InitInstance();
    constexpr RECT kEdges = {500, 500, 500, 500};
    // The plotter is copied before the photo printer gets its papers, so it keeps the list that
    // PdfPrinter gives.
    PrinterDescription pdf = PdfPrinter(u"PDF", ""), photo = PdfPrinter(u"Photo", ""), plotter = photo,
                       beyond = PdfPrinter(u"Beyond the edges", ""), cards = PdfPrinter(u"Cards", "");
    pdf.papers = {{u"Letter, borderless", {21590, 27940}}, {u"A4, borderless", {20990, 29704}},
                  {u"Legal, borderless", {21590, 35560}},  {u"JIS B5, borderless", {18274, 25647}},
                  {u"A5, borderless", {14852, 20990}},     {u"A4, borderless (2)", {21554, 30058}}};
    photo.papers = {{u"10 x 15 cm", {10000, 15000}, kEdges}, {u"Letter", {21590, 27940}, kEdges},
                    {u"A4", {21000, 29700}, kEdges},         {u"A4 photo", {21000, 29700}},
                    {u"B5", {17600, 25000}, kEdges},         {u"JIS B5", {18200, 25700}, kEdges},
                    {u"A5 turned", {20990, 14817}, kEdges},  {u"A5", {14800, 21000}, kEdges}};
    plotter.name = u"Plotter";
    plotter.smallestPaper = {20000, 20000};
    plotter.largestPaper = {90000, 90000};
    // Here a borderless paper is larger than its sheet: A4 has 21554 against 21006 in width, so
    // 548 go over the edges.
    beyond.papers = {{u"Letter", {21590, 27940}, kEdges},
                     {u"A4", {21006, 29693}, kEdges},
                     {u"A4, borderless", {21554, 30058}},
                     {u"4 x 6 in", {10160, 15240}, kEdges},
                     {u"4 x 6 in, borderless", {10710, 15740}}};
    cards.papers = {{u"Card", {5656, 9212}}, {u"Postcard", {10583, 15850}}};
    const PrintersForTests printers({pdf, photo, plotter, beyond, cards});
    // Legal, 21590 by 35560, lies between the plotter's limits of 20000 and 90000 and so becomes a
    // custom size. Printer 1 has nothing like it and shows its first paper.
    const struct {
        int32_t from;
        const char16_t* paper;
        int32_t to;
        const char16_t* kept;
    } cases[] = {{0, u"A4, borderless", 1, u"A4 photo"},
                 {1, u"A4", 2, u"A4"},
                 {1, u"A4 photo", 0, u"A4, borderless"},
                 {0, u"JIS B5, borderless", 1, u"JIS B5"},
                 {1, u"JIS B5", 0, u"JIS B5, borderless"},
                 {0, u"A5, borderless", 1, u"A5"},
                 {1, u"B5", 0, u"Letter, borderless"}, // its own choice: it has no such size
                 {3, u"A4, borderless", 0, u"A4, borderless (2)"},
                 {3, u"A4, borderless", 1, u"A4 photo"},
                 {1, u"A4 photo", 3, u"A4, borderless"},
                 {3, u"4 x 6 in, borderless", 4, u"Postcard"}, // prints beyond the edges, too
                 {0, u"Legal, borderless", 2, u"Custom size"},
                 {0, u"Legal, borderless", 1, u"10 x 15 cm"}};
    for (const bool portrait : {true, false}) {
        CPrinterChoice choice;
        ASSERT_TRUE(choice.Prepare(portrait));
        const auto shown = [&] { return choice.Papers().names.at(choice.Papers().current); };
        for (const auto& each : cases) {
            ASSERT_TRUE(choice.SelectPrinter(each.from));
            // Steps through the list and wraps from the last paper to the first. The paper has to
            // be in the list of that printer, or the loop never ends.
            while (shown() != each.paper)
                ASSERT_TRUE(
                    choice.SelectPaper((choice.Papers().current + 1) % std::ssize(choice.Papers().names)));
            ASSERT_TRUE(choice.SelectPrinter(each.to));
            EXPECT_EQ(shown(), each.kept);
            // What came with the other printer must not have replaced the user's choice.
            ASSERT_TRUE(choice.SelectPrinter(each.from));
            EXPECT_EQ(shown(), each.paper);
        }
        ASSERT_TRUE(choice.SelectPrinter(1));
        EXPECT_EQ(shown(), u"10 x 15 cm");
        // Turns the paper that merely came with printer 1 into the chosen one. Without this,
        // printer 0 would show "Legal, borderless" again, as after the last case.
        choice.NotePaper();
        ASSERT_TRUE(choice.SelectPrinter(0));
        EXPECT_EQ(shown(), u"Letter, borderless");
    }
    app.ExitInstance();
}
