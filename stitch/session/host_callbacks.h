// Private: the host's callbacks, as the engine calls them. There is one set of them in the process: those of
// the stitch made last.
#pragma once

#include "stitch/stitch.h"

#include <new>

// Takes the callbacks over and keeps the user data that served before.
void SetHost(const StitchCallbacks& callbacks);

// A host that gives up a new stitch during its first load gets its earlier user data back.
void RestoreEarlierUserData();
void ForgetEarlierUserData();

// Only on the thread that called the engine. Gives false when the host wants to stop.
bool ReportProgress(int percent);

// A share of the percentages of one run.
struct ProgressBand {
    int start = 0, end = 100;

    int At(int done, int total) const {
        return total > 0 ? start + static_cast<int>(int64_t{end - start} * done / total) : end;
    }
    bool Report(int done, int total) const { return ReportProgress(At(done, total)); }
};

// A picture from the host in *block; the code is the host's.
int LoadHostPicture(const char16_t* path, void** block);
void ReleaseHostPicture(void* block);
bool HostKeepsResult(); // whether it can give the result picture back
int FetchHostResult(void* block);

// Blocks behind handles. Any thread may lock, unlock and free.
void* AllocateBlock(uint64_t bytes); // null also when the size does not fit the interface
void* LockBlock(void* block);
void UnlockBlock(void* block);
void FreeBlock(void* block);

// While one of these lives, large blocks that are freed serve the next requests of about their size: fresh
// memory costs the system more time than most of the work that is done in it. One at a time.
class BlockRecycling {
public:
    BlockRecycling();
    BlockRecycling(const BlockRecycling&) = delete;
    ~BlockRecycling();
};

// The body of an exported function: running out of memory becomes its code.
template <class Body>
int32_t Guarded(Body body) {
    try {
        return body();
    } catch (const std::bad_alloc&) {
        return kStitchNoMemory;
    } catch (...) {
        return kStitchFailed;
    }
}
