// Private: the tool that drags the selected pixels, or whole layers, to another place.
#pragma once

#include "viewpane/picture_edits.h"

namespace viewpane {

class DragStep;

class SelectionDragTool : public ZelClass<SelectionDragTool, kClassSelectionDragTool, kClassTool> {
public:
    SelectionDragTool();
    SelectionDragTool(const SelectionDragTool& other);
    ~SelectionDragTool();

    Word Handle(const Call& call);

private:
    void MoveByCode(bool cuts, POINT distance);
    bool Begin(POINT point);
    bool Move(POINT point);
    bool End(POINT point);
    void Abandon();

    POINT InPicture(POINT point) const;
    bool IsPictureThere() const;

    bool picksLayer_ = false;
    bool copies_ = false;
    bool isByCode_ = false; // no capture, and points are those of the picture

    bool isDragging_ = false;
    ElementLink element_;
    ZelPicture* picture_ = nullptr;
    POINT pressed_ = {};             // as it came
    POINT start_ = {};               // in the picture
    std::unique_ptr<DragStep> step_; // from the first move on
};

} // namespace viewpane
