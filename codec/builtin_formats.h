// Private: the formats that are always there, in the order in which they are asked.
#pragma once

#include "codec/codec.h"

PlugInstance* GetBmpPlug(ZelIOStream* stream, int32_t mode, int32_t format);
int32_t GetBmpPlugInfo(PlugInfo* info);
PlugInstance* GetJpegPlug(ZelIOStream* stream, int32_t mode, int32_t format);
int32_t GetJpegPlugInfo(PlugInfo* info);
PlugInstance* GetTiffPlug(ZelIOStream* stream, int32_t mode, int32_t format);
int32_t GetTiffPlugInfo(PlugInfo* info);
