// Private: the font of the lines under index prints and test pictures.
#pragma once

#include "platform/drawing/drawing_owners.h"
#include "platform/drawing/text_drawing.h"
#include "platform/system/system.h"

#include <string_view>

namespace printdesk {

// Letters of 10 points, in dots. MulDiv rounds to the nearest: 300 dots per inch give 41.67, so
// 42.
inline int32_t CaptionLetterSize(int32_t dotsPerInch) {
    constexpr int32_t kPoints = 10, kPointsPerInch = 72;
    return MulDiv(kPoints, dotsPerInch, kPointsPerInch);
}

inline DrawingObject MakeCaptionFont(int32_t dotsPerInch) {
    LOGFONTW font = {};
    // Negative, so the size counts for the letters themselves, without the leading above them.
    font.lfHeight = -CaptionLetterSize(dotsPerInch);
    font.lfWeight = FW_BOLD;
    std::u16string_view(u"Arial").copy(font.lfFaceName, LF_FACESIZE - 1);
    return DrawingObject(CreateFontIndirectW(&font));
}

// The height of a line.
inline int32_t GetOneLineTextSize(int32_t dotsPerInch) {
    const DrawingObject font = MakeCaptionFont(dotsPerInch);
    // Made after the font, so destroyed before it: the font is no longer selected when it is
    // deleted.
    const MemoryContext context(CreateCompatibleDC(nullptr));
    SelectObject(context.get(), font.get());
    TEXTMETRICW metrics = {};
    GetTextMetricsW(context.get(), &metrics);
    return metrics.tmHeight;
}

} // namespace printdesk
