// The finished panorama, or a picture that was opened: to look at, to crop, straighten and brighten, and to
// take on to saving, printing, the frame or the seams. Picture, crop and edits are the panorama's.
//
// result_page.cpp has the controls, keys and menu, result_ways.cpp the ways to other pages, and
// result_modes.cpp straightening and brightness.
#pragma once

#include "app/result/page/page_popup.h"
#include "app/shell/frame/neighbour_pages.h"
#include "app/view/picture_view.h"

class LongWork;

class CResultPage final : public CSubLayout, public CSkinEventTarget, public ResultPageInterface {
public:
    CResultPage(Panorama& panorama, ZelObject parent, PageSlot slot);
    ~CResultPage() override;

    void Show() override;
    void Hide() override;
    LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam, bool* handled) override;
    void OnCommand(Command command) override;
    void LimitMenu(MenuState& menu) const override;
    std::optional<bool> SaveResult() override { return ExportResult(); }
    void StepTowardsStart() override { OnStartOver(); }

    bool ExportPart(ZelObject picture, const RECT& part) override;

private:
    enum class Mode { kNone, kStraighten, kBrightness };
    static constexpr ControlName kCancelButton = "butn_text1"; // of both panels

    void BindDefaults() override;
    void FollowPanorama();
    bool OnKey(WPARAM key);

    ObjectRef GetOutputPicture();
    bool ExportResult();
    bool MayDropResult();
    void OnStartOver();
    void OnBack();
    void OnOpenPicture();
    void OnFineTune();
    void OnFrame();
    void OnPrint();
    void OnFullScreen();

    void OnModeBox(Mode mode, ZelObject box);
    void LeaveMode(bool apply);
    void EnterStraightenMode();
    void LeaveStraightenMode(bool apply);
    void SetStraightenAngle(int angle);
    void BuildStraightenPreview();
    void EnterBrightnessMode();
    void LeaveBrightnessMode(bool apply);
    void ApplyQuickSharpen();
    void ApplyOperation(uint32_t operation, const void* parameters);

    const PageSlot slot_;
    CPictureView view_;
    CCropMarquee marquee_;

    Mode mode_ = Mode::kNone;
    CPagePopup popup_;
    ObjectRef reducedPicture_;
    ObjectRef referenceLines_;
    int straightenAngle_ = 0; // tenths of a degree, clockwise
    int brightness_ = 0;
    int contrast_ = 0;
    LongWork* operationWork_ = nullptr; // while an operation is applied
};
