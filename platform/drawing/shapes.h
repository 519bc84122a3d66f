// Fills, lines and shapes, without smoothing. A closed shape lies within [left, right) x [top, bottom),
// outline included; every pixel of it is drawn once, so that the same shape drawn twice with R2_XORPEN
// restores the picture.
#pragma once

#include "platform/export.h"
#include "platform/types.h"

EXPORTED_C int FillRect(HDC context, const RECT* rectangle, HBRUSH brush);
// One pixel wide.
EXPORTED_C int FrameRect(HDC context, const RECT* rectangle, HBRUSH brush);
EXPORTED_C BOOL InvertRect(HDC context, const RECT* rectangle);
EXPORTED_C BOOL FillRgn(HDC context, HRGN region, HBRUSH brush);
EXPORTED_C BOOL FrameRgn(HDC context, HRGN region, HBRUSH brush, int width, int height);
EXPORTED_C BOOL PaintRgn(HDC context, HRGN region);
EXPORTED_C BOOL InvertRgn(HDC context, HRGN region);

// A line leaves its last point out; the next one starts there.
EXPORTED_C BOOL MoveToEx(HDC context, int x, int y, POINT* before);
EXPORTED_C BOOL LineTo(HDC context, int x, int y);
EXPORTED_C BOOL Polyline(HDC context, const POINT* points, int count);
EXPORTED_C BOOL PolylineTo(HDC context, const POINT* points, int count);
EXPORTED_C BOOL PolyPolyline(HDC context, const POINT* points, const DWORD* counts, DWORD lines);
EXPORTED_C BOOL PolyBezier(HDC context, const POINT* points, DWORD count);
EXPORTED_C BOOL PolyBezierTo(HDC context, const POINT* points, DWORD count);

EXPORTED_C BOOL Polygon(HDC context, const POINT* points, int count);
EXPORTED_C BOOL PolyPolygon(HDC context, const POINT* points, const int* counts, int polygons);
EXPORTED_C BOOL Rectangle(HDC context, int left, int top, int right, int bottom);
EXPORTED_C BOOL RoundRect(HDC context, int left, int top, int right, int bottom, int width, int height);
EXPORTED_C BOOL Ellipse(HDC context, int left, int top, int right, int bottom);

constexpr int AD_COUNTERCLOCKWISE = 1;
constexpr int AD_CLOCKWISE = 2;

// Parts of the ellipse in the rectangle, from the ray through the start point to that through the end point:
// anticlockwise on the screen unless SetArcDirection says otherwise.
EXPORTED_C int SetArcDirection(HDC context, int direction);
EXPORTED_C BOOL Arc(HDC context, int left, int top, int right, int bottom, int startX, int startY, int endX,
                    int endY);
EXPORTED_C BOOL ArcTo(HDC context, int left, int top, int right, int bottom, int startX, int startY, int endX,
                      int endY);
EXPORTED_C BOOL Chord(HDC context, int left, int top, int right, int bottom, int startX, int startY, int endX,
                      int endY);
EXPORTED_C BOOL Pie(HDC context, int left, int top, int right, int bottom, int startX, int startY, int endX,
                    int endY);

// Between BeginPath and EndPath lines and shapes are collected instead of drawn.
EXPORTED_C BOOL BeginPath(HDC context);
EXPORTED_C BOOL EndPath(HDC context);
EXPORTED_C BOOL AbortPath(HDC context);
EXPORTED_C BOOL CloseFigure(HDC context);
EXPORTED_C BOOL FillPath(HDC context);
EXPORTED_C BOOL StrokePath(HDC context);
EXPORTED_C BOOL StrokeAndFillPath(HDC context);
EXPORTED_C BOOL FlattenPath(HDC context);
EXPORTED_C BOOL WidenPath(HDC context);
EXPORTED_C BOOL SelectClipPath(HDC context, int mode);
