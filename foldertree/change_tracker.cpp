/*
 * Turns shell notifications into added, removed, renamed or refreshed tree items. Queue drops what
 * cannot matter and stores the rest; ApplyNext, meant for the ticks of kChangeTimer, hands one to
 * Apply, which finds the items by path. Refreshes have their own queue and kRefreshTimer:
 * RefreshNext starts one look at a folder and shows its news at a later tick. Waiting changes go
 * before refreshes.
 */
#include "foldertree/change_tracker.h"

#include "platform/windows/timers.h"

namespace foldertree {

namespace {

// Windows raises this to its minimum of 10 milliseconds.
constexpr UINT kTickMilliseconds = 1;

template <class Element>
Element TakeFirst(std::deque<Element>& queue) {
    Element first = std::move(queue.front());
    queue.pop_front();
    return first;
}

} // namespace

void ChangeTracker::SetWatching(bool on) {
    // Must be asked before the model is switched, or it would never seem to resume.
    const bool resumes = on && !model_.IsWatching();
    model_.SetWatching(on);
    if (resumes)
        RefreshAll();
}

void ChangeTracker::Queue(ShellChange change) {
    const std::u16string path = change.first ? change.first->Path() : std::u16string();
    // A link to a folder goes like a file.
    const bool isOfFile = change.event & (SHCNE_CREATE | SHCNE_DELETE | SHCNE_RENAMEITEM);
    // Where only folders are shown, a file matters only if an item shows its path; for a rename
    // that is the old path.
    if (change.event == SHCNE_UPDATEITEM ||
        (isOfFile && model_.Flags() & kTreeFoldersOnly && model_.ItemsShowing(path).empty()))
        return;
    // Only the first change starts the timer: setting it again would restart its wait, and a flood
    // could hold off the tick.
    if (changes_.empty())
        SetTimer(view_.Window(), kChangeTimer, kTickMilliseconds, nullptr);
    changes_.push_back(std::move(change));
}

void ChangeTracker::ApplyNext() {
    // Stopped before the last change is applied, so that a change queued meanwhile can start it
    // again.
    if (changes_.size() <= 1)
        KillTimer(view_.Window(), kChangeTimer);
    if (!changes_.empty())
        Apply(TakeFirst(changes_));
}

void ChangeTracker::Apply(const ShellChange& change) {
    if (!change.first)
        return;
    const std::u16string path = change.first->Path();
    switch (change.event) {
    case SHCNE_RENAMEITEM:
    case SHCNE_RENAMEFOLDER:
        if (change.second)
            ItemMoved(path, change.second->Path());
        break;
    case SHCNE_CREATE:
    case SHCNE_MKDIR:
    case SHCNE_MEDIAINSERTED:
    case SHCNE_DRIVEADD:
    case SHCNE_NETSHARE:
        ItemAdded(path);
        break;
    case SHCNE_DELETE:
    case SHCNE_RMDIR:
    case SHCNE_MEDIAREMOVED:
    case SHCNE_DRIVEREMOVED:
    case SHCNE_NETUNSHARE:
        ItemRemoved(path);
        break;
    case SHCNE_UPDATEDIR:
        model_.SetFlags(model_.Flags());
        for (HTREEITEM item : model_.ItemsShowing(*change.first))
            Refresh(item, true);
        break;
    }
}

std::vector<HTREEITEM> ChangeTracker::ItemAdded(const std::u16string& path) {
    std::vector<HTREEITEM> added;
    for (HTREEITEM parent : model_.ItemsShowing(FolderOf(path)))
        if (const HTREEITEM item = model_.AddChild(parent, NameOf(path)))
            added.push_back(item);
    return added;
}

void ChangeTracker::ItemRemoved(const std::u16string& path) {
    // The name may be back by the time its removal is taken up, so the model is asked first.
    for (HTREEITEM item : model_.ItemsShowing(path))
        if (!model_.IsStillInParent(item))
            view_.Delete(item);
    for (HTREEITEM parent : model_.ItemsShowing(FolderOf(path)))
        model_.UpdateButton(parent);
}

void ChangeTracker::ItemMoved(const std::u16string& from, const std::u16string& to) {
    if (from == to)
        return Refresh(to);
    // The old items must still exist while their state is copied, so they are removed last. State
    // passes only between items with the same parent.
    for (HTREEITEM now : ItemAdded(to))
        for (HTREEITEM before : model_.ItemsShowing(from))
            if (view_.Parent(before) == view_.Parent(now) && !model_.IsStillInParent(before))
                TakeOverState(before, now);
    ItemRemoved(from);
}

// What was open or selected under the old name is so under the new one.
void ChangeTracker::TakeOverState(HTREEITEM before, HTREEITEM now) {
    if (view_.Selected() == before)
        view_.Select(now);
    if (!view_.State(before, TVIS_EXPANDED))
        return;
    view_.Expand(now);
    for (HTREEITEM child : view_.Children(before))
        if (view_.State(child, TVIS_EXPANDED | TVIS_SELECTED))
            if (const HTREEITEM twin = model_.AddChild(now, NameOf(model_.PathOf(child)), true))
                TakeOverState(child, twin);
}

void ChangeTracker::Refresh(HTREEITEM item, bool withSubtree) {
    if (refreshes_.empty())
        SetTimer(view_.Window(), kRefreshTimer, kTickMilliseconds, nullptr);
    // An item that already waits keeps its place and is not queued twice.
    if (isWaiting_.insert(item).second)
        refreshes_.push_back(item);
    if (withSubtree)
        for (HTREEITEM child : view_.Children(item))
            Refresh(child, true);
}

void ChangeTracker::Refresh(const std::u16string& path) {
    for (HTREEITEM item : model_.ItemsShowing(path))
        Refresh(item, false);
}

void ChangeTracker::RefreshAll() {
    model_.SetFlags(model_.Flags());
    if (model_.IsWatching() && view_.Related(TVI_ROOT, TVGN_CHILD))
        Refresh(TVI_ROOT, true);
}

void ChangeTracker::RefreshNext() {
    if (!changes_.empty()) { // a refresh would take a renamed folder for one that is gone
        // Its news may predate the waiting changes, so the look is dropped and the item queued
        // again.
        if (looking_)
            Refresh(std::exchange(looking_, std::nullopt)->item, false);
        return;
    }
    if (looking_) {
        // A look that is neither finished nor silent for too long gets another tick.
        if (!looking_->errand.HasEnded() && !looking_->errand.IsSilentFor(kShortPatience))
            return;
        Looking looking = *std::exchange(looking_, std::nullopt);
        if (const auto news = looking.errand.Wait({std::chrono::milliseconds(0)}))
            model_.Show(looking.item, *news);
    }
    // Items deleted since they were queued are skipped, until one look has started.
    while (!refreshes_.empty() && !looking_) {
        const HTREEITEM item = TakeFirst(refreshes_);
        isWaiting_.erase(item);
        if (model_.Find(item))
            looking_.emplace(Looking{item, model_.LookForNews(item)});
    }
    // No look was started, so the queue is empty too.
    if (!looking_)
        KillTimer(view_.Window(), kRefreshTimer);
}

} // namespace foldertree
