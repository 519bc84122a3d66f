// The two ways to the result page: this one, and OpenPictureAsResult of the shell.
#pragma once

#include "app/decoding/upright_bitmap.h"

// What the main view's bridge has just stitched; the stitch mode is set already. The engine's bitmap is
// released. False, with the page of before, when the result is too large or finds no room in the cache; the
// user has been told.
bool ShowStitchResult(HeapDib result);
