// Mirroring within the picture.
#include "ops/geometry/geometry.h"
#include "ops/geometry/rearranging.h"

using namespace ops;

namespace {

OwnedLayer Flipped(ZelLayer* layer, const FlipParams& params, const Progress& progress) {
    // Exactly one direction is mirrored; any value but 0 means left and right.
    const Rearrangement how{false, params.horizontal != 0, params.horizontal == 0};
    // With a mask, a range of 0 to 100 is split into 0 to 50 for the layer and 50 to 100 for the
    // mask.
    return Rearranged(layer, how, {params.width, params.height},
                      MaskOf(layer) ? progress.Share(0, 1, 2) : progress, progress.Share(1, 2, 2));
}

} // namespace

ZelLayer* zopFlipLayer(ZelLayer* layer, const FlipParams* params, FilterProgress* progress, int32_t* status) {
    return Operation(status, Stores::kStatus, [&] {
        Require(params);
        CheckLayer(layer);
        // Copied before the record is changed below, so the flip still reports from the old start
        // while the caller's record moves to the middle.
        const Progress whole(progress);
        if (progress && MaskOf(layer)) // the record is left with the share of the mask
            progress->start = whole.At(1, 2);
        return Flipped(layer, *params, whole);
    });
}

int32_t zopFlipPicture(ZelPicture* picture, const FlipParams* params, FilterProgress* progress, int32_t*) {
    return ReplaceLayers(picture, progress, nullptr, [&](ZelLayer* layer, const Progress& share) {
        // Checked inside the callback, so it runs anew for each layer that is replaced.
        Require(params);
        return Flipped(layer, *params, share);
    });
}
