// The program's one top-level window, around the main view. It keeps the panorama that the pages work on.
#pragma once

#include "app/shell/dialogs/about.h"
#include "app/shell/frame/main_view.h"

constexpr char16_t kMainFrameClass[] = u"SEAMWEAVEWND";
// From another start of the program, which has left pictures in the settings; with a first word of 1,
// which could not.
constexpr UINT kMessageHandOver = WM_USER + 100;
// At a display scale of 1.
constexpr SIZE kSmallestMainFrame = {1024, 600};

class CMainFrame : public CSkinFrame {
public:
    // Maximised, behind the splash. False when its layout is missing.
    bool Open();
    // Tests look at it here; pages are given it.
    Panorama& GetPanorama() { return panorama_; }

private:
    void AdjustWindowClass(WNDCLASSEXW* windowClass) override;
    void OnCreated() override;
    bool MayPanoramaGo();
    bool CanClose() override;
    void OnClosed() override;
    LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam, bool* handled) override;
    std::vector<std::u16string> FilesInWork() const;
    void TakeHandedOverFiles();

    bool isHandOverWaiting_ = false;
    bool hasHandOverFailed_ = false;
    bool isAskedToEnd_ = false;    // just now, with a question for the user perhaps
    bool endsWithSession_ = false; // the user was asked, and agreed
    bool hasSessionEnded_ = false;
    bool isEndDue_ = false; // it was put off until some work was done
    bool closesWhenEnabled_ = false;
    Panorama panorama_;
    std::unique_ptr<CMainView> view_;
    CSplashWindow splash_;
};

// The main monitor without the desktop's bars.
RECT DesktopWorkArea();
