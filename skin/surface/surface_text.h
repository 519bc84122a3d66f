// Private: the text of a surface. It has one style at a time, in which it measures texts and renders them as
// masks.
#pragma once

#include "platform/drawing/drawing_objects.h"
#include "platform/drawing/smooth_text.h"
#include "skin/engine/messages.h"

// Whether a text must be read from right to left. Without a context any font will do.
bool NeedsRightToLeft(const char16_t* text, HDC context);

class SurfaceText {
public:
    SurfaceText() = default;
    SurfaceText(const SurfaceText&) = delete;
    ~SurfaceText();

    void SetStyle(const TextStyleRequest& request);
    // `size` has the width limit on entry.
    bool Measure(ZelObject text, SIZE* size);
    // Gives the block its pictures, as large as the box.
    bool Render(ZelObject block, SIZE box);

private:
    SIZE MeasurePlain(ZelObject text, const char16_t* units, int limit) const;
    SIZE MeasureSmooth(ZelObject text, const char16_t* units, int limit) const;
    void DrawPlain(ZelObject block, const char16_t* units, SIZE box) const;
    void DrawSmooth(ZelObject block, const char16_t* units, SIZE box) const;
    void BuildFont();
    void DropSmoothFont();
    bool IsSmooth() const;
    UINT PlainFlags(ZelObject text) const;

    HDC context_ = nullptr;
    GpGraphics* graphics_ = nullptr;
    GpFont* smoothFont_ = nullptr;
    FontRecord font_ = {};
    int32_t lineMode_ = 0;
    bool hasEllipsis_ = false;
};
