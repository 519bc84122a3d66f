// The skin images: texts, fonts, pictures that stretch, canvases, image sets, text blocks, and the paint list
// that draws them. Everything but the calls below goes through messages, on the thread of the user interface.
// Strings may be made, copied and released by any thread.
//
// The classes (skin/engine/classes.h) and what each is for:
//
//     kClassString         a text; equal ones are shared
//     kClassFont           a font's description
//     kClassPixelImage     pixels
//     kClassSolidImage     one value, as large as needed
//     kClassScaledImage    pixels resampled to the size that is asked for
//     kClassPatternImage   a colour pattern that repeats, or a rectangle of alpha
//     kClassNineGridImage  stretches between its corners
//     kClassCanvas         a colour and an alpha picture, placed in an image set
//     kClassTextBlock      a canvas that shows a text
//     kClassImageSet       canvases on top of each other: the look of an element
//     kClassPaintList      image sets on top of each other
#pragma once

#include "skin/engine/messages.h"

// ---- Start and stop, counted

EXPORTED_C int Zel0InitImage();
EXPORTED_C int Zel0UninitImage();
EXPORTED_C int Zel0Init(intptr_t module);
EXPORTED_C int Zel0Uninit();

// The heap that holds pixels from now on; null for the default one. Answers it.
EXPORTED_C struct ZelPagingHeap* Zel0SetVMMHeapHandle(struct ZelPagingHeap* heap);
