/*
 * Works out the next selection from the old one and a new shape, then merges any floating layer,
 * and only when both have succeeded sets the selection and records the step, so an early false
 * leaves nothing recorded.
 */
#include "tools/select/selection_change.h"

#include "ops/selection/selection.h"

namespace tools {
namespace {

LooseLayer Combined(ZelLayer* selection, LooseLayer shape, SelectCombineMode mode) {
    using enum SelectCombineMode;
    if (!selection || mode == kReplace)
        return shape;
    // Without a shape, an intersection or a subtraction from the shape is empty, and the null
    // result clears the selection. Adding and subtracting go on to the operation, which leaves the
    // old selection as it was.
    if (!shape && mode != kAdd && mode != kSubtract)
        return nullptr;
    if (mode == kSubtractFromShape)
        return LooseLayer(zopSelectOperation(shape, selection, kMasksSubtract));
    return LooseLayer(zopSelectOperation(selection, shape, static_cast<int32_t>(mode)));
}

} // namespace

bool ChangeSelection(const Site& site, PictureEdit& edit, LooseLayer shape, SelectCombineMode mode,
                     uint32_t creatorClass) {
    if (!shape && !site.Selection())
        return false;
    LooseLayer selection = Combined(site.Selection(), std::move(shape), mode);
    const bool hasFailed = !selection && mode == SelectCombineMode::kAdd; // a sum is never empty
    if (hasFailed || !edit.MergeFloat())
        return false;
    edit.SetSelection(std::move(selection));
    edit.Record(creatorClass, kSelectionStep);
    return true;
}

} // namespace tools
