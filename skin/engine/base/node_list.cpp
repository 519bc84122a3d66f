// Entries with the walks over them, which are moved along when entries come and go.
#include "skin/engine/base/node_list.h"

#include <algorithm>

int NodeList::Count() const {
    Guard guard(lock_);
    return static_cast<int>(items_.size());
}

ZelObject NodeList::Get(intptr_t index) const {
    Guard guard(lock_);
    return index >= 0 && index < static_cast<intptr_t>(items_.size()) ? items_[static_cast<size_t>(index)]
                                                                      : nullptr;
}

int NodeList::IndexOf(ZelObject object) const {
    Guard guard(lock_);
    auto found = std::ranges::find(items_, object);
    return found == items_.end() ? -1 : static_cast<int>(found - items_.begin());
}

bool NodeList::Insert(intptr_t index, ZelObject object) {
    Guard guard(lock_);
    if (index < 0 || index > static_cast<intptr_t>(items_.size()))
        return false;
    items_.insert(items_.begin() + index, object);
    // Keeps each walk on its entry: one that stands at 2 goes to 3 when something is inserted at
    // 1.
    for (Walk* walk = walks_; walk; walk = walk->next_)
        walk->position_ += walk->position_ >= index;
    return true;
}

bool NodeList::Remove(intptr_t index) {
    Guard guard(lock_);
    if (index < 0 || index >= static_cast<intptr_t>(items_.size()))
        return false;
    items_.erase(items_.begin() + index);
    // A forward walk whose present entry at 1 is removed goes back to 0, so its next step lands on
    // the entry that moved up to 1. A walk in front of the removed entry stays as it is.
    for (Walk* walk = walks_; walk; walk = walk->next_)
        walk->position_ -= walk->position_ >= index;
    return true;
}

NodeList::Walk::Walk(NodeList& list, bool backward) : list_(list), backward_(backward) {
    Guard guard(list.lock_);
    // Forward, the position is that of the present entry, so it starts at -1. Backward, it is that
    // of the entry to visit next.
    position_ = backward ? static_cast<int>(list.items_.size()) - 1 : -1;
    next_ = list.walks_;
    list.walks_ = this;
}

NodeList::Walk::~Walk() {
    Guard guard(list_.lock_);
    // Walks over one list may end in any order, so the link that leads to this one is searched
    // for.
    Walk** link = &list_.walks_;
    while (*link != this)
        link = &(*link)->next_;
    *link = next_;
}

ZelObject NodeList::Walk::Next() {
    // Let go after the lock: this may be the last reference.
    ObjectRef done = std::move(present_);
    Guard guard(list_.lock_);
    int count = static_cast<int>(list_.items_.size());
    if (backward_)
        position_ = std::min(position_, count - 1);
    int at = backward_ ? position_-- : ++position_;
    if (at < 0 || at >= count) {
        // Stays outside the list, so that further calls give null too. A forward walk that ended
        // at 3 goes to 4 when a fourth entry is appended, and does not start again.
        position_ = backward_ ? -1 : count;
        return nullptr;
    }
    // The reference is taken under the lock, before another thread can remove the entry.
    present_ = ObjectRef::Keep(list_.items_[static_cast<size_t>(at)]);
    return present_;
}
