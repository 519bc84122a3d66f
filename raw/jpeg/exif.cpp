// Every block has the same little-endian layout, the template: the main directory and its values, then the
// shot's directory and its values. Make, model, the thumbnail's directory and the thumbnail are appended.
#include "raw/jpeg/exif.h"

#include "raw/jpeg/format.h"

#include <cmath>
#include <string_view>

namespace raw::jpeg {
namespace {

using namespace std::string_view_literals;

enum Type { kAscii = 2, kShort = 3, kLong = 4, kRational = 5, kUndefined = 7, kSignedRational = 10 };

// The numbers are those of TIFF and EXIF. TIFF wants the entries of a directory in ascending
// order, so the functions below make them in the order of this list.
enum Tag {
    kCompression = 259,
    kMake = 271,
    kModel = 272,
    kXResolution = 282,
    kYResolution = 283,
    kResolutionUnit = 296,
    kDateTime = 306,
    kThumbnailOffset = 513,
    kThumbnailLength = 514,
    kExposureTime = 33434,
    kFNumber = 33437,
    kShotDirectory = 34665,
    kExposureProgram = 34850,
    kIsoSpeed = 34855,
    kExifVersion = 36864,
    kDateTimeOriginal = 36867,
    kDateTimeDigitized = 36868,
    kShutterSpeedValue = 37377,
    kApertureValue = 37378,
    kExposureBias = 37380,
    kMaxApertureValue = 37381,
    kMeteringMode = 37383,
    kFlash = 37385,
    kFocalLength = 37386,
};

constexpr std::string_view kSignature = "Exif\0\0"sv; // offsets count from behind it
constexpr std::string_view kTiffHeader = "II*\0\x08\0\0\0"sv;
// The template's own make and model: no entry points at them, but they keep their place in every file.
constexpr std::string_view kTemplateTexts = "Canon\0Canon EOS DIGITAL REBEL\0"sv;
// These follow from the layout and must change with it. The main directory starts at 8, and its
// count and four entries take 2 + 48 bytes, so its link lies at 58. The link's 4 bytes, 30 bytes
// of template texts and a 20-byte date lead to 112. The shot's directory takes 2 + 168 + 4 bytes
// and its values 96, which ends at 382.
constexpr size_t kMainLinkOffset = 58, kShotDirectoryOffset = 112, kTemplateSize = 382;
// Six entries make 2 + 72 + 4 bytes, and the two resolutions add 8 each.
constexpr size_t kThumbnailDirectorySize = 94;
constexpr size_t kEntrySize = 12, kInlineSize = 4;

// The lowest byte goes first. A negative number arrives with its sign extended, so -500 in 4 bytes
// becomes 0C FE FF FF.
void Append(std::string& bytes, uint64_t value, int size) {
    for (int i = 0; i < size; ++i)
        bytes.push_back(static_cast<char>(value >> 8 * i));
}

// Appends a directory to the block; the values that do not fit their entries follow it.
class Directory {
public:
    // `entries` must equal the number of entries made afterwards, because the place of the values
    // is reckoned from it before any entry is written. Offsets count from the start of the block,
    // which must therefore begin with the TIFF header.
    Directory(std::string& block, size_t entries, std::string_view firstValues = {})
        : block_(block), valuesOffset_(block.size() + 2 + entries * kEntrySize + 4), values_(firstValues) {
        Append(block_, entries, 2);
    }

    void Entry(Tag tag, Type type, size_t count, size_t valueOrOffset) {
        Append(block_, tag, 2);
        Append(block_, type, 2);
        Append(block_, count, 4);
        Append(block_, valueOrOffset, 4);
    }

    void Short(Tag tag, int32_t value) { Entry(tag, kShort, 1, static_cast<uint16_t>(value)); }

    // Takes at most 4 bytes. They overwrite the field from its start, and the zeros from Entry
    // stay behind a shorter value.
    void Inline(Tag tag, Type type, std::string_view bytes) {
        Entry(tag, type, bytes.size(), 0);
        block_.replace(block_.size() - kInlineSize, bytes.size(), bytes);
    }

    // A text too long for its entry goes to `appended`, which will follow the template.
    void Text(Tag tag, std::string_view text, std::string& appended) {
        if (text.size() <= kInlineSize)
            return Inline(tag, kAscii, text);
        // A 6-byte make gets offset 382 and the model after it 388. This holds only if `appended`
        // is put directly behind the template.
        Entry(tag, kAscii, text.size(), kTemplateSize + appended.size());
        appended += text;
    }

    void Date(Tag tag, std::span<const char> date) {
        Entry(tag, kAscii, date.size(), valuesOffset_ + values_.size());
        values_.append(date.data(), date.size());
    }

    // The numerator is truncated, and limited to what its type holds.
    void Fraction(Tag tag, Type type, double value, int denominator) {
        const double lowest = type == kRational ? 0 : INT32_MIN;
        const double highest = type == kRational ? double{UINT32_MAX} : double{INT32_MAX};
        // The limits come before the cast, since converting a double outside the integer's range
        // is undefined. NaN needs its own case because it compares false with both limits.
        const double numerator = std::isnan(value) ? 0 : std::clamp(value * denominator, lowest, highest);
        Entry(tag, type, 1, valuesOffset_ + values_.size());
        Append(values_, static_cast<int64_t>(numerator), 4);
        Append(values_, denominator, 4);
    }

    // Belongs after the last entry: until then the values wait in values_, and valuesOffset_
    // counts on the 4-byte link standing before them.
    void Finish() {
        Append(block_, 0, 4); // the link to the next directory
        block_ += values_;
    }

private:
    std::string& block_;
    const size_t valuesOffset_;
    std::string values_;
};

void AppendShotDirectory(std::string& block, const JpegExifInfo& info) {
    Directory shot(block, 14);
    // Below one second the finer denominator keeps the digits: 1/60 s is stored as 16666/1000000.
    shot.Fraction(kExposureTime, kRational, info.exposureTime, info.exposureTime < 1 ? 1'000'000 : 1'000);
    shot.Fraction(kFNumber, kRational, info.fNumber, 100);
    shot.Short(kExposureProgram, info.exposureProgram);
    shot.Short(kIsoSpeed, info.isoSpeed);
    shot.Inline(kExifVersion, kUndefined, "0221");
    shot.Date(kDateTimeOriginal, info.captureDate);
    shot.Date(kDateTimeDigitized, info.digitizingDate);
    shot.Fraction(kShutterSpeedValue, kSignedRational, info.shutterSpeedValue, 100'000);
    shot.Fraction(kApertureValue, kRational, info.apertureValue, 1'000'000);
    shot.Fraction(kExposureBias, kSignedRational, info.exposureBias, 1'000);
    shot.Fraction(kMaxApertureValue, kRational, info.maxApertureValue, 100'000);
    shot.Short(kMeteringMode, info.meteringMode);
    shot.Short(kFlash, info.flash);
    // Half a tenth turns the truncation into rounding: 17.96 is stored as 180/10 instead of
    // 179/10.
    shot.Fraction(kFocalLength, kRational, info.focalLength + 0.05, 10);
    shot.Finish();
}

void AppendThumbnail(std::string& block, std::span<const uint8_t> thumbnail) {
    constexpr int kJpegCompression = 6, kInches = 2, kDotsPerInch = 72;
    const size_t start = block.size(), thumbnailOffset = start + kThumbnailDirectorySize;
    // The 2 is the segment's length field. With the directory at 402 the thumbnail starts at 496,
    // so up to 65,031 bytes fit. The test precedes any change to the block, so the main link stays
    // 0 when the thumbnail is left out.
    if (thumbnail.empty() || 2 + kSignature.size() + thumbnailOffset + thumbnail.size() > kMaxSegmentLength)
        return;
    std::string link;
    Append(link, start, 4);
    block.replace(kMainLinkOffset, link.size(), link);

    Directory directory(block, 6);
    directory.Short(kCompression, kJpegCompression);
    directory.Fraction(kXResolution, kRational, kDotsPerInch, 1);
    directory.Fraction(kYResolution, kRational, kDotsPerInch, 1);
    directory.Short(kResolutionUnit, kInches);
    directory.Entry(kThumbnailOffset, kLong, 1, thumbnailOffset);
    directory.Entry(kThumbnailLength, kLong, 1, thumbnail.size());
    directory.Finish();
    block.append(thumbnail.begin(), thumbnail.end());
}

} // namespace

std::optional<std::string> MakeExifBlock(const JpegExifInfo& info, std::span<const uint8_t> thumbnail) {
    // A negative length becomes a huge size_t here and fails the check below.
    const size_t makeLength = info.makeLength, modelLength = info.modelLength;
    if (std::min(info.width, info.height) < 1 || std::max(info.width, info.height) > kMaxSide ||
        makeLength > sizeof info.make || modelLength > sizeof info.model)
        return {};
    std::string block(kTiffHeader), appended;
    Directory main(block, 4, kTemplateTexts);
    main.Text(kMake, {info.make, makeLength}, appended);
    main.Text(kModel, {info.model, modelLength}, appended);
    main.Date(kDateTime, info.fileDate);
    main.Entry(kShotDirectory, kLong, 1, kShotDirectoryOffset);
    main.Finish();
    // The order of these steps fixes the offsets: the shot's directory must start at 112 and the
    // appended texts at 382. The thumbnail comes last, as its place depends on the length of the
    // texts.
    AppendShotDirectory(block, info);
    block += appended;
    AppendThumbnail(block, thumbnail);
    return std::string(kSignature).append(block);
}

} // namespace raw::jpeg
