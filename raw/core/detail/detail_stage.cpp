/*
 * Runs noise reduction and sharpening over planes of one record. Each plane is paired with the
 * place of its top left corner in common halved coordinates, so a stage learns where its output
 * lies within its input from the difference of two corners. When both steps run, the spare plane
 * carries the denoised picture to the sharpening.
 */
#include "raw/core/detail/detail_stage.h"

#include "raw/core/detail/denoising.h"
#include "raw/stages/remap.h"
#include "raw/stages/unsharp_mask.h"

namespace raw {
namespace {

// The values index planeSizes and planeRects, so their order has to match the order of those
// arrays.
enum Plane : int32_t { kRegion, kBeforeSharpening, kBeforeDenoising };

Window PlaneWindow(const RecordValues& record, Plane plane, uint16_t* samples) {
    const Size size = record.planeSizes[plane];
    const Rect rect = record.planeRects[plane].Halved(record.viewShift);
    return {{samples, size.width, size.height}, rect.left, rect.top};
}

// It works in the destination's plane and in the spare one. A denoiser that can't work, for its type, leaves
// the noise in.
void Denoise(const RawContext& context, const RecordValues& record, DenoiseHandle* handle, const Window& from,
             const Window& to, uint16_t* spare) {
    const Size size = from.pixels.Extent();
    try {
        DenoiseStage(from.pixels, to.pixels, to.left - from.left, to.top - from.top,
                     DenoiseLevels(context, record), record.viewShift, handle, YccImage(to.pixels.data, size),
                     YccImage(spare, size));
    } catch (const CodedError&) {
    }
}

} // namespace

void SharpenAndDenoiseStage(const RawContext& context, const RecordValues& record, DenoiseHandle* handle,
                            PixelBlock from, PixelBlock to, PixelBlock spare) {
    Window source = PlaneWindow(record, kBeforeDenoising, from.samples);
    const Window result = PlaneWindow(record, kRegion, to.samples);
    if (!NeedsSharpen(context, record))
        return Denoise(context, record, handle, source, result, spare.samples);

    if (NeedsDenoise(context, record)) {
        const Window denoised = PlaneWindow(record, kBeforeSharpening, spare.samples);
        // The roles are swapped here: the filtered picture goes to the spare plane, and the
        // result's memory is only working space, since the sharpening fills it afterwards.
        Denoise(context, record, handle, source, denoised, result.pixels.data);
        source = denoised;
    }
    UnsharpMaskStage(source.pixels, result.pixels, result.left - source.left, result.top - source.top,
                     SharpeningOf(context, record));
}

} // namespace raw
