// Start and stop of the skin images.
#include "skin/surface/images/images.h"

#include "skin/surface/images/canvas.h"
#include "skin/surface/images/font.h"
#include "skin/surface/images/image_set.h"
#include "skin/surface/images/memory_image.h"
#include "skin/surface/images/nine_grid_image.h"
#include "skin/surface/images/paint_list.h"
#include "skin/surface/images/pattern_image.h"
#include "skin/surface/images/pixel_image.h"
#include "skin/surface/images/scaled_image.h"
#include "skin/surface/images/solid_image.h"
#include "skin/surface/images/string_object.h"
#include "skin/surface/images/text_block.h"

namespace {

ClassList<Canvas, TextBlock, PaintList, SkinImage, PixelImage, NineGridImage, SolidImage, MemoryImage,
          StringObject, FontDesc, ScaledImage, ImageSet, PatternImage, PixelBuffer>
    classes;

int Start(intptr_t module) {
    const int starts = classes.Start(module);
    if (starts == 1)
        MakeScratchTile();
    return starts;
}

int Stop() {
    const int starts = classes.Stop();
    if (starts == 0)
        FreeScratchTile();
    return starts;
}

} // namespace

int Zel0InitImage() {
    return Start(0);
}

int Zel0UninitImage() {
    return Stop();
}

int Zel0Init(intptr_t module) {
    Start(module);
    return 1;
}

int Zel0Uninit() {
    return Stop();
}
