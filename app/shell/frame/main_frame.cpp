#include "app/shell/frame/main_frame.h"

#include "app/shell/base/display_scale.h"
#include "app/shell/base/folders.h"
#include "app/shell/base/settings.h"
#include "app/shell/dialogs/message_dialog.h"
#include "app/shell/dialogs/progress_dialog.h"
#include "app/shell/frame/neighbour_pages.h"
#include "app/shell/windows/application.h"
#include "platform/rects.h"
#include "platform/windows/cursors.h"
#include "platform/windows/focus.h"
#include "platform/windows/shared_windows.h"
#include "platform/windows/system_values.h"
#include "platform/windows/timers.h"
#include "platform/windows/window_painting.h"
#include "platform/windows/window_placement.h"

constexpr int kProgramIcon = 107;

RECT DesktopWorkArea() {
    RECT area = {};
    SystemParametersInfoW(SPI_GETWORKAREA, 0, &area, 0);
    return area;
}

static SIZE SmallestSizeIn(SIZE workArea) {
    return {std::min(Scaled(kSmallestMainFrame.cx), workArea.cx),
            std::min(Scaled(kSmallestMainFrame.cy), workArea.cy)};
}

bool CMainFrame::Open() {
    const RECT work = DesktopWorkArea();
    const SIZE size = SmallestSizeIn({WidthOf(work), HeightOf(work)});
    const RECT place = RectAt({work.left, work.top}, size);
    if (!CreateFromLayout(u"MainFrame.vui", &place, nullptr))
        return false;
    CenterIn(work);
    Show(SW_MAXIMIZE);
    if (!splash_.Open(Window(), kMessageSplashEnded))
        PostMessageW(Window(), kMessageSplashEnded, 0, 0);
    UpdateWindow(Window());
    return true;
}

void CMainFrame::AdjustWindowClass(WNDCLASSEXW* windowClass) {
    windowClass->lpszClassName = kMainFrameClass;
    windowClass->hIcon = LoadIconW(nullptr, kProgramIcon);
    windowClass->style |= CS_DBLCLKS;
}

void CMainFrame::OnCreated() {
    CSkinFrame::OnCreated();
    App().SetMainWindow(this);
    SetWindowTextW(Window(), GetSkinString(kStringProductName).c_str());
    ShareWindow(Window());
    BindByRole("butn_minwindows", ControlRole::kMinimize);
    BindByRole("chck_maxwindows", ControlRole::kMaximize);
    BindByRole("hcata_resize", ControlRole::kResizeGrip);
    BindByRole("cata_titlebar", ControlRole::kCaption);
    view_ = std::make_unique<CMainView>(panorama_, GetRootElement());
}

// While it is disabled, a dialog or long work further down the stack still needs the pages.
bool CMainFrame::MayPanoramaGo() {
    splash_.SendClose(); // it says nothing that would be missed
    return IsEnabled() && (!view_ || view_->CanClose());
}

bool CMainFrame::CanClose() {
    if (ProgressPutsOffEnd()) // also while pictures of a start are stitched
        return false;
    const bool hasToEnd = hasSessionEnded_ || isEndDue_;
    const bool isShowingFiles = !hasToEnd && !FilesInWork().empty();
    if (isShowingFiles || !MayPanoramaGo()) {
        closesWhenEnabled_ = closesWhenEnabled_ || (hasToEnd && !IsEnabled());
        return false;
    }
    if (hasToEnd) // pictures that only wait are not lost
        return true;
    panorama_.isGivenUp = hasHandOverFailed_ || IsHandOverKept(); // pictures of other starts are shown first
    if (panorama_.isGivenUp)
        PostMessageW(Window(), kMessageHandOver, 0, 0);
    return !panorama_.isGivenUp;
}

void CMainFrame::OnClosed() {
    Show(SW_HIDE); // or the pages would be seen to vanish
    view_->OnClosed();
}

// Nobody tells when another program has called the end off. But the program is still there then, and the user
// comes back to it.
static void TakeHandOverLater() {
    constexpr UINT kEndIsOver = 5000;
    SetTimer(nullptr, 0, kEndIsOver, [](HWND, UINT, uintptr_t timer, DWORD) {
        if (GetForegroundWindow()) {
            KillTimer(nullptr, timer);
            PostMessageW(MainFrameWindow(), kMessageHandOver, 0, 0);
        }
    });
}

LRESULT CMainFrame::OnMessage(UINT message, WPARAM wParam, LPARAM lParam, bool* handled) {
    switch (message) {
    case WM_GETMINMAXINFO: { // comes with the work area of the window's monitor as its maximised place
        auto& limits = *reinterpret_cast<MINMAXINFO*>(lParam);
        const SIZE smallest = SmallestSizeIn({limits.ptMaxSize.x, limits.ptMaxSize.y});
        limits.ptMinTrackSize = {smallest.cx, smallest.cy};
        *handled = true;
        break;
    }
    case WM_KEYDOWN:
    case WM_KEYUP:
    case WM_SYSKEYDOWN:
    case WM_SYSKEYUP:
        *handled = IsIconic(Window());
        break;
    case WM_QUERYENDSESSION: { // it stays open, as another program may still call the end off
        *handled = true;
        const bool isAskedAgain = std::exchange(isAskedToEnd_, true);
        endsWithSession_ = MayPanoramaGo();
        isAskedToEnd_ = isAskedAgain;
        if (isHandOverWaiting_ && endsWithSession_)
            TakeHandOverLater();
        else if (isHandOverWaiting_)
            PostMessageW(Window(), kMessageHandOver, 0, 0);
        return endsWithSession_;
    }
    case WM_ENDSESSION:
        panorama_.isGivenUp = endsWithSession_;
        hasSessionEnded_ = true;
        break;
    case WM_CLOSE:
        isEndDue_ = wParam;
        break;
    case WM_ENABLE:
        if (wParam && std::exchange(closesWhenEnabled_, false))
            PostMessageW(Window(), WM_CLOSE, true, 0);
        if (wParam && isHandOverWaiting_ && !isAskedToEnd_) // or they would hold up the end
            PostMessageW(Window(), kMessageHandOver, 0, 0);
        break;
    case kMessageHandOver:
        hasHandOverFailed_ = hasHandOverFailed_ || wParam;
        TakeHandedOverFiles();
        break;
    }
    return *handled || !view_ ? 0 : view_->OnMessage(message, wParam, lParam, handled);
}

// Pictures that the first page has still to show.
std::vector<std::u16string> CMainFrame::FilesInWork() const {
    const CSubLayoutBase* firstPage = view_ ? view_->GetPage(kPageStep1) : nullptr;
    return firstPage ? firstPage->HandedOverFiles() : std::vector<std::u16string>();
}

// Those of several starts come one after the other. The page for the order is left to the user meanwhile.
void CMainFrame::TakeHandedOverFiles() {
    const bool isNew = KeepHandOver(FilesInWork());
    isHandOverWaiting_ = !IsEnabled() || !FilesInWork().empty();
    if (isHandOverWaiting_ || !view_)
        return;
    if (std::exchange(hasHandOverFailed_, false))
        ShowMessageActivated(GetSkinString(kStringHandOverFailed) + u"\n" + GetUserDataFolder(), kIconError);
    if (!isNew && !panorama_.isGivenUp && view_->GetPage<AlbumPageInterface>(view_->CurrentPage()))
        return;
    const bool hasFiles = IsHandOverKept();
    // As for closing, or the way back would take frame, texts and corrections from what is then saved.
    panorama_.isGivenUp = hasFiles && view_->CanClose();
    CSubLayoutBase* firstPage =
        panorama_.isGivenUp && view_->ReturnToStart() ? view_->GetPage(kPageStep1) : nullptr;
    panorama_.isGivenUp = false;
    if (firstPage)
        firstPage->ApplyHandedOverFiles();
    while (!firstPage && IsHandOverKept()) // the user stays with what is there
        TakeHandOver();
}
