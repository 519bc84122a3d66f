// Keeps the writer of a large file only a little ahead of the disk. The system would else take everything
// into memory at once, and a slow card would get it when the file is flushed: with a full progress bar, and
// no way to cancel.
#pragma once

#include "platform/export.h"
#include "platform/types.h"

#include <cstddef>

class EXPORTED WriteBehind {
public:
    // The file is there already.
    explicit WriteBehind(const WCHAR* path);
    ~WriteBehind();
    WriteBehind(const WriteBehind&) = delete;
    WriteBehind& operator=(const WriteBehind&) = delete;

    // After every write. False when the disk has lost something, which a later flush would not tell again.
    bool Follow(size_t bytes);

private:
    const int descriptor_;
    size_t waiting_ = 0;
};
