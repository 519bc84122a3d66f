// Private to raw/. All that the library knows of one opened picture.
//
// The decoder fills rawSamples. The first development turns them upright into fullImage and releases them;
// fullImage is demosaiced once, and each of the four records is developed from it any number of times.
#pragma once

#include "raw/core/context/record.h"

#include <string_view>

namespace raw {

enum SampleLayout : int32_t { kBayerMosaic = 1, kThreeSamples = 3, kFourColorMosaic = 4 };
enum WorkSpacePending : int32_t { kNothingPending = 0, kPending8Bit = 1, kPending16Bit = 2 };

// Bits of blockStates. Work is done where a block is wanted and not yet done.
constexpr uint8_t kBlockDone = 1;
constexpr uint8_t kBlockWanted = 2;
constexpr int32_t kDemosaicBlockSide = 250;
constexpr int32_t kHostImageBlockSide = 256;

// The channel (0 is blue) that a mosaic holds at a place. A pattern word describes 8 rows of 2 columns.
constexpr int32_t FilterColor(uint32_t pattern, int32_t row, int32_t column) {
    return (pattern >> ((((row * 2) & 14) + (column & 1)) * 2)) & 3;
}

// How the camera sees colours: XYZ to its red, green, blue, under up to two lights.
struct Calibration {
    int32_t mode = 0;             // how many matrices count; 0: the samples are linear ProPhoto
    Matrix3 matrix1{}, matrix2{}; // the first is for the warmer light
    double kelvin1 = 2850, kelvin2 = 6500;
};

struct RawDecoderState {
    const uint8_t* fileData = nullptr; // the host's, alive until disposal
    size_t fileSize = 0;
    Calibration calibration;            // the file's own; ispSetParamDefault puts it in force
    uint16_t colorimetricReference = 0; // DNG tag 50879

    // For the conversion of four-colour mosaics.
    uint32_t black = 0;
    int32_t maximum = 0;
    uint32_t filters = 0;
    std::array<std::array<uint16_t, 8>, 8> whiteBlock{};
    std::array<double, 4> cameraMul{}, preMul{};
    std::array<std::array<double, 4>, 3> rgbCam{};
};

// What a copy of the picture takes over as one block. Nothing here owns memory.
struct ContextValues {
    RawDecoderState decoder;

    // ---- rawSamples, as the sensor lies
    int32_t sampleLayout = 0;
    int32_t rawWidth = 0, rawHeight = 0;
    int32_t visibleWidth = 0, visibleHeight = 0;
    int32_t topMargin = 0, leftMargin = 0;      // of the visible area
    int32_t pixelAspectX = 0, pixelAspectY = 0; // 1 or 2
    int32_t whiteLevel = 0;
    int32_t sampleBits = 0; // 16 less the shift that brings whiteLevel to 32768 or more
    uint32_t filterPattern = 0;

    // ---- fullImage, upright
    int32_t fullWidth = 0, fullHeight = 0;
    int32_t visibleTop = 0, visibleLeft = 0;
    int32_t fullAspectX = 0, fullAspectY = 0;
    int32_t orientedWidth = 0, orientedHeight = 0; // the visible size times the aspect
    uint32_t fullFilterPattern = 0;
    // The canvas that the picture turns on, and its place there; 0 until worked out.
    int32_t canvasWidth = 0, canvasHeight = 0, canvasMarginX = 0, canvasMarginY = 0;
    // The scaled image: the oriented size halved scaleLevel times.
    int32_t scaleLevel = 0, scaledWidth = 0, scaledHeight = 0;

    // ---- How far the picture has come
    bool fullImageReady = false; // built, and its missing colours filled in roughly
    bool preFilterDone = false;
    bool wbScaleDone = false; // wbGains were applied to fullImage
    int32_t wbRowCounter = 0; // where that resumes after an abort
    bool demosaicDone = false;
    bool fujiPrepared = false; // no turn by 45 degrees is due
    bool scaledImageValid = false;
    int32_t workSpacePending = kNothingPending;

    // ---- Colour
    Calibration calibration;           // in force: the file's or a picture style's
    int32_t shotWbSetting = 0;         // the camera's code for its white balance
    Multipliers cameraWbMultipliers{}; // as shot; 0 when unknown
    Multipliers autoWbMultipliers{};   // 0 until estimated
    std::array<uint32_t, 3> wbGains{}; // blue, green, red, with kFixedOne
    float contextExposure = 0;         // EV, behind the context's tone tables
    int32_t styleToneMode = 0;         // the points of the style's curve; above 0, styleToneTable is in force
    int32_t pictureStyleActive = 0;    // 1: styleLut is in force
    int32_t styleLutSizeA = 0, styleLutSizeB = 0, styleLutSizeC = 0; // value, hue, saturation

    // ---- What camera and colour mode add to the values of every record
    int32_t modeNoiseLuminance = 0, modeNoiseChroma = 0, modeNoiseThird = 0;
    int32_t modeSaturation = 0, modeSharpness = 0, modeBrightness = 0, modeContrast = 0, modeShadows = 0;
    float modeGain = 0;

    // ---- Found by analysis
    float autoFillLight = 0;
    int32_t autoDenoiseLuminance = 0, autoDenoiseChroma = 0;

    // ---- The kind of picture
    bool hostImageMode = false; // given by the host, not decoded
    bool srgbPrimaries = false; // fullImage has those, not ProPhoto's
    bool isPanasonic = false, isLogitech = false, nikonRedBoost = false;
    bool isX3F = false;
    bool cameraGpuOff = false, decoderGpuOff = false;
    uint32_t decoderColorFlag = 0; // with three samples a pixel, it keeps the device off too
    Size embeddedRgbSize;
    bool embeddedRgbIs16 = false;

    // ---- The host's wishes
    int32_t flipMode = kIspFlipNone;
    int32_t outputRotation = 0; // 0, 90, 180 or 270
    int32_t currentRecord = 0;  // as given: see RawContext::Record
    ProgressCallback progress;
    AbortCallback abort;
    ConvertHook workSpaceHook8, workSpaceHook16;
    MutexCallbacks mutex;
};
static_assert(std::is_trivially_copyable_v<ContextValues>);

// Made by the Delight stage. Whoever changes what the default values develop to drops it.
struct DelightAnalysis;

// What a picture holds in device memory. Images have kDeviceSamplesPerPixel.
struct ContextDeviceWork {
    bool useGpu = false; // stages that have a device twin run it
    // The twin of fullImage. That is never behind: what the device makes of it is fetched at once.
    Buffer<uint16_t> deviceWorkImage;
    bool deviceImageCurrent = false; // whoever gives the picture new pixels clears this
    bool retinexReady = false;       // its fourth samples are those of fillLightSource
    Buffer<uint16_t> deviceContextCurve;
};

// A new buffer is released by itself; ispCloneRawImageInfo copies it only if it is named there.
struct RawContext : ContextValues, ContextDeviceWork {
    Buffer<uint16_t> rawSamples; // one a pixel in a mosaic, else three
    Buffer<uint8_t> embeddedRgbImage;
    Buffer<uint16_t> fullImage;
    Buffer<uint8_t> blockStates;     // a byte for each block of fullImage, row by row
    Buffer<uint8_t> workSpaceBuffer; // the host's own pixels, until its hook has converted them
    Buffer<int16_t> fillLightSource; // a gain index for each pixel of fullImage
    Buffer<uint16_t> scaledImage;

    // Indexed by a sample; see BuildContextToneTables.
    Buffer<uint16_t> clipRampTable, contextExposureCurve, contextToneCurve;
    Buffer<uint16_t> styleToneTable;
    Buffer<int16_t> styleLut; // as in PictureStyleModeParam

    Buffer<uint8_t> noiseEstimateTable;
    std::shared_ptr<DelightAnalysis> delightAnalysis;

    // The owners of what RawImageInfo shows under these names. Whoever replaces one sets that pointer too.
    Buffer<uint8_t> thumbnail, exposureWarningMap;

    std::array<ParamRecord, kIspRecordCount> records;

    // An index out of range means the last record.
    ParamRecord& Record(int32_t index) { return records[std::min<uint32_t>(index, kIspRecordCount - 1)]; }
    ParamRecord& Current() { return Record(currentRecord); }
};

// Zeroes the info, without releasing what it held, and gives it an empty context.
void CreateContext(RawImageInfo& info);

// Each is null without an info or a context.
RawContext* ContextOf(const RawImageInfo* info);
ParamRecord* GetParamRecord(const RawImageInfo* info, int32_t index);
ParamRecord* GetCurrentRecord(const RawImageInfo* info);

Size SizeOf(const RawImageInfo& info);
std::string_view MakeOf(const RawImageInfo& info);
std::string_view ModelOf(const RawImageInfo& info);

inline bool Contains(std::string_view text, std::string_view word) {
    return text.find(word) != std::string_view::npos;
}

} // namespace raw
