// Private: what the parts of the menus ask of lists and entries all the time. All of it bears null.
#pragma once

#include "platform/rects.h"
#include "skin/controls/plus/menus.h"
#include "skin/engine/element_calls.h"

#include <vector>

inline bool IsList(ZelObject object) {
    return IsA(object, kClassMenuBar);
}

inline bool IsEntry(ZelObject object) {
    return IsA(object, kClassMenuCell);
}

// Every other list is a popup.
inline bool IsBar(ZelObject list) {
    return Send(list, kContainerIsHorizontal);
}

inline bool IsSeparator(ZelObject entry) {
    return Send(entry, kEntryGetKind) == kEntrySeparator;
}

// By its own state, whatever it lies in.
inline bool IsShown(ZelObject element) {
    return StateOf(element) & kStateVisible;
}

inline ZelObject ListOf(ZelObject entry) {
    const ZelObject parent = Send(entry, kElementGetParent);
    return IsList(parent) ? parent : nullptr;
}

inline ZelObject SubmenuOf(ZelObject entry) {
    return Send(entry, kEntryGetSubmenu);
}

inline ZelObject OwnerOf(ZelObject list) {
    return Send(list, kMenuGetOwner);
}

inline ZelObject HotEntryOf(ZelObject list) {
    return Send(list, kMenuGetHotEntry);
}

inline ZelObject OpenChildOf(ZelObject list) {
    return Send(list, kMenuGetOpenChild);
}

// They stay while a handler changes the list.
inline std::vector<ObjectRef> ChildrenOf(ZelObject list) {
    std::vector<ObjectRef> children;
    ForEachChild(list, [&](ZelObject child, int) { children.push_back(ObjectRef::Keep(child)); });
    return children;
}

inline int32_t SpacingOf(ZelObject list) {
    return Send(list, kContainerGetSpacing);
}

inline RECT ScreenBoundsOf(ZelObject element) {
    POINT corner = SurfacePositionOf(element);
    Send(SurfaceOf(element), kSurfaceToScreen, 0, &corner);
    return RectAt(corner, SizeOf(element));
}

inline bool IsKeyDown(const KeyRecord& key) {
    return key.event == Input::kKeyDown || key.event == Input::kKeyRepeated;
}

// A width at which no text wraps.
constexpr int32_t kUnlimitedWidth = 32000;
