/*
 * Offers no JPEG plug: a null instance and 0, whatever the arguments.
 */
#include "codec/builtin_formats.h"

PlugInstance* GetJpegPlug(ZelIOStream*, int32_t, int32_t) {
    return nullptr;
}

int32_t GetJpegPlugInfo(PlugInfo*) {
    return 0;
}
