/*
 * Answers a null plug and 0, whatever the arguments are.
 */
#include "codec/builtin_formats.h"

PlugInstance* GetTiffPlug(ZelIOStream*, int32_t, int32_t) {
    return nullptr;
}

int32_t GetTiffPlugInfo(PlugInfo*) {
    return 0;
}
