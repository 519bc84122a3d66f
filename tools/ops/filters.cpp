// The table of the filters: each row is a class, with the function of ops/ops.h that it runs and how it is
// previewed.
#include "ops/ops.h"
#include "tools/ops/filter_class.h"

namespace tools {
namespace {

using enum Preview;

// A count of records, not a size: FilterClass multiplies it by the size of one. Three records of
// one byte make a block of 3 bytes.
constexpr size_t kTintBytes = 3;
// Four LevelsParams in a row. Filter keeps at most 128 bytes, so one record may take up to 32
// before the static_assert stops the build.
constexpr size_t kLevelsRecords = 4;

// Null, which records no step, when nothing is switched on that changes the layer.
ZelLayer* ApplyOldPhoto(ZelLayer* layer, void* parameters, const Site& site) {
    // The block is the copy that Filter::Apply made. It is not null here, because Apply refuses a
    // missing block when the filter takes parameters.
    auto* params = static_cast<OldPhotoParams*>(parameters);
    // Border, fade and spots count only on a 24-bit layer. On an 8-bit one a border together with
    // spots still gives false here.
    const bool hasBorder = params->border == kOldPhotoBorderFirst || params->border == kOldPhotoBorderLast,
               changesColors = DepthOf(layer) == kPixel24 && (hasBorder || params->fade || params->spots);
    // Blur is enough at any depth. With blur 0 and fade 5 a 24-bit layer is filtered, while an
    // 8-bit one gives null.
    return params->blur || changesColors
               ? zopOldPhoto(layer, params, HostProgress(site.control).Range(), nullptr)
               : nullptr;
}

// clang-format off
const ModuleClasses<
    FilterClass<kClassColorToneOper, zopColorTone, kVisiblePart, kTintBytes>,
    FilterClass<kClassBriAndContOper, zopBriAndCont, kVisiblePart>,
    FilterClass<kClassHueAndSaturationOper, zopHueAndSaturation, kVisiblePart>,
    FilterClass<kClassToneAdjustmentOper, zopToneAdjustment, kVisiblePart>,
    FilterClass<kClassThresholdOper, zopThreshold, kVisiblePart>,
    FilterClass<kClassColorReductionOper, zopColorReduction, kVisiblePart>,
    FilterClass<kClassColorBalanceOper, zopColorBalance, kVisiblePart>,
    FilterClass<kClassLevelsOper, zopLevels, kVisiblePart, kLevelsRecords>,
    FilterClass<kClassExposureOper, zopExposure, kWholeLayer>,
    FilterClass<kClassWhiteBalanceOper, zopWhiteBalence, kWholeLayer>,
    FilterClass<kClassAutoColorOper, zopAutoColor>,
    FilterClass<kClassAutoContrastOper, zopAutoContrast>,
    FilterClass<kClassAutoLevelOper, zopAutoLevel>,
    FilterClass<kClassAutoExposureOper, zopAutoExposure>,
    FilterClass<kClassSepiaOper, zopSepia>,
    FilterClass<kClassNegativeOper, zopNegative>,
    FilterClass<kClassCoolOper, zopCool>,
    FilterClass<kClassSolarizationOper, zopSolarization>,
    FilterClass<kClassEqualizationOper, zopEqualization>,
    FilterClass<kClassFireLightOper, zopFireLight>,
    FilterClass<kClassMoonLightOper, zopMoonLight>,
    FilterClass<kClassLogarithmOper, zopLogarithm>>
    toneAndColor;

// A row that names no preview gets Preview::kNone: StartPreview leaves at once and sets no effect,
// though the message is still answered with 1. The last two rows are such. Their functions take no
// parameters, so the block has size 0 and they can be applied with a null pointer.
const ModuleClasses<
    FilterClass<kClassSharpenOper, zopSharpen, kVisiblePart>,
    FilterClass<kClassAverageOper, zopAverage, kWholeLayer>,
    FilterClass<kClassBlurOper, zopBlur, kWholeLayer>,
    FilterClass<kClassDirSharpenOper, zopDirSharpen, kWholeLayer>,
    FilterClass<kClassGaussianBlurOper, zopGaussianBlur, kWholeLayer>,
    FilterClass<kClassSmartBlurOper, zopSmartBlur, kVisiblePart>,
    FilterClass<kClassMotionOper, zopMotion, kVisiblePart>,
    FilterClass<kClassAddNoiseOper, zopAddNoise, kWholeLayer>,
    FilterClass<kClassScratchRemovalOper, zopScratchRemoval, kVisiblePart>,
    FilterClass<kClassFilmGrainOper, zopFilmGrain, kVisiblePart>,
    FilterClass<kClassDespeckleOper, zopDespeckle>,
    FilterClass<kClassNoiseReductionOper, zopNoiseReduction>>
    sharpnessAndNoise;

// The parameters of ZelicMirror hold a pointer to a curve. Filter copies the block byte by byte,
// so the pointer is copied but not what it points to: the caller must keep the curve for as long
// as the preview can be drawn.
const ModuleClasses<
    FilterClass<kClassTwistOper, zopTwist, kWholeLayer>,
    FilterClass<kClassRippleOper, zopRipple, kVisiblePart>,
    FilterClass<kClassBulgeOper, zopBulge, kVisiblePart>,
    FilterClass<kClassWrinkleOper, zopWrinkle, kWholeLayer>,
    FilterClass<kClassPinchOper, zopPinch, kVisiblePart>,
    FilterClass<kClassBubbleOper, zopBubble, kVisiblePart>,
    FilterClass<kClassWhirlOper, zopWhirl, kVisiblePart>,
    FilterClass<kClassStretchOper, zopStretch>,
    FilterClass<kClassRibbonOper, zopRibbon, kVisiblePart>,
    FilterClass<kClassZelicMirrorOper, zopZelicMirror, kVisiblePart>,
    FilterClass<kClassLensOper, zopLens, kWholeLayer>>
    distortions;

// SoftEdge takes a parameter and yet has no preview. The two are independent: the size of the
// block comes from the function's signature, the preview from the row, so applying still demands
// the parameter.
const ModuleClasses<
    FilterClass<kClassClearFrameOper, zopClearFrame, kVisiblePart>,
    FilterClass<kClassInnerFrameOper, zopInnerFrame, kVisiblePart>,
    FilterClass<kClassSolidFrameOper, zopSolidFrame, kVisiblePart>,
    FilterClass<kClassSoftEdgeOper, zopSoftEdge>>
    frames;

// Here Melt and Splash are previewed on the whole layer. The choice only sets a flag in the effect
// that StartPreview makes; applying does not look at it. The parameters of Texture point to a
// record that must outlive the preview, like the curve of ZelicMirror.
const ModuleClasses<
    FilterClass<kClassPastelOper, zopPastel, kVisiblePart>,
    FilterClass<kClassStainedGlassOper, zopStainedGlass, kVisiblePart>,
    FilterClass<kClassTextureOper, zopTexture, kVisiblePart>,
    FilterClass<kClassWaterColorOper, zopWaterColor, kVisiblePart>,
    FilterClass<kClassWetBrushOper, zopWetBrush, kVisiblePart>,
    FilterClass<kClassFrostOper, zopFrost, kVisiblePart>,
    FilterClass<kClassMeltOper, zopMelt, kWholeLayer>,
    FilterClass<kClassSnowOper, zopSnow, kVisiblePart>,
    FilterClass<kClassSplashOper, zopSplash, kWholeLayer>,
    FilterClass<kClassWindOper, zopWind, kVisiblePart>>
    paintingsAndWeather;

// OldPhoto spells out its 1 record because the function for applying comes after it among the
// template arguments. Its preview still runs zopOldPhoto directly, so whether there is anything to
// do is asked only when it is applied.
const ModuleClasses<
    FilterClass<kClassEmbossOper, zopEmboss, kVisiblePart>,
    FilterClass<kClassFindContourOper, zopFindContour, kVisiblePart>,
    FilterClass<kClassContourDrawingOper, zopContourDrawing, kVisiblePart>,
    FilterClass<kClassPointillismOper, zopPointillism, kVisiblePart>,
    FilterClass<kClassCrossHatchOper, zopCrossHatch, kVisiblePart>,
    FilterClass<kClassLightMarkerOper, zopLightMarker, kVisiblePart>,
    FilterClass<kClassDarkMarkerOper, zopDarkMarker, kVisiblePart>,
    FilterClass<kClassImpressionisticOper, zopImpressionistic, kVisiblePart>,
    FilterClass<kClassOilPaintingOper, zopOilPainting, kVisiblePart>,
    FilterClass<kClassCharcoalOper, zopCharcoal, kVisiblePart>,
    FilterClass<kClassOldPhotoOper, zopOldPhoto, kVisiblePart, 1, ApplyOldPhoto>,
    FilterClass<kClassAcrylicOper, zopAcrylic, kVisiblePart>,
    FilterClass<kClassGrid3DOper, zop3DGrid, kWholeLayer>,
    FilterClass<kClassMosaicOper, zopMosaic, kWholeLayer>,
    FilterClass<kClassBlindsOper, zopBlinds, kWholeLayer>>
    drawings;
// clang-format on

} // namespace
} // namespace tools
