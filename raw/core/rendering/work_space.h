// Private to raw/. From linear work colours to the encoded samples of the record's working space.
#pragma once

#include "raw/core/context/context.h"
#include "raw/core/context/pixel_walk.h"
#include "raw/stages/kernels/color.h"

namespace raw {

struct WorkSpaceConversion {
    Matrix3 matrix; // blue, green, red; with the colour mode's
    SdkTable encode;
    ColorSpaceMode mode;
};

// A working space that is not built in counts as sRGB.
WorkSpaceConversion GetWorkSpaceMatrix(const RawContext& context, const RecordValues& record);

// On the processor, in place.
void ColorSpaceStage(const RawContext& context, const RecordValues& record, PixelBlock image);

} // namespace raw
