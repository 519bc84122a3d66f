// PCX: 1, 4 and 8 bits with a palette or grey, and 24 bits in three planes.
#include "codec/bytes.h"
#include "codec/format_plug.h"
#include "codec/plugins/pack.h"

#include <optional>

namespace {

constexpr size_t kHeaderSize = 128;
// The number 10, the same byte that GetPcxPlug looks for as "\n".
constexpr int kMark = '\n';
// A byte with both top bits set is a run: its low six bits are the length, up to 63, and the next
// byte is the value.
constexpr int kRunMark = 0xC0;
// Tested once a row is coded, so the buffer can grow past this by what one row adds.
constexpr size_t kBatchBytes = 64 * 1024;

// Reading goes from ReadInfo, which settles the plane layout and opens reader_, to ReadRows, which
// decodes a row into line_ and unpacks it for the caller. Writing runs the other way: CreateImage
// chooses the layout, StartWriteImage writes the head, and WriteRows packs into line_ and codes
// into coded_. Both ways describe a row by planeBits_, planeCount_ and lineBytes_.
class PcxFormat : public Format {
public:
    static constexpr int32_t kOnlyError = kErrorUnsupported;
    static constexpr SaveListEntry kSaveList[] = {{kColorRgb, 24}, {kColorPalette, 8}};

    using Format::Format;

    void ReadInfo();
    void EnumImageInfo(InfoItemCallback callback, void* user) { resolution_.Report(callback, user); }
    void StartReadImage(RowFormat& rows);
    void StartReadLayer(RowFormat&) {}
    int ReadRows(int count, uint8_t* const* planes, int step);

    void CreateImage(const ImageCreateInfo& picture, WriteLayout& layout);
    void CreateLayer(const RowFormat&, WriteLayout&) {}
    bool AddImageInfo(int32_t id, const void* data, int32_t size) { return resolution_.Take(id, data, size); }
    bool AddLayerInfo(int32_t, const void*, int32_t) { return true; }
    void StartWriteImage();
    int WriteRows(int count, uint8_t* const* planes, int step);

private:
    void ReadPalette(const ByteView& head);
    void DecodeRow();
    void UnpackRow(uint8_t* to) const;
    void PackRow(const uint8_t* from);
    void AppendRuns(std::span<const uint8_t> line);

    Resolution resolution_;
    // Their product is the depth of a pixel in the file: four planes of 1 bit make 4 bits.
    int planeBits_ = 0, planeCount_ = 0;
    size_t lineBytes_ = 0; // of one plane
    // Rows written so far. The last one brings the palette of an 8 bit picture with it.
    int row_ = 0;
    // inverted_ belongs to writing: palette entry 0 is white and 1 is black, so bits and colours
    // are swapped on the way out. hasRuns_ belongs to reading.
    bool inverted_ = false, hasRuns_ = true;
    // Empty until ReadInfo has accepted the head; ReadRows then delivers no rows.
    std::optional<StreamReader> reader_;
    std::vector<uint8_t> line_; // all planes of a row
    std::vector<uint8_t> coded_;
};

// ---- Reading

void PcxFormat::ReadInfo() {
    uint8_t head[kHeaderSize];
    StreamReader(stream, 0, kHeaderSize).ReadAll(head, sizeof head);
    const ByteView view(head);
    hasRuns_ = view.U8(2) != 0;
    planeBits_ = view.U8(3);
    planeCount_ = view.U8(65);
    lineBytes_ = view.U16(66);
    // The head holds the first and last column, both inside the picture: 0 and 639 give 640.
    // Corners in the wrong order give 0 or less and are refused below.
    info.width = view.U16(8) - view.U16(4) + 1;
    info.height = view.U16(10) - view.U16(6) + 1;
    resolution_ = {view.U16(12), view.U16(14)};
    const int total = planeBits_ * planeCount_;
    // UnpackRow has a branch for these layouts and no others.
    const bool isKnown = (planeCount_ == 1 && (planeBits_ == 1 || planeBits_ == 4 || planeBits_ == 8)) ||
                         (planeCount_ == 4 && planeBits_ == 1) || (planeCount_ == 3 && planeBits_ == 8);
    // UnpackRow takes width pixels from each plane without looking at the line's length, so the
    // line must be long enough. Ten pixels of 1 bit need 10 bits, which a line of 2 bytes covers.
    if (!isKnown || info.width <= 0 || info.height <= 0 ||
        lineBytes_ * 8 < static_cast<size_t>(info.width) * planeBits_)
        throw CodedError(kErrorUnsupported);
    // Counts whole lines with their padding, since that is what the runs must fill, and does so
    // before line_ is sized.
    CheckSize(static_cast<int64_t>(lineBytes_) * planeCount_ * info.height, kMostOfRunLengths);

    // Pixels of 1 and 4 bits are handed out as one byte each.
    info.bits = std::max(total, 8);
    info.channelCount = 1;
    if (total == 24)
        info.colorModel = kColorRgb;
    else if (view.U16(68) <= 1 && view.U8(1) != 3)
        ReadPalette(view);
    else
        info.colorModel = kColorGrey;
    info.request = 0;
    reader_.emplace(stream, kHeaderSize);
    line_.resize(lineBytes_ * planeCount_);
}

// The colours come from one of three places: 8 bits from the end of the file, 4 bits from the
// head, and 1 bit from the black and white set here at the start.
void PcxFormat::ReadPalette(const ByteView& head) {
    const int total = planeBits_ * planeCount_;
    info.colorModel = kColorPalette;
    info.hasPalette = 1;
    // 2, 16 or 256 entries for 1, 4 or 8 bits, so colors is large enough for the largest.
    info.paletteCount = 1 << total;
    uint8_t colors[256 * 3] = {0, 0, 0, 255, 255, 255};
    if (total == 8) {
        // The 256 colours are the last 768 bytes of the file, found from its end because the
        // length of the coded rows is not known here.
        const int64_t end = stream->seek(stream, 0, 2);
        StreamReader(stream, end - 768, 768).ReadOrZero(colors, 768);
    } else if (total == 4) {
        std::memcpy(colors, head.Part(16, 48).data(), 48);
    }
    // The file has red first, PaletteColor blue.
    for (int i = 0; i < info.paletteCount; i++)
        info.palette[i] = {colors[3 * i + 2], colors[3 * i + 1], colors[3 * i], 0};
}

void PcxFormat::StartReadImage(RowFormat& rows) {
    CopyPalette(rows);
    rows.rowStep = static_cast<int32_t>(line_.size());
    // Decoding keeps no row number, so going back to the first byte behind the head is all it
    // takes to begin with the top row.
    if (reader_)
        reader_->Seek(kHeaderSize);
}

// Runs end with the row. What a cut file lacks is 0.
void PcxFormat::DecodeRow() {
    // Without runs the planes lie in the file just as line_ holds them.
    if (!hasRuns_) {
        reader_->ReadOrZero(line_.data(), line_.size());
        return;
    }
    // The loop covers all planes of the row at once, so a run may pass from one plane into the
    // next.
    size_t at = 0;
    while (at < line_.size()) {
        int value = reader_->Next();
        size_t run = 1;
        if (value >= kRunMark) {
            // 0xC5 followed by 7 gives five bytes of 7. A run longer than the rest of the row is
            // cut, or memset would write past line_. A length of 0 uses up its value byte and adds
            // nothing.
            run = std::min<size_t>(value & 0x3F, line_.size() - at);
            value = reader_->Next();
        }
        // A negative value is the end of the data. It is below kRunMark, so this one test serves
        // both an end before a run and an end between its mark and its value.
        if (value < 0) {
            std::fill(line_.begin() + at, line_.end(), uint8_t{0});
            return;
        }
        std::memset(line_.data() + at, value, run);
        at += run;
    }
}

void PcxFormat::UnpackRow(uint8_t* to) const {
    const uint8_t* from = line_.data();
    const int width = info.width;
    // The planes come in the order red, green, blue, and the caller gets blue first.
    if (planeCount_ == 3) {
        for (int i = 0; i < width; i++, to += 3) {
            to[0] = from[2 * lineBytes_ + i];
            to[1] = from[lineBytes_ + i];
            to[2] = from[i];
        }
    } else if (planeBits_ == 8) {
        std::memcpy(to, from, width);
    } else {
        // Grey pixels are levels, palette pixels indices.
        const int total = planeBits_ * planeCount_;
        // Stretches grey to the full range: 4 bits give 255 / 15 = 17, so 15 becomes 255, and 1
        // bit gives 255. Indices must stay as they are, hence the factor 1.
        const int level = info.colorModel == kColorGrey ? 255 / ((1 << total) - 1) : 1;
        for (int i = 0; i < width; i++) {
            int pixel = 0;
            if (planeBits_ == 4) {
                // The left pixel of a pair is in the high half of the byte.
                pixel = i % 2 ? from[i / 2] & 15 : from[i / 2] >> 4;
            } else {
                // Plane 0 gives the lowest bit of the index, plane 3 the highest. Within a plane
                // the leftmost pixel is the top bit: pixel 10 is bit 5 of byte 1.
                for (int plane = 0; plane < planeCount_; plane++)
                    pixel |= (from[plane * lineBytes_ + i / 8] >> (7 - i % 8) & 1) << plane;
            }
            to[i] = static_cast<uint8_t>(pixel * level);
        }
    }
}

int PcxFormat::ReadRows(int count, uint8_t* const* planes, int step) {
    if (!reader_)
        return 0;
    // Rows come in file order from wherever the reader stands; a row cannot be asked for by
    // number.
    for (int i = 0; i < count; i++) {
        DecodeRow();
        UnpackRow(RowOf(planes, 0, i, step));
    }
    return count;
}

// ---- Writing

bool IsBlackAndWhite(const ImageInfo& info) {
    const PaletteColor& a = info.palette[0];
    const PaletteColor& b = info.palette[1];
    const auto isAll = [](const PaletteColor& color, int level) {
        return color.blue == level && color.green == level && color.red == level;
    };
    // Either order of the two colours will do, but both must be exact: a near black keeps the
    // picture at 8 bits.
    return info.hasPalette && info.paletteCount == 2 &&
           ((isAll(a, 0) && isAll(b, 255)) || (isAll(a, 255) && isAll(b, 0)));
}

void PcxFormat::CreateImage(const ImageCreateInfo& picture, WriteLayout& layout) {
    // The head has 16 bits for each corner.
    if ((picture.bits != 8 && picture.bits != 24) || picture.width > 0xFFFF || picture.height > 0xFFFF)
        throw CodedError(kErrorUnsupported);
    TakePicture(picture);

    const size_t width = info.width;
    planeCount_ = info.bits == 24 ? 3 : 1;
    planeBits_ = 8;
    // Lines have an even length: a width of 5 takes 6 bytes.
    lineBytes_ = (width + 1) & ~size_t{1};
    // One bit can only be black or white: readers have no other colours for it.
    if (info.bits == 8 && IsBlackAndWhite(info)) {
        planeBits_ = 1;
        // Whole 16 bit words: 10 pixels take 2 bytes, 17 take 4.
        lineBytes_ = (width + 15) / 8 & ~size_t{1};
        inverted_ = info.palette[1].blue < info.palette[0].blue;
    } else if (info.bits == 8 && info.hasPalette && info.paletteCount == 16) {
        // Just 16 colours, neither fewer nor more; any other palette stays at 8 bits.
        planeBits_ = 4;
        // Two pixels a byte, rounded up to even: 5 pixels need 3 bytes and get 4.
        lineBytes_ = ((width + 1) / 2 + 1) & ~size_t{1};
    }
    // Rounding up can pass the limit that the width kept: 65535 pixels of 8 bits become 65536
    // bytes, which the head cannot hold.
    if (lineBytes_ > 0xFFFF)
        throw CodedError(kErrorUnsupported);
    // A line_ that is not empty is the sign for StartWriteImage and WriteRows that this has run.
    // The padding byte of an odd width keeps the 0 it gets here.
    line_.resize(lineBytes_ * planeCount_);
    layout.rowStep = static_cast<int32_t>(line_.size());
}

void PcxFormat::StartWriteImage() {
    if (line_.empty())
        throw CodedError(kErrorUnsupported);
    // ReadInfo takes a kind up to 1 as a palette, so grey of 8 bits must say 2.
    const int paletteKind = info.bits == 24 ? 0 : planeBits_ == 8 && !info.hasPalette ? 2 : 1;
    ByteRecord head;
    head.U8(kMark).U8(5).U8(1).U8(planeBits_);
    // The last column and row, not the size: a width of 640 is stored as 639.
    head.U16(0).U16(0).U16(info.width - 1).U16(info.height - 1);
    head.U16(std::clamp(resolution_.x, 0, 0xFFFF)).U16(std::clamp(resolution_.y, 0, 0xFFFF));
    const int colors = planeBits_ == 4 ? 16 : inverted_ ? 2 : 0;
    for (int i = 0; i < colors; i++) {
        // Swaps the pair so that black comes first, to go with the bits PackRow flips.
        const PaletteColor& color = info.palette[inverted_ ? 1 - i : i];
        head.U8(color.red).U8(color.green).U8(color.blue);
    }
    // 16 bytes of fields and up to 48 of colours come before this, so the planes always land at
    // byte 64 + 1, where ReadInfo looks for them.
    head.Zeros(64 - head.Size());
    head.U8(0)
        .U8(planeCount_)
        .U16(static_cast<uint32_t>(lineBytes_))
        .U16(paletteKind)
        .U16(600)
        .U16(800)
        .Zeros(54);
    WriteToStream(stream, head.Get());
}

void PcxFormat::PackRow(const uint8_t* from) {
    const int width = info.width;
    if (planeCount_ == 3) {
        for (int i = 0; i < width; i++, from += 3) {
            line_[i] = from[2];
            line_[lineBytes_ + i] = from[1];
            line_[2 * lineBytes_ + i] = from[0];
        }
    } else if (planeBits_ == 8) {
        std::memcpy(line_.data(), from, width);
    } else {
        // The pixels below are put in with OR, so what the row before left must go.
        std::fill(line_.begin(), line_.end(), uint8_t{0});
        for (int i = 0; i < width; i++) {
            if (planeBits_ == 4)
                line_[i / 2] |= (from[i] & 15) << (i % 2 ? 0 : 4);
            else
                line_[i / 8] |= ((from[i] ^ int{inverted_}) & 1) << (7 - i % 8);
        }
    }
}

// Called for one plane of one row at a time, so no run crosses a plane or row end.
void PcxFormat::AppendRuns(std::span<const uint8_t> line) {
    for (size_t at = 0; at < line.size();) {
        size_t end = at + 1;
        // Six bits hold no more than 63: a hundred equal bytes become runs of 63 and 37.
        while (end < line.size() && line[end] == line[at] && end - at < 63)
            end++;
        // A single byte below 0xC0 stands for itself. A single 0xC5 would be read as a run, so it
        // is written as 0xC1 0xC5.
        if (end - at > 1 || line[at] >= kRunMark)
            coded_.push_back(static_cast<uint8_t>(kRunMark + (end - at)));
        coded_.push_back(line[at]);
        at = end;
    }
}

int PcxFormat::WriteRows(int count, uint8_t* const* planes, int step) {
    // Refuses the whole call before a byte is written. The sum is made in 64 bits so that a huge
    // count cannot wrap.
    if (line_.empty() || row_ + int64_t{count} > info.height)
        throw CodedError(kErrorWrite);
    for (int i = 0; i < count; i++) {
        PackRow(RowOf(planes, 0, i, step));
        for (int plane = 0; plane < planeCount_; plane++)
            AppendRuns(std::span(line_).subspan(plane * lineBytes_, lineBytes_));
        row_++;
        // The palette follows the last row at once, since ReadPalette looks for it at the end of
        // the file. Grey without a palette gets an even ramp.
        if (row_ == info.height && planeCount_ == 1 && planeBits_ == 8) {
            coded_.push_back(12);
            for (int k = 0; k < 256; k++) {
                const auto grey = static_cast<uint8_t>(k);
                const PaletteColor color =
                    info.hasPalette ? info.palette[k] : PaletteColor{grey, grey, grey, 0};
                coded_.insert(coded_.end(), {color.red, color.green, color.blue});
            }
        }
        // The last row of a call flushes too, so no coded bytes wait between calls.
        if (coded_.size() >= kBatchBytes || i + 1 == count) {
            WriteToStream(stream, coded_);
            coded_.clear();
        }
    }
    return count;
}

} // namespace

// Null means that the format or the stream is not for this plug. The stream is looked at for
// reading only, as one to be written has no mark yet.
PlugInstance* GetPcxPlug(ZelIOStream* stream, int32_t mode, int32_t format) {
    if (format != kFormatAny && format != kFormatPcx)
        return nullptr;
    if (mode == kPlugRead && !BeginsWith(stream, "\n", kHeaderSize))
        return nullptr;
    return MakePlug<PcxFormat>(stream, mode);
}
