/*
 * Keeps a native tree view over an element's place on its surface and turns the element's messages
 * into calls on that window. The window is made when first needed, under a hidden parking window
 * if no parent is given. A repaint moves it to the surface's window, and a change of surface parks
 * it again until the next repaint. What the view reports comes back through HearView, which also
 * keeps the container's scroll bars in step with the view's own ranges.
 */
#include "foldertree/tree_element.h"

#include "platform/drawing/regions.h"
#include "platform/rects.h"
#include "platform/windows/focus.h"
#include "platform/windows/window_placement.h"
#include "platform/windows/windows.h"
#include "skin/engine/element_calls.h"

namespace foldertree {

namespace {

struct StyleTag {
    uint32_t tag;
    DWORD bit;
};

// ReadStyle looks a property up here: a value other than 0 sets the bit, and 0 clears it.
constexpr StyleTag kStyleTags[] = {
    {Tag("hbtn"), TVS_HASBUTTONS},      {Tag("hlin"), TVS_HASLINES},      {Tag("edlb"), TVS_EDITLABELS},
    {Tag("nodd"), TVS_DISABLEDRAGDROP}, {Tag("swsl"), TVS_SHOWSELALWAYS}, {Tag("ckbx"), TVS_CHECKBOXES},
    {Tag("tksl"), TVS_TRACKSELECT},     {Tag("siex"), TVS_SINGLEEXPAND},  {Tag("frsl"), TVS_FULLROWSELECT},
};

constexpr int kBars[] = {SB_HORZ, SB_VERT};

// One window for all trees, made by Parking and ended by EndParking.
HWND parking = nullptr;

HWND Parking() {
    // IsWindow also answers false for null and for a window that has been destroyed, so both cases
    // make a new one.
    if (!IsWindow(parking))
        parking =
            CreateWindowExW(0, u"STATIC", u"", WS_POPUP, 0, 0, 0, 0, nullptr, nullptr, nullptr, nullptr);
    return parking;
}

// Cuts the window at `place` to what the element's parents let show.
void Clip(HWND window, const RECT& place, const RECT* clip) {
    // With `place` {10, 10, 110, 60} and a clip of {0, 0, 60, 100}, {10, 10, 60, 60} shows, which
    // is {0, 0, 50, 50} from the window's own corner.
    const RECT shown = clip ? Intersect(place, *clip) : place;
    const RECT inWindow = IsEmpty(shown) ? RECT{} : Moved(shown, -place.left, -place.top);
    // A null region lifts an earlier cut, and an empty one hides everything. The system owns the
    // region after this call, so it is not deleted here.
    SetWindowRgn(window, AreEqual(shown, place) ? nullptr : CreateRectRgnIndirect(&inWindow), TRUE);
}

} // namespace

void EndParking() {
    DestroyWindow(std::exchange(parking, nullptr));
}

Word FolderTree::Handle(const Call& call) {
    if (call.message.group == kGroupFolderTree) {
        // A container that is ending must not bring a window to life.
        if (call.message == kTreeSetContainer) {
            ZelObject container = call.B(kTreeSetContainer);
            // A container of another class counts as none, and the answer is then false.
            container_ = IsA(container, kClassFolderTreeView) ? container : nullptr;
            // An empty value differs from true and false, so the next custom draw tells the new
            // container about both bars.
            wasNeeded_[SB_HORZ] = wasNeeded_[SB_VERT] = std::nullopt;
            return container_ != nullptr;
        }
        // A message can end the element or, through SetStyle, replace its window. These two
        // references keep both alive until the answer is out.
        const ObjectRef kept = ObjectRef::Keep(self);
        const auto window = Window();
        return window ? HandleTreeMessage(*window, call) : call.Base();
    }
    switch (call.message) {
    case kLoadProperty:
        return ReadStyle(call);
    case kLoaded:
        Window();
        break;
    case kElementInput:
        // Otherwise the native window would go on receiving keys after the element has lost the
        // focus.
        if (call.A(kElementInput) == Input::kFocusLost && window_ && GetFocus() == window_->view.Window())
            SetFocus(nullptr);
        break;
    case kElementRepaint: {
        const Word answer = call.Base();
        Attach(call.B(kElementRepaint));
        return answer;
    }
    case kElementStateChanged:
        call.Base();
        FollowState();
        return 1;
    case kElementPainted: // the view paints itself
        return 1;
    case kElementSurfaceChanged:
        Park();
        break;
    case kElementGetWindow:
        return call.Answer(kElementGetWindow, window_ ? window_->view.Window() : nullptr);
    }
    return call.Base();
}

void FolderTree::OnDestroy() {
    Send(container_, kTreeViewSetTree, 0, nullptr);
    // window_ is already empty while the window ends, so a ViewRange asked for meanwhile gives
    // zeros.
    if (const auto window = std::exchange(window_, nullptr))
        window->Destroy();
}

// ---- The window

std::shared_ptr<FolderTreeWindow> FolderTree::Window(HWND parent) {
    // `parent` counts only when a window is made; one that exists stays where it is. Callers check
    // for null, since Create may give none.
    if (!window_) {
        window_ = FolderTreeWindow::Create(parent ? parent : Parking(), style_, self,
                                           [this](NMHDR& header) { return HearView(header); });
        wasNeeded_[SB_HORZ] = wasNeeded_[SB_VERT] = std::nullopt;
    }
    return window_;
}

// Changes style_ alone, which a window takes up when it is created. A known tag whose number
// cannot be read clears its bit.
Word FolderTree::ReadStyle(const Call& call) {
    ZelObject file = call.B(kLoadProperty);
    for (const auto& [tag, bit] : kStyleTags)
        if (file && call.A(kLoadProperty) == tag) {
            int32_t on = 0;
            style_ = Send(file, kFileReadInteger, 0, &on) && on ? style_ | bit : style_ & ~bit;
            return 1;
        }
    return call.Base();
}

// Builds a new window under the old one's parent, so window_ must be set on entry. The parent has
// to be read before Destroy, and window_ has to be empty for Window to create anything.
DWORD FolderTree::SetStyle(DWORD style) {
    const DWORD before = std::exchange(style_, style);
    const auto old = std::exchange(window_, nullptr);
    const HWND parent = GetParent(old->Window());
    old->Destroy();
    if (!Window(parent))
        return 0;
    // With the old place forgotten, the next Attach positions the new window and scrolls it to its
    // selection.
    placement_ = {};
    if (SurfaceOf(self))
        Send(self, kElementRepaint);
    return before;
}

void FolderTree::Attach(const RECT* clip) {
    const HWND surface = SurfaceWindowOf(self);
    const auto window = surface ? Window() : nullptr;
    if (!window)
        return;
    if (GetParent(window->Window()) != surface)
        SetParent(window->Window(), surface);
    const RECT place = RectAt(SurfacePositionOf(self), SizeOf(self));
    const RECT before = std::exchange(placement_, place);
    if (!AreEqual(place, before))
        SetWindowPos(window->Window(), nullptr, place.left, place.top, WidthOf(place), HeightOf(place),
                     SWP_NOZORDER | SWP_NOACTIVATE);
    // True at the first painting that has a size, and again after SetStyle.
    if (IsEmpty(before) && !IsEmpty(place)) {
        // Back to the left edge: without a width, it scrolled sideways for whatever was selected.
        window->view.Send(WM_HSCROLL, SB_THUMBPOSITION);
        window->view.EnsureVisible(window->view.Selected());
    }
    // The clip can change while the place stays the same, so this runs at each painting.
    Clip(window->Window(), place, clip);
    FollowState();
}

void FolderTree::FollowState() {
    const auto window = window_;
    if (!window)
        return;
    const bool isEnabled = Send(self, kElementIsEnabled), isVisible = Send(self, kElementIsVisible);
    if (isEnabled != static_cast<bool>(IsWindowEnabled(window->Window())))
        window->Enable(isEnabled);
    // Reads the window's own style bit, because IsWindowVisible would also depend on its parents.
    if (isVisible != static_cast<bool>(GetWindowLongW(window->Window(), GWL_STYLE) & WS_VISIBLE))
        window->Show(isVisible);
}

void FolderTree::Park() {
    if (const auto window = window_) {
        window->Show(false);
        window->Enable(false);
        SetParent(window->Window(), Parking());
    }
}

LRESULT FolderTree::HearView(NMHDR& header) {
    const ObjectRef kept = ObjectRef::Keep(self);
    if (header.code == NM_CUSTOMDRAW) {
        // The view repaints after scrolling and after changes to its rows, so this is where new
        // ranges are noticed. SynchroniseBars sends the ranges as well.
        if (wasNeeded_[SB_HORZ] != NeedsBar(SB_HORZ) || wasNeeded_[SB_VERT] != NeedsBar(SB_VERT))
            SynchroniseBars();
        else
            SendRanges();
    } else if (header.code == NM_SETFOCUS && Zel0GetGValue(kSlotFocus) != self) {
        Zel0SetGValue(kSlotFocus, self);
    }
    return Notify(self, kTreeNotifyControl, &header);
}

// ---- The scroll bars of the container

SCROLLINFO FolderTree::ViewRange(int bar) const {
    SCROLLINFO range = {sizeof range, SIF_ALL, 0, 0, 0, 0, 0};
    if (window_)
        GetScrollInfo(window_->view.Window(), bar, &range);
    return range;
}

// A page of 0 means no bar, which also holds while there is no window.
bool FolderTree::NeedsBar(int bar) const {
    return ViewRange(bar).nPage > 0;
}

void FolderTree::ApplyBar(int bar, bool isNeeded) {
    const ScrollPolicy policy = policies_[bar];
    const bool shows = policy == ScrollPolicy::kWhenNeeded ? isNeeded : policy == ScrollPolicy::kAlways;
    // Stores the need and not what is shown. With kNever and a needed bar, `shows` is false but
    // true is stored, so the next draw finds no change.
    wasNeeded_[bar] = isNeeded;
    Send(container_, kTreeViewShowBar, bar, shows);
    Notify(self, bar == SB_HORZ ? kTreeNotifyHScroll : kTreeNotifyVScroll, shows);
    SendRanges();
}

void FolderTree::SendRanges() {
    for (int bar : kBars) {
        const SCROLLINFO range = ViewRange(bar);
        ScrollInfo info;
        if (range.nPage) {
            info.minimum = range.nMin;
            // The native maximum is the last position itself, while the container gets the one
            // after it: 0 to 99 becomes 0 to 100.
            info.maximum = range.nMax + 1;
            info.position = range.nPos;
            info.page = info.pageStep = static_cast<int32_t>(range.nPage);
            info.lineStep = 1;
        }
        if (policies_[bar] != ScrollPolicy::kNever)
            Send(container_, kTreeViewSetScrollInfo, bar, &info);
    }
}

void FolderTree::SynchroniseBars() {
    for (int bar : kBars)
        ApplyBar(bar, NeedsBar(bar));
}

ScrollPolicy FolderTree::SetPolicy(int bar, ScrollPolicy policy) {
    const ScrollPolicy before = std::exchange(policies_[bar], policy);
    ApplyBar(bar, NeedsBar(bar));
    return before;
}

bool FolderTree::GetScroll(int bar, ScrollInfo* info) const {
    // The caller must set `size` first, and only the fields named in `mask` are written.
    if (!info || info->size != sizeof *info || (bar != SB_HORZ && bar != SB_VERT))
        return false;
    const SCROLLINFO range = ViewRange(bar);
    if (info->mask & (kScrollMinimum | kScrollMaximum)) {
        info->minimum = range.nMin;
        info->maximum = range.nMax;
    }
    if (info->mask & kScrollPosition)
        info->position = range.nPos;
    if (info->mask & kScrollPage)
        info->page = static_cast<int32_t>(range.nPage);
    return true;
}

// Range and page follow from the rows, so only the position counts.
bool FolderTree::SetScroll(int which, const ScrollInfo* info) const {
    if (!info || info->size != sizeof *info || (which != SB_HORZ && which != SB_VERT && which != SB_BOTH))
        return false;
    const SCROLLINFO range = {sizeof range, SIF_POS, 0, 0, 0, info->position, 0};
    for (int bar : kBars)
        if (info->mask & kScrollPosition && (which == bar || which == SB_BOTH))
            SetScrollInfo(window_->view.Window(), bar, &range, FALSE);
    return true;
}

} // namespace foldertree
