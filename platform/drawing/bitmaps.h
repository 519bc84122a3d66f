// Bitmaps, and moving pixels between memory and device contexts. Rows are padded to 4 bytes; pixels of 24 and
// 32 bits have blue first. A positive height in a header means the bottom row first, a negative one the top
// row.
#pragma once

#include "platform/export.h"
#include "platform/types.h"

struct RGBQUAD {
    BYTE rgbBlue, rgbGreen, rgbRed, rgbReserved;
};

struct BITMAPINFOHEADER {
    DWORD biSize;
    LONG biWidth, biHeight;
    WORD biPlanes, biBitCount;
    DWORD biCompression, biSizeImage;
    LONG biXPelsPerMeter, biYPelsPerMeter;
    DWORD biClrUsed, biClrImportant;
};

// The colour table follows the head.
struct BITMAPINFO {
    BITMAPINFOHEADER bmiHeader;
    RGBQUAD bmiColors[1];
};

struct CIEXYZ {
    int32_t ciexyzX, ciexyzY, ciexyzZ;
};

struct CIEXYZTRIPLE {
    CIEXYZ ciexyzRed, ciexyzGreen, ciexyzBlue;
};

// Its first fields are those of BITMAPINFOHEADER, and calls that take a BITMAPINFO take it too.
struct BITMAPV4HEADER {
    DWORD bV4Size;
    LONG bV4Width, bV4Height;
    WORD bV4Planes, bV4BitCount;
    DWORD bV4V4Compression, bV4SizeImage;
    LONG bV4XPelsPerMeter, bV4YPelsPerMeter;
    DWORD bV4ClrUsed, bV4ClrImportant;
    DWORD bV4RedMask, bV4GreenMask, bV4BlueMask, bV4AlphaMask;
    DWORD bV4CSType;
    CIEXYZTRIPLE bV4Endpoints;
    DWORD bV4GammaRed, bV4GammaGreen, bV4GammaBlue;
};

static_assert(sizeof(BITMAPINFOHEADER) == 40 && sizeof(BITMAPV4HEADER) == 108);

struct BITMAP {
    LONG bmType, bmWidth, bmHeight, bmWidthBytes;
    WORD bmPlanes, bmBitsPixel;
    void* bmBits; // of a bitmap made by CreateDIBSection, else 0
};

constexpr DWORD BI_RGB = 0;
constexpr DWORD BI_RLE8 = 1;
constexpr DWORD BI_RLE4 = 2;
constexpr DWORD BI_BITFIELDS = 3;
constexpr UINT DIB_RGB_COLORS = 0;
constexpr DWORD LCS_sRGB = 0x73524742;

constexpr DWORD SRCCOPY = 0x00CC0020;
constexpr DWORD SRCPAINT = 0x00EE0086;
constexpr DWORD SRCAND = 0x008800C6;
constexpr DWORD SRCINVERT = 0x00660046;
constexpr DWORD SRCERASE = 0x00440328;
constexpr DWORD NOTSRCCOPY = 0x00330008;
constexpr DWORD NOTSRCERASE = 0x001100A6;
constexpr DWORD MERGECOPY = 0x00C000CA;
constexpr DWORD MERGEPAINT = 0x00BB0226;
constexpr DWORD PATCOPY = 0x00F00021;
constexpr DWORD PATPAINT = 0x00FB0A09;
constexpr DWORD PATINVERT = 0x005A0049;
constexpr DWORD DSTINVERT = 0x00550009;
constexpr DWORD BLACKNESS = 0x00000042;
constexpr DWORD WHITENESS = 0x00FF0062;

// Memory of 1, 8, 24 or 32 bits a pixel that both contexts and the program draw into. The last two words are
// not used: `bits` always gets memory of the bitmap's own. All pixels start as 0.
EXPORTED_C HBITMAP CreateDIBSection(HDC context, const BITMAPINFO* info, UINT usage, void** bits,
                                    HANDLE section, DWORD offset);
EXPORTED_C HBITMAP CreateCompatibleBitmap(HDC context, int width, int height);
// 1 bit a pixel makes a black and white bitmap (white is 1). Rows of `bits`, when given, are padded to 2
// bytes.
EXPORTED_C HBITMAP CreateBitmap(int width, int height, UINT planes, UINT bitsPerPixel, const void* bits);

// Copies rows, counted from the bottom, in the format that the header asks for, with its colour table.
// Without `bits` only the header is filled. Answers the number of rows.
EXPORTED_C int GetDIBits(HDC context, HBITMAP bitmap, UINT firstRow, UINT rows, void* bits, BITMAPINFO* info,
                         UINT usage);
// 1 : 1. `bits` holds `rows` rows from `firstRow` on; the source's y counts from the bottom row when that
// comes first. Answers the number of rows.
EXPORTED_C int SetDIBitsToDevice(HDC context, int x, int y, DWORD width, DWORD height, int sourceX,
                                 int sourceY, UINT firstRow, UINT rows, const void* bits,
                                 const BITMAPINFO* info, UINT usage);
// Negative widths and heights mirror.
EXPORTED_C int StretchDIBits(HDC context, int x, int y, int width, int height, int sourceX, int sourceY,
                             int sourceWidth, int sourceHeight, const void* bits, const BITMAPINFO* info,
                             UINT usage, DWORD operation);
EXPORTED_C BOOL BitBlt(HDC context, int x, int y, int width, int height, HDC source, int sourceX, int sourceY,
                       DWORD operation);
EXPORTED_C BOOL StretchBlt(HDC context, int x, int y, int width, int height, HDC source, int sourceX,
                           int sourceY, int sourceWidth, int sourceHeight, DWORD operation);
EXPORTED_C BOOL PatBlt(HDC context, int x, int y, int width, int height, DWORD operation);
EXPORTED_C COLORREF GetPixel(HDC context, int x, int y);
EXPORTED_C COLORREF SetPixel(HDC context, int x, int y, COLORREF colour);
