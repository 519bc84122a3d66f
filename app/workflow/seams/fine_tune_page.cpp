/*
 * Runs the page on which a stitched panorama is corrected by hand. BeginVisit resets the state of
 * the visit and hands the picture to ShowPanorama, which fills pairs_ and the overlay's lines in
 * step, so that one index names an overlap in both. Matched points come back through RestitchPair,
 * which has the engine stitch again and rebuilds the lines. isChanged_ then decides how the page
 * is left: OnDone hands a changed stitch to the panorama, OnBack asks before throwing it away, and
 * an unchanged visit just drops its corrections. Ways out that end the visit pass through Clear.
 */
#include "app/workflow/seams/fine_tune_page.h"

#include "app/shell/dialogs/long_work.h"
#include "app/shell/dialogs/message_dialog.h"
#include "app/shell/dialogs/progress_dialog.h"
#include "app/shell/frame/main_view.h"
#include "app/shell/frame/opening_pictures.h"
#include "app/shell/pictures/picture_files.h"
#include "app/shell/pictures/picture_layers.h"
#include "app/workflow/seams/adjust_page.h"
#include "app/workflow/seams/correction_pages.h"
#include "platform/rects.h"
#include "skin/controls/controls.h"
#include "viewpane/viewpane.h"

namespace {

constexpr ControlNameOf<kClassRadioButton> kMatchRadio = "rado_rado_text", kSeamRadio = "rado_rado_text1";
constexpr ControlNameOf<kClassCheckBox> kLineBox = "chck_showline";
constexpr ControlName kMatchHint = "view122", kSeamHint = "view1221";

// Both at once, and ready to be shown. Nothing when their disk doesn't answer.
std::optional<CAdjustPage::Pictures> LoadPair(const std::u16string& first, const std::u16string& second) {
    const auto load = [](const std::u16string& path) { return LoadPictureFromPath(path); };
    LongWork work(kStringLoading);
    Errand<ObjectRef> loads[] = {Errand<ObjectRef>(first, load, first),
                                 Errand<ObjectRef>(second, load, second)};
    CAdjustPage::Pictures pictures;
    for (size_t i = 0; i < pictures.size(); i++) {
        // Two failures are kept apart here. No answer ends the whole load with nothing, while a
        // picture that couldn't be read arrives as an empty reference, which OpenAdjustPage looks
        // for.
        auto loaded = loads[i].Wait(work.ForErrand());
        if (!loaded)
            return std::nullopt;
        pictures[i] = std::move(*loaded);
        work.PrepareToShow(pictures[i]);
    }
    return pictures;
}

} // namespace

CFineTunePage::CFineTunePage(Panorama& panorama, ZelObject parent, const char16_t* layout)
    : CSubLayout(panorama, parent, layout), view_(Child()) {
    AttachRoot(Child());
    overlay_.Attach(FindControl<kClassImageControl>("imgc_overlaprect"));
    overlay_.SetTag(view_.Control());
    view_.onZoomed = [] { MainView().UpdateMenu(); };
    view_.onNotify = [this](uint32_t code, intptr_t, intptr_t) {
        if (code == kNotifyViewRedrawn)
            overlay_.Refresh(false);
        return code == kToolPointerMove.code && ShowCursorOfOverlap();
    };
}

// The callbacks go first because overlay_ is declared after view_ and so is destroyed before it. A
// redraw reported while view_ is being torn down would otherwise reach an overlay that no longer
// exists.
CFineTunePage::~CFineTunePage() {
    view_.onZoomed = nullptr;
    view_.onNotify = nullptr;
}

void CFineTunePage::BindDefaults() {
    BindClick("butn_done", [this] { OnDone(); });
    BindClick("butn_back", [this] { OnBack(); });
    BindClick("butn_restore", [this] { ResetSeams(); });
    BindClick(kLineBox, [this] { UpdateControls(); });
    BindAction("radg", kNotifyRadioChosen, [this] { OnModeChanged(); });
}

void CFineTunePage::Show() {
    CSubLayout::Show();
    // The seams of a grid cross each other, and can't be moved.
    SetElementEnabled(FindControl(kSeamRadio), panorama_.GetStitchMode() != StitchMode::kTile &&
                                                   !panorama_.StitchSession().Seams().empty());
    // The percentage needs the size that the page has now.
    Send(parent_, kElementRedraw);
    view_.SetZoomPosition(view_.ZoomBar().Level());
    view_.FocusPage();
}

// ---- What it shows

void CFineTunePage::BeginVisit(ObjectRef picture) {
    isChanged_ = false;
    takesEdits_ = panorama_.IsEdited();
    selected_ = 0;
    // Has to come before ShowPanorama, which ends in UpdateControls and reads the radio buttons
    // there to choose between overlaps and seams.
    Send(FindControl<kClassRadioGroup>("radg"), kRadioGroupSet, 0, kMatchRadio.Text());
    ShowPanorama(std::move(picture));
    // Has to come after ShowPanorama, which empties the overlay and builds new lines; edit lines
    // set earlier would be lost.
    overlay_.SetEditLines(panorama_.StitchSession().GetSavedLines());
}

// Asks only while takesEdits_ is set. A yes clears it, so later changes in the visit go ahead
// without a question; any other answer leaves it set, so this change is refused and the next
// attempt asks again.
bool CFineTunePage::MayChange() {
    takesEdits_ =
        takesEdits_ && ShowMessageById(kStringSeamsTakeEdits, kButtonsYesNo | kIconQuestion) != kAnswerYes;
    return !takesEdits_;
}

void CFineTunePage::NoteChange() {
    isChanged_ = true;
    panorama_.SetModified(true);
}

// With the overlaps and seams of the last stitch.
void CFineTunePage::ShowPanorama(ObjectRef picture) {
    CStitchBridge& bridge = panorama_.StitchSession();
    const int32_t height = PictureSize(picture).cy;
    pairs_ = PairsOf(panorama_.GetStitchMode(), bridge.PictureCount(), panorama_.tileColumns);
    // Cut to the overlaps that the engine reports, so that the loop below never reads past them
    // and each pair kept has its line.
    pairs_.resize(std::min(pairs_.size(), bridge.Overlaps().size()));
    overlay_.lines.clear();
    for (size_t i = 0; i < pairs_.size(); i++) {
        const RECT overlap = bridge.Overlaps()[i];
        // The engine counts rows from the bottom and the overlay from the top, so top and bottom
        // trade places. In a panorama 1000 high, an overlap with top 100 and bottom 300 becomes
        // 700 to 900.
        SeamLine line({overlap.left, height - overlap.bottom, overlap.right, height - overlap.top},
                      pairs_[i].isSideBySide);
        // There may be fewer seams than overlaps; a line without one gets a null path.
        line.SetPath(i < bridge.Seams().size() ? bridge.Seams()[i] : nullptr);
        overlay_.lines.push_back(std::move(line));
    }
    bridge.SetFetchPicture(picture);
    view_.SetPicture(picture);
    OnModeChanged();
}

void CFineTunePage::OnModeChanged() {
    // A new mode, or a new panorama, starts with its lines visible even if the user had switched
    // them off. UpdateControls reads the box, so it is checked first.
    Send(FindControl(kLineBox), kCheckBoxSet, 1);
    UpdateControls();
}

void CFineTunePage::UpdateControls() {
    const bool movesSeams = Send(FindControl(kSeamRadio), kRadioGet);
    SetElementVisible(FindControl(kMatchHint), !movesSeams);
    SetElementVisible(FindControl(kSeamHint), movesSeams);
    SetElementVisible(FindControl("butn_restore"), movesSeams);
    SetElementEnabled(FindControl("butn_restore"), overlay_.HasEditPoints());
    // kNothing does more than hide the lines: OnMessage then passes no mouse messages to the
    // editing code.
    overlay_.look = !Send(FindControl(kLineBox), kCheckBoxGet) ? Look::kNothing
                    : movesSeams                               ? Look::kSeams
                                                               : Look::kOverlaps;
    overlay_.Refresh(true);
}

// ---- Keys and menu

LRESULT CFineTunePage::OnMessage(UINT message, WPARAM wParam, LPARAM lParam, bool* handled) {
    *handled = view_.OnMessage(message, wParam);
    if (*handled)
        ShowCursorOfOverlap();
    else if (overlay_.look != Look::kNothing)
        *handled = OnMouse(message, PointOfMessage(lParam));
    return 0;
}

void CFineTunePage::LimitMenu(MenuState& menu) const {
    LimitMenuForCorrections(menu);
    view_.LimitMenu(menu);
}

std::optional<bool> CFineTunePage::SaveResult() {
    auto* result = MainView().GetPage<ResultPageInterface>(MainView().ResultPage());
    if (isChanged_) {
        const RECT crop = panorama_.StitchSession().GetCropRect();
        return result->ExportPart(view_.Picture(), panorama_.KeptPartOf(view_.Picture(), crop));
    }
    // After a mere look it is the picture of before, which may have been edited.
    const ObjectRef picture = panorama_.LoadUncorrected();
    const bool isSaved = picture && result->ExportPart(picture, panorama_.KeptPartOf(picture));
    panorama_.BeginTrial();
    return isSaved;
}

// ---- To the two pictures of an overlap, and back

void CFineTunePage::OpenAdjustPage(size_t overlap) {
    const PicturePair pair = pairs_[overlap];
    const std::u16string paths[] = {panorama_.StitchSession().GetPath(pair.first),
                                    panorama_.StitchSession().GetPath(pair.second)};
    std::optional<CAdjustPage::Pictures> pictures = LoadPair(paths[0], paths[1]);
    if (!pictures) {
        ShowMessageById(kStringDiskIsSilent, kIconError);
        return;
    }
    const auto isUnread = [](const ObjectRef& picture) { return !picture; };
    if (const auto unread = std::ranges::find_if(*pictures, isUnread); unread != pictures->end()) {
        const std::u16string& path = paths[unread - pictures->begin()];
        // The message about an unreadable picture is only for a file that passes the check for
        // existence. Either way the visit to the adjust page doesn't take place.
        if (CheckPicturesExist({path}))
            ShowMessageAboutFiles({&path, 1}, kStringUnreadablePicture, kIconError);
        return;
    }
    MainView().Visit<CAdjustPage>(pair.isSideBySide ? kPageAdjust : kPageAdjustVertical, pair,
                                  std::move(*pictures));
}

bool CFineTunePage::RestitchPair(const PicturePair& pair, const MatchPointSet& points) {
    CStitchBridge& bridge = panorama_.StitchSession();
    const HeapDib result = bridge.FineTune(points, pair.column, pair.row, pair.isSideBySide);
    if (!result)
        return false;
    // Tested before the picture is made, so that an oversized result costs no second copy. The
    // picture then stays empty, and both failures share the branch below, which uses this flag to
    // pick the message.
    const bool isTooLarge = IsDibTooLarge(result);
    LongWork work(kStringLoading);
    ObjectRef picture;
    if (!isTooLarge)
        work.RunAside([&] { picture = CreatePictureFromDibHandle(result); });
    if (!picture) {
        // The engine has already taken the new points, so it must be told to reject them. Nothing
        // on the page has been touched yet, which is why returning here leaves it as it was.
        bridge.RejectFineTune();
        ProgressClose();
        ShowMessageById(isTooLarge ? kStringPanoramaTooLarge : kStringNoMemory, kIconError);
        return false;
    }
    work.PrepareToShow(picture);
    NoteChange();
    // A copy, because ShowPanorama clears the overlay's lines. LeadSeamsAgain needs the old ones
    // to bring the user's points to the new seams.
    const std::vector<SeamLine> before = overlay_.lines;
    ShowPanorama(std::move(picture));
    LeadSeamsAgain(before);
    return true;
}

// ---- Back to the result page

void CFineTunePage::OnDone() {
    // When the corrections can't be dropped, LeaveUnchanged returns false and the stitch is taken
    // as after a change.
    if (!isChanged_ && LeaveUnchanged())
        return;
    CStitchBridge& bridge = panorama_.StitchSession();
    {
        const LongWork work(kStringUpdating);
        // On failure the page stays open with its lines and isChanged_ intact, so the user can try
        // again or go back.
        if (!panorama_.TakeStitch(CachedPicture(view_.Picture()), bridge.GetCropRect(), bridge.GetFullTurn()))
            return;
    }
    // Saved before Leave, whose Clear empties the overlay. The next BeginVisit reads these lines
    // to restore the points.
    bridge.SetSavedLines(overlay_.GetEditLines());
    Leave();
}

void CFineTunePage::OnBack() {
    if (!isChanged_ || panorama_.isGivenUp)
        LeaveUnchanged();
    else if (ShowMessageById(kStringDiscardCorrections, kButtonsYesNo | kIconQuestion) == kAnswerYes)
        DiscardWithPanorama();
}

// The engine can't take corrections back, so they go only together with the whole panorama. When the user
// keeps that after all, the visit goes on where it was.
void CFineTunePage::DiscardWithPanorama() {
    if (!panorama_.DropCorrections())
        return;
    CMainView& main = MainView();
    main.ShowPage(main.ResultPage());
    CSubLayoutBase* result = main.GetPage(main.ResultPage());
    result->StepTowardsStart();
    // Clear waits for this answer. If the panorama was kept, the page is shown again without
    // BeginVisit and still needs its picture, pairs and lines.
    if (!result->IsLive())
        return Clear();
    NoteChange();
    main.ShowPage(main.FineTunePage());
}

bool CFineTunePage::LeaveUnchanged() {
    if (!panorama_.DropCorrections())
        return false;
    Leave();
    return true;
}

void CFineTunePage::Leave() {
    Clear();
    MainView().ShowPage(MainView().ResultPage());
}

// Gives up the picture in the view and in the engine's session, along with the stitched bitmap.
// The flags and selected_ keep their values until BeginVisit sets them anew.
void CFineTunePage::Clear() {
    overlay_.lines.clear();
    pairs_.clear();
    view_.SetPicture(nullptr);
    panorama_.StitchSession().SetFetchPicture(nullptr);
    panorama_.StitchSession().ReleaseResultDib();
}
