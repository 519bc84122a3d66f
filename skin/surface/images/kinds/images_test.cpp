// The images: where their runs end, and what their pixels are.
#include "skin/surface/images/kinds/scaled_image.h"
#include "skin/surface/images/test_images.h"

namespace {

using testing::ElementsAre;

// What an image answers for one point: the kind of the run, how many columns it goes on to the
// right and how many rows down. The defaulted comparison lets a single EXPECT_EQ check all three.
struct Runs {
    RunKind kind;
    int length, rows;
    bool operator==(const Runs&) const = default;
};

std::ostream& operator<<(std::ostream& out, const Runs& runs) {
    return out << static_cast<int>(runs.kind) << ", " << runs.length << ", " << runs.rows;
}

// The run is asked for before the rows, because an image may rewrite the point when it answers for
// the rows, as those that wrap around do. The point comes in by value, so the caller's own stays
// as it was.
Runs RunsAt(ZelObject image, POINT point, int width = 1) {
    int32_t length = 0;
    const RunKind kind = Send(image, kImageVisibleRun, &point, &length);
    RunInfo info = {};
    SpanExtra extra = {};
    RunQuery query = {&point, width, &info, &extra};
    Send(image, kImageVisibleRows, 0, &query);
    return {kind, length, info.rows};
}

class SkinImages : public ImagesTest {};

// Inside, a run ends at the edge of the picture: from (3, 4) in 20 by 10 pixels, 17 columns and 6
// rows are left. Before the picture it ends where the picture begins, and behind it there is no
// end. The memory image answers its full 30 by 40 from the same point, since its pixels wrap
// around.
TEST_F(SkinImages, AnswerTheRunFromAPoint) {
    ObjectRef pixels = NewPixelImage({20, 10}, false);
    Send(pixels, kImageSetFill, 255);
    ObjectRef solid = ObjectRef::New(kClassSolidImage);
    ObjectRef pattern = ObjectRef::New(kClassPatternImage);
    const SIZE rectangle = {10, 4};
    Send(pattern, kImageFit, 0, &rectangle);
    ObjectRef memory = ObjectRef::New(kClassMemoryImage);
    const SIZE size = {30, 40};
    Send(memory, kImageSetSize, 0, &size);
    const int endless = kEndlessRun;
    const struct {
        ZelObject image;
        POINT point;
        Runs runs;
    } cases[] = {
        {pixels, {3, 4}, {RunKind::kPixels, 17, 6}},
        {pixels, {-3, -4}, {RunKind::kOpaque, 3, 4}},
        {pixels, {20, 10}, {RunKind::kOpaque, endless, endless}},
        {solid, {5, 5}, {RunKind::kTransparent, endless, endless}},
        {pattern, {3, 1}, {RunKind::kOpaque, 7, 3}},
        {pattern, {-2, 1}, {RunKind::kTransparent, 2, endless}},
        {pattern, {10, 1}, {RunKind::kTransparent, endless, endless}},
        {pattern, {3, 4}, {RunKind::kTransparent, endless, endless}},
        {memory, {3, 4}, {RunKind::kPixels, 30, 40}},
    };
    for (const auto& each : cases)
        EXPECT_EQ(RunsAt(each.image, each.point), each.runs);
}

// The cut at 10 to 20 overrides the 30 by 30 pixels. Left of it the run lasts until column 10,
// above it the rows last until row 10, and from (12, 13) inside it 20 - 12 = 8 columns and 20 - 13
// = 7 rows remain.
TEST_F(SkinImages, ShowNothingOutsideTheVisibleRectangle) {
    ObjectRef image = NewPixelImage({30, 30}, false);
    const RECT visible = {10, 10, 20, 20};
    Send(image, kImageSetVisible, 0, &visible);
    const int endless = kEndlessCutRun;
    EXPECT_EQ(RunsAt(image, {0, 15}), (Runs{RunKind::kTransparent, 10, endless}));
    EXPECT_EQ(RunsAt(image, {25, 15}), (Runs{RunKind::kTransparent, endless, endless}));
    EXPECT_EQ(RunsAt(image, {12, 0}, 5), (Runs{RunKind::kTransparent, endless, 10}));
    EXPECT_EQ(RunsAt(image, {12, 13}, 5), (Runs{RunKind::kPixels, 8, 7}));
}

TEST_F(SkinImages, CopiesShareTheirPixelsUntilOneIsDrawnInto) {
    ObjectRef first = ImageOf({"abc", "def"});
    ObjectRef second = ObjectRef::Take(Zel0CopyObject(first));
    {
        // Equal pointers prove that the memory is shared, not just equal in content. Both read
        // locks end with this block, before the second image is locked for writing.
        ImageLock a(first, kReadPixels);
        ImageLock b(second, kReadPixels);
        EXPECT_EQ(a->pixels, b->pixels);
    }
    // The lock is a temporary that lasts until the end of this statement, so the pixels are
    // unlocked again before they are drawn below.
    ImageLock(second, kWritePixels)->pixels[0] = 'X';
    EXPECT_THAT(Drawn(first, {3, 2}), ElementsAre("abc", "def"));
    EXPECT_THAT(Drawn(second, {3, 2}), ElementsAre("Xbc", "def"));
    // The memory stays as large as it was at first.
    const SIZE larger = {300, 200};
    Send(first, kImageSetSize, 0, &larger);
    EXPECT_TRUE(ImageLock(first, kWritePixels));
    EXPECT_FALSE(Send(ObjectRef::New(kClassPixelBuffer), kPixelsLock, 5, kReadPixels));
}

// The pattern is 3 by 2 pixels with three bytes each, so 9 bytes make a row: "abc" above "def".
// Placed at (1, 1), its pixel for the corner (0, 0) is (-1, -1), which wraps around to (2, 1).
// That is why the first row begins with f and the second with c.
TEST_F(SkinImages, PatternsRepeat) {
    ObjectRef pattern = ObjectRef::New(kClassPatternImage);
    const SIZE size = {3, 2};
    Send(pattern, kImageSetSize, 0, &size);
    Send(pattern, kImageSetColor, 1);
    POINT start = {};
    PixelSpan span;
    SpanExtra extra = {};
    PixelAccess access = {&span, &start, &extra, kReadPixels};
    EXPECT_FALSE(Send(pattern, kImageLock, 0, &access)); // nothing there yet
    const char pixels[] = "a  b  c  d  e  f  ";
    ASSERT_TRUE(Send(pattern, kImageSetContent, 9, pixels));

    std::vector<uint8_t> drawn(3 * 8 * 5);
    const LayerEntry layer = {pattern, 1, 1, kReadPixels};
    CompositeLayers(
        {&layer, 1}, {0, 0, 8, 5},
        [](const LayerSpan* spans, const POINT* origin, const SIZE* piece, void* user) {
            // The area may arrive in several pieces, so each is copied to its own origin in the 24
            // bytes wide rows of the target. SpanRows supplies whole rows, also where the span
            // itself is shorter and repeats.
            SpanRows rows(*spans, 3, piece->cx);
            for (int y = 0; y < piece->cy; y++)
                std::copy_n(rows.Row(y), 3 * piece->cx,
                            static_cast<uint8_t*>(user) + 24 * (origin->y + y) + 3 * origin->x);
        },
        drawn.data());
    std::vector<std::string> rows(5);
    // Only the first byte of a pixel carries a letter; the 40 pixels are split into rows of 8.
    for (int i = 0; i < 40; i++)
        rows[i / 8] += static_cast<char>(drawn[3 * i]);
    EXPECT_THAT(rows, ElementsAre("fdefdefd", "cabcabca", "fdefdefd", "cabcabca", "fdefdefd"));
}

TEST_F(SkinImages, ScaledOnesTakeTheSizeAskedFor) {
    ObjectRef image = ObjectRef::New(kClassScaledImage);
    SIZE size = {2, 2};
    Send(image, kImageSetSize, 0, &size);
    Send(image, kImageSetColor, 1);
    const uint8_t pixels[] = {0, 0, 0, 255, 255, 255, 0, 0, 0, 0, 0, 0, 255, 255, 255, 0};
    ASSERT_TRUE(Send(image, kImageSetContent, 0, pixels));
    size = {4, 4};
    // A fit answers whether it changed something: true for a new size, false when the same size is
    // asked for again.
    EXPECT_TRUE(Send(image, kImageFit, 0, &size));
    EXPECT_FALSE(Send(image, kImageFit, 0, &size));
    ASSERT_TRUE(Send(image, kImageSetContent, 0, pixels));
    EXPECT_TRUE(Send(image, kImageFit, 0, &size)); // the new pixels need it again
    ImageLock lock(image, kReadPixels);
    // The lock shows the fitted size, not the 2 by 2 that was set.
    ASSERT_EQ(lock->size.cx, 4);
    std::vector<int> row;
    for (int x = 0; x < 4; x++)
        row.push_back(lock->pixels[3 * x]);
    // A quarter and three quarters of the way, in steps of 1/255, and the last column as it is.
    EXPECT_THAT(row, ElementsAre(0, 63, 190, 255));
}

// ---- Nine pieces

class NineGrid : public ImagesTest {
protected:
    // Builds a grid from nine pieces, row by row from the top left; an empty piece is passed as a
    // null handle. The size has to be set before the build, which works out the margins from it.
    // The handles don't own anything: the vector keeps the pieces alive until the grid has taken
    // its copies.
    static ObjectRef Grid(const std::vector<std::vector<std::string>>& pieces, SIZE size, RECT centre) {
        ObjectRef grid = ObjectRef::New(kClassNineGridImage);
        std::vector<ObjectRef> images;
        ZelObject handles[9];
        for (const auto& piece : pieces)
            images.push_back(piece.empty() ? ObjectRef() : ImageOf(piece));
        std::copy(images.begin(), images.end(), handles);
        Send(grid, kImageSetSize, 0, &size);
        Send(grid, kImageBuildNineGrid, &centre, handles);
        return grid;
    }
    // The fit has to come first, as it lays out the cells that are drawn afterwards.
    static std::vector<std::string> At(ZelObject grid, SIZE size) {
        Send(grid, kImageFit, 0, &size);
        return Drawn(grid, size);
    }
};

TEST_F(NineGrid, StretchesAroundItsMiddlePieces) {
    ObjectRef grid = Grid({{"AB", "CD"},
                           {"12", "34"},
                           {"E", "F"},
                           {"ab", "cd"},
                           {"mn", "op"},
                           {"e", "f"},
                           {"GH"},
                           {"56"},
                           {"I"}},
                          {5, 5}, {2, 2, 4, 4});
    EXPECT_THAT(At(grid, {5, 5}), ElementsAre("AB12E", "CD34F", "abmne", "cdopf", "GH56I"));
    // The margins are 2 on the left and top and 1 on the right and bottom. A width of 9 leaves 6
    // for a centre of 2, so 2 columns are added on both sides. A height of 8 leaves 5, which adds
    // 1 row above and 2 below.
    EXPECT_THAT(At(grid, {9, 8}),
                ElementsAre("AB111222E", "CD333444F", // one more on the right when it is odd
                            "abmmmnnne", "abmmmnnne", "cdooopppf", "cdooopppf", "cdooopppf", "GH555666I"));
    // Too small for the middle pieces, then for the corners.
    EXPECT_THAT(At(grid, {3, 3}), ElementsAre("ABE", "CDF", "GHI"));
    EXPECT_THAT(At(grid, {2, 2}), ElementsAre("AE", "GI"));
    // Large ones are drawn cell by cell.
    const std::vector<std::string> large = At(grid, {405, 105});
    // Of 405 columns the margins take 3, which leaves 402: the centre's 2 and 200 more on each
    // side, so both of its letters appear 201 times.
    const auto row = [](const std::string& left, char first, char second, char right) {
        return left + std::string(201, first) + std::string(201, second) + right;
    };
    EXPECT_EQ(large[0], row("AB", '1', '2', 'E'));
    EXPECT_EQ(large[1], row("CD", '3', '4', 'F'));
    EXPECT_EQ(large[2], row("ab", 'm', 'n', 'e'));
    // Of 105 rows 102 are inner ones, 51 for each row of the centre: 2 to 52 show its upper row,
    // 53 to 103 its lower one, and 104 is the bottom margin.
    EXPECT_EQ(large[52], large[2]);
    EXPECT_EQ(large[53], row("cd", 'o', 'p', 'f'));
    EXPECT_EQ(large[104], row("GH", '5', '6', 'I'));
    // From anywhere within.
    EXPECT_THAT((At(grid, {9, 8}), Drawn(grid, {4, 2}, {4, 1})), ElementsAre("3444", "mnnn"));
}

TEST_F(NineGrid, PiecesMayBeMissingOrSmallerThanTheirPlace) {
    // Bytes that are zero, where no piece has pixels, become dots so that the gaps can be read in
    // the expected rows.
    const auto shown = [](const std::vector<std::vector<std::string>>& pieces, SIZE size) {
        std::vector<std::string> rows = At(Grid(pieces, {5, 5}, {2, 2, 4, 4}), size);
        for (std::string& row : rows)
            std::ranges::replace(row, '\0', '.');
        return rows;
    };
    // A missing piece shows the next one that is there, and the last one nothing.
    const std::vector<std::string> none;
    // In the top row the piece after "AB" is missing and "E" stands in from column 2. It is one
    // column wide, so column 3 stays empty, and column 4 shows "E" in its own place.
    EXPECT_THAT(shown({{"AB", "CD"}, none, {"E", "F"}, none, none, none, {"GH"}, none, none}, {5, 5}),
                ElementsAre("ABE.E", "CDF.F", "GHGHG", ".....", "GH..."));
    EXPECT_THAT(shown({{"A"}, {"1"}, {"E"}, {"a"}, {"m"}, {"e"}, {"G"}, {"5"}, {"I"}}, {5, 5}),
                ElementsAre("A.1.E", ".....", "a.m.e", ".....", "G.5.I"));
    // Cell by cell too, also where a wide piece is missing and a narrow one stands in for it.
    const std::vector<std::vector<std::string>> narrow = {{"A"}, {"1"}, {"E"}, none, {"m"},
                                                          {"e"}, {"G"}, {"5"}, none};
    const std::vector<std::string> large = shown(narrow, {405, 105});
    EXPECT_EQ(large[0].substr(0, 3) + large[0].back(), "A.1E");
    EXPECT_EQ(large[104].back(), '.');
}

TEST_F(NineGrid, CornersShareWhatRoomThereIs) {
    const std::string ten(10, 'a'), thirty(30, 'b');
    const std::vector<std::string> none;
    // This centre has no height and counts as empty, so the margins are the widths of the corners,
    // 10 and 30. In 30 columns they overlap by 10, which the wider one gives up.
    ObjectRef grid =
        Grid({{ten}, none, {thirty}, none, none, none, {ten}, none, {thirty}}, {50, 2}, {10, 1, 20, 1});
    EXPECT_THAT(At(grid, {30, 2})[0], ten + thirty.substr(10));
    // Widths of 20 and 18 overlap by 7 in 31 columns, more than the 2 they differ by, so they
    // share the room and the left one gets the odd column: 16 and 15.
    grid = Grid(
        {{ten + ten}, none, {thirty.substr(12)}, none, none, none, {ten + ten}, none, {thirty.substr(12)}},
        {50, 2}, {});
    EXPECT_THAT(At(grid, {31, 2})[0], std::string(16, 'a') + std::string(15, 'b'));
}

TEST_F(NineGrid, AreNotDrawnInto) {
    ObjectRef grid =
        Grid({{"A"}, {"1"}, {"B"}, {"2"}, {"m"}, {"3"}, {"C"}, {"4"}, {"D"}}, {3, 3}, {1, 1, 2, 2});
    EXPECT_FALSE(ImageLock(grid, kWritePixels));
    ObjectRef copy = ObjectRef::Take(Zel0CopyObject(grid));
    // The copy has to draw from its own references to the pieces once the first grid is gone.
    grid.Reset();
    EXPECT_THAT(At(copy, {5, 3}), ElementsAre("A111B", "2mmm3", "C444D"));
}

} // namespace
