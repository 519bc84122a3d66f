// The panorama as it was stitched, to be corrected by hand. Either a click on an overlap leads to its two
// pictures, whose details the user matches; or the user leads the seams through points.
//
// fine_tune_page.cpp has the controls and the ways to and from the page, seam_editing.cpp the mouse and what
// it does to the seams.
#pragma once

#include "app/shell/frame/neighbour_pages.h"
#include "app/shell/windows/event_target.h"
#include "app/view/picture_view.h"
#include "app/workflow/seams/picture_pair.h"
#include "app/workflow/seams/seam_overlay.h"

#include <optional>

class CFineTunePage final : public CSubLayout, public CSkinEventTarget, public FineTunePageInterface {
public:
    CFineTunePage(Panorama& panorama, ZelObject parent, const char16_t* layout);
    ~CFineTunePage() override;

    void BeginVisit(ObjectRef picture) override;
    // Asks before the first change takes the edits of the result page.
    bool MayChange();
    // With the progress dialog open. Seams that the user has led keep their points. When it fails, the page
    // stays as it was.
    bool RestitchPair(const PicturePair& pair, const MatchPointSet& points);
    const CSeamOverlay& Overlay() const { return overlay_; }

    void Show() override;
    LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam, bool* handled) override;
    void OnCommand(Command command) override { view_.OnCommand(command); }
    void LimitMenu(MenuState& menu) const override;
    std::optional<bool> SaveResult() override;
    void StepTowardsStart() override { OnBack(); }

private:
    using Look = CSeamOverlay::Look;

    void BindDefaults() override;
    void ShowPanorama(ObjectRef picture);
    void OnModeChanged();
    void UpdateControls();
    void OpenAdjustPage(size_t overlap);
    void OnDone();
    void OnBack();
    void DiscardWithPanorama();
    bool LeaveUnchanged();
    void Leave();
    void Clear();
    void NoteChange();

    bool OnMouse(UINT message, POINT client);
    bool IsOnPicture(POINT client);
    std::vector<size_t> OverlapsAt(POINT point) const;
    std::optional<size_t> OverlapWithPointAt(POINT point) const;
    std::optional<size_t> OverlapTaking(POINT point) const;
    bool ShowCursorOfOverlap();
    bool OnButtonDown(POINT point);
    void OnButtonUp(POINT point, bool isOnPicture);
    bool SelectEditPoint(POINT point);
    void InsertEditPoint(POINT point);
    bool MoveEditPoint(POINT point);
    void RemoveEditPoint(POINT point);
    void ResetSeams();
    void LeadSeamsAgain(const std::vector<SeamLine>& before);
    enum class Reblending { kDone, kChangesNothing, kFailed };
    Reblending ReblendSeam(size_t overlap, const SeamEdit& edit);

    CPictureView view_;
    CSeamOverlay overlay_;
    std::vector<PicturePair> pairs_; // one for each line of the overlay
    size_t selected_ = 0;            // the overlap last worked on, which goes first where several meet

    // The left button, while it is down on an overlap with its seam.
    struct Press {
        POINT point; // in pixels of the panorama
        bool isOnEditPoint;
    };
    std::optional<Press> press_;

    bool isChanged_ = false;  // during the visit
    bool takesEdits_ = false; // the first change, and nobody has agreed yet
};
