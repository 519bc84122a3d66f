// Whole stitches of a known world: every pixel of the panorama must show what lies in its direction.
#include "stitch/blend/seam_search.h"
#include "stitch/stitched_world.h"

#include <gtest/gtest.h>

#include <array>
#include <cstdlib>
#include <filesystem>
#include <unistd.h>

namespace {

constexpr double kDegree = std::numbers::pi / 180;

// From the panorama to the directions of the world, which the first picture gives.
Matrix3d ToWorld(const StitchedWorld& stitched, const Photograph& first) {
    // Read from the right: the transposed placement turns a direction of the panorama into one of
    // the first picture's camera, and that picture's known pitch and yaw then turn it into one of
    // the world.
    return Matrix3d::FromAxisAngle({0, 1, 0}, -first.yaw * kDegree) *
           Matrix3d::FromAxisAngle({1, 0, 0}, first.pitch * kDegree) *
           stitched.stitch->grid.entries[0].placement.Transposed();
}

// How far the worst tenth of a result's crop is from the world on average, in levels.
double Difference(const StitchedWorld& stitched, const Photograph& first) {
    StitchSession& stitch = *stitched.stitch;
    CImage result;
    result.Attach(stitch.result.get());
    const ProjectionMapper mapper(stitch.grid.mode == kLayoutColumn, stitch.projection);
    // A full turn is a whole number of pixels, so the radius follows from the rounded turn. A
    // focal length of 400 gives 2513.27, rounded to 2513, and a radius of about 399.96.
    const double radius =
        int(stitch.camera.focalLength * 2 * std::numbers::pi + 0.5) / (2 * std::numbers::pi);
    const Matrix3d toWorld = ToWorld(stitched, first);
    const RECT& crop = stitched.crop;
    // The crop is judged in ten upright strips, and the worst counts. If one strip were off by 50
    // levels and the rest exact, the average over the whole crop would show only 5.
    std::array<double, 10> sums{}; // side by side
    // Kept as a fraction, so that the last pixel still falls into strip 9: in a crop 325 wide, 324
    // / 32.5 is 9.97.
    const double width = WidthOf(crop) / 10.0;
    for (int y = crop.top; y < crop.bottom; ++y)
        for (int x = crop.left; x < crop.right; ++x) {
            // The crop counts from the corner of the result, the mapper from the origin of the
            // plane, and the canvas corner lies between them.
            const PlanePoint at{double(x + stitch.canvas.left), double(y + stitch.canvas.top)};
            uint8_t expected[3];
            if (first.flat) {
                // The plane of a flat stitch begins at the first pixel of the first picture. The
                // middle of that picture, 159.5 for a width of 320, is what lies at its yaw and
                // pitch on the wall.
                stitched.world.LookAtWall(at.x - (first.width - 1) / 2.0 + first.yaw,
                                          at.y - (first.height - 1) / 2.0 + first.pitch, expected);
            } else {
                // Yaw 0 and pitch 0 look along negative z, hence the sign in the first angle.
                const Vector3d v = toWorld * mapper.PlaneToWorld(at, radius);
                stitched.world.Look(std::atan2(v.x, -v.z), std::atan2(v.y, std::hypot(v.x, v.z)), expected);
            }
            for (int c = 0; c < 3; ++c)
                sums[int((x - crop.left) / width)] += std::abs(result.Row(y)[3 * x + c] - expected[c]);
        }
    return *std::ranges::max_element(sums) / (3 * width * HeightOf(crop));
}

// For a picture of the wall, yaw and pitch are pixels on the wall instead of degrees. Pictures 320
// wide at 0 and 200 therefore share 120 columns.
Photograph OfWall(const char* name, double x, double y, double gain = 1) {
    return {name, x, y, 320, 240, true, 1, gain};
}

TEST(Composition, ShowsTheWorld) {
    std::vector<Photograph> ring;
    // The steps are uneven on purpose: the yaws begin 0, 37, 74, 108, and the pitch changes
    // between 0 and 1.
    for (int i = 0; i < 10; ++i)
        ring.push_back({std::to_string(i), i * 36.0 + i % 3, double(i % 2)});
    std::vector<Photograph> unevenRing = ring;
    for (size_t i = 0; i < ring.size(); i++)
        unevenRing[i].gain = i % 2 ? 1.2 : 0.8;
    const struct {
        const char* name;
        // The flat cases expect no seams and no overlaps, because MosAutoStitch gives no lists for
        // planar stitches.
        int layout, option, columns, rows, seams, overlaps;
        double difference; // unrelated pictures differ by more than 20
        std::vector<Photograph> photographs;
    } cases[] = {
        {"row", kLayoutRow, 0, 4, 1, 3, 3, 6, {{"a", 0, 0}, {"b", 31, -1}, {"c", 60, 1}, {"d", 92, 0}}},
        {"column",
         kLayoutColumn,
         0,
         1,
         4,
         3,
         3,
         12,
         {{"a", 0, 0}, {"b", 0, 23}, {"c", 1, 44}, {"d", -1, 65}}},
        {"ring", kLayoutRing, 0, 10, 1, 10, 10, 4, ring},
        {"ring in changing light", kLayoutRing, 0, 10, 1, 10, 10, 7, unevenRing},
        {"tiles",
         kLayoutTiles,
         0,
         3,
         2,
         5,
         6,
         5,
         {{"a", 0, 0}, {"b", 32, 1}, {"c", 65, 0}, {"d", 0, 22}, {"e", 33, 23}, {"f", 64, 22}}},
        {"flat row",
         kLayoutRow,
         kModelOptionPlanar,
         3,
         1,
         0,
         0,
         1,
         {OfWall("a", 0, 0), OfWall("b", 200, 5), OfWall("c", 410, -4)}},
        {"flat row in changing light",
         kLayoutRow,
         kModelOptionPlanar,
         3,
         1,
         0,
         0,
         8,
         {OfWall("a", 0, 0, 0.8), OfWall("b", 200, 5, 1.2), OfWall("c", 410, -4, 0.9)}},
        {"flat tiles",
         kLayoutTiles,
         kModelOptionPlanar,
         2,
         2,
         0,
         0,
         1,
         {OfWall("a", 0, 0), OfWall("b", 200, 5), OfWall("c", 4, 150), OfWall("d", 206, 148)}},
    };
    for (const auto& expected : cases) {
        SCOPED_TRACE(expected.name);
        {
            const StitchedWorld stitched(expected.photographs, expected.layout, expected.option,
                                         expected.columns, expected.rows);
            ASSERT_EQ(stitched.code, 0);
            EXPECT_EQ(stitched.seamCount, expected.seams);
            EXPECT_EQ(stitched.overlapCount, expected.overlaps);
            for (int i = 0; i < stitched.seamCount; ++i)
                EXPECT_NE(stitched.seams[i], nullptr) << i;
            // None reaches into what only the pictures before it show.
            for (int i = 0; i < stitched.overlapCount && expected.layout != kLayoutTiles; ++i)
                EXPECT_LT(WidthOf(stitched.overlaps[i]) * HeightOf(stitched.overlaps[i]), 320 * 240 / 2) << i;
            const RECT &crop = stitched.crop, &canvas = stitched.stitch->canvas;
            // Difference looks only inside the crop, so without this a crop shrunk to a small good
            // spot would pass.
            EXPECT_GT(WidthOf(crop) * HeightOf(crop), WidthOf(canvas) * HeightOf(canvas) * 3 / 4);
            EXPECT_TRUE(expected.layout != kLayoutRing || WidthOf(crop) == MosGetFullTurn(stitched.stitch))
                << "all around";
            EXPECT_LT(Difference(stitched, expected.photographs[0]), expected.difference);
            // Of the pictures it keeps only those that the next search begins with.
            for (const ImageEntry& entry : stitched.stitch->grid.entries)
                for (int level = 1; level < stitched.stitch->coarsestLevel; level++)
                    EXPECT_FALSE(entry.levels[level]) << level;
            // Rows have a straight horizon, however far up or down they look.
            if (expected.option != kModelOptionPlanar && expected.layout != kLayoutColumn) {
                // A turn about the upright axis leaves this entry of the matrix at 1, so the
                // heading plays no part. Above cos(2°), about 0.9994, the axis is tilted by less
                // than two degrees.
                EXPECT_GT(ToWorld(stitched, expected.photographs[0]).m11, std::cos(2 * kDegree));
            }
        }
        // The stitched world ended with the inner block, and all its memory must have been given
        // back by now.
        EXPECT_EQ(PhotographedWorld::blocks, 0);
    }
}

TEST(Composition, ABurntOutPictureGivesWay) {
    double columns[2]; // of the seam on average, with the first picture burnt out and with the second
    for (const int burntOut : {0, 1}) {
        std::vector<Photograph> row = {{"a", 0, 0}, {"b", 25, 0}};
        // Four times the light drives bright parts to the upper limit, where they lose their
        // detail.
        row[burntOut].gain = 4;
        const StitchedWorld stitched(row, kLayoutRow, 0, 2, 1);
        ASSERT_EQ(stitched.code, 0);
        ASSERT_EQ(stitched.seamCount, 1);
        const SeamLine seam(stitched.seams[0]);
        double sum = 0;
        for (int y = seam.FirstRow(); y <= seam.LastRow(); y++)
            sum += seam.Column(y);
        // Seam columns count from the left edge of the overlap. The average becomes a share of its
        // width: 0 is the left edge, 1 the right one.
        columns[burntOut] = sum / seam.Rows() / WidthOf(stitched.overlaps[0]);
    }
    // A burnt out left picture pushes the seam to the left, a burnt out right one to the right.
    // The two averages must lie at least a quarter of the overlap apart.
    EXPECT_GT(columns[1], columns[0] + 0.25);
}

TEST(Composition, AWiderPictureInTheFirstColumnDoesNotWrapRound) {
    // The third picture is 326 wide, so it reaches a little further left than the one it shares
    // the first column with. If that strip were taken for the far end of the turn, the canvas
    // would become almost a full turn wide.
    const StitchedWorld grid({{"a", 0, -12}, {"b", 33, -12}, {"c", 0, 12, 326, 240}, {"d", 33, 12}},
                             kLayoutTiles, kModelOptionRotation, 2, 2);
    ASSERT_EQ(grid.code, 0);
    EXPECT_LT(WidthOf(grid.stitch->canvas), 600);
}

TEST(Composition, ARowIsJoinedToOlderOnesWhereTheOneBeforeEnds) {
    // The middle row begins 20 degrees further right than the other two. At its left end the last
    // row therefore meets row 0 instead of the row just before it.
    const StitchedWorld grid(
        {{"a", 0, -16}, {"b", 32, -16}, {"c", 20, 0}, {"d", 52, 0}, {"e", 0, 16}, {"f", 32, 16}},
        kLayoutTiles, 0, 2, 3);
    ASSERT_EQ(grid.code, 0);
    // Three pairs side by side come first, then the two pairs of rows, so the last seam is number
    // 4. The overlaps also hold two pairs of first pictures in between, which makes the same pair
    // number 6.
    ASSERT_NE(grid.seams[4], nullptr);
    const SeamLine seam(grid.seams[4]); // below the last row
    // The list counts from the corner of the result, the rows from the origin of the plane, so the
    // overlap is moved back before they are compared.
    const RECT overlap = Moved(grid.overlaps[6], grid.stitch->canvas.left, grid.stitch->canvas.top);
    const auto rowAt = [&](int row) { return grid.stitch->grid.GetItem(0, row)->composed.row; };
    // Makes sure that the loop below has columns to look at; otherwise it would pass without
    // checking anything.
    ASSERT_LT(overlap.left + 30, rowAt(1).left);
    for (int x = overlap.left + 30; x < rowAt(1).left; x++) {
        ASSERT_TRUE(seam.Holds(x - overlap.left)) << x;
        // This seam runs from side to side, so it is asked by x and answers with y. Beyond the
        // bottom of row 0 that row has no pixels to give.
        EXPECT_LT(overlap.top + seam.Column(x - overlap.left), rowAt(0).bottom) << x;
    }
}

TEST(Composition, APieceThatWasCutOutOfAPictureIsJoined) {
    // The third picture is 100 wide and lies at 8 degrees, between the middles of the first two,
    // although it comes last in the row.
    EXPECT_EQ(StitchedWorld({{"a", 0, 0}, {"b", 14, 0}, {"c", 8, 0, 100}}, kLayoutRow, 0, 3, 1).code, 0);
    std::vector<Photograph> ring = {{"0", 0, 0, 100}};
    for (int i = 0; i < 10; ++i)
        ring.push_back({std::to_string(i + 1), 20 + i * 34.0, 0});
    EXPECT_EQ(StitchedWorld(ring, kLayoutRing, 0, 11, 1).code, 0);
    for (const auto& [width, height] : {std::pair(20, 200), std::pair(200, 20)}) // hardly a picture
        EXPECT_EQ(StitchedWorld({{"a", 0, 0, width, height}}, kLayoutRow, 0, 1, 1).code, kStitchFailed);
    // Where the last two overlap lies beyond the end of the canvas, and isn't shown.
    ring.push_back({"last", 340, 0});
    // The last picture is at 340 degrees, 14 after the one at 326. That pair is blanked in both
    // lists but keeps its place, hence exactly one null seam.
    const StitchedWorld stitched(ring, kLayoutRing, 0, 12, 1);
    ASSERT_EQ(stitched.code, 0);
    EXPECT_EQ(std::count(stitched.seams, stitched.seams + stitched.seamCount, nullptr), 1);
    for (int i = 0; i < stitched.overlapCount; ++i)
        EXPECT_LE(stitched.overlaps[i].right, WidthOf(stitched.stitch->canvas)) << i;
}

TEST(Composition, NoThreePicturesOfACircleMeet) {
    constexpr int kCount = 18;
    std::vector<Photograph> ring;
    for (int i = 0; i < kCount; ++i)
        ring.push_back({std::to_string(i), i * 360.0 / kCount, 0});
    const StitchedWorld stitched(ring, kLayoutRing, 0, kCount, 1);
    ASSERT_EQ(stitched.code, 0);
    const std::vector<ImageEntry>& entries = stitched.stitch->grid.entries;
    // Neighbours may overlap, but a picture must end before the next but one begins.
    for (int i = 2; i < kCount; ++i)
        EXPECT_TRUE(IsEmpty(Intersect(entries[i].composed.placed, entries[i - 2].composed.placed))) << i;
    // The last picture's second place, at the beginning of the canvas, where it meets picture 0
    // and must not reach picture 1.
    const RECT& wrapped = entries.back().composed.wrapped;
    EXPECT_FALSE(IsEmpty(wrapped));
    EXPECT_TRUE(IsEmpty(Intersect(wrapped, entries[1].composed.placed)));
    // Of the pairs across the end of the canvas only the closing one has a seam to show.
    for (int i = 0; i < kCount; ++i) {
        EXPECT_LE(stitched.overlaps[i].right, WidthOf(stitched.stitch->canvas));
        // Pair 16 joins pictures 16 and 17 across the end of the canvas and is blanked. Pair 17
        // closes the ring and keeps its seam.
        EXPECT_EQ(stitched.seams[i] == nullptr, i == kCount - 2) << i;
        if (!stitched.seams[i])
            continue;
        const SeamLine seam(stitched.seams[i]);
        for (int row = seam.FirstRow(); row <= seam.LastRow(); ++row)
            ASSERT_LT(seam.Column(row), WidthOf(stitched.overlaps[i])) << i;
    }
}

TEST(Composition, ACancelledStitchLeavesNothing) {
    const std::filesystem::path folder =
        std::filesystem::temp_directory_path() / ("stitch_" + std::to_string(getpid()));
    std::filesystem::create_directory(folder);
    std::filesystem::permissions(folder, std::filesystem::perms::owner_all);
    // Set before the first session exists, so that its files go into this empty folder. The
    // process number in the name keeps runs side by side apart, and the check for an empty folder
    // then sees the files of this test alone.
    setenv("TMPDIR", folder.c_str(), 1);
    {
        StitchedWorld stitched({{"a", 0, 0}, {"b", 31, -1}, {"c", 60, 1}}, kLayoutRow, 0, 3, 1);
        PhotographedWorld& world = stitched.world;
        const std::vector<uint8_t> whole = stitched.Pixels();
        int32_t columns = 3, rows = 1;
        void* result = nullptr;
        auto stitch = [&](int reports) {
            // Counts from the reports heard so far, so each run is cancelled that many reports
            // after its own start; -1 lets it finish.
            world.cancelAt = reports ? int(world.reports.size()) + reports : -1;
            return MosAutoStitch(stitched.stitch, 0xFFFFFF, &columns, &rows, world.Paths(), &result, nullptr,
                                 nullptr, nullptr, nullptr, nullptr);
        };
        for (int reports : {1, 6, 12, 18})
            EXPECT_EQ(stitch(reports), kStitchCancelled) << reports;
        // The same session must still work after four cancelled runs, and give the same pixels as
        // before them. Anything that a cancelled run left changed in the pictures could show here.
        EXPECT_EQ(stitch(0), 0);
        EXPECT_EQ(stitched.Pixels(), whole);
    }
    EXPECT_EQ(PhotographedWorld::blocks, 0);
    EXPECT_TRUE(std::filesystem::is_empty(folder));
    unsetenv("TMPDIR");
    std::filesystem::remove_all(folder);
}

TEST(Composition, TellsItsSizeBeforeItsWork) {
    PhotographedWorld world({{"a", 0, 0}, {"b", 31, 0}});
    // Static, because a lambda that captures nothing is needed for the callback, and it can still
    // reach these.
    static StitchSession* stitch;
    static int32_t largest;
    StitchCallbacks callbacks = world.Callbacks();
    callbacks.progress = [](int32_t, int32_t* cancel, void*) {
        int32_t width = 0, height = 0;
        // ComposePanorama sets the canvas before it reports 0 for its own pass, so the size is
        // known at that report. Until then it is 0 and the stitch goes on.
        MosGetCanvasSize(stitch, &width, &height);
        *cancel = width > 0 && height > 0;
        largest = std::max(largest, width);
    };
    stitch = MosCreateStitch(kLayoutRow, 0, kModelOptionRotation, &callbacks);
    ASSERT_EQ(MosLoadImages(stitch, 2, world.Paths(), world.Sizes()), 0);
    int32_t columns = 2, rows = 1;
    void* result = nullptr;
    EXPECT_EQ(MosAutoStitch(stitch, 0, &columns, &rows, nullptr, &result, nullptr, nullptr, nullptr, nullptr,
                            nullptr),
              kStitchCancelled);
    // The size heard must be that of the whole panorama, wider than one picture. The cancel came
    // before anything was drawn, so there is no result.
    EXPECT_GT(largest, world.Sizes()->width);
    EXPECT_EQ(stitch->result, nullptr);
    MosReleaseStitch(stitch);
}

TEST(Composition, MemoryThatRunsOutLeavesNothing) {
    for (const int room : {0, 4, 6, 7, 8, 10}) { // the last ones are enough to load the pictures
        PhotographedWorld::roomFor = room;
        EXPECT_EQ(StitchedWorld({{"a", 0, 0}, {"b", 31, 0}}, kLayoutRow, 0, 2, 1).code, kStitchNoMemory)
            << room;
        EXPECT_EQ(PhotographedWorld::blocks, 0) << room;
    }
    // The limit is shared by all tests, and the later ones would run out of memory if it stayed.
    PhotographedWorld::roomFor = INT_MAX;
}

TEST(Composition, ALineTakesItsDirectionFromItsLayout) {
    const std::vector<Photograph> row = {{"a", 0, 0}, {"b", 24, 0}, {"c", 48, 0}, {"d", 72, 0}};
    const std::vector<uint8_t> straight = StitchedWorld(row, kLayoutRow, 0, 4, 1).Pixels();
    // Two by two contradicts a row, but the layout wins: the four pictures form one line with
    // three seams, and the pixels equal those of four by one.
    const StitchedWorld contradictory(row, kLayoutRow, 0, 2, 2);
    ASSERT_EQ(contradictory.code, 0);
    EXPECT_EQ(contradictory.seamCount, 3);
    EXPECT_TRUE(contradictory.Pixels() == straight);
}

TEST(Composition, ALineShowsAPictureThatWasGivenTwiceOnce) {
    const std::vector<Photograph> row = {{"a", 0, 0}, {"b", 24, 0}, {"c", 48, 0}, {"a", 0, 0}};
    // Four pictures are given and three are left, which makes two seams.
    EXPECT_EQ(StitchedWorld(row, kLayoutRow, 0, 4, 1).seamCount, 2);
    const StitchedWorld column({{"a", 0, 0}, {"a", 0, 0}, {"b", 0, 23}}, kLayoutColumn, 0, 1, 3);
    EXPECT_EQ(column.world.Names().substr(0, 3), "a b") << "the host hears which are left";
}

TEST(Composition, RefusesWhatLiesOutside) {
    StitchedWorld stitched({{"a", 0, 0}, {"b", 31, 0}}, kLayoutRow, 0, 2, 1);
    void* result = nullptr;
    int32_t columns = 2, rows = 1, beyond = 3;
    const int32_t outside[2] = {2, 0}, second[2] = {1, 0};
    auto stitch = [&](const int32_t* reference, int32_t* width) {
        return MosAutoStitchBySpecifiedBrightness(stitched.stitch, 0x332211, reference, width, &rows, nullptr,
                                                  &result, nullptr, nullptr, nullptr, nullptr, nullptr);
    };
    EXPECT_EQ(stitch(outside, &columns), kStitchNoReference);
    // No reference is named here, so the refusal comes from the size check: three columns for two
    // pictures.
    EXPECT_EQ(stitch(nullptr, &beyond), kStitchNoPicture);
    EXPECT_EQ(stitch(second, &columns), 0);
    ASSERT_NE(result, nullptr);
    // The pixels follow the header directly. The colour 0x332211 has its blue in the highest of
    // these bytes, and a bitmap stores blue first, so the corner reads 33, 22, 11. No picture
    // covers it.
    const auto* corner = static_cast<const uint8_t*>(result) + sizeof(BITMAPINFOHEADER);
    EXPECT_EQ(std::vector(corner, corner + 3), (std::vector<uint8_t>{0x33, 0x22, 0x11})) << "bare";
}

} // namespace
