// Reads layered files of the first version: bitmaps of 8 or 24 bits with run-length coded masks. They have no
// flattened picture.
#include "codec/bytes.h"
#include "codec/format_plug.h"
#include "codec/plugins/pack.h"
#include "outside/zelsys/zelsys.h"
#include "platform/numbers.h"

#include <optional>

namespace {

constexpr size_t kHeaderSize = 10008;
constexpr char kSignature[] = "Lumicrafter Layer Version 1.0";
// 32 table entries end at 8 + 32 * 16 = 520, where the width stands, and 32 records end at 536 +
// 32 * 296 = 10008, the size of the header. A layer number below this limit thus stays inside
// header_.
constexpr int kMostLayers = 32;
constexpr size_t kTableStart = 8, kTableEntrySize = 16;
constexpr size_t kRecordStart = 536, kRecordSize = 296;

// Runs and literal bytes go on in the next row.
class MaskReader {
public:
    MaskReader(StreamReader reader, int32_t width)
        : reader_(std::move(reader)), row_(RowStride<size_t>(width, 8)) {}

    // Codes are pairs: a count above zero repeats the value that often, and a count of zero
    // announces as many literal bytes as the value says. What is left over stays in left_ for the
    // next call, so rows must be read in order: the pair 6, 9 fills a stored row of four with 9
    // and puts two more into the next.
    void ReadRow(uint8_t* to, int32_t width) {
        for (size_t at = 0; at < row_.size();) {
            if (left_ == 0) {
                const int count = reader_.Next();
                value_ = reader_.Next();
                if (value_ < 0)
                    throw CodedError(kErrorUnsupported);
                repeats_ = count > 0;
                left_ = repeats_ ? count : value_;
                continue;
            }
            const size_t part = std::min<size_t>(left_, row_.size() - at);
            if (repeats_)
                std::memset(row_.data() + at, value_, part);
            else
                reader_.ReadAll(row_.data() + at, part);
            at += part;
            left_ -= static_cast<int>(part);
        }
        // Stored rows can be longer than the layer is wide; the caller gets width pixels without
        // the padding.
        std::copy_n(row_.begin(), width, to);
    }

private:
    StreamReader reader_;
    std::vector<uint8_t> row_;
    int left_ = 0, value_ = 0;
    bool repeats_ = false;
};

// Keeps the whole header, because table and records are needed again for each layer.
// StartReadLayer opens the bitmap and its mask with a reader each, and ReadRows moves both on row
// by row.
class Lmd1Format : public Format {
public:
    using Format::Format;

    void ReadInfo();
    void EnumImageInfo(InfoItemCallback, void*) {}
    void EnumLayerInfo(InfoItemCallback, void*) {}
    void StartReadImage(RowFormat&) { throw CodedError(kErrorUnsupported); }
    void StartReadLayer(RowFormat& rows);
    int ReadRows(int count, uint8_t* const* planes, int step);
    bool NextLayer();

private:
    void OpenMask(uint32_t offset);

    std::vector<uint8_t> header_;
    int depth_ = 0;
    int layer_ = 0;
    int32_t width_ = 0, height_ = 0; // of the layer
    int row_ = 0;
    std::optional<StreamReader> reader_;
    std::optional<MaskReader> mask_;
    std::vector<uint8_t> line_;
};

void Lmd1Format::ReadInfo() {
    header_.resize(kHeaderSize);
    StreamReader(stream).ReadAll(header_.data(), kHeaderSize);
    const ByteView view(header_);
    depth_ = view.U16(524);
    if (depth_ != 8 && depth_ != 24)
        throw CodedError(kErrorUnsupported);
    info.format = kFormatLmd;
    info.layerCount = std::clamp(view.I32(528), 0, kMostLayers);
    info.layerOrder = 1;
    info.colorModel = kColorPlanar;
    info.bits = 8;
    info.channelCount = depth_ / 8;
    info.width = view.U16(520);
    info.height = view.U16(522);
    info.request = 0;
    info.compression = 1;
}

// The old readers go first, so when a check on the bitmap or mask fails, ReadRows refuses and does
// not go on in the layer before.
void Lmd1Format::StartReadLayer(RowFormat& rows) {
    reader_.reset();
    mask_.reset();
    if (header_.empty() || layer_ >= info.layerCount)
        throw CodedError(kErrorUnsupported);
    const ByteView entry(ByteView(header_).Part(kTableStart + layer_ * kTableEntrySize, kTableEntrySize));
    const ByteView record(ByteView(header_).Part(kRecordStart + layer_ * kRecordSize, kRecordSize));

    StreamReader reader(stream, entry.U32(0));
    uint8_t bitmap[40];
    reader.ReadAll(bitmap, sizeof bitmap);
    const ByteView view(bitmap);
    width_ = view.I32(4);
    height_ = view.I32(8);
    constexpr int kLongestSide = 1 << 24;
    // The bitmap has the 40-byte info head without a file head. Bitmaps stored top row first have
    // a negative height and are refused here, which lets rowOrder be fixed below.
    if (view.U16(14) != depth_ || width_ <= 0 || height_ <= 0 || width_ > kLongestSide ||
        height_ > kLongestSide)
        throw CodedError(kErrorUnsupported);
    // A palette of 256 entries with four bytes each; the pixels are handed on as stored, without a
    // look at it.
    if (depth_ == 8)
        reader.Skip(1024);
    line_.resize(RowStride<size_t>(width_, depth_) + 32);
    const uint32_t maskOffset = entry.U32(8);
    if (maskOffset != 0)
        OpenMask(maskOffset);
    reader_ = std::move(reader);
    row_ = 0;

    const int32_t left = record.I32(8);
    // The record counts from the canvas's lower edge: canvas 10, distance 3 and height 2 give 10 -
    // 3 - 2 = 5. In 64 bits the subtraction cannot overflow, and the check below leaves room for
    // adding a side of up to 1 << 24.
    const int64_t top = int64_t{info.height} - record.I32(12) - height_;
    if (std::abs(int64_t{left}) > INT32_MAX / 2 || std::abs(top) > INT32_MAX / 2)
        throw CodedError(kErrorUnsupported);
    rows.planeCount = depth_ / 8 + (maskOffset != 0);
    rows.hasMask = maskOffset != 0;
    rows.rect = {left, static_cast<int32_t>(top), left + width_, static_cast<int32_t>(top) + height_};
    rows.rowStep = width_ + 32;
    rows.rowOrder = kBottomRowFirst;
    rows.visible = record.I32(276);
    rows.opacity = (std::clamp(record.I32(288), 0, 100) * 255 + 50) / 100;
    // The last byte stays zero even when the record's 255 bytes contain no end.
    char name[256] = {};
    std::memcpy(name, record.Part(16, 255).data(), 255);
    zelStrFromCStr(rows.name, name);
}

void Lmd1Format::OpenMask(uint32_t offset) {
    StreamReader reader(stream, offset);
    uint8_t head[24];
    reader.ReadAll(head, sizeof head);
    const ByteView view(head);
    // ReadRows takes one mask row for each bitmap row and copies width_ pixels, so the sizes must
    // agree.
    if (view.I32(10) != width_ || view.I32(14) != height_)
        throw CodedError(kErrorUnsupported);
    // Skips a count, then that many bytes and a few more: count 5 with more 2 skips 7. A negative
    // count is taken as 0.
    const auto skipCounted = [&](int more) { reader.Skip(std::max(reader.Next(), 0) + more); };
    skipCounted(0);
    skipCounted(2);
    for (int i = 0; i < 4; i++) {
        reader.Skip(1);
        skipCounted(0);
    }
    mask_.emplace(std::move(reader), width_);
}

int Lmd1Format::ReadRows(int count, uint8_t* const* planes, int step) {
    // Added in 64 bits, so that a huge count cannot overflow and slip past the check.
    if (!reader_ || row_ + int64_t{count} > height_)
        throw CodedError(kErrorUnsupported);
    const size_t rowBytes = RowStride<size_t>(width_, depth_);
    for (int i = 0; i < count; i++, row_++) {
        reader_->ReadAll(line_.data(), rowBytes);
        if (depth_ == 8) {
            std::copy_n(line_.begin(), width_, RowOf(planes, 0, i, step));
        } else {
            // Plane 0 is red and a stored triple starts with blue: for x = 1, red is byte 3 + 2 =
            // 5.
            for (int plane = 0; plane < 3; plane++) {
                uint8_t* to = RowOf(planes, plane, i, step);
                for (int32_t x = 0; x < width_; x++)
                    to[x] = line_[3 * x + 2 - plane];
            }
        }
        if (mask_)
            mask_->ReadRow(RowOf(planes, depth_ / 8, i, step), width_);
    }
    return count;
}

// The readers still point into the old layer; the next StartReadLayer replaces them.
bool Lmd1Format::NextLayer() {
    if (layer_ + 1 >= info.layerCount)
        throw CodedError(kErrorUnsupported);
    layer_++;
    return true;
}

// The signature stands behind the header, and its 29 characters are compared without the zero. A
// file shorter than 10008 + 30 bytes is not recognised.
bool IsLmd1(ZelIOStream* stream) {
    std::vector<uint8_t> head(kHeaderSize + sizeof kSignature);
    if (!stream || StreamReader(stream).Read(head.data(), head.size()) != head.size())
        return false;
    const ByteView view(head);
    const int depth = view.U16(524);
    const int32_t layers = view.I32(528);
    return (depth == 8 || depth == 24) && layers >= 0 && layers <= kMostLayers &&
           std::memcmp(view.Part(kHeaderSize, sizeof kSignature).data(), kSignature, sizeof kSignature - 1) ==
               0;
}

} // namespace

PlugInstance* GetLmd1Plug(ZelIOStream* stream, int32_t mode, int32_t format) {
    if ((format != kFormatAny && format != kFormatLmd) || mode == kPlugCreate || !IsLmd1(stream))
        return nullptr;
    return MakePlug<Lmd1Format>(stream, mode);
}
