/*
 * Checks how a panorama's picture, crop and modified state hold together, with real pictures drawn
 * by a shell command. The first test follows one panorama from a stitch through crop moves, a
 * turn, dropped and taken corrections, and on to an opened picture. The second checks that turns
 * are added up from the original until another edit forbids it. Both compare the pixels
 * themselves, and their steps build on each other, so the order matters.
 */
#include "app/shell/frame/panorama.h"
#include "app/shell/pictures/picture_files.h"
#include "app/shell/pictures/test_pictures.h"
#include "platform/rects.h"

namespace {

class PanoramaTest : public PictureTest {
protected:
    CachedPicture Draw(const std::string& size) {
        // The fixed seed makes two pictures of the same size equal. Each call overwrites a.bmp,
        // which is loaded before the next.
        Shell("convert -size " + size + " -seed 1 plasma:orange-blue -depth 8 a.bmp");
        return CachedPicture(LoadPictureFromPath(folder / "a.bmp"));
    }

    Panorama panorama;
};

TEST_F(PanoramaTest, KeepsWhatTheUserDecidesThroughCorrectionsAndBack) {
    constexpr RECT kCrop = {10, 10, 390, 290}, kMoved = {20, 20, 300, 200}, kCorrected = {30, 10, 390, 290};
    int changes = 0;
    panorama.onModified = [&] { changes++; };

    ASSERT_TRUE(panorama.TakeStitch(Draw("400x300"), kCrop, 0));
    EXPECT_TRUE(panorama.IsModified());
    // Taking a stitch must report its modified state once, not at each step within.
    EXPECT_EQ(changes, 1);
    EXPECT_TRUE(AreEqual(panorama.KeptPart(), kCrop));
    EXPECT_FALSE(panorama.CanRestore());
    const std::string stitched = PixelsOf(panorama.Picture());

    panorama.SetModified(false); // it is saved
    panorama.MoveCropFrame(kMoved);
    EXPECT_TRUE(panorama.IsModified());
    // Back at the frame that was there when it was saved, so there is nothing left to save.
    panorama.MoveCropFrame(kCrop);
    EXPECT_FALSE(panorama.IsModified());
    panorama.MoveCropFrame(kMoved);
    // Makes it edited, so that the corrections below have to put the turned picture aside and
    // bring it back.
    panorama.Straighten(10);
    const std::string straightened = PixelsOf(panorama.Picture());
    const RECT kept = panorama.KeptPart();
    EXPECT_TRUE(straightened != stitched);
    EXPECT_TRUE(panorama.IsEdited());

    // Corrections begin with what was stitched. Dropped, they leave all as it was; taken, they end the edits.
    EXPECT_TRUE(PixelsOf(panorama.BeginCorrections()) == stitched);
    EXPECT_FALSE(panorama.Picture());
    ASSERT_TRUE(panorama.DropCorrections());
    EXPECT_TRUE(PixelsOf(panorama.Picture()) == straightened);
    EXPECT_TRUE(AreEqual(panorama.KeptPart(), kept));
    panorama.Restore();
    EXPECT_TRUE(PixelsOf(panorama.Picture()) == stitched);
    panorama.MoveCropFrame(kMoved);
    ASSERT_TRUE(panorama.BeginCorrections());
    ASSERT_TRUE(panorama.TakeStitch(Draw("400x300"), kCorrected, 0));
    // The moved frame lay within the old crop, so it is cut to the new one: {30, 20, 300, 200}.
    EXPECT_TRUE(AreEqual(panorama.KeptPart(), Intersect(kMoved, kCorrected)));
    EXPECT_FALSE(panorama.IsEdited());

    ASSERT_TRUE(panorama.TakeOpened(Draw("300x400"), u"/a.bmp", {250, 250}));
    // 300 by 400 is higher than wide, which makes it vertical.
    EXPECT_TRUE(panorama.IsVertical() && panorama.IsOpenedPicture() && !panorama.IsModified());
    EXPECT_TRUE(AreEqual(panorama.KeptPart(), {0, 0, 300, 400}));
    panorama.Drop();
    EXPECT_FALSE(panorama.Picture());
}

TEST_F(PanoramaTest, TurnsAreAddedUpWhileNothingElseChangesThePicture) {
    constexpr RECT kCrop = {10, 10, 390, 290}, kMoved = {100, 100, 200, 200};
    ASSERT_TRUE(panorama.TakeStitch(Draw("400x300"), kCrop, 0));
    const std::string stitched = PixelsOf(panorama.Picture());
    panorama.Straighten(30);
    const std::string once = PixelsOf(panorama.Picture());
    const RECT frame = panorama.CropFrame();
    // The sum is 80, turned from the original, which leaves a narrower frame than 30 did.
    panorama.Straighten(50);
    EXPECT_LT(WidthOf(panorama.CropFrame()), WidthOf(frame));
    // Back to a sum of 30. Turning the turned picture again would give other pixels than one turn.
    panorama.Straighten(-50);
    EXPECT_TRUE(PixelsOf(panorama.Picture()) == once);
    EXPECT_TRUE(AreEqual(panorama.CropFrame(), frame));
    panorama.Straighten(-30);
    EXPECT_TRUE(PixelsOf(panorama.Picture()) == stitched);
    EXPECT_TRUE(AreEqual(panorama.CropFrame(), kCrop));
    EXPECT_FALSE(panorama.CanRestore());

    panorama.Straighten(80);
    // Moved after the turn, so the way back has to calculate the frame instead of taking the
    // remembered one.
    panorama.MoveCropFrame(kMoved);
    panorama.Straighten(-80);
    EXPECT_TRUE(AreEqual(panorama.CropFrame(), kMoved));
    panorama.Straighten(80);
    panorama.NoteEdit(); // such as another brightness, which would be lost
    // After the edit this turns the current picture, so the stitch must not come back.
    panorama.Straighten(-80);
    EXPECT_TRUE(PixelsOf(panorama.Picture()) != stitched);
}

} // namespace
