// Private: painting on the current layer tile by tile, so that time and the undo step follow what is painted
// and not the size of the layer. Rectangles are those of the picture.
#pragma once

#include "tools/base/picture_edit.h"

#include <functional>

namespace tools {

class TilePainting {
public:
    // One that ends without Record leaves the picture as it was.
    explicit TilePainting(const Site& site) : site_(site), index_(site.CurrentIndex()), edit_(site) {}

    // Puts down the floating layer of another layer, lifts the selection when asked to, and grows the layer.
    // False when there is no layer or memory runs out.
    bool Prepare(bool liftsSelection);

    // The current layer, or its floating layer. Painting may put another in its place.
    ZelLayer* Target() const;
    std::vector<RECT> Tiles() const;

    // `paint` gets a layer with the tile's pixels and coverage, and answers one that has the new ones.
    bool PaintTile(const RECT& tile, const std::function<LooseLayer(LooseLayer)>& paint);

    // Does nothing when no tile was painted.
    void Record(uint32_t creatorClass);

private:
    bool ReplaceTarget(LooseLayer layer);

    const Site site_;
    const int32_t index_;
    PictureEdit edit_;
    bool hasPainted_ = false;
};

} // namespace tools
