// Matrices, mirroring and both kinds of rotation.
#include "ops/geometry/geometry.h"
#include "ops/test_operations.h"

#include <cmath>

namespace {

// Checks mapping of rectangles, mirroring, rotation by whole degrees and rotation by fractional
// angles. Most layer tests build noise, run one operation and compare each result pixel with the
// source pixel that a small function names for it. Others compare edges, progress or single
// samples worked out by hand. The adapters near the top give operations one common call shape,
// which the table at the end passes to the tests shared by all operations.
constexpr RECT kPlace{10, 20, 110, 70};
constexpr SIZE kPicture{300, 200};

// The last five fields start at zero. The rotation writes the normalised angle and the new picture
// size into the struct, so each call needs a fresh one.
RotateParams Degrees(int32_t angle, SIZE picture = kPicture) {
    return {angle, picture.cx, picture.cy, 0, 0, 0, 0, 0};
}

// The layer and its mask both hold, at (x, y), what the source has at from(x, y).
void ExpectMoved(ZelLayer* source, ZelLayer* result, const std::function<POINT(int32_t x, int32_t y)>& from) {
    // The expected size comes from the result itself, so this finds misplaced pixels but not a
    // wrong position in the picture. Callers that care about position check the edges separately.
    const RECT bounds = BoundsOf(result);
    const Image before(source);
    EXPECT_TRUE(Image(result) ==
                Image(bounds.right, bounds.bottom, before.bits, [&](int x, int y, int channel) {
                    return before(from(x, y).x, from(x, y).y, channel);
                }));
    // The mask must follow the same mapping as the pixels, so the same function is applied to it.
    if (MaskOf(source))
        ExpectMoved(MaskOf(source), MaskOf(result), from);
}

OwnedPicture PictureOfTwoLayers() {
    OwnedPicture picture(zelCreatePicture(nullptr));
    Expect(SetPropertyOf(picture, kPictureWidth, kPicture.cx));
    Expect(SetPropertyOf(picture, kPictureHeight, kPicture.cy));
    Insert(picture, NoiseLayer(kPlace, kPixel24));
    // This layer touches the left edge, so mirroring in a picture 300 wide moves its left edge
    // from 0 to 270. The first layer goes from 10 to 190.
    Insert(picture, WithNoiseMask(NoiseLayer({0, 0, 30, 30}, kPixel24)));
    Expect(SetPropertyOf(picture, kPictureCurrentLayer, 1));
    return picture;
}

ZelLayer* RotateWhole(ZelLayer* layer, const int32_t* angle, FilterProgress* progress, int32_t* error) {
    // The picture is taken to end where the layer ends. A null angle becomes null parameters,
    // which lets the shared tests see how the operation refuses them.
    RotateParams params = Degrees(angle ? *angle : 0, {RectOf(layer).right, BoundsOf(layer).bottom});
    return zopRotateLayer(layer, angle ? &params : nullptr, progress, error);
}

// A layer that comes back without pixels counts as none.
ZelLayer* RotateFine(ZelLayer* layer, RotateSpec* turn, FilterProgress* progress, int32_t* status) {
    // Nine pixels more on each side leave room for corners that swing out of the old rectangle.
    const RECT rect = Inflated(RectOf(layer), 9, 9);
    int32_t code = 0;
    ZelLayer* result = zopRotateLayerEx(&rect, layer, turn, progress, &code);
    // A code still at zero means the result is passed on as it is. Otherwise the layer that came
    // back must have no block at its origin; it is destroyed here and the caller gets null with
    // the code.
    if (code == 0)
        return result;
    EXPECT_FALSE(HasBlockAt(result, {0, 0}));
    zelDestroyLayer(result);
    if (status)
        *status = code;
    return nullptr;
}

// The progress and error arguments go unused, which is why the table row says that this operation
// neither cancels nor has an error pointer.
ZelLayer* Transform(ZelLayer* layer, const TransformRecord* record, FilterProgress*, int32_t*) {
    return zopTransformEx2(layer, nullptr, record);
}

} // namespace

TEST(Matrices, MapRectanglesToTheirBounds) {
    const auto mapped = [](auto map, RECT rect, TransformMatrix matrix) {
        // The same rectangle is input and output, so each case also covers mapping in place.
        const int32_t bottom = map(&rect, &rect, matrix.m);
        EXPECT_EQ(bottom, rect.bottom);
        return EdgesOf(rect);
    };
    // The shift by (-0.5, 0.5) gives 0.5, 2.5, 2.5, 4.5, which rounds outward to 0, 2, 3, 5.
    EXPECT_THAT(mapped(zopTransformRect, {1, 2, 3, 4}, {{1, 0, 0, 0, 1, 0, -0.5, 0.5, 1}}),
                ElementsAre(0, 2, 3, 5));
    EXPECT_THAT(mapped(zopTransformRect, {0, 0, 9, 9}, {{-1, 0, 0, 0, 1, 0, 0, 0, 1}}),
                ElementsAre(-9, 0, 0, 9));
    // The matrix sends (x, y) to (2y + 4, 2x). Going back, x is half the old y, 0 to 5, and y is
    // (old x - 4) / 2, also 0 to 5.
    EXPECT_THAT(mapped(zopUntransformRect, {4, 0, 14, 10}, {{0, 2, 0, 2, 0, 0, 4, 0, 1}}),
                ElementsAre(0, 0, 5, 5));
    // An all-zero matrix has no inverse; the expected answer is an empty rectangle at the origin.
    EXPECT_THAT(mapped(zopUntransformRect, {0, 0, 9, 9}, {}), ElementsAre(0, 0, 0, 0));
}

TEST(Rotation, RightAnglesMoveWholePixelsAndTheMask) {
    struct {
        int32_t angle, normalised;
        Samples place, size;
        // Takes a pixel of the result, counted from the layer's own corner, to its source pixel in
        // the 100 by 50 layer.
        POINT (*from)(int32_t x, int32_t y);
    } const cases[] = {
        {360,
         0,
         {10, 20, 110, 70},
         {300, 200},
         [](int x, int y) {
             return POINT{x, y};
         }},
        {450,
         90,
         {20, 190, 70, 290},
         {200, 300},
         [](int x, int y) {
             // The first pixel of the result comes from (99, 0), the old top right corner, so the
             // turn is counterclockwise. The old right edge at 110 becomes the top at 300 - 110 =
             // 190.
             return POINT{99 - y, x};
         }},
        {180,
         180,
         {190, 130, 290, 180},
         {300, 200},
         [](int x, int y) {
             return POINT{99 - x, 49 - y};
         }},
        {-90,
         270,
         {130, 10, 180, 110},
         {200, 300},
         [](int x, int y) {
             // Here the first pixel comes from (0, 49), the old bottom left corner. The old bottom
             // at 70 becomes the left edge at 200 - 70 = 130.
             return POINT{y, 49 - x};
         }},
    };
    for (int32_t bits : {8, 16, 24, 32, 48})
        for (const auto& turn : cases) {
            const OwnedLayer layer = WithNoiseMask(NoiseLayer(kPlace, bits));
            RotateParams params = Degrees(turn.angle);
            const OwnedLayer result = Made(zopRotateLayer(layer, &params, nullptr, nullptr));
            EXPECT_EQ(params.angle, turn.normalised);
            EXPECT_EQ(EdgesOf(RectOf(result)), turn.place);
            EXPECT_EQ((Samples{params.newWidth, params.newHeight}), turn.size);
            ExpectMoved(layer, result, turn.from);
        }
}

TEST(Rotation, AboutACentreKeepsThatPointInPlace) {
    // The centre is (-40, 20), outside the layer. Its edges lie 50 and 150 to the right of that
    // point, so after a quarter turn they lie 50 and 150 above it: 20 - 150 = -130 and 20 - 50 =
    // -30.
    RotateParams params{90, 300, 200, 0, 0, -40, 20, 1};
    const OwnedLayer result = Made(zopRotateLayer(NoiseLayer(kPlace, 8), &params, nullptr, nullptr));
    EXPECT_THAT(EdgesOf(RectOf(result)), ElementsAre(-40, -130, 10, -30));
}

TEST(Rotation, OtherAnglesTurnCounterClockwiseAndStartAtTheOrigin) {
    const Image rightIsBright(100, 100, kPixel24, [](int32_t x, auto...) { return x < 80 ? 50 : 200; });
    RotateParams params = Degrees(45, {100, 100});
    const OwnedLayer result = Made(zopRotateLayer(rightIsBright.ToLayer(), &params, nullptr, nullptr));
    // The diagonal of the square is about 141.4, which has to fit in whole pixels.
    EXPECT_THAT((Samples{params.newWidth, params.newHeight}), ElementsAre(142, 142));
    EXPECT_THAT(EdgesOf(RectOf(result)), ElementsAre(0, 0, 142, 142));
    const Image colors(result), mask(MaskOf(result));
    // The bright right edge turns up and to the right, so (99, 43) is bright and (99, 99) is not;
    // a clockwise turn would swap them. The pixel at (5, 5) lies outside the turned square, so its
    // mask is 0.
    EXPECT_THAT((Samples{colors(99, 43), colors(99, 99), mask(71, 71), mask(5, 5)}),
                ElementsAre(200, 50, 255, 0));
}

TEST(Rotation, OfAWidePanorama) {
    // The layer starts at the origin, so the picture size that the adapter derives is exactly the
    // layer's size.
    const OwnedLayer layer = NoiseLayer({0, 0, 50000, 5}, kPixel24, 1, {256, 256});
    const int32_t angle = 90;
    ExpectMoved(layer, Made(RotateWhole(layer, &angle, nullptr, nullptr)), [](int x, int y) {
        return POINT{49999 - y, x};
    });
}

TEST(Rotation, StraightensAWidePanoramaUpToItsFarEnd) {
    const OwnedLayer layer = BlankLayer({0, 0, 50000, 30}, kPixel8, {256, 256});
    Expect(FillPixels(layer, BoundsOf(layer), 50));
    // A mark of 4 by 4 pixels around (49900, 15), level with the centre of the layer at (25000,
    // 15).
    Expect(FillPixels(layer, {49898, 13, 49902, 17}, 200));
    RotateParams params = Degrees(1, {50000, 30});
    const OwnedLayer result = Made(zopRotateLayer(layer, &params, nullptr, nullptr));
    EXPECT_THAT((Samples{params.newWidth, params.newHeight}), ElementsAre(49994, 904));
    // The mark was 24,900 pixels right of the centre, which is now at (24997, 452).
    const PixelBuffer colors({49893, 17, 49898, 18}, 1), coverage(colors.rect, 1);
    ReadPixels(result, colors);
    ReadPixels(MaskOf(result), coverage);
    EXPECT_THAT((Samples{colors.data[0], colors.data[4], coverage.data[4]}), ElementsAre(200, 50, 255));
}

TEST(Flip, MirrorsWithinThePictureAndTellsOfStrips) {
    const OwnedLayer layer = WithNoiseMask(NoiseLayer({10, 20, 110, 37}, kPixel24));
    Expect(SetPropertyOf(layer, kLayerContentKind, kContentText));
    Listener listener;
    const FlipParams across{1, 300, 200}, down{0, 300, 200};
    const OwnedLayer mirrored = Made(zopFlipLayer(layer, &across, &listener, nullptr));
    EXPECT_THAT(EdgesOf(RectOf(mirrored)), ElementsAre(190, 20, 290, 37));
    // The 17 rows go in strips of eight, with the pixels filling the first half of the progress
    // and the mask the second. Eight rows of 34 make 23 percent, sixteen make 47, and the mask
    // starts at 50.
    EXPECT_THAT(listener.positions, ElementsAre(0, 23, 47, 50, 73, 97));
    // Mirrored text is no longer editable text, so the result must count as plain pixels.
    EXPECT_EQ(PropertyOf(mirrored, kLayerContentKind), kContentRaster);
    ExpectMoved(layer, mirrored, [](int x, int y) { return POINT{99 - x, y}; });

    const OwnedLayer upsideDown = Made(zopFlipLayer(layer, &down, nullptr, nullptr));
    EXPECT_THAT(EdgesOf(RectOf(upsideDown)), ElementsAre(10, 163, 110, 180));
    ExpectMoved(layer, upsideDown, [](int x, int y) { return POINT{x, 16 - y}; });
}

TEST(WholePictures, AreReplacedAllOrNotAtAll) {
    const std::function<int32_t(ZelPicture*, FilterProgress*)> calls[] = {
        [](ZelPicture* picture, FilterProgress* progress) {
            const FlipParams params{1, kPicture.cx, kPicture.cy};
            return zopFlipPicture(picture, &params, progress, nullptr);
        },
        [](ZelPicture* picture, FilterProgress* progress) {
            RotateParams params = Degrees(180);
            return zopRotatePicture(picture, &params, progress, nullptr);
        }};
    for (const auto& call : calls) {
        const OwnedPicture done = PictureOfTwoLayers(), cancelled = PictureOfTwoLayers();
        const auto left = [](const OwnedPicture& picture, int32_t position) {
            return RectOf(zelGetLayer(picture, position, nullptr)).left;
        };
        Listener whole, cancelling;
        EXPECT_EQ(call(done.get(), &whole), 1);
        // Half a turn and a flip across move the left edges alike, so both calls share these
        // numbers.
        EXPECT_THAT((Samples{left(done, 1), left(done, 2), PropertyOf(done.get(), kPictureCurrentLayer)}),
                    ElementsAre(190, 270, 1));
        // Cancelling at the very last question is the hardest case: work on earlier layers is done
        // by then, yet no layer of the picture may have changed.
        cancelling.cancelsAt = whole.questions;
        EXPECT_EQ(call(cancelled.get(), &cancelling), 0);
        EXPECT_THAT((Samples{left(cancelled, 1), left(cancelled, 2)}), ElementsAre(10, 0));
    }
}

TEST(FineRotation, StoresTheClockwiseAngle) {
    // The stored angle is 360 less the angle brought into one turn: 3690 is 90 past ten turns and
    // gives 270. An infinite angle counts as none. The angle is stored even without rectangles.
    for (auto [angle, stored] : {std::pair{0.0, 360.0}, {-30.5, 30.5}, {3690, 270}, {INFINITY, 360}}) {
        RotateSpec turn{angle, 0, 0};
        zopRotateRect(nullptr, nullptr, &turn);
        EXPECT_EQ(turn.angle, stored);
    }
}

TEST(FineRotation, ARightAngleIsExact) {
    const OwnedLayer layer = WithNoiseMask(NoiseLayer({0, 0, 40, 40}, kPixel24));
    // The centre is the middle of the square, so the turned layer covers the same rectangle. The
    // second call gets its own copy because a call may rewrite the angle.
    RotateSpec turn{90, 20, 20}, again = turn;
    const RECT rect = RectOf(Made(zopCreateRotateLayer(layer, &turn)));
    EXPECT_THAT(EdgesOf(rect), ElementsAre(0, 0, 40, 40));
    ExpectMoved(layer, Made(zopRotateLayerEx(&rect, layer, &again, nullptr, nullptr)), [](int x, int y) {
        return POINT{39 - y, x};
    });
}

TEST(FineRotation, WithoutATurnChangesNothing) {
    const OwnedLayer layer = WithNoiseMask(NoiseLayer(kPlace, kPixel24));
    for (double angle : {0.0, 360.0, -720.0}) {
        // The centre is off the pixel grid, so rounding around it would show as a shift.
        RotateSpec turn{angle, 100.1, 33.3}, again = turn;
        RECT rect{};
        zopRotateRect(&rect, &kPlace, &turn);
        EXPECT_EQ(EdgesOf(rect), EdgesOf(kPlace));
        ExpectMoved(layer, Made(zopRotateLayerEx(&rect, layer, &again, nullptr, nullptr)), [](int x, int y) {
            return POINT{x, y};
        });
    }
}

TEST(FineRotation, MixesNeighboursAndSoftensTheEdge) {
    // Column x of the first row comes from (0.866 x, 0.5 x).
    const Image ramp(3, 9, kPixel8, [](int32_t x, auto...) { return 100 * x; });
    RotateSpec turn{30, 0.5, 0.5};
    const RECT rect{0, 0, 5, 1};
    const OwnedLayer result = Made(zopRotateLayerEx(&rect, ramp.ToLayer(), &turn, nullptr, nullptr));
    // Column 1 reads at 0.866 and gives 87, column 2 at 1.732 gives 173. Column 3 reads at 2.598,
    // past the last column's centre, so it keeps the colour 200 and only about 0.4 of the
    // coverage. Column 4 is wholly outside.
    EXPECT_THAT(Image(result).samples, ElementsAre(0, 87, 173, 200, 0));
    EXPECT_THAT(Image(MaskOf(result)).samples, ElementsAre(255, 255, 255, 103, 0));
}

// Whole-degree rotation has two rows because its paths differ: at 90 degrees it is expected to ask
// the listener whether to go on, at 7 degrees it is not.
INSTANTIATE_TEST_SUITE_P(
    Turning, EveryOperation,
    testing::ValuesIn(std::vector<OperationRow>{
        RowOf("Transform", kAnyFormat, Transform, {{{0.9, 0.1, 0, 0.3, 0.8, 0, 0, 0, 1}}, 1, 0, 0})
            .Limits(Transform, {{}, {{{1e300, 1, 0, NAN, 1, 0, 0, 0, 1}}, 0, 0, -1}})
            .With(&OperationRow::hasErrorPointer, false)
            .With(&OperationRow::cancels, false),
        RowOf("RotateRightAngle", kAnyFormat, RotateWhole, 90)
            .Limits(zopRotateLayer, {{270, INT32_MAX, INT32_MIN, 0, 0, INT32_MIN, INT32_MAX, 1},
                                     {180, 9, 9, 0, 0, INT32_MIN, INT32_MAX, 1}})
            .With(&OperationRow::hasErrorPointer, false),
        RowOf("Rotate", kAnyFormat, RotateWhole, 7)
            .Limits(zopRotateLayer,
                    {{INT32_MIN, INT32_MAX, INT32_MAX, 0, 0, 0, 0, 0}, {1, 0, 0, 0, 0, 0, 0, 0}})
            .With(&OperationRow::hasErrorPointer, false)
            .With(&OperationRow::cancels, false),
        RowOf("RotateFine", kAnyFormat, RotateFine, {7.5, 20, 10})
            .Limits(RotateFine, {{1e300, 1e300, -1e300}, {NAN, NAN, 0}})
            .With(&OperationRow::stores, Stores::kStatus),
        RowOf("Flip", kAnyFormat, zopFlipLayer, {1, 100, 100})
            .Limits(zopFlipLayer, {{0, INT32_MAX, INT32_MIN}})
            .With(&OperationRow::stores, Stores::kStatus),
    }),
    NameOfRow);
