// Private to raw/. Moves an image between the host's three samples a pixel, with its separate gain plane, and
// the device's four. Both throw std::bad_alloc before they change anything.
#pragma once

#include "raw/gpu/modules/device_image.h"

namespace raw {

// Without gains the device's are 0.
void UploadImage(Pixels onDevice, const uint16_t* samples, const int16_t* gains = nullptr);
// Either destination may be null.
void DownloadImage(Pixels onDevice, uint16_t* samples, int16_t* gains = nullptr);

} // namespace raw
