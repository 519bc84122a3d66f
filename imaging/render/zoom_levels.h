// Private: reduced copies of a layer, for drawing it small. Level k has half the size of level k - 1; level 0
// is the layer. A level is made when it is first needed and takes over changes when it is next looked at.
#pragma once

#include "imaging/render/layer_blending.h"

constexpr int32_t kLevelCount = 10;

// A level of a layer. Its masks are the same level of the layer's masks.
class CZoomLevel final : public CLayer {
public:
    CZoomLevel(CLayer& source, int32_t level);

    CLayer* Source() const { return Find<CLayer>(source_); }
    bool IsOf(const CLayer& layer, int32_t level) const {
        return source_ == layer.Handle() && level_ == level;
    }
    int32_t Level() const { return level_; }

private:
    ZelLayer* source_;
    int32_t level_;
};

// The level of a size: the largest that has at least the pixels that the zoom shows, 0 for the layer itself,
// and the zoom that is left to do.
struct LevelChoice {
    int32_t level;
    ZoomFactor rest;
};
LevelChoice ChooseLevel(ZoomFactor zoom);

// The level with a rectangle of it up to date, masks included. Null when it cannot be had.
CZoomLevel* PrepareLevel(CLayer& layer, int32_t level, const RECT& rect);

// The masks that a layer is drawn with.
LayerMasks MasksOf(CLayer& layer);

// Destroys the copies that the layer and its mask have.
void DropZoomLevels(CLayer& layer);

// Pixels changed: the copies have to take them over.
void MarkZoomLevelsPending(CLayer& layer, const RECT& pictureRect);

// Writes parts of a layer from one of twice the size: each pixel is the mean of the four that it covers. Both
// are in their own picture coordinates. No block may be in two of the parts.
bool HalveLayerInto(CLayer& half, CLayer& source, const std::vector<RECT>& parts);
