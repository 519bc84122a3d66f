// Private: JPEG files are read, written, and given new EXIF data in place; each is a format plug of its own.
#pragma once

#include "codec/codec.h"

PlugInstance* MakeJpegReader(ZelIOStream* stream);
PlugInstance* MakeJpegWriter(ZelIOStream* stream);
PlugInstance* MakeJpegUpdater(ZelIOStream* stream);
