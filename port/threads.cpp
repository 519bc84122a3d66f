// Threads, events and locks.
#include "port/port.h"

#include <new>

// Wraps the platform's threads, events and locks. Threads and events live in heap records that own
// a handle; semaphores and mutexes are bare handles, and critical sections stay in the caller's
// memory. Creating a record gives null when memory or the platform call fails. Closing it closes
// the handle and frees the record, so no other call may use the record afterwards or still be
// using it.
struct ZelThread {
    HANDLE handle = nullptr;
    DWORD id = 0;
};

// The handle has no default; ZelCreateEvent fills it before anyone else sees the record.
struct ZelEvent {
    HANDLE handle;
};

namespace {

// Only this bit of the flags is looked at; others are ignored.
constexpr int32_t kStartSuspended = 1;

// An unusable handle, so that a missing record fails like a closed one.
HANDLE HandleOf(const ZelThread* thread) {
    return thread ? thread->handle : nullptr;
}

} // namespace

ZelThread* ZelCreateThread(ThreadProcedure procedure, void* parameter, uint32_t stackSize, int32_t flags) {
    auto* thread = new (std::nothrow) ZelThread;
    if (!thread)
        return nullptr;
    // Unless it starts suspended, the thread may run before this call returns, so the procedure
    // can't rely on the caller having stored the record yet.
    thread->handle = CreateThread(nullptr, stackSize, procedure, parameter,
                                  flags & kStartSuspended ? CREATE_SUSPENDED : 0, &thread->id);
    if (!thread->handle) {
        delete thread;
        return nullptr;
    }
    return thread;
}

// Gives 1 for any record, whatever the platform says about the handle.
int32_t ZelCloseThreadRef(ZelThread* thread) {
    if (!thread)
        return 0;
    CloseHandle(thread->handle);
    delete thread;
    return 1;
}

// The cast turns WAIT_FAILED, 0xFFFFFFFF, into -1. A null record ends there too, through the null
// handle.
int32_t ZelWaitThread(ZelThread* thread, uint32_t timeout) {
    return int32_t(WaitForSingleObject(HandleOf(thread), timeout));
}
int32_t ZelSuspendThread(ZelThread* thread) {
    return int32_t(SuspendThread(HandleOf(thread)));
}
// Gives the suspend count before the call: 1 for a thread that was started suspended and now runs,
// -1 on failure.
int32_t ZelResumeThread(ZelThread* thread) {
    return int32_t(ResumeThread(HandleOf(thread)));
}
int32_t ZelSetThreadPriority(ZelThread* thread, int32_t priority) {
    return SetThreadPriority(HandleOf(thread), priority);
}
int32_t ZelGetThreadPriority(ZelThread* thread) {
    return GetThreadPriority(HandleOf(thread));
}
int32_t ZelTerminateThread(ZelThread* thread, uint32_t code) {
    return TerminateThread(HandleOf(thread), code);
}
uint32_t GetZelThreadID(ZelThread* thread) {
    return thread ? thread->id : 0;
}
// The handle stays the record's. ZelCloseThreadRef closes it, so the caller must not.
HANDLE GetZelThreadHandle(ZelThread* thread) {
    return HandleOf(thread);
}
uint32_t GetCurrentZelThreadID() {
    return GetCurrentThreadId();
}
void ZelSleep(uint32_t milliseconds) {
    Sleep(milliseconds);
}
void ZelExitThread(uint32_t code) {
    ExitThread(code);
}

// The platform's calls for critical sections return nothing, so the 1 in this group is fixed.
int32_t ZelInitCriticalSection(CRITICAL_SECTION* section) {
    InitializeCriticalSection(section);
    return 1;
}
int32_t ZelEnterCriticalSection(CRITICAL_SECTION* section) {
    EnterCriticalSection(section);
    return 1;
}
int32_t ZelLeaveCriticalSection(CRITICAL_SECTION* section) {
    LeaveCriticalSection(section);
    return 1;
}
int32_t ZelDeleteCriticalSection(CRITICAL_SECTION* section) {
    DeleteCriticalSection(section);
    return 1;
}

HANDLE ZelCreateSemaphore(int32_t count, int32_t most) {
    return CreateSemaphoreW(nullptr, count, most, nullptr);
}
// Gives back one place, and fails when the count is already at its maximum.
int32_t ZelReleaseSemaphore(HANDLE semaphore) {
    return ReleaseSemaphore(semaphore, 1, nullptr);
}
int32_t ZelWaitSemaphore(HANDLE semaphore, uint32_t timeout) {
    return int32_t(WaitForSingleObject(semaphore, timeout));
}
int32_t ZelCloseSemaphore(HANDLE semaphore) {
    return CloseHandle(semaphore);
}

HANDLE ZelCreateMutex(int32_t owned) {
    return CreateMutexW(nullptr, owned, nullptr);
}
int32_t ZelReleaseMutex(HANDLE mutex) {
    return ReleaseMutex(mutex);
}
// Can also give 128, when the last owner ended without releasing the mutex; the caller then owns
// it all the same.
int32_t ZelWaitMutex(HANDLE mutex, uint32_t timeout) {
    return int32_t(WaitForSingleObject(mutex, timeout));
}
int32_t ZelCloseMutex(HANDLE mutex) {
    return CloseHandle(mutex);
}

ZelEvent* ZelCreateEvent(int32_t manualReset, int32_t signalled) {
    auto* event = new (std::nothrow) ZelEvent;
    if (!event)
        return nullptr;
    event->handle = CreateEventW(nullptr, manualReset, signalled, nullptr);
    if (!event->handle) {
        delete event;
        return nullptr;
    }
    return event;
}

int32_t ZelSetEvent(ZelEvent* event) {
    return event ? SetEvent(event->handle) : 0;
}
int32_t ZelResetEvent(ZelEvent* event) {
    return event ? ResetEvent(event->handle) : 0;
}

// A null event gives 128 here, whereas ZelWaitThread gives -1 for a null thread.
int32_t ZelWaitEvent(ZelEvent* event, uint32_t timeout) {
    return event ? int32_t(WaitForSingleObject(event->handle, timeout)) : int32_t(WAIT_ABANDONED);
}

int32_t ZelCloseEvent(ZelEvent* event) {
    if (!event)
        return 0;
    // The handle is read from the record, so it is closed before the record goes.
    const BOOL result = CloseHandle(event->handle);
    delete event;
    return result;
}
