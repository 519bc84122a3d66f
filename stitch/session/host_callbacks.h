// Private: the host's callbacks, as the engine calls them. There is one set of them in the process: those of
// the stitch made last.
#pragma once

#include "platform/errors.h"
#include "stitch/stitch.h"

#include <memory>

// Takes the callbacks over and keeps the user data that served before.
void SetHost(const StitchCallbacks& callbacks);

// A host that gives up a new stitch during its first load gets its earlier user data back.
void RestoreEarlierUserData();
void ForgetEarlierUserData();

// Only on the thread that called the engine. Gives false when the host wants to stop.
bool TellHost(int percent);
// The same for a step that then ends: it throws kStitchCancelled.
void ReportProgress(int percent);

// A run of progress ends when the work fails, too.
template <class Work>
void EndingProgress(Work work) {
    try {
        work();
    } catch (...) {
        TellHost(100);
        throw;
    }
}

// A share of the percentages of one run.
struct ProgressBand {
    int start = 0, end = 100;

    int At(int done, int total) const {
        return total > 0 ? start + static_cast<int>(int64_t{end - start} * done / total) : end;
    }
    void Report(int done, int total) const { ReportProgress(At(done, total)); }
};

// Blocks behind handles. Any thread may lock, unlock and free. What can't be had is std::bad_alloc.
void* AllocateBlock(uint64_t bytes);
void* LockBlock(void* block);
void UnlockBlock(void* block);
void FreeBlock(void* block);
void ReleaseHostPicture(void* block);

// A block that is given up with this: freed, unless another way is named.
struct BlockRelease {
    void (*release)(void* block) = FreeBlock;
    void operator()(void* block) const { release(block); }
};
using BlockOwner = std::unique_ptr<void, BlockRelease>;

// What the host answers: 0, or a code of its own.
int LoadHostPicture(const char16_t* path, BlockOwner& picture);
bool HostKeepsResult(); // whether it can give the result picture back
void FetchHostResult(void* block);

// While one of these lives, large blocks that are freed serve the next requests of about their size: fresh
// memory costs the system more time than most of the work that is done in it. One at a time.
class BlockRecycling {
public:
    BlockRecycling();
    BlockRecycling(const BlockRecycling&) = delete;
    ~BlockRecycling();
};

// The body of an exported function. A failure is thrown where it arises: a lack of memory as std::bad_alloc,
// any other as a CodedError.
template <class Body>
int32_t Guarded(Body body) {
    return Answer({kStitchNoMemory, kStitchFailed}, [&] {
        body();
        return int32_t{kStitchDone};
    });
}
