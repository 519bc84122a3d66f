// A region is the list of its rectangles, none of which overlap.
#include "outside/zelsys/zelsys.h"

#include <new>
#include <vector>

// No piece is empty either: creation and CutOut both leave empty rectangles out. That is why the
// number of pieces alone tells whether the region is empty.
struct ZelRegionRectangles {
    std::vector<RECT> pieces;
};

namespace {

// What is left of a piece beside the hole: above, below, left and right of it.
void CutOut(const RECT& piece, const RECT& hole, std::vector<RECT>& left) {
    RECT shared;
    if (!zelRectIntersect(&shared, &piece, &hole)) {
        left.push_back(piece);
        return;
    }
    // The strips above and below take the full width of the piece, the side ones just the height
    // of the overlap, so no two of them share a pixel. Piece {0, 0, 20, 10} with hole {5, 2, 9, 6}
    // gives {0, 0, 20, 2}, {0, 2, 5, 6}, {9, 2, 20, 6} and {0, 6, 20, 10}.
    const RECT around[] = {{piece.left, piece.top, piece.right, shared.top},
                           {piece.left, shared.top, shared.left, shared.bottom},
                           {shared.right, shared.top, piece.right, shared.bottom},
                           {piece.left, shared.bottom, piece.right, piece.bottom}};
    for (const RECT& part : around)
        if (!zelRectIsEmpty(&part))
            left.push_back(part);
}

} // namespace

ZelRegion zelRgnCreateRect(const RECT* rectangle) {
    auto* region = new (std::nothrow) ZelRegionRectangles;
    // A null or empty rectangle gives a valid region without pieces; a null result means that
    // memory ran out.
    if (region && rectangle && !zelRectIsEmpty(rectangle))
        region->pieces.push_back(*rectangle);
    return region;
}

int zelRgnSubtract(ZelRegion* a, const ZelRegion* b) {
    if (!a || !*a || !b || !*b)
        return 0;
    // Copied because a and b may be the same region, whose pieces are replaced while the holes are
    // walked.
    const std::vector<RECT> holes = (*b)->pieces;
    for (const RECT& hole : holes) {
        std::vector<RECT> left;
        for (const RECT& piece : (*a)->pieces)
            CutOut(piece, hole, left);
        (*a)->pieces = std::move(left);
    }
    return 1;
}

// Two pieces report 3, since the bounding box is counted too; a null region reports 0.
int zelRgnGetRects(ZelRegion region) {
    size_t pieces = region ? region->pieces.size() : 0;
    return static_cast<int>(pieces > 1 ? pieces + 1 : pieces);
}

int zelRgnGetRect(ZelRegion region, RECT* rectangle, int index) {
    // This also turns away a null region, whose count is 0, before it is used below.
    if (index < 1 || index > zelRgnGetRects(region))
        return 0;
    const std::vector<RECT>& pieces = region->pieces;
    // Index 2 is pieces[0]. With a single piece the count is 1, so index 2 has already been
    // refused.
    if (index > 1) {
        *rectangle = pieces[static_cast<size_t>(index) - 2];
        return 1;
    }
    *rectangle = pieces[0];
    // Grows the first piece to the bounding box in place; a single piece comes out unchanged.
    for (const RECT& piece : pieces)
        zelRectUnion(rectangle, rectangle, &piece);
    return 1;
}

int zelRgnIsEmpty(ZelRegion region) {
    return zelRgnGetRects(region) == 0;
}

void zelRgnDelete(ZelRegion* region) {
    if (!region)
        return;
    delete *region;
    *region = nullptr;
}
