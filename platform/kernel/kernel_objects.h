// Private: what stands behind the handles that CloseHandle closes. A handle is a number in a
// table that is never used twice, so a stale one is refused; an object in use on another thread lives until
// that use ends.
#pragma once

#include "platform/errors.h"
#include "platform/locks.h"
#include "platform/types.h"

#include <condition_variable>
#include <list>
#include <memory>

struct KernelObject {
    virtual ~KernelObject() = default;
    // Called when the handle is closed, also while another thread still uses the object.
    virtual void Closed() {}
};

// Something that WaitForSingleObject waits for.
struct WaitableObject : KernelObject {
    Mutex lock;
    std::condition_variable changed;
    // Whether the wait is over, and if so, what it takes from the object.
    virtual bool Take() REQUIRES(lock) = 0;

    // The threads that wait, the first to come first. Each learns through its flag that its wait is over.
    std::list<bool*> waiting GUARDED_BY(lock);
    // After a change: ends all waits that it is enough for. The object may change again before the threads
    // run.
    void EndWaits() REQUIRES(lock) {
        for (; !waiting.empty() && Take(); waiting.pop_front())
            *waiting.front() = true;
        changed.notify_all();
    }
};

HANDLE KeepObject(std::shared_ptr<KernelObject> object);
std::shared_ptr<KernelObject> FindObject(HANDLE handle);
// False when the handle is stale.
bool ForgetObject(HANDLE handle);

// Null, with the last error set, when the handle is stale or of another kind.
template <class Kind>
std::shared_ptr<Kind> FindObjectOf(HANDLE handle) {
    auto object = std::dynamic_pointer_cast<Kind>(FindObject(handle));
    if (!object)
        SetLastError(ERROR_INVALID_HANDLE);
    return object;
}

// The last error that fits errno.
void SetLastErrorFromHost(int error);
// Sets it when the host's call failed; answers whether it succeeded.
bool Succeeded(int result);
