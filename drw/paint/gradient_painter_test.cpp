/*
 * Checks gradients in two ways: single table entries through ColorAt against known values, and
 * whole spans against the same pixels blended one at a time. The rest covers dithering, extreme
 * matrices and a matrix without an inverse. The gradients run from black to white unless a test
 * gives other stops, so a channel of the result equals the gradient's position.
 */
#include "drw/test_canvas.h"

#include <gmock/gmock.h>

#include <cmath>

namespace {

using testing::ElementsAre;

const std::vector<DrawGradientStop> kBlackToWhite = {{0, Rgba(0, 0, 0)}, {255, Rgba(255, 255, 255)}};

// Cases fill this in order and leave the tail at its defaults. Type 2 is linear and 3 radial;
// spread 1 pads, 2 reflects and 3 repeats.
struct Gradient {
    int32_t type = kDrawLinearGradient;
    int32_t spread = kDrawSpreadPad;
    DrawMatrix matrix = {};
    DrawPoint focus = {0, 0};
    std::vector<DrawGradientStop> stops = kBlackToWhite;
};

auto MakeBrush(const Gradient& g) {
    return Owned(drwCreateGradientBrush(g.type, int32_t(g.stops.size()), g.stops.data(), g.spread, g.focus.x,
                                        g.focus.y, &g.matrix, nullptr));
}

TEST(Gradients, GiveEachPixelItsEntryOfTheTable) {
    // Shifts the gradient 1000 pixels to the right, so that its start and its middle lie at
    // columns that are not negative.
    const DrawMatrix moved = {1, 0, 1000, 0, 1, 0};
    const struct {
        const char* what;
        Gradient gradient;
        int32_t column, row;
        int32_t value;
    } cases[] = {
        {"middle of a linear gradient", {2, 1, moved}, 1000, 0, 128},
        {"before it", {2, 1, moved}, 0, 0, 0},
        {"its end", {2, 1, moved}, 1819, 0, 255},
        {"just before its end", {2, 1, moved}, 1815, 0, 254},
        {"after it", {2, 1, moved}, 100000, 0, 255},
        {"repeated: last entry", {2, 3}, 819, 0, 255},
        {"repeated: first entry again", {2, 3}, 826, 0, 0},
        {"reflected: the first entry lies half a step after the first stop", {2, 2}, -819, 0, 1},
        {"reflected: the end", {2, 2}, 819, 0, 255},
        {"reflected: on the way back", {2, 2}, 1638, 0, 129},
        {"radial centre", {3, 1}, 0, 0, 0},
        {"radial", {3, 1}, 100, 0, 31},
        {"radial, down to the left", {3, 1}, -60, 80, 31},
        {"radial, outside", {3, 1}, 0, 5000, 255},
        {"a focal point in the centre", {3, 1, {}, {1, 1}}, 100, 0, 31},
        {"at the focal point", {3, 1, {}, {400, 0}}, 400, 0, 0},
        {"from the focal point away from the centre", {3, 1, {}, {400, 0}}, 610, 0, 128},
        {"a focal point far outside", {3, 1, {}, {90000, 0}}, -815, 0, 254},
    };
    for (const auto& c : cases) {
        TestCanvas canvas(24, 1, 1);
        const auto brush = MakeBrush(c.gradient);
        drwSetBrush(canvas.context.get(), brush.get());
        // drwSetBrush puts its brush at index 1, the entry for pixels inside a shape.
        const uint32_t color = canvas.context->state.painters.At(1)->ColorAt(c.column, c.row, false);
        EXPECT_EQ(Channel(color, 0), c.value) << c.what;
    }
}

TEST(Gradients, PaintSpansLikeSinglePixels) {
    // Covers a transparent first stretch, a translucent end and a last stop whose position is cut
    // down to 255.
    const std::vector<DrawGradientStop> glass = {
        {20, Rgba(255, 0, 0, 0)}, {128, Rgba(0, 99, 0)}, {999, Rgba(9, 9, 255, 90)}};
    // The matrices give a plain scale, a rotation with a falling position along the row, and an
    // exchange of the axes in which a linear gradient does not change along a row.
    for (const DrawMatrix& matrix :
         {DrawMatrix{0.2, 0, 300, 0, 0.2, 9}, DrawMatrix{-0.05, 0.1, 290, 0.1, 0.05, 0},
          DrawMatrix{0, 0.01, 0, 0.01, 0, 0}})
        for (int32_t type : {2, 3})
            for (int32_t spread : {1, 2, 3})
                for (const auto& stops : {kBlackToWhite, glass})
                    for (int32_t format : {24, 15}) {
                        const auto brush = MakeBrush({type, spread, matrix, {310, 4}, stops});
                        TestCanvas spans(format, 600, 8), pixels(format, 600, 8);
                        drwSetBrush(spans.context.get(), brush.get());
                        drwSetBrush(pixels.context.get(), brush.get());
                        spans.FillAll();
                        // Repeats the choice that PaintSpan makes: repeated and reflected linear
                        // gradients are dithered just where the row has a single colour.
                        const bool dithered = type == 3 || spread == 1 || matrix.a == 0;
                        int different = 0;
                        for (int32_t row = 0; row < 8; row++)
                            for (int32_t column = 0; column < 600; column++) {
                                DrawCanvasDesc& canvas = pixels.context->state.canvas;
                                const uint32_t color = pixels.context->state.painters.At(1)->ColorAt(
                                    column, row, canvas.dither && dithered);
                                // Blends a single pixel by its own alpha, which the span must
                                // match whether it wrote, blended or skipped that pixel.
                                canvas.operations->blend(canvas.At(column, row), 1, color, Channel(color, 3));
                                different += spans.Pixel(column, row) != pixels.Pixel(column, row);
                            }
                        // Positions are added up along a span: one may round to the neighbouring entry.
                        EXPECT_LE(different, 5)
                            << "type " << type << ", spread " << spread << ", format " << format;
                    }
}

TEST(Gradients, DitherFormatsWithFewLevels) {
    TestCanvas canvas(15, 4, 1);
    // A single stop gives one colour throughout, so any difference between the pixels comes from
    // dithering.
    const auto brush = MakeBrush({2, 1, {}, {}, {{0, Rgba(100, 100, 100)}}});
    drwSetBrush(canvas.context.get(), brush.get());
    canvas.FillAll();
    std::vector<int> levels;
    for (int32_t column = 0; column < 4; column++)
        levels.push_back(canvas.Pixel(column, 0)[0] & 31);
    // The first row of thresholds is 0, 8, 2, 10. The low bits of 100 are 4, which exceeds 0 and 2
    // but not 8 and 10, so columns 0 and 2 rise to 116. The format keeps the upper five bits.
    EXPECT_THAT(levels, ElementsAre(116 >> 3, 100 >> 3, 116 >> 3, 100 >> 3));
}

TEST(Gradients, HoldOutsidePlaces) {
    // Nothing is compared here: the test passes if painting comes through huge, tiny and
    // non-finite numbers without a crash or an access outside the canvas that a checker would
    // report.
    for (const DrawMatrix& matrix :
         {DrawMatrix{1e-300, 0, 5, 0, 1e-300, 5}, DrawMatrix{NAN, 0, 0, 0, 1, 0},
          DrawMatrix{1, 0, INFINITY, 0, 1, NAN}, DrawMatrix{1e300, 0, -1e300, 0, 1, 0}})
        for (int32_t type : {2, 3})
            for (int32_t spread : {1, 2, 3}) {
                const auto brush = MakeBrush({type, spread, matrix, {1e300, NAN}});
                TestCanvas canvas(24, 9, 1);
                drwSetBrush(canvas.context.get(), brush.get());
                canvas.FillAll();
                canvas.FillBox(2, 1, 7, 3);
            }
}

TEST(Gradients, WithoutAnInversePaintNothing) {
    TestCanvas canvas(24, 1, 1);
    // The determinant is 1 * 1 - 1 * 1 = 0, so Prepare returns false and the entry stays empty.
    // That does not count as an error of the context.
    const auto brush = MakeBrush({2, 1, {1, 1, 0, 1, 1, 0}});
    drwSetBrush(canvas.context.get(), brush.get());
    EXPECT_FALSE(canvas.context->state.painters.At(1));
    EXPECT_EQ(drwGetLastError(canvas.context.get()), 0);
}

} // namespace
