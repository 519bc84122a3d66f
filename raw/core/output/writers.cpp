/*
 * Turns developed samples into output pixels and puts them into a record's result or the
 * thumbnail. WriteRecordOutput chooses between the 16-bit picture, a tile's place in an 8-bit
 * result and a whole 8-bit result that is reserved on the spot. On the host the 8-bit ways meet in
 * WriteRows, which places a row, converts it, marks its warnings and mirrors it, in this order.
 * ConvertRow8 decides how a row is converted: by a plain shift, the host's hook or the colour
 * tables.
 */
#include "raw/core/output/writers.h"

#include "platform/vector_code.h"
#include "raw/core/output/exposure_warning.h"
#include "raw/core/output/flip.h"
#include "raw/core/output/tiff_image.h"
#include "raw/gpu/modules/process.h"
#include "raw/gpu/planes.h"
#include "raw/gpu/tables.h"

#include <vector>

namespace raw {
namespace {

// From 14 bits to 8: 16383 becomes 255. The shift cuts off and does not round, so 63 still gives 0
// and 64 gives 1.
constexpr int32_t kLevelShift = 6;

VECTOR_CODE void ToLevels(const uint16_t* __restrict samples, size_t count, uint8_t* __restrict levels) {
    for (size_t i = 0; i < count; ++i)
        levels[i] = static_cast<uint8_t>(samples[i] >> kLevelShift);
}

bool UsesHook(const RecordValues& record) {
    return ConvertsTo8(record) && record.outputColorSpace == kIspHostColorSpace;
}

// The source's top left pixel goes to x, y of the picture; a flipped source fills all of it.
struct Placement {
    Picture8 picture;
    int32_t x = 0, y = 0;
    int32_t flip = kIspFlipNone;
};

void WriteRows(RawContext& context, const RecordValues& record, PixelBlock source, Placement place) {
    const int32_t width = source.size.width;
    const bool mirrored = place.flip == kIspFlipMirror;
    const auto writeRow = [&](int32_t y) {
        // Rows are stored bottom first: in a picture 100 high, source row 0 at place.y = 10 goes
        // to stored row 89. Upside down, source row y is simply stored row y, which leaves place.y
        // out and so needs a source that fills the picture.
        const int32_t stored =
            place.flip == kIspFlipUpsideDown ? y : place.picture.size.height - 1 - place.y - y;
        const uint16_t* samples = source.samples + size_t(y) * width * kSamplesPerPixel;
        uint8_t* levels = place.picture.StoredRow(stored) + size_t(place.x) * kSamplesPerPixel;
        ConvertRow8(record, samples, width, levels);
        if (WarningsAreOn(record)) {
            // The row is not mirrored yet at this point, so for a mirrored picture the marks run
            // backwards from column width - 1. That way they land where MirrorRow will put their
            // pixels.
            const WarningRow marks = {WarningBits(context, place.picture.size, stored),
                                      mirrored ? width - 1 : place.x, mirrored ? -1 : 1};
            ConvertsTo8(record) ? MarkWarnings(levels, width, marks) : MarkWarnings(samples, width, marks);
        }
        if (mirrored)
            MirrorRow(levels, width);
    };
    if (!UsesHook(record))
        return ForEachRow(source.size.height, writeRow);
    // The host's hook is called from this thread alone, in the order of the rows.
    for (int32_t y = 0; y < source.size.height; ++y)
        writeRow(y);
}

// The finished plane as the record's result, flipped as the context says.
void WriteOutput8(RawImageInfo& info, ParamRecord& record, PixelBlock finished) {
    RawContext& context = *info.context;
    const int32_t x = record.regionPartial ? record.region.left : context.canvasMarginX;
    const int32_t y = record.regionPartial ? record.region.top : context.canvasMarginY;
    ReserveResult(info, record, finished.size, x, y);
    if (!record.convertActive)
        ResetWarningMap(info, finished.size);
    WriteRows(context, record, finished, {ResultOf(info, record), 0, 0, context.flipMode});
}

void WriteTileOnDevice(ParamRecord& record, Pixels finished) {
    const Output24 output = {{record.deviceOutput.data(), record.output.width, record.output.height,
                              kSamplesPerPixel, PaddedRowBytes(record.output.width)},
                             record.region.left - record.outputX,
                             record.region.top - record.outputY};
    const ColorSpaceState& state = record.colorSpaceState;
    if (ConvertsTo8(record))
        LaunchOutput24Convert(finished, output, DeviceTable(state.decode), DeviceTable(state.encode),
                              state.matrix);
    else
        LaunchOutput24Copy(finished, output);
}

// The finished plane of one tile, unflipped, into its place in the result that the conversion has reserved.
void WriteTileOutput8(RawImageInfo& info, ParamRecord& record, PixelBlock finished) {
    if (record.deviceOutput && RunsOnDevice(*info.context, record))
        return WriteTileOnDevice(record, record.devicePlanes.finished);
    // This must come before the row writing: the tiles from the device are fetched first, and this
    // tile then goes into the same result on the host.
    GpuDownloadOutput(record); // what the device gathered before it was given up
    WriteRows(
        *info.context, record, finished,
        {ResultOf(info, record), record.region.left - record.outputX, record.region.top - record.outputY});
}

} // namespace

bool ConvertsTo8(const RecordValues& record) {
    // The host's own space without a hook counts as no conversion, and neither is there one while
    // kThumbDirty is set. Such samples are only shifted down to 8 bits.
    return record.workColorSpace != record.outputColorSpace && !record.IsDirty(kThumbDirty) &&
           (record.outputColorSpace != kIspHostColorSpace || record.colorHook8.function);
}

std::array<uint16_t, kSamplesPerPixel> InOutputSpace(const ColorSpaceState& state, const uint16_t* pixel) {
    // A sample is decoded, mixed by one matrix row for each channel and encoded again. The
    // weighted sum can leave the table's range, so it is clamped before it serves as an index, as
    // the samples are.
    const Table14 &decode = Sdk().*state.decode, &encode = Sdk().*state.encode;
    const int32_t blue = decode[ClampSample(pixel[0])], green = decode[ClampSample(pixel[1])],
                  red = decode[ClampSample(pixel[2])];
    const auto channel = [&](int c) {
        return encode[ClampSample(WeightedSum(&state.matrix[kSamplesPerPixel * c], blue, green, red))];
    };
    return {channel(0), channel(1), channel(2)};
}

void ConvertRow8(const RecordValues& record, const uint16_t* source, int32_t width, uint8_t* destination) {
    const size_t count = size_t(width) * kSamplesPerPixel;
    if (!ConvertsTo8(record)) {
        ToLevels(source, count, destination);
    } else if (UsesHook(record)) {
        std::vector<uint16_t> wide(count);
        // The hook takes 16-bit samples, so the row is widened first. Its source rows are
        // unpadded, while the destination stride is the padded one.
        ToSixteenBits(source, count, wide.data());
        record.colorHook8.function(wide.data(), width, 1, static_cast<int32_t>(count * sizeof wide[0]),
                                   destination, static_cast<int32_t>(PaddedRowBytes(width)),
                                   record.colorHook8.user);
    } else {
        for (size_t i = 0; i < count; i += kSamplesPerPixel) {
            const auto pixel = InOutputSpace(record.colorSpaceState, source + i);
            for (int c = 0; c < kSamplesPerPixel; ++c)
                destination[i + c] = static_cast<uint8_t>(pixel[c] >> kLevelShift);
        }
    }
}

void WriteThumbnail8(RawImageInfo& info, const RecordValues& record, PixelBlock image) {
    OwnedPicture8 picture;
    if (!picture.Allocate(image.size))
        throw std::bad_alloc();
    WriteRows(*info.context, record, image, {picture.View(), 0, 0, info.context->flipMode});
    // The thumbnail is replaced only when the new picture is complete, so an exception on the way
    // leaves the old one in place.
    KeepThumbnail(info, std::move(picture));
}

bool DeviceCanWrite8(const RecordValues& record) {
    return !UsesHook(record) && !WarningsAreOn(record);
}

void WriteRecordOutput(RawImageInfo& info, ParamRecord& record, PixelBlock finished) {
    // This is asked first, so a record with regionFromConvert set gets 16-bit rows even while
    // convertRunning. Only the last way reserves the result and applies the context's flip.
    if (record.regionFromConvert)
        WriteTiffRows(record, finished);
    else if (record.convertRunning)
        WriteTileOutput8(info, record, finished);
    else
        return WriteOutput8(info, record, finished);
}

} // namespace raw
