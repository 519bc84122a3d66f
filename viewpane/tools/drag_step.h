// Private: what one drag of the selection does to a picture, from its first move to its end in the history.
#pragma once

#include "viewpane/picture_edits.h"

namespace viewpane {

class DragStep : public UndoStep {
public:
    struct Grip {
        POINT point;        // in the picture
        bool picksLayer;    // the topmost one at the point, instead of the current one
        bool copies;        // the layer keeps the selected pixels
        bool isOnSelection; // wherever the point is
    };

    // Chooses what is to move, makes its layer the current one, and lifts the selection where that moves.
    DragStep(ZelPicture* picture, const Grip& grip);

    POINT Distance() const { return distance_; }
    void MoveTo(POINT distance);

    // Hands it to the history, as a part of the drag before it where that moved the same things.
    static void Record(ZelObject picture, std::unique_ptr<DragStep> step);

    void Run(int32_t operation, ActionRecord& head) override;

private:
    bool LiftOrKeepFloat(const Grip& grip);
    void Shift(int32_t dx, int32_t dy) const;
    bool GoesOnWith(const DragStep& next) const;

    ZelPicture* const picture_;
    int32_t otherIndex_;          // the picture's current one in the state that it is not in
    int32_t index_;               // of the layer that was gripped
    std::vector<int32_t> layers_; // these move with their floating layers; without any, that of index_ alone
    LayerReplacements replacements_;
    POINT distance_ = {};
};

} // namespace viewpane
