// Bytes for a file in the making, put together field by field.
#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>
#include <cstring>
#include <span>
#include <vector>

// Appends numbers in one byte order, little-endian unless told otherwise. The appending calls
// return the record itself, so they can be chained.
class ByteRecord {
public:
    ByteRecord() = default;
    explicit ByteRecord(std::endian order) : order_(order) {}

    // Only the low bits are kept here and in U16: U16(0x12345) appends 0x2345.
    ByteRecord& U8(uint32_t value) { return Put(static_cast<uint8_t>(value)); }
    ByteRecord& U16(uint32_t value) { return Put(static_cast<uint16_t>(value)); }
    ByteRecord& U32(uint32_t value) { return Put(value); }
    ByteRecord& I32(int32_t value) { return Put(value); }
    ByteRecord& U64(uint64_t value) { return Put(value); }
    ByteRecord& F32(float value) { return Put(value); }
    ByteRecord& Zeros(size_t count) {
        bytes_.resize(bytes_.size() + count);
        return *this;
    }
    ByteRecord& Bytes(std::span<const uint8_t> bytes) {
        bytes_.insert(bytes_.end(), bytes.begin(), bytes.end());
        return *this;
    }
    // The end sign of the text is not written.
    ByteRecord& Text(const char* text) {
        bytes_.insert(bytes_.end(), text, text + std::strlen(text));
        return *this;
    }
    // Overwrites four bytes that are already there and doesn't append. The check is made on the
    // last of them: in a record of 8 bytes, 4 is the last place that passes, and 5 throws
    // std::out_of_range before anything is written.
    void SetU32(size_t at, uint32_t value) { Store(&bytes_.at(at + 3) - 3, value); }
    const std::vector<uint8_t>& Get() const { return bytes_; }
    size_t Size() const { return bytes_.size(); }

private:
    template <class Number>
    void Store(uint8_t* to, Number value) const {
        std::memcpy(to, &value, sizeof value);
        if (order_ != std::endian::native)
            std::reverse(to, to + sizeof value);
    }

    template <class Number>
    ByteRecord& Put(Number value) {
        // Room is made first, since growing may move the bytes and leave an earlier pointer
        // invalid.
        Zeros(sizeof value);
        Store(&bytes_[Size() - sizeof value], value);
        return *this;
    }

    std::vector<uint8_t> bytes_;
    std::endian order_ = std::endian::little;
};
