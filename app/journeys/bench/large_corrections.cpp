// Corrections of a panorama of five photographs with 24 megapixels each.
#include "app/journeys/bench/timing.h"
#include "app/journeys/harness/journey.h"
#include "app/journeys/harness/result_steps.h"
#include "app/journeys/harness/seam_steps.h"
#include "app/shell/dialogs/progress_dialog.h"

#include <cstdio>

namespace {

using LargeCorrections = Journey;

// Both figures come from a single run, the time being taken inside the watch for stops, so the
// work is done only once.
void Measure(const char* what, const std::function<void()>& work) {
    double seconds = 0;
    const Stops stops = LongestStopsDuring([&] { seconds = SecondsFor(work); });
    std::printf("%-24s %5.2f s, longest stop %5.2f s, under the bar %5.2f s\n", what, seconds,
                stops.withoutBar, stops.withBar);
}

TEST_F(LargeCorrections, FivePictures) {
    constexpr int kEnlargement = 12; // to 5760 x 4320
    // The pictures are given at the start, and the program stitches them without a stop at the
    // album.
    Start(AddPictures(kRow, kEnlargement), [] {
        DismissSplash();
        WaitForPanorama();
        Measure("to the overlaps", OpenCorrections);
        Measure("to the marks", [] { OpenOverlap(1); });
        std::printf("the triangles differ by %d pixels\n", TriangleDifference(ShownMarks()));
        Measure("find a mark", [] {
            Click("butn_automatch1");
            WaitForPage(kPageAdjust);
        });
        Click("butn_startover");
        // The cancel is measured from a stitch that is surely under way; an Esc before the dialog
        // opens would not stop it.
        WaitFor("the stitch", ProgressIsOpen);
        Measure("cancel", [] {
            Press("Esc");
            WaitForPage(kPageAdjust);
        });
        Click("butn_back");
        Click("rado_rado_text1");
        // The points go to 0.35 and 0.70 along the seam, well apart, so the second click adds a
        // point and does not take hold of the first.
        for (const size_t count : {1, 2}) {
            Measure("a point of a seam", [&] {
                Click(BesideSeam(2, 0.35 * static_cast<double>(count)));
                WaitForSeamPoints(2, count);
            });
        }
        Click("rado_rado_text");
        Measure("zoom and drag", [] {
            Click("butn_zoom");
            DragSlider("Srcl_Thumb", -40);
            Click("butn_fitin");
        });
        OpenOverlap(1);
        Measure("stitch again", [] {
            Click("butn_startover");
            WaitForPage(kPageFineTune);
        });
        Screenshot("again");
        // Taken before the page is left, to compare with what the result page shows.
        const std::string corrected = ShownPixels();
        {
            // With a full disk the corrections cannot be handed over. The page must stay as it is,
            // so that the same button works once there is room again.
            const FullDisk full;
            Click("butn_done");
            AnswerMessage(kStringCacheNotWritten);
        }
        Measure("done", [] {
            Click("butn_done");
            WaitForPanorama();
        });
        // A plain comparison, because EXPECT_EQ would print the pixels of both pictures if they
        // differed.
        EXPECT_TRUE(ShownPixels() == corrected);
    });
}

} // namespace
