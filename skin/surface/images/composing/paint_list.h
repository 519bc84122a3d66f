// Private: image sets drawn over each other, into a window or into one canvas.
#pragma once

#include "skin/surface/images/composing/compositor.h"

#include "skin/engine/messages.h"

#include <vector>

struct PaintList : ZelClass<PaintList, kClassPaintList> {
    std::vector<ObjectRef> sets; // the first one lies lowest

    PaintList() = default;
    PaintList(const PaintList&) = delete;

    Word Handle(const Call& call);

private:
    // The pictures of one image set that show in an area, and what they cover of it.
    struct Layers {
        std::vector<LayerEntry> entries;
        RECT covered = {};
    };

    Layers LayersOf(ZelObject set, POINT offset, const RECT& area) const;
    void Paint(ZelObject surface, PaintRecord& record, bool onlyWhatShows) const;
    void PaintBox(ZelObject surface, POINT offset, const RECT& box) const;
    void PaintOnly(ZelObject surface, POINT offset, const RECT& box) const;
    void Flatten(ZelObject* slot, const PaintRecord* record) const;
};

// All windows are painted through one piece of memory, which lives from the first start of the library to the
// last stop.
void MakeScratchTile();
void FreeScratchTile();
