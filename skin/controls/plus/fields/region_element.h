// Private: an element that marks where a native window lies. The surface leaves its region out when it
// paints.
#pragma once

#include "skin/controls/plus/fields.h"

struct RegionElement : ZelClass<RegionElement, kClassRegionElement, kClassElement> {
    RegionElement() = default;
    RegionElement(const RegionElement&) : ZelClass() {} // a copy has not been painted yet
    ~RegionElement();

    Word Handle(const Call& call);

private:
    void FollowClip(const RECT& clip);
    void TellPainted(const PaintRecord* painted);

    HRGN region_ = nullptr; // what shows of the element, on its surface; null until it is first painted
    HDC context_ = nullptr; // handed out, until it is given back
};
