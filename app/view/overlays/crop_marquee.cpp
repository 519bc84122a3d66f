// Points are in pixels of the zoomed picture, unless something else is said.
#include "app/view/overlays/crop_marquee.h"

#include "app/shell/base/cursors.h"
#include "app/shell/base/display_scale.h"
#include "app/shell/pictures/fitting.h"
#include "app/shell/pictures/picture_layers.h"
#include "app/shell/windows/elements.h"
#include "app/view/image_controls.h"
#include "platform/rects.h"

namespace {

constexpr int kHandleReach = 2; // to both sides of an edge
// The least width and height that dragging an edge leaves, before scaling for the display.
constexpr int kLeastSide = 20;
constexpr int kZonesInRow = 3;

// 0 at the first edge, 1 between the edges, 2 at the second one; -1 outside.
int ThirdOf(int32_t value, int32_t first, int32_t second, int32_t reach) {
    // With edges at 100 and 200 and a reach of 2, 98 to 101 gives 0, 102 to 197 gives 1 and 198 to
    // 201 gives 2. With a reach of 0 everything inside gives 1.
    if (value < first - reach || value >= second + reach)
        return -1;
    return value < first + reach ? 0 : value < second - reach ? 1 : 2;
}

} // namespace

void CCropMarquee::Attach(const ImageControl& control, const RECT& rect) {
    // Attaching again to the same control keeps the mask and its lines, and only frees the size
    // and sets the rectangle.
    if (control != control_)
        Detach();
    if (!control || (!IsAttached() && !LoadMask(control)))
        return;
    // Empty only when the mask has just been loaded, because Detach clears it together with the
    // mask. So the lines are added once for each mask.
    if (!control_) {
        shades_ = MaskShades();
        strips_ = {AddLine(true), AddLine(false), AddLine(false), AddLine(true)};
    }
    control_ = control;
    fixedSize_ = false;
    SetRect(rect);
}

void CCropMarquee::Detach() {
    RemoveMask();
    // PlaceChildren and OnPanelMessage return early without a control, so the element pointers
    // left in shades_ and strips_ are not used after this.
    control_.Reset();
    dragZone_ = kNoZone;
}

void CCropMarquee::SetFixed() {
    fixedSize_ = true;
    Redraw();
}

void CCropMarquee::SetPassive() {
    SetElementEnabled(panel_, false);
}

void CCropMarquee::SetRect(const RECT& rect) {
    // live_ is not touched here: PlaceChildren derives it from rect_ at the next layout or
    // repaint, unless a drag is on.
    rect_ = rect;
    Redraw();
}

RECT CCropMarquee::GetRect() const {
    return IsDragged() ? LiveRectInPicture() : rect_;
}

void CCropMarquee::Redraw() {
    Send(panel_, kElementRedraw);
}

// ---- Showing it

// In the mask, which covers the control.
POINT CCropMarquee::PictureOrigin() const {
    const RECT preview = PreviewRectOf(control_);
    const POINT scroll = ScrollOriginOf(control_);
    // With the preview at 10 and the view scrolled by 300, the picture begins at -290.
    return {preview.left - scroll.x, preview.top - scroll.y};
}

void CCropMarquee::PlaceChildren() {
    if (!control_)
        return;
    const SIZE displayed = DisplayedSizeOf(control_);
    // During a drag live_ is what the pointer sets and must not be overwritten from rect_.
    if (!IsDragged())
        live_ = ScaleRectToSize(PictureSize(ShownPictureOf(control_)), rect_, displayed, fixedSize_);
    const POINT origin = PictureOrigin();
    const RECT picture = RectAt(origin, displayed);
    const RECT frame = Intersect(Moved(live_, origin.x, origin.y), picture);
    const auto [above, below, left, right] = Around(picture, frame);
    // Put into the order of shades_, which differs from that of Around.
    const RECT shades[] = {above, left, right, below};
    const int32_t line = IsEmpty(frame) ? 0 : Scaled(1);
    const RECT strips[] = {{frame.left, frame.top, frame.right, frame.top + line},
                           {frame.left, frame.top, frame.left + line, frame.bottom},
                           {frame.right - line, frame.top, frame.right, frame.bottom},
                           {frame.left, frame.bottom - line, frame.right, frame.bottom}};
    const RECT view = PreviewRectOf(control_);
    for (size_t i = 0; i < strips_.size(); i++) {
        // The mask covers the whole control, so each piece is cut to the room for the picture. A
        // marquee of a fixed size gets empty shades and shows only its lines.
        SetElementRect(shades_[i], fixedSize_ ? RECT{} : Intersect(shades[i], view), false);
        SetElementRect(strips_[i], Intersect(strips[i], view), false);
    }
}

// ---- Input

std::optional<Word> CCropMarquee::OnPanelMessage(const Call& call) {
    if (call.message != kElementInput || !control_)
        return {};
    const Input input = call.A(kElementInput);
    if (input == Input::kLeftUp || input == Input::kDeactivated || input == Input::kCaptureLost) {
        // A lost capture drops the drag, while a release or a deactivation keeps its result. The
        // message still goes on to the base.
        if (IsDragged())
            input == Input::kCaptureLost ? GiveUpDrag() : EndDrag();
        return {};
    }
    const auto* pointer = call.B(kElementInput).As<const PointerRecord*>();
    if ((input != Input::kMove && input != Input::kLeftDown) || !pointer)
        return {};
    const POINT origin = PictureOrigin();
    const POINT point = {pointer->x - origin.x, pointer->y - origin.y};
    // What the marquee has no use for goes to the image control below with the pointer record
    // unchanged, since the mask lies over it and takes the input first.
    if (!(input == Input::kMove ? OnMove(point) : OnButtonDown(point)))
        Send(control_, kElementInput, input, Word(pointer));
    return 1;
}

bool CCropMarquee::OnMove(POINT point) {
    if (IsDragged()) {
        DragStep(point);
        return true;
    }
    const Zone zone = HitTestZone(point);
    // Inside a free frame the pointer belongs to the control below; a marquee of a fixed size
    // takes every move.
    if (!fixedSize_ && (zone == kBody || zone == kNoZone))
        return false;
    SetZoneCursor(zone);
    return true;
}

bool CCropMarquee::OnButtonDown(POINT point) {
    const Zone zone = HitTestZone(point);
    if (!fixedSize_) {
        if (zone == kBody || zone == kNoZone)
            return false;
        BeginDrag(zone, point);
        return true;
    }
    if (zone == kBody) {
        BeginDrag(kBody, point);
        return true;
    }
    // As if it had been taken by its middle and dragged here.
    BeginDrag(kBody, {live_.left + WidthOf(live_) / 2, live_.top + HeightOf(live_) / 2});
    // With live_ from 100 to 200 its middle is 150, so a press at 400 moves it by 250, to 350 to
    // 450, before it is clamped into the picture.
    DragStep(point);
    return true;
}

CCropMarquee::Zone CCropMarquee::HitTestZone(POINT point) const {
    // Without a reach ThirdOf gives only 1 or -1, so a marquee of a fixed size is hit as kBody or
    // not at all.
    const int32_t reach = fixedSize_ ? 0 : Scaled(kHandleReach);
    const int column = ThirdOf(point.x, live_.left, live_.right, reach);
    const int row = ThirdOf(point.y, live_.top, live_.bottom, reach);
    // The zones are numbered row by row: the middle row and the last column give 1 * 3 + 2 = 5,
    // which is kRight.
    return IsEmpty(live_) || column < 0 || row < 0 ? kNoZone : static_cast<Zone>(row * kZonesInRow + column);
}

void CCropMarquee::SetZoneCursor(Zone zone) const {
    // Indexed by Zone, so the order must stay that of the enum.
    constexpr int kCursors[] = {IDC_SIZENWSE, IDC_SIZENS,   IDC_SIZENESW, IDC_SIZEWE,  IDC_SIZEALL,
                                IDC_SIZEWE,   IDC_SIZENESW, IDC_SIZENS,   IDC_SIZENWSE};
    SetAppCursor(zone == kNoZone ? IDC_ARROW : kCursors[zone], GetControlWindow(panel_));
}

void CCropMarquee::BeginDrag(Zone zone, POINT point) {
    Zel0SetGValue(kSlotCapture, panel_);
    dragZone_ = zone;
    // Each step is reckoned from start_ and press_, not from the step before, so clamping at the
    // border of the picture adds up no error.
    start_ = live_;
    press_ = point;
    SetZoneCursor(zone);
}

void CCropMarquee::DragStep(POINT point) {
    const RECT picture = RectAt({}, DisplayedSizeOf(control_));
    if (dragZone_ == kBody) {
        live_ = Moved(start_, point.x - press_.x, point.y - press_.y);
        ClampRectInto(live_, picture);
    } else {
        const int32_t least = Scaled(kLeastSide);
        const int column = dragZone_ % kZonesInRow, row = dragZone_ / kZonesInRow;
        // The side opposite the dragged one stays where it started and the dragged one keeps its
        // distance, so the frame can't turn inside out. With start_.right at 300 and a least side
        // of 20, the left edge stops at 280.
        live_ = Intersect({column == 0 ? std::min(point.x, start_.right - least) : start_.left,
                           row == 0 ? std::min(point.y, start_.bottom - least) : start_.top,
                           column == 2 ? std::max(point.x, start_.left + least) : start_.right,
                           row == 2 ? std::max(point.y, start_.top + least) : start_.bottom},
                          picture);
    }
    Redraw();
    if (changed_)
        changed_();
}

void CCropMarquee::EndDrag() {
    // LiveRectInPicture reads the old rect_ for the edges that did not move, so it has to run
    // before rect_ is replaced.
    const RECT before = std::exchange(rect_, LiveRectInPicture());
    // Cleared before the capture is given back, so that a lost capture reported from there finds
    // no drag to give up.
    dragZone_ = kNoZone;
    if (Zel0GetGValue(kSlotCapture) == panel_)
        Zel0SetGValue(kSlotCapture, nullptr);
    Redraw();
    if (dropped_ && !AreEqual(rect_, before))
        dropped_(before);
}

void CCropMarquee::GiveUpDrag() {
    // rect_ has not changed during the drag, so ending it is enough for PlaceChildren to go back
    // to the old place.
    dragZone_ = kNoZone;
    Redraw();
    if (changed_)
        changed_();
}

// What the drag has not changed stays exact: one pixel of the view may be fifty of the picture.
RECT CCropMarquee::LiveRectInPicture() const {
    const SIZE picture = PictureSize(ShownPictureOf(control_));
    const SIZE displayed = DisplayedSizeOf(control_);
    const auto edge = [](int32_t now, int32_t start, int32_t exact, int32_t shown, int32_t whole) {
        // Rounds to the nearest pixel, in 64 bits because the product can outgrow 32. With 5000
        // pixels shown as 100, an edge moved to 33 becomes 1650, while one that did not move keeps
        // its exact value, such as 1637.
        return now == start || shown < 1 ? exact
                                         : static_cast<int32_t>((int64_t{now} * whole + shown / 2) / shown);
    };
    RECT rect = {edge(live_.left, start_.left, rect_.left, displayed.cx, picture.cx),
                 edge(live_.top, start_.top, rect_.top, displayed.cy, picture.cy),
                 edge(live_.right, start_.right, rect_.right, displayed.cx, picture.cx),
                 edge(live_.bottom, start_.bottom, rect_.bottom, displayed.cy, picture.cy)};
    if (fixedSize_) {
        // The size comes from rect_, since two rounded edges could change it by a pixel. A marquee
        // that touches the right or lower end of the view is put beyond the picture and clamped
        // back, so that it ends exactly there: 1000 wide in a picture of 5000, it lands at 4000.
        rect = RectAt({live_.right < displayed.cx ? rect.left : picture.cx,
                       live_.bottom < displayed.cy ? rect.top : picture.cy},
                      {WidthOf(rect_), HeightOf(rect_)});
        ClampRectInto(rect, RectAt({}, picture));
    }
    return rect;
}
