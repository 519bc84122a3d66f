// The two ways to the result page: this one, and OpenPictureAsResult of the shell.
#pragma once

#include "app/decoding/upright_bitmap.h"

class Panorama;

// What the panorama's stitch has just made, in so many columns and rows; the stitch mode is set already. The
// engine's bitmap is released. False, with the page of before, when the result is too large or finds no room
// in the cache; the user has been told.
bool ShowStitchResult(Panorama& panorama, HeapDib result, int32_t columns, int32_t rows);
