#include "raw/core/detail/detail_stage.h"

#include "raw/core/detail/denoising.h"
#include "raw/stages/remap.h"
#include "raw/stages/unsharp_mask.h"

namespace raw {
namespace {

enum Plane : int32_t { kRegion, kBeforeSharpening, kBeforeDenoising };

Window PlaneWindow(const RecordValues& record, Plane plane, uint16_t* samples) {
    const Size size = record.planeSizes[plane];
    const Rect rect = record.planeRects[plane].Halved(record.viewShift);
    return {{samples, size.width, size.height}, rect.left, rect.top};
}

// A denoiser that can't work, for its type or a missing handle, leaves the noise in.
int32_t Denoise(const RawContext& context, ParamRecord& record, const Window& from, const Window& to) {
    const int32_t status =
        DenoiseStage(from.pixels, to.pixels, to.left - from.left, to.top - from.top,
                     DenoiseLevels(context, record), record.viewShift, record.denoiseHandle.get(),
                     YccImage(record.noisyYcc), YccImage(record.denoisedYcc));
    return status == kIspOutOfMemory ? status : kIspOk;
}

} // namespace

int32_t SharpenAndDenoiseStage(const RawContext& context, ParamRecord& record) {
    Window source = PlaneWindow(record, kBeforeDenoising, record.image);
    const Window result = PlaneWindow(record, kRegion, record.imageAux[0]);
    if (!NeedsSharpen(context, record))
        return Denoise(context, record, source, result);

    if (NeedsDenoise(context, record)) {
        const Size size = record.planeSizes[kBeforeSharpening];
        if (!record.denoisedImage.Reserve(size_t(size.width) * size.height * kSamplesPerPixel))
            return kIspOutOfMemory;
        const Window denoised = PlaneWindow(record, kBeforeSharpening, record.denoisedImage.data());
        if (const int32_t status = Denoise(context, record, source, denoised))
            return status;
        source = denoised;
    }
    return UnsharpMaskStage(source.pixels, result.pixels, result.left - source.left, result.top - source.top,
                            SharpeningOf(context, record));
}

} // namespace raw
