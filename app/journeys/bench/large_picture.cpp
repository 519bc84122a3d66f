// A picture of 100 megapixels on the result page. For every step: how long it takes, and the longest time for
// which the windows stand still without the progress dialog and with it. LARGE_PICTURE_ROWS sets another
// height.
#include "app/journeys/bench/timing.h"
#include "app/journeys/harness/journey.h"
#include "app/journeys/harness/result_steps.h"
#include "app/result/export/export_settings.h"
#include "platform/rects.h"

#include <filesystem>

namespace {

using LargePicture = Journey;

// The wait at the end is left out of the step's time but is watched for stops, so work that the
// step leaves behind still shows up there.
void Measure(const char* what, const std::function<void()>& step) {
    double seconds = 0;
    const Stops stops = LongestStopsDuring([&] {
        seconds = SecondsFor(step);
        Settle();
    });
    std::printf("%-22s %6.0f ms, stops %5.0f and %5.0f ms, most memory so far %5ld MB\n", what,
                1000 * seconds, 1000 * stops.withoutBar, 1000 * stops.withBar, MostMegabytes());
}

void PressAndWait(const char* key) {
    Press(key);
    WaitForPage(kPageResult);
}

void Look() {
    const POINT middle = MiddleOf(PlaceOf(Control("imgc_imagcontrol")));
    Measure("zoom by the slider", [] { DragSlider("Srcl_Thumb", 40); });
    Measure("zoom by the wheel", [&] { Wheel(middle, 4); });
    Measure("drag", [&] { Drag(middle, {middle.x - 600, middle.y - 200}); });
    Measure("drag in the navigator", [] {
        const RECT small = PlaceOf(Control("imgc_imagcontrolsm"));
        // From one edge of the small picture to the other, which moves the view across the whole
        // width.
        Drag({small.left, MiddleOf(small).y}, {small.right, MiddleOf(small).y});
    });
    Measure("fit", [] { Click("butn_fitin"); });
    Measure("crop", [] {
        // The right edge of the frame is taken one pixel inside and moved 99 pixels to the left.
        Drag({FrameOver().right - 1, MiddleOf(FrameOver()).y}, {FrameOver().right - 100, 0});
    });
    Measure("full screen", [] {
        Press("Return");
        // Asking for this control waits for the full screen, which belongs to the time of the
        // step.
        Control("chck_360");
    });
    Measure("view all around", [&] {
        PointAt(middle);
        Click("chck_360");
        Control("imgc_imagcontrol360");
    });
    Measure("turn", [&] { Drag(middle, {middle.x + 200, middle.y}); });
    // The steps that follow start from the result page, so the full screen has to be left here.
    PressAndWait("Esc");
}

// It returns without waiting for the file, so that the caller can either wait for the end or
// cancel on the way.
void BeginSaving(int type) {
    OpenSaveDialog();
    ChooseLine("comb_size1", type);
    Click("butn_Ok");
}

void Save() {
    // In the order of ExportType.
    constexpr const char* kNames[] = {"JPEG", "TIFF", "BMP", "TGA", "VR movie", "web page", "SWF"};
    // The type serves both as the index of the name and as the line in the list of the dialog, so
    // the three orders have to agree.
    for (int type = kExportJpeg; type <= kExportSwf; type++) {
        const std::string name = kNames[type];
        Measure(("save as " + name).c_str(), [&] {
            BeginSaving(type);
            WaitForPage(kPageResult);
        });
        // Each type is saved a second time only to be cancelled, after the full run has given its
        // time.
        BeginSaving(type);
        std::printf("%-22s %6.0f ms\n", ("cancel " + name).c_str(), 1000 * SecondsToCancel(25, kPageResult));
    }
}

void Edit() {
    Measure("begin to straighten", [] { Click("chck"); });
    Measure("angle", [] { DragSlider("Srcl_straight", 20); });
    // Return applies the change, and the result page comes back only when the whole picture has
    // been worked through. The sliders before it show a preview.
    Measure("straighten", [] { PressAndWait("Return"); });
    Click("chck1");
    Measure("brightness slider", [] { DragSlider("Srcl_Thumb1", 60); });
    Measure("brighten", [] { PressAndWait("Return"); });
    Measure("sharpen", [] { PressAndWait("P"); });
    Measure("undo all", [] {
        Click("butn_restore");
        WaitForPage(kPageResult);
    });
}

TEST_F(LargePicture, IsLookedAtEditedAndSaved) {
    const char* rows = std::getenv("LARGE_PICTURE_ROWS");
    desktop.screen = {1920, 1080};
    // Width is 25 times 2000, so 2000 rows make 100 megapixels and 1000 rows make 50. The drawing
    // has its own process to keep its memory out of the peak that is printed.
    InOwnProcess([&] { DrawSphere(Home("large.jpg"), {2000, rows ? std::atoi(rows) : 2000}, 25); });
    Start({}, [&] {
        DismissSplash();
        Measure("open", [&] { OpenPicture(Home("large.jpg")); });
        // Editing comes last, so the views and the files are measured on the picture as it was
        // opened.
        Look();
        Save();
        Edit();
    });
}

} // namespace
