/*
 * Turns paths into lines, and these into pixels or the answer to a query. MoveTo, LineTo and the
 * curve calls map points to canvas units, add flattened edges to fill_ and pass the same path to
 * the stroker, to which UsePen gives a list in outlines_. EndShape finishes the path, paints or
 * answers from these lists, and empties them. The current point is kept twice, as given in
 * current_ and mapped in currentUnits_, and a drawing step has to move both.
 */
#include "drw/renderer.h"

#include "drw/geometry/matrices.h"
#include "drw/paint/emitters.h"

#include <cmath>

namespace {

// There is no tolerance: a path that ends a hair away from its start stays open.
bool operator==(DrawPoint a, DrawPoint b) {
    return a.x == b.x && a.y == b.y;
}

} // namespace

DrawRenderer::DrawRenderer(DrawState& state)
    : state_(state), rasteriser_(state.canvas.width, state.canvas.height) {
    TransformChanged();
}

void DrawRenderer::TransformChanged() {
    // The old path ends before the matrix changes. Lines already in fill_ stay as they were
    // mapped.
    FinishSubPath();
    const double scale = state_.Scale();
    const DrawMatrix& m = state_.transform;
    // The canvas origin is taken off before scaling, so units count from the canvas's own corner.
    toUnits_ = {m.a * scale, m.b * scale, (m.tx - state_.canvas.x) * scale,
                m.c * scale, m.d * scale, (m.ty - state_.canvas.y) * scale};
    stroker_.SetSpace(toUnits_, state_.UnitSize());
    UpdateView();
    stroker_.MoveTo(currentUnits_);
}

void DrawRenderer::UsePen(int32_t index) {
    const DrawPen* const pen = index > 0 && index < state_.penCount ? state_.pens[index] : nullptr;
    // A pen without width or alpha leaves no lines, nor does any pen while a mask is being drawn.
    const bool shows = pen && state_.canvas.type == CanvasType::Paint && pen->width > 0 && pen->color >> 24;
    // A new pen may be chosen right after the path began, or once it is closed, but has no part in the rest.
    canClose_ = canClose_ && current_ == start_;
    // A change midway leaves canClose_ false until the next MoveTo, so FinishSubPath won't close
    // the rest either.
    stroker_.Finish(canClose_);
    pen_ = shows ? index : 0;
    stroker_.SetPen(shows ? pen : nullptr, shows ? &outlines_[index] : nullptr);
    stroker_.MoveTo(currentUnits_);
}

void DrawRenderer::BeginShape(const DrawQuery* query) {
    query_ = ShapeQuery(query, state_.fillMode != 1);
    // The view depends on query_, so this has to come second.
    UpdateView();
}

void DrawRenderer::UpdateView() {
    const int32_t size = state_.UnitSize();
    view_ = {0, double(state_.canvas.width) / size, 0, double(state_.canvas.height) / size};
    if (query_)
        view_ = query_.View(size);
    stroker_.SetView(view_);
}

int32_t DrawRenderer::EndShape() {
    // The lines go whether or not there is memory enough to paint them.
    struct Clearing {
        DrawRenderer& renderer;
        // Runs once the return value is made, and also when something throws. The lists are
        // emptied but their entries stay, since the stroker may still hold the address of one.
        ~Clearing() {
            renderer.fill_.clear();
            for (auto& [pen, lines] : renderer.outlines_)
                lines.clear();
        }
    } clearing{*this};

    FinishSubPath();
    if (!query_)
        return state_.penCount > 0 ? Paint() : 0;
    query_.AddFill(fill_, state_.UnitSize());
    for (const auto& [pen, lines] : outlines_)
        query_.AddOutline(lines, state_.UnitSize());
    return query_.Answer(state_.canvas);
}

int32_t DrawRenderer::Paint() {
    const int32_t size = state_.UnitSize();
    // The fill goes first, so that outlines lie over it.
    rasteriser_.Run(fill_, state_.clip, size, false, [&](const ShapeRow& row) { EmitFill(state_, row); });
    for (const auto& [index, lines] : outlines_) {
        // Pens are looked up anew, as there may be fewer than when the lines were made.
        const DrawPen* const pen = index < state_.penCount ? state_.pens[index] : nullptr;
        if (pen && !lines.empty())
            rasteriser_.Run(lines, state_.clip, size, true,
                            [&](const ShapeRow& row) { EmitOutline(state_, row, *pen); });
    }
    return 1;
}

DrawPoint DrawRenderer::ToUnits(DrawPoint point) const {
    return WithinReason(Map(toUnits_, point));
}

// A sub-path is closed when it comes back to exactly where it started.
void DrawRenderer::FinishSubPath() {
    stroker_.Finish(canClose_ && current_ == start_);
    // Keeps a second call from closing the same path again.
    canClose_ = false;
}

void DrawRenderer::AddFillLine(DrawPoint to) {
    // Left 1 and right 0 give 1, the other way round -1. Equal fills would give 0, and callers
    // leave such edges out.
    fill_.push_back({currentUnits_, to, state_.leftFill - state_.rightFill});
    currentUnits_ = to;
}

void DrawRenderer::MoveTo(DrawPoint point) {
    // Has to come before current_ and start_ change, as it compares them.
    FinishSubPath();
    current_ = start_ = point;
    currentUnits_ = ToUnits(point);
    canClose_ = true;
    stroker_.MoveTo(currentUnits_);
}

void DrawRenderer::LineTo(DrawPoint point) {
    if (point == current_)
        return;
    const DrawPoint end = ToUnits(point);
    if (IsStroking())
        stroker_.LineTo(end);
    if (state_.leftFill != state_.rightFill)
        AddFillLine(end);
    current_ = point;
    currentUnits_ = end;
}

void DrawRenderer::CurveTo(DrawPoint control, DrawPoint point) {
    if (control == current_ || control == point)
        return LineTo(point);
    if (point == current_) { // there and back, as far as the curve comes
        // From 0 with the control at 8 the curve turns back at 4, the middle. LineTo moves
        // current_ there, so the way back isn't dropped as empty.
        LineTo(Middle(control, point));
        return LineTo(point);
    }
    AddCurve(Curve<3>{currentUnits_, ToUnits(control), ToUnits(point)});
    current_ = point;
}

// Where two neighbouring points coincide, the remaining three go on as a quadratic curve.
void DrawRenderer::CubicCurveTo(DrawPoint first, DrawPoint second, DrawPoint point) {
    if (first == current_)
        return CurveTo(second, point);
    if (second == point || first == second)
        return CurveTo(first, point);
    AddCurve(Curve<4>{currentUnits_, ToUnits(first), ToUnits(second), ToUnits(point)});
    current_ = point;
}

template <size_t size>
void DrawRenderer::AddCurve(const Curve<size>& curve) {
    if (IsStroking())
        stroker_.CurveTo(curve);
    if (state_.leftFill != state_.rightFill)
        Flatten(view_, curve, HalvingsOf(Pull(curve)), [this](DrawPoint to) { AddFillLine(to); });
    // Needed when both fills are equal, as no fill line has moved the point on then.
    currentUnits_ = curve.back();
}

void DrawRenderer::EllipseTo(double rx, double ry, double degrees, bool largeArc, bool sweep, DrawPoint end) {
    // Without any radius nothing is drawn; with only one the arc becomes a straight line.
    if ((rx <= 0 && ry <= 0) || end == current_)
        return;
    if (rx <= 0 || ry <= 0)
        return LineTo(end);
    // Room for the start and 8 quadratic curves of two points each.
    DrawPoint points[17];
    const int32_t count =
        drwArcToBezier(points, current_.x, current_.y, rx, ry, degrees, largeArc, sweep, end.x, end.y);
    // The pairs of control and end begin at 1, after the start. 5 points make two curves, and a
    // count of 0 draws nothing.
    for (int32_t i = 1; i + 1 < count; i += 2)
        CurveTo(points[i], points[i + 1]);
}
