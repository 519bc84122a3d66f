#include "app/shell/frame/main_view.h"

#include "app/shell/base/settings.h"
#include "app/shell/dialogs/about.h"
#include "app/shell/dialogs/help.h"
#include "app/shell/dialogs/message_dialog.h"
#include "app/shell/frame/main_frame.h"
#include "app/shell/windows/application.h"
#include "app/shell/windows/elements.h"
#include "app/shell/windows/stray_clicks.h"
#include "platform/windows/focus.h"
#include "platform/windows/input.h"
#include "platform/windows/veil.h"
#include "platform/windows/window_painting.h"
#include "platform/windows/window_placement.h"
#include "skin/controls/controls.h"
#include "skin/controls/plus/menus.h"
#include "skin/engine/element_calls.h"

#include <algorithm>

namespace {

struct MenuCommand {
    ControlNameOf<kClassMenuCell> item;
    Command command;
};

constexpr MenuCommand kMenuCommandTable[] = {
    {"mece_new", kCommandNew},
    {"mece_open", kCommandOpen},
    {"mece_OpenVideo", kCommandOpenVideo},
    {"mece_ExportImages", kCommandExportImages},
    {"mece_save", kCommandSave},
    {"mece_export", kCommandExport},
    {"mece_prtsetup", kCommandPrintSetup},
    {"mece_print", kCommandPrint},
    {"mece_6", kCommandReserved},
    {"mece_exit", kCommandExit},
    {"mece_zoomin", kCommandZoomIn},
    {"mece_zoomout", kCommandZoomOut},
    {"mece_fullscrn", kCommandFullScreen},
    {"mece_fileproperties", kCommandFileProperties},
    {"mece_ShowTooltip", kCommandShowTooltip},
    {"mece_help", kCommandHelp},
    {"mece_howtoshoot", kCommandHowToShoot},
    {"mece_checklist", kCommandChecklist},
    {"mece_about1", kCommandAbout},
    {"mece_howtoshootVideo", kCommandHowToShootVideo},
    {"mece_Videochecklist", kCommandVideoChecklist},
    {"MenuItem_checkupdate", kCommandCheckUpdate},
};

CMainView* mainView = nullptr;

intptr_t MenuItemHandler(ZelObject, uint32_t code, intptr_t, intptr_t command) {
    if (mainView && code == kNotifyMenuCommand)
        mainView->OnCommand(static_cast<Command>(command));
    return 0;
}

// The commands that are the same on every page. True when the page need not hear of it.
bool RunCommonCommand(Command command) {
    switch (command) {
    case kCommandCheckUpdate:
        return true;
    case kCommandExit:
        PostMessageW(MainFrameWindow(), WM_CLOSE, 0, 0);
        return false;
    case kCommandHelp:
        OpenTutorialLink(HelpPage::kTutorial);
        return false;
    case kCommandHowToShoot:
        OpenTutorialLink(HelpPage::kQuestions);
        return false;
    case kCommandChecklist:
        OpenTutorialLink(HelpPage::kSupport);
        return false;
    case kCommandAbout:
        ShowAboutDialog(MainFrameWindow());
        return true;
    default:
        return false;
    }
}

} // namespace

CMainView& MainView() {
    return *mainView;
}

CMainView::CMainView(Panorama& panorama, ZelObject root) : root_(ObjectRef::Keep(root)), panorama_(panorama) {
    mainView = this;
    panorama_.onModified = [this] { SetStatusText(GetSkinString(kStringReady)); };
    BuildMenu();
    ShowPage(kPageStep1);
}

CMainView::~CMainView() {
    OnClosed();
    panorama_.onModified = [] {};
    mainView = nullptr;
}

void CMainView::OnClosed() {
    for (auto& page : pages_)
        page.reset();
}

ZelObject CMainView::Find(ControlName name) const {
    return FindIn(root_, name);
}

// ---- Pages

void CMainView::ShowPage(PageSlot slot) {
    if (pages_[slot] && pages_[slot]->IsLive())
        return;
    if (CSubLayoutBase* live = LivePage())
        live->Hide();
    SetStatusText(GetSkinString(kStringReady)); // what was said about the last page is over
    if (CSubLayoutBase* page = CreatePage(slot))
        page->Show();
    currentPage_ = slot;
    NotePageChange();
    UpdateMenu();
    if (IsHandOverKept()) // it may have waited for this
        PostMessageW(MainFrameWindow(), kMessageHandOver, 0, 0);
}

CSubLayoutBase* CMainView::CreatePage(PageSlot slot) {
    if (!pages_[slot]) {
        pages_[slot] = MakePage(panorama_, Find("displaylayer"), slot);
        if (pages_[slot] && !pages_[slot]->IsLive() && LivePage())
            SetElementVisible(pages_[slot]->Child(), false);
    }
    return pages_[slot].get();
}

void CMainView::DeletePage(PageSlot slot) {
    pages_[slot].reset();
}

CSubLayoutBase* CMainView::LivePage() const {
    const auto live = std::ranges::find_if(pages_, [](const auto& page) { return page && page->IsLive(); });
    return live == pages_.end() ? nullptr : live->get();
}

bool CMainView::ReturnToStart() {
    while (currentPage_ != kPageStep1) {
        const PageSlot before = currentPage_;
        if (CSubLayoutBase* page = LivePage())
            page->StepTowardsStart();
        if (currentPage_ == before)
            return false;
    }
    return true;
}

// ---- The menu

ControlOf<kClassMenuCell> CMainView::FindMenuItem(ControlNameOf<kClassMenuCell> name) const {
    const auto menu = FindIn<kClassMenuBar>(root_, "rootMenu");
    return ControlOf<kClassMenuCell>(Send(menu, kMenuFind, true, name.Text()));
}

void CMainView::BuildMenu() {
    for (const auto& [item, command] : kMenuCommandTable)
        Send(FindMenuItem(item), kElementSetHandler, &MenuItemHandler, command);
    const bool showsTips = LoadShowTips();
    Send(root_, kTooltipSetEnabled, showsTips);
    Send(FindMenuItem("mece_ShowTooltip"), kEntrySetChecked, showsTips);
    SetElementVisible(Find("ocat_win"), true);
    SetElementVisible(Find("ocat_mac"), false);
}

void CMainView::UpdateMenu() {
    CSubLayoutBase* page = LivePage();
    if (!page)
        return;
    MenuState menu;
    page->LimitMenu(menu);
    for (const auto& [name, command] : kMenuCommandTable) {
        const ZelObject item = FindMenuItem(name);
        SetElementVisible(item, menu.IsVisible(command));
        SetElementEnabled(item, menu.IsEnabled(command));
    }
    SetElementVisible(FindMenuItem("View"), menu.IsVisible(kCommandZoomIn)); // or nothing would be left in it
}

void CMainView::OnCommand(Command command) {
    if (RunCommonCommand(command))
        return;
    CSubLayoutBase* page = LivePage();
    if (!page)
        return;
    page->OnCommand(command);
    if (command == kCommandOpen)
        SetFocus(MainFrameWindow());
}

// ---- The window

void CMainView::SetStatusText(const std::u16string& text, bool redrawNow) {
    SetElementText(Find("status_bar"), text);
    if (!redrawNow)
        return;
    Send(Send(root_, kElementGetRoot), kRootRepaintChanged);
    UpdateWindow(MainFrameWindow());
}

void CMainView::FollowWindowState() {
    const bool isMaximized = IsZoomed(MainFrameWindow());
    const auto button = FindIn<kClassCheckBox>(root_, "chck_maxwindows");
    Send(button, kCheckBoxSet, !isMaximized);
    SetElementTooltip(button, GetSkinString(isMaximized ? kStringRestore : kStringMaximize));
    SetElementVisible(Find("hcata_resize"), !isMaximized);
}

void CMainView::ShowDisabledOverlay(bool isWindowEnabled) {
    SetElementVisible(Find("hcata_disable"), !isWindowEnabled);
    VeilChildWindows(MainFrameWindow(), isWindowEnabled ? 0 : kWindowVeilOpacity);
}

LRESULT CMainView::OnMessage(UINT message, WPARAM wParam, LPARAM lParam, bool* handled) {
    switch (message) {
    case WM_SIZE:
        FollowWindowState();
        break;
    case WM_ENABLE:
        ShowDisabledOverlay(wParam);
        break;
    case WM_KEYDOWN:
    case WM_SYSKEYDOWN:
        // Enter stitches, prints and opens: held down, it would do so on page after page, or again and again.
        // Delete would remove all pictures of an arrangement, or all texts, and not only one.
        *handled = isSplashOpen_ || ((wParam == VK_RETURN || wParam == VK_DELETE) && IsRepeatedKey(lParam));
        if (*handled || Zel0GetGValue(kSlotCapture))
            return 0;
        if (wParam == VK_F1 && !IsRepeatedKey(lParam))
            OpenTutorialLink();
        break;
    case kMessageSplashEnded:
        isSplashOpen_ = false;
        break;
    case kMessageNoBrowser: // a dialog may be open
        ShowMessageTextById(GetActiveWindow() ? GetActiveWindow() : MainFrameWindow(), kStringNoBrowser,
                            kIconWarning);
        return 0;
    }
    CSubLayoutBase* page = LivePage();
    return page ? page->OnMessage(message, wParam, lParam, handled) : 0;
}

bool CMainView::CanClose() {
    CSubLayoutBase* page = LivePage();
    return !page || (page->MayBeLeft() && panorama_.MayBeDropped([this] { return SaveResult(); }));
}

// A page that can't save hands the work on to the one before it; no Yes ends in a panorama that is lost.
bool CMainView::SaveResult() {
    while (CSubLayoutBase* page = LivePage()) {
        if (const std::optional<bool> isSaved = page->SaveResult())
            return *isSaved;
        const PageSlot before = currentPage_;
        page->StepTowardsStart();
        if (currentPage_ == before)
            return false;
    }
    return true;
}
