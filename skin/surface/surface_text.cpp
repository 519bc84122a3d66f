// Layouts of the first version get the plain text calls, all others smooth text. Both render white on black,
// and the brightness becomes the mask.
#include "skin/surface/surface_text.h"

#include "platform/drawing/bitmaps.h"
#include "platform/drawing/device_contexts.h"
#include "platform/numbers.h"
#include "platform/windows/window_painting.h"
#include "skin/surface/configuration.h"
#include "skin/surface/ellipsis.h"
#include "skin/surface/surface.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <memory>
#include <unordered_map>
#include <vector>

namespace {

// Attributes of a font record.
constexpr int kBold = 0, kItalic = 1, kUnderline = 2, kStrikeOut = 3, kAlignment = 4, kCharacterSet = 5;
// Values of the alignment.
constexpr int kRight = 1, kCentre = 2;

// The width that stands for no limit when a text is measured. MeasureCache treats an entry with
// this limit specially, so the same value must be used wherever the natural width is wanted.
constexpr int kUnlimited = 32767;

// The drawing calls want an int. A plain pointer is counted up to its terminator and must not be
// null.
int LengthOf(std::u16string_view text) {
    return static_cast<int>(text.size());
}

struct DeleteFormat {
    void operator()(GpStringFormat* format) const { GdipDeleteStringFormat(format); }
};
using Format = std::unique_ptr<GpStringFormat, DeleteFormat>;

// Trimming starts as none, and callers that want an ellipsis set it afterwards. With a mnemonic
// the ampersand underlines the next letter, otherwise it is shown as it is.
Format NewFormat(int flags, bool hasMnemonic) {
    GpStringFormat* format = nullptr;
    GdipCreateStringFormat(flags, 0, &format);
    GdipSetStringFormatHotkeyPrefix(format, hasMnemonic ? HotkeyPrefixShow : HotkeyPrefixNone);
    GdipSetStringFormatTrimming(format, StringTrimmingNone);
    return Format(format);
}

// ---- Known sizes. The layout asks for the same texts again and again.

class MeasureCache {
public:
    // Where the whole text has room, more room changes nothing.
    const SIZE* Find(const std::string& key, int limit) const {
        // A text measured without limit as 120 wide also answers for a limit of 120 or 300. For
        // 100 it may wrap, so that limit needs an entry of its own. An entry made with any other
        // limit answers only for exactly that limit.
        const auto known = sizes_.find(key);
        if (known != sizes_.end())
            for (const Entry& entry : known->second)
                if (entry.limit == limit || (entry.limit == kUnlimited && entry.size.cx <= limit))
                    return &entry.size;
        return nullptr;
    }
    // The pointer that Find returned may be invalid after this call, because the entries move or
    // are dropped.
    void Add(const std::string& key, int limit, SIZE size) {
        // A full cache is emptied at once. That costs new measuring but needs no record of use.
        if (sizes_.size() >= kMostTexts)
            sizes_.clear();
        std::vector<Entry>& entries = sizes_[key];
        // The oldest limit of the text makes room, even if it is the unlimited one.
        if (entries.size() >= kMostLimits)
            entries.erase(entries.begin());
        entries.push_back({limit, size});
    }

private:
    struct Entry {
        int limit;
        SIZE size;
    };
    static constexpr size_t kMostTexts = 2000;
    static constexpr size_t kMostLimits = 8;
    std::unordered_map<std::string, std::vector<Entry>> sizes_;
};

// One cache for all surfaces. That works because the key contains the font and the modes, not only
// the text.
MeasureCache& Known() {
    static MeasureCache cache;
    return cache;
}

} // namespace

// True if right to left is configured, the font can reorder, and at least one character is
// strongly right to left. Without a context the question about the font is skipped. Null or empty
// text gives false.
bool NeedsRightToLeft(const char16_t* text, HDC context) {
    if (!text || !ConfiguredValue(kConfigRightToLeft) ||
        (context && !(GetFontLanguageInfo(context) & GCP_REORDER)))
        return false;
    const int length = LengthOf(text);
    std::vector<WORD> types(length);
    return GetStringTypeExW(LOCALE_SYSTEM_DEFAULT, CT_CTYPE2, text, length, types.data()) &&
           std::ranges::find(types, C2_RIGHTTOLEFT) != types.end();
}

SurfaceText::~SurfaceText() {
    // The smooth graphics were made on context_, so they go before it does.
    DropSmoothFont();
    if (context_) {
        // A font cannot be deleted while it is selected. Selecting the stock font returns the
        // surface's own one, which is then free to be deleted.
        DeleteObject(SelectObject(context_, GetStockObject(SYSTEM_FONT)));
        DeleteDC(context_);
    }
}

// ---- Style

void SurfaceText::SetStyle(const TextStyleRequest& request) {
    // Zeroed first, because the whole record is compared byte by byte below.
    FontRecord wanted = {};
    Send(request.text, kTextGetFont, 0, &wanted);
    // The alignment makes no other font.
    const uint8_t alignment = std::exchange(wanted.attributes[kAlignment], font_.attributes[kAlignment]);
    // At this point wanted carries the old alignment, so a change of alignment alone compares as
    // equal. The first call builds the font in any case, as there is no context yet.
    if (!context_ || std::memcmp(&wanted, &font_, sizeof(font_)) != 0) {
        font_ = wanted;
        BuildFont();
    }
    // The requested alignment is put back even if the font stayed the same, since measuring and
    // drawing read it from font_.
    font_.attributes[kAlignment] = alignment;
    // The modes must be set before the measuring below, which uses them and puts them into the
    // cache key.
    lineMode_ = request.lineMode;
    hasEllipsis_ = request.ellipsis != 0;
    if (request.widths) {
        // Asks once without a limit and once with a single pixel. The result holds the least width
        // in cx and the natural width in cy, and the least is never above the natural one. With 40
        // and 180 the answer is {40, 180}.
        SIZE greatest = {kUnlimited, 0}, least = {1, 0};
        Measure(request.text, &greatest);
        Measure(request.text, &least);
        *request.widths = {std::min(least.cx, greatest.cx), greatest.cx};
    }
}

LOGFONTW ToDesktopFont(const FontRecord& font) {
    LOGFONTW record = {};
    // A negative height asks for the height of the characters, a positive one for that of the
    // whole cell.
    record.lfHeight = -font.height;
    record.lfWeight = font.attributes[kBold] ? FW_BOLD : FW_NORMAL;
    record.lfItalic = font.attributes[kItalic];
    record.lfUnderline = font.attributes[kUnderline];
    record.lfStrikeOut = font.attributes[kStrikeOut];
    record.lfCharSet = font.attributes[kCharacterSet];
    // Copies one unit less than there is room for, so the zeroed last unit ends the name.
    std::copy_n(font.face, LF_FACESIZE - 1, record.lfFaceName);
    return record;
}

void SurfaceText::BuildFont() {
    const LOGFONTW record = ToDesktopFont(font_);
    const bool isFirst = !context_;
    if (isFirst)
        context_ = CreateCompatibleDC(nullptr);
    // The smooth objects are added to the plain font and do not replace it. The graphics are made
    // once and kept, and the font is made anew on each change.
    if (ConfiguredValue(kConfigLayoutVersion)) {
        if (!graphics_ && GdipCreateFromHDC(context_, &graphics_) == Ok)
            GdipSetTextRenderingHint(graphics_, TextRenderingHintAntiAliasGridFit);
        GdipDeleteFont(std::exchange(smoothFont_, nullptr));
        // GDI+ refuses fonts that are not TrueType. Then both smooth objects go, IsSmooth() turns
        // false, and the text is drawn by the plain calls.
        if (GdipCreateFontFromLogfontW(context_, &record, &smoothFont_) != Ok || !smoothFont_)
            DropSmoothFont();
    }
    // The plain font is selected in either case: it is the fallback, and NeedsRightToLeft asks the
    // context about it.
    const HGDIOBJ old = SelectObject(context_, CreateFontIndirectW(&record));
    // On the first call the old font is the one the new context came with and is not ours to
    // delete. Later it is the font of the call before.
    if (!isFirst)
        DeleteObject(old);
}

// May be called repeatedly or with only one of the two present, because each pointer is null after
// its object is deleted.
void SurfaceText::DropSmoothFont() {
    if (smoothFont_)
        GdipDeleteFont(std::exchange(smoothFont_, nullptr));
    if (graphics_)
        GdipDeleteGraphics(std::exchange(graphics_, nullptr));
}

// Reads the configuration on every call, so a smooth font that still exists is not used once the
// layout version is zero.
bool SurfaceText::IsSmooth() const {
    return smoothFont_ && ConfiguredValue(kConfigLayoutVersion);
}

UINT SurfaceText::PlainFlags(ZelObject text) const {
    // With this flag a last line that fits only in part is not drawn.
    UINT flags = DT_EDITCONTROL;
    if (!Send(text, kTextHasMnemonic))
        flags |= DT_NOPREFIX;
    // A single line expands tabs only if it has no ellipsis. A line mode that is not named here
    // wraps at words.
    if (lineMode_ == kLineSingle)
        flags |= DT_SINGLELINE | (hasEllipsis_ ? DT_END_ELLIPSIS : DT_EXPANDTABS);
    else if (lineMode_ == kLinesUnwrapped || lineMode_ == kLastLineMode)
        flags |= DT_EXPANDTABS;
    else
        flags |= DT_WORDBREAK | DT_EXPANDTABS;
    const int alignment = font_.attributes[kAlignment];
    return flags | (alignment == kRight ? DT_RIGHT : alignment == kCentre ? DT_CENTER : DT_LEFT);
}

// ---- Measuring

bool SurfaceText::Measure(ZelObject text, SIZE* size) {
    // There is no context before the first SetStyle, so measuring fails until then.
    if (!context_ || !size)
        return false;
    // Zero and negative limits count as one pixel.
    size->cx = std::max(size->cx, 1);
    const char16_t* units = Send(text, kTextPeek);
    if (!units)
        units = u"";

    // The key must hold everything that can change the result, or a text would get the size of
    // another style. The alignment is part of it too, as it lies inside font_.
    std::string key(reinterpret_cast<const char*>(&font_), sizeof(font_));
    // The line mode starts at bit 4, and below it come ellipsis, smooth, mnemonic and right to
    // left. Line mode 1 with an ellipsis alone gives 16 + 8 = 24.
    key += static_cast<char>(lineMode_ << 4 | hasEllipsis_ << 3 | IsSmooth() << 2 |
                             (Send(text, kTextHasMnemonic) != 0) << 1 |
                             (ConfiguredValue(kConfigRightToLeft) != 0));
    key.append(reinterpret_cast<const char*>(units), sizeof(char16_t) * LengthOf(units));
    // Kept aside because the result overwrites size, while the cache needs the limit that was
    // asked for.
    const int limit = size->cx;
    if (const SIZE* known = Known().Find(key, limit)) {
        *size = *known;
        return true;
    }
    *size = IsSmooth() ? MeasureSmooth(text, units, limit) : MeasurePlain(text, units, limit);
    // An empty text takes no width but keeps the measured height.
    if (!*units)
        size->cx = 0;
    Known().Add(key, limit, *size);
    return true;
}

// DT_CALCRECT draws nothing. It changes the box to what the text needs, which may be wider than
// the limit if a word does not fit.
SIZE SurfaceText::MeasurePlain(ZelObject text, const char16_t* units, int limit) const {
    RECT box = {0, 0, limit, 0};
    DrawTextW(context_, units, LengthOf(units), &box, PlainFlags(text) | DT_CALCRECT);
    return {box.right - box.left, box.bottom - box.top};
}

SIZE SurfaceText::MeasureSmooth(ZelObject text, const char16_t* units, int limit) const {
    const bool isReversed = NeedsRightToLeft(units, context_);
    const Format format =
        NewFormat(StringFormatFlagsLineLimit | (lineMode_ == kLineSingle ? StringFormatFlagsNoWrap : 0),
                  Send(text, kTextHasMnemonic));
    const int alignment = font_.attributes[kAlignment];
    // Near and far follow the reading direction, so the far side is chosen if exactly one of right
    // alignment and reversed reading holds.
    GdipSetStringFormatAlign(format.get(), alignment == kCentre                  ? StringAlignmentCenter
                                           : (alignment == kRight) != isReversed ? StringAlignmentFar
                                                                                 : StringAlignmentNear);
    if (hasEllipsis_)
        GdipSetStringFormatTrimming(format.get(), alignment == kCentre ? StringTrimmingEllipsisPath
                                                                       : StringTrimmingEllipsisCharacter);
    // A height of zero leaves the number of lines open.
    const GpRectF layout = {0, 0, static_cast<float>(limit), 0};
    GpRectF box = {};
    GdipMeasureString(graphics_, units, LengthOf(units), smoothFont_, &layout, format.get(), &box, nullptr,
                      nullptr);
    // The width is rounded up and the height gets a spare pixel before its fraction is dropped:
    // 33.2 by 17.4 becomes 34 by 18.
    return {static_cast<LONG>(std::ceil(box.Width)), static_cast<LONG>(box.Height + 1)};
}

// ---- Rendering

namespace {

void SetPicture(ZelObject block, SIZE size, uint32_t type, const void* data, int plane) {
    // A picture with a plane other than zero has one byte for each pixel, so its row length equals
    // its width. The record and the data belong to the callers and last only until they return.
    PictureRecord record = {sizeof(record), size.cx, size.cy, type, data, plane, plane ? size.cx : 0};
    const CanvasSetting setting = {kCanvasPicture, Word(&record)};
    Send(block, kCanvasSet, 1, &setting);
}

// Whether some of the text does not show, so that a tooltip should.
bool IsCut(ZelObject block, SIZE box) {
    // For a single line the natural width, in cy, decides first: 180 in a box of 150 is cut.
    // Otherwise the box is compared with the part of the block that is visible.
    if (SIZE widths = {}; Send(block, kTextGetLineBreak) == kLineSingle) {
        Send(block, kTextBlockGetWidths, 0, &widths);
        if (widths.cy > box.cx)
            return true;
    }
    RECT visible = {};
    Send(block, kTextBlockGetVisible, 0, &visible);
    return box.cx > visible.right - visible.left || box.cy > visible.bottom - visible.top;
}

} // namespace

// Gives the block two pictures of the same size, first the colour as a solid one, then the shape
// of the letters as its alpha. Text, colour and mnemonic come from the block, but font, line mode
// and ellipsis are those of the last SetStyle, which therefore has to come first.
bool SurfaceText::Render(ZelObject block, SIZE box) {
    const char16_t* units = Send(block, kTextPeek);
    if (!context_ || !units || box.cx <= 0 || box.cy <= 0)
        return false;
    uint32_t color = 0;
    Send(block, kTextGetColor, 0, &color);
    color &= 0xFFFFFF;
    SetPicture(block, box, kClassSolidImage, &color, kPlaneColor);

    BITMAPINFO info = {};
    // The negative height puts the top row first, so that rows of the bitmap and of the mask have
    // the same number.
    info.bmiHeader = {sizeof(info.bmiHeader), box.cx, -box.cy, 1, 24, BI_RGB, 0, 0, 0, 0, 0};
    void* pixels = nullptr;
    const HBITMAP bitmap = CreateDIBSection(nullptr, &info, DIB_RGB_COLORS, &pixels, nullptr, 0);
    if (!bitmap)
        return false;
    const HGDIOBJ before = SelectObject(context_, bitmap); // all black
    SetBkMode(context_, TRANSPARENT);
    if (IsSmooth())
        DrawSmooth(block, units, box);
    else
        DrawPlain(block, units, box);
    Send(block, kTextBlockSetCut, IsCut(block, box));

    std::vector<uint8_t> mask(static_cast<size_t>(box.cx) * box.cy);
    // Rows of a bitmap are padded to four bytes: five pixels take 15 bytes and the next row starts
    // at 16. The mask has no padding.
    const size_t stride = RowStride<size_t>(box.cx);
    for (int y = 0; y < box.cy; y++) {
        const uint8_t* from = static_cast<const uint8_t*>(pixels) + y * stride;
        uint8_t* to = &mask[static_cast<size_t>(y) * box.cx];
        // The bytes lie as blue, green, red. The weights 28, 151 and 77 add up to 256, so white
        // gives exactly 255 and black 0.
        for (int x = 0; x < box.cx; x++, from += 3)
            to[x] = static_cast<uint8_t>((from[1] * 151 + from[2] * 77 + from[0] * 28) >> 8);
    }
    // The bitmap has to leave the context before it can be deleted.
    SelectObject(context_, before);
    DeleteObject(bitmap);
    SetPicture(block, box, kClassPixelImage, mask.data(), kPlaneAlpha);
    return true;
}

void SurfaceText::DrawPlain(ZelObject block, const char16_t* units, SIZE size) const {
    UINT flags = PlainFlags(block);
    std::u16string text = units;
    const int alignment = font_.attributes[kAlignment];
    // A text at the right is cut at its start, so that its end stays readable, unless right to
    // left is configured.
    const bool startsFar = alignment == kRight && !ConfiguredValue(kConfigRightToLeft);
    if (NeedsRightToLeft(units, context_)) {
        flags |= DT_RTLREADING;
    } else if (lineMode_ == kLineSingle && hasEllipsis_ && (startsFar || alignment == kCentre)) {
        // The flag must go before width is used, which reads flags by reference. With it the
        // measured part would be shortened itself and would seem to fit.
        flags &= ~DT_END_ELLIPSIS;
        const auto width = [&](std::u16string_view part) {
            RECT box = {0, 0, size.cx, size.cy};
            DrawTextW(context_, part.data(), LengthOf(part), &box, flags | DT_CALCRECT);
            return static_cast<int>(box.right - box.left);
        };
        text =
            alignment == kCentre ? CutAroundMiddle(units, size.cx, width) : CutStart(units, size.cx, width);
    }
    // White on the black bitmap makes the brightness of a pixel the share that a letter covers.
    SetTextColor(context_, RGB(255, 255, 255));
    RECT box = {0, 0, size.cx, size.cy};
    DrawTextW(context_, text.c_str(), -1, &box, flags);
}

void SurfaceText::DrawSmooth(ZelObject block, const char16_t* units, SIZE size) const {
    const bool isReversed = NeedsRightToLeft(units, context_);
    const bool isSingle = lineMode_ == kLineSingle;
    const bool hasMnemonic = Send(block, kTextHasMnemonic);
    const int alignment = font_.attributes[kAlignment];
    std::u16string text = units;
    // GDI+ trimming does not cut at the start, so a single line at the right is shortened here,
    // under the same conditions as in DrawPlain.
    if (!isReversed && hasEllipsis_ && isSingle && alignment == kRight &&
        !ConfiguredValue(kConfigRightToLeft)) {
        const Format line = NewFormat(StringFormatFlagsLineLimit | StringFormatFlagsNoWrap, hasMnemonic);
        text = CutStart(units, size.cx, [&](std::u16string_view part) {
            // The part is measured without a limit in width, since the cut needs its real width
            // for the comparison with the box.
            const GpRectF layout = {0, 0, kUnlimited, static_cast<float>(size.cy)};
            GpRectF box = {};
            GdipMeasureString(graphics_, part.data(), LengthOf(part), smoothFont_, &layout, line.get(), &box,
                              nullptr, nullptr);
            return static_cast<int>(std::ceil(box.Width));
        });
    }

    const Format format =
        NewFormat(StringFormatFlagsLineLimit | (isReversed ? StringFormatFlagsDirectionRightToLeft : 0) |
                      (isSingle ? StringFormatFlagsNoWrap : 0),
                  hasMnemonic);
    // These two values are for centred text, which loses its middle and keeps both ends. Other
    // alignments replace both.
    int side = StringAlignmentCenter;
    int trimming = StringTrimmingEllipsisPath;
    if (alignment != kCentre) {
        side = (alignment == kRight) != isReversed ? StringAlignmentFar : StringAlignmentNear;
        // The start of a text on the right is cut already.
        trimming = alignment == kRight && !isReversed && !ConfiguredValue(kConfigRightToLeft)
                       ? StringTrimmingNone
                       : StringTrimmingEllipsisCharacter;
    }
    GdipSetStringFormatAlign(format.get(), side);
    // Without an ellipsis the format keeps the trimming none that NewFormat gave it.
    if (hasEllipsis_)
        GdipSetStringFormatTrimming(format.get(), trimming);
    GpSolidFill* white = nullptr;
    GdipCreateSolidFill(0xFFFFFFFF, &white);
    const GpRectF layout = {0, 0, static_cast<float>(size.cx), static_cast<float>(size.cy)};
    GdipDrawString(graphics_, text.c_str(), -1, smoothFont_, &layout, format.get(), white);
    GdipDeleteBrush(white);
}
