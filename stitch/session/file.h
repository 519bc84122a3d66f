// Private: the engine's own files, written and read whole or not at all, and never through links.
#pragma once

#include "platform/errors.h"
#include "stitch/stitch.h"

#include <cerrno>
#include <cstdint>
#include <fcntl.h>
#include <string>
#include <sys/stat.h>
#include <unistd.h>

namespace stitch_files {

// -1 when it can't be opened.
inline int Open(const char* path, int flags) {
    return open(path, flags | O_CLOEXEC | O_NOFOLLOW, 0600);
}

// Whatever goes wrong, the file is lost: that is kStitchNoMemory.
class File {
public:
    File(const std::string& path, int flags) : descriptor_(Open(path.c_str(), flags)) {
        if (descriptor_ < 0)
            throw CodedError(kStitchNoMemory);
    }
    ~File() { close(descriptor_); }
    File(const File&) = delete;

    uint64_t Size() const {
        struct stat about {};
        return fstat(descriptor_, &about) == 0 ? uint64_t(about.st_size) : 0;
    }

    void Write(const void* bytes, size_t count) {
        auto* from = static_cast<const uint8_t*>(bytes);
        while (count > 0) {
            const ssize_t written = write(descriptor_, from, count);
            if (written <= 0 && errno != EINTR)
                throw CodedError(kStitchNoMemory);
            if (written > 0) {
                from += written;
                count -= size_t(written);
            }
        }
    }

    void ReadAt(uint64_t position, void* bytes, size_t count) {
        auto* to = static_cast<uint8_t*>(bytes);
        while (count > 0) {
            const ssize_t got = pread(descriptor_, to, count, off_t(position));
            if (got == 0 || (got < 0 && errno != EINTR))
                throw CodedError(kStitchNoMemory);
            if (got > 0) {
                to += got;
                position += size_t(got);
                count -= size_t(got);
            }
        }
    }
    // Goes on where it ended.
    void Read(void* bytes, size_t count) {
        ReadAt(position_, bytes, count);
        position_ += count;
    }

private:
    int descriptor_;
    uint64_t position_ = 0;
};

constexpr int kWriting = O_WRONLY | O_CREAT | O_TRUNC;

// The numbers in a file are little-endian 32-bit words.
inline void Put(uint8_t* at, int32_t value) {
    for (int i = 0; i < 4; ++i)
        at[i] = uint8_t(uint32_t(value) >> 8 * i);
}

inline int32_t Get(const uint8_t* at) {
    return int32_t(at[0] | uint32_t(at[1]) << 8 | uint32_t(at[2]) << 16 | uint32_t(at[3]) << 24);
}

} // namespace stitch_files
