// Photographs on a disk that no longer answers, as when a laptop leaves its network.
#include "app/journeys/harness/journey.h"
#include "app/journeys/harness/result_steps.h"
#include "app/journeys/harness/the_panorama.h"
#include "platform/kernel/test_mount.h"

#include <filesystem>

TEST_F(Journey, APanoramaOutlivesTheDiskOfItsPictures) {
    const std::vector<std::string> paths = AddPictures(kRow);
    if (!TestMount(Pictures(kRow.name), TestMount::kSilent).Works())
        GTEST_SKIP() << "Nothing can be mounted here";
    Start(paths, [&] {
        DismissSplash();
        WaitForPanorama();
        const TestMount disk(Pictures(kRow.name), TestMount::kSilent);
        Click("butn_finetune");
        AnswerMessage(kStringDiskIsSilent);
        OpenSaveDialog();
        Click("butn_Ok");
        WaitFor("the file", [] { return !ThePanorama().IsModified(); });
        Press("Ctrl+Q");
        WaitForEnd();
    });
    EXPECT_TRUE(std::filesystem::exists(Pictures("Panorama 1.JPG")));
}
