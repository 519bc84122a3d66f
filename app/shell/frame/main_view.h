// What happens inside the main window: switches between the pages, and hands them messages and menu commands.
#pragma once

#include "app/shell/frame/pages.h"
#include "app/shell/frame/panorama.h"
#include "app/shell/windows/control.h"
#include "app/shell/windows/control_name.h"

#include <array>
#include <string>
#include <utility>

// Posted to the main window when the splash has gone.
constexpr UINT kMessageSplashEnded = 10001;

class CMainView {
public:
    // Shows the first page. No timer elapses and no message is handled before the program's start is
    // complete.
    CMainView(Panorama& panorama, ZelObject root);
    CMainView(const CMainView&) = delete;
    CMainView& operator=(const CMainView&) = delete;
    ~CMainView();

    // ---- Pages

    // Makes the page at its first use. A page that is live stays as it is.
    void ShowPage(PageSlot slot);
    // The same for a page that is to show something: `given` is for its BeginVisit.
    template <class Page, class... Given>
    void Visit(PageSlot slot, Given&&... given) {
        if (auto* page = dynamic_cast<Page*>(CreatePage(slot))) {
            ShowPage(slot);
            page->BeginVisit(std::forward<Given>(given)...);
        }
    }
    // Makes the page without showing it.
    CSubLayoutBase* CreatePage(PageSlot slot);
    void DeletePage(PageSlot slot);
    // Null for a page that was never made.
    template <class Page = CSubLayoutBase>
    Page* GetPage(PageSlot slot) const {
        return dynamic_cast<Page*>(pages_[slot].get());
    }
    PageSlot CurrentPage() const { return currentPage_; }

    // Of the pages that have two forms, those that serve the present panorama.
    PageSlot ResultPage() const { return panorama_.IsVertical() ? kPageResultVertical : kPageResult; }
    PageSlot FramePage() const { return panorama_.IsVertical() ? kPageFrameVertical : kPageFrame; }
    PageSlot FineTunePage() const { return panorama_.IsVertical() ? kPageFineTuneVertical : kPageFineTune; }

    // ---- The window around them. MainFrameWindow() is its handle.

    ZelObject Root() const { return root_; }
    void SetStatusText(const std::u16string& text, bool redrawNow = false);
    // Asks the live page which commands it has.
    void UpdateMenu();
    // Darkens the window unless it is enabled, or is to look so.
    void ShowDisabledOverlay(bool isWindowEnabled);

    // ---- For the main frame

    LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam, bool* handled);
    // The user has chosen the command in the menu.
    void OnCommand(Command command);
    bool CanClose();
    void OnClosed();
    // Walks back to the first page; false when the user stopped on the way.
    bool ReturnToStart();

private:
    void BuildMenu();
    ZelObject Find(ControlName name) const;
    ControlOf<kClassMenuCell> FindMenuItem(ControlNameOf<kClassMenuCell> name) const;
    CSubLayoutBase* LivePage() const;
    bool SaveResult();
    void FollowWindowState();

    ObjectRef root_;
    Panorama& panorama_;
    std::array<std::unique_ptr<CSubLayoutBase>, kPageCount> pages_;
    PageSlot currentPage_ = kPageStep1;
    bool isSplashOpen_ = true;
};

// Exists from before the first page is made until after the last one has gone.
CMainView& MainView();
