// Private: a font file at one size, which measures lines and draws them as coverage. Glyphs are not fitted to
// the pixels, and follow each other by their advances alone.
#pragma once

#include "platform/types.h"
#include "tools/kernels/kernel_image.h"

#include <memory>
#include <string>

struct FT_LibraryRec_;
struct FT_FaceRec_;
struct FT_Outline_;

namespace tools {

struct TypeSetting {
    double size;           // pixels of the em
    bool isBold, isItalic; // made of the face's own outlines
};

struct LineBox {
    int32_t width, height; // the height is a quarter more than the font's own
    int32_t baseline;      // from the top
    int32_t inkEnd;        // where the last letter that shows ends
    int32_t inkAbove;      // how far accents and heavy letters rise above the box
};

class FontFace {
public:
    // Null when the file has no outlines, or cannot be set at that size.
    static std::unique_ptr<FontFace> Load(const std::string& path, const TypeSetting& setting);
    FontFace(const FontFace&) = delete;
    ~FontFace();

    // Its letters lie in the page U+F000.
    bool IsSymbolFont() const;
    // Pixels.
    double AdvanceOf(char32_t letter) const;
    // From the pen to its right edge; 0 for one that shows nothing.
    double InkEndOf(char32_t letter) const;
    LineBox Measure(std::u32string_view line) const;
    // Where glyphs overlap, the larger value stays.
    void Draw(std::u32string_view line, POINT baselineStart, const KernelImage& coverage) const;

private:
    explicit FontFace(const TypeSetting& setting) : setting_(setting) {}

    double PixelsOf(double fontUnits) const;
    // Holds until the next call; null when the glyph is broken.
    FT_Outline_* OutlineOf(char32_t letter) const;

    const TypeSetting setting_;
    FT_LibraryRec_* library_ = nullptr;
    FT_FaceRec_* face_ = nullptr;
};

} // namespace tools
