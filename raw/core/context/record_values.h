// Private to raw/. All of a parameter record that is copied as one block: the parameters, the geometry of
// the last development and the flags that say what is out of date. Nothing here owns memory.
#pragma once

#include "raw/core/color/color_spaces.h"
#include "raw/core/color/matrix.h"
#include "raw/core/context/basics.h"

#include <array>
#include <optional>
#include <type_traits>

namespace raw {

// A setter raises a flag; whoever rebuilds what the flag guards clears it after success.
enum DirtyFlag : uint32_t {
    kViewDirty = 1 << 0,               // the view's size or region
    kSourceDirty = 1 << 1,             // the pixels that the view or region starts from
    kScaleDirty = 1 << 2,              // scaleMatrix, clipLevels and the white-balance gains
    kExposureDirty = 1 << 3,           // exposureCurve and exposureMap
    kFillLightDirty = 1 << 4,          // the fill light's gain table
    kHighlightShadowDirty = 1 << 5,    // the gain tables of highLight and shadow
    kToneDirty = 1 << 6,               // toneTable
    kContrastDirty = 1 << 7,           // levelTables[0]
    kCurveDirty = 1 << 8,              // workingCurve
    kLevelsDirty = 1 << 9,             // channelTables
    kHueSatDirty = 1 << 10,            // hueTables
    kRawEditDirty = 1 << 11,           // the source of a full-size or partial view
    kHighlightsShadowsDirty = 1 << 12, // the parametric curve's values
    kThumbDirty = 1 << 13,             // raised for one run: its 8-bit output stays in the working space
    kAutoExposureDirty = 1 << 14,      // autoExposureGain
    kAutoToneDirty = 1 << 15,          // the other three automatic values

    // The three groups of the full pipeline, in their order. What changes one changes those behind it.
    kDevelopDirty = 1 << 16, // light, colour, retouching, lens
    kDetailDirty = 1 << 17,  // noise and sharpness
    kFinishDirty = 1 << 18,  // saturation, colour adjustment, monochrome, red eyes, output
};
constexpr uint32_t kFromDetailDirty = kDetailDirty | kFinishDirty;
constexpr uint32_t kGroupsDirty = kDevelopDirty | kFromDetailDirty;
constexpr uint32_t kAllDirty = 2 * kFinishDirty - 1;

constexpr int32_t kMaxLevel = 255;
constexpr int32_t kCurvePointCount = 257;
constexpr int32_t kColorClassCount = 8;
constexpr int32_t kPlaneCount = 5;

using ColorAdjustment = std::array<int32_t, kIspColorAdjustmentCount>;
using CameraProfile = std::array<int32_t, kIspCameraProfileCount>;
using Multipliers = std::array<float, 3>; // red, green, blue, unlike pixels; the largest is 1

struct DelightParams {
    int32_t strength = 50;                         // 50 is a factor of 1
    int32_t second = 75, third = 32, fourth = 128; // kept, and read by no stage

    bool operator==(const DelightParams&) const = default;
};

// What a finished picture shows: a part of the frame that was scaled to its size, turned and then flipped.
struct ShownPart {
    Rect area;
    int32_t turn = 0, flip = kIspFlipNone;
};

// All is zero until the record gets its defaults.
struct RecordValues {
    // ---- White balance
    int32_t wbMode = 0; // an IspWhiteBalance
    int32_t customTemperature = 0, customTint = 0;
    int32_t temperature = 0, tint = 0; // in force, whatever the mode
    bool tintZeroed = false;           // the estimate for "as shot" gave a negative tint
    // Worked out from temperature and tint by TempTintToWhiteBalance.
    Multipliers wbMultipliers{};
    Vec3 wbNeutral{};    // where each channel clips, as a fraction of full scale; blue, green, red
    Matrix3 wbMatrixA{}; // XYZ to the camera's red, green, blue
    Matrix3 wbMatrixB{}; // camera to ProPhoto, both blue, green, red; takes wbNeutral to 1, 1, 1

    // ---- Light. Stages read most of these through effective_values.h.
    float exposureGain = 0;            // 2 to the power EV
    float fillLight = 0;               // -2..2
    int32_t highLight = 0, shadow = 0; // recovery, 0..100
    float shadows = 0;                 // black point: (v - 5) * 0.001
    float brightness = 0;              // v * 0.01
    float contrast = 0;                // 1 + v / 200
    bool autoExposure = false, autoShadows = false, autoBrightness = false, autoContrast = false;
    // What the preview pipeline found for those four, in the same forms.
    float autoExposureGain = 0, autoShadowsValue = 0, autoBrightnessValue = 0, autoContrastValue = 0;
    int32_t linearLow = 0, linearHigh = 0;
    HighlightsShadowsParam highlightsShadows{}; // the defaults leave its points 0: read it through Limited
    int32_t delightFlags = 0;                   // 0: the stage is off
    std::optional<DelightParams> delightState;  // made on first use

    // By IspChannel.
    std::array<uint16_t, kIspChannelCount> levelBlack{}, levelWhite{}; // white may lie at or below black
    std::array<float, kIspChannelCount> levelGamma{};
    std::array<std::array<uint16_t, kCurvePointCount>, kIspChannelCount>
        channelCurves{}; // a point every 64 samples

    // ---- Colour
    int32_t hue = 0, saturation = 0;
    int32_t dppHue = 0, dppSaturation = 0;
    ColorAdjustment colorAdjustment{};
    std::array<bool, kColorClassCount> colorAdjustHueDirty{}; // one for each of the values 16 to 23
    uint8_t monoMix = 0;                                      // an IspMonoMix
    std::array<int32_t, 4> monoMixRGB{};                      // for the finishing tone curve; all 0: none
    int32_t colorModeCode = 0;
    Matrix3 colorModeMatrix{};
    CameraProfile cameraProfile{};
    Matrix3 profileMatrix{};                          // of those weights; blue, green, red
    int32_t workColorSpace = 0, outputColorSpace = 0; // IspColorSpace
    ColorSpaceState colorSpaceState;                  // meaningful while the two differ
    CameraCorrectParam base{};

    // Worked out by the colour scaling; blue, green, red, with kFixedOne.
    std::array<int32_t, 9> scaleMatrix{};
    std::array<uint16_t, 3> clipLevels{}; // samples

    // ---- Detail
    int32_t sharpness = 0;
    int32_t usmStrength = 0, usmThreshold = 0;
    float usmRadius = 0;
    int32_t noiseLuminance = 0, noiseChroma = 0, noiseThird = 0;
    int32_t noiseMethod = 0;
    int32_t noiseEstimateMethod = 0; // not 0: the denoise handle holds the context's noise table, if any
    bool hasNoiseTable = false;      // the handle holds it, whatever the method

    // ---- Lens and geometry: the host's amounts over 100
    float chromRed = 0, chromBlue = 0;
    float vignettingAmount = 0, vignettingMidpoint = 0;
    float distortionRate = 0, distortionCenter = 0;
    float persVert = 0, persHori = 0;
    uint8_t deblooming = 0;
    float rotation = 0; // degrees

    // ---- What is to be developed. Rectangles are in full-size pixels of the frame (see ViewFrame).
    Rect crop; // as the host gave it: unchecked, like resize
    Size resize;
    bool showCrop = false;
    Rect region;
    bool regionPartial = false;
    bool regionFromConvert = false;
    Rect thumbRegion;           // the region as it was asked for
    bool regionWidened = false; // so that red eyes at its border are mended whole
    Rect redEyeSavedRegion;     // the region before that
    int32_t viewShift = 0;      // halvings from the frame to the view
    Size view;                  // the frame after them
    Size viewRequest;
    bool exposureWarnShadow = false, exposureWarnHighlight = false;

    // ---- The geometry that the pipelines last worked with
    int32_t builtViewShift = 0; // for which the view's source was built
    Size viewImage;
    std::array<Rect, kPlaneCount + 1> planeRects{}; // from the region back to the source that it needs
    std::array<Size, kPlaneCount> planeSizes{};     // the sizes of the others, in pixels of the view
    Size previewSize;
    int32_t previewShift = 0, previewImageShift = 0, thumbShift = 0;
    Size output;
    int32_t outputX = 0, outputY = 0, outputShift = 0;
    ShownPart outputPart, tiffPart;
    Size tiffSize;
    size_t tiffRowStride = 0; // bytes

    // ---- The state of a run
    uint32_t dirty = 0;           // DirtyFlag
    bool previewMode = false;     // the stages work on previewPlanes instead of viewPlanes
    bool convertActive = false;   // a rectangle is converted, or an analysis develops the record
    bool convertRunning = false;  // tiles are developed, or were last: the planes hold only one of them
    bool geometryApplied = false; // to the record's image
    bool isTemporary = false;     // a work copy

    ProgressCallback recordProgress;
    AbortCallback recordAbort;
    ConvertHook colorHook8, colorHook16;

    void Raise(uint32_t flags) { dirty |= flags; }
    void Clear(uint32_t flags) { dirty &= ~flags; }
    bool IsDirty(uint32_t anyOf) const { return (dirty & anyOf) != 0; }
};
static_assert(std::is_trivially_copyable_v<RecordValues>);

} // namespace raw
