// Private: TIFF files are read and written by a format plug each.
#pragma once

#include "codec/codec.h"

// Null when the stream holds no TIFF picture, or a raw one that only looks like it.
PlugInstance* MakeTiffReader(ZelIOStream* stream);
PlugInstance* MakeTiffWriter(ZelIOStream* stream, int32_t mode);
