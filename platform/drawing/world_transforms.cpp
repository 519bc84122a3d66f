// The world transform of a GpGraphics.
#include "platform/drawing/graphics_private.h"

static QTransform FromMatrix(const GpMatrix& matrix) {
    return QTransform(matrix.m11, matrix.m12, matrix.m21, matrix.m22, matrix.dx, matrix.dy);
}

// Points are multiplied from the left, so the left factor acts first. With a world that moves by
// 10 and a change that doubles, prepending takes 3 to 16 and appending takes it to 26. A change
// without an inverse, such as a scale by 0, is refused and leaves the world as it was.
static GpStatus Combine(GpGraphics* graphics, const QTransform& change, int order) {
    if (!graphics || (order != MatrixOrderPrepend && order != MatrixOrderAppend) || !change.isInvertible()) {
        return InvalidParameter;
    }
    graphics->world = order == MatrixOrderPrepend ? change * graphics->world : graphics->world * change;
    return Ok;
}

GpStatus GdipMultiplyWorldTransform(GpGraphics* graphics, const GpMatrix* matrix, int order) {
    // Only the matrix is checked here, before it is read; Combine checks the graphics and the
    // order.
    return matrix ? Combine(graphics, FromMatrix(*matrix), order) : InvalidParameter;
}

GpStatus GdipRotateWorldTransform(GpGraphics* graphics, float degreesClockwise, int order) {
    // Positive angles turn clockwise because the y axis points down.
    return Combine(graphics, QTransform().rotate(degreesClockwise), order);
}

GpStatus GdipTranslateWorldTransform(GpGraphics* graphics, float dx, float dy, int order) {
    return Combine(graphics, QTransform::fromTranslate(dx, dy), order);
}

GpStatus GdipGetWorldTransform(const GpGraphics* graphics, GpMatrix* matrix) {
    if (!graphics || !matrix) {
        return InvalidParameter;
    }
    const QTransform& world = graphics->world;
    *matrix = {float(world.m11()), float(world.m12()), float(world.m21()),
               float(world.m22()), float(world.dx()),  float(world.dy())};
    return Ok;
}

GpStatus GdipTransformMatrixPoints(const GpMatrix* matrix, GpPointF* points, int count) {
    if (!matrix || !points) {
        return InvalidParameter;
    }
    // A count of 0 or less changes nothing and still gives Ok.
    for (int i = 0; i < count; ++i) {
        const QPointF moved = FromMatrix(*matrix).map(QPointF(points[i].X, points[i].Y));
        points[i] = {float(moved.x()), float(moved.y())};
    }
    return Ok;
}
