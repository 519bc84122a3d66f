// Private: the base of all elements, a named node that owns its children.
#pragma once

#include "skin/engine/base/node_list.h"
#include "skin/engine/element_calls.h"
#include "skin/engine/engine.h"

#include <string>

struct Node : ZelClass<Node, kClassNode> {
    std::string name; // at most kLongestName bytes
    ZelObject parent = nullptr;
    int32_t id = 0;
    NodeList children;  // one reference each
    NodeList listeners; // borrowed

    Node() = default;
    Node(const Node& other) : ZelClass(other), name(other.name), id(other.id) {}
    void OnCopy(ZelObject source);
    void OnDestroy();

    Word Handle(const Call& call);

private:
    Word LoadProperty(uint32_t tag, ZelObject file);
    void Visit(int order, const NodeWalk& walk);
    ZelObject Find(bool deep, const char* wanted);
    ZelObject FindId(int32_t wanted);
    bool Move(ZelObject newParent, Word position);
    Word InsertChild(ZelObject child, Word position);
    Word RemoveChild(ZelObject child);
    void SetParent(ZelObject newParent);
};

// Whether an object is a node at all: spacers and aliases live among the children too.
bool IsNode(ZelObject object);

// The node at the top of a tree.
ZelObject TopOf(ZelObject node);

std::string NameOf(ZelObject node);

// Searches each ancestor's tree in turn, starting with the parent; the first hit counts.
ZelObject FindFromAncestors(ZelObject node, const char* name);
