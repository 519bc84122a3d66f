// Circles of known cameras, some of whose pairs lie wrong.
#include "stitch/warp/placement.h"

#include "stitch/align/alignment.h"
#include "stitch/warp/warp.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>
#include <set>
#include <string>

namespace {

constexpr int kPictures = 10, kWidth = 600, kHeight = 400;
constexpr double kFocalLength = 500, kDegree = std::numbers::pi / 180;

// A camera that looks so many degrees to the right and up, and leans to its side.
Matrix3d Camera(double right, double up, double lean = 0) {
    // The factors work from right to left: the lean about the line of sight first, then the look
    // upwards, and the turn about the upright axis last. So Camera(30, 20) looks exactly as far up
    // as Camera(0, 20).
    return Matrix3d::FromAxisAngle({0, -1, 0}, right * kDegree) *
           Matrix3d::FromAxisAngle({1, 0, 0}, up * kDegree) *
           Matrix3d::FromAxisAngle({0, 0, 1}, lean * kDegree);
}

// Each picture is 36 degrees further on. The neighbours in wrong pairs lie a fifth of the height too high,
// all others by the drift, and the second pair by the rise. Wrong pairs have few points, and so have all when
// all are doubtful. The cameras look so many degrees up.
void MakeRing(StitchSession& session, const std::set<int>& wrong, const std::set<int>& doubtful,
              int drift = 0, int rise = 0, double up = 0) {
    session.grid.mode = kLayoutRing;
    session.grid.Reshape(kPictures, 1);
    session.grid.count = kPictures;
    session.grid.entries.resize(kPictures);
    // Starts 5 percent too long, at 525, so that a test which gets 500 back shows that the length
    // was really searched. The links below are fitted at this wrong length.
    session.camera.focalLength = kFocalLength * 1.05;
    session.coarsestLevel = session.finestLevel = 0;
    // Takes a ray from the neighbour's frame into this picture's. The heading cancels out, so one
    // step serves all ten pairs, the last one back to the first included.
    const Matrix3d step = Camera(0, up).Transposed() * Camera(360.0 / kPictures, up);
    for (int i = 0; i < kPictures; ++i) {
        ImageEntry& entry = session.grid.entries[i];
        entry.width = kWidth;
        entry.height = kHeight;
        entry.right.fits = !doubtful.contains(i);
        for (auto& table : entry.exposure)
            std::iota(std::begin(table), std::end(table), 0);
        for (int y = 20; y < kHeight; y += 60)
            for (int x = 20; x < (wrong.contains(i) || doubtful.size() == kPictures ? 80 : 200); x += 60) {
                const Vector3d ray =
                    step * Vector3d{x - (kWidth - 1) / 2.0, y - (kHeight - 1) / 2.0, -kFocalLength};
                const double scale = -kFocalLength / ray.z;
                // First the place in this picture, then the neighbour's pixel it was worked out
                // from. Only the former is shifted, by 80 pixels in a wrong pair.
                entry.right.points.push_back({int(std::lround(ray.x * scale + (kWidth - 1) / 2.0)),
                                              int(std::lround(ray.y * scale + (kHeight - 1) / 2.0)) +
                                                  (wrong.contains(i) ? kHeight / 5 : drift) +
                                                  (i == 1 ? rise : 0),
                                              x, y});
            }
    }
    FitLinkTransforms(session, 0);
}

// Where a pixel of a picture is drawn on the canvas.
POINT Drawn(const StitchSession& session, const CanvasLayout& layout, const ImageEntry& entry, POINT pixel) {
    CImage picture;
    picture.Create(kWidth, kHeight);
    picture.FillColor(0);
    // A white square of five by five pixels round the point, so the point has to keep two pixels
    // away from each edge.
    for (int y = -2; y <= 2; ++y)
        std::fill_n(picture.Row(pixel.y + y) + 3 * (pixel.x - 2), 3 * 5, uint8_t{255});
    const Layer tile = WarpPicture(session, layout, entry, picture, {});
    const RECT& place = tile.Place();
    // Finds the first bright pixel of the square, not its middle, which is why comparisons allow 4
    // pixels. The background has to be 0, as a bright one would be found instead, and LayOutCanvas
    // has to run first, since the tile covers entry.composed.placed.
    for (int y = place.top; y < place.bottom; ++y)
        for (int x = place.left; x < place.right; ++x)
            if (*tile.Pixel(x, y) > 128)
                return {x, y};
    return {-1, -1};
}

// By how much two neighbours are placed otherwise than their points say, in radians.
double Bend(const ImageEntry& picture, const ImageEntry& neighbour) {
    // This is the identity when the neighbour's placement equals picture.placement *
    // picture.right.transform.
    const Matrix3d off =
        picture.right.transform.Transposed() * picture.placement.Transposed() * neighbour.placement;
    // The trace of a rotation is 1 + 2 * cos(angle). Rounding can carry the cosine just past 1,
    // where acos gives no number, hence the clamp.
    return std::acos(std::clamp((off.m00 + off.m11 + off.m22 - 1) / 2, -1.0, 1.0));
}

// Neighbours that lie to each other as their cameras did.
void MakeGrid(StitchSession& session, int layout, int columns, const std::vector<Matrix3d>& cameras) {
    session.grid.mode = layout;
    session.grid.count = int(cameras.size());
    session.grid.columns = columns;
    // The number of cameras has to be a multiple of the columns, else the division drops the rest.
    session.grid.rows = session.grid.count / columns;
    session.grid.entries.resize(cameras.size());
    session.camera.focalLength = kFocalLength;
    for (ImageEntry& entry : session.grid.entries) {
        entry.width = kWidth;
        entry.height = kHeight;
    }
    const ImageEntry* first = session.grid.entries.data();
    // These links follow from the cameras without any points or fit, so they agree with each other
    // all round a grid. A test that wants a disagreement has to put it in afterwards.
    for (const GridPair& pair : session.grid.Pairs())
        pair.Link().transform = cameras[pair.picture - first].Transposed() * cameras[pair.neighbour - first];
}

} // namespace

TEST(Placement, IsLevelHoweverTheCameraWasHeld) {
    const struct {
        const char* name;
        int layout, columns;
        std::vector<Matrix3d> cameras;
        double mostLean; // degrees
    } cases[] = {
        {"a row that looks up", kLayoutRow, 3, {Camera(0, 20), Camera(30, 20), Camera(60, 20)}, 0.1},
        {"a wide row that looks far up",
         kLayoutRow,
         6,
         {Camera(0, 50), Camera(45, 50), Camera(90, 50), Camera(135, 50), Camera(180, 50), Camera(225, 50)},
         0.1},
        {"a grid", kLayoutTiles, 2, {Camera(0, 5), Camera(30, 5), Camera(0, 35), Camera(30, 35)}, 0.1},
        {"a row whose first camera leans", kLayoutRow, 2, {Camera(0, 0, 9), Camera(30, 0)}, 18},
        {"a row whose middle camera leans",
         kLayoutRow,
         5,
         {Camera(0, 0), Camera(30, 0), Camera(60, 0, 6), Camera(90, 0), Camera(120, 0)},
         3},
        {"a row whose last camera looks up", kLayoutRow, 2, {Camera(0, 0), Camera(30, 10)}, 0.1},
        {"a row that hardly goes on", kLayoutRow, 2, {Camera(0, 0), Camera(4, 0, 30)}, 20},
        {"a column whose first camera leans",
         kLayoutColumn,
         1,
         {Camera(0, 0, 9), Camera(0, 25), Camera(0, 50)},
         4},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        StitchSession session;
        MakeGrid(session, c.layout, c.columns, c.cameras);
        PlacePictures(session, 0);
        const Vector3d axis = c.layout == kLayoutColumn ? Vector3d{1, 0, 0} : Vector3d{0, 1, 0};
        for (size_t i = 0; i < c.cameras.size(); ++i) {
            // The camera's inverse brings the true axis into the picture, and the placement
            // carries it on into the panorama, where it should come out as itself. A turn about
            // the axis goes unnoticed, so the heading is left free here.
            const Vector3d seen = session.grid.entries[i].placement * (c.cameras[i].Transposed() * axis);
            EXPECT_LT(std::acos(std::min(Dot(seen, axis), 1.0)) / kDegree, c.mostLean) << i;
        }
        // And the canvas begins where the first picture does.
        double begin = 1;
        // The two left corners, at x = -299.5 and y = -199.5 or 199.5. The smaller of their angles
        // along the canvas has to be 0; a level first camera in a row must be turned atan(299.5 /
        // 500) = 30.9 degrees to the right for that.
        for (const int y : {1 - kHeight, kHeight - 1}) {
            const Vector3d corner =
                session.grid.entries[0].placement * Vector3d{(1 - kWidth) / 2.0, y / 2.0, -kFocalLength};
            begin = std::min(begin, std::atan2(c.layout == kLayoutColumn ? corner.y : corner.x, -corner.z));
        }
        EXPECT_NEAR(begin, 0, 1e-6);
    }
}

TEST(Placement, AColumnHasRoomForTheMiddleOfItsPictures) {
    StitchSession session; // whose upper and lower edges the lying cylinder shows shorter
    MakeGrid(session, kLayoutColumn, 1, {Camera(0, 0), Camera(0, 25)});
    PlacePictures(session, 0);
    for (const int level : {0, 2}) {
        EXPECT_EQ(LayOutCanvas(session, level, {}).level, level);
        // Corners alone would give too little: at radius 500 they are drawn 299.5 * 500 / 538.3 =
        // 278 from the centre line, 556 pixels across, while the middle row needs the full 600.
        for (const ImageEntry& entry : session.grid.entries)
            EXPECT_NEAR(WidthOf(entry.composed.placed), kWidth >> level, 2);
    }
}

TEST(Placement, EachPointIsDrawnWhereItWasSeen) {
    for (const int layout : {kLayoutRow, kLayoutColumn, kLayoutTiles}) {
        StitchSession session;
        session.background = 0;
        session.projection = layout == kLayoutTiles ? kProjectionSphere : kProjectionCylinder;
        MakeGrid(session, layout, 1, {Camera(0, 0)});
        ImageEntry& entry = session.grid.entries[0];
        for (auto& table : entry.exposure)
            std::iota(std::begin(table), std::end(table), 0);
        // Set by hand instead of by PlacePictures, so that a turn, a look upwards and a lean are
        // all drawn at once.
        entry.placement = Camera(20, 15, 5);
        constexpr int kLevel = 1; // where the picture has the usual size
        // Picture and focal length are both doubled, so that level 1 halves them to 600 by 400 and
        // 500 again, the size that Drawn paints.
        entry.width <<= kLevel;
        entry.height <<= kLevel;
        session.camera.focalLength *= 1 << kLevel;
        const CanvasLayout canvas = LayOutCanvas(session, kLevel, {});
        const ProjectionMapper mapper(layout == kLayoutColumn, session.projection);
        for (const int x : {50, kWidth - 50})
            for (const int y : {50, kHeight - 50}) {
                // The mapper goes from the picture to the canvas, while WarpPicture goes from
                // canvas pixels back into the picture. The two have to meet.
                const PlanePoint seen = mapper.ImageToPlane({x - (kWidth - 1) / 2.0, y - (kHeight - 1) / 2.0},
                                                            kFocalLength, entry.placement, canvas.radius);
                const POINT drawn = Drawn(session, canvas, entry, {x, y});
                // Places a whole turn apart count as the same. The way round runs along x for a
                // row but along y for a column, so both differences are taken like this.
                EXPECT_NEAR(std::remainder(drawn.x - seen.x, canvas.circumference), 0, 4)
                    << layout << ": " << x << ", " << y;
                EXPECT_NEAR(std::remainder(drawn.y - seen.y, canvas.circumference), 0, 4)
                    << layout << ": " << x << ", " << y;
            }
    }
}

TEST(Placement, AGridSharesOutWhatItsPairsDisagreeBy) {
    StitchSession session;
    MakeGrid(session, kLayoutTiles, 2, {Camera(0, 0), Camera(30, 0), Camera(0, 20), Camera(30, 20)});
    Matrix3d& off = session.grid.entries[2].right.transform;
    // From picture 2, picture 3 now seems to look 2 degrees higher than the other three links make
    // it.
    off = off * Camera(0, 2);
    PlacePictures(session, 0);
    const ImageEntry* first = session.grid.entries.data();
    for (const GridPair& pair : session.grid.Pairs()) {
        const Matrix3d bend = pair.Link().transform.Transposed() * pair.picture->placement.Transposed() *
                              pair.neighbour->placement;
        // Column 2 is the line of sight, so a twist about it isn't counted, and for small angles
        // the length is the angle in radians. Shared evenly round the square, 2 degrees leave 0.5
        // to each of the four pairs.
        EXPECT_LT(Length(bend.Column(2) - Vector3d{0, 0, 1}), 0.7 * kDegree) << pair.picture - first;
    }
}

TEST(Placement, ADoubtfulPairBendsNoOther) {
    const struct {
        const char* name;
        // Pair i joins picture i to the next one: {5, 6} are both links of picture 6, and 9 is the
        // link that closes the circle.
        std::set<int> wrong, doubtful;
        int rise = 0;
    } cases[] = {
        {"none", {}, {}},
        {"the last one", {9}, {9}},
        {"one in the middle", {4}, {4}},
        {"two, and one that is right", {3, 9}, {3, 6, 9}},
        {"both of one picture", {5, 6}, {5, 6}},
        {"all", {}, {0, 1, 2, 3, 4, 5, 6, 7, 8, 9}},
        {"one, in a circle that misses its beginning", {4}, {4}, 20},
        {"two in such a circle", {4, 7}, {4, 7}, 20},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        StitchSession session;
        MakeRing(session, c.wrong, c.doubtful, 0, c.rise);
        const LoopClosure loop = PlacePictures(session, 0);
        EXPECT_NEAR(session.camera.focalLength, kFocalLength, 2);
        EXPECT_LT(loop.angle, 0.5 * kDegree);
        // m11 is the cosine between the picture's upright and the panorama's. A rise of 20 pixels
        // is atan(20 / 500) = 2.3 degrees, so such circles may lean by 3 degrees instead of 0.5.
        for (const ImageEntry& entry : session.grid.entries)
            EXPECT_GT(entry.placement.m11, std::cos((c.rise > 0 ? 3 : 0.5) * kDegree)) << "leans";
        // The gaps take all that the others miss.
        for (int i = 0; i < kPictures; ++i) {
            const ImageEntry &here = session.grid.entries[i],
                             &next = session.grid.entries[(i + 1) % kPictures];
            // A wrong pair isn't measured. Without one there is no gap to take the leftover, so
            // the limit is 0.3 degrees instead of 0.05.
            EXPECT_LT(c.wrong.contains(i) ? 0 : Bend(here, next), (c.wrong.empty() ? 0.3 : 0.05) * kDegree)
                << i;
        }
    }
}

TEST(Placement, ACircleWhosePairsOnlyShareManyPointsHasAUsualStepInItsGap) {
    StitchSession session;
    MakeRing(session, {4}, {});
    // Cleared after the fit, so that only the number of points, 7 against 21, sets the wrong pair
    // apart. The nine others turn by 324 degrees, which leaves the usual 36 for the gap.
    for (ImageEntry& entry : session.grid.entries)
        entry.right.fits = false;
    PlacePictures(session, 0);
    EXPECT_NEAR(session.camera.focalLength, kFocalLength, 2);
}

TEST(Placement, ACircleClosesWhateverLensWasFound) {
    for (const double guess : {0.93, 1.07}) {
        StitchSession session;
        MakeRing(session, {}, {});
        // MakeRing fitted the links at 525, and the turn that points stand for depends on the
        // focal length, so they are fitted again at 465 or 535.
        session.camera.focalLength = guess * kFocalLength;
        FitLinkTransforms(session, 0);
        PlacePictures(session, 0);
        EXPECT_NEAR(session.camera.focalLength, kFocalLength, 2);
    }
}

TEST(Placement, ACircleWithoutALensIsRefused) {
    StitchSession session;
    MakeRing(session, {}, {});
    // Set after the links were fitted, so only the lens is missing. Comparisons such as < and >
    // are false for NAN, so a check for too small or too large a value would let it pass.
    session.camera.focalLength = NAN;
    EXPECT_THROW(PlacePictures(session, 0), CodedError);
}

TEST(Placement, ACircleOfWhatIsOverheadIsLevel) {
    constexpr double kUp = 55;
    StitchSession session;
    MakeRing(session, {}, {}, 0, 0, kUp);
    PlacePictures(session, 0);
    // Each picture's own upright leans back by 55 degrees as the cameras go round, so m11 is
    // cos(55) = 0.574. Pictures wrongly taken as level would give 1.
    for (const ImageEntry& entry : session.grid.entries)
        EXPECT_NEAR(entry.placement.m11, std::cos(kUp * kDegree), 0.01);
}

TEST(Placement, APictureThatEndsAtTheZenithGetsNoEndlessCanvas) {
    for (const int layout : {kLayoutRow, kLayoutColumn}) {
        const bool isRow = layout == kLayoutRow;
        StitchSession session;
        MakeGrid(session, layout, 1, {Camera(0, 0)});
        const double half = std::atan(((isRow ? kHeight : kWidth) - 1) / 2.0 / kFocalLength) / kDegree;
        // A row's picture sees atan(199.5 / 500) = 21.8 degrees above its middle, so looking 68.2
        // degrees up puts its upper edge at 90. A cylinder draws that at radius * tan(angle),
        // which has no end there. In a column the right edge meets the axis of the lying cylinder
        // in the same way.
        session.grid.entries[0].placement = isRow ? Camera(0, 90 - half) : Camera(90 - half, 0);
        const CanvasLayout layOut = LayOutCanvas(session, 0, {});
        const int size = isRow ? HeightOf(layOut.canvas) : WidthOf(layOut.canvas);
        EXPECT_LE(size, 10 * layOut.radius + 1);
        EXPECT_GT(size, 4 * layOut.radius) << "but room for most of it";
    }
}

TEST(Placement, ADoubtfulPairWithManyPointsCounts) {
    for (const int drift : {0, 8}) { // 9 degrees in all
        SCOPED_TRACE(drift);
        StitchSession sure, doubtful;
        MakeRing(sure, {}, {}, drift);
        MakeRing(doubtful, {}, {0, 9}, drift);
        // Two doubtful pairs aren't all ten, so both circles have 21 points in each pair. The
        // results have to be exactly equal, so the flag may not change the calculation at all.
        EXPECT_EQ(PlacePictures(sure, 0).angle, PlacePictures(doubtful, 0).angle);
        EXPECT_EQ(sure.camera.focalLength, doubtful.camera.focalLength);
    }
}

TEST(Placement, ACircleStandsUprightOnceWhatItMissesIsSpread) {
    StitchSession session;
    session.background = 0;
    MakeRing(session, {}, {}, 0, 30); // 3.4 degrees
    const LoopClosure loop = PlacePictures(session, 0);
    Vector3d up;
    // Turns picture i by i tenths of what is left over, and adds up where their uprights then
    // point.
    for (int i = 0; i < kPictures; ++i)
        up = up + Matrix3d::FromAxisAngle(loop.axis, loop.angle * i / kPictures) *
                      session.grid.entries[i].placement.Column(1);
    EXPECT_GT(Normalize(up).y, std::cos(0.1 * kDegree));

    // Its canvas is one turn wide, the last picture meets the first there, and nothing of it is cut off.
    const CanvasLayout layout = LayOutCanvas(session, 0, loop);
    EXPECT_EQ(WidthOf(layout.canvas), layout.circumference);
    const ImageEntry &first = session.grid.entries.front(), &last = session.grid.entries.back();
    // Points run along x first, three to a row, so number 5 is the first picture's pixel (140,
    // 80), which the last one sees at (465, 80).
    const LinkPoint& both = last.right.points[5];
    const POINT inLast = Drawn(session, layout, last, {both.x, both.y});
    const POINT inFirst = Drawn(session, layout, first, {both.neighbourX, both.neighbourY});
    EXPECT_NEAR(inLast.x, inFirst.x + layout.circumference, 4);
    EXPECT_NEAR(inLast.y, inFirst.y, 4);
    // At y = 5 the square covers rows 3 to 7, so rows of the picture remain beyond it. If the tile
    // were cut too tightly, the square would begin in its first row or be missing.
    for (const int x : {20, kWidth / 2, kWidth - 21})
        for (const int y : {5, kHeight - 6})
            EXPECT_GT(Drawn(session, layout, last, {x, y}).y, last.composed.placed.top) << x << ", " << y;
}
