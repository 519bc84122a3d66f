// What the web page and the two movies cost, beside writing the picture that they hold: a JPEG file, or for
// the VR movie a BMP file. 48 megapixels; of several rounds the best counts.
#include "app/journeys/harness/journey.h"
#include "app/journeys/harness/result_steps.h"
#include "app/journeys/harness/script.h"
#include "app/journeys/harness/the_panorama.h"
#include "app/result/export/export_result.h"
#include "app/view/image_controls.h"

#include <chrono>
#include <ctime>

namespace {

using Publishing = Journey;

// One large picture is exported in five formats, round after round, and the least time of each is
// printed beside that of a plain picture file. Measure writes a single export into a new folder
// and keeps the minimum in its row of the table. The ratios are worked out only when all rounds
// are over, since a row's yardstick can still improve until then. A failed export fails the test;
// a slow one doesn't.
constexpr int kRounds = 5;
constexpr int32_t kPublishedQuality = 90;

struct Cost {
    const char16_t* file;
    ExportType type;
    // An index into costs. The plain pictures, rows 0 and 3, name themselves and so print 1.00.
    int comparedWith; // a row
    // Far above any real time, so the first round replaces it.
    double seconds = 1e9, processorSeconds = 1e9;
};

void Measure(Cost& cost, ZelObject picture, const std::string& folder) {
    std::filesystem::create_directory(folder);
    const auto start = std::chrono::steady_clock::now();
    const std::clock_t processorStart = std::clock();
    EXPECT_TRUE(WriteExport(
        ThePanorama(), picture,
        {.folder = ToUtf16(folder), .fileName = cost.file, .type = cost.type, .quality = kPublishedQuality}));
    const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
    cost.seconds = std::min(cost.seconds, time.count());
    // std::clock adds up all threads: four that are busy for 0.5 s count as 2 s, so this can
    // exceed the time on the clock.
    cost.processorSeconds =
        std::min(cost.processorSeconds, double(std::clock() - processorStart) / CLOCKS_PER_SEC);
    // After both times are taken, so the removal isn't counted, and the next export finds no old
    // files.
    std::filesystem::remove_all(folder);
}

TEST_F(Publishing, CostsLittleMoreThanItsPicture) {
    InOwnProcess([&] { DrawSphere(Home("large.jpg"), {2000, 2000}, 12); });
    Start({}, [&] {
        DismissSplash();
        OpenPicture(Home("large.jpg"));
        const ZelObject picture = ShownPictureOf(Control<kClassImageControl>("imgc_imagcontrol"));
        Cost costs[] = {{u"picture.JPG", kExportJpeg, 0},
                        {u"page.HTML", kExportWebPage, 0},
                        {u"swf.HTML", kExportSwf, 0},
                        {u"picture.BMP", kExportBmp, 3},
                        {u"movie.MOV", kExportQtvrMovie, 3}};
        for (int round = 0; round < kRounds; round++) {
            for (Cost& cost : costs) {
                bool isDone = false;
                LetProgramCall([&] {
                    Measure(cost, picture, Home("out"));
                    isDone = true;
                });
                // The call refers to variables of this pass, so the pass may not end before it has
                // run.
                WaitFor("the export", [&] { return isDone; });
            }
        }
        for (const Cost& cost : costs) {
            const Cost& plain = costs[cost.comparedWith];
            std::printf("%-12s %5.0f ms (%.2f times), processor %5.0f ms (%.2f times)\n",
                        ToUtf8(cost.file).c_str(), cost.seconds * 1000, cost.seconds / plain.seconds,
                        cost.processorSeconds * 1000, cost.processorSeconds / plain.processorSeconds);
        }
    });
}

} // namespace
