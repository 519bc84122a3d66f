// Pictures of a known world are registered against the cameras that took them.
#include "platform/locks.h"
#include "platform/parallel.h"
#include "stitch/align/alignment.h"
#include "stitch/align/pair_matcher.h"
#include "stitch/align/transforms.h"
#include "stitch/exposure/likeness.h"
#include "stitch/photographed_world.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>
#include <string>
#include <vector>

namespace {

// The view lies along negative z. With the angle negated, a greater yaw turns it towards greater
// x, and a greater pitch turns it towards greater y. The pitch is applied first, and the result
// carries rays of the camera into the world.
Matrix3d CameraOf(const Photograph& photograph) {
    const double degree = std::numbers::pi / 180;
    return Matrix3d::FromAxisAngle({0, 1, 0}, -photograph.yaw * degree) *
           Matrix3d::FromAxisAngle({1, 0, 0}, photograph.pitch * degree);
}

// How far from their true places, in pixels, a link puts the neighbour's points: the median over the overlap.
double LinkError(const StitchSession& stitch, const GridPair& pair, const Photograph& here,
                 const Photograph& there) {
    // The transpose of a rotation is its inverse, so this leads from the neighbour's camera
    // through the world into the camera of the first picture, the same way as a link's transform.
    const Matrix3d truth = CameraOf(here).Transposed() * CameraOf(there);
    const PlanePoint centreHere = PictureCentre(*pair.picture, 0),
                     centreThere = PictureCentre(*pair.neighbour, 0);
    // Projects as ProjectThroughRotation does, but without rounding to whole pixels, as the tests
    // ask for errors of less than one pixel.
    const auto place = [&](const Matrix3d& rotation, double focal, double x, double y) {
        const Vector3d ray = rotation * Vector3d{x - centreThere.x, y - centreThere.y, -focal};
        return PlanePoint{-focal * ray.x / ray.z + centreHere.x, -focal * ray.y / ray.z + centreHere.y};
    };
    std::vector<double> errors;
    for (int y = 5; y < pair.neighbour->height; y += 10)
        for (int x = 5; x < pair.neighbour->width; x += 10) {
            // The truth takes the world's own focal length and the link the estimated one, so that
            // a wrong focal length counts as an error, too. Only the zoom of the first picture is
            // asked, so both must have the same.
            const PlanePoint wanted = place(truth, PhotographedWorld::kFocalLength * here.zoom, x, y);
            if (wanted.x < 0 || wanted.y < 0 || wanted.x > here.width - 1 || wanted.y > here.height - 1)
                continue;
            const PlanePoint found = place(pair.Link().transform, stitch.camera.focalLength, x, y);
            errors.push_back(std::hypot(found.x - wanted.x, found.y - wanted.y));
        }
    // For an even number this takes the upper of the two middle ones. Pass pairs that truly
    // overlap, since the median needs at least one point.
    std::nth_element(errors.begin(), errors.begin() + errors.size() / 2, errors.end());
    return errors[errors.size() / 2];
}

// Holds a stitch together with the world that answers its callbacks. The destructor releases the
// stitch before the members go, so the world is still there to take back its pictures. Paths are
// loaded in the order of the photographs, and thus an index into one is an index into the other
// until the grid is changed.
struct Album {
    StitchSession* stitch;
    PhotographedWorld world;

    Album(const std::vector<Photograph>& photographs, int layout, int option = kModelOptionRotation)
        : world(photographs) {
        const StitchCallbacks callbacks = world.Callbacks();
        stitch = MosCreateStitch(layout, 0, option, &callbacks);
        // A failed load is reported here but does not end the test, as a constructor cannot use
        // the fatal kind of check.
        EXPECT_EQ(MosLoadImages(stitch, world.Count(), world.Paths(), world.Sizes()), 0);
    }
    ~Album() { MosReleaseStitch(stitch); }
};

// Goes through the grid row by row and shifts each picture a little, so that no test relies on
// even steps: yaw by -1, 0 or 1 degree in turn, and pitch by half a degree for odd ones. With 3
// columns, steps of 33 and 26 and a pitch of -30, the picture with index 5 gets yaw 2 * 33 + 1 =
// 67 and pitch -30 + 26 + 0.5 = -3.5.
std::vector<Photograph> Photographs(int columns, int rows, double yawStep, double pitchStep, double pitch) {
    std::vector<Photograph> photographs;
    for (int i = 0; i < columns * rows; ++i)
        photographs.push_back({std::string(1, char('a' + i)), i % columns * yawStep + i % 3 - 1,
                               pitch + i / columns * pitchStep + 0.5 * (i % 2)});
    return photographs;
}

} // namespace

TEST(Registration, FindsTheCameras) {
    struct {
        const char* name;
        int layout, columns, rows;
        double yawStep, pitchStep, pitch;
    } cases[] = {
        {"row", kLayoutRow, 4, 1, 35, 0, 5},         {"row that looks down", kLayoutRow, 3, 1, 35, 0, -25},
        {"column", kLayoutColumn, 1, 3, 0, 26, -30}, {"tiles", kLayoutTiles, 3, 2, 33, 26, -30},
        {"ring", kLayoutRing, 9, 1, 40, 0, 2},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const std::vector<Photograph> photographs =
            Photographs(c.columns, c.rows, c.yawStep, c.pitchStep, c.pitch);
        Album album(photographs, c.layout);
        ImageGrid& grid = album.stitch->grid;
        // The shape has to be set before the alignment, because the pairs follow from it: six
        // tiles could as well be two columns of three.
        grid.Reshape(c.columns, c.rows);
        AlignPictures(*album.stitch);
        // A ring settles its focal length only when it is closed.
        const bool isRing = c.layout == kLayoutRing;
        EXPECT_NEAR(album.stitch->camera.focalLength, PhotographedWorld::kFocalLength, isRing ? 20 : 12);
        for (const GridPair& pair : grid.Pairs()) {
            // The place of an entry in the grid is its index among the photographs. This holds
            // only because no picture is dropped or moved here; tests in which one goes have to
            // match them anew.
            const size_t a = pair.picture - grid.entries.data(), b = pair.neighbour - grid.entries.data();
            EXPECT_LT(LinkError(*album.stitch, pair, photographs[a], photographs[b]), isRing ? 2 : 0.6)
                << photographs[a].name << " and " << photographs[b].name;
        }
    }
}

// For flat pieces yaw and pitch are places in pixels, not degrees. The links should therefore have
// shifts of 210 and 6, then 220 and -9. The entry m10 is the sine of the turn between two pieces,
// which were not turned.
TEST(Registration, FindsFlatOriginals) {
    const std::vector<Photograph> pieces = {
        {"a", 0, 0, 320, 240, true}, {"b", 210, 6, 320, 240, true}, {"c", 430, -3, 320, 240, true}};
    Album album(pieces, kLayoutRow, kModelOptionPlanar);
    AlignPictures(*album.stitch);
    const std::vector<GridPair> pairs = album.stitch->grid.Pairs();
    for (int i = 0; i < 2; ++i) {
        const Matrix3d& m = pairs[i].Link().transform;
        EXPECT_NEAR(m.m02, pieces[i + 1].yaw - pieces[i].yaw, 0.3);
        EXPECT_NEAR(m.m12, pieces[i + 1].pitch - pieces[i].pitch, 0.3);
        EXPECT_NEAR(m.m10, 0, 0.002);
    }
}

TEST(Registration, TakesRedundantPicturesOut) {
    // The second picture shows almost what the first does. A step twice as large would count.
    {
        // At steps of nine degrees all four must stay. This is the counterpart to the case below,
        // where half the step makes the second picture redundant.
        Album steps({{"a", 0, 0}, {"b", 9, 0}, {"c", 30, 0}, {"d", 62, 0}}, kLayoutRow);
        AlignPictures(*steps.stitch);
        EXPECT_EQ(steps.stitch->grid.count, 4);
    } // the engine has one host at a time
    Album album({{"a", 0, 0}, {"b", 4.5, 0}, {"c", 30, 0}, {"d", 62, 0}}, kLayoutRow);
    album.stitch->finestLevel = 1; // at which the second one goes
    AlignPictures(*album.stitch);
    ImageGrid& grid = album.stitch->grid;
    // Fatal, unlike the checks after it, since those reach into the grid as it should be after the
    // loss of one picture.
    ASSERT_EQ(grid.columns, 3);
    EXPECT_EQ(grid.count, 3);
    // A dropped picture is not erased but moved behind those in use. So there are still four
    // entries while the count is three, with \"c\" moved up and \"b\" at the end.
    EXPECT_EQ(grid.entries.size(), 4u);
    EXPECT_EQ(grid.entries[1].path, u"c");
    EXPECT_EQ(grid.entries[3].path, u"b");
    // The first and the third picture became neighbours only when the one between them went, so
    // their link must have been made anew instead of being taken over from a former pair.
    EXPECT_LT(LinkError(*album.stitch, grid.Pairs()[0], {"a", 0, 0}, {"c", 30, 0}), 0.6);
    EXPECT_GT(grid.Pairs()[0].Link().points.size(), 30u) << "looked for where the two overlap";
}

TEST(Registration, TheHostGetsNoPictureBackThatIsStillLocked) {
    Album album({{"a", 0, 0}, {"b", 4.5, 0}, {"c", 30, 0}, {"d", 62, 0}}, kLayoutRow);
    album.stitch->coarsestLevel = 2; // so that a picture goes while full ones are at work
    // These are static because the callbacks are plain function pointers: a lambda converts to one
    // only if it captures nothing. The mutex is needed as pictures may be locked from several
    // threads at once.
    static Mutex lock;
    static std::map<void*, int> readers;
    static int lostByReaders;
    StitchCallbacks callbacks = album.world.Callbacks();
    static const auto release = callbacks.releaseImage;
    callbacks.lock = [](void* block) {
        const Guard guard(lock);
        ++readers[block];
        return block;
    };
    callbacks.unlock = [](void* block) {
        const Guard guard(lock);
        return --readers[block];
    };
    // Adds the number of locks still held on a picture at the moment it goes back to the host. A
    // block that was never locked gets a new count of 0 and adds nothing.
    callbacks.releaseImage = [](void** picture, void* world) {
        {
            const Guard guard(lock);
            lostByReaders += readers[*picture];
        }
        // The guard has ended by now, so the world's own release does not run while the mutex is
        // held.
        release(picture, world);
    };
    SetHost(callbacks);
    AlignPictures(*album.stitch);
    // Shows that a picture did go. Without this, no release during the work would pass as a
    // release without readers.
    EXPECT_EQ(album.stitch->grid.count, 3);
    EXPECT_EQ(lostByReaders, 0);
}

// One picture of a row or ring is cut down to a part that its next neighbour shows as well, and
// must be the one to go, wherever it stands. In the rings its neighbours are then 60 degrees apart
// and still have to be linked.
TEST(Registration, OfTwoThatShowTheSameACroppedOneGoes) {
    const struct {
        int layout, count;
        size_t cropped;
    } cases[] = {{kLayoutRing, 12, 0}, {kLayoutRing, 12, 5}, {kLayoutRow, 4, 0}};
    for (const auto& [layout, count, cropped] : cases) {
        std::vector<Photograph> pictures;
        for (int i = 0; i < count; ++i)
            pictures.push_back({std::string(1, char('a' + i)), 30.0 * i, i % 2 * 1.0, 480, 160});
        // What is left of it begins where the next one does.
        pictures[cropped].yaw += 15;
        pictures[cropped].width = 255;
        Album album(pictures, layout);
        AlignPictures(*album.stitch);
        ImageGrid& grid = album.stitch->grid;
        ASSERT_EQ(grid.count, count - 1);
        // The dropped picture is found behind those in use, and its name tells that it was the
        // cropped one and not the neighbour with the same content.
        EXPECT_EQ(grid.entries.back().path, std::u16string(1, char16_t('a' + cropped)));
        // Brings the photographs back into step with the grid, so that the indices below fit both.
        pictures.erase(pictures.begin() + cropped);
        for (const GridPair& pair : grid.Pairs()) {
            const size_t a = pair.picture - grid.entries.data(), b = pair.neighbour - grid.entries.data();
            EXPECT_LT(LinkError(*album.stitch, pair, pictures[a], pictures[b]), 3);
        }
    }
}

// The bare strip fills the same 60 columns of \"b\" and \"c\" although 17 degrees lie between
// them. If its edge led the alignment, the two would seem to lie on each other and one would be
// dropped as redundant. The low gain leaves little contrast to speak against that.
TEST(Registration, KeepsDimPicturesThatHaveAWallAtTheSameSide) {
    // Its edge stands in the same place in both.
    Album album({{"a", 0, 0},
                 {.name = "b", .yaw = 17, .pitch = 0, .gain = 0.3, .bareLeft = 60},
                 {.name = "c", .yaw = 34, .pitch = 0, .gain = 0.3, .bareLeft = 60}},
                kLayoutRow);
    AlignPictures(*album.stitch);
    EXPECT_EQ(album.stitch->grid.count, 3);
}

TEST(Registration, ARingDropsALastPictureThatRepeatsTheFirstOrLiesBeyondIt) {
    for (const double yaw : {361, 378}) {
        SCOPED_TRACE(yaw);
        // The first picture stands at -1 degree, which is 359 once round. The extra one is thus 2
        // degrees past it for 361, nearly a repetition, and 19 degrees past it for 378. The nine
        // others are 40.1 or 42 degrees apart on average and close the circle without it.
        std::vector<Photograph> circle = Photographs(9, 1, yaw / 9, 0, 0);
        circle.push_back({"again", yaw, 1});
        Album ring(circle, kLayoutRing);
        AlignPictures(*ring.stitch);
        ASSERT_EQ(ring.stitch->grid.count, 9);
        // The last pair of a ring is the one that closes it, from the ninth picture back to the
        // first.
        EXPECT_LT(LinkError(*ring.stitch, ring.stitch->grid.Pairs().back(), circle[8], circle[0]), 3);
    }
}

// Nine steps of 40 degrees make the circle. The tenth picture stands at 360 - 1 = 359 degrees,
// just where the first one does, so it and the two after it have to go.
TEST(Registration, ARingLeavesOutAllThatLiesBeyondIt) {
    const std::vector<Photograph> circle = Photographs(12, 1, 40, 0, 0); // a third more than once round
    Album ring(circle, kLayoutRing);
    AlignPictures(*ring.stitch);
    ASSERT_EQ(ring.stitch->grid.count, 9);
    EXPECT_LT(LinkError(*ring.stitch, ring.stitch->grid.Pairs().back(), circle[8], circle[0]), 3);
}

// The pictures reach from -1 to 201 degrees, which leaves a gap of 158 between the last and the
// first. There is no overlap to close the ring, and that must not be taken as a reason to drop a
// picture.
TEST(Registration, ARingThatDoesNotCloseKeepsItsPictures) {
    Album ring(Photographs(6, 1, 40, 0, 0), kLayoutRing);
    AlignPictures(*ring.stitch);
    EXPECT_EQ(ring.stitch->grid.count, 6);
}

// The second picture lies one degree back, against the direction of the row. The link has to show
// this small step as it is, and not a usual one forward.
TEST(Registration, APictureTakenTwiceLiesOnItsTwin) {
    const std::vector<Photograph> twins = {{"a", 1, 30}, {"b", 0, 30}};
    Album pair(twins, kLayoutRow);
    AlignPictures(*pair.stitch);
    EXPECT_LT(LinkError(*pair.stitch, pair.stitch->grid.Pairs()[0], twins[0], twins[1]), 1);
}

// The pictures are shifted across the layout by about as much as a good part of the step along it:
// 14 degrees against 30 in the row, 18 against 22 in the column.
TEST(Registration, FindsANeighbourFarOutOfLine) {
    for (const int layout : {kLayoutRow, kLayoutColumn}) {
        const std::vector<Photograph> photographs = {
            {"a", 0, 0}, layout == kLayoutRow ? Photograph{"b", 30, -14} : Photograph{"b", 18, 22}};
        Album album(photographs, layout);
        AlignPictures(*album.stitch);
        EXPECT_LT(LinkError(*album.stitch, album.stitch->grid.Pairs()[0], photographs[0], photographs[1]),
                  0.6);
    }
}

// At a pitch of 60 degrees, 50 degrees of yaw part the two views by only about 24, because half
// the sine of 25 degrees is the sine of 12.2. The rest of the yaw appears as a turn within the
// picture, which a search for mere shifts would miss.
TEST(Registration, FindsNeighboursThatLookFarUpOrDown) {
    const std::vector<Photograph> rows[] = {
        {{"a", 0, -60}, {"b", 50, -60}}, // they stand at an angle of 45 degrees to each other
        {{"a", 0, 60}, {"b", 50, 60}},
        {{"a", 0, -30}, {"b", 50, -50}}, // and far out of line, too
        {{"a", 0, 30}, {"b", 50, 10}},
    };
    for (const std::vector<Photograph>& row : rows) {
        SCOPED_TRACE(row[1].pitch);
        Album album(row, kLayoutRow);
        AlignPictures(*album.stitch);
        EXPECT_LT(LinkError(*album.stitch, album.stitch->grid.Pairs()[0], row[0], row[1]), 3);
    }
}

TEST(Registration, AGridKeepsABareWallBetweenTheOthers) {
    for (const int row : {0, 1}) { // whose pictures overlap where one of them shows it
        SCOPED_TRACE(row);
        std::vector<Photograph> grid = {{"a", 0, 0}, {"b", 26, 0}, {"c", 0, 19}, {"d", 26, 19}};
        // The right picture of the chosen row gets the wall on its left, the side where its
        // neighbour overlaps it. The limit below is loose because this pair has so little of its
        // own to go by.
        grid[2 * row + 1].bareLeft = 160;
        Album album(grid, kLayoutTiles);
        album.stitch->grid.Reshape(2, 2);
        AlignPictures(*album.stitch);
        // Relies on the pairs beginning with the one within each row, so that pair 0 joins
        // pictures 0 and 1, and pair 1 joins 2 and 3.
        EXPECT_LT(LinkError(*album.stitch, album.stitch->grid.Pairs()[row], grid[2 * row], grid[2 * row + 1]),
                  25);
    }
}

TEST(Registration, FindsANeighbourTooDimForBlocks) {
    for (const int date : {0, 75}) { // printed on both, where they would fit if one lay on the other
        SCOPED_TRACE(date);
        const std::vector<Photograph> dim = {
            {.name = "a", .yaw = 0, .pitch = 0, .gain = 0.25, .date = date},
            {.name = "b", .yaw = 30, .pitch = -8, .gain = 0.25, .date = date}};
        Album album(dim, kLayoutRow);
        AlignPictures(*album.stitch);
        EXPECT_LT(LinkError(*album.stitch, album.stitch->grid.Pairs()[0], dim[0], dim[1]), 1);
    }
}

TEST(Registration, LosesNoWindowOfAFront) {
    for (const double yaw : {26.0, 35.0, 38.0, 41.0}) {
        SCOPED_TRACE(yaw);
        // Both start from the same picture, as they need the same size and zoom, and then differ
        // only in name and direction.
        std::vector<Photograph> street(
            2, {.name = "a", .yaw = 0, .pitch = 0, .width = 640, .height = 480, .zoom = 2});
        street[1].name = "b";
        street[1].yaw = yaw;
        street[1].pitch = 1;
        // Both get the same front, or their windows would not match. The limit of one pixel below
        // leaves no room for an alignment that is off by a window.
        street[0].front = street[1].front = yaw == 26 ? 0.9 : 0.5;
        Album album(street, kLayoutRow);
        AlignPictures(*album.stitch);
        EXPECT_LT(LinkError(*album.stitch, album.stitch->grid.Pairs()[0], street[0], street[1]), 1);
    }
}

TEST(Registration, GoesOnAfterASearchForTheOrderThatWasCancelled) {
    std::vector<Photograph> street(
        2, {.name = "a", .yaw = 0, .pitch = 0, .width = 540, .height = 405, .zoom = 1.7, .front = 0.5});
    street[1].name = "b";
    street[1].yaw = 35;
    Album album(street, kLayoutRow);
    int32_t columns = 2, rows = 1;
    // Reports made while loading are already in the list, so the place of the cancel is counted
    // from its present length to fall into the search.
    album.world.cancelAt = int(album.world.reports.size()) + 2;
    // In a loop all is done by this thread, and so the cancel comes before a search has ended.
    ParallelFor(1, [&](int) {
        EXPECT_EQ(MosAutoOrder(album.stitch, album.world.Paths(), &columns, &rows, 1, 2, 1),
                  kStitchCancelled);
    });
    // Runs on the same session, so whatever the cancelled search left behind must not spoil the
    // real alignment.
    AlignPictures(*album.stitch);
    EXPECT_LT(LinkError(*album.stitch, album.stitch->grid.Pairs()[0], street[0], street[1]), 6);
}

// The pictures are loaded in the wrong order, and the first stitch is broken off when only part of
// the keypoints is there. After the swap, the same pictures overlap on their other sides, so what
// was found before must not pass for a complete search.
TEST(Registration, GoesOnInAnotherOrderAfterAStitchThatWasCancelled) {
    const std::vector<Photograph> row = {{"b", 68, 3, 640, 480, false, 1.5},
                                         {"a", 0, 0, 640, 480, false, 1.5}};
    Album album(row, kLayoutRow);
    // When one of the pictures has been searched at its full size, on the side towards the other one.
    static const ImageEntry* searched;
    // Static for the sake of the callback, which cannot capture. It is set anew at each run
    // because it points into this session.
    searched = &album.stitch->grid.entries[0];
    StitchCallbacks callbacks = album.world.Callbacks();
    callbacks.progress = [](int32_t, int32_t* cancel, void*) { *cancel = searched->keypoints.contains(0); };
    SetHost(callbacks);
    EXPECT_THROW(AlignPictures(*album.stitch), CodedError);
    // Must come before the second alignment: the other callback would cancel again as soon as the
    // first entry has keypoints of its full size.
    SetHost(album.world.Callbacks());
    SwapEntries(album.stitch->grid.entries[0], album.stitch->grid.entries[1]);
    AlignPictures(*album.stitch);
    EXPECT_LT(LinkError(*album.stitch, album.stitch->grid.Pairs()[0], row[1], row[0]), 6);
}

TEST(Registration, FindsANeighbourInWhichAHouseShinesThrough) {
    for (const double yaw : {13.0, 15.0}) {
        SCOPED_TRACE(yaw);
        const std::vector<Photograph> row = {
            {"a", 0, 0}, {.name = "b", .yaw = yaw, .pitch = 0, .front = yaw == 13 ? 0.57 : 0.6}};
        Album album(row, kLayoutRow);
        AlignPictures(*album.stitch);
        EXPECT_LT(LinkError(*album.stitch, album.stitch->grid.Pairs()[0], row[0], row[1]), 6);
    }
}

TEST(Registration, FindsANarrowOverlap) {
    for (const double yaw : {48.0, 51.0, 52.5}) {
        SCOPED_TRACE(yaw);
        const std::vector<Photograph> narrow = {{"a", 0, 0, 640, 480, false, 2},
                                                {"b", yaw, 1, 640, 480, false, 2}};
        Album album(narrow, kLayoutRow);
        AlignPictures(*album.stitch);
        const GridPair pair = album.stitch->grid.Pairs()[0];
        // Being in the right place is not enough here. The link must also count as one that fits,
        // since a mere guess might come near by chance.
        EXPECT_TRUE(pair.Link().fits);
        EXPECT_LT(LinkError(*album.stitch, pair, narrow[0], narrow[1]), 3);
    }
}

TEST(Registration, FindsInLargerPicturesWhatSmallOnesDoNotShow) {
    const std::vector<Photograph> row = {{"a", 0, 0, 640, 480, false, 1.5},
                                         {"b", 68, 3, 640, 480, false, 1.5}};
    Album album(row, kLayoutRow);
    AlignPictures(*album.stitch);
    EXPECT_LT(LinkError(*album.stitch, album.stitch->grid.Pairs()[0], row[0], row[1]), 3);
}

// Spoils a good link on purpose, by a turn of up to seven degrees to either side, and leaves it
// few points and no mark of a fit. The search must bring it back, and for 0 degrees must leave it
// where it already is right.
TEST(Registration, MovesAPairWithFewPointsToWhereItsPicturesAreAlike) {
    const double degree = std::numbers::pi / 180;
    for (const double away : {-7.0, 0.0, 7.0}) {
        SCOPED_TRACE(away);
        const std::vector<Photograph> row = {{"a", 0, 0}, {"b", 35, 1}};
        Album album(row, kLayoutRow);
        AlignPictures(*album.stitch);
        const GridPair pair = album.stitch->grid.Pairs()[0];
        // A reference into the grid: the changes below are made to the link that
        // LookAroundDoubtful will see.
        NeighbourLink& link = pair.Link();
        link.transform = Matrix3d::FromAxisAngle({0, 1, 0}, away * degree) * link.transform;
        link.points.resize(8);
        link.fits = false;
        LookAroundDoubtful(*album.stitch, {});
        EXPECT_TRUE(link.fits);
        // The search is checked through the points it leaves, from which the transform is now
        // fitted afresh.
        FitLinkTransforms(*album.stitch, album.stitch->finestLevel);
        EXPECT_LT(LinkError(*album.stitch, pair, row[0], row[1]), 3);
    }
}

TEST(Registration, LooksAroundOnlyInSmallPicturesThoughOneIsFarSmaller) {
    Album album({{"a", 0, 0, 800, 600, false, 2.5}, {"b", 150, 0, 800, 600, false, 2.5}, {"c", 180, 0}},
                kLayoutRow);
    // Nothing has been aligned in this test, so the focal length is set by hand.
    album.stitch->camera.focalLength = 750;
    // Empties the level for all pictures, so that finding it filled afterwards can only mean that
    // the search made it again.
    album.stitch->FreeLevelOfAll(1);
    album.stitch->grid.Pairs()[0].Link().fits = false;
    LookAroundDoubtful(*album.stitch, {});
    EXPECT_FALSE(album.stitch->grid.entries[0].levels[1]) << "takes minutes with larger ones";
}

TEST(Registration, KeepsItsBlocksWhereKeypointsOnlyConfirmThem) {
    // Little is left to see between two walls.
    const std::vector<Photograph> bare = {
        {.name = "a", .yaw = 0, .pitch = 0, .width = 640, .height = 480, .zoom = 2.2, .bareRight = 113},
        {.name = "b", .yaw = 15, .pitch = -4, .width = 640, .height = 480, .zoom = 2.2, .bareLeft = 158}};
    Album album(bare, kLayoutRow);
    AlignPictures(*album.stitch);
    EXPECT_LT(LinkError(*album.stitch, album.stitch->grid.Pairs()[0], bare[0], bare[1]), 2);
}

TEST(Registration, KeepsCoarserPointsWhereFinerLevelsAreBare) {
    const std::vector<Photograph> soft = {{"a", 0, 0, 1280, 960, false, 4},
                                          {"b", 33, 1, 1280, 960, false, 4}};
    Album album(soft, kLayoutRow);
    AlignPictures(*album.stitch);
    const GridPair pair = album.stitch->grid.Pairs()[0];
    // At full size these pictures are too soft to give many points, so those of coarser levels
    // have to survive the refinement.
    EXPECT_GE(pair.Link().points.size(), 15);
    EXPECT_LT(LinkError(*album.stitch, pair, soft[0], soft[1]), 1.5);
}

TEST(Registration, NoPictureBurnsOutToFollowAnother) {
    // The first picture has the widest range of tones, and is exposed so long that much of it is white.
    const std::vector<Photograph> row = {{"a", 0, 0, 320, 240, false, 1, 1.8}, {"b", 33, 0}};
    for (const bool isNamedByHost : {false, true}) {
        Album album(row, kLayoutRow);
        // Has to be set after loading and before the alignment, in which the exposures are
        // settled.
        album.stitch->grid.entries[0].isReference = isNamedByHost;
        AlignPictures(*album.stitch);
        // Takes the middle tone of one channel as a sample. The second picture may be brightened
        // to above 200 only if the host itself chose the overexposed one as the reference.
        EXPECT_EQ(album.stitch->grid.entries[1].exposure[1][128] > 200, isNamedByHost);
    }
}

// Two square pictures with points that a turn of the camera carries onto each other.
static void LinkPictures(StitchSession& session, int layout, int side, const Matrix3d& turn, double focal) {
    // Fills a session by hand, without pictures or a host, with just the sizes and links that the
    // fitting functions read.
    session.grid.mode = layout;
    session.grid.entries.resize(session.grid.count = 2);
    session.grid.Reshape(2, 1);
    for (ImageEntry& entry : session.grid.entries)
        entry.width = entry.height = session.largestWidth = session.largestHeight = side;
    const double middle = (side - 1) / 2.0;
    for (const int x : {3, 5, 7})
        for (const int y : {2, 5, 8}) {
            // Nine points spread over the picture. With a side of 201, x is 60, 100 or 140 and y
            // is 40, 100 or 160. Their partners are rounded to whole pixels, so a fit can only
            // come close to the turn.
            const POINT there{x * side / 10, y * side / 10};
            const POINT here = ProjectThroughRotation(turn, focal, there, {middle, middle}, {middle, middle});
            session.grid.Pairs()[0].Link().points.push_back({here.x, here.y, there.x, there.y});
        }
}

// None of these turns can belong to neighbours in the given layout, so the fit is replaced by a
// step of half a side: 100.5 pixels at a focal length of 300 are 0.335 radians. At 120 it would be
// 0.84, and 30 degrees is the most.
TEST(Registration, APairThatCannotLieSoGetsAUsualStep) {
    const struct {
        int layout;
        Matrix3d turn;
        double focal, step;
    } cases[] = {{kLayoutRow, Matrix3d::FromAxisAngle({0, 1, 0}, 0.4), 300, 100.5 / 300}, // on the other side
                 {kLayoutColumn, Matrix3d::FromAxisAngle({-1, 0, 0}, 0.4), 300, 100.5 / 300},
                 {kLayoutRow, Matrix3d::FromAxisAngle({0, 0, 1}, 2), 300, 100.5 / 300}, // nearly upside down
                 {kLayoutRow, Matrix3d::FromAxisAngle({0, 1, 0}, 0.4), 120, std::numbers::pi / 6}};
    for (const auto& [layout, turn, focal, step] : cases) {
        StitchSession session;
        session.camera.focalLength = focal;
        LinkPictures(session, layout, 201, turn, focal);
        FitLinkTransforms(session, 0);
        const GridPair pair = session.grid.Pairs()[0];
        // The sign is negative because the view lies along negative z: the neighbour's view goes
        // to minus the third column, that is, forward along the layout.
        EXPECT_NEAR(pair.Along(pair.Link().transform.m02, pair.Link().transform.m12), -std::sin(step), 1e-9);
    }
}

TEST(Registration, FindsWideAndLongLenses) {
    for (const double focal : {1300.0, 8000.0}) {
        StitchSession session;
        // A turn of 700 / focal shifts the points by some 700 pixels with either lens, so both
        // pairs overlap alike. Only the distortion of the shift tells the lenses apart.
        LinkPictures(session, kLayoutRow, 2001, Matrix3d::FromAxisAngle({0, -1, 0}, 700 / focal), focal);
        EstimateFocalLength(session, 0);
        EXPECT_NEAR(session.camera.focalLength / focal, 1, 0.02);
    }
}

// A turn of 0.1 at 300 pixels shifts by only about 30, far too little for two such steps to go
// round a circle with a plausible lens. The estimate stops at its lower bound, half the larger
// side.
TEST(Registration, ACircleOfTinyStepsHasTheWidestLens) {
    StitchSession session;
    LinkPictures(session, kLayoutRing, 201, Matrix3d::FromAxisAngle({0, -1, 0}, 0.1), 300);
    EstimateFocalLength(session, 0);
    EXPECT_EQ(session.camera.focalLength, 0.5 * 201);
}

TEST(Registration, TheStepsOfACircleTellTheLensUnlessItIsKnown) {
    for (const bool isKnown : {false, true}) {
        StitchSession session;
        LinkPictures(session, kLayoutRing, 201, {}, 300);
        // Five times this width would be 255 and cut off the 300 expected below. The height, still
        // 201, has to set the bound.
        session.largestWidth = 51;
        session.camera.model = isKnown ? kModelRotationGiven : kModelRotationEstimated;
        session.camera.focalLength = 400;
        // These replace the points made above. Both of the first pair tell a step of 900, and the
        // closing pair one of 985. Together they are 1885, and divided by two pi they give a focal
        // length of 300.
        session.grid.Pairs()[0].Link().points = {{900, 0, 0, 0}, {1000, 0, 100, 0}};
        session.grid.Pairs()[1].Link().points = {{985, 0, 0, 0}};
        EstimateFocalLength(session, 0);
        EXPECT_NEAR(session.camera.focalLength, isKnown ? 400 : 300, 0.1); // 1885 pixels around
    }
}

TEST(Registration, PicturesThatHardlyTurnHaveTheLongestLens) {
    // The second was taken a step further ahead.
    StitchSession session;
    session.grid.entries.resize(session.grid.count = 2);
    session.grid.Reshape(2, 1);
    for (ImageEntry& entry : session.grid.entries)
        entry.width = entry.height = session.largestWidth = session.largestHeight = 201;
    // Every point moves away from the centre by a tenth, which no turn does. The estimate
    // therefore ends at its upper bound, five times the larger side.
    for (const auto& [x, y] : {std::pair(-40, -50), {60, -20}, {10, 70}, {-60, 30}})
        session.grid.entries[0].right.points.push_back(
            {100 + x, 100 + y, 100 + x * 11 / 10, 100 + y * 11 / 10});
    EstimateFocalLength(session, 0);
    EXPECT_EQ(session.camera.focalLength, 5 * 201);
}

TEST(Registration, BeginsInLargerPicturesWhereTheSmallestHardlyShowAnOverlap) {
    for (const bool isNarrow : {false, true}) {
        Album album({{"a", 0, 0}, {"b", isNarrow ? 45.0 : 30.0, 0}}, kLayoutRow);
        // Loading has reported progress as well, and only the reports of the alignment are to be
        // counted.
        album.world.reports.clear();
        AlignPictures(*album.stitch);
        // Of four levels the first ends at 21 %, of three at 24.
        EXPECT_EQ(std::ranges::count(album.world.reports, isNarrow ? 24 : 21), 1);
    }
}

TEST(Registration, FlatPicturesLieTheSameAtEveryLevel) {
    StitchSession session;
    session.camera.model = kModelPlanar;
    session.finestLevel = 1; // whose pixels a transform counts in
    session.grid.entries.resize(session.grid.count = 2);
    session.grid.Reshape(2, 1);
    const GridPair pair = session.grid.Pairs()[0];
    pair.Link().transform = {1, 0, 80, 0, 1, -40, 0, 0, 1};
    FitLinkTransforms(session, 1); // leaves a pair without points as it is
    // Level 3 is two halvings coarser than level 1, in whose pixels the shift is given, so 80 and
    // -40 become 20 and -10.
    const POINT place = PlaceInPicture(session, pair, 3, {5, 15});
    EXPECT_EQ(place.x, 5 + 20);
    EXPECT_EQ(place.y, 15 - 10);
}

TEST(Rotation, ExplainsPointsThatItCarriesNearEachOtherBothWays) {
    // The neighbour's centre lands at 300 * tan(0.7), about 253. There the projection stretches by
    // 1 / cos² of 0.7, about 1.7, so three pixels in the neighbour become five here, more than the
    // tolerance of four. The last two checks are the same with the pictures exchanged.
    const Matrix3d turn = Matrix3d::FromAxisAngle({0, -1, 0}, 0.7);
    const auto agree = [&](const LinkPoint& point) { return AgreeThroughRotation(point, turn, 300, {}, {}); };
    EXPECT_TRUE(agree({253 + 3, 0, 0, 0}));
    EXPECT_FALSE(agree({253, 0, 3, 0})); // here this is five pixels
    EXPECT_TRUE(agree({0, 0, -253 + 3, 0}));
    EXPECT_FALSE(agree({3, 0, -253, 0})); // and there
}

TEST(Rotation, IsNotFittedToPointsInALine) {
    // The detour over \"near\" is 2 * 5.39 - 10 = 0.77 pixels, which still counts as a line. Over
    // \"beside\" it is 2 * 5.83 - 10 = 1.66. The order of the points makes no difference.
    const LinkPoint left{0, 0, 0, 0}, right{10, 0, 0, 0}, near{5, 2, 0, 0}, beside{5, 3, 0, 0};
    EXPECT_TRUE(AreInLine(left, right, near));
    EXPECT_FALSE(AreInLine(left, right, beside));
    EXPECT_FALSE(AreInLine(beside, left, right));
}

TEST(Rotation, IsFittedPastFalsePairs) {
    const Matrix3d truth = Matrix3d::FromAxisAngle(Normalize({0.1, -1, 0.2}), 0.5);
    std::vector<Vector3d> a, b;
    for (int i = 0; i < 8; ++i) {
        b.push_back(Normalize({i % 3 * 0.1 - 0.3, i * 0.05 - 0.2, -1}));
        a.push_back(truth * b.back());
    }
    // Two of the eight pairs become false. That is as many as the fit can leave out, and the other
    // six are exact, which is why the limit can be so small.
    a[2] = Normalize({0.5, 0.5, -1});
    a[5] = Normalize({-0.5, 0.1, -1});
    Matrix3d found = FitRotationRobust(a, b);
    for (int i = 0; i < 3; ++i)
        EXPECT_LT(Length(found.Column(i) - truth.Column(i)), 1e-9);

    // Points along a line fit a mirror image as well; that is never the answer.
    a.clear();
    b.clear();
    // All three rays lie in the plane where x is 0, so they say nothing direct about the first
    // column. The tiny push on the middle one makes the sums slightly uneven.
    for (int i = 0; i < 3; ++i) {
        b.push_back(Normalize({0, i * 0.1, -1}));
        a.push_back(truth * b.back() + Vector3d{i == 1 ? 1e-9 : 0, 0, 0});
    }
    found = FitRotationRobust(a, b);
    // This product is the determinant: 1 for a rotation and -1 for a mirror image.
    EXPECT_NEAR(Dot(Cross(found.Column(0), found.Column(1)), found.Column(2)), 1, 1e-9);
    EXPECT_LT(Length(found.Column(0) - truth.Column(0)), 1e-6);
}
