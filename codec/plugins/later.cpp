/*
 * Getters that ignore their arguments and return null, so none offers a plug.
 */
#include "codec/plugins/pack.h"
PlugInstance* GetLmdPlug(ZelIOStream*, int32_t, int32_t) {
    return nullptr;
}
PlugInstance* GetLmd1Plug(ZelIOStream*, int32_t, int32_t) {
    return nullptr;
}
PlugInstance* GetMetafilePlug(ZelIOStream*, int32_t, int32_t) {
    return nullptr;
}
