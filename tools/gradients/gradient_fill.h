// Private: the shapes of gradients, and painting one over a layer.
#pragma once

#include "tools/base/row_painting.h"
#include "tools/gradients/gradient_ramp.h"

namespace tools {

class GradientFill {
public:
    // For a drag in layer coordinates. Null when it is too short or flat for the type, or the style is none.
    static std::unique_ptr<GradientFill> Begin(const GradientStyle& style, POINT start, POINT end);
    virtual ~GradientFill() = default;

    // Paints all of a layer that is in no picture. Its mask becomes 0 outside the selection, if there is one.
    bool Render(ZelLayer* layer, ZelLayer* selection, bool keepsCoverage) const;

protected:
    explicit GradientFill(POINT start) : start_(start) {}

    // At these distances from the start.
    virtual const Shade& ShadeAt(int64_t x, int64_t y) const = 0;

private:
    void RenderRow(const PaintedRow& row, bool keepsCoverage) const;

    const POINT start_;
};

} // namespace tools
