// What happens inside the main window: switches between the pages, hands them messages and menu commands, and
// keeps what outlives a page.
#pragma once

#include "app/shell/frame/pages.h"
#include "app/shell/windows/control_name.h"

#include <array>
#include <functional>
#include <string>
#include <vector>

enum class StitchMode { kAutomatic = 0, kHorizontal = 1, k360 = 2, kVertical = 3, kTile = 4 };

// Posted to the main window when the splash has gone.
constexpr UINT kMessageSplashEnded = 10001;

class CMainView {
public:
    // Shows the first page. No timer elapses and no message is handled before the program's start is
    // complete.
    explicit CMainView(ZelObject root);
    CMainView(const CMainView&) = delete;
    CMainView& operator=(const CMainView&) = delete;
    ~CMainView();

    // ---- Pages

    // Makes the page at its first use. A page that is live stays as it is.
    void ShowPage(PageSlot slot);
    // Makes the page without showing it.
    CSubLayoutBase* CreatePage(PageSlot slot);
    void DeletePage(PageSlot slot);
    // Null for a page that was never made.
    template <class Page = CSubLayoutBase>
    Page* GetPage(PageSlot slot) const {
        return dynamic_cast<Page*>(pages_[slot].get());
    }
    PageSlot CurrentPage() const { return currentPage_; }

    // Whether the upright ones of the pages that have two forms serve the present result.
    bool IsVerticalResult() const;
    PageSlot ResultPage() const { return IsVerticalResult() ? kPageResultVertical : kPageResult; }
    PageSlot FramePage() const { return IsVerticalResult() ? kPageFrameVertical : kPageFrame; }
    PageSlot FineTunePage() const { return IsVerticalResult() ? kPageFineTuneVertical : kPageFineTune; }
    PageSlot AdjustPage() const { return IsVerticalResult() ? kPageAdjustVertical : kPageAdjust; }

    // ---- The window around them. MainFrameWindow() is its handle.

    ZelObject Root() const { return root_; }
    void SetStatusText(const std::u16string& text, bool redrawNow = false);
    // Lays out and paints the whole window at once.
    void Redraw();
    // Asks the live page which commands it has.
    void UpdateMenu();
    void ShowViewMenu(bool visible);

    // ---- The panorama in the making

    CStitchBridge& StitchSession() const { return *stitchSession_; }
    void SetStitchSession(std::shared_ptr<CStitchBridge> session) { stitchSession_ = std::move(session); }
    CResultDoc& ResultDoc() const { return *resultDoc_; }

    StitchMode GetStitchMode() const { return stitchMode_; }
    void SetStitchMode(StitchMode mode) { stitchMode_ = mode; }
    // Whether it has changes that no picture file holds.
    bool IsModified() const { return isModified_; }
    void SetModified(bool modified) { isModified_ = modified; }
    // Before the panorama goes: asks about such changes. `save` answers false when the user changed their
    // mind or it failed; then, and after a cancel, the panorama stays.
    bool MayDropResult(const std::function<bool()>& save);

    // The paths of the source pictures, in the order of the album.
    const std::vector<std::u16string>& GetPictureList() const { return pictures_; }
    void SetPictureList(std::vector<std::u16string> paths) { pictures_ = std::move(paths); }
    bool AllPicturesExist() const;

    // The picture whose tags go into an export. Unless it was opened as the result itself, the other source
    // pictures may stand in for it.
    void SetSourcePath(std::u16string path, bool isOpenedPicture) {
        sourcePath_ = std::move(path);
        isOpenedPicture_ = isOpenedPicture;
    }
    const std::u16string& SourcePath() const { return sourcePath_; }
    bool IsOpenedPicture() const { return isOpenedPicture_; }

    // Dots per inch.
    void SetOutputResolution(int horizontal, int vertical) { outputResolution_ = {horizontal, vertical}; }
    SIZE OutputResolution() const { return outputResolution_; }

    bool isAutomaticLayout = false; // the last stitch found its arrangement itself
    bool isPortraitResult = false;  // taller than wide
    int fullTurn = 0;               // how many columns of the result make one; 0 when nobody knows
    int alignmentLevel = 0;
    int tileRows = 0;
    int tileColumns = 0;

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
    ZelObject FindMenuItem(ControlName name) const;
    CSubLayoutBase* LivePage() const;
    bool SaveResult();
    void FollowWindowState();
    void ShowDisabledOverlay(bool isWindowEnabled);

    ObjectRef root_;
    std::shared_ptr<CStitchBridge> stitchSession_;
    std::shared_ptr<CResultDoc> resultDoc_;
    std::array<std::unique_ptr<CSubLayoutBase>, kPageCount> pages_;
    PageSlot currentPage_ = kPageStep1;
    StitchMode stitchMode_ = StitchMode::kAutomatic;
    bool isModified_ = false;
    std::vector<std::u16string> pictures_;
    std::u16string sourcePath_;
    bool isOpenedPicture_ = false;
    SIZE outputResolution_ = {300, 300};
    bool isSplashOpen_ = true;
};

// Exists from before the first page is made until after the last one has gone.
CMainView& MainView();
