// The slider, the four buttons and the percentage that every page with a large picture has (the pieces
// "zoom-bar" and "zoom-block" of the layouts), with the keys, the wheel and the menu entries that do the
// same.
#pragma once

#include "app/shell/frame/page.h"
#include "app/shell/windows/control.h"
#include "skin/controls/controls.h"

#include <functional>

// Levels. From the fit on, they are the positions of the slider.
constexpr int kZoomActual = -1; // 100 %, which is below the fit of a small picture
constexpr int kZoomFit = 0;
constexpr int kZoomMost = 2000;
constexpr int kZoomStep = 125;

// Zoom ratios are counted in thousandths.
constexpr int32_t kZoomDenominator = 1000;

// How a picture fits into its view.
struct PictureFit {
    int32_t ratio = kZoomDenominator;
    bool isSmall = false; // there is room on all sides
};

PictureFit FitOf(SIZE picture, SIZE area);
// Up to twice the actual size; a small picture up to twice its fit.
int32_t ZoomRatioOf(int level, PictureFit fit);

// What a notification of a button means that repeats while it is held. Runs the button's timer.
enum class ButtonStep { kNone, kClick, kHeld };
ButtonStep RepeatStepOf(ZelObject button, uint32_t code);
// 1 or -1 for a window message that zooms in or out: the wheel, or Ctrl with plus or minus. Else 0.
int ZoomDirectionOf(UINT message, WPARAM wParam);

// Its positions then run from the one to the other, both included.
void SetSliderRange(const ControlOf<kClassScrollBar>& slider, int least, int most);
// Whether a notification of a slider comes with a new position: a ScrollMoved.
bool IsSliderMove(uint32_t code);

class CZoomBar {
public:
    // Takes over the handlers of its controls below `root`. `zoom` is called with the level that the user
    // wants, and ends with SetLevel.
    CZoomBar(ZelObject root, std::function<void(int level)> zoom);
    CZoomBar(const CZoomBar&) = delete;
    CZoomBar& operator=(const CZoomBar&) = delete;
    ~CZoomBar();

    int Level() const { return isActual_ ? kZoomActual : Position(); }
    // Shows level and percentage, and enables the buttons that can do something.
    void SetLevel(int level, PictureFit fit);
    // While it is locked, nothing zooms.
    void SetLocked(bool locked);

    bool IsBeyondFit() const { return Position() > kZoomFit; }
    bool CanZoomIn() const { return !locked_ && Position() < kZoomMost; }
    bool CanZoomOut() const { return !locked_ && IsBeyondFit(); }
    // One step in (1) or out (-1), when it can.
    void Step(int direction);
    // True for a message that asks for a step, unless an element holds the pointer.
    bool OnMessage(UINT message, WPARAM wParam);
    // True for one of the two menu entries that zoom, which is then done.
    bool OnCommand(Command command);
    void LimitMenu(MenuState& menu) const;

private:
    static intptr_t OnControl(ZelObject control, uint32_t code, intptr_t param, intptr_t user);
    int Position() const;
    void Request(int level);
    void UpdateButtons();

    ControlOf<kClassScrollBar> slider_;
    ObjectRef text_, zoomIn_, zoomOut_, actual_, fit_;
    std::function<void(int level)> zoom_;
    bool isActual_ = false;
    bool locked_ = false;
};
