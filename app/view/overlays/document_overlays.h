// The frame and the texts of the document together, over the image control of the picture.
#pragma once

#include "app/view/overlays/frame_overlay.h"
#include "app/view/overlays/text_overlay.h"

class CDocumentOverlays {
public:
    // Three image controls in one stack: the picture's, and the two that are drawn into.
    CDocumentOverlays(const ImageControl& below, const ImageControl& frameControl,
                      const ImageControl& textControl);
    ~CDocumentOverlays() { Detach(); }

    void Attach(CResultDoc* document, bool showPlaceholder);
    void Detach();
    // The picture that the control below shows, or null.
    void SetPicture(ZelObject picture) { frame_.SetPicture(picture); }

    // After the control below has been zoomed or scrolled.
    void FollowView();
    // After it or its picture has got another size.
    void Refresh();

    CTextOverlay& Texts() { return texts_; }

private:
    ImageControl below_;
    CResultDoc* document_ = nullptr;
    CFrameOverlay frame_;
    CTextOverlay texts_;
};
