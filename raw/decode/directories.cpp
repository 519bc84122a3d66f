/*
 * Opens a DNG as a TIFF and gives its directories and fields as bounded views of the bytes.
 * ReadDirectories checks the header, then walks the links and sub-directories from the first one;
 * a Directory finds a field by its tag, and the field decodes its numbers only when asked. Offsets
 * are worked out in 64 bits, so that a wild 32-bit value meets the bounds instead of wrapping.
 */
#include "raw/decode/directories.h"

#include <cmath>

namespace raw::dng {
namespace {

constexpr size_t kHeaderSize = 8;
constexpr size_t kEntrySize = 12;
constexpr size_t kInlineValueSize = 4;
constexpr size_t kMostDirectories = 64;
constexpr double kLargestValue = UINT32_MAX;

// 0 for a type that the format does not have.
uint32_t SizeOfType(uint16_t type) {
    constexpr uint8_t kSizes[] = {0, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8, 4};
    return type < std::size(kSizes) ? kSizes[type] : 0;
}

double Quotient(double numerator, double denominator) {
    return denominator != 0 ? numerator / denominator : 0;
}

double NumberAt(const FileBytes& bytes, uint16_t type, uint64_t at) {
    switch (type) {
    case kByte:
    case kUndefined:
        return bytes.U8(at);
    case kSignedByte:
        return static_cast<int8_t>(bytes.U8(at));
    case kShort:
        return bytes.U16(at);
    case kSignedShort:
        return bytes.I16(at);
    case kLong:
    case kIfd:
        return bytes.U32(at);
    case kSignedLong:
        return bytes.I32(at);
    case kRational:
        return Quotient(bytes.U32(at), bytes.U32(at + 4));
    case kSignedRational:
        return Quotient(bytes.I32(at), bytes.I32(at + 4));
    case kFloat:
        return bytes.F32(at);
    case kDouble:
        return bytes.F64(at);
    default:
        return 0;
    }
}

FileBytes OpenTiff(std::span<const uint8_t> data) {
    RequireSupported(data.size() >= kHeaderSize && data[0] == data[1] && (data[0] == 'I' || data[0] == 'M'));
    const FileBytes file(data, data[0] == 'I' ? std::endian::little : std::endian::big);
    RequireSupported(file.U16(2) == kTiffMagic);
    return file;
}

} // namespace

double Field::Real(uint32_t index, double absent) const {
    if (index >= count)
        return absent;
    const double value = NumberAt(bytes, type, uint64_t{index} * SizeOfType(type));
    // The clamp lets Whole cast any result to 32 bits: the largest plus 0.5 still cuts to
    // 4294967295.
    return std::isfinite(value) ? std::clamp(value, -kLargestValue, kLargestValue) : 0;
}

uint32_t Field::Whole(uint32_t index, uint32_t absent) const {
    return static_cast<uint32_t>(std::max(Real(index, absent), 0.0) + 0.5);
}

std::string_view Field::Text() const {
    std::string_view text(reinterpret_cast<const char*>(bytes.Data()), bytes.Size());
    text = text.substr(0, text.find('\0'));
    // With nothing but blanks the search gives npos, and npos + 1 is 0, so the text is empty.
    return text.substr(0, text.find_last_not_of(' ') + 1);
}

// Entries follow a two-byte count, and the next link follows them: 3 entries at offset 8 fill
// bytes 10 to 45, and the link is at 46.
Directory::Directory(FileBytes file, uint32_t offset)
    : file_(file), entries_(file.View(uint64_t{offset} + 2, file.U16(offset) * kEntrySize)),
      end_(uint64_t{offset} + 2 + entries_.Size()) {}

Field Directory::FieldAt(size_t entry) const {
    const uint16_t type = entries_.U16(entry + 2);
    const uint32_t count = entries_.U32(entry + 4);
    const uint64_t size = uint64_t{count} * SizeOfType(type);
    // An unknown type or a count of 0 makes the field count as absent.
    if (size == 0)
        return {};
    // Up to four bytes lie in the entry itself: one kShort does, while one kRational of eight
    // bytes lies at the offset.
    return {size <= kInlineValueSize ? entries_.View(entry + 8, size)
                                     : file_.View(entries_.U32(entry + 8), size),
            type, count};
}

Field Directory::operator[](Tag tag) const {
    for (size_t entry = 0; entry < entries_.Size(); entry += kEntrySize)
        if (entries_.U16(entry) == static_cast<uint16_t>(tag))
            return FieldAt(entry);
    return {};
}

uint32_t Directory::NextOffset() const {
    return file_.U32(end_);
}

void Directory::CheckValuesLieInFile() const {
    // The fields are dropped; FieldAt raises the error when a value lies outside.
    for (size_t entry = 0; entry < entries_.Size(); entry += kEntrySize)
        FieldAt(entry);
}

std::vector<Directory> ReadDirectories(std::span<const uint8_t> data) {
    const FileBytes file = OpenTiff(data);
    std::vector<uint32_t> offsets = {file.U32(4)};
    RequireSupported(bool(Directory(file, offsets[0])[Tag::kDngVersion]));

    const auto add = [&](uint32_t offset) {
        // A repeated offset would loop for ever, so it is refused, as is a 65th directory.
        RequireSound(offsets.size() < kMostDirectories && std::ranges::count(offsets, offset) == 0);
        offsets.push_back(offset);
    };
    std::vector<Directory> directories;
    // `offsets` is the queue: it grows while the loop runs, and directory k comes from offset k.
    while (directories.size() < offsets.size()) {
        const Directory& directory = directories.emplace_back(file, offsets[directories.size()]);
        directory.CheckValuesLieInFile();
        const Field children = directory[Tag::kSubIfds];
        for (uint32_t k = 0; k < children.count; ++k)
            add(children.Whole(k));
        if (const uint32_t next = directory.NextOffset())
            add(next);
    }
    return directories;
}

const Directory& RawDirectory(const std::vector<Directory>& directories) {
    // An absent tag reads as 0 too, so a directory that does not state its kind qualifies.
    const auto found = std::ranges::find_if(
        directories, [](const Directory& directory) { return directory.Whole(Tag::kNewSubFileType) == 0; });
    RequireSound(found != directories.end());
    return *found;
}

} // namespace raw::dng
