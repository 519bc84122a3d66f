// Where the host's callbacks and hooks are kept.
#include "raw/core/context/context.h"
#include "raw/raw.h"

using namespace raw;

namespace {

// The owner is a context or a record, or null.
template <typename Owner, typename Values, typename Callback>
int32_t Set(Owner* owner, Callback Values::*field, const Callback& callback) {
    // A null owner stops here with kIspBadArgument and nothing is written, so the setters can hand
    // over the result of a lookup without testing it first.
    if (!owner)
        return kIspBadArgument;
    // The whole callback is replaced in one assignment, so a function is not left paired with an
    // earlier user pointer. A null function is not refused; it is stored like another value.
    owner->*field = callback;
    return kIspOk;
}

// Field is a free template parameter because the members differ in type; one needs just a function
// and a user to be readable here. The start and end of a progress callback are not handed back.
template <typename Owner, typename Field, typename Function>
int32_t Get(const Owner* owner, Field field, Function* function, void** user) {
    // Both outputs are required, and they are checked before either is written, so a refused call
    // leaves the host's variables as they were.
    if (!owner || !function || !user)
        return kIspBadArgument;
    *function = (owner->*field).function;
    *user = (owner->*field).user;
    return kIspOk;
}

} // namespace

int32_t ispSetProcessFunction(RawImageInfo* info, IspProgressProc function, int32_t start, int32_t end,
                              void* user) {
    // A braced list takes no part in template deduction, so its type comes from the member
    // pointer. The values must therefore stand in the order of that type's fields.
    return Set(ContextOf(info), &ContextValues::progress, {function, start, end, user});
}

int32_t ispGetProcessFunction(RawImageInfo* info, IspProgressProc* function, void** user) {
    return Get(ContextOf(info), &ContextValues::progress, function, user);
}

int32_t ispSetAbortFunction(RawImageInfo* info, IspAbortProc function, void* user) {
    return Set(ContextOf(info), &ContextValues::abort, {function, user});
}

int32_t ispGetAbortFunction(RawImageInfo* info, IspAbortProc* function, void** user) {
    return Get(ContextOf(info), &ContextValues::abort, function, user);
}

int32_t ispSetProcessFunctionForParam(RawImageInfo* info, IspProgressProc function, int32_t start,
                                      int32_t end, void* user) {
    // This lands in the current record, apart from the context's progress callback, so setting one
    // leaves the other in place.
    return Set(GetCurrentRecord(info), &RecordValues::recordProgress, {function, start, end, user});
}

int32_t ispGetProcessFunctionForParam(RawImageInfo* info, IspProgressProc* function, void** user) {
    return Get(GetCurrentRecord(info), &RecordValues::recordProgress, function, user);
}

int32_t ispSetAbortFunctionForParam(RawImageInfo* info, IspAbortProc function, void* user) {
    return Set(GetCurrentRecord(info), &RecordValues::recordAbort, {function, user});
}

int32_t ispGetAbortFunctionForParam(RawImageInfo* info, IspAbortProc* function, void** user) {
    return Get(GetCurrentRecord(info), &RecordValues::recordAbort, function, user);
}

int32_t ispSetConvertWorkSpaceFunction8(RawImageInfo* info, IspConvertHook hook, void* user) {
    return Set(ContextOf(info), &ContextValues::workSpaceHook8, {hook, user});
}

int32_t ispGetConvertWorkSpaceFunction8(RawImageInfo* info, IspConvertHook* hook, void** user) {
    return Get(ContextOf(info), &ContextValues::workSpaceHook8, hook, user);
}

int32_t ispSetConvertWorkSpaceFunctionTiff16(RawImageInfo* info, IspConvertHook hook, void* user) {
    return Set(ContextOf(info), &ContextValues::workSpaceHook16, {hook, user});
}

int32_t ispGetConvertWorkSpaceFunctionTiff16(RawImageInfo* info, IspConvertHook* hook, void** user) {
    return Get(ContextOf(info), &ContextValues::workSpaceHook16, hook, user);
}

int32_t ispSetConvertColorSpaceFunction8(RawImageInfo* info, IspConvertHook hook, void* user) {
    ParamRecord* record = GetCurrentRecord(info);
    // With kIspHostColorSpace as output, a new hook makes the finished result stale, so finishing
    // is marked to run again. For other spaces the hook is just stored. The null test is needed
    // here because the record is used before Set checks it.
    if (record && record->outputColorSpace == kIspHostColorSpace)
        record->Raise(kFinishDirty);
    return Set(record, &RecordValues::colorHook8, {hook, user});
}

int32_t ispGetConvertColorSpaceFunction8(RawImageInfo* info, IspConvertHook* hook, void** user) {
    return Get(GetCurrentRecord(info), &RecordValues::colorHook8, hook, user);
}

int32_t ispSetConvertColorSpaceFunctionTiff16(RawImageInfo* info, IspConvertHook hook, void* user) {
    return Set(GetCurrentRecord(info), &RecordValues::colorHook16, {hook, user});
}

int32_t ispGetConvertColorSpaceFunctionTiff16(RawImageInfo* info, IspConvertHook* hook, void** user) {
    return Get(GetCurrentRecord(info), &RecordValues::colorHook16, hook, user);
}

int32_t ispSetMutex(RawImageInfo* info, IspMutexCreateProc create, IspMutexProc destroy, IspMutexProc lock,
                    IspMutexProc unlock, void* user) {
    // Set does not fit here, because the new value takes over a part of the old one; hence a null
    // check of its own.
    if (!ContextOf(info))
        return kIspBadArgument;
    MutexCallbacks& mutex = info->context->mutex;
    // The handle is carried over from the present value, which is read before the assignment
    // overwrites it. Dropping it from the list would lose the handle. None of the callbacks is
    // called here.
    mutex = {create, destroy, lock, unlock, user, mutex.handle};
    return kIspOk;
}
