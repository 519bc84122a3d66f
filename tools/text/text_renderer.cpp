#include "tools/text/text_renderer.h"

#include "platform/numbers.h"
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
        const char32_t page = face.IsSymbolFont() && IsLatin(text) ? kSymbolPage : 0;
        if (record.wraps)
            text = Wrapped(text, record.wrapWidth,
                           [&](char32_t letter) { return ToInt(face.AdvanceOf(letter + page)); });
        for (std::u32string& letters : LinesOf(text)) {
            for (char32_t& letter : letters)
                letter += page;
            const LineBox box = face.Measure(letters);
            size_ = {std::max(size_.cx, std::min(box.width, kSideLimit)),
                     std::min(size_.cy + std::min(box.height, kSideLimit), kSideLimit)};
            lines_.push_back({std::move(letters), box});
        }
    }

    // No side counts beyond kSideLimit.
    SIZE Size() const { return size_; }

    void Draw(const KernelImage& coverage) const {
        int32_t top = 0;
        for (const auto& [letters, box] : lines_) {
            const int32_t room = size_.cx - box.width;
            const int32_t left = alignment_ == kTextCentred ? room / 2 : alignment_ == kTextRight ? room : 0;
            face_.Draw(letters, {left, top + box.baseline}, coverage);
            top += box.height * 4 / 5;
        }
    }

private:
    struct Line {
        std::u32string letters;
        LineBox box;
    };

    const FontFace& face_;
    const int32_t alignment_;
    std::vector<Line> lines_;
    SIZE size_ = {1, 0};
};

struct Ink {
    COLORREF color;
    POINT offset = {};
    int32_t softness = 0; // the side of the box that blurs it
    int32_t opacity = kFullLevel;
};

LooseLayer BuildTextLayer(const TextBlock& text, const Ink& ink, int32_t depth) {
    const int32_t taps = std::clamp(ink.softness, 1, kMostSoftness), before = taps / 2,
                  after = (taps - 1) / 2;
    const SIZE size = {text.Size().cx + before, text.Size().cy + before};
    LooseLayer layer = NewFilledLayer(RectAt(ink.offset, size), depth,
                                      depth == kPixel8 ? LumaOfColor(ink.color) : ink.color & kWhite);
    HANDLE mask = AttachNewMask(layer.get(), 0);
    if (!mask)
        return nullptr;
    std::vector<uint8_t> levels(static_cast<size_t>(size.cx) * size.cy);
    const KernelImage coverage = {KernelKind::kMask, size.cx, size.cy, size.cx, levels.data()};
    text.Draw(coverage);
    if (taps > 1 && !BoxFilter(coverage, coverage, {before, before, after, after}))
        return nullptr;
    for (uint8_t& level : levels)
        level = static_cast<uint8_t>(ProductTable(ink.opacity, level));
    return WritePixels(mask, RectAt({}, size), levels.data(), size.cx) ? std::move(layer) : nullptr;
}

LooseLayer MergeTwoLayers(LooseLayer upper, LooseLayer lower) {
    const std::unique_ptr<void, decltype(&zelDestroyPicture)> picture(zelCreatePicture(nullptr),
                                                                      zelDestroyPicture);
    if (!upper || !lower || !picture)
        return nullptr;
    const RECT both = Unite(LayerRect(upper.get()), LayerRect(lower.get()));
    SetPropertyOf(picture.get(), kPictureWidth, WidthOf(both));
    SetPropertyOf(picture.get(), kPictureHeight, HeightOf(both));
    SetPropertyOf(picture.get(), kPictureBitsPerPixel, DepthOf(lower.get()));
    for (HANDLE layer : {upper.release(), lower.release()}) {
        SetPropertyOf(layer, kLayerRect, Moved(LayerRect(layer), -both.left, -both.top));
        zelInsertLayer(picture.get(), layer, 1);
    }
    LooseLayer merged(zelMergeLayers(picture.get(), 1, 1, nullptr, nullptr, 0, nullptr));
    return SetPropertyOf(merged.get(), kLayerRect, both) ? std::move(merged) : nullptr;
}

Ink ShadowOf(const TextLayerRecord& record) {
    const auto within = [](int32_t offset) { return std::clamp(offset, -kSideLimit, kSideLimit); };
    return {record.shadowColor,
            {within(record.shadowX), within(record.shadowY)},
            record.shadowSoftness,
            LevelOfPercent(record.shadowOpacity)};
}

} // namespace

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
    const bool isMade = SetPropertyOf(layer.get(), kLayerContentKind, kContentText) &&
                        SetPropertyOf(layer.get(), kLayerTextRecord, record);
    return isMade ? std::move(layer) : nullptr;
}

} // namespace tools
