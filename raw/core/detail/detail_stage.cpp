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

// It works in the destination's plane and in the spare one. A denoiser that can't work, for its type, leaves
// the noise in.
int32_t Denoise(const RawContext& context, ParamRecord& record, const Window& from, const Window& to,
                uint16_t* spare) {
    const Size size = from.pixels.Extent();
    const int32_t status = DenoiseStage(
        from.pixels, to.pixels, to.left - from.left, to.top - from.top, DenoiseLevels(context, record),
        record.viewShift, record.denoiseHandle.get(), YccImage(to.pixels.data, size), YccImage(spare, size));
    return status == kIspOutOfMemory ? status : kIspOk;
}

} // namespace

int32_t SharpenAndDenoiseStage(const RawContext& context, ParamRecord& record) {
    Window source = PlaneWindow(record, kBeforeDenoising, record.image);
    const Window result = PlaneWindow(record, kRegion, record.imageAux[0]);
    uint16_t* finishing = record.imageAux[1]; // free until the next group writes it anew
    if (!NeedsSharpen(context, record))
        return Denoise(context, record, source, result, finishing);

    if (NeedsDenoise(context, record)) {
        const Window denoised = PlaneWindow(record, kBeforeSharpening, finishing);
        if (const int32_t status = Denoise(context, record, source, denoised, result.pixels.data))
            return status;
        source = denoised;
    }
    return UnsharpMaskStage(source.pixels, result.pixels, result.left - source.left, result.top - source.top,
                            SharpeningOf(context, record));
}

} // namespace raw
