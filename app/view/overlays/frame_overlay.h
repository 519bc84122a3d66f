// Shows the frame of the document on an image control of its own, which lies over that of the picture.
#pragma once

#include "app/view/overlays/result_document.h"
#include "outside/zelbase/zelbase.h"

class CFrameOverlay : public CDocObserver {
public:
    ~CFrameOverlay() override;

    // The image control that it draws into.
    void SetElement(ZelObject control);
    // The one whose size it takes; without one, its own.
    void SetFollowedControl(ZelObject control) { followed_ = control; }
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

    ObjectRef control_;
    ZelObject followed_ = nullptr;
    ObjectRef picture_;
    ObjectRef canvas_; // the picture that the control shows
    POINT origin_ = {};
    int32_t numerator_ = 1, denominator_ = 1;
};
