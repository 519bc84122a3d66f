// GIF: the first picture of a file, and one picture written, with a palette or grey.
#include "codec/format_plug.h"
#include "codec/plugins/gif_codes.h"
#include "codec/plugins/pack.h"

#include <optional>

namespace {

constexpr uint8_t kExtension = 0x21, kPicture = 0x2C, kTrailer = 0x3B;
constexpr size_t kBatchBytes = 64 * 1024;

// Calls put(row) in the order in which an interlaced picture stores its rows.
template <class Put>
void ForInterlacedRows(int height, Put put) {
    // A height of 10 gives the rows 0, 8, 4, 2, 6, 1, 3, 5, 7, 9.
    constexpr struct { int start, step; } kPasses[] = {{0, 8}, {4, 8}, {2, 4}, {1, 2}};
    for (const auto& pass : kPasses) {
        for (int row = pass.start; row < height; row += pass.step)
            put(row);
    }
}

// Reading goes ReadInfo, StartReadImage, ReadRows; writing goes CreateImage, StartWriteImage,
// WriteRows. Each step leaves members that the next one needs, and row_ counts the rows moved so
// far in either direction. Plain pictures pass through row by row, interlaced ones are held whole
// in frame_.
class GifFormat : public Format {
public:
    static constexpr SaveListEntry kSaveList[] = {{kColorGrey, 8}, {kColorPalette, 8}};

    using Format::Format;

    void ReadInfo();
    void EnumImageInfo(InfoItemCallback, void*) {}
    void StartReadImage(RowFormat& rows);
    int ReadRows(int count, uint8_t* const* planes, int step);

    void CreateImage(const ImageCreateInfo& picture, WriteLayout& layout);
    bool AddImageInfo(int32_t, const void*, int32_t) { return false; }
    void StartWriteImage();
    int WriteRows(int count, uint8_t* const* planes, int step);

private:
    static void ReadColors(StreamReader& reader, int bits, PaletteColor* palette);
    void DecodeInterlaced(int64_t fileSize);

    std::optional<StreamReader> reader_; // stands behind the picture's mark
    std::optional<GifDecoder> decoder_;
    // The stored size is the picture's own and governs decoding; the shown size is cut to the size
    // in info and governs what the caller gets.
    int storedWidth_ = 0, storedHeight_ = 0;
    int shownWidth_ = 0, shownHeight_ = 0;
    int row_ = 0;
    bool interlaced_ = false;
    std::unique_ptr<uint8_t[]> frame_; // interlaced pictures; else one row

    // encoder_ keeps a reference to this vector, so it may be emptied but must outlive the
    // encoder, which the order of the members ensures.
    std::vector<uint8_t> coded_;
    std::optional<GifEncoder> encoder_;
};

// ---- Reading

void GifFormat::ReadColors(StreamReader& reader, int bits, PaletteColor* palette) {
    uint8_t colors[256 * 3];
    reader.ReadAll(colors, size_t{3} << bits);
    // The file has red first, PaletteColor blue first.
    for (int i = 0; i < 1 << bits; i++)
        palette[i] = {colors[3 * i + 2], colors[3 * i + 1], colors[3 * i], 0};
}

void GifFormat::ReadInfo() {
    StreamReader reader(stream);
    uint8_t head[13];
    reader.ReadAll(head, sizeof head);
    const ByteView view(head);
    info.width = view.U16(6);
    info.height = view.U16(8);
    // The low three bits hold the palette's bits less one: 0xF7 gives 7 + 1 = 8 bits and 256
    // colours.
    if (view.U8(10) & 0x80) {
        const int bits = (view.U8(10) & 7) + 1;
        ReadColors(reader, bits, info.palette);
        info.hasPalette = 1;
        info.paletteCount = 1 << bits;
    }
    // An extension is a label byte and then blocks up to one of length 0, all skipped. Data that
    // ends here gives a negative mark and so is refused as unsupported.
    int mark = reader.Next();
    for (; mark == kExtension; mark = reader.Next()) {
        reader.Skip(1);
        for (int length = reader.Next(); length > 0; length = reader.Next())
            reader.Skip(length);
    }
    if (mark != kPicture)
        throw CodedError(kErrorUnsupported);
    CheckSize(int64_t{info.width} * info.height, kMostGifCodes);
    reader_ = std::move(reader);

    info.format = kFormatGif;
    info.layerOrder = 1;
    info.plugWord = 1;
    info.colorModel = kColorPalette;
    info.bits = 8;
    info.channelCount = 1;
    info.request = 0;
    info.compression = 6;
}

void GifFormat::StartReadImage(RowFormat& rows) {
    if (!reader_)
        throw CodedError(kErrorDecode);
    // Taking the reader out makes a second start fail instead of decoding from a used reader.
    StreamReader reader = *std::exchange(reader_, std::nullopt);
    uint8_t head[9];
    if (reader.Read(head, sizeof head) != sizeof head)
        throw CodedError(kErrorDecode);
    const ByteView view(head);
    storedWidth_ = view.U16(4);
    storedHeight_ = view.U16(6);
    shownWidth_ = std::min(storedWidth_, info.width);
    shownHeight_ = std::min(storedHeight_, info.height);
    if (shownWidth_ == 0 || shownHeight_ == 0)
        throw CodedError(kErrorDecode);
    const int left = view.U16(0) > shownWidth_ ? 0 : view.U16(0);
    const int top = view.U16(2) > shownHeight_ ? 0 : view.U16(2);
    // A palette of the picture's own goes to rows and leaves the one in info as it is.
    if (view.U8(8) & 0x80) {
        const int bits = (view.U8(8) & 7) + 1;
        ReadColors(reader, bits, rows.palette);
        rows.hasPalette = 1;
        rows.paletteCount = 1 << bits;
    }
    interlaced_ = view.U8(8) & 0x40;
    // Only now, behind the palette, does the reader stand at the code size byte, where the decoder
    // expects it.
    decoder_.emplace(std::move(reader));
    if (interlaced_)
        DecodeInterlaced(stream->seek(stream, 0, 2));
    else
        frame_ = std::make_unique_for_overwrite<uint8_t[]>(storedWidth_);

    rows.rect = {left, top, left + shownWidth_, top + shownHeight_};
    rows.rowStep = shownWidth_ + 32;
}

void GifFormat::DecodeInterlaced(int64_t fileSize) {
    // No code of 9 bits or more stands for more pixels than there are codes.
    const int64_t pixels = int64_t{storedWidth_} * storedHeight_;
    // Tested before the allocation, as two 16-bit sizes could ask for about 4 GB on behalf of a
    // tiny file.
    if (pixels > fileSize * MostPerFileByte(storedWidth_, storedHeight_, kMostGifCodes))
        throw CodedError(kErrorDecode);
    frame_ = std::make_unique_for_overwrite<uint8_t[]>(pixels);
    ForInterlacedRows(storedHeight_, [&](int row) {
        decoder_->Read(frame_.get() + static_cast<size_t>(row) * storedWidth_, storedWidth_);
    });
}

int GifFormat::ReadRows(int count, uint8_t* const* planes, int step) {
    // The sum is formed in 64 bits so that a huge count cannot overflow and pass.
    if (!decoder_ || row_ + int64_t{count} > shownHeight_)
        throw CodedError(kErrorDecode);
    for (int i = 0; i < count; i++, row_++) {
        uint8_t* to = RowOf(planes, 0, i, step);
        if (interlaced_) {
            std::memcpy(to, frame_.get() + static_cast<size_t>(row_) * storedWidth_, shownWidth_);
        } else if (shownWidth_ == storedWidth_) {
            decoder_->Read(to, storedWidth_);
        } else {
            // The whole stored row must be decoded, even if only 80 of 100 pixels are shown:
            // otherwise the next row would begin with the remaining 20.
            decoder_->Read(frame_.get(), storedWidth_);
            std::memcpy(to, frame_.get(), shownWidth_);
        }
    }
    return count;
}

// ---- Writing

void GifFormat::CreateImage(const ImageCreateInfo& picture, WriteLayout& layout) {
    if (picture.bits != 8 || picture.width > 0xFFFF || picture.height > 0xFFFF)
        throw CodedError(kErrorUnsupported);
    interlaced_ = OptionWord(picture.options, 1, 0) != 0;
    TakePicture(picture);
    layout.rowStep = info.width;
}

void GifFormat::StartWriteImage() {
    if (info.width == 0 || encoder_)
        throw CodedError(kErrorUnsupported);
    // Without a palette the pixels are taken as grey values, so entry i becomes grey level i.
    if (!info.hasPalette || info.paletteCount == 0) {
        info.paletteCount = 256;
        for (int i = 0; i < 256; i++)
            info.palette[i] = {static_cast<uint8_t>(i), static_cast<uint8_t>(i), static_cast<uint8_t>(i), 0};
    }
    // The palette in the file has a power of two of entries: 17 colours take 5 bits, and 32
    // entries are written.
    int bits = 1;
    while (1 << bits < info.paletteCount)
        bits++;

    ByteRecord head;
    head.Text("GIF89a").U16(info.width).U16(info.height).U8(0x80 | (bits - 1) << 4 | (bits - 1)).U8(0).U8(0);
    for (int i = 0; i < 1 << bits; i++)
        head.U8(info.palette[i].red).U8(info.palette[i].green).U8(info.palette[i].blue);
    head.U8(kPicture).U16(0).U16(0).U16(info.width).U16(info.height).U8(interlaced_ ? 0x40 : 0);
    // At code size 1 the first new code, 4, would not fit the 2 bits that codes start with, so two
    // colours use 2 as well.
    const int codeSize = std::max(bits, 2);
    head.U8(codeSize);
    WriteToStream(stream, head.Get());
    encoder_.emplace(codeSize, coded_);
    if (interlaced_)
        frame_ = std::make_unique_for_overwrite<uint8_t[]>(static_cast<size_t>(info.width) * info.height);
}

int GifFormat::WriteRows(int count, uint8_t* const* planes, int step) {
    if (!encoder_ || row_ + int64_t{count} > info.height)
        throw CodedError(kErrorWrite);
    const auto writeCoded = [&] {
        WriteToStream(stream, coded_);
        coded_.clear();
    };
    for (int i = 0; i < count; i++, row_++) {
        const uint8_t* from = RowOf(planes, 0, i, step);
        if (interlaced_)
            std::memcpy(frame_.get() + static_cast<size_t>(row_) * info.width, from, info.width);
        else
            encoder_->Write(from, info.width);
        // Interlaced rows add nothing to coded_ here, so batches go out only for plain pictures.
        if (coded_.size() >= kBatchBytes)
            writeCoded();
    }
    // The first pass already needs rows from the whole height, so an interlaced picture is encoded
    // only when its last row is in.
    if (row_ == info.height) {
        if (interlaced_) {
            ForInterlacedRows(info.height, [&](int row) {
                encoder_->Write(frame_.get() + static_cast<size_t>(row) * info.width, info.width);
            });
        }
        // Finish closes the data with the end code and an empty block; the trailer must come after
        // both.
        encoder_->Finish();
        coded_.push_back(kTrailer);
        writeCoded();
    }
    return count;
}

} // namespace

PlugInstance* GetGifPlug(ZelIOStream* stream, int32_t mode, int32_t format) {
    if (format != kFormatAny && format != kFormatGif)
        return nullptr;
    if (mode == kPlugRead && !BeginsWith(stream, "GIF", 6))
        return nullptr;
    return MakePlug<GifFormat>(stream, mode);
}
