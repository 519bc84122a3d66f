// The tool that makes one layer of several. It takes no input: the host applies it like an operation.
#include "tools/base/tool_class.h"
#include "tools/ops/operations.h"

namespace tools {
namespace {

// Of layers, from the lowest up.
using Indices = std::vector<int32_t>;

bool IsShown(ZelLayer* layer) {
    return PropertyOf(layer, kLayerVisible) != 0;
}

// None when there are too few to merge.
Indices ChooseLayers(const Site& site, LayerMerge mode) {
    const int32_t current = site.CurrentIndex();
    const bool takesAll = mode == LayerMerge::kAll || mode == LayerMerge::kAllWithoutRedraw;
    const auto isChosen = [&](int32_t index) {
        if (mode == LayerMerge::kDown)
            return index == current || index == current - 1;
        if (mode == LayerMerge::kMarked)
            return index == current || PropertyOf(site.Layer(index), kLayerMergeMark) != 0;
        return takesAll;
    };
    Indices chosen;
    // A hidden layer can be chosen, and is then removed with the rest, but it counts only when all
    // are taken. A visible current layer and a hidden marked one count 1, so nothing is merged. An
    // unknown mode chooses none.
    int32_t counting = 0;
    for (int32_t index = 1; index <= site.LayerCount(); index++)
        if (isChosen(index)) {
            chosen.push_back(index);
            counting += takesAll || IsShown(site.Layer(index));
        }
    return counting >= 2 ? chosen : Indices();
}

LooseLayer Compose(const Site& site, const Indices& chosen) {
    // Hides the layers that were not chosen, so that the merge sees only the others. The edit is
    // not recorded, as it serves this call alone.
    PictureEdit hiding(site);
    // The binary search needs chosen in ascending order, which is how ChooseLayers fills it.
    for (int32_t index = 1; index <= site.LayerCount(); index++)
        if (!std::ranges::binary_search(chosen, index))
            hiding.SetLayerProperty(index, kLayerVisible, 0);
    return LooseLayer(zelMergeLayers(site.picture, 1, 1, nullptr, nullptr, 0, nullptr));
}

bool MergeLayers(const Site& site, LayerMerge mode) {
    const Indices chosen = ChooseLayers(site, mode);
    LooseLayer merged = chosen.empty() ? nullptr : Compose(site, chosen);
    if (!merged)
        return false;
    const int32_t current = site.CurrentIndex();
    SetPropertyOf(merged, kLayerCoverageLock, 0);
    // That chosen is not empty means here that current - 1 exists. The lower layer's mark wins;
    // the current one's is used only when that is 0.
    if (mode == LayerMerge::kDown) {
        const int32_t lowerMark = PropertyOf(site.Layer(current - 1), kLayerMergeMark);
        SetPropertyOf(merged, kLayerMergeMark,
                      lowerMark ? lowerMark : PropertyOf(site.CurrentLayer(), kLayerMergeMark));
    }

    // It takes the place of the current layer.
    const auto below = static_cast<int32_t>(std::ranges::lower_bound(chosen, current) - chosen.begin());
    PictureEdit edit(site);
    // Kept before and after the layers change, since the change can move the current index, for
    // example from 4 to 2.
    edit.KeepProperty(kPictureCurrentLayer);
    // From the top down, because each removal shifts the layers above it.
    for (auto index = chosen.rbegin(); index != chosen.rend(); ++index)
        edit.RemoveLayer(*index);
    // below is how many chosen layers lie under the current one. With 1, 3 and 4 chosen and 4
    // current it is 2, so the merged layer goes to 4 - 2 = 2.
    edit.InsertLayer(current - below, std::move(merged));
    edit.KeepProperty(kPictureCurrentLayer);
    edit.Record(kClassMergeLayersTool, {.kind = ChangeKind::kPicture, .flag = 0});
    if (mode != LayerMerge::kAllWithoutRedraw)
        site.Redraw();
    return true;
}

struct MergeLayersTool : ToolClass<MergeLayersTool, kClassMergeLayersTool> {
    Word Answer(const Call& call) {
        if (call.message != kToolApply)
            return call.Base();
        const Site site = Site::OfControl(call.A(kToolApply));
        const auto* mode = ParamsOf<LayerMerge>(call);
        return site && mode && MergeLayers(site, *mode);
    }
};

const ModuleClasses<MergeLayersTool> classes;

} // namespace
} // namespace tools
