// Measuring and drawing text with smooth edges into device contexts. Every call answers a Status, 0 for
// success.
#pragma once

#include "platform/drawing/text_drawing.h"
#include "platform/export.h"
#include "platform/types.h"

using GpGraphics = struct PlatformGraphics;
using GpFontFamily = struct PlatformFontFamily;
using GpFont = struct PlatformSmoothFont;
using GpStringFormat = struct PlatformStringFormat;
using GpBrush = struct PlatformSmoothBrush;
using GpSolidFill = GpBrush;
using GpStatus = int;
using ARGB = uint32_t;

constexpr GpStatus Ok = 0;
constexpr GpStatus GenericError = 1;
constexpr GpStatus InvalidParameter = 2;
constexpr GpStatus OutOfMemory = 3;

struct GpPointF {
    float X, Y;
};

struct GpRectF {
    float X, Y, Width, Height;
};

struct GdiplusStartupInput {
    uint32_t GdiplusVersion = 1;
    void* DebugEventCallback = nullptr;
    BOOL SuppressBackgroundThread = FALSE;
    BOOL SuppressExternalCodecs = FALSE;
};

constexpr int StringFormatFlagsDirectionRightToLeft = 0x1;
// Lines are turned to run downwards; East Asian letters stay upright.
constexpr int StringFormatFlagsDirectionVertical = 0x2;
constexpr int StringFormatFlagsNoWrap = 0x1000;
constexpr int StringFormatFlagsLineLimit = 0x2000;

constexpr int FontStyleBold = 1;
constexpr int FontStyleItalic = 2;

constexpr int UnitPixel = 2; // the only unit there is

constexpr int StringAlignmentNear = 0;
constexpr int StringAlignmentCenter = 1;
constexpr int StringAlignmentFar = 2;

constexpr int StringTrimmingNone = 0;
constexpr int StringTrimmingCharacter = 1;
constexpr int StringTrimmingWord = 2;
constexpr int StringTrimmingEllipsisCharacter = 3;
constexpr int StringTrimmingEllipsisWord = 4;
constexpr int StringTrimmingEllipsisPath = 5;

constexpr int HotkeyPrefixNone = 0;
constexpr int HotkeyPrefixShow = 1;
constexpr int HotkeyPrefixHide = 2;

constexpr int TextRenderingHintSystemDefault = 0;
constexpr int TextRenderingHintSingleBitPerPixelGridFit = 1;
constexpr int TextRenderingHintSingleBitPerPixel = 2;
constexpr int TextRenderingHintAntiAliasGridFit = 3;
constexpr int TextRenderingHintAntiAlias = 4;

EXPORTED_C GpStatus GdiplusStartup(uintptr_t* token, const GdiplusStartupInput* input, void* output);
// Without a start before it, this does nothing.
EXPORTED_C void GdiplusShutdown(uintptr_t token);

EXPORTED_C GpStatus GdipCreateFromHDC(HDC context, GpGraphics** graphics);
// `printer` is not used: the context knows its own.
EXPORTED_C GpStatus GdipCreateFromHDC2(HDC context, HANDLE printer, GpGraphics** graphics);
EXPORTED_C GpStatus GdipDeleteGraphics(GpGraphics* graphics);
EXPORTED_C GpStatus GdipSetPageUnit(GpGraphics* graphics, int unit);
EXPORTED_C GpStatus GdipSetTextRenderingHint(GpGraphics* graphics, int hint);
// Takes the place of the one before. `mode` is 0.
EXPORTED_C GpStatus GdipSetClipRect(GpGraphics* graphics, float x, float y, float width, float height,
                                    int mode);

// The world transform turns and moves what is drawn; the clip stays. What is prepended acts first.
constexpr int MatrixOrderPrepend = 0;
constexpr int MatrixOrderAppend = 1;

// x' = x * m11 + y * m21 + dx and y' = x * m12 + y * m22 + dy.
struct GpMatrix {
    float m11, m12, m21, m22, dx, dy;
};

EXPORTED_C GpStatus GdipMultiplyWorldTransform(GpGraphics* graphics, const GpMatrix* matrix, int order);
EXPORTED_C GpStatus GdipRotateWorldTransform(GpGraphics* graphics, float degreesClockwise, int order);
EXPORTED_C GpStatus GdipTranslateWorldTransform(GpGraphics* graphics, float dx, float dy, int order);
EXPORTED_C GpStatus GdipGetWorldTransform(const GpGraphics* graphics, GpMatrix* matrix);
EXPORTED_C GpStatus GdipTransformMatrixPoints(const GpMatrix* matrix, GpPointF* points, int count);

// A family that is not installed stands for the desktop's own. `collection` is null.
EXPORTED_C GpStatus GdipCreateFontFamilyFromName(const WCHAR* name, void* collection, GpFontFamily** family);
EXPORTED_C GpStatus GdipDeleteFontFamily(GpFontFamily* family);

// Its texts grow in exact proportion to the size, which need not be whole.
EXPORTED_C GpStatus GdipCreateFont(const GpFontFamily* family, float size, int style, int unit,
                                   GpFont** font);
EXPORTED_C GpStatus GdipGetFontSize(const GpFont* font, float* size);
EXPORTED_C GpStatus GdipCreateFontFromLogfontW(HDC context, const LOGFONTW* record, GpFont** font);
EXPORTED_C GpStatus GdipDeleteFont(GpFont* font);

EXPORTED_C GpStatus GdipCreateStringFormat(int flags, WORD language, GpStringFormat** format);
EXPORTED_C GpStatus GdipDeleteStringFormat(GpStringFormat* format);
EXPORTED_C GpStatus GdipSetStringFormatAlign(GpStringFormat* format, int alignment);
EXPORTED_C GpStatus GdipGetStringFormatAlign(const GpStringFormat* format, int* alignment);
EXPORTED_C GpStatus GdipGetStringFormatFlags(const GpStringFormat* format, int* flags);
// The first distance is repeated for all stops. Without any, a tab counts as a blank.
EXPORTED_C GpStatus GdipSetStringFormatTabStops(GpStringFormat* format, float firstOffset, int count,
                                                const float* distances);
EXPORTED_C GpStatus GdipSetStringFormatTrimming(GpStringFormat* format, int trimming);
EXPORTED_C GpStatus GdipSetStringFormatHotkeyPrefix(GpStringFormat* format, int prefix);

EXPORTED_C GpStatus GdipCreateSolidFill(ARGB colour, GpSolidFill** brush);
EXPORTED_C GpStatus GdipDeleteBrush(GpBrush* brush);
EXPORTED_C GpStatus GdipFillRectangle(GpGraphics* graphics, const GpBrush* brush, float x, float y,
                                      float width, float height);

// A layout box without width or height is unbounded on that side. A text drawn in the box that was measured
// for it, its width rounded up, is whole. `format`, `characters` and `lines` may be 0.
EXPORTED_C GpStatus GdipMeasureString(GpGraphics* graphics, const WCHAR* text, int length, const GpFont* font,
                                      const GpRectF* layout, const GpStringFormat* format, GpRectF* box,
                                      int* characters, int* lines);
EXPORTED_C GpStatus GdipDrawString(GpGraphics* graphics, const WCHAR* text, int length, const GpFont* font,
                                   const GpRectF* layout, const GpStringFormat* format, const GpBrush* brush);
