/*
 * Makes streams over files and over a caller's memory, as structs behind ZelIOStream whose
 * function pointers are set on creation. A file stream passes its calls on to the zelFile
 * functions; after KeepPaceWithDisk its writes are also followed by a WriteBehind and copied into
 * a Head, from which reads near the beginning are answered. Bytes lost on the way are remembered
 * until IsWholeOnDisk is asked. Most functions for file streams cast without a check, so callers
 * must know from IsFileStream or from having made the stream.
 */
#include "codec/io/streams.h"

#include "codec/format_plug.h"
#include "outside/zelsys/file_descriptor.h"
#include "outside/zelsys/zelsys.h"
#include "platform/background_work.h"
#include "platform/kernel/lasting_path.h"
#include "platform/kernel/write_behind.h"
#include "platform/system/text.h"
#include "port/port.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <new>
#include <optional>
#include <sys/stat.h>
#include <utility>
#include <vector>

namespace {

// The first bytes of a file that is being written, for writers that read back what stands at its beginning.
// Disks that the file manager opens take nothing more from whoever has read.
class Head {
public:
    // Has to be told of each write with the position it starts at. A write behind a gap is not
    // kept at all, so bytes_ has no holes and each byte in it was really written.
    void Follow(int64_t at, const void* bytes, size_t count) {
        const auto start = static_cast<size_t>(at);
        // The first check also keeps the subtraction from wrapping, as bytes_ never grows past
        // kMostBytes. Of a piece of 300,000 bytes at 900,000 the first 148,576 are kept.
        const size_t kept = start > bytes_.size() ? 0 : std::min(count, kMostBytes - start);
        // Once false it stays so: something was written that is not here, and the end of bytes_
        // can no longer pass for the end of the file.
        isWhole_ &= kept == count;
        if (kept == 0)
            return;
        bytes_.resize(std::max(bytes_.size(), start + kept));
        std::memcpy(bytes_.data() + start, bytes, kept);
    }
    // How much was moved; nothing when the file has more there.
    std::optional<size_t> Read(int64_t at, void* to, size_t count) const {
        const auto start = static_cast<size_t>(at);
        // Asking for more than is kept is answered only while everything is here, and then with a
        // short count, as at the end of a file: 6 bytes at 8 of 10 give 2.
        if (start > bytes_.size() || (count > bytes_.size() - start && !isWhole_))
            return std::nullopt;
        const size_t part = std::min(count, bytes_.size() - start);
        std::memcpy(to, bytes_.data() + start, part);
        return part;
    }

private:
    static constexpr size_t kMostBytes = 1 << 20;
    std::vector<uint8_t> bytes_;
    bool isWhole_ = true;
};

struct StdStream : ZelIOStream {
    ZelFile file;
    char16_t path[260]; // as the caller named it
    std::u16string lastingPath;
    bool isForWriting;
    bool lostBytes;
    std::optional<WriteBehind> writeBehind;
    Head head; // with it
};

StdStream* AsFile(ZelIOStream* stream) {
    return static_cast<StdStream*>(stream);
}

// Waits for a transfer that was started, so the buffer is free again on return. One that could not
// start counts as 0 bytes.
uint32_t Transferred(StdStream* stream, int started, uint32_t count) {
    return started ? static_cast<uint32_t>(std::min<size_t>(zelFileWait(stream->file), count)) : 0;
}

// Its address also marks a stream as a file for IsFileStream, so no other kind of stream may use
// it. An interrupted caller gets 0, which looks like the end of the file.
uint32_t ReadFileStream(ZelIOStream* self, void* buffer, uint32_t count) {
    if (IsInterrupted())
        return 0;
    const ZelFile file = AsFile(self)->file;
    if (AsFile(self)->writeBehind)
        if (const auto known = AsFile(self)->head.Read(zelFileSeek(file, 0, 1), buffer, count)) {
            // These bytes came from memory, so the file's position has to be moved by hand for the
            // next read or write to go on behind them.
            zelFileSeek(file, static_cast<int64_t>(*known), 1);
            return static_cast<uint32_t>(*known);
        }
    return Transferred(AsFile(self), zelFileRead(AsFile(self)->file, buffer, count), count);
}

struct MemoryStream : ZelIOStream {
    uint8_t* buffer;
    int64_t capacity;
    int64_t position;
    int64_t length;
    bool growable;
};

uint32_t ReadMemory(ZelIOStream* stream, void* to, uint32_t count) {
    auto& memory = *static_cast<MemoryStream*>(stream);
    const int64_t part = std::clamp<int64_t>(memory.length - memory.position, 0, count);
    std::memcpy(to, memory.buffer + memory.position, part);
    memory.position += part;
    return static_cast<uint32_t>(part);
}

// Takes what still fits and answers with that: 5 bytes at 8 of a capacity of 10 write 2. The
// buffer never grows.
uint32_t WriteMemory(ZelIOStream* stream, const void* from, uint32_t count) {
    auto& memory = *static_cast<MemoryStream*>(stream);
    const int64_t part = std::min<int64_t>(memory.capacity - memory.position, count);
    std::memcpy(memory.buffer + memory.position, from, part);
    memory.position += part;
    memory.length = std::max(memory.length, memory.position);
    return static_cast<uint32_t>(part);
}

int64_t SeekMemory(ZelIOStream* stream, int64_t offset, int32_t origin) {
    auto& memory = *static_cast<MemoryStream*>(stream);
    const int64_t start = origin == 1 ? memory.position : origin == 2 ? memory.length : 0;
    if (origin >= 0 && origin <= 2) {
        // Kept apart from the sum, which could overflow.
        offset = std::clamp(offset, -memory.capacity, memory.capacity);
        memory.position = std::clamp<int64_t>(start + offset, 0, memory.capacity);
    }
    if (memory.growable)
        memory.length = std::max(memory.length, memory.position);
    return memory.position;
}

} // namespace

// The caller keeps its reference and may release it as soon as this returns. Null when the file
// can't be opened or memory is short.
ZelIOStream* zelIOCreateStdStreamRef(ZelFSRef* file, int32_t mode) {
    auto* stream = new (std::nothrow) StdStream{};
    if (!stream)
        return nullptr;
    stream->file = file ? zelFileOpenRef(file, mode) : nullptr;
    if (!stream->file) {
        delete stream;
        return nullptr;
    }
    Zel0FSRToAbs(file, stream->path, 260);
    // FileNameOf, ReopenFileStream and FindFileOfName go by this path, while getName answers with
    // the one the caller gave.
    stream->lastingPath = AnswerOr(std::u16string(), [&] { return LastingPath(stream->path); });
    stream->isForWriting = mode & kFileWrite;
    stream->read = ReadFileStream;
    stream->write = [](ZelIOStream* self, const void* buffer, uint32_t count) {
        StdStream* const stream = AsFile(self);
        if (stream->writeBehind)
            stream->head.Follow(zelFileSeek(stream->file, 0, 1), buffer, count);
        const uint32_t written = Transferred(stream, zelFileWrite(stream->file, buffer, count), count);
        // One short write marks the stream for good, since later ones can't make up for it. It is
        // not followed by writeBehind either.
        stream->lostBytes |=
            written != count || (stream->writeBehind && !stream->writeBehind->Follow(written));
        return written;
    };
    stream->seek = [](ZelIOStream* self, int64_t offset, int32_t origin) {
        return zelFileSeek(AsFile(self)->file, offset, origin);
    };
    stream->seek64 = [](ZelIOStream* self, uint32_t low, int32_t high, int32_t origin) {
        return zelFileSeekEx(AsFile(self)->file, low, high, origin);
    };
    stream->getName = [](ZelIOStream* self, char16_t* name) {
        std::copy_n(AsFile(self)->path, 260, name);
        return 1;
    };
    return stream;
}

ZelIOStream* zelIOCreateStdStream(const char16_t* path, int32_t mode) {
    ZelFSRef* file = nullptr;
    if (!path || !ZelFileSpec2ZelFSRef(path, &file) || !file)
        return nullptr;
    ZelIOStream* stream = zelIOCreateStdStreamRef(file, mode);
    Zel0FSRRelease(file);
    return stream;
}

// Flushes nothing and reports nothing, so IsWholeOnDisk has to be asked before.
void zelIODestroyStdStream(ZelIOStream* stream) {
    if (!stream)
        return;
    zelFileClose(AsFile(stream)->file);
    delete AsFile(stream);
}

std::u16string FileNameOf(ZelIOStream* stream) {
    if (IsFileStream(stream))
        return AsFile(stream)->lastingPath;
    char16_t name[260] = {};
    return stream->getName && stream->getName(stream, name) ? name : u"";
}

bool IsFileStream(const ZelIOStream* stream) {
    return stream->read == ReadFileStream;
}

// Needs KeepPaceWithDisk first, as there is no WriteBehind without it. When bytes are already
// lost, the flush is spared.
bool IsWholeOnDisk(ZelIOStream* stream) {
    return !AsFile(stream)->lostBytes && AsFile(stream)->writeBehind->Finish();
}

// Belongs before the first write: the head knows only of writes that come after this.
void KeepPaceWithDisk(ZelIOStream* stream) {
    AsFile(stream)->writeBehind.emplace(zelFileDescriptor(AsFile(stream)->file));
}

bool IsForWriting(ZelIOStream* stream) {
    return AsFile(stream)->isForWriting;
}

bool ReopenFileStream(ZelIOStream* stream) {
    // Opened before the old file is closed, so a failure leaves the stream as it was. The position
    // is not carried over.
    const ZelFile file = zelFileOpen(AsFile(stream)->lastingPath.c_str(), kStreamUpdate);
    if (!file)
        return false;
    zelFileClose(std::exchange(AsFile(stream)->file, file));
    return true;
}

FileOfName FindFileOfName(ZelIOStream* stream) {
    struct stat named, own;
    if (stat(ToHostPath(AsFile(stream)->lastingPath).c_str(), &named) != 0)
        return errno == ENOENT ? FileOfName::None : FileOfName::Unknown;
    // Device and inode together tell a file from one that has taken its name. If the own file
    // can't be asked, the answer is Another.
    const bool isOwn = fstat(zelFileDescriptor(AsFile(stream)->file), &own) == 0 &&
                       named.st_dev == own.st_dev && named.st_ino == own.st_ino;
    return isOwn ? FileOfName::Own : FileOfName::Another;
}

ZelIOStream* MemoryStreamCreate(void* buffer, bool growable, uint32_t capacity) {
    if (!buffer || capacity == 0)
        return nullptr;
    auto* stream = new (std::nothrow) MemoryStream{};
    if (!stream)
        return nullptr;
    stream->read = ReadMemory;
    stream->write = WriteMemory;
    stream->seek = SeekMemory;
    stream->buffer = static_cast<uint8_t*>(buffer);
    stream->capacity = capacity;
    stream->length = growable ? 0 : capacity;
    stream->growable = growable;
    return stream;
}

void MemoryStreamDestroy(ZelIOStream* stream) {
    delete static_cast<MemoryStream*>(stream);
}
