/*
 * Shows a small copy of a picture in a box, with the document's frame and texts over it and a
 * marquee for the part in view. SetPicture shapes the box to the picture and lays the marquee over
 * the whole of it. Drawing waits until the box is visible: Redraw does nothing before that, and
 * Show calls it once the state has changed. The marquee's rectangle is in pixels of the large
 * picture.
 */
#include "app/view/preview_control.h"

#include "app/shell/base/display_scale.h"
#include "app/shell/pictures/picture_layers.h"
#include "app/shell/windows/elements.h"
#include "app/view/image_controls.h"
#include "app/view/overlays/document_overlays.h"
#include "platform/numbers.h"
#include "platform/rects.h"
#include "skin/engine/element_calls.h"
#include "viewpane/viewpane.h"

namespace {

// The longest edge of the outer box, before Scaled.
constexpr int kLargestBox = 150;
constexpr int kSmallestBox = 50;

SIZE InsetSizeOf(ZelObject element) {
    const RECT insets = InsetsOf(element);
    return {insets.left + insets.right, insets.top + insets.bottom};
}

} // namespace

CPreviewControl::CPreviewControl(ZelObject container)
    : container_(ObjectRef::Keep(container)), frame_(FindIn(container, "vcata")),
      thumbnail_(FindIn<kClassImageControl>(container, "imgc_imagcontrolsm")),
      overlays_(std::make_unique<CDocumentOverlays>(thumbnail_,
                                                    FindIn<kClassImageControl>(container, "imgc_bordersm"),
                                                    FindIn<kClassImageControl>(container, "imgc_textsm"))) {
    Send(thumbnail_, kImageControlSetDrawnBySkin, 1);
    Send(thumbnail_, kImageControlUseScrollBars, 0);
}

CPreviewControl::~CPreviewControl() {
    // The body runs before the members go, so the control drops the picture while picture_ still
    // holds it.
    Send(thumbnail_, kImageControlSetPicture);
}

void CPreviewControl::SetPicture(ZelObject picture) {
    // Compares the object, not its pixels: after a change to the pixels Redraw is the call to
    // make.
    if (picture == picture_)
        return;
    marquee_.Detach();
    Send(thumbnail_, kImageControlSetPicture);
    picture_ = ObjectRef::Keep(picture);
    overlays_->SetPicture(picture);
    const SIZE size = PictureSize(picture);
    // SizeBox divides by both sides. The box then keeps its former size and has no marquee.
    if (size.cx < 1 || size.cy < 1)
        return;
    SizeBox();
    marquee_.Attach(thumbnail_, RectAt({}, size));
    marquee_.SetFixed();
    Redraw();
}

void CPreviewControl::SizeBox() {
    const SIZE picture = PictureSize(picture_);
    const SIZE outer = InsetSizeOf(container_), inner = InsetSizeOf(frame_);
    const double box = Scaled(kLargestBox);
    // The smaller ratio, so that both sides fit after the insets. With a box of 150, outer insets
    // of 10 and inner ones of 4, 136 pixels remain. A picture of 1088 by 544 gets min(0.125, 0.25)
    // = 0.125, a frame of 136 + 1 + 4 = 141 by 68 + 1 + 4 = 73, and a container of 151 by 83.
    const double scale =
        std::min((box - outer.cx - inner.cx) / picture.cx, (box - outer.cy - inner.cy) / picture.cy);
    const SIZE frame = {ToInt(picture.cx * scale + 1) + inner.cx, ToInt(picture.cy * scale + 1) + inner.cy};
    // A long, flat picture would make the container very thin: 1088 by 8 gives a height of 16 with
    // the same insets, which is raised to 50.
    const SIZE container = {std::max(Scaled(kSmallestBox), frame.cx + outer.cx),
                            std::max(Scaled(kSmallestBox), frame.cy + outer.cy)};
    Send(frame_, kElementSetSpec, 0, &frame);
    Send(container_, kElementSetSpec, 0, &container);
}

// The small picture is only made while it shows.
void CPreviewControl::Redraw() {
    if (!picture_ || !(StateOf(container_) & kStateVisible))
        return;
    SIZE size = {};
    // The size that SizeBox stored in the container is requested here, since SizeBox may have run
    // while it was hidden.
    Send(container_, kElementGetSpec, 0, &size);
    Send(container_, kElementSetRequestedSize, 0, &size);
    Send(container_, kElementRedraw);
    Send(thumbnail_, kImageControlSetPicture, picture_);
    Send(thumbnail_, kImageControlSetFitMode, FitMode::kFit); // smooth, however small the picture is
    RedrawImageControl(thumbnail_);
    overlays_->Refresh();
    marquee_.Redraw();
}

void CPreviewControl::Show(bool visible) {
    if (visible == static_cast<bool>(StateOf(container_) & kStateVisible))
        return;
    // Has to come before Redraw, which returns at once for a hidden container.
    SetElementVisible(container_, visible);
    Redraw();
}

bool CPreviewControl::Covers(POINT point) const {
    return Send(container_, kElementIsVisible) && Contains(GetElementRect(container_), point);
}

void CPreviewControl::SetMarqueeRect(const RECT& rect) {
    marquee_.SetRect(rect);
}

void CPreviewControl::AttachDocument(CResultDoc* document) {
    overlays_->Attach(document, true);
}

void CPreviewControl::DetachDocument() {
    overlays_->Detach();
}
