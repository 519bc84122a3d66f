#include "skin/engine/reading/file_bytes.h"

#include <algorithm>
#include <cstring>

uint32_t Record::TagAt(size_t at) const {
    uint32_t tag = 0;
    if (Has(at, sizeof(tag)))
        std::memcpy(&tag, bytes_.data() + at, sizeof(tag));
    return tag;
}

FileBytes::FileBytes(ZelObject stream)
    : stream_(ObjectRef::Keep(stream)), size_(Send(stream, kStreamGetSize)) {}

size_t FileBytes::ReadSome(uint64_t at, uint8_t* buffer, size_t count) const {
    count = static_cast<size_t>(std::min<uint64_t>(count, Room(at)));
    if (!count)
        return 0;
    Send(stream_, kStreamSeek, at);
    const intptr_t read = Send(stream_, kStreamRead, count, buffer);
    return static_cast<size_t>(std::clamp<intptr_t>(read, 0, static_cast<intptr_t>(count)));
}

Record FileBytes::Read(uint64_t at, uint64_t count) const {
    if (!count || count > Room(at))
        return {};
    std::vector<uint8_t> bytes(static_cast<size_t>(count));
    if (ReadSome(at, bytes.data(), bytes.size()) != bytes.size())
        return {};
    return Record(std::move(bytes));
}
