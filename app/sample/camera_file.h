// Drawn pictures as a camera would have written them.
#pragma once

#include "platform/types.h"

#include <string>
#include <vector>

// A JPEG file with 250 dots per inch and the time at which it was taken. The rows run upwards, blue first.
void WriteCameraFile(const std::string& path, SIZE size, std::vector<uint8_t>& pixels, int hour, int second);
