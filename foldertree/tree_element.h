// Private: the element `trec`. It keeps its native window over its own place on the surface, and parks it in
// a hidden window while it has no surface.
#pragma once

#include "foldertree/folder_tree_window.h"
#include "skin/controls/plus/fields.h"

namespace foldertree {

class FolderTree : public ZelClass<FolderTree, kClassFolderTree, kClassRegionElement> {
public:
    FolderTree() = default;
    FolderTree(const FolderTree& other)
        : ZelClass(other), style_(other.style_), policies_{other.policies_[0], other.policies_[1]} {}

    Word Handle(const Call& call);
    void OnDestroy();

private:
    // ---- tree_element.cpp
    std::shared_ptr<FolderTreeWindow> Window(HWND parent = nullptr);
    Word ReadStyle(const Call& call);
    DWORD SetStyle(DWORD style);
    void Attach(const RECT* clip);
    void FollowState();
    void Park();
    LRESULT HearView(NMHDR& header);

    SCROLLINFO ViewRange(int bar) const;
    bool NeedsBar(int bar) const;
    void ApplyBar(int bar, bool isNeeded);
    void SendRanges();
    void SynchroniseBars();
    ScrollPolicy SetPolicy(int bar, ScrollPolicy policy);
    bool GetScroll(int bar, ScrollInfo* info) const;
    bool SetScroll(int bar, const ScrollInfo* info) const;

    // ---- tree_messages.cpp
    Word HandleTreeMessage(FolderTreeWindow& window, const Call& call);

    ElementLink container_;
    DWORD style_ = 0;
    std::shared_ptr<FolderTreeWindow> window_;
    RECT placement_ = {}; // on the surface, at the last painting
    // By SB_HORZ and SB_VERT.
    ScrollPolicy policies_[2] = {ScrollPolicy::kWhenNeeded, ScrollPolicy::kWhenNeeded};
    std::optional<bool> wasNeeded_[2];
};

// When no tree is left.
void EndParking();

} // namespace foldertree
