/*
 * Fills rectangles and triangles with colours that blend between their corners. Both functions
 * first find the device pixels that are covered, then draw through Paint with the clip narrowed to
 * those pixels. The rectangle leaves the blending to a linear gradient of Qt, while the triangle
 * computes its pixels one by one into a temporary image.
 */
#include "platform/drawing/gradients.h"
#include "platform/drawing/painting.h"
#include "platform/drawing/pixel_shapes.h"

#include <QLinearGradient>

#include <algorithm>

void FillGradientRectangle(PlatformDeviceContext& context, const GradientCorner& first,
                           const GradientCorner& last, bool downwards) {
    const QPointF start(first.place.x, first.place.y), end(last.place.x, last.place.y);
    const QRegion pixels = RectanglePixels(context, start.x(), start.y(), end.x(), end.y());
    const QTransform mapping = context.state.mapping.ToDevice();
    // The two ends differ in one logical coordinate only, so the colour runs along one side even
    // when the mapping turns the rectangle.
    QLinearGradient colours(mapping.map(start), mapping.map(downwards ? QPointF(start.x(), end.y())
                                                                      : QPointF(end.x(), start.y())));
    colours.setColorAt(0, ToColour(first.colour));
    colours.setColorAt(1, ToColour(last.colour));
    Paint(context, pixels.boundingRect(), [&](QPainter& painter) {
        painter.setClipRegion(pixels, Qt::IntersectClip);
        painter.fillRect(pixels.boundingRect(), colours);
    });
}

void FillGradientTriangle(PlatformDeviceContext& context, const std::array<GradientCorner, 3>& corners) {
    const QTransform mapping = context.state.mapping.ToDevice();
    QPolygonF triangle;
    for (const GradientCorner& corner : corners) {
        triangle.append(mapping.map(QPointF(corner.place.x, corner.place.y)));
    }
    const QRegion pixels =
        PolygonPixels({triangle}, Qt::OddEvenFill, context.Drawable().boundingRect()) & context.Drawable();
    const QPointF a = triangle[1] - triangle[0], b = triangle[2] - triangle[0];
    // The cross product of two sides is twice the signed area. It is 0 when the corners lie on one
    // line, and the shares below divide by it.
    const double area = a.x() * b.y() - a.y() * b.x();
    if (pixels.isEmpty() || area == 0) {
        return;
    }
    const QRect box = pixels.boundingRect();
    Paint(context, box, [&](QPainter& painter) {
        // The image starts uninitialised and only the region's pixels are set. The clip further
        // down keeps the rest from being drawn.
        QImage colours(box.size(), QImage::Format_RGB32);
        for (const QRect& part : pixels) {
            for (int y = part.top(); y <= part.bottom(); ++y) {
                auto* row = reinterpret_cast<QRgb*>(colours.scanLine(y - box.top()));
                for (int x = part.left(); x <= part.right(); ++x) {
                    // The nearer a corner, the larger its share.
                    const QPointF here = QPointF(x, y) - triangle[0];
                    // Solves here = second * a + third * b. With a = (10, 0), b = (0, 10) and here
                    // = (5, 2), the area is 100, second is 0.5 and third is 0.2, which leaves 0.3
                    // for the first corner.
                    const double second = (here.x() * b.y() - here.y() * b.x()) / area;
                    const double third = (a.x() * here.y() - a.y() * here.x()) / area;
                    const auto mixed = [&](int shift) {
                        const auto level = [&](int i) { return int(corners[i].colour >> shift & 255); };
                        const double sum =
                            level(0) + second * (level(1) - level(0)) + third * (level(2) - level(0));
                        // A point slightly outside the triangle gives a share below 0 or above 1,
                        // so the sum has to be clamped.
                        return static_cast<int>(std::clamp(sum + 0.5, 0.0, 255.0));
                    };
                    row[x - box.left()] = qRgb(mixed(0), mixed(8), mixed(16));
                }
            }
        }
        painter.setClipRegion(pixels, Qt::IntersectClip);
        painter.drawImage(box.topLeft(), colours);
    });
}
