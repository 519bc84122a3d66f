/*
 * Sets a text record as a layer of one colour with the letters in its mask. RenderTextLayer picks
 * and loads the font, lets TextBlock break and measure the lines once, and draws that block for
 * the text and again for a shadow. BuildTextLayer makes each of the two, and MergeTwoLayers joins
 * them into one layer. Sizes and offsets are held to kSideLimit on the way, so that their sums
 * stay within 32 bits. TextBlock refers to the font, which must outlive it.
 */
#include "tools/text/text_renderer.h"

#include "platform/system/font_files.h"
#include "tools/base/blend_tables.h"
#include "tools/kernels/blurs.h"
#include "tools/text/font_face.h"
#include "tools/text/text_lines.h"

namespace tools {
namespace {

constexpr int32_t kSideLimit = 60000; // no layer is that long
constexpr int32_t kMostSoftness = 255;
constexpr char32_t kSymbolPage = 0xF000;

// The lines of a text in their font.
class TextBlock {
public:
    TextBlock(const FontFace& face, std::u32string text, const TextLayerRecord& record)
        : face_(face), alignment_(record.alignment) {
        // A symbol font has "A" (0x41) at 0xF041. The page is added to the letters only after
        // Wrapped and LinesOf, which look for plain spaces and CRs.
        const char32_t page = face.IsSymbolFont() && IsLatin(text) ? kSymbolPage : 0;
        if (record.wraps) // each line begins with a space
            text = Wrapped(text, record.wrapWidth - face.AdvanceOf(U' ' + page), [&](char32_t letter) {
                return LetterWidth{face.AdvanceOf(letter + page), face.InkEndOf(letter + page)};
            });
        int32_t top = 0;
        for (std::u32string& letters : LinesOf(text)) {
            for (char32_t& letter : letters)
                letter += page;
            LineBox box = face.Measure(letters);
            if (record.wraps) // spaces at a line's end may lie beyond the width
                box.width = box.inkEnd;
            // A line further down already has `top` rows above it for its accents, so only what
            // rises beyond those needs room at the top of the block.
            firstTop_ = std::max(firstTop_, std::min(box.inkAbove, kSideLimit) - top);
            top = std::min(top + LineStep(box), kSideLimit);
            // Heights add up in full although lines lie only LineStep apart, so the block is
            // taller than its last line needs. Each part is capped before it is added.
            size_ = {std::max(size_.cx, std::min(box.width, kSideLimit)),
                     std::min(size_.cy + std::min(box.height, kSideLimit), kSideLimit)};
            lines_.push_back({std::move(letters), box});
        }
        size_.cy = std::min(size_.cy + firstTop_, kSideLimit);
    }

    // No side counts beyond kSideLimit.
    SIZE Size() const { return size_; }

    void Draw(const KernelImage& coverage, POINT at) const {
        int32_t top = at.y + firstTop_;
        for (const auto& [letters, box] : lines_) {
            const int32_t room = size_.cx - box.width;
            const int32_t left = alignment_ == kTextCentred ? room / 2 : alignment_ == kTextRight ? room : 0;
            face_.Draw(letters, {at.x + left, top + box.baseline}, coverage);
            top += LineStep(box);
        }
    }

private:
    struct Line {
        std::u32string letters;
        LineBox box;
    };

    // Takes back the quarter that Measure adds to the font's height: boxes of 30 rows follow each
    // other every 24.
    static int32_t LineStep(const LineBox& box) { return box.height * 4 / 5; }

    const FontFace& face_;
    const int32_t alignment_;
    std::vector<Line> lines_;
    SIZE size_ = {1, 0};
    int32_t firstTop_ = 0; // makes room for what rises above the first line
};

struct Ink {
    COLORREF color;
    POINT offset = {};
    int32_t softness = 1; // the side of the box that blurs it
    int32_t opacity = kFullLevel;
};

// The layer is the text's size plus what the blur spreads. With a softness of 8 the text is drawn
// 3 pixels in and 4 remain behind it; the corner moves back by the same 3, so the letters stay at
// the ink's offset.
LooseLayer BuildTextLayer(const TextBlock& text, const Ink& ink, int32_t depth) {
    const int32_t taps = ink.softness, before = taps / 2, after = (taps - 1) / 2;
    const SIZE size = {text.Size().cx + taps - 1, text.Size().cy + taps - 1};
    const POINT corner = {ink.offset.x - after, ink.offset.y - after};
    LooseLayer layer = NewFilledLayer(RectAt(corner, size), depth,
                                      depth == kPixel8 ? LumaOfColor(ink.color) : ink.color & kWhite);
    ZelLayer* mask = AttachNewMask(layer, 0);
    // No levels are allocated until the mask exists.
    if (!mask)
        return nullptr;
    std::vector<uint8_t> levels(static_cast<size_t>(size.cx) * size.cy);
    const KernelImage coverage = {KernelKind::kMask, size.cx, size.cy, size.cx, levels.data()};
    text.Draw(coverage, {after, after});
    if (taps > 1 && !BoxFilter(coverage, coverage, {before, before, after, after}))
        return nullptr;
    // The opacity goes into the mask, so a shadow can be weaker than the text it is merged with.
    for (uint8_t& level : levels)
        level = static_cast<uint8_t>(ProductTable(ink.opacity, level));
    return WritePixels(mask, RectAt({}, size), levels.data(), size.cx) ? std::move(layer) : nullptr;
}

// Fails when either layer is missing, so a text is not set without the shadow it asks for.
LooseLayer MergeTwoLayers(LooseLayer upper, LooseLayer lower) {
    const OwnedPicture picture(zelCreatePicture(nullptr));
    if (!upper || !lower || !picture)
        return nullptr;
    const RECT both = Unite(RectOf(upper), RectOf(lower));
    SetPropertyOf(picture, kPictureWidth, WidthOf(both));
    SetPropertyOf(picture, kPictureHeight, HeightOf(both));
    SetPropertyOf(picture, kPictureBitsPerPixel, DepthOf(lower));
    // Both go in at index 1, so the lower one, inserted last, pushes the upper one above it. They
    // are moved so that their common corner is at 0, 0: a shadow at -40, -4 shifts both by 40, 4.
    // The merged layer gets the old place back below.
    for (ZelLayer* layer : {upper.release(), lower.release()}) {
        SetPropertyOf(layer, kLayerRect, Moved(RectOf(layer), -both.left, -both.top));
        zelInsertLayer(picture, layer, 1);
    }
    LooseLayer merged(zelMergeLayers(picture, 1, 1, nullptr, nullptr, 0, nullptr));
    return SetPropertyOf(merged, kLayerRect, both) ? std::move(merged) : nullptr;
}

// A softness of 0 or less counts as 1, which means no blur.
int32_t TapsOf(const TextLayerRecord& record) {
    return std::clamp(record.shadowSoftness, 1, kMostSoftness);
}

// Extreme offsets are clamped before blur and size are added to them, which could overflow
// otherwise.
Ink ShadowOf(const TextLayerRecord& record) {
    const auto within = [](int32_t offset) { return std::clamp(offset, -kSideLimit, kSideLimit); };
    return {record.shadowColor,
            {within(record.shadowX), within(record.shadowY)},
            TapsOf(record),
            LevelOfPercent(record.shadowOpacity)};
}

} // namespace

// Must agree with the corner in BuildTextLayer. An offset of 2 with a softness of 8 reaches 2 - 3
// = -1; an offset of 40 gives 0.
POINT ReachBeforeText(const TextLayerRecord& record) {
    if (!record.hasShadow)
        return {};
    const auto [x, y] = ShadowOf(record).offset;
    const int32_t blur = (TapsOf(record) - 1) / 2;
    return {std::min(x - blur, 0), std::min(y - blur, 0)};
}

// A block without letters still makes a layer, from the one space that LinesOf returns; a null
// block makes none.
LooseLayer RenderTextLayer(const TextFonts& fonts, const TextLayerRecord& record, int32_t depth) {
    const std::u32string text = TextOf(record);
    const FontChoice font = ChooseFont(fonts, record.font, text);
    const auto face = FontFace::Load(FindFontFile(font.fileName), {record.size, font.isBold, font.isItalic});
    if (!record.text || !face)
        return nullptr;
    const TextBlock block(*face, text, record);
    LooseLayer layer = BuildTextLayer(block, {record.color}, depth);
    if (layer && record.hasShadow)
        layer = MergeTwoLayers(std::move(layer), BuildTextLayer(block, ShadowOf(record), depth));
    const bool isMade = SetPropertyOf(layer, kLayerContentKind, kContentText) &&
                        SetPropertyOf(layer, kLayerTextRecord, record);
    return isMade ? std::move(layer) : nullptr;
}

} // namespace tools
