// Private to raw/. The numbers of the TIFF, EXIF and DNG formats that the reader knows.
#pragma once

#include <cstdint>

namespace raw::dng {

// Being a scoped enum, a tag does not turn into a number by itself: comparing it with the 16 bits
// of a directory entry takes a cast. The values are those stored in files, so they must stay as
// they are.
enum class Tag : uint16_t {
    kNewSubFileType = 254,
    kImageWidth = 256,
    kImageLength = 257,
    kBitsPerSample = 258,
    kCompression = 259,
    kPhotometric = 262,
    kMake = 271,
    kModel = 272,
    kStripOffsets = 273,
    kOrientation = 274,
    kSamplesPerPixel = 277,
    kRowsPerStrip = 278,
    kStripByteCounts = 279,
    kPlanarConfiguration = 284,
    kDateTime = 306,
    kTileWidth = 322,
    kTileLength = 323,
    kTileOffsets = 324,
    kTileByteCounts = 325,
    kSubIfds = 330,
    kSampleFormat = 339,
    kCfaRepeatPatternDim = 33421,
    kCfaPattern = 33422,
    kExposureTime = 33434,
    kFNumber = 33437,
    kExifIfd = 34665,
    kExposureProgram = 34850,
    kIsoSpeed = 34855,
    kDateTimeOriginal = 36867,
    kDateTimeDigitized = 36868,
    kShutterSpeedValue = 37377,
    kApertureValue = 37378,
    kExposureBias = 37380,
    kMaxApertureValue = 37381,
    kMeteringMode = 37383,
    kFlash = 37385,
    kFocalLength = 37386,
    kDngVersion = 50706,
    kUniqueCameraModel = 50708,
    kCfaPlaneColor = 50710,
    kCfaLayout = 50711,
    kLinearizationTable = 50712,
    kBlackLevelRepeatDim = 50713,
    kBlackLevel = 50714,
    kBlackLevelDeltaH = 50715,
    kBlackLevelDeltaV = 50716,
    kWhiteLevel = 50717,
    kDefaultScale = 50718,
    kDefaultCropOrigin = 50719,
    kDefaultCropSize = 50720,
    kColorMatrix1 = 50721,
    kColorMatrix2 = 50722,
    kCameraCalibration1 = 50723,
    kCameraCalibration2 = 50724,
    kAnalogBalance = 50727,
    kAsShotNeutral = 50728,
    kAsShotWhiteXY = 50729,
    kBaselineExposure = 50730,
    kCalibrationIlluminant1 = 50778,
    kCalibrationIlluminant2 = 50779,
    kActiveArea = 50829,
    kColorimetricReference = 50879,
    kOpcodeList2 = 51009,
    kRowInterleaveFactor = 50975,
    kColumnInterleaveFactor = 52547,
};

// The formats number their field types from 1 without a gap, and the list counts on that: kByte is
// 1, kShort 3, kRational 5 and kIfd 13. A name put in the middle would shift all that follow it.
enum FieldType : uint16_t {
    kByte = 1,
    kAscii,
    kShort,
    kLong,
    kRational,
    kSignedByte,
    kUndefined,
    kSignedShort,
    kSignedLong,
    kSignedRational,
    kFloat,
    kDouble,
    kIfd,
};

// 34892 stands in both lists, as kLossyJpeg here and as kLinearRaw below, so a bare number says
// nothing until it is known which tag it came from.
enum Compression : uint32_t { kUncompressed = 1, kLosslessJpeg = 7, kLossyJpeg = 34892 };
enum Photometric : uint32_t { kRgb = 2, kYCbCr = 6, kColorFilterArray = 32803, kLinearRaw = 34892 };

constexpr uint16_t kTiffMagic = 42;
// Names an operation inside the value of an opcode list such as kOpcodeList2; it is not a tag.
constexpr uint32_t kMapPolynomialOpcode = 8;

} // namespace raw::dng
