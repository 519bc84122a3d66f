/*
 * The memory calls go straight to the C heap, so each block has one owner and ends in
 * CoTaskMemFree once; the other calls keep no state.
 */
#include "platform/transfer/interfaces.h"

#include <cstdlib>

HRESULT CoInitialize(void*) {
    return S_OK;
}

void CoUninitialize() {}

HRESULT OleInitialize(void*) {
    return S_OK;
}

void OleUninitialize() {}

HRESULT CoLockObjectExternal(IUnknown*, BOOL, BOOL) {
    return S_OK;
}

void* CoTaskMemAlloc(size_t size) {
    return std::malloc(size);
}

void* CoTaskMemRealloc(void* memory, size_t size) {
    return std::realloc(memory, size);
}

void CoTaskMemFree(void* memory) {
    std::free(memory);
}
