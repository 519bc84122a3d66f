// Private: what joins a surface with the tree of elements that it shows.
#pragma once

#include "skin/engine/engine.h"

#include <vector>

struct SurfaceRoot : ZelClass<SurfaceRoot, kClassSurfaceRoot> {
    ObjectRef surface;
    ObjectRef element; // the root of the tree
    ObjectRef parts;   // a paint list of all that is drawn
    POINT origin = {};
    std::vector<ObjectRef> changed; // wait for their redraw; none lies inside another
    bool wantsPaint = true;
    bool wantsParts = true;
    bool isPainting = false;

    SurfaceRoot() = default;
    SurfaceRoot(const SurfaceRoot&) = delete; // a window has one
    void OnCreate();
    void OnDestroy();

    Word Handle(const Call& call);

private:
    void SetElement(ZelObject newElement);
    void SetSurface(ZelObject newSurface);
    void Queue(ZelObject changedElement);
    void Unqueue(ZelObject changedElement);
    void RepaintChanged();
    void CollectParts();
    void Paint(MessageOf<void(ZelObject surface, PaintRecord* record)> paint, ZelObject target,
               PaintRecord* record);
    ZelObject HitTest(int kind, const POINT* point);

    // ---- The mouse (mouse_routing.cpp)

    Word RoutePointer(PointerEvent event, const PointerRecord* record);
    Word RouteWheel(const PointerRecord& record);
    ObjectRef FindTarget(PointerEvent event, POINT point, POINT* local);
};
