// Private: children that share one place, and how the layout of the container around them takes them.
#pragma once

#include "skin/engine/containers/container_layout.h"

struct OverlayCell : ZelClass<OverlayCell, kClassOverlayCell, kClassContainer> {
    int32_t horizontalAlignment = 0; // 1 left, 2 right, else centred
    int32_t verticalAlignment = 0;   // 1 top, 2 bottom, else centred

    Word Handle(const Call& call);
};

// The entry of a cell. Its size rules are merged from those of its children.
class OverlayItem : public LayoutItem {
public:
    OverlayItem(ZelObject cell, bool isHorizontal, SIZE room);

    void Merge(LayoutItem& child);
    void SetSize(SIZE size, SizeStep step) override;
    void Place(POINT position, int thickness) override;

private:
    void TakeSize(SIZE size);

    std::unique_ptr<ContainerLayout> children_;
};
