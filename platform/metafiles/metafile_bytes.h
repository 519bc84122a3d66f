// Private to the platform: the bytes of one metafile record, least significant byte first. Reading beyond
// them throws, so that a damaged record ends the drawing.
#pragma once

#include "platform/errors.h"
#include "platform/types.h"

#include <cstring>

class RecordBytes {
public:
    RecordBytes(const uint8_t* data, size_t size) : data_(data), size_(size) {}

    size_t Size() const { return size_; }
    bool Has(uint64_t at, uint64_t count) const { return at <= size_ && count <= size_ - at; }

    RecordBytes Part(uint64_t at, uint64_t count) const {
        if (!Has(at, count)) {
            throw CodedError(static_cast<int32_t>(ERROR_INVALID_PARAMETER));
        }
        return {data_ + at, static_cast<size_t>(count)};
    }
    RecordBytes From(uint64_t at) const { return Part(at, at <= size_ ? size_ - at : 0); }
    const uint8_t* Data() const { return data_; }

    uint16_t Word(uint64_t at) const { return Value<uint16_t>(at); }
    int16_t Short(uint64_t at) const { return Value<int16_t>(at); }
    uint32_t Unsigned(uint64_t at) const { return Value<uint32_t>(at); }
    int32_t Signed(uint64_t at) const { return Value<int32_t>(at); }
    float Float(uint64_t at) const { return Value<float>(at); }
    POINT Point(uint64_t at) const { return {Signed(at), Signed(at + 4)}; }
    RECT Rectangle(uint64_t at) const {
        return {Signed(at), Signed(at + 4), Signed(at + 8), Signed(at + 12)};
    }

private:
    template <class Type>
    Type Value(uint64_t at) const {
        Type value;
        std::memcpy(&value, Part(at, sizeof value).Data(),
                    sizeof value); // the machine has the same byte order
        return value;
    }

    const uint8_t* data_;
    size_t size_;
};
