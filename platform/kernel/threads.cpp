/*
 * Builds threads, events, semaphores and mutexes as objects behind handles, on top of pthreads;
 * critical sections and the interlocked calls work on the caller's memory directly. Each waitable
 * object has a Take, called under its lock, that tells whether a wait may end and uses up what
 * that wait costs. WaitForSingleObject tries Take in a loop; SetEvent, ReleaseSemaphore and a
 * thread's end call EndWaits, while ReleaseMutex wakes the waiters to try for themselves. A
 * running thread shares its ThreadObject with the handle, so the object lasts even if the handle
 * is closed first.
 */
#include "platform/kernel/threads.h"

#include "platform/kernel/kernel_objects.h"
#include "platform/kernel/named_lock.h"

#include <atomic>
#include <chrono>
#include <climits>
#include <ctime>
#include <limits>
#include <unistd.h>

namespace {

struct ThreadObject : WaitableObject {
    ThreadObject(ThreadProcedure procedure, void* parameter, bool isSuspended)
        : procedure(procedure), parameter(parameter), suspended(isSuspended) {}

    const ThreadProcedure procedure;
    void* const parameter;
    // A flag and no count: one ResumeThread is enough, and a second one answers 0.
    bool suspended GUARDED_BY(lock);
    DWORD id GUARDED_BY(lock) = 0; // 0 until it runs
    DWORD exitCode GUARDED_BY(lock) = STILL_ACTIVE;
    bool ended GUARDED_BY(lock) = false;
    // Atomic because it is set and read without the lock.
    std::atomic<int> priority = 0;

    // Uses nothing up, so every wait after the end succeeds.
    bool Take() override REQUIRES(lock) { return ended; }
};

// The first thread-local object of every thread that we start, so the last one to go: whoever waited for the
// thread finds all its other objects gone.
struct Ending {
    std::shared_ptr<ThreadObject> thread;
    DWORD code = 0;

    // Publishes the exit code and the end together under the lock. In a thread that CreateThread
    // didn't start there is no object, and nothing happens.
    ~Ending() {
        if (!thread)
            return;
        const Guard guard(thread->lock);
        thread->exitCode = code;
        thread->ended = true;
        thread->EndWaits();
    }
};

thread_local Ending ending;

void* RunThread(void* started) {
    // Has to stay ahead of whatever else the thread does: thread-local objects are destroyed in
    // the reverse order of their construction. The unique_ptr frees the holder that CreateThread
    // allocated, once the pointer in it is copied.
    ending.thread =
        *std::unique_ptr<std::shared_ptr<ThreadObject>>(static_cast<std::shared_ptr<ThreadObject>*>(started));
    ThreadObject& thread = *ending.thread;
    {
        Guard guard(thread.lock);
        // Told before the wait for ResumeThread, because CreateThread may be waiting for the id of
        // a thread that starts suspended.
        thread.id = GetCurrentThreadId();
        thread.changed.notify_all();
        thread.changed.wait(guard, [&]() REQUIRES(thread.lock) { return !thread.suspended; });
    }
    // A procedure that calls ExitThread doesn't come back here; ExitThread has then stored the
    // code itself.
    ending.code = thread.procedure(thread.parameter);
    return nullptr;
}

struct EventObject : WaitableObject {
    EventObject(bool isResetByHand, bool isSignalled) : manualReset(isResetByHand), signalled(isSignalled) {}

    const bool manualReset;
    bool signalled GUARDED_BY(lock);

    bool Take() override REQUIRES(lock) {
        const bool was = signalled;
        // A manual event stays as it is; an automatic one is reset by the wait that it lets
        // through.
        signalled = signalled && manualReset;
        return was;
    }
};

struct SemaphoreObject : WaitableObject {
    SemaphoreObject(LONG count, LONG most) : count(count), most(most) {}

    LONG count GUARDED_BY(lock);
    const LONG most;

    bool Take() override REQUIRES(lock) {
        if (count == 0)
            return false;
        count--;
        return true;
    }
};

struct MutexObject : WaitableObject {
    // 0 means nobody, which no thread id can be.
    DWORD owner GUARDED_BY(lock) = 0;
    int depth GUARDED_BY(lock) = 0;
    std::unique_ptr<NamedLock> shared; // with other processes

    bool Take() override REQUIRES(lock) {
        const DWORD me = GetCurrentThreadId();
        // The owner passes at once and only goes deeper. The lock shared with other processes is
        // tried only when no thread holds this object, so it is taken once, however deep the owner
        // goes.
        if (owner != me && (owner != 0 || (shared && !shared->TryOwn())))
            return false;
        owner = me;
        depth++;
        return true;
    }
};

HANDLE Keep(std::shared_ptr<KernelObject> object) {
    // Clears what an earlier call left, so that a caller who looks at the last error after success
    // doesn't find an old one.
    SetLastError(ERROR_SUCCESS);
    return KeepObject(std::move(object));
}

} // namespace

HANDLE CreateThread(void*, size_t stackSize, ThreadProcedure procedure, void* parameter, DWORD flags,
                    DWORD* id) {
    auto thread = std::make_shared<ThreadObject>(procedure, parameter, flags & CREATE_SUSPENDED);

    pthread_attr_t attributes;
    pthread_attr_init(&attributes);
    // Nobody joins these threads; their end is learnt from the ThreadObject.
    pthread_attr_setdetachstate(&attributes, PTHREAD_CREATE_DETACHED);
    // Stacks are laid out for what the program's code needs here; only a wish for more counts.
    size_t usual = 0;
    pthread_attr_getstacksize(&attributes, &usual);
    // Rounded up to whole blocks of 64 KiB: 0x812345 becomes 0x820000.
    if (stackSize > usual)
        pthread_attr_setstacksize(&attributes, (stackSize + 0xFFFF) & ~size_t{0xFFFF});

    // The new thread may start after this function has returned, so its pointer is kept on the
    // heap and not in this frame. RunThread frees it; if no thread was made, that is done below.
    auto* started = new std::shared_ptr<ThreadObject>(thread);
    pthread_t handle;
    const int error = pthread_create(&handle, &attributes, RunThread, started);
    pthread_attr_destroy(&attributes);
    if (error) {
        delete started;
        SetLastError(ERROR_NOT_ENOUGH_MEMORY);
        return nullptr;
    }
    if (id) {
        Guard guard(thread->lock);
        // The new thread sets its id itself. A caller who passes no place for it doesn't wait.
        thread->changed.wait(guard, [&]() REQUIRES(thread->lock) { return thread->id != 0; });
        *id = thread->id;
    }
    return Keep(std::move(thread));
}

void ExitThread(DWORD code) {
    // Kept in the thread-local object until its destructor hands it over, so GetExitCodeThread
    // answers STILL_ACTIVE while the thread unwinds.
    ending.code = code;
    pthread_exit(nullptr);
}

BOOL GetExitCodeThread(HANDLE handle, DWORD* code) {
    const auto thread = FindObjectOf<ThreadObject>(handle);
    if (!thread || !code)
        return FALSE;
    const Guard guard(thread->lock);
    *code = thread->exitCode;
    return TRUE;
}

DWORD ResumeThread(HANDLE handle) {
    const auto thread = FindObjectOf<ThreadObject>(handle);
    if (!thread)
        return 0xFFFFFFFF;
    const Guard guard(thread->lock);
    const bool before = thread->suspended;
    thread->suspended = false;
    thread->changed.notify_all();
    return before;
}

DWORD SuspendThread(HANDLE) {
    SetLastError(ERROR_ACCESS_DENIED);
    return 0xFFFFFFFF;
}

BOOL TerminateThread(HANDLE, DWORD) {
    SetLastError(ERROR_ACCESS_DENIED);
    return FALSE;
}

BOOL SetThreadPriority(HANDLE handle, int priority) {
    const auto thread = FindObjectOf<ThreadObject>(handle);
    if (thread)
        thread->priority = priority;
    return thread != nullptr;
}

int GetThreadPriority(HANDLE handle) {
    const auto thread = FindObjectOf<ThreadObject>(handle);
    // The largest int stands for a handle that is no thread.
    return thread ? thread->priority.load() : std::numeric_limits<int>::max();
}

DWORD GetCurrentThreadId() {
    thread_local const DWORD id = static_cast<DWORD>(gettid());
    return id;
}

void Sleep(DWORD milliseconds) {
    if (milliseconds == 0) {
        sched_yield();
        return;
    }
    do {
        // 1500 becomes 1 s and 500,000,000 ns. A signal may interrupt nanosleep, which then writes
        // the rest into left, and the inner loop sleeps on. INFINITE makes rounds of about 49.7
        // days, one after another.
        timespec left = {milliseconds / 1000, long(milliseconds % 1000) * 1'000'000};
        while (nanosleep(&left, &left) != 0) {
        }
    } while (milliseconds == INFINITE);
}

DWORD WaitForSingleObject(HANDLE handle, DWORD milliseconds) {
    using Clock = std::chrono::steady_clock;
    const auto object = FindObjectOf<WaitableObject>(handle);
    if (!object)
        return WAIT_FAILED;
    const auto* mutex = dynamic_cast<const MutexObject*>(object.get());
    const bool others = mutex && mutex->shared; // nobody tells us when another process lets go
    const auto end = Clock::now() + std::chrono::milliseconds(milliseconds);
    Guard guard(object->lock);
    bool isOver = false;
    // Whoever sets isOver must also take this entry out of the list, for it points into this frame
    // and is erased below only when the flag is still false.
    const auto place = object->waiting.insert(object->waiting.end(), &isOver);
    // The flag comes first: a wait that was already ended must not take a second signal. Take
    // comes before the look at the clock, so 0 milliseconds means one try.
    while (!isOver && !object->Take()) {
        if (milliseconds != INFINITE && Clock::now() >= end) {
            object->waiting.erase(place);
            return WAIT_TIMEOUT;
        }
        if (others)
            object->changed.wait_for(guard, std::chrono::milliseconds(10));
        else if (milliseconds == INFINITE)
            object->changed.wait(guard);
        else
            object->changed.wait_until(guard, end);
    }
    if (!isOver)
        object->waiting.erase(place);
    return WAIT_OBJECT_0;
}

HANDLE CreateEventW(void*, BOOL manualReset, BOOL signalled, const WCHAR*) {
    return Keep(std::make_shared<EventObject>(manualReset, signalled));
}

HANDLE CreateEventA(void* security, BOOL manualReset, BOOL signalled, const char*) {
    return CreateEventW(security, manualReset, signalled, nullptr);
}

BOOL SetEvent(HANDLE handle) {
    const auto event = FindObjectOf<EventObject>(handle);
    if (!event)
        return FALSE;
    const Guard guard(event->lock);
    event->signalled = true;
    // Under the same lock as the flag, so no waiter can slip in between its own Take and its sleep
    // and miss the signal.
    event->EndWaits();
    return TRUE;
}

BOOL ResetEvent(HANDLE handle) {
    const auto event = FindObjectOf<EventObject>(handle);
    if (!event)
        return FALSE;
    const Guard guard(event->lock);
    event->signalled = false;
    return TRUE;
}

HANDLE CreateSemaphoreW(void*, LONG count, LONG most, const WCHAR*) {
    if (most < 1 || count < 0 || count > most) {
        SetLastError(ERROR_INVALID_PARAMETER);
        return nullptr;
    }
    return Keep(std::make_shared<SemaphoreObject>(count, most));
}

BOOL ReleaseSemaphore(HANDLE handle, LONG count, LONG* before) {
    const auto semaphore = FindObjectOf<SemaphoreObject>(handle);
    if (!semaphore)
        return FALSE;
    const Guard guard(semaphore->lock);
    // Compared by subtraction, as the sum could overflow. With 1 of at most 3, releasing 2 works
    // and releasing 3 is refused as a whole.
    if (count < 1 || count > semaphore->most - semaphore->count) {
        SetLastError(ERROR_INVALID_PARAMETER);
        return FALSE;
    }
    if (before)
        *before = semaphore->count;
    semaphore->count += count;
    semaphore->EndWaits();
    return TRUE;
}

HANDLE CreateMutexW(void*, BOOL owned, const WCHAR* name) {
    auto mutex = std::make_shared<MutexObject>();
    if (name && *name)
        mutex->shared = std::make_unique<NamedLock>(name);
    const bool existed = mutex->shared && mutex->shared->Existed();
    // Whoever finds the mutex there does not own it at once.
    if (owned && !existed) {
        const Guard guard(mutex->lock);
        mutex->Take();
    }
    // Not through Keep: the last error has to tell whether the name was there, and it is set after
    // the handle is made.
    const HANDLE handle = KeepObject(std::move(mutex));
    SetLastError(existed ? ERROR_ALREADY_EXISTS : ERROR_SUCCESS);
    return handle;
}

BOOL ReleaseMutex(HANDLE handle) {
    const auto mutex = FindObjectOf<MutexObject>(handle);
    if (!mutex)
        return FALSE;
    const Guard guard(mutex->lock);
    if (mutex->owner != GetCurrentThreadId()) {
        SetLastError(ERROR_NOT_OWNER);
        return FALSE;
    }
    // Each successful wait needs a release of its own; only the last one lets others in. The
    // shared lock is given up before the waiters wake, or their TryOwn would fail. They are woken
    // to call Take themselves, because it records the calling thread as the owner.
    if (--mutex->depth == 0) {
        mutex->owner = 0;
        if (mutex->shared)
            mutex->shared->Disown();
        mutex->changed.notify_all();
    }
    return TRUE;
}

void InitializeCriticalSection(CRITICAL_SECTION* section) {
    pthread_mutexattr_t attributes;
    pthread_mutexattr_init(&attributes);
    pthread_mutexattr_settype(&attributes, PTHREAD_MUTEX_RECURSIVE);
    pthread_mutex_init(&section->mutex, &attributes);
    pthread_mutexattr_destroy(&attributes);
}

void EnterCriticalSection(CRITICAL_SECTION* section) {
    pthread_mutex_lock(&section->mutex);
}

BOOL TryEnterCriticalSection(CRITICAL_SECTION* section) {
    // Also true when this thread is already inside; it then has to leave once more.
    return pthread_mutex_trylock(&section->mutex) == 0;
}

void LeaveCriticalSection(CRITICAL_SECTION* section) {
    pthread_mutex_unlock(&section->mutex);
}

void DeleteCriticalSection(CRITICAL_SECTION* section) {
    pthread_mutex_destroy(&section->mutex);
}

LONG InterlockedIncrement(volatile LONG* value) {
    return __atomic_add_fetch(value, 1, __ATOMIC_SEQ_CST);
}

LONG InterlockedDecrement(volatile LONG* value) {
    return __atomic_sub_fetch(value, 1, __ATOMIC_SEQ_CST);
}

LONG InterlockedExchange(volatile LONG* value, LONG fresh) {
    return __atomic_exchange_n(value, fresh, __ATOMIC_SEQ_CST);
}

LONG InterlockedExchangeAdd(volatile LONG* value, LONG more) {
    return __atomic_fetch_add(value, more, __ATOMIC_SEQ_CST);
}

LONG InterlockedCompareExchange(volatile LONG* value, LONG fresh, LONG expected) {
    // On failure the builtin writes the value it found into expected; on success expected already
    // equals the old value. So the old value is answered both ways: with 5 stored, expecting 5 and
    // giving 7 stores 7 and answers 5, expecting 4 stores nothing and answers 5.
    __atomic_compare_exchange_n(value, &expected, fresh, false, __ATOMIC_SEQ_CST, __ATOMIC_SEQ_CST);
    return expected;
}
