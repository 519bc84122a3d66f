// Device contexts: what is drawn on, with which objects and modes, where, and how coordinates are mapped.
#pragma once

#include "platform/export.h"
#include "platform/types.h"

constexpr int TRANSPARENT = 1;
constexpr int OPAQUE = 2;

// How drawn colours and the pixels that are there become the new pixels.
constexpr int R2_BLACK = 1;
constexpr int R2_NOTMERGEPEN = 2;
constexpr int R2_MASKNOTPEN = 3;
constexpr int R2_NOTCOPYPEN = 4;
constexpr int R2_MASKPENNOT = 5;
constexpr int R2_NOT = 6;
constexpr int R2_XORPEN = 7;
constexpr int R2_NOTMASKPEN = 8;
constexpr int R2_MASKPEN = 9;
constexpr int R2_NOTXORPEN = 10;
constexpr int R2_NOP = 11;
constexpr int R2_MERGENOTPEN = 12;
constexpr int R2_COPYPEN = 13;
constexpr int R2_MERGEPENNOT = 14;
constexpr int R2_MERGEPEN = 15;
constexpr int R2_WHITE = 16;

constexpr int MM_TEXT = 1;
constexpr int MM_LOMETRIC = 2;
constexpr int MM_HIMETRIC = 3;
constexpr int MM_LOENGLISH = 4;
constexpr int MM_HIENGLISH = 5;
constexpr int MM_TWIPS = 6;
constexpr int MM_ISOTROPIC = 7;
constexpr int MM_ANISOTROPIC = 8;

constexpr int GM_COMPATIBLE = 1;
constexpr int GM_ADVANCED = 2;

constexpr DWORD MWT_IDENTITY = 1;
constexpr DWORD MWT_LEFTMULTIPLY = 2;
constexpr DWORD MWT_RIGHTMULTIPLY = 3;

constexpr int BLACKONWHITE = 1;
constexpr int WHITEONBLACK = 2;
constexpr int COLORONCOLOR = 3;
constexpr int HALFTONE = 4;

constexpr int ICM_OFF = 1;
constexpr int ICM_ON = 2;
constexpr int ICM_QUERY = 3;
constexpr int ICM_DONE_OUTSIDEDC = 4;

constexpr int HORZSIZE = 4; // millimetres
constexpr int VERTSIZE = 6;
constexpr int HORZRES = 8; // pixels
constexpr int VERTRES = 10;
constexpr int BITSPIXEL = 12;
constexpr int PLANES = 14;
constexpr int LOGPIXELSX = 88; // pixels an inch
constexpr int LOGPIXELSY = 90;
constexpr int PHYSICALWIDTH = 110; // the whole sheet of a printer, in its pixels
constexpr int PHYSICALHEIGHT = 111;
constexpr int PHYSICALOFFSETX = 112;
constexpr int PHYSICALOFFSETY = 113;

// x' = x * eM11 + y * eM21 + eDx and y' = x * eM12 + y * eM22 + eDy.
struct XFORM {
    float eM11, eM12, eM21, eM22, eDx, eDy;
};

// A context on a bitmap of one pixel, until a real one is selected. `like` may be 0.
EXPORTED_C HDC CreateCompatibleDC(HDC like);
EXPORTED_C BOOL DeleteDC(HDC context);
// The level to restore: a positive one by number, a negative one counted back from the newest.
EXPORTED_C int SaveDC(HDC context);
EXPORTED_C BOOL RestoreDC(HDC context, int level);
// Answers the object of that kind selected before; for a region, the kind of the clip region now.
EXPORTED_C HGDIOBJ SelectObject(HDC context, HGDIOBJ object);
EXPORTED_C HPALETTE SelectPalette(HDC context, HPALETTE palette, BOOL background);
EXPORTED_C int GetDeviceCaps(HDC context, int index);

// Takes a copy of the region, in device pixels; 0 removes the clip.
EXPORTED_C int SelectClipRgn(HDC context, HRGN region);
EXPORTED_C int ExtSelectClipRgn(HDC context, HRGN region, int mode);
// 1 and a copy when a region was selected as the clip, 0 when there is none, -1 for a failure.
EXPORTED_C int GetClipRgn(HDC context, HRGN region);
// The bounds of what can be drawn on, in logical units.
EXPORTED_C int GetClipBox(HDC context, RECT* box);
EXPORTED_C int IntersectClipRect(HDC context, int left, int top, int right, int bottom);
EXPORTED_C int ExcludeClipRect(HDC context, int left, int top, int right, int bottom);
EXPORTED_C int OffsetClipRgn(HDC context, int x, int y);

// These answer what was set before.
EXPORTED_C int SetBkMode(HDC context, int mode);
EXPORTED_C COLORREF SetBkColor(HDC context, COLORREF colour);
EXPORTED_C COLORREF SetTextColor(HDC context, COLORREF colour);
EXPORTED_C int SetROP2(HDC context, int mode);
EXPORTED_C int SetPolyFillMode(HDC context, int mode);
EXPORTED_C int SetStretchBltMode(HDC context, int mode);
// ICM_QUERY answers the mode; otherwise non-zero when the mode was taken. While it is on, bitmaps marked as
// LCS_sRGB and the plain colours of FillRect are converted to the monitor's profile, except on a printer.
EXPORTED_C int SetICMMode(HDC context, int mode);
EXPORTED_C BOOL SetBrushOrgEx(HDC context, int x, int y, POINT* before);

EXPORTED_C int SetMapMode(HDC context, int mode);
EXPORTED_C int SetGraphicsMode(HDC context, int mode);
EXPORTED_C BOOL SetWindowOrgEx(HDC context, int x, int y, POINT* before);
EXPORTED_C BOOL SetWindowExtEx(HDC context, int width, int height, SIZE* before);
EXPORTED_C BOOL SetViewportOrgEx(HDC context, int x, int y, POINT* before);
EXPORTED_C BOOL SetViewportExtEx(HDC context, int width, int height, SIZE* before);
EXPORTED_C BOOL SetWorldTransform(HDC context, const XFORM* transform);
EXPORTED_C BOOL ModifyWorldTransform(HDC context, const XFORM* transform, DWORD mode);
EXPORTED_C BOOL LPtoDP(HDC context, POINT* points, int count);
EXPORTED_C BOOL DPtoLP(HDC context, POINT* points, int count);
