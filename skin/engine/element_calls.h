// What controls and windows ask of elements all the time, as functions around the messages.
#pragma once

#include "platform/numbers.h"
#include "skin/engine/engine.h"

inline Word Notify(ZelObject element, uint32_t code, Word param = {}) {
    return Send(element, kElementNotify, code, param);
}
// What the param is depends on the code.
template <class Record>
Word Notify(ZelObject element, uint32_t code, Record* record) {
    return Notify(element, code, Word(record));
}

inline bool IsUsable(ZelObject element) {
    return Send(element, kElementIsVisible) && Send(element, kElementIsEnabled);
}

inline uint32_t StateOf(ZelObject element) {
    return Send(element, kElementGetState);
}

// Shows or hides an element without asking for a layout, and without taking the focus or the mouse from it.
inline void ShowQuietly(ZelObject element, bool on) {
    const uint32_t before = StateOf(element);
    if (!element || ((before & kStateVisible) != 0) == on)
        return;
    Send(element, kElementStoreVisible, on);
    Send(element, kElementStateChanged, before);
}

inline bool IsA(ZelObject object, uint32_t type) {
    return Zel0IsTypeOf(Zel0GetType(object), type);
}

// ---- Places

inline bool IsRightToLeft() {
    int32_t isMirrored = 0;
    Zel0GetEngineConfig(kConfigRightToLeft, &isMirrored);
    return isMirrored != 0;
}

// A length of the design in pixels of this screen.
inline int32_t ScaledLength(int32_t length) {
    double scale = 1;
    Zel0GetEngineConfig(kConfigScale, &scale);
    return ToInt(scale * length);
}

inline SIZE SizeOf(ZelObject element) {
    SIZE size = {};
    Send(element, kGetSize, 0, &size);
    return size;
}

inline SIZE SpecOf(ZelObject element) {
    SIZE spec = {};
    Send(element, kElementGetSpec, 0, &spec);
    return spec;
}

inline POINT SurfacePositionOf(ZelObject element) {
    POINT point = {};
    Send(element, kElementGetSurfacePosition, 0, &point);
    return point;
}

inline RECT InsetsOf(ZelObject element) {
    RECT insets = {};
    Send(element, kGetInsets, 0, &insets);
    return insets;
}

// ---- The tree

inline ZelObject SurfaceOf(ZelObject element) {
    return Send(Send(element, kElementGetRoot), kRootGetSurface);
}

inline bool LiesWithin(ZelObject element, ZelObject ancestor) {
    while (element && element != ancestor)
        element = Send(element, kElementGetParent);
    return element != nullptr;
}

// The window that shows the element, or null.
inline HWND SurfaceWindowOf(ZelObject element) {
    return Send(SurfaceOf(element), kSurfaceGetWindow);
}

inline ZelObject FindBelow(ZelObject element, const char* name) {
    return Send(element, kContainerFind, 1, name);
}

// Where the pointer is, in the element. False without a surface.
inline bool GetCursorIn(ZelObject element, POINT* point) {
    if (!Send(SurfaceOf(element), kSurfaceGetCursorPoint, 0, point))
        return false;
    const POINT at = SurfacePositionOf(element);
    *point = {point->x - at.x, point->y - at.y};
    return true;
}

// Takes a node out of its parent and puts it into another one. When it has no place there, it stays where it
// is.
inline bool MoveNode(ZelObject node, ZelObject parent, ZelObject newParent, Word position) {
    const ObjectRef kept = ObjectRef::Keep(node);
    ZelObject next = nullptr;
    for (int i = Send(parent, kNodeChildCount); newParent && i--;) {
        ZelObject child = Send(parent, kNodeGetChild, i);
        if (child == node)
            break;
        next = child;
    }
    Send(parent, kNodeRemoveChild, 0, node);
    if (!newParent || Send(newParent, kNodeInsertChild, node, position))
        return true;
    Send(parent, kNodeInsertChild, node, next ? Word(next) : Word(kLastChild));
    return false;
}

// Calls `visit(child, index)` for every child. A handler may remove the child meanwhile.
template <class Visitor>
void ForEachChild(ZelObject container, Visitor visit) {
    for (int i = 0; const ObjectRef child = ObjectRef::Keep(Send(container, kContainerGetChild, i)); i++)
        visit(child.Get(), i);
}
