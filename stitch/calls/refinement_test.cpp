// Corrections by hand: a seam led through a point, and two pictures put right by points.
#include "platform/kernel/test_full_disk.h"
#include "stitch/blend/seam_search.h"
#include "stitch/calls/stitch_calls.h"
#include "stitch/stitched_world.h"

#include <gtest/gtest.h>

namespace {

// Some of them get darker towards their last row and bend, so that light and lines differ along the seams.
const std::vector<Photograph> kRow = {
    {"a", 0, 0}, {.name = "b", .yaw = 31, .pitch = -1, .shade = 0.3, .bend = 0.03}, {"c", 60, 1}};
// Listed row by row for a grid of two columns: a and b make the upper row of the grid, c and d the
// next one. The column case below takes numbers 0 and 2, which share yaw 0.
const std::vector<Photograph> kTiles = {{"a", 0, 0},
                                        {.name = "b", .yaw = 32, .pitch = 1, .shade = 0.3},
                                        {.name = "c", .yaw = 0, .pitch = 22, .shade = 0.3, .bend = 0.03},
                                        {"d", 33, 23}};

// Ten steps of 36 make 360, so the last picture is also a neighbour of the first. Only that last
// one is pitched, by -4, which gives the join across the end a step in height.
std::vector<Photograph> Ring() {
    std::vector<Photograph> ring;
    for (int i = 0; i < 10; ++i)
        ring.push_back({std::to_string(i), i * 36.0, i == 9 ? -4.0 : 0});
    return ring;
}

std::vector<Photograph> NineTiles() {
    std::vector<Photograph> photographs; // of which even the outer ones of a row overlap
    // The division comes before the multiplication, so i = 5 is column 2 of row 1 and gets yaw 50
    // and pitch 0.
    for (int i = 0; i < 9; i++)
        photographs.push_back({std::to_string(i), i % 3 * 25.0, i / 3 * 18.0 - 18});
    return photographs;
}

// Whether two results agree outside a rectangle, and how many pixels differ inside.
std::pair<bool, int> Compare(const std::vector<uint8_t>& a, const std::vector<uint8_t>& b, const RECT& canvas,
                             const RECT& inside) {
    // Results of different size skip the loop and give {false, 0}.
    bool same = a.size() == b.size();
    int differing = 0;
    // After a difference outside, the comparison ends with that row of pixels. The count is
    // therefore complete only if the first value is true.
    for (int y = 0; same && y < HeightOf(canvas); ++y)
        for (int x = 0; x < WidthOf(canvas); ++x) {
            // The pixels follow the 40 bytes of the header, in rows of RowStride bytes with three
            // bytes a pixel. Pixel 2 of row 1 thus begins at 40 + stride + 6.
            const size_t at = sizeof(BITMAPINFOHEADER) + size_t(RowStride(WidthOf(canvas))) * y + 3 * x;
            const bool equal = std::equal(&a[at], &a[at] + 3, &b[at]);
            if (x >= inside.left && x < inside.right && y >= inside.top && y < inside.bottom)
                differing += !equal;
            else
                same = same && equal;
        }
    return {same, differing};
}

// A seam of a grid changes only its overlap. So single bytes beside it depend on the order of the moves.
bool AreAlike(const std::vector<uint8_t>& a, const std::vector<uint8_t>& b) {
    size_t differing = 0;
    for (size_t i = 0; i < a.size() && a.size() == b.size(); ++i)
        differing += a[i] != b[i];
    // The limit is a whole number: of 3,000,500 bytes up to 2,999 may differ. Below 1000 bytes it
    // is 0, and then even equal results don't count as alike.
    return a.size() == b.size() && differing < a.size() / 1000;
}

// How to lead a seam through a point beside it, where a part of it ends. Between rows it runs along the other
// coordinate.
SeamEdit Beside(const uint16_t* seam, const RECT& overlap, bool toRight, int by = 20, int part = 2) {
    // The first word of a seam is its length in words, the second the last row it reaches; then
    // come its columns from that last row backwards. With 102 and 149 there it covers rows 50 to
    // 149. Half of it ends at 149 - 100 + 50 = 99, whose column is word 2 + 149 - 99 = 52.
    const int rows = seam[0] - 2, at = seam[1] - rows + rows / part, column = seam[2 + seam[1] - at];
    const int across = toRight ? WidthOf(overlap) : HeightOf(overlap);
    // A positive step goes towards the middle, so that the point stays off the edge: in an overlap
    // 100 across, column 70 becomes 50 and column 40 becomes 60. A negative step leads away from
    // the middle.
    const int beside = column > across / 2 ? column - by : column + by;
    // The point is in pixels of the overlap, not of the canvas. The four values of -1 stand where
    // MovedPieces::Move names the two points at which the moved piece ends.
    return {toRight ? beside : at, toRight ? at : beside, -1, -1, -1, -1};
}

TEST(Refinement, ASeamGoesThroughAPoint) {
    const struct {
        const char* name;
        std::vector<Photograph> photographs;
        int layout, columns, rows;
        // The column and row name the first picture of the pair; toRight is 1 for its neighbour in
        // the row and 0 for the one in the next row.
        int column, row, toRight; // the pair
        // Two numbers are needed because the lists don't run in step: in the grid of two by two,
        // the seam between the rows is number 2 but its overlap is number 3.
        int seam, overlap;        // in the lists
    } cases[] = {
        {"row", kRow, kLayoutRow, 3, 1, 1, 0, 1, 1, 1},
        {"column", {kTiles[0], kTiles[2]}, kLayoutColumn, 1, 2, 0, 0, 0, 0, 0},
        {"within a ring", Ring(), kLayoutRing, 10, 1, 4, 0, 1, 4, 4},
        {"across the end of a ring", Ring(), kLayoutRing, 10, 1, 9, 0, 1, 9, 9},
        {"between two rows of tiles", kTiles, kLayoutTiles, 2, 2, 0, 0, 0, 2, 3},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        StitchedWorld stitched(c.photographs, c.layout, 0, c.columns, c.rows);
        ASSERT_EQ(stitched.code, 0);
        // This reads the words that the list of the stitch points to, while adjust below hands in
        // a copy. Comparing both after the move shows that the host's copy was filled as well.
        uint16_t*& seam = stitched.seams[c.seam];
        const RECT overlap = stitched.overlaps[c.overlap];
        // Near its beginning one of the pictures may end beside it.
        const SeamEdit edit = Beside(seam, overlap, c.toRight, 20, 8);
        // The first is the coordinate along the seam, the second the one across it. They change
        // places between a seam in a row and one between rows.
        const int middle = c.toRight ? edit.y : edit.x, beside = c.toRight ? edit.x : edit.y;
        const std::vector<uint8_t> before = stitched.Pixels();
        const std::vector<uint16_t> oldSeam(seam, seam + seam[0]);

        // Two words of heading and one for a row or column of the overlap. Adding width and height
        // makes it long enough for either direction.
        std::vector<uint16_t> copy(2 + WidthOf(overlap) + HeightOf(overlap)); // that the host holds
        int32_t changed = 0;
        void* result = nullptr;
        // The call gets the address of a local pointer, so whatever it leaves there can't carry
        // over into the next call.
        auto adjust = [&](const SeamEdit& how, int preview) {
            uint16_t* path = copy.data();
            return MosAdjustPath(stitched.stitch, c.column, c.row, c.toRight, &how, preview, &changed, &path,
                                 &result);
        };
        EXPECT_EQ(adjust(edit, 1), 0);
        EXPECT_EQ(changed, 1);
        EXPECT_EQ(before, stitched.Pixels()) << "a preview changes nothing";
        // One point on each of the four edges. Such a point is no failure: the answer is 0, and
        // only changed tells that nothing was done.
        for (const POINT end : {POINT{0, edit.y},
                                {WidthOf(overlap) - 1, edit.y},
                                {edit.x, 0},
                                {edit.x, HeightOf(overlap) - 1}}) {
            EXPECT_EQ(adjust({end.x, end.y, -1, -1, -1, -1}, 1), 0);
            EXPECT_EQ(changed, 0) << "the overlap ends there: " << end.x << ", " << end.y;
        }

        // The host has taken the result, and gives it back.
        MosReleaseResultDIB(stitched.stitch);
        // The session has dropped its result and the host has nothing to show yet, so there is no
        // picture in which the overlap could be drawn again.
        EXPECT_EQ(adjust(edit, 0), kStitchNoPicture) << "which it can't yet";
        EXPECT_FALSE(stitched.stitch->result);
        stitched.world.shown = before;
        // No picture may be made now. The number is shared by every world, so it must go back to
        // INT_MAX before the next step.
        PhotographedWorld::roomFor = 0;
        EXPECT_EQ(adjust(edit, 0), kStitchNoMemory);
        PhotographedWorld::roomFor = INT_MAX;
        // Reports are counted from the beginning of the world. Those already received have to be
        // added to make the next one cancel.
        stitched.world.cancelAt = int(stitched.world.reports.size()) + 1;
        EXPECT_EQ(adjust(edit, 0), kStitchCancelled);
        EXPECT_EQ(before, stitched.Pixels());
        EXPECT_EQ(adjust(edit, 0), 0);
        EXPECT_EQ(changed, 1) << "the move that was given up left the seam where it was";
        // The column is looked up by its distance from the last row, as in Beside.
        EXPECT_EQ(seam[2 + seam[1] - middle], beside);
        EXPECT_TRUE(std::equal(seam, seam + seam[0], copy.begin()));
        ASSERT_NE(result, nullptr);
        const auto [same, differing] = Compare(before, stitched.Pixels(), stitched.stitch->canvas, overlap);
        EXPECT_TRUE(same) << "only the overlap changes";
        // Without this, a move that draws nothing would pass the check before it, too.
        EXPECT_GT(differing, 100);

        // Now it is there already; then everything goes back.
        EXPECT_EQ(adjust(edit, 0), 0);
        EXPECT_EQ(changed, 0);
        // An edit of nothing but -1 leads the seam back to where the stitch found it. Words and
        // pixels must then match exactly, not just nearly.
        EXPECT_EQ(adjust({-1, -1, -1, -1, -1, -1}, 0), 0);
        EXPECT_EQ(changed, 1);
        EXPECT_EQ(oldSeam, std::vector<uint16_t>(seam, seam + seam[0]));
        EXPECT_EQ(before, stitched.Pixels());
    }
}

TEST(Refinement, ASeamKeepsOffTheEdgeOfItsOverlap) {
    constexpr int kWidth = 60, kHeight = 80;
    StitchSession session;
    // The folder has to be made before ParkWords is called on it, as MosCreateStitch does for an
    // ordinary session.
    session.files.MakeFolder();
    session.grid.entries.resize(2);
    session.grid.Reshape(2, 1);
    ComposedPicture& composed = session.grid.entries[0].composed;
    composed.placed = {0, 0, 100, kHeight};
    // The second picture begins at 40 and the first ends at 100, which leaves an overlap 60 wide
    // and 80 high, as the map of the seam is.
    session.grid.entries[1].composed.placed = {100 - kWidth, 0, 200, kHeight};
    composed.seam.map = session.files.ParkWords(std::vector<uint16_t>(kWidth * kHeight), kWidth, kHeight);
    // A straight seam down column 30, so that the points at column 20 really ask for a move.
    composed.seam.now.words = SeamLine(0, std::vector<uint16_t>(kHeight, kWidth / 2)).Words();
    for (const int beside : {0, 1})
        for (const POINT& point :
             {POINT{beside, 40}, {kWidth - 1 - beside, 40}, {20, beside}, {20, kHeight - 1 - beside}}) {
            // With beside 0 the points lie on the edge itself, at columns 0 and 59 and rows 0 and
            // 79, and nothing may change. With 1 they lie one pixel further in, at 1, 58, 1 and
            // 78, and the move is accepted. The expected value of changed is therefore beside
            // itself.
            const SeamEdit edit{point.x, point.y, -1, -1, -1, -1};
            uint16_t* path = composed.seam.now.words.data();
            // Neither answer is -1, so a call that doesn't write the value is noticed.
            int32_t changed = -1;
            EXPECT_EQ(MosAdjustPath(&session, 0, 0, 1, &edit, 1, &changed, &path, nullptr), 0);
            EXPECT_EQ(changed, beside) << point.x << ", " << point.y;
        }
    const SeamEdit inside{20, 40, -1, -1, -1, -1};
    uint16_t* none = nullptr;
    int32_t changed = -1;
    EXPECT_EQ(MosAdjustPath(&session, 0, 0, 1, &inside, 1, &changed, &none, nullptr), 0);
    EXPECT_EQ(changed, 0) << "a host without a seam has none to move";

    // Copied before GiveResults runs, so that the pointer handed in is a good one whatever becomes
    // of the session's words. The answer can then come only from the pair having no seam, not from
    // a missing path.
    std::vector<uint16_t> own = composed.seam.now.words;
    uint16_t* path = own.data();
    session.grid.mode = kLayoutRing;
    session.canvas = {0, 0, 50, kHeight};
    GiveResults(session, {}, true);
    EXPECT_EQ(MosAdjustPath(&session, 0, 0, 1, &inside, 1, &changed, &path, nullptr), 0);
    EXPECT_EQ(changed, 0) << "and the two across the end of a ring have none";
}

// A long seam, of which a short piece is moved.
class MovedPieces : public testing::TestWithParam<int> {
protected:
    // By a few pixels, between two points where it stays.
    void Move(int row, int by) {
        // Turns a place along the seam, and a distance beside it, into a point of the overlap. It
        // reads the seam as it is now, so a move by -8 after one by 8 at the same row leads back.
        const auto at = [&](int along, int beside) {
            const int column = seam[2 + seam[1] - along] + beside;
            return toRight ? POINT{column, along} : POINT{along, column};
        };
        // Row 30 and 5 pixels, for example, keep the seam at rows 10 and 50 and bend it between
        // them. The seam must therefore reach at least 20 rows to both sides of the given one.
        const POINT first = at(row - 20, 0), through = at(row, by), last = at(row + 20, 0);
        const SeamEdit edit{through.x, through.y, first.x, first.y, last.x, last.y};
        int32_t changed = 0;
        EXPECT_EQ(MosAdjustPath(stitched.stitch, 0, 0, toRight, &edit, 0, &changed, &seam, nullptr), 0);
        EXPECT_EQ(changed, 1);
    }

    // Must stay the first member: the initializers of the two below read it, and members are made
    // in the order of their declaration.
    const bool toRight = GetParam() == kLayoutRow;
    StitchedWorld stitched{toRight
                               ? std::vector<Photograph>{{.name = "a", .yaw = 0, .pitch = 0, .height = 700},
                                                         {.name = "b",
                                                          .yaw = 31,
                                                          .pitch = 0,
                                                          .height = 700,
                                                          .shade = 0.3,
                                                          .bend = 0.03}}
                               : kTiles,
                           GetParam(), 0, 2, toRight ? 1 : 2};
    // A reference into the list, so that Move passes the list's own pointer and later moves start
    // from whatever the call left in it.
    uint16_t*& seam = stitched.seams[toRight ? 0 : 2];
};

TEST_P(MovedPieces, NothingElseIsDrawnAgain) {
    ASSERT_EQ(stitched.code, 0);
    const RECT overlap = stitched.overlaps[toRight ? 0 : 3];
    // Visits one byte of each pixel in the half of the overlap that is far from the move: the
    // lower half for a seam in a row, the right half for one between rows.
    const auto forFarPixels = [&](auto work) {
        const size_t stride = RowStride(WidthOf(stitched.stitch->canvas));
        for (int y = toRight ? (overlap.top + overlap.bottom) / 2 : overlap.top; y < overlap.bottom; ++y)
            for (int x = toRight ? overlap.left : (overlap.left + overlap.right) / 2; x < overlap.right; ++x)
                work(static_cast<uint8_t*>(
                    stitched.stitch->result.get())[sizeof(BITMAPINFOHEADER) + stride * y + 3 * x]);
    };
    constexpr uint8_t kPaint = 99;
    // Painted straight into the session's result. Whatever is drawn again there loses the paint,
    // even if the picture itself would look the same as before.
    forFarPixels([](uint8_t& pixel) { pixel = kPaint; });
    // This touches the seam only from 10 to 50, well before the painted half begins.
    Move(30, 5);
    int drawn = 0;
    forFarPixels([&](uint8_t pixel) { drawn += pixel != kPaint; });
    EXPECT_EQ(drawn, 0);
    const ComposedPicture& composed = stitched.stitch->grid.entries[0].composed;
    // A picture keeps the seam to its right neighbour apart from the one between its row and the
    // next, which the first picture of the row holds.
    const KeptSeam& kept = toRight ? composed.seam : composed.stripSeam;
    EXPECT_NE(kept.now.measures, kept.found.measures) << "light and lines are measured at its new place";
}

TEST_P(MovedPieces, TheirOrderDoesNotMatter) {
    ASSERT_EQ(stitched.code, 0);
    // With 20 rows to each side the pieces cover 230 to 270 and 310 to 350, so they don't touch.
    constexpr int kFirst = 250, kSecond = 330;
    Move(kFirst, 8);
    Move(kSecond, 8);
    const std::vector<uint8_t> pixels = stitched.Pixels();
    // Both go home, then aside again in the opposite order. The two pieces belong to one seam, so
    // the results must agree to the byte, unlike those of the grids below.
    Move(kFirst, -8);
    Move(kSecond, -8);
    EXPECT_NE(pixels, stitched.Pixels());
    Move(kSecond, 8);
    Move(kFirst, 8);
    EXPECT_EQ(pixels, stitched.Pixels());
}

INSTANTIATE_TEST_SUITE_P(Refinement, MovedPieces, testing::Values(kLayoutRow, kLayoutTiles));

TEST(Refinement, AFullDiskCostsOnlyTheMovingOfSeams) {
    // Declared before the world so that the disk is already full during the stitch and stays so
    // until the world is gone. The stitch must succeed all the same; only the later move answers
    // that there is no room.
    const FullDisk disk;
    StitchedWorld stitched(kRow, kLayoutRow, 0, 3, 1);
    ASSERT_EQ(stitched.code, 0);
    const SeamEdit edit = Beside(stitched.seams[0], stitched.overlaps[0], true);
    int32_t changed = 0;
    void* result = nullptr;
    EXPECT_EQ(MosAdjustPath(stitched.stitch, 0, 0, 1, &edit, 0, &changed, &stitched.seams[0], &result),
              kStitchNoMemory);
}

TEST(Refinement, TheSeamsOfAGridKeepEachOther) {
    StitchedWorld stitched(kTiles, kLayoutTiles, 0, 2, 2);
    ASSERT_EQ(stitched.code, 0);
    struct Seam {
        int row, toRight, overlap;
    };
    // The position in this array is also the number of the seam in the list of the stitch; only
    // the overlap needs a number of its own.
    const Seam seams[] = {{0, 1, 0}, {1, 1, 1}, {0, 0, 3}}; // in each row, then between them
    const SeamEdit home{-1, -1, -1, -1, -1, -1};
    // Returns the pixels after the move, having checked that nothing outside the overlap of that
    // seam has changed.
    auto move = [&](int i, const SeamEdit& edit) {
        const Seam& seam = seams[i];
        int32_t changed = 0;
        void* result = nullptr;
        const std::vector<uint8_t> before = stitched.Pixels();
        EXPECT_EQ(MosAdjustPath(stitched.stitch, 0, seam.row, seam.toRight, &edit, 0, &changed,
                                &stitched.seams[i], &result),
                  0);
        EXPECT_EQ(changed, 1);
        EXPECT_TRUE(
            Compare(before, stitched.Pixels(), stitched.stitch->canvas, stitched.overlaps[seam.overlap])
                .first)
            << "only the overlap changes";
        return stitched.Pixels();
    };
    auto moveAside = [&](int i) {
        // The target depends on where the seam is now. Both orders below start from seams that
        // were led home, so they ask for the same points.
        return move(i, Beside(stitched.seams[i], stitched.overlaps[seams[i].overlap], seams[i].toRight));
    };
    const std::vector<uint8_t> before = stitched.Pixels();
    const std::vector<uint8_t> inOneRow = moveAside(0);
    EXPECT_NE(inOneRow, before);
    EXPECT_NE(moveAside(2), inOneRow);
    // The seam of the row was moved first and must survive both the move between the rows and its
    // undoing.
    EXPECT_TRUE(AreAlike(move(2, home), inOneRow)) << "the seam between the rows leaves that of the row";
    moveAside(2);
    const std::vector<uint8_t> all = moveAside(1);
    move(0, home);
    move(2, home);
    EXPECT_TRUE(AreAlike(move(1, home), before));
    // In another order.
    moveAside(1);
    moveAside(2);
    // The first time the order was 0, 2, 1 and now it is 1, 2, 0.
    EXPECT_TRUE(AreAlike(moveAside(0), all));
}

TEST(Refinement, ASeamOfAGridChangesWhatTheNextOneJoins) {
    std::vector<Photograph> photographs; // all three of a row overlap, and the middle one bends
    for (int i = 0; i < 6; i++) {
        // Yaws of 0, 17 and 34, and 24 of pitch between the rows. Number 4 is the middle one of
        // the second row and so gets the shade and the bend.
        photographs.push_back({std::to_string(i), i % 3 * 17.0, i / 3 * 24.0});
        photographs.back().shade = i % 3 == 1 ? 0.4 : 0;
        photographs.back().bend = i % 3 == 1 ? 0.11 : 0;
    }
    StitchedWorld stitched(photographs, kLayoutTiles, 0, 3, 2);
    ASSERT_EQ(stitched.code, 0);
    const auto move = [&](int i, const SeamEdit& edit) {
        int32_t changed = 0;
        const std::vector<uint8_t> before = stitched.Pixels();
        EXPECT_EQ(MosAdjustPath(stitched.stitch, i, 0, 1, &edit, 0, &changed, &stitched.seams[i], nullptr),
                  0);
        EXPECT_EQ(changed, 1);
        EXPECT_TRUE(Compare(before, stitched.Pixels(), stitched.stitch->canvas, stitched.overlaps[i]).first)
            << "only the overlap changes";
        return stitched.Pixels();
    };
    // A wide step of 80 changes much of what the second seam finds on its left side. Moving that
    // one and leading it home must then restore this state, not the one of the first stitch.
    const std::vector<uint8_t> pixels = move(0, Beside(stitched.seams[0], stitched.overlaps[0], true, 80));
    move(1, Beside(stitched.seams[1], stitched.overlaps[1], true));
    EXPECT_TRUE(AreAlike(move(1, {-1, -1, -1, -1, -1, -1}), pixels));
}

class LargeGrid : public testing::Test {
protected:
    // Those in rows come first.
    void Move(int i, const SeamEdit& edit) {
        // Two seams to a row: number 5 joins columns 1 and 2 of row 2. Numbers 6 and 7 lie between
        // the rows and are addressed by column 0 and the row above them.
        const bool toRight = i < 6;
        const std::vector<uint8_t> before = stitched.Pixels();
        int32_t changed = 0;
        void* result = nullptr;
        EXPECT_EQ(MosAdjustPath(stitched.stitch, toRight ? i % 2 : 0, toRight ? i / 2 : i - 6, toRight, &edit,
                                0, &changed, &stitched.seams[i], &result),
                  0);
        EXPECT_EQ(changed, 1);
        const RECT& canvas = stitched.stitch->canvas;
        EXPECT_TRUE(Compare(before, stitched.Pixels(), canvas, OverlapOf(i)).first)
            << "only the overlap changes";
        // Of the first row also what lies beside the second one.
        RECT beside = OverlapOf(i);
        beside.bottom = OverlapOf(6).top;
        // Above the first seam between rows only the two seams of the first row may change pixels,
        // and they must. For a seam that lies lower the rectangle holds no differing pixel or is
        // empty, which gives 0.
        EXPECT_EQ(Compare(before, stitched.Pixels(), canvas, beside).second > 0, i < 2);
    }
    // In the list of overlaps those between the rows begin at 8, in the list of seams at 6.
    const RECT& OverlapOf(int i) const { return stitched.overlaps[i < 6 ? i : i + 2]; }
    void MoveAside(int i) { Move(i, Beside(stitched.seams[i], OverlapOf(i), i < 6)); }
    void MoveHome(int i) { Move(i, {-1, -1, -1, -1, -1, -1}); }

    StitchedWorld stitched{NineTiles(), kLayoutTiles, 0, 3, 3};
};

TEST_F(LargeGrid, SeamsThatWereMovedHardlyMakeTheNextOneDearer) {
    ASSERT_EQ(stitched.code, 0);
    // How many pictures are made for it.
    const auto costOf = [&](int i) {
        // The room shrinks with the pictures that are made, so the difference is the cost of the
        // move.
        const int before = PhotographedWorld::roomFor;
        MoveAside(i);
        return before - PhotographedWorld::roomFor;
    };
    const int first = costOf(0);
    for (int i = 1; i < 8; i++)
        MoveAside(i);
    // Seam 0 is moved a second time, now with all eight out of their places. The bound is what
    // eight separate first moves would cost.
    EXPECT_LT(costOf(0), 8 * first);
}

TEST_F(LargeGrid, SeamsMayBeMovedInAnyOrder) {
    ASSERT_EQ(stitched.code, 0);
    const std::vector<uint8_t> before = stitched.Pixels();
    for (int i = 0; i < 8; i++)
        MoveAside(i);
    const std::vector<uint8_t> all = stitched.Pixels();
    for (int i = 0; i < 8; i++)
        MoveHome(i);
    // Once every seam is home, no trace of the moves may be left, so this compares exactly.
    EXPECT_EQ(before, stitched.Pixels());
    for (const int i : {6, 7, 0, 1, 2, 3, 4, 5}) // now those between the rows first
        MoveAside(i);
    EXPECT_TRUE(AreAlike(all, stitched.Pixels()));
}

TEST(Refinement, ASeamOfARowMovesWhereTheRowWasHiddenBefore) {
    const struct {
        int height, row, by; // how far the seam between the rows goes up
        bool isShort;        // a piece that lies wholly where the row was hidden
    } cases[] = {{800, 1, 230, false}, {1200, 0, -400, true}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.height);
        std::vector<Photograph> photographs = kTiles;
        for (Photograph& photograph : photographs)
            photograph.height = c.height;
        // Stitches anew on each call, so that the two orders share nothing but the photographs.
        const auto moveSeams = [&](bool firstBetweenRows) {
            StitchedWorld stitched(photographs, kLayoutTiles, 0, 2, 2);
            EXPECT_EQ(stitched.code, 0);
            // With firstBetweenRows the values are false, then true: the seam between the rows
            // goes first and that of the row second. Otherwise it is the other way round.
            for (const bool toRight : {!firstBetweenRows, firstBetweenRows}) {
                uint16_t*& seam = stitched.seams[toRight ? c.row : 2];
                const RECT &overlap = stitched.overlaps[toRight ? c.row : 3], &between = stitched.overlaps[3];
                // The step of 230 leads the seam between the rows towards the middle of its
                // overlap and beyond if it is near; -400 leads it away from the middle.
                SeamEdit edit = Beside(seam, overlap, toRight, toRight ? 20 : c.by);
                if (toRight && c.isShort) {
                    // Three quarters of the way down the overlap between the rows, counted from
                    // the top of the row's overlap. If the former spans 900 to 1300 and the latter
                    // begins at 100, this is (900 + 3900) / 4 - 100 = 1100, and the piece reaches
                    // from 1080 to 1120.
                    const int at = (between.top + 3 * between.bottom) / 4 - overlap.top;
                    const auto columnAt = [&](int row) { return int{seam[2 + seam[1] - row]}; };
                    edit = {columnAt(at) + 8, at, columnAt(at - 20), at - 20, columnAt(at + 20), at + 20};
                }
                int32_t changed = 0;
                void* result = nullptr;
                EXPECT_EQ(MosAdjustPath(stitched.stitch, 0, toRight ? c.row : 0, toRight, &edit, 0, &changed,
                                        &seam, &result),
                          0);
                EXPECT_EQ(changed, 1);
            }
            return stitched.Pixels();
        };
        EXPECT_TRUE(AreAlike(moveSeams(true), moveSeams(false)));
    }
}

TEST(Refinement, AHostThatThrowsKeepsItsSeams) {
    StitchedWorld stitched(kRow, kLayoutRow, 0, 3, 1);
    ASSERT_EQ(stitched.code, 0);
    MatchPointSet points;
    ASSERT_EQ(MosGetBestPoints(stitched.stitch, 0, 0, 1, &points), 0);
    StitchCallbacks callbacks = stitched.world.Callbacks();
    // Without this callback the session can't get its picture back from the host, so it has to
    // keep its own through each failure.
    callbacks.fetchResult = nullptr;
    SetHost(callbacks);
    int failures = 0;
    // The host's failure is put off by one more in each round, until a round gets through. After
    // every round the host's list must match the session's seams in number, and its first pointer
    // must lead to words that still exist.
    for (int32_t code = kStitchFailed; code != 0; failures++) {
        // A fresh copy for each round, because MosFineTune writes into the set it is given.
        MatchPointSet again = points;
        stitched.world.throwAtEnd = failures;
        code = MosFineTune(stitched.stitch, &again, 0, 0, 1, &stitched.result, nullptr, nullptr,
                           &stitched.seams, &stitched.seamCount, nullptr);
        ASSERT_TRUE(code == 0 || code == kStitchFailed) << code;
        ASSERT_EQ(stitched.seamCount, std::ssize(stitched.stitch->seams));
        EXPECT_TRUE(stitched.stitch->result) << "which this host can't give back";
        EXPECT_EQ(stitched.seams[0], stitched.stitch->grid.entries[0].composed.seam.now.words.data());
    }
    // The round that succeeds is counted too, so 2 already means that one failed.
    EXPECT_GT(failures, 1);
}

TEST(Refinement, PointsPutAPairRight) {
    StitchedWorld stitched(kRow, kLayoutRow, 0, 3, 1);
    ASSERT_EQ(stitched.code, 0);
    StitchSession& stitch = *stitched.stitch;
    MatchPointSet points;
    ASSERT_EQ(MosGetBestPoints(&stitch, 0, 0, 1, &points), 0);
    // Five points of four values each.
    int32_t five[20], count = 0;
    EXPECT_EQ(MosGetBestPointsEx(&stitch, 0, 0, 1, five, &count), 0);
    EXPECT_EQ(count, 5);
    EXPECT_EQ(MosGetBestPoints(&stitch, 2, 0, 1, &points), kStitchNoPicture)
        << "the last picture has no neighbour";
    const POINT there{100, 100};
    POINT here = there;
    // Matching works on the full pictures, which have to be made first. Without room for them it
    // fails before it looks for anything.
    PhotographedWorld::roomFor = 0; // for the full pictures
    EXPECT_EQ(MosAutoMatch(&stitch, 0, 0, 1, 1, &there, &here), kStitchNoMemory);
    PhotographedWorld::roomFor = INT_MAX;
    EXPECT_EQ(MosAutoMatch(&stitch, 0, 0, 1, 1, &there, &here), 0);
    EXPECT_EQ(MosAutoMatch(&stitch, 2, 0, 1, 1, &there, &here), kStitchNoPicture) << "nor the first one's";
    // A point that the user put beside its place goes there, from farther away the smaller the view is.
    for (const auto& [viewScale, away, isFound] : {std::tuple(0.5, 50, true),
                                                   {1.0, 50, false},
                                                   {0.1, 90, true},
                                                   {0.1, 130, false},
                                                   {-1.0, 90, true}}) {
        // The place in the neighbour stays fixed, while the one in the first picture is put aside
        // and should be corrected. The cases bound the reach: less than 50 pixels at full size,
        // and between 90 and 130 at a tenth. A scale of -1 must reach 90 as well.
        const POINT spot{points.values[2], points.values[3]};
        POINT put{points.values[0] - away, points.values[1]};
        // Finding nothing is no failure either: the call still answers 0, and only the place of
        // the point tells.
        EXPECT_EQ(MosAutoMatch(&stitch, 0, 0, 1, viewScale, &spot, &put), 0);
        EXPECT_EQ(std::abs(put.x - points.values[0]) < 3, isFound);
    }

    void* result = nullptr;
    // Takes the set by value, since the call writes into it and the sets are used again below.
    auto tune = [&](MatchPointSet set) {
        return MosFineTune(&stitch, &set, 0, 0, 1, &result, &stitched.overlaps, &stitched.overlapCount,
                           &stitched.seams, &stitched.seamCount, &stitched.crop);
    };
    MatchPointSet wrong = points;
    // One of three points is 500 pixels off, which the others contradict too strongly.
    wrong.values[0] += 500;
    EXPECT_EQ(tune(wrong), kStitchFailed);

    // The neighbour is pushed 6 pixels to the right, and the user gives up half-way: everything is as before.
    MatchPointSet pushed = points;
    // Steps from point to point over the four values of each, and so changes just the x in the
    // first picture.
    for (int i = 0; i < 12; i += 4)
        pushed.values[i] += 6;
    const RECT canvas = stitch.canvas;
    const double focal = stitch.camera.focalLength;
    const std::vector<uint8_t> before = stitched.Pixels();
    const std::vector<uint16_t> seam(stitched.seams[0], stitched.seams[0] + stitched.seams[0][0]);
    stitched.world.shown = before;
    // Late enough for the work to be under way: the twelfth report from now. Canvas, focal length,
    // points and seams must then all be the old ones.
    stitched.world.cancelAt = int(stitched.world.reports.size()) + 12;
    EXPECT_EQ(tune(pushed), kStitchCancelled);
    stitched.world.cancelAt = -1;
    EXPECT_FALSE(stitch.result) << "the host has it, and the work needs the memory";
    EXPECT_EQ(stitch.camera.focalLength, focal);
    EXPECT_TRUE(std::equal(&canvas.left, &canvas.left + 4, &stitch.canvas.left));
    MatchPointSet still;
    EXPECT_EQ(MosGetBestPoints(&stitch, 0, 0, 1, &still), 0);
    EXPECT_TRUE(std::equal(points.values, points.values + 12, still.values));
    // What is less far off passes, and the work begins.
    const auto begins = [&](const MatchPointSet& set) {
        // Cancelling at the very first report tells a set that was accepted from one that was
        // refused, without changing the stitch: a refused one answers kStitchFailed instead.
        stitched.world.cancelAt = int(stitched.world.reports.size()) + 1;
        return tune(set) == kStitchCancelled;
    };
    MatchPointSet farOff = points;
    farOff.values[0] += 340;
    EXPECT_TRUE(begins(farOff));
    // So do the wrong ones, and some more, where perspective stretches the pair's own points as much.
    stitch.grid.GetItem(0, 0)->right.points[0].x += 500;
    // Now 700 pixels off in all, more than what was refused above. It passes only because the
    // pair's own point was moved by 500, which is taken back right after.
    wrong.values[0] += 200;
    EXPECT_TRUE(begins(wrong));
    stitch.grid.GetItem(0, 0)->right.points[0].x -= 500;
    stitched.world.cancelAt = -1;
    // The seams still belong to the picture that the host shows.
    int32_t changed = 0;
    const SeamEdit home{-1, -1, -1, -1, -1, -1};
    EXPECT_EQ(MosAdjustPath(&stitch, 0, 0, 1, &home, 0, &changed, &stitched.seams[0], &result), 0);
    EXPECT_EQ(seam, std::vector<uint16_t>(stitched.seams[0], stitched.seams[0] + stitched.seams[0][0]));
    EXPECT_EQ(before, stitched.Pixels());

    uint8_t& shownAs = stitch.grid.entries[0].exposure[0][200];
    // Spoiled on purpose, like the flag after it, so that the checks below show that the tuning
    // has set both again.
    shownAs = 0;
    stitch.grid.entries[0].right.fits = false;
    EXPECT_EQ(tune(pushed), 0);
    EXPECT_GT(shownAs, 100) << "light is levelled again, too";
    EXPECT_TRUE(stitch.grid.entries[0].right.fits) << "says the user";
    EXPECT_NE(stitch.camera.focalLength, focal);
    // All three points were pushed by 6, so the row grows by about as much.
    EXPECT_NEAR(WidthOf(stitch.canvas), WidthOf(canvas) + 6, 4);
    EXPECT_EQ(stitched.seamCount, 2);

    // The first picture now has the former third one as its neighbour. The old seam is still in
    // the host's list, but it doesn't belong to this pair.
    const int32_t middle = 1;
    EXPECT_EQ(MosDeleteImages(&stitch, 1, &middle), 0);
    const SeamEdit edit{20, 20, -1, -1, -1, -1};
    EXPECT_EQ(MosAdjustPath(&stitch, 0, 0, 1, &edit, 0, &changed, &stitched.seams[0], &result),
              kStitchNoPicture)
        << "the others were never joined";
}

TEST(Refinement, ACancelledStitchLeavesTheLastOneToCorrect) {
    StitchedWorld stitched(kTiles, kLayoutTiles, 0, 2, 2, 1);
    StitchSession& stitch = *stitched.stitch;
    const int width = WidthOf(stitch.canvas);
    // Another shape than the two by two of the first stitch. Had the cancelled one left its grid
    // behind, the first picture would have no neighbour to the right.
    int32_t columns = 1, rows = 4;
    stitched.world.cancelAt = int(stitched.world.reports.size()) + 5;
    EXPECT_EQ(MosAutoStitch(&stitch, 0, &columns, &rows, nullptr, &stitched.result, nullptr, nullptr, nullptr,
                            nullptr, nullptr),
              kStitchCancelled);
    // The host's progress comes to its end even after a cancellation.
    EXPECT_EQ(stitched.world.reports.back(), 100);
    MatchPointSet points;
    EXPECT_EQ(MosGetBestPoints(&stitch, 0, 0, 1, &points), 0);
    const auto tune = [&, points] {
        MatchPointSet same = points;
        const int32_t code = MosFineTune(&stitch, &same, 0, 0, 1, &stitched.result, nullptr, nullptr,
                                         &stitched.seams, nullptr, nullptr);
        // The set comes back halved, 300 as 150 for example, whereas MosGetBestPoints goes on
        // answering in the units of the first set.
        EXPECT_EQ(same.values[0], points.values[0] / 2) << "in pixels of the alignment level";
        return code;
    };
    EXPECT_EQ(tune(), 0);
    EXPECT_NEAR(WidthOf(stitch.canvas), width, 4);
    MatchPointSet tuned;
    EXPECT_EQ(MosGetBestPoints(&stitch, 0, 0, 1, &tuned), 0);
    EXPECT_TRUE(std::ranges::equal(points.values, tuned.values)) << "they stay where the user put them";

    // The first pair is still complete, yet neither call will work on it while the grid lacks a
    // picture.
    const int32_t last = 3;
    EXPECT_EQ(MosDeleteImages(&stitch, 1, &last), 0);
    EXPECT_EQ(tune(), kStitchNoPicture) << "the grid has a hole";
    int32_t changed = 0;
    const SeamEdit edit{20, 20, -1, -1, -1, -1};
    EXPECT_EQ(MosAdjustPath(&stitch, 0, 0, 1, &edit, 0, &changed, &stitched.seams[0], &stitched.result),
              kStitchNoPicture);
}

} // namespace
