// Writes one picture as a TIFF file, with its descriptions and its EXIF and GPS directories.
#include "codec/format_plug.h"
#include "codec/grey_palettes.h"
#include "codec/io/pixel_order.h"
#include "codec/metadata/exif_leftovers.h"
#include "codec/metadata/extended_xmp.h"
#include "codec/metadata/image_resources.h"
#include "codec/metadata/xmp_text.h"
#include "codec/tiff/tiff_format.h"
#include "codec/tiff/tiff_library.h"

namespace {

constexpr int kUsualResolution = 200;
// Sixteen is a multiple of the 8 rows of a JPEG block, which libtiff's JPEG codec asks of a strip.
// WriteStrip and the size of strip_ both rest on this number.
constexpr uint32_t kRowsPerStrip = 16;
constexpr int kJpegQuality = 90;
// What a file of 32-bit offsets holds, less room for its directories.
constexpr int64_t kMostPixelBytes = 4294901761;

// Calls come in the order CreateImage, AddImageInfo for the descriptions, StartWriteImage, then
// WriteRows until the height is reached. Until StartWriteImage, items are only collected in
// members. It sets the fields from them once, so an item that comes later doesn't reach the file.
class TiffWriter : public Format {
public:
    static constexpr int32_t kOnlyError = kErrorUnsupported;
    static constexpr SaveListEntry kSaveList[] = {
        {kColorRgb, 24}, {kColorRgb, 48}, {kColorPalette, 8}, {kColorGrey, 16}};

    using Format::Format;

    void CreateImage(const ImageCreateInfo& picture, WriteLayout& layout);
    void CreateLayer(const RowFormat&, WriteLayout&) {}
    bool AddImageInfo(int32_t id, const void* data, int32_t size);
    // Answers true although the item is dropped, so that a description of the layer doesn't count
    // as a failure.
    bool AddLayerInfo(int32_t, const void*, int32_t) { return true; }
    void StartWriteImage();
    int WriteRows(int count, uint8_t* const* planes, int step);

private:
    void TakeLeftovers();
    uint16_t ChooseCompression() const;
    uint16_t ChoosePhotometric() const;
    void SetLayout();
    void SetPalette();
    void SetResolution();
    void SetDescriptions();
    void WriteExif();
    void PackRow(const uint8_t* from, uint8_t* to) const;
    void WriteStrip();
    void Complete();

    // Null until StartWriteImage, which also takes it as the sign that writing has begun.
    std::unique_ptr<TiffFile> file_;
    int compressionOption_ = 0;
    // A palette of two colours: pixels come as a byte each but are stored as a bit each.
    bool oneBit_ = false;
    Resolution resolution_{kUsualResolution, kUsualResolution};
    // exif_ is filled from single tag items, leftovers_ from the whole EXIF segment. WriteExif
    // brings them together.
    ExifGroups exif_, leftovers_;
    std::vector<uint8_t> colorProfile_, xmp_;
    std::vector<Segment> segments_; // of a JPEG file, where EXIF data and XMP stand too
    ImageResources imageResources_;

    // Bytes of a row as stored, which can differ from the caller's step.
    size_t rowBytes_ = 0;
    std::vector<uint8_t> strip_;
    // Rows waiting in strip_. Between calls of WriteRows there are fewer than kRowsPerStrip.
    size_t stripRows_ = 0;
    int rowsLeft_ = 0;
};

void TiffWriter::CreateImage(const ImageCreateInfo& picture, WriteLayout& layout) {
    const int bits = picture.bits;
    if (mode != kPlugCreate || (bits != 8 && bits != 16 && bits != 24 && bits != 48))
        throw CodedError(kErrorUnsupported);
    // The product is made in 64 bits and measures the picture uncompressed, whatever compression
    // is chosen. At 48 bits, 30000 x 24000 pixels are 4,320,000,000 bytes and are refused; at 24
    // bits they are half as much and pass.
    if (int64_t{bits / 8} * picture.width * picture.height >= kMostPixelBytes)
        throw CodedError(kErrorUnsupported);
    compressionOption_ = OptionWord(picture.options, 1, 0);
    info.bits = bits;
    info.colorModel = picture.colorModel;
    info.width = picture.width;
    info.height = picture.height;
    if (bits == 8)
        CopyPalette(picture);
    // Has to follow CopyPalette, as it looks at the palette in info.
    oneBit_ = info.hasPalette && info.paletteCount == 2;
    layout.rowStep = info.width * (bits / 8) + 4;
}

bool TiffWriter::AddImageInfo(int32_t id, const void* data, int32_t size) {
    // Tags go ahead of the check for null and negative sizes, so TakeTag gets data and size as
    // they came.
    if (IsTagItem(id))
        return TakeTag(exif_, id, data, size);
    if (!data || size < 0)
        return false;
    const std::span<const uint8_t> bytes(static_cast<const uint8_t*>(data), size);
    switch (id) {
    case kItemColorProfile:
        colorProfile_.assign(bytes.begin(), bytes.end());
        return true;
    case kItemXmp:
        xmp_.assign(bytes.begin(), bytes.end());
        return true;
    // Chain items are numbered by their marker's distance from APP0, as the image resources below
    // show, so 1 is APP1, the segment of EXIF data and XMP.
    case kItemSegmentChain + 1:
        segments_ = SegmentsOfItem(bytes);
        TakeLeftovers();
        return true;
    case kItemSegmentChain + kImageResourcesMarker - kApp0:
        imageResources_ = SplitImageResources(ImageResourcesOf(SegmentsOfItem(bytes)));
        return true;
    default:
        return resolution_.Take(id, data, size);
    }
}

void TiffWriter::TakeLeftovers() {
    for (const Segment& segment : segments_) {
        // ReadExif wants a place for a thumbnail. This one is dropped at the end of the round, so
        // the old thumbnail doesn't get into the new file.
        std::optional<Thumbnail> none;
        if (IsExifSegment(segment.payload))
            ReadExif(ExifOf(segment.payload), KeepAllTags, leftovers_, none);
    }
}

// ---- The directory

uint16_t TiffWriter::ChooseCompression() const {
    // A choice that doesn't suit the pixels falls back to no compression instead of failing: fax
    // coding needs one bit per pixel, JPEG needs 8-bit samples that aren't palette indexes.
    switch (compressionOption_) {
    case 2:
        return oneBit_ ? COMPRESSION_CCITTFAX3 : COMPRESSION_NONE;
    case 3:
        return oneBit_ ? COMPRESSION_CCITTFAX4 : COMPRESSION_NONE;
    case 4: // samples of 8 bits are all that it takes
        return !info.hasPalette && (info.bits == 8 || info.bits == 24) ? COMPRESSION_JPEG : COMPRESSION_NONE;
    case 5:
        return COMPRESSION_ADOBE_DEFLATE;
    case 6:
        return COMPRESSION_LZW;
    default:
        return COMPRESSION_NONE;
    }
}

uint16_t TiffWriter::ChoosePhotometric() const {
    if (info.bits >= 24)
        return PHOTOMETRIC_RGB;
    if (!info.hasPalette)
        return PHOTOMETRIC_MINISBLACK;
    // Two colours count as black and white only when they are exactly black and white, in either
    // order. Other pairs, such as red and white, reach the end and are stored as a palette of
    // one-bit indexes.
    if (oneBit_ && IsGreyRamp(info.palette, 2))
        return PHOTOMETRIC_MINISBLACK;
    if (oneBit_ && IsGreyRamp(info.palette, 2, 255, 0))
        return PHOTOMETRIC_MINISWHITE;
    // Grey pictures come with a ramp. A profile of colours tells that it is a palette.
    constexpr size_t kColorSpaceAt = 16;
    // An ICC profile names its colour space in the four bytes from 16 on, and "RGB " begins with
    // R. The size is compared first, so a short or absent profile isn't read beyond its end.
    const bool isInColor = colorProfile_.size() > kColorSpaceAt && colorProfile_[kColorSpaceAt] == 'R';
    return !isInColor && info.paletteCount == 256 && IsGreyRamp(info.palette, 256) ? PHOTOMETRIC_MINISBLACK
                                                                                   : PHOTOMETRIC_PALETTE;
}

void TiffWriter::SetLayout() {
    TIFF* tiff = file_->Get();
    const int samples = info.bits >= 24 ? 3 : 1;
    const uint16_t compression = ChooseCompression(), photometric = ChoosePhotometric();
    TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, info.width);
    TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, info.height);
    TIFFSetField(tiff, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
    TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, samples);
    TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, oneBit_ ? 1 : info.bits / samples);
    TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, photometric);
    TIFFSetField(tiff, TIFFTAG_COMPRESSION, compression);
    // Quality, like the predictor below, is a field of the codec, which libtiff knows only once
    // the compression is set.
    if (compression == COMPRESSION_JPEG)
        TIFFSetField(tiff, TIFFTAG_JPEGQUALITY, kJpegQuality);
    const bool isForNumbers = compression == COMPRESSION_ADOBE_DEFLATE || compression == COMPRESSION_LZW;
    // The predictor stores differences between neighbouring samples. Neighbouring palette indexes
    // needn't be similar colours, and libtiff's horizontal predictor doesn't take samples of one
    // bit.
    if (isForNumbers && photometric != PHOTOMETRIC_PALETTE && !oneBit_) // or photographs would hardly shrink
        TIFFSetField(tiff, TIFFTAG_PREDICTOR, PREDICTOR_HORIZONTAL);
    TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP, kRowsPerStrip);
    if (photometric == PHOTOMETRIC_PALETTE)
        SetPalette();
}

// Levels of 16 bits, so that white is white.
void TiffWriter::SetPalette() {
    // Multiplying by 257 repeats the byte: 255 becomes 65535 and 0x80 becomes 0x8080. libtiff
    // copies as many entries as BITSPERSAMPLE allows, 2 or 256, so that field must be set before,
    // as SetLayout does, and these arrays may go afterwards.
    uint16_t red[256], green[256], blue[256];
    for (int i = 0; i < 256; i++) {
        red[i] = static_cast<uint16_t>(info.palette[i].red * 257);
        green[i] = static_cast<uint16_t>(info.palette[i].green * 257);
        blue[i] = static_cast<uint16_t>(info.palette[i].blue * 257);
    }
    TIFFSetField(file_->Get(), TIFFTAG_COLORMAP, red, green, blue);
}

// What EXIF data says comes first, as wherever a resolution is shown: cameras write it nowhere else. A
// picture whose file told none comes with 0, and the new file doesn't invent one either.
void TiffWriter::SetResolution() {
    const TiffDirectory& tags = exif_[kGroupPicture] ? *exif_[kGroupPicture] : TiffDirectory();
    // Only the EXIF numbers are scaled, because the fields are written per inch: 7200/100 dots per
    // centimetre become 72 * 2.54 = 182.88. The values of resolution_ go in as they are.
    const double scale = NumberOf(tags, kTagResolutionUnit) == RESUNIT_CENTIMETER ? 2.54 : 1;
    const auto dots = [&](int32_t item, uint16_t tag) {
        const TiffValue* value = FindValue(tags, tag);
        const bool isRational = value && value->type == kTagRational;
        // A rational is two 32-bit numbers, with the divisor in the second four bytes. An absent
        // tag, another type, or a zero in either half leads to the item's value instead.
        const auto divisor = isRational ? LoadAs<uint32_t>(value->bytes.data() + 4) : 0;
        if (divisor != 0 && value->Number() != 0)
            return value->Number() * scale / divisor;
        return double(item);
    };
    const double across = dots(resolution_.x, kTagXResolution), down = dots(resolution_.y, kTagYResolution);
    if (across <= 0 || down <= 0)
        return;
    TIFF* tiff = file_->Get();
    TIFFSetField(tiff, TIFFTAG_RESOLUTIONUNIT, RESUNIT_INCH);
    TIFFSetField(tiff, TIFFTAG_XRESOLUTION, across);
    TIFFSetField(tiff, TIFFTAG_YRESOLUTION, down);
}

void TiffWriter::SetDescriptions() {
    TIFF* tiff = file_->Get();
    // These tags take a count ahead of the pointer. Empty data leaves the tag out instead of
    // writing one without content.
    const auto setBytes = [&](uint32_t tag, const std::vector<uint8_t>& bytes) {
        if (!bytes.empty())
            TIFFSetField(tiff, tag, static_cast<uint32_t>(bytes.size()), bytes.data());
    };
    setBytes(TIFFTAG_ICCPROFILE, colorProfile_);
    setBytes(TIFFTAG_XMLPACKET, xmp_);
    setBytes(kTagImageResources, imageResources_.others);
    setBytes(kTagPressWords, imageResources_.words);
    if (!exif_[kGroupPicture])
        return;
    // Only the tags listed here are copied. Others are passed over, so a width or compression from
    // the old file's EXIF data can't replace what SetLayout has set.
    for (const auto& [tag, value] : *exif_[kGroupPicture]) {
        switch (tag) {
        case 0x010D:
        case 0x010E:
        case 0x010F:
        case 0x0110:
        case 0x011D:
        case 0x0131:
        case 0x0132:
        case 0x013B:
        case 0x013C:
        case 0x8298:
            if (value.type == kTagAscii)
                TIFFSetField(tiff, tag, value.bytes.data());
            break;
        case kTagOrientation:
        case 0x0213:
        case 0x4746:
            TIFFSetField(tiff, tag, value.Number());
            break;
        case 0x013E:
        case 0x013F: {
            const uint32_t count = tag == 0x013E ? 2 : 6;
            if (value.type != kTagRational || value.count != count)
                break;
            float numbers[6];
            // Each number is a rational of 8 bytes, its divisor in the last four: 3127/10000
            // becomes 0.3127. A divisor of 0 counts as 1, which avoids a division by zero.
            for (uint32_t i = 0; i < count; i++)
                numbers[i] =
                    float(value.Number(i)) / float(std::max(1u, LoadAs<uint32_t>(&value.bytes[i * 8 + 4])));
            TIFFSetField(tiff, tag, numbers);
            break;
        }
        case 0x9C9B:
        case 0x9C9C:
        case 0x9C9D:
        case 0x9C9E:
        case 0x9C9F:
            setBytes(tag, value.bytes);
            break;
        }
    }
}

// The directories stand in front of the picture, and libtiff puts everything else behind them.
void TiffWriter::WriteExif() {
    // Directories in a TIFF file begin at even offsets, so an odd end gets one byte of padding: 9
    // gives 10, while 8 stays. The offset must be known before BuildTiffExif, as offsets inside
    // the directories count from the start of the file.
    const int64_t end = stream->seek(stream, 0, 2);
    const int64_t offset = end + (end & 1);
    // Comes after SetResolution and SetDescriptions, which therefore see exif_ without the
    // leftovers.
    AddLeftovers(leftovers_, exif_);
    const TiffExif exif = BuildTiffExif(exif_, static_cast<uint32_t>(offset));
    if (exif.bytes.empty())
        return;
    WriteToStream(stream, std::vector<uint8_t>(static_cast<size_t>(offset - end)));
    WriteToStream(stream, exif.bytes);
    TIFF* tiff = file_->Get();
    // libtiff reads this argument as 64 bits, so a narrower type would be misread from the
    // variable arguments.
    if (exif.exifOffset != 0)
        TIFFSetField(tiff, TIFFTAG_EXIFIFD, uint64_t{exif.exifOffset});
    if (exif.gpsOffset != 0)
        TIFFSetField(tiff, TIFFTAG_GPSIFD, uint64_t{exif.gpsOffset});
}

void TiffWriter::StartWriteImage() {
    // Refuses to start without a successful CreateImage, or a second time.
    if (info.bits == 0 || file_)
        throw CodedError(kErrorUnsupported);
    // The XMP has to be joined and brought up to date before SetDescriptions hands it to libtiff.
    xmp_ = JoinXmp(xmp_, segments_);
    DescribePicture(xmp_, info.width, info.height, OrientationOf(exif_));
    // The letters b and l choose the file's byte order, here that of the EXIF data that was taken
    // over.
    file_ = std::make_unique<TiffFile>(stream, leftovers_.isBigEndian ? "wb" : "wl");
    SetLayout();
    SetResolution();
    SetDescriptions();
    WriteExif();
    // A row of single bits is rounded up to whole bytes: 10 pixels take 2.
    rowBytes_ = oneBit_ ? (size_t(info.width) + 7) / 8 : size_t(info.width) * (info.bits / 8);
    strip_.resize(rowBytes_ * kRowsPerStrip);
    rowsLeft_ = info.height;
}

// ---- Rows

void TiffWriter::PackRow(const uint8_t* from, uint8_t* to) const {
    if (info.bits == 24) {
        CopySwapped(from, to, info.width);
    } else if (info.bits == 48) {
        // Samples stay in the machine's byte order; libtiff turns them into the file's.
        CopySwapped(reinterpret_cast<const uint16_t*>(from), reinterpret_cast<uint16_t*>(to), info.width);
    } else if (oneBit_) {
        // Bits are only added below, and strip_ still holds the previous strip, so the row must be
        // cleared first. The first pixel takes the highest bit: pixel 9 goes to bit 6 of byte 1.
        std::memset(to, 0, rowBytes_);
        for (int x = 0; x < info.width; x++)
            to[x / 8] |= (from[x] & 1) << (7 - x % 8);
    } else {
        std::memcpy(to, from, rowBytes_);
    }
}

void TiffWriter::WriteStrip() {
    // rowsLeft_ no longer counts the rows in strip_, and the 1 keeps a full strip from counting as
    // the next. With a height of 40, strips are written when 24, 8 and 0 rows are left, giving 15
    // / 16 = 0, 31 / 16 = 1 and 39 / 16 = 2. The last one has only 8 rows and is written shorter.
    const uint32_t strip = static_cast<uint32_t>(info.height - rowsLeft_ - 1) / kRowsPerStrip;
    const auto size = static_cast<tmsize_t>(stripRows_ * rowBytes_);
    if (TIFFWriteEncodedStrip(file_->Get(), strip, strip_.data(), size) != size || file_->WriteFailed())
        throw CodedError(kErrorWrite);
    stripRows_ = 0;
}

int TiffWriter::WriteRows(int count, uint8_t* const* planes, int step) {
    // Rows beyond the height are ignored, and the answer tells how many were taken. Batches
    // needn't match strips: an unfinished strip waits in strip_ for the next call.
    count = std::min(count, rowsLeft_);
    for (int i = 0; i < count; i++) {
        PackRow(RowOf(planes, 0, i, step), &strip_[stripRows_ * rowBytes_]);
        stripRows_++;
        rowsLeft_--;
        if (stripRows_ == kRowsPerStrip || rowsLeft_ == 0)
            WriteStrip();
    }
    // Once the picture is complete, further calls have a count of 0 and don't write the directory
    // again.
    if (count > 0 && rowsLeft_ == 0)
        Complete();
    return count;
}

// While there is someone to tell that the disk is full.
void TiffWriter::Complete() {
    if (!TIFFWriteDirectory(file_->Get()) || file_->WriteFailed())
        throw CodedError(kErrorWrite);
}

} // namespace

PlugInstance* MakeTiffWriter(ZelIOStream* stream, int32_t mode) {
    return MakePlug<TiffWriter>(stream, mode);
}
