/*
 * Merges the layers of a picture and compares the outcome with pixels worked out another way.
 * Stack builds one awkward picture, with layers that reach over its borders, masks and extra
 * masks, and Reference blends such layers pixel by pixel, from position 1 upwards. The merge at
 * full size is held against Reference; zoomed merges and the drawing into a caller's block are
 * held against a merge at full size. The other tests build small scenes of their own for single
 * rules: when a result has a mask, how an area is rounded, how an overlay colour shows.
 */
#include "imaging/document/masks.h"
#include "imaging/pixels/test_blend_tables.h"
#include "imaging/render/stack_drawing.h"
#include "imaging/test_objects.h"

#include <gtest/gtest.h>

namespace {

// Pictures with everything that can hide a layer.
struct Stack {
    // Two layers reach over the canvas of 150 by 110, one to -7 on the left and one to 130 below,
    // so merging has to clip. Without the ground, rows 0 to 4 are touched by no layer and the
    // merge needs a mask.
    explicit Stack(int32_t bitsPerPixel, bool hasGround) : picture(NewPicture()) {
        CPicture& stack = *Find<CPicture>(picture);
        stack.width = 150;
        stack.height = 110;
        stack.bitsPerPixel = bitsPerPixel;
        stack.showsLevels = 0;
        if (hasGround)
            stack.InsertLayer(NoiseLayer({0, 0, 150, 110}, bitsPerPixel, 64, 1), 0);
        CLayer& masked = NoiseLayer({-7, 5, 90, 80}, bitsPerPixel, 37, 2);
        AttachMask(masked, &NoiseLayer(masked.rect, kPixel8, 37, 3));
        masked.opacity = 200;
        stack.InsertLayer(masked, 0);
        CLayer& seenThrough = NoiseLayer({31, 20, 140, 100}, bitsPerPixel, 50, 4);
        // The extra mask starts at column 40 and the layer at 31. Outside its extra mask a layer
        // is hidden, so columns 31 to 39 of it must not show.
        SetExtraMask(seenThrough, NoiseLayer({40, 10, 120, 90}, kPixel8, 23, 5).Handle(), kObjectExternLayer);
        seenThrough.ExtraMask()->opacity = 128;
        stack.InsertLayer(seenThrough, 0);
        CLayer& both = NoiseLayer({10, 50, 130, 130}, bitsPerPixel, 256, 6);
        AttachMask(both, &NoiseLayer(both.rect, kPixel8, 41, 7)); // blocks unlike the layer's
        SetExtraMask(both, NoiseLayer({0, 60, 100, 120}, kPixel8, 64, 8).Handle(), kObjectExternLayer);
        stack.InsertLayer(both, 0);
    }

    HandleGuard<ZelLayer> Merge(ZoomFactor zoom) const {
        return HandleGuard(
            zelMergeLayers(picture, zoom.numerator, zoom.denominator, nullptr, nullptr, 0, nullptr));
    }

    HandleGuard<ZelPicture> picture;
};

// The merge of 24-bit layers, pixel by pixel and straight from the blend tables.
struct Reference {
    // Starts white and without coverage, which is also what a merge holds where no layer is.
    // Position 1 goes first, because each layer is blended over the result of those below it.
    explicit Reference(const CPicture& picture)
        : width(picture.width), colors(picture.width * picture.height * 3, 255),
          coverage(picture.width * picture.height) {
        for (int32_t position = 1; position <= picture.LayerCount(); ++position)
            Add(*picture.Layer(position), picture.height);
    }

    // The caller says what holds outside the mask or without one: 255 for a mask, so that the
    // layer shows there, and 0 for an extra mask, so that it does not.
    static int CoverageOf(const CLayer* mask, int x, int y, int outside) {
        if (!mask || !zelRectIsPtIn(&mask->rect, x, y))
            return outside;
        uint8_t byte = 0;
        // Stored pixels are counted from the mask's own corner, hence the move by its left and
        // top.
        mask->ReadStoredPixels(&byte, Moved({x, y, x + 1, y + 1}, -mask->rect.left, -mask->rect.top), 1);
        return byte;
    }

    void Add(const CLayer& layer, int32_t height) {
        const Bytes pixels = StoredPixels(layer);
        for (int y = std::max(layer.rect.top, 0); y < std::min(layer.rect.bottom, height); ++y)
            for (int x = std::max(layer.rect.left, 0); x < std::min(layer.rect.right, width); ++x) {
                int covered = CoverageOf(layer.Mask(), x, y, 255), opacity = layer.opacity;
                if (const CLayer* extra = layer.ExtraMask()) {
                    // With a mask, the opacity of the extra mask goes into the coverage; without
                    // one it goes into the layer's opacity. The products are looked up as bytes,
                    // so another grouping could round differently and break the exact comparison.
                    const int factor = CoverageOf(extra, x, y, 0);
                    covered = MulTable[covered][layer.Mask() ? MulTable[extra->opacity][factor] : factor];
                    if (!layer.Mask())
                        opacity = MulTable[extra->opacity][opacity];
                }
                covered = MulTable[opacity][covered];
                uint8_t& under = coverage[y * width + x];
                // The share is this layer's part of the joined coverage. It decides how far the
                // colour moves from what is below towards the layer's pixel.
                const int joined = UnionTable[under][covered], share = RatioTable[covered][joined];
                const size_t at = (y - layer.rect.top) * WidthOf(layer.rect) + x - layer.rect.left;
                for (int i = 0; i < 3; ++i) {
                    uint8_t& color = colors[(y * width + x) * 3 + i];
                    // The shift rounds down, below zero too. With a share of 255, white to black
                    // moves by 255 * -255 >> 8 = -255 and reaches 0, while black to white moves by
                    // 65025 >> 8 = 254 and stops one short.
                    color += (share * (pixels[at * 3 + i] - color)) >> 8;
                }
                under = static_cast<uint8_t>(joined);
            }
    }

    int32_t width;
    Bytes colors, coverage;
};

// Without the ground the coverage varies, so there is something to compare in the mask. The
// colours must agree even where nothing was drawn.
TEST(Merge, BlendsEveryPixelThroughMasksAndExtraMasks) {
    const Stack stack(kPixel24, false);
    const HandleGuard merged = stack.Merge({1, 1});
    const CLayer& layer = *Find<CLayer>(merged);
    const Reference reference(*Find<CPicture>(stack.picture));
    EXPECT_EQ(StoredPixels(layer), reference.colors);
    ASSERT_TRUE(layer.Mask());
    EXPECT_EQ(StoredPixels(*layer.Mask()), reference.coverage);
}

// At any scale, a pixel is what the merge at full size has there.
TEST(Merge, AtAZoomPicksThePixelsOfTheFullSize) {
    for (int32_t bits : {kPixel8, kPixel16, kPixel24, kPixel48})
        for (bool hasGround : {false, true}) {
            const Stack stack(bits, hasGround);
            const HandleGuard full = stack.Merge({1, 1});
            const Bytes pixels = StoredPixels(*Find<CLayer>(full));
            const int size = BytesPerPixel(bits);
            for (ZoomFactor zoom : {ZoomFactor{1, 2}, {2, 5}, {5, 7}, {3, 2}, {4, 1}, {1, 9}}) {
                const HandleGuard scaled = stack.Merge(zoom);
                const CLayer& layer = *Find<CLayer>(scaled);
                // The ground fills the canvas, so only the stack without it leaves anything for a
                // mask to tell.
                EXPECT_EQ(layer.mask != nullptr, !hasGround);
                const Bytes found = StoredPixels(layer);
                int differing = 0;
                for (int y = 0; y < HeightOf(layer.rect); ++y)
                    for (int x = 0; x < WidthOf(layer.rect); ++x) {
                        // Row and column are divided down before the row is multiplied by 150. At
                        // 2/5, pixel 3 comes from 3 * 5 / 2 = 7; at 3/2, pixel 4 comes from 4 * 2
                        // / 3 = 2.
                        const int from = y * zoom.denominator / zoom.numerator * 150 +
                                         x * zoom.denominator / zoom.numerator;
                        differing += !std::equal(&pixels[from * size], &pixels[from * size] + size,
                                                 &found[(y * WidthOf(layer.rect) + x) * size]);
                    }
                EXPECT_EQ(differing, 0) << bits << " bits at " << zoom.numerator << "/" << zoom.denominator;
            }
        }
}

// One spot that is not fully covered is enough for a mask: ten columns beyond the layer, a hidden
// layer, or an opacity of 254. Over a tile nothing stays see-through, so that merge has none.
TEST(Merge, HasAMaskUnlessOpaqueLayersCoverTheArea) {
    struct {
        const char* name;
        RECT area;
        bool isVisible;
        int32_t opacity;
        bool hasMask;
    } const cases[] = {
        {"covered", {0, 0, 50, 50}, true, 255, false},
        {"partly outside", {0, 0, 60, 50}, true, 255, true},
        {"hidden", {0, 0, 50, 50}, false, 255, true},
        {"see-through", {0, 0, 50, 50}, true, 254, true},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.name);
        const HandleGuard picture = NewPicture();
        CLayer& layer = NoiseLayer({0, 0, 50, 50}, kPixel24, 64, 1);
        Find<CPicture>(picture)->InsertLayer(layer, 0);
        layer.isVisible = test.isVisible;
        layer.opacity = static_cast<uint8_t>(test.opacity);
        const HandleGuard merged(zelMergeLayers(picture, 1, 1, nullptr, &test.area, 0, nullptr));
        EXPECT_EQ(Find<CLayer>(merged)->mask != nullptr, test.hasMask);
        const HandleGuard tiled(zelMergeLayers(picture, 1, 1, CheckerTile(), &test.area, 0, nullptr));
        EXPECT_EQ(Find<CLayer>(tiled)->mask, nullptr);
        // With the layer hidden only the tile is seen. The first bytes of the pixels at columns 0,
        // 8 and 9 differ, which proves that its pattern was drawn and not one flat colour.
        if (!test.isVisible) {
            Bytes pixels = StoredPixels(*Find<CLayer>(tiled));
            EXPECT_EQ((Bytes{pixels[0], pixels[8 * 3], pixels[9 * 3]}), (Bytes{255, 198, 206}));
        }
    }
}

TEST(Merge, WhatWasNeverWrittenStaysSeeThrough) {
    auto picture = NewPicture();
    auto found = Find<CPicture>(picture);
    found->width = 512;
    found->height = 256;
    ZelLayer* layer = zelCreateLayer(0, 0, 512, 256, nullptr);
    zelSetLayerBits(nullptr, layer, 0, 0, 256, 256, 0, 0);
    zelInsertLayer(picture, layer, 1);
    const HandleGuard merged(zelMergeLayers(picture, 1, 1, nullptr, nullptr, 0, nullptr));
    CLayer* mask = Find<CLayer>(merged)->Mask();
    ASSERT_TRUE(mask);
    const Bytes coverage = StoredPixels(*mask);
    // Only columns 0 to 255 of the 512 were set, so these two entries of the first row lie on
    // either side of the border.
    EXPECT_EQ(coverage[255], 255);
    EXPECT_EQ(coverage[256], 0);
}

TEST(Merge, OfAZoomedAreaLiesInside) {
    const Stack stack(kPixel24, true);
    const RECT area{1, 1, 5, 5}, none{5, 5, 5, 9};
    const HandleGuard merged(zelMergeLayers(stack.picture, 1, 2, nullptr, &area, 0, nullptr));
    // The area is rounded inwards: 1/2 goes up to 1 and 5/2 down to 2, which leaves a single
    // pixel. An area without width or a zoom with a denominator of 0 gives null.
    EXPECT_TRUE(AreEqual(Find<CLayer>(merged)->rect, {1, 1, 2, 2}));
    EXPECT_EQ(zelMergeLayers(stack.picture, 1, 1, nullptr, &none, 0, nullptr), nullptr);
    EXPECT_EQ(zelMergeLayers(stack.picture, 1, 0, nullptr, &area, 0, nullptr), nullptr);
}

// The caller's block gets what a merge gives, and keeps its pixels where no layer is.
TEST(PictureBits, AreDrawnIntoABlock) {
    const Stack stack(kPixel24, true);
    const RECT area{100, 60, 170, 90};
    for (int32_t kind : {kBlockTopDown, kBlockBottomUp}) {
        auto block = CBlock::MakeFor(area, kPixel24, kind);
        block->FillRect(area, 0x112233);
        EXPECT_EQ(zelGetPictureBits(block.get(), stack.picture, 100, 60, 170, 90, 0), 0);
        // The block belongs to the caller and has to come back in its place and without an owner.
        EXPECT_TRUE(AreEqual(block->rect, area));
        EXPECT_EQ(block->owner, nullptr);
        const RECT covered{100, 60, 150, 90};
        const HandleGuard merged(zelMergeLayers(stack.picture, 1, 1, nullptr, &covered, 0, nullptr));
        Bytes drawn(50 * 30 * 3);
        block->ReadRect(covered, drawn.data(), 150);
        EXPECT_EQ(drawn, StoredPixels(*Find<CLayer>(merged)));
        // Column 160 lies beyond the picture's 150 and keeps the fill, whose highest byte, 0x11,
        // is stored first.
        EXPECT_EQ(*block->Pixel(160, 70), 0x11);
    }
}

// The colour shows where the layer lets it through and where only the extra mask is.
TEST(Overlay, ShowsTheLayerOverAColourThroughItsExtraMask) {
    auto target = CLayer::Make({0, 0, 4, 1});
    target->FillPixels(target->Bounds(), 0);
    auto layer = CLayer::Make({0, 0, 3, 1});
    layer->FillPixels(layer->Bounds(), 0xFFFFFF);
    CLayer* mask = CLayer::Make(layer->rect).release();
    mask->bitsPerPixel = kPixel8;
    const uint8_t shown[] = {255, 0, 128}, seen[] = {255, 255, 0};
    mask->WritePixels(shown, mask->Bounds(), 3);
    AttachMask(*layer, mask);
    CLayer* extra = CLayer::Make({1, 0, 4, 1}).release();
    extra->bitsPerPixel = kPixel8;
    extra->WritePixels(seen, extra->Bounds(), 3);
    SetExtraMask(*layer, extra->Handle(), kObjectExternLayer);
    const int32_t color = 0x102030, isOverlay = 1;
    layer->SetProperty(kLayerBackColor, &color, sizeof(color));
    layer->SetProperty(kLayerOverlay, &isOverlay, sizeof(isOverlay));

    EXPECT_EQ(zelMergeLayersEx(target->Handle(), layer->Handle(), nullptr), 0);
    // Column 0 is outside the extra mask and stays black. In column 1 the mask hides the layer, so
    // the plain colour shows. In column 2 the mask lets half of the white through: 16 + 239 * 128
    // / 255 is about 136, or 0x88. In column 3 the extra mask is 0 and the target stays.
    EXPECT_EQ(StoredPixels(*target), (Bytes{0, 0, 0, 0x10, 0x20, 0x30, 0x88, 0x90, 0x98, 0, 0, 0}));
}

} // namespace
