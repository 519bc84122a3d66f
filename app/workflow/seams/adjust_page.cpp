/*
 * Lets the user correct the marks on two neighbouring pictures and stitch the pair again from
 * them. BeginVisit sets the pictures, then marks from the engine or, failing that, evenly spread
 * ones, and remembers how far their triangles differ. Mouse messages go to the marks of the view
 * concerned, while zooming acts on both views. A button looks for the selected mark's detail in
 * the other picture, and OnStartOver checks the marks before the fine-tune page stitches. The
 * result belongs to that page, not to this one.
 */
#include "app/workflow/seams/adjust_page.h"

#include "app/shell/dialogs/long_work.h"
#include "app/shell/dialogs/message_dialog.h"
#include "app/shell/dialogs/progress_dialog.h"
#include "app/shell/frame/main_view.h"
#include "app/shell/pictures/picture_layers.h"
#include "app/shell/windows/application.h"
#include "app/view/image_controls.h"
#include "app/view/page_focus.h"
#include "app/workflow/seams/correction_pages.h"
#include "app/workflow/seams/fine_tune_page.h"
#include "platform/rects.h"
#include "skin/engine/element_calls.h"
#include "viewpane/viewpane.h"

#include <algorithm>

namespace {

constexpr ControlNameOf<kClassImageControl> kPictureControls[] = {"imgc_imagcontrol1", "imgc_imagcontrol2"};
constexpr ControlNameOf<kClassImageControl> kMarkControls[] = {"imgc_point1", "imgc_point2"};
constexpr ControlName kAutoMatchButtons[kMarkCount] = {"butn_automatch1", "butn_automatch2",
                                                       "butn_automatch3"};

// By how many pixels the user's triangles may differ, beyond what perspective makes of the engine's own.
constexpr int32_t kMostTriangleDifference = 200;
constexpr int32_t kHalfMatchBlock = 4; // the engine compares blocks of 8 x 8 pixels

// For a side of 100 and a margin of 4 the values run from 4 to 95. If the picture is too small for
// both margins, the lower bound wins.
POINT KeptInside(POINT point, SIZE picture, int32_t margin) {
    return {std::max(std::min(point.x, picture.cx - 1 - margin), margin),
            std::max(std::min(point.y, picture.cy - 1 - margin), margin)};
}

CFineTunePage& FineTunePage() {
    return *MainView().GetPage<CFineTunePage>(MainView().FineTunePage());
}

} // namespace

CAdjustPage::CAdjustPage(Panorama& panorama, ZelObject parent, const char16_t* layout)
    : CSubLayout(panorama, parent, layout), zoomBar_(Child(), [this](int level) { SetZoomLevel(level); }) {
    AttachRoot(Child());
    for (size_t i = 0; i < sides_.size(); i++) {
        Side& side = sides_[i];
        side.control = FindControl(kPictureControls[i]);
        SetUpImageControl(side.control);
        // The control keeps a bare pointer to the page, which the destructor has to take back.
        Send(side.control, kImageControlSetCallback, this, &OnImageControlNotify);
        side.marks.Attach(FindControl(kMarkControls[i]));
        side.marks.SetTag(side.control);
    }
}

CAdjustPage::~CAdjustPage() {
    // The callbacks go first, so that emptying the controls can't call into a page that is being
    // destroyed.
    for (const Side& side : sides_)
        Send(side.control, kImageControlSetCallback);
    SetPictures({});
}

void CAdjustPage::BindDefaults() {
    BindClick("butn_startover", [this] { OnStartOver(); });
    BindClick("butn_back", [this] { OnBack(); });
    for (ControlName button : kAutoMatchButtons)
        BindClick(button, [this] { OnAutoMatch(); });
}

void CAdjustPage::Show() {
    CSubLayout::Show();
    FocusPageOf(Child());
}

void CAdjustPage::Hide() {
    CSubLayout::Hide();
    // A hidden page holds no pictures; each visit must bring them again through BeginVisit.
    SetPictures({});
}

void CAdjustPage::BeginVisit(const PicturePair& pair, Pictures pictures) {
    pair_ = pair;
    // The pictures must be in place before GetMarks, which takes the sizes from them.
    SetPictures(std::move(pictures));
    MarkedPair marked = GetMarks();
    MatchPointSet points = {};
    if (panorama_.StitchSession().GetBestPoints(pair.column, pair.row, pair.isSideBySide, &points))
        PlaceMarks(marked, points, pair.isSideBySide);
    else
        SpreadMarks(marked, pair.isSideBySide);
    // Measured before the user moves a mark, as the yardstick for OnStartOver.
    presetDifference_ = TriangleDifference(marked);
    for (size_t i = 0; i < sides_.size(); i++)
        sides_[i].marks.SetMarks(marked[i].marks);
    SelectMark(0);
    // The fit needs the size that the page has now.
    Send(parent_, kElementRedraw);
    SetZoomLevel(kZoomFit);
}

void CAdjustPage::SetPictures(Pictures pictures) {
    for (size_t i = 0; i < sides_.size(); i++) {
        // The control is given the new picture while the old one is still held, so it doesn't show
        // one that has been let go.
        Send(sides_[i].control, kImageControlSetPicture, pictures[i]);
        sides_[i].picture = std::move(pictures[i]);
    }
}

MarkedPair CAdjustPage::GetMarks() const {
    const auto marked = [](const Side& side) {
        return MarkedPicture{PictureSize(side.picture), side.marks.GetMarks()};
    };
    return {marked(sides_[0]), marked(sides_[1])};
}

// ---- The two views zoom together, as the first one needs it

PictureFit CAdjustPage::Fit() const {
    return FitOf(PictureSize(sides_[0].picture), UsableAreaOf(sides_[0].control));
}

void CAdjustPage::SetZoomLevel(int level) {
    // Worked out once from the first view, so that a fixed level gives both views the same ratio.
    const PictureFit fit = Fit();
    for (const Side& side : sides_) {
        if (level == kZoomFit)
            FitImageControl(side.control);
        else
            ZoomImageControl(side.control, ZoomRatioOf(level, fit), kZoomDenominator);
        RedrawImageControl(side.control);
    }
    zoomBar_.SetLevel(level, fit);
    MainView().UpdateMenu();
}

int CAdjustPage::OnImageControlNotify(ZelObject control, uint32_t code, intptr_t, intptr_t, intptr_t user) {
    CAdjustPage& self = *reinterpret_cast<CAdjustPage*>(user);
    // Only two controls have this callback, so whichever is not the first is the second.
    Side& side = self.sides_[self.sides_[0].control == control ? 0 : 1];
    if (code == kNotifyViewRedrawn)
        side.marks.Refresh();
    else if (code == static_cast<uint32_t>(Input::kCaptureLost))
        side.marks.GiveUpDrag();
    else if (code == kNotifyViewPlaced)
        FollowZoom(side.control);
    else
        TrackPanning(side.control, code, self.zoomBar_.CanZoomOut());
    return 0;
}

// ---- Mouse, keys and menu

LRESULT CAdjustPage::OnMessage(UINT message, WPARAM wParam, LPARAM lParam, bool* handled) {
    KeepKeyboardOnPage(Child(), message);
    // A minimized window has no useful size to fit the pictures to. Otherwise the present level is
    // applied again, since a fit depends on the size of the views.
    if (message == WM_SIZE && wParam != SIZE_MINIMIZED)
        SetZoomLevel(zoomBar_.Level());
    *handled = zoomBar_.OnMessage(message, wParam);
    // A message that the zoom bar took may have changed whether the views can be panned, so both
    // cursors are renewed. The marks get only what the bar left over.
    for (const Side& side : sides_) {
        if (*handled)
            RefreshPanCursor(side.control, zoomBar_.CanZoomOut());
    }
    *handled = *handled || OnMouse(message, PointOfMessage(lParam));
    return 0;
}

bool CAdjustPage::OnMouse(UINT message, POINT client) {
    // Each view gets the point in its own coordinates, and the first one that takes the message
    // ends the search.
    return std::ranges::any_of(sides_, [&](Side& side) {
        const POINT point = ClientToElement(side.control, client);
        switch (message) {
        case WM_LBUTTONDOWN:
        case WM_LBUTTONDBLCLK:
            if (!side.marks.OnButtonDown(0, point))
                return false;
            SelectMark(side.marks.Selected());
            return true;
        case WM_MOUSEMOVE:
            return side.marks.OnMouseMove(0, point);
        case WM_LBUTTONUP:
            return side.marks.OnButtonUp(0, point);
        }
        return false;
    });
}

void CAdjustPage::LimitMenu(MenuState& menu) const {
    LimitMenuForCorrections(menu);
    zoomBar_.LimitMenu(menu);
}

std::optional<bool> CAdjustPage::SaveResult() {
    return FineTunePage().SaveResult();
}

// ---- The buttons

void CAdjustPage::SelectMark(int mark) {
    selectedMark_ = mark;
    for (int i = 0; i < kMarkCount; i++)
        SetElementVisible(FindControl(kAutoMatchButtons[i]), i == mark);
}

void CAdjustPage::OnAutoMatch() {
    // Nothing returned means that a message has been shown already, so it counts as done, as does
    // a cancel. Only a plain miss says that no detail was found.
    const bool isOver = FindSelectedMark().value_or(true) || LongWork::WasCancelled();
    MainView().SetStatusText(GetSkinString(isOver ? kStringReady : kStringNoDetail));
}

// The detail under the neighbour's mark is looked for around the same mark in the picture.
std::optional<bool> CAdjustPage::FindSelectedMark() {
    const int ownSide = OwnSideOf(pair_.isSideBySide);
    const MarkedPair marked = GetMarks();
    MarkedPicture own = marked[ownSide];
    const MarkedPicture& neighbour = marked[1 - ownSide];
    // The marks and the engine count rows from opposite ends, so points are turned over on the way
    // in and again on the way out.
    const POINT detail = TurnedOver(neighbour.marks[selectedMark_], neighbour.size);
    // The compared block reaches 4 pixels around its middle, so a mark near the edge is moved
    // inwards. What this shifts is taken off the found point further down.
    const POINT block = KeptInside(detail, neighbour.size, kHalfMatchBlock);
    const POINT start = KeptInside(TurnedOver(own.marks[selectedMark_], own.size), own.size, 0);
    POINT found = start;
    CStitchBridge& bridge = panorama_.StitchSession();
    const int32_t indexes[] = {pair_.first, pair_.second};
    const PathList paths = {bridge.GetPath(indexes[ownSide]), bridge.GetPath(indexes[1 - ownSide])};
    const std::optional<bool> isFound =
        bridge.AutoMatch(pair_.column, pair_.row, pair_.isSideBySide,
                         double{1} * Fit().ratio / kZoomDenominator, block, &found, paths);
    if (!isFound)
        return std::nullopt;
    // A point that has not moved from the start counts as not found.
    if (!*isFound || (found.x == start.x && found.y == start.y))
        return false;
    // With the detail at x = 1 the block lies at 4; a match at 54 then means 54 - 3 = 51 for the
    // mark itself.
    found = {found.x - (block.x - detail.x), found.y - (block.y - detail.y)};
    // Taking the shift off can lead out of the picture, and a mark can't be placed there.
    if (!Contains(RectAt({}, own.size), found))
        return false;
    own.marks[selectedMark_] = TurnedOver(found, own.size);
    sides_[ownSide].marks.SetMarks(own.marks);
    return true;
}

void CAdjustPage::OnStartOver() {
    const MarkedPair marked = GetMarks();
    const bool isFlat = IsDegenerateTriangle(marked[0].marks) || IsDegenerateTriangle(marked[1].marks);
    // The engine's own marks may differ by perspective, so the limit is set from them: with a
    // preset difference of 30, 230 still passes and 231 is refused. Marks on one line are reported
    // first.
    if (isFlat || TriangleDifference(marked) > presetDifference_ + kMostTriangleDifference) {
        ShowMessageById(isFlat ? kStringMarksOnOneLine : kStringPositionDoesNotFit, kIconError);
        return;
    }
    // Asked only when the marks are fit for use, and before anything is changed.
    if (!FineTunePage().MayChange())
        return;
    MainView().SetStatusText(GetSkinString(kStringStitching));
    ProgressShow(GetSkinString(kStringStitching), MainFrameWindow(), true);
    const bool isStitched = FineTunePage().RestitchPair(pair_, PointsOf(marked, pair_.isSideBySide));
    ProgressClose();
    MainView().SetStatusText(GetSkinString(kStringReady));
    // After a failure the page stays open with its marks, so that the user can move them and try
    // again.
    if (isStitched)
        OnBack();
}

void CAdjustPage::OnBack() {
    MainView().ShowPage(MainView().FineTunePage());
}
