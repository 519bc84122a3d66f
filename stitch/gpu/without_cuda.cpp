// Stands in for the device code where the build has no CUDA compiler.
#include "stitch/gpu/cuda_blend.h"

#ifndef WITH_CUDA
bool SelectCudaDevice() {
    return false;
}

bool CudaBlend(float*, const float*, const float*, int, int) {
    return false;
}
#endif
