/*
 * Checks colour conversions against known values and for their rounding loss, histograms against
 * masks, and the random numbers against a fixed sequence.
 */
#include "ops/frame/color_models.h"
#include "ops/frame/histogram.h"
#include "ops/frame/random.h"
#include "ops/test_layers.h"

TEST(ColorModels, KnownColours) {
    EXPECT_EQ(RgbToHls({255, 0, 0}), (Hls{0, 127, 255}));
    // Hue has 255 steps to the circle here, so blue at 240 degrees is 170; HSV below counts in
    // degrees.
    EXPECT_EQ(RgbToHls({0, 0, 255}).hue, 170);
    EXPECT_EQ(HlsToRgb({99, 255, 200}), (Rgb{255, 255, 255}));
    EXPECT_EQ(RgbToHsv({0, 255, 0}), (Hsv{120, 255, 255}));
    EXPECT_EQ(HsvToRgb({360, 255, 255}), (Rgb{255, 0, 0}));
}

TEST(ColorModels, ComeBackNearlyTheSameInEverySextant) {
    // The six colours cover each order of the three channels once.
    for (Rgb color :
         {Rgb{200, 120, 40}, {120, 200, 40}, {40, 200, 120}, {40, 120, 200}, {120, 40, 250}, {90, 4, 60}})
        for (Rgb back : {HlsToRgb(RgbToHls(color)), HsvToRgb(RgbToHsv(color))})
            EXPECT_LE(Largest({abs(back.red - color.red), abs(back.green - color.green),
                               abs(back.blue - color.blue)}),
                      5);
}

TEST(Histograms, LeaveOutWhatTheMaskHidesButNotInDeepLayers) {
    // The mask hides the first pixel of each row: the colour layer counts only 4, 5 and 6, the
    // deep one both high bytes, 1 and 4.
    const OwnedLayer color = RowLayer(24, {1, 2, 3, 4, 5, 6}), deep = RowLayer(16, {0x0100, 0x04FF});
    AttachMask(color, RowLayer(8, {0, 1}));
    AttachMask(deep, RowLayer(8, {0, 1}));
    const Histograms ofColor = LayerHistogram(color, {}), ofDeep = LayerHistogram(deep, {});
    EXPECT_EQ(ofColor.pooled, (Histogram{0, 0, 0, 0, 1, 1, 1}));
    EXPECT_EQ(ofColor.channels[kRed], (Histogram{0, 0, 0, 0, 0, 0, 1}));
    EXPECT_EQ(ofDeep.channels[kRed], (Histogram{0, 1, 0, 0, 1}));
}

TEST(Random, KeepsItsSequence) {
    SeedRandom(1);
    EXPECT_THAT((Samples{NextRandom(), NextRandom(), NextRandom()}), ElementsAre(41, 18467, 6334));
}
