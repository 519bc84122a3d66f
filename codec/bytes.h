// Bytes of picture files as small views that know their bounds: what a file says is checked where it is read,
// so that the loops over pixels need no checks. Shared by the library and the format pack.
#pragma once

#include "codec/codec.h"
#include "platform/byte_record.h"
#include "platform/bytes.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <span>
#include <string_view>
#include <vector>

// The fields of a record; reading behind its end raises kErrorUnsupported.
using ByteView = BoundedBytes<kErrorUnsupported>;

// Reads a stream through a buffer of its own. It keeps its own position, so several readers may share one
// stream.
class StreamReader {
public:
    explicit StreamReader(ZelIOStream* stream, int64_t position = 0, size_t capacity = 64 * 1024)
        : stream_(stream), position_(position), capacity_(capacity) {}

    int64_t Position() const { return position_ - static_cast<int64_t>(end_ - next_); }
    void Seek(int64_t position) {
        position_ = position;
        next_ = end_ = 0;
    }
    void Skip(int64_t count) { Seek(Position() + count); }

    // The next byte, or -1 at the end of the stream.
    int Next() {
        if (next_ == end_ && !Fill())
            return -1;
        return buffer_[next_++];
    }

    // Bytes read, fewer only at the end of the stream.
    size_t Read(void* to, size_t count) {
        auto* out = static_cast<uint8_t*>(to);
        size_t done = 0;
        while (done < count) {
            if (next_ < end_) {
                const size_t part = std::min(count - done, end_ - next_);
                std::memcpy(out + done, buffer_.get() + next_, part);
                next_ += part;
                done += part;
            } else if (count - done >= capacity_) {
                const size_t part = FromStream(out + done, count - done);
                if (part == 0)
                    break;
                done += part;
            } else if (!Fill()) {
                break;
            }
        }
        return done;
    }
    // What the stream does not hold becomes 0.
    size_t ReadOrZero(void* to, size_t count) {
        const size_t done = Read(to, count);
        std::memset(static_cast<uint8_t*>(to) + done, 0, count - done);
        return done;
    }
    // All of it, or kErrorUnsupported.
    void ReadAll(void* to, size_t count) {
        if (Read(to, count) != count)
            throw CodedError(kErrorUnsupported);
    }
    // Grows with what is really there, so that a false length costs no memory.
    std::vector<uint8_t> ReadBytes(size_t count) {
        std::vector<uint8_t> bytes;
        while (bytes.size() < count) {
            const size_t part = std::min<size_t>(count - bytes.size(), 1 << 20);
            bytes.resize(bytes.size() + part);
            ReadAll(bytes.data() + bytes.size() - part, part);
        }
        return bytes;
    }

private:
    size_t FromStream(void* to, size_t count) {
        if (stream_->seek(stream_, position_, 0) != position_)
            return 0;
        const uint32_t wanted = static_cast<uint32_t>(std::min<size_t>(count, 1 << 30));
        const uint32_t got = std::min(stream_->read(stream_, to, wanted), wanted);
        position_ += got;
        return got;
    }
    bool Fill() {
        if (!buffer_)
            buffer_ = std::make_unique_for_overwrite<uint8_t[]>(capacity_);
        next_ = 0;
        end_ = FromStream(buffer_.get(), capacity_);
        return end_ > 0;
    }

    ZelIOStream* stream_;
    int64_t position_; // of the stream, behind what the buffer holds
    size_t capacity_;
    std::unique_ptr<uint8_t[]> buffer_;
    size_t next_ = 0, end_ = 0;
};

// Whether the stream begins with the mark and holds a head of at least that many bytes.
inline bool BeginsWith(ZelIOStream* stream, std::string_view mark, size_t headSize) {
    std::vector<char> head(std::max(mark.size(), headSize));
    return stream && StreamReader(stream, 0, head.size()).Read(head.data(), head.size()) == head.size() &&
           std::equal(mark.begin(), mark.end(), head.begin());
}

// Writes all of it or raises kErrorWrite.
inline void WriteToStream(ZelIOStream* stream, const void* from, size_t count) {
    const auto* bytes = static_cast<const uint8_t*>(from);
    while (count > 0) {
        const uint32_t part = static_cast<uint32_t>(std::min<size_t>(count, 1 << 30));
        if (stream->write(stream, bytes, part) != part)
            throw CodedError(kErrorWrite);
        bytes += part;
        count -= part;
    }
}
inline void WriteToStream(ZelIOStream* stream, std::span<const uint8_t> bytes) {
    WriteToStream(stream, bytes.data(), bytes.size());
}

// Copies from one place of a stream up to another, to where the target stands. Raises when either falls
// short.
inline void CopyBytes(ZelIOStream* from, int64_t at, int64_t end, ZelIOStream* to) {
    std::vector<uint8_t> part(static_cast<size_t>(std::clamp<int64_t>(end - at, 0, 1 << 20)));
    for (StreamReader reader(from, at); at < end;) {
        const auto count = std::min<size_t>(part.size(), static_cast<size_t>(end - at));
        reader.ReadAll(part.data(), count);
        WriteToStream(to, part.data(), count);
        at += static_cast<int64_t>(count);
    }
}

// Where row i of plane p of a caller's rows begins.
inline uint8_t* RowOf(uint8_t* const* planes, int plane, int row, int32_t step) {
    return planes[plane] + static_cast<intptr_t>(row) * step;
}
