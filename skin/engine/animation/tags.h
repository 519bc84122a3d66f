// Private: the tags between the values that a layout file has for an animation.
#pragma once

#include "skin/engine/engine.h"

#include <cstring>

inline bool ReadTag(ZelObject file, uint32_t* tag) {
    char text[sizeof(*tag) + 1] = {};
    const bool isRead = Send(file, kFileReadTag, sizeof(text), text);
    std::memcpy(tag, text, sizeof(*tag));
    return isRead;
}
