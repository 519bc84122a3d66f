/*
 * Checks how layers come out when a picture is merged at a zoom: which reduced copy is taken, what
 * its pixels hold, and how masks, unwritten parts and effects come through the scaling. PictureOf
 * wraps a layer in a picture and Shown merges it, and the result is compared with bytes worked out
 * from what the layer stores at that moment. A reduced copy that was not renewed after a change
 * therefore shows up as a difference.
 */
#include "imaging/document/masks.h"
#include "imaging/render/layer_drawing.h"
#include "imaging/render/stack_drawing.h"
#include "imaging/render/zoom_levels.h"
#include "imaging/test_objects.h"

#include <gtest/gtest.h>

namespace {

// Halves a picture the slow way: the mean of every two by two pixels, channel by channel, rounded
// down. Bytes 1, 2, 2 and 2 add up to 7, and 7 >> 2 gives 1. Both sides must be even, or the means
// would reach into the next row or past the end.
Bytes Halved(const Bytes& pixels, int32_t width, int32_t height) {
    Bytes half;
    for (int y = 0; y < height; y += 2)
        for (int x = 0; x < width; x += 2)
            for (int i = 0; i < 3; ++i) {
                const auto at = [&](int dx, int dy) { return pixels[((y + dy) * width + x + dx) * 3 + i]; };
                half.push_back(static_cast<uint8_t>((at(0, 0) + at(1, 0) + at(0, 1) + at(1, 1)) >> 2));
            }
    return half;
}

HandleGuard<ZelPicture> PictureOf(CLayer& layer) {
    HandleGuard<ZelPicture> picture = NewPicture();
    Find<CPicture>(picture)->width = layer.rect.right;
    Find<CPicture>(picture)->height = layer.rect.bottom;
    Find<CPicture>(picture)->InsertLayer(layer, 0);
    return picture;
}

Bytes Shown(ZelPicture* picture, ZoomFactor zoom, int32_t quality = 0) {
    const HandleGuard merged(
        zelMergeLayers(picture, zoom.numerator, zoom.denominator, nullptr, nullptr, quality, nullptr));
    return StoredPixels(*Find<CLayer>(merged));
}

// The rest is the zoom times two to the level, left unreduced, and must not pass 1: 2/9 doubles to
// 4/9 and 8/9, and 16/9 would be too much. 1/5000 stops at level 10 although 2048/5000 would still
// fit, so 10 is the last level.
TEST(ZoomLevels, AreChosenByTheZoom) {
    struct {
        ZoomFactor zoom;
        int32_t level;
        ZoomFactor rest;
    } const cases[] = {{{1, 3}, 1, {2, 3}}, {{1, 4}, 2, {4, 4}},           {{3, 4}, 0, {3, 4}},
                       {{2, 9}, 2, {8, 9}}, {{1, 5000}, 10, {1024, 5000}}, {{2, 1}, 0, {2, 1}}};
    for (const auto& test : cases) {
        const LevelChoice choice = ChooseLevel(test.zoom);
        EXPECT_EQ(choice.level, test.level);
        EXPECT_EQ(choice.rest.numerator, test.rest.numerator);
        EXPECT_EQ(choice.rest.denominator, test.rest.denominator);
    }
}

// Reduced pictures show means, also after a part of the picture changed, and follow the mask.
TEST(ZoomLevels, ShowMeansOfWhatTheLayerHasNow) {
    CLayer& layer = NoiseLayer({0, 0, 640, 512}, kPixel24, 256, 1);
    const HandleGuard picture = PictureOf(layer);
    // A zoom of 1/4 takes level 2, which is halved twice and rounded at both steps; a single mean
    // over four by four pixels could differ.
    const auto expected = [&] { return Halved(Halved(StoredPixels(layer), 640, 512), 320, 256); };
    EXPECT_EQ(Shown(picture, {1, 4}), expected());
    layer.FillPixels({300, 200, 310, 210}, 0x123456);
    EXPECT_EQ(Shown(picture, {1, 4}), expected());
    EXPECT_EQ(Shown(picture, {1, 2}), Halved(StoredPixels(layer), 640, 512));

    CLayer* mask = CLayer::Make(layer.rect).release();
    mask->bitsPerPixel = kPixel8;
    mask->FillPixels(mask->Bounds(), 255);
    AttachMask(layer, mask);
    EXPECT_EQ(Shown(picture, {1, 4}), expected());
    // Hides the top four rows, which at 1/4 are the whole first row of 160 pixels. It shows the
    // white that the merge was filled with, while pixel 160, the first of the next row, still
    // shows the layer.
    mask->FillPixels({0, 0, 640, 4}, 0);
    const Bytes white(160 * 3, 255), shown = Shown(picture, {1, 4});
    EXPECT_TRUE(std::equal(white.begin(), white.end(), shown.begin()));
    EXPECT_EQ(shown[160 * 3], expected()[160 * 3]);
}

// With one colour all over the layer, means of its own pixels give that colour again; anything
// taken in from outside its uneven edges would move the first byte away from 0x40.
TEST(ZoomLevels, HaveAllPixelsOfLayersAtOddPlaces) {
    CLayer& layer = NoiseLayer({3, 5, 100, 90}, kPixel24, 32, 1);
    layer.FillPixels(layer.Bounds(), 0x405060);
    const HandleGuard picture = PictureOf(layer);
    for (int level = 1; level <= 3; ++level) {
        const CZoomLevel* reduced = PrepareLevel(layer, level, {0, 0, 100, 100});
        const Bytes pixels = StoredPixels(*reduced);
        for (size_t i = 0; i < pixels.size(); i += 3)
            ASSERT_EQ(pixels[i], 0x40) << "level " << level << ", pixel " << i / 3;
    }
}

// The layer is 400 wide, so 200 and 100 find the copies halved once and twice, while 201 and the
// full width find none. At a quarter the rectangle shrinks to {10, 0, 110, 25}, and the mask's
// copy has to lie in the same place.
TEST(ZoomLevels, AreHandedOutByWidth) {
    CLayer& layer = NoiseLayer({40, 0, 440, 100}, kPixel24, 256, 1);
    const HandleGuard picture = PictureOf(layer);
    AttachMask(layer, &NoiseLayer(layer.rect, kPixel8, 256, 2));
    EXPECT_EQ(zelGetlayerZCache(layer.Handle(), 400), nullptr);
    EXPECT_EQ(zelGetlayerZCache(layer.Handle(), 201), nullptr);
    EXPECT_EQ(zelGetlayerZCache(nullptr, 10), nullptr);
    ZelLayer* const half = zelGetlayerZCache(layer.Handle(), 200);
    ZelLayer* const quarter = zelGetlayerZCache(layer.Handle(), 100);
    EXPECT_EQ(StoredPixels(*Find<CLayer>(half)), Halved(StoredPixels(layer), 400, 100));
    EXPECT_TRUE(AreEqual(Find<CLayer>(quarter)->rect, {10, 0, 110, 25}));
    EXPECT_TRUE(AreEqual(Find<CLayer>(zelLayerGetMask(quarter, nullptr))->rect, {10, 0, 110, 25}));
}

// A mean of two palette indices would name an unrelated colour, so the copy keeps the top left
// pixel of every two by two. Rows are 64 wide, so row 2y begins at y * 128.
TEST(ZoomLevels, OfPalettesPickPixels) {
    CLayer& layer = NoiseLayer({0, 0, 64, 64}, kPixel8, 256, 1);
    layer.palette = zelHeapAlloc(nullptr, sizeof(LayerPalette), 0);
    const HandleGuard picture = PictureOf(layer);
    const Bytes pixels = StoredPixels(layer), half = StoredPixels(*PrepareLevel(layer, 1, {0, 0, 32, 32}));
    for (int y = 0; y < 32; ++y)
        for (int x = 0; x < 32; ++x)
            ASSERT_EQ(half[y * 32 + x], pixels[y * 128 + x * 2]);
}

// Smooth scaling mixes pixels, and masks of every kind with them.
TEST(LayerDrawing, ScalesMasksSmoothlyWithTheirLayer) {
    // The kinds are a mask of the layer's own, an extra mask, and both at once with the same
    // content.
    for (int kind = 0; kind < 3; ++kind) {
        CLayer& layer = NoiseLayer({0, 0, 64, 64}, kPixel24, 16, 1);
        layer.FillPixels(layer.Bounds(), 0);
        CLayer* mask = CLayer::Make(layer.rect).release();
        mask->bitsPerPixel = kPixel8;
        mask->FillPixels(mask->Bounds(), 255);
        mask->FillPixels({0, 0, 32, 64}, 0);
        if (kind == 0)
            AttachMask(layer, mask);
        else
            SetExtraMask(layer, mask->Handle(), kObjectExternLayer);
        if (kind == 2)
            AttachMask(layer, mask->Clone(true).release());
        const HandleGuard picture = PictureOf(layer);
        // The mask's edge at column 32 lands at 32 * zoom. Around it the coverage may only rise,
        // and at least zoom - 1 values must lie strictly between 0 and 255, so 7 at a zoom of 8;
        // picking pixels would give a hard step with none.
        for (int zoom : {3, 8}) {
            const HandleGuard merged(zelMergeLayers(picture, zoom, 1, nullptr, nullptr, 1, nullptr));
            const Bytes coverage = StoredPixels(*Find<CLayer>(merged)->Mask());
            const int width = 64 * zoom;
            const auto at = [&](int x) { return coverage[30 * width + x]; };
            EXPECT_EQ(at(30 * zoom), 0);
            EXPECT_EQ(at(34 * zoom), 255);
            int soft = 0;
            for (int x = 30 * zoom; x < 34 * zoom; ++x) {
                soft += at(x) > 0 && at(x) < 255;
                EXPECT_LE(at(x), at(x + 1));
            }
            EXPECT_GE(soft, zoom - 1);
        }
    }
}

// Only the left half is written, so the right half must stay the white of the merge: at 1:1, at a
// level that fits exactly, at one with a rest of 2/3, and enlarged.
TEST(LayerDrawing, LeavesOutWhatWasNeverWritten) {
    CLayer* layer = CLayer::Make({0, 0, 512, 256}).release();
    layer->FillPixels({0, 0, 256, 256}, 0);
    const HandleGuard picture = PictureOf(*layer);
    for (ZoomFactor zoom : {ZoomFactor{1, 1}, {1, 2}, {1, 3}, {3, 2}}) {
        const Bytes shown = Shown(picture, zoom, 1);
        EXPECT_EQ(shown.front(), 0);
        EXPECT_EQ(shown.back(), 255);
    }
}

TEST(LayerDrawing, ShowsEffectsInPlaceOfPixels) {
    CLayer& layer = NoiseLayer({0, 0, 600, 400}, kPixel24, 256, 1);
    const HandleGuard picture = PictureOf(layer);
    struct Context {
        RECT got;
        bool works = true;
    } context;
    LayerEffect effect{&context, 1, [](ZelLayer* part, void* user) -> ZelLayer* {
                           auto context = static_cast<Context*>(user);
                           context->got = Find<CLayer>(part)->rect;
                           if (!context->works)
                               return nullptr;
                           ZelLayer* const result = zelCloneLayer(part, 0, nullptr);
                           Find<CLayer>(result)->FillPixels(Find<CLayer>(part)->Bounds(), 0x010203);
                           return result;
                       }};
    const LayerEffect* address = &effect;
    layer.SetProperty(kLayerEffect, &address, sizeof(address));
    Bytes shown = Shown(picture, {1, 1});
    EXPECT_EQ((Bytes{shown[0], shown[1], shown[2]}), (Bytes{1, 2, 3}));
    EXPECT_TRUE(AreEqual(context.got, layer.rect));
    shown = Shown(picture, {1, 4});
    EXPECT_EQ(shown, [&] {
        Bytes all;
        for (int i = 0; i < 150 * 100; ++i)
            all.insert(all.end(), {1, 2, 3});
        return all;
    }());
    EXPECT_TRUE(AreEqual(context.got, {0, 0, 150, 100}));
    // The merge before dropped what the effect had made, so the effect is asked again and its null
    // counts.
    context.works = false; // the layer is shown as it is
    EXPECT_EQ(Shown(picture, {1, 1}), StoredPixels(layer));
}

// This effect hands back the very layer it gets, so only the way of scaling can change the result.
// Smooth scaling needs both a quality other than 0 and the picture's property; either alone gives
// the plain pixels.
TEST(LayerDrawing, ScalesEffectsSmoothlyOnlyForPicturesThatWantIt) {
    CLayer& layer = NoiseLayer({0, 0, 600, 300}, kPixel24, 256, 1);
    const HandleGuard picture = PictureOf(layer);
    const Bytes plain = Shown(picture, {2, 3}, 0), smooth = Shown(picture, {2, 3}, 1);
    const LayerEffect nothing{nullptr, 1, [](ZelLayer* part, void*) { return part; }};
    const LayerEffect* address = &nothing;
    layer.SetProperty(kLayerEffect, &address, sizeof(address));
    EXPECT_EQ(Shown(picture, {2, 3}, 1), plain);
    const int32_t yes = 1;
    zelSetPictureProperty(picture, kPictureSmoothEffects, &yes, sizeof(yes), 0);
    EXPECT_EQ(Shown(picture, {2, 3}, 1), smooth);
    EXPECT_EQ(Shown(picture, {2, 3}, 0), plain);
}

} // namespace
