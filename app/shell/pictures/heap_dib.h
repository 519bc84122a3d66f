// Packed bitmaps, in which pictures cross to the stitching engine and to the printer.
#pragma once

#include "app/decoding/upright_bitmap.h"
#include "outside/zelbase/zelbase.h"
#include "platform/drawing/bitmaps.h"

#include <functional>
#include <string_view>

// Bits are rounded up to 1, 4, 8 or 24. Compression and resolution stay as the caller left them.
void InitBitmapInfoHeader(BITMAPINFOHEADER& header, int32_t width, int32_t height, int32_t bits);

// 0 x 0 for null.
SIZE DibSize(HeapDib dib);

// The picture as one sees it, in 24 bits. Null when there is no memory for it.
HeapDib CreateDibFromPicture(ZelObject picture);

// False unless the bitmap has 24 bits and the picture's size.
bool CopyPictureIntoDib(ZelObject picture, HeapDib dib);

// The other way, for a part of the picture's lowest layer; its rows count from the top.
bool CopyDibIntoPicture(HeapDib dib, const RECT& part, ZelObject picture);

// From a 24-bit bitmap; `dib` is the address of a locked one. Null on failure.
ObjectRef CreateLayerFromDib(const void* dib);
ObjectRef CreatePictureFromDib(const void* dib);
ObjectRef CreatePictureFromDibHandle(HeapDib dib);

// Whether no layer or no BMP file could hold it.
bool IsDibTooLarge(HeapDib dib);

// For working copies: these don't wait until the disk has the file. On failure none is left.
bool WriteDibToBmpFile(std::u16string_view path, HeapDib dib);
bool WritePictureToBmpFile(std::u16string_view path, ZelObject picture,
                           const std::function<void(int percent)>& report);
