/*
 * Turns, flips and shrinks finished 8-bit pictures and puts them where the host finds them. A new
 * picture is built in memory of its own and then moved into the context's thumbnail or a record's
 * output, and the info's pointer and size or the record's geometry are set to match. A writer
 * calls ReserveResult first and ResultOf after it, because reserving may replace the buffer.
 */
#include "raw/core/output/picture8.h"

#include "raw/core/output/flip.h"

namespace raw {
namespace {

bool GoesToThumbnail(const ParamRecord& record) {
    return record.previewMode || record.convertActive;
}

// In strips of columns, so that the source's rows stay in the cache.
void TurnByQuarter(Picture8 source, Picture8 turned, bool clockwise) {
    constexpr int32_t kSide = 64;
    // Each band writes up to 64 rows of the turned picture that no other band touches. A height of
    // 100 makes (100 + 63) / 64 = 2 bands, rows 0 to 63 and 64 to 99.
    ParallelFor((turned.size.height + kSide - 1) / kSide, [&](int band) {
        const int32_t end = std::min(turned.size.height, (band + 1) * kSide);
        for (int32_t x = 0; x < turned.size.width; ++x) {
            // Clockwise, the source's bottom row becomes the left column, so x = 0 reads row
            // height - 1. Otherwise the top row does, read from its right end.
            const uint8_t* from = source.Row(clockwise ? source.size.height - 1 - x : x);
            for (int32_t y = band * kSide; y < end; ++y)
                std::copy_n(from + kSamplesPerPixel * (clockwise ? y : source.size.width - 1 - y),
                            kSamplesPerPixel, turned.Row(y) + kSamplesPerPixel * x);
        }
    });
}

} // namespace

bool OwnedPicture8::Allocate(Size wanted) {
    if (!buffer.Allocate(PaddedRowBytes(wanted.width) * wanted.height))
        return false;
    size = wanted;
    return true;
}

void FlipImage8(Picture8 picture, int32_t mode) {
    FlipRows(picture.bytes, picture.size, picture.Stride(), mode);
}

void RotateImage8(OwnedPicture8& picture, int32_t degrees) {
    if (degrees == 180) {
        FlipImage8(picture.View(), kIspFlipMirror);
        FlipImage8(picture.View(), kIspFlipUpsideDown);
    } else if (degrees == 90 || degrees == 270) {
        OwnedPicture8 turned;
        if (!turned.Allocate({picture.size.height, picture.size.width}))
            throw std::bad_alloc();
        TurnByQuarter(picture.View(), turned.View(), degrees == 90);
        picture = std::move(turned);
    }
}

// Cross products in 64 bits tell which side meets the box first; the other is rounded to the
// nearest pixel, but at least 1. 6000 x 4000 in 300 x 300 gives a height of (4000 * 300 + 3000) /
// 6000 = 200.
Size FittedInto(Size size, Size box) {
    const auto scaled = [](int64_t side, int64_t to, int64_t from) {
        return static_cast<int32_t>(std::max<int64_t>((side * to + from / 2) / from, 1));
    };
    if (int64_t{size.width} * box.height >= int64_t{size.height} * box.width)
        return {box.width, scaled(size.height, box.width, size.width)};
    return {scaled(size.width, box.height, size.height), box.height};
}

// The resampler has two taps, so a step that more than halved a side would pass over pixels.
void ResampleThumbnail(Picture8 picture, Size size, OwnedPicture8& result) {
    OwnedPicture8 latest;
    // 6000 x 4000 to 300 x 200 goes by 3000 x 2000, 1500 x 1000, 750 x 500 and 375 x 250. The body
    // runs at least once, so an equal size still gives a copy.
    do {
        OwnedPicture8 next;
        if (!next.Allocate({std::max(size.width, picture.size.width / 2),
                            std::max(size.height, picture.size.height / 2)}))
            throw std::bad_alloc();
        ResampleBgr24(picture.bytes, next.buffer.data(), picture.size, next.size, ResampleMode::kBilinear);
        latest = std::move(next);
        picture = latest.View();
    } while (picture.size != size);
    result = std::move(latest);
}

void KeepThumbnail(RawImageInfo& info, OwnedPicture8 picture) {
    info.context->thumbnail = std::move(picture.buffer);
    info.thumbnail = info.context->thumbnail.data();
    info.thumbnailWidth = picture.size.width;
    info.thumbnailHeight = picture.size.height;
}

OwnedPicture8 TakeThumbnail(RawImageInfo& info) {
    OwnedPicture8 picture{std::move(info.context->thumbnail), {info.thumbnailWidth, info.thumbnailHeight}};
    // Without this the info would go on describing memory that the caller now owns.
    KeepThumbnail(info, {});
    return picture;
}

Picture8 ResultOf(const RawImageInfo& info, ParamRecord& record) {
    if (GoesToThumbnail(record))
        return {info.thumbnail, {info.thumbnailWidth, info.thumbnailHeight}};
    return {record.outputImage.data(), record.output};
}

void KeepResult(RawImageInfo& info, ParamRecord& record, OwnedPicture8 picture, int32_t x, int32_t y) {
    if (record.previewMode)
        return KeepThumbnail(info, std::move(picture));
    if (record.convertActive) {
        SetOutputGeometry(record, picture.size, x, y, record.viewShift, record.outputBytes);
        return KeepThumbnail(info, std::move(picture));
    }
    // This has to be found out before the buffer is replaced. The info follows the new buffer only
    // if it pointed to this very output.
    const bool shown = info.outputImage && info.outputImage == record.outputImage.data();
    record.outputImage = std::move(picture.buffer);
    SetOutputGeometry(record, picture.size, x, y, record.viewShift, record.outputImage.bytes());
    if (shown) {
        info.outputImage = record.outputImage.data();
        info.outputBytes = record.outputBytes;
    }
}

void ReserveResult(RawImageInfo& info, ParamRecord& record, Size size, int32_t x, int32_t y) {
    const size_t stride = PaddedRowBytes(size.width);
    if (GoesToThumbnail(record) || stride * size.height > record.outputImage.bytes()) {
        OwnedPicture8 picture;
        if (!picture.Allocate(size))
            throw std::bad_alloc();
        KeepResult(info, record, std::move(picture), x, y);
        return;
    }
    SetOutputGeometry(record, size, x, y, record.viewShift, record.outputImage.bytes());
    const Picture8 picture = ResultOf(info, record);
    // A buffer used again still holds old bytes, and pixels do not cover the padding. A row of 5
    // pixels fills 15 of 16 bytes, so the last one is cleared here.
    for (int32_t row = 0; row < size.height; ++row)
        std::fill(picture.StoredRow(row) + size_t(size.width) * kSamplesPerPixel, picture.StoredRow(row + 1),
                  0);
}

} // namespace raw
