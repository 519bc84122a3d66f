// Reads layered files. Every picture in them is a whole JPEG or BMP file, opened through the image interface.
#include "codec/format_plug.h"
#include "codec/plugins/inner_pictures.h"
#include "codec/plugins/lmd_file.h"
#include "codec/plugins/pack.h"

namespace {

// A run-length coded mask cannot hold more pixels than this for each byte.
constexpr int64_t kMostMaskPixelsPerByte = 128;
constexpr int kRowsAtOnce = 32;

// Serves both ways of reading: StartReadImage for the composite, or StartReadLayer and NextLayer
// for the layers. Either start leaves an open picture_ with row_ at 0, and ReadRows goes on from
// there. 16-bit files keep their low bytes in the second table entry, so they report no layers.
class LmdReader : public Format {
public:
    static constexpr SaveListEntry kSaveList[] = {
        {kColorPlanar, 16}, {kColorPlanar, 8}, {kColorGrey, 16}, {kColorGrey, 8}};

    using Format::Format;

    void ReadInfo();
    void EnumImageInfo(InfoItemCallback callback, void* user) { resolution_.Report(callback, user); }
    void EnumLayerInfo(InfoItemCallback callback, void* user);
    void StartReadImage(RowFormat& rows);
    void StartReadLayer(RowFormat& rows);
    int ReadRows(int count, uint8_t* const* planes, int step);
    bool NextLayer();

private:
    bool Has16Bits() const { return header_.depth == 16 || header_.depth == 48; }
    int Channels() const { return header_.depth < 24 ? 1 : 3; }
    const LmdLayer& CurrentLayer() const;
    void Open(uint32_t offset);
    // The inner pictures have 8 bits for each channel even in 16-bit files, so depth 48 needs
    // 24-bit pictures.
    bool FitsDepth(const InnerReader& picture) const { return picture.info.bits == 8 * Channels(); }
    void ReadMask(uint32_t offset);
    void Split(const uint8_t* from, int row, int sampleByte, uint8_t* const* planes, int step) const;

    LmdHeader header_;
    Resolution resolution_;
    std::vector<LmdLayer> layers_;
    size_t current_ = 0;

    std::unique_ptr<PlugTable, UnloadPlugs> plugs_; // loaded once for all layers
    // The open layer or composite. 16-bit pictures have their low bytes in the second picture.
    std::unique_ptr<InnerReader> picture_, lowBytes_;
    int64_t pixelBytes_ = 0; // of all that were opened
    int row_ = 0;
    bool hasMask_ = false;
    int maskWidth_ = 0, maskHeight_ = 0;
    std::vector<uint8_t> mask_; // top row first
};

void LmdReader::ReadInfo() {
    // The seek to the end gives the file's size, which bounds the layer count before the table is
    // read: 4800 bytes can hold 100 entries at most.
    const int64_t fileSize = stream->seek(stream, 0, 2);
    StreamReader reader(stream);
    uint8_t head[kLmdHeaderSize];
    reader.ReadAll(head, sizeof head);
    header_ = LmdHeader::Read({head});
    const bool isKnownDepth =
        header_.depth == 8 || header_.depth == 16 || header_.depth == 24 || header_.depth == 48;
    if (!isKnownDepth || header_.width <= 0 || header_.height <= 0 ||
        header_.layerCount > static_cast<uint64_t>(fileSize) / kLmdLayerSize)
        throw CodedError(kErrorUnsupported);
    const std::vector<uint8_t> table = reader.ReadBytes(header_.layerCount * kLmdLayerSize);
    for (size_t i = 0; i < header_.layerCount; i++)
        layers_.push_back(LmdLayer::Read(ByteView(table).Part(i * kLmdLayerSize, kLmdLayerSize)));
    resolution_ = {Resolution::FromMetre(header_.perMetreX), Resolution::FromMetre(header_.perMetreY)};

    info.format = kFormatLmd;
    info.layerCount = Has16Bits() ? 0 : static_cast<int32_t>(header_.layerCount);
    info.layerOrder = 1;
    info.colorModel = Channels() == 1 ? kColorGrey : kColorPlanar;
    info.bits = Has16Bits() ? 16 : 8;
    info.channelCount = Channels();
    info.width = header_.width;
    info.height = header_.height;
    info.request = 0;
}

const LmdLayer& LmdReader::CurrentLayer() const {
    if (current_ >= layers_.size())
        throw CodedError(kErrorUnsupported);
    return layers_[current_];
}

void LmdReader::EnumLayerInfo(InfoItemCallback callback, void* user) {
    const LmdLayer& layer = CurrentLayer();
    const int32_t flag0 = (layer.flags & LmdLayer::kFlag0) != 0;
    const int32_t flag2 = (layer.flags & LmdLayer::kFlag2) != 0;
    callback(kItemLayerFlag0, sizeof flag0, &flag0, user);
    callback(kItemLayerFlag2, sizeof flag2, &flag2, user);
    TextLayerRecord text;
    if (layer.textOffset != 0 && ReadLmdText(stream, layer.textOffset, text)) {
        callback(kItemLayerText, sizeof text, &text, user); // who keeps the text takes a copy
        zelHeapFree(nullptr, text.text);
    }
}

// ---- Opening the composite or a layer

void LmdReader::Open(uint32_t offset) {
    if (!plugs_)
        plugs_.reset(zelIOLoadPlugs());
    // Low bytes of an earlier picture would otherwise be mixed into this one by ReadRows.
    lowBytes_.reset();
    picture_ = std::make_unique<InnerReader>(plugs_.get(), stream, offset);
    // Each fits into the file, but many layers of a damaged one may stand at the same place.
    pixelBytes_ += int64_t{picture_->info.width} * picture_->info.height * Channels();
    CheckSize(pixelBytes_, kMostOfRunLengths);
    // A new picture starts at its first row and without a mask; that is why StartReadLayer calls
    // ReadMask after this method.
    row_ = 0;
    hasMask_ = false;
}

void LmdReader::StartReadImage(RowFormat& rows) {
    if (layers_.empty() && header_.compositeOffset == 0)
        throw CodedError(kErrorUnsupported);
    if (header_.compositeOffset != 0) {
        Open(header_.compositeOffset);
        if (!FitsDepth(*picture_))
            picture_.reset();
    }
    // Without a fitting composite a table entry stands in: the first of a 16-bit file, which holds
    // the high bytes, or else the last. The offset is tested as well, because picture_ may still
    // be open from an earlier call.
    if (!picture_ || header_.compositeOffset == 0) {
        if (layers_.empty())
            throw CodedError(kErrorUnsupported);
        Open(Has16Bits() ? layers_.front().imageOffset : layers_.back().imageOffset);
        if (!FitsDepth(*picture_))
            throw CodedError(kErrorUnsupported);
    }
    if (Has16Bits()) {
        if (layers_.size() < 2)
            throw CodedError(kErrorUnsupported);
        // ReadRows takes the same rows from both halves and joins them, so size and row order must
        // agree.
        lowBytes_ = std::make_unique<InnerReader>(plugs_.get(), stream, layers_[1].imageOffset);
        if (!FitsDepth(*lowBytes_) || lowBytes_->info.width != picture_->info.width ||
            lowBytes_->info.height != picture_->info.height ||
            lowBytes_->rows.rowOrder != picture_->rows.rowOrder)
            throw CodedError(kErrorUnsupported);
    }
    rows.planeCount = Channels();
    rows.rect = picture_->rows.rect;
    rows.rowOrder = picture_->rows.rowOrder;
    // 16-bit samples need two bytes each. The step is never below the inner picture's own, since
    // ReadRows lets that picture write 8-bit grey rows straight into the caller's plane.
    rows.rowStep = std::max(picture_->info.width * (info.bits / 8) + 32, picture_->rows.rowStep);
}

void LmdReader::StartReadLayer(RowFormat& rows) {
    const LmdLayer& layer = CurrentLayer();
    if (Has16Bits())
        throw CodedError(kErrorUnsupported);
    Open(layer.imageOffset);
    if (!FitsDepth(*picture_))
        throw CodedError(kErrorUnsupported);
    const int32_t width = picture_->info.width, height = picture_->info.height;
    // bottom counts upwards from the canvas's lower edge: canvas 30, bottom -3 and height 30 give
    // 30 + 3 - 30 = 3. The limits below keep the right and lower edges inside int32_t.
    const int64_t top = int64_t{header_.height} - layer.bottom - height;
    if (std::abs(int64_t{layer.left}) > INT32_MAX / 2 || std::abs(top) > INT32_MAX / 2 ||
        width > INT32_MAX / 2 || height > INT32_MAX / 2)
        throw CodedError(kErrorUnsupported);
    if (layer.maskOffset != 0)
        ReadMask(layer.maskOffset);

    rows.kind = layer.textOffset != 0 ? kLayerText : kLayerPlain;
    rows.planeCount = Channels() + hasMask_;
    rows.hasMask = hasMask_;
    rows.rect = {layer.left, static_cast<int32_t>(top), layer.left + width,
                 static_cast<int32_t>(top) + height};
    rows.rowOrder = picture_->rows.rowOrder;
    rows.rowStep = std::max({width, picture_->rows.rowStep, maskWidth_});
    rows.visible = (layer.flags & LmdLayer::kVisible) != 0;
    rows.opacity = (std::clamp(layer.opacity, 0, 100) * 255 + 50) / 100;
    if (layer.nameOffset != 0) {
        const std::u16string name = ReadLmdName(stream, layer.nameOffset);
        std::copy_n(name.begin(), std::min<size_t>(name.size(), 259), rows.name);
    }
}

// Keeps what lies over the layer. Its other pixels count as covered.
void LmdReader::ReadMask(uint32_t offset) {
    // The mask is read whole and turned top row first, so that ReadRows can pick rows by their
    // place even when it differs from the layer in size or row order.
    InnerReader mask(plugs_.get(), stream, offset);
    const int64_t pixels = int64_t{mask.info.width} * mask.info.height;
    // The limit is checked before the memory is taken: in a file of 1000 bytes a mask may have at
    // most 128000 pixels.
    if (mask.info.bits != 8 || pixels > stream->seek(stream, 0, 2) * kMostMaskPixelsPerByte)
        throw CodedError(kErrorUnsupported);
    maskWidth_ = mask.info.width;
    maskHeight_ = mask.info.height;
    mask_.assign(pixels, 0);
    const bool isUpwards = mask.rows.rowOrder == kBottomRowFirst;
    // Rows that come bottom first start at the last row and step back: width 4 and height 3 give
    // the places 8, 4 and 0.
    uint8_t* first = mask_.data() + (isUpwards ? pixels - maskWidth_ : 0);
    mask.ReadRows(maskHeight_, first, isUpwards ? -maskWidth_ : maskWidth_);
    hasMask_ = true;
}

bool LmdReader::NextLayer() {
    // Closed before the check, so that ReadRows refuses until another layer or the composite is
    // started.
    picture_.reset();
    lowBytes_.reset();
    mask_ = {};
    if (current_ + 1 >= static_cast<size_t>(info.layerCount))
        throw CodedError(kErrorUnsupported);
    current_++;
    return true;
}

// ---- Rows

// Hands the bytes of an interleaved row (blue, green, red) to the planes (red, green, blue). 16-bit samples
// have two bytes, of which this fills one.
void LmdReader::Split(const uint8_t* from, int row, int sampleByte, uint8_t* const* planes, int step) const {
    const int width = picture_->info.width, channels = Channels();
    const int sampleBytes = info.bits / 8;
    for (int plane = 0; plane < channels; plane++) {
        // For colour, red starts at byte 2, green at 1 and blue at 0; grey has one channel and
        // starts at 0.
        const uint8_t* in = from + channels - 1 - plane;
        uint8_t* out = RowOf(planes, plane, row, step) + sampleByte;
        for (int x = 0; x < width; x++)
            out[x * sampleBytes] = in[x * channels];
    }
}

int LmdReader::ReadRows(int count, uint8_t* const* planes, int step) {
    if (!picture_)
        throw CodedError(kErrorUnsupported);
    const int width = picture_->info.width, height = picture_->info.height;
    // Asking for more rows than remain is no error; the return value tells how many came, 0 at the
    // end.
    count = std::min(count, height - row_);
    if (header_.depth == 8 && count > 0) {
        picture_->ReadRows(count, planes[0], step);
    } else {
        const int32_t rowBytes = width * Channels();
        std::vector<uint8_t> buffer(static_cast<size_t>(rowBytes) * std::clamp(count, 0, kRowsAtOnce));
        for (int done = 0; done < count; done += kRowsAtOnce) {
            const int part = std::min(count - done, kRowsAtOnce);
            // lowBytes_ is null except at 16 bits. The high bytes are split out of the buffer
            // before the low ones overwrite it.
            for (InnerReader* picture : {picture_.get(), lowBytes_.get()}) {
                if (!picture)
                    continue;
                picture->ReadRows(part, buffer.data(), rowBytes);
                // High bytes go second, as in a little-endian number: 0x12 from picture_ and 0x34
                // from lowBytes_ make 0x1234.
                const int sampleByte = lowBytes_ && picture == picture_.get() ? 1 : 0;
                for (int i = 0; i < part; i++)
                    Split(buffer.data() + static_cast<size_t>(i) * rowBytes, done + i, sampleByte, planes,
                          step);
            }
        }
    }
    for (int i = 0; i < count && hasMask_; i++) {
        const int order = row_ + i;
        // y counts from the top, as mask_ does: in a picture of 10 rows that comes bottom first,
        // order 0 is y 9.
        const int y = picture_->rows.rowOrder == kBottomRowFirst ? height - 1 - order : order;
        uint8_t* to = RowOf(planes, Channels(), i, step);
        // Pixels beyond the mask get 255: with a layer 20 wide and a mask 4 wide, 4 are copied and
        // 16 filled. Below the mask nothing is copied, and row 0 is used then so that the iterator
        // stays inside mask_.
        const int covered = y < maskHeight_ ? std::min(width, maskWidth_) : 0;
        std::copy_n(mask_.begin() + static_cast<ptrdiff_t>(covered ? y : 0) * maskWidth_, covered, to);
        std::fill(to + covered, to + width, uint8_t{255});
    }
    // Moved on last, because the mask loop needs the row where this call began.
    row_ += count;
    return count;
}

} // namespace

// A file that is too short or has another signature or version gives null, not an error. ReadInfo
// relies on this check and does not repeat it.
PlugInstance* OpenLmdFile(ZelIOStream* stream) {
    uint8_t head[kLmdHeaderSize];
    if (!stream || StreamReader(stream, 0, sizeof head).Read(head, sizeof head) != sizeof head ||
        !LmdHeader::IsHeader(head))
        return nullptr;
    return MakePlug<LmdReader>(stream, kPlugRead);
}
