// Plain memory calls and the one that throws.
#include "outside/zelsys/zelsys.h"

#include "platform/errors.h"

#include <cstring>

void zelThrow(int32_t code) {
    throw CodedError(code);
}

// Copies as memmove does, so the two ranges may overlap. A count of 0 never gets there, which
// makes null pointers acceptable in that case.
void* zelMemCopy(void* destination, const void* source, size_t count) {
    return count ? std::memmove(destination, source, count) : destination;
}

void* zelMemSet(void* destination, int value, size_t count) {
    return count ? std::memset(destination, value, count) : destination;
}

void* zelMemZero(void* destination, size_t count) {
    return zelMemSet(destination, 0, count);
}
