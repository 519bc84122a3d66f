// The window class "EDIT": a box in which a text is typed. Its styles can be changed while it lives.
// Positions count UTF-16 units; a line ends with "\r\n". Besides the messages below it takes WM_SETTEXT,
// WM_GETTEXT, WM_CUT, WM_COPY, WM_PASTE, WM_SETFONT, WM_GETFONT and WM_GETDLGCODE. Before it paints it asks
// its parent for colours with WM_CTLCOLOREDIT, or WM_CTLCOLORSTATIC while it is read-only or disabled.
//
// The class "STATIC" is there too: a window that does nothing but hold others.
#pragma once

#include "platform/types.h"

constexpr DWORD ES_CENTER = 0x0001;
constexpr DWORD ES_RIGHT = 0x0002;
constexpr DWORD ES_MULTILINE = 0x0004;
constexpr DWORD ES_UPPERCASE = 0x0008;
constexpr DWORD ES_LOWERCASE = 0x0010;
constexpr DWORD ES_PASSWORD = 0x0020;
constexpr DWORD ES_AUTOVSCROLL = 0x0040; // the text always follows the caret
constexpr DWORD ES_AUTOHSCROLL = 0x0080; // several lines are not wrapped
constexpr DWORD ES_NOHIDESEL = 0x0100;   // the selection shows without the focus too
constexpr DWORD ES_OEMCONVERT = 0x0400;  // no effect: there is one code page
constexpr DWORD ES_READONLY = 0x0800;
constexpr DWORD ES_WANTRETURN = 0x1000;
constexpr DWORD ES_NUMBER = 0x2000;

constexpr UINT EM_GETSEL = 0x00B0; // wParam, lParam: a DWORD each or null; also answers both in two words
constexpr UINT EM_SETSEL = 0x00B1; // wParam: start, -1 for none; lParam: end and caret, -1 for the last
constexpr UINT EM_GETLINECOUNT = 0x00BA;
constexpr UINT EM_LINEINDEX = 0x00BB;       // wParam: line, -1 that of the caret; answers its first position
constexpr UINT EM_LINELENGTH = 0x00C1;      // wParam: a position in the line, -1 the caret
constexpr UINT EM_LIMITTEXT = 0x00C5;       // wParam: units; only typing and pasting are limited
constexpr UINT EM_LINEFROMCHAR = 0x00C9;    // wParam: position, -1 the start of the selection
constexpr UINT EM_SETPASSWORDCHAR = 0x00CC; // wParam: 0 shows the text, any other "*" for each letter
constexpr UINT EM_SETREADONLY = 0x00CF;
constexpr UINT EM_GETPASSWORDCHAR = 0x00D2;

// What the parent hears in the high word of WM_COMMAND's wParam.
constexpr WORD EN_SETFOCUS = 0x0100;
constexpr WORD EN_KILLFOCUS = 0x0200;
constexpr WORD EN_CHANGE = 0x0300;  // after the new text shows
constexpr WORD EN_UPDATE = 0x0400;  // before
constexpr WORD EN_MAXTEXT = 0x0501; // something was not taken whole, because of the limit
constexpr WORD EN_VSCROLL = 0x0602;

// Answers to WM_GETDLGCODE: the keys that a window keeps for itself.
constexpr LRESULT DLGC_WANTARROWS = 0x01;
constexpr LRESULT DLGC_WANTALLKEYS = 0x04;
constexpr LRESULT DLGC_HASSETSEL = 0x08;
constexpr LRESULT DLGC_WANTCHARS = 0x80;
