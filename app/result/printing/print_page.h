// Shows the picture on its sheets as it will come out, and prints it. The slider's position is the negative
// of the print's resolution, so that the print grows to the right.
#pragma once

#include "app/result/printing/grid_overlay.h"
#include "app/result/printing/printer_choice.h"
#include "app/shell/frame/neighbour_pages.h"
#include "app/shell/windows/event_target.h"
#include "app/view/overlays/document_overlays.h"
#include "skin/controls/plus/fields.h"

class CPrintPage final : public CSubLayout, public CSkinEventTarget, public PrintPageInterface {
public:
    CPrintPage(Panorama& panorama, ZelObject parent);
    ~CPrintPage() override;

    bool Prepare(bool portrait) override { return printer_.Prepare(portrait); }
    void BeginVisit(ZelObject picture, PageSlot from) override;

    void Show() override;
    void Hide() override;
    LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam, bool* handled) override;
    void OnCommand(Command command) override;
    void LimitMenu(MenuState& menu) const override;
    std::optional<bool> SaveResult() override;
    void StepTowardsStart() override { OnCancel(); }

private:
    void BindDefaults() override;
    void BindList(ControlNameOf<kClassComboBox> name, std::function<void(int32_t index)> chosen);
    void ShowPicture(ZelObject picture);

    void FollowPrinter();
    void ShowChoices();
    void BuildLayoutList();
    void SelectLayout(size_t index);
    void FitPaperFrame();
    void SetResolution(int32_t resolution);
    void ShowPrintSize();
    void ApplyPreviewZoom();
    void StepSize(int direction);

    void OnSetup();
    void OnPrint();
    void OnCancel();

    std::u16string cancelText_;
    ImageControl control_;
    ObjectRef picture_;
    CDocumentOverlays overlays_;
    CGridOverlay grid_;
    CPrinterChoice printer_;
    std::vector<PosterLayout> layouts_;
    ResolutionRange range_; // of the chosen layout
    Poster poster_ = {};
    PageSlot returnPage_ = kPageResult;
};
