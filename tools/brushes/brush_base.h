// Private: a brush lives for one stroke. It collects dabs as the pointer moves, and paints those that are
// pending at the stroke's start, when it is flushed, and at the end. Places are in picture coordinates.
#pragma once

#include "tools/brushes/dabs.h"
#include "tools/brushes/kernels.h"
#include "tools/brushes/paint_context.h"
#include "tools/brushes/tips.h"

#include <optional>

namespace tools::brushes {

// What every brush is made of.
struct BrushSetup {
    Site site;
    uint32_t toolClass;
    Tip tip; // without one nothing is painted
    int32_t spacing;
};

class BrushBase {
public:
    BrushBase(const BrushSetup& setup, StrokeNeeds needs);
    virtual ~BrushBase() = default;

    // On a layer of neither 8 nor 24 bits no stroke starts, and the other three do nothing.
    virtual void BeginStroke(Dab point);
    virtual void AddPoint(Dab point);
    virtual void Flush() { RenderPending(); }
    virtual void EndStroke() { RenderPending(); }

protected:
    virtual void Render(const std::vector<Dab>& pending) = 0;
    void RenderPending();

    PaintContext context;
    Tip tip;
    std::optional<DabList> dabs;

private:
    const int32_t spacing_;
};

// A brush whose pending dabs are united into one mask. That is made and painted a tile at a time, so that a
// long stroke across the picture touches only what it passes.
class StrokeMaskBrush : public BrushBase {
public:
    using BrushBase::BrushBase;

protected:
    // Before a dab that has a pressure. It may change the tip.
    virtual void TakePressure(float) {}
    // The mask is cut to the selection.
    virtual void Paint(Patch& mask, LayerPatch& live) = 0;

private:
    void Render(const std::vector<Dab>& pending) override;
};

} // namespace tools::brushes
