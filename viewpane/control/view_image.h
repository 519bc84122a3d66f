// Private: an image of the skin that has no pixels of its own. It hands out those of the cache of a view, or
// of the cache's mask, one block at a time.
#pragma once

#include "viewpane/viewpane.h"

namespace viewpane {

class ViewImage : public ZelClass<ViewImage, kClassViewImage, kClassImage> {
public:
    ViewImage() = default;
    ViewImage(const ViewImage& other);

    Word Handle(const Call& call);

private:
    bool IsMask() const { return !Inherited(kImageIsColor); }
    RECT Area() const;
    bool Lock(const PixelAccess& access) const;
    RunKind Run(POINT from, int32_t* length) const;
    int32_t RowsFrom(int32_t y) const;

    ZelLayer* layer_ = nullptr; // the view's; a mask without one is opaque
    ElementLink control_;
};

// Gives an element the look in which view images show: a colour and a mask, both unbound.
void GiveViewImages(ZelObject element);

// Has the look of the element show a cache and its mask; null shows nothing.
void BindViewImages(ZelObject element, ZelLayer* cache, ZelObject control);

} // namespace viewpane
