#include "platform/kernel/write_behind.h"

#include "platform/kernel/file_private.h"

#include <cerrno>
#include <fcntl.h>

bool WriteBehind::Finish() {
    return FlushToDisk(descriptor_) == 0 &&
           close(dup(descriptor_)) == 0; // some say only then that they are full
}

// Waits for the piece before, and sends this one on its way.
bool WriteBehind::Follow(size_t bytes) {
    constexpr size_t kPieceBytes = 4 << 20;
    waiting_ += bytes;
    if (waiting_ < kPieceBytes)
        return true;
    waiting_ = 0;
    return sync_file_range(descriptor_, 0, 0, SYNC_FILE_RANGE_WAIT_BEFORE | SYNC_FILE_RANGE_WRITE) == 0 ||
           errno == EPERM || IsUnknownToDisk();
}
