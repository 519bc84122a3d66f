// Private: what the items of a tree view stand for. A folder's children are read when it is first opened, and
// its siblings always stand in the shell's order.
//
// The tree's owner is notified from inside most calls to the view and may change anything then. So a record
// is copied, not kept, across such a call.
#pragma once

#include "foldertree/tree_view_window.h"
#include "platform/errand.h"
#include "platform/shell/shell_item.h"

#include <unordered_map>

namespace foldertree {

// Without the last name; empty for the root.
std::u16string FolderOf(std::u16string_view path);
std::u16string_view NameOf(std::u16string_view path);
// What follows the folder in a path that is the folder or lies inside it.
std::optional<std::u16string_view> PathBelow(std::u16string_view folder, std::u16string_view path);

class ShellTreeModel {
public:
    struct Record {
        ShellItem item;
        std::u16string path;    // empty for what is no file
        bool isLoaded = false;  // its children were read
        bool isSought = false;  // it was asked for by its path, and stays although it is hidden
        bool isWatched = false; // the shell reports what happens in it
    };

    // What was found out about an item and what lies in it.
    struct News {
        ShellItem item;
        bool isListed = false;
        DWORD attributes = 0;
        std::vector<ShellItem> children, gone; // of an item whose children were read before
    };

    explicit ShellTreeModel(TreeViewWindow view) : view_(view) {}
    ~ShellTreeModel() { Clear(); }
    ShellTreeModel(const ShellTreeModel&) = delete;

    const TreeViewWindow& View() const { return view_; }
    const Record* Find(HTREEITEM item) const;
    std::u16string PathOf(HTREEITEM item) const;
    std::vector<HTREEITEM> ItemsShowing(const std::u16string& path) const;
    std::vector<HTREEITEM> ItemsShowing(const ShellItem& shown) const;

    // ---- Filling
    void SetRoot(HTREEITEM item, ShellItem shown);
    void Reload(HTREEITEM item);
    // Whether the disk is silent, and the user hasn't cancelled before.
    bool LoadChildren(HTREEITEM item);
    // Brings an item and its own children up to date; deletes it when it is gone.
    void Refresh(HTREEITEM item);
    // The same in two steps, for whoever doesn't wait.
    Errand<News> LookForNews(HTREEITEM item) const;
    void Show(HTREEITEM item, const News& news);
    // The child of this name, made if it is new; null when the tree does not show it. A parent that is not
    // loaded yet only gets its button.
    HTREEITEM AddChild(HTREEITEM parent, std::u16string_view name, bool isSought = false);
    void UpdateButton(HTREEITEM item);
    bool IsStillInParent(HTREEITEM item) const;
    // The view is about to delete the item.
    void Forget(HTREEITEM item);
    void Clear();

    // Opens folders on the way.
    HTREEITEM FindItem(HTREEITEM start, std::u16string_view path);
    bool SelectPath(HTREEITEM start, std::u16string_view path);

    // ---- Filters
    ViewFlags Flags() const { return flags_; }
    ViewFlags SetFlags(ViewFlags flags);
    bool SetFollowsShell(bool follows) { return std::exchange(followsShell_, follows); }

    // ---- Watching. The changes arrive at the view as kShellChangeMessage.
    bool IsWatching() const { return isWatching_; }
    void SetWatching(bool on);
    void Watch(HTREEITEM item);

private:
    Record& Remember(HTREEITEM item, ShellItem shown);
    void Erase(HTREEITEM item);
    void Watch(Record& record);
    std::vector<BOOL> WatchForButtons(const std::vector<ShellItem>& shown);
    std::vector<DWORD> AttributesOf(const std::vector<ShellItem>& shown) const;
    DWORD LookMask() const;
    bool HasButton(DWORD attributes) const { return attributes & LookMask() & ~SFGAO_LINK; }
    void Describe(HTREEITEM item, UINT mask, DWORD attributes);
    HTREEITEM Insert(HTREEITEM parent, HTREEITEM after, const ShellItem& shown, DWORD attributes,
                     bool isWatched);
    bool FillChildren(HTREEITEM item);
    void ShowChildren(HTREEITEM item, const std::vector<ShellItem>& children);
    bool LookAt(const ShellItem& shown, std::function<void()> look, bool* isCancelled = nullptr) const;
    HTREEITEM ChildShowing(HTREEITEM parent, const ShellItem& shown) const;
    DWORD Listed(bool withHidden = false) const;
    bool IsFilteredOut(const ShellItem& shown) const;
    int DepthBelow(HTREEITEM start, HTREEITEM item) const;

    const TreeViewWindow view_;
    std::unordered_map<HTREEITEM, Record> records_;
    std::unordered_multimap<std::u16string, HTREEITEM> itemsOfPath_;
    ViewFlags flags_ = kTreeFoldersOnly | HiddenFlagOfShell();
    bool followsShell_ = true;
    bool isWatching_ = false;
    DWORD registration_ = 0;
    size_t watched_ = 0;

    static ViewFlags HiddenFlagOfShell();
};

} // namespace foldertree
