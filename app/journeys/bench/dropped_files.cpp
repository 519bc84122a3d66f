// Gigabytes that another program drops on the folder tree: for how long the window stands still while they
// are copied, and how soon a cancel takes effect.
#include "app/journeys/bench/timing.h"
#include "app/journeys/harness/journey.h"
#include "app/journeys/harness/script.h"
#include "platform/transfer/dragging.h"
#include "platform/windows/cursors.h"
#include "platform/windows/input.h"

#include <QApplication>
#include <QWidget>

namespace fs = std::filesystem;

namespace {

using DroppedFiles = Journey;

// Each file has 20,971,520 bytes, so the hundred together come to about 2 GB.
constexpr int kFiles = 100, kFileBytes = 20 << 20;

TEST_F(DroppedFiles, AreCopiedWhileTheWindowLives) {
    for (const char* folder : {"Documents/card", "Pictures/all", "Pictures/some"})
        fs::create_directory(Home(folder));
    for (int i = 0; i < kFiles; i++)
        std::ofstream(Home("Documents/card/" + std::to_string(i) + ".dng")) << std::string(kFileBytes, 'x');
    Start({}, [&] {
        // Choosing the folder leaves the pointer on it, and the files are dropped at that point.
        // The Control key asks for a copy, so the source is still there for the second drop.
        const auto dropOn = [&](const std::string& folder) {
            ChooseFolder(Pictures(folder));
            POINT point;
            GetCursorPos(&point);
            LetProgramCall(
                [&] { DragFilesForTests({FromHostPath(Home("Documents/card"))}, point, MK_CONTROL, true); });
        };
        DismissSplash();
        // The wait for the page is part of what is measured; otherwise the time would end while
        // the files are still being copied.
        const Stops stops = LongestStopsDuring([&] {
            dropOn("all");
            WaitForPage(kPageStep1);
        });
        std::printf("longest stop %.2f s\n", stops.withoutBar);
        EXPECT_EQ(std::distance(fs::directory_iterator(Pictures("all/card")), {}), kFiles);

        dropOn("some");
        // Esc may be pressed only when the progress dialog is up, or there would be nothing to
        // cancel.
        WaitFor("the progress", [] { return QApplication::activeModalWidget(); });
        Screenshot("copying");
        const double seconds = SecondsFor([] {
            PressKey("Esc"); // to a dialog that is not ours
            WaitForPage(kPageStep1);
        });
        std::printf("cancel %.2f s\n", seconds);
        // How many files got through before the cancel is open, but each one that is there must be
        // complete. A file cut off in the middle would be shorter.
        for (const fs::directory_entry& file : fs::directory_iterator(Pictures("some/card")))
            EXPECT_EQ(file.file_size(), size_t{kFileBytes});
    });
}

} // namespace
