// Private to raw/. Launches the kernels that use or store the gain plane of a device image. The tables are in
// device memory, and given by their entry 0.
#pragma once

#include "raw/gpu/modules/device_image.h"

namespace raw {

void LaunchGainTable(Pixels image, const int16_t* table);
void LaunchShadowRecovery(Pixels image, const int16_t* highlights, const int16_t* shadows);
// The slab holds the gains of some rows, from firstRow on.
void LaunchRetinexSlab(Pixels image, int32_t firstRow, PixelView<const int16_t> slab);

} // namespace raw
