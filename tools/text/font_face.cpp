/*
 * Loads one font file with FreeType at one size and turns its letters into advances, extents and
 * coverage bytes. Load hands out only fonts whose face and scale are ready, and the other methods
 * rely on that. Measure and Draw walk a line in the same way: OutlineOf gives the shape, and
 * AdvanceOf moves a fractional pen. Outlines live in the face's one glyph slot, so each is used up
 * before the next letter is loaded.
 */
#include "tools/text/font_face.h"

#include "platform/numbers.h"

#include <algorithm>
#include <cmath>
#include <freetype/freetype.h>
#include <freetype/ftadvanc.h>
#include <freetype/ftoutln.h>
#include <span>

namespace tools {
namespace {

constexpr double kPixel = 64;          // of FreeType's distances
constexpr double kLargestSize = 16384; // a glyph's spans have 16 bits
constexpr double kBoldPartOfEm = 1.0 / 24;
constexpr FT_Matrix kSlant = {0x10000, 0x4968, 0, 0x10000}; // 16 degrees
constexpr double kBoxPerLineHeight = 1.25;

struct SpanTarget {
    const KernelImage& coverage;
    POINT origin; // of the glyph, whose rows count upward
};

// Called by FreeType with the spans of one glyph row. Row 0 lies just above the baseline, so with
// the origin at row 19 it lands in row 18. Rows and columns outside the coverage are dropped here,
// as FreeType is given no bitmap to clip against.
void DrawSpans(int y, int count, const FT_Span* spans, void* user) {
    const auto& [coverage, origin] = *static_cast<const SpanTarget*>(user);
    const int32_t row = origin.y - 1 - y;
    if (row < 0 || row >= coverage.height)
        return;
    for (const FT_Span& span : std::span(spans, count)) {
        const int32_t first = origin.x + span.x, end = std::min(first + span.len, coverage.width);
        for (int32_t x = std::max(first, 0); x < end; x++)
            coverage.Row(row)[x] = std::max(coverage.Row(row)[x], span.coverage);
    }
}

} // namespace

std::unique_ptr<FontFace> FontFace::Load(const std::string& path, const TypeSetting& setting) {
    std::unique_ptr<FontFace> font(new FontFace(setting));
    // Written so that a NaN size fails too. The face must be scalable before PixelsOf divides by
    // its units per em.
    if (!(setting.size > 0 && setting.size <= kLargestSize) || FT_Init_FreeType(&font->library_) ||
        FT_New_Face(font->library_, path.c_str(), 0, &font->face_) || !FT_IS_SCALABLE(font->face_))
        return nullptr;
    // Asked for by its size, a face may round that to whole pixels.
    const FT_Long scale = std::lround(font->PixelsOf(1) * kPixel * 0x10000);
    // The scale is 16.16 and leads from font units to 1/64 pixels: 20 pixels on an em of 2048
    // units give 40960, which is 0.625, and 2048 * 0.625 = 20 * 64.
    FT_Size_RequestRec request = {FT_SIZE_REQUEST_TYPE_SCALES, scale, scale, 0, 0};
    if (!font->face_->charmap)
        FT_Select_Charmap(font->face_, FT_ENCODING_MS_SYMBOL);
    return FT_Request_Size(font->face_, &request) ? nullptr : std::move(font);
}

FontFace::~FontFace() {
    FT_Done_FreeType(library_); // with its face
}

bool FontFace::IsSymbolFont() const {
    return face_->charmap && face_->charmap->encoding == FT_ENCODING_MS_SYMBOL;
}

double FontFace::PixelsOf(double fontUnits) const {
    return fontUnits * setting_.size / face_->units_per_EM;
}

// Read in font units, so bold and slanted letters advance like plain ones.
double FontFace::AdvanceOf(char32_t letter) const {
    FT_Fixed advance = 0;
    FT_Get_Advance(face_, FT_Get_Char_Index(face_, letter), FT_LOAD_NO_SCALE, &advance);
    return PixelsOf(static_cast<double>(advance));
}

FT_Outline* FontFace::OutlineOf(char32_t letter) const {
    if (FT_Load_Char(face_, letter, FT_LOAD_NO_HINTING | FT_LOAD_NO_BITMAP) ||
        face_->glyph->format != FT_GLYPH_FORMAT_OUTLINE)
        return nullptr;
    FT_Outline* outline = &face_->glyph->outline;
    // Changes the slot's outline in place; loading the letter anew on each call keeps the effect
    // from adding up. At 20 pixels the strength is 53/64 of a pixel.
    if (setting_.isBold)
        FT_Outline_Embolden(outline, std::lround(setting_.size * kBoldPartOfEm * kPixel));
    if (setting_.isItalic)
        FT_Outline_Transform(outline, &kSlant);
    return outline;
}

double FontFace::InkEndOf(char32_t letter) const {
    FT_BBox ink = {};
    FT_Outline_Get_CBox(OutlineOf(letter), &ink);
    return ink.xMax / kPixel;
}

LineBox FontFace::Measure(std::u32string_view line) const {
    double pen = 0, inkEnd = 0, inkTop = 0;
    for (char32_t letter : line) {
        FT_BBox ink = {};
        FT_Outline_Get_CBox(OutlineOf(letter), &ink);
        // A space has no ink: it moves the pen but not inkEnd, so spaces at the end count only in
        // the width.
        if (ink.xMax > ink.xMin)
            inkEnd = std::max(inkEnd, pen + ink.xMax / kPixel);
        inkTop = std::max(inkTop, ink.yMax / kPixel);
        pen += AdvanceOf(letter);
    }
    const int32_t baseline = CeilToInt(PixelsOf(face_->ascender));
    return {CeilToInt(std::max(pen, inkEnd)),
            CeilToInt(kBoxPerLineHeight * PixelsOf(face_->ascender - face_->descender)), baseline,
            CeilToInt(inkEnd), std::max(CeilToInt(inkTop) - baseline, 0)};
}

void FontFace::Draw(std::u32string_view line, POINT baselineStart, const KernelImage& coverage) const {
    double pen = baselineStart.x;
    for (char32_t letter : line) {
        if (FT_Outline* outline = OutlineOf(letter)) {
            // The whole pixels go into the origin and the rest into the outline: a pen at 10.4
            // gives column 10 and a shift of 26/64.
            SpanTarget target = {coverage, {FloorToInt(pen), baselineStart.y}};
            FT_Outline_Translate(outline, std::lround((pen - target.origin.x) * kPixel), 0);
            FT_Raster_Params params = {};
            params.flags = FT_RASTER_FLAG_AA | FT_RASTER_FLAG_DIRECT;
            params.gray_spans = DrawSpans;
            params.user = &target;
            FT_Outline_Render(library_, outline, &params);
        }
        pen += AdvanceOf(letter);
    }
}

} // namespace tools
