// Private: the stream through which layout files are read.
#pragma once

#include "platform/kernel/files.h"
#include "skin/engine/messages.h"

struct FileStream : ZelClass<FileStream, kClassFileStream> {
    HANDLE file = nullptr;         // null: none yet; INVALID_HANDLE_VALUE: closed
    const uint8_t* view = nullptr; // the whole file, unless it is empty
    size_t viewSize = 0;

    FileStream() = default;
    FileStream(const FileStream&) = delete;
    void OnDestroy() { Close(); }

    Word Handle(const Call& call);

private:
    size_t Read(intptr_t count, void* buffer);
    bool Attach(HANDLE opened);
    void Close();
};

// Null on failure.
HANDLE OpenForReading(const char16_t* path);
