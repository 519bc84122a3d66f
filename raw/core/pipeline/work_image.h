// Private to raw/. What every development starts from: the context's upright fullImage with its small copy,
// and a record's tables and preview.
#pragma once

#include "raw/core/context/context.h"

namespace raw {

// The longer side of the scaled image keeps at least this.
constexpr int32_t kScaledSide = 160;

// Starts the library if need be, and makes what is missing of the context's images. kIspBadArgument without
// samples.
void EnsureFullImage(RawImageInfo& info, AbortCallback abort);
// The same, and what the record lacks.
void EnsureImageReady(RawImageInfo& info, ParamRecord& record);

// All buffers of the context but the pixels of fullImage.
void PrepareContextBuffers(RawImageInfo& info);
// Turns rawSamples upright into fullImage and releases them. After kIspAborted they are still there.
void BuildFullImage(RawImageInfo& info, AbortCallback recordAbort);
// The context is as it was before its samples were decoded.
void ReleaseFullImage(RawContext& context);

// Raises all dirty flags when the record's buffers are new.
void PrepareRecordBuffers(const RawContext& context, ParamRecord& record);

// Makes the scaled image unless it is valid.
void PrepareScaledImage(RawContext& context);
// Makes fresh copies of the scaled image the record's preview.
void CopyScaledToRecord(RawContext& context, ParamRecord& record);

inline Size OrientedSize(const RawContext& context) {
    return {context.orientedWidth, context.orientedHeight};
}

// Runs work(info, record) for an export.
template <typename Work>
int32_t RunExport(RawImageInfo* info, ParamRecord* record, Work work) {
    return record ? Guarded([&] { return work(*info, *record); }) : kIspBadArgument;
}

} // namespace raw
