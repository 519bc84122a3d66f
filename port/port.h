// The portability layer: names for files and folders, path expressions, and thin wrappers over the services
// of the platform. Paths and texts are UTF-16 and end in a zero; sizes of text buffers count units.
// Tests answer 1 or 0 where they don't answer bool.
#pragma once

#include "platform/export.h"
#include "platform/kernel/folders.h"
#include "platform/kernel/threads.h"
#include "platform/system/modules.h"
#include "platform/types.h"

#include <memory>

#include <cstdint>

// --- File references -------------------------------------------------------------------------------------

// One record for each distinct path, counted. Two references are equal exactly when their paths are.
struct ZelFSRef;

// Up to four 8-bit characters in memory order, padded with zeros: "DATA" is the bytes D, A, T, A.
using PathKey = uint32_t;

EXPORTED_C ZelFSRef* Zel0FSRCreateAbs(const char16_t* path);
EXPORTED_C ZelFSRef* Zel0FSRCreateWithPath(const char16_t* path);
// The folder registered for the key, or 0.
EXPORTED_C ZelFSRef* Zel0FSRCreateTK(const PathKey* key);
// Answers the count before the call.
EXPORTED_C int32_t Zel0FSRRetain(ZelFSRef* reference);
EXPORTED_C void Zel0FSRRelease(ZelFSRef* reference);

struct ReleaseFileReference {
    void operator()(ZelFSRef* reference) const { Zel0FSRRelease(reference); }
};
using FileReference = std::unique_ptr<ZelFSRef, ReleaseFileReference>;

// Copies when the buffer is large enough; always answers the size that is needed.
EXPORTED_C int32_t Zel0FSRToUTF16(const ZelFSRef* reference, char16_t* buffer, int32_t size);
EXPORTED_C int32_t Zel0FSRToAbs(const ZelFSRef* reference, char16_t* buffer, int32_t size);
EXPORTED_C int32_t Zel0FSRIsExist(const ZelFSRef* reference);
// Whether the reference lies at or under the base, or without a base under the key's folder.
EXPORTED_C int32_t Zel0FSRIsBaseOnKey(const ZelFSRef* reference, const PathKey* key, const ZelFSRef* base);
EXPORTED_C ZelFSRef* Zel0FSRAppendPathComponent(const ZelFSRef* reference, const char16_t* segment);
// The parent folder; the removed name goes to the buffer. Without a parent: 0, and the whole path.
EXPORTED_C ZelFSRef* Zel0FSRRemoveLastPathComponent(const ZelFSRef* reference, char16_t* buffer,
                                                    int32_t size);
EXPORTED_C int32_t Zel0FSRGetLastPathComponent(const ZelFSRef* reference, char16_t* buffer, int32_t size);

// --- Path expressions ------------------------------------------------------------------------------------

// The text by which layouts and settings name a file, wherever the program is installed:
//   P//a/b        an absolute path ("P" stands for anything)
//   $KEY/a/b      below the folder registered for a key
//   $$KEY/a/b     below the base that is given when the expression is resolved
//   .../%name/b   with the value of a path registered under a name
struct ZelFSExp;

EXPORTED_C ZelFSExp* Zel0FSExpCreateAbs(const ZelFSRef* reference);
EXPORTED_C ZelFSExp* Zel0FSExpCreateTK(const char* key);
EXPORTED_C ZelFSExp* Zel0FSExpCreateExp(const char16_t* text);
// Names the reference relative to the base, or without one to the key's folder; 0 when it lies elsewhere.
EXPORTED_C ZelFSExp* Zel0FSExpCreateAbsOnKey(const ZelFSRef* reference, const PathKey* key,
                                             const ZelFSRef* base);
// Copies when the buffer is larger than the text; always answers length + 1.
EXPORTED_C int32_t Zel0FSExpGetExp(const ZelFSExp* expression, char16_t* buffer, int32_t size);
// Whether the expression needs a base. The characters between "$$" and the separator go to the buffer; *size
// is its size on entry and the length of these characters on return, 0 when there are none or no room.
EXPORTED_C bool Zel0FSExpIsRelPath(const ZelFSExp* expression, char16_t* buffer, int32_t* size);
EXPORTED_C bool Zel0FSExpAppendSeg(ZelFSExp* expression, const char16_t* segment);
EXPORTED_C bool Zel0FSExpAppendVal(ZelFSExp* expression, const char* name);
EXPORTED_C ZelFSRef* Zel0FSExpCalculateFSRCreate(const ZelFSExp* expression, const ZelFSRef* base);
EXPORTED_C void Zel0FSExpRelease(ZelFSExp* expression);

// Both store a copy of the path when there is one, and answer the stored copy. It stays the registry's and
// lasts until the entry is registered again. A value's name has at most 15 characters.
EXPORTED_C const char16_t* Zel0TranPathRegister(const PathKey* key, const char16_t* path);
EXPORTED_C const char16_t* Zel0FSValRegister(const char* name, const char16_t* path);
EXPORTED_C void Zel0FSValRemove(const char* name);
// Grows with every change of a path value.
EXPORTED_C int32_t Zel0FSValGetModifyAccount();

// --- Text ------------------------------------------------------------------------------------------------

// Strict: text that is not valid gives 0. The result is freed with Zel0UTFRelease.
EXPORTED_C char16_t* Zel0UTF16FromUTF8(const char* text);
EXPORTED_C char* Zel0UTF8FromUTF16(const char16_t* text);
EXPORTED_C void Zel0UTFRelease(void* text);

// --- Files and folders -----------------------------------------------------------------------------------

constexpr int32_t kZelFileRead = 1;
constexpr int32_t kZelFileWrite = 2;
// What ZelFileCreateExt does with a file that is there: fail, or empty it. The first one set counts; without
// any it fails. kZelFileEmpty needs the file.
constexpr int32_t kZelFileCreateNew = 4;
constexpr int32_t kZelFileCreateAlways = 8;
constexpr int32_t kZelFileEmpty = 16;

// Both give INVALID_HANDLE_VALUE on failure.
EXPORTED_C HANDLE ZelFileOpenExt(const ZelFSRef* file, int32_t flags);
EXPORTED_C HANDLE ZelFileCreateExt(const ZelFSRef* file, int32_t flags);
// 1 when at least one byte was moved; `done` gets the count and may be null.
EXPORTED_C int32_t ZelFileReadExt(HANDLE file, void* buffer, int32_t bytes, int32_t* done);
EXPORTED_C int32_t ZelFileWriteExt(HANDLE file, const void* buffer, int32_t bytes, int32_t* done);
// Positions and sizes are two words, the low one first. Origins are those of the platform.
EXPORTED_C int32_t ZelFileSetPointerExt(HANDLE file, uint32_t low, int32_t high, int32_t* position,
                                        int32_t origin);
EXPORTED_C int32_t ZelFileGetPointerExt(HANDLE file, int32_t* position);
EXPORTED_C int32_t ZelFileGetFileSizeExt(HANDLE file, int32_t* size);
// The position stays, or moves to the new end when it lay beyond it.
EXPORTED_C int32_t ZelFileSetFileSizeExt(HANDLE file, uint32_t low, int32_t high);
EXPORTED_C int32_t ZelFileCloseExt(HANDLE file);

EXPORTED_C int32_t ZelFileDeleteExt(const ZelFSRef* file);
EXPORTED_C int32_t ZelFolderCreateExt(const ZelFSRef* folder);
EXPORTED_C int32_t ZelFolderDeleteExt(const ZelFSRef* folder);
// Into the folder, under its own name.
EXPORTED_C int32_t ZelFileMoveFileExt(const ZelFSRef* file, const ZelFSRef* folder);
EXPORTED_C int32_t ZelFileRenameExt(const ZelFSRef* file, const char16_t* name);
EXPORTED_C int32_t ZelCopyFile(const char16_t* from, const char16_t* to, int32_t failIfExists);

// --- Modules, paths, searches and drives: the calls of the platform --------------------------------------

EXPORTED_C HMODULE ZelLoadLibrary(const char16_t* path);
EXPORTED_C PlatformFunction ZelGetProcAddress(HMODULE module, const char* name);
EXPORTED_C int32_t ZelFreeLibrary(HMODULE module);

EXPORTED_C int32_t ZelPathIsDirectory(const char16_t* path);
EXPORTED_C int32_t ZelPathFileExists(const char16_t* path);
EXPORTED_C int32_t ZelPathAppend(char16_t* path, const char16_t* more);
EXPORTED_C int32_t ZelPathRemoveFileSpec(char16_t* path);
EXPORTED_C void ZelPathRemoveExtension(char16_t* path);
EXPORTED_C char16_t* ZelPathFindExtension(const char16_t* path);
EXPORTED_C char16_t* ZelPathFindFileName(const char16_t* path);
EXPORTED_C char16_t* ZelPathAddSlash(char16_t* path);
EXPORTED_C char16_t* ZelPathRemoveSlash(char16_t* path);
EXPORTED_C int32_t ZelPathIsRoot(const char16_t* path);
EXPORTED_C int32_t ZelPathIsUNC(const char16_t* path);
EXPORTED_C int32_t ZelPathIsSameRoot(const char16_t* a, const char16_t* b);
EXPORTED_C int32_t ZelPathCommonPrefix(const char16_t* a, const char16_t* b, char16_t* prefix);
// Whether the path's text begins with the prefix, also in the middle of a name.
EXPORTED_C int32_t ZelPathIsSubOnPath(const char16_t* path, const char16_t* prefix);
// The root of the file system, "/".
EXPORTED_C int32_t ZelGetPathDriver(const char16_t* path, char16_t* root);

EXPORTED_C HANDLE ZelFindFirstFile(const char16_t* pattern, WIN32_FIND_DATAW* found);
EXPORTED_C int32_t ZelFindNextFile(HANDLE search, WIN32_FIND_DATAW* found);
EXPORTED_C int32_t ZelFindClose(HANDLE search);
EXPORTED_C uint32_t ZelGetLogicalDriveStrings(uint32_t size, char16_t* buffer);
EXPORTED_C uint32_t ZelGetDriveType(const char16_t* root);

// --- Threads and what they wait for ----------------------------------------------------------------------

struct ZelThread;
struct ZelEvent;

// Time-outs are in milliseconds, INFINITE waits for ever. Waits give 0 when signalled, 258 when timed out and
// -1 when they fail.

// Starts suspended when bit 0 of the flags is set.
EXPORTED_C ZelThread* ZelCreateThread(ThreadProcedure procedure, void* parameter, uint32_t stackSize,
                                      int32_t flags);
// The thread itself runs on.
EXPORTED_C int32_t ZelCloseThreadRef(ZelThread* thread);
EXPORTED_C int32_t ZelWaitThread(ZelThread* thread, uint32_t timeout);
EXPORTED_C int32_t ZelSuspendThread(ZelThread* thread);
EXPORTED_C int32_t ZelResumeThread(ZelThread* thread);
EXPORTED_C int32_t ZelSetThreadPriority(ZelThread* thread, int32_t priority);
EXPORTED_C int32_t ZelGetThreadPriority(ZelThread* thread);
EXPORTED_C int32_t ZelTerminateThread(ZelThread* thread, uint32_t code);
EXPORTED_C uint32_t GetZelThreadID(ZelThread* thread);
EXPORTED_C HANDLE GetZelThreadHandle(ZelThread* thread);
EXPORTED_C uint32_t GetCurrentZelThreadID();
EXPORTED_C void ZelSleep(uint32_t milliseconds);
EXPORTED_C void ZelExitThread(uint32_t code) __attribute__((noreturn));

EXPORTED_C int32_t ZelInitCriticalSection(CRITICAL_SECTION* section);
EXPORTED_C int32_t ZelEnterCriticalSection(CRITICAL_SECTION* section);
EXPORTED_C int32_t ZelLeaveCriticalSection(CRITICAL_SECTION* section);
EXPORTED_C int32_t ZelDeleteCriticalSection(CRITICAL_SECTION* section);

EXPORTED_C HANDLE ZelCreateSemaphore(int32_t count, int32_t most);
EXPORTED_C int32_t ZelReleaseSemaphore(HANDLE semaphore);
EXPORTED_C int32_t ZelWaitSemaphore(HANDLE semaphore, uint32_t timeout);
EXPORTED_C int32_t ZelCloseSemaphore(HANDLE semaphore);
EXPORTED_C HANDLE ZelCreateMutex(int32_t owned);
EXPORTED_C int32_t ZelReleaseMutex(HANDLE mutex);
EXPORTED_C int32_t ZelWaitMutex(HANDLE mutex, uint32_t timeout);
EXPORTED_C int32_t ZelCloseMutex(HANDLE mutex);

EXPORTED_C ZelEvent* ZelCreateEvent(int32_t manualReset, int32_t signalled);
EXPORTED_C int32_t ZelSetEvent(ZelEvent* event);
EXPORTED_C int32_t ZelResetEvent(ZelEvent* event);
EXPORTED_C int32_t ZelWaitEvent(ZelEvent* event, uint32_t timeout); // 128 for null
EXPORTED_C int32_t ZelCloseEvent(ZelEvent* event);
