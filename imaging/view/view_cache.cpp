/*
 * Keeps the composed pixels of a view and renews only what has changed. Notices from the view and
 * the picture mark parts of the tiles as pending, and nothing is drawn until an update asks for an
 * area. Scrolling moves the pending parts at once but only adds up the distance for the pixels,
 * which the next update moves in one go before it composes. Composing happens in zoomed picture
 * coordinates: the tiles are moved there for the time being and back afterwards. See-through views
 * also collect coverage in a mask on the tiles.
 */
#include "imaging/view/view_cache.h"

#include "imaging/color/color_management.h"
#include "imaging/render/stack_drawing.h"
#include "imaging/view/occlusion.h"

#include <algorithm>
#include <cstdlib>

namespace {

constexpr int32_t kBottomUpRows = 1; // any content kind but raster

// Joins tiles that lie side by side and then rows of them, so that they are composed together.
std::vector<RECT> Joined(std::vector<RECT> parts) {
    // Compares each rectangle only with the last one joined, so it relies on parts that come row
    // by row from left to right.
    const auto join = [&](auto isNext) {
        std::vector<RECT> joined;
        for (const RECT& part : parts) {
            if (!joined.empty() && isNext(joined.back(), part))
                joined.back() = Unite(joined.back(), part);
            else
                joined.push_back(part);
        }
        parts = std::move(joined);
    };
    // Rows have to come first: in that order, tiles above each other are not neighbours in the
    // list. Four tiles of 100 by 100 in a square become two of 200 by 100, and the second pass
    // makes them one of 200 by 200.
    join([](const RECT& a, const RECT& b) {
        return a.right == b.left && a.top == b.top && a.bottom == b.bottom;
    });
    join([](const RECT& a, const RECT& b) {
        return a.bottom == b.top && a.left == b.left && a.right == b.right;
    });
    return parts;
}

// The pixels of a layer at another place; what comes in from outside is 0.
Owned<CDataLayer> MovedData(const CDataLayer& source, const RECT& bounds, POINT by) {
    auto moved = MakeObject<CDataLayer>(source.Shape());
    // What is still inside after the move. With bounds of 400 by 300 and a move by -30, 0 this is
    // 0 to 370 across.
    const RECT kept = Intersect(Moved(bounds, by.x, by.y), bounds);
    moved->EnsureBlocks(kept, 0);
    moved->ForCellsOf(kept, [&](int32_t cell) {
        LockedBlock to = moved->Lock(cell);
        if (!to || !to->data)
            throw CodedError(kImagingMemory);
        // Back to where these pixels lie in the source: 0 to 370 across is read from 30 to 400.
        const RECT wanted = Moved(Intersect(to->rect, kept), -by.x, -by.y);
        source.ForCellsOf(wanted, [&](int32_t sourceCell) {
            const LockedBlock from = source.Lock(sourceCell, false);
            if (!from || !from->data)
                return;
            const RECT shared = Intersect(wanted, from->rect);
            to->WriteRect(Moved(shared, by.x, by.y), from->Pixel(shared.left, shared.top), from->RowStep());
        });
        to.SetModified();
    });
    return moved;
}

// A layer and its mask lie elsewhere while it lives. Nobody is told.
class Placement {
public:
    // The destructor moves everything back even if composing throws. A copy would move it back
    // twice, hence no copying. The mask must not be exchanged in between, or the way back would
    // move another one.
    Placement(CLayer& layer, POINT corner) : layer_(layer), corner_(corner) { Move(1); }
    Placement(const Placement&) = delete;
    Placement& operator=(const Placement&) = delete;
    ~Placement() { Move(-1); }

private:
    void Move(int32_t way) {
        for (CLayer* part : {&layer_, layer_.Mask()})
            if (part)
                part->rect = Moved(part->rect, corner_.x * way, corner_.y * way);
    }
    CLayer& layer_;
    const POINT corner_;
};

} // namespace

// ---- What is pending

// Tiles without any data are pending as a whole. Nothing here takes memory: blocks that are given back where
// it has run out tell of their changes, too.
void CViewCache::MarkAll() {
    if (CLayer* tiles = Tiles(); tiles && tiles->Data())
        tiles->Data()->MarkPending(tiles->Bounds());
}

void CViewCache::MarkPicture(const RECT& pictureRect) {
    CLayer* tiles = Tiles();
    if (!tiles || !tiles->Data())
        return;
    // In 64 bits, as a coordinate times the numerator may not fit into 32.
    const int64_t n = view_.zoom.numerator, d = view_.zoom.denominator;
    const POINT scroll = view_.scroll;
    // A pixel also tints its neighbours when the picture is scaled smoothly.
    const int64_t spread = n == d ? 0 : DivideUp(n, d) + 1;
    // Clamped to half the range, which leaves room for moving and joining the result later.
    const auto place = [&](int64_t value, int32_t origin) {
        return static_cast<int32_t>(std::clamp<int64_t>(value - origin, INT32_MIN / 2, INT32_MAX / 2));
    };
    // Rounds outwards. At 7/3, picture pixels 10 to 11 have a spread of 4 and give 70 / 3 - 4 = 19
    // to 79 / 3 + 1 + 4 = 31, less the scroll. At 1/1 they give 10 to 12.
    tiles->Data()->MarkPending({place(n * pictureRect.left / d - spread, scroll.x),
                                place(n * pictureRect.top / d - spread, scroll.y),
                                place((n * pictureRect.right + d - 1) / d + 1 + spread, scroll.x),
                                place((n * pictureRect.bottom + d - 1) / d + 1 + spread, scroll.y)});
}

void CViewCache::Invalidate(int32_t code, const void* data) {
    switch (code) {
    case kViewRect:
        // Hosts look at whether the tiles are still there to see that the view has another size.
        DestroyObject(RemoveLayer(1));
        break;
    case kViewScroll:
        // The old position less the new one: scrolling from 0 to 30 moves the pixels by -30.
        if (data)
            Scroll(view_.scroll.x - static_cast<const POINT*>(data)->x,
                   view_.scroll.y - static_cast<const POINT*>(data)->y);
        break;
    case kViewZoom:
    case kViewPicture:
    case kViewBackground:
    case kViewColorManaged:
    case kLayerEffect:
        MarkAll();
        break;
    case kLayerRect:
    case kLayerOpacity:
    case kLayerVisible:
        // These notices mark the whole picture; their data is not read.
        if (const CPicture* picture = view_.Picture())
            MarkPicture({0, 0, picture->width, picture->height});
        break;
    case kNoticePixels:
    case kNoticeVisibility:
    case kNoticeStack:
        if (data)
            MarkPicture(*static_cast<const RECT*>(data));
        break;
    }
}

RECT CViewCache::Dirty() const {
    const CLayer* tiles = Tiles();
    if (!tiles || !tiles->Data())
        return view_.Bounds();
    // After scrolling every pixel may look different, even though only the strips that came into
    // sight are pending.
    if (hasScrolled_)
        return tiles->Bounds();
    // A single rectangle around all pending parts, which may take in unchanged pixels between
    // them.
    RECT dirty{};
    for (int32_t cell = 0; cell < tiles->Data()->CellCount(); ++cell)
        dirty = Unite(dirty, tiles->Data()->Pending(cell));
    return dirty;
}

// ---- Scrolling: what stays in sight only moves

void CViewCache::Scroll(int32_t dx, int32_t dy) {
    CLayer* tiles = Tiles();
    const CPicture* picture = view_.Picture();
    if (!tiles)
        return;
    // Set before the early return, since the whole view looks different in that case too.
    hasScrolled_ = true;
    bool hasEffect = false; // made for what is in sight
    for (int32_t position = 1; picture && position <= picture->LayerCount(); ++position)
        hasEffect |= picture->Layer(position) && picture->Layer(position)->effect;
    const RECT bounds = tiles->Bounds();
    // Counts what earlier scrolls have left to be moved. In a view 400 wide, -380 and then -30
    // make 410, so none of the old pixels stay in sight.
    const bool isFar =
        std::abs(int64_t{dx} + ahead_.x) >= bounds.right || std::abs(int64_t{dy} + ahead_.y) >= bounds.bottom;
    if (hasEffect || isFar) {
        // All is composed anew, so there is nothing left worth moving.
        ahead_ = {};
        return MarkAll();
    }
    CDataLayer& data = tiles->EnsureData();
    // Collected from all cells before any is marked again. A moved part may fall into a cell that
    // comes later in the loop and would then be moved twice.
    std::vector<RECT> pending;
    for (int32_t cell = 0; cell < data.CellCount(); ++cell) {
        pending.push_back(Moved(data.Pending(cell), dx, dy));
        data.ClearPending(cell);
    }
    for (const RECT& part : pending)
        data.MarkPending(part);
    // The strips that come into sight: with a width of 400 and a move by -30, the columns 370 to
    // 400.
    for (const RECT& part : Around(bounds, Moved(bounds, dx, dy)))
        data.MarkPending(part);
    ahead_ = {ahead_.x + dx, ahead_.y + dy};
}

// Needs the tiles to exist; Update makes them first.
void CViewCache::MovePixels() {
    const POINT by = std::exchange(ahead_, {});
    if (by.x == 0 && by.y == 0)
        return;
    CLayer* tiles = Tiles();
    for (CLayer* layer : {tiles, tiles->Mask()}) {
        if (!layer || !layer->Data())
            continue;
        const CDataLayer& old = *layer->Data();
        auto moved = MovedData(old, layer->Bounds(), by);
        // Scroll has already moved the pending parts, so they are taken over as they are. This has
        // to happen before UseData puts the new pixels in place of the old.
        for (int32_t cell = 0; cell < old.CellCount(); ++cell) {
            moved->ClearPending(cell);
            moved->MarkPending(old.Pending(cell));
        }
        layer->UseData(moved.release());
    }
}

// ---- Composing

CLayer* CViewCache::EnsureTiles() {
    // Set on each update, also when the tiles are still there.
    width = WidthOf(view_.rect);
    height = HeightOf(view_.rect);
    if (CLayer* tiles = Tiles())
        return tiles;
    auto tiles = CLayer::Make(view_.Bounds());
    if (!tiles || IsEmpty(tiles->rect))
        return nullptr;
    int32_t layout = 0;
    if (CPicture* picture = view_.Picture())
        picture->GetProperty(kPictureBitmapLayout, &layout, sizeof(layout));
    tiles->contentKind = layout == kLayoutTopDown ? int32_t{kContentRaster} : kBottomUpRows;
    // A distance left over from former tiles does not apply to new ones.
    ahead_ = {};
    InsertLayer(*tiles.release(), 1);
    return Tiles();
}

void CViewCache::DropMask() {
    if (CLayer* tiles = Tiles())
        DestroyObject(std::exchange(tiles->mask, nullptr));
}

// See-through views get a mask as soon as something in sight may be see-through.
void CViewCache::CollectCoverage(const RECT& visible) {
    // Once there, the mask stays until the view's transparency changes or the tiles are replaced.
    CLayer& tiles = *Tiles();
    if (!isTransparent_ || tiles.Mask())
        return;
    if (view_.Picture()) {
        const auto parts = VisibleParts(view_, visible);
        // Where each part has a layer that nothing shines through, coverage would be full
        // everywhere and needs no mask.
        if (std::all_of(parts.begin(), parts.end(),
                        [](const VisiblePart& part) { return part.firstPosition > 0; }))
            return;
    }
    auto mask = tiles.Clone(false);
    if (!mask)
        throw CodedError(kImagingMemory);
    mask->bitsPerPixel = kPixel8;
    tiles.mask = mask.release()->Handle();
    // What was composed before has left no coverage behind.
    MarkAll();
}

void CViewCache::Update(const RECT& area) {
    CLayer* tiles = EnsureTiles();
    const RECT wanted = tiles ? Intersect(area, tiles->Bounds()) : RECT{};
    if (IsEmpty(wanted))
        return;
    // Composing differs between the two kinds of view: one puts the background below, the other
    // collects coverage.
    if (isTransparent_ != (view_.isTransparent != 0)) {
        isTransparent_ = view_.isTransparent != 0;
        DropMask();
        MarkAll();
    }
    // Comes before the data is referred to below, as it may replace that data. Pending parts
    // already count from the new scroll position, so the pixels have to catch up before anything
    // is composed.
    MovePixels();
    // Looks at all of the tiles and not just the wanted area, since one mask serves them all.
    CollectCoverage(Moved(tiles->Bounds(), view_.scroll.x, view_.scroll.y));
    tiles->EnsureBlocks(wanted, -1);
    hasScrolled_ = false;

    CDataLayer& data = *tiles->Data();
    std::vector<int32_t> cells;
    std::vector<RECT> parts;
    data.ForCellsOf(wanted, [&](int32_t cell) {
        // Cells whose pending part lies outside the area stay pending for a later update.
        if (IsEmpty(Intersect(data.Pending(cell), wanted)))
            return;
        cells.push_back(cell);
        // The pending part is composed whole, even where it reaches beyond the area; only so can
        // the cell be cleared afterwards.
        parts.push_back(data.Pending(cell));
    });
    // Coverage is collected from nothing.
    if (CLayer* mask = tiles->Mask())
        for (const RECT& part : parts)
            mask->FillPixels(part, 0);
    {
        const Placement placement(*tiles, view_.scroll);
        for (const RECT& part : Joined(std::move(parts)))
            ComposePart(*tiles, Moved(part, view_.scroll.x, view_.scroll.y));
    }
    // Only after composing: if that throws, the parts are still pending and the next update tries
    // again.
    for (int32_t cell : cells)
        data.ClearPending(cell);
    if (const CPicture* picture = view_.Picture())
        DropEffects(*picture);
}

// In zoomed picture coordinates, where the tiles lie meanwhile.
void CViewCache::ComposePart(CLayer& tiles, const RECT& part) {
    // Hosts may have ended the block that they gave.
    const BlockRecord* tile = CBlock::Of(view_.background) ? view_.background : CheckerTile();
    CPicture* picture = view_.Picture();
    if (!picture) {
        if (!isTransparent_ && tile)
            TileBlockOverLayer(tiles, &part, *tile);
        return;
    }
    const RECT shown = ZoomedPicture(*picture, view_.zoom);
    const ZelColorTransform colors = view_.isColorManaged ? DisplayTransform(*picture) : nullptr;
    for (const VisiblePart& visible : VisibleParts(view_, part)) {
        // The background is needed only where something may shine through. See-through views never
        // get it.
        if (!isTransparent_ && visible.firstPosition == 0 && tile)
            TileBlockOverLayer(tiles, &visible.rect, *tile);
        if (IsEmpty(Intersect(visible.rect, shown)))
            continue;
        // Starts at the lowest layer that can be seen, as those below it are hidden. Position 0
        // stands for none, so drawing then starts with layer 1.
        Compose(*picture, tiles, visible.rect, view_.zoom, &view_.visibility,
                std::max(visible.firstPosition, 1), view_.quality != 0);
        // Runs on the composed result, after all layers of this part are in.
        if (colors)
            ConvertColors(tiles, tiles.ToLayer(visible.rect), colors);
    }
}
