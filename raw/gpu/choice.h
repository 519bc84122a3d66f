// Private to raw/. Whether a picture is developed on the device, and the way back to the processor.
//
// The device gives the very pixels that the processor gives. Its memory only ever holds twins of what the
// host has or can make again, so it may be given up at any time.
#pragma once

#include "raw/core/context/context.h"

namespace raw {

bool QueryCudaDevice();
void UpdateGpuEnable(RawImageInfo& info);

// Whether the development group has stages that only the processor knows.
bool NeedsHostPass(const RawContext& context, const ParamRecord& record);

// Releases what the picture and its records hold on the device; their next development starts anew.
void GpuFallBackToCpu(RawContext& context);

// Runs work that throws std::bad_alloc when the device has no memory. That ends this development, and the
// next is the processor's.
template <typename Work>
void WithDevice(RawContext& context, Work work) {
    try {
        work();
    } catch (const std::bad_alloc&) {
        GpuFallBackToCpu(context);
        throw;
    }
}

} // namespace raw
