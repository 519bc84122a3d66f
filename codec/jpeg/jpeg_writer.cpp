// Writes JPEG files with everything that the picture says of itself.
#include "codec/bytes.h"
#include "codec/format_plug.h"
#include "codec/io/jpeg_library.h"
#include "codec/jpeg/jpeg_format.h"
#include "codec/jpeg/jpeg_metadata.h"
#include "codec/jpeg/jpeg_strips.h"

#include <memory>

namespace {

constexpr int kUsualQuality = 95;
constexpr int64_t kPixelsForAllCores = 4'000'000;

class JpegWriter : public Format {
public:
    static constexpr SaveListEntry kSaveList[] = {{kColorRgb, 24}, {kColorGrey, 8}};

    using Format::Format;

    void CreateImage(const ImageCreateInfo& picture, WriteLayout& layout);
    void CreateLayer(const RowFormat&, WriteLayout&) {}
    bool AddImageInfo(int32_t id, const void* data, int32_t size) {
        return resolution_.Take(id, data, size) || metadata_.Take(id, data, size);
    }
    bool AddLayerInfo(int32_t, const void*, int32_t) { return true; }
    void StartWriteImage();
    int WriteRows(int count, uint8_t* const* planes, int step);

private:
    void CompleteExif();
    void Start(JpegEncoder& encoder, int rows, bool isFirst) const;

    // One of these two.
    std::unique_ptr<JpegEncoder> encoder_;
    std::unique_ptr<JpegStrips> strips_;
    JpegMetadata metadata_;
    Resolution resolution_{0, 0};
    int quality_ = kUsualQuality;
};

void JpegWriter::CreateImage(const ImageCreateInfo& picture, WriteLayout& layout) {
    const bool isGrey = picture.colorModel == kColorGrey && picture.bits == 8;
    if (!isGrey && (picture.colorModel != kColorRgb || picture.bits != 24))
        throw CodedError(kErrorUnsupported);
    // The limit also keeps the height within the two bytes that a frame header has for it.
    if (picture.width > JPEG_MAX_DIMENSION || picture.height > JPEG_MAX_DIMENSION)
        throw CodedError(kErrorUnsupported);
    info.bits = picture.bits;
    info.colorModel = picture.colorModel;
    info.width = picture.width;
    info.height = picture.height;
    quality_ = OptionWord(picture.options, 1, kUsualQuality);
    layout.rowStep = info.width * (info.bits / 8) + 4;
}

// EXIF data without a resolution gets the picture's, since there is no other place for it then.
void JpegWriter::CompleteExif() {
    auto& tags = metadata_.exif[kGroupPicture];
    // A resolution that the caller has put into the EXIF data wins over the picture's.
    if (!tags || FindValue(*tags, kTagXResolution) || resolution_.x <= 0 || resolution_.y <= 0)
        return;
    // A rational is a numerator and a denominator: 300 dots per inch become 300/1. Unit 2 below
    // means inches.
    const int32_t x[] = {resolution_.x, 1}, y[] = {resolution_.y, 1};
    (*tags)[kTagXResolution] = TiffValue::Of(kTagRational, x, 1);
    (*tags)[kTagYResolution] = TiffValue::Of(kTagRational, y, 1);
    (*tags)[kTagResolutionUnit] = TiffValue::Short(2);
}

void JpegWriter::StartWriteImage() {
    // Works once, and only after CreateImage has set a size.
    if (info.width == 0 || encoder_ || strips_)
        throw CodedError(kErrorUnsupported);
    // Must come before Start, which leaves the JFIF header and its density out when there is EXIF
    // data.
    CompleteExif();
    metadata_.Describe(info.width, info.height);
    // Counted in 64 bits, as the largest picture has more pixels than an int can hold. 2500 by
    // 1600 is just enough for strips.
    if (int64_t{info.width} * info.height >= kPixelsForAllCores) {
        // No strip is started while this object is made, only when rows are written. So strips_ is
        // already set whenever Start asks for it.
        strips_ = std::make_unique<JpegStrips>(
            stream, info.height, size_t(info.width) * (info.bits / 8),
            [this](JpegEncoder& encoder, int rows, bool isFirst) { Start(encoder, rows, isFirst); });
    } else {
        encoder_ = std::make_unique<JpegEncoder>(stream);
        Start(*encoder_, info.height, true);
    }
}

// Strips call this on several threads at once, so it may only read the writer's members.
void JpegWriter::Start(JpegEncoder& encoder, int rows, bool isFirst) const {
    jpeg_compress_struct& jpeg = encoder.info;
    const bool good = encoder.Try([&] {
        jpeg.image_width = info.width;
        jpeg.image_height = rows;
        jpeg.input_components = info.bits / 8;
        jpeg.in_color_space = info.bits == 8 ? JCS_GRAYSCALE : JCS_EXT_BGR;
        // Needs the colour space and component count above and resets nearly all the rest, so
        // density, header, sampling and restarts have to be set after it.
        jpeg_set_defaults(&jpeg);
        if (resolution_.x > 0 && resolution_.y > 0) {
            jpeg.density_unit = 1;
            // The header has 16 bits for each density, and larger values are held at 65535.
            jpeg.X_density = static_cast<UINT16>(std::min(resolution_.x, 65535));
            jpeg.Y_density = static_cast<UINT16>(std::min(resolution_.y, 65535));
        }
        if (metadata_.exif[kGroupPicture])
            jpeg.write_JFIF_header = FALSE;
        if (info.bits == 24) {
            // Two by one gives blocks that are 16 pixels wide but only 8 rows high, as JpegStrips
            // requires. With the default of two by two, a strip of 64 rows would have four rows of
            // blocks, and its restart markers wouldn't run on into the next strip.
            jpeg.comp_info[0].h_samp_factor = 2;
            jpeg.comp_info[0].v_samp_factor = 1;
        }
        jpeg.restart_in_rows = strips_ ? 1 : 0;
        jpeg_set_quality(&jpeg, quality_, TRUE);
        jpeg_start_compress(&jpeg, TRUE);
    });
    if (!good)
        throw CodedError(kErrorWrite);
    // Of later strips, everything up to the picture data is cut off, so segments would be written
    // for nothing.
    if (!isFirst)
        return;
    // Segments can only be written between the start of compression and the first row.
    metadata_.WriteSegments(
        [](uint8_t marker, std::span<const uint8_t> payload, void* to) {
            auto& encoder = *static_cast<JpegEncoder*>(to);
            if (!encoder.Try([&] {
                    jpeg_write_marker(&encoder.info, marker, payload.data(),
                                      static_cast<unsigned>(payload.size()));
                }))
                throw CodedError(kErrorWrite);
        },
        &encoder);
}

// Returns how many rows were taken: fewer than `count` at the end of the picture, and none before
// StartWriteImage.
int JpegWriter::WriteRows(int count, uint8_t* const* planes, int step) {
    if (strips_) {
        count = std::min(count, strips_->RowsLeft());
        for (int i = 0; i < count; i++)
            strips_->Add(RowOf(planes, 0, i, step));
        return count;
    }
    if (!encoder_)
        return 0;
    jpeg_compress_struct& jpeg = encoder_->info;
    count = static_cast<int>(std::min<int64_t>(count, int64_t{jpeg.image_height} - jpeg.next_scanline));
    uint8_t* const first = planes[0];
    const bool good = encoder_->Try([&] {
        constexpr int kMostAtOnce = 16;
        for (int done = 0; done < count;) {
            JSAMPROW rows[kMostAtOnce];
            const int part = std::min(kMostAtOnce, count - done);
            // The offset is signed, so that rows can also be walked with a negative step.
            for (int i = 0; i < part; i++)
                rows[i] = first + static_cast<intptr_t>(done + i) * step;
            done += static_cast<int>(jpeg_write_scanlines(&jpeg, rows, part));
        }
        // Once the picture is finished, a further call has a count of 0 and must not finish it
        // again, which libjpeg treats as an error.
        if (count > 0 && jpeg.next_scanline == jpeg.image_height)
            jpeg_finish_compress(&jpeg);
    });
    if (!good)
        throw CodedError(kErrorWrite);
    return count;
}

} // namespace

PlugInstance* MakeJpegWriter(ZelIOStream* stream) {
    return MakePlug<JpegWriter>(stream, kPlugCreate);
}
