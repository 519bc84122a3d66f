/*
 * Tests the handle calls with real threads and, for named mutexes, with a forked process as well.
 * A ThreadProcedure is a plain function pointer, so the lambdas capture nothing and share static
 * variables or the parameter with the test. Short waits show that a thread is still held back. The
 * tests with names point XDG_RUNTIME_DIR into a folder of their own and unset it at the end.
 */
#include "platform/kernel/threads.h"

#include "platform/errors.h"
#include "platform/kernel/test_folder.h"

#include <gtest/gtest.h>

#include <atomic>
#include <fstream>
#include <string>
#include <sys/ptrace.h>
#include <sys/wait.h>
#include <unistd.h>
#include <vector>

TEST(Threads, StartSuspendedRunAndLeaveTheirCode) {
    static std::atomic<bool> ran, cleaned;
    ran = cleaned = false;
    struct Slow {
        ~Slow() {
            // Long enough for a wait that ended before the thread-local objects were gone to find
            // cleaned still false.
            Sleep(20);
            cleaned = true;
        }
    };
    DWORD id = 0;
    // The id is also the parameter: CreateThread fills it in before the thread is resumed, so the
    // thread ends with its own id as its code.
    const HANDLE thread = CreateThread(
        nullptr, 0,
        [](void* parameter) -> DWORD {
            thread_local Slow slow;
            (void)&slow;
            ran = true;
            ExitThread(*static_cast<DWORD*>(parameter));
        },
        &id, CREATE_SUSPENDED, &id);
    EXPECT_NE(id, GetCurrentThreadId());
    const DWORD expected = id;
    DWORD code = 0;
    // The thread is suspended, so the wait runs out, the code is still STILL_ACTIVE and the
    // procedure hasn't begun.
    EXPECT_EQ(WaitForSingleObject(thread, 20), WAIT_TIMEOUT);
    EXPECT_TRUE(GetExitCodeThread(thread, &code));
    EXPECT_EQ(code, STILL_ACTIVE);
    EXPECT_FALSE(ran);
    EXPECT_EQ(ResumeThread(thread), 1u);
    EXPECT_EQ(WaitForSingleObject(thread, INFINITE), WAIT_OBJECT_0);
    EXPECT_TRUE(ran && cleaned);
    EXPECT_TRUE(GetExitCodeThread(thread, &code));
    EXPECT_EQ(code, expected);
    EXPECT_TRUE(SetThreadPriority(thread, -2));
    EXPECT_EQ(GetThreadPriority(thread), -2);
    EXPECT_TRUE(CloseHandle(thread));
    // The closed handle leads to no object any more, which is a failure and not a timeout.
    EXPECT_EQ(WaitForSingleObject(thread, 0), WAIT_FAILED);
}

TEST(Threads, EventsAndSemaphoresCount) {
    const HANDLE automatic = CreateEventW(nullptr, FALSE, TRUE, nullptr);
    const HANDLE manual = CreateEventA(nullptr, TRUE, FALSE, nullptr);
    // The first wait uses the automatic event up, so the second finds nothing; the manual one
    // below lets both waits through until it is reset.
    EXPECT_EQ(WaitForSingleObject(automatic, 0), WAIT_OBJECT_0);
    EXPECT_EQ(WaitForSingleObject(automatic, 0), WAIT_TIMEOUT);
    SetEvent(manual);
    EXPECT_EQ(WaitForSingleObject(manual, 0), WAIT_OBJECT_0);
    EXPECT_EQ(WaitForSingleObject(manual, 0), WAIT_OBJECT_0);
    ResetEvent(manual);
    EXPECT_EQ(WaitForSingleObject(manual, 1), WAIT_TIMEOUT);

    const HANDLE semaphore = CreateSemaphoreW(nullptr, 1, 3, nullptr);
    LONG before = 0;
    // From 1 to the most of 3, so one more is refused. Three waits then empty it and a fourth runs
    // out.
    EXPECT_TRUE(ReleaseSemaphore(semaphore, 2, &before));
    EXPECT_EQ(before, 1);
    EXPECT_FALSE(ReleaseSemaphore(semaphore, 1, nullptr));
    for (int i = 0; i < 3; i++)
        EXPECT_EQ(WaitForSingleObject(semaphore, 0), WAIT_OBJECT_0);
    EXPECT_EQ(WaitForSingleObject(semaphore, 0), WAIT_TIMEOUT);
    for (HANDLE handle : {automatic, manual, semaphore})
        CloseHandle(handle);
}

bool Sleeps(DWORD thread) {
    std::ifstream file("/proc/self/task/" + std::to_string(thread) + "/stat");
    const std::string line(std::istreambuf_iterator<char>(file), {});
    // In this line of procfs the state follows the name in parentheses, and S means asleep. A
    // thread that is gone gives an empty line and so false.
    return line.find(") S ") != line.npos;
}

// Whoever waits is let go at once, whatever happens to the event before the thread runs again.
TEST(Threads, NoSignalIsLostOnThoseWhoWait) {
    for (const BOOL isManual : {TRUE, FALSE}) {
        static HANDLE event;
        event = CreateEventW(nullptr, isManual, FALSE, nullptr);
        HANDLE threads[2];
        for (HANDLE& thread : threads) {
            DWORD id = 0;
            thread = CreateThread(
                nullptr, 0, [](void*) { return WaitForSingleObject(event, 60'000); }, nullptr, 0, &id);
            // Up to about two seconds for the thread to fall asleep in its wait. A signal sent
            // before that would test something else.
            for (int i = 0; i < 2000 && !Sleeps(id); i++)
                Sleep(1);
        }
        // One signal frees both threads from a manual event, though it is reset straight away. An
        // automatic event frees one thread for each signal, so it gets two in a row, and the
        // second must not be lost in the first.
        SetEvent(event);
        if (isManual)
            ResetEvent(event);
        else
            SetEvent(event);
        for (HANDLE thread : threads) {
            DWORD code = 0;
            WaitForSingleObject(thread, INFINITE);
            GetExitCodeThread(thread, &code);
            EXPECT_EQ(code, WAIT_OBJECT_0) << isManual;
            CloseHandle(thread);
        }
        EXPECT_EQ(WaitForSingleObject(event, 0), WAIT_TIMEOUT);
        CloseHandle(event);
    }
}

TEST(Threads, MutexesAndSectionsKeepThreadsApart) {
    static HANDLE mutex;
    static CRITICAL_SECTION section;
    static int byMutex, bySection;
    static LONG atomic;
    byMutex = bySection = atomic = 0;
    // The test owns the mutex from the start, so all four threads stop at their first wait and
    // byMutex stays 0 until the release below.
    mutex = CreateMutexW(nullptr, TRUE, nullptr);
    InitializeCriticalSection(&section);
    std::vector<HANDLE> threads;
    for (int t = 0; t < 4; t++)
        threads.push_back(CreateThread(
            nullptr, 0,
            [](void*) -> DWORD {
                for (int i = 0; i < 5000; i++) {
                    // Taken twice to show that the owner may enter again; both releases are needed
                    // before another thread gets in. The counters are plain ints, so 4 times 5000
                    // adds up to 20000 only if the threads are kept apart.
                    WaitForSingleObject(mutex, INFINITE);
                    WaitForSingleObject(mutex, INFINITE);
                    byMutex++;
                    ReleaseMutex(mutex);
                    ReleaseMutex(mutex);
                    EnterCriticalSection(&section);
                    EnterCriticalSection(&section);
                    bySection++;
                    LeaveCriticalSection(&section);
                    LeaveCriticalSection(&section);
                    InterlockedIncrement(&atomic);
                }
                // By now the thread owns nothing, so this is refused and the exit code is 0.
                return ReleaseMutex(mutex);
            },
            nullptr, 0, nullptr));
    Sleep(5);
    EXPECT_EQ(byMutex, 0);
    EXPECT_TRUE(ReleaseMutex(mutex));
    for (HANDLE thread : threads) {
        EXPECT_EQ(WaitForSingleObject(thread, INFINITE), WAIT_OBJECT_0);
        DWORD releasedWithoutOwning = 1;
        GetExitCodeThread(thread, &releasedWithoutOwning);
        EXPECT_EQ(releasedWithoutOwning, 0u);
        CloseHandle(thread);
    }
    EXPECT_EQ(byMutex, 20000);
    EXPECT_EQ(bySection, 20000);
    EXPECT_EQ(atomic, 20000);
    DeleteCriticalSection(&section);
    CloseHandle(mutex);
}

TEST(Threads, ANamedMutexIsKnownUntilItsProcessDies) {
    const TestFolder folder; // the lock is nobody else's
    setenv("XDG_RUNTIME_DIR", folder.Path().c_str(), 1);
    const char16_t* name = u"Program $";
    int ready[2];
    ASSERT_EQ(pipe(ready), 0);
    const pid_t other = fork();
    if (other == 0) {
        CreateMutexW(nullptr, TRUE, name);
        // Sent through the pipe: 1 if the child was the first to make the name. The parent's read
        // returns only once the child has the mutex.
        const char first = GetLastError() == ERROR_SUCCESS;
        if (write(ready[1], &first, 1) == 1)
            pause();
        _exit(0);
    }
    char first = 0;
    ASSERT_EQ(read(ready[0], &first, 1), 1);
    EXPECT_TRUE(first);
    const HANDLE mutex = CreateMutexW(nullptr, TRUE, name);
    EXPECT_EQ(GetLastError(), ERROR_ALREADY_EXISTS);
    // Asking to own it at creation gave nothing, as the name was there already.
    EXPECT_EQ(WaitForSingleObject(mutex, 20), WAIT_TIMEOUT);
    // Held up on its way out, as by a disk that doesn't answer.
    const bool isHeldUp = ptrace(PTRACE_SEIZE, other, nullptr, PTRACE_O_TRACEEXIT) == 0;
    kill(other, SIGKILL);
    // Returns at the stop on the way out if ptrace took hold, otherwise once the child has ended.
    waitpid(other, nullptr, 0);
    if (isHeldUp) {
        // While the killed process hangs, a new handle has to count as the first and the next one
        // has to find it. The older handle, made while that process lived, still can't get the
        // mutex.
        const HANDLE successor = CreateMutexW(nullptr, TRUE, name);
        EXPECT_EQ(GetLastError(), ERROR_SUCCESS);
        // The error is read after CloseHandle, so this counts on CloseHandle leaving it alone.
        CloseHandle(CreateMutexW(nullptr, TRUE, name));
        EXPECT_EQ(GetLastError(), ERROR_ALREADY_EXISTS);
        CloseHandle(successor);
        EXPECT_EQ(WaitForSingleObject(mutex, 0), WAIT_TIMEOUT);
        ptrace(PTRACE_CONT, other, nullptr, nullptr);
        waitpid(other, nullptr, 0);
    }
    // With the child gone, nothing but the end of its process has released the mutex.
    EXPECT_EQ(WaitForSingleObject(mutex, 60'000), WAIT_OBJECT_0);
    CloseHandle(mutex);
    // The last handle was closed just before, so the name has to be new again.
    CloseHandle(CreateMutexW(nullptr, TRUE, name));
    EXPECT_EQ(GetLastError(), ERROR_SUCCESS);
    close(ready[0]);
    close(ready[1]);
    unsetenv("XDG_RUNTIME_DIR");
}

TEST(Threads, ANamedMutexIsKnownWhoeverMakesTheRuntimeFolder) {
    const TestFolder folder;
    const std::filesystem::path runtime = folder.Path() / "missing";
    setenv("XDG_RUNTIME_DIR", runtime.c_str(), 1);
    const HANDLE mutex = CreateMutexW(nullptr, TRUE, u"Program $");
    // The folder appears only after the first mutex was made, and the second call must still find
    // the same name.
    std::filesystem::create_directory(runtime);
    CloseHandle(CreateMutexW(nullptr, TRUE, u"Program $"));
    EXPECT_EQ(GetLastError(), ERROR_ALREADY_EXISTS);
    CloseHandle(mutex);
    unsetenv("XDG_RUNTIME_DIR");
}
