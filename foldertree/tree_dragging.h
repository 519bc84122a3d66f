// Private: dragging folders out of the tree, and files onto its folders.
#pragma once

#include "foldertree/folder_operations.h"
#include "platform/transfer/dragging.h"

#include <memory>

namespace foldertree {

class TreeDragging {
public:
    TreeDragging(ShellTreeModel& model, FolderOperations& operations)
        : model_(model), view_(model.View()), operations_(operations) {}

    // The platform holds the target during a call, and the target holds `self`, which may be part of
    // something larger. So the tree lives through the questions of a drop, whatever happens to it meanwhile.
    static void SetTakesDrops(const std::shared_ptr<TreeDragging>& self, bool takes);
    // Returns when the drag is over.
    void Drag(HTREEITEM item);
    // Opens the folder that a drag rests on, and scrolls while it is near an edge.
    void HoverTick();

private:
    class Target;

    DWORD Enter(Paths files, DWORD keys, POINT screen, DWORD allowed);
    DWORD Over(DWORD keys, POINT screen, DWORD allowed);
    void Leave();
    DWORD Drop(IDataObject* data, DWORD keys, POINT screen, DWORD allowed);
    bool Accepts(HTREEITEM item) const;
    DWORD EffectOn(HTREEITEM item, DWORD keys, DWORD allowed) const;

    ShellTreeModel& model_;
    const TreeViewWindow& view_;
    FolderOperations& operations_;
    bool takesDrops_ = false;
    Paths files_; // of the drag that is over the tree
    POINT point_ = {};
    HTREEITEM hovered_ = nullptr;
    int hoverTicks_ = 0;
};

} // namespace foldertree
