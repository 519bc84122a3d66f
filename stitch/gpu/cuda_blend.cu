// Runs the blending kernels on a CUDA device.
#include "stitch/gpu/cuda_blend.h"
#include "stitch/gpu/laplace_blend.h"

#include <vector>

namespace {

template <class Kernel>
__global__ void RunKernel(Kernel kernel) {
    extern __shared__ float shared[];
    const KernelPlace place = {int(blockIdx.x), int(blockIdx.y), int(threadIdx.x), int(threadIdx.y)};
    kernel.Stage(place, shared);
    __syncthreads();
    kernel.Compute(place, shared);
}

class CudaMachine {
public:
    CudaMachine() = default;
    CudaMachine(const CudaMachine&) = delete;
    ~CudaMachine() {
        for (float* block : blocks_)
            cudaFree(block);
    }

    float* Allocate(size_t count) {
        float* block = nullptr;
        if (Check(cudaMalloc(&block, count * sizeof(float))))
            blocks_.push_back(block);
        return block;
    }

    void Upload(float* target, const float* source, size_t count) {
        Check(cudaMemcpy(target, source, count * sizeof(float), cudaMemcpyHostToDevice));
    }

    // Waits for the kernels, so it also reports what went wrong in them.
    void Download(float* target, const float* source, size_t count) {
        if (good_ && Check(cudaDeviceSynchronize()))
            Check(cudaMemcpy(target, source, count * sizeof(float), cudaMemcpyDeviceToHost));
    }

    template <class Kernel>
    void Launch(const Kernel& kernel, int width, int height) {
        if (!good_ || width == 0 || height == 0)
            return;
        const dim3 grid((width + Kernel::kCellsX - 1) / Kernel::kCellsX,
                        (height + Kernel::kCellsY - 1) / Kernel::kCellsY);
        const dim3 block(Kernel::kThreadsX, Kernel::kThreadsY);
        RunKernel<<<grid, block, Kernel::kSharedFloats * sizeof(float)>>>(kernel);
        Check(cudaGetLastError());
    }

    bool Good() const { return good_; }

private:
    bool Check(cudaError_t result) {
        good_ = good_ && result == cudaSuccess;
        return good_;
    }

    std::vector<float*> blocks_;
    bool good_ = true;
};

} // namespace

bool SelectCudaDevice() {
    int count = 0;
    if (cudaGetDeviceCount(&count) != cudaSuccess)
        return false;
    for (int device = 0; device < count; ++device) {
        cudaDeviceProp properties;
        int timeout = 0;
        // 9999 is the emulation device. Only a card that drives a display has a time-out.
        if (cudaGetDeviceProperties(&properties, device) == cudaSuccess && properties.major >= 1 &&
            properties.major != 9999 && properties.totalGlobalMem != size_t(-1) &&
            cudaDeviceGetAttribute(&timeout, cudaDevAttrKernelExecTimeout, device) == cudaSuccess &&
            timeout > 0) {
            cudaSetDevice(device);
            return true;
        }
    }
    return false;
}

bool CudaBlend(float* a, const float* b, const float* weights, int width, int height) {
    try {
        CudaMachine machine;
        return BlendBand(machine, a, b, weights, width, height);
    } catch (...) {
        return false;
    }
}
