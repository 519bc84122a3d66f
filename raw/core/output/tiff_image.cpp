/*
 * Keeps a record's 16-bit picture from its allocation to its release, and fills, repairs, scales
 * and flips it in between. The record holds it as a bare pointer, so a new picture stays in a
 * TiffMemory until Install hands it over and frees the one before. Size and stride change together
 * with the pointer, and TiffRow finds rows by that stride. WriteTiffRows allocates nothing, so the
 * picture must exist before the first tile arrives.
 */
#include "raw/core/output/tiff_image.h"

#include "platform/system/memory.h"
#include "platform/vector_code.h"
#include "raw/core/context/restoring.h"
#include "raw/core/output/flip.h"
#include "raw/core/output/writers.h"
#include "raw/core/retouch/red_eyes.h"
#include "raw/raw.h"
#include "raw/stages/remap.h"

#include <numbers>
#include <vector>

namespace raw {
namespace {

constexpr int32_t kSpareBits = 2; // that 16 bits have over a sample
constexpr int32_t kByteBits = 8;

using TiffMemory = std::unique_ptr<uint16_t, decltype(&std::free)>;

TiffMemory AllocateTiff(Size size) {
    TiffMemory memory(static_cast<uint16_t*>(std::calloc(size.height, TiffRowBytes(size.width))), std::free);
    if (memory)
        PreferLargePages(memory.get(), size.height * TiffRowBytes(size.width));
    return memory;
}

void Install(RawImageInfo& info, ParamRecord& record, TiffMemory memory, Size size) {
    // The old picture goes before its pointer is overwritten, or it would leak. If the info
    // pointed to it, that pointer is now null and is not set to the new picture here.
    FreeTiffImage(info, record);
    record.tiffImage = memory.release();
    record.tiffSize = size;
    record.tiffRowStride = TiffRowBytes(size.width);
}

uint16_t* TiffRow(const ParamRecord& record, int32_t y) {
    // The stride counts bytes but the pointer counts samples. A row of 5 pixels takes 30 bytes,
    // padded to 32, so rows lie 16 samples apart.
    return record.tiffImage + y * (record.tiffRowStride / sizeof(uint16_t));
}

void ConvertRow16(const RecordValues& record, const uint16_t* source, size_t count, uint16_t* destination) {
    // A temporary record keeps its samples unshifted. Equal spaces, or an output space without
    // built-in tables, only widen them; the tables are used for what remains.
    if (record.isTemporary) {
        std::copy_n(source, count, destination);
    } else if (record.workColorSpace == record.outputColorSpace || !IsBuiltInSpace(record.outputColorSpace)) {
        ToSixteenBits(source, count, destination);
    } else {
        for (size_t i = 0; i < count; i += kSamplesPerPixel)
            ToSixteenBits(InOutputSpace(record.colorSpaceState, source + i).data(), kSamplesPerPixel,
                          destination + i);
    }
}

} // namespace

// The largest 14-bit sample, 16383, becomes 65532, so white ends just short of 65535.
VECTOR_CODE void ToSixteenBits(const uint16_t* samples, size_t count, uint16_t* wide) {
    for (size_t i = 0; i < count; ++i)
        wide[i] = static_cast<uint16_t>(samples[i] << kSpareBits);
}

void NewTiffImage(RawImageInfo& info, ParamRecord& record, Size size) {
    TiffMemory memory = AllocateTiff(size);
    if (!memory)
        throw std::bad_alloc();
    Install(info, record, std::move(memory), size);
}

void FreeTiffImage(RawImageInfo& info, ParamRecord& record) {
    if (info.tiffImage == record.tiffImage)
        info.tiffImage = nullptr;
    // The pointer is left null, so a second call does no harm: free accepts null.
    std::free(std::exchange(record.tiffImage, nullptr));
}

void WriteTiffRows(const ParamRecord& record, PixelBlock finished) {
    const Size size = finished.size;
    const size_t count = size_t(size.width) * kSamplesPerPixel;
    const auto source = [&](int32_t y) { return finished.samples + y * count; };
    // Frame positions become picture positions by taking off the crop's corner: a region at left
    // 600 under a crop at left 100 starts at pixel 500, sample 1500.
    const auto destination = [&](int32_t y) {
        return TiffRow(record, record.region.top - record.crop.top + y) +
               size_t(record.region.left - record.crop.left) * kSamplesPerPixel;
    };
    const ConvertHook hook = record.colorHook16;
    if (record.isTemporary || record.workColorSpace == record.outputColorSpace || !hook.function)
        return ForEachRow(size.height,
                          [&](int32_t y) { ConvertRow16(record, source(y), count, destination(y)); });

    // One buffer serves all rows, so the hook's rows are converted one after another and must not
    // be spread over threads.
    std::vector<uint16_t> wide(count);
    const auto rowBytes = static_cast<int32_t>(count * sizeof wide[0]);
    for (int32_t y = 0; y < size.height; ++y) {
        ToSixteenBits(source(y), count, wide.data());
        hook.function(wide.data(), size.width, 1, rowBytes, destination(y), rowBytes, hook.user);
    }
}

// The repair works on the high bytes.
void ApplyRedEyeToTiff(RawImageInfo& info, ParamRecord& record) {
    if (record.edits->redEyePoints.empty())
        return;
    OwnedPicture8 owner;
    if (!owner.Allocate(record.tiffSize))
        throw std::bad_alloc();
    const Picture8 high = owner.View();
    const size_t count = size_t(high.size.width) * kSamplesPerPixel;
    ForEachRow(high.size.height, [&](int32_t y) {
        std::transform(TiffRow(record, y), TiffRow(record, y) + count, high.Row(y),
                       [](uint16_t sample) { return sample >> kByteBits; });
    });
    // Declared after the 8-bit picture and so destroyed before it, while its pixels can still be
    // read. Low bytes survive: 0x1234 whose high byte is repaired to 0x20 becomes 0x2034, and an
    // unrepaired sample comes back unchanged.
    const OnLeaving bringBack([&] {
        ForEachRow(high.size.height, [&](int32_t y) {
            std::transform(
                TiffRow(record, y), TiffRow(record, y) + count, high.Row(y), TiffRow(record, y),
                [](uint16_t sample, uint8_t level) { return level << kByteBits | (sample & UINT8_MAX); });
        });
    });
    RedEyeRepairPass(*info.context, record, *record.edits,
                     {high.bytes, high.size, record.crop.left, record.crop.top, 0, true});
}

void PaintTiffBackground(const RawContext& context, const ParamRecord& record) {
    const Size picture = {context.orientedWidth, context.orientedHeight};
    const RotationMap map(picture, context.canvasMarginX, context.canvasMarginY,
                          record.rotation * std::numbers::pi / 180);
    // Each pixel is traced back through the rotation, and only those that land outside the
    // oriented picture are painted. A background level of 128 is stored as 128 * 256 = 32768.
    ForEachRow(record.tiffSize.height, [&](int32_t y) {
        uint16_t* pixel = TiffRow(record, y);
        for (int32_t x = 0; x < record.tiffSize.width; ++x, pixel += kSamplesPerPixel)
            if (!Tap(map(record.crop.left + x, record.crop.top + y), 0, 0).LiesIn(picture))
                std::ranges::transform(switches.background, pixel,
                                       [](uint8_t level) { return level << kByteBits; });
    });
}

void ResizeTiffImage(RawImageInfo& info, ParamRecord& record, Size size) {
    if (size == record.tiffSize)
        return;
    TiffMemory scaled = AllocateTiff(size);
    if (!scaled)
        throw std::bad_alloc();
    ScaleRgb48Mitchell(record.tiffImage, scaled.get(), record.tiffSize, record.tiffRowStride, size,
                       TiffRowBytes(size.width));
    // Only after the scaling, because this frees the picture that was its source.
    Install(info, record, std::move(scaled), size);
}

void FlipImage16(ParamRecord& record, int32_t mode) {
    FlipRows(record.tiffImage, record.tiffSize, record.tiffRowStride / sizeof(uint16_t), mode);
}

} // namespace raw

using namespace raw;

int32_t ispFreeTiffImage(RawImageInfo* info) {
    if (!ContextOf(info))
        return kIspBadArgument;
    for (ParamRecord& record : info->context->records)
        FreeTiffImage(*info, record);
    return kIspOk;
}
