#include "drw/renderer.h"

DrawRenderer::DrawRenderer(DrawState& state) : state_(state) {}
DrawRenderer::~DrawRenderer() = default;
void DrawRenderer::ClipChanged() {}
void DrawRenderer::TransformChanged() {}
void DrawRenderer::PensChanged() {}
void DrawRenderer::UsePen(int32_t) {}
void DrawRenderer::BeginShape(const DrawQuery*) {}
int32_t DrawRenderer::EndShape() {
    return state_.penCount > 0;
}
int32_t DrawRenderer::MoveTo(DrawPoint) {
    return 0;
}
int32_t DrawRenderer::LineTo(DrawPoint) {
    return 0;
}
int32_t DrawRenderer::CurveTo(DrawPoint, DrawPoint) {
    return 0;
}
int32_t DrawRenderer::CubicCurveTo(DrawPoint, DrawPoint, DrawPoint) {
    return 0;
}
int32_t DrawRenderer::EllipseTo(double, double, double, bool, bool, DrawPoint) {
    return 0;
}
