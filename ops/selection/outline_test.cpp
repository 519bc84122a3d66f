// Reshaping, stroking and softening.
#include "ops/selection/selection.h"
#include "ops/test_operations.h"

#include <cmath>

namespace {

// The same value goes into every channel, so this serves any depth.
OwnedLayer Flat(const RECT& rect, int32_t bits, int32_t value) {
    return Image(WidthOf(rect), HeightOf(rect), bits, [=](auto...) { return value; })
        .ToLayer({rect.left, rect.top});
}

OwnedLayer Reshaped(OperationWith<const int32_t> operation, ZelLayer* layer, int32_t size) {
    return Made(operation(layer, &size, nullptr, nullptr));
}

Samples RowOfImage(const Image& image, int32_t y, int32_t from, int32_t count) {
    Samples row;
    for (int32_t x = from; x < from + count; ++x)
        row.push_back(image(x, y));
    return row;
}

// Pixel by pixel, in the order that decides the rounding.
Image StampedPlainly(const Image& source, int32_t radius) {
    // The result is larger by the radius on each side, so source pixel (x, y) lies at (x + radius,
    // y + radius) in it. Its square therefore begins at (x, y) of the result, which is what stamp
    // relies on.
    Image result(source.width + 2 * radius, source.height + 2 * radius, kPixel8);
    const auto stamp = [&](int32_t x, int32_t y) {
        for (int32_t row = y; row <= y + 2 * radius; ++row)
            for (int32_t& value : std::span(result.samples).subspan(row * result.width + x, 2 * radius + 1))
                value += source(x, y) - value * source(x, y) / 255;
    };
    // Within a cell, step i takes the rest of row i from the diagonal on, then the rest of column
    // i. Changing this walk changes the rounding that the comparison with zopSelectExpand depends
    // on.
    for (const RECT& cell : CellsOf({0, 0, source.width, source.height}, kTestBlock))
        for (int32_t i = 0; i < std::min(WidthOf(cell), HeightOf(cell)); ++i) {
            for (int32_t x = cell.left + i; x < cell.right; ++x)
                stamp(x, cell.top + i);
            // Begins below the diagonal, whose pixel the row has stamped already. A second stamp
            // would turn 100 into 161.
            for (int32_t y = cell.top + i + 1; y < cell.bottom; ++y)
                stamp(cell.left + i, y);
        }
    return result;
}

int32_t LowestRay(const Image& mask, int32_t x, int32_t y, int32_t width) {
    // A pixel that the mask hides stays hidden, whatever its neighbours would average to.
    int32_t lowest = mask(x, y) ? 255 : 0;
    for (int32_t dy : {-1, 0, 1})
        for (int32_t dx : {-1, 0, 1}) {
            int32_t sum = 0;
            // The ray has width + 1 samples, the pixel itself included, and those beyond the mask
            // count as 0. A width of 0 thus gives back the mask's own value.
            for (int32_t i = 0; i <= width; ++i)
                if (Contains({0, 0, mask.width, mask.height}, {x + i * dx, y + i * dy}))
                    sum += mask(x + i * dx, y + i * dy);
            if (dx || dy)
                lowest = std::min(lowest, sum / (width + 1));
        }
    return lowest;
}

// A selection in the middle of the rectangle.
OwnedLayer DiscIn(const RECT& rect) {
    const int32_t radius = HeightOf(rect) / 3, side = 2 * radius + 1;
    const Image disc(side, side, kPixel8, [&](int32_t x, int32_t y, int32_t) {
        return std::hypot(x - radius, y - radius) <= radius ? 255 : 0;
    });
    return disc.ToLayer({rect.left + WidthOf(rect) / 2 - radius, rect.top + radius / 2});
}

OperationCall StrokeCall(int32_t width, int32_t position, int32_t opacity) {
    return [=](ZelLayer* layer, FilterProgress* progress, int32_t* error) -> ZelLayer* {
        // A null or unusable layer fails here already, so the failure is stored as a code, as the
        // operation would do. On success nothing is stored, which leaves the error to the stroke
        // itself.
        ZelLayer* made = Operation(error, Stores::kFailures, [&] { return DiscIn(RectOf(layer)); });
        if (!made)
            return nullptr;
        const OwnedLayer disc = Made(made);
        // The params only point to the disc, so it has to live until the stroke is done.
        const StrokeParams params{width, position, 0x0020FF, opacity, disc};
        return zopSelectStroke(layer, &params, progress, error);
    };
}

OperationRow StrokeRow() {
    OperationRow row = RowOf("SelectStroke", kGrey8 | kColor24, StrokeCall(15, kStrokeCentred, 70));
    // Width, position and opacity go to their extremes together.
    row.extremes = {StrokeCall(INT32_MIN, INT32_MIN, INT32_MIN), StrokeCall(INT32_MAX, INT32_MAX, INT32_MAX)};
    // Params without a selection have to be refused.
    return row.Refuses(zopSelectStroke, {{1, 0, 0, 0, nullptr}});
}

// Its code for a missing layer is not the usual one.
OperationRow FeatherRow(std::string name, int32_t radius) {
    return RowOf(std::move(name), kGrey8 | kColor24,
                 [=](ZelLayer* layer, FilterProgress* progress, int32_t* error) {
                     ZelLayer* result = zopFeather(layer, &radius, progress, error);
                     if (!layer && error) {
                         // Checks the special code, then puts the usual one in its place, so that
                         // the shared suite can treat this operation like the others.
                         EXPECT_EQ(std::exchange(*error, kFilterArgument), kFilterFormat);
                     }
                     return result;
                 })
        .Limits(zopFeather, {INT32_MIN, 200, INT32_MAX});
}

} // namespace

TEST(SelectExpand, UnitesTheSquaresOfAllPixels) {
    const Image noise(NoiseLayer({0, 0, 280, 40}, kPixel8));
    const Image graded(280, 40, kPixel8, [&](int32_t x, int32_t y, int32_t) {
        // Three kinds of values side by side: fully on or off, then 0 to 2, whose small products
        // round to nothing, then noise that gets darker from row to row.
        return x < 60 ? (noise(x, y) == 255 ? 255 : 0) : x < 150 ? noise(x, y) % 3 : noise(x, y) / (1 + y);
    });
    for (int32_t radius : {1, 4, 12}) {
        const OwnedLayer grown = Reshaped(zopSelectExpand, graded.ToLayer({7, 9}), radius);
        EXPECT_EQ(EdgesOf(RectOf(grown)), EdgesOf(Inflated({7, 9, 287, 49}, radius, radius)));
        EXPECT_TRUE(Image(grown) == StampedPlainly(graded, radius)) << radius;
    }
}

TEST(SelectBorder, StraddlesTheOutline) {
    const OwnedLayer band = Reshaped(zopSelectBorder, Flat({10, 10, 18, 40}, kPixel8, 255), 3);
    EXPECT_THAT(EdgesOf(RectOf(band)), ElementsAre(8, 8, 20, 42));
    // The outermost selected columns are 10 and 17, which are 2 and 9 in the band's own image. At
    // width 3 each marks itself and the two columns before it.
    EXPECT_THAT(RowOfImage(Image(band), 15, 0, 12),
                ElementsAre(255, 255, 255, 0, 0, 0, 0, 255, 255, 255, 0, 0));
}

TEST(SelectSmooth, FollowsTheMajority) {
    const OwnedLayer holed = Flat({0, 0, 40, 30}, kPixel8, 255);
    Expect(FillPixels(holed, RectAt({19, 13}, {1, 1}), 0));
    const Image smooth(Reshaped(zopSelectSmooth, holed, 0));
    // A radius of 0 counts as 1, so the window has 9 pixels and more than 4 full ones are needed.
    // The hole has 8 around it and is filled; a corner has 4 and goes; its neighbour on the edge
    // has 6 and stays.
    EXPECT_THAT((Samples{smooth(19, 13), smooth(0, 0), smooth(1, 0), smooth(39, 29)}),
                ElementsAre(255, 0, 255, 0));
    // Partial values count by their sum: of 25 pixels, 25 * 128 = 3200 passes the limit of 12 *
    // 255 = 3060, while 25 * 100 = 2500 does not.
    EXPECT_EQ(Image(Reshaped(zopSelectSmooth, Flat({0, 0, 9, 9}, kPixel8, 128), 2))(4, 4), 255);
    EXPECT_EQ(Image(Reshaped(zopSelectSmooth, Flat({0, 0, 9, 9}, kPixel8, 100), 2))(4, 4), 0);
}

TEST(SelectStroke, LiesInsideOutsideOrOnTheOutline) {
    const OwnedLayer layer = Flat({-4, 3, 50, 50}, kPixel8, 0),
                     selection = Flat({15, 10, 40, 40}, kPixel8, 255);
    const auto across = [&](int32_t width, int32_t position) {
        const StrokeParams params{width, position, 0x0000FF, 0, selection};
        // The layer begins at -4, so the selection's first column, 15, is column 19 of the image
        // and the fifth value listed.
        return RowOfImage(ImageOf(zopSelectStroke(layer, &params, nullptr, nullptr)), 20, 15, 8);
    };
    // Full red becomes grey 76. The opacity of 0 is out of range and counts as 100 percent.
    EXPECT_THAT(across(3, kStrokeCentred), ElementsAre(0, 0, 0, 76, 76, 76, 0, 0));
    EXPECT_THAT(across(0, kStrokeCentred), ElementsAre(0, 0, 0, 0, 76, 0, 0, 0));
    EXPECT_THAT(across(3, kStrokeInside), ElementsAre(0, 0, 0, 0, 76, 76, 76, 0));
    // Position 5 is limited to the last one, outside.
    EXPECT_THAT(across(3, 5), ElementsAre(0, 76, 76, 76, 0, 0, 0, 0));
}

TEST(SelectStroke, SharesCoverageWithTheLayerUnlessItIsLocked) {
    const OwnedLayer layer = Flat({0, 0, 2, 1}, kPixel24, 0), selection = Flat({0, 0, 2, 1}, kPixel8, 255);
    AttachMask(layer, RowLayer(kPixel8, {0, 255}));
    const StrokeParams params{1, kStrokeInside, 0x0064FF, 50, selection};
    for (int32_t isLocked : {0, 1}) {
        Expect(SetPropertyOf(layer, kLayerCoverageLock, isLocked));
        const OwnedLayer stroked = Made(zopSelectStroke(layer, &params, nullptr, nullptr));
        // The first pixel was hidden by the mask, so it takes the stroke's colour whole; the
        // second was opaque and takes half of it. Colours change even under a lock, which only
        // keeps the mask as it was.
        EXPECT_THAT(Image(stroked).samples, ElementsAre(0, 100, 255, 0, 50, 128));
        EXPECT_THAT(Image(MaskOf(stroked)).samples, ElementsAre(isLocked ? 0 : 128, 255));
    }
}

TEST(Feather, FadesTowardsBlackAndShowsNoTiles) {
    // The radius is raised to 1. In the first column about 70 percent of the bell lies on the
    // layer, and 178 is that share of 255.
    EXPECT_THAT(RowOfImage(Image(Reshaped(zopFeather, Flat({0, 0, 9, 9}, kPixel8, 255), 0)), 4, 0, 5),
                ElementsAre(178, 240, 254, 255, 255));
    const OwnedLayer stripes = Image(1800, 80, kPixel24, [](int32_t x, int32_t, int32_t channel) {
                                   return channel ? 255 : x % 100;
                               }).ToLayer();
    // Radius 10 is the last to use the bell; 11 gives boxes with an odd side and 13 boxes with an
    // even one.
    for (int32_t radius : {10, 11, 13}) {
        const Image soft(Reshaped(zopFeather, stripes, radius));
        // The stripes repeat every 100 columns, so both stretches must match wherever the tiles
        // happen to end. Row 40 is out of reach of the black above and below.
        EXPECT_EQ(RowOfImage(soft, 40, 1550, 100), RowOfImage(soft, 40, 550, 100));
        EXPECT_EQ(soft(900, 40, kGreen), 255);
        EXPECT_NEAR(soft(radius, 40, kGreen), 217, 3); // one deviation inside
        EXPECT_EQ(soft(3, 40, kRed), soft(3, 40, kGreen));
    }
}

TEST(SoftEdge, TakesTheLowestOfEightRays) {
    const Image plain(MaskOf(Reshaped(zopSoftEdge, Flat({3, 3, 50, 40}, kPixel24, 9), 4)));
    // Rays of width 4 have 5 samples. At the corner one of them is on the layer, 255 / 5 = 51; in
    // column 2 the ray to the left has three, 153.
    EXPECT_THAT((Samples{plain(0, 0), plain(2, 20), plain(20, 20), plain(46, 20)}),
                ElementsAre(51, 153, 255, 51));

    const OwnedLayer layer = WithNoiseMask(NoiseLayer({5, 5, 63, 45}, kPixel24));
    const Image mask(MaskOf(layer));
    // The rays of 70 are longer than the layer in either direction.
    for (int32_t width : {0, 5, 70}) {
        const OwnedLayer soft = Reshaped(zopSoftEdge, layer, width);
        EXPECT_TRUE(Image(soft) == Image(layer));
        EXPECT_TRUE(Image(MaskOf(soft)) ==
                    Image(mask.width, mask.height, kPixel8,
                          [&](int32_t x, int32_t y, int32_t) { return LowestRay(mask, x, y, width); }))
            << width;
    }
}

INSTANTIATE_TEST_SUITE_P(
    Outlines, EveryOperation,
    testing::Values(
        RowOf("SelectExpand", kGrey8 | kPalette8, zopSelectExpand, 1)
            .Limits(zopSelectExpand, {INT32_MIN, INT32_MAX})
            .With(&OperationRow::stores, Stores::kFailures),
        RowOf("SelectBorder", kGrey8, zopSelectBorder, 4).Limits(zopSelectBorder, {INT32_MIN, INT32_MAX}),
        RowOf("SelectSmooth", kGrey8, zopSelectSmooth, 6).Limits(zopSelectSmooth, {INT32_MIN, INT32_MAX}),
        StrokeRow(), FeatherRow("FeatherByBell", 4), FeatherRow("FeatherByBoxes", 13),
        RowOf("SoftEdge", kGrey8 | kColor24, zopSoftEdge, 60)
            .Limits(zopSoftEdge, {INT32_MIN, INT32_MAX})
            .With(&OperationRow::stores, Stores::kUnlessFailed)),
    NameOfRow);
