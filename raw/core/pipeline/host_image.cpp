/*
 * Takes pixels that the host has already developed, in place of a sensor's mosaic. A whole picture
 * is decoded into fullImage at once. A part is kept in workSpaceBuffer in the host's own depth,
 * which workSpacePending names, and its blocks lose their marks in blockStates. ApplyWorkSpaceHook
 * later converts the blocks that are wanted, through the host's hook if there is one and then
 * through the decoding table. Both ways pass through WithHostImage, which makes the context for
 * the first picture and insists on the same size afterwards.
 */
#include "raw/core/pipeline/host_image.h"

#include "raw/core/pipeline/demosaic_step.h"
#include "raw/core/pipeline/work_image.h"
#include "raw/core/rendering/color_scale.h"
#include "raw/core/scaling/resample.h"
#include "raw/gpu/choice.h"
#include "raw/gpu/full_image.h"
#include "raw/raw.h"

#include <cstring>
#include <vector>

namespace raw {
namespace {

// Spreads a byte over the full range of a word: 255 * 257 = 65535.
constexpr int32_t kByteToWord = 257;
constexpr int32_t kHostSampleBits = 14;
constexpr uint16_t kHostIso = 100;
constexpr double kHostShutterTime = 0.001;
constexpr size_t kTileRowSamples = kHostImageBlockSide * kSamplesPerPixel;

size_t SampleBytes(int32_t pending) {
    return pending == kPending16Bit ? sizeof(uint16_t) : 1;
}

// The host's rows. They need not be aligned.
template <typename Sample>
struct HostRows {
    const Sample* pixels;
    Size size;
    // In bytes, and positive even when the rows run from the bottom up; topDown alone tells the
    // direction.
    int64_t stride;
    bool topDown;

    static constexpr int32_t kPending = sizeof(Sample) == 1 ? kPending8Bit : kPending16Bit;

    size_t RowSamples() const { return size_t(size.width) * kSamplesPerPixel; }
    // The size is checked first, because the length of a row means something only if there are
    // pixels.
    bool IsSound() const {
        return pixels && !size.Whole().IsEmpty() &&
               stride >= static_cast<int64_t>(RowSamples() * sizeof(Sample));
    }
    const uint8_t* Row(int32_t y) const {
        // For a picture of 4 rows stored from the bottom up, row 0 lies at 3 * stride.
        return reinterpret_cast<const uint8_t*>(pixels) + (topDown ? y : size.height - 1 - y) * stride;
    }
    static Sample At(const uint8_t* row, size_t index) {
        Sample sample;
        // Reading a word through a pointer that isn't aligned is undefined, copying its bytes is
        // not.
        std::memcpy(&sample, row + index * sizeof sample, sizeof sample);
        return sample;
    }
};

template <typename Sample>
const auto& DecodeTable() {
    if constexpr (sizeof(Sample) == 1)
        return Sdk().gamma18Decode8;
    else
        return Sdk().gamma18Decode16;
}

void DescribeHostImage(RawImageInfo& info, Size size) {
    // Fits, since WithHostImage has refused sizes above UINT16_MAX.
    info.width = static_cast<uint16_t>(size.width);
    info.height = static_cast<uint16_t>(size.height);
    std::strcpy(info.model, "BMP");
    info.iso = kHostIso;
    info.fNumber = 1;
    info.shutterTime = kHostShutterTime;

    RawContext& context = *info.context;
    context.hostImageMode = true;
    context.sampleLayout = kThreeSamples;
    context.rawWidth = context.visibleWidth = context.fullWidth = size.width;
    context.rawHeight = context.visibleHeight = context.fullHeight = size.height;
    context.pixelAspectX = context.pixelAspectY = context.fullAspectX = context.fullAspectY = 1;
    context.sampleBits = kHostSampleBits;
    context.whiteLevel = kMaxSample;
    context.cameraWbMultipliers = context.Current().wbMultipliers = {1, 1, 1};
    context.Current().resize = size;
    UpdateGpuEnable(info);
    ComputeWbGains(context);
    PrepareContextBuffers(info);
    if (!context.fullImage.Allocate(PixelCount(size) * kSamplesPerPixel))
        throw std::bad_alloc();
    // Set before any pixel is in place; WithHostImage runs the load directly afterwards.
    context.fullImageReady = true;
}

// Runs load(context, whether it is new) on the picture of that size. A failure leaves no new context.
template <typename Load>
int32_t WithHostImage(RawImageInfo* info, Size size, Load load) {
    if (!info || size.Whole().IsEmpty() || std::max(size.width, size.height) > UINT16_MAX)
        return kIspBadArgument;
    const bool isNew = !info->context;
    // An existing context must already hold a host's image of this very size. One that came from a
    // raw file is refused.
    if (!isNew && (!info->context->hostImageMode || size != SizeOf(*info)))
        return kIspBadArgument;
    const int32_t result = Guarded([&] {
        EnsureSdkStarted();
        if (isNew) {
            CreateContext(*info);
            DescribeHostImage(*info, size);
        }
        load(*info->context, isNew);
    });
    if (result != kIspOk && isNew)
        ispDisposeRawImage(info);
    return result;
}

// Drops what was derived from the old picture. fullImage, workSpaceBuffer and blockStates are left
// to the callers, since a part still needs the picture around it.
void ForgetOldPixels(RawContext& context) {
    context.scaledImageValid = context.demosaicDone = context.deviceImageCurrent = false;
    context.fillLightSource.Release();
    context.delightAnalysis.reset();
    context.autoWbMultipliers = {};
    for (ParamRecord& record : context.records) {
        record.Raise(kAllDirty & ~kThumbDirty);
        record.fillLightBuffer.Release();
        record.thumbBuffer.Release();
        // The planes include a bare pointer to the gains, so they are reset along with the
        // buffers.
        record.previewPlanes = {};
    }
}

template <typename Sample>
int32_t SetWholeImage(RawImageInfo* info, HostRows<Sample> rows) {
    if (!rows.IsSound())
        return kIspBadArgument;
    return WithHostImage(info, rows.size, [&](RawContext& context, bool) {
        ForgetOldPixels(context);
        // The new picture replaces everything, including parts that still waited for conversion.
        context.workSpacePending = kNothingPending;
        context.workSpaceBuffer.Release();
        // Row(0) is the top row of the picture in both directions. Stored from the bottom up it
        // lies last in memory, so the device steps backwards with a negative stride.
        if (context.useGpu &&
            GpuCreateSubHdrImage(context, rows.Row(0), rows.topDown ? rows.stride : -rows.stride,
                                 sizeof(Sample) > 1))
            return;
        const auto& decode = DecodeTable<Sample>();
        const size_t count = rows.RowSamples();
        ForEachRow(rows.size.height, [&](int32_t y) {
            const uint8_t* from = rows.Row(y);
            uint16_t* to = context.fullImage.data() + y * count;
            for (size_t i = 0; i < count; ++i)
                to[i] = decode[rows.At(from, i)];
        });
    });
}

// A block is converted as a whole, so the buffer must also hold what lies around a part: the picture so far,
// brought to the part's depth.
template <typename Sample>
void FillFromPictureSoFar(const RawContext& context, Sample* buffer) {
    // Handles three cases: words wanted while bytes wait, bytes wanted while words wait, and
    // nothing waiting, when the decoded image must be encoded again. The case of equal depth
    // doesn't arrive here, as ProvideWorkSpaceBuffer returns before it.
    const size_t count = context.fullImage.size();
    if (context.workSpacePending == kPending8Bit) {
        for (size_t i = 0; i < count; ++i)
            buffer[i] = static_cast<Sample>(context.workSpaceBuffer[i] * kByteToWord);
    } else if (context.workSpacePending == kPending16Bit) {
        const auto* words = reinterpret_cast<const uint16_t*>(context.workSpaceBuffer.data());
        // Rounds to the nearest byte: 32896 gives (32896 + 128) / 257 = 128, the byte that 32896 =
        // 128 * 257 came from.
        for (size_t i = 0; i < count; ++i)
            buffer[i] = static_cast<Sample>((words[i] + kByteToWord / 2) / kByteToWord);
    } else {
        const auto& decode = DecodeTable<Sample>();
        std::vector<Sample> encode(kSampleCount);
        // Inverts the ascending decoding table: each sample gets the first code whose decoded
        // value reaches it. If codes 10 and 11 decoded to 40 and 50, samples 41 to 50 would get
        // 11. Leaving the last entry out of the search keeps the result a valid code even when no
        // value reaches the sample.
        for (int32_t sample = 0; sample < kSampleCount; ++sample)
            encode[sample] = static_cast<Sample>(std::lower_bound(decode.begin(), decode.end() - 1, sample) -
                                                 decode.begin());
        for (size_t i = 0; i < count; ++i)
            buffer[i] = encode[ClampSample(context.fullImage[i])];
    }
}

template <typename Sample>
void ProvideWorkSpaceBuffer(RawContext& context, bool isNew) {
    if (context.workSpacePending == HostRows<Sample>::kPending)
        return;
    // Filled aside, because the filling may read the old workSpaceBuffer. The context changes only
    // after the allocation has succeeded.
    Buffer<uint8_t> buffer;
    if (!buffer.Allocate(context.fullImage.size() * sizeof(Sample)))
        throw std::bad_alloc();
    if (!isNew)
        FillFromPictureSoFar(context, reinterpret_cast<Sample*>(buffer.data()));
    // The blocks of an existing picture are already final in fullImage and count as done, those of
    // a new one as untouched. If only the depth changes, the marks stay as they are.
    if (context.workSpacePending == kNothingPending)
        std::fill_n(context.blockStates.data(), context.blockStates.size(), isNew ? 0 : kBlockDone);
    context.workSpaceBuffer = std::move(buffer);
    context.workSpacePending = HostRows<Sample>::kPending;
}

template <typename Sample>
void CopyHostSubImage(RawContext& context, HostRows<Sample> rows, int32_t x, int32_t y) {
    for (int32_t row = 0; row < rows.size.height; ++row) {
        const size_t first = (size_t(y + row) * context.fullWidth + x) * kSamplesPerPixel;
        Sample* kept = reinterpret_cast<Sample*>(context.workSpaceBuffer.data()) + first;
        // The second copy reads from the buffer and not from the host's rows, which may not be
        // aligned for Sample.
        std::memcpy(kept, rows.Row(row), rows.RowSamples() * sizeof(Sample));
        std::copy_n(kept, rows.RowSamples(), context.fullImage.data() + first);
    }
    constexpr int32_t kSide = kHostImageBlockSide;
    const int32_t columns = BlockGrid({context.fullWidth, context.fullHeight}, kSide).width;
    // Clears both marks of each block that the part touches, so a finished block is converted
    // again as a whole. A part two pixels wide that begins at kSide - 1 resets columns 0 and 1.
    for (int32_t row = y / kSide; row * kSide < y + rows.size.height; ++row)
        for (int32_t column = x / kSide; column * kSide < x + rows.size.width; ++column)
            context.blockStates[row * columns + column] = 0;
}

template <typename Sample>
int32_t SetSubImage(RawImageInfo* info, Size size, int32_t x, int32_t y, HostRows<Sample> rows) {
    // The sums are made in 64 bits, as a large offset plus a width could overflow 32.
    if (!rows.IsSound() || x < 0 || y < 0 || int64_t{x} + rows.size.width > size.width ||
        int64_t{y} + rows.size.height > size.height)
        return kIspBadArgument;
    return WithHostImage(info, size, [&](RawContext& context, bool isNew) {
        // Comes first for two reasons: the copy needs a buffer of this depth, and if the
        // allocation throws, nothing derived from the old picture has been dropped yet.
        ProvideWorkSpaceBuffer<Sample>(context, isNew);
        ForgetOldPixels(context);
        CopyHostSubImage(context, rows, x, y);
    });
}

// The hook gets tiles of a fixed row length, and never the context's own memory.
class BlockConverter {
public:
    // The two tiles are allocated once and reused for each block that Convert is given.
    explicit BlockConverter(RawContext& context)
        : context_(context), sampleBytes_(SampleBytes(context.workSpacePending)),
          given_(kTileRowSamples * kHostImageBlockSide * sampleBytes_),
          converted_(kTileRowSamples * kHostImageBlockSide) {}

    void Convert(int32_t left, int32_t top) {
        // Blocks at the right and lower edge are cut to the image, while their rows keep the full
        // tile length. What an earlier block left beyond the cut stays there, and only the size
        // tells the hook what counts.
        const Size size = {std::min(kHostImageBlockSide, context_.fullWidth - left),
                           std::min(kHostImageBlockSide, context_.fullHeight - top)};
        const size_t count = size_t(size.width) * kSamplesPerPixel;
        const auto first = [&](int32_t y) {
            return (size_t(top + y) * context_.fullWidth + left) * kSamplesPerPixel;
        };
        for (int32_t y = 0; y < size.height; ++y)
            std::copy_n(&context_.workSpaceBuffer[first(y) * sampleBytes_], count * sampleBytes_,
                        &given_[y * kTileRowSamples * sampleBytes_]);
        ConvertToWorkSpace(context_, given_.data(), kTileRowSamples * sampleBytes_, size, converted_.data(),
                           kTileRowSamples);
        // Copies back only the part that belongs to the image, since the next samples in fullImage
        // belong to another block.
        for (int32_t y = 0; y < size.height; ++y)
            std::copy_n(&converted_[y * kTileRowSamples], count, &context_.fullImage[first(y)]);
    }

private:
    RawContext& context_;
    // Must stay declared before given_, whose initialiser uses it: members are initialised in the
    // order of their declaration.
    size_t sampleBytes_;
    std::vector<uint8_t> given_;
    std::vector<uint16_t> converted_;
};

} // namespace

// Writes decoded samples for a block or a reduced view. rowBytes counts bytes, but rowSamples
// counts samples. The depth of the pixels is taken from workSpacePending, so they must be in the
// form that this names.
void ConvertToWorkSpace(const RawContext& context, const void* pixels, size_t rowBytes, Size size,
                        uint16_t* samples, size_t rowSamples) {
    const bool wide = context.workSpacePending == kPending16Bit;
    const ConvertHook hook = wide ? context.workSpaceHook16 : context.workSpaceHook8;
    if (hook.function)
        hook.function(pixels, size.width, size.height, static_cast<int32_t>(rowBytes), samples,
                      static_cast<int32_t>(rowSamples * sizeof *samples), hook.user);
    // The 16-bit table serves both depths, because the hook's output consists of words and a byte
    // is widened first: 200 looks up entry 51400.
    const Table16& decode = Sdk().gamma18Decode16;
    for (int32_t y = 0; y < size.height; ++y) {
        const uint8_t* given = static_cast<const uint8_t*>(pixels) + y * rowBytes;
        uint16_t* row = samples + y * rowSamples;
        // With a hook, its output already lies in the row and is decoded in place; without one,
        // the given pixels are read directly.
        for (size_t i = 0; i < size_t(size.width) * kSamplesPerPixel; ++i)
            row[i] = decode[hook.function ? row[i]
                            : wide        ? HostRows<uint16_t>::At(given, i)
                                          : given[i] * kByteToWord];
    }
}

void ApplyWorkSpaceHook(RawContext& context, AbortCallback abort) {
    if (!WaitsForHook(context))
        return;
    BlockConverter converter(context);
    const Size grid = BlockGrid({context.fullWidth, context.fullHeight}, kHostImageBlockSide);
    bool allDone = true;
    for (int32_t block = 0; block < grid.width * grid.height; ++block) {
        uint8_t& state = context.blockStates[block];
        // True only for a block that is wanted and not done. One with both marks is skipped, as
        // its pixels are already converted.
        if (state == kBlockWanted) {
            converter.Convert(block % grid.width * kHostImageBlockSide,
                              block / grid.width * kHostImageBlockSide);
            // Marked before the abort is looked at, so the block just converted isn't done again
            // by the next call.
            state = kBlockDone;
            if (abort.WantsStop())
                throw CodedError(kIspAborted);
        }
        allDone &= (state & kBlockDone) != 0;
    }
    // Blocks that nobody wanted count too, so this becomes true only when the whole grid is done,
    // perhaps after several calls for different rectangles.
    context.demosaicDone = allDone;
}

} // namespace raw

using namespace raw;

int32_t ispSetBGR24Image(RawImageInfo* info, const uint8_t* pixels, int32_t width, int32_t height,
                         int32_t topDown) {
    // A negative width is replaced by 0 for the padding alone; the width itself goes on unchanged
    // to be checked by IsSound.
    const auto stride = static_cast<int64_t>(PaddedRowBytes(std::max(width, 0)));
    return SetWholeImage<uint8_t>(info, {pixels, {width, height}, stride, topDown != 0});
}

int32_t ispUpdateBGR24Image(RawImageInfo* info, const uint8_t* pixels, int32_t width, int32_t height,
                            int32_t stride, int32_t topDown) {
    if (!ContextOf(info))
        return kIspBadArgument;
    // Another size is no error here: the call leaves the picture as it was and reports success.
    if (Size{width, height} != SizeOf(*info))
        return kIspOk;
    return SetWholeImage<uint8_t>(info, {pixels, {width, height}, stride, topDown != 0});
}

int32_t ispSetTiff48Image(RawImageInfo* info, const uint16_t* pixels, int32_t width, int32_t height,
                          int32_t stride, int32_t topDown) {
    return SetWholeImage<uint16_t>(info, {pixels, {width, height}, stride, topDown != 0});
}

int32_t ispSetBGR24SubImage(RawImageInfo* info, const uint8_t* pixels, int32_t width, int32_t height,
                            int32_t x, int32_t y, int32_t subWidth, int32_t subHeight, int32_t subStride,
                            int32_t topDown) {
    // Only the part's pixels are passed. Width and height describe the whole picture, which the
    // first part creates and later parts must repeat.
    return SetSubImage<uint8_t>(info, {width, height}, x, y,
                                {pixels, {subWidth, subHeight}, subStride, topDown != 0});
}

// The unnamed argument plays no role. subStride counts bytes, as in the 8-bit call, though the
// pixels are words.
int32_t ispSetTiff48SubImage(RawImageInfo* info, const uint16_t* pixels, int32_t width, int32_t height,
                             int32_t, int32_t x, int32_t y, int32_t subWidth, int32_t subHeight,
                             int32_t subStride, int32_t topDown) {
    return SetSubImage<uint16_t>(info, {width, height}, x, y,
                                 {pixels, {subWidth, subHeight}, subStride, topDown != 0});
}
