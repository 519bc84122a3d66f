/*
 * Runs one filter on the layer being edited, either as an effect that the host draws or for good.
 * A preview copies the filter and its parameters into the object and hangs an effect on the layer;
 * drawing then calls back into RunForPreview. Applying works from the message's own parameters,
 * not from those of the preview, and hands the new layer back as the answer.
 */
#include "tools/ops/filter_class.h"

namespace tools {
namespace {

void SetEffect(ZelLayer* layer, const LayerEffect* effect) {
    SetPropertyOf(layer, kLayerEffect, effect);
}

const LayerEffect* EffectOf(ZelLayer* layer) {
    return PropertyOf(layer, kLayerEffect);
}

} // namespace

Word Filter::Answer(const FilterKind& kind, const Call& call) {
    switch (call.message) {
    case kOperPreview:
        StartPreview(kind, GetEditLayer(call.self), call.B(kOperPreview));
        return 1;
    case kOperApply:
        return Word(Apply(kind, GetEditLayer(call.self), call.A(kOperApply), call.B(kOperApply)));
    case kOperAppliesItself:
        return 0;
    }
    return call.Base();
}

void Filter::StartPreview(const FilterKind& kind, ZelLayer* layer, const void* parameters) {
    if (kind.preview == Preview::kNone || !layer || !parameters)
        return;
    if (layer != layer_)
        EndPreview();
    // The effect goes onto the layer last, since drawing it needs the filter and its parameters in
    // place.
    previewed_ = kind.run;
    std::memcpy(&parameters_, parameters, kind.parameterSize);
    effect_ = {this, kind.preview == Preview::kVisiblePart, RunForPreview};
    layer_ = layer;
    SetEffect(layer, &effect_);
}

// The tool list has mostly done so, and the layer may be gone.
void Filter::EndPreview() {
    if (ZelLayer* layer = std::exchange(layer_, nullptr); EffectOf(layer) == &effect_)
        SetEffect(layer, nullptr);
}

ZelLayer* Filter::RunForPreview(ZelLayer* layer, void* context) {
    const Filter* filter = static_cast<Filter*>(context);
    if (!layer || !filter)
        return nullptr;
    // The filter gets a writable block, so each drawing works on a fresh copy and cannot change
    // what the next one starts from.
    Parameters parameters = filter->parameters_;
    return filter->previewed_(layer, &parameters, HostProgress(nullptr).Range());
}

ZelLayer* Filter::Apply(const FilterKind& kind, ZelLayer* layer, ZelObject control, const void* parameters) {
    if (!layer || (kind.parameterSize && !parameters))
        return nullptr;
    if (EffectOf(layer)) // the host may draw the layer while it hears of the progress
        SetEffect(layer, nullptr);
    Parameters copy = {};
    if (kind.parameterSize)
        std::memcpy(&copy, parameters, kind.parameterSize);
    return kind.apply ? kind.apply(layer, &copy, Site::OfControl(control))
                      : kind.run(layer, &copy, HostProgress(control).Range());
}

} // namespace tools
