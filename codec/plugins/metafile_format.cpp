#include "codec/plugins/pack.h"
PlugInstance* GetMetafilePlug(ZelIOStream*, int32_t, int32_t) {
    return nullptr;
}
