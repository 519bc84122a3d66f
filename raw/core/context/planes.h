// Private to raw/. The images that the stages of a development hand on. A pipeline gives each stage those
// that it reads and writes; no stage looks for them itself.
#pragma once

#include "raw/stages/pixels.h"

namespace raw {

template <typename Image>
struct Planes {
    Image source;    // what the development starts from
    Image image;     // where light, colour and retouching work
    Image developed; // the same memory, as the lens stage leaves it
    Image detailed;  // with less noise, and sharpened
    Image finished;
};

struct HostPlanes : Planes<PixelBlock> {
    int16_t* gains = nullptr; // an index into the gain tables for each pixel of `image`; null without them
};
// The gains are the pixels' fourth samples.
using DevicePlanes = Planes<Pixels>;

} // namespace raw
