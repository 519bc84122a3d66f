// Private: what a view last showed, in tiles. Changes of the picture and the view leave parts of it pending;
// an update composes those that are asked for.
#pragma once

#include "imaging/view/view.h"

class CViewCache final : public CPicture {
public:
    explicit CViewCache(CView& view) : view_(view) {}

    // Codes as in NoticeCode. New values of the view come before it has them.
    void Invalidate(int32_t code, const void* data);

    // Composes what is pending in the tiles of an area, in view coordinates.
    void Update(const RECT& area);

    // The layer of the tiles, the size of the view. Null until the first update after a change of that size.
    CLayer* Tiles() const { return Layer(1); }

    // What looks different since the last update.
    RECT Dirty() const;

private:
    CLayer* EnsureTiles();
    void DropMask();
    void MarkAll();
    void MarkPicture(const RECT& pictureRect);
    void Scroll(int32_t dx, int32_t dy);
    void MovePixels();
    void CollectCoverage(const RECT& visible);
    void ComposePart(CLayer& tiles, const RECT& part);

    CView& view_; // the owner
    bool isTransparent_ = false;
    bool hasScrolled_ = false;
    POINT ahead_{}; // how far the pixels have to move to be where the pending parts count them
};
