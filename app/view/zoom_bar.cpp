/*
 * Turns zoom levels into ratios and keeps a page's zoom controls in step with them. Notifications,
 * window messages and menu commands lead through Step or straight to Request, which only calls the
 * owner's callback. The owner answers with SetLevel, which moves the slider, writes the percentage
 * and enables the buttons. The slider itself holds the level; isActual_ stands beside it because
 * the actual size of a small picture has no position there.
 */
#include "app/view/zoom_bar.h"

#include "app/shell/base/texts.h"
#include "app/shell/windows/elements.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "skin/controls/controls.h"
#include "skin/engine/element_calls.h"

#include <algorithm>

// The actual size of a picture that is larger than its view.
static constexpr int kSliderMiddle = 1000;

// The tighter direction decides: 4000 by 1000 in 1000 by 600 gives min(250, 600) = 250. The ratio
// is kept at 1 or more, however long the picture. One without area gets the default, and one that
// fills a direction exactly is not small.
PictureFit FitOf(SIZE picture, SIZE area) {
    if (picture.cx < 1 || picture.cy < 1)
        return {};
    const int64_t ratio = std::min(int64_t{kZoomDenominator} * area.cx / picture.cx,
                                   int64_t{kZoomDenominator} * area.cy / picture.cy);
    return {static_cast<int32_t>(std::max<int64_t>(ratio, 1)), picture.cx < area.cx && picture.cy < area.cy};
}

int32_t ZoomRatioOf(int level, PictureFit fit) {
    if (level == kZoomActual)
        return kZoomDenominator;
    // The whole slider is spread over the fit and its double: with a ratio of 2000, level 1000
    // gives 3000.
    if (fit.isSmall)
        return fit.ratio + static_cast<int32_t>(int64_t{fit.ratio} * level / kZoomMost);
    // Below the middle the ratio runs evenly from the fit to 1000: a fit of 250 gives 250 + 750 *
    // 500 / 1000 = 625 at level 500. From there on the level is itself the ratio.
    return level < kSliderMiddle ? fit.ratio + (kZoomDenominator - fit.ratio) * level / kSliderMiddle : level;
}

ButtonStep RepeatStepOf(ZelObject button, uint32_t code) {
    constexpr int kFirstDelay = 40, kRepeatDelay = 3; // sixtieths of a second
    switch (code) {
    case kNotifyPress:
        Send(button, kTimerStart, kFirstDelay);
        break;
    case kNotifyTimer:
        if (Zel0GetGValue(kSlotCapture) == button) {
            Send(button, kTimerStart, kRepeatDelay);
            return ButtonStep::kHeld;
        }
        Send(button, kTimerStop);
        break;
    case kNotifyClick:
    case kNotifyPressEnded:
        // At once and not through the timer, which would make one step of several quick clicks.
        Send(button, kTimerStop);
        return code == kNotifyClick ? ButtonStep::kClick : ButtonStep::kNone;
    }
    return ButtonStep::kNone;
}

int ZoomDirectionOf(UINT message, WPARAM wParam) {
    if (Zel0GetGValue(kSlotCapture))
        return 0;
    if (message == WM_MOUSEWHEEL)
        return static_cast<int16_t>(HIWORD(wParam)) > 0 ? 1 : -1;
    // GetKeyState is negative while a key is down. Ctrl must be held and Alt not, which also
    // leaves out AltGr, since Windows reports that as both.
    if ((message != WM_KEYDOWN && message != WM_SYSKEYDOWN) || GetKeyState(VK_CONTROL) >= 0 ||
        GetKeyState(VK_MENU) < 0)
        return 0;
    if (wParam == VK_ADD || wParam == VK_OEM_PLUS)
        return 1;
    return wParam == VK_SUBTRACT || wParam == VK_OEM_MINUS ? -1 : 0;
}

void SetSliderRange(const ControlOf<kClassScrollBar>& slider, int least, int most) {
    ScrollInfo range;
    Send(slider, kScrollGetInfo, 0, &range);
    // The page is read first because the maximum includes it: positions from 0 to 2000 with a page
    // of 100 need a maximum of 2100.
    range.mask = kScrollMinimum | kScrollMaximum;
    range.minimum = least;
    range.maximum = most - least + range.page;
    Send(slider, kScrollSetInfo, 0, &range);
}

bool IsSliderMove(uint32_t code) {
    return code == kNotifyScrolled || code == kNotifyScrollEnded || code == kNotifyDrag;
}

// The controls get the address of this object, so it has to stay in place until the destructor
// resets their handlers.
CZoomBar::CZoomBar(ZelObject root, std::function<void(int)> zoom) : zoom_(std::move(zoom)) {
    slider_ = FindIn<kClassScrollBar>(root, "Srcl_Thumb");
    zoomIn_ = ObjectRef::Keep(FindIn(root, "butn_zoomin"));
    zoomOut_ = ObjectRef::Keep(FindIn(root, "butn_zoomout"));
    actual_ = ObjectRef::Keep(FindIn(root, "butn_zoom"));
    fit_ = ObjectRef::Keep(FindIn(root, "butn_fitin"));
    for (ZelObject control : std::initializer_list<ZelObject>{slider_, zoomIn_, zoomOut_, actual_, fit_})
        Send(control, kElementSetHandler, &OnControl, Word(this));
    text_ = ObjectRef::Keep(FindIn(root, "view2"));
    SetSliderRange(slider_, kZoomFit, kZoomMost);
    Send(slider_, kScrollSetLineStep, kZoomStep);
    Send(slider_, kScrollSetPageStep, kZoomStep);
    UpdateButtons();
}

CZoomBar::~CZoomBar() {
    for (ZelObject control : std::initializer_list<ZelObject>{slider_, zoomIn_, zoomOut_, actual_, fit_})
        Send(control, kElementSetHandler);
}

int CZoomBar::Position() const {
    return static_cast<int>(Send(slider_, kScrollGetPosition));
}

// However it was reached, the actual size stays that when the view gets another size.
void CZoomBar::SetLevel(int level, PictureFit fit) {
    // For a large picture level 1000 is the actual size too. For a small one it is one and a half
    // times the fit, and the actual size leaves the slider at the fit.
    isActual_ = level == kZoomActual || (level == kSliderMiddle && !fit.isSmall);
    Send(slider_, kScrollSetPosition, !isActual_ ? level : fit.isSmall ? kZoomFit : kSliderMiddle);
    SetElementText(text_, NumberText(int64_t{ZoomRatioOf(level, fit)} * 100 / kZoomDenominator) + u"%");
    UpdateButtons();
}

void CZoomBar::SetLocked(bool locked) {
    locked_ = locked;
    UpdateButtons();
}

void CZoomBar::UpdateButtons() {
    SetElementEnabled(slider_, !locked_);
    SetElementEnabled(zoomIn_, CanZoomIn());
    SetElementEnabled(zoomOut_, CanZoomOut());
    SetElementEnabled(fit_, !locked_ && Level() != kZoomFit);
    SetElementEnabled(actual_, !locked_ && !isActual_);
}

void CZoomBar::Request(int level) {
    if (!locked_)
        zoom_(level);
}

// At the actual size of a small picture the slider stands at 0, so a step out is refused and a
// step in leads to the fit. Otherwise the position moves by 125 within the range: 1950 becomes
// 2000, not 2075.
void CZoomBar::Step(int direction) {
    const bool isBelowFit = isActual_ && !IsBeyondFit();
    if (direction > 0 ? CanZoomIn() : CanZoomOut())
        Request(isBelowFit ? kZoomFit : std::clamp(Position() + direction * kZoomStep, kZoomFit, kZoomMost));
}

// A zoom message counts as handled even when the level is at its limit or locked.
bool CZoomBar::OnMessage(UINT message, WPARAM wParam) {
    const int direction = ZoomDirectionOf(message, wParam);
    if (direction != 0)
        Step(direction);
    return direction != 0;
}

bool CZoomBar::OnCommand(Command command) {
    if (command != kCommandZoomIn && command != kCommandZoomOut)
        return false;
    Step(command == kCommandZoomIn ? 1 : -1);
    return true;
}

void CZoomBar::LimitMenu(MenuState& menu) const {
    if (!CanZoomIn())
        menu.Disable({kCommandZoomIn});
    if (!CanZoomOut())
        menu.Disable({kCommandZoomOut});
}

intptr_t CZoomBar::OnControl(ZelObject control, uint32_t code, intptr_t param, intptr_t user) {
    CZoomBar& self = *reinterpret_cast<CZoomBar*>(user);
    if (control == self.slider_) {
        if (IsSliderMove(code))
            self.Request(reinterpret_cast<const ScrollMoved*>(param)->position);
    } else if (control == self.zoomIn_ || control == self.zoomOut_) {
        if (RepeatStepOf(control, code) != ButtonStep::kNone)
            self.Step(control == self.zoomIn_ ? 1 : -1);
    } else if (code == kNotifyClick) {
        self.Request(control == self.fit_ ? kZoomFit : kZoomActual);
    }
    return 0;
}
