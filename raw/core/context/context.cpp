// The life of a context, and the way to its records.
#include "raw/core/context/context.h"

#include "raw/raw.h"

#include <cstring>

namespace raw {

void CreateContext(RawImageInfo& info) {
    std::memset(&info, 0, sizeof info);
    info.context = new RawContext();
}

RawContext* ContextOf(const RawImageInfo* info) {
    return info ? info->context : nullptr;
}

// Only a missing context gives null. Record takes the index as unsigned, so -1 becomes a huge
// number and ends at the last record.
ParamRecord* GetParamRecord(const RawImageInfo* info, int32_t index) {
    return ContextOf(info) ? &info->context->Record(index) : nullptr;
}

ParamRecord* GetCurrentRecord(const RawImageInfo* info) {
    return ContextOf(info) ? &info->context->Current() : nullptr;
}

Size SizeOf(const RawImageInfo& info) {
    return {info.width, info.height};
}

std::string_view MakeOf(const RawImageInfo& info) {
    // The bound matters when a name fills its field without a terminator. The view points into the
    // info.
    return {info.make, strnlen(info.make, sizeof info.make)};
}

std::string_view ModelOf(const RawImageInfo& info) {
    return {info.model, strnlen(info.model, sizeof info.model)};
}

} // namespace raw

using namespace raw;

int32_t ispDisposeRawImage(RawImageInfo* info) {
    const RawContext* context = ContextOf(info);
    if (!context)
        return kIspBadArgument;
    // Comes before the delete, because the callback and its handle lie in the context. The status
    // is dropped, so disposal goes on even if the callback throws.
    if (context->mutex.destroy && context->mutex.handle)
        Guarded([&] { context->mutex.destroy(context->mutex.handle, context->mutex.user); });
    delete context;
    ReleaseSparePages();
    // This also makes the context pointer null, so a second call stops at the check above.
    std::memset(info, 0, sizeof *info);
    return kIspOk;
}

int32_t ispFreeImageBufferByParam(RawImageInfo* info, int32_t index) {
    ParamRecord* record = GetParamRecord(info, index);
    if (!record)
        return kIspOk;
    // Compared while the record still has its buffer; otherwise the host would keep a pointer to
    // released memory.
    if (info->outputImage == record->outputImage.data()) {
        info->outputImage = nullptr;
        info->outputBytes = 0;
    }
    FreeRecordResources(*record);
    ReleaseSparePages();
    return kIspOk;
}

int32_t ispSetParamCurrentIndex(RawImageInfo* info, int32_t index) {
    if (!ContextOf(info))
        return kIspBadArgument;
    // Stored unchecked: 9 is read back as 9, while Current gives the last record.
    info->context->currentRecord = index;
    return kIspOk;
}

int32_t ispGetParamCurrentIndex(RawImageInfo* info, int32_t* index) {
    if (!ContextOf(info) || !index)
        return kIspBadArgument;
    *index = info->context->currentRecord;
    return kIspOk;
}
