/*
 * Keeps the frame and the texts of one document in step with the image control below them. Attach
 * leaves the old document before both overlays take the new one. Zoom and scroll origin are read
 * from the control below and handed to both, and Refresh does this before it redraws them.
 */
#include "app/view/overlays/document_overlays.h"

#include "app/view/image_controls.h"
#include "viewpane/viewpane.h"

CDocumentOverlays::CDocumentOverlays(const ImageControl& below, const ImageControl& frameControl,
                                     const ImageControl& textControl)
    : below_(below) {
    frame_.SetElement(frameControl);
    frame_.SetFollowedControl(below);
    texts_.Attach(textControl);
    texts_.SetTag(below);
}

void CDocumentOverlays::Attach(CResultDoc* document, bool showPlaceholder) {
    Detach();
    document_ = document;
    texts_.Attach(document);
    texts_.RebuildLayers(showPlaceholder);
    frame_.Attach(document);
    frame_.Refresh();
}

void CDocumentOverlays::Detach() {
    // Both need the old document here, so document_ is cleared last.
    texts_.Detach(document_);
    frame_.Detach(document_);
    document_ = nullptr;
}

void CDocumentOverlays::FollowView() {
    const POINT origin = ScrollOriginOf(below_);
    int32_t numerator = 1, denominator = 1;
    Send(below_, kImageControlGetZoom, &numerator, &denominator);
    texts_.SetScale(numerator, denominator);
    texts_.SetOffset(origin.x, origin.y);
    frame_.SetScale(numerator, denominator);
    frame_.SetOrigin(origin.x, origin.y);
}

void CDocumentOverlays::Refresh() {
    FollowView();
    texts_.Refresh();
    frame_.Refresh();
}
