// Threads, what they wait for, and what keeps them apart. Handles are closed with CloseHandle.
#pragma once

#include "platform/export.h"
#include "platform/kernel/files.h"
#include "platform/types.h"

#include <pthread.h>

constexpr DWORD INFINITE = 0xFFFFFFFF;
constexpr DWORD WAIT_OBJECT_0 = 0;
constexpr DWORD WAIT_ABANDONED = 0x80;
constexpr DWORD WAIT_TIMEOUT = 258;
constexpr DWORD WAIT_FAILED = 0xFFFFFFFF;
constexpr DWORD STILL_ACTIVE = 259;
constexpr DWORD CREATE_SUSPENDED = 4;

using ThreadProcedure = DWORD (*)(void* parameter);

EXPORTED_C HANDLE CreateThread(void* security, size_t stackSize, ThreadProcedure procedure, void* parameter,
                               DWORD flags, DWORD* id);
// Unwinds the thread's own frames and ends it.
EXPORTED_C void ExitThread(DWORD code) __attribute__((noreturn));
EXPORTED_C BOOL GetExitCodeThread(HANDLE thread, DWORD* code);
// Answers the suspend count before: 1 for a thread that was made suspended and now starts.
EXPORTED_C DWORD ResumeThread(HANDLE thread);
// A running thread can't be stopped from outside: these answer 0xFFFFFFFF and 0.
EXPORTED_C DWORD SuspendThread(HANDLE thread);
EXPORTED_C BOOL TerminateThread(HANDLE thread, DWORD code);
// The priority is kept and has no effect.
EXPORTED_C BOOL SetThreadPriority(HANDLE thread, int priority);
EXPORTED_C int GetThreadPriority(HANDLE thread);
EXPORTED_C DWORD GetCurrentThreadId();
EXPORTED_C void Sleep(DWORD milliseconds);

// A thread is signalled once it has ended, with all its thread-local objects.
EXPORTED_C DWORD WaitForSingleObject(HANDLE handle, DWORD milliseconds);

EXPORTED_C HANDLE CreateEventW(void* security, BOOL manualReset, BOOL signalled, const WCHAR* name);
EXPORTED_C HANDLE CreateEventA(void* security, BOOL manualReset, BOOL signalled, const char* name);
EXPORTED_C BOOL SetEvent(HANDLE event);
EXPORTED_C BOOL ResetEvent(HANDLE event);
EXPORTED_C HANDLE CreateSemaphoreW(void* security, LONG count, LONG most, const WCHAR* name);
EXPORTED_C BOOL ReleaseSemaphore(HANDLE semaphore, LONG count, LONG* before);
// Its owner may take it again. A name makes it known to all processes of the user for as long as one of them
// has it open; ERROR_ALREADY_EXISTS tells that another one had. Other objects have no names.
EXPORTED_C HANDLE CreateMutexW(void* security, BOOL owned, const WCHAR* name);
EXPORTED_C BOOL ReleaseMutex(HANDLE mutex);

// Belongs to the caller. The same thread may enter again.
struct CRITICAL_SECTION {
    pthread_mutex_t mutex;
};

EXPORTED_C void InitializeCriticalSection(CRITICAL_SECTION* section);
EXPORTED_C void EnterCriticalSection(CRITICAL_SECTION* section);
EXPORTED_C BOOL TryEnterCriticalSection(CRITICAL_SECTION* section);
EXPORTED_C void LeaveCriticalSection(CRITICAL_SECTION* section);
EXPORTED_C void DeleteCriticalSection(CRITICAL_SECTION* section);

// Atomic. The first two answer the new value, the others the value before.
EXPORTED_C LONG InterlockedIncrement(volatile LONG* value);
EXPORTED_C LONG InterlockedDecrement(volatile LONG* value);
EXPORTED_C LONG InterlockedExchange(volatile LONG* value, LONG fresh);
EXPORTED_C LONG InterlockedExchangeAdd(volatile LONG* value, LONG more);
EXPORTED_C LONG InterlockedCompareExchange(volatile LONG* value, LONG fresh, LONG expected);
