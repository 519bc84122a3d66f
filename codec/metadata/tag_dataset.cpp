/*
 * Stores typed values under tag numbers and hands them back converted, along with the memory,
 * files and nested datasets that some of them own. The other setters go through exTagSetValue: it
 * copies the bytes, and when it returns 1 the dataset has taken over whatever the value names.
 * Release gives that up when a value is replaced or the dataset is deleted; nested datasets go the
 * same way, by recursion. exTagGetValue decides by Kind which types may be read as which, while
 * exTagGetItem lists values as they are stored.
 */
#include "codec/metadata/tag_dataset.h"

#include "codec/bytes.h"
#include "outside/zelsys/zelsys.h"

#include <new>

namespace {

// The block's handle stands in front, in a head that keeps the rest aligned.
constexpr size_t kHeapBlockHead = 16;

// Types whose values can be read as one another. Text, numbers and addresses don't mix.
enum class Kind { none, bytes, shorts, longs, rationals, floats, doubles, addresses, units, eightBytes };

Kind KindOf(uint32_t type) {
    constexpr Kind kKinds[] = {
        Kind::bytes,     Kind::bytes,     Kind::bytes,   Kind::shorts,     Kind::longs,
        Kind::rationals, Kind::bytes,     Kind::bytes,   Kind::shorts,     Kind::longs,
        Kind::rationals, Kind::floats,    Kind::doubles, Kind::addresses,  Kind::addresses,
        Kind::units,     Kind::addresses, Kind::units,   Kind::eightBytes,
    };
    return type < std::size(kKinds) ? kKinds[type] : Kind::none;
}

template <class From, class To>
void Widen(const TagValue& value, void* buffer, size_t count) {
    for (size_t i = 0; i < count; i++) {
        // Signed shorts widen as unsigned, so -1 becomes 65535; longs lose their upper half, so
        // 0x12345 becomes 0x2345.
        const To number = static_cast<To>(LoadAs<From>(value.bytes.data() + i * sizeof(From)));
        std::memcpy(static_cast<To*>(buffer) + i, &number, sizeof number);
    }
}

void Release(const TagValue& value) {
    const uint8_t* bytes = value.bytes.data();
    if (value.type == kTagTempFile && !value.bytes.empty()) {
        std::u16string path(value.count, 0);
        std::memcpy(path.data(), bytes, value.count * sizeof(char16_t));
        zelFileDelete(path.c_str());
    }
    if (KindOf(value.type) != Kind::addresses)
        return;
    for (uint32_t i = 0; i < value.count; i++) {
        void* const owned = LoadAs<void*>(bytes + i * sizeof(void*));
        if (value.type == kTagBlock)
            HeapBlockFree(owned);
        else if (value.type == kTagHandle)
            zelHeapFree(nullptr, owned);
        else
            exDatsetClear(static_cast<TagDataset*>(owned));
    }
}

} // namespace

void* HeapBlockAlloc(size_t size) {
    // Refuses sizes that would wrap around once the head is added.
    const HANDLE handle =
        size < SIZE_MAX - kHeapBlockHead ? zelHeapAlloc(nullptr, size + kHeapBlockHead, 0) : nullptr;
    void* const head = handle ? zelHeapLock(nullptr, handle, 0) : nullptr;
    if (!head) {
        zelHeapFree(nullptr, handle);
        return nullptr;
    }
    std::memcpy(head, &handle, sizeof handle);
    return static_cast<uint8_t*>(head) + kHeapBlockHead;
}

void HeapBlockFree(void* block) {
    if (!block)
        return;
    // Reads the handle that HeapBlockAlloc put 16 bytes in front, so block must be a pointer from
    // there.
    const HANDLE handle = LoadAs<HANDLE>(static_cast<uint8_t*>(block) - kHeapBlockHead);
    zelHeapUnlock(nullptr, handle, 0);
    zelHeapFree(nullptr, handle);
}

TagDataset::~TagDataset() {
    for (const auto& [tag, value] : values)
        Release(value);
}

TagDataset* exDatsetCreate(int32_t sign) {
    return new (std::nothrow) TagDataset(sign);
}

void exDatsetClear(TagDataset* dataset) {
    delete dataset;
}

int32_t exDatsetGetTagCount(TagDataset* dataset) {
    return dataset ? static_cast<int32_t>(dataset->values.size()) : 0;
}

int32_t exDatSetGetSign(TagDataset* dataset) {
    return dataset ? dataset->sign : 0;
}

int32_t exDataTypeWidth(uint32_t type) {
    // Indexed by type, in bytes per value. Types that hold addresses take 8, which the assertion
    // below ties to the size of a pointer. An unknown type has width 0.
    constexpr int8_t kWidths[] = {1, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8, 8, 8, 2, 8, 2, 8, 4, 1};
    static_assert(sizeof(void*) == 8);
    return type < std::size(kWidths) ? kWidths[type] : 0;
}

int32_t exTagSetValue(TagDataset* dataset, uint32_t tag, uint32_t type, const void* data, uint32_t count) {
    const size_t size = static_cast<size_t>(exDataTypeWidth(type)) * count;
    // Null data is accepted for an empty value. A refusal here comes before anything is stored or
    // taken over, so the caller still owns what data names.
    if (!dataset || (!data && size > 0))
        return 0;
    try {
        TagValue fresh{type, count, {}};
        if (size > 0)
            fresh.bytes.assign(static_cast<const uint8_t*>(data), static_cast<const uint8_t*>(data) + size);
        TagValue& value = dataset->values[tag];
        // The copy and the map's entry are made before this swap, so running out of memory up to
        // here leaves an old value as it was. Afterwards fresh holds the old value.
        std::swap(value, fresh);
        // What is stored once more stays owned.
        if (fresh.type != value.type || fresh.bytes != value.bytes)
            Release(fresh);
        return 1;
    } catch (const std::bad_alloc&) {
        return 0;
    }
}

int32_t exTagSetULong(TagDataset* dataset, uint32_t tag, uint32_t value) {
    return exTagSetValue(dataset, tag, kTagLong, &value, 1);
}

int32_t exTagSetSLong(TagDataset* dataset, uint32_t tag, int32_t value) {
    return exTagSetValue(dataset, tag, kTagSignedLong, &value, 1);
}

int32_t exTagSetDatset(TagDataset* dataset, uint32_t tag, TagDataset* nested) {
    // The value is the address itself, so once it is stored the parent owns nested and the caller
    // must not clear it.
    return exTagSetValue(dataset, tag, kTagDataset, &nested, 1);
}

uint32_t exTagGetValue(TagDataset* dataset, uint32_t tag, uint32_t type, void* buffer, uint32_t maximum) {
    const TagValue* value = dataset ? dataset->Find(tag) : nullptr;
    if (!value)
        return 0;
    const Kind wanted = KindOf(type), stored = KindOf(value->type);
    // A null buffer copies nothing, which lets a caller ask for the count first.
    const size_t count = buffer ? std::min(value->count, maximum) : 0;
    if (wanted == Kind::shorts && stored == Kind::longs)
        Widen<uint32_t, uint16_t>(*value, buffer, count);
    else if (wanted == Kind::longs && stored == Kind::shorts)
        Widen<uint16_t, uint32_t>(*value, buffer, count);
    else if (wanted != stored || wanted == Kind::none || value->type == kTagSignedRational)
        return 0;
    else if (count > 0)
        std::memcpy(buffer, value->bytes.data(), count * exDataTypeWidth(value->type));
    // The count stored, not the count copied: with 3 values and a maximum of 2, two are written
    // and the result is 3.
    return value->count;
}

uint32_t exTagGetULong(TagDataset* dataset, uint32_t tag, uint32_t fallback) {
    uint32_t value;
    return exTagGetValue(dataset, tag, kTagLong, &value, 1) ? value : fallback;
}

TagDataset* exTagGetDatset(TagDataset* dataset, uint32_t tag) {
    const TagValue* value = dataset ? dataset->Find(tag) : nullptr;
    return value && value->type == kTagDataset && value->count > 0 ? LoadAs<TagDataset*>(value->bytes.data())
                                                                   : nullptr;
}

uint32_t exTagGetWString(TagDataset* dataset, uint32_t tag, char16_t* buffer, uint32_t maximum) {
    return exTagGetValue(dataset, tag, kTagText, buffer, maximum);
}

int32_t exTagGetItem(TagDataset* dataset, uint32_t index, uint32_t* tag, uint32_t* type, uintptr_t* value,
                     uint32_t* count) {
    if (!dataset || index >= dataset->values.size())
        return 0;
    const auto& [number, item] = *std::next(dataset->values.begin(), index);
    // Values that fit come in the word itself, padded with zeros; others come as an address inside
    // the dataset, which lasts until the value is replaced or the dataset cleared. A double has 8
    // bytes and comes as an address, though a single pointer of the same size comes in place.
    const size_t inPlace = KindOf(item.type) == Kind::addresses ? sizeof(void*) : sizeof(uint32_t);
    uintptr_t word = 0;
    if (item.bytes.size() > inPlace)
        word = reinterpret_cast<uintptr_t>(item.bytes.data());
    else if (!item.bytes.empty())
        std::memcpy(&word, item.bytes.data(), item.bytes.size());
    if (tag)
        *tag = number;
    if (type)
        *type = item.type;
    if (value)
        *value = word;
    if (count)
        *count = item.count;
    return 1;
}
