/*
 * Reads and writes pictures embedded in a larger stream by handing the image interface a SubStream
 * that begins where the embedded file does. The constructors open or create the picture and also
 * start the transfer, so rows can be moved at once. Rows then go in sequence, and a refusal by the
 * interface becomes a CodedError.
 */
#include "codec/plugins/inner_pictures.h"

#include "codec/plugins/lmd_file.h"

namespace {

using MoveRows = int32_t(ZelIOImage*, int32_t, uint8_t* const*, int32_t);

// One call may move fewer rows than asked: if 4 of 10 go, rows advances by 4 steps and 6 remain. A
// result of 0 or less, or above count, raises the given error, so the loop cannot run forever.
void MoveAllRows(MoveRows* move, ZelIOImage* image, int count, uint8_t* rows, int32_t step, int32_t error) {
    while (count > 0) {
        const int32_t moved = move(image, count, &rows, step);
        if (moved <= 0 || moved > count)
            throw CodedError(error);
        count -= moved;
        rows += static_cast<intptr_t>(moved) * step;
    }
}

} // namespace

InnerReader::InnerReader(PlugTable* plugs, ZelIOStream* stream, uint32_t offset)
    : stream_(stream, int64_t{offset} + kLmdBlockHeadSize) {
    uint8_t head[kLmdBlockHeadSize];
    StreamReader(stream, offset, sizeof head).ReadAll(head, sizeof head);
    // Any block type other than kLmdJpegBlock is opened as BMP.
    const int format = ByteView(head).U32(4) == kLmdJpegBlock ? kFormatJpeg : kFormatBmp;
    info.size = sizeof info;
    rows.size = sizeof rows;
    int32_t error = 0;
    image_.reset(zelIOOpenImage(plugs, &stream_, &info, format, &error));
    if (!image_ || zelIOStartReadImage(image_.get(), &rows) != 0)
        throw CodedError(kErrorUnsupported);
}

void InnerReader::ReadRows(int count, uint8_t* to, int32_t step) {
    MoveAllRows(zelIOReadRows, image_.get(), count, to, step, kErrorUnsupported);
}

InnerWriter::InnerWriter(ZelIOStream* stream, int64_t position, int32_t width, int32_t height, int bits,
                         int quality)
    : stream_(stream, position) {
    const BmpSaveOptions bmp{0, bits, 1, 0, 0};
    const JpegSaveOptions jpeg{0, quality};
    ImageCreateInfo create{};
    create.size = sizeof create;
    create.format = quality == kLossless ? kFormatBmp : kFormatJpeg;
    create.colorModel = bits == 8 ? kColorGrey : kColorRgb;
    create.bits = bits;
    create.width = width;
    create.height = height;
    create.channelCount = 1;
    // The options must be of the kind that create.format names, so both depend on the same test.
    create.options = quality == kLossless ? static_cast<const void*>(&bmp) : &jpeg;
    WriteLayout layout{};
    layout.size = sizeof layout;
    int32_t error = 0;
    image_.reset(zelIOCreateImage(nullptr, &stream_, &create, &layout, &error));
    if (!image_ || zelIOStartWriteImage(image_.get()) != 0)
        throw CodedError(kErrorUnsupported);
}

void InnerWriter::WriteRows(int count, uint8_t* from, int32_t step) {
    MoveAllRows(zelIOWriteRows, image_.get(), count, from, step, kErrorWrite);
}
