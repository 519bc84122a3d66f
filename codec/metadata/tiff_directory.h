// Private: TIFF directories: tables of tagged values, as they stand in TIFF files and in the EXIF data of
// pictures.
#pragma once

#include "codec/bytes.h"

#include <map>
#include <optional>
#include <span>
#include <vector>

// Bytes at any place of a file or of memory.
class ByteSource {
public:
    virtual ~ByteSource() = default;
    // False unless all of them are there.
    virtual bool Read(uint64_t at, void* to, size_t count) = 0;
};

class MemorySource final : public ByteSource {
public:
    explicit MemorySource(std::span<const uint8_t> bytes) : bytes_(bytes) {}
    bool Read(uint64_t at, void* to, size_t count) override;

private:
    std::span<const uint8_t> bytes_;
};

class StreamSource final : public ByteSource {
public:
    explicit StreamSource(ZelIOStream* stream) : reader_(stream, 0, 4096) {}
    bool Read(uint64_t at, void* to, size_t count) override;

private:
    StreamReader reader_;
};

struct TiffValue {
    uint16_t type = kTagUndefined; // one of the twelve field types, or 0
    uint32_t count = 0;
    std::vector<uint8_t> bytes; // count values in the machine's order
    uint32_t offset = 0;        // where they were read, when they stood outside the directory

    static TiffValue Of(uint16_t type, const void* values, uint32_t count);
    static TiffValue Long(uint32_t value) { return Of(kTagLong, &value, 1); }
    static TiffValue Short(uint16_t value) { return Of(kTagShort, &value, 1); }
    static TiffValue Text(const char* text);

    // Value i as a whole number: a rational gives its numerator, a float is cut. 0 behind the last.
    uint32_t Number(uint32_t i = 0) const;
};

using TiffDirectory = std::map<uint16_t, TiffValue>;

inline const TiffValue* FindValue(const TiffDirectory& directory, uint16_t tag) {
    const auto found = directory.find(tag);
    return found == directory.end() ? nullptr : &found->second;
}
inline uint32_t NumberOf(const TiffDirectory& directory, uint16_t tag) {
    const TiffValue* value = FindValue(directory, tag);
    return value ? value->Number() : 0;
}

// A TIFF structure somewhere in the bytes. Its offsets count from its header.
struct TiffStructure {
    ByteSource& bytes;
    uint64_t start = 0;
    bool bigEndian = false;
    bool hasLongOffsets = false; // BigTIFF: offsets and counts have 64 bits

    struct Result {
        TiffDirectory values;    // without those that can't be read or are longer than 65,535 bytes
        uint32_t entryCount = 0; // as the file says; 0 when there is no directory
        uint64_t next = 0;       // offset of the next directory
    };
    Result ReadDirectory(uint64_t offset) const;
    // The word that an entry holds: its value, or the offset of a longer one. None without the entry.
    std::optional<uint64_t> FindWord(uint64_t offset, uint16_t tag) const;
    // Offset of the first directory; 0 when there is no header. Sets the byte order and the form.
    uint64_t ReadHeader();

private:
    uint16_t Load16(const uint8_t* at) const { return bigEndian ? LoadBig16(at) : LoadAs<uint16_t>(at); }
    uint32_t Load32(const uint8_t* at) const { return bigEndian ? LoadBig32(at) : LoadAs<uint32_t>(at); }
    uint64_t Load64(const uint8_t* at) const {
        return bigEndian ? __builtin_bswap64(LoadAs<uint64_t>(at)) : LoadAs<uint64_t>(at);
    }
    // A word is an offset or a count of values. An entry is a tag, a type, and two words.
    size_t WordSize() const { return hasLongOffsets ? 8 : 4; }
    uint64_t LoadWord(const uint8_t* at) const { return hasLongOffsets ? Load64(at) : Load32(at); }
    size_t EntrySize() const { return 4 + 2 * WordSize(); }
    size_t EntryCountSize() const { return hasLongOffsets ? 8 : 2; }
    // The entries as they stand in the file; empty when there is no directory.
    std::vector<uint8_t> ReadEntries(uint64_t offset) const;
    // None for what no ordinary structure could hold, or can't be read.
    std::optional<TiffValue> ReadValue(const uint8_t* entry, uint64_t mostBytes) const;
};

// Bytes that a directory takes with the values behind it; always even.
size_t DirectorySize(const TiffDirectory& directory);

// A directory with its values behind it, to stand at an offset. Nothing for an empty one.
std::vector<uint8_t> DirectoryBytes(const TiffDirectory& directory, uint32_t offset, uint32_t next = 0,
                                    bool bigEndian = false);

// The header of a structure whose first directory follows it.
std::vector<uint8_t> TiffHeaderBytes(bool bigEndian);
