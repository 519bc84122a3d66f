// Shows the frame of the document on an image control of its own, which lies over that of the picture.
#pragma once

#include "app/view/image_controls.h"
#include "app/view/overlays/result_document.h"

class CFrameOverlay : public CDocObserver {
public:
    ~CFrameOverlay() override;

    // The image control that it draws into.
    void SetElement(const ImageControl& control);
    // The one whose size it takes; without one, its own.
    void SetFollowedControl(const ImageControl& control) { followed_ = control; }
    // The framed picture.
    void SetPicture(ZelObject picture) { picture_ = ObjectRef::Keep(picture); }
    ZelObject GetPicture() const { return picture_; }

    // Scroll origin and zoom of the view below.
    void SetOrigin(int32_t x, int32_t y);
    void SetScale(int32_t numerator, int32_t denominator);
    void Refresh();

private:
    void OnFrameStyleChanged() override { Refresh(); }
    void OnFrameColorChanged() override { Refresh(); }
    void Render();
    ObjectRef BuildFrameImage(SIZE size) const;

    ImageControl control_;
    ImageControl followed_;
    ObjectRef picture_;
    ObjectRef canvas_; // the picture that the control shows
    POINT origin_ = {};
    int32_t numerator_ = 1, denominator_ = 1;
};
