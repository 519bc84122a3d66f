/*
 * Tries the bridge with the real engine on three overlapping pieces of one random picture, and its
 * helpers with plain numbers. The fixture makes the pieces anew for each test that uses it. The
 * supply is tested alone, with little room and with files that vanish; then come a stitch from
 * shuffled pictures and a long run of album edits and corrections, in which each step builds on
 * the one before.
 */
#include "app/workflow/bridge/stitch_bridge.h"

#include "app/decoding/picture_supply.h"
#include "app/shell/pictures/test_pictures.h"
#include "app/workflow/bridge/grid_order.h"
#include "app/workflow/bridge/stitch_progress.h"
#include "imaging/imaging.h"
#include "platform/kernel/test_no_threads.h"
#include "platform/rects.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

class StitchBridge : public PictureTest {
protected:
    StitchBridge() {
        Shell("convert -size 100x30 xc:gray -seed 1 +noise Random -filter Catrom -resize 800% -depth 8 "
              "wall.bmp");
        // The wall is 800 x 240. The pieces begin at columns 0, 200 and 400, so neighbours share
        // 120 columns and all three cover 720.
        for (int i = 0; i < 3; ++i) {
            const std::string name = std::to_string(i) + ".bmp";
            Shell("convert wall.bmp -crop 320x240+" + std::to_string(200 * i) + "+0 +repage BMP3:" + name);
            row.push_back(folder / name);
        }
    }

    PathList row;
    const std::vector<ImageSize> sizes{3, {320, 240}};
    CStitchBridge bridge;
};

TEST(PictureSizes, MustBeLargeEnoughAndAlike) {
    const auto pass = [](std::vector<ImageSize> sizes) { return CheckPictureSizes(sizes, false); };
    EXPECT_TRUE(pass({{200, 200}}));
    EXPECT_FALSE(pass({{199, 200}}));
    EXPECT_TRUE(pass({{1000, 500}, {1100, 500}}));
    EXPECT_FALSE(pass({{1000, 500}, {1101, 500}}));
    // The heights decide here: 10 * 51 is more than 500.
    EXPECT_FALSE(pass({{1000, 551}, {1000, 500}}));
}

TEST(StitchProgress, FoldsPassesIntoOneBar) {
    StitchProgress progress({0, 40, 100});
    std::vector<int32_t> bar;
    // The second 0 changes nothing, because the bar has not moved yet; the one after 100 begins
    // the second pass at 40. In the last pass a further 0 can't pull the bar back from 70, and 200
    // counts as 100.
    for (const int32_t percent : {0, 0, 50, 100, 0, 0, 50, 0, 200}) {
        progress.Report(percent);
        bar.push_back(progress.Value());
    }
    EXPECT_THAT(bar, ElementsAre(0, 0, 20, 40, 40, 40, 70, 70, 100));
}

TEST(GridOrder, BeginsAtTheBottom) {
    std::vector<int> grid{1, 2, 3, 4, 5, 6};
    TurnRowsOver(grid, 3);
    EXPECT_THAT(grid, ElementsAre(4, 5, 6, 1, 2, 3));
    EXPECT_EQ(MiddleOfGrid(3, 3), 4);
    // Of four rows the lower of the two middle ones is taken.
    EXPECT_EQ(MiddleOfGrid(1, 4), 1);
}

TEST_F(StitchBridge, SuppliesPicturesWithLittleRoom) {
    PictureSupply supply(row, 2);
    for (const int i : {0, 1, 2, 0, 2, 1, 0, 2}) {
        HeapDib first = nullptr, again = nullptr;
        ASSERT_EQ(supply.Lend(row[i], &first, {}), 0);
        // The same picture is asked for again while it is still lent, and must come as a bitmap of
        // its own.
        ASSERT_EQ(supply.Lend(row[i], &again, {}), 0);
        EXPECT_NE(first, again);
        EXPECT_TRUE(PixelsOfDib(first) == SeenByMagick(std::to_string(i) + ".bmp"));
        EXPECT_TRUE(supply.TakeBack(first) && supply.TakeBack(again));
        if (i == 2)
            supply.BeginLastRound(); // what is asked for against expectation still comes
    }
    HeapDib none = nullptr;
    EXPECT_EQ(supply.Lend(folder / "gone.bmp", &none, {}), kImagingOpen);
}

TEST_F(StitchBridge, DecodesManySmallPicturesOnce) {
    PathList many;
    for (int i = 0; i < 8; ++i) {
        many.push_back(folder / ("copy" + std::to_string(i) + ".bmp"));
        std::filesystem::copy_file(folder / "0.bmp", many.back());
    }
    PictureSupply supply(many, 60);
    supply.HoldOnlyFew();
    for (int round = 0; round < 2; ++round)
        for (const int i : {0, 4, 1, 5, 2, 6, 3, 7}) {
            HeapDib picture = nullptr;
            ASSERT_EQ(supply.Lend(many[i], &picture, {}), 0);
            EXPECT_TRUE(supply.TakeBack(picture));
            // From the second round on no file is left, so a picture that was not kept from the
            // first could not be lent. Removing a file that is gone already is no error.
            std::filesystem::remove(many[i]);
        }
}

TEST_F(StitchBridge, FindsTheOrderAndStitchesWithoutFurtherThreads) {
    const NoMoreThreads none;
    PathList paths{row[1], row[2], row[0]};
    int32_t layout = -1, columns = 3, rows = 1;
    ASSERT_TRUE(bridge.Create(kModelOptionRotation, kLayoutRow, 0));
    const HeapDib result = bridge.AutoStyleStitch(paths, sizes, &layout, &columns, &rows);
    ASSERT_NE(result, nullptr);
    EXPECT_EQ(layout, kLayoutRow);
    EXPECT_TRUE(paths == row);
    // The pieces together span 720 columns; the engine may lose or gain a few in matching.
    EXPECT_NEAR(WidthOf(bridge.GetCropRect()), 720, 40);
    EXPECT_EQ(bridge.Overlaps().size(), 2u);
}

TEST_F(StitchBridge, FollowsTheEditsOfAnAlbumAndCorrectsItsResult) {
    PathList paths{row[2], row[1]};
    ASSERT_TRUE(bridge.Create(kModelOptionRotation, kLayoutRow, 0));
    ASSERT_TRUE(bridge.LoadImages(paths, std::span(sizes).first(2), true));
    EXPECT_TRUE(paths == PathList({row[1], row[2]}));
    EXPECT_TRUE(bridge.DeleteImage(row[2]));
    EXPECT_EQ(bridge.AppendImages({row[0]}, std::vector<ImageSize>{{640, 480}}), kStitchNoPicture);
    EXPECT_EQ(bridge.AppendImages({row[2], row[0]}, std::span(sizes).first(2)), 0);
    // `paths` has two entries and the album has three by now, so this is no mere change of order
    // and is refused.
    EXPECT_FALSE(bridge.AdjustOrder(paths));
    ASSERT_TRUE(bridge.AdjustOrder(row));
    EXPECT_TRUE(bridge.GetPath(0) == row[0] && bridge.GetPath(3).empty());

    // Another bridge that comes and goes takes nothing from this one.
    CStitchBridge().Create(kModelOptionRotation, kLayoutRow, 0);
    int32_t columns = 3, rows = 1;
    // The picture has to be made while the engine's bitmap still exists, as that is released next.
    const ObjectRef picture = CreatePictureFromDibHandle(bridge.AutoStitch(&columns, &rows));
    ASSERT_TRUE(picture);
    bridge.ReleaseResultDib();

    const RECT overlap = bridge.Overlaps()[0];
    const SeamEdit edit{WidthOf(overlap) / 3, HeightOf(overlap) / 2, -1, -1, -1, -1};
    int32_t changed = 0;
    // With the bitmap released, AdjustPath has to get the panorama from this picture.
    bridge.SetFetchPicture(picture);
    EXPECT_NE(bridge.AdjustPath(0, 0, true, edit, false, &changed, &bridge.Seams()[0]), nullptr);
    MatchPointSet points{};
    ASSERT_TRUE(bridge.GetBestPoints(0, 0, true, &points));
    EXPECT_NE(bridge.FineTune(points, 0, 0, true), nullptr);
}

} // namespace
