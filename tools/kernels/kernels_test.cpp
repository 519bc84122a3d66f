/*
 * Checks the pixel kernels alone and then the operations built on them. The kernel tests compare
 * BoxFilter with a slow mean worked out pixel by pixel, and send single colours through the
 * recolouring functions. The KernelOperations tests apply whole operations to a picture and look
 * at its pixels: bands must not show, empty cells must stay transparent and refused values must
 * change nothing. The rows at the end hand the same operations to a suite that is shared by
 * operation classes.
 */
#include "tools/base/site.h"
#include "tools/kernels/blurs.h"
#include "tools/kernels/recoloring.h"
#include "tools/ops/test_operation_rows.h"

namespace {

using namespace tools;

// The noise depends on the seed alone, so two objects of one size and seed hold equal pixels
// without a copy. Rows take three bytes a pixel for either kind, which leaves unused bytes after
// each row of a mask and so tries a stride larger than the row.
struct Pixels {
    Pixels(KernelKind kind, int32_t width, int32_t height, uint32_t seed = 0)
        : bytes(static_cast<size_t>(width) * height * 3), image{kind, width, height, width * 3,
                                                                bytes.data()} {
        std::ranges::generate(bytes, std::minstd_rand(seed + 1));
    }
    // Stays before the image, which takes the address of these bytes when it is built.
    std::vector<uint8_t> bytes;
    KernelImage image;
};

// The window is cut at the image's edges and divided by the pixels left in it. The reciprocal is
// rounded down to 23 bits, so nine pixels of 255 give 2295 * 932067 >> 23 = 254, and the filter
// must match that exactly.
int MeanAt(const KernelImage& image, int x, int y, int channel, BoxExtents reach) {
    int64_t sum = 0, count = 0;
    for (int row = std::max(y - reach.top, 0); row <= std::min(y + reach.bottom, image.height - 1); row++)
        for (int at = std::max(x - reach.left, 0); at <= std::min(x + reach.right, image.width - 1); at++)
            sum += image.Row(row)[at * image.PixelSize() + channel], count++;
    return static_cast<int>(sum * ((1 << 23) / count) >> 23);
}

TEST(BoxFilter, IsTheMeanOfTheClippedWindowAlsoInPlace) {
    // The last extents reach past all 13 columns, so that a window is cut on both sides at once.
    for (KernelKind kind : {KernelKind::kColor, KernelKind::kMask})
        for (BoxExtents reach : {BoxExtents{1, 1, 0, 0}, {0, 0, 1, 1}, {3, 7, 2, 5}, {40, 90, 40, 90}}) {
            // Both start with the same noise: `result` is filtered in place, while `source` keeps
            // the input for MeanAt.
            const Pixels source(kind, 13, 75), result(kind, 13, 75);
            ASSERT_TRUE(BoxFilter(result.image, result.image, reach));
            const int step = source.image.PixelSize();
            for (int y = 0; y < 75; y++)
                for (int i = 0; i < 13 * step; i++)
                    ASSERT_EQ(result.image.Row(y)[i], MeanAt(source.image, i / step, y, i % step, reach));
        }
}

TEST(BlendWithMask, SaysWhatIsWrong) {
    const Pixels image(KernelKind::kColor, 8, 8), work(KernelKind::kColor, 8, 8),
        low(KernelKind::kMask, 8, 7);
    KernelImage narrow = image.image;
    // Now 23 bytes for a row of 24, which no valid image has.
    narrow.stride--;
    EXPECT_EQ(BlendWithMask(narrow, work.image, nullptr, 3, 3), BlendResult::kBadImage);
    // The mask has 7 rows for an image of 8.
    EXPECT_EQ(BlendWithMask(image.image, work.image, &low.image, 3, 3), BlendResult::kMismatch);
    EXPECT_FALSE(BoxFilter(image.image, work.image, {0, 1, 0, 1}));
}

// Runs a kernel on one pixel held in an integer. On a little-endian processor the lowest byte
// comes first and is blue, so colours read as 0xRRGGBB. With type_identity_t, Params is deduced
// from the kernel alone, which lets callers pass a braced list.
template <class Params, class... Level>
uint32_t Recolored(void (*kernel)(const KernelImage&, const KernelImage&, const Params&, Level...),
                   uint32_t color, const std::type_identity_t<Params>& params, Level... level) {
    uint32_t result = 0;
    kernel({KernelKind::kColor, 1, 1, 3, reinterpret_cast<uint8_t*>(&color)},
           {KernelKind::kColor, 1, 1, 3, reinterpret_cast<uint8_t*>(&result)}, params, level...);
    return result;
}

TEST(Recoloring, MapsChannelsByTheirStrengths) {
    EXPECT_EQ(Recolored(ChannelMapKernel, 0x00FF80, {}, 0), 0x00FF80u);
    // Two units take red from 128 to 120 and lift the others from 128 to 130.
    EXPECT_EQ(Recolored(ChannelMapKernel, 0x808080, {2, 0, 0, 0}, 0), 0x788282u);
    EXPECT_EQ(Recolored(ChannelMapKernel, 0xA0A0A0, {0, 0, 0, 30}, 0), 0x282828u);
    // At this tone 30 units already give 40 for 160, and 80 go no lower.
    EXPECT_EQ(Recolored(ChannelMapKernel, 0xA0A0A0, {0, 0, 0, 80}, 0), 0x282828u);
    EXPECT_EQ(Recolored(ChannelMapKernel, 0x808080, {1, 0, 0, 0}, 0), 0x7C8080u);
    // One unit is too little to lift green and blue at level 0; at level 1 they rise by 2.
    EXPECT_EQ(Recolored(ChannelMapKernel, 0x808080, {1, 0, 0, 0}, 1), 0x7C8282u);
}

TEST(Recoloring, ChangesOrKeepsOnlyNearColors) {
    // The weight at the key itself is 65535 of 65536, so full green comes out as 254.
    EXPECT_EQ(Recolored(ShiftNearColor, 0xFF0000, {255, 0, 0, 0, 40, 120, 0, 0}), 0x00FE00u);
    // Blue lies 120 degrees from red. Its index is taken from 48768, beyond the 201 * 201 = 40401
    // that a tolerance of 200 allows.
    EXPECT_EQ(Recolored(ShiftNearColor, 0x0000FF, {255, 0, 0, 0, 200, 120, 0, 0}), 0x0000FFu);
    // A grey stays grey although hue and saturation are to change; only its value rises.
    EXPECT_EQ(Recolored(ShiftNearColor, 0x606060, {96, 96, 96, 0, 0, 90, 100, 10}), 0x777777u);
    EXPECT_EQ(Recolored(KeepNearColor, 0xFF0000, {0, 0, 255, 0, 0}), 0xFF0000u);
    // Blue has a share of 28 in 256, and 28 * 255 >> 8 = 27, which is 0x1B.
    EXPECT_EQ(Recolored(KeepNearColor, 0x0000FF, {0, 0, 255, 0, 100}), 0x1B1B1Bu);
}

using KernelOperations = ToolsTest;

// With a margin of 22 rows the bands meet at rows 95 and 190, and the selection lies across the
// first of these.
TEST_F(KernelOperations, BlurLeavesNoSeamBetweenBands) {
    constexpr int kWidth = 20000, kHeight = 200; // 139 rows fit into a band
    // Neighbouring pixels differ strongly, so a wrong margin row would show; a plain picture would
    // hide it.
    const auto grain = [](int x, int y) { return (x * 7919 + y * 104729 + x * y) * 40503u; };
    OpenView(100, 100);
    Show(NewTestPicture(kWidth, kHeight, grain));
    SelectRect(picture, {30, 60, 90, 150});
    const RECT whole = {0, 0, kWidth, kHeight};
    std::vector<uint8_t> sharp = PixelsOf(LayerAt(1), whole), expected(sharp.size());
    std::vector<uint8_t> selected = PixelsOf(Site::OfControl(control).Selection(), whole);
    const KernelImage mask = {KernelKind::kMask, kWidth, kHeight, kWidth, selected.data()};
    // The kernel gets the whole picture as one image, without bands, and its result is the measure
    // for the operation.
    BlendWithMask({KernelKind::kColor, kWidth, kHeight, 3 * kWidth, sharp.data()},
                  {KernelKind::kColor, kWidth, kHeight, 3 * kWidth, expected.data()}, &mask, 8, 15);

    EXPECT_TRUE(Apply(kClassMaskedBlendOper, MaskedBlendParams{15, 8}));
    EXPECT_TRUE(PixelsOf(LayerAt(1), whole) == expected);
}

TEST_F(KernelOperations, LeaveEmptyCellsTransparent) {
    OpenView(100, 100);
    Show(NewTestPicture(600, 50, Plain(0x204060)));
    LooseLayer sparse = NewLayer({0, 0, 600, 50}, kPixel24);
    // The rest of the layer is never written, so the picture below must still show through at x =
    // 590.
    ASSERT_TRUE(FillPixels(sparse, {0, 0, 10, 10}, 0x808080));
    zelInsertLayer(Send(picture, kPictureGetHandle), sparse.release(), 0);
    Send(picture, kPictureSetCurrentIndex, 2);
    EXPECT_TRUE(Apply(kClassChannelMapOper, ChannelMapParams{10, -5, 0, 4}));
    EXPECT_NE(ComposedPixel(picture, 5, 5), 0x808080u);
    EXPECT_EQ(ComposedPixel(picture, 590, 5), 0x204060u);
}

TEST_F(KernelOperations, LeaveEmptyCellsTransparentInAndBesideASelection) {
    OpenView(100, 100);
    const auto check = [&](uint32_t operation, const auto& params) {
        // Names the operation in a failure, as all of them share these lines.
        SCOPED_TRACE(operation);
        Show(NewTestPicture(600, 50, Plain(0x204060)));
        LooseLayer sparse = NewLayer({0, 0, 600, 50}, kPixel24);
        ASSERT_TRUE(FillPixels(sparse, {0, 0, 10, 10}, 0x808080));
        zelInsertLayer(Send(picture, kPictureGetHandle), sparse.release(), 0);
        Send(picture, kPictureSetCurrentIndex, 2);
        SelectRect(picture, {5, 0, 400, 30});
        EXPECT_TRUE(Apply(operation, params));
        // One point in the selection, one below it and one to its right, none of them on the
        // written square.
        for (POINT at : {POINT{390, 5}, {390, 45}, {590, 5}})
            EXPECT_EQ(ComposedPixel(picture, at.x, at.y), 0x204060u) << at.x << ", " << at.y;
    };
    check(kClassColorSimilarityOper, ColorSimilarityParams{120, 80, 60, 0, 150, 90, 20, -10});
    check(kClassColorSimilarityLumaOper, ColorSimilarityLumaParams{60, 80, 120, 0, 30});
    check(kClassChannelMapOper, ChannelMapParams{10, -5, 0, 4});
    check(kClassMaskedBlendOper, MaskedBlendParams{9, 6});
}

TEST_F(KernelOperations, BlurDrawsNoBlackFromEmptyCells) {
    OpenView(100, 100);
    Show(NewTestPicture(600, 600, Plain(0x204060)));
    LooseLayer sparse = NewLayer({0, 0, 600, 600}, kPixel24);
    ASSERT_TRUE(FillPixels(sparse, {256, 256, 512, 512}, 0xC0C0C0));
    zelInsertLayer(Send(picture, kPictureGetHandle), sparse.release(), 0);
    Send(picture, kPictureSetCurrentIndex, 2);
    // The selection keeps clear of the square's edges, where the blur is probed. If it drew in the
    // black of empty cells, the corner at 256, 256 would fall far below 0xC0.
    SelectRect(picture, {380, 380, 390, 390});
    ASSERT_TRUE(Apply(kClassMaskedBlendOper, MaskedBlendParams{3, 21}));
    // Each of the three passes rounds down.
    for (POINT at : {POINT{256, 256}, {511, 300}, {300, 511}})
        EXPECT_NEAR(ComposedPixel(picture, at.x, at.y) & 0xFF, 0xC0, 3) << at.x << ", " << at.y;
}

TEST_F(KernelOperations, RefuseValuesOutOfRange) {
    OpenView(100, 100);
    Show(NewTestPicture(50, 50));
    EXPECT_FALSE(Apply(kClassMaskedBlendOper, MaskedBlendParams{5, 5})) << "without a selection";
    SelectRect(picture, {10, 10, 30, 30});
    // Taken with a selection in place, so the calls below fail for their values alone, each one
    // step out of range.
    const PictureState before = State();
    EXPECT_FALSE(Apply(kClassMaskedBlendOper, MaskedBlendParams{0, 5}));
    EXPECT_FALSE(Apply(kClassChannelMapOper, ChannelMapParams{0, 0, -81, 0}));
    EXPECT_FALSE(Apply(kClassColorSimilarityOper, ColorSimilarityParams{0, 0, 0, 0, 201, 0, 0, 0}));
    EXPECT_FALSE(Apply(kClassColorSimilarityLumaOper, ColorSimilarityLumaParams{0, 0, 0, 0, 101}));
    EXPECT_EQ(State(), before);
}

const std::vector<ClassRow> rows = {
    EditRow("ColorSimilarity", kClassColorSimilarityOper,
            ColorSimilarityParams{120, 80, 60, 0, 150, 90, 20, -10}),
    EditRow("ColorSimilarityLuma", kClassColorSimilarityLumaOper,
            ColorSimilarityLumaParams{60, 80, 120, 0, 30}),
    EditRow("ChannelMap", kClassChannelMapOper, ChannelMapParams{10, -5, 0, 4}),
    EditRow("MaskedBlend", kClassMaskedBlendOper, MaskedBlendParams{9, 6}).OnSelection(),
};
// Runs the suite once for each row. The blur's row is marked OnSelection because that operation
// fails without one.
INSTANTIATE_TEST_SUITE_P(Kernels, EveryOperationClass, testing::ValuesIn(rows), NameOfClassRow);
const AddMoves moves(MovesOf(rows));

} // namespace
