// The last error is kept for each thread; the exception's insides live here so that every library shares
// them.
#include "platform/errors.h"

namespace {
thread_local DWORD lastError = ERROR_SUCCESS;
}

CodedError::~CodedError() = default;

const char* CodedError::what() const noexcept {
    return "coded error";
}

DWORD GetLastError() {
    return lastError;
}

void SetLastError(DWORD code) {
    lastError = code;
}

void RaiseException(DWORD code, DWORD, DWORD, const uintptr_t*) {
    throw CodedError(static_cast<int32_t>(code));
}
