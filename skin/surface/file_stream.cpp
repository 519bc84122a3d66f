/*
 * Serves layout files as a stream object that is driven by messages. An opened file is also mapped
 * into memory, so that large reads can be copied from the view while small ones go through
 * ReadFile; the file pointer is the one position for both. While tracking is on, attached streams
 * are listed, and turning it off closes those that are still open.
 */
#include "skin/surface/file_stream.h"

#include "port/port.h"

#include <algorithm>
#include <cstring>
#include <vector>

namespace {

// Streams that were opened while somebody wanted to know, so that they can be closed together.
struct Tracked {
    bool isOn = false;
    std::vector<ZelObject> streams;
};

Tracked& TrackedStreams() {
    static Tracked tracked;
    return tracked;
}

} // namespace

HANDLE OpenForReading(const char16_t* path) {
    HANDLE file = CreateFileW(path, GENERIC_READ, FILE_SHARE_READ, nullptr, OPEN_EXISTING,
                              FILE_ATTRIBUTE_NORMAL, nullptr);
    // Callers test for null, so the failure value of CreateFileW is translated.
    return file == INVALID_HANDLE_VALUE ? nullptr : file;
}

Word FileStream::Handle(const Call& call) {
    switch (call.message) {
    case kStreamGetSize:
        return GetFileSize(file, nullptr);
    case kStreamGetPosition:
        // Moving by 0 from the current place changes nothing and returns the position.
        return SetFilePointer(file, 0, nullptr, FILE_CURRENT);
    case kStreamSeek:
        return SetFilePointer(file, call.A(kStreamSeek), nullptr, FILE_BEGIN);
    case kStreamSkip:
        return SetFilePointer(file, call.A(kStreamSkip), nullptr, FILE_CURRENT);
    case kStreamRead:
        return Read(call.A(kStreamRead), call.B(kStreamRead));
    case kStreamAttach:
        return Attach(call.B(kStreamAttach));
    case kStreamOpen: {
        ZelFSRef* const* reference = call.B(kStreamOpen);
        char16_t path[MAX_PATH];
        const int32_t length = reference ? Zel0FSRToUTF16(*reference, path, MAX_PATH) : 0;
        HANDLE opened = length > 0 && length <= MAX_PATH ? OpenForReading(path) : nullptr;
        // The answer is that of the mapping: an empty file can't be mapped and gives 0, though its
        // handle stays attached until Close.
        return opened && Attach(opened);
    }
    case kStreamTrackAll: {
        Tracked& tracked = TrackedStreams();
        tracked.isOn = call.A(kStreamTrackAll) == 1;
        // The list is taken out first, because Close erases the stream from the tracked list and
        // would disturb a loop over it.
        const std::vector<ZelObject> streams = std::exchange(tracked.streams, {});
        // Turned on, the count starts at 0 and nothing is closed. Turned off with three streams,
        // it closes 2, 1 and 0, the newest first.
        for (size_t i = tracked.isOn ? 0 : streams.size(); i--;)
            Of(streams[i])->Close();
        return 1;
    }
    }
    return 0;
}

// Large parts are copied out of the view.
size_t FileStream::Read(intptr_t count, void* buffer) {
    constexpr intptr_t kLargestRead = 1024;
    if (count <= 0 || !buffer)
        return 0;
    if (count <= kLargestRead || !view) {
        DWORD moved = 0;
        const DWORD wanted = static_cast<DWORD>(std::min<intptr_t>(count, INT32_MAX));
        return ReadFile(file, buffer, wanted, &moved, nullptr) ? moved : 0;
    }
    // Limited to the size, or the subtraction below would wrap after a seek past the end. In a
    // file of 5000 bytes, a read of 2048 at 4000 copies 1000.
    const size_t position = std::min<size_t>(SetFilePointer(file, 0, nullptr, FILE_CURRENT), viewSize);
    const size_t copied = std::min(static_cast<size_t>(count), viewSize - position);
    std::memcpy(buffer, view + position, copied);
    // Copying doesn't move the file pointer, so it is advanced by hand for the next read.
    SetFilePointer(file, static_cast<LONG>(copied), nullptr, FILE_CURRENT);
    return copied;
}

bool FileStream::Attach(HANDLE opened) {
    // The same handle again must be left alone, since Close would close it before it is used.
    if (opened == file)
        return false;
    // Also takes this stream off the tracked list, so the entry added below is the only one.
    Close();
    file = opened;
    if (HANDLE mapping = CreateFileMappingA(file, nullptr, PAGE_READONLY, 0, 0, nullptr)) {
        view = static_cast<const uint8_t*>(MapViewOfFile(mapping, FILE_MAP_READ, 0, 0, 0));
        viewSize = view ? GetFileSize(file, nullptr) : 0;
        // The view keeps the mapping alive, so its handle isn't needed any longer.
        CloseHandle(mapping);
    }
    if (TrackedStreams().isOn)
        TrackedStreams().streams.push_back(self);
    return view != nullptr;
}

void FileStream::Close() {
    // The handle is replaced as it is closed, so it can't be closed twice when OnDestroy follows
    // an earlier Close.
    if (file && file != INVALID_HANDLE_VALUE)
        CloseHandle(std::exchange(file, INVALID_HANDLE_VALUE));
    if (view)
        UnmapViewOfFile(std::exchange(view, nullptr));
    viewSize = 0;
    std::erase(TrackedStreams().streams, self);
}
