// The mouse on the page for corrections, and the seams that it moves. Points are pixels of the panorama,
// unless they are called `client`.
#include "app/workflow/seams/fine_tune_page.h"

#include "app/shell/base/cursors.h"
#include "app/shell/dialogs/message_dialog.h"
#include "app/shell/dialogs/progress_dialog.h"
#include "app/shell/frame/main_view.h"
#include "app/shell/windows/application.h"
#include "app/workflow/seams/correction_pages.h"
#include "platform/rects.h"
#include "skin/engine/element_calls.h"

#include <algorithm>

namespace {

// Pixels. The engine does not say how far it is with a seam, so the size decides about the progress dialog.
constexpr int64_t kQuickOverlap = 60'000'000;
// Set when the engine has delivered its result and only the copying into the picture and the
// redrawing remain.
constexpr int kPercentBlended = 80;

void ShowStatusString(StringId text) {
    MainView().SetStatusText(GetSkinString(text));
}

} // namespace

// ---- What lies where

bool CFineTunePage::IsOnPicture(POINT client) {
    return Contains(GetElementRect(view_.Control()), client) && !view_.Navigator().Covers(client);
}

// Overlaps may cross, so a point can lie in several. The selected one is put in front and the
// others follow in their own order; whoever takes the first match therefore prefers the overlap
// that the user is working on.
std::vector<size_t> CFineTunePage::OverlapsAt(POINT point) const {
    std::vector<size_t> overlaps;
    for (size_t i = 0; i < overlay_.lines.size(); i++) {
        if (Contains(overlay_.lines[i].Overlap(), point))
            overlaps.insert(i == selected_ ? overlaps.begin() : overlaps.end(), i);
    }
    return overlaps;
}

std::optional<size_t> CFineTunePage::OverlapWithPointAt(POINT point) const {
    for (const size_t i : OverlapsAt(point)) {
        if (overlay_.HitEditPoint(point, overlay_.lines[i]) >= 0)
            return i;
    }
    return std::nullopt;
}

// Takes the first overlap under the point whose seam accepts a new point there, which need not be
// the selected one. InsertEditPoint() then makes it the selected one.
std::optional<size_t> CFineTunePage::OverlapTaking(POINT point) const {
    for (const size_t i : OverlapsAt(point)) {
        if (overlay_.TestInsertPoint(point, overlay_.lines[i]))
            return i;
    }
    return std::nullopt;
}

// False when the pointer is not over one.
bool CFineTunePage::ShowCursorOfOverlap() {
    POINT client = {};
    // While the mouse is captured, the cursor belongs to the drag, and OnMouse() sets it.
    // OnButtonUp() has to give up the capture before it calls this, or the answer would be false.
    if (overlay_.look == Look::kNothing || Zel0GetGValue(kSlotCapture) ||
        !Send(SurfaceOf(Child()), kSurfaceGetCursorPoint, 0, &client) || !IsOnPicture(client))
        return false;
    const POINT point = overlay_.ViewToImage(ClientToElement(view_.Control(), client));
    if (OverlapsAt(point).empty())
        return false;
    // The optionals are tested for holding a value, so overlap 0 counts as found. An existing
    // point goes before a free spot, as a press there would take hold of the point.
    SetAppCursor(overlay_.look == Look::kOverlaps ? kCursorOpenPair
                 : OverlapWithPointAt(point)      ? kCursorMovePoint
                 : OverlapTaking(point)           ? kCursorAddPoint
                                                  : kCursorNoPointHere,
                 MainFrameWindow());
    return true;
}

// ---- The buttons. Outside the overlaps they move the picture.

bool CFineTunePage::OnMouse(UINT message, POINT client) {
    const POINT point = overlay_.ViewToImage(ClientToElement(view_.Control(), client));
    // Something else may have taken the capture since the button went down. The press is forgotten
    // then, so that a later release neither moves nor inserts a point.
    if (press_ && Zel0GetGValue(kSlotCapture) != view_.Control())
        press_.reset();
    switch (message) {
    case WM_LBUTTONDOWN:
        ShowStatusString(kStringReady);
        return IsOnPicture(client) && OnButtonDown(point);
    case WM_LBUTTONDBLCLK: // its first click may have set the point that the second one takes
        return IsOnPicture(client) && OverlapWithPointAt(point) && OnButtonDown(point);
    case WM_MOUSEMOVE:
        if (press_ && press_->isOnEditPoint) {
            // The same test as in MoveEditPoint(), so the cursor shows beforehand whether the
            // point may be dropped here. The point itself stays where it is until the button is
            // released.
            const bool fits = IsOnPicture(client) && overlay_.TestMovePoint(point, overlay_.lines[selected_]);
            SetAppCursor(fits ? kCursorMovePoint : kCursorPointCannotGo, MainFrameWindow());
        }
        return press_.has_value();
    case WM_LBUTTONUP:
        if (!press_)
            return false;
        OnButtonUp(point, IsOnPicture(client));
        return true;
    case WM_RBUTTONUP:
        ShowStatusString(kStringReady);
        // Not during a drag: removing a point would shift the indices behind it, and the press
        // relies on the selected one.
        if (overlay_.look == Look::kSeams && IsOnPicture(client) && !Zel0GetGValue(kSlotCapture))
            RemoveEditPoint(point);
        return false;
    }
    return false;
}

bool CFineTunePage::OnButtonDown(POINT point) {
    const std::vector<size_t> overlaps = OverlapsAt(point);
    if (overlaps.empty())
        return false;
    selected_ = overlaps.front();
    if (overlay_.look == Look::kOverlaps) {
        OpenAdjustPage(selected_);
        SetAppCursor(IDC_ARROW, MainFrameWindow());
    } else {
        // SelectEditPoint() may change `selected_` once more, to another overlap below the pointer
        // that has a point there. Without such a point the overlap in front stays selected, and
        // the release may insert one.
        press_ = {point, SelectEditPoint(point)};
        Zel0SetGValue(kSlotCapture, view_.Control());
    }
    return true;
}

// Needs a press, which OnMouse() has checked. A point that was taken hold of is moved if the
// pointer is elsewhere now; a mere click leaves it selected. A press on a free spot inserts a
// point where the button is released, not where it went down, provided that this is still in the
// selected overlap.
void CFineTunePage::OnButtonUp(POINT point, bool isOnPicture) {
    // Press and capture are both cleared before any seam is led anew, since that can take long and
    // show dialogs.
    const Press press = *std::exchange(press_, std::nullopt);
    Zel0SetGValue(kSlotCapture, nullptr);
    const bool hasMoved = point.x != press.point.x || point.y != press.point.y;
    if (press.isOnEditPoint && hasMoved && !(isOnPicture && MoveEditPoint(point)))
        ShowStatusString(kStringPositionDoesNotFit);
    else if (!press.isOnEditPoint && isOnPicture && Contains(overlay_.lines[selected_].Overlap(), point))
        InsertEditPoint(point);
    if (!ShowCursorOfOverlap())
        SetAppCursor(IDC_ARROW, MainFrameWindow());
}

// ---- The points

bool CFineTunePage::SelectEditPoint(POINT point) {
    const std::optional<size_t> overlap = OverlapWithPointAt(point);
    if (!overlap)
        return false;
    selected_ = *overlap;
    SeamLine& line = overlay_.lines[selected_];
    line.Select(overlay_.HitEditPoint(point, line));
    return true;
}

// The line takes the point first, because the engine's order is made from its neighbours there.
// Unless the seam was really rerouted, the copy in `before` brings back the old points and the old
// selection. The status bar speaks up only when nothing changed; after a failure ReblendSeam() has
// already told the user.
void CFineTunePage::InsertEditPoint(POINT point) {
    const std::optional<size_t> overlap = OverlapTaking(point);
    selected_ = overlap.value_or(selected_);
    SeamLine& line = overlay_.lines[selected_];
    const FineTuneLine before = line.Edits();
    // Checked before MayChange(), so that a full line gives its warning whatever the answer to
    // that would be.
    if (before.points.size() >= kMostEditPoints) {
        ShowMessageById(kStringTooManyPoints, kIconWarning);
    } else if (overlap && !MayChange()) {
        return;
    } else {
        const Reblending outcome =
            overlap ? ReblendSeam(selected_, line.Insert(point)) : Reblending::kChangesNothing;
        if (outcome != Reblending::kDone)
            line.SetEdits(before);
        if (outcome == Reblending::kChangesNothing)
            ShowStatusString(kStringPointRefused);
    }
    UpdateControls();
}

// False only means that the position does not suit, which makes OnButtonUp() say so. A refusal by
// MayChange() and a failure of the engine answer true, as that message would be wrong for them.
bool CFineTunePage::MoveEditPoint(POINT point) {
    SeamLine& line = overlay_.lines[selected_];
    const FineTuneLine before = line.Edits();
    const bool fits = overlay_.TestMovePoint(point, line);
    if (fits && !MayChange())
        return true;
    const Reblending outcome =
        fits ? ReblendSeam(selected_, line.MoveSelected(point)) : Reblending::kChangesNothing;
    if (outcome != Reblending::kDone)
        line.SetEdits(before);
    UpdateControls();
    return outcome != Reblending::kChangesNothing;
}

void CFineTunePage::RemoveEditPoint(POINT point) {
    if (!SelectEditPoint(point) || !MayChange())
        return;
    // Noted here and not left to ReblendSeam(), which notes a change only when the seam is
    // rerouted. The engine may find the same way without the point, and the edits are different
    // all the same.
    NoteChange();
    SeamLine& line = overlay_.lines[selected_];
    const FineTuneLine before = line.Edits();
    // Other than with an insertion, an unchanged seam is no reason to go back: the point is gone
    // and stays so. Only a failure restores it.
    if (ReblendSeam(selected_, line.RemoveSelected()) == Reblending::kFailed)
        line.SetEdits(before);
    UpdateControls();
    ShowCursorOfOverlap();
}

void CFineTunePage::ResetSeams() {
    if (!MayChange())
        return;
    NoteChange();
    for (size_t i = 0; i < overlay_.lines.size(); i++) {
        SeamLine& line = overlay_.lines[i];
        const FineTuneLine before = line.Edits();
        // Seams without points are passed over, which spares the engine the work. One that fails
        // gets its points back, and the loop goes on with the next.
        if (!before.points.empty() && ReblendSeam(i, line.RemoveAll()) == Reblending::kFailed)
            line.SetEdits(before);
    }
    UpdateControls();
}

// A new stitch finds all seams anew.
void CFineTunePage::LeadSeamsAgain(const std::vector<SeamLine>& before) {
    // The old lines are matched to the new ones by index, and their points are inserted one at a
    // time, each between those already accepted. After a failure the outcome stays kFailed, so all
    // further points are skipped.
    Reblending outcome = Reblending::kDone;
    for (size_t i = 0; i < std::min(before.size(), overlay_.lines.size()); i++) {
        SeamLine& line = overlay_.lines[i];
        for (const POINT point : line.PointsFrom(before[i])) {
            if (outcome == Reblending::kFailed || !line.CanInsert(point))
                continue;
            // Copied for each point, so that a refusal takes back this one and keeps those before
            // it.
            const FineTuneLine edits = line.Edits();
            outcome = ReblendSeam(i, line.Insert(point));
            // It may run there already.
            if (outcome == Reblending::kFailed ||
                (outcome == Reblending::kChangesNothing && !line.RunsThrough(point)))
                line.SetEdits(edits);
        }
    }
    UpdateControls();
}

// The engine leads the seam anew and blends its overlap. It fails when it could not keep what it needs for
// that, and the user is told. Only a new stitch keeps it then.
CFineTunePage::Reblending CFineTunePage::ReblendSeam(size_t overlap, const SeamEdit& edit) {
    const WaitCursor cursor;
    SeamLine& line = overlay_.lines[overlap];
    // A caller with its own progress dialog keeps it, along with its percentage. Only a failure
    // closes it here, before the message appears.
    const bool isPartOfMore = ProgressIsOpen();
    // The product is taken in 64 bits, as 50,000 by 50,000 pixels would already exceed 32. An
    // overlap of 5,000 by 13,000 has 65 million pixels and gets the dialog.
    if (!isPartOfMore && int64_t{WidthOf(line.Overlap())} * HeightOf(line.Overlap()) > kQuickOverlap) {
        ProgressShow(GetSkinString(kStringStitching), MainFrameWindow(), false);
        ProgressSetPercent(nullptr, 0);
    }
    CStitchBridge& bridge = panorama_.StitchSession();
    const PicturePair& pair = pairs_[overlap];
    // A reference to the session's own pointer. AdjustPath() is given its address and may exchange
    // the path, and SetPath() below then reads the new one.
    uint16_t*& path = bridge.Seams()[overlap];
    int32_t changed = 0;
    const std::optional<HeapDib> result =
        bridge.AdjustPath(pair.column, pair.row, pair.isSideBySide, edit, false, &changed, &path);
    // Three outcomes are told apart: no result at all is a failure, an empty picture or `changed`
    // at 0 means that the seam stayed, and only both together count as a new way.
    const bool isRerouted = result && *result && changed;
    if (isRerouted) {
        if (!isPartOfMore)
            ProgressSetPercent(nullptr, kPercentBlended);
        line.SetPath(path);
        CopyDibIntoPicture(*result, line.Overlap(), view_.Picture());
        NoteChange();
        view_.Redraw();
    }
    if (!isPartOfMore || !result)
        ProgressClose();
    if (!result)
        ShowLackOfRoom(kStringSeamNotMoved);
    return isRerouted ? Reblending::kDone : result ? Reblending::kChangesNothing : Reblending::kFailed;
}
