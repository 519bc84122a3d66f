// The picture formats: where their planes lie, and making, releasing and copying pictures.
#include "denoise/image/image_formats.h"

#include "denoise/pools/memory_pool.h"

#include <cstring>

namespace denoise {

namespace {

// The fields are code, sample type, layout, subsampling and isBGR. Codes must be unique, because
// FindFormat answers the first match. Views keep pointers to these entries, and Convert compares
// formats by them.
constexpr Format kFormats[] = {
    {kDenoiseBGR, SampleType::kU8, Layout::kInterleaved, Subsampling::kNone, true},
    {kDenoiseYCbCr422CbFirst, SampleType::kU8, Layout::kPairsCbFirst, Subsampling::kHorizontal, false},
    {kDenoiseYCbCr444, SampleType::kU8, Layout::kInterleaved, Subsampling::kNone, false},
    {kDenoiseYCbCr444Wide, SampleType::kU16, Layout::kInterleaved, Subsampling::kNone, false},
    {kDenoiseThreeChannels, SampleType::kU8, Layout::kInterleaved, Subsampling::kNone, false},
    {kDenoiseYCbCr420SemiPlanar, SampleType::kU8, Layout::kSemiPlanar, Subsampling::kBoth, false},
    {kDenoiseYCbCr422Planar, SampleType::kU8, Layout::kPlanar, Subsampling::kHorizontal, false},
    {kDenoiseYCbCr420Planar, SampleType::kU8, Layout::kPlanar, Subsampling::kBoth, false},
    {kDenoiseYCbCr422, SampleType::kU8, Layout::kPairs, Subsampling::kHorizontal, false},
    {kDenoiseYCbCr422GroupsOfEight, SampleType::kU8, Layout::kGroups, Subsampling::kHorizontal, false},
};

// In one buffer, rows of every plane are rounded up to 16 samples.
intptr_t OneBufferStride(const Format& format, int plane, int width) {
    // Rounding counts samples, and bytes come after: a row of 10 pixels in interleaved 16-bit
    // samples has 30, rounded to 32, which makes 64 bytes.
    return RoundUp16(format.SamplesPerRow(plane, width)) * BytesPerSample(format.type);
}

} // namespace

// ImageView::At also calls this with a column, to learn how many samples lie before it. Packed
// 4:2:2 layouts spend 4 samples on 2 pixels.
int Format::SamplesPerRow(int plane, int width) const {
    switch (layout) {
    case Layout::kInterleaved:
        return 3 * width;
    case Layout::kPairs:
    case Layout::kPairsCbFirst:
    case Layout::kGroups:
        return 2 * width;
    case Layout::kSemiPlanar:
        // The same for both planes: half as many chroma columns, but two samples in each.
        return width;
    case Layout::kPlanar:
        break;
    }
    return plane == 0 ? width : width / ColumnsPerChroma();
}

// The fields of the answer are plane, first, runShift and pitch. Columns passed to its Index are
// chroma columns for channels 1 and 2, so they advance once per 2 pixels when the format is
// subsampled.
ChannelLayout Format::Channel(int channel) const {
    switch (layout) {
    case Layout::kInterleaved:
        return {0, channel, 0, 3};
    case Layout::kPairs:
        // Cb starts at 1 and Cr at 3, both repeating after 4 samples, while lumas lie at every
        // second sample.
        return channel == 0 ? ChannelLayout{0, 0, 0, 2} : ChannelLayout{0, 2 * channel - 1, 0, 4};
    case Layout::kPairsCbFirst:
        return channel == 0 ? ChannelLayout{0, 1, 0, 2} : ChannelLayout{0, 2 * channel - 2, 0, 4};
    case Layout::kGroups:
        // 16 samples hold 8 pixels: luma in runs of 8 from 0, Cb in runs of 4 from 8, Cr from 12.
        // Luma column 10 is sample 16 + 2 = 18; column 5 of Cr is 12 + 16 + 1 = 29.
        return channel == 0 ? ChannelLayout{0, 0, 3, 16} : ChannelLayout{0, 4 + 4 * channel, 2, 16};
    case Layout::kSemiPlanar:
        return channel == 0 ? ChannelLayout{0, 0, 0, 1} : ChannelLayout{1, channel - 1, 0, 2};
    case Layout::kPlanar:
        break;
    }
    return {channel, 0, 0, 1};
}

const Format* FindFormat(int32_t code) {
    for (const Format& format : kFormats) {
        if (format.code == code)
            return &format;
    }
    return nullptr;
}

uint8_t* ImageView::At(int index, int x, int y) const {
    // plane[index] already points at the origin, so its position is subtracted. Both positions are
    // turned into plane rows first: halving the difference instead would give 0 rather than 1 for
    // an origin of 3 and a y of 4.
    const int row = format->Rows(index, y) - format->Rows(index, originY);
    const intptr_t column = format->SamplesPerRow(index, x) - format->SamplesPerRow(index, originX);
    return plane[index] + row * stride[index] + column * BytesPerSample(format->type);
}

ImageView ViewOf(const DenoiseImage& image) {
    const Format* format = FindFormat(image.format);
    if (!format)
        throw CodedError(kDenoiseBadFormat);
    // The limit keeps every sample count of a row within an int.
    constexpr int kLongestSide = 1 << 28;
    if (image.width < 1 || image.height < 1 || image.width > kLongestSide || image.height > kLongestSide)
        throw CodedError(kDenoiseBadRecord);
    ImageView view{format, image.width, image.height, {}, {}};
    const int planes = format->PlaneCount();
    // A first plane that isn't null marks separate planes, which bring their own strides.
    if (planes > 1 && image.planes[0]) {
        const intptr_t strides[] = {image.stride, image.stride1, image.stride2};
        for (int i = 0; i < planes; ++i) {
            view.stride[i] = strides[i];
            view.plane[i] = static_cast<uint8_t*>(image.planes[i]);
        }
    } else if (planes > 1) {
        // The planes follow one another, with strides taken from the width instead of the record.
        // For planar 4:2:0 of 100 x 50, luma takes 112 * 50 = 5600 bytes, Cb starts there with a
        // stride of 64, and Cr starts at 5600 + 64 * 25 = 7200. NRX_CreateImgData must compute its
        // size in the same way.
        auto* next = static_cast<uint8_t*>(image.pixels);
        for (int i = 0; i < planes && next; ++i) {
            view.stride[i] = OneBufferStride(*format, i, image.width);
            view.plane[i] = next;
            next += view.stride[i] * format->Rows(i, image.height);
        }
    } else {
        view.stride[0] = image.stride;
        view.plane[0] = static_cast<uint8_t*>(image.pixels);
    }
    // Catches null pixels in all three cases; the loop above stops early on them and leaves the
    // planes null.
    for (int i = 0; i < planes; ++i) {
        if (!view.plane[i])
            throw CodedError(kDenoiseBadRecord);
    }
    return view;
}

void CheckWholeBlocks(const ImageView& image) {
    // Formats that aren't subsampled divide by 1 and pass with any size.
    if (image.width % image.format->ColumnsPerChroma() != 0 ||
        image.height % image.format->RowsPerChroma() != 0)
        throw CodedError(kDenoiseOddSize);
}

void CopyPixels(const ImageView& source, const ImageView& destination, int part, int parts) {
    const Format& format = *source.format;
    for (int i = 0; i < format.PlaneCount(); ++i) {
        // Converting a picture onto itself needs no copy, and memcpy must not be given overlapping
        // rows.
        if (source.plane[i] == destination.plane[i])
            continue;
        // The padding at the end of a row is not copied.
        const size_t rowBytes = size_t(format.SamplesPerRow(i, source.width)) * BytesPerSample(format.type);
        const int64_t rows = format.Rows(i, source.height);
        // Neighbouring parts share their boundary, so no row is left out or copied twice: 10 rows
        // in 3 parts are 0..2, 3..5 and 6..9. 64 bits keep the product from overflowing.
        for (int64_t y = rows * part / parts; y < rows * (part + 1) / parts; ++y)
            memcpy(destination.plane[i] + y * destination.stride[i], source.plane[i] + y * source.stride[i],
                   rowBytes);
    }
}

} // namespace denoise

int32_t NRX_CreateImgData(DenoisePool* pool, DenoiseImage* image, int32_t code, int32_t width,
                          int32_t height) {
    using namespace denoise;
    // A width or height of 0 is accepted here, although ViewOf refuses such a picture.
    if (!image || width < 0 || height < 0)
        return kDenoiseBadRecord;
    const Format* format = FindFormat(code);
    if (!format)
        return kDenoiseBadFormat;
    image->width = width;
    image->height = height;
    image->format = code;
    const bool isPlanar = format->PlaneCount() > 1;
    // Planar pictures get a stride of 0, as ViewOf works out theirs from the width.
    image->stride = isPlanar ? 0 : OneBufferStride(*format, 0, width);
    // Planar pictures are made in their one-buffer form, which a null first plane marks.
    if (isPlanar)
        image->planes[0] = nullptr;
    // Set before anything can end the function early, so an empty picture or a failed allocation
    // leaves a null pointer and no stale one.
    image->pixels = nullptr;
    size_t size = 0;
    for (int i = 0; i < format->PlaneCount(); ++i)
        size += size_t(OneBufferStride(*format, i, width)) * format->Rows(i, height);
    // An empty picture counts as success and has no buffer.
    if (size == 0)
        return 0;
    image->pixels = AlignedPoolAlloc(pool, size, 16);
    return image->pixels ? 0 : kDenoiseOutOfMemory;
}

// The record's format must still be the one it was made with, as it decides whether planes[0] is
// looked at. An unknown format or a null image releases nothing.
void NRX_ReleaseImgData(DenoisePool* pool, const DenoiseImage* image) {
    const denoise::Format* format = image ? denoise::FindFormat(image->format) : nullptr;
    // A picture with separate planes was not made here: it has a stride where the buffer would be.
    if (!format || (format->PlaneCount() > 1 && image->planes[0]))
        return;
    // The pool should be the one that the picture was made from. The record is const and keeps its
    // old pointer, so the caller must not use or release it again.
    denoise::AlignedPoolFree(pool, image->pixels);
}
