// Private: the engine's own files, written and read whole or not at all, and never through links.
#pragma once

#include "platform/errors.h"
#include "stitch/stitch.h"

#include <cerrno>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>
#include <vector>

// -1 when it can't be opened.
inline int OpenFile(const char* path, int flags) {
    return open(path, flags | O_CLOEXEC | O_NOFOLLOW, 0600);
}

// Whatever goes wrong, the file is lost: that is kStitchNoMemory.
class File {
public:
    static constexpr int kWriting = O_WRONLY | O_CREAT | O_TRUNC;

    File(const char* path, int flags) : descriptor_(OpenFile(path, flags)) {
        if (descriptor_ < 0)
            throw CodedError(kStitchNoMemory);
    }
    ~File() { close(descriptor_); }
    File(const File&) = delete;

    void Write(const void* bytes, size_t count) {
        MoveAll(count, [&](size_t done) {
            return write(descriptor_, static_cast<const uint8_t*>(bytes) + done, count - done);
        });
    }
    void Write(const std::vector<uint8_t>& bytes) { Write(bytes.data(), bytes.size()); }
    // Before memory is taken for what a head promises: the file may be damaged.
    void ExpectBytes(uint64_t count) const {
        struct stat about {};
        if (fstat(descriptor_, &about) != 0 || uint64_t(about.st_size) < count)
            throw CodedError(kStitchNoMemory);
    }
    void Read(uint64_t position, void* bytes, size_t count) {
        MoveAll(count, [&](size_t done) {
            return pread(descriptor_, static_cast<uint8_t*>(bytes) + done, count - done,
                         off_t(position + done));
        });
    }
    std::vector<uint8_t> ReadHead(size_t count) {
        std::vector<uint8_t> head(count);
        Read(0, head.data(), count);
        return head;
    }

private:
    static void MoveAll(size_t count, auto step) {
        for (size_t done = 0; done < count;) {
            const ssize_t moved = step(done);
            if (moved > 0)
                done += size_t(moved);
            else if (moved == 0 || errno != EINTR)
                throw CodedError(kStitchNoMemory);
        }
    }

    int descriptor_;
};
