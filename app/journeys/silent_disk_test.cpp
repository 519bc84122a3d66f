// Photographs on a disk that no longer answers, as when a laptop leaves its network.
#include "app/journeys/harness/journey.h"
#include "app/journeys/harness/result_steps.h"
#include "app/journeys/harness/script.h"
#include "app/journeys/harness/the_panorama.h"
#include "app/shell/dialogs/progress_dialog.h"
#include "app/workflow/thumbnails/thumb_loader.h"
#include "platform/kernel/test_mount.h"
#include "platform/parallel.h"

#include <atomic>
#include <filesystem>
#include <thread>

namespace {

// Whether two items of a loop are ever in hand at the same time.
bool HasHelpers() {
    // Each of the two items raises the count and then waits up to ten seconds for the other. If a
    // single thread does both in turn, the first has lowered the count again before the second
    // starts, and they never meet.
    std::atomic<int> inHand = 0;
    std::atomic<bool> haveMet = false;
    ParallelFor(2, [&](int) {
        const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(10);
        // The flag stays set once either item has seen the count at 2, so the other one leaves
        // too, even if it looks only after the count has dropped.
        for (++inHand; !haveMet && std::chrono::steady_clock::now() < end; std::this_thread::yield())
            haveMet = haveMet || inHand == 2;
        --inHand;
    });
    // With one processor there need not be a helper, so not meeting proves nothing there.
    return haveMet || std::thread::hardware_concurrency() == 1;
}

} // namespace

TEST_F(Journey, APanoramaOutlivesTheDiskOfItsPictures) {
    const std::vector<std::string> paths = AddPictures(kRow);
    // This mount is a temporary that ends with the condition, so the pictures can be read again
    // when the program starts.
    if (!TestMount(Pictures(kRow.name), TestMount::kSilent).Works())
        GTEST_SKIP() << "Nothing can be mounted here";
    Start(paths, [&] {
        DismissSplash();
        WaitForPanorama();
        // Laid over the folder only now that the panorama is finished. It stays until the end of
        // the script, so all that follows happens without the photographs.
        const TestMount disk(Pictures(kRow.name), TestMount::kSilent);
        Click("butn_finetune");
        WaitFor("the wait for the disk", ProgressIsOpen);
        Press("Esc"); // needs no message
        WaitForPage(kPageResult);
        // The same wait again, but nobody presses Esc: the program has to give up by itself and
        // say why.
        Click("butn_finetune");
        AnswerMessage(kStringDiskIsSilent);

        // Empty until the call has returned. Only a returned false ends the wait below; an empty
        // value compares unequal to false.
        std::optional<bool> isAnswered;
        LetProgramCall([&] {
            isAnswered = CThumbLoader().LoadThumbnailsNow({FromHostPath(paths[0]), FromHostPath(paths[1])});
        });
        // Not by EXPECT_...: with threads that still wait for the disk, the program ends at once.
        WaitFor("the disk to be given up", [&] { return isAnswered == false; });
        // Waiting for the disk may have cost threads for good, and loops must still get theirs.
        WaitFor("the helpers of loops, which no thread that was left behind may keep", HasHelpers);

        // The file goes to the folder above the silent one, so saving must work although the
        // sources are out of reach.
        OpenSaveDialog();
        Click("butn_Ok");
        // Ctrl+Q is pressed only when nothing is left to save, as no question about saving is
        // answered here.
        WaitFor("the file", [] { return !ThePanorama().IsModified(); });
        Press("Ctrl+Q");
        WaitForEnd();
    });
    EXPECT_TRUE(std::filesystem::exists(Pictures("Panorama 1.JPG")));
}

TEST_F(Journey, AFolderOfASilentDiskIsNotCalledEmpty) {
    const std::string picture = AddPictures(kRow).front();
    std::filesystem::create_directory(Pictures("net"));
    if (!TestMount(Pictures("net"), TestMount::kSilent).Works())
        GTEST_SKIP() << "Nothing can be mounted here";
    Start({}, [&] {
        DismissSplash();
        // The folder is chosen while it still answers. Opening a picture from elsewhere then
        // leaves the page, so that Ctrl+N has to come back to a folder that has fallen silent.
        ChooseFolder(Pictures("net"));
        OpenPicture(picture);
        TestMount disk(Pictures("net"), TestMount::kSilent);
        Press("Ctrl+N"); // the folder is read again
        // The first round waits for the reading that Ctrl+N began, the second for one begun by
        // clicking the folder. Both must name the silent disk as the reason.
        for (const bool byClick : {false, true}) {
            if (byClick)
                ClickChosenFolder();
            WaitFor("the wait for the disk", ProgressIsOpen);
            Press("Esc");
            WaitForText("no_pictures", ToUtf8(GetSkinString(kStringDiskIsSilent)));
        }
        // From here the disk fails instead of keeping silent, and the text has to change with it.
        disk.GiveUp();
        ClickChosenFolder();
        WaitForText("no_pictures", ToUtf8(GetSkinString(kStringFolderNotOpened)));
    });
}

TEST_F(Journey, OnlyPhotographsThatAreNotTurnedAreNamed) {
    const std::vector<std::string> row = AddPictures(kRow);
    std::filesystem::create_directory(Home("net"));
    if (!TestMount(Home("net"), TestMount::kSilent).Works())
        GTEST_SKIP() << "Nothing can be mounted here";
    // As if the disk fell silent when it came to the third. Nothing changes in the row's own folder then, or
    // the program would read that again.
    std::filesystem::rename(row[2], Home("net/row-3.jpg"));
    // The link keeps the picture's place and name in the row, while its data lies in the folder
    // that will fall silent. The other four stay readable.
    std::filesystem::create_symlink(Home("net/row-3.jpg"), row[2]);
    Start({}, [&] {
        DismissSplash();
        ChooseFolder(Pictures(kRow.name));
        // All thumbnails are waited for while the disk still answers, so that the wait seen later
        // belongs to the turning.
        for (const std::string& picture : row)
            Thumbnail(std::filesystem::path(picture).filename());
        Click("chck_CropMarquee"); // one for now
        ClickThumbnail("row-3.jpg");
        const TestMount disk(Home("net"), TestMount::kSilent);
        // Only row-3 is chosen, so Esc interrupts a turn in which no picture was changed.
        Click("butn_rotateleft");
        WaitFor("the wait for the disk", ProgressIsOpen);
        Press("Esc");
        WaitForPage(kPageStep1); // without a message

        Click("chck_CropMarquee"); // all five
        Click("butn_rotateleft");
        WaitForMessage(kStringRotateFailed);
        // The pictures are turned in order: the first two succeed, the third gets no answer, and
        // the last two are not turned either. The message must therefore name three to five and
        // leave out row-2.
        const std::string text = TextOf("view_text");
        EXPECT_EQ(text.find("row-2"), text.npos) << text;
        for (const char* name : {"row-3", "row-4", "row-5"})
            EXPECT_NE(text.find(name), text.npos) << text;
        Click("butn_ok");
        // Shows that the page still notices and loads new files after the failure.
        std::filesystem::copy_file(row[0], Pictures("row/new.jpg"));
        Thumbnail("new.jpg"); // which no link in its folder holds up
    });
    // A quarter turn swaps the sides, so row-2 is now as wide as it was high, while row-5 has kept
    // its width.
    EXPECT_EQ(ReadJpeg(row[1]).width, kRow.size.cy);
    EXPECT_EQ(ReadJpeg(row[4]).width, kRow.size.cx);
}

TEST_F(Journey, AStartWithoutTheLastDiskRemembersItsFolder) {
    AddPictures(kRow);
    // One whole run of the program: it must open in the given folder and then, unless the second
    // name is empty, changes to another.
    const auto startIn = [&](const std::string& folder, const std::string& chosen) {
        Start({}, [&] {
            DismissSplash();
            WaitFor(folder, [&] { return TextOf("text_folderpath").ends_with(folder); });
            if (!chosen.empty())
                ChooseFolder(chosen);
        });
    };
    startIn("Pictures", Pictures(kRow.name));
    // The mount lasts as long as this statement. The run inside falls back to Pictures, but must
    // not store that in place of the folder chosen before.
    if (const TestMount disk(Pictures(kRow.name), TestMount::kSilent); disk.Works())
        startIn("Pictures", "");
    // With the disk back, the folder from the first run is opened again.
    startIn(kRow.name, "");
}
