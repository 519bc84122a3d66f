// The last page before saving: a frame around the panorama, texts on it, and a caption. They live in the
// document and only lie over the picture; they become pixels for a file, a printer or the full screen.
#pragma once

#include "app/result/frame/caption_field.h"
#include "app/result/frame/color_panel.h"
#include "app/shell/frame/neighbour_pages.h"
#include "app/view/overlays/document_overlays.h"
#include "app/view/picture_view.h"

class CFramePage final : public CSubLayout, public CSkinEventTarget, public FramePageInterface {
public:
    CFramePage(Panorama& panorama, ZelObject parent, PageSlot slot);
    ~CFramePage() override;

    void BeginVisit(ZelObject picture) override;

    void Show() override;
    void Hide() override;
    LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam, bool* handled) override;
    void OnCommand(Command command) override;
    void LimitMenu(MenuState& menu) const override;
    std::optional<bool> SaveResult() override { return OnSave(); }
    bool MayBeLeft() override;
    void StepTowardsStart() override { OnDone(); }

private:
    void BindDefaults() override;
    void ShowPicture(ZelObject picture);
    void UpdateControls();
    void NoteChange();
    bool HasFrameOrText() const;
    bool IsCaptionCurrent() const;
    bool OnKey(WPARAM key);
    bool OnViewNotify(uint32_t code, intptr_t a, intptr_t b);
    void OnPress(POINT point);
    bool OnRelease(POINT point);

    void RefuseFrame();
    void SwitchFrame(bool on);
    void OpenColorPanel();
    void CloseColorPanel();
    void SetColorIndex(int32_t index);
    void RecolorTexts(COLORREF before);
    void SwitchCaption(bool on);
    void ChooseCaption();
    void OnCaptionTyped(const std::u16string& words);
    void RunTextDialog(bool adds);
    void OnDeleteText();

    bool OnSave();
    void OnFullScreen();
    void OnPrint();
    void OnDone();

    const bool isVertical_;
    CResultDoc& document_;
    ObjectRef picture_; // with room for the frame while that is on
    CPictureView view_;
    CDocumentOverlays overlays_;
    CColorPanel colors_;
    std::optional<CCaptionField> caption_;
    bool isDoubleClick_ = false; // the last press
    bool isChanged_ = false;     // by the user, during the visit
};
