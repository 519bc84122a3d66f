// Private: which pixels lines and shapes cover. A point with whole coordinates is the centre
// of a pixel; a rectangle leaves its right and bottom out. Everything is cut to `bounds`, so that the work is
// limited by what can be seen and a shape drawn in tiles has no seams.
#pragma once

#include <QPainterPath>
#include <QPoint>
#include <QRegion>

#include <cstdint>
#include <vector>

// Collects runs of pixels in any order.
class PixelRuns {
public:
    explicit PixelRuns(const QRect& bounds) : bounds_(bounds) {}
    const QRect& Bounds() const { return bounds_; }
    // Both ends belong to the run.
    void Add(int64_t y, int64_t first, int64_t last);
    QRegion Pixels();

private:
    struct Run {
        int y, first, last;
    };
    void Merge();

    QRect bounds_;
    std::vector<Run> runs_;
    size_t most_ = size_t{1} << 20; // runs to collect before overlapping ones are merged
};

QRegion EllipsePixels(const QRect& box, const QRect& bounds);
QRegion RoundedPixels(const QRect& box, const QSize& corner, const QRect& bounds);
// The pixels of a shape that touch others outside it with a side.
QRegion OutlinePixels(const QRegion& shape);

// The inside of polygons; a pixel counts when its centre is inside or on a left or upper edge.
QRegion PolygonPixels(const QList<QPolygonF>& polygons, Qt::FillRule rule, const QRect& bounds);

// A dash pattern in pixels, on and off in turn; empty for a solid line.
using Dashes = std::vector<int>;

struct LinePixels {
    QRegion drawn, gaps;
};

// Lines one pixel wide. Each line leaves its last point out, unless it is closed or `withLastPoint` is set.
LinePixels ThinLinePixels(const QList<QPolygonF>& lines, const Dashes& dashes, bool withLastPoint,
                          const QRect& bounds);
