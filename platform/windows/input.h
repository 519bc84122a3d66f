// Mouse and keyboard: who gets their messages, and what is held down.
#pragma once

#include "platform/export.h"
#include "platform/types.h"

// What wParam of a mouse message holds.
constexpr WPARAM MK_LBUTTON = 0x01;
constexpr WPARAM MK_RBUTTON = 0x02;
constexpr WPARAM MK_SHIFT = 0x04;
constexpr WPARAM MK_CONTROL = 0x08;
constexpr WPARAM MK_MBUTTON = 0x10;
constexpr int WHEEL_DELTA = 120;

// Virtual keys. Letters and digits are their ASCII capitals.
constexpr int VK_LBUTTON = 1;
constexpr int VK_RBUTTON = 2;
constexpr int VK_MBUTTON = 4;
constexpr int VK_BACK = 8;
constexpr int VK_TAB = 9;
constexpr int VK_CLEAR = 12;
constexpr int VK_RETURN = 13;
constexpr int VK_SHIFT = 16;
constexpr int VK_CONTROL = 17;
constexpr int VK_MENU = 18; // Alt
constexpr int VK_PAUSE = 19;
constexpr int VK_CAPITAL = 20;
constexpr int VK_ESCAPE = 27;
constexpr int VK_SPACE = 32;
constexpr int VK_PRIOR = 33;
constexpr int VK_NEXT = 34;
constexpr int VK_END = 35;
constexpr int VK_HOME = 36;
constexpr int VK_LEFT = 37;
constexpr int VK_UP = 38;
constexpr int VK_RIGHT = 39;
constexpr int VK_DOWN = 40;
constexpr int VK_SNAPSHOT = 44;
constexpr int VK_INSERT = 45;
constexpr int VK_DELETE = 46;
constexpr int VK_HELP = 47;
constexpr int VK_LWIN = 91;
constexpr int VK_RWIN = 92;
constexpr int VK_APPS = 93; // the menu key
constexpr int VK_NUMPAD0 = 96;
constexpr int VK_NUMPAD4 = 100;
constexpr int VK_NUMPAD7 = 103;
constexpr int VK_NUMPAD9 = 105;
constexpr int VK_MULTIPLY = 106;
constexpr int VK_ADD = 107;
constexpr int VK_SEPARATOR = 108;
constexpr int VK_SUBTRACT = 109;
constexpr int VK_DECIMAL = 110;
constexpr int VK_DIVIDE = 111;
constexpr int VK_F1 = 112;
constexpr int VK_F5 = 116;
constexpr int VK_F24 = 135;
constexpr int VK_NUMLOCK = 144;
constexpr int VK_SCROLL = 145;
constexpr int VK_OEM_1 = 186; // ;
constexpr int VK_OEM_PLUS = 187;
constexpr int VK_OEM_COMMA = 188;
constexpr int VK_OEM_MINUS = 189;
constexpr int VK_OEM_PERIOD = 190;
constexpr int VK_OEM_2 = 191; // /
constexpr int VK_OEM_3 = 192; // `
constexpr int VK_OEM_4 = 219; // [
constexpr int VK_OEM_5 = 220; // backslash
constexpr int VK_OEM_6 = 221; // ]
constexpr int VK_OEM_7 = 222; // '

// All mouse messages go to the window, with points outside it too, also while no button is down. The former
// holder gets WM_CAPTURECHANGED. Answers the former holder.
EXPORTED_C HWND SetCapture(HWND window);
EXPORTED_C BOOL ReleaseCapture();
EXPORTED_C HWND GetCapture();

constexpr DWORD TME_LEAVE = 0x00000002;
constexpr DWORD TME_CANCEL = 0x80000000;

struct TRACKMOUSEEVENT {
    DWORD cbSize;
    DWORD dwFlags;
    HWND hwndTrack;
    DWORD dwHoverTime;
};

// TME_LEAVE: one WM_MOUSELEAVE when the mouse leaves the window, at once when it is not there.
EXPORTED_C BOOL TrackMouseEvent(TRACKMOUSEEVENT* request);

// Below 0 while the key is held; bit 0 turns with every press. GetKeyState answers as of the message last
// taken from the queue, GetAsyncKeyState as of now.
EXPORTED_C int16_t GetKeyState(int key);
EXPORTED_C int16_t GetAsyncKeyState(int key);

// For tests: both answer this until the next key or mouse message.
EXPORTED_C void SetKeyStateForTests(int key, BOOL held);
// For tests: as if the mouse did this at a point of the screen, with a message such as WM_LBUTTONDOWN and
// what is held down from then on (MK_...).
EXPORTED_C void QueueMouseForTests(UINT message, int x, int y, WPARAM held);
// For tests: as if a key went down or up; `letter` is what it types, or 0.
EXPORTED_C void QueueKeyForTests(int key, BOOL down, WCHAR letter);

// Milliseconds in which a second click makes a double click.
EXPORTED_C UINT GetDoubleClickTime();
