/*
 * CylinderSourceOf() copies the picture into memory once, and the viewer draws its frames from
 * that copy. A drag sets a speed, the timer adds it to at_, and RenderView() corrects at_, renders
 * into output_ and writes that into the picture the control shows. Resize() makes picture, buffer
 * and projection together, since they share one size; a zoom step goes the same way.
 */
#include "app/result/full_screen/pano_viewer.h"

#include "app/shell/base/cursors.h"
#include "app/shell/pictures/layers.h"
#include "app/shell/pictures/picture_layers.h"
#include "app/shell/windows/elements.h"
#include "app/view/image_controls.h"
#include "platform/numbers.h"
#include "platform/rects.h"
#include "platform/system/memory.h"
#include "skin/engine/element_calls.h"
#include "viewpane/viewpane.h"

namespace {

// A power of two, so repeated steps add up exactly and zooming out lands on 1 again.
constexpr double kZoomStep = 0.125;
constexpr double kZoomLimit = 3; // never reached

} // namespace

CylinderSource CylinderSourceOf(ZelObject picture, int32_t fullTurn) {
    CylinderSource source = {PictureSize(picture), fullTurn, {}};
    const ptrdiff_t stride = RowStride<ptrdiff_t>(source.size.cx);
    // Running out of memory is told by null rows, not by an exception; the caller has to look.
    source.rows.reset(new (std::nothrow) uint8_t[stride * source.size.cy]);
    if (!source.rows)
        return source;
    PreferLargePages(source.rows.get(), stride * source.size.cy);
    // Render() wants the bottom row first, so the target starts at the last row in memory and the
    // negative stride goes back from there: of 60 rows, the top one lands in the 60th.
    const LayerBitsRecord rows = {.data = &source.rows[stride * (source.size.cy - 1)],
                                  .rect = RectAt({}, source.size),
                                  .stride = static_cast<int32_t>(-stride)};
    if (!Send(picture, kPictureReadBits, 0, &rows))
        source.rows.reset();
    return source;
}

// at_ reads the member source_, since the parameter has been moved from; source_ must therefore be
// declared before it.
CPanoViewer360::CPanoViewer360(ZelObject root, CylinderSource source)
    : container_(ObjectRef::Keep(FindIn(root, "cata_360"))),
      control_(FindIn<kClassImageControl>(root, "imgc_imagcontrol360")),
      source_(std::move(source)), at_{source_.size.cx / 2, 0} {
    Send(control_, kImageControlSetDrawnBySkin, 1);
    Send(control_, kImageControlUseScrollBars, 0);
    Send(control_, kImageControlSetCallback, this, &OnImageControlNotify);
    Send(control_, kElementSetHandler, &OnTimer, Word(this));
    SetElementVisible(container_, true);
    Send(root, kElementRedraw);
    Resize();
}

CPanoViewer360::~CPanoViewer360() {
    // Also gives up the capture, which would otherwise stay with a control that no longer listens.
    StopTurning();
    SetElementVisible(container_, false);
    Send(control_, kElementSetHandler);
    Send(control_, kImageControlSetCallback);
    Send(control_, kImageControlSetPicture);
}

void CPanoViewer360::Resize() {
    const SIZE size = SizeOf(control_);
    if (size.cx < 1 || size.cy < 1)
        return;
    ObjectRef picture = WrapImageInPicture(MakeLayer(RectAt({}, size), kPixel24));
    Send(control_, kImageControlSetPicture, picture);
    // The former picture is let go only now, when the control has the new one.
    picture_ = std::move(picture);
    output_.resize(RowStride<size_t>(size.cx) * size.cy);
    projection_.emplace(source_.size, size, zoom_, source_.fullTurn);
    RenderView();
}

bool CPanoViewer360::CanZoomIn() const {
    return zoom_ + kZoomStep < kZoomLimit;
}

bool CPanoViewer360::CanZoomOut() const {
    return zoom_ - kZoomStep >= 1;
}

void CPanoViewer360::ZoomStep(int direction) {
    if (direction > 0 ? !CanZoomIn() : !CanZoomOut())
        return;
    zoom_ += direction * kZoomStep;
    Resize();
}

void CPanoViewer360::RenderView() {
    if (!projection_)
        return;
    // Written back, so that a turn held against an end does not pile up distance that the way back
    // would have to undo.
    at_ = {projection_->ColumnInside(at_.x),
           std::clamp(at_.y, -projection_->VerticalLimit(), projection_->VerticalLimit())};
    projection_->Render(source_.rows.get(), at_, output_.data());
    const SIZE size = PictureSize(picture_);
    const LayerBitsRecord rows = {
        .data = output_.data(), .rect = RectAt({}, size), .stride = RowStride(size.cx)};
    Send(Send(picture_, kPictureGetLayer, 1), kLayerWriteBits, 0, &rows);
    RedrawImageControl(control_);
}

// ---- Turning

int CPanoViewer360::OnImageControlNotify(ZelObject, uint32_t code, intptr_t, intptr_t input, intptr_t user) {
    if (code == kToolPointerDown.code || code == kToolPointerMove.code || code == kToolPointerUp.code)
        reinterpret_cast<CPanoViewer360*>(user)->OnPointer(code, *reinterpret_cast<const POINT*>(input));
    return 0;
}

void CPanoViewer360::OnPointer(uint32_t code, POINT point) {
    if (code == kToolPointerDown.code) {
        press_ = point;
        Zel0SetGValue(kSlotCapture, control_);
        Send(control_, kTimerStart, 1);
    } else if (code == kToolPointerUp.code) {
        StopTurning();
    } else if (Zel0GetGValue(kSlotCapture) == control_) {
        // What each tick adds, half the distance from the press: 30 pixels to the right give 15
        // columns, a single pixel gives 0.
        speed_ = {(point.x - press_.x) / 2, (point.y - press_.y) / 2};
    }
    SetDirectionCursor();
}

void CPanoViewer360::StopTurning() {
    speed_ = {};
    Send(control_, kTimerStop);
    // Another element's capture is left alone: the window calls this on losing the focus, whether
    // a turn is going on or not.
    if (Zel0GetGValue(kSlotCapture) == control_)
        Zel0SetGValue(kSlotCapture, nullptr);
}

intptr_t CPanoViewer360::OnTimer(ZelObject, uint32_t code, intptr_t, intptr_t user) {
    CPanoViewer360& self = *reinterpret_cast<CPanoViewer360*>(user);
    // A pointer held where it was pressed costs no frame.
    if (code == kNotifyTimer && (self.speed_.x != 0 || self.speed_.y != 0)) {
        self.at_ = {self.at_.x + self.speed_.x, self.at_.y + self.speed_.y};
        self.RenderView();
        self.SetDirectionCursor();
    }
    return 0;
}

void CPanoViewer360::SetDirectionCursor() const {
    constexpr int kCursors[3][3] = {{kCursorTurnLeftUp, kCursorTurnUp, kCursorTurnRightUp},
                                    {kCursorTurnLeft, kCursorTurnHeld, kCursorTurnRight},
                                    {kCursorTurnLeftDown, kCursorTurnDown, kCursorTurnRightDown}};
    const auto third = [](int32_t speed) { return speed < 0 ? 0 : speed == 0 ? 1 : 2; };
    const bool isAtVerticalLimit = !projection_ || std::abs(at_.y) >= projection_->VerticalLimit();
    // At the limit a slanting drag gets the plain left or right arrow; with a limit of 0 that
    // holds for the whole turn.
    const int row = isAtVerticalLimit && speed_.x != 0 ? 1 : third(speed_.y);
    const bool isHeld = Zel0GetGValue(kSlotCapture) == control_;
    SetAppCursor(isHeld ? kCursors[row][third(speed_.x)] : kCursorTurnReady, GetControlWindow(control_));
}
