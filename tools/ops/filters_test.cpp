/*
 * Runs the filter operations on test pictures in two ways. A table gives one set of parameters for
 * each filter class; the shared suite EveryOperationClass takes its rows one by one, and AddMoves
 * is fed from the same rows. The FilterClasses tests then cover single rules: the bounds of a
 * selection, previews, refused values, and the layers that FillColor and AddShadow prepare. Their
 * fixture shows a new plain picture for each test, and colours are written with red in the highest
 * byte, then green and blue.
 */
#include "ops/ops.h"
#include "tools/ops/test_operation_rows.h"

namespace {

// Maps the range 0 to 255 onto itself. In the Levels row three of the four records are this one,
// so the last record alone asks for a change.
constexpr LevelsParams kSameLevels = {0, 255, 1, 0, 255};
// Only the first four bytes are given; the other 252 are 0. The rows of ZelicMirror and Texture
// reach this array through pointers, so it has to live as long as they do.
uint8_t curve[256] = {255, 200, 100, 50};
// A block of 4 by 4 over the bytes of the curve. The Texture row holds its address, not a copy.
const BlockRecord kTexture = {1, curve, {0, 0, 4, 4}, 8, 4};

// Each row repeats the class and the function that the filter tables pair, so a change there has
// to be made here too. A filter that takes an array gets a std::array with the same number of
// records: 3 bytes for ColorTone, 4 LevelsParams for Levels. SoftEdge is the one filter with
// parameters but without a preview, hence its WithoutPreview(); the filters without parameters
// have no preview either but carry no mark.
const std::vector<ClassRow> kRows = {
    FilterRow("ColorTone", kClassColorToneOper, zopColorTone, std::array<uint8_t, 3>{40, 90, 200}),
    FilterRow("BriAndCont", kClassBriAndContOper, zopBriAndCont, {40, -20, 0}),
    FilterRow("HueAndSaturation", kClassHueAndSaturationOper, zopHueAndSaturation, {60, 20}),
    FilterRow("ToneAdjustment", kClassToneAdjustmentOper, zopToneAdjustment, {10, 40, -30, kChannelRed}),
    FilterRow("Threshold", kClassThresholdOper, zopThreshold, 90),
    FilterRow("ColorReduction", kClassColorReductionOper, zopColorReduction, {4, kChannelAll}),
    FilterRow("ColorBalance", kClassColorBalanceOper, zopColorBalance, {40, -20, 10, kToneMidtones, 1}),
    FilterRow("Levels", kClassLevelsOper, zopLevels,
              std::array{kSameLevels, kSameLevels, kSameLevels, LevelsParams{20, 200, 1.5, 0, 240}}),
    FilterRow("Exposure", kClassExposureOper, zopExposure, 30),
    FilterRow("WhiteBalance", kClassWhiteBalanceOper, zopWhiteBalence,
              {kWhiteBalanceCustom, 3000, 20, nullptr}),
    FilterRow("AutoColor", kClassAutoColorOper, zopAutoColor),
    FilterRow("AutoContrast", kClassAutoContrastOper, zopAutoContrast),
    FilterRow("AutoLevel", kClassAutoLevelOper, zopAutoLevel),
    FilterRow("AutoExposure", kClassAutoExposureOper, zopAutoExposure),
    FilterRow("Sepia", kClassSepiaOper, zopSepia),
    FilterRow("Negative", kClassNegativeOper, zopNegative),
    FilterRow("Cool", kClassCoolOper, zopCool),
    FilterRow("Solarization", kClassSolarizationOper, zopSolarization),
    FilterRow("Equalization", kClassEqualizationOper, zopEqualization),
    FilterRow("Logarithm", kClassLogarithmOper, zopLogarithm),

    FilterRow("Sharpen", kClassSharpenOper, zopSharpen, {30, 3, 0}),
    FilterRow("Average", kClassAverageOper, zopAverage, 5),
    FilterRow("Blur", kClassBlurOper, zopBlur, {2, 3}),
    FilterRow("DirSharpen", kClassDirSharpenOper, zopDirSharpen, 1),
    FilterRow("GaussianBlur", kClassGaussianBlurOper, zopGaussianBlur, 7),
    FilterRow("SmartBlur", kClassSmartBlurOper, zopSmartBlur, {400, 20}),
    FilterRow("Motion", kClassMotionOper, zopMotion, {8, 1}),
    FilterRow("AddNoise", kClassAddNoiseOper, zopAddNoise, 30).Random(),
    FilterRow("ScratchRemoval", kClassScratchRemovalOper, zopScratchRemoval, {0, 3}),
    FilterRow("FilmGrain", kClassFilmGrainOper, zopFilmGrain, 40).Random(),
    FilterRow("Despeckle", kClassDespeckleOper, zopDespeckle),
    FilterRow("NoiseReduction", kClassNoiseReductionOper, zopNoiseReduction),

    FilterRow("Twist", kClassTwistOper, zopTwist, {50, 4}),
    FilterRow("Ripple", kClassRippleOper, zopRipple, {50}),
    FilterRow("Bulge", kClassBulgeOper, zopBulge, {60, kRadialBulged}),
    FilterRow("Wrinkle", kClassWrinkleOper, zopWrinkle, {50, 0x808080}),
    FilterRow("Pinch", kClassPinchOper, zopPinch, {60, kRadialPinched}),
    FilterRow("Bubble", kClassBubbleOper, zopBubble, {60, kRadialSphere}),
    FilterRow("Whirl", kClassWhirlOper, zopWhirl, {60, kWhirlAtCentre}),
    FilterRow("Stretch", kClassStretchOper, zopStretch),
    FilterRow("Lens", kClassLensOper, zopLens, {40, -30}),
    FilterRow("Ribbon", kClassRibbonOper, zopRibbon, {20, 30}),
    FilterRow("ZelicMirror", kClassZelicMirrorOper, zopZelicMirror, {kMirrorColumns, curve, 0}),

    FilterRow("Emboss", kClassEmbossOper, zopEmboss, {2, kEmbossSummed, 0, 1}),
    FilterRow("FindContour", kClassFindContourOper, zopFindContour, {100, 0, 1}),
    FilterRow("ContourDrawing", kClassContourDrawingOper, zopContourDrawing, {30, 1}),
    FilterRow("Pointillism", kClassPointillismOper, zopPointillism, {8}).Random(),
    FilterRow("CrossHatch", kClassCrossHatchOper, zopCrossHatch, {10}).Random(),
    FilterRow("LightMarker", kClassLightMarkerOper, zopLightMarker, {4}),
    FilterRow("DarkMarker", kClassDarkMarkerOper, zopDarkMarker, {4}),
    FilterRow("Impressionistic", kClassImpressionisticOper, zopImpressionistic, {8}).Random(),
    FilterRow("OilPainting", kClassOilPaintingOper, zopOilPainting, 3),
    FilterRow("Charcoal", kClassCharcoalOper, zopCharcoal, {10, 10, 1}),
    FilterRow("OldPhoto", kClassOldPhotoOper, zopOldPhoto, {1, kOldPhotoNoBorder, 1, 0, 0}),
    FilterRow("Acrylic", kClassAcrylicOper, zopAcrylic, {3}),
    FilterRow("Grid3D", kClassGrid3DOper, zop3DGrid, {1, 0, 0}),
    FilterRow("Mosaic", kClassMosaicOper, zopMosaic, {7, 5}),
    FilterRow("Blinds", kClassBlindsOper, zopBlinds, {kBlindsLevel, 1, 12, 80, 0xFFFFFF}),
    FilterRow("FireLight", kClassFireLightOper, zopFireLight),

    FilterRow("Pastel", kClassPastelOper, zopPastel, 10).Random(),
    FilterRow("StainedGlass", kClassStainedGlassOper, zopStainedGlass, {8, 2, 0, 3}).Random(),
    FilterRow("Texture", kClassTextureOper, zopTexture, {&kTexture, kTextureUpright, 150, 50}),
    FilterRow("WaterColor", kClassWaterColorOper, zopWaterColor, {3, 2}),
    FilterRow("WetBrush", kClassWetBrushOper, zopWetBrush, {6, 70, 50}).Random(),
    FilterRow("Frost", kClassFrostOper, zopFrost, {4, 3, 20, 60}).Random(),
    FilterRow("Melt", kClassMeltOper, zopMelt, 40).Random(),
    FilterRow("MoonLight", kClassMoonLightOper, zopMoonLight),
    FilterRow("Snow", kClassSnowOper, zopSnow, {70, kSnowOnBright}),
    FilterRow("Splash", kClassSplashOper, zopSplash, 10),
    FilterRow("Wind", kClassWindOper, zopWind, {kWindLeftwards, kWindGale}).Random(),

    FilterRow("ClearFrame", kClassClearFrameOper, zopClearFrame, {8, 3, 80}),
    FilterRow("InnerFrame", kClassInnerFrameOper, zopInnerFrame, {36, 18}),
    FilterRow("SolidFrame", kClassSolidFrameOper, zopSolidFrame, {10, 8, 90, kSolidFrameFlat, 200, 120, 30}),
    FilterRow("SoftEdge", kClassSoftEdgeOper, zopSoftEdge, 8).WithoutPreview(),

    FilterRow("FillColor", kClassFillColorOper, zopFillColor, {10, 200, 30, 40, nullptr}),
    FilterRow("AddShadow", kClassAddShadowOper, zopAddShadow, {0, 0, 90, 6, 8, 4, 60}),
};
INSTANTIATE_TEST_SUITE_P(Filters, EveryOperationClass, testing::ValuesIn(kRows), NameOfClassRow);
// Built before main runs, from rows that are built then too. Objects of one file are made in the
// order of their definitions, so this has to stay below kRows.
const AddMoves moves(MovesOf(kRows));

// The tests of this class rely on the colour 0x204060 and on the size of 160 by 120, which makes
// (159, 119) the last pixel.
class FilterClasses : public ToolsTest {
protected:
    FilterClasses() {
        // The view is larger than the picture in both directions.
        OpenView(200, 150);
        Show(NewTestPicture(160, 120, Plain(0x204060)));
    }
};

TEST_F(FilterClasses, OnlyTheSelectionIsFiltered) {
    // The left and top edges belong to the selection: x = 20 is filtered and x = 19 is not.
    SelectRect(picture, {20, 20, 60, 60});
    EXPECT_TRUE(Apply(kClassNegativeOper));
    // Each channel is taken from 255: 0x20 becomes 0xDF, 0x40 becomes 0xBF and 0x60 becomes 0x9F.
    EXPECT_EQ(ComposedPixel(picture, 20, 20), 0xDFBF9Fu);
    EXPECT_EQ(ComposedPixel(picture, 19, 20), 0x204060u);
}

TEST_F(FilterClasses, ThePreviewFollowsTheLastParametersAndIsOffWhileApplying) {
    BriAndContParams params = {100, 0, 0};
    Run(kImageControlStartPreview, kClassBriAndContOper, &params);
    params = {-40, 10, 0};
    // The layer is the same as before, so the second start replaces the parameters without ending
    // the first preview.
    Run(kImageControlStartPreview, kClassBriAndContOper, &params);
    const BriAndContParams last = std::exchange(params, {}); // the caller's block is not read again
    // The redraw runs the filter from its own copy. Had it read the cleared block, it would work
    // with zeros instead of -40 and 10.
    Send(control, kImageControlRedraw);
    const uint32_t previewed = Screen().At(50, 50);

    answer = [&](uint32_t code, intptr_t, intptr_t) {
        // Listens while the filter runs. If the effect were still on the layer at a progress
        // notice, a redraw at that moment would run the preview as well.
        EXPECT_FALSE(code == kNotifyProgress && PropertyOf(LayerAt(1), kLayerEffect));
        return 0;
    };
    EXPECT_TRUE(Apply(kClassBriAndContOper, last));
    // The picture is plain, so the visible part as previewed and the whole layer as applied must
    // come out in the same colour.
    EXPECT_EQ(Screen().At(50, 50), previewed);
    EXPECT_THAT(heard, testing::Contains(Heard{kNotifyProgress, 100}));
}

TEST_F(FilterClasses, RefusedValuesShowAndLeaveTheLayerAsItIs) {
    const PictureState before = State();
    // The filter itself refuses this value. Starting the preview only copies it, so the refusal
    // comes when the layer is drawn.
    const int32_t tooMuch = 101;
    Run(kImageControlStartPreview, kClassExposureOper, &tooMuch);
    EXPECT_EQ(Screen().At(50, 50), 0x204060u);
    // The filter gives no layer, so there is nothing to exchange. The preview's effect is off by
    // now all the same, as Filter::Apply removes it before it runs the filter.
    EXPECT_FALSE(Apply(kClassExposureOper, tooMuch));
    EXPECT_EQ(State(), before);
}

TEST_F(FilterClasses, AnOldPhotoWithNothingSwitchedOnIsNoStep) {
    EXPECT_FALSE(Apply(kClassOldPhotoOper, OldPhotoParams{0, 0, 0, 0, 0}));
    EXPECT_EQ(StepsDone(), 0);
    EXPECT_TRUE(Apply(kClassOldPhotoOper, OldPhotoParams{0, 0, 1, 0, 0}));
    // From here on the layer is no longer a 24-bit one, so the border and the 5 below, which would
    // count on a colour layer, change nothing.
    Apply(kClassGrayOper);
    EXPECT_FALSE(Apply(kClassOldPhotoOper, OldPhotoParams{0, kOldPhotoBorderFirst, 0, 0, 5}));
}

TEST_F(FilterClasses, AFillGrowsTheLayerUnlessItsCoverageIsLocked) {
    // Locked has to come first. Each round adds a layer that stays in the picture, and the
    // unlocked fill covers all of it; in the other order the locked round would find that fill at
    // (159, 119) instead of 0x204060.
    for (int32_t isLocked : {1, 0}) {
        // The layer starts 10 pixels left of the picture and reaches only part of it: (10, 40)
        // lies inside the layer, (159, 119) outside.
        const ZelObject layer = AddTestLayer(picture, NewTestLayer({-10, 30, 50, 60}));
        Send(layer, kLayerSetCoverageLock, isLocked);
        Send(picture, kPictureSetCurrentIndex, Send(layer, kLayerGetIndex));
        EXPECT_TRUE(Apply(kClassFillColorOper, FillColorParams{255, 128, 0, 0, nullptr}));
        EXPECT_EQ(ComposedPixel(picture, 10, 40), 0xFF8000u);
        EXPECT_EQ(ComposedPixel(picture, 159, 119), isLocked ? 0x204060u : 0xFF8000u);
        // Growing adds to the layer and cuts nothing off, so what lies left of the picture is kept
        // in both rounds.
        EXPECT_EQ(RectOfLayer(layer).left, -10);
    }
}

TEST_F(FilterClasses, AShadowKeepsOpacityAndVisibility) {
    const ZelObject layer = Send(picture, kPictureGetLayer, 1);
    // Neither value is the one that AddShadow sets while it merges, so a missing restore would
    // show.
    Send(layer, kLayerSetOpacity, 128);
    Send(layer, kLayerSetVisible, 0);
    const PictureState before = State();
    EXPECT_TRUE(Apply(kClassAddShadowOper, AddShadowParams{0, 0, 0, 5, 5, 2, 50}));
    EXPECT_EQ(Send(layer, kLayerGetOpacity), 128);
    EXPECT_FALSE(Send(layer, kLayerIsVisible));
    ExpectOneStepSince(before);

    Send(layer, kLayerSetOpacity, 255);
    Send(layer, kLayerSetVisible, 1);
    // Shown in full again, the layer has its own colour over the shadow. Merged at an opacity of
    // 128 it would have let the shadow through.
    EXPECT_EQ(ComposedPixel(picture, 50, 50), 0x204060u);
}

} // namespace
