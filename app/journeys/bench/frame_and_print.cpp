// What must not grow with the picture: the processor time for typing and dragging a text, and the memory for
// printing a poster. Each runs on 1 and on 100 megapixels.
#include "app/journeys/harness/frame_steps.h"
#include "app/journeys/harness/journey.h"
#include "app/shell/frame/main_view.h"
#include "platform/printing/printer_table.h"
#include "skin/controls/plus/fields.h"

#include <ctime>

namespace {

// std::clock counts processor time and not the time spent waiting, so the waits inside a step cost
// little. The result is the mean of the steps: 20 steps with 0.5 s together give 25 ms.
void PrintTime(const char* what, int times, const std::function<void(int)>& step) {
    // Work left over from earlier steps would be counted otherwise.
    Settle();
    const std::clock_t start = std::clock();
    for (int i = 0; i < times; i++)
        step(i);
    std::printf("%-20s %7.1f ms of processor time\n", what,
                1000.0 * (std::clock() - start) / CLOCKS_PER_SEC / times);
}

// The field is given with its colon, as it stands in the status file, and the number after it is
// in kilobytes. Without such a field the reading ends in failure and the result is 0.
long MegabytesOf(const std::string& field) {
    std::ifstream status("/proc/self/status");
    std::string word;
    while (status >> word && word != field) {
    }
    long kilobytes = 0;
    status >> kilobytes;
    return kilobytes / 1024;
}

// The parameter is the height; the picture is twice as wide.
class FramedPicture : public Journey, public testing::WithParamInterface<int> {
protected:
    void OnFramePage(const std::function<void()>& script) {
        constexpr int kCopies = 20;
        desktop.screen = {1920, 1080};
        // Drawing takes memory of its own. In a separate process it cannot raise the figures that
        // are read for this one.
        InOwnProcess([&] {
            // The width is made of 20 equal strips: for the height 7070 each is 707 wide, which
            // gives 14140 x 7070. For 710 it is 71, which gives 1420 x 710.
            DrawSphere(Home("picture.jpg"), {2 * GetParam() / kCopies, GetParam()}, kCopies);
        });
        Start({}, [&] {
            DismissSplash();
            OpenPicture(Home("picture.jpg"));
            PrintTime("opening the page", 1, [](int) { OpenFramePage(); });
            script();
        });
    }

    void PrintMemory(int layout) {
        constexpr char kForgetPeak = '5';
        ChooseLine("comb_zoom", layout);
        // The job of the call before has the same name and would end the wait at once.
        std::filesystem::remove(Home("job.pdf"));
        // This sets the peak back to the present use, so that VmHWM then tells of the printing
        // alone. The stream is closed at the end of the statement, before the figures are read.
        std::ofstream("/proc/self/clear_refs") << kForgetPeak;
        const long before = MegabytesOf("VmRSS:");
        PrintTime("printing", 1, [&](int) {
            Press("Return");
            WaitFor("the job", [&] { return std::filesystem::exists(Home("job.pdf")); });
            WaitForPage(kPagePrint);
        });
        std::printf("%-20s %5ld MB more memory at most\n", TextOf("comb_zoom").c_str(),
                    MegabytesOf("VmHWM:") - before);
    }
};

TEST_P(FramedPicture, GetsAText) {
    OnFramePage([] {
        Click("butn_text");
        WaitForTextDialog();
        PrintTime("a letter", 20, [](int i) {
            Type("n");
            // The next letter waits until this one has arrived, so 20 letters cannot be drawn in
            // one go.
            WaitFor("the letter", [&] { return TextAt(1).text == std::u16string(i + 1, u'n'); });
        });
        Press("Return");
        WaitForPage(kPageFrame);
        const POINT start = MiddleOfText(1);
        PointAt(start);
        SetButton(Button::kLeft, true);
        // Each step goes further up than the one before, so the top of the frame must change.
        // Waiting for that keeps several movements from being taken as one.
        PrintTime("a step of a drag", 60, [&](int i) {
            const LONG top = FrameOver().top;
            PointAt({start.x - 5 * i, start.y - 10 * (i + 1)});
            WaitFor("the text to follow", [&] { return FrameOver().top != top; });
        });
        SetButton(Button::kLeft, false);
    });
}

TEST_P(FramedPicture, IsPrinted) {
    OnFramePage([&] {
        const PrintersForTests printers({PdfPrinter(u"Office", Home("job.pdf"), 600)});
        AddCaption("Ada");
        Click("butn_print");
        WaitForPage(kPagePrint);
        // The first and the last line of the list, whose indexes run from 0 to the count less one.
        PrintMemory(0);
        PrintMemory(static_cast<int>(Send(Control<kClassComboBox>("comb_zoom"), kComboCount)) - 1);
    });
}

// These are heights. With twice the width they make about 1 and 100 megapixels.
INSTANTIATE_TEST_SUITE_P(Heights, FramedPicture, testing::Values(710, 7070));

} // namespace
