// Private: the layer that a stroke paints on, which is the current one or its floating layer, and the step
// that undoes the stroke. Until the first change the picture and its history stay as they are. Places are in
// picture coordinates.
//
// A layer that cannot take paint as it is (text, too small, without blocks, without a mask to erase in) gives
// its place to a copy that can. Undo then exchanges the two layers; otherwise it exchanges the touched tiles.
#pragma once

#include "tools/base/site.h"
#include "tools/brushes/saved_blocks.h"

#include <functional>

namespace tools::brushes {

struct StrokeNeeds {
    bool growsLayer = false; // to cover the picture
    bool needsMask = false;
    bool isAlwaysRecorded = true;
};

class PaintContext {
public:
    PaintContext(const Site& site, uint32_t toolClass, StrokeNeeds needs);

    ZelObject Control() const { return control_; }
    ZelLayer* Layer() const { return layer_; }
    // Where the stroke can paint.
    const RECT& Reach() const { return reach_; }
    // The layer's alpha and rectangle must stay as they are.
    bool IsCoverageLocked() const { return isCoverageLocked_; }

    // False once the host has undone the stroke, or put another layer or picture in this one's place.
    bool IsIntact() const;

    // Multiplies a mask by the picture's selection.
    void CutToSelection(Patch& mask) const;

    // As the layer was before the stroke.
    LayerPatch Original(const RECT& rect) const;
    // Lets `paint` change a rectangle within the reach.
    void Change(const RECT& rect, const std::function<void(LayerPatch& live)>& paint);
    // Has the control show the changes since the last call.
    void ShowChanges();

private:
    struct StrokeRecord;

    void Prepare();
    LooseLayer PaintableCopy() const;
    void Replace(LooseLayer copy);

    ElementLink control_;
    const ObjectRef element_; // of the picture
    ZelPicture* const picture_;
    const uint32_t toolClass_;
    const LayerPlace place_;
    const bool isCoverageLocked_;
    const StrokeNeeds needs_;
    ZelLayer* layer_;
    RECT reach_;
    RECT changed_ = {};
    std::shared_ptr<SavedBlockList> saved_;
    std::shared_ptr<StrokeRecord> record_; // shared with the history, which may drop it at any time
};

} // namespace tools::brushes
