/*
 * SetStep() turns a step into a zoom measured from the present fit, applies it to the image
 * control and then moves the navigator's marquee to match. Moves go both ways: the navigator's
 * callback centres the control, and panning in the control sets the marquee. The control stays in
 * the window after this object, so the destructor takes back its callback and picture.
 */
#include "app/result/full_screen/full_screen_view.h"

#include "app/shell/pictures/fitting.h"
#include "app/shell/pictures/picture_layers.h"
#include "app/shell/windows/elements.h"
#include "app/view/image_controls.h"
#include "platform/numbers.h"
#include "skin/engine/element_calls.h"
#include "viewpane/viewpane.h"

#include <algorithm>

// For a fit of 0.25, step 4 gives 0.25 + 0.75 / 8 * 4 = 0.625, or 6250; step 12 gives 12 / 8 =
// 1.5, or 15000.
int32_t ZoomOfStep(int step, double fit) {
    const double zoom = step < 0                 ? 1
                        : fit >= 1               ? fit + fit / kLastZoomStep * step
                        : step < kActualZoomStep ? fit + (1 - fit) / kActualZoomStep * step
                                                 : double{1} * step / kActualZoomStep;
    return ToInt(zoom * kZoomStepDenominator);
}

CFullScreenView::CFullScreenView(ZelObject root, ZelObject picture)
    : control_(FindIn<kClassImageControl>(root, "imgc_imagcontrol")), picture_(ObjectRef::Keep(picture)),
      navigator_(FindIn(root, "cata_browser")) {
    ZelObject tools = nullptr;
    Send(control_, kImageControlGetToolList, 0, &tools);
    if (!tools)
        SetUpImageControl(control_);
    Send(control_, kImageControlSetCallback, this, &OnImageControlNotify);
    SetElementVisible(control_, true);
    Send(root, kElementRedraw);
    Send(control_, kImageControlSetPicture, picture);
    navigator_.SetPicture(picture);
    navigator_.SetChangeCallback([this] { CentreViewOn(control_, navigator_.GetMarqueeRect()); });
    SetStep(0);
}

CFullScreenView::~CFullScreenView() {
    navigator_.Show(false);
    SetElementVisible(control_, false);
    Send(control_, kImageControlSetCallback);
    Send(control_, kImageControlSetPicture);
}

void CFullScreenView::ZoomStep(int direction) {
    // The lower bound is -1 only while the step is already there: ShowActualSize() can lead to it,
    // zooming out from the fit cannot.
    SetStep(std::clamp(step_ + direction, std::min(step_, 0), kLastZoomStep));
    PointerMoved();
}

double CFullScreenView::Fit() const {
    SIZE size = PictureSize(picture_);
    // Worked out anew each time, so after a resize the same step gives a new zoom.
    return FitSizeInto(size, UsableAreaOf(control_));
}

void CFullScreenView::SetStep(int step) {
    step_ = step;
    if (step == 0)
        FitImageControl(control_);
    else
        ZoomImageControl(control_, ZoomOfStep(step, Fit()), kZoomStepDenominator);
    RedrawImageControl(control_);
    navigator_.Show(CanZoomOut());
    // Read after the zoom, which changes the visible part.
    navigator_.SetMarqueeRect(VisiblePartOf(control_));
}

void CFullScreenView::PointerMoved() {
    RefreshPanCursor(control_, CanZoomOut());
}

void CFullScreenView::SyncNavigator() {
    navigator_.Redraw();
}

int CFullScreenView::OnImageControlNotify(ZelObject, uint32_t code, intptr_t, intptr_t, intptr_t user) {
    CFullScreenView& self = *reinterpret_cast<CFullScreenView*>(user);
    if (code == kNotifyViewPlaced)
        FollowZoom(self.control_);
    else if (TrackPanning(self.control_, code, self.CanZoomOut()))
        self.navigator_.SetMarqueeRect(VisiblePartOf(self.control_));
    return 0;
}
