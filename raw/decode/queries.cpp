// The exports that open a file and decode its samples. A context keeps only the address of the host's bytes:
// the directories are read again when the samples are wanted.
#include "platform/parallel.h"
#include "raw/decode/description.h"
#include "raw/decode/segments.h"
#include "raw/raw.h"

using namespace raw;
using namespace raw::dng;

namespace {

// All that is read from a DNG before its samples. The order of the members matters: the layout is
// built from the directories, and the levels from both.
struct DngFile {
    explicit DngFile(const RawDecoderState& decoder)
        : directories(ReadDirectories({decoder.fileData, decoder.fileSize})),
          layout(RawDirectory(directories)), levels(RawDirectory(directories), layout) {}

    std::vector<Directory> directories;
    Layout layout;
    Levels levels;
};

void DescribeSamples(const DngFile& file, ContextValues& context) {
    const Layout& layout = file.layout;
    context.sampleLayout = layout.planes == 1 ? kBayerMosaic : kThreeSamples;
    context.filterPattern = layout.filterPattern;
    // The raw picture is the active area, not the stored one, and the margins are counted from its
    // corner.
    context.rawWidth = layout.active.Width();
    context.rawHeight = layout.active.Height();
    context.leftMargin = layout.visible.left;
    context.topMargin = layout.visible.top;
    context.visibleWidth = layout.visible.Width();
    context.visibleHeight = layout.visible.Height();
    context.pixelAspectX = context.pixelAspectY = 1;
    context.whiteLevel = file.levels.White();
    // The bits that white needs, not the file's depth: 3839 gives 12.
    context.sampleBits = std::bit_width(static_cast<uint32_t>(context.whiteLevel));
    context.fujiPrepared = true; // a DNG's mosaic is never turned by 45 degrees
}

void Describe(RawImageInfo& info) {
    RawContext& context = *info.context;
    const DngFile file(context.decoder);
    DescribeSamples(file, context);
    ReadColor(file.directories.front(), context);
    ReadShot(file.directories.front(), info);
    ReadRgbPreview(file.directories, context);
    // The sides fit in 16 bits because Layout allows an active area of at most 65535.
    info.width = static_cast<uint16_t>(context.visibleWidth);
    info.height = static_cast<uint16_t>(context.visibleHeight);
    // A quarter turn swaps only the size told to the host. The context keeps the picture as it is
    // stored.
    if (info.rotation % 180 != 0)
        std::swap(info.width, info.height);
}

// Reads the file anew and decodes its segments in parallel. The samples go to the context only
// when all are done, so a failure or an abort leaves it without half a picture.
void DecodeSamples(RawContext& context) {
    const DngFile file(context.decoder);
    const Layout& layout = file.layout;
    // The bytes may be a mapped file that has changed since.
    RequireSound(layout.active.Width() == context.rawWidth && layout.active.Height() == context.rawHeight &&
                 layout.filterPattern == context.filterPattern && file.levels.White() == context.whiteLevel);
    Buffer<uint16_t> samples;
    if (!samples.Allocate(static_cast<size_t>(context.rawWidth) * context.rawHeight * layout.planes))
        throw std::bad_alloc();
    const int32_t count = layout.SegmentCount();
    // Segments cover separate parts of the picture, so the calls share the buffer without a lock.
    const auto decode = [&](int index) { DecodeSegment(layout, file.levels, index, samples.data()); };
    const auto goOn = [&](int done) {
        context.progress.Report(std::min(done, count), count);
        return !context.abort.WantsStop();
    };
    // The last call reports the full count and still heeds an abort that came during the final
    // segments.
    if (!ParallelFor(count, decode, goOn) || !goOn(count))
        throw CodedError(kIspAborted);
    context.rawSamples = std::move(samples);
}

} // namespace

// The host's bytes must stay in place after this call, since IspQueryImageData reads them again.
// The info is cleared before the data is checked, so that it can be disposed of after any failure
// but a null info.
int32_t IspQueryImageInfo(const void* data, size_t size, RawImageInfo* info) {
    if (!info)
        return kIspBadArgument;
    std::memset(info, 0, sizeof *info);
    if (!data)
        return kIspBadArgument;
    const int32_t status = Guarded([&] {
        CreateContext(*info);
        info->context->decoder.fileData = static_cast<const uint8_t*>(data);
        info->context->decoder.fileSize = size;
        Describe(*info);
    });
    // Reading may fail when the context has already been made, so it is released here.
    if (status != kIspOk)
        ispDisposeRawImage(info);
    return status;
}

// This is a full query, with colours and preview, not a glance at the first bytes. After a failed
// reading the info is disposed of twice, which ispDisposeRawImage must bear.
int32_t IspQueryIsRaw(const void* data, size_t size) {
    RawImageInfo info;
    const int32_t status = IspQueryImageInfo(data, size, &info);
    ispDisposeRawImage(&info);
    return status;
}

// Can be called again: samples or a full image already there count as success, and nothing is
// decoded.
int32_t IspQueryImageData(RawImageInfo* info) {
    RawContext* context = ContextOf(info);
    if (!context)
        return kIspBadArgument;
    if (context->rawSamples || context->fullImage)
        return kIspOk;
    if (!context->decoder.fileData)
        return kIspBadArgument;
    return Guarded([&] { DecodeSamples(*context); });
}
