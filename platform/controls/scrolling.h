// How far a control is scrolled. It shows no bars of its own; whoever draws some reads its ranges here and
// moves it with WM_HSCROLL and WM_VSCROLL.
#pragma once

#include "platform/export.h"
#include "platform/types.h"

constexpr int SB_HORZ = 0;
constexpr int SB_VERT = 1;
constexpr int SB_BOTH = 3;

// The low word of wParam in WM_HSCROLL and WM_VSCROLL.
constexpr int SB_LINEUP = 0;
constexpr int SB_LINELEFT = 0;
constexpr int SB_LINEDOWN = 1;
constexpr int SB_LINERIGHT = 1;
constexpr int SB_PAGEUP = 2;
constexpr int SB_PAGEDOWN = 3;
constexpr int SB_THUMBPOSITION = 4; // the position is in the high word

constexpr UINT SIF_RANGE = 0x1;
constexpr UINT SIF_PAGE = 0x2;
constexpr UINT SIF_POS = 0x4;
constexpr UINT SIF_ALL = 0x17;

// The maximum is the last unit of the content. All is 0 while the content fits.
struct SCROLLINFO {
    UINT cbSize;
    UINT fMask;
    int nMin, nMax;
    UINT nPage;
    int nPos, nTrackPos;
};

// FALSE for a window that does not scroll.
EXPORTED_C BOOL GetScrollInfo(HWND window, int bar, SCROLLINFO* info);
// Only the position counts, since range and page follow from the content. Answers the position in force.
EXPORTED_C int SetScrollInfo(HWND window, int bar, const SCROLLINFO* info, BOOL redraw);
