// The tool that repairs a red blemish with one click.
#include "tools/base/row_painting.h"
#include "tools/base/tool_class.h"
#include "tools/select/dragging.h"
#include "tools/spots/red_spots.h"

namespace tools {
namespace {

bool RepairSpotAtPoint(const Site& site, POINT inView) {
    if (!site.Accepts(site.Depth() == kPixel24))
        return false;
    const int32_t index = site.CurrentIndex();
    const brushes::LayerPlace place = brushes::UppermostAt(site.picture, index);
    ZelLayer* layer = place.In(site.picture);
    const POINT point = site.ToPicture(inView);
    if (DepthOf(layer) != kPixel24 || !Contains(site.PictureRect(), point))
        return false;
    // The search comes before the edit, so that a click that finds no spot does not turn a text
    // layer into pixels.
    auto patch = RepairedSpotAt(layer, point);
    if (!patch)
        return false;

    PictureEdit edit(site);
    if (!place.isFloating && IsTextLayer(layer) &&
        !edit.ReplaceLayer(index, CopyForPainting(layer, site.picture, false)))
        return false;
    patch->keepsGaps = true;
    // The layer is looked up again because ReplaceLayer may just have put another one in its
    // place. The swap leaves the old pixels in the patch, which is what the step needs for undo;
    // handing the patch over before the swap would store the repaired ones.
    patch->SwapWith(place.In(site.picture));
    edit.Add(brushes::PatchExchange{place, RectOf(layer), std::move(*patch)});
    // Hosts know this step by the class of the marquee.
    edit.Record(kClassMarqueeSelectTool, {.kind = ChangeKind::kLayer, .layerIndex = index});
    site.Redraw();
    return true;
}

struct SpotRepairTool : ToolClass<SpotRepairTool, kClassSpotRepairTool> {
    Word Answer(const Call& call) {
        if (call.message == kToolSetParams)
            return control.Set(call.A(kToolSetParams)) && control.Get().CurrentLayer();
        if (call.message != kToolPointerDown)
            return call.Base();
        // A click without a spot and a failed edit end in the same notification, and the press
        // counts as handled either way.
        if (const Site site = control.Get(); !site || !RepairSpotAtPoint(site, PointerOf(call)))
            NotifyHost(site.control, kNotifyNothingToRepair);
        return 1;
    }

    GivenControl control;
};

const ModuleClasses<SpotRepairTool> classes;

} // namespace
} // namespace tools
