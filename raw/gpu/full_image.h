// Private to raw/. The device's twin of a context's fullImage, and the steps that make it there. All are for
// a context with useGpu. One that gives false lacked memory and has changed nothing on the host: the
// processor is to do the step.
#pragma once

#include "raw/core/context/context.h"
#include "raw/gpu/modules/device_image.h"

namespace raw {

// Makes what the context lacks, or falls back to the processor.
bool GpuAllocImageBuffers(RawContext& context);
void GpuFreeImageBuffers(RawContext& context);

// White balance with wbGains unless that is done, the pre-filter and the interpolation of a Bayer mosaic.
bool GpuDemosaic(RawContext& context);

// Decodes a whole picture of the host's. Its rows need not be aligned; the step from one to the next lower
// may be negative.
bool GpuCreateSubHdrImage(RawContext& context, const uint8_t* topRow, ptrdiff_t rowStep, bool is16);

// What ComputeRetinexGain gives for fullImage, which is finished. A failure leaves useGpu as it is.
std::optional<double> GpuFillLightRetinex(RawContext& context, int16_t* gainPlane);

// The twin, brought up to date with a finished fullImage and its gain plane. Throws std::bad_alloc.
Pixels CurrentDeviceImage(RawContext& context);

} // namespace raw
