/*
 * Lays evenly spaced lines over the picture area of an image control. Create clears the former
 * grid, loads the mask and adds an element for each line; PlaceChildren then works out their
 * places from the target's preview rectangle.
 */
#include "app/result/printing/grid_overlay.h"

#include "app/shell/base/display_scale.h"
#include "app/shell/windows/elements.h"
#include "app/view/image_controls.h"
#include "platform/rects.h"

bool CGridOverlay::Create(const ImageControl& target, int horizontalLines, int verticalLines) {
    Clear();
    // One direction may have no lines, but not both. On failure the former grid is already gone.
    if ((horizontalLines < 1 && verticalLines < 1) || !LoadMask(target))
        return false;
    target_ = target;
    // The shades that come with the mask are hidden, so that just the lines lie over the picture.
    for (ZelObject shade : MaskShades())
        SetElementVisible(shade, false);
    for (int i = 0; i < horizontalLines; i++)
        horizontal_.push_back(AddLine(true));
    for (int i = 0; i < verticalLines; i++)
        vertical_.push_back(AddLine(false));
    return true;
}

void CGridOverlay::Clear() {
    RemoveMask();
    horizontal_.clear();
    vertical_.clear();
    target_.Reset();
}

void CGridOverlay::PlaceChildren() {
    const RECT area = PreviewRectOf(target_);
    const int32_t line = Scaled(1);
    // Two lines make three rows, so the divisor is never 0. A height of 301 gives steps of 100,
    // and the last row gets the pixel left over.
    const int32_t rowHeight = HeightOf(area) / static_cast<int32_t>(horizontal_.size() + 1);
    const int32_t columnWidth = WidthOf(area) / static_cast<int32_t>(vertical_.size() + 1);
    int32_t y = area.top, x = area.left;
    for (ZelObject element : horizontal_) {
        y += rowHeight;
        SetElementRect(element, {area.left, y, area.right, y + line}, false);
    }
    for (ZelObject element : vertical_) {
        x += columnWidth;
        SetElementRect(element, {x, area.top, x + line, area.bottom}, false);
    }
}
