// The operations that reshape the selection or paint along its edge.
#include "ops/selection/selection.h"
#include "tools/ops/edit_class.h"

#include <algorithm>

namespace tools {
namespace {

// The three reshaping operations differ only in the function passed as a template argument. A
// floating layer is merged first. When the function answers null, the selection stays as it was
// and nothing is recorded.
template <uint32_t id, auto reshape>
bool Reshape(const Site& site, const int32_t& pixels) {
    PictureEdit edit(site);
    if (!site.Selection() || !edit.MergeFloat())
        return false;
    LooseLayer selection(reshape(site.Selection(), &pixels, HostProgress(site.control).Range(), nullptr));
    if (!selection)
        return false;
    edit.SetSelection(std::move(selection));
    edit.Record(id, kSelectionStep);
    return true;
}

template <uint32_t id, auto reshape>
using ReshapeClass = EditClass<id, Reshape<id, reshape>>;

// How far the stroke reaches beyond the selection; negative for a position that there is not.
int32_t MarginOf(const StrokeOperParams& params) {
    // Position 0 reaches half the width beyond the edge, 1 nothing and 2 the whole width. Width 5
    // thus gives 2, 0 or 5, and width 500 counts as 120.
    constexpr int32_t kWidest = 120;
    const int32_t width = std::clamp(params.width, 1, kWidest);
    const int32_t margins[] = {width / 2, 0, width};
    return params.position >= 0 && params.position < std::ssize(margins) ? margins[params.position] : -1;
}

// Answers the layer as it now lies in the picture.
ZelLayer* Stroke(const Site& site, const StrokeOperParams& params) {
    const int32_t margin = MarginOf(params), index = site.CurrentIndex();
    if (margin < 0 || !site.Selection() || !site.Layer(index))
        return nullptr;
    PictureEdit edit(site);
    const bool hasFloat = zelLayerGetFloat(site.Layer(index), nullptr);
    if (hasFloat && !edit.ReplaceLayer(index, MergedWithFloat(site.Layer(index))))
        return nullptr;

    // Fetched again, because merging the float has put another layer at this index.
    ZelLayer* layer = site.Layer(index);
    const RECT rect = RectOf(layer);
    // Both steps keep the whole of the layer's own rectangle, even a part outside the picture, so
    // growing never crops it. Only the added area is cut to the picture, and only when there was
    // no float.
    RECT needed = Unite(rect, Inflated(RectOf(site.Selection()), margin, margin));
    if (!hasFloat)
        needed = Intersect(needed, Unite(rect, site.PictureRect()));
    // Owns the enlarged copy, which must live until the stroke has been made from it.
    LooseLayer grown;
    if (!AreEqual(needed, rect)) {
        grown = CopyLayerToRect(layer, needed, nullptr, kWhite);
        layer = grown;
    }

    const StrokeParams stroke = {params.width, params.position, params.color, params.opacity,
                                 site.Selection()};
    LooseLayer stroked(zopSelectStroke(layer, &stroke, HostProgress(site.control).Range(), nullptr));
    TurnTextIntoPixels(stroked);
    if (!edit.ReplaceLayer(index, std::move(stroked)))
        return nullptr;
    edit.Record(kClassSelectStrokeOper, {.kind = ChangeKind::kPicture, .isAlwaysRecorded = true});
    // Looked up by index, since the stroked layer was handed over to the edit above.
    return site.Layer(index);
}

const ModuleClasses<ReshapeClass<kClassSelectSmoothOper, zopSelectSmooth>,
                    ReshapeClass<kClassSelectExpandOper, zopSelectExpand>,
                    ReshapeClass<kClassSelectBorderOper, zopSelectBorder>,
                    EditClass<kClassSelectStrokeOper, Stroke, true, false>>
    classes;

} // namespace
} // namespace tools
