// An album element with an item for each of its cells. Points and rectangles are those of the window.
#pragma once

#include "app/shell/windows/control.h"
#include "app/workflow/thumbnails/thumb_item.h"
#include "skin/controls/controls.h"

#include <deque>

constexpr int32_t kNoCell = -1;

class AlbumView {
public:
    // `isUpright`: its lines stand one above the other. Without labels, the frames fill their cells.
    AlbumView(const ControlOf<kClassAlbum>& album, bool isUpright, LabelSide labels);
    ~AlbumView() { SetCount(0); }

    const ControlOf<kClassAlbum>& Element() const { return album_; }
    void TakeKeyboard() const;

    // ---- The items. Their labels are their numbers.

    int32_t Count() const { return static_cast<int32_t>(items_.size()); }
    void SetCount(int32_t count);
    CThumbItem& operator[](int32_t index) { return items_[index]; }
    void SetCellSize(SIZE size);
    SIZE CellSize() const { return cellSize_; }

    int32_t Current() const;
    void SetCurrent(int32_t index);

    // Binds cells, marks the current one and tests hits. It must hear all that the album reports.
    intptr_t OnEvent(uint32_t code, Word param);

    // ---- Places

    // Empty while the cell is out of sight.
    RECT CellRect(int32_t index) const;
    int32_t CellAt(POINT point) const;
    // Of an album with one item a line: the cell before which a picture dropped there belongs.
    int32_t InsertIndexAt(POINT point) const;
    // Where the gap before that cell has its middle, counted from the album's start.
    int32_t GapBefore(int32_t index) const;

    // ---- Scrolling of such an album

    void ScrollTo(int32_t index);
    // Only when it is not wholly in sight.
    void Reveal(int32_t index);
    // -1 is towards the first item, 1 towards the last.
    bool CanScroll(int32_t direction) const;
    void Scroll(int32_t direction);

private:
    int32_t Along(POINT point) const { return isUpright_ ? point.y : point.x; }
    int32_t Along(SIZE size) const { return isUpright_ ? size.cy : size.cx; }
    ZelObject Table() const;
    int32_t Gap() const;
    int32_t Pitch() const { return std::max(Along(cellSize_) + Gap(), 1); }
    int32_t Scrolled() const;
    void SetScrolled(int32_t distance);
    int32_t StartOf(int32_t index) const;
    bool IsEndInSight(int32_t index) const;

    const ControlOf<kClassAlbum> album_;
    const bool isUpright_;
    const LabelSide labels_;
    std::deque<CThumbItem> items_;
    SIZE cellSize_{};
};
