/*
 * Paints pairs of layers with known contents, joins them with a SeamBlender, and checks the
 * pixels, seams and measures that come out. Some tests go through Blend, which finds a seam and
 * leaves it in the ImageEntry; others build the SeamMeasures by hand, so that the seam lies at a
 * known column, and wrap them in a SeamTrace without words. The result is read from the second
 * layer, since blending writes into it, so a test that needs the pixels from before must copy them
 * first. The last test blends once, leads the seam elsewhere and compares blends of small parts
 * with the whole.
 */
#include "stitch/blend/seam_blend.h"

#include "stitch/blend/line_up.h"
#include "stitch/blend/seam_light.h"
#include "stitch/painted_world.h"

#include <gtest/gtest.h>

namespace {

// Fills a picture with a wall, of which each pixel may show another place to the left.
template <class Shift>
void ShowWall(const PaintedWorld& world, double gain, Layer& layer, Shift shiftAt) {
    // The layer has to begin at 0, 0: mask rows and runs count from the layer's own corner, while
    // Pixel takes canvas coordinates, and here the same x and y serve for both.
    const int width = WidthOf(layer.Place());
    for (int y = 0; y < HeightOf(layer.Place()); y++) {
        SetRun(layer.mask.Row(y), 0, width);
        for (int x = 0; x < width; x++) {
            uint8_t* pixel = layer.Pixel(x, y);
            world.LookAtWall(x - shiftAt(x, y), y, pixel);
            // The gain must not exceed 1, or the product may no longer fit into a byte. The
            // fraction is cut off: 201 * 0.7 becomes 140.
            for (int i = 0; i < kChannels; i++)
                pixel[i] = uint8_t(pixel[i] * gain);
        }
    }
}

// Looks at one row of the second picture beyond the mixed band. What changes there comes from
// bending or from light, not from mixing.
TEST(SeamBlender, OnlyPicturesThatBelongTogetherAreBentAndShareTheirLight) {
    constexpr int kSide = 400, kRow = 100, kMixed = 50; // beside the seam
    const PaintedWorld world;
    const RECT place{0, 0, kSide, kSide};
    // Each case has one thing to even out: lines that are 8 pixels off in the same light, or the
    // same lines at 0.7 of the light.
    const struct {
        const char* name;
        int shift;
        double gain;
    } cases[] = {{"lines", 8, 1}, {"light", 0, 0.7}};
    // A pair that fits is adjusted even without points. One that doesn't fit is adjusted if it has
    // 15 points, and left as it was if it has none.
    for (const auto& c : cases)
        for (const auto& [fits, points] : {std::pair(true, 0), std::pair(false, 0), std::pair(false, 15)}) {
            SCOPED_TRACE(c.name);
            SCOPED_TRACE(points);
            StitchSession session;
            session.files.MakeFolder();
            session.finestLevel = 2;
            // 400 shifted by 2 gives 1600, so at level 2 the largest picture is as large as these
            // layers.
            session.largestWidth = session.largestHeight = kSide << session.finestLevel;
            Layer a(place, 0), b(place, 0);
            ShowWall(world, 1, a, [](int, int) { return 0; });
            ShowWall(world, c.gain, b, [&](int, int) { return c.shift; });
            // Blend writes into b, so the row is copied before. Column 400 is one past its last
            // pixel and serves as the end.
            const std::vector<uint8_t> before(b.Pixel(0, kRow), b.Pixel(kSide, kRow));
            ImageEntry entry;
            entry.right.fits = fits;
            entry.right.points.resize(points);
            SeamBlender(session, a, b).Blend(place, entry, true, {});
            // The first column behind the band: with the seam at column 200 this is 251.
            const int beside = SeamLine(entry.composed.seam.found.words.data()).Column(kRow) + kMixed + 1;
            // Leaves at least 51 columns to compare, as beside is 349 at most. Without this the
            // comparison below could run over an empty range and find it equal.
            ASSERT_LT(beside, kSide - kMixed);
            EXPECT_EQ(std::equal(b.Pixel(beside, kRow), b.Pixel(kSide, kRow), &before[3 * beside]),
                      !fits && !points);
        }
}

// In one channel the first picture is 100 throughout, and the second one is 140, 150 or 250. From
// a mixed value follows how much of the second picture is in it, and from that how far the band
// reaches on each side of the seam.
TEST(SeamBlender, PicturesGoOverAsFarAsTheyAreAlike) {
    constexpr int kWidth = 100, kRows = 64, kRow = 32, kSeam = 50;
    constexpr int kNear = 7, kBeyond = 14; // the band ends between
    const struct {
        const char* name;
        int level, thing; // in one channel of the second picture, which shows something else in some columns
        SeamRows things;
        bool left, right; // whether much of the other picture is left beside the seam
        int finestLevel = 4;
        SeamRows shared = {0, kWidth};         // the second one begins there, and the first one ends
        uint8_t firstElse = 0, secondElse = 0; // in the other channels
    } cases[] = {{"alike", 140, 0, {}, true, true},
                 {"alike in a larger picture", 140, 0, {}, true, true, 2},
                 {"not alike", 150, 0, {}, false, false},
                 {"something else beside the seam", 140, 250, {kSeam + 4, kWidth}, true, false},
                 {"on its other side", 140, 250, {0, kSeam - 3}, false, true},
                 {"something else right at it", 140, 250, {kSeam, kSeam + 1}, false, false},
                 {"little is shared", 140, 0, {}, false, false, 4, {kSeam - 3, kSeam + 4}},
                 {"a cloud and burnt-out sky", 250, 0, {}, true, true, 4, {0, kWidth}, 200, 255},
                 {"a branch and burnt-out sky", 250, 0, {}, false, false, 4, {0, kWidth}, 100, 255},
                 {"a cloud and blue sky", 250, 0, {}, false, false, 4, {0, kWidth}, 200, 210}};
    for (const auto& c : cases)
        for (const bool sideBySide : {true, false}) {
            SCOPED_TRACE(c.name);
            // The cases take turns with the channels, so that a difference has to be noticed in
            // whichever one it lies. The index comes from the address, so c must stay a reference
            // into the array.
            const int channel = int(&c - cases) % kChannels;
            StitchSession session;
            session.finestLevel = c.finestLevel;
            SeamMeasures measures;
            // With the pictures side by side the overlap is 100 wide and 64 high; otherwise it is
            // 64 wide and 100 high. Rows and columns of the seam swap with it, and course.At turns
            // them into a place on the canvas.
            measures.course = {
                {sideBySide ? RECT{0, 0, kWidth, kRows} : RECT{0, 0, kRows, kWidth}, sideBySide},
                std::vector<int>(kRows, kSeam)};
            // Needs an entry for each row of the seam before MeasureAlong is asked for these rows.
            measures.alike.resize(kRows);
            const SeamCourse course = measures.course;
            const auto look = [&](const Layer& layer, int row, int column) -> uint8_t& {
                const POINT at = course.At(row, column);
                return layer.Pixel(at.x, at.y)[channel];
            };
            const auto shown = [&](int column) {
                return column >= c.things.first && column < c.things.last ? c.thing : c.level;
            };
            Layer a(course.overlap, 0), b(course.overlap, 0);
            for (Layer* layer : {&a, &b}) {
                const bool isFirst = layer == &a;
                const SeamRows columns{isFirst ? 0 : c.shared.first, isFirst ? c.shared.last : kWidth};
                for (int row = 0; row < kRows; row++)
                    for (int column = columns.first; column < columns.last; column++) {
                        const POINT at = course.At(row, column);
                        // One pixel at a time, because a row of the seam runs down the canvas when
                        // the pictures lie above each other.
                        SetRun(layer->mask.Row(at.y), at.x, at.x + 1);
                        // Fills all channels first; the one that is tested is then set on its own.
                        // The other way round its value would be lost.
                        std::fill_n(layer->Pixel(at.x, at.y), kChannels,
                                    isFirst ? c.firstElse : c.secondElse);
                        look(*layer, row, column) = uint8_t(isFirst ? 100 : shown(column));
                    }
            }
            SeamBlender blender(session, a, b);
            blender.MeasureAlong(course.overlap, {0, kRows}, measures);
            // The trace has no words here: the blend goes by the measures alone, which
            // MeasureAlong has filled in just before.
            blender.BlendAlong(course.overlap, {{}, std::make_shared<SeamMeasures>(measures)}, {});
            // 112 where the second picture had 140 gives 12 / 40 = 0.3. The second picture is
            // nowhere 100 in this channel, so this never divides by zero.
            const auto shareOfSecond = [&](int column) {
                return double(look(b, kRow, column) - 100) / (shown(column) - 100);
            };
            // From left to right the second picture may only gain. This can't be asked where it
            // shows something else in some columns, as its own values jump there between 140 and
            // 250.
            for (int column = 1; column < kWidth && c.things.IsEmpty(); column++)
                EXPECT_GE(look(b, kRow, column), look(b, kRow, column - 1)) << column;
            EXPECT_TRUE(!c.things.IsEmpty() || std::abs(shareOfSecond(kSeam) - 0.5) < 0.1);
            // At level 4 the band has ended 14 columns from the seam: column 36 is purely the
            // first picture and column 64 purely the second. At level 2 it is wider and both
            // columns are still mixed.
            EXPECT_EQ(shareOfSecond(kSeam - kBeyond) == 0, c.finestLevel == 4);
            // Where the band is wide, column 43 is at about 112 for a second picture of 140, and
            // column 57 at about 128. Where it is cut short on a side, that side has almost
            // nothing of the other picture.
            EXPECT_NEAR(shareOfSecond(kSeam - kNear), c.left ? 0.3 : 0, 0.15);
            EXPECT_NEAR(shareOfSecond(kSeam + kNear), c.right ? 0.7 : 1, 0.15);
            EXPECT_EQ(shareOfSecond(kSeam + kBeyond) == 1, c.finestLevel == 4);
        }
}

TEST(SeamBlender, GoesOnWhereTheSeamHasNoColumn) {
    constexpr int kSide = 201, kHalf = 100, kBegins = 10, kMiddle = 50; // the pictures are the same there
    const RECT place{30, 20, 30 + kSide, 20 + kSide}; // where the second picture lies; the first is larger
    // Both pictures are 100 in columns 41 to 59, which draws the seam there. Elsewhere they are
    // chequered with light and dark swapped, 60 against 160 or 140 against 40, so they differ by
    // 100 in each channel.
    const auto shown = [](int x, int y, bool isSecond) {
        const bool isDark = (x / 8 + y / 8) % 2 == 0;
        return std::abs(x - kMiddle) < 10 ? 100 : isSecond ? (isDark ? 60 : 140) : (isDark ? 160 : 40);
    };
    StitchSession session;
    session.files.MakeFolder();
    session.finestLevel = 4;
    Layer a({10, 5, place.right, place.bottom}, 0), b(place, 0);
    for (Layer* layer : {&a, &b})
        for (int y = 0; y < kSide; y++) {
            // First they share little, and in the middle no way leads from one half to the other.
            const bool toRight = std::abs(y - kHalf) < 10;
            // Masks count from the layer's own corner and pixels from the canvas. The first layer
            // begins 20 columns and 15 rows before the second, so its runs are moved by that much;
            // for the second both are 0.
            const int left = place.left - layer->Place().left, top = place.top - layer->Place().top;
            // Rows 91 to 109 hold columns 101 to 200, and the others end at column 99 or before.
            // Neighbouring rows thus share no column where these meet, and no seam can pass.
            SetRun(layer->mask.Row(top + y), left + (toRight ? kHalf + 1 : 0),
                   left + (toRight       ? kSide
                           : y < kBegins ? 90
                                         : kHalf));
            for (int x = 0; x < kSide; x++)
                std::fill_n(layer->Pixel(place.left + x, place.top + y), kChannels,
                            uint8_t(shown(x, y, layer == &b)));
        }
    ImageEntry entry;
    entry.right.fits = false; // nothing is moved
    SeamBlender(session, a, b).Blend(place, entry, true, {});
    const SeamLine seam(entry.composed.seam.found.words.data());
    EXPECT_EQ(seam.FirstRow(), kBegins);
    EXPECT_EQ(seam.Column(kHalf), SeamLine::kNoColumn);
    SeamMap differences;
    differences.cells =
        session.files.LoadWords(entry.composed.seam.map, differences.width, differences.height);
    // Here a cell of the map is a pixel of the overlap. At column 50 both pictures are 100; at
    // column 85 the differences of the three channels add up to 300.
    EXPECT_EQ(differences.Row(kHalf / 2)[kMiddle], 0);
    EXPECT_EQ(differences.Row(kHalf / 2)[85], 3 * 100);
    // The columns lie well away from the seam, so each must show one picture purely, give or take
    // 1. This holds too for rows 0 to 9, above the seam's first row, and for rows 91 to 109, where
    // it has no column.
    for (int y = 0; y < kSide; y++)
        for (const int x : {10, 85, 150})
            ASSERT_TRUE(!b.mask.Get(x, y) ||
                        std::abs(*b.Pixel(place.left + x, place.top + y) - shown(x, y, x > kMiddle)) <= 1)
                << x << " " << y;
}

TEST(SeamBlender, PicturesThatShareTooLittleHaveNoSeam) {
    // One column too few, one row too few, and then 8 by 32, which is just enough for a seam.
    for (const auto& [width, height] : {std::pair(7, 64), std::pair(64, 31), std::pair(8, 32)}) {
        const RECT place{0, 0, width, height};
        StitchSession session;
        session.files.MakeFolder();
        session.finestLevel = 4;
        Layer a(place, 0), b(place, 0);
        for (Layer* layer : {&a, &b})
            for (int y = 0; y < height; y++)
                SetRun(layer->mask.Row(y), 0, width);
        ImageEntry entry;
        SeamBlender(session, a, b).Blend(place, entry, true, {});
        const SeamTrace& seam = entry.composed.seam.found;
        EXPECT_EQ(seam.words.empty(), width == 7 || height == 31) << width;
        // Other seams of a grid move all the same.
        SeamBlender(session, a, b).BlendAlong(place, seam, {});
        // Without a seam nothing spreads and nothing is hidden, so both give back the region they
        // got.
        EXPECT_TRUE(!seam.words.empty() || AreEqual(SpreadByBlend(session, place, seam), place));
        EXPECT_TRUE(!seam.words.empty() || AreEqual(PartThatShows(session, place, seam, true), place));
    }
}

TEST(SeamBlender, RowsOfAGridBelongTogetherEvenIfOneOfTheirPairsDoesNot) {
    constexpr int kSide = 200;
    const RECT place{0, 0, kSide, kSide};
    for (const int mode : {kLayoutTiles, kLayoutColumn}) {
        StitchSession session;
        session.files.MakeFolder();
        session.finestLevel = 4;
        session.grid.mode = mode;
        Layer a(place, 0), b(place, 0);
        for (Layer* layer : {&a, &b})
            for (int y = 0; y < kSide; y++)
                SetRun(layer->mask.Row(y), 0, kSide);
        ImageEntry entry;
        entry.Link(false).fits = false;
        SeamBlender(session, a, b).Blend(place, entry, false, {});
        // Rows of a grid of tiles keep their seam apart from the one between two pictures. Light
        // is measured for them although the link doesn't fit; in a column of pictures the same
        // link leaves it empty.
        const KeptSeam& seam = mode == kLayoutTiles ? entry.composed.stripSeam : entry.composed.seam;
        ASSERT_TRUE(seam.found.measures);
        EXPECT_EQ(seam.found.measures->light.empty(), mode == kLayoutColumn);
    }
}

TEST(SeamBlender, APictureIsHiddenBeyondTheSeamWhereTheOtherOneIs) {
    constexpr int kSide = 400;
    const RECT place{0, 0, kSide, kSide};
    StitchSession session;
    session.finestLevel = 4;
    session.largestWidth = session.largestHeight = kSide;
    SeamMeasures measures;
    measures.course = {{place, true}, std::vector<int>(kSide, kSide / 2)};
    measures.shared.assign(kSide, {0, kSide, true});
    // Copies the measures at each call, so that the change to a row further down takes effect.
    const auto shown = [&](const RECT& part, bool ofFirst) {
        return PartThatShows(session, part, {{}, std::make_shared<SeamMeasures>(measures)}, ofFirst);
    };
    EXPECT_LT(shown(place, true).right, kSide);
    EXPECT_GT(shown(place, false).left, 0);
    // Each of these parts reaches one pixel out of the overlap, or is empty. What lies outside
    // isn't covered by the other picture, so the part has to come back whole.
    const struct {
        const char* why;
        RECT part;
        bool ofFirst;
    } whole[] = {{"the first picture may go on behind the second", {0, 0, kSide + 1, kSide}, true},
                 {"the second one behind the first", {-1, 0, kSide, kSide}, false},
                 {"above the seam", {0, -1, kSide, kSide}, true},
                 {"below it", {0, 0, kSide, kSide + 1}, true},
                 {"nothing", {}, true}};
    for (const auto& [why, part, ofFirst] : whole)
        EXPECT_TRUE(AreEqual(shown(part, ofFirst), part)) << why;
    EXPECT_TRUE(AreEqual(PartThatShows(session, place, {}, true), place)) << "there is no seam";
    // One row of 400 is enough to have both pictures kept whole.
    measures.shared[50].takeTurns = false; // a corner that only one of them reaches
    EXPECT_TRUE(AreEqual(shown(place, true), place));
    EXPECT_TRUE(AreEqual(shown(place, false), place));
}

// Two pictures that meet along a seam of which a piece was led elsewhere.
TEST(SeamBlender, APartIsBlendedLikeTheWholeAndNothingChangesBesideAMovedSeam) {
    constexpr int kRows = 400;
    const PaintedWorld world;
    const struct {
        const char* name;
        int width, shift;
        double gain;
        int by;     // the piece is moved
        int things; // the second picture shows something else from this row on
        bool fits = true;
        int cell = 1;
    } cases[] = {{"lines", 400, 8, 1, 60, 210},
                 {"lines far beside each other", 400, 60, 1, 60, kRows, true, 2},
                 {"light", 640, 0, 0.7, -90, kRows},
                 {"pictures that don't belong together", 400, 8, 0.7, 60, 210, false}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const RECT place{0, 0, c.width, kRows};
        StitchSession session;
        session.files.MakeFolder();
        session.finestLevel = 4;
        // At level 4 this leaves 800 pixels, or 1600 for the case with cells of 2. The cell given
        // in the case has to agree with this size, as the lines are compared again with it below.
        session.largestWidth = session.largestHeight = 800 * c.cell << session.finestLevel;
        Layer a(place, 0), b(place, 0);
        ShowWall(world, 1, a, [](int, int) { return 0; });
        const auto shiftAt = [&](int x, int y) {
            // What lies to the right is farther away.
            return y >= c.things ? 150 : x > c.width / 2 + 30 ? c.shift / 4 : c.shift;
        };
        ShowWall(world, c.gain, b, shiftAt);
        // Blending changes its layers, so each blend gets pieces of its own and a and b stay as
        // painted. An empty part, of a picture that doesn't show, gives an empty layer.
        const auto cut = [](const Layer& layer, const RECT& part) {
            if (IsEmpty(part))
                return Layer();
            Layer piece(part, 0);
            Paste(layer, part, piece);
            return piece;
        };
        // Blends with no more of each picture than it is given. The second is pasted last, because
        // it holds the mixed band and the first picture's side.
        const auto join = [&](const RECT& part, const SeamTrace& seam, const RECT& ofA, const RECT& ofB) {
            Layer first = cut(a, ofA), second = cut(b, ofB), joined(part, 0);
            SeamBlender(session, first, second).BlendAlong(part, seam, {});
            Paste(first, part, joined);
            Paste(second, part, joined);
            return joined;
        };

        ImageEntry entry;
        entry.right.fits = c.fits;
        Layer firstOnce = cut(a, place), secondOnce = cut(b, place);
        SeamBlender(session, firstOnce, secondOnce).Blend(place, entry, true, {});
        const auto lead = [&](const SeamTrace& seam, const SeamRows& rows, int column) {
            SeamTrace led{seam.words, {}}; // the last row comes first
            // words[1] is the last row, and its column stands at index 2. With 399 there, row 180
            // is at 2 + 399 - 180 = 221. A row beyond the last one would write over the words in
            // front.
            for (int row = rows.first; row < rows.last; row++)
                led.words[2 + led.words[1] - row] = uint16_t(column);
            MeasureAgain(session, seam, led,
                         [&](const RECT& part) { return std::pair(cut(a, part), cut(b, part)); });
            return led;
        };
        ASSERT_TRUE(entry.composed.seam.found.measures);
        // The seam is first led straight down the middle, and then 40 of its rows are moved aside,
        // by 60 columns to the right or 90 to the left. The second step starts from measures that
        // were themselves made again.
        const SeamTrace before = lead(entry.composed.seam.found, {0, kRows}, c.width / 2);
        const SeamTrace now = lead(before, {180, 220}, c.width / 2 + c.by);

        const SeamTrace& found = entry.composed.seam.found;
        // Measures that were only renewed where the seam moved must equal those made afresh over
        // all rows, or a part would be blended differently after a move than from scratch.
        for (const SeamTrace* seam : {&found, &before, &now}) {
            SeamMeasures fresh = *seam->measures;
            if (c.fits) {
                fresh.light = CompareLight(fresh.course, fresh.shared, a, b, {0, kRows}, fresh.blocks);
                fresh.shifts = CompareLines(fresh.course, c.cell, fresh.cells);
            }
            EXPECT_EQ(seam->measures->light, fresh.light);
            EXPECT_EQ(seam->measures->shifts, fresh.shifts);
            fresh.alike.assign(kRows, {});
            Layer first = cut(a, place), second = cut(b, place);
            SeamBlender(session, first, second).MeasureAlong(place, {0, kRows}, fresh);
            int differing = 0;
            for (int row = 0; row < kRows; row++)
                differing += seam->measures->alike[row].left != fresh.alike[row].left ||
                             seam->measures->alike[row].right != fresh.alike[row].right;
            EXPECT_EQ(differing, 0);
        }
        Layer once(place, 0);
        Paste(firstOnce, place, once);
        Paste(secondOnce, place, once);
        // The trace that Blend left must be enough to repeat its result to the byte, from the
        // untouched pictures.
        const Layer again = join(place, found, place, place);
        EXPECT_EQ(std::memcmp(once.image.Pixels(), again.image.Pixels(), once.image.PixelBytes()), 0);

        const Layer was = join(place, before, place, place), is = join(place, now, place, place);
        // Asks in both directions, since a seam may also be led back: the parts named must cover
        // each pixel that differs.
        for (const auto& [from, to] : {std::pair(&before, &now), std::pair(&now, &before)}) {
            std::vector<bool> mayChange(size_t(c.width) * kRows);
            for (const RECT& part : PartsToBlend(session, *from, *to))
                for (int y = part.top; y < part.bottom; y++)
                    std::fill_n(mayChange.begin() + y * c.width + part.left, WidthOf(part), true);
            int changed = 0, beside = 0;
            for (int y = 0; y < kRows; y++)
                for (int x = 0; x < c.width; x++)
                    if (!std::equal(was.Pixel(x, y), was.Pixel(x, y) + kChannels, is.Pixel(x, y)))
                        (mayChange[y * c.width + x] ? changed : beside)++;
            // Makes sure that the move shows at all. 40 rows by 60 columns are 2400 pixels that
            // change sides.
            EXPECT_GT(changed, 1000);
            EXPECT_EQ(beside, 0);
        }

        constexpr int kPart = 40, kRounding = 1;
        int differing = 0;
        // Tiles of 40 by 40 over rows 120 to 279, which take in the moved rows 180 to 219 and 60
        // more on either side. The widths, 400 and 640, are multiples of 40, so no tile sticks
        // out.
        for (int top = 120; top < 280; top += kPart)
            for (int left = 0; left < c.width; left += kPart) {
                const RECT part{left, top, left + kPart, top + kPart};
                // First the region that the tile hangs on, then what shows of each picture in it.
                // If either were too small, the tile would differ from the same place in the whole
                // blend by more than rounding.
                const RECT needed = SpreadByBlend(session, part, now);
                const Layer joined = join(part, now, PartThatShows(session, needed, now, true),
                                          PartThatShows(session, needed, now, false));
                for (int y = top; y < part.bottom; y++)
                    for (int i = 0; i < kChannels * kPart; i++)
                        differing += std::abs(joined.Pixel(left, y)[i] - is.Pixel(left, y)[i]) > kRounding;
            }
        EXPECT_EQ(differing, 0);
    }
}

} // namespace
