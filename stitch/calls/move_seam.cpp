// The exported function that leads a seam through a point and blends its pair again in the finished picture.
#include "stitch/blend/seam_blend.h"

namespace {

// The two sides of a seam as they were before they were blended.
struct SeamSides {
    Layer a, b;
};

bool Load(StitchSession& session, const ParkedPicture& parked, const RECT& place, Layer& layer) {
    if (!session.files.LoadImage(parked.image, layer.image) ||
        !session.files.LoadMask(parked.mask, layer.mask) || layer.image.Lock())
        return false;
    layer.mask.place = place;
    return layer.image.Width() == WidthOf(place) && layer.image.Height() == HeightOf(place) &&
           layer.mask.Width() == WidthOf(place) && layer.mask.Height() == HeightOf(place);
}

// Gives the overlap of the two.
bool LoadSides(StitchSession& session, GridCell cell, bool toRight, SeamSides& sides, RECT& overlap) {
    const ComposedPicture& a = session.grid.GetItem(cell.column, cell.row)->composed;
    const ComposedPicture& b = session.grid.Neighbour(cell.column, cell.row, toRight)->composed;
    if (!toRight && session.grid.mode == kLayoutTiles) {
        overlap = Intersect(a.strip, b.strip);
        return Load(session, a.upperOverlap, overlap, sides.a) &&
               Load(session, a.lowerOverlap, overlap, sides.b);
    }
    const bool closing = session.grid.mode == kLayoutRing && cell.column == session.grid.columns - 1;
    const RECT& place = closing ? a.wrapped : a.placed;
    overlap = Intersect(place, b.placed);
    return Load(session, closing ? a.wrappedTile : a.tile, place, sides.a) &&
           Load(session, b.tile, b.placed, sides.b);
}

// The finished picture, from the host when it was given away.
int TakeResult(StitchSession& session, CImage& result) {
    if (session.result)
        return result.Attach(session.result) || result.Lock() ? kStitchNoMemory : 0;
    CImage picture;
    if (!HostKeepsResult() || picture.Create(WidthOf(session.canvas), HeightOf(session.canvas)) ||
        FetchHostResult(picture.Block()))
        return kStitchNoPicture;
    session.result = picture.Detach();
    return TakeResult(session, result);
}

bool IsOnEdge(const SeamEdit& edit, const RECT& overlap) {
    return edit.x == 0 || edit.y == 0 || edit.x == WidthOf(overlap) - 1 || edit.y == HeightOf(overlap) - 1;
}

int MoveSeam(StitchSession& session, GridCell cell, bool toRight, const SeamEdit& edit, bool preview,
             int32_t& changed, uint16_t* path, void** result) {
    changed = 0;
    ImageEntry* entry = session.grid.GetItem(cell.column, cell.row);
    if (!entry || !session.grid.Neighbour(cell.column, cell.row, toRight))
        return kStitchNoPicture;
    SeamSides sides;
    RECT overlap;
    if (!LoadSides(session, cell, toRight, sides, overlap))
        return kStitchNoMemory;
    if (IsOnEdge(edit, overlap))
        return 0;

    CImage picture;
    if (!preview)
        if (const int error = TakeResult(session, picture))
            return error;
    const SeamPull pull{
        {edit.x, edit.y}, {edit.firstAnchorX, edit.firstAnchorY}, {edit.lastAnchorX, edit.lastAnchorY}};
    bool moved = false;
    const int error =
        SeamBlender(session, sides.a, sides.b).Reblend(overlap, *entry, toRight, pull, preview, moved, path);
    if (error || !moved)
        return error;
    changed = 1;
    if (preview)
        return 0;
    Paste(sides.b, overlap, picture, session.canvas);
    if (result)
        *result = session.result;
    return 0;
}

} // namespace

int32_t MosAdjustPath(StitchSession* stitch, int32_t column, int32_t row, int32_t toRight,
                      const SeamEdit* edit, int32_t preview, int32_t* changed, uint16_t** path,
                      void** result) {
    if (!stitch || !edit || !changed || !path)
        return kStitchNoMemory;
    *changed = 0;
    if (!*path)
        return kStitchDone;
    return Guarded([&] {
        return MoveSeam(*stitch, {column, row}, toRight != 0, *edit, preview != 0, *changed, *path, result);
    });
}
