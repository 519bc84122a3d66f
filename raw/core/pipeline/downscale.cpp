/*
 * Cuts a window out of the full image, or out of a plane of the same size, for a view. Source and
 * its two Axis members turn picture coordinates into stored pixels, where offset, stretching and
 * the clamp at the edge are settled. A shift of 0 normally goes to CopyAtFullSize and a larger one
 * to Reduce. A host's pixels that wait for their hook are reduced in their own depth and pass
 * through ConvertToWorkSpace afterwards, so the hook has only the view's pixels to convert.
 */
#include "raw/core/pipeline/downscale.h"

#include "platform/vector_code.h"
#include "raw/core/pipeline/host_image.h"
#include "raw/core/scaling/resample.h"
#include "raw/stages/box_downscale.h"

#include <vector>

namespace raw {
namespace {

// One direction of the picture in fullImage.
struct Axis {
    int32_t origin;  // of the visible area
    int32_t stretch; // 1 when a pixel is two of the picture
    // Of the whole stored image, not of the visible area, so Place stops at the last stored pixel.
    int32_t count;

    // With an origin of 8 and a stretch of 1, picture pixel 4 has both Place and Next at 10, while
    // pixel 5 has Place 10 and Next 11. With a stretch of 0 the two are always equal.
    int32_t Place(int32_t inPicture) const { return std::min(origin + (inPicture >> stretch), count - 1); }
    // Of a stretched pixel, the second half lies between it and the next.
    int32_t Next(int32_t inPicture) const { return Place(inPicture + stretch); }
};

// Interleaved samples in rows without padding, each across.count pixels long.
template <typename Sample>
struct Source {
    const Sample* samples;
    // Samples per pixel: kSamplesPerPixel for an image, 1 for the gain plane.
    int32_t step;
    Axis across, down;

    Source(const RawContext& context, const Sample* first, int32_t perPixel)
        : samples(first),
          step(perPixel), across{context.visibleLeft, context.fullAspectX == 2, context.fullWidth},
          down{context.visibleTop, context.fullAspectY == 2, context.fullHeight} {}

    const Sample* At(int32_t column, int32_t row) const {
        // Widened before the multiplication, as the index of a large image may not fit 32 bits.
        return samples + (size_t(row) * across.count + column) * step;
    }
};

template <typename Sample>
void CopyAtFullSize(const Source<Sample>& source, int32_t left, int32_t top, Sample* out, Size size) {
    const size_t rowSamples = size_t(size.width) * source.step;
    // A row can be copied in one run only if no direction is stretched and the window ends within
    // the stored row. The lower edge needs no test here, since Place repeats the last row.
    const bool plain = !source.across.stretch && !source.down.stretch &&
                       source.across.origin + left + size.width <= source.across.count;
    ForEachRow(size.height, [&](int32_t y) {
        Sample* to = out + y * rowSamples;
        const int32_t row = source.down.Place(top + y), nextRow = source.down.Next(top + y);
        if (plain) {
            std::copy_n(source.At(source.across.Place(left), row), rowSamples, to);
            return;
        }
        for (int32_t x = left; x < left + size.width; ++x) {
            // The partner lies one step on in both directions at once. Where a direction isn't
            // stretched, or the pixel is a first half, Next equals Place and the mean leaves the
            // sample as it is.
            const Sample *first = source.At(source.across.Place(x), row),
                         *second = source.At(source.across.Next(x), nextRow);
            for (int32_t c = 0; c < source.step; ++c)
                *to++ = static_cast<Sample>((first[c] + second[c]) >> 1);
        }
    });
}

// A 32-bit sum has room for 65537 rows of the largest sample, 65535. The caller clears the sums.
VECTOR_CODE void AddRow(const uint16_t* __restrict samples, size_t count, uint32_t* __restrict sums) {
    for (size_t i = 0; i < count; ++i)
        sums[i] += samples[i];
}

VECTOR_CODE void AddRow(const uint8_t* __restrict samples, size_t count, uint32_t* __restrict sums) {
    for (size_t i = 0; i < count; ++i)
        sums[i] += samples[i];
}

// The most usual reduction, of two rows into one, needs no sums in memory.
template <typename Sample>
VECTOR_CODE void HalveRows(const Sample* __restrict upper, const Sample* __restrict lower, int32_t count,
                           Sample* __restrict to) {
    // Each result takes two pixels from both rows, so each row must hold 2 * count pixels. The
    // mean is cut off, not rounded: 10, 11, 11 and 11 give 43 >> 2 = 10.
    constexpr int32_t kNext = kSamplesPerPixel;
    for (; count > 0; --count, upper += 2 * kNext, lower += 2 * kNext, to += kNext)
        for (int32_t c = 0; c < kSamplesPerPixel; ++c)
            to[c] = static_cast<Sample>((upper[c] + upper[kNext + c] + lower[c] + lower[kNext + c]) >> 2);
}

// The rows of a block are summed first, which is the larger part of the work and the one that vectors can do.
template <typename Sample>
void Reduce(const Source<Sample>& source, int32_t left, int32_t top, int32_t shift, Sample* out, Size size,
            size_t rowSamples) {
    // A stored pixel that is stretched already stands for two of the picture, so it needs one
    // halving less. A shift of 2 with only the columns stretched takes 2 columns by 4 rows and
    // divides by 8. The shift must not be smaller than a stretch.
    const int32_t shiftX = shift - source.across.stretch, shiftY = shift - source.down.stretch;
    const int32_t firstColumn = source.across.Place(left), firstRow = source.down.Place(top);
    // Columns that really exist. If 3 pixels at a shift of 2 want 12 columns and only 10 are left,
    // the last pixel reads columns 8, 9, 9 and 9.
    const int32_t columns = std::min(size.width << shiftX, source.across.count - firstColumn);
    const auto rowAt = [&](int32_t row) {
        return source.At(firstColumn, std::min(firstRow + row, source.down.count - 1));
    };
    ForEachRow(size.height, [&](int32_t y) {
        Sample* to = out + y * rowSamples;
        // HalveRows doesn't clamp columns, so it is used only when all of them exist. Rows are
        // clamped by rowAt.
        if (shiftX == 1 && shiftY == 1 && columns == 2 * size.width)
            return HalveRows(rowAt(2 * y), rowAt(2 * y + 1), size.width, to);
        std::vector<uint32_t> sums(size_t(columns) * kSamplesPerPixel);
        for (int32_t row = y << shiftY; row < (y + 1) << shiftY; ++row)
            AddRow(rowAt(row), sums.size(), sums.data());
        for (int32_t x = 0; x < size.width; ++x) {
            // Wider than the sums of the columns, as many of those are added up here.
            uint64_t blue = 0, green = 0, red = 0;
            for (int32_t column = x << shiftX; column < (x + 1) << shiftX; ++column) {
                const uint32_t* sum = &sums[std::min(column, columns - 1) * kSamplesPerPixel];
                blue += sum[0];
                green += sum[1];
                red += sum[2];
            }
            *to++ = static_cast<Sample>(blue >> (shiftX + shiftY));
            *to++ = static_cast<Sample>(green >> (shiftX + shiftY));
            *to++ = static_cast<Sample>(red >> (shiftX + shiftY));
        }
    });
}

template <typename Sample>
void DownscaleHostImage(const RawContext& context, int32_t left, int32_t top, int32_t shift, PixelBlock out,
                        size_t rowSamples) {
    Buffer<Sample> reduced;
    if (!reduced.Allocate(rowSamples * out.size.height))
        throw std::bad_alloc();
    // The buffer is kept as bytes, whatever the depth of the samples in it.
    const auto* pixels = reinterpret_cast<const Sample*>(context.workSpaceBuffer.data());
    Reduce(Source(context, pixels, kSamplesPerPixel), left, top, shift, reduced.data(), out.size, rowSamples);
    ConvertToWorkSpace(context, reduced.data(), rowSamples * sizeof(Sample), out.size, out.samples,
                       size_t(out.size.width) * kSamplesPerPixel);
}

} // namespace

void BoxDownscaleHost(const RawContext& context, int32_t left, int32_t top, int32_t shift, PixelBlock out) {
    const size_t rowSamples = size_t(out.size.width) * kSamplesPerPixel;
    // Rows of bytes are given padding before they reach the hook, as ispSetBGR24Image expects of
    // its own rows. The output has none in either case.
    if (WaitsForHook(context))
        return context.workSpacePending == kPending8Bit
                   ? DownscaleHostImage<uint8_t>(context, left, top, shift, out,
                                                 PaddedRowBytes(out.size.width))
                   : DownscaleHostImage<uint16_t>(context, left, top, shift, out, rowSamples);
    CopyFromFullImage(context, left, top, shift, out);
}

void CopyFromFullImage(const RawContext& context, int32_t left, int32_t top, int32_t shift, PixelBlock out) {
    const Source source(context, context.fullImage.data(), kSamplesPerPixel);
    // Reduce can't serve here: with a stretched direction, its shift would become -1.
    if (shift == 0)
        CopyAtFullSize(source, left, top, out.samples, out.size);
    else
        Reduce(source, left, top, shift, out.samples, out.size, size_t(out.size.width) * kSamplesPerPixel);
}

// A plane that was made earlier doesn't count while the switch is off.
bool HasGainPlane(const RawContext& context) {
    return switches.isFilllight && context.fillLightSource;
}

void DownscaleGainPlane(const RawContext& context, int32_t left, int32_t top, int32_t shift, int16_t* out,
                        Size size) {
    const Source source(context, context.fillLightSource.data(), 1);
    if (shift == 0)
        return CopyAtFullSize(source, left, top, out, size);
    // Reduce walks three samples per pixel, so the single-sample plane has a stage of its own.
    // That one takes the row before the column.
    BoxDownscale16(source.samples, {context.fullWidth, context.fullHeight}, context.fullAspectX,
                   context.fullAspectY, source.down.Place(top), source.across.Place(left), out, size, shift);
}

void ShowGainPlane(const RawContext& context, ParamRecord& record, Buffer<int16_t>& kept) {
    if (!HasGainPlane(context))
        return;
    // A plane that is already there is used without comparing its size, so the caller must empty
    // `kept` when the preview's size changes.
    if (!kept) {
        Buffer<int16_t> plane;
        const Size size = record.previewPlanes.image.size;
        if (!plane.Allocate(PixelCount(size)))
            throw std::bad_alloc();
        DownscaleGainPlane(context, 0, 0, record.previewImageShift, plane.data(), size);
        // Moved only when complete, so an exception leaves `kept` empty and not half filled.
        kept = std::move(plane);
    }
    // A bare pointer into `kept`, which must therefore outlive its use by the preview.
    record.previewPlanes.gains = kept.data();
}

} // namespace raw
