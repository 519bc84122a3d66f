#include "codec/metadata/tiff_directory.h"

namespace {

constexpr size_t kEntrySize = 12;
constexpr uint32_t kMostEntries = 4096;
constexpr uint16_t kTypeDirectory = 13; // the offset of a directory; many writers give it as a plain number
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

uint32_t TiffStructure::ReadHeader() {
    uint8_t head[8];
    if (!bytes.Read(start, head, sizeof head))
        return 0;
    bigEndian = head[0] == 'M';
    constexpr uint16_t kLongOffsets = 43; // a form with other directories
    if (Load16(head + 2) == kLongOffsets)
        return 0;
    return bigEndian ? LoadBig32(head + 4) : LoadAs<uint32_t>(head + 4);
}

std::vector<uint8_t> TiffStructure::ReadEntries(uint32_t offset) const {
    uint8_t word[2];
    if (offset == 0 || !bytes.Read(start + offset, word, 2) || Load16(word) > kMostEntries)
        return {};
    std::vector<uint8_t> entries(Load16(word) * kEntrySize);
    return bytes.Read(start + offset + 2, entries.data(), entries.size()) ? entries : std::vector<uint8_t>();
}

std::optional<uint32_t> TiffStructure::FindWord(uint32_t offset, uint16_t tag) const {
    const std::vector<uint8_t> entries = ReadEntries(offset);
    for (size_t at = 0; at < entries.size(); at += kEntrySize) {
        if (Load16(&entries[at]) == tag)
            return Load32(&entries[at + 8]);
    }
    return std::nullopt;
}

TiffStructure::Result TiffStructure::ReadDirectory(uint32_t offset) const {
    Result result;
    const std::vector<uint8_t> entries = ReadEntries(offset);
    result.entryCount = static_cast<uint32_t>(entries.size() / kEntrySize);
    uint8_t word[4];
    if (!entries.empty() && bytes.Read(start + offset + 2 + entries.size(), word, 4))
        result.next = Load32(word);

    uint64_t valueBytes = 0;
    for (size_t at = 0; at < entries.size(); at += kEntrySize) {
        const uint8_t* entry = &entries[at];
        TiffValue value{Load16(entry + 2), Load32(entry + 4), {}, 0};
        if (value.type == kTypeDirectory)
            value.type = kTagLong;
        if (value.type > kTagDouble)
            continue;
        const uint64_t size = static_cast<uint64_t>(exDataTypeWidth(value.type)) * value.count;
        if (size == 0 || size > kLongestValue || valueBytes + size > kMostValueBytes)
            continue;
        valueBytes += size;
        if (size <= 4) {
            value.bytes.assign(entry + 8, entry + 8 + size);
        } else {
            value.offset = Load32(entry + 8);
            value.bytes.resize(size);
            if (!bytes.Read(start + value.offset, value.bytes.data(), size))
                continue;
        }
        if (bigEndian)
            SwapBytes(value.bytes, SwapUnit(value.type));
        result.values[Load16(entry)] = std::move(value);
    }
    return result;
}

size_t DirectorySize(const TiffDirectory& directory) {
    if (directory.empty())
        return 0;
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
