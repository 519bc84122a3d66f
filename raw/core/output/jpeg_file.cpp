// Saves record 0 as a JPEG file that tells of its shot.
#include "platform/kernel/file_replacement.h"
#include "raw/core/output/picture8.h"
#include "raw/jpeg/jpeg.h"
#include "raw/raw.h"

using namespace raw;

namespace {

constexpr Size kExifThumbnailBox = {160, 160};

// Gives the length with the zero.
template <size_t kSize>
int32_t CopyField(std::string_view text, char (&field)[kSize]) {
    // Stops at the first zero or at the end of the text, and cuts what does not fit. The copy
    // writes no terminator, so the field must be zeroed beforehand. "abc" in a field of 8 gives 4.
    return static_cast<int32_t>(text.substr(0, text.find('\0')).copy(field, kSize - 1)) + 1;
}

JpegExifInfo DescribeShot(const RawImageInfo& info, Size size, Picture8 thumbnail) {
    // The zeroed structure supplies the terminators that `CopyField` relies on.
    JpegExifInfo exif{};
    exif.width = size.width;
    exif.height = size.height;
    exif.makeLength = CopyField(MakeOf(info), exif.make);
    exif.modelLength = CopyField(ModelOf(info), exif.model);
    exif.exposureTime = info.shutterTime;
    exif.fNumber = info.fNumber;
    exif.exposureProgram = info.exposureProgram;
    exif.isoSpeed = info.iso;
    // The view has a fixed length, so a date that fills its field without a zero is still read
    // within bounds.
    CopyField({info.dateTimeOriginal, kIspDateSize}, exif.captureDate);
    CopyField({info.dateTimeDigitized, kIspDateSize}, exif.digitizingDate);
    CopyField({info.dateTime, kIspDateSize}, exif.fileDate);
    exif.shutterSpeedValue = info.shutterSpeedValue;
    exif.apertureValue = info.apertureValue;
    exif.exposureBias = info.exposureBias;
    exif.maxApertureValue = info.maxApertureValue;
    exif.meteringMode = info.meteringMode;
    exif.flash = info.flash;
    exif.focalLength = info.focalLength;
    // Borrows the pixels: the thumbnail must live until the file is written.
    exif.thumbnail = thumbnail.bytes;
    exif.thumbnailWidth = thumbnail.size.width;
    exif.thumbnailHeight = thumbnail.size.height;
    exif.thumbnailStride = static_cast<int32_t>(thumbnail.Stride());
    return exif;
}

void Save(const RawImageInfo& info, Picture8 picture, const char* path) {
    OwnedPicture8 thumbnail;
    ResampleThumbnail(picture, FittedInto(picture.size, kExifThumbnailBox), thumbnail);
    const JpegExifInfo exif = DescribeShot(info, picture.size, thumbnail.View());
    FileReplacement file(path);
    // The chain stops at the first failure, so `Commit` is reached only after the JPEG is written
    // and settled. Whichever step fails, the caller gets the same error.
    const bool saved = WriteJpegFromTemplate(picture.bytes, picture.size.width, picture.size.height,
                                             static_cast<int32_t>(picture.Stride()), &exif,
                                             file.Path().c_str()) == kJpegOk &&
                       file.Settle() && file.Commit(false);
    if (!saved)
        throw CodedError(kIspBadArgument);
}

} // namespace

int32_t ispSaveRawImageAsJpg(RawImageInfo* info, const char* path) {
    if (!path || !*path)
        return kIspBadArgument;
    // Converts first, so that the file shows the current settings; a failed conversion ends here
    // with its own status and no file is begun.
    if (const int32_t status = ispConvertImage(info))
        return status;
    return Guarded([&] { return Save(*info, {info->outputImage, info->context->Record(0).output}, path); });
}
