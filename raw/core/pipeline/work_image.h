// Private to raw/. What every development starts from: the context's upright fullImage with its small copy,
// and a record's tables and preview. All may throw std::bad_alloc, like the rest of this folder: exports go
// through RunExport.
#pragma once

#include "raw/core/context/context.h"

namespace raw {

// The longer side of the scaled image keeps at least this.
constexpr int32_t kScaledSide = 160;

// Starts the library if need be, and makes what is missing of the context's images. kIspBadArgument without
// samples.
int32_t EnsureFullImage(RawImageInfo& info, AbortCallback abort);
// The same, and what the record lacks.
int32_t EnsureImageReady(RawImageInfo& info, ParamRecord& record);

// All buffers of the context but the pixels of fullImage.
int32_t PrepareContextBuffers(RawImageInfo& info);
// Turns rawSamples upright into fullImage and releases them. After kIspAborted they are still there.
int32_t BuildFullImage(RawImageInfo& info, AbortCallback recordAbort);
// The context is as it was before its samples were decoded.
void ReleaseFullImage(RawContext& context);

// Raises all dirty flags when the record's buffers are new.
int32_t PrepareRecordBuffers(const RawContext& context, ParamRecord& record);

// Makes the scaled image unless it is valid.
int32_t PrepareScaledImage(RawContext& context);
// Makes fresh copies of the scaled image the record's preview.
int32_t CopyScaledToRecord(RawContext& context, ParamRecord& record);

inline Size OrientedSize(const RawContext& context) {
    return {context.orientedWidth, context.orientedHeight};
}

// Runs work(info, record) for an export.
template <typename Work>
int32_t RunExport(RawImageInfo* info, ParamRecord* record, Work work) {
    return record ? CatchingOutOfMemory([&]() -> int32_t { return work(*info, *record); }) : kIspBadArgument;
}

} // namespace raw
