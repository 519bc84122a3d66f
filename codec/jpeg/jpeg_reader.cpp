// Reads JPEG files through libjpeg, reduced by its own scaling, or gives the EXIF thumbnail. No pixel is
// decoded before rows are asked for.
#include "codec/format_plug.h"
#include "codec/io/cmyk_rows.h"
#include "codec/io/jpeg_library.h"
#include "codec/jpeg/black_borders.h"
#include "codec/jpeg/jpeg_format.h"
#include "codec/jpeg/jpeg_metadata.h"
#include "platform/background_work.h"

#include <memory>

namespace {

// In dots per inch, for files that give no usable density.
constexpr int kUnknownResolution = 250;
constexpr int kRowSlack = 32;

// ReadInfo or ReadThumbInfo has to come first: it reads the header and settles size and colours in
// info. StartReadImage then starts the decoder, and ReadRows hands out rows until none are left.
// When ReadThumbInfo finds a fitting EXIF thumbnail, shown_ holds the rows and the decoder is
// never started.
class JpegReader : public Format {
public:
    using Format::Format;

    void ReadInfo();
    void ReadThumbInfo();
    void EnumImageInfo(InfoItemCallback callback, void* user);
    void StartReadImage(RowFormat& rows);
    void StartReadLayer(RowFormat&) {}
    int ReadRows(int count, uint8_t* const* planes, int step);

private:
    void ReadHeader();
    void ChooseResolution();
    void ChooseColors();
    void ChooseSize(int askedWidth, int askedHeight);
    bool TakeThumbnail(int askedWidth, int askedHeight);
    bool CutBorders(Thumbnail& thumbnail) const;
    bool Start();
    int DecodeRows(int count, uint8_t* const* planes, int step);

    // Members are destroyed in reverse order, so it has to stand before decoder_.
    std::optional<LargeMemory> memory_; // goes after the decoder
    std::unique_ptr<JpegDecoder> decoder_;
    JpegMetadata metadata_;
    Resolution resolution_{kUnknownResolution, kUnknownResolution};
    int fullWidth_ = 0, fullHeight_ = 0;
    bool openedAsThumbnail_ = false;

    // broken_ is never taken back: after an error libjpeg isn't asked for rows again.
    bool started_ = false, broken_ = false;
    std::unique_ptr<CmykConverter> cmyk_; // when the file's pixels are of this kind
    std::vector<uint8_t> cmykRow_;

    std::optional<Thumbnail> shown_; // the rows when they come from the EXIF data
    int nextShownRow_ = 0;
};

// ---- The header

void JpegReader::ReadHeader() {
    // Seeking to the end gives the file's length. The decoder has to find the stream at its start
    // again.
    const int64_t fileSize = stream->seek(stream, 0, 2);
    stream->seek(stream, 0, 0);
    decoder_ = std::make_unique<JpegDecoder>(stream);
    jpeg_decompress_struct& jpeg = decoder_->info;
    const bool good = decoder_->Try([&] {
        // libjpeg throws away markers it wasn't told to save, so this has to come before the
        // header is read. Segments not listed here never reach metadata_.
        for (int marker : {kApp0 + 1, kApp0 + 2, kApp0 + 3, kApp0 + 4, kApp0 + 13, int{kComment}})
            jpeg_save_markers(&jpeg, marker, 0xFFFF);
    });
    if (!good || !decoder_->ReadHeader(fileSize))
        throw CodedError(kErrorUnknown);
    for (jpeg_saved_marker_ptr marker = jpeg.marker_list; marker; marker = marker->next)
        metadata_.ReadSegment(marker->marker, {marker->data, marker->data_length});
    // Joins the colour profile, which ChooseColors needs for CMYK files.
    metadata_.FinishReading();

    fullWidth_ = static_cast<int>(jpeg.image_width);
    fullHeight_ = static_cast<int>(jpeg.image_height);
    // Only the request outlives the reset. The asked width and height are lost here, so callers
    // save them first.
    const int32_t request = info.request;
    info = {};
    info.size = sizeof info;
    info.format = kFormatJpeg;
    info.request = request;
    ChooseResolution();
}

// Unit 1 is dots per inch, unit 2 dots per centimetre: 118 becomes 118 * 254 / 100 = 299. With
// another unit or a zero density the default stays.
void JpegReader::ChooseResolution() {
    const jpeg_decompress_struct& jpeg = decoder_->info;
    if (jpeg.X_density == 0 || jpeg.Y_density == 0)
        return;
    if (jpeg.density_unit == 1)
        resolution_ = {jpeg.X_density, jpeg.Y_density};
    else if (jpeg.density_unit == 2)
        resolution_ = {jpeg.X_density * 254 / 100, jpeg.Y_density * 254 / 100};
}

void JpegReader::ChooseColors() {
    jpeg_decompress_struct& jpeg = decoder_->info;
    jpeg.do_fancy_upsampling = FALSE;
    if (info.request == kRequestFast)
        jpeg.dct_method = JDCT_IFAST;
    info.colorModel = kColorRgb;
    info.bits = 24;
    switch (jpeg.num_components) {
    case 1:
        info.colorModel = kColorGrey;
        info.bits = 8;
        jpeg.out_color_space = JCS_GRAYSCALE;
        return;
    case 3:
        jpeg.out_color_space = JCS_EXT_BGR;
        return;
    case 4:
        jpeg.out_color_space = JCS_CMYK;
        // The converter needs the profile, so it is made before the profile is cleared.
        cmyk_ = std::make_unique<CmykConverter>(metadata_.colorProfile);
        metadata_.colorProfile.clear(); // describes inks, which are gone
        return;
    default:
        throw CodedError(kErrorUnsupported);
    }
}

// The smallest of the decoder's sizes 1/8, 1/4, 1/2 and 1 that fills the asked box.
void JpegReader::ChooseSize(int askedWidth, int askedHeight) {
    // With 4000 x 3000 and a box of 500 x 500 the width wanted is 500, and 500 * 8 still fits into
    // 4000, so 1/8 is taken. A box of 600 needs 1/4, which gives 1000 x 750. A zero in the box
    // means full size, and -1 x -1 ends at a width of 1 and so at 1/8.
    jpeg_decompress_struct& jpeg = decoder_->info;
    int64_t width = fullWidth_;
    if (askedWidth != 0 && askedHeight != 0) {
        const int64_t byHeight = width * askedHeight, byWidth = int64_t{fullHeight_} * askedWidth;
        width = std::max<int64_t>(1, byHeight < byWidth ? byHeight / fullHeight_ : askedWidth);
    }
    int divisor = 8;
    while (divisor > 1 && width * divisor > fullWidth_)
        divisor /= 2;
    jpeg.scale_num = 1;
    jpeg.scale_denom = divisor;
    if (info.request == kRequestSizeOnly) {
        info.width = std::max(1, fullWidth_ / divisor);
        info.height = std::max(1, fullHeight_ / divisor);
        return;
    }
    // info has to agree with the decoder's own rounding, since ReadRows measures its rows by
    // info.width.
    if (!decoder_->Try([&] { jpeg_calc_output_dimensions(&jpeg); }))
        throw CodedError(kErrorUnknown);
    info.width = static_cast<int32_t>(jpeg.output_width);
    info.height = static_cast<int32_t>(jpeg.output_height);
}

void JpegReader::ReadInfo() {
    // On entry info holds the asked box, on return the size that will be delivered.
    const int askedWidth = info.width, askedHeight = info.height;
    ReadHeader();
    ChooseColors();
    ChooseSize(askedWidth, askedHeight);
}

// ---- The thumbnail

void JpegReader::ReadThumbInfo() {
    const int askedWidth = info.width, askedHeight = info.height;
    openedAsThumbnail_ = true;
    ReadHeader();
    if (TakeThumbnail(askedWidth, askedHeight)) {
        info.colorModel = kColorRgb;
        info.bits = 24;
        info.width = shown_->width;
        info.height = shown_->height;
        return;
    }
    ChooseColors();
    ChooseSize(askedWidth, askedHeight);
}

bool JpegReader::TakeThumbnail(int askedWidth, int askedHeight) {
    if (!metadata_.thumbnail || !metadata_.thumbnail->Decode())
        return false;
    // A copy, so that cutting borders leaves the thumbnail in metadata_ whole.
    Thumbnail thumbnail = *metadata_.thumbnail;
    // Too small only if both sides fall short: 160 x 120 is good enough for a box of 160 x 160.
    if (thumbnail.height < askedHeight && thumbnail.width < askedWidth)
        return false;
    // Compares the shapes without dividing. 4000 x 3000 against 160 x 120 gives 0, and a thumbnail
    // one row off gives 4000, which just passes. 6000 x 4000 gives 80000, over the limit of 6000,
    // so the thumbnail must have borders that can be cut.
    const int64_t difference =
        std::abs(int64_t{fullWidth_} * thumbnail.height - int64_t{fullHeight_} * thumbnail.width);
    const bool anyShape = askedWidth == -1 && askedHeight == -1;
    if (!anyShape && difference > std::max(fullWidth_, fullHeight_) && !CutBorders(thumbnail))
        return false;
    shown_ = std::move(thumbnail);
    return true;
}

bool JpegReader::CutBorders(Thumbnail& thumbnail) const {
    const auto& tags = metadata_.exif[kGroupPicture];
    if (!tags)
        return false;
    std::optional<std::u16string> make = TextOf(*tags, kTagMake), model = TextOf(*tags, kTagModel);
    if (!make || !model)
        return false;
    // Drops trailing spaces. For a text of nothing but spaces the search gives npos, and npos + 1
    // is 0, so all of it goes.
    for (std::u16string* text : {&*make, &*model})
        text->erase(text->find_last_not_of(u' ') + 1);

    BorderWidths cut;
    const PictureSizes sizes{fullWidth_, fullHeight_, thumbnail.width, thumbnail.height};
    // The pixels are measured only when make and model give no answer. Otherwise the widths in cut
    // are taken as FindBorders set them.
    const BorderAnswer answer = FindBorders(*make, *model, sizes, cut);
    if (answer == BorderAnswer::neverUse ||
        (answer == BorderAnswer::unknown && !MeasureBorders(thumbnail, fullWidth_, fullHeight_, cut)))
        return false;
    const int width = thumbnail.width - cut.left - cut.right,
              height = thumbnail.height - cut.top - cut.bottom;
    // Has to come before the copying, as a negative or too wide border would lead outside the
    // pixels.
    if (std::min({cut.left, cut.right, cut.top, cut.bottom}) < 0 || width <= 0 || height <= 0)
        return false;
    Thumbnail inner{width, height, {}, {}};
    for (int y = 0; y < height; y++) {
        // Rows are packed at 3 bytes a pixel: with 7 rows cut from the top of a 160 wide
        // thumbnail, copying starts at byte 7 * 160 * 3 = 3360.
        const auto row = thumbnail.pixels.begin() + ((cut.top + y) * int64_t{thumbnail.width} + cut.left) * 3;
        inner.pixels.insert(inner.pixels.end(), row, row + width * 3);
    }
    thumbnail = std::move(inner);
    return true;
}

// ---- Metadata

void JpegReader::EnumImageInfo(InfoItemCallback callback, void* user) {
    resolution_.Report(callback, user);
    if (fullWidth_ != 0) {
        callback(kItemFullHeight, sizeof fullHeight_, &fullHeight_, user);
        callback(kItemFullWidth, sizeof fullWidth_, &fullWidth_, user);
    }
    metadata_.Report(callback, user);
    // Someone who opened the file for its thumbnail gets that as rows, not as an item too.
    if (!openedAsThumbnail_)
        metadata_.ReportThumbnail(callback, user);
}

// ---- Rows

void JpegReader::StartReadImage(RowFormat& rows) {
    if (!shown_ && !Start())
        throw CodedError(kErrorDecode);
    const int rowBytes = info.width * (info.bits / 8);
    rows.rowStep = rowBytes + kRowSlack;
}

bool JpegReader::Start() {
    // Can be called again at no cost: a running decoder isn't restarted, and a failed start isn't
    // tried twice.
    if (started_ || broken_ || !decoder_)
        return started_;
    jpeg_decompress_struct& jpeg = decoder_->info;
    if (const int64_t bytes = decoder_->HeldBytes(); bytes > 0)
        memory_.emplace(bytes);
    started_ = decoder_->Try([&] { jpeg_start_decompress(&jpeg); });
    broken_ = !started_;
    // Four bytes a pixel, one for each ink. output_width is settled only once decompression has
    // started.
    if (started_ && cmyk_)
        cmykRow_.resize(size_t{jpeg.output_width} * 4);
    return started_;
}

int JpegReader::DecodeRows(int count, uint8_t* const* planes, int step) {
    jpeg_decompress_struct& jpeg = decoder_->info;
    constexpr int kMostAtOnce = 16;
    uint8_t* const first = planes[0];
    volatile int done = 0; // keeps its value when an error jumps back
    const bool good = decoder_->Try([&] {
        while (done < count && jpeg.output_scanline < jpeg.output_height) {
            JSAMPROW rows[kMostAtOnce];
            // libjpeg may return fewer rows than asked, so the loop goes by what it returned. 40
            // rows take at least three rounds, of 16, 16 and 8.
            const int wanted = std::min(kMostAtOnce, count - done);
            for (int i = 0; i < wanted; i++)
                rows[i] = first + static_cast<intptr_t>(done + i) * step;
            done = done + static_cast<int>(jpeg_read_scanlines(&jpeg, rows, wanted));
        }
    });
    broken_ = !good;
    return done;
}

int JpegReader::ReadRows(int count, uint8_t* const* planes, int step) {
    const size_t rowBytes = static_cast<size_t>(info.width) * (info.bits / 8);
    if (shown_) {
        // Gives 0 once all rows of the thumbnail are out.
        count = std::min(count, shown_->height - nextShownRow_);
        for (int i = 0; i < count; i++, nextShownRow_++)
            std::memcpy(RowOf(planes, 0, i, step), shown_->pixels.data() + nextShownRow_ * rowBytes,
                        rowBytes);
        return count;
    }
    // A decoder that can't start gives no rows at all. Black rows are only for pictures that fail
    // later.
    if (!started_ && !Start())
        return 0;
    int done = 0;
    if (!broken_ && !cmyk_)
        done = DecodeRows(count, planes, step);
    // CMYK rows are wider than the caller's, 4 bytes a pixel against 3, so they are decoded one by
    // one into cmykRow_ and converted from there.
    while (!broken_ && cmyk_ && done < count) {
        uint8_t* row = cmykRow_.data();
        if (DecodeRows(1, &row, 0) == 0)
            break;
        cmyk_->Convert(row, info.width, true, RowOf(planes, 0, done++, step));
    }
    // What can't be decoded is black, and the rest of the picture stays usable.
    if (broken_) {
        // Zero bytes are black in grey and in RGB. As broken_ stays set, later calls get black
        // rows too.
        for (; done < count; done++)
            std::memset(RowOf(planes, 0, done, step), 0, rowBytes);
    }
    return done;
}

} // namespace

PlugInstance* MakeJpegReader(ZelIOStream* stream) {
    return MakePlug<JpegReader>(stream, kPlugRead);
}
