// The large picture of a page with all that moves about in it: the image control "imgc_imagcontrol", the zoom
// bar and the navigator, kept in step. The result, frame and correction pages each have one.
#pragma once

#include "app/view/preview_control.h"
#include "app/view/zoom_bar.h"

#include <initializer_list>

class CPictureView {
public:
    // `operations`: the classes that the page applies through the control. All others do nothing there.
    explicit CPictureView(ZelObject root, std::initializer_list<uint32_t> operations = {});
    ~CPictureView();

    const ImageControl& Control() const { return control_; }
    CPreviewControl& Navigator() { return navigator_; }
    CZoomBar& ZoomBar() { return zoomBar_; }

    // Shows it whole; null shows none. The view holds the picture.
    void SetPicture(ZelObject picture);
    ZelObject Picture() const { return picture_; }
    // Shows another picture in its place, at its actual size, until the next SetPicture.
    void ShowPreview(ObjectRef preview);
    // Lets go of the picture behind the preview, so that another thread may work on it.
    void KeepOnlyPreview();
    // For work in which another thread has the picture's pixels. Should the window get another size
    // meanwhile, the view follows only afterwards.
    void RestDuring(const std::function<void()>& work);
    void SetZoomPosition(int level);
    // After its pixels have changed.
    void Redraw();

    // Takes the keyboard from whichever control has it, and leaves it with the page.
    void FocusPage();
    // The wheel and the keys that zoom. True when it was one of them. Also keeps the keyboard with the page
    // when a button is clicked with the mouse.
    bool OnMessage(UINT message, WPARAM wParam);
    // True for one of the two menu entries that zoom, which is then done.
    bool OnCommand(Command command) { return zoomBar_.OnCommand(command); }
    void LimitMenu(MenuState& menu) const { zoomBar_.LimitMenu(menu); }

    // After every change of the level: the page updates its menu.
    std::function<void()> onZoomed;
    // After the control has got another size.
    std::function<void()> onResized;
    // Hears the control's callback first; true keeps the view from showing its hand and holding the pointer.
    // Overlays follow on the code for a redraw.
    std::function<bool(uint32_t code, intptr_t a, intptr_t b)> onNotify;

private:
    static int OnImageControlNotify(ZelObject control, uint32_t code, intptr_t a, intptr_t b, intptr_t user);
    static intptr_t OnTimer(ZelObject control, uint32_t code, intptr_t param, intptr_t user);
    void UpdateNavigator();

    ImageControl control_;
    ZelObject root_;
    ObjectRef picture_;
    ObjectRef preview_;
    CPreviewControl navigator_;
    CZoomBar zoomBar_;
    bool isResting_ = false;
};
