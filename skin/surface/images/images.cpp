// Start and stop of the skin images.
#include "skin/surface/images/images.h"

#include "skin/surface/images/composing/canvas.h"
#include "skin/surface/images/composing/paint_list.h"
#include "skin/surface/images/image_set.h"
#include "skin/surface/images/kinds/memory_image.h"
#include "skin/surface/images/kinds/nine_grid_image.h"
#include "skin/surface/images/kinds/pattern_image.h"
#include "skin/surface/images/kinds/pixel_image.h"
#include "skin/surface/images/kinds/scaled_image.h"
#include "skin/surface/images/kinds/solid_image.h"
#include "skin/surface/images/text/font.h"
#include "skin/surface/images/text/string_object.h"
#include "skin/surface/images/text/text_block.h"

namespace {

ClassList<Canvas, TextBlock, PaintList, SkinImage, PixelImage, NineGridImage, SolidImage, MemoryImage,
          StringObject, FontDesc, ScaledImage, ImageSet, PatternImage, PixelBuffer>
    classes;

// Starts are counted: the scratch tile is made when the count reaches 1, after the classes have
// started, and later starts share it.
int Start(intptr_t module) {
    const int starts = classes.Start(module);
    if (starts == 1)
        MakeScratchTile();
    return starts;
}

int Stop() {
    // The tile goes with the last stop, when the count is back at 0; an earlier stop leaves it to
    // the others.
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

// Answers 1 whatever the count is, so a caller can't tell a first start from a later one, as it
// can with Zel0InitImage.
int Zel0Init(intptr_t module) {
    Start(module);
    return 1;
}

int Zel0Uninit() {
    return Stop();
}
