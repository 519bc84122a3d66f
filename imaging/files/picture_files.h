// Private: open files and pictures of the image file library, closed with their scope.
#pragma once

#include "imaging/objects/engine_object.h"
#include "platform/background_work.h"
#include "port/port.h"

// Null when the path is none.
inline FileReference ReferenceTo(const ZelFileSpec* path) {
    ZelFSRef* file = nullptr;
    if (path)
        ZelFileSpec2ZelFSRef(path, &file);
    return FileReference(file);
}

// Raises kImagingOpen.
inline FileStream OpenStream(ZelFSRef* file, int32_t mode) {
    FileStream stream(zelIOCreateStdStreamRef(file, mode));
    if (!stream)
        throw CodedError(kImagingOpen);
    return stream;
}

// The work's result, the code that it raised, or `failure` for anything else.
template <class Work>
int32_t CodeOr(int32_t failure, Work work) {
    return Answer({kImagingNotMade, failure}, work);
}

// How far an import or export is, in percent of the caller's range.
struct FileProgress {
    int32_t start, end;
    ProgressFunction progress;
    CancelFunction cancel;
    void* user;

    void Report(int64_t done, int64_t all) const {
        if (progress)
            progress(static_cast<int32_t>(start + done * (end - start) / all), user);
    }
    // Raises kImagingCancelled.
    void Check() const {
        if (IsInterrupted() || (cancel && cancel(user)))
            throw CodedError(kImagingCancelled);
    }
    // What the plug may report by itself.
    PlugProcCtrl ForPlug() const { return {start, end, progress, cancel, user}; }
};
