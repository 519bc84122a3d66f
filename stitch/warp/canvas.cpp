/*
 * Finds the rectangle of each placed picture on the canvas and the canvas around them all, in
 * pixels of the given level. The focal length sets the size of a full turn; then the centres are
 * followed from picture to picture to settle which turn each belongs to, and the borders are
 * projected near them. Placements and focal length must be final before this runs.
 */
#include "stitch/warp/canvas.h"

#include "platform/parallel.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

// Clamped before the cast, since converting a double that an int can't hold is undefined. The
// limit leaves room for the additions that follow.
int Nearest(double value) {
    return static_cast<int>(std::clamp(std::nearbyint(value), -1e9, 1e9));
}

// The smallest rectangle that holds the border of another one, as `place` draws its points on the canvas.
template <class Place>
RECT BoundsOf(const RECT& rect, Place place) {
    // Starts inside out, so the first point sets all four sides. Right and bottom are exclusive:
    // the point (3, 4) alone gives {3, 4, 4, 5}.
    RECT bounds{INT_MAX, INT_MAX, INT_MIN, INT_MIN};
    const auto include = [&](int x, int y) {
        const POINT point = place(x, y);
        bounds = {std::min(bounds.left, point.x), std::min(bounds.top, point.y),
                  std::max(bounds.right, point.x + 1), std::max(bounds.bottom, point.y + 1)};
    };
    for (int x = rect.left; x < rect.right; x++) {
        include(x, rect.top);
        include(x, rect.bottom - 1);
    }
    for (int y = rect.top; y < rect.bottom; y++) {
        include(rect.left, y);
        include(rect.right - 1, y);
    }
    return bounds;
}

class CanvasBuilder {
public:
    CanvasBuilder(StitchSession& session, CanvasLayout& layout)
        : session_(session), grid_(session.grid), layout_(layout), scale_(1 << layout.level),
          column_(grid_.mode == kLayoutColumn), mapper_(column_, session.projection) {
        const double focal = session.camera.focalLength;
        // The turn is rounded to whole pixels and the radius derived from that, so that both
        // agree: focal length 1000 at scale 2 gives 3142 and about 500.06. At least 1, because
        // OnCanvas divides by it.
        layout.circumference =
            static_cast<int>(std::clamp(focal * 2 * std::numbers::pi / scale_ + 0.5, 1.0, 1e9));
        layout.radius = layout.circumference * 0.5 / std::numbers::pi;
    }

    void Build() {
        const int count = grid_.Placed();
        // Each picture goes on from the one before, also where the turn begins again.
        std::vector<int> middles(count);
        // Has to run in order, since a centre needs that of the picture before it.
        for (int i = 0; i < count; i++) {
            const int before = grid_.Before(i);
            const POINT middle = OnCanvas(Seen(grid_.entries[i], {0, 0}), before < 0 ? 0 : middles[before]);
            middles[i] = column_ ? middle.y : middle.x;
        }
        // Each call writes its own entry, so these can run side by side; the shared canvas is
        // united afterwards.
        ParallelFor(count, [&](int i) {
            ImageEntry& entry = grid_.entries[i];
            entry.composed.placed = session_.IsPlanar() ? Flat(entry) : Curved(entry, middles[i]);
        });
        for (int i = 0; i < count; i++)
            layout_.canvas = Unite(layout_.canvas, grid_.entries[i].composed.placed);
        // Beyond a full turn the same columns would come again. The canvas is cut to one turn,
        // while the rectangles of the pictures may still reach past it.
        if (grid_.mode == kLayoutRing && WidthOf(layout_.canvas) > layout_.circumference) {
            layout_.canvas.left = 0;
            layout_.canvas.right = layout_.circumference;
        }
    }

private:
    // The pixels of a picture at the level.
    RECT PixelsOf(const ImageEntry& entry) const {
        return {0, 0, entry.width / scale_, entry.height / scale_};
    }

    RECT Flat(const ImageEntry& entry) const {
        const Matrix3d& m = entry.placement;
        return BoundsOf(PixelsOf(entry), [&](int x, int y) {
            return POINT{Nearest(m.m02 + x * m.m00 + y * m.m01 - 0.5),
                         Nearest(m.m12 + x * m.m10 + y * m.m11)};
        });
    }

    RECT Curved(const ImageEntry& entry, int middle) const {
        // Points count from the centre: a width of 5 at scale 1 gives 2, so columns run from -2 to
        // 2.
        const double cx = (entry.width - 1) / (2.0 * scale_), cy = (entry.height - 1) / (2.0 * scale_);
        const RECT placed = BoundsOf(PixelsOf(entry), [&](int x, int y) {
            return OnCanvas(Seen(entry, {x - cx, y - cy}), middle);
        });
        // Without a loop closure, as in any layout but a ring, there is nothing to turn.
        if (layout_.loop.angle == 0)
            return placed;
        // The whole rectangle is turned: the room around the picture serves the seams.
        return BoundsOf(placed, [&](int x, int y) { return OnCanvas(layout_.Turned(x, y), x); });
    }

    // A point of a picture, from its centre.
    PlanePoint Seen(const ImageEntry& entry, const PlanePoint& point) const {
        return mapper_.ImageToPlane(point, session_.camera.focalLength / scale_, entry.placement,
                                    layout_.radius);
    }

    // A whole turn more or less leads to the same place: this gives the one next to `near`.
    POINT OnCanvas(const PlanePoint& place, int near) const {
        POINT point{Nearest(place.x), Nearest(place.y)};
        LONG &along = column_ ? point.y : point.x, &across = column_ ? point.x : point.y;
        // With a turn of 1000 and `near` at 900, -80 is 0.98 turns away, which rounds to 1, and
        // becomes 920.
        along += layout_.circumference * Nearest(double(near - along) / layout_.circumference);
        // Across the turn a projection can grow without bound towards the axis, so it ends at five
        // radii: 2500 for a radius of 500.
        const int limit = static_cast<int>(5 * layout_.radius);
        across = std::clamp<LONG>(across, -limit, limit);
        return point;
    }

    StitchSession& session_;
    ImageGrid& grid_;
    CanvasLayout& layout_;
    const int scale_;
    // Declared after `grid_` and before `mapper_`: members are initialized in this order, and each
    // of them is used for the next.
    const bool column_;
    const ProjectionMapper mapper_;
};

} // namespace

CanvasLayout LayOutCanvas(StitchSession& session, int level, const LoopClosure& loop) {
    CanvasLayout layout;
    layout.level = level;
    layout.loop = loop;
    // The constructor reads the level and Build the loop closure, so both are set before.
    CanvasBuilder(session, layout).Build();
    return layout;
}
