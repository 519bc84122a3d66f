// The record that layered files and the document engine share.
#pragma once

#include "platform/drawing/text_drawing.h"
#include "platform/types.h"

// How the text of a text layer is set.
struct TextLayerRecord {
    LOGFONTW font;
    HANDLE text;        // block of the default heap: UTF-16 with a zero, lines end in CR
    int32_t textLength; // units without the zero
    COLORREF color;
    double size; // pixels of the em
    int32_t alignment;
    int32_t wraps;
    int32_t wrapWidth;
    int32_t hasShadow;
    int32_t shadowSoftness;
    int32_t reserved1;
    int32_t shadowOpacity;
    COLORREF shadowColor;
    int32_t shadowX, shadowY;
    int32_t reserved2[2];
    uint64_t reserved3[6];
};
