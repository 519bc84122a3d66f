// The pictures of a row, a full circle or a column. They show twice, large and in a strip of small ones, and
// can be dragged to another gap within or between the two.
#pragma once

#include "app/workflow/albums/picture_table.h"

class CAlbumTable final : public CPictureTable {
public:
    CAlbumTable(Panorama& panorama, ZelObject root, bool isColumn);

    std::optional<GridShape> ShapeToStitch() const override;

private:
    // One of the two albums, with what lies around it and over it.
    struct Lane {
        AlbumView* view;
        ZelObject area;
        ZelObject marker, wayToBar, bar;
    };

    int32_t PlacesInLine() const override;
    PathList PlacesOf(PathList paths, GridShape) const override { return paths; }
    int32_t PlaceForAdded() const override { return GetCount(); }
    PathList Without(int32_t place) const override;
    bool CheckCountForOrder() const override;
    GridShape OrderedShape(GridShape) const override;

    void Layout() override;
    void UpdateButtons() override;
    void RevealCurrent() override;
    void BindScrollButton(ControlName name, int32_t direction);

    int DragOver(int32_t source, POINT point) override;
    void DragEnded() override;
    void Drop(int32_t source, POINT point) override;
    const Lane* LaneAt(POINT point) const;
    void ShowDropMarker(const Lane& lane, int32_t index) const;
    int32_t EdgeAt(POINT point) const;
    void ScrollAtEdge();

    const bool isColumn_;
    Lane strip_{}, large_{};
    POINT dragPoint_{};
    bool isAtEdge_ = false;
    bool hasRepeated_ = false; // the scroll button that is held
};
