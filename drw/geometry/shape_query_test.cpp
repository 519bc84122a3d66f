/*
 * Puts questions to shapes: whether a point is hit, and which box a shape takes up. Rows of the
 * tables go through Ask, which builds a context, sends the path with a query attached and returns
 * the answer of drwEndShape. A box query also writes its result into the DrawBox it points to. The
 * bitmap has to stay blank throughout.
 */
#include "drw/test_paths.h"

#include <gmock/gmock.h>

namespace {

const char kSquare[] = "M 2 2 L 8 2 L 8 8 L 2 8 L 2 2";
// Both rounds run the same way, so the inside has a count of 2: filled in mode 1, left out in mode
// 2.
const char kTwice[] = "M 2 2 L 8 2 L 8 8 L 2 8 L 2 2 M 2 2 L 8 2 L 8 8 L 2 8 L 2 2";

// Asks instead of painting: a pen of width 0 leaves the shape unstroked.
int32_t Ask(DrawQuery query, const char* path, int32_t fillMode, bool filled, double penWidth,
            DrawBitmap bitmap = {0, 0, 12, 12, kDrawGray8, 12, nullptr}, int32_t quality = 1) {
    // The tables leave bits null because the buffer belongs to this call. Its size fits 12 rows of
    // 12 bytes, so a larger bitmap needs a larger buffer.
    std::vector<uint8_t> bits(144);
    bitmap.bits = bits.data();
    DrawContext* const context = drwCreate(&bitmap);
    drwSetQualityLevel(context, quality);
    const auto brush = Owned(drwCreateSolidBrush(0xFFFFFFFF));
    const DrawPenSpec spec = {penWidth, 0xFFFFFFFF, kDrawCapButt, kDrawJoinMiter, 4, 0, 0, nullptr};
    const auto pen = Owned(drwCreatePen(&spec));
    drwBeginShape(context, fillMode, 1, &query);
    drwSetBrush(context, filled ? brush.get() : nullptr);
    drwSetPen(context, pen.get());
    Trace(context, path);
    const int32_t answer = drwEndShape(context);
    drwDestroy(context);
    EXPECT_EQ(bits, std::vector<uint8_t>(144)) << "a question paints nothing";
    return answer;
}

// The curve peaks at y = (9 - 2 * 7 + 9) / 4 = 1, well short of its control point at -7, so y = 2
// is inside and y = 0.5 is not. The stroke of width 2 along x = 8 reaches from 7 to 9.
TEST(Queries, FindPoints) {
    const struct {
        const char* what;
        const char* path;
        DrawPoint point;
        int32_t fillMode;
        bool filled;
        double penWidth;
        int32_t answer;
    } cases[] = {
        {"inside", kSquare, {5, 5}, 1, true, 0, 1},
        {"on the upper side", kSquare, {5, 2}, 1, true, 0, 1},
        {"on the lower side", kSquare, {5, 8}, 1, true, 0, 0},
        {"outside", kSquare, {9, 5}, 1, true, 0, 0},
        {"counted twice", kTwice, {5, 5}, 1, true, 0, 1},
        {"counted twice, odd counts only", kTwice, {5, 5}, 2, true, 0, 0},
        {"on the stroke", kSquare, {8.5, 5}, 1, true, 2, 1},
        {"beside the stroke", kSquare, {9.5, 5}, 1, true, 2, 0},
        {"inside a mere stroke", kSquare, {5, 5}, 1, false, 2, 0},
        {"under a curve", "M 1 9 Q 5 -7 9 9 L 1 9", {5, 2}, 1, true, 0, 1},
        {"beyond a curve", "M 1 9 Q 5 -7 9 9 L 1 9", {5, 0.5}, 1, true, 0, 0},
        {"no path", "", {0, 0}, 1, true, 2, 0},
    };
    for (auto c : cases) {
        EXPECT_EQ(Ask({kDrawQueryPoint, &c.point}, c.path, c.fillMode, c.filled, c.penWidth), c.answer)
            << c.what;
    }
}

// A pen of width 4 spreads y = 10 to 8 and 12, while its butt caps add nothing to x. Without a
// path the answer is 0 and the box is inside out, its minimum above its maximum.
TEST(Queries, MeasureTheBox) {
    const DrawBitmap moved = {100, 50, 12, 12, kDrawGray8, 12, nullptr};
    const struct {
        const char* what;
        const char* path;
        double penWidth;
        DrawBitmap bitmap;
        int32_t quality;
        int32_t answer;
        std::vector<double> box;
    } cases[] = {
        {"a stroke", "M 0 10 L 10 10", 4, {0, 0, 12, 12, 8, 12, nullptr}, 1, 1, {0, 8, 10, 12}},
        {"at every quality", "M 0 10 L 10 10", 4, {0, 0, 12, 12, 8, 12, nullptr}, 3, 1, {0, 8, 10, 12}},
        {"a fill beyond the canvas", "M 90 60 L 200 60 L 200 80 L 90 60", 0, moved, 1, 1, {90, 60, 200, 80}},
        {"nothing", "", 4, {0, 0, 12, 12, 8, 12, nullptr}, 1, 0, {1e30, 1e30, -1e30, -1e30}},
    };
    for (const auto& c : cases) {
        DrawBox box;
        EXPECT_EQ(Ask({kDrawQueryBox, &box}, c.path, 1, true, c.penWidth, c.bitmap, c.quality), c.answer)
            << c.what;
        // The comparison is exact, with no tolerance for rounding.
        EXPECT_THAT((std::vector<double>{box.xmin, box.ymin, box.xmax, box.ymax}),
                    testing::ElementsAreArray(c.box))
            << c.what;
    }
}

} // namespace
