// Private: the native side of a folder tree. A plain base window, which the element moves and clips, holds
// the tree view and gets its notifications. The view's messages go to the element's handler first, then to
// the parts here, and only then to the view itself.
#pragma once

#include "foldertree/tree_dragging.h"
#include "platform/windows/window_classes.h"

namespace foldertree {

class FolderTreeWindow : public std::enable_shared_from_this<FolderTreeWindow> {
public:
    // What the element does with a notification that the tree leaves to it.
    using Listener = std::function<LRESULT(NMHDR&)>;

    // Null when the windows can't be made. Whoever calls into it holds a reference meanwhile.
    static std::shared_ptr<FolderTreeWindow> Create(HWND parent, DWORD style, ZelObject owner,
                                                    Listener listener);
    FolderTreeWindow(HWND base, HWND view, ZelObject owner, Listener listener);
    void Destroy();

    HWND Window() const { return base_; }
    void Show(bool shows);
    void Enable(bool enables);
    ItemOps SetOperations(ItemOps allowed);

    const TreeViewWindow view;
    ShellTreeModel model{view};
    ChangeTracker tracker{model};
    FolderOperations operations{model, tracker, [this] { return SurfaceWindow(); }};

private:
    static LRESULT BaseProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
    static LRESULT ViewProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
    static LRESULT EditProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam);

    HWND SurfaceWindow() const;
    Word TellOwner(uint32_t code, Word record) const;
    std::optional<LRESULT> OfferToOwner(UINT message, WPARAM wParam, LPARAM lParam) const;
    std::optional<LRESULT> Handle(UINT message, WPARAM wParam, LPARAM lParam);
    bool TakeKey(int key);
    bool OfferKeyToSkin(WPARAM key, LPARAM details) const;
    void ReceiveChange(const ITEMIDLIST* const lists[], LONG event);
    void CleanUp();

    LRESULT HandleNotification(NMHDR& header);
    bool MaySelect(HTREEITEM item, UINT cause);
    LRESULT BeginRenaming(HTREEITEM item);

    const HWND base_;
    ZelObject owner_; // null when it is gone
    const Listener listener_;
    TreeDragging dragging_{model, operations};
    WNDPROC viewProcedure_ = nullptr, editProcedure_ = nullptr; // their own
    bool isKeyRepeated_ = false;
};

} // namespace foldertree
