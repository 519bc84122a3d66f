// The statuses, codes and records that a host and the RAW library exchange. Hosts include raw/raw.h.
#pragma once

#include <cstdint>

enum IspStatus : int32_t {
    kIspOk = 0,
    kIspBadArgument = -1,
    kIspOutOfMemory = -2,
    kIspRedEyeWorkArea = -3, // the red-eye search has no memory to work in
    kIspUnsupportedFile = -4,
    kIspAborted = -6,
    kIspDamagedFile = -7,
};

enum IspWhiteBalance : int32_t {
    kIspWbAsShot = 0,
    kIspWbAutomatic = 1,
    kIspWbDaylight = 2,
    kIspWbCloudy = 3,
    kIspWbShade = 4,
    kIspWbTungsten = 5,
    kIspWbFluorescent = 6,
    kIspWbFlash = 7,
    kIspWbCustom = 8,
};

enum IspColorSpace : int32_t {
    kIspSrgb = 0,
    kIspAdobeRgb = 1,
    kIspColorMatchRgb = 2,
    kIspProPhotoRgb = 3,
    kIspAppleRgb = 4,
    kIspWideGamutRgb = 5,
    kIspHostColorSpace = 6, // for output only: the record's colour hooks convert
};

enum IspChannel : int32_t { kIspMaster = 0, kIspRed = 1, kIspGreen = 2, kIspBlue = 3 };
enum IspMonoMix : uint8_t { kIspMonoOff = 0, kIspMonoGray = 1, kIspMonoSepia = 2 };
enum IspFlip : int32_t { kIspFlipNone = 0, kIspFlipMirror = -1, kIspFlipUpsideDown = 1 };

enum IspStage : int32_t {
    kIspStageSensor = 0, // before the camera's white balance
    kIspStageFullImage = 1,
    kIspStageViewSource = 2,
    kIspStageDeveloped = 3, // after light, colour, retouching and lens
    kIspStageDetailed = 4,  // after noise reduction and sharpening
    kIspStageFinished = 5,
};

constexpr int32_t kIspHistogramSize = 256;
constexpr int32_t kIspRecordCount = 4;
constexpr int32_t kIspChannelCount = 4;
constexpr int32_t kIspColorAdjustmentCount = 24;
constexpr int32_t kIspCameraProfileCount = 6;
constexpr int32_t kIspNoiseTableSize = 4096;
constexpr int32_t kIspNameSize = 65; // 64 characters and their zero
constexpr int32_t kIspDateSize = 20; // "2024:12:31 23:59:59"

// The result is ignored.
using IspProgressProc = int32_t (*)(int32_t value, void* user);
// 1, and no other result, stops the work with kIspAborted.
using IspAbortProc = int32_t (*)(void* user);
// Strides are bytes from row to row. The result is ignored.
using IspConvertHook = int32_t (*)(const void* source, int32_t width, int32_t height, int32_t sourceStride,
                                   void* destination, int32_t destinationStride, void* user);
// The results are ignored.
using IspMutexCreateProc = int32_t (*)(void** handle, void* user);
using IspMutexProc = int32_t (*)(void* handle, void* user);

namespace raw {
struct RawContext;
}

// One opened picture. The host owns this record and zeroes it before its first call; the library fills it and
// owns all that it points to. A value that the file does not tell is 0 or empty.
struct RawImageInfo {
    raw::RawContext* context;

    uint16_t width, height; // upright
    int32_t rotation;       // 0, 90, 180 or 270: clockwise, from the sensor's rows to upright

    char make[kIspNameSize];
    char model[kIspNameSize];
    uint16_t iso;
    double fNumber;
    double shutterTime;                                        // seconds
    double shutterSpeedValue, apertureValue, maxApertureValue; // APEX
    double exposureBias;                                       // EV
    double focalLength;                                        // millimetres
    int32_t exposureProgram, meteringMode, flash;              // EXIF codes
    char dateTimeOriginal[kIspDateSize];
    char dateTimeDigitized[kIspDateSize];
    char dateTime[kIspDateSize];

    uint8_t shotFlag;                          // not 0: the camera's white balance is not to be trusted
    int16_t pentaxSharpness, pentaxSaturation; // settings of that maker's cameras

    // Results, valid until the call that makes them again. 8-bit pictures hold blue, green, red, bottom row
    // first, in rows padded to 4 bytes.
    uint8_t* outputImage;
    uint64_t outputBytes;
    uint8_t* thumbnail;
    int32_t thumbnailWidth, thumbnailHeight;
    uint16_t* tiffImage; // 16 bits a sample; the host has it released, disposal does not
    // Two bits a pixel, the left one's lowest, in rows of (width + 3) / 4 bytes; the bottom row first.
    uint8_t* exposureWarningMap;
};

// Where a camera's neutral development lies: a record's values move from there towards their limits.
struct CameraCorrectParam {
    float exposure; // EV
    int32_t saturation;
    float fillLight;
    int32_t contrast;
    int32_t brightness; // percent
    int32_t sharpness;
    int32_t colorAdjustment[kIspColorAdjustmentCount];
};

// The parametric tone curve.
struct HighlightsShadowsParam {
    int32_t highlights, lights, darks, shadows; // -100..100
    // Where the four ranges meet, in percent. Unless they rise strictly from above 0 to below 100, they count
    // as 25, 50 and 75.
    int32_t shadowPoint, midPoint, highlightPoint;

    bool operator==(const HighlightsShadowsParam&) const = default;
};

// A camera profile of the host's: colour matrices, a tone curve and a hue and saturation map.
struct PictureStyleModeParam {
    int32_t calibrationMode; // how many of the matrices count: 1, 2, or 0 to keep those of the file
    double matrix1[9];       // XYZ to the camera's red, green, blue, row by row, for the warmer light
    double matrix2[9];

    int32_t pointCount;   // 0: no curve; else at least 2
    const float* inputs;  // 0..1, rising
    const float* outputs; // 0..1

    int32_t hasLookupTable;
    int32_t valueDivisions, hueDivisions, saturationDivisions; // at least 1, 1 and 2
    // Saturation runs fastest, then hue. An entry is three values: a hue shift in hundredths of a degree, and
    // scales of saturation and value with 1024 for 1.
    const int16_t* lookupTable;
};

constexpr int32_t kIspRecipeCurvePoints = 10;

// The recipe that a camera maker's own software leaves in a file.
struct DppMapInfo {
    int32_t pictureStyle; // 0: there is none; 1: the values below are in force
    float exposure;       // EV
    int32_t whiteBalance, temperature, tint;
    int32_t contrast, saturation, colorToneSaturation, colorToneHue, sharpness;
    int32_t cropLeft, cropRight, cropTop, cropBottom;
    int32_t levelLow, levelHigh; // 0..255
    int16_t curvePointCounts[kIspChannelCount];
    int16_t curveXs[kIspChannelCount][kIspRecipeCurvePoints],
        curveYs[kIspChannelCount][kIspRecipeCurvePoints];
};

// Moves the colours near one hue and saturation.
struct PictureStyleEntry {
    int32_t hue;                         // degrees, 0..359
    int32_t saturation, value;           // 0..255; the value is only kept
    int32_t hueShift;                    // degrees
    int32_t saturationShift, valueShift; // on the scale of 0..255
    // Worked out by the library: hundredths of a degree, and 0..16383.
    int32_t upperHue, lowerHue, upperSaturation, lowerSaturation;
};

// Variants of a rectangle. The host owns this record, the library what it points to.
struct EasyAdjustResult {
    int32_t hueClass; // 0..7, as ispSetParamColorAdjustment counts its classes
    int32_t count;
    int32_t *hues, *saturations, *lightnesses; // for each variant, the three values of that class
    int32_t width, height, stride;
    uint8_t** images; // 8-bit pictures, laid out as RawImageInfo says
};

// Has the library choose the source of a spot or healing point, or refine a red eye.
constexpr int32_t kIspChoose = -1;

// Points lie in the full upright picture, before lens and geometry corrections.
struct SpotPoint {
    int32_t x, y, radius;
    int32_t source; // (dy + 2) * 16 + (dx + 2), in steps of twice the radius; or kIspChoose
};
using HealingPoint = SpotPoint;

struct RedEyePoint {
    int32_t x, y, radius;
    int32_t refine; // kIspChoose; else the repair's strength, 1..100, or 0 for the usual one
};

struct LocalStroke {
    int32_t sampleX, sampleY;
    int32_t ownSample; // not 0: gated by the colour at its own sample point, not at the adjustment's
    const int32_t* xs;
    const int32_t* ys;
    int32_t pointCount;
    int32_t radius;
    int32_t feather;          // 125 lets the mask fade out over another radius
    int32_t density;          // percent
    int32_t colorSelectivity; // 0: no gating by colour; the higher, the fewer colours
    int32_t erase;            // not 0: takes its area out of the mask
};

// An adjustment that is painted on.
struct LocalAdjustParam {
    int32_t sampleX, sampleY; // the point whose colour gates the strokes
    float exposure;           // EV
    // The hue is in degrees, the blur in twentieths of a pixel, up to 1000. The others are meant as
    // -100..100.
    int32_t toneGamma, toneContrast, hue, saturation, sharpness, blur;
    int32_t showMask;        // not 0: views tint the masked area
    uint8_t overlayColor[4]; // the tint: blue, green, red, opacity
    const LocalStroke* strokes;
    int32_t strokeCount;
};

// An adjustment that fades in across the picture.
struct GraduatedAdjustParam {
    int32_t x0, y0; // on the line of half strength
    int32_t x1, y1; // where full strength begins
    float exposure;
    int32_t toneGamma, toneContrast, hue, saturation, sharpness, blur;
    int32_t showMask;
    uint8_t overlayColor[4];
};

// The corrections that move points, for the queries that need no opened picture.
struct GeometryParam {
    int32_t width, height;
    int32_t distortion, perspectiveHorizontal, perspectiveVertical; // -100..100
    float rotation;                                                 // degrees
};
