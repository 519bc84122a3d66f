// Private. The design of a stained glass window: its panes and leads, in layer coordinates.
#pragma once

#include "ops/frame/pixels.h"

#include <functional>
#include <initializer_list>
#include <memory>

namespace ops {

struct Triangle {
    POINT a, b, c;
};

// A pane has the mean colour of at most kMostPaneSamples places, which may lie outside the layer.
constexpr size_t kMostPaneSamples = 4;
using PaneVisit =
    std::function<void(std::initializer_list<POINT> samples, std::initializer_list<Triangle> shape)>;
using LeadVisit = std::function<void(POINT from, POINT to)>;

class GlassWindow {
public:
    virtual ~GlassWindow() = default;

    // Both visit at least what meets the area, in the order of drawing.
    virtual void ForPanes(const RECT& area, const PaneVisit& visit) const = 0;
    virtual void ForLeads(const RECT& area, const LeadVisit& visit) const = 0;

    // Most samples lie no further than this from an area whose panes are visited.
    virtual int32_t Reach() const { return 0; }
    virtual int32_t ThinnestLead() const { return 1; }
};

// These draw random numbers. The first chooses among the hexagons and the three for small layers.
std::unique_ptr<GlassWindow> DesignWindow(SIZE size, int32_t cellSize);
std::unique_ptr<GlassWindow> DesignTwoPanes(SIZE size);
std::unique_ptr<GlassWindow> DesignThreePanes(SIZE size);
std::unique_ptr<GlassWindow> DesignSevenPanes(SIZE size);

double RandomBetween(double first, double last);

inline POINT Midpoint(POINT a, POINT b) {
    return {(a.x + b.x) / 2, (a.y + b.y) / 2};
}

// With the pixels of both points.
inline RECT RectSpanning(POINT a, POINT b) {
    return {std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.x, b.x) + 1, std::max(a.y, b.y) + 1};
}

} // namespace ops
