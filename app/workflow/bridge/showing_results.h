// The two ways to the result page.
#pragma once

#include "app/shell/pictures/heap_dib.h"

#include <string>

// What the main view's bridge has just stitched; the stitch mode is set already. The engine's bitmap is
// released. False, with the page of before, when the result is too large or finds no room in the cache; the
// user has been told.
bool ShowStitchResult(HeapDib result);

// Asks for a picture file and shows it as if it had been stitched.
void OpenPictureAsResult();
