// Two neighbouring pictures, side by side or one above the other. The user puts three marks on the same
// details in both, and the panorama is stitched again by them.
#pragma once

#include "app/shell/frame/pages.h"
#include "app/shell/windows/event_target.h"
#include "app/view/zoom_bar.h"
#include "app/workflow/seams/mark_overlay.h"
#include "app/workflow/seams/picture_pair.h"

class CAdjustPage final : public CSubLayout, public CSkinEventTarget {
public:
    // The left or upper one, then the other.
    using Pictures = std::array<ObjectRef, 2>;

    CAdjustPage(Panorama& panorama, ZelObject parent, const char16_t* layout);
    ~CAdjustPage() override;

    // The marks stand on details that the engine has found in both.
    void BeginVisit(const PicturePair& pair, Pictures pictures);
    MarkedPair GetMarks() const;

    void Show() override;
    void Hide() override;
    LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam, bool* handled) override;
    void OnCommand(Command command) override { zoomBar_.OnCommand(command); }
    void LimitMenu(MenuState& menu) const override;
    std::optional<bool> SaveResult() override;
    void StepTowardsStart() override { OnBack(); }

private:
    struct Side {
        ImageControl control;
        ObjectRef picture;
        CMarkOverlay marks;
    };

    void BindDefaults() override;
    void SetPictures(Pictures pictures);
    PictureFit Fit() const;
    void SetZoomLevel(int level);
    static int OnImageControlNotify(ZelObject control, uint32_t code, intptr_t, intptr_t, intptr_t user);

    bool OnMouse(UINT message, POINT client);
    void SelectMark(int mark);
    void OnAutoMatch();
    // Nothing when a picture can't be loaded, which the user has been told.
    std::optional<bool> FindSelectedMark();
    void OnStartOver();
    void OnBack();

    std::array<Side, 2> sides_;
    CZoomBar zoomBar_;
    PicturePair pair_;
    int selectedMark_ = 0;
    int32_t presetDifference_ = 0; // between the triangles of the marks as they came
};
