// Private: what a tag dataset holds: an ordered map from tag numbers to typed values, which may own memory,
// files and further datasets.
#pragma once

#include "codec/codec.h"

#include <map>
#include <vector>

// Memory that a value of type kTagBlock owns.
void* HeapBlockAlloc(size_t size);
void HeapBlockFree(void* block);

struct TagValue {
    uint32_t type = kTagNone;
    uint32_t count = 0;
    std::vector<uint8_t> bytes; // count values in the machine's order
};

struct TagDataset {
    explicit TagDataset(int32_t sign) : sign(sign) {}
    ~TagDataset();
    TagDataset(const TagDataset&) = delete;
    TagDataset& operator=(const TagDataset&) = delete;

    const TagValue* Find(uint32_t tag) const {
        const auto found = values.find(tag);
        return found == values.end() ? nullptr : &found->second;
    }

    int32_t sign;
    std::map<uint32_t, TagValue> values;
};

// What exDatsetImport reads from a file.
TagDataset* ReadDataset(ZelIOStream* stream);
