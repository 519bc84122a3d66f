/*
 * Turns the stored samples of a picture into rows for the caller: palette indexes, grey, or
 * colours in the order blue, green, red. The constructor reads the layout, chooses one form of
 * output and sizes the buffers; after that Read goes down the picture once, with row_ as the place
 * its helpers share. A row is copied from the stream, decoded by libtiff straight into the
 * caller's memory, or taken from a band of rows loaded together. A band is loaded at its first row
 * only, so rows cannot be skipped or read out of order.
 */
#include "codec/tiff/tiff_rows.h"

#include "codec/bytes.h"
#include "codec/format_plug.h"
#include "codec/io/pixel_order.h"

#include <limits>

namespace {

// How many bytes of pixels a byte of the file can stand for. Beyond that the file lies about its size.
int64_t MostPixelBytesPerFileByte(int compression) {
    switch (compression) {
    case COMPRESSION_NONE:
        return 64; // a cut file still shows its first rows
    case COMPRESSION_CCITTFAX3:
    case COMPRESSION_CCITTFAX4:
    case COMPRESSION_CCITTRLE:
    case COMPRESSION_CCITTRLEW:
        return 20000; // the largest empty sheets
    case COMPRESSION_ZSTD:
    case COMPRESSION_WEBP:
        return 100000;
    default:
        return 10000;
    }
}

// Whatever the file says, this much is always allowed.
constexpr int64_t kSmallPicture = 1 << 20, kSmallBuffer = 16 << 20;

// Undoes the multiplication by alpha, rounded: in 8 bits, colour 64 at alpha 128 gives (64 * 255 +
// 64) / 128 = 128. A colour above its alpha is capped at full, and alpha 0 leaves the colours
// alone. With 16 bits the largest sum is 65535 * 65535 + 32767, which still fits uint32_t.
template <class SampleType>
void DivideByAlpha(SampleType* colors, int count, SampleType alpha) {
    constexpr uint32_t kFull = std::numeric_limits<SampleType>::max();
    for (int i = 0; i < count && alpha != 0; i++)
        colors[i] = static_cast<SampleType>(std::min(kFull, (colors[i] * kFull + alpha / 2) / alpha));
}

} // namespace

struct TiffRows::Converter {
    // Zeroed, so that the destructor can run even when TIFFRGBAImageBegin has failed.
    TIFFRGBAImage image{};
    std::vector<uint32_t> pixels;
    ~Converter() { TIFFRGBAImageEnd(&image); }
};

// The order matters: ChooseForm needs the layout, the palette needs form_ and inverted_, and
// CheckSize refuses absurd claims before PrepareBuffers allocates.
TiffRows::TiffRows(TiffFile& file, int64_t fileSize) : file_(file), fileSize_(fileSize) {
    ReadLayout();
    form_ = ChooseForm();
    inverted_ = photometric_ == PHOTOMETRIC_MINISWHITE;
    if (form_ == Form::indexes || form_ == Form::ink || form_ == Form::converted)
        alpha_ = -1;
    if (form_ == Form::indexes)
        ReadPalette();
    // Computed in double, as the product of the claimed sizes can exceed 64 bits.
    CheckSize(double(width_) * height_ * samples_ * bits_ / 8, kSmallPicture);
    PrepareBuffers();
}

TiffRows::~TiffRows() = default;

// ---- The layout

void TiffRows::ReadLayout() {
    TIFF* tiff = file_.Get();
    const auto width = file_.Field<uint32_t>(TIFFTAG_IMAGEWIDTH);
    const auto height = file_.Field<uint32_t>(TIFFTAG_IMAGELENGTH);
    // The limit on the width leaves room for up to 8 bytes per pixel in an int.
    if (width == 0 || height == 0 || width > INT32_MAX / 8 || height > INT32_MAX)
        throw CodedError(kErrorUnsupported);
    width_ = static_cast<int>(width);
    height_ = static_cast<int>(height);
    samples_ = file_.Field<uint16_t>(TIFFTAG_SAMPLESPERPIXEL);
    bits_ = file_.Field<uint16_t>(TIFFTAG_BITSPERSAMPLE);
    compression_ = file_.Field<uint16_t>(TIFFTAG_COMPRESSION);
    // One sample per pixel is laid out alike either way, so it counts as not separate.
    planes_ = samples_ > 1 && file_.Field<uint16_t>(TIFFTAG_PLANARCONFIG) == PLANARCONFIG_SEPARATE;
    tiled_ = TIFFIsTiled(tiff);
    uint16_t photometric = 0;
    if (!TIFFGetField(tiff, TIFFTAG_PHOTOMETRIC, &photometric))
        photometric = samples_ >= 3 ? PHOTOMETRIC_RGB : PHOTOMETRIC_MINISBLACK;
    photometric_ = photometric;

    uint16_t extraCount = 0;
    const uint16_t* extras = nullptr;
    TIFFGetFieldDefaulted(tiff, TIFFTAG_EXTRASAMPLES, &extraCount, &extras);
    // Extra samples come last in a pixel: with 5 samples of which 2 are extra, the second extra
    // one is sample 5 - 2 + 1 = 4. The first with a stated meaning is taken as alpha.
    for (int i = 0; i < extraCount && alpha_ < 0; i++) {
        if (extras[i] != EXTRASAMPLE_UNSPECIFIED) {
            alpha_ = samples_ - extraCount + i;
            multiplied_ = extras[i] == EXTRASAMPLE_ASSOCALPHA;
        }
    }

    // Rows come as they are stored; whoever shows them turns them.
    TIFFSetField(tiff, TIFFTAG_ORIENTATION, ORIENTATION_TOPLEFT);
    // The JPEG decoder can deliver RGB itself, which also undoes subsampled colours. This changes
    // the row sizes that libtiff reports, so it must be set before PrepareBuffers asks for them.
    if (photometric_ == PHOTOMETRIC_YCBCR && compression_ == COMPRESSION_JPEG && !planes_) {
        TIFFSetField(tiff, TIFFTAG_JPEGCOLORMODE, JPEGCOLORMODE_RGB);
        photometric_ = PHOTOMETRIC_RGB;
    }
}

// Form::converted leaves the work to libtiff's RGBA interface, and PrepareBuffers raises if that
// cannot do it. The other forms need the samples in exactly the shapes tested here.
TiffRows::Form TiffRows::ChooseForm() const {
    if (photometric_ == PHOTOMETRIC_LOGL ||
        photometric_ == PHOTOMETRIC_LOGLUV) // these call themselves signed
        return Form::converted;
    const int format = file_.Field<uint16_t>(TIFFTAG_SAMPLEFORMAT);
    if (format == SAMPLEFORMAT_INT) // nothing says which of its values is black
        throw CodedError(kErrorUnsupported);
    if (format != SAMPLEFORMAT_UINT && format != SAMPLEFORMAT_VOID)
        return Form::converted;
    switch (photometric_) {
    case PHOTOMETRIC_PALETTE:
        if (samples_ == 1 && (bits_ == 1 || bits_ == 2 || bits_ == 4 || bits_ == 8))
            return Form::indexes;
        break;
    case PHOTOMETRIC_MINISBLACK:
    case PHOTOMETRIC_MINISWHITE:
        if (samples_ == 1 && bits_ == 1)
            return Form::indexes;
        // With 8 bits, extra samples are stepped over; 2 or 4 bits must stand alone, as UnpackBits
        // knows of no other samples.
        if ((samples_ == 1 && (bits_ == 2 || bits_ == 4)) || bits_ == 8)
            return Form::grey8;
        if (bits_ == 16)
            return Form::grey16;
        break;
    case PHOTOMETRIC_RGB:
        if (samples_ >= 3 && bits_ == 8)
            return Form::color8;
        if (samples_ >= 3 && bits_ == 16)
            return Form::color16;
        break;
    case PHOTOMETRIC_SEPARATED:
        if (samples_ >= 4 && (bits_ == 8 || bits_ == 16) &&
            file_.Field<uint16_t>(TIFFTAG_INKSET) == INKSET_CMYK)
            return Form::ink;
        break;
    }
    return Form::converted;
}

void TiffRows::ReadPalette() {
    palette_.resize(size_t{1} << bits_);
    // The stored bits stay as they are; where 0 means white, the two colours change places
    // instead.
    if (photometric_ != PHOTOMETRIC_PALETTE) {
        const uint8_t first = inverted_ ? 255 : 0, last = inverted_ ? 0 : 255;
        palette_ = {{first, first, first, 0}, {last, last, last, 0}};
        return;
    }
    const uint16_t *red, *green, *blue;
    if (!TIFFGetField(file_.Get(), TIFFTAG_COLORMAP, &red, &green, &blue))
        throw CodedError(kErrorUnsupported);
    // Some files hold levels of 8 bits.
    uint16_t highest = 0;
    // If no level exceeds 255 they are taken unchanged; otherwise the high byte is kept, so 65535
    // becomes 255.
    for (size_t i = 0; i < palette_.size(); i++)
        highest = std::max({highest, red[i], green[i], blue[i]});
    const int shift = highest > 255 ? 8 : 0;
    for (size_t i = 0; i < palette_.size(); i++)
        palette_[i] = {static_cast<uint8_t>(blue[i] >> shift), static_cast<uint8_t>(green[i] >> shift),
                       static_cast<uint8_t>(red[i] >> shift), 0};
}

void TiffRows::CheckSize(double bytes, int64_t allowed) const {
    const int64_t most = MostPerFileByte(width_, height_, MostPixelBytesPerFileByte(compression_));
    // Both limits must be exceeded to raise: a grey picture of 1024 x 1024 takes 1048576 bytes and
    // passes with kSmallPicture, however short the file is.
    if (bytes > double(allowed) && bytes / double(most) > double(fileSize_))
        throw CodedError(kErrorUnsupported);
}

// A strip or tile may be far larger than the picture, or need more room than its samples.
std::vector<uint8_t> TiffRows::MakeBuffer(int64_t bytes) const {
    if (bytes <= 0 || bytes > int64_t{4} << 30)
        throw CodedError(kErrorUnsupported);
    CheckSize(double(bytes), kSmallBuffer);
    return std::vector<uint8_t>(static_cast<size_t>(bytes));
}

void TiffRows::PrepareBuffers() {
    TIFF* tiff = file_.Get();
    // A band is the rows loaded at once. Separate planes need whole strips, since reading row by
    // row would jump between the strips of the planes and decode each from its start again.
    uint32_t bandRows = 1;
    if (tiled_)
        bandRows = file_.Field<uint32_t>(TIFFTAG_TILELENGTH);
    else if (planes_ || form_ == Form::converted)
        bandRows = file_.Field<uint32_t>(TIFFTAG_ROWSPERSTRIP);
    // A missing number of rows per strip comes as the largest uint32_t and becomes the height
    // here.
    bandRows_ = static_cast<int>(std::clamp<uint32_t>(bandRows, 1, height_));

    if (form_ == Form::converted) {
        // The white of Lab colours has to become the screen's, whatever the file says, or all looks yellow.
        constexpr float kScreenWhite[] = {0.3127f, 0.3290f};
        TIFFSetField(tiff, TIFFTAG_WHITEPOINT, kScreenWhite);
        char message[1024];
        converter_ = std::make_unique<Converter>();
        if (!TIFFRGBAImageBegin(&converter_->image, tiff, 1, message))
            throw CodedError(kErrorUnsupported);
        // libtiff's default puts the bottom row first.
        converter_->image.req_orientation = ORIENTATION_TOPLEFT;
        converter_->pixels.resize(MakeBuffer(int64_t{width_} * bandRows_ * 4).size() / 4);
        return;
    }
    if (tiled_) {
        const auto tileWidth = file_.Field<uint32_t>(TIFFTAG_TILEWIDTH);
        tile_ = MakeBuffer(TIFFTileSize(tiff));
        // Tiles are counted up to whole ones: 1000 pixels in tiles of 256 need 4, so a band row
        // has room for 1024.
        bandRowBytes_ =
            static_cast<size_t>(TIFFTileRowSize(tiff)) * ((width_ + int64_t{tileWidth} - 1) / tileWidth);
        // Tiles are copied whole, even when the picture is lower than one, so the full height
        // replaces the limited one.
        bandRows_ = static_cast<int>(file_.Field<uint32_t>(TIFFTAG_TILELENGTH));
    } else {
        bandRowBytes_ = static_cast<size_t>(TIFFScanlineSize(tiff));
    }
    planeBytes_ = bandRowBytes_ * bandRows_;
    band_ = MakeBuffer(static_cast<int64_t>(planeBytes_) * (planes_ ? samples_ : 1));
    // What libtiff decodes must be as long as what the rows are made of.
    const int64_t least = (int64_t{width_} * bits_ * (planes_ ? 1 : samples_) + 7) / 8;
    if (static_cast<int64_t>(bandRowBytes_) < least)
        throw CodedError(kErrorUnsupported);

    // Bytes from a sample to the same one in the next pixel: 4 samples of 16 bits give 8, or 2 in
    // separate planes. Below 8 bits it can be 0, but there UnpackBits does the work without it.
    sampleStep_ = static_cast<size_t>(bits_ * (planes_ ? 1 : samples_)) / 8;
    if (form_ == Form::ink) {
        inks_ = MakeBuffer(int64_t{width_} * 4);
        uint32_t size = 0;
        const uint8_t* profile = nullptr;
        const bool hasProfile = TIFFGetField(tiff, TIFFTAG_ICCPROFILE, &size, &profile);
        inkConverter_ = std::make_unique<CmykConverter>(std::span(profile, hasProfile ? size : 0));
    }
    const int shownSamples = form_ == Form::color8 ? 3 + HasAlpha() : form_ == Form::color16 ? 3 : 1;
    // Here a decoded row has the size and layout of the delivered one, apart from the places of
    // red and blue, so libtiff may write into the caller's row. A longer row would run past its
    // end, hence the exact length.
    asStored_ = !tiled_ && !planes_ && bits_ >= 8 && form_ != Form::ink && samples_ == shownSamples &&
                static_cast<int64_t>(bandRowBytes_) == least;
    // Copying skips libtiff, and with it the swapping of bytes and the reversing of bits; where
    // either is needed the row must be decoded.
    canCopy_ = asStored_ && compression_ == COMPRESSION_NONE && (bits_ == 8 || !TIFFIsByteSwapped(tiff)) &&
               file_.Field<uint16_t>(TIFFTAG_FILLORDER) != FILLORDER_LSB2MSB;
}

void TiffRows::Describe(ImageInfo& info) const {
    info.width = width_;
    info.height = height_;
    info.compression = compression_;
    info.channelCount = HasAlphaPlane() ? 2 : 1;
    info.layerCount = HasAlpha();
    info.bits = 8;
    switch (form_) {
    case Form::indexes:
        info.colorModel = kColorPalette;
        info.hasPalette = 1;
        info.paletteCount = static_cast<int32_t>(palette_.size());
        std::copy(palette_.begin(), palette_.end(), info.palette);
        break;
    case Form::grey8:
        info.colorModel = kColorGrey;
        break;
    case Form::grey16:
        info.colorModel = kColorGrey;
        info.bits = 16;
        break;
    case Form::color8:
        info.colorModel = kColorRgb;
        info.bits = HasAlpha() ? 32 : 24;
        break;
    case Form::color16:
        info.colorModel = kColorRgb;
        info.bits = 48;
        break;
    default:
        info.colorModel = kColorRgb;
        info.bits = 24;
    }
}

// ---- Rows

int TiffRows::Read(int count, uint8_t* const* planes, int32_t step) {
    count = std::min(count, height_ - row_);
    int done = 0;
    while (done < count) {
        uint8_t* row = RowOf(planes, 0, done, step);
        const int copied = canCopy_ ? CopyRows(count - done, row, step) : 0;
        if (copied == 0) {
            const bool good = asStored_ ? TIFFReadScanline(file_.Get(), row, row_, 0) == 1 : LoadRow();
            if (!good)
                break;
            // This uses row_ to find the row in the band, so row_ moves on only afterwards.
            // CopyRows has already moved it for its own rows.
            ConvertRow(row, HasAlphaPlane() ? RowOf(planes, 1, done, step) : nullptr);
            row_++;
        }
        done += std::max(copied, 1);
    }
    return done;
}

// Rows straight from the stream, as many of a strip as fit into the processor's cache. None when the strip is
// not what it should be: libtiff knows what to make of it.
int TiffRows::CopyRows(int count, uint8_t* row, int32_t step) {
    constexpr size_t kCacheBytes = 256 * 1024;
    TIFF* tiff = file_.Get();
    const auto rowsPerStrip = std::min<uint32_t>(file_.Field<uint32_t>(TIFFTAG_ROWSPERSTRIP), height_);
    if (rowsPerStrip == 0)
        return 0;
    const uint32_t strip = row_ / rowsPerStrip, rowOfStrip = row_ % rowsPerStrip;
    const uint64_t offset = TIFFGetStrileOffset(tiff, strip), size = TIFFGetStrileByteCount(tiff, strip);
    const size_t rowBytes = bandRowBytes_;
    size_t rows = std::min<size_t>(count, rowsPerStrip - rowOfStrip);
    // Rows of 3000 bytes go 87 at a time, from 262144 / 3000; a row beyond the cache size still
    // goes alone.
    rows = std::clamp<size_t>(kCacheBytes / rowBytes, 1, rows);
    // Several rows fit one read only if the caller's rows lie top down and without gaps.
    if (step != static_cast<int64_t>(rowBytes))
        rows = 1;
    // Offset 0 means that the strip is missing, and a strip that is too short lacks these rows.
    if (offset == 0 || size < (rowOfStrip + rows) * rowBytes)
        return 0;
    ZelIOStream* stream = file_.Stream();
    const auto at = static_cast<int64_t>(offset + rowOfStrip * rowBytes);
    const auto wanted = static_cast<uint32_t>(rows * rowBytes);
    if (stream->seek(stream, at, 0) != at || stream->read(stream, row, wanted) != wanted)
        return 0;
    for (size_t i = 0; i < rows; i++, row_++)
        ConvertRow(row + i * rowBytes, nullptr);
    return static_cast<int>(rows);
}

bool TiffRows::LoadRow() {
    TIFF* tiff = file_.Get();
    // Rows come in order, so a band loaded at its first row serves the rest.
    const bool newBand = row_ % bandRows_ == 0;
    if (converter_) {
        if (!newBand)
            return true;
        converter_->image.row_offset = row_;
        converter_->image.col_offset = 0;
        return TIFFRGBAImageGet(&converter_->image, converter_->pixels.data(), width_,
                                std::min(bandRows_, height_ - row_));
    }
    if (tiled_)
        return !newBand || LoadTiles();
    if (planes_)
        return !newBand || LoadPlanes();
    return TIFFReadScanline(tiff, band_.data(), row_, 0) == 1;
}

bool TiffRows::LoadTiles() {
    TIFF* tiff = file_.Get();
    const auto tileWidth = file_.Field<uint32_t>(TIFFTAG_TILEWIDTH);
    const size_t tileRowBytes = static_cast<size_t>(TIFFTileRowSize(tiff));
    for (int plane = 0; plane < (planes_ ? samples_ : 1); plane++) {
        uint8_t* to = band_.data() + plane * planeBytes_;
        // Tiles are laid side by side: an 8-bit RGB tile of 256 pixels has rows of 768 bytes, so
        // the second tile starts at byte 768 of each band row. The last may reach past the
        // picture's width, for which the band row has room.
        for (uint32_t x = 0; x < static_cast<uint32_t>(width_); x += tileWidth, to += tileRowBytes) {
            const uint32_t tile = TIFFComputeTile(tiff, x, row_, 0, static_cast<uint16_t>(plane));
            if (TIFFReadEncodedTile(tiff, tile, tile_.data(), static_cast<tmsize_t>(tile_.size())) < 0)
                return false;
            for (int y = 0; y < bandRows_; y++)
                std::memcpy(to + y * bandRowBytes_, tile_.data() + y * tileRowBytes, tileRowBytes);
        }
    }
    return true;
}

bool TiffRows::LoadPlanes() {
    TIFF* tiff = file_.Get();
    for (int plane = 0; plane < samples_; plane++) {
        const uint32_t strip = TIFFComputeStrip(tiff, row_, static_cast<uint16_t>(plane));
        // The last strip may fill only part of its plane; the stale rows behind it lie below the
        // picture and are not used.
        if (TIFFReadEncodedStrip(tiff, strip, band_.data() + plane * planeBytes_,
                                 static_cast<tmsize_t>(planeBytes_)) < 0)
            return false;
    }
    return true;
}

// Address of sample s in the first pixel of row_. In the band, separate planes follow one another
// at planeBytes_, while the samples of a pixel follow at their own size.
const uint8_t* TiffRows::Sample(int s) const {
    const uint8_t* row = band_.data() + static_cast<size_t>(row_ % bandRows_) * bandRowBytes_;
    return row + s * (planes_ ? planeBytes_ : static_cast<size_t>(bits_ / 8));
}

// Takes the loaded row, or what stands in the caller's row already.
void TiffRows::ConvertRow(uint8_t* row, uint8_t* alphaRow) {
    const auto copy = [&]<class SampleType>(int sample, SampleType* to, int step) {
        const uint8_t* from = Sample(sample);
        for (int x = 0; x < width_; x++, from += sampleStep_, to += step)
            *to = LoadAs<SampleType>(from);
    };
    // Without an alpha row nothing happens. Otherwise alpha goes to its own plane first, and the
    // colours are divided by it from there.
    const auto takeAlpha = [&]<class SampleType>(SampleType* colors, int samples) {
        auto* const alpha = reinterpret_cast<SampleType*>(alphaRow);
        if (!alpha)
            return;
        copy(alpha_, alpha, 1);
        for (int x = 0; multiplied_ && x < width_; x++, colors += samples)
            DivideByAlpha(colors, samples, alpha[x]);
    };
    auto* const words = reinterpret_cast<uint16_t*>(row);
    switch (form_) {
    case Form::indexes:
        if (!asStored_)
            UnpackBits(row);
        return;
    case Form::grey8:
        if (bits_ < 8) {
            UnpackBits(row);
            const int most = (1 << bits_) - 1;
            // Stretches the range to 255: 2 bits give 0, 85, 170 and 255.
            for (int x = 0; x < width_; x++)
                row[x] = static_cast<uint8_t>(row[x] * 255 / most);
        } else if (!asStored_) {
            copy(0, row, 1);
        }
        takeAlpha(row, 1);
        // Inverted after the division by alpha, since alpha was applied to the values as stored.
        for (int x = 0; inverted_ && x < width_; x++)
            row[x] = static_cast<uint8_t>(~row[x]);
        return;
    case Form::grey16:
        if (!asStored_)
            copy(0, words, 1);
        takeAlpha(words, 1);
        for (int x = 0; inverted_ && x < width_; x++)
            words[x] = static_cast<uint16_t>(~words[x]);
        return;
    case Form::color8:
        if (!HasAlpha()) {
            if (asStored_)
                return SwapRedAndBlue(row, width_);
            for (int i = 0; i < 3; i++)
                copy(2 - i, row + i, 3);
            return;
        }
        if (!asStored_) {
            // Kept in the stored order, so that the swap below serves both this row and one
            // decoded in place.
            for (int i = 0; i < 4; i++)
                copy(i < 3 ? i : alpha_, row + i, 4);
        }
        for (int x = 0; x < width_; x++, row += 4) {
            std::swap(row[0], row[2]);
            if (multiplied_)
                DivideByAlpha(row, 3, row[3]);
        }
        return;
    case Form::color16:
        if (asStored_)
            return SwapRedAndBlue(words, width_);
        for (int i = 0; i < 3; i++)
            copy(2 - i, words + i, 3);
        takeAlpha(words, 3);
        return;
    case Form::ink:
        return ConvertInks(row);
    case Form::converted:
        return CopyConverted(row);
    }
}

void TiffRows::UnpackBits(uint8_t* row) const {
    const uint8_t* from = Sample(0);
    if (bits_ == 8) {
        std::memcpy(row, from, width_);
        return;
    }
    // The first pixel has the highest bits: with 2 bits, pixel 1 is shifted down by 8 - 2 * 2 = 4.
    const int perByte = 8 / bits_, mask = (1 << bits_) - 1;
    for (int x = 0; x < width_; x++)
        row[x] = from[x / perByte] >> (8 - bits_ * (x % perByte + 1)) & mask;
}

void TiffRows::ConvertInks(uint8_t* row) {
    // Of 16 bits only the upper byte is used, which is the second one on a little-endian machine.
    const int highByte = bits_ / 8 - 1;
    for (int i = 0; i < 4; i++) {
        const uint8_t* from = Sample(i) + highByte;
        for (int x = 0; x < width_; x++, from += sampleStep_)
            inks_[x * size_t{4} + i] = *from;
    }
    inkConverter_->Convert(inks_.data(), width_, false, row);
}

// The band holds width_ pixels per row, top row first as PrepareBuffers asked. Their alpha is
// dropped.
void TiffRows::CopyConverted(uint8_t* row) const {
    const uint32_t* from = converter_->pixels.data() + static_cast<size_t>(row_ % bandRows_) * width_;
    for (int x = 0; x < width_; x++, row += 3) {
        row[0] = static_cast<uint8_t>(TIFFGetB(from[x]));
        row[1] = static_cast<uint8_t>(TIFFGetG(from[x]));
        row[2] = static_cast<uint8_t>(TIFFGetR(from[x]));
    }
}
