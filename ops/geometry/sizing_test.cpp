// Formats, cropping, filling, scaling and views.
#include "ops/geometry/geometry.h"
#include "ops/test_operations.h"

#include <cmath>

namespace {

// Gives the conversion the signature that the table below uses, with the mode behind a pointer; a
// null pointer becomes mode -1.
ZelLayer* Convert(ZelLayer* layer, const int32_t* mode, FilterProgress* progress, int32_t* error) {
    return zopConvertLayer(layer, mode ? *mode : -1, progress, error);
}

// The shape starts 5 pixels left of the layer and is 305 wide, but the fill stops at 256. A layer
// that is wide enough thus meets a covered and an uncovered part.
ZelLayer* CropToStripes(ZelLayer* layer, FilterProgress*, int32_t* error) {
    const RECT rect = RectOf(layer);
    const OwnedLayer shape =
        Made(zelCreateLayer(rect.left - 5, rect.top, rect.left + 300, rect.top + 200, nullptr));
    Expect(SetPropertyOf(shape, kLayerBitsPerPixel, kPixel8));
    Expect(FillPixels(shape, {0, 0, 256, 256}, 200));
    return zopCropLayer(layer, shape, error);
}

// The shape needs memory too.
ZelLayer* Crop(ZelLayer* layer, FilterProgress* progress, int32_t* error) {
    return AnswerOr<ZelLayer*>(nullptr, [&] { return CropToStripes(layer, progress, error); });
}

// The rows of the table go through here except CropResize, which picks the nearest pixel and so
// stores failures.
OperationRow Quiet(OperationRow row) {
    return row.With(&OperationRow::stores, Stores::kRefusals);
}

class View {
public:
    // The picture is 500 by 50 and the view 200 by 100, which leaves 300 pixels to scroll across
    // and none down.
    View() : picture_(zelCreatePicture(nullptr)), view_(zelCreateView(nullptr, nullptr)) {
        Expect(SetPropertyOf(picture_, kPictureWidth, 500));
        Expect(SetPropertyOf(picture_, kPictureHeight, 50));
        Expect(SetPropertyOf(view_, kViewPicture, picture_));
        Expect(SetPropertyOf(view_, kViewRect, RECT{0, 0, 200, 100}));
    }
    // This body runs before picture_ is destroyed, so the view goes before the picture it refers
    // to.
    ~View() { zelDestroyView(view_); }

    operator ZelView*() const { return view_; }
    Samples Origin() const { return {PropertyOf(view_, kViewScroll).x, PropertyOf(view_, kViewScroll).y}; }

private:
    OwnedPicture picture_;
    ZelView* view_;
};

} // namespace

// The grey weights do not add up to the full range: white comes to 251, a full first sample to 31,
// a full third one to 78. From 48 bits the high bytes count, so 0xFF00, 0xFF, 0xFF is 255, 0, 0
// and gives 31, stored as 31 * 257 to fill both bytes.
TEST(Conversion, KnownValues) {
    struct {
        int32_t mode, bits;
        Samples before, after;
    } const cases[] = {
        {kConvertTo8, 24, {255, 255, 255, 255, 0, 0, 0, 0, 255}, {251, 31, 78}},
        {kConvertTo8, 16, {0x12FF}, {0x12}},
        {kConvertTo16, 8, {0x7F}, {0x7F7F}},
        {kConvertTo16, 48, {0xFF00, 0xFF, 0xFF}, {31 * 257}},
        {kConvertTo24, 8, {9}, {9, 9, 9}},
        {kConvertTo24, 48, {0x12FF, 0x3400, 0x5680}, {0x12, 0x34, 0x56}},
        {kConvertTo48, 24, {1, 2, 3}, {0x0101, 0x0202, 0x0303}},
    };
    for (const auto& [mode, bits, before, after] : cases)
        EXPECT_EQ(SamplesOf(zopConvertLayer(RowLayer(bits, before), mode, nullptr, nullptr)), after);

    int32_t error = 0;
    EXPECT_THAT(SamplesOf(zopConvertLayer24ToGray(RowLayer(24, {0, 0, 255}), &error)), ElementsAre(78));
    EXPECT_EQ(zopConvertLayer24ToGray(RowLayer(16, {0}), &error), nullptr);
    EXPECT_EQ(error, 0);
}

// Index 5 gives 5, 10, 15, while index 6 comes out black instead of failing the conversion.
TEST(Conversion, LooksIndicesUpAndLeavesThePaletteBehind) {
    const OwnedLayer layer = RowLayer(8, {5, 6});
    GivePalette(layer, 6);
    const OwnedLayer color = Made(zopConvertLayer(layer, kConvertTo24, nullptr, nullptr));
    EXPECT_THAT(Image(color).samples, ElementsAre(5, 10, 15, 0, 0, 0));
    EXPECT_EQ(PropertyOf(color, kLayerPalette), nullptr);
}

// 17 rows make three strips of up to 8 rows, so the reports are a third, two thirds and the whole.
TEST(Conversion, TellsOfStrips) {
    Listener listener;
    ImageOf(zopConvertLayer(NoiseLayer({0, 0, 50, 17}, 24), kConvertTo8, &listener, nullptr));
    EXPECT_THAT(listener.positions, ElementsAre(33, 66, 100));
}

// The layer covers columns 10 to 13 and the shape 11 to 14, which leaves 11 to 13 with the samples
// 2 and 3. With the layer's own mask the coverage is 255 * 128 / 255 = 128 and 128 * 128 / 255 =
// 64. Moved to 13, the shape no longer overlaps the layer, and there is no result.
TEST(Crop, MultipliesTheShapeIntoTheMask) {
    const OwnedLayer layer = RowLayer(8, {1, 2, 3}), shape = RowLayer(8, {128, 128, 255});
    MoveLayer(layer, 10, 4);
    MoveLayer(shape, 11, 4);
    const OwnedLayer plain = Made(zopCropLayer(layer, shape, nullptr));
    EXPECT_THAT(EdgesOf(RectOf(plain)), ElementsAre(11, 4, 13, 5));
    EXPECT_THAT(Image(plain).samples, ElementsAre(2, 3));
    EXPECT_THAT(Image(MaskOf(plain)).samples, ElementsAre(128, 128));

    AttachMask(layer, RowLayer(8, {0, 255, 128}));
    EXPECT_THAT(Image(MaskOf(Made(zopCropLayer(layer, shape, nullptr)))).samples, ElementsAre(128, 64));
    MoveLayer(shape, 13, 4);
    EXPECT_EQ(zopCropLayer(layer, shape, nullptr), nullptr);
}

// The area starts at column 1, so pixel 0 stays. An area value of 1 paints as strongly as 255.
// Pixel 1 is covered and takes half of 50, 100, 200 over black. Pixel 2 is uncovered, so its old
// colour does not count and it takes the whole colour; its coverage becomes 128, or stays 0 under
// the lock.
TEST(Fill, PaintsInsideTheAreaAndCoversUnlessLocked) {
    const OwnedLayer layer = RowLayer(24, {0, 0, 0, 0, 0, 0, 0, 0, 0}), area = RowLayer(8, {1, 255});
    AttachMask(layer, RowLayer(8, {9, 255, 0}));
    MoveLayer(area, 1, 0);
    const FillColorParams half{200, 100, 50, 50, area};
    for (int32_t lock : {0, 1}) {
        Expect(SetPropertyOf(layer, kLayerCoverageLock, lock));
        const OwnedLayer result = Made(zopFillColor(layer, &half, nullptr, nullptr));
        EXPECT_THAT(Image(result).samples, ElementsAre(0, 0, 0, 25, 50, 100, 50, 100, 200));
        EXPECT_THAT(Image(MaskOf(result)).samples, ElementsAre(9, 255, lock ? 0 : 128));
    }
    // A fourth value of 0 paints at full strength. Red comes to 76 here, not to the 78 of the
    // conversions.
    const FillColorParams red{255, 0, 0, 0, nullptr};
    EXPECT_THAT(SamplesOf(zopFillColor(RowLayer(8, {3}), &red, nullptr, nullptr)), ElementsAre(76));
}

// Left -7 by 5/2 rounds down to -18, and 30 columns become 75, which ends at 57. One pixel by 1/3
// stays one pixel. In the last case 44999 * 50000 no longer fits 32 bits, so a product that is too
// narrow would show at the right end.
TEST(Resize, NearestPicksByTheFractionAlsoInAWidePanorama) {
    for (auto [rect, scale, place] :
         {std::tuple{RECT{7, 3, 62, 48}, ResizeParams{1, 2, 1, 4, 0}, Samples{3, 0, 30, 11}},
          {{-7, 0, 23, 20}, {5, 2, 3, 1, 0}, {-18, 0, 57, 60}},
          {{0, 0, 1, 1}, {1, 3, 1, 3, 0}, {0, 0, 1, 1}},
          {{0, 0, 50000, 2}, {45000, 50000, 1, 1, 0}, {0, 0, 45000, 2}}}) {
        const OwnedLayer layer = WithNoiseMask(NoiseLayer(rect, kPixel24));
        const OwnedLayer result = Made(zopResize(layer, &scale, nullptr, nullptr));
        EXPECT_EQ(EdgesOf(RectOf(result)), place);
        for (auto [from, to] :
             {std::pair<ZelLayer*, ZelLayer*>{layer, result}, {MaskOf(layer), MaskOf(result)}}) {
            const Image before(from), after(to);
            EXPECT_TRUE(after == Image(after.width, after.height, after.bits,
                                       [&, &scale = scale](int64_t x, int y, int channel) {
                                           return before(x * scale.xDen / scale.xNum,
                                                         y * scale.yDen / scale.yNum, channel);
                                       }));
        }
    }
}

// The same image is scaled from two layers, the second made with {256, 256}, which is larger than
// its 90 by 70 pixels. Equal results mean that seams between blocks leave no trace.
TEST(Resize, TheEnginesKernelsShowNoBlocks) {
    const Image image(NoiseLayer({0, 0, 90, 70}, kPixel24));
    for (int32_t mode : {kResizeLinear, kResizeByArea}) {
        const ResizeParams scale{1, 3, 5, 4, mode};
        EXPECT_EQ(ImageOf(zopResize(image.ToLayer({9, 9}), &scale, nullptr, nullptr)),
                  ImageOf(zopResize(image.ToLayer({}, {256, 256}), &scale, nullptr, nullptr)));
    }
}

TEST(Resize, TheEnginesKernelsFollowAWidePanoramaToItsEnd) {
    // Falls from 200 to 0 over 800 columns and rises again over the next 800, a quarter per
    // column. The 2.5 allowed below thus amounts to about 10 source columns.
    const auto zigzag = [](double x) { return std::abs(std::fmod(x / 4, 400) - 200); };
    const OwnedLayer layer =
        Image(50000, 3, kPixel8, [&](int32_t x, auto...) { return zigzag(x); }).ToLayer({}, {256, 256});
    for (int32_t mode : {kResizeLinear, kResizeByArea})
        for (int32_t width : {12000, 45000, 59000}) {
            const ResizeParams scale{width, 50000, 1, 1, mode};
            const Image scaled = ImageOf(zopResize(layer, &scale, nullptr, nullptr));
            ASSERT_EQ(scaled.width, width);
            for (int32_t x = 0; x < width; ++x)
                ASSERT_NEAR(scaled(x, 1), zigzag(x * 50000.0 / width), 2.5)
                    << mode << " " << width << " " << x;
        }
}

// At twice the size the layer is 80 by 60, with its corner at 60, 20 in the picture. Less that
// corner, inPicture is {-25, 6, 50, 40}, so its first 25 columns are empty. The Ex call takes it
// as layer coordinates, where 110 lies beyond 80, and gives null.
TEST(CropResize, MakesAPartOfTheWholeResult) {
    const OwnedLayer layer = WithNoiseMask(NoiseLayer({30, 10, 70, 40}, kPixel24));
    for (int32_t mode : {kResizeNearest, kResizeLinear}) {
        const ResizeParams twice{2, 1, 2, 1, mode};
        const Image whole = ImageOf(zopResize(layer, &twice, nullptr, nullptr));
        const auto part = [&](RECT rect) {
            return Image(WidthOf(rect), HeightOf(rect), 24, [&](int32_t x, int32_t y, int32_t channel) {
                return x + rect.left < 0 ? 0 : whole(x + rect.left, y + rect.top, channel);
            });
        };
        const CropResizeParams inLayer{{5, 6, 50, 40}, twice}, inPicture{{35, 26, 110, 60}, twice};
        EXPECT_EQ(ImageOf(zopCropResizeLayerEx(layer, &inLayer, nullptr, nullptr)), part(inLayer.rect));
        EXPECT_EQ(ImageOf(zopCropResizeLayer(layer, &inPicture, nullptr, nullptr)), part({-25, 6, 50, 40}));
        EXPECT_EQ(zopCropResizeLayerEx(layer, &inPicture, nullptr, nullptr), nullptr);
    }
}

// The right edge 99 is clipped to the layer's width of 40, and the corner 5, 6 lies at 35, 16 in
// the picture. Pixel 30, 13 of the cut is therefore 35, 19 of the layer. The mode does not matter
// at 1/1.
TEST(CropResize, UnscaledCutsLayerAndMaskInPlace) {
    const OwnedLayer layer = WithNoiseMask(NoiseLayer({30, 10, 70, 40}, kPixel8));
    const CropResizeParams params{{5, 6, 99, 20}, {1, 1, 1, 1, kResizeByArea}};
    const OwnedLayer result = Made(zopCropResizeLayer(layer, &params, nullptr, nullptr));
    EXPECT_THAT(EdgesOf(RectOf(result)), ElementsAre(35, 16, 70, 30));
    EXPECT_EQ(Image(result)(30, 13), Image(layer)(35, 19));
    EXPECT_EQ(Image(MaskOf(result))(30, 13), Image(MaskOf(layer))(35, 19));

    RECT rect{-1, 1, 3, 3};
    const ZoomFactor half{1, 2};
    // Rounds outwards, -0.5 to -1, 0.5 to 0 and 1.5 to 2, with one rectangle as both input and
    // output.
    zopCalcResizeRect(&rect, &rect, &half, &half);
    EXPECT_THAT(EdgesOf(rect), ElementsAre(-1, 0, 2, 2));
}

// At zoom 2 the point 100, 50 lies at 200, 100, so the origin moves to 100, 50 to keep it under
// the anchor. The same zoom again and the zoom 0/1 leave the origin there, though the call still
// answers 1.
TEST(Views, ZoomKeepsThePointUnderTheAnchor) {
    const View view;
    const POINT anchor{100, 50};
    for (ZoomFactor zoom : {ZoomFactor{2, 1}, {2, 1}, {0, 1}}) {
        EXPECT_EQ(zopZoomView(view, &zoom, &anchor), 1);
        EXPECT_THAT(view.Origin(), ElementsAre(100, 50));
    }
    const ZoomFactor closer{4, 1};
    zopZoomView(view, &closer, nullptr);
    EXPECT_THAT(view.Origin(), ElementsAre(100, 50));
    EXPECT_EQ(PropertyOf(view, kViewZoom).numerator, 4);
}

// A press at 400 and a move to 370 scroll by 30. The move to 450 would pass the left edge, and the
// origin stays at 30. The release at 10 asks for more than there is and stops at 300. A move
// before the press scrolls nothing, nor does a release with no move since the press.
TEST(Views, ADragScrollsWithinThePicture) {
    constexpr uint32_t kMove = 0x200, kDown = 0x201, kUp = 0x202;
    const View view;
    struct {
        uint32_t message;
        int32_t x, answer, origin;
    } const steps[] = {{kMove, 400, 0, 0}, {kDown, 400, 0, 0},  {kMove, 370, 1, 30}, {kMove, 450, 1, 30},
                       {kUp, 10, 1, 300},  {kDown, 10, 0, 300}, {kUp, 50, 0, 300}};
    for (const auto& step : steps) {
        // Both halves hold the same number, so the mouse moves down as well; the second origin
        // stays 0 because the picture is lower than the view.
        EXPECT_EQ(zopPanProc(view, step.message, 0, step.x | step.x << 16), step.answer);
        EXPECT_THAT(view.Origin(), ElementsAre(step.origin, 0));
    }
}

// Mode 77 stands under Limits and not under Refuses, since zopResize takes the nearest pixel for
// an unknown mode; 4/4 with 9/9 is a scale that keeps the size. CropResizeEx asks for 30 by 30
// pixels at 30 times the size, which fits even a layer of one pixel.
INSTANTIATE_TEST_SUITE_P(
    Sizing, EveryOperation,
    testing::ValuesIn(std::vector<OperationRow>{
        Quiet(RowOf("ConvertTo8", kGrey16 | kColor24, Convert, kConvertTo8).Refuses(Convert, {4})),
        Quiet(RowOf("ConvertTo16", kGrey8 | kColor48, Convert, kConvertTo16)),
        Quiet(RowOf("ConvertTo24", kGrey8 | kPalette8 | kColor48, Convert, kConvertTo24)),
        Quiet(RowOf("ConvertTo48", kColor24, Convert, kConvertTo48)),
        Quiet(RowOf("Crop", kAnyFormat, Crop).With(&OperationRow::cancels, false)),
        Quiet(RowOf("Fill", kGrey8 | kColor24, zopFillColor, {255, 120, 0, 60, nullptr})
                  .Limits(zopFillColor, {{1, 2, 3, 100, nullptr}, {1, 2, 3, 255, nullptr}})),
        Quiet(RowOf("ResizeNearest", kAnyFormat, zopResize, {3, 2, 2, 3, kResizeNearest})
                  .Limits(zopResize,
                          {{INT32_MAX, 1, 1, 1, 0}, {1, INT32_MAX, 1, INT32_MAX, 77}, {4, 4, 9, 9, 1}})
                  .Refuses(zopResize, {{0, 1, 1, 1, 0}, {1, 1, 1, -1, 0}})),
        Quiet(RowOf("ResizeLinear", kAnyFormat, zopResize, {3, 2, 3, 2, kResizeLinear})
                  .Limits(zopResize, {{1, INT32_MAX, 1, INT32_MAX, kResizeLinear}})),
        Quiet(RowOf("ResizeByArea", kAnyFormat, zopResize, {1, 3, 1, 3, kResizeByArea})
                  .Limits(zopResize, {{1, INT32_MAX, 1, INT32_MAX, kResizeByArea}})),
        RowOf("CropResize", kAnyFormat, zopCropResizeLayer, {{0, 0, 200, 100}, {2, 1, 2, 1, kResizeNearest}})
            .Limits(zopCropResizeLayer, {{{INT32_MIN, INT32_MIN, INT32_MAX, INT32_MAX}, {1, 1, 1, 1, 0}},
                                         {{9, 9, 0, 0}, {1, 2, 1, 2, 0}},
                                         {{-9, -9, 9, 9}, {INT32_MAX, 1, INT32_MAX, 1, kResizeLinear}},
                                         {{-9, -9, 9, 9}, {1, INT32_MAX, 1, INT32_MAX, 0}}})
            .Refuses(zopCropResizeLayer, {{{0, 0, 9, 9}, {0, 0, 0, 0, 0}}})
            .With(&OperationRow::stores, Stores::kFailures),
        Quiet(RowOf("CropResizeEx", kAnyFormat, zopCropResizeLayerEx,
                    {{0, 0, 30, 30}, {30, 1, 30, 1, kResizeLinear}})),
    }),
    NameOfRow);
