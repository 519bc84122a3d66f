/*
 * Decides whether a picture may be developed on a CUDA device and takes it back to the processor.
 * UpdateGpuEnable joins the user's switch, the picture's own traits and the device query into the
 * context's useGpu. Turning the device off goes through GpuFallBackToCpu, which drops the device
 * work of the context and its records together.
 */
#include "raw/gpu/choice.h"

#include "platform/gpu/cuda.h"
#include "raw/core/context/switches.h"
#include "raw/raw.h"

namespace raw {

bool QueryCudaDevice() {
    int32_t count = 0, index = 0;
    device::cudaGetDeviceCount(&count);
    if (count == 0)
        return false;
    device::cudaDeviceProp properties{};
    device::cudaGetDevice(&index);
    device::cudaGetDeviceProperties(&properties, index);
    // Only device 0 is refused, and only when both of its capability numbers are the emulation's.
    return index != 0 || properties.major != device::kEmulationCapability ||
           properties.minor != device::kEmulationCapability;
}

void UpdateGpuEnable(RawImageInfo& info) {
    RawContext& context = *info.context;
    const bool suitsDevice = !context.isX3F && MakeOf(info) != "FUJIFILM" && !context.cameraGpuOff &&
                             !context.decoderGpuOff &&
                             !(context.decoderColorFlag >= 1 && context.sampleLayout == kThreeSamples);
    if (switches.enableCuda && suitsDevice)
        context.useGpu |= QueryCudaDevice();
    else if (context.useGpu)
        GpuFallBackToCpu(context);
}

bool NeedsHostPass(const RawContext& context, const ParamRecord& record) {
    const RecordEdits& edits = *record.edits;
    return record.delightFlags != 0 || context.pictureStyleActive > 0 || !edits.pictureStyles.empty() ||
           !edits.spotPoints.empty() || !edits.healingPoints.empty() || !edits.localAdjusts.empty() ||
           !edits.graduatedAdjusts.empty();
}

// Each assignment resets just the device base of its object; host data in the rest stays, and
// raising kSourceDirty makes the record start again from it.
void GpuFallBackToCpu(RawContext& context) {
    static_cast<ContextDeviceWork&>(context) = {};
    for (ParamRecord& record : context.records) {
        // A conversion that is under way still fetches the tiles that it has gathered.
        Buffer<uint8_t> output = std::move(record.deviceOutput);
        static_cast<RecordDeviceWork&>(record) = {};
        record.deviceOutput = std::move(output);
        record.Raise(kSourceDirty);
    }
}

} // namespace raw

// Tells of the device and not of the switch: it still gives 1 after ispSetParamEnableCuda(0).
int32_t ispGetCudaEnable(int32_t* present) {
    if (!present)
        return kIspBadArgument;
    *present = raw::QueryCudaDevice();
    return kIspOk;
}
