// Private: which layers of a picture can be seen where, so that nothing hidden is drawn.
#pragma once

#include "imaging/view/view.h"

// A rectangle whose lowest visible layer is at a position; 0 where something may shine through all layers.
struct VisiblePart {
    RECT rect;
    int32_t firstPosition;
};

// Parts that cover an area of the view's picture together, in zoomed picture coordinates.
std::vector<VisiblePart> VisibleParts(const CView& view, const RECT& area);

// The picture at the view's zoom.
RECT ZoomedPicture(const CPicture& picture, ZoomFactor zoom);
