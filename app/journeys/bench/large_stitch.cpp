// Photographs of 24 megapixels from the folder to the panorama. Times are given in "decodes": what libjpeg
// needs for the same files, one after another on one core. LARGE_STITCH_FOLDER names a folder with five
// photographs that serve in place of the drawn ones.
#include "app/decoding/upright_bitmap.h"
#include "app/journeys/bench/timing.h"
#include "app/journeys/harness/journey.h"
#include "app/journeys/harness/result_steps.h"
#include "app/journeys/harness/steps.h"
#include "app/shell/base/heap.h"
#include "stitch/stitch.h"

#include <cstdio>
#include <fstream>
#include <jpeglib.h>

namespace fs = std::filesystem;

namespace {

// Large pictures are driven through the whole program, and time and memory are printed beside two
// yardsticks. The unit of time comes from decoding the same files with plain libjpeg, the memory
// base from a run of the engine alone in a process of its own, whose peak comes back through a
// file. Two more journeys time cancelling at ten points of the bar and showing two thousand
// thumbnails. The measured figures are only printed, so a test fails through its steps and not
// through a slow result.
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
            // The width is known only after jpeg_start_decompress, as it follows from the divisor:
            // 5760 pixels make 17280 bytes at 1 and 2160 at 8. The one row is overwritten again
            // and again.
            std::vector<uint8_t> pixels(3 * jpeg.output_width);
            for (uint8_t* row = pixels.data(); jpeg.output_scanline < jpeg.output_height;)
                jpeg_read_scanlines(&jpeg, &row, 1);
            jpeg_destroy_decompress(&jpeg);
            std::fclose(file);
        }
    });
}

void Print(const char* what, double seconds, double decode) {
    std::printf("%-32s %5.2f s = %4.1f decodes, most memory so far %ld MB\n", what, seconds, seconds / decode,
                MostMegabytes());
}

// With the plainest host, which holds a picture only while the engine has it.
void StitchWithEngineAlone(const std::vector<std::string>& row) {
    StitchCallbacks callbacks{};
    callbacks.loadImage = [](const char16_t* path, void** dib, void*) {
        int32_t error = 0;
        *dib = LoadUprightDib(path, &error).Release();
        return error;
    };
    callbacks.releaseImage = [](void** dib, void*) { HeapFreeCb(std::exchange(*dib, nullptr)); };
    // Each path has a slot of MAX_PATH units, so the third begins at 2 * MAX_PATH. copy writes no
    // terminator; the zeros of the vector end each path, which is why it stops at MAX_PATH - 1.
    // sizes.size() is the index of the slot, so a size is added only after its path.
    std::vector<char16_t> paths(row.size() * MAX_PATH);
    std::vector<ImageSize> sizes;
    for (const std::string& path : row) {
        FromHostPath(path).copy(&paths[sizes.size() * MAX_PATH], MAX_PATH - 1);
        const DecodedPicture picture = ReadJpeg(path);
        sizes.push_back({picture.width, picture.height});
    }
    StitchSession* stitch = MosCreateStitch(kLayoutRow, 0, kModelOptionRotation, &callbacks);
    int32_t columns = static_cast<int32_t>(row.size()), rows = 1;
    void* result = nullptr;
    EXPECT_EQ(MosAutoStyleStitch(stitch, 0, sizes.data(), &columns, &rows, paths.data(), nullptr, &result,
                                 nullptr, nullptr, nullptr, nullptr, nullptr),
              0);
    MosReleaseStitch(stitch);
}

void PressEnterAndWait() {
    Press("Return");
    WaitForPanorama();
}

void Measure(const char* what, double decode, const std::function<void()>& step) {
    // SecondsFor is an argument and so ends before Print begins, which means that the memory
    // printed includes the peak of this step.
    const Stops stops = LongestStopsDuring([&] { Print(what, SecondsFor(step), decode); });
    std::printf("    longest stop %.2f s, under the bar %.2f s\n", stops.withoutBar, stops.withBar);
}

class LargeStitch : public Journey {
protected:
    std::vector<std::string> AddFivePictures() {
        const char* folder = std::getenv("LARGE_STITCH_FOLDER");
        if (!folder) {
            const std::vector<std::string> row = AddPictures(kRow, kEnlargement);
            // Grain, without which the files would be far smaller and quicker to decode than a camera's.
            EXPECT_TRUE(
                RunCommand("mogrify -attenuate 0.3 +noise Gaussian -quality 92 " + Pictures("row/*")));
            return row;
        }
        // The journey works on copies, so the folder of the user stays as it is.
        fs::copy(folder, Pictures("row"));
        std::vector<std::string> row;
        for (const fs::directory_entry& file : fs::directory_iterator(Pictures("row")))
            row.push_back(file.path());
        // A directory is listed in no particular order, but the engine gets the row in this order
        // and the journeys choose row[0].
        std::ranges::sort(row);
        return row;
    }

    void StitchShowAndSave(const std::vector<std::string>& row) {
        // The peak of a process never falls again, so the engine's share can only be told apart in
        // a process that does nothing else.
        InOwnProcess([&] {
            StitchWithEngineAlone(row);
            std::ofstream(Home("engine")) << MostMegabytes();
        });
        long engine = 0;
        std::ifstream(Home("engine")) >> engine;
        Start({}, [&] {
            const double decode = SecondsToDecode(row, 1);
            ChooseSeries(row[0]);
            Measure("stitch", decode, PressEnterAndWait);
            OpenSaveDialog();
            Measure("save", decode, [&] {
                // The file can exist before it is complete, so the time runs on until the panorama
                // is back.
                Press("Return");
                WaitFor("the file", [&] { return fs::exists(Pictures("Panorama 1.JPG")); });
                WaitForPanorama();
            });
            // Three bytes a pixel, in MB: 24000 x 4000 gives 288000000 >> 20 = 274. The long
            // constant keeps large products from overflowing an int.
            const long result = 3L * ShownSize().cx * ShownSize().cy >> 20;
            std::printf("memory: the engine's own %ld MB + %.2f times the result of %ld MB\n", engine,
                        double(MostMegabytes() - engine) / result, result);
        });
    }
};

TEST_F(LargeStitch, FivePictures) {
    StitchShowAndSave(AddFivePictures());
}

TEST_F(LargeStitch, FiveSmoothPictures) {
    StitchShowAndSave(AddPictures(kRow, kEnlargement));
}

TEST_F(LargeStitch, TwentyPictures) {
    constexpr Series kLongRow = {"long", 20, 1, kRow.size, 15, 0, 9};
    StitchShowAndSave(AddPictures(kLongRow, kEnlargement));
}

TEST_F(LargeStitch, IsCancelledInEveryPhase) {
    const std::vector<std::string> row = AddFivePictures();
    Start({}, [&] {
        ChooseSeries(row[0]);
        // SecondsToCancel waits for the bar to come this far and ends on the first page again,
        // from which the next Return starts a new stitch.
        for (const int percent : {0, 5, 12, 18, 30, 45, 60, 72, 80, 90}) {
            Press("Return");
            std::printf("cancel at %2d %%: %.2f s\n", percent, SecondsToCancel(percent, kPageStep1));
        }
    });
}

TEST_F(LargeStitch, TwoThousandThumbnails) {
    const std::string picture = AddPictures({"one", 1, 1, kRow.size, 0, 0, 9}, kEnlargement).front();
    fs::create_directory(Pictures("many"));
    // Hard links give 2000 names for one file on the disk. Starting at 1000 keeps all names at
    // four digits.
    for (int i = 1000; i < 3000; i++)
        fs::create_hard_link(picture, Pictures("many/" + std::to_string(i) + ".jpg"));
    Start({}, [&] {
        DismissSplash();
        const double seconds = SecondsFor([&] {
            ChooseFolder(Pictures("many"));
            WaitFor("the thumbnails", [] { return IsShown("Thumbnail") && !IsShown("Waiting"); });
        });
        // As many decodes as there are thumbnails in view: with 40 of them, the one picture is
        // decoded 40 times.
        const std::vector<std::string> inView(ThumbnailNames().size(), picture);
        Print("thumbnails, against one eighth", seconds, SecondsToDecode(inView, 8));
        const double scrolling = SecondsFor([] { Wheel(MiddleOf(PlaceOf(Control("albm_standard"))), -20); });
        // The wheel turned 20 notches, so 0.5 s in all are 25 ms for each.
        std::printf("a notch of the wheel %.0f ms\n", scrolling * 1000 / 20);
    });
}

} // namespace
