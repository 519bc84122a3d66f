// A rectangle over the picture of an image control. Free, it is the crop frame: dark outside, and dragged at
// its edges and corners. Of a fixed size it is only moved, and marks what a view shows or which text is
// chosen.
#pragma once

#include "app/view/image_controls.h"
#include "app/view/overlays/free_panel.h"

#include <functional>

class CCropMarquee final : private CFreePanel {
public:
    ~CCropMarquee() { Detach(); }

    // Rectangles are in pixels of the picture. It is free after Attach.
    void Attach(const ImageControl& control, const RECT& rect);
    void Detach();
    bool IsAttached() const { return panel_.Get(); }
    void SetFixed();
    // Only shown: the pointer goes through it.
    void SetPassive();
    void SetRect(const RECT& rect);
    // During a drag, where it is now.
    RECT GetRect() const;
    // Follows the control's picture after that was zoomed or moved.
    void Redraw();

    // Called after every step of a drag.
    void SetChangeCallback(std::function<void()> changed) { changed_ = std::move(changed); }
    // Called after a drag that has left another rectangle behind.
    void SetDropCallback(std::function<void(const RECT& before)> dropped) { dropped_ = std::move(dropped); }

private:
    // In three rows of three.
    enum Zone : int {
        kNoZone = -1,
        kTopLeft,
        kTop,
        kTopRight,
        kLeft,
        kBody,
        kRight,
        kBottomLeft,
        kBottom,
        kBottomRight
    };

    void PlaceChildren() override;
    std::optional<Word> OnPanelMessage(const Call& call) override;
    bool OnMove(POINT point);
    bool OnButtonDown(POINT point);

    POINT PictureOrigin() const;
    bool IsDragged() const { return dragZone_ != kNoZone; }
    Zone HitTestZone(POINT point) const;
    void SetZoneCursor(Zone zone) const;
    void BeginDrag(Zone zone, POINT point);
    void DragStep(POINT point);
    void EndDrag();
    void GiveUpDrag();
    RECT LiveRectInPicture() const;

    ImageControl control_;
    std::array<ZelObject, 4> shades_ = {}; // top, left, right, bottom; the mask holds them
    std::array<ZelObject, 4> strips_ = {};
    RECT rect_ = {};
    // In pixels of the zoomed picture.
    RECT live_ = {};
    RECT start_ = {};
    POINT press_ = {};
    Zone dragZone_ = kNoZone;
    std::function<void()> changed_;
    std::function<void(const RECT& before)> dropped_;
    bool fixedSize_ = false;
};
