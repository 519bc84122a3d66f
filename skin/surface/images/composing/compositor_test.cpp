/*
 * Checks the compositor in two ways. A recording callback shows which pieces are cut and which
 * layers reach the callback, and the real drawing functions show whether the pixels come out
 * right. The last test compares random stacks with a plain calculation for each pixel, so it also
 * catches gaps and pieces that overlap.
 */
#include "skin/surface/images/composing/compositor.h"

#include "skin/surface/images/composing/layer_drawing.h"
#include "skin/surface/images/kinds/solid_image.h"
#include "skin/surface/images/test_images.h"

#include <array>
#include <random>

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// The value is a colour or an alpha depending on the flag, which is set first.
ObjectRef Solid(uint32_t value, bool isColor) {
    ObjectRef image = ObjectRef::New(kClassSolidImage);
    Send(image, kImageSetColor, isColor);
    Send(image, kImageSetValue, value);
    return image;
}

using Piece = std::array<int, 4>; // x, y, width, height

// The callback is not told how many spans it gets, so the number of layers travels along in here.
struct Recorder {
    std::vector<Piece> pieces;
    std::vector<std::vector<bool>> drawn; // which layers have an image
    size_t layers;
};

Recorder Composite(const std::vector<LayerEntry>& layers, RECT target) {
    Recorder recorder = {{}, {}, layers.size()};
    CompositeLayers(
        layers, target,
        [](const LayerSpan* spans, const POINT* origin, const SIZE* size, void* user) {
            // The lambda captures nothing, as it has to convert to a plain function pointer, so
            // the recorder comes in through the user pointer.
            auto& recorder = *static_cast<Recorder*>(user);
            recorder.pieces.push_back({origin->x, origin->y, size->cx, size->cy});
            recorder.drawn.emplace_back();
            for (size_t i = 0; i < recorder.layers; i++)
                recorder.drawn.back().push_back(spans[i].image != nullptr);
        },
        &recorder);
    return recorder;
}

class CompositorTest : public ImagesTest {
protected:
    ObjectRef target = NewPixelImage({20, 20}, true);
    ObjectRef color = Solid(0x102030, true);
    ObjectRef opaque = Solid(255, false);
    ObjectRef half = Solid(128, false);
    ObjectRef clear = Solid(0, false);
};

TEST_F(CompositorTest, CutsWhereALayerChanges) {
    EXPECT_THAT(Composite({{target, 0, 0, 1}}, {2, 3, 20, 20}).pieces, ElementsAre(Piece{2, 3, 18, 17}));
    // Left equals right, so the target has no width and the callback is never called. The same
    // holds for an empty list of layers below.
    EXPECT_THAT(Composite({{target, 0, 0, 1}}, {5, 5, 5, 9}).pieces, IsEmpty());
    EXPECT_THAT(Composite({}, {0, 0, 9, 9}).pieces, IsEmpty());

    // A small picture in the middle: each pixel is drawn once, the upper and left pieces first.
    ObjectRef small = NewPixelImage({4, 6}, false);
    const RECT all = {0, 0, 4, 6};
    Send(small, kImageSetVisible, 0, &all);
    const Recorder recorder =
        Composite({{color, 0, 0, 0}, {small, 8, 5, 0}, {target, 0, 0, 1}}, {0, 0, 20, 20});
    // The first piece ends at row 5, where the small picture begins. The row from there is cut at
    // 8 and 12. Below the picture, at (8, 11), the piece stops at 12 although no layer changes
    // there, because the column to the right is already drawn down to 20.
    EXPECT_THAT(recorder.pieces, ElementsAre(Piece{0, 0, 20, 5}, Piece{0, 5, 8, 15}, Piece{8, 5, 4, 6},
                                             Piece{12, 5, 8, 15}, Piece{8, 11, 4, 9}));
    // Above the small picture its alpha shows nothing, so the colour layer is not locked either
    // and just the target has an image.
    EXPECT_THAT(recorder.drawn[0], ElementsAre(false, false, true));
    EXPECT_THAT(recorder.drawn[2], ElementsAre(true, true, true));
}

TEST_F(CompositorTest, WhatIsHiddenIsLeftOut) {
    // From the bottom: a half transparent pair, an opaque one, a clear one and the target. The
    // search stops at the opaque alpha, so the lowest pair is never examined.
    const std::vector<LayerEntry> layers = {{color, 0, 0, 0},  {half, 0, 0, 0},  {color, 0, 0, 0},
                                            {opaque, 0, 0, 0}, {color, 0, 0, 0}, {clear, 0, 0, 0},
                                            {target, 0, 0, 1}};
    const Recorder recorder = Composite(layers, {0, 0, 20, 20});
    ASSERT_EQ(recorder.drawn.size(), 1u);
    // The opaque pair comes to the top; the one under it and the transparent one are empty.
    EXPECT_THAT(recorder.drawn[0], ElementsAre(false, false, false, false, true, true, true));
}

TEST_F(CompositorTest, PairsAreBlendedInOrder) {
    ObjectRef alpha = NewPixelImage({20, 20}, false);
    const std::vector<LayerEntry> layers = {{color, 0, 0, 0}, {half, 0, 0, 0},   {color, 0, 0, 0},
                                            {half, 0, 0, 0},  {target, 0, 0, 1}, {alpha, 0, 0, 1}};
    // The four layers under the two targets. The drawing function reads this number through the
    // user pointer to find where the targets start.
    int below = 4;
    CompositeLayers(layers, {0, 0, 3, 3}, StackFlatten, &below);
    ImageLock colors(target, kReadPixels);
    ImageLock alphas(alpha, kReadPixels);
    // The first byte is blue, 0x30 or 48. The first pair gives 128 * 48 / 255 = 24, and the second
    // adds 128 * 24 / 255 = 12, so 36 is expected.
    EXPECT_EQ(colors->pixels[0], 24 + 128 * (0x30 - 24) / 255);
    EXPECT_EQ(alphas->pixels[0], 192); // 128 over 128
    // The target area is 3 wide, so the pixel at 3 must be untouched.
    EXPECT_EQ(alphas->pixels[3], 0);
}

// Layers of every kind at random places give the same pixels as when each pixel is drawn by itself.
TEST_F(CompositorTest, DrawsEveryPixelOnce) {
    // The fixed seed makes each run use the same stacks, so the round in a failure message can be
    // repeated.
    std::minstd_rand random(7);
    const auto below = [&](int limit) { return static_cast<int>(random() % limit); };
    constexpr int kWidth = 40, kHeight = 30;
    for (int round = 0; round < 300; round++) {
        ObjectRef picture = NewPixelImage({kWidth, kHeight}, true);
        std::vector<LayerEntry> layers;
        std::vector<ObjectRef> kept;
        std::vector<uint8_t> expected(kWidth * kHeight);
        for (int pair = 0; pair < 5; pair++) {
            const uint8_t blue = static_cast<uint8_t>(below(256));
            // Places start at -5, so pictures may stick out of the target on any side.
            const POINT at = {below(kWidth) - 5, below(kHeight) - 5};
            const SIZE size = {9 + below(kWidth), 9 + below(kHeight)};
            // Never empty: the smallest size is 9, and at worst the part runs from 4 to 5.
            const RECT visible = {below(5), below(5), size.cx - below(5), size.cy - below(5)};
            // Transparent, opaque and in between, so that skipping, hiding and mixing all occur.
            const uint32_t value = std::array{0, 255, 100}[below(3)];
            // Filled for flat alphas too, so the calculation below is the same for both sorts of
            // picture.
            std::vector<uint8_t> mask(static_cast<size_t>(size.cx) * size.cy, static_cast<uint8_t>(value));
            ObjectRef alpha = Solid(value, false);
            if (below(2)) {
                for (uint8_t& each : mask)
                    each = static_cast<uint8_t>(below(256));
                alpha = NewPixelImage(size, false);
                Send(alpha, kImageSetContent, 0, mask.data());
            }
            ObjectRef color = Solid(blue, true);
            for (ZelObject image : {color.Get(), alpha.Get()}) {
                Send(image, kImageSetVisible, 0, &visible);
                layers.push_back({image, at.x, at.y, kReadPixels});
            }
            // The layers hold bare object pointers. Without these references the pictures would be
            // gone before they are drawn.
            kept.insert(kept.end(), {color, alpha});
            for (int y = 0; y < kHeight; y++)
                for (int x = 0; x < kWidth; x++)
                    if (Contains(visible, {x - at.x, y - at.y})) {
                        // Pairs are applied as they are made, bottom first, with integer division
                        // at each step. A pixel of 200 under blue 100 with a share of 100 becomes
                        // 200 - 39 = 161. Drawing it twice would move it further, which is how
                        // overlap is noticed.
                        uint8_t& pixel = expected[y * kWidth + x];
                        const int share = mask[(y - at.y) * size.cx + x - at.x];
                        pixel = static_cast<uint8_t>(pixel + share * (blue - pixel) / 255);
                    }
        }
        layers.push_back({picture, 0, 0, kWritePixels});
        // Five pairs lie under the picture, which is therefore span 10.
        int count = 10;
        CompositeLayers(layers, {0, 0, kWidth, kHeight}, StackPaint, &count);
        ImageLock lock(picture, kReadPixels);
        // Colour pixels take three bytes and only the first, blue, is compared.
        for (int i = 0; i < kWidth * kHeight; i++)
            ASSERT_EQ(lock->pixels[i / kWidth * lock->stride + i % kWidth * 3], expected[i])
                << "round " << round << " at " << i % kWidth << ", " << i / kWidth;
    }
}

} // namespace
