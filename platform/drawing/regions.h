// Sets of pixels. The right and bottom edges of every rectangle lie outside.
#pragma once

#include "platform/export.h"
#include "platform/types.h"

// What a region looks like after a call that changes one; ERROR means that nothing was changed.
constexpr int ERROR = 0;
constexpr int NULLREGION = 1;
constexpr int SIMPLEREGION = 2;
constexpr int COMPLEXREGION = 3;

constexpr int RGN_AND = 1;
constexpr int RGN_OR = 2;
constexpr int RGN_XOR = 3;
constexpr int RGN_DIFF = 4;
constexpr int RGN_COPY = 5;

// How a polygon that crosses itself is filled.
constexpr int ALTERNATE = 1;
constexpr int WINDING = 2;

struct RGNDATAHEADER {
    DWORD dwSize;
    DWORD iType; // RDH_RECTANGLES
    DWORD nCount;
    DWORD nRgnSize;
    RECT rcBound;
};

// The rectangles follow the head, nCount of them.
struct RGNDATA {
    RGNDATAHEADER rdh;
    char Buffer[1];
};

constexpr DWORD RDH_RECTANGLES = 1;

// Free a region with DeleteObject.
EXPORTED_C HRGN CreateRectRgn(int left, int top, int right, int bottom);
EXPORTED_C HRGN CreateRectRgnIndirect(const RECT* rectangle);
EXPORTED_C HRGN CreateRoundRectRgn(int left, int top, int right, int bottom, int width, int height);
EXPORTED_C HRGN CreateEllipticRgn(int left, int top, int right, int bottom);
EXPORTED_C HRGN CreatePolygonRgn(const POINT* points, int count, int fillMode);

EXPORTED_C BOOL SetRectRgn(HRGN region, int left, int top, int right, int bottom);
// The target may be one of the sources. RGN_COPY looks at the first source only.
EXPORTED_C int CombineRgn(HRGN target, HRGN first, HRGN second, int mode);
EXPORTED_C int OffsetRgn(HRGN region, int x, int y);
EXPORTED_C int GetRgnBox(HRGN region, RECT* box);
EXPORTED_C BOOL RectInRegion(HRGN region, const RECT* rectangle);
EXPORTED_C BOOL PtInRegion(HRGN region, int x, int y);
EXPORTED_C BOOL EqualRgn(HRGN first, HRGN second);
// Without a buffer, or with one that is too small: the size that is needed.
EXPORTED_C DWORD GetRegionData(HRGN region, DWORD size, RGNDATA* data);
