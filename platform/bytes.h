// Bytes that come from a file, as a view that knows its bounds: what the file says is checked where it is
// read.
#pragma once

#include "platform/errors.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <span>

// Numbers at any address.
template <class Number>
Number LoadAs(const void* from) {
    Number value;
    std::memcpy(&value, from, sizeof value);
    return value;
}

inline uint16_t LoadBig16(const void* from) {
    return __builtin_bswap16(LoadAs<uint16_t>(from));
}

inline uint32_t LoadBig32(const void* from) {
    return __builtin_bswap32(LoadAs<uint32_t>(from));
}

// Reading beyond the end raises a CodedError with kOutOfBounds, the code that the reader's room has for a
// damaged file.
template <int32_t kOutOfBounds>
class BoundedBytes {
public:
    BoundedBytes(std::span<const uint8_t> bytes, std::endian order = std::endian::little)
        : bytes_(bytes), order_(order) {}
    BoundedBytes(const uint8_t* data, size_t size) : BoundedBytes(std::span(data, size)) {}

    size_t Size() const { return bytes_.size(); }
    const uint8_t* Data() const { return bytes_.data(); }
    std::endian Order() const { return order_; }
    bool Has(uint64_t at, uint64_t count) const { return at <= Size() && count <= Size() - at; }

    std::span<const uint8_t> Part(uint64_t at, uint64_t count) const {
        if (!Has(at, count))
            throw CodedError(kOutOfBounds);
        return bytes_.subspan(at, count);
    }
    // Views of a part, in the same byte order.
    BoundedBytes View(uint64_t at, uint64_t count) const { return {Part(at, count), order_}; }
    BoundedBytes From(uint64_t at) const { return View(at, at <= Size() ? Size() - at : 0); }

    uint8_t U8(uint64_t at) const { return Get<uint8_t>(at); }
    uint16_t U16(uint64_t at) const { return Get<uint16_t>(at); }
    int16_t I16(uint64_t at) const { return Get<int16_t>(at); }
    uint32_t U32(uint64_t at) const { return Get<uint32_t>(at); }
    int32_t I32(uint64_t at) const { return Get<int32_t>(at); }
    uint64_t U64(uint64_t at) const { return Get<uint64_t>(at); }
    float F32(uint64_t at) const { return Get<float>(at); }
    double F64(uint64_t at) const { return Get<double>(at); }
    // Of 32-bit coordinates.
    POINT Point(uint64_t at) const { return {I32(at), I32(at + 4)}; }
    RECT Rectangle(uint64_t at) const { return {I32(at), I32(at + 4), I32(at + 8), I32(at + 12)}; }

private:
    template <class Number>
    Number Get(uint64_t at) const {
        const uint8_t* from = Part(at, sizeof(Number)).data();
        if (order_ == std::endian::native)
            return LoadAs<Number>(from);
        uint8_t reversed[sizeof(Number)];
        std::reverse_copy(from, from + sizeof(Number), reversed);
        return LoadAs<Number>(reversed);
    }

    std::span<const uint8_t> bytes_;
    std::endian order_;
};
