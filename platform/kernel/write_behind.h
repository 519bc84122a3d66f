// Keeps the writer of a large file only a little ahead of the disk. The system would else take everything
// into memory at once, and a slow card would get it when the file is flushed: with a full progress bar, and
// no way to cancel.
#pragma once

#include "platform/export.h"

#include <cstddef>

class EXPORTED WriteBehind {
public:
    // The descriptor that the file is written through: some disks take nothing more as soon as it is opened
    // once more.
    explicit WriteBehind(int descriptor) : descriptor_(descriptor) {}

    // After every write. False when the disk has lost something, which a later flush would not tell again.
    bool Follow(size_t bytes);
    // Waits until the disk has all that was written.
    bool Finish();

private:
    int descriptor_;
    size_t waiting_ = 0;
};
