/*
 * Checks masks through the public drw calls, mostly on a gray canvas of 6 by 2 pixels. A test
 * draws boxes into masks, then paints everything white and reads the first row, where each byte
 * shows how much the masks let through. The last test goes through the limits on height and on the
 * number of levels.
 */
#include "drw/test_canvas.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

// A gray canvas whose masks show when white is painted through them.
class Masks : public testing::Test {
protected:
    void SetWhite() { drwSetBrush(context, white.get()); }

    // Draws a box into a mask of its own. Sides count quarter pixels. Coverage needs no brush.
    void DrawMask(int32_t type, int32_t left, int32_t right, const DrawBrush* brush) {
        EXPECT_EQ(drwBeginCanvas(context, type), 1);
        const DrawBrush* const brushes[] = {nullptr, brush};
        drwSetBrushes(context, brushes, 2);
        canvas.FillBox(left, 0, right, 4);
        drwEndCanvas(context, type);
    }

    // What white paint leaves of each pixel of the first row.
    std::vector<int> Shown() {
        std::fill(canvas.bytes.begin(), canvas.bytes.end(), 0);
        EXPECT_EQ(drwBeginCanvas(context, 1), 1);
        SetWhite();
        canvas.FillAll();
        EXPECT_EQ(drwEndCanvas(context, 1), 1);
        return {canvas.bytes.begin(), canvas.bytes.begin() + canvas.bitmap.width};
    }

    TestCanvas canvas{8, 6, 2};
    DrawContext* const context = canvas.context.get();
    const std::unique_ptr<DrawSolidBrush, decltype(&drwDeleteObject)> white =
        Owned(drwCreateSolidBrush(0xFFFFFFFF));
};

TEST_F(Masks, WeightWhatIsPainted) {
    // From 1.5 to 4 pixels: half of pixel 1, then all of 2 and 3.
    DrawMask(2, 6, 16, nullptr);
    EXPECT_THAT(Shown(), ElementsAre(0, 127, 255, 255, 0, 0));
    drwMoveMask(context, 2, 0);
    drwMoveMask(context, 2, 0);
    EXPECT_THAT(Shown(), ElementsAre(0, 0, 0, 127, 255, 255)) << "the place is absolute";
    // Pixel 3 of the mask now lies on pixel 0, and what is left of the canvas edge is lost.
    drwMoveMask(context, -3, 0);
    EXPECT_THAT(Shown(), ElementsAre(255, 0, 0, 0, 0, 0));
    // The mask starts one row down, so nothing covers the first row.
    EXPECT_EQ(drwMoveMask(context, 0, 1), canvas.stride);
    EXPECT_THAT(Shown(), ElementsAre(0, 0, 0, 0, 0, 0));
    EXPECT_EQ(drwDestroyMask(context), nullptr);
    EXPECT_THAT(Shown(), ElementsAre(255, 255, 255, 255, 255, 255));
    EXPECT_EQ(drwDestroyMask(context), nullptr);
    EXPECT_EQ(drwMoveMask(context, 1, 1), -1);
}

TEST_F(Masks, TakeTheBrightnessOfBrushes) {
    const auto red = Owned(drwCreateSolidBrush(Rgba(255, 0, 0)));
    // 10 quarters cover pixels 0 and 1 and half of pixel 2, which gets half of 54.
    DrawMask(3, 0, 10, red.get());
    EXPECT_THAT(Shown(), ElementsAre(54, 54, 27, 0, 0, 0)) << "the mask's 54 is painted as 54 / 255 of white";
}

TEST_F(Masks, AreLimitedByOlderOnesThatHaveEnded) {
    DrawMask(2, 8, 16, nullptr);
    // Only pixel 2 lies in both masks: this one covers 0 to 2, the older one 2 and 3.
    DrawMask(2, 0, 12, nullptr);
    EXPECT_THAT(Shown(), ElementsAre(0, 0, 255, 0, 0, 0));
    EXPECT_NE(drwDestroyMask(context), nullptr);
    EXPECT_THAT(Shown(), ElementsAre(0, 0, 255, 255, 0, 0));
}

TEST_F(Masks, NestWhileOpen) {
    EXPECT_EQ(drwBeginCanvas(context, 2), 1);
    DrawMask(2, 0, 8, nullptr);
    SetWhite();
    // The box covers pixels 1 to 5 and the inner mask 0 and 1, so only pixel 1 reaches the outer
    // mask.
    canvas.FillBox(4, 0, 24, 4); // the outer mask is gated by the inner one
    drwDestroyMask(context);
    EXPECT_EQ(drwEndCanvas(context, 2), -1);
    EXPECT_THAT(Shown(), ElementsAre(0, 255, 0, 0, 0, 0));
}

TEST(MaskLimits, StopDrawingUntilTheLevelEnds) {
    TestCanvas tall(8, 1, 40000);
    DrawContext* const context = tall.context.get();
    // 40000 rows are more than a mask may have, so the level begins without one and drawing is
    // off.
    EXPECT_EQ(drwBeginCanvas(context, 2), 0);
    EXPECT_EQ(drwGetLastError(context), 1);
    EXPECT_EQ(drwGetLastError(context), 0);
    EXPECT_EQ(drwBeginShape(context, 1, 1, nullptr), 0);
    drwEndCanvas(context, 2);
    EXPECT_EQ(drwBeginShape(context, 1, 1, nullptr), 1);

    TestCanvas small(8, 1, 1);
    for (int level = 0; level < 40; level++)
        EXPECT_EQ(drwBeginCanvas(small.context.get(), 2), level < 30);
    // The first 10 ends take back the refused levels, the other 30 end real ones.
    for (int level = 40; level > 0; level--)
        drwEndCanvas(small.context.get(), 2);
    EXPECT_EQ(drwEndCanvas(small.context.get(), 2), -1);
    EXPECT_EQ(drwBeginShape(small.context.get(), 1, 1, nullptr), 1);
}

} // namespace
