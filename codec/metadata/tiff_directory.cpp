/*
 * Reads directories of a TIFF structure from a source of bytes and lays out new ones. ReadHeader
 * has to run first, as it finds the byte order and whether offsets have 32 or 64 bits, on which
 * the other readers depend; the offset it returns goes to ReadDirectory or FindWord. Values are
 * turned into the machine's order when read and, for a big-endian file, back when written.
 * ReadDirectory leaves out values it can't read and keeps the rest. Writing knows the 32-bit form
 * alone, and DirectorySize tells beforehand how many bytes DirectoryBytes will make.
 */
#include "codec/metadata/tiff_directory.h"

namespace {

constexpr size_t kEntrySize = 12;
constexpr uint32_t kMostEntries = 4096;
constexpr uint16_t kTypeDirectory = 13; // the offset of a directory; many writers give it as a plain number
constexpr uint16_t kTypeLong8 = 16, kTypeDirectory8 = 18;
constexpr uint16_t kLongOffsetsMark = 43; // in place of 42
constexpr uint64_t kLongestValue = 65535;
// Of all values of a directory together: hostile entries can name the same bytes again and again.
constexpr uint64_t kMostValueBytes = 1 << 20;

size_t Even(size_t size) {
    return size + (size & 1);
}

// Bytes that change places together when the byte order changes.
size_t SwapUnit(uint16_t type) {
    switch (type) {
    case kTagShort:
    case kTagSignedShort:
        return 2;
    case kTagLong:
    case kTagSignedLong:
    case kTagRational:
    case kTagSignedRational:
    case kTagFloat:
        return 4;
    case kTagDouble:
        return 8;
    default:
        return 1;
    }
}

void SwapBytes(std::vector<uint8_t>& bytes, size_t unit) {
    for (size_t at = 0; unit > 1 && at + unit <= bytes.size(); at += unit)
        std::reverse(bytes.begin() + at, bytes.begin() + at + unit);
}

template <class Real>
uint32_t Cut(const uint8_t* from) {
    const double value = static_cast<double>(LoadAs<Real>(from));
    // NaN and numbers out of range fail the comparisons and give 0. Others lose their fraction:
    // -3.7 becomes -3 and then 0xFFFFFFFD.
    return static_cast<uint32_t>(
        static_cast<int32_t>(value > -2147483648.0 && value < 2147483647.0 ? value : 0));
}

} // namespace

bool MemorySource::Read(uint64_t at, void* to, size_t count) {
    if (at > bytes_.size() || count > bytes_.size() - at)
        return false;
    if (count > 0)
        std::memcpy(to, bytes_.data() + at, count);
    return true;
}

bool StreamSource::Read(uint64_t at, void* to, size_t count) {
    if (at > INT64_MAX - count)
        return false;
    reader_.Seek(static_cast<int64_t>(at));
    return reader_.Read(to, count) == count;
}

TiffValue TiffValue::Of(uint16_t type, const void* values, uint32_t count) {
    const auto* from = static_cast<const uint8_t*>(values);
    return {type, count, {from, from + static_cast<size_t>(exDataTypeWidth(type)) * count}, 0};
}

TiffValue TiffValue::Text(const char* text) {
    return Of(kTagAscii, text, static_cast<uint32_t>(std::strlen(text) + 1));
}

uint32_t TiffValue::Number(uint32_t i) const {
    if (i >= count)
        return 0;
    const uint8_t* from = bytes.data() + static_cast<size_t>(exDataTypeWidth(type)) * i;
    // Signed shorts aren't extended, so -1 gives 65535. A rational gives its numerator, so 1/250
    // gives 1.
    switch (type) {
    case kTagShort:
    case kTagSignedShort:
        return LoadAs<uint16_t>(from);
    case kTagLong:
    case kTagSignedLong:
    case kTagRational:
    case kTagSignedRational:
        return LoadAs<uint32_t>(from);
    case kTagFloat:
        return Cut<float>(from);
    case kTagDouble:
        return Cut<double>(from);
    default:
        return *from;
    }
}

uint64_t TiffStructure::ReadHeader() {
    uint8_t head[4], first[8];
    if (!bytes.Read(start, head, sizeof head))
        return 0;
    bigEndian = head[0] == 'M';
    hasLongOffsets = Load16(head + 2) == kLongOffsetsMark;
    // The first directory's offset stands at 4 in the 32-bit form and at 8 in the 64-bit one.
    return bytes.Read(start + WordSize(), first, WordSize()) ? LoadWord(first) : 0;
}

std::vector<uint8_t> TiffStructure::ReadEntries(uint64_t offset) const {
    uint8_t word[8];
    if (offset == 0 || !bytes.Read(start + offset, word, EntryCountSize()))
        return {};
    const uint64_t count = hasLongOffsets ? Load64(word) : Load16(word);
    // Bounds the allocation below before a damaged count can size it: 4096 entries of 12 bytes are
    // 49152.
    if (count > kMostEntries)
        return {};
    std::vector<uint8_t> entries(count * EntrySize());
    if (!bytes.Read(start + offset + EntryCountSize(), entries.data(), entries.size()))
        entries.clear();
    return entries;
}

std::optional<uint64_t> TiffStructure::FindWord(uint64_t offset, uint16_t tag) const {
    const std::vector<uint8_t> entries = ReadEntries(offset);
    for (size_t at = 0; at < entries.size(); at += EntrySize()) {
        if (Load16(&entries[at]) != tag)
            continue;
        const uint16_t type = Load16(&entries[at + 2]);
        const uint8_t* word = &entries[at + 4 + WordSize()];
        // A 32-bit number fills just the first half of a 64-bit field. Read whole in a big-endian
        // file, 8 would come out shifted up by 32 bits.
        return type == kTagLong || type == kTypeDirectory ? Load32(word) : LoadWord(word);
    }
    return std::nullopt;
}

std::optional<TiffValue> TiffStructure::ReadValue(const uint8_t* entry, uint64_t mostBytes) const {
    const uint16_t type = Load16(entry + 2);
    const uint64_t count = LoadWord(entry + 4);
    const uint8_t* word = entry + 4 + WordSize();
    // A single 64-bit number that fits becomes a plain long. Larger ones and lists go on and are
    // refused below as a type above kTagDouble.
    if (hasLongOffsets && (type == kTypeLong8 || type == kTypeDirectory8) && count == 1 &&
        Load64(word) <= UINT32_MAX)
        return TiffValue::Long(static_cast<uint32_t>(Load64(word)));

    TiffValue value{type == kTypeDirectory ? uint16_t{kTagLong} : type, static_cast<uint32_t>(count), {}, 0};
    const uint64_t size = exDataTypeWidth(value.type) * uint64_t{value.count};
    // The value's count was cut to 32 bits, so comparing it with the full one catches larger
    // counts. Size is 0 for types of unknown width as well as for empty values.
    if (value.type > kTagDouble || value.count != count || size == 0 || size > mostBytes)
        return std::nullopt;
    // Three shorts, 6 bytes, stand apart in the 32-bit form but within the entry in the 64-bit
    // one.
    if (size <= WordSize()) {
        value.bytes.assign(word, word + size);
    } else {
        value.offset = LoadWord(word) <= UINT32_MAX ? static_cast<uint32_t>(LoadWord(word)) : 0;
        value.bytes.resize(size);
        if (!bytes.Read(start + LoadWord(word), value.bytes.data(), size))
            return std::nullopt;
    }
    if (bigEndian)
        SwapBytes(value.bytes, SwapUnit(value.type));
    return value;
}

TiffStructure::Result TiffStructure::ReadDirectory(uint64_t offset) const {
    Result result;
    const std::vector<uint8_t> entries = ReadEntries(offset);
    result.entryCount = static_cast<uint32_t>(entries.size() / EntrySize());
    uint8_t word[8];
    if (!entries.empty() && bytes.Read(start + offset + EntryCountSize() + entries.size(), word, WordSize()))
        result.next = LoadWord(word);

    // Sixteen values of 65535 bytes leave 16 bytes, so a seventeenth can take no more than that.
    uint64_t bytesLeft = kMostValueBytes;
    for (size_t at = 0; at < entries.size(); at += EntrySize()) {
        if (std::optional<TiffValue> value = ReadValue(&entries[at], std::min(kLongestValue, bytesLeft))) {
            bytesLeft -= value->bytes.size();
            // Of entries with the same tag, the last that can be read wins here, while FindWord
            // takes the first.
            result.values[Load16(&entries[at])] = std::move(*value);
        }
    }
    return result;
}

size_t DirectorySize(const TiffDirectory& directory) {
    if (directory.empty())
        return 0;
    // The 6 is two bytes for the number of entries and four for the next directory's offset. A
    // single value of 5 bytes makes 12 + 6 + 6 = 24.
    size_t size = directory.size() * kEntrySize + 6;
    for (const auto& [tag, value] : directory)
        size += value.bytes.size() > 4 ? Even(value.bytes.size()) : 0;
    return size;
}

std::vector<uint8_t> DirectoryBytes(const TiffDirectory& directory, uint32_t offset, uint32_t next,
                                    bool bigEndian) {
    if (directory.empty())
        return {};
    const auto half = [&](size_t number) {
        return bigEndian ? __builtin_bswap16(static_cast<uint16_t>(number)) : static_cast<uint16_t>(number);
    };
    const auto word = [&](size_t number) {
        return bigEndian ? __builtin_bswap32(static_cast<uint32_t>(number)) : static_cast<uint32_t>(number);
    };
    ByteRecord entries, values;
    const size_t valuesAt = offset + directory.size() * kEntrySize + 6;
    entries.U16(half(directory.size()));
    for (const auto& [tag, value] : directory) {
        std::vector<uint8_t> bytes = value.bytes;
        // The bytes are then a 4-byte offset, while count tells the length of what it points to.
        // It must swap as one number whatever its type.
        const bool isOffset = value.count > bytes.size(); // of a value that stands apart
        if (bigEndian)
            SwapBytes(bytes, isOffset ? sizeof(uint32_t) : SwapUnit(value.type));
        entries.U16(half(tag))
            .U16(half(value.type == kTagNone ? uint16_t{kTagUndefined} : value.type))
            .U32(word(value.count));
        if (bytes.size() > 4) {
            entries.U32(word(valuesAt + values.Size()));
            values.Bytes(bytes).Zeros(bytes.size() & 1);
        } else {
            // Short values stand at the left of the field: a big-endian short 1 becomes 00 01 00
            // 00.
            entries.Bytes(bytes).Zeros(4 - bytes.size());
        }
    }
    return entries.U32(word(next)).Bytes(values.Get()).Get();
}

std::vector<uint8_t> TiffHeaderBytes(bool bigEndian) {
    if (bigEndian)
        return {'M', 'M', 0, 42, 0, 0, 0, 8};
    return {'I', 'I', 42, 0, 8, 0, 0, 0};
}
