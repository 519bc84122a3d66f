// Private to raw/. Pictures that the host holds in memory.
//
// A whole picture is decoded into fullImage at once. Parts wait in workSpaceBuffer, as the host gave them,
// until a development wants their blocks and sends those through the host's work-space hook.
#pragma once

#include "raw/core/context/context.h"

namespace raw {

// Some blocks of fullImage are not converted yet.
inline bool WaitsForHook(const RawContext& context) {
    return context.workSpacePending != kNothingPending && !context.demosaicDone;
}

// From pixels of the depth that is pending to linear samples. Without a hook they are taken as they are.
void ConvertToWorkSpace(const RawContext& context, const void* pixels, size_t rowBytes, Size size,
                        uint16_t* samples, size_t rowSamples);

// Converts the blocks that are wanted and not done, and sets demosaicDone after the last of the image.
void ApplyWorkSpaceHook(RawContext& context, AbortCallback abort);

} // namespace raw
