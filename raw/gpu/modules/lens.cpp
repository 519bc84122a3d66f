// The lens stage launches these itself: stages/lens.cpp serves the processor and the device.
#include "raw/stages/kernels/lens.h"

#include "platform/gpu/cuda_launch.h"

namespace raw {
namespace {

using device::kHandleOf;

const device::KernelModule cudaLens = {
    {"cuda_VignettingKernel", kHandleOf<BrightenCorners>},
    {"cuda_ChromAberrQuickpKernel", kHandleOf<ScaleChannels>},
    {"cuda_DebloomingKernel1", kHandleOf<MarkBlown>},
    {"cuda_DebloomingKernel2", kHandleOf<SpreadMask>},
    {"cuda_DebloomingKernel3", kHandleOf<SoftenColor>},
    {"cuda_LensRemapKernel", kHandleOf<RemapPixel>},
    {"cuda_RotationImageDataKernel", kHandleOf<RotatePixel>},
    {"cuda_RotationImageDataCropKernel", kHandleOf<PlacePixel>},
};

} // namespace
} // namespace raw
