/*
 * Turns the tags of a DNG into the context's color values, the shot's description and the
 * previews. ReadColor builds the calibration first, since a white given as chromaticity is carried
 * into camera space through it. The preview functions rate each directory with a helper that gives
 * 0 for an unfit one, take the highest and read only that. Damaged values raise a CodedError,
 * which LargestJpegPreview alone catches.
 */
#include "raw/decode/description.h"

#include "raw/core/color/temperature.h"
#include "raw/core/parameters/camera_white.h"

namespace raw::dng {
namespace {

constexpr double kWidestBaselineExposure = 4; // EV

// By EXIF's code of the light source; 0 when unknown.
double KelvinOf(uint32_t light) {
    constexpr uint16_t kKelvins[] = {0,    5500, 4150, 2850, 5500, 0,    0,    0,    0,
                                     5500, 6500, 7500, 6400, 5050, 4150, 3525, 2925, 2850,
                                     4870, 6770, 5500, 6500, 7500, 5000, 3200};
    // Light 17 gives 2850 and 21 gives 6500; a code past 24, such as 255, gives 0.
    return light < std::size(kKelvins) ? kKelvins[light] : 0;
}

Matrix3 MatrixOf(const Field& field) {
    Matrix3 matrix;
    // An absent matrix has a count of 0 and is refused here too.
    RequireSound(field.count == matrix.size());
    for (uint32_t k = 0; k < matrix.size(); ++k)
        matrix[k] = field.Real(k);
    return matrix;
}

Vec3 VectorOf(const Field& field) {
    // Missing components count as 1, so without the tag the analog balance changes nothing.
    return {field.Real(0, 1), field.Real(1, 1), field.Real(2, 1)};
}

Matrix3 CameraMatrix(const Directory& first, Tag colorMatrix, Tag calibration) {
    const Matrix3 unit = first[calibration] ? MatrixOf(first[calibration]) : kIdentity;
    // A color goes through the color matrix first, then the camera's own calibration, then the
    // analog balance.
    const Matrix3 matrix = Matrix3Mul(Matrix3Mul(Matrix3Diagonal(VectorOf(first[Tag::kAnalogBalance])), unit),
                                      MatrixOf(first[colorMatrix]));
    RequireSound(Matrix3Invert(matrix).has_value());
    return matrix;
}

Calibration ReadCalibration(const Directory& first) {
    Calibration calibration = {1, CameraMatrix(first, Tag::kColorMatrix1, Tag::kCameraCalibration1)};
    if (!first[Tag::kColorMatrix2])
        return calibration;
    calibration.mode = 2;
    calibration.matrix2 = CameraMatrix(first, Tag::kColorMatrix2, Tag::kCameraCalibration2);
    // An unknown light gives 0 and leaves the default temperature in place.
    if (const double kelvin = KelvinOf(first.Whole(Tag::kCalibrationIlluminant1)))
        calibration.kelvin1 = kelvin;
    if (const double kelvin = KelvinOf(first.Whole(Tag::kCalibrationIlluminant2)))
        calibration.kelvin2 = kelvin;
    // Keeps kelvin1 the lower one, each matrix moving with its temperature: lights 21 and 17 give
    // 6500 and 2850 and are swapped.
    if (calibration.kelvin1 > calibration.kelvin2) {
        std::swap(calibration.kelvin1, calibration.kelvin2);
        std::swap(calibration.matrix1, calibration.matrix2);
    }
    return calibration;
}

std::optional<Vec3> ReadNeutral(const Directory& first, const Calibration& calibration) {
    if (const Field neutral = first[Tag::kAsShotNeutral]) {
        RequireSound(neutral.count == 3);
        return VectorOf(neutral);
    }
    const Field xy = first[Tag::kAsShotWhiteXY];
    if (!xy)
        return std::nullopt;
    const ChromaXY white = {xy.Real(0), xy.Real(1)};
    // All three chromaticities must be positive; y = 0 would also leave the white without a finite
    // XYZ.
    RequireSound(white.x > 0 && white.y > 0 && white.x + white.y < 1);
    // The white's temperature selects the matrix, which then turns the white itself into the
    // camera's response to it.
    return Matrix3MulVec3(XYZToCamera(calibration, XYToTemperature(white).kelvin), XYToXYZ(white));
}

template <size_t kSize>
void CopyText(const Field& field, char (&text)[kSize]) {
    // copy gives the number of bytes it took, which is where the zero goes: an array of 65 holds
    // at most 64 characters.
    text[field.Text().copy(text, kSize - 1)] = 0;
}

// A mirrored picture is only turned.
int32_t RotationOf(uint32_t orientation) {
    // Codes 5 and 7 are mirrored as well as turned and keep just the turn, 270 and 90.
    constexpr int32_t kDegrees[] = {0, 0, 0, 180, 180, 270, 90, 90, 270};
    return orientation < std::size(kDegrees) ? kDegrees[orientation] : 0;
}

// 0 unless the directory is an uncompressed RGB picture whose strips hold just its samples.
size_t RgbPreviewBytes(const Directory& directory) {
    // 64 bits keep the product below from overflowing: 65535 x 65535 x 3 x 16 does not fit in 32.
    const uint64_t width = directory.Whole(Tag::kImageWidth), height = directory.Whole(Tag::kImageLength);
    const uint32_t bits = directory.Whole(Tag::kBitsPerSample);
    if (directory.Whole(Tag::kPhotometric) != kRgb ||
        directory.Whole(Tag::kCompression, 1) != kUncompressed ||
        directory.Whole(Tag::kSamplesPerPixel) != kSamplesPerPixel ||
        directory.Whole(Tag::kPlanarConfiguration, 1) != 1 || (bits != 8 && bits != 16) ||
        std::max(width, height) > UINT16_MAX)
        return 0;
    const Field offsets = directory[Tag::kStripOffsets], counts = directory[Tag::kStripByteCounts];
    // A strip holds at least one row, so more strips than rows are refused, which also bounds the
    // loop.
    if (offsets.count != counts.count || counts.count > height)
        return 0;
    size_t total = 0;
    for (uint32_t k = 0; k < counts.count; ++k)
        total += directory.File().Part(offsets.Whole(k), counts.Whole(k)).size();
    // Strips may overlap, so their sum is held to the file's size before it is allocated. A 2 x 1
    // picture of 8 bits must have 6 bytes.
    return total == width * height * kSamplesPerPixel * bits / 8 && total <= directory.File().Size() ? total
                                                                                                     : 0;
}

// Empty unless the directory is a JPEG picture in a single strip or tile.
std::span<const uint8_t> JpegPreviewStream(const Directory& directory) {
    const bool tiled = bool(directory[Tag::kTileOffsets]);
    const Field offsets = directory[tiled ? Tag::kTileOffsets : Tag::kStripOffsets];
    // The code of lossless JPEG stands for the baseline kind too.
    if (directory.Whole(Tag::kPhotometric) != kYCbCr || directory.Whole(Tag::kCompression) != kLosslessJpeg ||
        offsets.count != 1)
        return {};
    return directory.File().Part(offsets.Whole(),
                                 directory.Whole(tiled ? Tag::kTileByteCounts : Tag::kStripByteCounts));
}

uint64_t JpegPreviewPixels(const Directory& directory) {
    return JpegPreviewStream(directory).empty()
               ? 0
               : uint64_t{directory.Whole(Tag::kImageWidth)} * directory.Whole(Tag::kImageLength);
}

} // namespace

void ReadColor(const Directory& first, ContextValues& context) {
    context.decoder.calibration = ReadCalibration(first);
    if (const auto neutral = ReadNeutral(first, context.decoder.calibration)) {
        // Multipliers come from reciprocals, so a component at or near zero, or a negative one, is
        // refused.
        RequireSound(std::ranges::all_of(*neutral, [](double value) { return value > kNegligible; }));
        context.cameraWbMultipliers = MultipliersFor(*neutral);
    }
    context.contextExposure = static_cast<float>(
        std::clamp(first[Tag::kBaselineExposure].Real(), -kWidestBaselineExposure, kWidestBaselineExposure));
    context.decoder.colorimetricReference = static_cast<uint16_t>(first.Whole(Tag::kColorimetricReference));
}

void ReadShot(const Directory& first, RawImageInfo& info) {
    const uint32_t exifOffset = first.Whole(Tag::kExifIfd);
    const Directory exif = exifOffset ? Directory(first.File(), exifOffset) : first;
    // ReadDirectories does not visit the Exif directory, so its values are checked here.
    exif.CheckValuesLieInFile();
    // The Exif directory goes first and directory 0 fills in what it lacks.
    const auto field = [&](Tag tag) { return exif[tag] ? exif[tag] : first[tag]; };
    const auto code = [&](Tag tag) {
        // Larger numbers stop at the limit instead of wrapping: ISO 102400 gives 65535, not 36864.
        return static_cast<uint16_t>(std::min<uint32_t>(field(tag).Whole(), UINT16_MAX));
    };

    info.rotation = RotationOf(first.Whole(Tag::kOrientation));
    CopyText(first[Tag::kMake], info.make);
    CopyText(first[first[Tag::kModel].Text().empty() ? Tag::kUniqueCameraModel : Tag::kModel], info.model);
    info.iso = code(Tag::kIsoSpeed);
    info.fNumber = field(Tag::kFNumber).Real();
    info.shutterTime = field(Tag::kExposureTime).Real();
    info.shutterSpeedValue = field(Tag::kShutterSpeedValue).Real();
    info.apertureValue = field(Tag::kApertureValue).Real();
    info.maxApertureValue = field(Tag::kMaxApertureValue).Real();
    info.exposureBias = field(Tag::kExposureBias).Real();
    info.focalLength = field(Tag::kFocalLength).Real();
    info.exposureProgram = code(Tag::kExposureProgram);
    info.meteringMode = code(Tag::kMeteringMode);
    info.flash = code(Tag::kFlash);
    CopyText(field(Tag::kDateTimeOriginal), info.dateTimeOriginal);
    CopyText(field(Tag::kDateTimeDigitized), info.dateTimeDigitized);
    CopyText(field(Tag::kDateTime), info.dateTime);
}

void ReadRgbPreview(const std::vector<Directory>& directories, RawContext& context) {
    // The list must not be empty; ReadDirectories gives at least directory 0. When every directory
    // rates 0, the size is 0 and nothing is copied.
    const Directory& preview = *std::ranges::max_element(directories, {}, RgbPreviewBytes);
    const size_t size = RgbPreviewBytes(preview);
    if (size == 0)
        return;
    Buffer<uint8_t>& image = context.embeddedRgbImage;
    if (!image.Allocate(size))
        throw std::bad_alloc();
    const Field offsets = preview[Tag::kStripOffsets], counts = preview[Tag::kStripByteCounts];
    uint8_t* to = image.data();
    // RgbPreviewBytes found the strips to add up to exactly `size`, so the copies fill the buffer
    // without passing its end.
    for (uint32_t k = 0; k < counts.count; ++k)
        to = std::ranges::copy(preview.File().Part(offsets.Whole(k), counts.Whole(k)), to).out;
    context.embeddedRgbSize = {static_cast<int32_t>(preview.Whole(Tag::kImageWidth)),
                               static_cast<int32_t>(preview.Whole(Tag::kImageLength))};
    context.embeddedRgbIs16 = preview.Whole(Tag::kBitsPerSample) == 16;
    if (context.embeddedRgbIs16 && preview.File().Order() != std::endian::native)
        for (size_t at = 0; at < size; at += 2)
            std::swap(image[at], image[at + 1]);
}

std::span<const uint8_t> LargestJpegPreview(std::span<const uint8_t> file) {
    try {
        const std::vector<Directory> directories = ReadDirectories(file);
        // The result is a view into `file`, so the caller must keep those bytes while using it.
        return JpegPreviewStream(*std::ranges::max_element(directories, {}, JpegPreviewPixels));
    } catch (const CodedError&) {
        return {};
    }
}

} // namespace raw::dng
