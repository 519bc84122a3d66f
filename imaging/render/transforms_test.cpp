/*
 * Turns, scales and copies layers through the exported functions and checks the pixels, masks and
 * outlines that come out. Noise layers are compared with a mix of four pixels worked out in the
 * test itself; plainly coloured layers show edges, halves and positions. Several tests merge the
 * transformed layer into another one, because an outline only shows its effect once it is drawn.
 * The last test covers the resizing of bitmaps, which places its samples differently.
 */
#include "imaging/document/masks.h"
#include "imaging/render/layer_blending.h"
#include "imaging/render/transforms.h"
#include "imaging/test_files.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

// Points are rows multiplied from the left: x' = c * x - s * y + dx and y' = s * x + c * y + dy,
// with the shift in the last row. As y points down, a positive angle turns clockwise on the
// screen.
TransformMatrix Turn(double degrees, double x, double y) {
    const double angle = degrees * M_PI / 180, c = std::cos(angle), s = std::sin(angle);
    return {{c, s, 0, -s, c, 0, x, y, 1}};
}

HandleGuard<ZelLayer> Transformed(const CLayer& layer, const TransformMatrix& matrix,
                                  const RECT* crop = nullptr) {
    return HandleGuard(zelCropTransform(layer.Handle(), crop, &matrix, 1, 0));
}

TEST(Transform, ByTheIdentityCopiesLayerAndMask) {
    const Owned<CLayer> layer(&NoiseLayer({3, 4, 90, 60}, kPixel24, 32, 1));
    AttachMask(*layer, &NoiseLayer(layer->rect, kPixel8, 32, 2));
    const HandleGuard copy = Transformed(*layer, {{1, 0, 0, 0, 1, 0, 0, 0, 1}});
    EXPECT_EQ(StoredPixels(*Find<CLayer>(copy)), StoredPixels(*layer));
    EXPECT_EQ(StoredPixels(*Find<CLayer>(copy)->Mask()), StoredPixels(*layer->Mask()));
}

// Every pixel is the mean of the four around its place, weighted in 1/256.
TEST(Transform, MixesFourPixels) {
    for (int32_t bits : {kPixel8, kPixel24, kPixel48}) {
        const Owned<CLayer> layer(&NoiseLayer({0, 0, 80, 70}, bits, 33, 3));
        const Bytes pixels = StoredPixels(*layer);
        const int size = BytesPerPixel(bits);
        const TransformMatrix matrix = Turn(30, 20.25, -7.5);
        const HandleGuard turned = Transformed(*layer, matrix);
        const CLayer& result = *Find<CLayer>(turned);
        const Bytes found = StoredPixels(result);
        const double c = matrix.m[0], s = matrix.m[1];
        int checked = 0, wrong = 0;
        for (int y = result.rect.top; y < result.rect.bottom; ++y)
            for (int x = result.rect.left; x < result.rect.right; ++x) {
                // Goes back from the centre of a result pixel: the shift is taken off, then the
                // turn is undone with the transposed matrix. The half is added on this side only,
                // so a whole u means exactly one source column.
                const double dx = x + 0.5 - 20.25, dy = y + 0.5 + 7.5;
                const double u = c * dx + s * dy, v = c * dy - s * dx;
                const int column = static_cast<int>(std::floor(u)), row = static_cast<int>(std::floor(v));
                // Without a right and a lower neighbour there are no four pixels to mix, so the
                // last column, 79, and the last row, 69, are left out.
                if (column < 0 || row < 0 || column >= 79 || row >= 69)
                    continue;
                const int fx = static_cast<int>((u - column) * 256), fy = static_cast<int>((v - row) * 256);
                const uint8_t* p = &pixels[(row * 80 + column) * size];
                const uint8_t* q = p + 80 * size;
                for (int i = 0; i < size; ++i) {
                    // The weights add up to 256 * 256, which the shift by 16 takes out again. With
                    // fx = 64, fy = 128, an upper pair of 100 and 200 and a lower pair of 0: 32000
                    // * 128 >> 16 = 62. Each byte is mixed on its own, at 48 bits too.
                    const int mean = ((p[i] * (256 - fx) + p[i + size] * fx) * (256 - fy) +
                                      (q[i] * (256 - fx) + q[i + size] * fx) * fy) >>
                                     16;
                    const int at =
                        ((y - result.rect.top) * WidthOf(result.rect) + x - result.rect.left) * size + i;
                    wrong += std::abs(found[at] - mean) > 1; // places may differ in their last digit
                    ++checked;
                }
            }
        // Guards against a loop that skips everything. A turn keeps the area, so about 79 * 69 =
        // 5451 pixels qualify, enough even at one byte each.
        EXPECT_GT(checked, 5000);
        EXPECT_EQ(wrong, 0);
    }
}

TEST(Transform, LeavesSoftEdgesThatCanBecomePixels) {
    auto layer = CLayer::Make({0, 0, 60, 40});
    // Only the third byte of each pixel is set, so the loop below can tell the layer from the
    // white of its corners, which would also show in the second byte.
    layer->FillPixels(layer->Bounds(), 0x0000FF);
    const HandleGuard turned = Transformed(*layer, Turn(20, 30, 10));
    CLayer& result = *Find<CLayer>(turned);
    ASSERT_TRUE(result.IsVectorMasked());
    const auto draw = [&] {
        auto target = CLayer::Make(result.rect);
        target->FillPixels(target->Bounds(), 0);
        EXPECT_EQ(zelMergeLayersEx(target->Handle(), turned, nullptr), 0);
        return StoredPixels(*target);
    };
    const Bytes asOutline = draw();
    int soft = 0, full = 0;
    for (size_t i = 2; i < asOutline.size(); i += 3) {
        soft += asOutline[i] > 0 && asOutline[i] < 255;
        full += asOutline[i] == 255;
        ASSERT_EQ(asOutline[i - 1], 0); // nothing of the white around it
    }
    EXPECT_GT(soft, 150);
    // The turned rectangle keeps its area of 60 * 40 = 2400, and the tolerance allows for the soft
    // pixels along its edges.
    EXPECT_NEAR(full, 2400, 150);
    EXPECT_EQ(LayerPixels(result), StoredPixels(result)); // the outline is the mask's alone

    // Turns the outline into a mask of pixels. The drawing must not change by a single byte, and a
    // second call finds no outline left and reports an argument error.
    EXPECT_EQ(zelLayerRaster(turned), 0);
    EXPECT_FALSE(result.IsVectorMasked());
    EXPECT_TRUE(AreEqual(result.Mask()->rect, result.rect));
    EXPECT_EQ(draw(), asOutline);
    EXPECT_EQ(zelLayerRaster(turned), kImagingArgument);
}

// A moved, cloned or zoomed outline stays on its layer.
TEST(Transform, OutlinesFollowTheirLayer) {
    auto layer = CLayer::Make({0, 0, 60, 40});
    layer->FillPixels(layer->Bounds(), 0x0000FF);
    HandleGuard picture = NewPicture();
    CPicture& stack = *Find<CPicture>(picture);
    stack.width = stack.height = 200;
    const TransformMatrix matrix = Turn(45, 60, 5);
    stack.InsertLayer(*Find<CLayer>(zelTransform(layer->Handle(), &matrix, 0, 0)), 0);
    const auto shown = [](ZelPicture* from, int32_t zoom) {
        const HandleGuard merged(zelMergeLayers(from, zoom, 1, nullptr, nullptr, 0, nullptr));
        const CLayer& all = *Find<CLayer>(merged);
        return std::pair{StoredPixels(*all.Mask()), WidthOf(all.rect)};
    };
    const auto [before, width] = shown(picture, 1);
    RECT rect = stack.Layer(1)->rect;
    zelRectOffset(&rect, 20, 30);
    zelSetLayerProperty(stack.LayerHandle(1), kLayerRect, &rect, sizeof(rect), 0);
    // The mask has a rectangle of its own, so moving the layer alone would leave the outline
    // behind.
    zelSetLayerProperty(stack.Layer(1)->mask, kLayerRect, &rect, sizeof(rect), 0); // as hosts do
    const Bytes after = shown(picture, 1).first;
    // A move by 20 columns and 30 rows shifts each entry by 30 * width + 20. What wraps round the
    // end of a row is empty, as the shape stays clear of the right border.
    EXPECT_TRUE(std::equal(before.begin(), before.end() - 30 * width - 20, after.begin() + 30 * width + 20));
    const HandleGuard copy(zelClonePicture(picture, 1, nullptr));
    EXPECT_EQ(shown(copy, 1).first, after);
    const Bytes twice = shown(picture, 2).first;
    int differing = 0;
    for (int y = 0; y < 400; ++y)
        for (int x = 0; x < 400; ++x)
            differing += twice[y * 400 + x] != after[y / 2 * width + x / 2];
    // At zoom 2 each pixel of the full size fills a square of two by two, so halving the
    // coordinates finds it again.
    EXPECT_EQ(differing, 0);
}

TEST(Transform, RefusesWhatIsTooLargeOrEmpty) {
    auto layer = CLayer::Make({0, 0, 1000, 10});
    layer->FillPixels(layer->Bounds(), 0);
    // The first matrix makes 1000 pixels 60000 wide; the second has a NaN, for which no bounds
    // make sense.
    const TransformMatrix large{{60, 0, 0, 0, 1, 0, 0, 0, 1}}, endless{{NAN, 1, 0, 1, 1, 0, 0, 0, 1}};
    const RECT outside{-10, -10, 0, 0};
    EXPECT_EQ(Transformed(*layer, large), nullptr);
    EXPECT_EQ(Transformed(*layer, endless), nullptr);
    // The turned layer lies near column 500, far from this crop, so nothing is left of it.
    EXPECT_EQ(Transformed(*layer, Turn(10, 500, 0), &outside), nullptr);
    EXPECT_EQ(zelTransform(layer->Handle(), nullptr, 0, 0), nullptr);
}

// Much of the source for few pixels.
TEST(Transform, MakesSmallLayersOfLargeOnes) {
    // The 63 million source pixels exceed the 2^25 that are held at once, so the drawing has to go
    // in portions.
    auto layer = CLayer::Make({0, 0, 9000, 7000});
    layer->FillPixels(layer->Bounds(), 0x102030);
    layer->FillPixels({4500, 0, 9000, 7000}, 0x405060);
    for (const TransformMatrix& matrix :
         {TransformMatrix{{0.01, 0, 0, 0, 0.01, 0, 0, 0, 1}}, {{0, 0.01, 0, -0.01, 0, 0, 70, 0, 1}}}) {
        const HandleGuard small = Transformed(*layer, matrix);
        const Bytes pixels = StoredPixels(*Find<CLayer>(small));
        EXPECT_EQ(pixels.size(), 90u * 70 * 3);
        EXPECT_EQ(pixels.front(), 0x10);
        EXPECT_EQ(pixels[pixels.size() - 3], 0x40);
    }
}

TEST(BitmapResize, MixesNeighboursWithinTheBitmap) {
    const HandleGuard bitmap(zelCreateDibLayer(0, 0, 2, 2, nullptr));
    const int32_t bits = kPixel8;
    zelSetLayerProperty(bitmap, kLayerBitsPerPixel, &bits, sizeof(bits), 0);
    const uint8_t pixels[] = {0, 100, 200, 100};
    zelSetLayerBits(pixels, bitmap, 0, 0, 2, 2, 2, -1);
    const HandleGuard grey(zelDibLayerLinearResize(bitmap, kPixel8, 4, 4));
    EXPECT_EQ(StoredPixels(*Find<CLayer>(grey)),
              (Bytes{0, 50, 100, 100, 100, 100, 100, 100, 200, 150, 100, 100, 200, 150, 100, 100}));
    const HandleGuard colors(zelDibLayerLinearResize(bitmap, kPixel24, 1, 1));
    // The one pixel is taken at place 0, so it is the first pixel and not the mean of all four.
    EXPECT_EQ(StoredPixels(*Find<CLayer>(colors)), (Bytes{0, 0, 0}));
    // An ordinary layer is refused, even though its size would do.
    EXPECT_EQ(zelDibLayerLinearResize(NewLayer(2, 2), kPixel24, 1, 1), nullptr);
}

} // namespace
