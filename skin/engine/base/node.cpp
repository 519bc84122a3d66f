// The tree: names, parents, children and the walks over them. A walk bears that nodes come and go under it.
#include "skin/engine/base/node.h"

#include "skin/engine/base/configuration.h"
#include "skin/engine/base/names.h"
#include "skin/engine/base/slots.h"

#include <memory>
#include <vector>

bool IsNode(ZelObject object) {
    return Node::Of(object) != nullptr;
}

ZelObject TopOf(ZelObject node) {
    // A parent that is not a node ends the climb and is itself the answer.
    for (const Node* at = Node::Of(node); at && at->parent; at = Node::Of(node))
        node = at->parent;
    return node;
}

std::string NameOf(ZelObject node) {
    // Has room for the longest name and its zero, so nothing is cut. It starts zeroed, so an
    // object that writes no name gives an empty one.
    char name[kLongestName + 1] = {};
    Send(node, kNodeGetName, sizeof(name), name);
    return name;
}

ZelObject FindFromAncestors(ZelObject node, const char* name) {
    if (!name || !*name)
        return nullptr;
    for (ZelObject at = Send(node, kElementGetParent); at; at = Send(at, kElementGetParent))
        if (ZelObject found = Send(at, kContainerFind, 1, name))
            return found;
    return nullptr;
}

// A real element leaves its slots as it goes. What else a host puts among the children knows of none.
static void ForgetGuest(ZelObject child) {
    if (!IsA(child, kClassElement))
        ForgetInSlots(child);
}

// Copies the children of the source in their order; parent and listeners are not taken over.
// Moving a copy here gives this node a reference of its own, and the one from copying is dropped
// at the end of each round. A child that yields no copy is left out.
void Node::OnCopy(ZelObject source) {
    NodeList::Walk walk(Of(source)->children);
    while (ZelObject child = walk.Next())
        if (ObjectRef copy = ObjectRef::Take(Zel0CopyObject(child)))
            Send(copy, kNodeMove, self, kLastChild);
}

void Node::OnDestroy() {
    // The messages sent below may change the list, so the count is taken anew in each round.
    for (int last = children.Count() - 1; last >= 0; last = children.Count() - 1) {
        // Takes over the reference that the list held, so that the child lives until it has been
        // told and forgotten.
        ObjectRef child = ObjectRef::Take(children.Get(last));
        children.Remove(last);
        Send(child, kNodeSetParent, 0, nullptr);
        ForgetGuest(child);
    }
    for (int last = listeners.Count() - 1; last >= 0; last = listeners.Count() - 1) {
        ZelObject listener = listeners.Get(last);
        // The entry goes before the listener is told, so a listener that answers by removing
        // itself finds nothing left to remove. No reference is dropped, since listeners are
        // borrowed.
        listeners.Remove(last);
        Send(listener, kNodeListenedDestroyed, 0, self);
    }
}

Word Node::Handle(const Call& call) {
    switch (call.message) {
    case kLoadProperty:
        return LoadProperty(call.A(kLoadProperty), call.B(kLoadProperty));
    case kLoaded: {
        NodeList::Walk walk(children);
        while (ZelObject child = walk.Next())
            Send(child, kLoaded, 0, call.B(kLoaded));
        return 0;
    }
    case kNodeChildCount:
        return children.Count();
    case kNodeGetChild:
        return children.Get(call.A(kNodeGetChild));
    case kNodeWalk:
        if (const NodeWalk* walk = call.B(kNodeWalk))
            Visit(call.A(kNodeWalk), *walk);
        return 0;
    case kNodeFind:
        return Find(call.A(kNodeFind), call.B(kNodeFind));
    case kNodeFindTarget: {
        ZelObject found = Find(call.A(kNodeFindTarget), call.B(kNodeFindTarget));
        // An alias that is found answers with what it stands for. When nothing comes back, the
        // found object itself is the result.
        ZelObject target = Send(found, kAliasResolve);
        return target ? target : found;
    }
    case kNodeGetParent:
        return parent;
    case kNodeGetName:
        return CopyName(name, call.A(kNodeGetName), call.B(kNodeGetName));
    case kNodeSetName:
        if (const char* text = call.B(kNodeSetName))
            name = CutName(text, kLongestName);
        return 0;
    case kNodeAddListener:
        // A node does not listen to itself. A listener added twice stands in the list twice, and
        // each removal takes out one entry.
        if (ZelObject listener = call.B(kNodeAddListener); listener != self)
            return listeners.Insert(listeners.Count(), listener);
        return 0;
    case kNodeRemoveListener:
        // An unknown listener has the index -1, which Remove refuses.
        return listeners.Remove(listeners.IndexOf(call.B(kNodeRemoveListener)));
    case kNodeMove:
        return Move(call.A(kNodeMove), call.B(kNodeMove));
    case kNodeCompareName: {
        const char* other = call.B(kNodeCompareName);
        return CompareNames(name, other ? other : "");
    }
    case kNodeInsertChild:
        return InsertChild(call.A(kNodeInsertChild), call.B(kNodeInsertChild));
    case kNodeRemoveChild:
        return RemoveChild(call.B(kNodeRemoveChild));
    case kNodeSetParent:
        SetParent(call.B(kNodeSetParent));
        return 0;
    case kNodeRelationChanged:
        // A child gained or lost becomes a message about descendants, which the case below hands
        // to the parent. In this way news of it climbs the tree.
        if (const intptr_t relation = call.A(kNodeRelationChanged);
            relation == kRelationGotChild || relation == kRelationLostChild)
            Send(self, kNodeDescendantChanged, relation, call.B(kNodeRelationChanged));
        return 0;
    case kNodeDescendantChanged:
        Send(parent, kNodeDescendantChanged, call.A(kNodeDescendantChanged), call.B(kNodeDescendantChanged));
        return 0;
    case kNodeTellChildrenState: {
        NodeList::Walk walk(children);
        while (ZelObject child = walk.Next())
            Send(child, kElementStateChanged);
        return 1;
    }
    case kNodeFindId:
        return FindId(call.A(kNodeFindId));
    }
    return call.Base();
}

Word Node::LoadProperty(uint32_t tag, ZelObject file) {
    switch (tag) {
    case Tag("ptid"):
        return Send(file, kFileReadInteger, 0, &id);
    case Tag("name"): {
        char text[260];
        if (!Send(file, kFileReadText, sizeof(text), text))
            return 0;
        // The file may hold a longer name than a node keeps.
        name = CutName(text, kLongestName);
        return 1;
    }
    }
    // A property unknown here has to be passed over, so that reading can go on with the next one.
    return Send(file, kFileSkip);
}

// ---- Walks

namespace {

// One node that the walk is inside of.
struct Level {
    // Must stand before the walk. Members are destroyed in reverse order, so the walk can still
    // unlink itself from the node's list before this reference goes. A walk is also linked by its
    // address and cannot move, which is why levels are held by pointer.
    ObjectRef node;
    NodeList::Walk children;

    Level(Node& entered, bool backward)
        : node(ObjectRef::Keep(entered.self)), children(entered.children, backward) {}
};

using Levels = std::vector<std::unique_ptr<Level>>;

// Goes down with a stack of levels instead of recursion. If t holds a and d, and a holds b, the
// order is t, a, b, d.
void VisitParentsFirst(Node& top, const NodeWalk& walk) {
    // The callback may drop the top from its owner. Nodes further down are kept by the walk that
    // found them.
    ObjectRef start = ObjectRef::Keep(top.self);
    Levels levels;
    for (ZelObject at = start; at;) {
        Node* node = Node::Of(at);
        if (node) {
            // An answer of 0 ends the whole walk, not just this branch.
            if (!walk.callback(at, walk.user))
                return;
            // Asked after the callback, so the callback still has a say in it. A node that hides
            // its children is visited, but the walk does not go into it.
            if (!Send(at, kElementHidesChildren))
                levels.push_back(std::make_unique<Level>(*node, false));
        }
        at = nullptr;
        // Takes the next child of the deepest level. A level that has run out is dropped, and the
        // one above goes on with its next child. An empty stack leaves null, which ends the outer
        // loop.
        while (!levels.empty() && !(at = levels.back()->children.Next()))
            levels.pop_back();
    }
}

// Enters children from last to first and calls back for a node only once its own children are
// through. If t holds a and b, the order is b, a, t. Unlike the other direction, this one also
// enters nodes that hide their children.
void VisitChildrenFirst(Node& top, const NodeWalk& walk) {
    Levels levels;
    levels.push_back(std::make_unique<Level>(top, true));
    while (!levels.empty()) {
        if (ZelObject child = levels.back()->children.Next()) {
            if (Node* node = Node::Of(child))
                levels.push_back(std::make_unique<Level>(*node, true));
            continue;
        }
        // The level holds a reference to the node, so a second one is needed to keep it past the
        // pop and through the callback.
        ObjectRef done = levels.back()->node;
        levels.pop_back();
        if (!walk.callback(done, walk.user))
            return;
    }
}

} // namespace

void Node::Visit(int order, const NodeWalk& walk) {
    if (order == kWalkParentsFirst)
        return VisitParentsFirst(*this, walk);
    if (order == kWalkChildrenFirst)
        return VisitChildrenFirst(*this, walk);
    // Any other order visits the direct children only, without this node, and leaves out those
    // that are not nodes.
    NodeList::Walk direct(children, order == kWalkChildrenBackward);
    while (ZelObject child = direct.Next())
        if (IsNode(child) && !walk.callback(child, walk.user))
            return;
}

// The last child of a name wins: it lies on top.
ZelObject Node::Find(bool deep, const char* wanted) {
    if (!wanted)
        return nullptr;
    NodeList::Walk walk(children, true);
    while (ZelObject child = walk.Next()) {
        char text[kLongestName + 1] = {};
        // Asked by message and not read from the field, since children that are not nodes get the
        // question too.
        Send(child, kNodeGetName, sizeof(text), text);
        if (SameName(text, wanted))
            return child;
        // The whole tree below a later child is searched before an earlier sibling is looked at,
        // so a deep hit there wins over a direct child further down the list.
        if (Node* node = deep ? Of(child) : nullptr)
            if (ZelObject found = node->Find(true, wanted))
                return found;
    }
    return nullptr;
}

ZelObject Node::FindId(int32_t wanted) {
    // Nodes start with the id 0, so a search for 0 ends at the first node that was given none.
    if (id == wanted)
        return self;
    NodeList::Walk walk(children);
    while (ZelObject child = walk.Next())
        if (ZelObject found = Send(child, kNodeFindId, wanted))
            return found;
    return nullptr;
}

// ---- Moves

bool Node::Move(ZelObject newParent, Word position) {
    // Leaving the old parent may drop the last other reference, and the messages below still need
    // this node.
    ObjectRef kept = ObjectRef::Keep(self);
    // Noted before the move for the comparison below. It is only compared, never used, as nothing
    // here keeps it alive.
    ZelObject oldSurface = parent ? SurfaceOf(self) : nullptr;
    const bool isMoved = MoveNode(self, parent, newParent, position);
    if (parent)
        Send(self, kElementStateChanged);
    if (oldSurface != (parent ? SurfaceOf(parent) : nullptr))
        Send(self, kElementSurfaceChanged);
    return isMoved;
}

Word Node::InsertChild(ZelObject child, Word position) {
    if (!child)
        return 0;
    // The position is kFirstChild, which serves as the index itself, kLastChild, or the sibling to
    // insert before. A sibling that is not among the children gives -1 and is refused.
    intptr_t index = position;
    if (position == kLastChild)
        index = children.Count();
    else if (position != kFirstChild)
        index = children.IndexOf(position.As<ZelObject>());
    if (index < 0)
        return 0;
    // Climbs from this node to the top. Without this, a node put into itself or into something
    // below it would close a ring, and climbs such as this one would not end.
    for (ZelObject at = self; at; at = Send(at, kNodeGetParent))
        if (at == child) // nothing lies in itself
            return 0;
    // This becomes the reference of the list. It is taken before the root lets go of the child,
    // which may have been the only one to hold it. If the insertion fails, it is given back on
    // return.
    ObjectRef kept = ObjectRef::Keep(child);
    ZelObject oldRoot = Send(child, kElementGetRoot);
    // A child that was the top element of a root must leave that place before it gets a parent.
    if (oldRoot && Send(oldRoot, kRootGetElement) == child)
        Send(oldRoot, kRootSetElement, 0, nullptr);
    if (!children.Insert(index, child))
        return 0;
    kept.Release(); // the list has it now
    Send(child, kNodeSetParent, 0, self);
    Send(child, ConfiguredValue(kConfigLocalLayout) ? kElementRelayout : kElementLayoutChanged);
    // Both the root that the child came from and the one it is in now are asked.
    Send(oldRoot, kRootRequest, kRequestParts);
    Send(Send(self, kElementGetRoot), kRootRequest, kRequestParts);
    return 1;
}

Word Node::RemoveChild(ZelObject child) {
    int index = children.IndexOf(child);
    if (index < 0)
        return 0;
    // Held to the end, because the root still gets a message after the child has gone.
    ObjectRef root = ObjectRef::Keep(Send(self, kElementGetRoot));
    Send(root, kRootUnqueueRepaint, child);
    // The message to the root may have changed the children, so the earlier index can no longer be
    // relied on.
    index = children.IndexOf(child);
    if (index < 0)
        return 0;
    // Takes over the reference of the list, so that the child survives its removal and can still
    // be told.
    ObjectRef kept = ObjectRef::Take(child);
    children.Remove(index);
    Send(child, kNodeSetParent, 0, nullptr);
    ForgetGuest(child);
    // The child may be destroyed here, before the layout is told.
    kept.Reset();
    Send(self, kElementLayoutChanged);
    Send(root, kRootRequest, kRequestParts);
    return 1;
}

void Node::SetParent(ZelObject newParent) {
    // The field changes first, so whoever is told already sees the new parent. The loss is
    // reported before the gain, and each time the node hears of it before the parent does.
    ZelObject oldParent = std::exchange(parent, newParent);
    if (oldParent) {
        Send(self, kNodeRelationChanged, kRelationLostParent, oldParent);
        Send(oldParent, kNodeRelationChanged, kRelationLostChild, self);
    }
    if (newParent) {
        Send(self, kNodeRelationChanged, kRelationGotParent, newParent);
        Send(newParent, kNodeRelationChanged, kRelationGotChild, self);
    }
}
