// The typefaces that the desktop has.
#pragma once

#include "platform/drawing/text_drawing.h"

constexpr DWORD TRUETYPE_FONTTYPE = 4; // it can be drawn in any size

// An answer of 0 ends the list.
using FONTENUMPROCW = int (*)(const LOGFONTW* font, const TEXTMETRICW* metrics, DWORD type, LPARAM user);

// Every family whose name fits a LOGFONTW, once; one with East Asian letters again with "@" in front, which
// writes from top to bottom. Only the name is filled in, and `wanted` is not looked at. Answers what the
// callback answered last.
EXPORTED_C int EnumFontFamiliesExW(HDC context, const LOGFONTW* wanted, FONTENUMPROCW callback, LPARAM user,
                                   DWORD flags);
