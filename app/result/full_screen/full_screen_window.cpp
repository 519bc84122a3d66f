/*
 * A modal window holds one of two views, flat_ or around_, behind the common View(). ShowView()
 * swaps them and falls back to the flat one when the other cannot be loaded; after a swap or a
 * zoom, UpdateTools() brings the buttons into line. ShowTools() starts a timer that ends in
 * HideTools(), and pointer moves, clicks and wheel turns start it again. Messages can come before
 * the first view exists and after the last is gone, and View() is null then.
 */
#include "app/result/full_screen/full_screen_window.h"

#include "app/result/full_screen/full_screen_view.h"
#include "app/result/full_screen/full_turn.h"
#include "app/result/full_screen/pano_viewer.h"
#include "app/shell/base/cursors.h"
#include "app/shell/dialogs/help.h"
#include "app/shell/dialogs/long_work.h"
#include "app/shell/dialogs/message_dialog.h"
#include "app/shell/frame/panorama.h"
#include "app/shell/pictures/picture_layers.h"
#include "app/shell/windows/application.h"
#include "app/shell/windows/elements.h"
#include "app/shell/windows/skin_dialog.h"
#include "app/view/zoom_bar.h"
#include "platform/rects.h"
#include "platform/windows/focus.h"
#include "platform/windows/input.h"
#include "platform/windows/monitors.h"
#include "platform/windows/window_classes.h"
#include "platform/windows/window_placement.h"
#include "skin/controls/controls.h"
#include "skin/engine/element_calls.h"

namespace {

constexpr ControlName kTools = "vcata1";
constexpr ControlNameOf<kClassCheckBox> kTurnBox = "chck_360"; // its timer hides the tools
constexpr ControlNameOf<kClassCheckBox> kActualSizeBox = "chck_left";

class CFullScreenWindow : public CSkinDialog {
public:
    CFullScreenWindow(const Panorama& panorama, ZelObject picture)
        : picture_(ObjectRef::Keep(picture)), panorama_(panorama) {}
    void Run();

private:
    void PreCreateWindow(CREATESTRUCTW* record) override;
    void BindDefaults() override;
    void OnClosed() override;
    LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam, bool* handled) override;
    bool OnKey(WPARAM key);

    CScreenView* View() { return around_ ? static_cast<CScreenView*>(&*around_) : flat_ ? &*flat_ : nullptr; }
    bool IsWide() const { return PictureSize(picture_).cx >= PictureSize(picture_).cy; }
    void ShowView(bool around);
    void Zoom(int direction);
    void UpdateTools();
    void ShowTools();
    void HideTools();
    void HideCursor();

    ObjectRef picture_;
    // Only a reference: the caller's object has to last until Run() returns.
    const Panorama& panorama_;
    // One of them at a time.
    std::optional<CFullScreenView> flat_;
    std::optional<CPanoViewer360> around_;
    std::u16string title_ = GetSkinString(kStringProductName);
    bool toolsShown_ = true;
    LPARAM lastPointer_ = -1;
};

void CFullScreenWindow::Run() {
    MONITORINFO monitor = {};
    monitor.cbSize = sizeof monitor;
    GetMonitorInfoW(MonitorFromWindow(MainFrameWindow(), MONITOR_DEFAULTTONEAREST), &monitor);
    if (!CreateFromLayout(u"fullscreen.vui", &monitor.rcMonitor, MainFrameWindow()))
        return;
    // Before the window shows, so that the size message of maximizing finds a view.
    ShowView(panorama_.GetStitchMode() == StitchMode::k360 && IsWide());
    Show(SW_MAXIMIZE);
    SetFocus(Window());
    DoModal();
}

void CFullScreenWindow::PreCreateWindow(CREATESTRUCTW* record) {
    CSkinDialog::PreCreateWindow(record);
    // Points into a member, since the text is still needed after this method returns.
    record->lpszName = title_.c_str();
    record->style = kDialogStyle;
}

void CFullScreenWindow::BindDefaults() {
    CSkinDialog::BindDefaults();
    BindClick(kTurnBox, [this] { ShowView(!around_); });
    BindAction(kTurnBox, kNotifyTimer, [this] { HideTools(); });
    // The box is visible only in the flat view, so flat_ holds a value when it is clicked.
    BindClick(kActualSizeBox, [this] {
        flat_->ShowActualSize(Send(FindControl(kActualSizeBox), kCheckBoxGet));
        UpdateTools();
    });
    for (const auto& [name, sign] :
         {std::pair{ControlName("butn_zoomin"), 1}, {ControlName("butn_zoomout"), -1}}) {
        // Takes a copy of the sign, because the handler outlives the loop.
        BindControlHandler(name, [this, direction = sign](ZelObject button, uint32_t code, Word) {
            if (RepeatStepOf(button, code) != ButtonStep::kNone)
                Zoom(direction);
            return 0;
        });
    }
}

void CFullScreenWindow::OnClosed() {
    Send(FindControl(kTurnBox), kTimerStop);
    // The views go before the base class closes: their destructors still send to elements of the
    // window.
    flat_.reset();
    around_.reset();
    SetAppCursor(IDC_ARROW, Window());
    CSkinDialog::OnClosed();
}

void CFullScreenWindow::ShowView(bool around) {
    CylinderSource source;
    if (around) {
        flat_.reset(); // it would read the picture meanwhile, should the window get another size
        LongWork(kStringLoading).RunAside([&] {
            source = CylinderSourceOf(picture_, FullTurnOf(picture_, panorama_.fullTurn));
        });
        // The null rows then lead on to the flat view below, as flat_ was reset above.
        if (!source.rows)
            ShowMessageTextById(Window(), kStringNoMemory, kIconError);
    }
    if (source.rows) {
        around_.emplace(GetRootElement(), std::move(source));
    } else if (!flat_) {
        // Done while a view all around still stands, so the screen is not empty meanwhile.
        LongWork(kStringLoading).PrepareToShow(picture_);
        around_.reset();
        flat_.emplace(GetRootElement(), picture_);
    }
    UpdateTools();
    ShowTools();
}

void CFullScreenWindow::Zoom(int direction) {
    View()->ZoomStep(direction);
    UpdateTools();
    // The flat view refreshes the cursor at each zoom step, which could bring it back.
    if (!toolsShown_)
        HideCursor();
}

void CFullScreenWindow::UpdateTools() {
    SetElementEnabled(FindControl("butn_zoomin"), View()->CanZoomIn());
    SetElementEnabled(FindControl("butn_zoomout"), View()->CanZoomOut());

    const auto turn = FindControl(kTurnBox);
    SetElementVisible(turn, IsWide());
    Send(turn, kCheckBoxSet, around_.has_value());
    SetElementTooltip(turn, GetSkinString(around_ ? kStringBackToWholePicture : kStringLookAround));

    // Between the two sizes that it offers, it keeps what it said.
    const auto actual = FindControl(kActualSizeBox);
    SetElementVisible(actual, flat_.has_value());
    if (flat_ && (flat_->IsFitted() || flat_->IsActualSize())) {
        const bool isActual = flat_->IsActualSize();
        Send(actual, kCheckBoxSet, isActual);
        SetElementTooltip(actual, GetSkinString(isActual ? kStringWholePicture : kStringActualSize));
    }
}

void CFullScreenWindow::ShowTools() {
    // Timers count in sixtieths of a second.
    constexpr int kThreeSeconds = 180;
    // Only a change from hidden to shown needs this work; the timer below starts afresh every
    // time.
    if (!std::exchange(toolsShown_, true)) {
        SetElementVisible(FindControl(kTools), true);
        SetAppCursor(IDC_ARROW, Window());
        if (flat_)
            flat_->SyncNavigator();
    }
    Send(FindControl(kTurnBox), kTimerStop); // or the time would count from the first start
    Send(FindControl(kTurnBox), kTimerStart, kThreeSeconds);
}

void CFullScreenWindow::HideTools() {
    // One run only: the next ShowTools() starts it again, even if the tools stay now because the
    // pointer is on them or the view is all around.
    Send(FindControl(kTurnBox), kTimerStop);
    POINT pointer = {};
    const ZelObject tools = FindControl(kTools);
    if (!flat_ || (GetCursorIn(tools, &pointer) && Contains(RectAt({}, SizeOf(tools)), pointer)))
        return;
    toolsShown_ = false;
    SetElementVisible(tools, false);
    HideCursor();
}

void CFullScreenWindow::HideCursor() {
    // The class cursor goes too, or Windows would set it again at the next pointer move.
    SetClassLongW(Window(), GCL_HCURSOR, 0);
    SetCursor(nullptr);
}

LRESULT CFullScreenWindow::OnMessage(UINT message, WPARAM wParam, LPARAM lParam, bool* handled) {
    if (!View())
        return 0;
    switch (message) {
    case WM_SIZE:
        View()->Resize();
        break;
    // The release of the button may now go to another window, and the turn would go on without it.
    case WM_KILLFOCUS:
    case WM_ACTIVATEAPP:
        if (around_)
            around_->StopTurning();
        break;
    case WM_MOUSEMOVE:
        // Windows also sends this message when the pointer has not moved, for instance when a
        // window under it changes; that must not bring the tools back.
        if (std::exchange(lastPointer_, lParam) != lParam)
            ShowTools();
        break;
    case WM_LBUTTONDOWN:
    case WM_MOUSEWHEEL:
        ShowTools();
        break;
    // While an element holds the capture, as in a turn with the mouse, Escape does not close the
    // window.
    case WM_KEYDOWN:
    case WM_SYSKEYDOWN:
        *handled = !Zel0GetGValue(kSlotCapture) && OnKey(wParam);
        break;
    }
    // Outside the switch, so that one message can show the tools and zoom as well.
    if (const int direction = ZoomDirectionOf(message, wParam)) {
        Zoom(direction);
        *handled = true;
    }
    return 0;
}

bool CFullScreenWindow::OnKey(WPARAM key) {
    if (key == VK_ESCAPE)
        EndModal(kDialogClosed);
    else if (key == VK_F1)
        OpenTutorialLink();
    // Alt counts as handled though it does nothing, since Windows would otherwise go into menu
    // mode.
    return key == VK_ESCAPE || key == VK_F1 || key == VK_MENU;
}

} // namespace

void ShowFullScreen(const Panorama& panorama, ZelObject picture) {
    CFullScreenWindow(panorama, picture).Run();
}
