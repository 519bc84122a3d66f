// Private: what the user does to folders in the tree. The shell does the work and asks the questions; the
// tree shows the result at once, whether it watches or not.
#pragma once

#include "foldertree/change_tracker.h"

#include <functional>

namespace foldertree {

using Paths = std::vector<std::u16string>;

class FolderOperations {
public:
    // `owner` answers the window that questions belong to.
    FolderOperations(ShellTreeModel& model, ChangeTracker& tracker, std::function<HWND()> owner)
        : model_(model), view_(model.View()), tracker_(tracker), owner_(std::move(owner)) {}

    ItemOps allowed = 0; // by the tree
    FileOpHook hook = nullptr;
    intptr_t hookUser = 0;

    // Those of the wanted ones that the item allows now.
    ItemOps OperationsOf(HTREEITEM item, ItemOps wanted = ~ItemOps{0}) const;
    bool Allows(HTREEITEM item, ItemOps operation) const { return OperationsOf(item, allowed & operation); }
    // What is put there is deleted.
    bool IsTrash(HTREEITEM item) const;

    bool NewFolder(HTREEITEM item, const char16_t* name);
    bool Delete(HTREEITEM item);
    bool Rename(HTREEITEM item, std::u16string_view name);
    bool Cut(HTREEITEM item);
    bool Copy(HTREEITEM item);
    bool Paste(HTREEITEM item);
    bool Transfer(HTREEITEM target, const Paths& sources, bool moves, WORD flags);

    // What the tree put on the clipboard stays there without it.
    void LeaveClipboard();

private:
    bool PutOnClipboard(HTREEITEM item, DWORD effect);
    bool Run(UINT function, const Paths& sources, const std::u16string& target, WORD flags);

    ShellTreeModel& model_;
    const TreeViewWindow& view_;
    ChangeTracker& tracker_;
    const std::function<HWND()> owner_;
    HTREEITEM markedAsCut_ = nullptr;
    bool usedClipboard_ = false;
};

ItemOps OperationsOfAttributes(DWORD attributes);

} // namespace foldertree
