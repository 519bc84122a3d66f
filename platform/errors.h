// The one exception that crosses libraries, the frames that turn it into a result, and the last error of a
// thread.
#pragma once

#include "platform/export.h"
#include "platform/types.h"

#include <exception>
#include <new>

// Carries the code of an error from where it was raised to the exported function that answers it.
class EXPORTED CodedError : public std::exception {
public:
    explicit CodedError(int32_t code) : code_(code) {}
    ~CodedError() override;
    int32_t Code() const { return code_; }
    const char* what() const noexcept override;

private:
    int32_t code_;
};

// ---- Frames of exported functions: no exception gets past them

// What a library answers to exceptions that carry no code of their own.
struct FailureCodes {
    int32_t noMemory;
    int32_t other;
};

// The code that the exception now being caught stands for.
inline int32_t CodeOfException(FailureCodes codes) {
    try {
        throw;
    } catch (const CodedError& error) {
        return error.Code();
    } catch (const std::bad_alloc&) {
        return codes.noMemory;
    } catch (...) {
        return codes.other;
    }
}

// The work's result, or the code of what it raised.
template <class Work>
int32_t Answer(FailureCodes codes, Work work) {
    try {
        return work();
    } catch (...) {
        return CodeOfException(codes);
    }
}

// The work's result, or null with the code in *error.
template <class Work>
auto AnswerOrError(FailureCodes codes, int32_t* error, Work work) -> decltype(work()) {
    try {
        return work();
    } catch (...) {
        if (error)
            *error = CodeOfException(codes);
        return nullptr;
    }
}

// The work's result, or a fixed one.
template <class Result, class Work>
Result AnswerOr(Result failure, Work work) {
    try {
        return work();
    } catch (...) {
        return failure;
    }
}

// ---- The last error

constexpr DWORD ERROR_SUCCESS = 0;
constexpr DWORD ERROR_FILE_NOT_FOUND = 2;
constexpr DWORD ERROR_PATH_NOT_FOUND = 3;
constexpr DWORD ERROR_ACCESS_DENIED = 5;
constexpr DWORD ERROR_INVALID_HANDLE = 6;
constexpr DWORD ERROR_NOT_ENOUGH_MEMORY = 8;
constexpr DWORD ERROR_NO_MORE_FILES = 18;
constexpr DWORD ERROR_GEN_FAILURE = 31;
constexpr DWORD ERROR_FILE_EXISTS = 80;
constexpr DWORD ERROR_INVALID_PARAMETER = 87;
constexpr DWORD ERROR_DISK_FULL = 112;
constexpr DWORD ERROR_INSUFFICIENT_BUFFER = 122;
constexpr DWORD ERROR_DIR_NOT_EMPTY = 145;
constexpr DWORD ERROR_MOD_NOT_FOUND = 126;
constexpr DWORD ERROR_PROC_NOT_FOUND = 127;
constexpr DWORD ERROR_ALREADY_EXISTS = 183;
constexpr DWORD ERROR_NOT_OWNER = 288;
constexpr DWORD ERROR_NO_UNICODE_TRANSLATION = 1113;

EXPORTED_C DWORD GetLastError();
EXPORTED_C void SetLastError(DWORD code);

// Throws a CodedError with the code; the other words are accepted and not used.
EXPORTED_C void RaiseException(DWORD code, DWORD flags, DWORD count, const uintptr_t* arguments)
    __attribute__((noreturn));
