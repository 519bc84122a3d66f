// Small pictures out of memory, such as thumbnails.
#pragma once

#include "platform/export.h"
#include "platform/types.h"

// Decodes a JPEG or BMP file that lies in memory. Null when it is none or damaged. Closed with CloseHandle.
EXPORTED_C HANDLE LoadPictureFromMemory(const void* data, size_t size);
EXPORTED_C BOOL GetPictureSize(HANDLE picture, SIZE* size);
// Scales the picture into rows of 24-bit pixels, blue first and the top row first, each padded to 4 bytes.
EXPORTED_C BOOL DrawPictureInto(HANDLE picture, void* rows, int width, int height);
