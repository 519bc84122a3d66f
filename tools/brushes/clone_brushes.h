// Private: the brushes that paint with pixels from somewhere else.
#pragma once

#include "tools/brushes/brush_base.h"

namespace tools::brushes {

struct CloneSource {
    ObjectRef picture;  // element
    int32_t layerIndex; // its floating layer when it has one
    POINT offset;       // destination minus source
    bool isMerged;      // all layers as they show, in place of that one
};

// It paints what the source held when the stroke began.
class CloneBrush : public StrokeMaskBrush {
public:
    CloneBrush(const BrushSetup& setup, const CloneSource& source, int32_t opacity, StrokeNeeds needs);

protected:
    void Paint(Patch& mask, LayerPatch& live) override;
    // What belongs on a rectangle of the destination, in its depth.
    LayerPatch SourceFor(const RECT& rect) const;

private:
    LayerPatch ReadSource(const RECT& rect) const;

    CloneSource source_;
    bool isOwnLayer_;     // the source is what the stroke paints on
    LooseLayer readable_; // in place of a source layer whose mask is an outline
    const int32_t opacity_;
};

// Clones, and at the end of the stroke gives what it painted the tone of its surroundings.
class HealingBrush : public CloneBrush {
public:
    HealingBrush(const BrushSetup& setup, const CloneSource& source);

    void EndStroke() override;

private:
    void Paint(Patch& mask, LayerPatch& live) override;
    void Heal();

    LooseLayer coverage_; // the most that the stroke gave to each pixel
    RECT painted_ = {};   // holds all of that
};

} // namespace tools::brushes
