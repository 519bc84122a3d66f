// The pictures of a grid, in four times four places. Dragging one onto another place swaps the two.
#pragma once

#include "app/workflow/albums/picture_table.h"

// The shape of the pictures in those sixteen places, when they fill a rectangle with both sides above 1.
std::optional<GridShape> CheckGrid(const PathList& places);

class CTileAlbumTable final : public CPictureTable {
public:
    CTileAlbumTable(Panorama& panorama, ZelObject root);

    std::optional<GridShape> ShapeToStitch() const override;

private:
    int32_t PlacesInLine() const override;
    PathList PlacesOf(PathList paths, GridShape shape) const override;
    int32_t PlaceForAdded() const override;
    PathList Without(int32_t place) const override;
    bool CheckCountForOrder() const override;
    GridShape OrderedShape(GridShape reported) const override;

    void Layout() override;
    void UpdateButtons() override;

    int DragOver(int32_t source, POINT point) override;
    void Drop(int32_t source, POINT point) override;

    AlbumView* grid_ = nullptr;
};
