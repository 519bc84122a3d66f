// Drop shadows: a layer of one colour whose mask is the blurred silhouette of another.
#include "ops/filters/filters.h"
#include "ops/frame/operation.h"
#include "ops/frame/tables.h"
#include "ops/selection/selection.h"

using namespace ops;

namespace {

constexpr int32_t kSilhouettePercent = 30; // of the progress
constexpr int32_t kLargestBlur = 1 << 16;  // more than any layer can grow by

// With the blocks of the shadow, which is the layer grown by the margin.
OwnedLayer Silhouette(ZelLayer* layer, ZelLayer* shadow, int32_t margin, const Progress& progress) {
    const auto mask = MaskReader(layer);
    const RECT inside = Moved(BoundsOf(layer), margin, margin);
    OwnedLayer silhouette = Made(NewMaskFor(shadow));
    FillBlocks(silhouette, {progress}, [&](Cell& cell) {
        const Pixels block = cell.Block().View();
        if (mask)
            mask->Read(block.MovedBy(-margin, -margin));
        else if (const RECT covered = Intersect(cell.rect, inside); !IsEmpty(covered))
            block.Part(covered).FillBytes(255);
    });
    return silhouette;
}

OwnedLayer MakeShadowLayer(ZelLayer* layer, const AddShadowParams& params, const Progress& progress) {
    const int32_t blur = std::clamp(params.blur, 0, kLargestBlur);
    const RECT rect = Inflated(RectOf(layer), blur, blur);
    OwnedLayer shadow = EmptyLike(layer, rect);
    Expect(FillPixels(shadow, BoundsOf(shadow),
                      DepthOf(layer) <= kPixel16 ? GreyOf(params.red, params.green, params.blue)
                                                 : params.red | params.green << 8 | params.blue << 16));

    const OwnedLayer silhouette = Silhouette(layer, shadow, blur, progress.Share(0, kSilhouettePercent, 100));
    FilterProgress rest = progress.Share(kSilhouettePercent, 100, 100).Record();
    AttachMask(shadow, Made(zopAverage(silhouette, &blur, &rest, nullptr)));

    Expect(SetPropertyOf(shadow, kLayerOpacity, (std::clamp(params.opacity, 0, 100) * 255 + 50) / 100));
    MoveLayer(shadow, int64_t{rect.left} + params.xOffset, int64_t{rect.top} + params.yOffset);
    return shadow;
}

// A merge leaves out the opacity of layers with 16-bit samples, so their mask takes it over.
void MoveOpacityIntoMask(ZelLayer* layer) {
    const int32_t opacity = PropertyOf(layer, kLayerOpacity) & 255;
    if (const int32_t bits = DepthOf(layer); opacity == 255 || (bits != kPixel16 && bits != kPixel48))
        return;
    ZelLayer* mask = MaskOf(layer);
    AttachMask(layer,
               MapThrough(mask, TableOf([&](int32_t value) { return (value * opacity + 127) / 255; }), {}));
    zelDestroyLayer(mask);
    Expect(SetPropertyOf(layer, kLayerOpacity, 255));
}

// Over all that the two cover.
OwnedLayer Merged(OwnedLayer lower, OwnedLayer upper) {
    const RECT both = Unite(RectOf(lower), RectOf(upper));
    Made(NewLayer(both, kPixel8)); // fails when no layer can be that large, which a merge does not ask
    const OwnedPicture picture(zelCreatePicture(nullptr));
    Expect(SetPropertyOf(picture, kPictureWidth, WidthOf(both)));
    Expect(SetPropertyOf(picture, kPictureHeight, HeightOf(both)));
    Expect(SetPropertyOf(picture, kPictureBitsPerPixel, DepthOf(upper)));
    int32_t position = 0;
    for (OwnedLayer* layer : {&lower, &upper}) {
        const RECT rect = RectOf(*layer);
        MoveLayer(*layer, int64_t{rect.left} - both.left, int64_t{rect.top} - both.top);
        Expect(zelInsertLayer(picture, *layer, ++position) > 0);
        layer->release();
    }
    OwnedLayer merged = Made(zelMergeLayers(picture, 1, 1, nullptr, nullptr, 0, nullptr));
    MoveLayer(merged, both.left, both.top);
    return merged;
}

} // namespace

ZelLayer* zopCreateShadow(ZelLayer* layer, const CreateShadowParams* params, FilterProgress* progress,
                          int32_t* error) {
    return Operation(error, Stores::kFailures, [&] {
        Require(params);
        CheckLayer(layer);
        return MakeShadowLayer(layer,
                               {params->red, params->green, static_cast<uint8_t>(params->blue),
                                params->xOffset, params->yOffset, params->blur, params->opacity},
                               progress);
    });
}

ZelLayer* zopAddShadow(ZelLayer* layer, const AddShadowParams* params, FilterProgress* progress,
                       int32_t* error) {
    return Operation(error, Stores::kFailures, [&] {
        Require(params);
        CheckLayer(layer);
        OwnedLayer copy = CopyOf(layer); // a picture would take the layer itself out of its own
        OwnedLayer shadow = MakeShadowLayer(copy, *params, progress);
        MoveOpacityIntoMask(shadow);
        return Merged(std::move(shadow), std::move(copy));
    });
}
