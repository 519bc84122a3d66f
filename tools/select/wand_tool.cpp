// The wand: a click selects what looks like the pixel under it.
#include "tools/base/tool_class.h"
#include "tools/select/color_masks.h"
#include "tools/select/selection_change.h"

namespace tools {
namespace {

bool SelectAt(const Site& site, POINT press, const WandParams& params) {
    if (!site || !(site.IsGreyOrColor() || site.Depth() == kPixel16 || site.Depth() == kPixel48))
        return false;
    const POINT seed = site.ToPicture(press);
    // These checks come before the edit begins, so a press on a scroll bar or beside the picture
    // leaves even a floating layer alone.
    if (!Contains(viewpane::ViewRectOf(site.control), press) || !Contains(site.PictureRect(), seed) ||
        !site.CurrentLayer())
        return false;
    PictureEdit edit(site);
    // The float goes down before the search, so that its pixels are found as part of the layer.
    // The layer is asked for again below, as the merge may have changed it.
    if (!edit.MergeFloat())
        return false;
    const ColorSearch search = {
        site.CurrentLayer(), site.PictureRect(), seed, {params.red, params.green, params.blue}};
    LooseLayer mask = params.isContiguous ? FloodFillMask(search) : ColorMatchMask(search);
    if (!ChangeSelection(site, edit, std::move(mask), params.mode, kClassWandSelectTool))
        return false;
    site.Redraw();
    return true;
}

struct WandSelectTool : ToolClass<WandSelectTool, kClassWandSelectTool> {
    Word Answer(const Call& call) {
        switch (call.message) {
        case kToolSetParams:
            // Without usable parameters the earlier ones stay.
            if (const auto* given = ParamsOf<WandParams>(call))
                params = *given;
            return call.B(kToolSetParams) != nullptr;
        case kToolPointerDown:
            return call.B(kToolPointerDown) && SelectAt(Site::OfTool(self), PointerOf(call), params);
        }
        return call.Base();
    }

    // Kept from click to click, so one kToolSetParams serves for many presses.
    WandParams params;
};

const ModuleClasses<WandSelectTool> classes;

} // namespace
} // namespace tools
