// Writes layered files in one pass: the head and the table of layers come first as placeholders and are
// written again when the last row is there.
#include "codec/format_plug.h"
#include "codec/plugins/inner_pictures.h"
#include "codec/plugins/lmd_file.h"
#include "codec/plugins/pack.h"

namespace {

// Handed to OptionWord together with the picture's options, then used for each inner picture
// except the masks.
constexpr int kUsualQuality = 90;
// Bounds the buffer in which WriteRows interleaves, however many rows a caller hands over.
constexpr int kRowsAtOnce = 32;

// CreateImage settles the number of layers. Each layer then goes through CreateLayer,
// StartWriteLayer, WriteRows and NextLayer, and the whole picture follows with StartWriteImage,
// WriteRows and Finish. Each block goes to the end of the stream and its offset is kept in header_
// or layers_ until WriteHead runs again.
class LmdWriter : public Format {
public:
    static constexpr SaveListEntry kSaveList[] = {
        {kColorPlanar, 16}, {kColorPlanar, 8}, {kColorGrey, 16}, {kColorGrey, 8}};

    using Format::Format;

    void CreateImage(const ImageCreateInfo& picture, WriteLayout& layout);
    bool AddImageInfo(int32_t id, const void* data, int32_t size) { return resolution_.Take(id, data, size); }
    void CreateLayer(const RowFormat& rows, WriteLayout& layout);
    bool AddLayerInfo(int32_t id, const void* data, int32_t size);
    void StartWriteLayer();
    bool NextLayer();
    void StartWriteImage();
    int WriteRows(int count, uint8_t* const* planes, int step);
    void Finish();

private:
    // The depth counts all channels together: 16 is grey and 48 is three colours of 16 bits.
    bool Has16Bits() const { return header_.depth == 16 || header_.depth == 48; }
    int Channels() const { return header_.depth < 24 ? 1 : 3; }
    // A lossless picture is a BMP block and takes its bottom row first; a JPEG block starts at the
    // top.
    int32_t Order() const { return quality_ == kLossless ? kBottomRowFirst : kTopRowFirst; }
    LmdLayer& CurrentLayer();
    // Also leaves the stream at its end, so whatever is written next is appended.
    uint32_t End() const;
    uint32_t StartBlock(int quality);
    void StartPicture(int32_t width, int32_t height);
    void Interleave(uint8_t* const* planes, int row, int step, int sampleByte, uint8_t* to) const;
    void FinishPicture();
    void WriteMask();
    void WriteHead();

    LmdHeader header_;
    Resolution resolution_{200, 200};
    int quality_ = kUsualQuality;
    std::vector<LmdLayer> layers_;
    size_t current_ = 0;
    RowFormat layer_{};

    // Set only while rows are expected; FinishPicture relies on this to do its work once.
    std::unique_ptr<InnerWriter> picture_;
    // Tells FinishPicture whether a mask follows or the whole picture is done.
    bool writesLayer_ = false;
    bool compositeStarted_ = false;
    int32_t width_ = 0, height_ = 0; // of the picture at work
    int row_ = 0;
    // One byte a pixel, with the rows in the order in which they arrived.
    std::vector<uint8_t> mask_;
    std::vector<uint8_t> lowBytes_; // of the whole picture
};

void LmdWriter::CreateImage(const ImageCreateInfo& picture, WriteLayout& layout) {
    if ((picture.bits != 8 && picture.bits != 16) || !layers_.empty())
        throw CodedError(kErrorUnsupported);
    quality_ = OptionWord(picture.options, 1, kUsualQuality);
    header_.width = picture.width;
    header_.height = picture.height;
    header_.depth = picture.bits * (picture.colorModel == kColorGrey ? 1 : 3);
    header_.perMetreX = resolution_.x;
    header_.perMetreY = resolution_.y;
    // A 16-bit picture takes two layers for itself, one for the high bytes and one for the low
    // bytes.
    header_.layerCount = Has16Bits() ? 2 : std::max(picture.layerCount, 0);
    layers_.resize(header_.layerCount);
    // Reserves the room at the start. Blocks are appended right behind the table, so the number of
    // layers must not change from here on.
    WriteHead();

    layout.wantsLayers = !Has16Bits();
    layout.rowOrder = Order();
    // One plane's row and 32 spare bytes: 100 pixels of 16 bits give 232.
    layout.rowStep = picture.bits / 8 * picture.width + 32;
}

LmdLayer& LmdWriter::CurrentLayer() {
    if (current_ >= layers_.size())
        throw CodedError(kErrorUnsupported);
    return layers_[current_];
}

// Offsets have 32 bits.
uint32_t LmdWriter::End() const {
    // Larger offsets raise an error here, since the cast below would silently cut them.
    const int64_t end = stream->seek(stream, 0, 2);
    if (end < 0 || end > UINT32_MAX)
        throw CodedError(kErrorWrite);
    return static_cast<uint32_t>(end);
}

void LmdWriter::WriteHead() {
    ByteRecord head;
    header_.Append(head);
    for (const LmdLayer& layer : layers_)
        layer.Append(head);
    // This leaves the stream behind the table, so later blocks must ask End for their place first.
    stream->seek(stream, 0, 0);
    WriteToStream(stream, head.Get());
}

// ---- Layers

void LmdWriter::CreateLayer(const RowFormat& rows, WriteLayout& layout) {
    if (Has16Bits())
        throw CodedError(kErrorUnsupported);
    // Called only for its check: it raises when there are more layers than CreateImage was told.
    CurrentLayer();
    layer_ = rows;
    layout.rowStep = rows.rect.right - rows.rect.left + 32;
    layout.rowOrder = Order();
}

// Items that are unknown, empty or too short are passed over and still answered with true.
bool LmdWriter::AddLayerInfo(int32_t id, const void* data, int32_t size) {
    LmdLayer& layer = CurrentLayer();
    if (id == kItemLayerText && data && size >= static_cast<int32_t>(sizeof(TextLayerRecord))) {
        const uint32_t offset = End();
        ByteRecord block;
        AppendLmdText(block, LoadAs<TextLayerRecord>(data), offset);
        WriteToStream(stream, block.Get());
        layer.textOffset = offset;
    } else if (id == kItemLayerFlag2 && data && size >= 1) {
        // Cleared first, so that a later item can take the flag back.
        layer.flags &= ~LmdLayer::kFlag2;
        if (*static_cast<const uint8_t*>(data) & 1)
            layer.flags |= LmdLayer::kFlag2;
    }
    return true;
}

void LmdWriter::StartWriteLayer() {
    LmdLayer& layer = CurrentLayer();
    const RECT& rect = layer_.rect;
    if (Has16Bits() || rect.right <= rect.left || rect.bottom <= rect.top)
        throw CodedError(kErrorUnsupported);
    if (layer_.visible)
        layer.flags |= LmdLayer::kVisible;
    layer.left = rect.left;
    // The file counts from the bottom of the picture: with a height of 100, a rect.bottom of 30
    // gives 70.
    layer.bottom = header_.height - rect.bottom;
    // From 0..255 to rounded percent: 128 gives 12927 / 255 = 50, and 255 gives 100.
    layer.opacity = (std::clamp(layer_.opacity, 0, 255) * 100 + 127) / 255;

    layer.nameOffset = End();
    ByteRecord name;
    // The name ends at its first zero, or after 259 characters if there is none.
    AppendLmdName(name, {layer_.name, std::find(layer_.name, layer_.name + 259, u'\0')});
    WriteToStream(stream, name.Get());

    writesLayer_ = true;
    layer.imageOffset = StartBlock(quality_);
    StartPicture(rect.right - rect.left, rect.bottom - rect.top);
    // Needs the width_ and height_ that StartPicture has just set. A layer without a mask keeps
    // 255 everywhere.
    mask_.assign(static_cast<size_t>(width_) * height_, 255);
}

bool LmdWriter::NextLayer() {
    // Must come before the index moves on, because WriteMask stores its offset in the current
    // layer.
    FinishPicture();
    current_++;
    return true;
}

// ---- Pictures

// Writes the head of a picture block where blocks may start, and answers its offset.
uint32_t LmdWriter::StartBlock(int quality) {
    const uint32_t end = End();
    // Fills up to a multiple of four: an end of 5 needs 3 bytes and gives offset 8, an end of 8
    // needs none.
    const uint32_t filler = -end & 3;
    ByteRecord head;
    head.Zeros(filler);
    AppendLmdBlockHead(head, quality == kLossless ? kLmdBmpBlock : kLmdJpegBlock);
    WriteToStream(stream, head.Get());
    return end + filler;
}

void LmdWriter::StartPicture(int32_t width, int32_t height) {
    width_ = width;
    height_ = height;
    row_ = 0;
    // The inner picture starts right behind the block's head and has 8 bits a channel, even when
    // the source has 16.
    picture_ = std::make_unique<InnerWriter>(stream, End(), width, height, 8 * Channels(), quality_);
}

void LmdWriter::StartWriteImage() {
    if (header_.width == 0 || compositeStarted_)
        throw CodedError(kErrorUnsupported);
    // Closes a last layer for which NextLayer was not called, before the new block is placed.
    FinishPicture();
    // Converted only now, so a resolution that arrives after CreateImage still counts.
    header_.perMetreX = Resolution::ToMetre(resolution_.x);
    header_.perMetreY = Resolution::ToMetre(resolution_.y);
    const uint32_t offset = StartBlock(quality_);
    if (Has16Bits()) {
        layers_[0].imageOffset = offset;
        lowBytes_.resize(static_cast<size_t>(header_.width) * header_.height * Channels());
    } else {
        header_.compositeOffset = offset;
    }
    compositeStarted_ = true;
    StartPicture(header_.width, header_.height);
}

// From planes (red, green, blue) to one row of blue, green, red bytes.
void LmdWriter::Interleave(uint8_t* const* planes, int row, int step, int sampleByte, uint8_t* to) const {
    const int channels = Channels();
    const int sampleBytes = Has16Bits() ? 2 : 1;
    for (int plane = 0; plane < channels; plane++) {
        const uint8_t* in = RowOf(planes, plane, row, step) + sampleByte;
        // Turns the order of the planes round: of three, plane 0 goes to byte 2 and plane 2 to
        // byte 0.
        uint8_t* out = to + channels - 1 - plane;
        for (int x = 0; x < width_; x++)
            out[x * channels] = in[x * sampleBytes];
    }
}

int LmdWriter::WriteRows(int count, uint8_t* const* planes, int step) {
    // Added in 64 bits, so that a huge count cannot overflow and slip past the check.
    if (!picture_ || row_ + int64_t{count} > height_)
        throw CodedError(kErrorWrite);
    if (header_.depth == 8) {
        picture_->WriteRows(count, planes[0], step);
    } else {
        const int32_t rowBytes = width_ * Channels();
        std::vector<uint8_t> buffer(static_cast<size_t>(rowBytes) * std::min(count, kRowsAtOnce));
        for (int done = 0; done < count; done += kRowsAtOnce) {
            const int part = std::min(count - done, kRowsAtOnce);
            for (int i = 0; i < part; i++) {
                uint8_t* row = buffer.data() + static_cast<size_t>(i) * rowBytes;
                // The high bytes go out at once. The low bytes wait in lowBytes_, because their
                // block can only start when this one is complete.
                Interleave(planes, done + i, step, Has16Bits() ? 1 : 0, row);
                if (Has16Bits())
                    Interleave(planes, done + i, step, 0,
                               lowBytes_.data() + static_cast<size_t>(row_ + done + i) * rowBytes);
            }
            picture_->WriteRows(part, buffer.data(), rowBytes);
        }
    }
    // The mask is the plane behind the colours: index 3 for three channels, 1 for grey.
    for (int i = 0; i < count && writesLayer_ && layer_.hasMask; i++)
        std::copy_n(RowOf(planes, Channels(), i, step), width_,
                    mask_.begin() + static_cast<ptrdiff_t>(row_ + i) * width_);
    row_ += count;
    if (row_ == height_)
        FinishPicture();
    return count;
}

// The layer's mask, or the second half of a 16-bit picture, follows the picture itself.
void LmdWriter::FinishPicture() {
    // WriteRows gets here with the last row, and NextLayer, StartWriteImage and Finish call again;
    // the later calls find nothing to do.
    if (!picture_)
        return;
    picture_.reset();
    if (writesLayer_) {
        writesLayer_ = false;
        WriteMask();
        return;
    }
    if (Has16Bits()) {
        // The same size and quality as the first half, written in one go from the rows WriteRows
        // kept.
        layers_[1].imageOffset = StartBlock(quality_);
        const int32_t rowBytes = width_ * Channels();
        InnerWriter low(stream, End(), width_, height_, 8 * Channels(), quality_);
        low.WriteRows(height_, lowBytes_.data(), rowBytes);
        for (LmdLayer& layer : layers_) {
            layer.flags = LmdLayer::kVisible;
            layer.opacity = 100;
        }
    }
    // Reached only when the whole picture ends, by which time the offsets are known.
    WriteHead();
}

// Masks are BMP files, which begin with the bottom row.
void LmdWriter::WriteMask() {
    CurrentLayer().maskOffset = StartBlock(kLossless);
    InnerWriter mask(stream, End(), width_, height_, 8, kLossless);
    // If the rows came from the top, they are handed over from the last one with a negative step:
    // 3 rows of 4 pixels start at byte 8 and go back by 4.
    if (Order() == kBottomRowFirst)
        mask.WriteRows(height_, mask_.data(), width_);
    else
        mask.WriteRows(height_, mask_.data() + static_cast<size_t>(height_ - 1) * width_, -width_);
    mask_ = {};
}

void LmdWriter::Finish() {
    FinishPicture();
}

} // namespace

PlugInstance* OpenLmdFile(ZelIOStream* stream);

PlugInstance* GetLmdPlug(ZelIOStream* stream, int32_t mode, int32_t format) {
    if (format != kFormatAny && format != kFormatLmd)
        return nullptr;
    return mode == kPlugRead ? OpenLmdFile(stream) : MakePlug<LmdWriter>(stream, mode);
}
