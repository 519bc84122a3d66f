// Private: the children of a node, or its listeners. A walk over them goes on wherever entries come and go
// under it, and other threads may read along.
#pragma once

#include "outside/zelbase/zelbase.h"
#include "platform/locks.h"

#include <vector>

class NodeList {
public:
    NodeList() = default;
    NodeList(const NodeList&) = delete;
    NodeList& operator=(const NodeList&) = delete;

    int Count() const;
    // Null for a bad index.
    ZelObject Get(intptr_t index) const;
    // -1 when it is not there.
    int IndexOf(ZelObject object) const;
    bool Insert(intptr_t index, ZelObject object);
    bool Remove(intptr_t index);

    // Visits the entries in order, each kept alive until the next step. An entry that is inserted behind the
    // walk is not visited, and removing one skips none.
    class Walk {
    public:
        explicit Walk(NodeList& list, bool backward = false);
        ~Walk();
        Walk(const Walk&) = delete;
        Walk& operator=(const Walk&) = delete;

        // The next entry, null after the last.
        ZelObject Next();
        // Where the present entry stands.
        int Index() const { return backward_ ? position_ + 1 : position_; }

    private:
        friend class NodeList;
        NodeList& list_;
        Walk* next_;
        int position_;
        bool backward_;
        ObjectRef present_;
    };

private:
    mutable RecursiveMutex lock_;
    std::vector<ZelObject> items_ GUARDED_BY(lock_);
    Walk* walks_ GUARDED_BY(lock_) = nullptr;
};
