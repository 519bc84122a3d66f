// Lines and shapes. Everything becomes a set of pixels first and is then filled once, so that shapes drawn
// with R2_XORPEN vanish when they are drawn again.
#include "platform/drawing/shapes.h"
#include "platform/drawing/drawing_budget.h"
#include "platform/drawing/monitor_colors.h"
#include "platform/drawing/painting.h"
#include "platform/drawing/pixel_shapes.h"

#include <QPainterPathStroker>

#include <algorithm>
#include <cmath>

namespace {

// Pixels around what can be seen, so that the outline of a shape that is cut off there is not closed at the
// cut.
QRect Surroundings(const PlatformDeviceContext& context) {
    return context.Drawable().boundingRect().adjusted(-2, -2, 2, 2);
}

// The pen's width in device pixels, scaled by the square root of the determinant, which is the
// geometric mean of both directions: a pen of 3 under a mapping of 2 by 8 gets 3 * sqrt(16) = 12.
// A mirrored mapping has a negative determinant, hence the absolute value.
double PenWidth(const PlatformDeviceContext& context) {
    const double scale = std::sqrt(std::abs(context.state.mapping.ToDevice().determinant()));
    return std::min(context.state.pen.object->width * scale, 1e6);
}

// Lengths alternate between drawn and skipped, starting with a drawn one. Thin lines take them as
// pixels, wide ones as thirds of the pen's width, so PS_DASH means 18 and 6 pixels or 6 and 2
// widths. A Qt dash pattern needs an even number of entries, so a new style has to keep to pairs.
// An empty list stands for an undashed line.
Dashes PenDashes(int style) {
    switch (style) {
    case PS_DASH:
        return {18, 6};
    case PS_DOT:
        return {3, 3};
    case PS_DASHDOT:
        return {9, 6, 3, 6};
    case PS_DASHDOTDOT:
        return {9, 3, 3, 3, 3, 3};
    default:
        return {};
    }
}

Qt::FillRule FillRule(const PlatformDeviceContext& context) {
    return context.state.fillMode == WINDING ? Qt::WindingFill : Qt::OddEvenFill;
}

QRegion WideLinePixels(const PlatformDeviceContext& context, const QPainterPath& path, double width) {
    // The cost grows with the elements of the path. When the budget refuses it, the whole line is
    // left out. The 64-bit factor keeps the product from overflowing.
    if (!DrawingBudget::Spend(int64_t{2000} * path.elementCount())) {
        return {};
    }
    const PenObject& pen = *context.state.pen.object;
    QPainterPathStroker stroker;
    stroker.setWidth(width);
    stroker.setCapStyle(pen.cap);
    stroker.setJoinStyle(pen.join);
    stroker.setMiterLimit(context.state.miterLimit);
    const Dashes dashes = pen.dashedWhenWide ? PenDashes(pen.style) : Dashes();
    constexpr double kMostDashes = 10000; // more would only cost time
    // From 10000 times six pen widths on, the line is drawn without dashes: for a width of 5 that
    // is a length of 300000 pixels.
    if (!dashes.empty() && path.length() / (6 * width) < kMostDashes) {
        QList<qreal> pattern;
        for (const int length : dashes) {
            pattern.append(length / 3.0);
        }
        stroker.setDashPattern(pattern);
    }
    // The outline of a stroke overlaps itself at bends and crossings. Winding fill keeps those
    // places covered, whereas the odd-even rule could punch holes in them.
    return PolygonPixels(stroker.createStroke(path).toSubpathPolygons(), Qt::WindingFill,
                         Surroundings(context));
}

// What the selected pen covers of a path in device coordinates.
LinePixels PenPixels(const PlatformDeviceContext& context, const QPainterPath& path, bool withLastPoint) {
    const PenObject& pen = *context.state.pen.object;
    if (pen.style == PS_NULL) {
        return {};
    }
    const double width = PenWidth(context);
    // Only the thin case reports gaps and heeds withLastPoint. The gaps of a wide dashed line are
    // simply not covered, so they get no background colour.
    if (width >= 1.5) {
        return {WideLinePixels(context, path, width), {}};
    }
    return ThinLinePixels(path.toSubpathPolygons(), PenDashes(pen.style), withLastPoint,
                          Surroundings(context));
}

void DrawPenPixels(PlatformDeviceContext& context, const LinePixels& pixels) {
    const DrawingState& state = context.state;
    FillPixels(context, pixels.drawn, state.pen.object->colour, state.mixMode);
    if (state.backgroundMode == OPAQUE && !pixels.gaps.isEmpty()) {
        FillPixels(context, pixels.gaps, state.backgroundColour, state.mixMode);
    }
}

// The brush gets the interior without the outline and without its gaps, so brush and pen do not
// meet on a pixel; under R2_XORPEN an overlap would be changed twice by one drawing. Unless the
// background mode is OPAQUE, the gaps of the outline keep what was there before.
void DrawShape(PlatformDeviceContext& context, const QRegion& inside, const LinePixels& outline) {
    if (context.state.brush.object->kind != BrushObject::None) {
        FillPixels(context, inside - outline.drawn - outline.gaps, *context.state.brush.object,
                   context.state.mixMode);
    }
    DrawPenPixels(context, outline);
}

// From logical to device coordinates. The 64-bit count holds the int of some callers as well as
// the DWORD of others.
QPolygonF ToDevice(const PlatformDeviceContext& context, const POINT* points, int64_t count) {
    QPolygonF logical;
    logical.reserve(static_cast<qsizetype>(count) + 1);
    for (int64_t i = 0; i < count; ++i) {
        logical.append(QPointF(points[i].x, points[i].y));
    }
    return context.state.mapping.ToDevice().map(logical);
}

// The same, with the current point before them.
QPolygonF ToDeviceFromHere(const PlatformDeviceContext& context, const POINT* points, int64_t count) {
    QPolygonF all = ToDevice(context, points, count);
    // The current point is kept in logical units and mapped only here, so a mapping that changed
    // since it was set moves it too.
    all.prepend(context.state.mapping.ToDevice().map(context.state.currentPoint));
    return all;
}

QPainterPath Lines(const QPolygonF& points) {
    QPainterPath path;
    path.addPolygon(points);
    return path;
}

// Curves through the first point and every third after it; the others pull.
QPainterPath Curves(const QPolygonF& points) {
    QPainterPath path(points.first());
    // Each round takes two control points and an end point. Points left over are ignored: of six
    // points, 0 to 3 make one curve, while 4 and 5 do not complete another.
    for (qsizetype i = 1; i + 2 < points.size(); i += 3) {
        path.cubicTo(points[i], points[i + 1], points[i + 2]);
    }
    return path;
}

// Draws lines, or adds them to the path that is being collected.
BOOL DrawOpen(PlatformDeviceContext& context, const QPainterPath& path) {
    if (context.collectingPath) {
        // A piece that starts where the collected path ends continues the same figure, so that two
        // calls of LineTo meet in a join and CloseFigure closes both. Any other piece starts a
        // figure of its own. The path exists here because BeginPath creates it together with the
        // flag.
        if (context.path->elementCount() > 0 && path.elementCount() > 0 &&
            context.path->currentPosition() == QPointF(path.elementAt(0))) {
            context.path->connectPath(path);
        } else {
            context.path->addPath(path);
        }
    } else {
        DrawPenPixels(context, PenPixels(context, path, false));
    }
    return TRUE;
}

// While a path is collected, brush, pen and fill mode are not looked at; those selected when the
// path is finally drawn count. Drawn directly, the outline keeps its last point, unlike in
// DrawOpen, since no later line would supply it.
BOOL DrawClosed(PlatformDeviceContext& context, const QPainterPath& path) {
    if (context.collectingPath) {
        context.path->addPath(path);
    } else {
        const QRegion inside =
            PolygonPixels(path.toSubpathPolygons(), FillRule(context), Surroundings(context));
        DrawShape(context, inside, PenPixels(context, path, true));
    }
    return TRUE;
}

// The rectangle of a shape: in device pixels when the mapping keeps it upright, otherwise in logical units.
struct ShapeBox {
    ShapeBox(const PlatformDeviceContext& context, int left, int top, int right, int bottom)
        : mapping(context.state.mapping.ToDevice()), upright(mapping.type() <= QTransform::TxScale) {
        if (upright) {
            const QPoint a = PixelAt(mapping.map(QPointF(left, top)));
            const QPoint b = PixelAt(mapping.map(QPointF(right, bottom)));
            const int farEdge =
                context.state.graphicsMode == GM_ADVANCED ? 0 : 1; // it belongs to the shape there
            // Mirrored mappings and swapped corners are put in order first. A QRect made of two
            // points includes both, so taking 1 off drops the right and bottom edges: 0, 0, 4, 4
            // covers the pixels 0 to 3 and its outline runs from 0 to 3, while under GM_ADVANCED
            // the pixels go from 0 to 4.
            pixels = QRect(QPoint(std::min(a.x(), b.x()), std::min(a.y(), b.y())),
                           QPoint(std::max(a.x(), b.x()) - farEdge, std::max(a.y(), b.y()) - farEdge));
            outline = QRectF(pixels.left(), pixels.top(), std::max(pixels.width() - 1, 0),
                             std::max(pixels.height() - 1, 0));
        } else {
            // A turned or sheared box is no longer a rectangle in device pixels. The path is
            // therefore built in logical units and goes through ToDevice afterwards; `pixels`
            // stays empty.
            outline = QRectF(QPointF(left, top), QPointF(right, bottom)).normalized();
        }
    }

    QPainterPath ToDevice(const QPainterPath& path) const { return upright ? path : mapping.map(path); }
    // Brings a logical point into the coordinates that `outline` uses, so that both can be
    // compared in ArcPath.
    QPointF Point(int x, int y) const { return upright ? mapping.map(QPointF(x, y)) : QPointF(x, y); }

    // Has to stay before `upright`: members are initialised in the order of their declaration, and
    // `upright` is worked out from the mapping.
    QTransform mapping;
    bool upright;
    QRect pixels;
    QRectF outline; // through the centres of the outermost pixels
};

// A rectangle, possibly with round corners, or an ellipse, which is all corner. The corner is in logical
// units.
BOOL DrawBox(HDC context, int left, int top, int right, int bottom, const QSizeF& corner) {
    if (!context) {
        return FALSE;
    }
    const ShapeBox box(*context, left, top, right, bottom);
    if (box.upright && box.pixels.isEmpty()) {
        return TRUE;
    }
    const QSizeF size = box.outline.size();
    // An upright box is already in device pixels, so its corner is scaled to match; the sign of a
    // mirrored axis is dropped. Otherwise the corner stays in logical units like the outline.
    const double cornerWidth = std::abs(corner.width() * (box.upright ? box.mapping.m11() : 1));
    const double cornerHeight = std::abs(corner.height() * (box.upright ? box.mapping.m22() : 1));
    const PenObject& pen = *context->state.pen.object;
    const double penWidth = PenWidth(*context);
    // Thin outlines and fills without a pen are made directly from the pixels of the box.
    // Collecting needs a real path, and wide pens need a stroke, so these go on below, as do
    // dashed outlines with round corners.
    if (!context->collectingPath && box.upright && (penWidth < 1.5 || pen.style == PS_NULL)) {
        const QRect seen = Surroundings(*context);
        // Rounded to whole pixels. The limit keeps the value within an int: the corner of an
        // ellipse is 1e9, and a mapping that triples it would already exceed the range.
        const QSize pixelCorner(static_cast<int>(std::min(cornerWidth + 0.5, 1e9)),
                                static_cast<int>(std::min(cornerHeight + 0.5, 1e9)));
        const QRegion shape = RoundedPixels(box.pixels, pixelCorner, seen);
        if (pen.style == PS_NULL) {
            DrawShape(*context, shape, {});
            return TRUE;
        }
        if (PenDashes(pen.style).empty()) {
            DrawShape(*context, shape, {OutlinePixels(shape), {}});
            return TRUE;
        }
        if (pixelCorner.isEmpty()) {
            QPainterPath path;
            path.addRect(box.outline);
            DrawShape(*context, shape, PenPixels(*context, path, true));
            return TRUE;
        }
    }
    // The outline runs through pixel centres, so a pen of width 5 reaches 2 pixels to either side
    // of it; moving it in by (5 - 1) / 2 = 2 keeps the pen within the box. A box too small for
    // that is left as it is, since its sides would change places.
    const double inset = pen.style == PS_INSIDEFRAME ? std::max(0.0, (penWidth - 1) / 2) : 0;
    QRectF outline = box.outline;
    if (box.upright && inset * 2 < std::min(size.width(), size.height())) {
        outline.adjust(inset, inset, -inset, -inset);
    }
    QPainterPath path;
    if (cornerWidth < 1 || cornerHeight < 1) {
        path.addRect(outline);
    } else {
        // The corner is the full size of its ellipse, so half of it is the radius, at most half
        // the box. For Ellipse that limit applies: an outline of 40 by 20 gets the radii 20 and
        // 10, and the four corners meet.
        path.addRoundedRect(outline, std::min(cornerWidth, size.width()) / 2,
                            std::min(cornerHeight, size.height()) / 2);
    }
    return DrawClosed(*context, box.ToDevice(path));
}

enum class ArcEnd { Open, Chord, Pie };

struct Arcs {
    QPainterPath path; // in device pixels
    QPointF end;
};

Arcs ArcPath(const PlatformDeviceContext& context, const ShapeBox& box, QPointF start, QPointF end,
             ArcEnd how) {
    const QPointF centre = box.outline.center();
    // Dividing by the box's size turns the ellipse into a circle, which is how Qt counts the
    // angles of an arc. In a box of 20 by 10, a point 10 to the right and 5 above the centre gives
    // 0.5 and -0.5, that is 45 degrees. The sign of y is turned because it grows downwards. The
    // lower limit avoids a division by zero in a flat box.
    const auto angle = [&](const QPointF& point) {
        const double x = (point.x() - centre.x()) / std::max(box.outline.width(), 1e-9);
        const double y = (point.y() - centre.y()) / std::max(box.outline.height(), 1e-9);
        return std::atan2(-y, x) * 180 / M_PI;
    };
    const double first = angle(start);
    double sweep = angle(end) - first;
    // The sign of the sweep gives the direction. From 90 to 0 degrees the difference is -90:
    // clockwise it stays, anticlockwise it becomes 270. Equal angles give a full turn rather than
    // nothing.
    if (context.state.arcDirection == AD_COUNTERCLOCKWISE) {
        sweep = sweep <= 0 ? sweep + 360 : sweep;
    } else {
        sweep = sweep >= 0 ? sweep - 360 : sweep;
    }
    Arcs arc;
    if (how == ArcEnd::Pie) {
        // Starting at the centre makes arcTo add the first straight side; closing the figure adds
        // the second. The other kinds move straight to the start of the arc.
        arc.path.moveTo(centre);
        arc.path.arcTo(box.outline, first, sweep);
    } else {
        arc.path.arcMoveTo(box.outline, first);
        arc.path.arcTo(box.outline, first, sweep);
    }
    // Read before the figure is closed, because closing moves the path's position back to its
    // start.
    arc.end = arc.path.currentPosition();
    if (how != ArcEnd::Open) {
        arc.path.closeSubpath();
    }
    arc.path = box.ToDevice(arc.path);
    arc.end = box.upright ? arc.end : box.mapping.map(arc.end);
    return arc;
}

BOOL DrawArc(HDC context, int left, int top, int right, int bottom, const POINT& start, const POINT& end,
             ArcEnd how) {
    if (!context) {
        return FALSE;
    }
    const ShapeBox box(*context, left, top, right, bottom);
    const Arcs arc = ArcPath(*context, box, box.Point(start.x, start.y), box.Point(end.x, end.y), how);
    return how == ArcEnd::Open ? DrawOpen(*context, arc.path) : DrawClosed(*context, arc.path);
}

void SetCurrentPoint(PlatformDeviceContext& context, const POINT& point) {
    context.state.currentPoint = QPointF(point.x, point.y);
}

} // namespace

int FillRect(HDC context, const RECT* rectangle, HBRUSH brush) {
    const auto found = FindBrush(brush);
    if (!context || !rectangle || !found) {
        return 0;
    }
    const RECT& r = *rectangle;
    const QRegion pixels = RectanglePixels(*context, r.left, r.top, r.right, r.bottom);
    // A solid colour can be converted once, as a single pixel, before the fill. Other brushes are
    // handed on unchanged.
    if (found->kind == BrushObject::Solid && ConvertsColors(*context)) {
        uint32_t color = ToColour(found->colour).rgb();
        MainMonitorColors().Convert({&color, 1});
        FillPixels(*context, pixels, RGB(qRed(color), qGreen(color), qBlue(color)), R2_COPYPEN);
    } else {
        FillPixels(*context, pixels, *found, R2_COPYPEN);
    }
    return 1;
}

int FrameRect(HDC context, const RECT* rectangle, HBRUSH brush) {
    const auto found = FindBrush(brush);
    if (!context || !rectangle || !found) {
        return 0;
    }
    const RECT& r = *rectangle;
    const QRegion whole = RectanglePixels(*context, r.left, r.top, r.right, r.bottom);
    // What is left after taking away the inside is a ring one pixel wide. If the rectangle is at
    // most two pixels wide or high, the inside is empty and all of it is filled.
    FillPixels(*context, whole - whole.boundingRect().adjusted(1, 1, -1, -1), *found, R2_COPYPEN);
    return 1;
}

BOOL InvertRect(HDC context, const RECT* rectangle) {
    if (!context || !rectangle) {
        return FALSE;
    }
    const RECT& r = *rectangle;
    // R2_NOT inverts what is there and uses no colour, so the 0 has no effect.
    FillPixels(*context, RectanglePixels(*context, r.left, r.top, r.right, r.bottom), 0, R2_NOT);
    return TRUE;
}

BOOL FillRgn(HDC context, HRGN region, HBRUSH brush) {
    const auto pixels = Find<RegionObject>(region);
    const auto found = FindBrush(brush);
    if (!context || !pixels || !found) {
        return FALSE;
    }
    FillPixels(*context, RegionPixels(*context, pixels->pixels), *found, R2_COPYPEN);
    return TRUE;
}

BOOL FrameRgn(HDC context, HRGN region, HBRUSH brush, int width, int height) {
    const auto pixels = Find<RegionObject>(region);
    const auto found = FindBrush(brush);
    if (!context || !pixels || !found || width <= 0 || height <= 0) {
        return FALSE;
    }
    const QRegion whole = RegionPixels(*context, pixels->pixels);
    // A pixel is inside when its neighbours at the given distances left, right, above and below
    // belong to the region too. With columns 0 to 9 and a width of 2, the shifted copies share 2
    // to 7, which leaves 0, 1, 8 and 9 for the frame.
    const QRegion inside = whole.translated(width, 0) & whole.translated(-width, 0) &
                           whole.translated(0, height) & whole.translated(0, -height);
    FillPixels(*context, whole - inside, *found, R2_COPYPEN);
    return TRUE;
}

BOOL PaintRgn(HDC context, HRGN region) {
    const auto pixels = Find<RegionObject>(region);
    if (!context || !pixels) {
        return FALSE;
    }
    // Unlike FillRgn, this uses the selected brush and heeds the mix mode.
    FillPixels(*context, RegionPixels(*context, pixels->pixels), *context->state.brush.object,
               context->state.mixMode);
    return TRUE;
}

BOOL InvertRgn(HDC context, HRGN region) {
    const auto pixels = Find<RegionObject>(region);
    if (!context || !pixels) {
        return FALSE;
    }
    FillPixels(*context, RegionPixels(*context, pixels->pixels), 0, R2_NOT);
    return TRUE;
}

BOOL MoveToEx(HDC context, int x, int y, POINT* before) {
    if (!context) {
        return FALSE;
    }
    if (before) {
        // Read before the new point replaces it. The current point can be a fraction after ArcTo,
        // so it is brought to whole numbers here.
        const QPoint point = PixelAt(context->state.currentPoint);
        *before = {point.x(), point.y()};
    }
    SetCurrentPoint(*context, {x, y});
    return TRUE;
}

BOOL LineTo(HDC context, int x, int y) {
    const POINT point{x, y};
    return PolylineTo(context, &point, 1);
}

BOOL Polyline(HDC context, const POINT* points, int count) {
    return context && points && count >= 2 && DrawOpen(*context, Lines(ToDevice(*context, points, count)));
}

BOOL PolylineTo(HDC context, const POINT* points, int count) {
    if (!context || !points || count < 1) {
        return FALSE;
    }
    DrawOpen(*context, Lines(ToDeviceFromHere(*context, points, count)));
    // The point that the line left out becomes the current one, so a following LineTo draws it as
    // its first pixel.
    SetCurrentPoint(*context, points[count - 1]);
    return TRUE;
}

BOOL PolyPolyline(HDC context, const POINT* points, const DWORD* counts, DWORD lines) {
    if (!context || !points || !counts) {
        return FALSE;
    }
    // The step adds the count of the line just drawn before i moves on: with counts 2 and 3 the
    // second line starts at points[2].
    for (DWORD i = 0; i < lines; points += counts[i++]) {
        DrawOpen(*context, Lines(ToDevice(*context, points, counts[i])));
    }
    return TRUE;
}

BOOL PolyBezier(HDC context, const POINT* points, DWORD count) {
    return context && points && count >= 4 && DrawOpen(*context, Curves(ToDevice(*context, points, count)));
}

BOOL PolyBezierTo(HDC context, const POINT* points, DWORD count) {
    if (!context || !points || count < 3) {
        return FALSE;
    }
    DrawOpen(*context, Curves(ToDeviceFromHere(*context, points, count)));
    SetCurrentPoint(*context, points[count - 1]);
    return TRUE;
}

BOOL Polygon(HDC context, const POINT* points, int count) {
    return PolyPolygon(context, points, &count, 1);
}

BOOL PolyPolygon(HDC context, const POINT* points, const int* counts, int polygons) {
    // Every count is checked before anything is drawn, so one bad polygon refuses the whole call.
    if (!context || !points || !counts || polygons < 1 ||
        std::any_of(counts, counts + polygons, [](int count) { return count < 2; })) {
        return FALSE;
    }
    // All polygons share one path, so the fill mode decides about overlaps and holes, and pixels
    // common to several outlines are filled once.
    QPainterPath path;
    for (int i = 0; i < polygons; points += counts[i++]) {
        path.addPath(Lines(ToDevice(*context, points, counts[i])));
        path.closeSubpath();
    }
    return DrawClosed(*context, path);
}

BOOL Rectangle(HDC context, int left, int top, int right, int bottom) {
    return DrawBox(context, left, top, right, bottom, QSizeF(0, 0));
}

BOOL RoundRect(HDC context, int left, int top, int right, int bottom, int width, int height) {
    return DrawBox(context, left, top, right, bottom, QSizeF(width, height));
}

BOOL Ellipse(HDC context, int left, int top, int right, int bottom) {
    return DrawBox(context, left, top, right, bottom, QSizeF(1e9, 1e9));
}

BOOL Arc(HDC context, int left, int top, int right, int bottom, int startX, int startY, int endX, int endY) {
    return DrawArc(context, left, top, right, bottom, {startX, startY}, {endX, endY}, ArcEnd::Open);
}

BOOL ArcTo(HDC context, int left, int top, int right, int bottom, int startX, int startY, int endX,
           int endY) {
    if (!context) {
        return FALSE;
    }
    const ShapeBox box(*context, left, top, right, bottom);
    const Arcs arc = ArcPath(*context, box, box.Point(startX, startY), box.Point(endX, endY), ArcEnd::Open);
    QPainterPath path;
    path.moveTo(box.mapping.map(context->state.currentPoint));
    path.connectPath(arc.path);
    DrawOpen(*context, path);
    // The arc ends in device coordinates, so its end goes back through the inverse mapping to
    // become the current point.
    context->state.currentPoint = box.mapping.inverted().map(arc.end);
    return TRUE;
}

BOOL Chord(HDC context, int left, int top, int right, int bottom, int startX, int startY, int endX,
           int endY) {
    return DrawArc(context, left, top, right, bottom, {startX, startY}, {endX, endY}, ArcEnd::Chord);
}

BOOL Pie(HDC context, int left, int top, int right, int bottom, int startX, int startY, int endX, int endY) {
    return DrawArc(context, left, top, right, bottom, {startX, startY}, {endX, endY}, ArcEnd::Pie);
}

BOOL BeginPath(HDC context) {
    if (!context) {
        return FALSE;
    }
    // Throws away a path that was finished but not used. The flag is set only together with an
    // existing path, which DrawOpen, DrawClosed and CloseFigure rely on.
    context->path.emplace();
    context->collectingPath = true;
    return TRUE;
}

BOOL EndPath(HDC context) {
    // Only the flag is cleared; the path stays for the calls that use it. Without a BeginPath
    // before it, the old flag is false and the call fails.
    return context && std::exchange(context->collectingPath, false);
}

BOOL AbortPath(HDC context) {
    if (!context) {
        return FALSE;
    }
    context->path.reset();
    context->collectingPath = false;
    return TRUE;
}

BOOL CloseFigure(HDC context) {
    if (!context || !context->collectingPath) {
        return FALSE;
    }
    context->path->closeSubpath();
    return TRUE;
}

// Takes the finished path out of the context.
static std::optional<QPainterPath> TakePath(HDC context) {
    // Refuses a path that is still being collected. The exchange leaves none behind, so a path
    // serves once: a second FillPath returns FALSE.
    return context && !context->collectingPath ? std::exchange(context->path, std::nullopt) : std::nullopt;
}

static QRegion InsidePixels(const PlatformDeviceContext& context, const QPainterPath& path) {
    return PolygonPixels(path.toSubpathPolygons(), FillRule(context), Surroundings(context));
}

BOOL FillPath(HDC context) {
    const auto path = TakePath(context);
    if (!path) {
        return FALSE;
    }
    DrawShape(*context, InsidePixels(*context, *path), {});
    return TRUE;
}

BOOL StrokePath(HDC context) {
    const auto path = TakePath(context);
    if (!path) {
        return FALSE;
    }
    // The collected points are already in device pixels, but the pen is the one selected now. The
    // last point is drawn, unlike in lines drawn directly.
    DrawPenPixels(*context, PenPixels(*context, *path, true));
    return TRUE;
}

BOOL StrokeAndFillPath(HDC context) {
    const auto path = TakePath(context);
    return path && DrawClosed(*context, *path);
}

BOOL FlattenPath(HDC context) {
    if (!context || context->collectingPath || !context->path) {
        return FALSE;
    }
    QPainterPath flat;
    // Curves come back as polygons of short straight lines. The path stays in the context, unlike
    // with the calls that use it up.
    for (const QPolygonF& polygon : context->path->toSubpathPolygons()) {
        flat.addPolygon(polygon);
    }
    context->path = flat;
    return TRUE;
}

BOOL WidenPath(HDC context) {
    if (!context || context->collectingPath || !context->path) {
        return FALSE;
    }
    QPainterPathStroker stroker;
    // Path and pen width are both in device pixels. A pen thinner than one pixel still has to give
    // an outline with an area, hence the minimum.
    stroker.setWidth(std::max(1.0, PenWidth(*context)));
    stroker.setCapStyle(context->state.pen.object->cap);
    stroker.setJoinStyle(context->state.pen.object->join);
    context->path = stroker.createStroke(*context->path);
    return TRUE;
}

BOOL SelectClipPath(HDC context, int mode) {
    const auto path = TakePath(context);
    // Uses up the path even when combining the clip fails.
    return path && CombineClip(*context, InsidePixels(*context, *path), mode) != ERROR;
}
