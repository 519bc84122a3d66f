// Fonts, and text in device contexts.
#pragma once

#include "platform/export.h"
#include "platform/types.h"

constexpr int LF_FACESIZE = 32;

struct LOGFONTW {
    LONG lfHeight; // negative: letter size in pixels; positive: line height; 0: the usual size
    LONG lfWidth, lfEscapement, lfOrientation, lfWeight;
    BYTE lfItalic, lfUnderline, lfStrikeOut, lfCharSet;
    BYTE lfOutPrecision, lfClipPrecision, lfQuality, lfPitchAndFamily;
    WCHAR lfFaceName[LF_FACESIZE];
};

static_assert(sizeof(LOGFONTW) == 92);

constexpr int FW_NORMAL = 400;
constexpr int FW_BOLD = 700;
constexpr int DEFAULT_CHARSET = 1;
constexpr int SYMBOL_CHARSET = 2;
constexpr int DEFAULT_QUALITY = 0;
constexpr int NONANTIALIASED_QUALITY = 3;
constexpr int ANTIALIASED_QUALITY = 4;
constexpr int FIXED_PITCH = 1;

struct TEXTMETRICW {
    LONG tmHeight, tmAscent, tmDescent, tmInternalLeading, tmExternalLeading;
    LONG tmAveCharWidth, tmMaxCharWidth, tmWeight, tmOverhang;
    LONG tmDigitizedAspectX, tmDigitizedAspectY;
    WCHAR tmFirstChar, tmLastChar, tmDefaultChar, tmBreakChar;
    BYTE tmItalic, tmUnderlined, tmStruckOut, tmPitchAndFamily, tmCharSet;
};

constexpr UINT DT_LEFT = 0x0;
constexpr UINT DT_CENTER = 0x1;
constexpr UINT DT_RIGHT = 0x2;
constexpr UINT DT_VCENTER = 0x4;
constexpr UINT DT_BOTTOM = 0x8;
constexpr UINT DT_WORDBREAK = 0x10;
constexpr UINT DT_SINGLELINE = 0x20;
constexpr UINT DT_EXPANDTABS = 0x40;
constexpr UINT DT_TABSTOP = 0x80; // letters a tab in bits 8 to 15
constexpr UINT DT_NOCLIP = 0x100;
constexpr UINT DT_EXTERNALLEADING = 0x200;
constexpr UINT DT_CALCRECT = 0x400;
constexpr UINT DT_NOPREFIX = 0x800;
constexpr UINT DT_EDITCONTROL = 0x2000;
constexpr UINT DT_PATH_ELLIPSIS = 0x4000;
constexpr UINT DT_END_ELLIPSIS = 0x8000;
constexpr UINT DT_RTLREADING = 0x20000;
constexpr UINT DT_WORD_ELLIPSIS = 0x40000;
constexpr UINT DT_NOFULLWIDTHCHARBREAK = 0x80000;
constexpr UINT DT_HIDEPREFIX = 0x100000;

constexpr UINT TA_LEFT = 0;
constexpr UINT TA_UPDATECP = 1;
constexpr UINT TA_RIGHT = 2;
constexpr UINT TA_CENTER = 6;
constexpr UINT TA_TOP = 0;
constexpr UINT TA_BOTTOM = 8;
constexpr UINT TA_BASELINE = 24;
constexpr UINT TA_RTLREADING = 256;

constexpr UINT ETO_OPAQUE = 2;
constexpr UINT ETO_CLIPPED = 4;
constexpr UINT ETO_GLYPH_INDEX = 16;
constexpr UINT ETO_RTLREADING = 128;
constexpr UINT ETO_PDY = 0x2000;

constexpr DWORD GCP_REORDER = 2;
constexpr DWORD LOCALE_SYSTEM_DEFAULT = 0x800;
constexpr DWORD CT_CTYPE2 = 2;
constexpr WORD C2_LEFTTORIGHT = 1;
constexpr WORD C2_RIGHTTOLEFT = 2;

// An unknown face becomes the interface's font.
EXPORTED_C HFONT CreateFontIndirectW(const LOGFONTW* font);

// `length` -1: up to the terminator. Answers the height of the text. DT_CALCRECT draws nothing and changes
// right and bottom only.
EXPORTED_C int DrawTextW(HDC context, const WCHAR* text, int length, RECT* rectangle, UINT flags);
EXPORTED_C BOOL TextOutW(HDC context, int x, int y, const WCHAR* text, int length);
// `distances`: from the start of each unit to the next, or 0.
EXPORTED_C BOOL ExtTextOutW(HDC context, int x, int y, UINT options, const RECT* rectangle, const WCHAR* text,
                            UINT length, const int* distances);
EXPORTED_C UINT SetTextAlign(HDC context, UINT alignment);

EXPORTED_C BOOL GetTextExtentPoint32W(HDC context, const WCHAR* text, int length, SIZE* size);
EXPORTED_C BOOL GetTextExtentPointW(HDC context, const WCHAR* text, int length, SIZE* size);
EXPORTED_C BOOL GetTextMetricsW(HDC context, TEXTMETRICW* metrics);
EXPORTED_C DWORD GetFontLanguageInfo(HDC context);
// One word a unit of text: CT_CTYPE2 answers its reading direction.
EXPORTED_C BOOL GetStringTypeExW(DWORD locale, DWORD kind, const WCHAR* text, int length, WORD* types);
