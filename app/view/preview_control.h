// The navigator: the whole picture in small, with its texts and its frame, and a rectangle around the part
// that the large view shows. Its elements are the piece "navigator" of the layouts.
#pragma once

#include "app/view/overlays/crop_marquee.h"

#include <memory>

class CDocumentOverlays;
class CResultDoc;

class CPreviewControl {
public:
    // `container` is the element "cata_browser".
    explicit CPreviewControl(ZelObject container);
    ~CPreviewControl();

    // Null shows none.
    void SetPicture(ZelObject picture);
    // After its pixels have changed.
    void Redraw();
    void Show(bool visible);
    // Whether it is shown and covers this point of the window's client area.
    bool Covers(POINT point) const;

    // In pixels of the picture.
    void SetMarqueeRect(const RECT& rect);
    RECT GetMarqueeRect() const { return marquee_.GetRect(); }
    // Called whenever the user moves the rectangle.
    void SetChangeCallback(std::function<void()> changed) { marquee_.SetChangeCallback(std::move(changed)); }

    void AttachDocument(CResultDoc* document);
    void DetachDocument();

private:
    void SizeBox();

    ObjectRef container_;
    ZelObject frame_;
    ImageControl thumbnail_;
    ObjectRef picture_;
    CCropMarquee marquee_;
    std::unique_ptr<CDocumentOverlays> overlays_;
};
