// Private: the engine's configuration as this library reads it.
#pragma once

#include "skin/engine/engine.h"

inline int32_t ConfiguredValue(int slot, int32_t otherwise = 0) {
    int32_t value = otherwise;
    Zel0GetEngineConfig(slot, &value);
    return value;
}
