// The levelling of whole stitches.
#include "platform/locks.h"
#include "stitch/align/alignment.h"
#include "stitch/exposure/exposure.h"
#include "stitch/stitched_world.h"

#include <gtest/gtest.h>

#include <map>

namespace {

Mutex locking;
std::map<void*, int> locks GUARDED_BY(locking); // of the host's blocks
int releasedLocked GUARDED_BY(locking) = 0;

} // namespace

TEST(Exposure, SmallPicturesGoBackToTheHostUnlocked) {
    PhotographedWorld world({{"a", 0, 0, 62, 56}, {"b", 6, 0, 62, 56}, {"c", 12, 0, 62, 56}});
    StitchCallbacks callbacks = world.Callbacks();
    callbacks.lock = [](void* block) {
        const Guard guard(locking);
        ++locks[block];
        return block;
    };
    callbacks.unlock = [](void* block) {
        const Guard guard(locking);
        return int32_t{--locks[block]};
    };
    // The lock count is looked up before the pointer is cleared, as it is the key. The world's
    // count of blocks has to be kept here too.
    callbacks.releaseImage = [](void** dib, void*) {
        const Guard guard(locking);
        releasedLocked += locks[*dib] != 0;
        --PhotographedWorld::blocks;
        std::free(std::exchange(*dib, nullptr));
    };
    StitchSession* stitch = MosCreateStitch(kLayoutRow, 0, kModelOptionRotation, &callbacks);
    ASSERT_EQ(MosLoadImages(stitch, world.Count(), world.Paths(), world.Sizes()), 0);
    ASSERT_EQ(stitch->coarsestLevel, 0);
    AlignPictures(*stitch);
    MosReleaseStitch(stitch);
    // Read only after MosReleaseStitch, which may still give pictures back; the callbacks take the
    // same mutex, so it mustn't be held during that call.
    const Guard guard(locking);
    EXPECT_EQ(releasedLocked, 0);
}

TEST(Exposure, ARowIsAsBrightAsItsPicturesWere) {
    // Two dim pictures and one that is exposed longer, whichever of them the others follow.
    for (const int bright : {0, 1, 2}) {
        std::vector<Photograph> row = {{"a", 0, 0}, {"b", 30, 0}, {"c", 60, 0}};
        for (Photograph& photograph : row)
            photograph.gain = 0.5;
        row[bright].gain = 1;
        const StitchedWorld stitched(row, kLayoutRow, 0, 3, 1);
        ASSERT_EQ(stitched.code, 0);
        const std::vector<ImageEntry>& entries = stitched.stitch->grid.entries;
        const int dim = (bright + 1) % 3;
        // What is 64 at half the gain is 128 at the full one. The fit has to bring the two
        // together from both sides: the dim picture rises, the bright one falls, and they end
        // within 6 levels of each other.
        EXPECT_GT(entries[dim].exposure[1][64], 68) << bright;
        EXPECT_LT(entries[bright].exposure[1][128], 122) << bright;
        EXPECT_NEAR(entries[dim].exposure[1][64], entries[bright].exposure[1][128], 6) << bright;
        EXPECT_GT(entries[bright].exposure[1][255], 200) << bright; // though nothing dim is as bright
    }
}

TEST(Exposure, APictureFromElsewhereIsNamedAndChangesNoOther) {
    const std::vector<Photograph> fitting = {{"a", 0, 0}, {"b", 30, 0}};
    const Photograph foreign{.name = "c", .yaw = 150, .pitch = 30, .gain = 0.3};
    for (const int layout : {kLayoutRow, kLayoutColumn}) {
        std::vector<Photograph> photographs = fitting;
        if (layout == kLayoutColumn)
            photographs[1] = {"b", 0, 22};
        const bool isRow = layout == kLayoutRow;
        int32_t first = -1, second = -1;
        {
            const StitchedWorld alone(photographs, layout, 0, isRow ? 2 : 1, isRow ? 1 : 2);
            EXPECT_EQ(MosGetDoubtfulPair(alone.stitch, &first, &second), 0);
        }
        photographs.push_back(foreign);
        const StitchedWorld together(photographs, layout, 0, isRow ? 3 : 1, isRow ? 1 : 3);
        ASSERT_EQ(together.code, 0);
        EXPECT_EQ(MosGetDoubtfulPair(together.stitch, &first, &second), 1);
        EXPECT_EQ(first, isRow ? 1 : 2); // a column begins with its lowest picture
        EXPECT_EQ(second, isRow ? 2 : 1);
        for (const int level : {40, 128, 220}) {
            // The first two were taken alike and may move 3 levels at most. The stranger has no
            // pair that joins, so its equation holds only its price, its gain comes out as 0 and
            // its table changes nothing.
            for (int i = 0; i < 2; i++)
                EXPECT_NEAR(together.stitch->grid.entries[i].exposure[1][level], level, 3);
            EXPECT_EQ(together.stitch->grid.entries[2].exposure[1][level], level);
        }
        // A row keeps this link in right, a column in lower. The empty overlap is caught before
        // pairs that don't join are dropped.
        ImageEntry& entry = together.stitch->grid.entries[0];
        (isRow ? entry.right : entry.lower).overlapHere = {};
        EXPECT_THROW(EqualizeExposure(*together.stitch, true), CodedError);
    }
}

TEST(Exposure, ABurntOutNeighbourCostsNoDetail) {
    std::vector<Photograph> row = {{"a", 0, 0}, {"b", 30, 0}, {"c", 60, 0}};
    row[0].gain = 0.5;
    row[1].gain = 2.4;
    const StitchedWorld stitched(row, kLayoutRow, 0, 3, 1);
    ASSERT_EQ(stitched.code, 0);
    const uint8_t(&table)[256] = stitched.stitch->grid.entries[2].exposure[1];
    EXPECT_GT(table[160], table[120] + 20);
}

TEST(Exposure, WhatIsNearlyAllBurntOutHardlyCounts) {
    // Burnt-out pixels are left out of the fit, and the weight is divided by all shared pixels: if
    // a twentieth of them is usable, the pair weighs at most 0.05 against a price of 0.1 for each
    // picture.
    const StitchedWorld stitched(
        {{"a", 0, 0}, {"b", 30, 0}, {.name = "c", .yaw = 60, .pitch = 0, .gain = 2.4}}, kLayoutRow, 0, 3, 1);
    ASSERT_EQ(stitched.code, 0);
    for (const ImageEntry& entry : stitched.stitch->grid.entries)
        EXPECT_NEAR(entry.exposure[1][100], 100, 10);
}

TEST(Exposure, WhatIsBurntOutIsDarkenedUnlessANeighbourShowsItWhiteToo) {
    std::vector<Photograph> row = {{"a", 0, 0}, {"b", 30, 0}, {"c", 60, 0}};
    row[1].gain = 2;
    {
        const StitchedWorld alone(row, kLayoutRow, 0, 3, 1);
        ImageEntry& brightest = alone.stitch->grid.entries[1];
        EXPECT_LT(brightest.exposure[1][255], 220);
        // A reference pays 1e9 for a change, which holds its gain at practically 0. White goes no
        // darker than middle tones do, and these now stay, so 255 stays too.
        brightest.isReference = true;
        EqualizeExposure(*alone.stitch, true);
        EXPECT_EQ(brightest.exposure[1][255], 255);
    }
    {
        std::vector<Photograph> glints = row;
        // At this gain so few pixels are to be burnt out, under 3 in 100, that white is left
        // alone.
        glints[1].gain = 1.3;
        EXPECT_EQ(StitchedWorld(glints, kLayoutRow, 0, 3, 1).stitch->grid.entries[1].exposure[1][255], 255);
    }

    row[0].gain = 2;
    const StitchedWorld together(row, kLayoutRow, 0, 3, 1);
    EXPECT_GT(together.stitch->grid.entries[1].exposure[1][255], 240);
}

TEST(Exposure, AReferenceKeepsItsLightAndAllFollowIt) {
    const StitchedWorld stitched({{"a", 0, 0},
                                  {"b", 30, 0},
                                  {"c", 60, 0},
                                  {"d", 90, 0},
                                  {.name = "e", .yaw = 120, .pitch = 0, .gain = 0.5}},
                                 kLayoutRow, 0, 5, 1);
    ASSERT_EQ(stitched.code, 0);
    std::vector<ImageEntry>& entries = stitched.stitch->grid.entries;
    // Once a reference is marked, the others pay 0.001 instead of 0.1 for a change, so that its
    // light can travel over four pairs to the first picture with little loss. The second call
    // fills all tables anew.
    entries[4].isReference = true;
    EqualizeExposure(*stitched.stitch, true);
    EXPECT_EQ(entries[4].exposure[1][128], 128);
    EXPECT_LT(entries[0].exposure[1][200], 150);
}

TEST(Exposure, WhatStandsInOnePictureOnlyColoursNone) {
    // Something bright fills a quarter of an overlap, in one of the two dim pictures.
    for (const int layout : {kLayoutRow, kLayoutRing}) {
        std::vector<Photograph> row = {{"a", 0, 0}, {"b", 30, 0}, {"c", 60, 0}};
        if (layout == kLayoutRing)
            for (int i = 3; i < 12; i++)
                row.push_back({std::string(1, char('a' + i)), i * 30.0, 0});
        for (Photograph& photograph : row)
            photograph.gain = 0.5;
        row[1].bareLeft = 60;
        const StitchedWorld stitched(row, layout, 0, int(row.size()), 1);
        ASSERT_EQ(stitched.code, 0);
        for (const ImageEntry& entry : stitched.stitch->grid.entries) {
            // All are equally dim, so the tables should change next to nothing. A pixel that is
            // off by 0.24, three times kFarOff, gets a weight of 1 / (1 + 81), or 0.012, and can
            // hardly colour the fit.
            EXPECT_NEAR(entry.exposure[1][50], 50, 2);
        }
    }
}

// Two pictures of the same: a grey wall with a door, mostly a quarter of it, that may have changed.
struct Doors {
    using Colour = std::array<uint8_t, 3>;
    static constexpr int kSide = 40;

    // Builds a session by hand, without any alignment, and levels it at once, so that a test need
    // only look at the tables. The door takes the first columns.
    Doors(std::array<uint8_t, 2> walls, std::array<Colour, 2> doors, int doorWidth = kSide / 4) {
        session.camera.model = kModelPlanar;
        // Level 1 is the only one filled; the slot for level 0 stays empty, so the levelling must
        // work from the coarsest level alone.
        session.coarsestLevel = session.finestLevel = 1;
        session.grid.count = 2;
        session.grid.entries.resize(2);
        session.grid.Reshape(2, 1);
        for (int i = 0; i < 2; i++) {
            CImage picture;
            picture.Create(kSide, kSide);
            for (int y = 0; y < kSide; y++)
                for (int x = 0; x < kSide; x++)
                    std::ranges::copy(x < doorWidth ? doors[i] : Colour{walls[i], walls[i], walls[i]},
                                      picture.Row(y) + 3 * x);
            session.grid.entries[i].levels.resize(2);
            session.grid.entries[i].levels[1] = BlockOwner(picture.Detach());
        }
        NeighbourLink& link = session.grid.entries[0].right;
        link.transform = Matrix3d::Identity();
        // Twice the side that is stored, as level 1 is half the size. Left empty, it would make
        // EqualizeExposure throw.
        link.overlapHere = {0, 0, 2 * kSide, 2 * kSide};
        EqualizeExposure(session, true);
    }

    StitchSession session;
};

TEST(Exposure, WhatChangedInOneChannelColoursNone) {
    for (int changed = 0; changed < 3; changed++)
        for (const int level : {40, 160}) {
            // The largest difference among the channels sets the weight of the whole pixel. 100
            // against 40 or 160 is off by 60 / 255 = 0.235, nearly three times kFarOff, so the
            // door hardly counts in any channel.
            Doors::Colour door{100, 100, 100};
            door[changed] = uint8_t(level);
            const Doors doors({100, 100}, {Doors::Colour{100, 100, 100}, door});
            for (const ImageEntry& entry : doors.session.grid.entries)
                EXPECT_NEAR(entry.exposure[changed][100], 100, 1) << changed << " " << level;
        }
}

TEST(Exposure, WhatIsBurntOutGetsAsBrightAsTheNeighbourIsShown) {
    for (const int white : {0, 1}) {
        SCOPED_TRACE(white);
        std::array<uint8_t, 2> walls{80, 80};
        std::array<Doors::Colour, 2> colours = {Doors::Colour{180, 180, 180}, {180, 180, 180}};
        // The walls, 200 against 80, tell how the exposures differ; the doors, 255 against 180,
        // tell how far white has to come down.
        walls[white] = 200;
        colours[white] = {255, 255, 255};
        const Doors doors(walls, colours);
        const std::vector<ImageEntry>& entries = doors.session.grid.entries;
        EXPECT_GT(entries[1 - white].exposure[1][180], 200);
        EXPECT_NEAR(entries[white].exposure[1][255], entries[1 - white].exposure[1][180], 2);
        // Two columns are 80 pixels, or 240 counts over three channels, above the limit of 0.03 *
        // 3 * 1600 = 144; one column gives 120 and stays white.
        for (const int width : {1, 2}) { // of which the first is a glint
            const Doors narrow(walls, colours, width);
            EXPECT_EQ(narrow.session.grid.entries[white].exposure[1][255] == 255, width == 1);
        }
    }
    // A sky beside the sun, where only blue is burnt out.
    const Doors sky({200, 80}, {Doors::Colour{255, 225, 215}, {180, 120, 110}});
    // The neighbour's blue, once brightened, is to lie above kFarDarker, so it isn't far darker
    // and blue stays. With 110 instead of 180 below, it falls under that limit.
    EXPECT_EQ(sky.session.grid.entries[0].exposure[0][255], 255);
    // One that the neighbour shows far darker, too, since it was exposed otherwise.
    const Doors darker({200, 80}, {Doors::Colour{255, 225, 215}, {110, 80, 70}});
    EXPECT_LT(darker.session.grid.entries[0].exposure[0][255], 250);
    // What is nothing but white says nothing of its neighbour's light.
    const Doors blank({255, 100}, {Doors::Colour{255, 255, 255}, {100, 100, 100}});
    // No pair of pixels is left to compare, so the weight is 0, FitStep skips its division and the
    // gain stays 0.
    EXPECT_EQ(blank.session.grid.entries[1].exposure[1][100], 100);
}

TEST(Exposure, APictureWithAnotherWhiteBalanceLeavesNoPatch) {
    constexpr double kWarmth = 1.35;
    const StitchedWorld stitched(
        {{"a", 0, 0}, {.name = "b", .yaw = 30, .pitch = 0, .warmth = kWarmth}, {"c", 60, 0}}, kLayoutRow, 0,
        3, 1);
    ASSERT_EQ(stitched.code, 0);
    const std::vector<ImageEntry>& entries = stitched.stitch->grid.entries;
    // What is 120 in the first picture is near 88 in blue and 162 in red here. Each channel has
    // gains of its own, so both must meet their targets though they move in opposite directions.
    EXPECT_NEAR(entries[1].exposure[0][int(120 / kWarmth)], entries[0].exposure[0][120], 8);
    EXPECT_NEAR(entries[1].exposure[2][int(120 * kWarmth)], entries[0].exposure[2][120], 8);
}

// How bright each picture of a stitch shows what the world has at this level.
static std::vector<int> Shown(const StitchedWorld& stitched, const std::vector<Photograph>& photographs,
                              int level) {
    // A photograph's gain turns the world's level into the one that the picture holds, which picks
    // the entry of the green table. The product must stay below 256; the largest here is 120 *
    // 1.39, about 167.
    std::vector<int> shown;
    for (size_t i = 0; i < photographs.size(); i++)
        shown.push_back(stitched.stitch->grid.entries[i].exposure[1][int(level * photographs[i].gain)]);
    return shown;
}

TEST(Exposure, ARowFromSunIntoShadeStaysAsItWasPhotographed) {
    // The camera lets in more light from picture to picture.
    std::vector<Photograph> row;
    for (int i = 0; i < 12; i++)
        row.push_back({.name = std::string(1, char('a' + i)),
                       .yaw = i * 25.0,
                       .pitch = 0,
                       .gain = 0.4 * std::pow(1.12, i)});
    const StitchedWorld stitched(row, kLayoutRow, 0, 12, 1);
    ASSERT_EQ(stitched.code, 0);
    const std::vector<int> shown = Shown(stitched, row, 120);
    for (size_t i = 1; i < row.size(); i++)
        EXPECT_NEAR(shown[i], shown[i - 1], 10) << i; // 5 to 18 in the photographs
    const std::vector<ImageEntry>& entries = stitched.stitch->grid.entries;
    // Both ends go about half of the way to a common light, since each picture pays for its own
    // change while its neighbours pull at it.
    EXPECT_NEAR(entries.front().exposure[1][100], 125, 5); // 155 if all were equally bright
    EXPECT_NEAR(entries.back().exposure[1][100], 67, 5);   // 40
}

TEST(Exposure, AGridGetsOneLight) {
    const std::vector<Photograph> grid = {
        {.name = "a", .yaw = 0, .pitch = 0, .gain = 0.5},   {.name = "b", .yaw = 33, .pitch = 0, .gain = 0.9},
        {.name = "c", .yaw = 66, .pitch = 0, .gain = 0.6},  {.name = "d", .yaw = 0, .pitch = 26, .gain = 0.8},
        {.name = "e", .yaw = 33, .pitch = 26, .gain = 0.4}, {.name = "f", .yaw = 66, .pitch = 26, .gain = 1}};
    const StitchedWorld stitched(grid, kLayoutTiles, 0, 3, 2);
    ASSERT_EQ(stitched.code, 0);
    for (const int shown : Shown(stitched, grid, 120))
        EXPECT_NEAR(shown, 82, 6); // 48 to 120 in the photographs

    // Its rows also hang together by other columns, but a row only by its own pairs.
    ImageEntry& entry = stitched.stitch->grid.entries[0];
    // The pairs of the other two columns still hold the rows together. Nothing replaces a pair to
    // the right, so emptying that one throws.
    entry.lower.overlapHere = {};
    EXPECT_NO_THROW(EqualizeExposure(*stitched.stitch, true));
    entry.right.overlapHere = {};
    EXPECT_THROW(EqualizeExposure(*stitched.stitch, true), CodedError);
}

TEST(Exposure, NoiseInTheDarkIsNoLight) {
    const StitchedWorld stitched({{.name = "a", .yaw = 0, .pitch = 0, .gain = 0.005},
                                  {.name = "b", .yaw = 30, .pitch = 0, .gain = 0.012}},
                                 kLayoutRow, 0, 2, 1);
    ASSERT_EQ(stitched.code, 0);
    // Forced, so that the pair takes part and the small change below is owed to kDoubt, not to a
    // pair left out.
    stitched.stitch->grid.entries[0].right.fits = true;
    EqualizeExposure(*stitched.stitch, true);
    for (const ImageEntry& entry : stitched.stitch->grid.entries)
        EXPECT_NEAR(entry.exposure[1][128], 128, 10);

    const Doors dim({3, 9}, {Doors::Colour{3, 3, 3}, {9, 9, 9}}); // which counts a little
    // The slope is (0.0116 + 0.0340) / 2 = 0.0228 and its square 0.00052, about as much as kDoubt:
    // the pair pulls with roughly half its strength at first, and the darker picture rises only
    // from 128 to 143.
    EXPECT_NEAR(dim.session.grid.entries[0].exposure[1][128], 143, 3);
}

TEST(Exposure, ManyPointsJoinPicturesThatLookUnlike) {
    const StitchedWorld stitched({{"a", 0, 0}, {.name = "b", .yaw = 30, .pitch = 0, .gain = 0.5}}, kLayoutRow,
                                 0, 2, 1);
    ASSERT_EQ(stitched.code, 0);
    ImageEntry& entry = stitched.stitch->grid.entries[0];
    const int shown = entry.exposure[1][128];
    EXPECT_LT(shown, 118);
    // Even with the flag cleared the pair must still join and give exactly the same table, by the
    // points found between the two.
    entry.right.fits = false;
    EqualizeExposure(*stitched.stitch, true);
    EXPECT_EQ(entry.exposure[1][128], shown);

    entry.right.overlapHere = {};
    EXPECT_THROW(EqualizeExposure(*stitched.stitch, true), CodedError);
    stitched.stitch->grid.mode = kLayoutRing; // which hangs together in any case
    EXPECT_NO_THROW(EqualizeExposure(*stitched.stitch, true));
}
