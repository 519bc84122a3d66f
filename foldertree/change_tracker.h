// Private: keeps the items in step with the disk. Changes and refreshes wait in two queues and are taken one
// at a tick, so that the window answers during a flood of them; the timers run only while something waits.
#pragma once

#include "foldertree/shell_tree_model.h"

#include <deque>
#include <unordered_set>

namespace foldertree {

struct ShellChange {
    LONG event;
    std::optional<ShellItem> first, second;
};

class ChangeTracker {
public:
    explicit ChangeTracker(ShellTreeModel& model) : model_(model), view_(model.View()) {}

    // What happened while nobody watched is caught up on.
    void SetWatching(bool on);
    void Queue(ShellChange change);
    void Apply(const ShellChange& change);
    void ApplyNext();

    void Refresh(HTREEITEM item, bool withSubtree);
    void Refresh(const std::u16string& path);
    void RefreshAll();
    void RefreshNext();

    void ItemRemoved(const std::u16string& path);

private:
    std::vector<HTREEITEM> ItemAdded(const std::u16string& path);
    void ItemMoved(const std::u16string& from, const std::u16string& to);
    void TakeOverState(HTREEITEM before, HTREEITEM now);

    // The refresh that is under way. Nobody waits for it.
    struct Looking {
        HTREEITEM item;
        Errand<ShellTreeModel::News> errand;
    };

    ShellTreeModel& model_;
    const TreeViewWindow& view_;
    std::deque<ShellChange> changes_;
    std::deque<HTREEITEM> refreshes_;
    std::unordered_set<HTREEITEM> isWaiting_; // the same items
    std::optional<Looking> looking_;
};

} // namespace foldertree
