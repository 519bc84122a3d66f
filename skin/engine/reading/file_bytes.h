// Private: the bytes of a layout file, which are only read through these views. Nothing outside their bounds
// is ever touched: what lies beyond is missing, and missing numbers are 0.
#pragma once

#include "skin/engine/engine.h"

#include <vector>

// A record that was read. Numbers have their high byte first.
class Record {
public:
    Record() = default;
    explicit Record(std::vector<uint8_t> bytes) : bytes_(std::move(bytes)) {}

    explicit operator bool() const { return !bytes_.empty(); }
    bool operator==(const Record&) const = default;
    size_t Size() const { return bytes_.size(); }
    const uint8_t* Data() const { return bytes_.data(); }
    bool Has(size_t at, size_t count) const { return at <= bytes_.size() && count <= bytes_.size() - at; }

    uint32_t U16(size_t at) const { return Has(at, 2) ? bytes_[at] << 8 | bytes_[at + 1] : 0; }
    uint32_t U32(size_t at) const { return U16(at) << 16 | U16(at + 2); }
    int32_t I16(size_t at) const { return static_cast<int16_t>(U16(at)); }
    int32_t I32(size_t at) const { return static_cast<int32_t>(U32(at)); }
    // Four letters, as Tag() makes them.
    uint32_t TagAt(size_t at) const;
    RECT Rectangle(size_t at) const { return {I32(at), I32(at + 4), I32(at + 8), I32(at + 12)}; }

private:
    std::vector<uint8_t> bytes_;
};

// A file as long as a stream is; it keeps the stream.
class FileBytes {
public:
    FileBytes() = default;
    explicit FileBytes(ZelObject stream);

    explicit operator bool() const { return stream_ != nullptr; }
    uint64_t Size() const { return size_; }
    // How much there is from a position on.
    uint64_t Room(uint64_t at) const { return at < size_ ? size_ - at : 0; }

    // All that was asked for, or nothing.
    Record Read(uint64_t at, uint64_t count) const;
    // At most `count` bytes; answers how many there were.
    size_t ReadSome(uint64_t at, uint8_t* buffer, size_t count) const;

private:
    ObjectRef stream_;
    uint64_t size_ = 0;
};
