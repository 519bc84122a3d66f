// The operations, whose parent is kClassOper. A host puts one into the tool list of an image control and
// sends the control kImageControlStartPreview, kImageControlEndPreview and kImageControlApply with its class
// and the address of its parameters; what those point to must last as long as the preview. Part of
// tools/tools.h.
#pragma once

#include "ops/geometry/resize_params.h"

// ---- Filters. Each runs the function of ops/ops.h that has its name on the current layer, or on the
// selected part of it, and takes that function's parameters. Those that have parameters can be previewed.

// Tone and colour
constexpr uint32_t kClassColorToneOper = 771;
constexpr uint32_t kClassBriAndContOper = 772;
constexpr uint32_t kClassHueAndSaturationOper = 773;
constexpr uint32_t kClassSepiaOper = 783;
constexpr uint32_t kClassFireLightOper = 784;
constexpr uint32_t kClassAutoColorOper = 785;
constexpr uint32_t kClassAutoContrastOper = 786;
constexpr uint32_t kClassAutoLevelOper = 787;
constexpr uint32_t kClassNegativeOper = 796;
constexpr uint32_t kClassToneAdjustmentOper = 811;
constexpr uint32_t kClassThresholdOper = 817;
constexpr uint32_t kClassColorReductionOper = 830;
constexpr uint32_t kClassColorBalanceOper = 831;
constexpr uint32_t kClassCoolOper = 850;
constexpr uint32_t kClassMoonLightOper = 851;
constexpr uint32_t kClassSolarizationOper = 852;
constexpr uint32_t kClassExposureOper = 853;
constexpr uint32_t kClassEqualizationOper = 861;
constexpr uint32_t kClassWhiteBalanceOper = 862;
constexpr uint32_t kClassLogarithmOper = 863;
constexpr uint32_t kClassLevelsOper = 865;
constexpr uint32_t kClassAutoExposureOper = 867;

// Sharpness and noise
constexpr uint32_t kClassSharpenOper = 774;
constexpr uint32_t kClassDirSharpenOper = 775;
constexpr uint32_t kClassAverageOper = 777;
constexpr uint32_t kClassBlurOper = 778;
constexpr uint32_t kClassDespeckleOper = 779;
constexpr uint32_t kClassGaussianBlurOper = 780;
constexpr uint32_t kClassFilmGrainOper = 818;
constexpr uint32_t kClassFindContourOper = 829;
constexpr uint32_t kClassScratchRemovalOper = 832;
constexpr uint32_t kClassEmbossOper = 839;
constexpr uint32_t kClassSmartBlurOper = 840;
constexpr uint32_t kClassAddNoiseOper = 848;
constexpr uint32_t kClassMotionOper = 860;
constexpr uint32_t kClassNoiseReductionOper = 868;

// Drawings and paintings
constexpr uint32_t kClassContourDrawingOper = 812;
constexpr uint32_t kClassPointillismOper = 813;
constexpr uint32_t kClassCrossHatchOper = 814;
constexpr uint32_t kClassLightMarkerOper = 815;
constexpr uint32_t kClassDarkMarkerOper = 816;
constexpr uint32_t kClassTextureOper = 819;
constexpr uint32_t kClassImpressionisticOper = 820;
constexpr uint32_t kClassWetBrushOper = 821;
constexpr uint32_t kClassOilPaintingOper = 822;
constexpr uint32_t kClassPastelOper = 823;
constexpr uint32_t kClassStainedGlassOper = 824;
constexpr uint32_t kClassWaterColorOper = 825;
constexpr uint32_t kClassCharcoalOper = 826;
constexpr uint32_t kClassOldPhotoOper = 827;
constexpr uint32_t kClassAcrylicOper = 828;

// Distortions and effects
constexpr uint32_t kClassTwistOper = 794;
constexpr uint32_t kClassRippleOper = 833;
constexpr uint32_t kClassBulgeOper = 834;
constexpr uint32_t kClassMeltOper = 835;
constexpr uint32_t kClassWrinkleOper = 836;
constexpr uint32_t kClassPinchOper = 837;
constexpr uint32_t kClassBubbleOper = 838;
constexpr uint32_t kClassWhirlOper = 841;
constexpr uint32_t kClassStretchOper = 842;
constexpr uint32_t kClassRibbonOper = 843;
constexpr uint32_t kClassZelicMirrorOper = 844;
constexpr uint32_t kClassGrid3DOper = 845;
constexpr uint32_t kClassMosaicOper = 846;
constexpr uint32_t kClassSplashOper = 847;
constexpr uint32_t kClassBlindsOper = 849;
constexpr uint32_t kClassWindOper = 857;
constexpr uint32_t kClassSnowOper = 858;
constexpr uint32_t kClassFrostOper = 859;
constexpr uint32_t kClassLensOper = 864;

// Fills, edges and frames
// When applied, the area is the selection or else the whole picture.
constexpr uint32_t kClassFillColorOper = 798;
constexpr uint32_t kClassAddShadowOper = 800;
constexpr uint32_t kClassSoftEdgeOper = 801; // no preview
constexpr uint32_t kClassClearFrameOper = 854;
constexpr uint32_t kClassInnerFrameOper = 855;
constexpr uint32_t kClassSolidFrameOper = 856;

// ---- Filters that are the module's own, without a preview

// No parameters. Without an eye it fails with kNotifyNothingToRepair.
constexpr uint32_t kClassAutoRedEyeOper = 781;
constexpr uint32_t kClassColorSimilarityOper = 807;
constexpr uint32_t kClassMaskedBlendOper = 808;
constexpr uint32_t kClassChannelMapOper = 809;
constexpr uint32_t kClassColorSimilarityLumaOper = 810;

// ---- Edits of the whole picture. They have no preview, and kImageControlApply answers 1 whatever came of
// them. One that fails or is cancelled changes nothing.

// These put a floating layer down first, and drop the selection.
constexpr uint32_t kClassGrayOper = 782;       // no parameters. All layers must have 24 bits
constexpr uint32_t kClassCropOper = 790;       // no parameters: to the selection
constexpr uint32_t kClassResizeOper = 791;     // ResizeOperParams
constexpr uint32_t kClassRotateOper = 792;     // RotateOperParams
constexpr uint32_t kClassFlipOper = 793;       // FlipOperParams
constexpr uint32_t kClassCanvasSizeOper = 797; // CanvasGrowth
constexpr uint32_t kClassFlipRotateOper = 799; // FlipRotateOperParams

struct ResizeOperParams {
    ResizeParams resize;              // the numerators become the picture's size
    int32_t resolutionX, resolutionY; // dots per inch; when one is negative both stay
};

struct RotateOperParams {
    int32_t allLayers; // 0: the current one
    int32_t angle;     // degrees, counter-clockwise
    int32_t useCentre; // 0: about the middle, and with all layers the picture takes the turned size
    int32_t centreX, centreY;
};

struct FlipOperParams {
    int32_t allLayers;
    int32_t horizontal; // 0: top and bottom change places
};

enum MirrorMode : int32_t { kMirrorNone = 0, kMirrorHorizontal = 1, kMirrorVertical = 2 };

struct FlipRotateOperParams {
    int32_t angle;
    int32_t mirror; // MirrorMode, after the turn
    int32_t allLayers;
};

// Pixels; negative ones shrink the picture. The layers keep all their pixels.
struct CanvasGrowth {
    int32_t left, top, right, bottom;
};

// These need a selection.
constexpr uint32_t kClassSelectSmoothOper = 802; // int32 radius
constexpr uint32_t kClassSelectExpandOper = 804; // int32 pixels
constexpr uint32_t kClassSelectBorderOper = 805; // int32 width
constexpr uint32_t kClassSelectStrokeOper = 866; // StrokeOperParams

struct StrokeOperParams {
    int32_t width;    // 1 to 120 pixels
    int32_t position; // 0 centred on the selection's edge, 1 inside, 2 outside
    COLORREF color;
    int32_t opacity; // 1 to 99 percent; any other is 100
};

// Layers and history
constexpr uint32_t kClassNewLayerOper = 522; // int32 to fill it with: a COLORREF or a grey
constexpr uint32_t kClassUndoOper = 788;
constexpr uint32_t kClassRedoOper = 789;
constexpr uint32_t kClassLayerPropertiesOper = 795; // LayerPropertiesBlock
constexpr uint32_t kClassEmptyOper = 803;           // does nothing

struct LayerPropertiesBlock {
    template <class Value>
    struct Setting {
        int32_t isSet; // 0: stays as it is
        Value value;
    };

    Setting<int32_t> currentIndex;
    int32_t layerIndex; // of the layer that the rest is for
    Setting<int32_t> opacity, coverageLock, visible;
    Setting<char16_t[260]> name;
};
static_assert(sizeof(LayerPropertiesBlock) == 560);

// The parameter of kClassMergeLayersTool, which is applied like an operation.
enum class LayerMerge : int32_t {
    kAll = 0,    // hidden layers are dropped
    kDown = 1,   // the current one into the one below
    kMarked = 2, // the current one and those with a kLayerMergeMark
    kAllWithoutRedraw = 3,
};
