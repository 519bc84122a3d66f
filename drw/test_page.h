// For tests: a page that shows what the rasteriser can do, drawn through the exported calls only.
#pragma once

#include "drw/drw.h"

constexpr int32_t kTestPageWidth = 960;
constexpr int32_t kTestPageHeight = 720;

// Draws the page on white into a bitmap of that size at (0, 0), of any format.
void DrawTestPage(const DrawBitmap& bitmap, int32_t quality = 1);
