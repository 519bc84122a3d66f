// The messages of a layer element that make another layer of it by an operation.
#include "viewpane/documents/layer_element.h"

#include "ops/geometry/geometry.h"
#include "ops/selection/selection.h"
#include "platform/rects.h"

namespace viewpane {
namespace {

// Operations write into the record that they get; the caller's stays as it is.
FilterProgress CopyOf(const FilterProgress* progress) {
    return progress ? *progress : FilterProgress{};
}

ZelLayer* Convert(ZelLayer* layer, intptr_t conversion, const FilterProgress* progress) {
    // The number in the message is an index into this table, not a mode itself, and several
    // numbers share a mode: 1 and 4 both give kConvertTo8, while 2, 5 and 6 give kConvertTo24.
    constexpr ConvertMode kModes[] = {kConvertTo48, kConvertTo8,  kConvertTo24, kConvertTo16,
                                      kConvertTo8,  kConvertTo24, kConvertTo24, kConvertTo16};
    // Numbers outside 0 to 7 would read past the table, so they give no layer.
    if (conversion < 0 || conversion >= std::ssize(kModes))
        return nullptr;
    FilterProgress own = CopyOf(progress);
    return zopConvertLayer(layer, kModes[conversion], &own, nullptr);
}

ZelLayer* CreateShadow(ZelLayer* layer, const AddShadowParams* shadow, const FilterProgress* progress) {
    if (!shadow)
        return nullptr;
    // The values are matched by position, so their order must follow the fields of
    // CreateShadowParams.
    const CreateShadowParams params = {shadow->red,     shadow->green, shadow->blue,   shadow->xOffset,
                                       shadow->yOffset, shadow->blur,  shadow->opacity};
    FilterProgress own = CopyOf(progress);
    return zopCreateShadow(layer, &params, &own, nullptr);
}

ZelLayer* Flip(ZelLayer* layer, bool horizontally, FilterProgress* progress) {
    const auto rect = RectOf(layer);
    // The flip gets the size of the layer's own rectangle: one from 10, 10 to 30, 15 gives 20 and
    // 5.
    const FlipParams params = {horizontally, WidthOf(rect), HeightOf(rect)};
    return zopFlipLayer(layer, &params, progress, nullptr);
}

} // namespace

// An operation's result is a layer of its own, which NewOwning wraps in an element for the caller;
// layer_ stays with this element. A message that is not listed goes on to the base class.
Word LayerElement::HandleOperation(const Call& call) {
    switch (call.message) {
    case kLayerResize:
        return NewOwning(zopResize(layer_, call.B(kLayerResize), call.A(kLayerResize), nullptr));
    case kLayerCrop:
        // Without a layer to crop by there is nothing to cut, so the answer is a copy of the whole
        // element.
        return call.A(kLayerCrop) ? NewOwning(zopCropLayer(layer_, LayerOf(call.A(kLayerCrop)), nullptr))
                                  : Zel0CopyObject(self);
    case kLayerCropResize:
        return NewOwning(
            zopCropResizeLayer(layer_, call.B(kLayerCropResize), call.A(kLayerCropResize), nullptr));
    case kLayerRotate:
        return NewOwning(zopRotateLayer(layer_, call.B(kLayerRotate), call.A(kLayerRotate), nullptr));
    case kLayerTransform:
        return NewOwning(zopTransform(layer_, call.B(kLayerTransform)));
    case kLayerTransformInto:
        return NewOwning(zopTransformEx(layer_, call.A(kLayerTransformInto), call.B(kLayerTransformInto)));
    case kLayerConvert:
        return NewOwning(Convert(layer_, call.b, call.A(kLayerConvert)));
    case kLayerCreateShadow:
        return NewOwning(CreateShadow(layer_, call.B(kLayerCreateShadow), call.A(kLayerCreateShadow)));
    case kLayerFlip:
        return NewOwning(Flip(layer_, call.B(kLayerFlip), call.A(kLayerFlip)));
    }
    return call.Base();
}

} // namespace viewpane
