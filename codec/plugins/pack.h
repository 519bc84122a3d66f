// Private: the formats of the pack, each a factory with the meaning of GetPlugStruct.
#pragma once

#include "codec/codec.h"

PlugInstance* GetPngPlug(ZelIOStream* stream, int32_t mode, int32_t format);
PlugInstance* GetGifPlug(ZelIOStream* stream, int32_t mode, int32_t format);
PlugInstance* GetLmdPlug(ZelIOStream* stream, int32_t mode, int32_t format);
PlugInstance* GetLmd1Plug(ZelIOStream* stream, int32_t mode, int32_t format);
PlugInstance* GetMetafilePlug(ZelIOStream* stream, int32_t mode, int32_t format);
PlugInstance* GetEpsPlug(ZelIOStream* stream, int32_t mode, int32_t format);
PlugInstance* GetPcxPlug(ZelIOStream* stream, int32_t mode, int32_t format);
PlugInstance* GetTgaPlug(ZelIOStream* stream, int32_t mode, int32_t format);
