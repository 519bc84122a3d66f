// Rasterising without smoothing: runs of pixels for lines, ellipses and polygons.
#include "platform/drawing/pixel_shapes.h"
#include "platform/drawing/drawing_budget.h"

#include <algorithm>
#include <cmath>
#include <numeric>

// Cuts in 64 bits before the casts to int; a run outside the bounds, or with first above last, is
// dropped. After a merge the limit is at least twice what is left, so runs that do not overlap are
// not sorted again at each call.
void PixelRuns::Add(int64_t y, int64_t first, int64_t last) {
    first = std::max<int64_t>(first, bounds_.left());
    last = std::min<int64_t>(last, bounds_.right());
    if (first <= last && y >= bounds_.top() && y <= bounds_.bottom()) {
        runs_.push_back({static_cast<int>(y), static_cast<int>(first), static_cast<int>(last)});
        if (runs_.size() > most_) {
            Merge();
            most_ = std::max(most_, runs_.size() * 2);
        }
    }
}

// Sorts by row and start, then joins runs that overlap or touch: 2 to 4 and 5 to 7 become 2 to 7.
// The result goes over the front of the same vector, which works because kept never passes the run
// being read.
void PixelRuns::Merge() {
    std::sort(runs_.begin(), runs_.end(),
              [](const Run& a, const Run& b) { return a.y != b.y ? a.y < b.y : a.first < b.first; });
    size_t kept = 0;
    for (const Run& run : runs_) {
        if (kept > 0 && runs_[kept - 1].y == run.y && run.first <= runs_[kept - 1].last + 1) {
            runs_[kept - 1].last = std::max(runs_[kept - 1].last, run.last);
        } else {
            runs_[kept++] = run;
        }
    }
    runs_.resize(kept);
}

// A region wants its rectangles in bands: sorted, apart, and the same rows for all of one band.
QRegion PixelRuns::Pixels() {
    Merge();
    std::vector<QRect> rectangles;
    size_t band = 0, bandEnd = 0; // rectangles of the band above
    for (size_t i = 0; i < runs_.size();) {
        const int y = runs_[i].y;
        const size_t row = rectangles.size();
        for (; i < runs_.size() && runs_[i].y == y; ++i) {
            rectangles.emplace_back(QPoint(runs_[i].first, y), QPoint(runs_[i].last, y));
        }
        // A row that follows directly and has the same ends makes the band above taller: rows 3
        // and 4, both with 0 to 2 and 5 to 7, give two rectangles two rows high. A skipped row
        // starts a new band.
        const bool sameAsAbove =
            bandEnd == row && rectangles.size() - row == bandEnd - band && band < bandEnd &&
            rectangles[band].bottom() == y - 1 &&
            std::equal(rectangles.begin() + static_cast<ptrdiff_t>(row), rectangles.end(),
                       rectangles.begin() + static_cast<ptrdiff_t>(band), [](const QRect& a, const QRect& b) {
                           return a.left() == b.left() && a.right() == b.right();
                       });
        if (sameAsAbove) {
            rectangles.resize(row);
            for (size_t k = band; k < bandEnd; ++k) {
                rectangles[k].setBottom(y);
            }
        } else {
            band = row;
            bandEnd = rectangles.size();
        }
    }
    runs_.clear();
    QRegion region;
    region.setRects(rectangles.data(), static_cast<int>(rectangles.size()));
    return region;
}

// How many pixels of a row lie outside the ellipse on either side.
static int EllipseInset(int width, int height, int row) {
    // Counts the pixels whose centre, at i + 0.5, lies before the curve. For 8 x 8, row 0 has y =
    // -0.875 and half = 1.94, and 4 - 1.94 - 0.5 rounds up to 2; rows 1 to 3 give 1, 0, 0.
    const double across = width / 2.0, down = height / 2.0;
    const double y = (row + 0.5 - down) / down;
    const double half = across * std::sqrt(std::max(0.0, 1 - y * y));
    return std::clamp(static_cast<int>(std::ceil(across - half - 0.5)), 0, (width - 1) / 2);
}

// The corner is the full size of the ellipse whose quarters round the box; its signs do not
// matter. The box must not have a negative size, as std::clamp needs its limits in order.
QRegion RoundedPixels(const QRect& box, const QSize& corner, const QRect& bounds) {
    PixelRuns runs(bounds);
    const int width = std::clamp(std::abs(corner.width()), 0, box.width());
    const int height = std::clamp(std::abs(corner.height()), 0, box.height());
    const int from = std::max(box.top(), bounds.top()), to = std::min(box.bottom(), bounds.bottom());
    for (int y = from; y <= to; ++y) {
        const int fromEdge = std::min(y - box.top(), box.bottom() - y);
        const int inset =
            width > 1 && 2 * int64_t{fromEdge} < height ? EllipseInset(width, height, fromEdge) : 0;
        runs.Add(y, int64_t{box.left()} + inset, int64_t{box.right()} - inset);
    }
    return runs.Pixels();
}

// Corners as large as the box put each row in the curved part.
QRegion EllipsePixels(const QRect& box, const QRect& bounds) {
    return RoundedPixels(box, box.size(), bounds);
}

QRegion OutlinePixels(const QRegion& shape) {
    // A pixel is inside when its four side neighbours belong to the shape too, so a 3 x 3 square
    // keeps 8 pixels. An edge made by cutting the shape to bounds counts as outline as well.
    const QRegion inside = shape & shape.translated(1, 0) & shape.translated(-1, 0) & shape.translated(0, 1) &
                           shape.translated(0, -1);
    return shape - inside;
}

QRegion PolygonPixels(const QList<QPolygonF>& polygons, Qt::FillRule rule, const QRect& bounds) {
    struct Edge {
        int first, last; // rows
        double x, step;  // where it crosses the first row, and how far it goes a row
        int direction;
    };
    std::vector<Edge> edges;
    for (const QPolygonF& polygon : polygons) {
        for (qsizetype i = 0; i < polygon.size(); ++i) {
            QPointF upper = polygon[i], lower = polygon[(i + 1) % polygon.size()];
            int direction = 1;
            if (upper.y() > lower.y()) {
                std::swap(upper, lower);
                direction = -1;
            }
            // The row of the lower end is left out: y 0 to 10 gives rows 0 to 9, so where another
            // edge goes on downwards the row is crossed once. Level edges get no rows and vanish
            // before the division. A NaN stays, being the first argument of std::max and std::min.
            const double first = std::max<double>(std::ceil(upper.y()), bounds.top());
            const double last = std::min<double>(std::ceil(lower.y()) - 1, bounds.bottom());
            if (!(first <= last)) { // also for what is no number
                continue;
            }
            const double step = (lower.x() - upper.x()) / (lower.y() - upper.y());
            // Moves x to the first row after the cut: from (2, 1) to (6, 9) with bounds from row
            // 5, it is 2 + 4 * 0.5 = 4.
            const double x = upper.x() + (first - upper.y()) * step;
            if (std::isfinite(x) && std::isfinite(step)) {
                edges.push_back({static_cast<int>(first), static_cast<int>(last), x, step, direction});
            }
        }
    }
    int64_t crossed = 0;
    for (const Edge& edge : edges) {
        crossed += edge.last - edge.first + 1;
    }
    // The cost is known before the scan, by the rows of each edge; a refusal gives an empty
    // region.
    if (!DrawingBudget::Spend(crossed * 16)) {
        return {};
    }
    std::sort(edges.begin(), edges.end(), [](const Edge& a, const Edge& b) { return a.first < b.first; });

    struct Crossing {
        double x;
        int direction;
    };
    PixelRuns runs(bounds);
    std::vector<const Edge*> active;
    std::vector<Crossing> crossings;
    size_t next = 0;
    // Edges enter when y equals their first row, so y goes up by one even through empty rows
    // between two polygons.
    for (int y = edges.empty() ? 0 : edges.front().first; next < edges.size() || !active.empty(); ++y) {
        for (; next < edges.size() && edges[next].first == y; ++next) {
            active.push_back(&edges[next]);
        }
        std::erase_if(active, [y](const Edge* edge) { return edge->last < y; });
        crossings.clear();
        for (const Edge* edge : active) {
            // Worked out from the first row each time, so rounding errors do not add up.
            crossings.push_back({edge->x + (y - edge->first) * edge->step, edge->direction});
        }
        std::sort(crossings.begin(), crossings.end(),
                  [](const Crossing& a, const Crossing& b) { return a.x < b.x; });
        int winding = 0;
        for (size_t i = 0; i + 1 < crossings.size(); ++i) {
            winding += crossings[i].direction;
            // A square gone round twice crosses at 0, 0, 10, 10. The winding is 1, 2, 1 or its
            // negative, which fills 0 to 10; odd-even takes the first and third spans, both empty.
            if (rule == Qt::OddEvenFill ? i % 2 == 0 : winding != 0) {
                // Both ends are rounded up and the right one is left out: crossings at 2 and 5
                // give pixels 2 to 4, so shapes side by side neither overlap nor leave a gap. The
                // clamp comes before the casts, which could not hold far values.
                const double left =
                    std::clamp<double>(std::ceil(crossings[i].x), bounds.left(), bounds.right() + 1.0);
                const double right =
                    std::clamp<double>(std::ceil(crossings[i + 1].x), bounds.left(), bounds.right() + 1.0);
                runs.Add(y, static_cast<int>(left), static_cast<int64_t>(right) - 1);
            }
        }
    }
    return runs.Pixels();
}

namespace {

// Steps along the longer axis and sorts the points into drawn and gaps. travelled_ carries the
// place in the dash pattern from one line to the next. The dashes are kept by reference and must
// outlive the object; a pattern with entries needs a sum above 0, as places are taken modulo it.
class ThinLine {
public:
    ThinLine(const Dashes& dashes, const QRect& bounds)
        : dashes_(dashes), length_(std::accumulate(dashes.begin(), dashes.end(), int64_t{0})), drawn_(bounds),
          gaps_(bounds) {}

    // All points from one end to the other, the last one only when asked.
    void Draw(const QPoint& from, const QPoint& to, bool withLastPoint) {
        const int64_t dx = int64_t{to.x()} - from.x(), dy = int64_t{to.y()} - from.y();
        const bool flat = std::abs(dx) >= std::abs(dy);
        const int64_t steps = std::max(std::abs(dx), std::abs(dy));
        const int64_t rise = flat ? std::abs(dy) : std::abs(dx);
        const int along = (flat ? dx : dy) < 0 ? -1 : 1, across = (flat ? dy : dx) < 0 ? -1 : 1;
        const QRect& bounds = drawn_.Bounds();
        const int64_t start = flat ? from.x() : from.y();
        const int64_t low = flat ? bounds.left() : bounds.top(),
                      high = flat ? bounds.right() : bounds.bottom();
        // Skips the steps before the bounds: from 10 leftwards with bounds 0 to 5, first is 5.
        // Across the line, Add does the cutting.
        const int64_t first = std::max<int64_t>(0, along > 0 ? low - start : start - high);
        const int64_t last =
            std::min(withLastPoint ? steps : steps - 1, along > 0 ? high - start : start - low);
        if (!DrawingBudget::Spend(std::max<int64_t>(last - first, 0) * 8 + 32)) {
            return;
        }
        for (int64_t i = first; i <= last;) {
            const int64_t offset = Offset(i, rise, steps);
            int64_t end = i;
            if (flat) { // the run of pixels in this row
                while (end < last && Offset(end + 1, rise, steps) == offset && IsGap(end + 1) == IsGap(i)) {
                    ++end;
                }
            }
            PixelRuns& runs = IsGap(i) ? gaps_ : drawn_;
            if (flat) {
                const int64_t a = start + along * i, b = start + along * end;
                runs.Add(from.y() + across * offset, std::min(a, b), std::max(a, b));
            } else {
                const int64_t x = from.x() + across * offset;
                runs.Add(start + along * i, x, x);
            }
            i = end + 1;
        }
        // Counts the whole line, not just the visible steps, so that the dashes do not shift with
        // the bounds.
        travelled_ += steps;
    }

    LinePixels Pixels() {
        LinePixels pixels{drawn_.Pixels(), gaps_.Pixels()};
        // Where lines cross, a drawn pixel wins over a gap.
        pixels.gaps -= pixels.drawn;
        return pixels;
    }

private:
    static int64_t Offset(int64_t i, int64_t rise, int64_t steps) {
        // Rounds i * rise / steps, halves up: 4 steps with a rise of 2 give 0, 1, 1, 2, 2. From
        // the other end the halves fall the other way, so a line drawn back can cover other
        // pixels.
        return steps == 0 ? 0 : (2 * i * rise + steps) / (2 * steps);
    }

    bool IsGap(int64_t i) const {
        if (dashes_.empty()) {
            return false;
        }
        // With dashes 3, 1 the places 0 to 2 are drawn and 3 is a gap.
        int64_t place = (travelled_ + i) % length_;
        for (size_t k = 0; k < dashes_.size(); ++k) {
            if (place < dashes_[k]) {
                return k % 2 == 1;
            }
            place -= dashes_[k];
        }
        return false;
    }

    const Dashes& dashes_;
    int64_t length_;
    int64_t travelled_ = 0;
    PixelRuns drawn_, gaps_;
};

} // namespace

LinePixels ThinLinePixels(const QList<QPolygonF>& lines, const Dashes& dashes, bool withLastPoint,
                          const QRect& bounds) {
    // Beyond this the arithmetic of a line would not fit its words; no picture is that large.
    static constexpr double kFarthest = 1 << 27;
    // Halves go up for both signs, 2.5 to 3 and -2.5 to -2, so a move by whole pixels keeps the
    // shape.
    const auto pixel = [](const QPointF& point) {
        const auto whole = [](double value) {
            return std::isnan(value)
                       ? 0
                       : static_cast<int>(std::floor(std::clamp(value, -kFarthest, kFarthest) + 0.5));
        };
        return QPoint(whole(point.x()), whole(point.y()));
    };
    ThinLine line(dashes, bounds);
    for (const QPolygonF& points : lines) {
        const bool closed = points.size() > 2 && points.isClosed();
        for (qsizetype i = 0; i + 1 < points.size(); ++i) {
            // The end of a segment is drawn as the start of the next; in a closed line the first
            // point stands for the last.
            line.Draw(pixel(points[i]), pixel(points[i + 1]),
                      withLastPoint && !closed && i + 2 == points.size());
        }
    }
    return line.Pixels();
}
