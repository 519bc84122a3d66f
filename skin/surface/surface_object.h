// Private: a window that shows a tree of elements.
#pragma once

#include "platform/drawing/drawing_owners.h"
#include "skin/engine/engine.h"
#include "skin/surface/surface_text.h"

#include <memory>
#include <vector>

using Region = DrawingObject;

struct Surface : ZelClass<Surface, kClassSurface> {
    HWND window = nullptr; // null once it is detached or closed
    HDC context = nullptr; // of the paint in progress
    Region inverted;       // what is shown inverted now
    SurfaceText text;
    // The surface root. The reference with which it was made belongs to the surface until it is detached.
    ZelObject root = nullptr;
    uint32_t kind = kSurfaceAttached;
    bool blocksOwner = false; // a dialog, until its window ends
    ElementLink savedFocus;   // gets the keys when the window is active
    ElementLink anchor;       // the element that a popup or menu belongs to
    // The chain of open menus.
    Surface* previousMenu = nullptr;
    Surface* nextMenu = nullptr;

    Surface() = default;
    Surface(const Surface&) = delete;
    void OnCreate();
    void OnDestroy();

    Word Handle(const Call& call);

    ZelObject RootElement() const { return Send(root, kRootGetElement); }
    void LeaveMenus();

private:
    void Blit(const BlitRecord& blit);
    void Invert(const RECT& rectangle);
    void InvertAgain();
    void SetCursorOf(ZelObject element, const CursorRecord& cursor);
    bool Close();
    bool EndModal();
    bool TakeKey(const KeyRecord& key);
    void GiveFirstFocus();
    ZelObject FocusElement() const;
    template <class Character>
    ZelObject Open(SurfaceRecord<Character>* parameters);
};

// All living surfaces, the oldest first.
const std::vector<Surface*>& AllSurfaces();
