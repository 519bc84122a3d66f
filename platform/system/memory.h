// Memory blocks behind handles. A block's handle is also its address, steady for the block's whole life,
// aligned to 16 bytes. New bytes read 0. Any thread may call, and a freed or foreign handle locks to null.
#pragma once

#include "platform/export.h"
#include "platform/types.h"

constexpr UINT GMEM_FIXED = 0x0000;
constexpr UINT GMEM_MOVEABLE = 0x0002;
constexpr UINT GMEM_ZEROINIT = 0x0040;
constexpr UINT GHND = GMEM_MOVEABLE | GMEM_ZEROINIT;

// The flags change nothing: every block is zeroed and stays where it is. Null when memory runs out.
EXPORTED_C HANDLE GlobalAlloc(UINT flags, size_t size);

// The handle to use from now on, its contents kept as far as they fit; null when memory runs out, and then
// the old block lives on.
EXPORTED_C HANDLE GlobalReAlloc(HANDLE block, size_t size, UINT flags);

// Locks are not counted: unlocking does nothing, and freeing always frees.
EXPORTED_C void* GlobalLock(HANDLE block);
EXPORTED_C BOOL GlobalUnlock(HANDLE block);
EXPORTED_C size_t GlobalSize(HANDLE block);

// Null when the block is gone, the handle itself when it was none.
EXPORTED_C HANDLE GlobalFree(HANDLE block);

// A new block with these bytes; null when memory runs out.
EXPORTED_C HANDLE GlobalCopyOf(const void* bytes, size_t size);

// The same blocks under their other names. There is one heap.
constexpr DWORD HEAP_ZERO_MEMORY = 0x08;
EXPORTED_C HANDLE GetProcessHeap();
EXPORTED_C void* HeapAlloc(HANDLE heap, DWORD flags, size_t size);
EXPORTED_C BOOL HeapFree(HANDLE heap, DWORD flags, void* block);

// For a large buffer that is still untouched: the system hands out large pages many times as fast as the same
// memory in small ones.
EXPORTED_C void PreferLargePages(void* memory, size_t size);

// What a picture took serves the next one from now on. Large blocks see to it by themselves; this is for
// libraries that take their memory elsewhere. False when the system can't.
EXPORTED_C bool KeepPictures();
// What is freed stays with the process from now on, for work that takes the same memory again and again.
EXPORTED_C void KeepFreedMemory();
// The system gets it back, now and from now on.
EXPORTED_C void ReturnFreedMemory();

// Makes room in an empty vector, in such pages.
template <class Vector>
void ReserveInLargePages(Vector& vector, size_t count) {
    vector.reserve(count);
    PreferLargePages(vector.data(), count * sizeof *vector.data());
}
