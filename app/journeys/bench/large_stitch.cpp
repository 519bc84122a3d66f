// Photographs of 24 megapixels from the folder to the panorama. Times are given in "decodes": what libjpeg
// needs for the same files, one after another on one core. LARGE_STITCH_FOLDER names a folder with five
// photographs that serve in place of the drawn ones.
#include "app/journeys/bench/timing.h"
#include "app/journeys/harness/journey.h"
#include "app/journeys/harness/result_steps.h"
#include "app/journeys/harness/steps.h"
#include "app/shell/dialogs/progress_dialog.h"

#include <cstdio>
#include <jpeglib.h>
#include <sys/resource.h>

namespace fs = std::filesystem;

namespace {

using LargeStitch = Journey;

constexpr int kEnlargement = 12; // to 5760 x 4320

double SecondsToDecode(const std::vector<std::string>& paths, int divisor) {
    return SecondsFor([&] {
        for (const std::string& path : paths) {
            jpeg_decompress_struct jpeg;
            jpeg_error_mgr errors;
            jpeg.err = jpeg_std_error(&errors);
            jpeg_create_decompress(&jpeg);
            FILE* file = std::fopen(path.c_str(), "rb");
            jpeg_stdio_src(&jpeg, file);
            jpeg_read_header(&jpeg, 1);
            jpeg.scale_denom = divisor;
            jpeg_start_decompress(&jpeg);
            std::vector<uint8_t> pixels(3 * jpeg.output_width);
            for (uint8_t* row = pixels.data(); jpeg.output_scanline < jpeg.output_height;)
                jpeg_read_scanlines(&jpeg, &row, 1);
            jpeg_destroy_decompress(&jpeg);
            std::fclose(file);
        }
    });
}

void Print(const char* what, double seconds, double decode) {
    rusage usage = {};
    getrusage(RUSAGE_SELF, &usage);
    std::printf("%-32s %5.2f s = %4.1f decodes, most memory so far %ld MB\n", what, seconds, seconds / decode,
                usage.ru_maxrss / 1024);
}

void PressEnterAndWait() {
    Press("Return");
    WaitForPanorama();
}

void MeasureStitch(double decode) {
    const Stops stops = LongestStopsDuring([&] { Print("stitch", SecondsFor(PressEnterAndWait), decode); });
    std::printf("longest stop %.2f s, under the bar %.2f s\n", stops.withoutBar, stops.withBar);
}

void MeasureCancel(int percent, double decode) {
    Press("Return");
    WaitFor("the stitch", [&] { return ProgressIsOpen() && std::atoi(TextOf("view").c_str()) >= percent; });
    const double seconds = SecondsFor([] {
        Press("Esc");
        WaitForPage(kPageStep1);
    });
    Print(("cancel at " + std::to_string(percent) + " %").c_str(), seconds, decode);
}

TEST_F(LargeStitch, FivePictures) {
    std::vector<std::string> row;
    if (const char* folder = std::getenv("LARGE_STITCH_FOLDER")) {
        fs::copy(folder, Pictures("row"));
        for (const fs::directory_entry& file : fs::directory_iterator(Pictures("row")))
            row.push_back(file.path());
    } else {
        row = AddPictures(kRow, kEnlargement);
        // Grain, without which the files would be far smaller and quicker to decode than a camera's.
        ASSERT_TRUE(RunCommand("mogrify -attenuate 0.3 +noise Gaussian -quality 92 " + Pictures("row/*")));
    }
    Start({}, [&] {
        const double decode = SecondsToDecode(row, 1);
        ChooseSeries(row[0]);
        MeasureStitch(decode);
        Press("Ctrl+N");
        AnswerMessage(kStringSaveChanges, "butn_no");
        WaitForPage(kPageStep1);
        ClickThumbnail(fs::path(row[0]).filename());
        for (const int percent : {0, 12, 30, 60, 80})
            MeasureCancel(percent, decode);
    });
}

TEST_F(LargeStitch, TwentyPictures) {
    constexpr Series kLongRow = {"long", 20, 1, kRow.size, 15, 0, 9};
    const std::vector<std::string> row = AddPictures(kLongRow, kEnlargement);
    Start({}, [&] {
        const double decode = SecondsToDecode(row, 1);
        ChooseSeries(row[0]);
        MeasureStitch(decode);
        OpenSaveDialog();
        const double saving = SecondsFor([&] {
            Press("Return");
            WaitFor("the file", [&] { return fs::exists(Pictures("Panorama 1.JPG")); });
        });
        Print("save", saving, decode);
        WaitForPanorama();
    });
}

TEST_F(LargeStitch, TwoThousandThumbnails) {
    const std::string picture = AddPictures({"one", 1, 1, kRow.size, 0, 0, 9}, kEnlargement).front();
    fs::create_directory(Pictures("many"));
    for (int i = 1000; i < 3000; i++)
        fs::create_hard_link(picture, Pictures("many/" + std::to_string(i) + ".jpg"));
    Start({}, [&] {
        DismissSplash();
        const double seconds = SecondsFor([&] {
            ChooseFolder(Pictures("many"));
            WaitFor("the thumbnails", [] { return IsShown("Thumbnail") && !IsShown("Waiting"); });
        });
        const std::vector<std::string> inView(ThumbnailNames().size(), picture);
        Print("thumbnails, against one eighth", seconds, SecondsToDecode(inView, 8));
        const double scrolling = SecondsFor([] { Wheel(MiddleOf(PlaceOf(Control("albm_standard"))), -20); });
        std::printf("a notch of the wheel %.0f ms\n", scrolling * 1000 / 20);
    });
}

} // namespace
