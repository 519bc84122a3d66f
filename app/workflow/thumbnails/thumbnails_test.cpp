/*
 * Tests the thumbnail loader together with its background work, the search for picture series and
 * the text of the photo tip. Most cases make real files with shell commands, open the folder in a
 * loader and wait for its threads by polling. Two cases mount disks that never answer, to check
 * that pictures elsewhere are still made; they are skipped where nothing can be mounted.
 */
#include "app/shell/pictures/picture_layers.h"
#include "app/shell/pictures/test_pictures.h"
#include "app/workflow/thumbnails/photo_tip.h"
#include "app/workflow/thumbnails/picture_series.h"
#include "app/workflow/thumbnails/thumb_loader.h"
#include "app/workflow/thumbnails/thumb_work.h"
#include "platform/background_threads.h"
#include "platform/kernel/test_mount.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;
using ThumbLoader = PictureTest;

// Gives up after a minute without reporting it, so that a hanging loader fails in the expectation
// that follows instead of blocking the whole run.
void WaitWhile(const std::function<bool()>& condition) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(60);
    while (condition() && std::chrono::steady_clock::now() < end)
        std::this_thread::yield();
}

void WaitUntilServed(const CThumbLoader& loader) {
    WaitWhile([&] { return loader.HasPendingRequests(); });
}

// Builds entries from capture times alone. A negative number stands for a shot by another camera
// at the time without the sign.
std::vector<int32_t> SeriesOf(const std::vector<int64_t>& times, int32_t anchor, int32_t most = 32) {
    std::vector<PictureEntry> entries(times.size());
    std::vector<const PictureEntry*> addresses;
    for (size_t i = 0; i < times.size(); ++i) {
        entries[i].info.captureTime = std::abs(times[i]);
        entries[i].info.model = times[i] < 0 ? u"another camera" : u"";
        addresses.push_back(&entries[i]);
    }
    return FindSeries(addresses, anchor, most);
}

TEST(PictureSeries, IsAChainOfCloseShotsOfOneCamera) {
    // Between shots of the same camera the gaps are 30, 35, 40 and 41: 40 still joins and 41 ends
    // the chain. The foreign shot at 1040 is left out without breaking it, and the series is the
    // same from either end.
    EXPECT_THAT(SeriesOf({1000, 1030, -1040, 1065, 1105, 1146}, 0), ElementsAre(0, 1, 3, 4));
    EXPECT_THAT(SeriesOf({1000, 1030, -1040, 1065, 1105, 1146}, 4), ElementsAre(0, 1, 3, 4));
    // An anchor without a capture time has no series, not even with the other file that lacks one.
    EXPECT_THAT(SeriesOf({0, 0, 10}, 0), ElementsAre());
    // All five are close enough, but only four may be taken: the anchor 2, both after it and one
    // before.
    EXPECT_THAT(SeriesOf({10, 20, 30, 40, 50}, 2, 4), ElementsAre(1, 2, 3, 4));
    EXPECT_THAT(SeriesOf({10, 10, 10, 10, 10}, 4, 2), ElementsAre(3, 4));
}

TEST_F(ThumbLoader, NobodyWaitsForTheLookIntoAFolderThatWasLeft) {
    FolderListing listing;
    // The files don't exist. Their number is meant to keep the look going until Stop is called.
    for (int i = 0; i < 100'000; i++)
        listing[folder / std::to_string(i)].stamp = 1;
    const std::shared_ptr<ThumbWork> work = ThumbWork::Begin({}, listing);
    // Each thread holds its own reference to the work and would wait for 1000 hours, so they can
    // end in time only if the look is over or Stop wakes them.
    for (int i = 0; i < 20; i++)
        EXPECT_TRUE(StartBackgroundThread([work] { work->WaitForLook(std::chrono::hours(1000)); }));
    work->Stop();
    EXPECT_TRUE(WaitForBackgroundThreads(std::chrono::seconds(60)));
}

TEST_F(ThumbLoader, ATipLeavesOutWhatThePhotographDoesNotTell) {
    PictureEntry entry;
    entry.path = u"/a.jpg";
    entry.info.model = u"Box";
    // The expression has to match the whole text, and its last part allows no line break, so an
    // extra line for a missing value would fail.
    EXPECT_THAT(ToUtf8(PhotoTip(entry)), testing::MatchesRegex("Name: a.jpg\nCamera: Box\n[^\n]*0 X 0"));
}

TEST_F(ThumbLoader, ListsByTimeAndServesRequests) {
    // Only three entries count as pictures: the text file, the one starting with a dot, the
    // directory and the pipe are left out despite their endings. The times set here give the order
    // b.JPG, bad.jpg, a.jpg.
    Shell(
        "convert -size 800x600 xc:red a.jpg && cp a.jpg b.JPG && echo text > bad.jpg && echo > notes.txt && "
        "echo > ._a.jpg && mkdir folder.jpg && mkfifo pipe.jpg && touch -d @3000 a.jpg && touch -d @1000 "
        "b.JPG && touch -d "
        "@2000 bad.jpg");
    CThumbLoader loader;
    EXPECT_THROW(ListPictureFolder(folder / "missing"), std::system_error);
    loader.Open(ListPictureFolder(folder / "").value());
    ASSERT_EQ(loader.GetFileCount(), 3);
    EXPECT_EQ(loader.IndexOfPath(folder / "b.JPG"), 0);
    EXPECT_EQ(loader.IndexOfPath(folder / "a.jpg"), 2);
    WaitWhile([&] { return loader.IsStillLooking(); });
    EXPECT_THAT(ToUtf8(PhotoTip(*loader.GetFileEntry(2))), testing::MatchesRegex("Name: a.jpg\n.*800 X 600"));

    ObjectRef picture;
    // Nothing was requested yet, and asking for a thumbnail does not queue it.
    EXPECT_EQ(loader.GetThumbnail(folder / "a.jpg", picture, {160, 160}), kThumbWaiting);
    // Valid indexes end at 2, so this request is refused.
    EXPECT_FALSE(loader.QueueRequest({3, 160}, true));
    loader.QueueRequest({1, 160}, false);
    loader.QueueRequest({2, 320}, true);
    WaitUntilServed(loader);
    EXPECT_EQ(loader.GetThumbnail(folder / "bad.jpg", picture, {160, 160}), kThumbError);
    EXPECT_EQ(loader.GetThumbnail(folder / "a.jpg", picture, {320, 320}), kThumbReady);
    EXPECT_EQ(PictureSize(picture).cx, 320);
    // The request for 320 has left the small thumbnail in the cache too.
    EXPECT_EQ(PictureSize(loader.GetCached(folder / "a.jpg")).cx, 160);

    Shell("cp a.jpg bad.jpg && touch -d @2000 bad.jpg"); // memory cards have long seconds
    loader.Open(ListPictureFolder(folder / "").value());
    EXPECT_TRUE(loader.IsCached(folder / "a.jpg"));
    EXPECT_FALSE(loader.IsCached(folder / "bad.jpg"));

    // Pausing keeps the request in the queue, so Stop has to cope with work that was never begun.
    loader.SetPaused(true);
    loader.QueueRequest({0, 160}, true);
    loader.Stop();
    EXPECT_EQ(loader.CachedCount(), 0);
}

TEST_F(ThumbLoader, KnowsAtOnceWhatAFileHasBecome) {
    Shell("convert -size 80x60 xc:red a.jpg");
    CThumbLoader loader;
    loader.Open(ListPictureFolder(folder / "").value());
    // Taken before the file changes: the loader has to update this very entry, without the folder
    // being opened again.
    const PictureEntry* entry = loader.GetFileEntry(0);
    Shell("mogrify -rotate 90 a.jpg");
    EXPECT_TRUE(loader.LoadThumbnailsNow({folder / "a.jpg"}));
    EXPECT_EQ(entry->info.width, 60); // or it would be missing in its series
}

TEST_F(ThumbLoader, KeepsTheThumbnailsNearTheView) {
    Shell("convert -size 16x16 xc:red a.jpg");
    const std::string file = folder.Read("a.jpg");
    for (int i = 1; i < 450; ++i)
        folder.Write(std::to_string(i) + ".jpg", file);
    CThumbLoader loader;
    loader.Open(ListPictureFolder(folder / "").value());
    // With a.jpg and the copies 1 to 449 there are 450 files, more than the cache may keep.
    for (int i = 0; i < 450; ++i)
        loader.QueueRequest({i, 160}, false);
    WaitUntilServed(loader);
    loader.TrimCache(10);
    EXPECT_EQ(loader.CachedCount(), kMostCachedThumbs);
    // Around index 10 there is little room in front, so the kept range starts at the first file
    // and reaches up to 399 instead of being cut short.
    EXPECT_TRUE(loader.IsCached(loader.GetFileEntry(399)->path));
    EXPECT_FALSE(loader.IsCached(loader.GetFileEntry(400)->path));
}

TEST_F(ThumbLoader, MakesThumbnailsBeforeItLooksIntoFurtherFiles) {
    Shell("convert -size 16x16 xc:red seen.jpg && mkdir first second");
    TestMount first(folder.Path() / "first", TestMount::kSilent);
    const TestMount second(folder.Path() / "second", TestMount::kSilent);
    if (!second.Works())
        GTEST_SKIP() << "Nothing can be mounted here";
    FolderListing listing{{folder / "seen.jpg", {1}}};
    // Both disks get one file more than there are processors, so that the look can occupy every
    // thread on the first one and again on the second.
    for (unsigned i = 0; i <= std::thread::hardware_concurrency(); ++i) // more than there are threads
        for (const std::string disk : {"first/", "second/"})
            listing[folder / (disk + std::to_string(i))] = {1};
    CThumbLoader loader;
    loader.Open(listing);
    loader.QueueRequest({loader.IndexOfPath(folder / "seen.jpg"), 160}, true);
    // Frees the threads that were stuck on the first disk. The second stays silent, so the picture
    // is made only if the request is taken before the next look.
    first.GiveUp();
    WaitUntilServed(loader);
    EXPECT_TRUE(loader.IsCached(folder / "seen.jpg"));
}

TEST_F(ThumbLoader, HoldsNoPictureUpForLinksToASilentDisk) {
    Shell("convert -size 16x16 xc:red seen.jpg && mkdir net");
    const TestMount disk(folder.Path() / "net", TestMount::kSilent);
    if (!disk.Works())
        GTEST_SKIP() << "Nothing can be mounted here";
    FolderListing listing{{folder / "seen.jpg", {1}}};
    // The second value marks the file as a link. Unlike in the test above, the disk never gives
    // up, so a thread must remain free for the picture all along.
    for (unsigned i = 0; i <= std::thread::hardware_concurrency(); ++i) // more than there are threads
        listing[folder / ("net/" + std::to_string(i))] = {1, true};
    CThumbLoader loader;
    loader.Open(listing);
    loader.QueueRequest({loader.IndexOfPath(folder / "seen.jpg"), 160}, true);
    WaitUntilServed(loader);
    EXPECT_TRUE(loader.IsCached(folder / "seen.jpg"));
}

} // namespace
