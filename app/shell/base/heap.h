// The paging heap that holds the pixels of all layers, and the default heap as the engine wants to be given
// it.
#pragma once

#include "platform/types.h"

// Needs the picture view's module. Later calls do nothing.
void InitAppHeap();
void DestroyAppHeap();

// Any thread may call these.
HANDLE HeapAllocCb(uint32_t bytes);
void* HeapLockCb(HANDLE block);
int32_t HeapUnlockCb(HANDLE block);
void HeapFreeCb(HANDLE block);
