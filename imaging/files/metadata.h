// Private: the information items of picture files as properties of pictures.
#pragma once

#include "imaging/document/picture.h"

// Behind the values of items that hosts set: two bytes of 0 and the item's ItemClass.
constexpr int32_t kItemTailSize = 6;

// How the values of an item are stored.
struct ItemClass {
    int32_t number; // -1 when the item has none
    int32_t width;  // bytes of a value
    uint32_t type;  // TagValueType
};
ItemClass ClassOfItem(int32_t id);

// Stores an item. The picture's thumbnail before this one ends.
int32_t StoreItem(CPicture& picture, int32_t id, const void* value, int32_t size);
