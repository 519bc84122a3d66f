// A window of flat-topped hexagons whose corners are shaken. Row 0 of the mesh lies along the bottom edge.
#include "ops/frame/random.h"
#include "ops/painting/glass_window.h"

#include <vector>

namespace ops {
namespace {

// Chooses a window by how many columns and rows of cells fit the layer, and builds the hexagon
// mesh when there is room for it. Hexagons draws its random numbers once, in the constructor, and
// stores the corners, so that panes and leads asked for in different areas agree on them. Each
// query turns its area into ranges of mesh indices, widened by a margin, and reads the shapes from
// the stored corners.
constexpr double kRootOfThree = 1.732, kJitter = 0.4;

// The indices from `first` on, `step` apart, that lie below `end`, in the part that is near an area.
struct Near {
    int32_t low, high;

    template <class Visit>
    void ForEach(int32_t first, int32_t step, int32_t end, Visit visit) const {
        // Starts at the last index of the series that is not above low, which keeps the parity of
        // first: first 1, step 2 and low 6 start at 5. A low below first starts at first.
        for (int32_t i = first + std::max(low - first, 0) / step * step; i < std::min(end, high); i += step)
            visit(i);
    }
};

class Hexagons : public GlassWindow {
public:
    // Both counts are made even, and the row height is then stretched to fill the layer: 1000 by
    // 800 with 10 columns gives dx_ 35.7, room for 13 rows, of which 12 are kept, and dy_ 800 / 11
    // = 72.7. An even count makes the top row odd, as the half hexagons along the top need.
    Hexagons(SIZE size, int32_t columns)
        : right_(size.cx - 1), bottom_(size.cy - 1), columns_(columns & ~1),
          dx_(size.cx / (3.0 * columns_ - 2)),
          rows_(static_cast<int32_t>((dx_ * kRootOfThree + size.cy) / (dx_ * kRootOfThree)) & ~1),
          dy_(size.cy / (rows_ - 1.0)) {
        points_.reserve(size_t(rows_) * columns_);
        for (int32_t row = 0; row < rows_; ++row)
            for (int32_t i = 0; i < columns_; ++i)
                points_.push_back(ShakenPoint(row, i));
    }

    void ForPanes(const RECT& area, const PaneVisit& visit) const override {
        const Near rows = RowsNear(area), columns = ColumnsNear(area);
        ForEdgeTriangles(area, visit);
        const int32_t top = rows_ - 1;
        // Hexagons centred on the bottom edge show only their upper half and start at odd columns
        // of row 0. Those cut by the top edge start at even columns, one row below the top.
        if (rows.low <= 1)
            columns.ForEach(1, 2, columns_ - 2, [&](int32_t i) { VisitHalf(0, i, visit); });
        if (rows.high >= top)
            columns.ForEach(0, 2, columns_ - 1, [&](int32_t i) { VisitHalf(top - 1, i, visit); });
        // A hexagon spans three rows and two columns and starts where row and column have the same
        // parity. The limits keep row + 2 and i + 1 inside the mesh.
        for (int32_t odd : {0, 1})
            rows.ForEach(odd, 2, rows_ - 2, [&](int32_t row) {
                columns.ForEach(odd, 2, columns_ - 1, [&](int32_t i) { VisitHexagon(row, i, visit); });
            });
    }

    // A lead is drawn into a block only when the rectangle of its two ends meets it.
    void ForLeads(const RECT& area, const LeadVisit& visit) const override {
        const Near rows = RowsNear(area), columns = ColumnsNear(area);
        const auto lead = [&](POINT from, POINT to) {
            if (!IsEmpty(Intersect(RectSpanning(from, to), area)))
                visit(from, to);
        };
        columns.ForEach(0, 1, columns_, [&](int32_t i) {
            rows.ForEach(0, 1, rows_ - 1, [&](int32_t row) { lead(At(row, i), At(row + 1, i)); });
        });
        // Odd rows are joined from odd columns and even rows from even ones. Row 0 is left out, as
        // it lies on the bottom edge.
        for (int32_t firstRow : {1, 2})
            rows.ForEach(firstRow, 2, rows_, [&](int32_t row) {
                columns.ForEach(firstRow % 2, 2, columns_ - 1,
                                [&](int32_t i) { lead(At(row, i), At(row, i + 1)); });
            });
    }

    int32_t Reach() const override { return static_cast<int32_t>(std::min<double>(5 * dx_, right_)); }

private:
    static constexpr int32_t kIndexMargin = 3; // covers a hexagon and the shaking

    POINT ShakenPoint(int32_t row, int32_t i) const {
        // Where row and column have the same parity the corner stands one step further right: row
        // 0 gives 1, 3, 7, 9 and row 1 gives 0, 4, 6, 10.
        const int32_t steps = 3 * i + (i % 2 == row % 2);
        POINT point{i == columns_ - 1 ? right_ : static_cast<LONG>(steps * dx_),
                    row == rows_ - 1 ? 0 : static_cast<LONG>(bottom_ - row * dy_)};
        // Border corners keep the coordinate that holds them to the border. Others move by at most
        // 0.4 of dx_ or dy_, so neighbours in adjoining rows, one dy_ apart, keep their order.
        if (i > 0 && i < columns_ - 1)
            point.x += static_cast<LONG>(RandomBetween(-1, 1) * dx_ * kJitter);
        if (row > 0 && row < rows_ - 1)
            point.y += static_cast<LONG>(RandomBetween(-1, 1) * dy_ * -kJitter);
        return point;
    }

    POINT At(int32_t row, int32_t i) const { return points_[size_t(row) * columns_ + i]; }

    static Near Between(double low, double high) {
        return {static_cast<int32_t>(low) - kIndexMargin, static_cast<int32_t>(high) + kIndexMargin};
    }
    Near RowsNear(const RECT& area) const {
        // Rows count upwards and y downwards, so the area's bottom gives the low index.
        return Between((bottom_ - area.bottom) / dy_, (bottom_ - area.top) / dy_);
    }
    Near ColumnsNear(const RECT& area) const {
        return Between(area.left / (3 * dx_), area.right / (3 * dx_));
    }

    // The two lower corners, and what the hexagons leave at the sides.
    void ForEdgeTriangles(const RECT& area, const PaneVisit& visit) const {
        const auto triangle = [&](POINT a, POINT b, POINT c) {
            if (!IsEmpty(Intersect(Unite(RectSpanning(a, b), RectSpanning(b, c)), area)))
                visit({{(a.x + b.x + c.x) / 3, (a.y + b.y + c.y) / 3}}, {{a, b, c}});
        };
        const int32_t last = columns_ - 1;
        triangle({0, bottom_}, At(0, 0), At(1, 0));
        triangle({right_, bottom_}, At(0, last), At(1, last));
        // In even rows the first column stands one dx_ inside the edge while the rows above and
        // below touch it, which leaves a notch at the left.
        RowsNear(area).ForEach(2, 2, rows_ - 1, [&](int32_t row) {
            for (int32_t i : {0, last})
                triangle(At(row - 1, i), At(row, i), At(row + 1, i));
        });
    }

    void VisitHalf(int32_t row, int32_t i, const PaneVisit& visit) const {
        const POINT a = At(row, i), b = At(row + 1, i), c = At(row + 1, i + 1), d = At(row, i + 1);
        visit({Midpoint(c, a), Midpoint(d, b)}, {{a, b, c}, {a, c, d}});
    }

    // Opposite corners are a and d, b and e, c and f, so the three samples lie around the middle.
    // The shape is a fan of triangles from a.
    void VisitHexagon(int32_t row, int32_t i, const PaneVisit& visit) const {
        const POINT a = At(row, i), b = At(row + 1, i), c = At(row + 2, i);
        const POINT d = At(row + 2, i + 1), e = At(row + 1, i + 1), f = At(row, i + 1);
        visit({Midpoint(d, a), Midpoint(f, c), Midpoint(b, e)}, {{a, b, c}, {a, c, d}, {a, d, e}, {a, e, f}});
    }

    // Members are initialised in this order, and the steps and the row count are computed from
    // those before them, so the order must stay.
    const int32_t right_, bottom_, columns_;
    const double dx_;
    const int32_t rows_;
    const double dy_;
    std::vector<POINT> points_;
};

} // namespace

// A draw of 0 gives first and one of kRandomMax gives last; first may be the larger.
double RandomBetween(double first, double last) {
    return first + NextRandom() * (last - first) * (1.0 / kRandomMax);
}

std::unique_ptr<GlassWindow> DesignWindow(SIZE size, int32_t cellSize) {
    // The smallest cells are as large as the next.
    const auto columns =
        static_cast<int32_t>(cellSize == 2 ? size.cx * 0.17543859649122806 : size.cx / (1.9 * cellSize));
    // With 0 columns the divisor is -2 and the row count means nothing, but the column test below
    // then decides alone.
    const double rowHeight = size.cx / (3.0 * columns - 2) * kRootOfThree;
    const auto rows = static_cast<int32_t>((rowHeight + size.cy) / rowHeight);
    if (columns <= 1 || rows <= 2)
        return DesignTwoPanes(size);
    // Each test relies on those before it, so the mesh is built only from 4 columns and 5 rows up.
    // A layer of 100 by 100 with cell size 20 gives 2 columns and gets three panes.
    if (columns == 2 || rows == 3)
        return DesignThreePanes(size);
    if (columns == 3 || rows == 4)
        return DesignSevenPanes(size);
    return std::make_unique<Hexagons>(size, columns);
}

} // namespace ops
