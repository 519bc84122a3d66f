/*
 * Draws three marks as layers of an overlay picture and lets the user drag them. The marks are
 * kept in pixels of the picture underneath, and PlaceMarkLayers converts them for the view after
 * each change, so zooming or scrolling never alters them. A drag runs from OnButtonDown to
 * OnButtonUp while the control holds the mouse capture; GiveUpDrag undoes it if the capture is
 * lost.
 */
#include "app/workflow/seams/mark_overlay.h"

#include "app/shell/base/cursors.h"
#include "app/shell/base/display_scale.h"
#include "app/shell/base/folders.h"
#include "app/shell/base/texts.h"
#include "app/shell/pictures/layers.h"
#include "app/shell/pictures/picture_files.h"
#include "app/shell/pictures/picture_layers.h"
#include "app/view/image_controls.h"
#include "platform/rects.h"
#include "viewpane/viewpane.h"

#include <algorithm>

namespace {

constexpr int32_t kOpaque = 255, kFaint = 80;
constexpr double kLargeMarksFrom = 1.5; // display scale

} // namespace

void CMarkOverlay::SetMarks(const Marks& marks) {
    marks_ = marks;
    PlaceMarkLayers();
}

void CMarkOverlay::Refresh() {
    // Kept in a variable so that both calls run at each refresh; joined in one condition, the
    // first could keep the second from running.
    const bool hasMoved = FollowTag();
    if (!FitPicture() && !hasMoved)
        return;
    if (ItemCount() == 0)
        LoadMarkLayers();
    PlaceMarkLayers();
}

void CMarkOverlay::LoadMarkLayers() {
    const char16_t* ending = DisplayScale() >= kLargeMarksFrom ? u"-large.psd" : u".psd";
    for (int number = 1; number <= kMarkCount; number++) {
        const ObjectRef file = LoadPictureFromPath(
            GetProgramFolder() + u"UI/mark" + NumberText(number) + ending, nullptr, false);
        // Inserted by number, because PlaceMarkLayers and MarkAt count on layer i + 1 being mark
        // i.
        InsertLayer(GetPicture(), ObjectRef::Take(Send(file, kPictureRemoveLayer, 1)));
    }
}

// A mark whose tip is out of view is faint.
void CMarkOverlay::PlaceMarkLayers() {
    const RECT view = PreviewRectOf(GetTag());
    for (int i = 0; i < kMarkCount; i++) {
        const ZelObject layer = Send(GetPicture(), kPictureGetLayer, i + 1);
        const POINT tip = ImageToView(marks_[i]);
        RECT rect = {};
        Send(layer, kLayerGetRect, 0, &rect);
        // Moves by the distance from the layer's present corner, so repeated calls don't add up.
        // From corner (10, 10) to tip (25, 5) it is (15, -5).
        MoveLayerBy(layer, tip.x - rect.left, tip.y - rect.top);
        Send(layer, kLayerSetOpacity, Contains(view, tip) ? kOpaque : kFaint);
    }
    Redraw();
}

int CMarkOverlay::MarkAt(POINT point) const {
    return Contains(RectAt({}, PictureSize(GetPicture())), point) ? HitTestItem(point) - 1 : -1;
}

bool CMarkOverlay::IsDragging() const {
    // A drag can outlive its capture until GiveUpDrag is called, so both are checked.
    return drag_ && Zel0GetGValue(kSlotCapture) == GetTag();
}

bool CMarkOverlay::OnButtonDown(uint32_t, POINT point) {
    drag_.reset();
    if (MarkAt(point) < 0)
        return false;
    selected_ = MarkAt(point);
    drag_ = {marks_[selected_], ViewToImage(point)};
    Zel0SetGValue(kSlotCapture, GetTag());
    return true;
}

bool CMarkOverlay::OnMouseMove(uint32_t, POINT point) {
    if (!IsDragging()) {
        const bool isOverMark = !Zel0GetGValue(kSlotCapture) && MarkAt(point) >= 0;
        if (isOverMark)
            SetAppCursor(kCursorMovePoint);
        return isOverMark;
    }
    SetAppCursor(kCursorMovePoint);
    const SIZE size = PictureSize(ShownPictureOf(GetTag()));
    const POINT pointer = ViewToImage(point);
    // Reckoned from the start of the drag, so rounding doesn't build up. A mark at x 100 grabbed
    // at 104 goes to 150 when the pointer reaches 154, but stops at 119 in a picture 120 wide.
    marks_[selected_] = {std::clamp(drag_->mark.x + pointer.x - drag_->pointer.x, 0, size.cx - 1),
                         std::clamp(drag_->mark.y + pointer.y - drag_->pointer.y, 0, size.cy - 1)};
    PlaceMarkLayers();
    return true;
}

void CMarkOverlay::GiveUpDrag() {
    if (!drag_)
        return;
    marks_[selected_] = std::exchange(drag_, std::nullopt)->mark;
    PlaceMarkLayers();
}

bool CMarkOverlay::OnButtonUp(uint32_t, POINT) {
    if (!IsDragging())
        return false;
    // Cleared before the capture is released, so that a GiveUpDrag that follows finds no drag and
    // the mark stays where it was dropped.
    drag_.reset();
    Zel0SetGValue(kSlotCapture, nullptr);
    return true;
}
