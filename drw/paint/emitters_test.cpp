/*
 * Draws small shapes on tiny canvases and compares the resulting bytes with values worked out by
 * hand from coverage. Some tests fill boxes through the test canvas; others hand rows of cells
 * straight to EmitFill or EmitOutline.
 */
#include "drw/test_canvas.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

TEST(Emitters, BlendEdgesByTheirCoverage) {
    // A pixel measures 4 units at quality 1, 2 at quality 2 and 1 at quality 3. At quality 1 the
    // box starts halfway into pixel 1 (6 / 4) and halfway down row 0 (2 / 4), so that corner is a
    // quarter covered: 255 / 4 gives 63.
    const struct {
        int32_t quality;
        int32_t left;
        int32_t row;
        std::vector<int> pixels;
    } cases[] = {
        {1, 6, 0, {0, 63, 127, 127, 0, 0, 0, 0}}, {1, 6, 1, {0, 127, 255, 255, 0, 0, 0, 0}},
        {2, 7, 0, {0, 0, 0, 0, 0, 0, 0, 0}},      {2, 7, 1, {0, 0, 0, 127, 255, 255, 255, 255}},
        {3, 6, 1, {0, 0, 0, 0, 0, 0, 0, 0}},      {3, 6, 2, {0, 0, 0, 0, 0, 0, 255, 255}},
    };
    const auto white = Owned(drwCreateSolidBrush(0xFFFFFFFF));
    for (const auto& c : cases) {
        TestCanvas canvas(8, 8, 8);
        drwSetQualityLevel(canvas.context.get(), c.quality);
        drwSetBrush(canvas.context.get(), white.get());
        canvas.FillBox(c.left, 2, 16, 8);
        const auto row = canvas.bytes.begin() + c.row * canvas.stride;
        EXPECT_EQ(std::vector<int>(row, row + 8), c.pixels) << "quality " << c.quality << ", row " << c.row;
    }
}

TEST(Emitters, PickBrushesByCount) {
    const auto red = Owned(drwCreateSolidBrush(Rgba(255, 0, 0)));
    const auto blue = Owned(drwCreateSolidBrush(Rgba(0, 0, 255)));
    // The count at a pixel is the index of its brush. Entry 0 stands for pixels outside the shape
    // and is left empty here, so pixel 0 stays black.
    const DrawBrush* const brushes[] = {nullptr, red.get(), blue.get()};
    for (int32_t quality = 1; quality <= 2; quality++) {
        TestCanvas canvas(-24, 8, 1);
        DrawContext* const context = canvas.context.get();
        drwSetQualityLevel(context, quality);
        drwBeginShape(context, 1, 0, nullptr);
        drwSetBrushes(context, brushes, 3);
        CellRow cells(9);
        // Once round from pixel 1, twice from the middle of pixel 3, three times from pixel 5.
        for (int subRow = 0; subRow < 4; subRow++)
            for (int x : {4, 14, 20})
                cells.Add(x / quality, subRow, -1);
        EmitFill(context->state, {cells, {0, 0, 0, 0}, 0, 1, 0, 8});
        EXPECT_THAT(canvas.Pixel(0, 0), ElementsAre(0, 0, 0));
        // Half of pixel 3 has count 1 and half count 2, so red and blue each give 127.
        EXPECT_THAT(canvas.Pixel(3, 0), ElementsAre(127, 0, 127)) << "quality " << quality;
        EXPECT_THAT(canvas.Pixel(7, 0), ElementsAre(0, 0, 255)) << "the last brush takes all higher counts";
        // The mix of many samples falls a trace short even where they agree.
        EXPECT_THAT(canvas.Pixel(2, 0), ElementsAre(quality == 1 ? 255 : 254, 0, 0));
    }
}

TEST(Emitters, PickNothingWithoutBrushes) {
    // No brush is set before either fill, so the one check at the end covers both.
    TestCanvas canvas(8, 2, 1);
    drwBeginShape(canvas.context.get(), 1, 0, nullptr);
    canvas.FillAll();
    drwBeginCanvas(canvas.context.get(), 2);
    canvas.FillAll();
    EXPECT_THAT(canvas.Pixel(0, 0), ElementsAre(0));
}

TEST(Emitters, PaintOutlinesInTheColorOfTheirPen) {
    TestCanvas canvas(-24, 4, 1);
    const DrawPen pen = {1, Rgba(200, 100, 0), 0, 0, 0, 0, 0, nullptr};
    CellRow cells(5);
    for (int subRow = 0; subRow < 4; subRow++) {
        cells.Add(4, subRow, 1);
        cells.Add(10, subRow, -1);
    }
    EmitOutline(canvas.context->state, {cells, {0, 0, 0, 0}, 0, 1, 0, 4}, pen);
    EXPECT_THAT(canvas.Pixel(0, 0), ElementsAre(0, 0, 0));
    EXPECT_THAT(canvas.Pixel(1, 0), ElementsAre(200, 100, 0));
    // The outline ends at x = 10, halfway through pixel 2, which therefore takes half of the pen's
    // 200, 100, 0.
    EXPECT_THAT(canvas.Pixel(2, 0), ElementsAre(100, 50, 0));
    EXPECT_THAT(canvas.Pixel(3, 0), ElementsAre(0, 0, 0));
}

} // namespace
