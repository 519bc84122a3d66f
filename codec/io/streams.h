// Private: streams over memory, and what codec libraries ask of any stream.
#pragma once

#include "codec/codec.h"

#include <memory>

// A stream over the caller's buffer, which must outlive it. A growable one starts empty and takes up to
// capacity bytes; otherwise the buffer's capacity bytes are its content. 0 for a capacity of 0 and without
// memory.
ZelIOStream* MemoryStreamCreate(void* buffer, bool growable, uint32_t capacity);
void MemoryStreamDestroy(ZelIOStream* stream);

struct MemoryStreamCloser {
    void operator()(ZelIOStream* stream) const { MemoryStreamDestroy(stream); }
};
using OwnedMemoryStream = std::unique_ptr<ZelIOStream, MemoryStreamCloser>;

// Whether it was made by zelIOCreateStdStream.
bool IsFileStream(const ZelIOStream* stream);
// For a file that is flushed in the end: its writes wait for a slow disk.
void KeepPaceWithDisk(ZelIOStream* stream);
// Flushes it, and answers whether all writes moved all of their bytes. Formats that finish a file when they
// end cannot report it.
bool IsWholeOnDisk(ZelIOStream* stream);
// Whether it was opened for that, and not only for reading.
bool IsForWriting(ZelIOStream* stream);
// Goes on with the file that has the stream's name now, for reading and writing.
bool ReopenFileStream(ZelIOStream* stream);
// What has the name of the stream now: its own file, another one or nothing. A disk may fail to tell.
enum class FileOfName { Own, Another, None, Unknown };
FileOfName FindFileOfName(ZelIOStream* stream);

inline uint32_t CodecStreamRead(ZelIOStream* stream, void* buffer, uint32_t count) {
    return stream->read(stream, buffer, count);
}
inline uint32_t CodecStreamWrite(ZelIOStream* stream, const void* buffer, uint32_t count) {
    return stream->write(stream, buffer, count);
}
// An offset of -1 seeks nowhere and answers -1.
inline int64_t CodecStreamSeek(ZelIOStream* stream, int64_t offset, int32_t origin) {
    return offset == -1 ? -1 : stream->seek(stream, offset, origin);
}
// Leaves the stream at its end.
inline int64_t CodecStreamSize(ZelIOStream* stream) {
    return stream->seek(stream, 0, 2);
}
inline void CodecStreamRewind(ZelIOStream* stream) {
    stream->seek(stream, 0, 0);
}
