// The page of test drawings, and what it must look like in every format.
#include "drw/test_page.h"

#include "drw/test_canvas.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstring>

namespace {

constexpr double kPi = 3.14159265358979;
// The bytes go as in Rgba, red lowest: red 0x18, green 0x28, blue 0x40, and full alpha on top.
constexpr uint32_t kInk = 0xFF402818;

// Owns a context on the bitmap for as long as it lives. The drawing methods work in page pixels,
// with y growing downwards. Most of their shapes go through Stroke and Fill, which wrap one shape
// around a callable that only traces the path.
class Page {
public:
    // Whatever the bitmap held before is cleared to opaque white ahead of the first shape, so two
    // bitmaps can be compared pixel by pixel.
    Page(const DrawBitmap& bitmap, int32_t quality) : context_(drwCreate(&bitmap)) {
        drwSetQualityLevel(context_, quality);
        const uint8_t white[4] = {255, 255, 255, 255};
        drwClear(context_, white);
        drwBeginCanvas(context_, 1);
    }
    // The canvas has to end while its context still exists, so the context goes last.
    ~Page() {
        drwEndCanvas(context_, 1);
        drwDestroy(context_);
    }

    void ThinLines();
    void Joins();
    void NestedDashes();
    void FillRules();
    void Gradients();
    void Bitmaps();
    void Letters();
    void Masks();

private:
    // Only the width must be given: {6, kInk} is a solid line with round caps and joins, as an
    // empty list makes a dash count of 0.
    struct Pen {
        double width;
        uint32_t color = kInk;
        uint16_t cap = kDrawCapRound;
        uint16_t join = kDrawJoinRound;
        std::vector<double> dashes = {};
    };

    template <class Path>
    void Stroke(const Pen& pen, Path path) {
        // The spec only points at the numbers in pen.dashes, so the caller's pen must stay alive
        // until drwCreatePen has returned.
        const DrawPenSpec spec = {
            pen.width, pen.color, pen.cap, pen.join, 8, 0, int32_t(pen.dashes.size()), pen.dashes.data()};
        const auto made = Owned(drwCreatePen(&spec));
        drwBeginShape(context_, 2, 1, nullptr);
        // Without a brush only the outline is drawn, even where the path closes.
        drwSetBrush(context_, nullptr);
        drwSetPen(context_, made.get());
        path();
        drwEndShape(context_);
        // The pen object is freed when this method returns, so the context lets go of it first.
        // Fill sets no pen of its own and counts on none being left.
        drwSetPens(context_, nullptr, 0);
    }

    // The brush stays the caller's and must live until the shape has ended. The overload for a
    // colour makes a brush, passes it on to this one and frees it afterwards.
    template <class Path>
    void Fill(const DrawBrush* brush, Path path, int32_t fillMode = 1) {
        drwBeginShape(context_, fillMode, 1, nullptr);
        drwSetBrush(context_, brush);
        path();
        drwEndShape(context_);
    }
    template <class Path>
    void Fill(uint32_t color, Path path, int32_t fillMode = 1) {
        const auto brush = Owned(drwCreateSolidBrush(color));
        Fill(brush.get(), path, fillMode);
    }

    void Line(double x0, double y0, double x1, double y1) {
        drwMoveTo(context_, x0, y0);
        drwLineTo(context_, x1, y1);
    }
    void Box(double left, double top, double right, double bottom) {
        Polygon({{left, top}, {right, top}, {right, bottom}, {left, bottom}});
    }
    // Starts at the last point and draws a line to each, so four corners give four edges and the
    // outline closes by itself. The list must not be empty.
    void Polygon(const std::vector<DrawPoint>& points) {
        drwMoveTo(context_, points.back().x, points.back().y);
        for (const DrawPoint& p : points)
            drwLineTo(context_, p.x, p.y);
    }
    // Two half arcs, since an arc that ends where it starts would not tell which circle is meant.
    // The ends lie exactly two radii apart, which fixes the centre. A sweep of 0 winds the other
    // way, for holes.
    void Circle(double x, double y, double radius, int32_t sweep = 1) {
        drwMoveTo(context_, x + radius, y);
        drwArcTo(context_, radius, radius, 0, 0, sweep, x - radius, y);
        drwArcTo(context_, radius, radius, 0, 0, sweep, x + radius, y);
    }
    // Each corner is 144 degrees on from the one before, so the lines cross and the pentagon in
    // the middle is wound twice. With a radius of 66 the first corner is straight above the centre
    // and the second at about (x + 38.8, y + 53.4).
    void Star(double x, double y, double radius) {
        std::vector<DrawPoint> points;
        for (int i = 0; i < 5; i++)
            points.push_back(
                {x + radius * std::sin(i * 4 * kPi / 5), y - radius * std::cos(i * 4 * kPi / 5)});
        Polygon(points);
    }

    DrawContext* context_;
};

// Fans of lines from hair-thin to two pixels wide.
void Page::ThinLines() {
    const double widths[] = {0.25, 0.5, 1, 2};
    for (int fan = 0; fan < 4; fan++)
        for (int i = 0; i < 24; i++) {
            // The lines turn by 15 degrees and start 10 pixels from the middle, where neighbours
            // are about 2.6 pixels apart, so that even those 2 pixels wide stay separate.
            const double x = 62 + 112 * fan, y = 62, angle = i * kPi / 12;
            Stroke({widths[fan], kInk, kDrawCapButt}, [&] {
                Line(x + 10 * std::cos(angle), y + 10 * std::sin(angle), x + 50 * std::cos(angle),
                     y + 50 * std::sin(angle));
            });
        }
}

void Page::Joins() {
    // The same number serves as cap and as join, so three rows go through the values 0 to 2 of
    // both. The thin white line comes second and shows the path on top of its wide stroke.
    for (uint16_t join = 0; join < 3; join++)
        for (int thin = 0; thin < 2; thin++) {
            const double y = 40 + 36 * join;
            Stroke({thin ? 1.0 : 11.0, thin ? 0xFFFFFFFF : 0xFFA05020, join, join}, [&] {
                drwMoveTo(context_, 486, y + 10);
                double x = 486;
                // Every peak is 22 pixels high while the steps shrink, so the peaks sharpen from
                // about 107 degrees at a step of 60 to about 31 at 12.
                for (const double step : {60.0, 44.0, 32.0, 24.0, 17.0, 12.0}) {
                    drwLineTo(context_, x + step / 2, y - 12);
                    drwLineTo(context_, x + step, y + 10);
                    x += step;
                }
            });
        }
    // All corners are near 60 degrees, where a miter is about twice as long as the pen is wide:
    // some 26 pixels for the wide one.
    for (int thin = 0; thin < 2; thin++)
        Stroke({thin ? 1.0 : 13.0, thin ? 0xFFFFFFFF : 0xFF2050A0, kDrawCapButt, kDrawJoinMiter}, [&] {
            Polygon({{720, 100}, {764, 22}, {808, 100}});
        });
    for (int thin = 0; thin < 2; thin++)
        Stroke({thin ? 1.0 : 14.0, thin ? 0xFFFFFFFF : 0xFF208040, kDrawCapSquare, kDrawJoinRound}, [&] {
            drwMoveTo(context_, 846, 100);
            // The quadratic curve ends in nearly the direction in which the cubic one sets out, 40
            // across to 6 down against 50 to 6, so the stroke should pass from one to the other
            // without a visible corner.
            drwCurveTo(context_, 840, 24, 880, 30);
            drwCubicCurveTo(context_, 930, 36, 870, 104, 930, 96);
        });
}

void Page::NestedDashes() {
    const std::vector<double> patterns[] = {{12, 8}, {1, 7}, {14, 5, 2, 5}, {6, 9}, {9}, {1, 8}};
    for (int ring = 0; ring < 6; ring++) {
        const double radius = 96 - 15 * ring;
        // Width goes by ring % 2 and cap by ring % 3, so the six rings have each pairing of the
        // two widths and three caps once.
        const Pen pen = {ring % 2 ? 5.0 : 3.0, ring % 2 ? 0xFF2040C0 : 0xFF30A0E0, uint16_t(ring % 3),
                         kDrawJoinRound, patterns[ring]};
        // The circle takes the dashes along a curve, the square takes the same ones round corners.
        Stroke(pen, [&] { Circle(112, 240, radius); });
        Stroke(pen, [&] { Box(330 - radius, 240 - radius, 330 + radius, 240 + radius); });
    }
}

void Page::FillRules() {
    // Both drawings have areas that are wound twice, where fill rules can part: the middle of the
    // star, and the overlap of two circles of radius 36 whose centres are 44 apart.
    for (int32_t mode = 1; mode <= 2; mode++) {
        const double x = 340 + 160 * mode;
        Fill(
            0xFF3060E0, [&] { Star(x, 200, 66); }, mode);
        Fill(
            0xFF40A030,
            [&] {
                Circle(x - 22, 300, 36);
                Circle(x + 22, 300, 36);
            },
            mode);
    }
    // Brushes picked by how often an area is wound round.
    const auto first = Owned(drwCreateSolidBrush(0xFF50C0F0));
    const auto second = Owned(drwCreateSolidBrush(0xFF3070D0));
    const auto third = Owned(drwCreateSolidBrush(0xFF202080));
    // The centres lie 34 from the middle and the radii are 48, so the middle is inside all three
    // circles. Counts therefore run from 0 to 3 and need four entries, the null one for the
    // outside.
    const DrawBrush* const brushes[] = {nullptr, first.get(), second.get(), third.get()};
    drwBeginShape(context_, 1, 0, nullptr);
    drwSetBrushes(context_, brushes, 4);
    drwUseBrush(context_, 0, 1);
    for (int i = 0; i < 3; i++)
        Circle(820 + 34 * std::sin(i * 2 * kPi / 3), 240 - 34 * std::cos(i * 2 * kPi / 3), 48);
    drwEndShape(context_);
}

void Page::Gradients() {
    const DrawGradientStop stops[] = {{0, 0xFF2020E0}, {128, 0xFF20E0F0}, {255, 0xFF802010}};
    // The colour stays the same and only alpha falls, from 0xE0 to 0.
    const DrawGradientStop fading[] = {{0, 0xE0802010}, {255, 0x00802010}};
    for (int32_t spread = 1; spread <= 3; spread++) {
        const double x = 74 + 128 * (spread - 1);
        // Each row of three numbers ends with its shift, here to (x, 400), next to the middle of
        // the box.
        const DrawMatrix linear = {0.02, -0.01, x, 0.01, 0.02, 400};
        const auto brush = Owned(drwCreateGradientBrush(2, 3, stops, spread, 0, 0, &linear, nullptr));
        // The half pixels leave the top and bottom rows half covered, so the gradient is also
        // blended at an edge.
        Fill(brush.get(), [&] { Box(x - 58, 360.5, x + 58, 440.5); });
        const DrawMatrix radial = {0.04, 0, x, 0, 0.03, 500};
        const auto round = Owned(drwCreateGradientBrush(3, 3, stops, spread, x - 20, 490, &radial, nullptr));
        Fill(round.get(), [&] { Circle(x, 500, 50); });
    }
    const DrawMatrix across = {0.07, 0, 454, 0, 0.07, 450};
    const auto veil = Owned(drwCreateGradientBrush(2, 2, fading, 1, 0, 0, &across, nullptr));
    // The gray bars must be drawn before the veil: they show through it more and more as its alpha
    // falls.
    for (int i = 0; i < 6; i++)
        Fill(0xFFB0B0B0, [&] { Box(400, 366 + 30 * i, 508, 381 + 30 * i); });
    Fill(veil.get(), [&] { Box(400, 360, 508, 550); });
}

void Page::Bitmaps() {
    constexpr int32_t kSide = 16;
    uint8_t pixels[kSide * kSide * 3];
    for (int i = 0; i < kSide * kSide; i++) {
        const int x = i % kSide, y = i / kSide;
        // The frame shows where the image ends. Inside it one byte grows with x and one with y, so
        // that a pixel tells its place: (3, 5) holds 48, 80, 160.
        const bool frame = x == 0 || y == 0 || x == kSide - 1 || y == kSide - 1;
        const uint8_t color[3] = {uint8_t(frame ? 20 : 16 * x), uint8_t(frame ? 20 : 16 * y),
                                  uint8_t(frame ? 60 : 160)};
        std::memcpy(pixels + 3 * i, color, 3);
    }
    const DrawImageDesc image = {24, kSide, kSide, 24, kSide * 3, pixels, nullptr, 0};
    for (int32_t type = 4; type <= 5; type++) {
        const double x = 592 + 140 * (type - 4), turn = kPi / 9, scale = type == 4 ? 40 : 90;
        // A turn by 20 degrees times the scale, written by rows with the shift at the end of each.
        const DrawMatrix matrix = {scale * std::cos(turn), -scale * std::sin(turn), x - 24,
                                   scale * std::sin(turn), scale * std::cos(turn),  420};
        // The image only points at the local pixels, so the brush must not outlive this method.
        const auto brush = Owned(drwCreateBmpBrush(type, &image, nullptr, 0, &matrix, nullptr));
        Fill(brush.get(), [&] { Circle(x, 454, 62); });
    }
}

// Outlines like those of letters: curves, straight stems, holes wound the other way.
void Page::Letters() {
    double size = 1.5, x = 20;
    const double baseline = 690;
    // Turns letter units, with y upwards from the baseline, into page pixels. It refers to size
    // and x, so later changes to them move and scale what follows: at size 1.5 and x 20, (4, 70)
    // becomes (26, 585).
    const auto at = [&](double px, double py) { return DrawPoint{x + px * size, baseline - py * size}; };
    const auto move = [&](double px, double py) { drwMoveTo(context_, at(px, py).x, at(px, py).y); };
    const auto line = [&](double px, double py) { drwLineTo(context_, at(px, py).x, at(px, py).y); };
    const auto curve = [&](double cx, double cy, double px, double py) {
        drwCurveTo(context_, at(cx, cy).x, at(cx, cy).y, at(px, py).x, at(px, py).y);
    };
    const auto oval = [&](double cx, double cy, double rx, double ry, int32_t sweep) {
        move(cx + rx, cy);
        // Radii are lengths: they are scaled but, unlike points, neither shifted nor flipped.
        const double sizes[2] = {rx * size, ry * size};
        for (int side : {-1, 1})
            drwArcTo(context_, sizes[0], sizes[1], 0, 0, sweep, at(cx + side * rx, cy).x, at(cx, cy).y);
    };
    // Traces all four letters into one shape, and moves x on after each by its width. As x is
    // never set back, the next word starts where this one ended.
    const auto word = [&] {
        // b
        move(4, 0), line(4, 70), line(13, 70), line(13, 42), curve(18, 51, 28, 51), curve(48, 49, 48, 25);
        curve(48, 1, 28, -1), curve(18, -1, 13, 8), line(13, 0), line(4, 0);
        oval(26, 25, 13, 18, 0);
        x += 56 * size;
        // o
        oval(25, 25, 23, 26, 1), oval(25, 25, 13.5, 18, 0);
        x += 54 * size;
        // n
        move(4, 0), line(4, 50), line(13, 50), line(13, 42), curve(19, 51, 28, 51), curve(43, 50, 43, 32);
        line(43, 0), line(34, 0), line(34, 31), curve(33, 43, 25, 43), curve(14, 42, 13, 28), line(13, 0),
            line(4, 0);
        x += 50 * size;
        // e
        move(46, 22), line(12, 22), curve(13, 7, 27, 7), curve(37, 7, 42, 13), line(46, 7),
            curve(39, -1, 26, -1);
        curve(3, 0, 3, 25), curve(4, 50, 26, 51), curve(47, 50, 46, 22);
        move(37, 29), curve(36, 43, 25, 43), curve(14, 42, 12, 29), line(37, 29);
        x += 58 * size;
    };
    // The upright stem of 70 units shrinks from 105 pixels to about 11, where the curves are
    // hardly larger than the pixels.
    for (const double next : {1.5, 0.75, 0.4, 0.22, 0.16}) {
        size = next;
        Fill(kInk, word);
    }
}

// Rings in a mask of their own, cut off by an older mask, which is a gate: its edges follow the pixels.
void Page::Masks() {
    const auto box = Owned(drwCreateSolidBrush(0xFFFFFFFF));
    // Whatever the path covers between these two calls goes into a new mask instead of onto the
    // page.
    const auto mask = [&](auto path) {
        drwBeginCanvas(context_, 2);
        Fill(box.get(), path);
        drwEndCanvas(context_, 2);
    };
    mask([&] { Box(640, 592, 944, 674); });
    // The rings reach from 578 to 672 and the box starts at 592, so the older mask takes 14 pixels
    // off their tops. The inner circles run backwards: 1 - 1 turns leave a hole.
    mask([&] {
        for (int i = 0; i < 3; i++)
            Circle(692 + 100 * i, 625, 47), Circle(692 + 100 * i, 625, 16, 0);
    });
    const DrawGradientStop stops[] = {{0, 0xFF2040FF}, {255, 0xFFFF4020}};
    const DrawMatrix matrix = {0.17, 0, 800, 0, 0.17, 620};
    const auto brush = Owned(drwCreateGradientBrush(2, 2, stops, 1, 0, 0, &matrix, nullptr));
    // Back to the page itself. The box and the slanted lines are larger than the masks, which
    // decide what is seen of them.
    drwBeginCanvas(context_, 1);
    Fill(brush.get(), [&] { Box(640, 540, 950, 700); });
    Stroke({6, kInk}, [&] {
        for (int i = 0; i < 12; i++)
            Line(640 + 30 * i, 540, 600 + 30 * i, 700);
    });
    // One call for each of the two masks.
    drwDestroyMask(context_);
    drwDestroyMask(context_);
}

} // namespace

// The destructor of the page ends the canvas, so the drawing is complete once this returns.
void DrawTestPage(const DrawBitmap& bitmap, int32_t quality) {
    Page page(bitmap, quality);
    page.ThinLines();
    page.Joins();
    page.NestedDashes();
    page.FillRules();
    page.Gradients();
    page.Bitmaps();
    page.Letters();
    page.Masks();
}

namespace {

// The red, green and blue of a pixel, 0 to 255.
std::vector<int> Colors(const TestCanvas& canvas, int32_t column, int32_t row) {
    const std::vector<int> pixel = canvas.Pixel(column, row);
    int word = 0;
    // The lowest byte comes first. A fourth byte is left out, as it holds no colour.
    for (size_t i = 0; i < std::min<size_t>(pixel.size(), 3); i++)
        word |= pixel[i] << (8 * i);
    // Stretches a field to the full range, so that formats can be compared: 16 of 31 becomes 131,
    // and 31 becomes 255.
    const auto level = [word](int shift, int bits) {
        const int most = (1 << bits) - 1;
        return (word >> shift & most) * 255 / most;
    };
    switch (canvas.bitmap.bitsPerPixel) {
    case kDrawGray8:
        return {word, word, word};
    case kDrawRgb12:
    case kDrawRgb12Plain:
        return {level(8, 4), level(4, 4), level(0, 4)};
    case kDrawRgb15:
        return {level(10, 5), level(5, 5), level(0, 5)};
    case kDrawRgb16:
        return {level(11, 5), level(5, 6), level(0, 5)};
    case kDrawRgb18:
        return {level(12, 6), level(6, 6), level(0, 6)};
    case kDrawRgb24:
        return {level(16, 8), level(8, 8), level(0, 8)};
    // The other formats tested here, -24, 32 and 4128, have red in the first byte, where
    // kDrawRgb24 has blue.
    default:
        return {level(0, 8), level(8, 8), level(16, 8)};
    }
}

// The share of pixels, in thousandths, of which a colour differs by more than `tolerance`.
double Different(const TestCanvas& canvas, const TestCanvas& page, int tolerance) {
    int different = 0;
    const DrawBitmap& part = canvas.bitmap;
    // A piece may reach over the border of the page, and only the part that both have is compared.
    // The page itself is taken to start at (0, 0).
    const int32_t width = std::min(part.width, page.bitmap.width - part.x);
    const int32_t height = std::min(part.height, page.bitmap.height - part.y);
    // A gray pixel is compared with the red of the page alone.
    const size_t channels = part.bitsPerPixel == kDrawGray8 ? 1 : 3;
    for (int32_t row = 0; row < height; row++)
        for (int32_t column = 0; column < width; column++) {
            const std::vector<int> mine = Colors(canvas, column, row);
            const std::vector<int> other = Colors(page, column + part.x, row + part.y);
            int distance = 0;
            for (size_t i = 0; i < channels; i++)
                distance = std::max(distance, std::abs(mine[i] - other[i]));
            // The colour that is furthest off decides, and a difference equal to the tolerance
            // still passes.
            different += distance > tolerance;
        }
    return 1000.0 * different / (width * height);
}

TEST(TestPage, LooksAlikeInEveryFormat) {
    TestCanvas page(kDrawRgb24, kTestPageWidth, kTestPageHeight);
    DrawTestPage(page.bitmap);
    const struct {
        int32_t format;
        int tolerance; // rounding adds up where shapes lie over each other; gradients dither by 16
    } cases[] = {{8, 2}, {12, 51}, {268, 51}, {15, 33}, {16, 33}, {18, 16}, {32, 0}, {-24, 1}, {4128, 4}};
    // One level of a 4-bit colour is 17, so 51 allows three levels. The limit of one thousandth
    // lets at most 691 of the 691200 pixels be further off.
    for (const auto& c : cases) {
        TestCanvas canvas(c.format, kTestPageWidth, kTestPageHeight);
        DrawTestPage(canvas.bitmap);
        EXPECT_LT(Different(canvas, page, c.tolerance), 1) << "format " << c.format;
    }
}

TEST(TestPage, IsTheSameInPieces) {
    TestCanvas page(kDrawRgb24, kTestPageWidth, kTestPageHeight);
    DrawTestPage(page.bitmap);
    // Pieces of 131 by 97 pixels cover the page without gaps. The last column starts at 917 and
    // has only 43 columns on the page, the last row starts at 679 and has 41 rows.
    for (int32_t y = 0; y < kTestPageHeight; y += 97)
        for (int32_t x = 0; x < kTestPageWidth; x += 131) {
            TestCanvas piece(kDrawRgb24, 131, 97, x, y);
            DrawTestPage(piece.bitmap);
            // Edges are cut at the border before they are fitted to the samples: they may move by a sample or
            // two.
            EXPECT_EQ(Different(piece, page, 110), 0) << "piece at " << x << ", " << y;
            // With a tolerance of 0 any difference counts. A whole piece has 12707 pixels, of
            // which up to 635 may differ.
            EXPECT_LT(Different(piece, page, 0), 50) << "piece at " << x << ", " << y;
        }
}

} // namespace
