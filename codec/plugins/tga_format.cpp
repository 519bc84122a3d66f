// TGA: palette, grey and true colour of 8 to 32 bits, plain or run-length coded.
#include "codec/format_plug.h"
#include "codec/plugins/pack.h"
#include "codec/plugins/tga_run_length.h"

#include <optional>

namespace {

constexpr size_t kHeaderSize = 18;
// The flag is added to a type: coded true colour is 2 + 8 = 10.
constexpr int kPaletteType = 1, kColorType = 2, kGreyType = 3, kCodedFlag = 8;
constexpr int kAlphaBits = 8, kTopFlag = 0x20;
constexpr size_t kBatchBytes = 256 * 1024;

// ReadInfo settles the form in the file and opens one of two sources, runLength_ for coded rows or
// reader_ for plain ones, which ReadRows draws on. Writing needs CreateImage first for depth and
// row length, then StartWriteImage for head and palette, then WriteRows. The recurring question is
// whether depth_, the bits in the file, equals info.bits, the bits the caller sees.
class TgaFormat : public Format {
public:
    static constexpr int32_t kOnlyError = kErrorUnsupported;
    static constexpr SaveListEntry kSaveList[] = {{kColorRgb, 24}, {kColorGrey, 8}, {kColorPalette, 8}};

    using Format::Format;

    void ReadInfo();
    void EnumImageInfo(InfoItemCallback, void*) {}
    void StartReadImage(RowFormat& rows);
    // A picture with alpha is reported as one layer, whose rows are those of the picture.
    void StartReadLayer(RowFormat& rows) { StartReadImage(rows); }
    int ReadRows(int count, uint8_t* const* planes, int step);

    void CreateImage(const ImageCreateInfo& picture, WriteLayout& layout);
    void CreateLayer(const RowFormat&, WriteLayout&) {}
    bool AddImageInfo(int32_t, const void*, int32_t) { return true; }
    bool AddLayerInfo(int32_t, const void*, int32_t) { return true; }
    void StartWriteImage();
    int WriteRows(int count, uint8_t* const* planes, int step);

private:
    void ReadPalette(const ByteView& head, int64_t position);
    void UnpackRow(const uint8_t* from, uint8_t* to) const;
    void PackRow(const uint8_t* from, uint8_t* to) const;

    int depth_ = 0;
    bool hasAlpha_ = false;
    bool coded_ = false;
    int32_t rowOrder_ = kBottomRowFirst;
    // Length of a row in the file, which differs from the caller's when the depths differ. While
    // writing, 0 means that CreateImage has not run.
    size_t rowBytes_ = 0;
    // Rows written so far; reading does not count.
    int row_ = 0;
    std::optional<StreamReader> reader_;
    std::optional<TgaRunLengthReader> runLength_;
    std::vector<uint8_t> line_;
};

// ---- Reading

void TgaFormat::ReadInfo() {
    uint8_t head[kHeaderSize];
    StreamReader(stream, 0, kHeaderSize).ReadAll(head, sizeof head);
    const ByteView view(head);
    const int type = view.U8(2) & ~kCodedFlag;
    info.width = view.U16(12);
    info.height = view.U16(14);
    // 15 bits are stored in two bytes, just like 16.
    depth_ = view.U8(16) == 15 ? 16 : view.U8(16);
    if (type == kGreyType && depth_ == 16) // grey with alpha, not colours of five bits
        throw CodedError(kErrorUnsupported);
    rowOrder_ = view.U8(17) & kTopFlag ? kTopRowFirst : kBottomRowFirst;
    rowBytes_ = static_cast<size_t>(info.width) * (depth_ / 8);
    coded_ = view.U8(2) & kCodedFlag;

    const bool hasMap = view.U8(1) == 1;
    // A free text may follow the head; byte 0 is its length.
    const int64_t mapStart = kHeaderSize + view.U8(0);
    // Counted even when the picture does not use its palette, as the pixels come after it all the
    // same.
    const int64_t mapBytes = hasMap ? (int64_t{view.U8(7)} * view.U16(5) + 7) / 8 : 0;
    // An 8 bit picture without a palette is shown as grey, whatever its type says.
    info.colorModel = depth_ > 8 ? kColorRgb : type == kGreyType || !hasMap ? kColorGrey : kColorPalette;
    info.bits = depth_ > 8 ? 24 : 8;
    if (info.colorModel == kColorPalette)
        ReadPalette(view, mapStart);
    // The fourth byte counts as alpha only if the head says so. Otherwise the picture stays at 24
    // bits and UnpackRow drops that byte.
    if (depth_ == 32 && view.U8(17) & kAlphaBits) {
        info.bits = 32;
        info.layerCount = 1;
        hasAlpha_ = true;
    }
    info.layerOrder = rowOrder_;
    info.channelCount = 1;
    info.request = 0;

    const int64_t dataStart = mapStart + mapBytes;
    // At least one byte of pixels must follow the palette.
    if (stream->seek(stream, 0, 2) <= dataStart)
        throw CodedError(kErrorUnsupported);
    // Plain rows can be held against the file's length much more strictly than runs, which may
    // stand for many pixels.
    CheckSize(static_cast<int64_t>(rowBytes_) * info.height, coded_ ? kMostOfRunLengths : kMostUnpacked);
    if (coded_)
        runLength_.emplace(stream, dataStart, depth_ / 8);
    else
        reader_.emplace(stream, dataStart);
}

void TgaFormat::ReadPalette(const ByteView& head, int64_t position) {
    const int first = head.U16(3), count = head.U16(5);
    const int entryBytes = (head.U8(7) + 7) / 8;
    // Keeps first + i inside the 256 entries of info.palette. Both numbers come from the file.
    if (first + count > 256 || entryBytes < 2 || entryBytes > 4)
        throw CodedError(kErrorUnsupported);
    std::vector<uint8_t> map(static_cast<size_t>(count) * entryBytes);
    StreamReader(stream, position, 1024).ReadAll(map.data(), map.size());
    for (int i = 0; i < count; i++) {
        const uint8_t* entry = &map[i * entryBytes];
        PaletteColor& color = info.palette[first + i];
        // Five bits a colour, moved to the top of the byte: 31 becomes 248, and 0x7C00 is a red of
        // 248.
        if (entryBytes == 2) {
            const int value = LoadAs<uint16_t>(entry);
            color = {static_cast<uint8_t>((value & 31) << 3), static_cast<uint8_t>((value >> 5 & 31) << 3),
                     static_cast<uint8_t>((value >> 10 & 31) << 3), 0};
        } else {
            // The fourth byte of a long entry is left out.
            color = {entry[0], entry[1], entry[2], 0};
        }
    }
    info.hasPalette = 1;
    // The entries below first count too, since pixels index the palette from 0.
    info.paletteCount = first + count;
}

void TgaFormat::StartReadImage(RowFormat& rows) {
    rows.hasMask = hasAlpha_;
    CopyPalette(rows);
    rows.rowStep = static_cast<int32_t>(rowBytes_);
    rows.rowOrder = rowOrder_;
}

void TgaFormat::UnpackRow(const uint8_t* from, uint8_t* to) const {
    if (depth_ == 16) {
        for (int i = 0; i < info.width; i++, from += 2, to += 3) {
            const int pixel = LoadAs<uint16_t>(from);
            // The cast cuts off green and red. The next two lines move their five bits to the top
            // of a byte, so 0x7FFF gives 248 three times; the top bit of the pixel is ignored.
            to[0] = static_cast<uint8_t>(pixel << 3);
            to[1] = pixel >> 2 & 0xF8;
            to[2] = pixel >> 7 & 0xF8;
        }
    } else if (depth_ == 32 && !hasAlpha_) {
        for (int i = 0; i < info.width; i++, from += 4, to += 3)
            std::memcpy(to, from, 3);
    } else {
        std::memcpy(to, from, rowBytes_);
    }
}

int TgaFormat::ReadRows(int count, uint8_t* const* planes, int step) {
    if (!reader_ && !runLength_)
        return 0;
    const bool sameForm = depth_ == info.bits;
    // Rows that lie in the caller's memory without gaps, in the file's order and form, are read in
    // one go. A negative step runs upwards and must take the loop.
    if (!coded_ && sameForm && step > 0 && static_cast<size_t>(step) == rowBytes_) {
        reader_->ReadOrZero(planes[0], rowBytes_ * count);
        return count;
    }
    line_.resize(rowBytes_);
    for (int i = 0; i < count; i++) {
        uint8_t* to = RowOf(planes, 0, i, step);
        // In the same form a row is read straight into the caller's memory; line_ is a stop for
        // rows still to be converted.
        uint8_t* stored = sameForm ? to : line_.data();
        if (coded_)
            runLength_->ReadRow({stored, rowBytes_});
        else
            reader_->ReadOrZero(stored, rowBytes_);
        if (!sameForm)
            UnpackRow(stored, to);
    }
    return count;
}

// ---- Writing

void TgaFormat::CreateImage(const ImageCreateInfo& picture, WriteLayout& layout) {
    constexpr int kLongestSide = 60000;
    if ((picture.bits != 8 && picture.bits != 24) || picture.width > kLongestSide ||
        picture.height > kLongestSide)
        throw CodedError(kErrorUnsupported);
    const int wanted = OptionWord(picture.options, 1, 24);
    // The option can change the depth of 24 bit pictures alone, and to nothing but 16 or 32. An 8
    // bit picture stays at 8.
    depth_ = picture.bits == 24 && (wanted == 16 || wanted == 32) ? wanted : picture.bits;
    hasAlpha_ = depth_ == 32;
    coded_ = OptionWord(picture.options, 2, 0) != 0;
    TakePicture(picture);
    rowBytes_ = static_cast<size_t>(info.width) * (depth_ / 8);
    // Keeps the pixels just under 4 GB. The sides alone do not: 40000 x 40000 at 24 bits would be
    // 4.8 billion bytes.
    if (rowBytes_ * info.height > 0xFFFF0000)
        throw CodedError(kErrorUnsupported);
    layout.rowOrder = kBottomRowFirst;
    layout.rowStep = static_cast<int32_t>(rowBytes_);
}

void TgaFormat::StartWriteImage() {
    if (rowBytes_ == 0)
        throw CodedError(kErrorUnsupported);
    const bool palette = depth_ == 8 && info.hasPalette;
    const int type = palette ? kPaletteType : depth_ == 8 ? kGreyType : kColorType;
    // The three groups below take 3, 5 and 10 bytes, together kHeaderSize.
    ByteRecord head;
    head.U8(0).U8(palette).U8(type | (coded_ ? kCodedFlag : 0));
    head.U16(0).U16(palette ? info.paletteCount : 0).U8(palette ? 24 : 0);
    head.U16(0)
        .U16(info.height - 1)
        .U16(info.width)
        .U16(info.height)
        .U8(depth_)
        .U8(hasAlpha_ ? kAlphaBits : 0);
    // The palette follows the head directly, as the text length was written as 0. Entries are 3
    // bytes, blue first, as ReadPalette expects.
    for (int i = 0; i < info.paletteCount && palette; i++)
        head.U8(info.palette[i].blue).U8(info.palette[i].green).U8(info.palette[i].red);
    WriteToStream(stream, head.Get());
}

void TgaFormat::PackRow(const uint8_t* from, uint8_t* to) const {
    if (depth_ == 16) {
        for (int i = 0; i < info.width; i++, from += 3, to += 2) {
            // Keeps the top five bits of each colour: white becomes 0x7FFF and is read back as
            // 248. The top bit stays 0.
            const auto pixel = static_cast<uint16_t>(from[2] >> 3 << 10 | from[1] >> 3 << 5 | from[0] >> 3);
            std::memcpy(to, &pixel, 2);
        }
    } else if (depth_ == 32) {
        for (int i = 0; i < info.width; i++, from += 3, to += 4) {
            std::memcpy(to, from, 3);
            // The caller's rows have no alpha, so each pixel is written as opaque.
            to[3] = 255;
        }
    } else {
        std::memcpy(to, from, rowBytes_);
    }
}

int TgaFormat::WriteRows(int count, uint8_t* const* planes, int step) {
    // Refused before anything is written, with the sum in 64 bits against a wrap.
    if (rowBytes_ == 0 || row_ + int64_t{count} > info.height)
        throw CodedError(kErrorWrite);
    std::vector<uint8_t> batch;
    line_.resize(rowBytes_);
    for (int i = 0; i < count; i++) {
        const uint8_t* from = RowOf(planes, 0, i, step);
        if (coded_) {
            // Packets are made from the row in its final form, one row at a time, so none reaches
            // into the next row.
            PackRow(from, line_.data());
            AppendTgaPackets(batch, line_, depth_ / 8);
        } else {
            // A plain row is packed right into the end of the batch, which must grow first.
            batch.resize(batch.size() + rowBytes_);
            PackRow(from, batch.data() + batch.size() - rowBytes_);
        }
        // The last row of a call flushes as well, so the batch can be local.
        if (batch.size() >= kBatchBytes || i + 1 == count) {
            WriteToStream(stream, batch);
            batch.clear();
        }
    }
    row_ += count;
    return count;
}

// The format has no mark of its own, so the whole head must make sense.
bool IsTga(ZelIOStream* stream) {
    uint8_t head[kHeaderSize];
    // A stream too short for a head is no TGA, and neither is a missing one.
    if (!stream || StreamReader(stream, 0, kHeaderSize).Read(head, sizeof head) != sizeof head)
        return false;
    const ByteView view(head);
    const int type = view.U8(2) & ~kCodedFlag;
    // 15 is taken here as it stands, before ReadInfo makes it 16.
    const int depth = view.U8(16);
    const bool isKnownDepth = depth == 8 || depth == 15 || depth == 16 || depth == 24 || depth == 32;
    const int64_t mapStart = kHeaderSize + view.U8(0);
    // Besides type and depth, the palette must begin at an entry below 256, and the stream must be
    // able to go to where the text of the head ends.
    return type >= kPaletteType && type <= kGreyType && isKnownDepth && view.U16(3) < 256 &&
           stream->seek(stream, mapStart, 0) == mapStart;
}

} // namespace

// For reading, the guess of IsTga decides; for writing, the wanted format is enough.
PlugInstance* GetTgaPlug(ZelIOStream* stream, int32_t mode, int32_t format) {
    if (format != kFormatAny && format != kFormatTga)
        return nullptr;
    if (mode == kPlugRead && !IsTga(stream))
        return nullptr;
    return MakePlug<TgaFormat>(stream, mode);
}
