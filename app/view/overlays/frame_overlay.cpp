/*
 * Draws the frame of a document as a picture as large as the view, and gives it to an image
 * control that stays at a zoom of 1:1. The zoom and scroll origin of the view below are therefore
 * worked into the bands here. Changes of origin, scale, style or colour rebuild the picture at
 * once, while a new picture or followed control is only stored until the next Refresh.
 */
#include "app/view/overlays/frame_overlay.h"

#include "app/shell/pictures/picture_layers.h"
#include "app/shell/windows/elements.h"
#include "app/view/image_controls.h"
#include "app/view/overlays/gdi_renderer.h"
#include "platform/rects.h"
#include "skin/engine/element_calls.h"
#include "viewpane/viewpane.h"

CFrameOverlay::~CFrameOverlay() {
    Send(control_, kImageControlSetPicture);
}

void CFrameOverlay::SetElement(const ImageControl& control) {
    Send(control_, kImageControlSetPicture);
    canvas_.Reset();
    control_ = control;
    Send(control, kImageControlSetDrawnBySkin, 1);
    Send(control, kImageControlSetFitMode, FitMode::kNone);
    Send(control, kImageControlSetZoom, 1, 1);
    Send(control, kImageControlUseScrollBars, 0);
    SetElementEnabled(control, false);
}

void CFrameOverlay::SetOrigin(int32_t x, int32_t y) {
    if (x == origin_.x && y == origin_.y)
        return;
    origin_ = {x, y};
    Refresh();
}

void CFrameOverlay::SetScale(int32_t numerator, int32_t denominator) {
    // BuildFrameImage divides by the denominator, so one below 1 is not taken over.
    if (denominator < 1 || (numerator == numerator_ && denominator == denominator_))
        return;
    numerator_ = numerator;
    denominator_ = denominator;
    Refresh();
}

void CFrameOverlay::Refresh() {
    Render();
    RedrawImageControl(control_);
}

void CFrameOverlay::Render() {
    if (!picture_ || !control_ || !document_)
        return;
    // Comes before the early return, so that a document without a frame hides the control instead
    // of leaving the last one on show.
    SetElementVisible(control_, document_->FrameStyle() != 0);
    const SIZE size = SizeOf(followed_ ? followed_ : control_);
    if (document_->FrameStyle() == 0 || size.cx < 1 || size.cy < 1)
        return;
    ObjectRef canvas = WrapImageInPicture(BuildFrameImage(size));
    // The control gets the new picture before canvas_ lets go of the old one, which it shows until
    // then.
    Send(control_, kImageControlSetPicture, canvas);
    canvas_ = std::move(canvas);
}

ObjectRef CFrameOverlay::BuildFrameImage(SIZE size) const {
    const auto scaled = [&](int32_t value) {
        return static_cast<int32_t>(int64_t{numerator_} * value / denominator_);
    };
    const RECT view = RectAt({}, size);
    FrameBands bands = BandsOfFrame(PictureSize(picture_), document_->FrameMargins());
    for (size_t i = 0; i < bands.size(); i++) {
        const RECT& band = bands[i];
        const RECT shown =
            Moved({scaled(band.left), scaled(band.top), scaled(band.right), scaled(band.bottom)}, -origin_.x,
                  -origin_.y);
        // A pixel more, so that rounding lets nothing of the picture below look out. Where it is shown
        // smaller the next pixels are mixed with what lies there.
        const int32_t more = numerator_ < denominator_ ? 2 : 1;
        // BandsOfFrame puts the top and bottom bands first. The side bands already run the full
        // height of the picture, so they are widened only sideways.
        const bool isAcross = i < 2;
        bands[i] = Intersect(Inflated(shown, more, isAcross ? more : 0), view);
    }
    return CreateCropMaskImage(view, bands, document_->FrameColor());
}
