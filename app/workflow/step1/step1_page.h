// The first page: the user finds a folder, chooses pictures and an arrangement, and goes on.
#pragma once

#include "app/shell/frame/pages.h"
#include "app/shell/frame/panorama.h"
#include "app/workflow/step1/folder_pane.h"
#include "app/workflow/thumbnails/thumbnail_view.h"
#include "platform/errand.h"

class CStep1Page : public CSkinEventTarget, public CSubLayout {
public:
    CStep1Page(Panorama& panorama, ZelObject parent);
    ~CStep1Page() override;

    void Show() override;
    void Hide() override;
    LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam, bool* handled) override;
    void OnCommand(Command command) override;
    void LimitMenu(MenuState& menu) const override;
    void StepTowardsStart() override {}
    void ApplyHandedOverFiles() override;
    std::vector<std::u16string> HandedOverFiles() const override { return handedOver_; }

private:
    class Busy;

    void BindDefaults() override;
    void InitControls();
    void FitSmallScreen();
    void FillOutputSizes();
    void OnSelectionChanged(int32_t count);
    void OnSizeRadio();
    void OnHideTreeCheck();
    void OnSplitterHeld(bool held);
    bool IsGroupMode();
    void SetGroupMode(bool on);
    void UpdateGroupCheck();

    void SelectFolder(const std::u16string& folder);
    bool OnFolderSelected(bool isClicked);
    bool WaitsForLastFolder();
    bool OnFolderChanged();
    void OpenFolder(const std::u16string& folder);

    void RotateSelected(int32_t angle);
    void ShowFileProperties();
    void ChooseHandedOverFiles(std::vector<std::u16string> files);
    StitchMode ChosenMode() const;
    void OnNext();

    std::unique_ptr<CThumbnailView> thumbnails_;
    std::unique_ptr<FolderPane> folders_;
    std::u16string folder_, noPicturesText_;
    // The folder of the last time, when its disk is silent or has to wake up. It takes the place of its
    // stand-in when it answers soon, and is remembered for the next time, unless another one is chosen
    // meanwhile.
    struct LastFolder {
        LastFolder(const std::u16string& path, const std::u16string& standIn)
            : path(path), standIn(standIn), isThere(path, IsFolder, path) {}
        static bool IsFolder(const std::u16string& path);

        const std::u16string path, standIn;
        Errand<bool> isThere;
        const std::chrono::steady_clock::time_point begin = std::chrono::steady_clock::now();
    };
    std::optional<LastFolder> lastFolder_;
    std::vector<std::u16string> handedOver_; // until their folder is shown
    SIZE leastPageSize_{}, leastThumbPaneSize_{};
    bool isBusy_ = false;
    bool wasHidden_ = false;
    bool wasGroupMode_ = false; // before the files were handed over
};
