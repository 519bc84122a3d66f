// Private: an image that is resampled to the size in which it is shown.
#pragma once

#include "skin/surface/images/skin_image.h"

struct ScaledImage : ZelClass<ScaledImage, kClassScaledImage, kClassImage> {
    SIZE shownSize = {};
    OwnObject source;
    OwnObject shown; // the source, or it in another size

    Word Handle(const Call& call);

private:
    ObjectRef Resampled(SIZE size) const;
    bool SetContent(ptrdiff_t stride, const void* data);
};
