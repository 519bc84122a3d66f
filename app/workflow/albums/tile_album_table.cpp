/*
 * Keeps a grid's pictures in a fixed square of places, stored row by row, where free places are
 * part of the list. The base class calls the overrides here to lay out, order, add and remove
 * pictures, and passes each change on to the album and the engine. Gaps are allowed while the user
 * arranges; CheckGrid judges them only when a shape to stitch is asked for.
 */
#include "app/workflow/albums/tile_album_table.h"

#include "app/shell/base/cursors.h"
#include "app/shell/base/display_scale.h"
#include "app/shell/dialogs/message_dialog.h"
#include "app/shell/windows/elements.h"
#include "app/workflow/bridge/grid_order.h"
#include "app/workflow/step1/stitch_start.h"
#include "platform/rects.h"
#include "skin/engine/element_calls.h"

namespace {

constexpr int32_t kSide = 4, kPlaces = kSide * kSide;
constexpr int32_t kLeastSide = 2, kLeastPictures = kLeastSide * kLeastSide;
constexpr int32_t kFreeBorder = 10;

} // namespace

std::optional<GridShape> CheckGrid(const PathList& places) {
    RECT bounds{};
    int32_t count = 0;
    for (int32_t i = 0; i < std::ssize(places); ++i) {
        if (places[i].empty())
            continue;
        // Each picture counts as a unit square. Pictures in places 5, 6, 9 and 10 span 2 by 2 and
        // number 4, so they fill their rectangle wherever it lies. Without the one in 10 the span
        // is the same but the count is 3, and the grid is refused.
        bounds = Unite(bounds, RectAt({i % kSide, i / kSide}, {1, 1}));
        ++count;
    }
    const GridShape shape = {WidthOf(bounds), HeightOf(bounds)};
    if (shape.columns < kLeastSide || shape.rows < kLeastSide || shape.columns * shape.rows != count)
        return std::nullopt;
    return shape;
}

CTileAlbumTable::CTileAlbumTable(Panorama& panorama, ZelObject root) : CPictureTable(panorama) {
    // The root comes first, because AddView looks its album up by name.
    AttachRoot(root);
    grid_ = &AddView("albumtable", true, kLabelNone);
}

// ---- The arrangement

int32_t CTileAlbumTable::PlacesInLine() const {
    return kSide;
}

PathList CTileAlbumTable::PlacesOf(PathList paths, GridShape shape) const {
    // A shape that is too wide or too high is given up and the pictures run on in full lines of
    // four. The columns must not be 0, and there may be at most four lines of pictures.
    const int32_t columns = shape.columns <= kSide && shape.rows <= kSide ? shape.columns : kSide;
    PathList places(kPlaces);
    for (int32_t i = 0; i < std::ssize(paths); ++i)
        places[i / columns * kSide + i % columns] = std::move(paths[i]);
    return places;
}

int32_t CTileAlbumTable::PlaceForAdded() const {
    const auto free = std::ranges::find(Places(), u"");
    return free == Places().end() ? kNoCell : static_cast<int32_t>(free - Places().begin());
}

PathList CTileAlbumTable::Without(int32_t place) const {
    PathList places = Places();
    // The place becomes free and the other pictures stay where they are.
    places[place].clear();
    return places;
}

bool CTileAlbumTable::CheckCountForOrder() const {
    return CheckPictureCount(StitchMode::kTile, GetCount());
}

GridShape CTileAlbumTable::OrderedShape(GridShape reported) const {
    const int32_t count = GetCount(), usual = UsualColumns(count);
    // A report that doesn't match the count is replaced: six pictures become two columns and three
    // rows.
    return reported.columns * reported.rows == count ? reported : GridShape{usual, count / usual};
}

std::optional<GridShape> CTileAlbumTable::ShapeToStitch() const {
    const std::optional<GridShape> shape = CheckGrid(Places());
    if (!shape)
        ShowMessageById(IsValidTileCount(GetCount()) ? kStringGridHasGaps : kStringGridWrongCount,
                        kIconWarning);
    return shape;
}

// ---- The controls

void CTileAlbumTable::Layout() {
    const SIZE area = SizeOf(FindControl("cata_browser_previewarea"));
    // At a scale of 1, an area of 820 by 620 gives cells of 150, with insets of 110 at the sides
    // and 10 above and below.
    const int32_t cell = std::max((std::min(area.cx, area.cy) - 2 * Scaled(kFreeBorder)) / kSide, 1);
    const int32_t across = (area.cx - kSide * cell) / 2, down = (area.cy - kSide * cell) / 2;
    const RECT insets = {across, down, across, down};
    Send(FindControl("cata_small"), kSetInsets, 0, &insets);
    grid_->SetCellSize({cell, cell});
}

void CTileAlbumTable::UpdateButtons() {
    SetElementEnabled(FindControl("butn_remove"), Current() != kNoCell && !Places()[Current()].empty());
    // Only the number is tested here; gaps are reported by ShapeToStitch.
    SetElementEnabled(FindControl("butn_stitch"), GetCount() >= kLeastPictures);
}

// ---- Dragging

int CTileAlbumTable::DragOver(int32_t source, POINT point) {
    const int32_t target = grid_->CellAt(point);
    return target == kNoCell ? IDC_NO : target == source ? IDC_HAND : kCursorSwap;
}

void CTileAlbumTable::Drop(int32_t source, POINT point) {
    const int32_t target = grid_->CellAt(point);
    if (target == kNoCell || target == source)
        return;
    PathList places = Places();
    std::swap(places[source], places[target]);
    // The dropped picture stays current at its new place. If the target was free, the swap simply
    // moves it.
    Rearrange(std::move(places), target);
}
