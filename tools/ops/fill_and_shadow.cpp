// Two filters that make their layer ready before they are applied.
#include "ops/geometry/geometry.h"
#include "ops/selection/selection.h"
#include "tools/ops/filter_class.h"

namespace tools {
namespace {

// Without a selection the colour covers the whole picture, also where the layer did not reach.
ZelLayer* FillColor(ZelLayer* layer, void* parameters, const Site& site) {
    constexpr int32_t kGrowingPercent = 10;
    auto* fill = static_cast<FillColorParams*>(parameters);
    fill->area = site.Selection();
    HostProgress progress(site.control);
    if (fill->area || PropertyOf(layer, kLayerCoverageLock) || CoversPicture(layer, site.picture))
        return zopFillColor(layer, fill, progress.Range(), nullptr);
    const LooseLayer grown = ExtendLayerToPicture(layer, site.picture, progress.Range(0, kGrowingPercent));
    return zopFillColor(grown, fill, progress.Range(kGrowingPercent), nullptr);
}

// The layer is merged over its shadow as if it were opaque and shown; the result is as faint as the layer.
ZelLayer* AddShadow(ZelLayer* layer, void* parameters, const Site& site) {
    const int32_t opacity = PropertyOf(layer, kLayerOpacity), isVisible = PropertyOf(layer, kLayerVisible);
    SetPropertyOf(layer, kLayerOpacity, kOpaque);
    SetPropertyOf(layer, kLayerVisible, 1);
    ZelLayer* result = CallFilter(zopAddShadow, layer, parameters, HostProgress(site.control).Range());
    for (ZelLayer* each : {result, layer}) {
        SetPropertyOf(each, kLayerVisible, isVisible);
        SetPropertyOf(each, kLayerOpacity, opacity);
    }
    return result;
}

const ModuleClasses<FilterClass<kClassFillColorOper, zopFillColor, Preview::kVisiblePart, 1, FillColor>,
                    FilterClass<kClassAddShadowOper, zopAddShadow, Preview::kVisiblePart, 1, AddShadow>>
    classes;

} // namespace
} // namespace tools
