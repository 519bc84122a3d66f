/*
 * Ties a folder tree to scroll bars that are separate elements. The parts are looked up by name
 * below the container when it is loaded or copied and when a child arrives, and they are let go
 * when they leave or the container ends. Messages to the container show a bar or set its range,
 * and a bar that the user moves reports to HearBar, which passes the position on to the tree. Each
 * part may be absent.
 */
#include "foldertree/tree_container.h"

#include "skin/engine/element_calls.h"

namespace foldertree {

namespace {

// The class is checked as well as the name, because the messages sent to the part are those of its
// class.
ZelObject FindOfClass(ZelObject container, const char* name, uint32_t type) {
    ZelObject found = FindBelow(container, name);
    return found && IsA(found, type) ? found : nullptr;
}

} // namespace

Word FolderTreeView::Handle(const Call& call) {
    switch (call.message) {
    case kLoaded:
        Bind();
        break;
    case kNodeRelationChanged:
    case kNodeDescendantChanged:
        // Both messages carry their arguments in the same way, so one name reads them for either.
        if (call.A(kNodeRelationChanged) == kRelationGotChild)
            Bind();
        else if (call.A(kNodeRelationChanged) == kRelationLostChild)
            Unbind(call.B(kNodeRelationChanged));
        break;
    case kTreeViewGetTree:
        return tree_;
    case kTreeViewShowsHorizontalBar:
        return Send(bars_[SB_HORZ], kElementIsVisible);
    case kTreeViewShowsVerticalBar:
        return Send(bars_[SB_VERT], kElementIsVisible);
    case kTreeViewShowBar:
        for (int bar : {SB_HORZ, SB_VERT})
            if (call.A(kTreeViewShowBar) == bar || call.A(kTreeViewShowBar) == SB_BOTH)
                ShowBar(bar, call.B(kTreeViewShowBar));
        return 1;
    case kTreeViewSetScrollInfo:
        return Send(BarOf(call.A(kTreeViewSetScrollInfo)), kScrollSetInfo, 0, call.B(kTreeViewSetScrollInfo));
    case kTreeViewGetScrollInfo: {
        ScrollInfo* info = call.B(kTreeViewGetScrollInfo);
        ZelObject bar = BarOf(call.A(kTreeViewGetScrollInfo));
        // Without such a bar the call still succeeds and leaves the caller's numbers as they were.
        // It fails when there is nowhere to write them.
        return info && (!bar || Send(bar, kScrollGetInfo, 0, info));
    }
    case kTreeViewSetTree: {
        ZelObject before = tree_;
        tree_ = call.B(kTreeViewSetTree);
        return before;
    }
    }
    return call.Base();
}

// This may run many times, as each new child may bring a missing part. Setting the same container
// and handler again just repeats the tie.
void FolderTreeView::Bind() {
    tree_ = FindOfClass(self, "TreeControl", kClassFolderTree);
    bars_[SB_HORZ] = FindOfClass(self, "TreeView_HScrollBar", kClassScrollBar);
    bars_[SB_VERT] = FindOfClass(self, "TreeView_VScrollBar", kClassScrollBar);
    verticalPlace_ = FindBelow(self, "TreeView_VScrollCat");
    corner_ = FindBelow(self, "TreeView_ScrollCorner");
    Send(tree_, kTreeSetContainer, 0, self);
    for (ZelObject bar : bars_)
        Send(bar, kElementSetHandler, &HearBar, self);
}

// The parts are told before the links are cleared, since afterwards there would be nobody to send
// to. With the container itself as the node, all parts inside it are let go.
void FolderTreeView::Unbind(ZelObject node) {
    if (LiesWithin(tree_, node))
        Send(tree_, kTreeSetContainer, 0, nullptr);
    for (ZelObject bar : bars_)
        if (LiesWithin(bar, node))
            Send(bar, kElementSetHandler);
    for (ElementLink* part : {&tree_, &bars_[SB_HORZ], &bars_[SB_VERT], &verticalPlace_, &corner_})
        if (LiesWithin(*part, node))
            *part = nullptr;
}

// The corner shows when both bars do, and when neither does.
void FolderTreeView::ShowBar(int bar, bool shows) {
    if (bar == SB_VERT)
        Send(verticalPlace_, kElementSetVisible, shows);
    Send(bars_[bar], kElementSetVisible, shows);
    // If there is no other bar, the corner stays as it is.
    if (ZelObject other = bars_[bar == SB_HORZ ? SB_VERT : SB_HORZ])
        Send(corner_, kElementSetVisible, shows == static_cast<bool>(StateOf(other) & kStateVisible));
}

// The container comes along as the handler's last argument, because a static function has no
// object of its own. Only the position is marked as valid, so the tree's range isn't touched.
intptr_t FolderTreeView::HearBar(ZelObject bar, uint32_t code, intptr_t param, intptr_t container) {
    const FolderTreeView* view = Of(reinterpret_cast<ZelObject>(container));
    if (view && param && (code == kNotifyScrolled || code == kNotifyDrag)) {
        ScrollInfo info;
        info.mask = kScrollPosition;
        info.position = reinterpret_cast<const ScrollMoved*>(param)->position;
        Send(view->tree_, kTreeSetScrollInfo, bar == view->bars_[SB_HORZ] ? SB_HORZ : SB_VERT, &info);
    }
    return 0;
}

} // namespace foldertree
