// The operations that add a layer, change its properties, and go through the history.
#include "tools/ops/edit_class.h"

namespace tools {
namespace {

bool AddNewLayer(const Site& site, const COLORREF& fill) {
    if (!site.IsGreyOrColor())
        return false;
    // Just above the current layer, or on top when the current index is past the last layer: 2 of
    // 4 gives 3, 9 of 4 gives 5.
    const int32_t index = std::min(site.CurrentIndex(), site.LayerCount()) + 1;
    PictureEdit edit(site);
    if (!edit.InsertLayer(index, NewFilledLayer(site.PictureRect(), site.Depth(), fill)))
        return false;
    edit.Record(kClassNewLayerOper, {.kind = ChangeKind::kNewLayer, .layerIndex = index});
    return true;
}

void SetLayerProperties(const Site& site, const LayerPropertiesBlock& block) {
    PictureEdit edit(site);
    if (block.currentIndex.isSet)
        edit.SetProperty(kPictureCurrentLayer, block.currentIndex.value);
    // A copy, since the block is const and belongs to the caller. The last of its 260 characters
    // is set to zero, so that a name without an end stops there.
    if (auto name = block.name; name.isSet) {
        name.value[std::size(name.value) - 1] = 0;
        edit.SetLayerProperty(block.layerIndex, kLayerName, std::to_array(name.value));
    }
    for (auto [id, setting] :
         {std::pair{kLayerOpacity, block.opacity}, std::pair{kLayerCoverageLock, block.coverageLock},
          std::pair{kLayerVisible, block.visible}})
        if (setting.isSet)
            edit.SetLayerProperty(block.layerIndex, id, setting.value);
    // Makes a step even while the picture's undo recording is off.
    edit.Record(kClassLayerPropertiesOper, {.isAlwaysRecorded = true});
}

// The result is not passed on, so with an empty history the operation still counts as done.
void Undo(const Site& site) {
    zelUndoAction(site.picture);
}

void Redo(const Site& site) {
    zelRedoAction(site.picture);
}

void DoNothing(const Site&) {}

const ModuleClasses<EditClass<kClassNewLayerOper, AddNewLayer, true>,
                    EditClass<kClassLayerPropertiesOper, SetLayerProperties>, EditClass<kClassUndoOper, Undo>,
                    EditClass<kClassRedoOper, Redo>, EditClass<kClassEmptyOper, DoNothing>>
    classes;

} // namespace
} // namespace tools
