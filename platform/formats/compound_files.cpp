// The file is an array of sectors. A table tells for each sector which one follows it, so that streams are
// chains. Small streams lie in smaller sectors inside one large stream, with a table of their own. Any number
// in the file may be wrong: each is checked where it is used, and a chain that is longer than its file has
// turned in a circle.
#include "platform/formats/compound_files.h"

#include "platform/kernel/kernel_objects.h"
#include "platform/system/memory.h"
#include "platform/system/text.h"

#include <algorithm>
#include <cstring>
#include <fstream>
#include <optional>
#include <string>
#include <vector>

namespace {

using Bytes = std::string;
using Chain = std::vector<uint32_t>;

constexpr size_t kHeadSize = 512;
constexpr size_t kHeadTableSlots = 109; // places of the first parts of the table of sectors, in the head
constexpr uint32_t kLastSector = 0xFFFFFFFA;
constexpr size_t kEntrySize = 128;
constexpr uint8_t kStream = 2, kRoot = 5;

template <class Word>
Word Read(const Bytes& bytes, size_t at) {
    Word word = 0;
    for (size_t i = 0; i < sizeof(Word); i++)
        word = static_cast<Word>(word | Word{static_cast<unsigned char>(bytes[at + i])} << (8 * i));
    return word;
}

struct Entry {
    std::u16string name;
    uint8_t kind;
    uint32_t start;
    uint64_t size;
};

class CompoundFile : public KernelObject {
public:
    bool Open(const std::filesystem::path& path) {
        const Guard guard(lock_);
        std::error_code error;
        if (!std::filesystem::is_regular_file(path, error))
            return false;
        file_.open(path, std::ios::binary);
        const auto size = std::filesystem::file_size(path, error);
        Bytes head(kHeadSize, 0);
        if (error || !file_.read(head.data(), kHeadSize) ||
            !head.starts_with("\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1"))
            return false;
        const unsigned shift = Read<uint16_t>(head, 30);
        const unsigned smallShift = Read<uint16_t>(head, 32);
        if ((shift != 9 && shift != 12) || smallShift != 6)
            return false;
        sector_ = size_t{1} << shift;
        small_ = size_t{1} << smallShift;
        // The head takes the place of one sector. The last sector may be cut short.
        sectors_ = (size + sector_ - 1) / sector_ - 1;
        smallLimit_ = Read<uint32_t>(head, 56);
        return ReadTable(head) && ReadEntries(Read<uint32_t>(head, 48)) &&
               ReadSmallStreams(Read<uint32_t>(head, 60));
    }

    std::optional<Bytes> Stream(std::u16string_view name) {
        const Guard guard(lock_);
        for (const Entry& entry : entries_)
            if (entry.kind == kStream && SameIgnoringCase(entry.name, name))
                return entry.size >= smallLimit_ ? ReadChain(entry.start, entry.size) : ReadSmall(entry);
        return std::nullopt;
    }

private:
    // Where the parts of the table lie is listed in the head, and then in a chain of further sectors.
    bool ReadTable(const Bytes& head) REQUIRES(lock_) {
        Bytes list = head.substr(kHeadSize - kHeadTableSlots * 4);
        uint32_t next = Read<uint32_t>(head, 68);
        for (size_t seen = 0; next < kLastSector; seen++) {
            const std::optional<Bytes> more = seen < sectors_ ? Sector(next) : std::nullopt;
            if (!more)
                return false;
            list.append(*more, 0, sector_ - 4);
            next = Read<uint32_t>(*more, sector_ - 4);
        }
        for (size_t at = 0; at < list.size() && table_.size() < sectors_; at += 4) {
            const uint32_t place = Read<uint32_t>(list, at);
            if (place >= kLastSector)
                continue;
            const std::optional<Bytes> part = Sector(place);
            if (!part)
                return false;
            Append(table_, *part);
        }
        return !table_.empty();
    }

    bool ReadEntries(uint32_t start) REQUIRES(lock_) {
        const std::optional<Bytes> folder = ReadChain(start, UINT64_MAX);
        if (!folder)
            return false;
        for (size_t at = 0; at + kEntrySize <= folder->size(); at += kEntrySize) {
            const size_t nameBytes = std::min<size_t>(Read<uint16_t>(*folder, at + 64), 64);
            Entry entry = {
                {}, static_cast<uint8_t>((*folder)[at + 66]), Read<uint32_t>(*folder, at + 116), 0};
            for (size_t i = 0; i + 2 < nameBytes; i += 2)
                entry.name += Read<char16_t>(*folder, at + i);
            // Files with short sectors leave the upper half of the size undefined.
            entry.size =
                sector_ == 512 ? Read<uint32_t>(*folder, at + 120) : Read<uint64_t>(*folder, at + 120);
            entries_.push_back(std::move(entry));
        }
        return !entries_.empty() && entries_[0].kind == kRoot;
    }

    // The first entry's own stream holds all the small ones.
    bool ReadSmallStreams(uint32_t tableStart) REQUIRES(lock_) {
        if (tableStart >= kLastSector)
            return true;
        const std::optional<Bytes> table = ReadChain(tableStart, UINT64_MAX);
        const std::optional<Bytes> streams = ReadChain(entries_[0].start, entries_[0].size);
        if (!table || !streams)
            return false;
        Append(smallTable_, *table);
        smallStreams_ = *streams;
        return true;
    }

    static void Append(Chain& table, const Bytes& bytes) {
        for (size_t at = 0; at + 4 <= bytes.size(); at += 4)
            table.push_back(Read<uint32_t>(bytes, at));
    }

    std::optional<Bytes> Sector(uint32_t number) REQUIRES(lock_) {
        if (number >= sectors_)
            return std::nullopt;
        Bytes bytes(sector_, 0);
        file_.clear();
        file_.seekg(static_cast<std::streamoff>((uint64_t{number} + 1) * sector_));
        file_.read(bytes.data(), static_cast<std::streamsize>(sector_));
        return file_.gcount() > 0 ? std::optional(std::move(bytes)) : std::nullopt;
    }

    // The pieces that `get` gives for the sectors of a chain, cut to `size`; UINT64_MAX takes the whole
    // chain.
    template <class Get>
    static std::optional<Bytes> Follow(const Chain& table, uint32_t next, uint64_t size, Get get) {
        Bytes bytes;
        for (size_t seen = 0; bytes.size() < size && next < kLastSector; seen++) {
            const std::optional<Bytes> piece =
                next < table.size() && seen < table.size() ? get(next) : std::nullopt;
            if (!piece)
                return std::nullopt;
            bytes += *piece;
            next = table[next];
        }
        if (size != UINT64_MAX && bytes.size() < size)
            return std::nullopt;
        bytes.resize(std::min<uint64_t>(bytes.size(), size));
        return bytes;
    }

    // Not followed, as the analysis can't see that the lambda is called at once.
    std::optional<Bytes> ReadChain(uint32_t start, uint64_t size) REQUIRES(lock_) {
        return Follow(table_, start, size, [&](uint32_t number) NOT_FOLLOWED { return Sector(number); });
    }

    std::optional<Bytes> ReadSmall(const Entry& entry) {
        return Follow(smallTable_, entry.start, entry.size, [&](uint32_t number) {
            const size_t at = number * small_;
            return at < smallStreams_.size() ? std::optional(smallStreams_.substr(at, small_)) : std::nullopt;
        });
    }

    Mutex lock_;
    std::ifstream file_ GUARDED_BY(lock_);
    size_t sector_ = 0, small_ = 0, sectors_ = 0;
    uint32_t smallLimit_ = 0;
    Chain table_, smallTable_; // for each sector the next one
    std::vector<Entry> entries_;
    Bytes smallStreams_;
};

} // namespace

HANDLE OpenCompoundFile(const WCHAR* path) {
    auto file = std::make_shared<CompoundFile>();
    if (path && file->Open(ToHostPath(path)))
        return KeepObject(std::move(file));
    SetLastError(ERROR_FILE_NOT_FOUND);
    return nullptr;
}

HANDLE ReadCompoundStream(HANDLE handle, const WCHAR* name) {
    const auto file = FindObjectOf<CompoundFile>(handle);
    const std::optional<Bytes> stream = file && name ? file->Stream(name) : std::nullopt;
    if (!stream) {
        SetLastError(ERROR_FILE_NOT_FOUND);
        return nullptr;
    }
    const HANDLE block = GlobalAlloc(GMEM_MOVEABLE, stream->size());
    if (block)
        std::memcpy(GlobalLock(block), stream->data(), stream->size());
    return block;
}
