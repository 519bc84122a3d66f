/*
 * Keeps a large image control, its navigator and the zoom bar in step. Changes of zoom from the
 * bar, a new picture or a new size meet in SetZoomPosition, which sets the control first and then
 * the bar and the navigator from it. Panning in the control moves the navigator's frame, and the
 * navigator's frame moves the control. What the control reports while it repaints is put off to a
 * timer, as is the answer to a new size.
 */
#include "app/view/picture_view.h"

#include "app/shell/pictures/picture_layers.h"
#include "app/shell/windows/elements.h"
#include "app/view/image_controls.h"
#include "app/view/page_focus.h"
#include "skin/engine/element_calls.h"
#include "viewpane/viewpane.h"

CPictureView::CPictureView(ZelObject root, std::initializer_list<uint32_t> operations)
    : control_(FindIn<kClassImageControl>(root, "imgc_imagcontrol")), root_(root),
      navigator_(FindIn(root, "cata_browser")),
      zoomBar_(root, [this](int level) { SetZoomPosition(level); }) {
    SetUpImageControl(control_, operations);
    Send(control_, kImageControlSetCallback, this, &OnImageControlNotify);
    Send(control_, kElementSetHandler, &OnTimer, Word(this));
    // The other direction of UpdateNavigator: the frame was moved, and the large view follows it.
    navigator_.SetChangeCallback([this] { CentreViewOn(control_, navigator_.GetMarqueeRect()); });
}

CPictureView::~CPictureView() {
    // The control holds this object as a bare pointer in both its callback and its handler, so
    // both go before the members do.
    Send(control_, kTimerStop);
    Send(control_, kElementSetHandler);
    Send(control_, kImageControlSetCallback);
    Send(control_, kImageControlSetPicture);
}

void CPictureView::SetPicture(ZelObject picture) {
    Send(control_, kImageControlSetPicture, picture);
    // Hidden first, so that the navigator does not draw a small picture that may not be needed.
    // SetZoomPosition shows it again if the picture reaches beyond the view.
    navigator_.Show(false);
    navigator_.SetPicture(picture);
    picture_ = ObjectRef::Keep(picture);
    preview_.Reset();
    SetZoomPosition(kZoomFit);
}

void CPictureView::ShowPreview(ObjectRef preview) {
    // The control gets the new picture before the assignment below lets go of the former preview.
    Send(control_, kImageControlSetPicture, preview);
    preview_ = std::move(preview);
    ZoomImageControl(control_, 1, 1);
    RedrawImageControl(control_);
}

void CPictureView::KeepOnlyPreview() {
    // Without a preview the control still shows the picture itself, and has to let go of it too.
    if (!preview_)
        Send(control_, kImageControlSetPicture);
    navigator_.SetPicture(nullptr);
    picture_.Reset();
}

void CPictureView::RestDuring(const std::function<void()>& work) {
    // Layout is off and OnTimer returns early for as long as the work runs. It does so without
    // stopping the timer, so a new size that was noticed meanwhile is dealt with afterwards.
    Send(control_, kImageControlSetLayoutEnabled, false);
    isResting_ = true;
    work();
    isResting_ = false;
    Send(control_, kImageControlSetLayoutEnabled, true);
    Send(root_, kElementRedraw);
    Redraw();
}

void CPictureView::SetZoomPosition(int level) {
    // Measured anew each time, as the same level gives another ratio once the control's size has
    // changed.
    const PictureFit fit = FitOf(PictureSize(picture_), UsableAreaOf(control_));
    if (level == kZoomFit)
        FitImageControl(control_);
    else
        ZoomImageControl(control_, ZoomRatioOf(level, fit), kZoomDenominator);
    zoomBar_.SetLevel(level, fit);
    RedrawImageControl(control_);
    navigator_.Show(picture_ && zoomBar_.IsBeyondFit());
    UpdateNavigator();
    if (onZoomed)
        onZoomed();
}

void CPictureView::Redraw() {
    RedrawImageControl(control_);
    navigator_.Redraw();
}

void CPictureView::UpdateNavigator() {
    navigator_.SetMarqueeRect(VisiblePartOf(control_));
}

void CPictureView::FocusPage() {
    FocusPageOf(root_);
}

bool CPictureView::OnMessage(UINT message, WPARAM wParam) {
    KeepKeyboardOnPage(root_, message);
    if (!zoomBar_.OnMessage(message, wParam))
        return false;
    RefreshPanCursor(control_, zoomBar_.CanZoomOut());
    return true;
}

int CPictureView::OnImageControlNotify(ZelObject, uint32_t code, intptr_t a, intptr_t b, intptr_t user) {
    CPictureView& self = *reinterpret_cast<CPictureView*>(user);
    if (self.onNotify && self.onNotify(code, a, b))
        return 0;
    // This one comes in the middle of a repaint, when other elements must not change.
    if (code == kNotifyViewPlaced) {
        FollowZoom(self.control_);
        // The timer leads to OnTimer, outside the repaint.
        Send(self.control_, kTimerStart, 1);
    } else if (TrackPanning(self.control_, code, self.zoomBar_.CanZoomOut())) {
        self.UpdateNavigator();
    }
    return 0;
}

intptr_t CPictureView::OnTimer(ZelObject, uint32_t code, intptr_t, intptr_t user) {
    CPictureView& self = *reinterpret_cast<CPictureView*>(user);
    if (code != kNotifyTimer || self.isResting_)
        return 0;
    Send(self.control_, kTimerStop);
    // The preview stays at its actual size, so just the bar is set for the picture behind it.
    // Without a preview the same level is applied again to the new size. After KeepOnlyPreview
    // there is no picture, and onResized alone is called.
    if (self.picture_ && self.preview_)
        self.zoomBar_.SetLevel(kZoomFit, FitOf(PictureSize(self.picture_), UsableAreaOf(self.control_)));
    else if (self.picture_)
        self.SetZoomPosition(self.zoomBar_.Level());
    if (self.onResized)
        self.onResized();
    return 0;
}
