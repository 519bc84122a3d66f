// Windows and OS/2 bitmaps: 1 to 32 bits a pixel, run-length coded or not, read as palette or 24-bit rows.
#include "codec/bmp/bmp_run_length.h"
#include "codec/builtin_formats.h"
#include "codec/format_plug.h"
#include "platform/numbers.h"

#include <bit>
#include <optional>
#include <utility>

namespace {

// These are the values of the compression field at offset 30 of the file, so they can't be
// renumbered.
constexpr uint32_t kNoCompression = 0, kRunLength8 = 1, kRunLength4 = 2, kBitFields = 3;
constexpr size_t kFileHeaderSize = 14;
constexpr size_t kInfoHeaderSize = 40;
constexpr size_t kBatchBytes = 256 * 1024;

// One colour of a pixel that is packed into a word, brought to 8 bits.
struct BitField {
    // Works out the shifts that bring the masked bits to the top of a byte. Mask 0x7C00 has 5 bits
    // from bit 10 up: right is 10 and left is 3, so a full red of 31 becomes 248. Of more than 8
    // bits the top 8 are kept. An empty mask gets a right shift of 0, since countr_zero would
    // return 32, too far to shift a 32-bit word; its colour is then 0.
    explicit BitField(uint32_t mask) : mask(mask), right(mask ? std::countr_zero(mask) : 0) {
        const int bits = std::popcount(mask);
        if (bits > 8) {
            right += bits - 8;
        } else {
            left = 8 - bits;
        }
    }
    uint8_t Of(uint32_t pixel) const { return static_cast<uint8_t>((pixel & mask) >> right << left); }

    uint32_t mask;
    int right, left = 0;
};

struct BitFields {
    BitField red, green, blue;
};

// Rows leave here as blue, green, red, whatever the order of the masks in the word.
template <class Word>
void UnpackWords(const uint8_t* from, uint8_t* to, int32_t width, const BitFields& fields) {
    for (int32_t i = 0; i < width; i++, from += sizeof(Word), to += 3) {
        const uint32_t pixel = LoadAs<Word>(from);
        to[0] = fields.blue.Of(pixel);
        to[1] = fields.green.Of(pixel);
        to[2] = fields.red.Of(pixel);
    }
}

// The leftmost pixel is in the highest bit: 0xA0 begins with 1, 0, 1, 0.
void UnpackBits(const uint8_t* from, uint8_t* to, int32_t width) {
    for (int32_t i = 0; i < width; i++)
        to[i] = from[i / 8] >> (7 - i % 8) & 1;
}

void UnpackHalfBytes(const uint8_t* from, uint8_t* to, int32_t width) {
    for (int32_t i = 0; i < width; i++)
        to[i] = i % 2 ? from[i / 2] & 15 : from[i / 2] >> 4;
}

// Bits are only ever added with OR, so the target must be zero beforehand. PackRow sees to that by
// growing its vector with zeros.
void PackBits(const uint8_t* from, uint8_t* to, int32_t width) {
    for (int32_t i = 0; i < width; i++)
        to[i / 8] |= (from[i] & 1) << (7 - i % 8);
}

// The left pixel goes into the high half: 1, 2, 3 become 0x12, 0x30. This too needs a zeroed
// target.
void PackHalfBytes(const uint8_t* from, uint8_t* to, int32_t width) {
    for (int32_t i = 0; i < width; i++)
        to[i / 2] |= (from[i] & 15) << (i % 2 ? 0 : 4);
}

// Reading goes ReadInfo, StartReadImage, ReadRows; writing goes CreateImage, AddImageInfo,
// StartWriteImage, WriteRows, Finish. Rows pass through in the order of the file, which the caller
// learns from rowOrder. bits_ is the depth in the file, while info.bits is the depth of the
// caller's rows, 8 or 24 when reading.
class BmpFormat : public Format {
public:
    static constexpr SaveListEntry kSaveList[] = {{kColorRgb, 24}, {kColorGrey, 8}, {kColorPalette, 8}};

    using Format::Format;

    void ReadInfo();
    void EnumImageInfo(InfoItemCallback callback, void* user);
    void StartReadImage(RowFormat& rows);
    int ReadRows(int count, uint8_t* const* planes, int step);

    void CreateImage(const ImageCreateInfo& picture, WriteLayout& layout);
    // Has an effect on the file only before StartWriteImage, which puts the resolution into the
    // head.
    bool AddImageInfo(int32_t id, const void* data, int32_t size) { return resolution_.Take(id, data, size); }
    void StartWriteImage();
    int WriteRows(int count, uint8_t* const* planes, int step);
    // Needed when fewer rows came than announced. After a full picture WriteRows has completed the
    // file already, and this does nothing.
    void Finish() { CompleteFile(); }

private:
    void ReadPalette(StreamReader& reader, size_t infoHeaderSize, uint32_t colorsUsed);
    void ReadBitFields(StreamReader& reader);
    void PackRow(const uint8_t* from, std::vector<uint8_t>& out);
    void CompleteFile();

    Resolution resolution_{72, 72};
    uint32_t compression_ = kNoCompression;
    int bits_ = 0; // of the file's pixels
    bool topDown_ = false;
    // Length of an unpacked row in the file, padding included. 0 means that neither ReadInfo nor
    // CreateImage has set it.
    size_t rowBytes_ = 0;

    // ReadInfo fills either reader_ or runLength_, and fields_ for 16 and 32 bits only.
    std::optional<StreamReader> reader_;
    std::optional<BmpRunLengthReader> runLength_;
    std::optional<BitFields> fields_;

    // True from the moment the head is written until CompleteFile; WriteRows takes no rows outside
    // that time.
    bool writing_ = false;
    int64_t rowsToWrite_ = 0;
    uint32_t dataBytes_ = 0;
};

// ---- Reading

void BmpFormat::ReadInfo() {
    const int64_t fileSize = stream->seek(stream, 0, 2);
    StreamReader reader(stream, 0, 4096);
    // Starts as zeros, so a field that isn't filled reads as 0, and a width of 0 is refused below.
    uint8_t head[kFileHeaderSize + kInfoHeaderSize] = {};
    reader.ReadOrZero(head, sizeof head);
    const ByteView view(head);
    const int64_t dataOffset = view.U32(10);
    const size_t infoHeaderSize = view.U32(14);

    uint32_t colorsUsed;
    int64_t height;
    // The short header has 16-bit unsigned sizes, so its rows can't be top-down, and it names no
    // compression, resolution or colour count. Its palette is taken as full.
    if (infoHeaderSize <= 12) {
        info.width = view.U16(18);
        height = view.U16(20);
        bits_ = view.U16(24);
        colorsUsed = bits_ <= 8 ? 1u << bits_ : 0;
    } else {
        info.width = view.I32(18);
        height = view.I32(22);
        bits_ = view.U16(28);
        compression_ = view.U32(30);
        const int32_t x = view.I32(38), y = view.I32(42);
        // If either value is 0, both stay at the default of 72.
        if (x != 0 && y != 0)
            resolution_ = {Resolution::FromMetre(x), Resolution::FromMetre(y)};
        colorsUsed = view.U32(46);
    }
    // A negative height means that the top row comes first. The 64-bit type matters for
    // -2147483648, whose absolute value doesn't fit into 32 bits and is refused by the next check.
    topDown_ = height < 0;
    height = std::abs(height);
    if (info.width <= 0 || height == 0 || height > INT32_MAX)
        throw CodedError(kErrorUnsupported);
    info.height = static_cast<int32_t>(height);

    // A run-length code counts only with its own depth: code 1 with 4 bits is refused below.
    const bool runLength =
        (compression_ == kRunLength8 && bits_ == 8) || (compression_ == kRunLength4 && bits_ == 4);
    switch (bits_) {
    case 1:
    case 4:
    case 8:
        if (compression_ != kNoCompression && !runLength)
            throw CodedError(kErrorUnsupported);
        // Rows of 1 and 4 bits are widened to a byte a pixel, so the caller sees 8 bits for all
        // three depths.
        info.colorModel = kColorPalette;
        info.bits = 8;
        ReadPalette(reader, infoHeaderSize, colorsUsed);
        break;
    case 16:
    case 32:
        ReadBitFields(reader);
        [[fallthrough]];
    case 24:
    case 48:
        if (compression_ != kNoCompression && compression_ != kBitFields)
            throw CodedError(kErrorUnsupported);
        info.colorModel = kColorRgb;
        info.bits = 24;
        break;
    default:
        throw CodedError(kErrorUnsupported);
    }
    info.format = 0;
    info.request = 0;
    info.compression = runLength;

    // A file that doesn't hold a single row is no picture, whatever size it claims.
    rowBytes_ = RowStride<size_t>(info.width, bits_);
    // Run-length data has no fixed row length, so the least it can hold is one code of two bytes.
    const int64_t least = runLength ? 2 : static_cast<int64_t>(rowBytes_);
    if (dataOffset > fileSize - least)
        throw CodedError(kErrorUnsupported);
    CheckSize(static_cast<int64_t>(rowBytes_) * height, runLength ? kMostOfRunLengths : kMostUnpacked);
    if (runLength) {
        runLength_.emplace(stream, dataOffset, bits_, info.width);
    } else {
        reader_.emplace(stream, dataOffset);
    }
}

void BmpFormat::ReadPalette(StreamReader& reader, size_t infoHeaderSize, uint32_t colorsUsed) {
    const uint32_t all = 1u << bits_;
    info.hasPalette = 1;
    // A count of 0 means the full palette, and one that is too large is cut to it: 300 colours at
    // 8 bits become 256.
    info.paletteCount = static_cast<int32_t>(colorsUsed == 0 || colorsUsed > all ? all : colorsUsed);
    reader.Seek(static_cast<int64_t>(kFileHeaderSize + infoHeaderSize));
    if (infoHeaderSize > 12) {
        // Entries are read up to the full size, not just to paletteCount, so a pixel beyond the
        // stated count shows whatever the file holds there. The short header has entries of 3
        // bytes instead of 4.
        reader.ReadOrZero(info.palette, all * sizeof(PaletteColor));
    } else {
        for (int32_t i = 0; i < info.paletteCount; i++)
            reader.ReadOrZero(&info.palette[i], 3);
    }
}

void BmpFormat::ReadBitFields(StreamReader& reader) {
    // The reader stands at offset 54, just after the bytes taken by ReadInfo, and the masks are
    // there in the order red, green, blue. Nothing may move the reader before this.
    if (compression_ == kBitFields) {
        uint8_t masks[12];
        reader.ReadAll(masks, sizeof masks);
        const ByteView view(masks);
        fields_ = BitFields{BitField(view.U32(0)), BitField(view.U32(4)), BitField(view.U32(8))};
    } else if (compression_ != kNoCompression) {
        throw CodedError(kErrorUnsupported);
    } else if (bits_ == 16) {
        // Without masks, 16 bits mean 5 for each colour with the top bit unused, and 32 bits mean
        // 8 for each with the top byte unused.
        fields_ = BitFields{BitField(0x7C00), BitField(0x03E0), BitField(0x001F)};
    } else {
        fields_ = BitFields{BitField(0xFF0000), BitField(0x00FF00), BitField(0x0000FF)};
    }
}

void BmpFormat::EnumImageInfo(InfoItemCallback callback, void* user) {
    resolution_.Report(callback, user);
    if (info.width != 0 && info.height != 0) {
        callback(kItemFullWidth, sizeof info.width, &info.width, user);
        callback(kItemFullHeight, sizeof info.height, &info.height, user);
    }
}

void BmpFormat::StartReadImage(RowFormat& rows) {
    // Rounds up to 4 bytes and adds 32: 37 pixels of 24 bits are 888 bits, which make 28 words or
    // 112 bytes, so the step is 144. The 64-bit product keeps a great width from overflowing.
    rows.rowStep = static_cast<int32_t>(((static_cast<int64_t>(info.width) * info.bits + 31) >> 5) * 4 + 32);
    rows.rowOrder = topDown_ ? kTopRowFirst : kBottomRowFirst;
}

int BmpFormat::ReadRows(int count, uint8_t* const* planes, int step) {
    // Coded rows differ in length, so they are decoded one by one straight into the caller's rows.
    if (runLength_) {
        for (int i = 0; i < count; i++)
            runLength_->ReadRow(RowOf(planes, 0, i, step));
        return count;
    }
    // A 48-bit file passes ReadInfo, so its size can be learned, but it yields no rows.
    if (!reader_ || bits_ == 48)
        return 0;

    const size_t shown = static_cast<size_t>(info.width) * (info.bits / 8);
    // One read can fill all rows if neither side has padding: 40 pixels of 24 bits take 120 bytes
    // in the file, and the step is 120 too. A width of 37 has 111 bytes in a row of 112 and goes
    // through the buffer.
    if ((bits_ == 8 || bits_ == 24) && shown == rowBytes_ && step > 0 && static_cast<size_t>(step) == shown) {
        reader_->ReadOrZero(planes[0], shown * count);
        return count;
    }
    // Rows of 12000 bytes are read 21 at a time. A row longer than the whole batch size still gets
    // a buffer of one row.
    const int batch = static_cast<int>(std::clamp<size_t>(kBatchBytes / rowBytes_, 1, count));
    const auto buffer = std::make_unique_for_overwrite<uint8_t[]>(batch * rowBytes_);
    for (int done = 0; done < count; done += batch) {
        const int rows = std::min(batch, count - done);
        reader_->ReadOrZero(buffer.get(), rows * rowBytes_);
        for (int i = 0; i < rows; i++) {
            const uint8_t* from = buffer.get() + i * rowBytes_;
            uint8_t* to = RowOf(planes, 0, done + i, step);
            switch (bits_) {
            case 1:
                UnpackBits(from, to, info.width);
                break;
            case 4:
                UnpackHalfBytes(from, to, info.width);
                break;
            case 16:
                UnpackWords<uint16_t>(from, to, info.width, *fields_);
                break;
            case 32:
                UnpackWords<uint32_t>(from, to, info.width, *fields_);
                break;
            default:
                // Rows of 8 and 24 bits need no conversion; copying just the shown bytes drops the
                // padding.
                std::memcpy(to, from, shown);
                break;
            }
        }
    }
    return count;
}

// ---- Writing

void BmpFormat::CreateImage(const ImageCreateInfo& picture, WriteLayout& layout) {
    if (picture.bits != 8 && picture.bits != 24)
        throw CodedError(kErrorUnsupported);
    // Word 1 is the wanted depth and word 2 asks for run lengths. Words 3 and 4 are looked at only
    // if word 0 holds the tag.
    const int wanted = OptionWord(picture.options, 1, picture.bits);
    const bool runLength = OptionWord(picture.options, 2, 0) != 0;
    const bool extended = OptionWord(picture.options, 0, 0) == kBmpOptionsTag;
    topDown_ = extended && OptionWord(picture.options, 3, 0) != 0;

    if (picture.bits == 24) {
        bits_ = wanted == 16 || wanted == 32 ? wanted : 24;
        // 6 bits of green can't be told from the depth alone, so this layout needs masks in the
        // file. The plain 5-5-5 layout does without.
        if (bits_ == 16 && extended && OptionWord(picture.options, 4, 0) == 1)
            compression_ = kBitFields;
    } else {
        bits_ = 8;
        // Fewer bits are used only if the palette fits and 8 weren't wanted: 13 colours get 4
        // bits, 2 colours get 1, or 4 if asked for. With no options wanted is 8, and the depth
        // stays.
        if (picture.hasPalette && picture.paletteCount <= 16 && wanted != 8)
            bits_ = picture.paletteCount > 2 || wanted == 4 ? 4 : 1;
        // Run lengths are dropped without an error where the format has none: for top-down rows
        // and for 1 bit.
        if (runLength && !topDown_ && bits_ != 1)
            compression_ = bits_ == 8 ? kRunLength8 : kRunLength4;
    }
    rowBytes_ = RowStride<size_t>(picture.width, bits_);
    // The file size is a 32-bit field. This limit leaves 65535 bytes above the pixel data, more
    // than the head and a palette of 1024 bytes need.
    if (rowBytes_ * picture.height > 0xFFFF0000)
        throw CodedError(kErrorUnsupported);

    TakePicture(picture);
    layout.rowOrder = topDown_ ? kTopRowFirst : kBottomRowFirst;
    layout.rowStep = static_cast<int32_t>(rowBytes_);
}

void BmpFormat::StartWriteImage() {
    if (rowBytes_ == 0)
        throw CodedError(kErrorUnsupported);
    const uint32_t colors = bits_ <= 8 ? 1u << bits_ : 0;
    const uint32_t paletteBytes = compression_ == kBitFields ? 12 : 4 * colors;
    const uint32_t dataOffset = kFileHeaderSize + kInfoHeaderSize + paletteBytes;
    // For coded rows this is only a first value, which CompleteFile replaces.
    const uint32_t dataBytes = static_cast<uint32_t>(rowBytes_ * info.height);

    ByteRecord head;
    // A 24-bit picture of 40 x 30 has its data at 54 and a file size of 3654; with 256 colours the
    // data begins at 1078.
    head.Text("BM").U32(dataOffset + dataBytes).U32(0).U32(dataOffset);
    head.U32(kInfoHeaderSize).I32(info.width).I32(topDown_ ? -info.height : info.height);
    head.U16(1).U16(bits_).U32(compression_).U32(dataBytes);
    head.I32(Resolution::ToMetre(resolution_.x)).I32(Resolution::ToMetre(resolution_.y));
    head.U32(info.hasPalette ? info.paletteCount : 0).U32(0);
    if (compression_ == kBitFields)
        head.U32(0xF800).U32(0x07E0).U32(0x001F);
    // The palette is written in full even if fewer colours are in use, because dataOffset counts
    // on it. Grey pictures get a ramp in which entry 200 is 200, 200, 200.
    for (uint32_t i = 0; i < colors; i++) {
        const PaletteColor grey{static_cast<uint8_t>(i), static_cast<uint8_t>(i), static_cast<uint8_t>(i), 0};
        const PaletteColor& color = info.hasPalette ? info.palette[i] : grey;
        head.U8(color.blue).U8(color.green).U8(color.red).U8(0);
    }
    WriteToStream(stream, head.Get());
    writing_ = true;
    rowsToWrite_ = info.height;
}

void BmpFormat::PackRow(const uint8_t* from, std::vector<uint8_t>& out) {
    const int32_t width = info.width;
    if (compression_ == kRunLength8)
        return AppendBmpRunLengthRow(out, {from, static_cast<size_t>(width)}, 8, width);
    if (compression_ == kRunLength4) {
        // An odd width takes one more byte: 37 pixels are packed into 19.
        std::vector<uint8_t> packed((static_cast<size_t>(width) + 1) / 2);
        PackHalfBytes(from, packed.data(), width);
        return AppendBmpRunLengthRow(out, packed, 4, width);
    }
    // The new bytes are zero, which the packing functions, the row padding and the fourth byte of
    // 32-bit pixels rely on. The pointer is taken afterwards because growing can move the data.
    out.resize(out.size() + rowBytes_);
    uint8_t* to = out.data() + out.size() - rowBytes_;
    switch (bits_) {
    case 1:
        return PackBits(from, to, width);
    case 4:
        return PackHalfBytes(from, to, width);
    case 16: {
        // Low bits are cut off. Blue 8, green 16, red 24 become 1, 2, 3 at 5 bits each, which
        // gives 0x0C41. With 6 bits of green, red moves up by one bit.
        const int greenBits = compression_ == kBitFields ? 6 : 5;
        for (int32_t i = 0; i < width; i++, from += 3, to += 2) {
            const uint16_t pixel = static_cast<uint16_t>(from[0] >> 3 | from[1] >> (8 - greenBits) << 5 |
                                                         from[2] >> 3 << (5 + greenBits));
            std::memcpy(to, &pixel, 2);
        }
        return;
    }
    case 32:
        for (int32_t i = 0; i < width; i++, from += 3, to += 4)
            std::memcpy(to, from, 3);
        return;
    default:
        std::memcpy(to, from, static_cast<size_t>(width) * (bits_ / 8));
    }
}

int BmpFormat::WriteRows(int count, uint8_t* const* planes, int step) {
    if (!writing_)
        return 0;
    const size_t shown = static_cast<size_t>(info.width) * (bits_ / 8);
    if (compression_ == kNoCompression && (bits_ == 8 || bits_ == 24) && shown == rowBytes_ && step > 0 &&
        static_cast<size_t>(step) == shown) {
        WriteToStream(stream, planes[0], shown * count);
        dataBytes_ += static_cast<uint32_t>(shown * count);
    } else {
        std::vector<uint8_t> batch;
        // A batch is written once it reaches kBatchBytes, so unpacked rows exceed that by less
        // than one row.
        batch.reserve(std::min(kBatchBytes + rowBytes_, count * rowBytes_));
        for (int i = 0; i < count; i++) {
            PackRow(RowOf(planes, 0, i, step), batch);
            if (batch.size() < kBatchBytes && i + 1 < count)
                continue;
            WriteToStream(stream, batch);
            dataBytes_ += static_cast<uint32_t>(batch.size());
            batch.clear();
        }
    }
    rowsToWrite_ -= count;
    // The last row completes the file without waiting for Finish.
    if (rowsToWrite_ <= 0)
        CompleteFile();
    return count;
}

// The sizes in the head are right from the start unless rows were coded or are missing.
void BmpFormat::CompleteFile() {
    // Clearing the flag first makes any further call do nothing, so the end mark can't be written
    // twice.
    if (!std::exchange(writing_, false))
        return;
    const bool coded = compression_ == kRunLength8 || compression_ == kRunLength4;
    if (!coded && rowsToWrite_ == 0)
        return;
    if (coded) {
        const uint8_t endOfPicture[2] = {0, 1};
        WriteToStream(stream, endOfPicture);
        dataBytes_ += 2;
    }
    // The file size at offset 2 and the data size at offset 34 are replaced by what was really
    // written. The stream is left at the end of the file again.
    const int64_t end = stream->seek(stream, 0, 1);
    const uint32_t fileBytes = static_cast<uint32_t>(end);
    stream->seek(stream, 2, 0);
    WriteToStream(stream, &fileBytes, 4);
    stream->seek(stream, 34, 0);
    WriteToStream(stream, &dataBytes_, 4);
    stream->seek(stream, end, 0);
}

} // namespace

// A null result means that this format doesn't apply. For reading the stream has to begin with BM;
// for creating, the requested format alone decides.
PlugInstance* GetBmpPlug(ZelIOStream* stream, int32_t mode, int32_t format) {
    if (format != kFormatAny && format != kFormatBmp)
        return nullptr;
    const bool accepts = mode == kPlugRead ? BeginsWith(stream, "BM", kFileHeaderSize) : mode == kPlugCreate;
    if (!accepts)
        return nullptr;
    return MakePlug<BmpFormat>(stream, mode);
}

int32_t GetBmpPlugInfo(PlugInfo* info) {
    static constexpr PlugInfo kInfo = {
        sizeof(PlugInfo),    1, kFormatBmp, 0, 1, 1, {0, 1, 0, 0}, u"BMP(*.BMP;*.RLE;*.DIB)",
        u"*.BMP;*.RLE;*.DIB"};
    return CopyPlugInfo(kInfo, info);
}
