// Encapsulated PostScript, written only: a short program and the pixels as hexadecimal text.
#include "codec/bytes.h"
#include "codec/format_plug.h"
#include "codec/plugins/pack.h"

#include <string>

namespace {

constexpr int64_t kMostPixels = 900000000;
// 60 digits are 30 bytes, or ten colour pixels. It must be even, since AppendByte adds two digits
// at a time and tests for equality.
constexpr int kLineDigits = 60;
// Counts characters of text, which is twice the pixel bytes and the line ends.
constexpr size_t kBatchBytes = 256 * 1024;

// StartWriteImage writes the program, and WriteRows then adds the digits. Lines of digits run on
// across rows and calls, so the place in the line and the row number are kept between calls.
class EpsFormat : public Format {
public:
    static constexpr int32_t kOnlyError = kErrorUnsupported;
    static constexpr SaveListEntry kSaveList[] = {{kColorRgb, 24}, {kColorGrey, 8}};

    using Format::Format;

    void CreateImage(const ImageCreateInfo& picture, WriteLayout&) {
        if (picture.bits != 8 && picture.bits != 24)
            throw CodedError(kErrorUnsupported);
        TakePicture(picture);
    }
    void CreateLayer(const RowFormat&, WriteLayout&) {}
    // Items are accepted and dropped; nothing of them reaches the file.
    bool AddImageInfo(int32_t, const void*, int32_t) { return true; }
    bool AddLayerInfo(int32_t, const void*, int32_t) { return true; }
    void StartWriteImage();
    int WriteRows(int count, uint8_t* const* planes, int step);

private:
    void AppendByte(uint8_t value);

    std::string text_;
    int lineDigits_ = 0;
    int row_ = 0;
};

void EpsFormat::StartWriteImage() {
    // Multiplied in 64 bits: 50000 x 50000 is 2.5 billion and would not fit into an int.
    if (info.width == 0 || int64_t{info.width} * info.height > kMostPixels)
        throw CodedError(kErrorUnsupported);
    const std::string width = std::to_string(info.width), height = std::to_string(info.height);
    const bool isColor = info.bits == 24;
    std::string program;
    const auto add = [&](const std::string& line) { program += line + "\r\n"; };
    add("%!PS-Adobe-3.0 EPSF-3.0");
    add("%%Creator: Velsora Lumicrafter Version 2.0");
    add("%%Pages: 1");
    add("%%BoundingBox: 0 0 " + width + " " + height);
    if (isColor)
        add("%%LanguageLevel: 2");
    add("%%EndComments");
    add("%%EndProlog");
    add("%%Page: 1 1");
    // A buffer that is filled again and again until the picture is complete, so its size need not
    // match a row. readhexstring passes over line ends, so these may fall anywhere.
    add("/picstr 192 string def");
    add("gsave");
    add("/cols " + width + " def");
    add("/rows " + height + " def");
    // One point a pixel.
    add("72 65536 mul 4718592 div dup");
    // The factor on the stack is 72 * 65536 / 4718592 = 1, so the unit square grows to the width
    // and height that the bounding box names.
    add("cols mul exch rows mul scale");
    add("cols rows 8");
    // The negative height turns the picture over: PostScript counts upwards, and the rows come
    // from the top.
    add("[cols 0 0 rows neg 0 rows]");
    add("{ currentfile picstr readhexstring pop }");
    if (isColor)
        add("false 3");
    // The operator reads its data from right behind its own line, so nothing may be written
    // between this and the first digits.
    add(isColor ? "colorimage" : "image");
    WriteToStream(stream, program.data(), program.size());
}

void EpsFormat::AppendByte(uint8_t value) {
    constexpr char kDigits[] = "0123456789ABCDEF";
    text_ += kDigits[value >> 4];
    text_ += kDigits[value & 15];
    lineDigits_ += 2;
    if (lineDigits_ == kLineDigits) {
        text_ += "\r\n";
        lineDigits_ = 0;
    }
}

// Rows come packed, whatever the step says.
int EpsFormat::WriteRows(int count, uint8_t* const* planes, int) {
    // Checked before anything is written, so a call with too many rows adds nothing to the file.
    if (row_ + int64_t{count} > info.height)
        throw CodedError(kErrorWrite);
    const uint8_t* from = planes[0];
    for (int i = 0; i < count; i++, row_++) {
        for (int x = 0; x < info.width; x++) {
            if (info.bits == 24) {
                // Pixels come with blue first, and the program expects red first.
                AppendByte(from[2]);
                AppendByte(from[1]);
                AppendByte(from[0]);
                from += 3;
            } else {
                AppendByte(*from++);
            }
        }
        // Ends a last line that is not full. Two rows of ten colour pixels fill two lines exactly
        // and need no further end.
        if (row_ + 1 == info.height && lineDigits_ > 0)
            text_ += "\r\n";
        // The end of a call also flushes, so no text is left waiting when the caller stops.
        if (text_.size() >= kBatchBytes || i + 1 == count) {
            const std::string text = std::exchange(text_, {});
            WriteToStream(stream, text.data(), text.size());
        }
    }
    return count;
}

} // namespace

PlugInstance* GetEpsPlug(ZelIOStream* stream, int32_t mode, int32_t format) {
    // Reading is refused, even when any format will do.
    if ((format != kFormatAny && format != kFormatEps) || mode == kPlugRead)
        return nullptr;
    return MakePlug<EpsFormat>(stream, mode);
}
