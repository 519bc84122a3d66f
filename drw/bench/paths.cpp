// A thousand anti-aliased paths of mixed size, filled and stroked into a 24-bit canvas, beside Qt's raster
// painter for the same paths; and one small shape on canvases of growing size.
#include "drw/drw.h"

#include <QImage>
#include <QPainter>
#include <QPainterPath>
#include <QPen>

#include <benchmark/benchmark.h>

#include <cmath>
#include <random>
#include <vector>

namespace {

// Both painters get a canvas of this size, 1600 by 1200, and shape centres are spread over the
// whole of it, so outlines near an edge run past it and have to be cut.
constexpr int kWidth = 1600;
constexpr int kHeight = 1200;

// Points of a closed outline, joined by lines or by quadratic curves (control, end, control, end ...).
struct Shape {
    std::vector<DrawPoint> points;
    bool curved;
    double penWidth;
    uint32_t color;
};

// Most shapes are small, a few fill much of the canvas.
const std::vector<Shape>& Shapes() {
    // Built once, on the first call, from a fixed seed, so Drw and QtRaster go through the same
    // shapes in the same order.
    static const std::vector<Shape> shapes = [] {
        std::mt19937 random(7);
        // The generator gives 32-bit numbers, so the quotient stays below 1 and high itself is not
        // reached.
        const auto between = [&](double low, double high) {
            return low + (high - low) * (random() / 4294967296.0);
        };
        std::vector<Shape> made(1000);
        for (Shape& shape : made) {
            // The exponent is spread evenly, not the radius: sizes run from 4 to just under 400,
            // and about half of them stay below 40.
            const double radius = 4 * std::pow(100, between(0, 1));
            const DrawPoint center = {between(0, kWidth), between(0, kHeight)};
            // Cutting to an integer gives 2 to 8, hence 4 to 16 corners. The number must stay
            // even, because a curved outline uses up its points in pairs of control and end.
            const int corners = 2 * static_cast<int>(between(2, 9));
            for (int i = 0; i < corners; i++) {
                const double angle = i * 2 * M_PI / corners, reach = radius * between(0.5, 1);
                shape.points.push_back(
                    {center.x + reach * std::cos(angle), center.y + reach * std::sin(angle)});
            }
            // Closes the outline. The copy lands at index corners, which is even, so in a curved
            // shape it is the end of the last curve and not a control point left over.
            shape.points.push_back(shape.points.front());
            shape.curved = random() % 2;
            shape.penWidth = between(0.5, 6);
            // Alpha is forced to 255; QtColor drops it and would otherwise draw something else
            // than Drw.
            shape.color = random() | 0xFF000000;
        }
        return made;
    }();
    return shapes;
}

// In a curved shape an odd index is a control point and is sent along with the even index after
// it: points 0 to 4 make two curves, 0-1-2 and 2-3-4. The list must hold at least one point.
void Trace(DrawContext* context, const Shape& shape) {
    drwMoveTo(context, shape.points[0].x, shape.points[0].y);
    for (size_t i = 1; i < shape.points.size(); i++) {
        const DrawPoint& p = shape.points[i];
        if (!shape.curved) {
            drwLineTo(context, p.x, p.y);
        } else if (i % 2 == 0) {
            drwCurveTo(context, shape.points[i - 1].x, shape.points[i - 1].y, p.x, p.y);
        }
    }
}

// Walks the points just as Trace does; a change to one belongs in the other too, or the two
// benchmarks stop drawing the same outlines.
QPainterPath QtPath(const Shape& shape) {
    QPainterPath path(QPointF(shape.points[0].x, shape.points[0].y));
    for (size_t i = 1; i < shape.points.size(); i++) {
        const DrawPoint& p = shape.points[i];
        if (!shape.curved) {
            path.lineTo(p.x, p.y);
        } else if (i % 2 == 0) {
            path.quadTo(shape.points[i - 1].x, shape.points[i - 1].y, p.x, p.y);
        }
    }
    // QPainterPath starts out with the odd-even rule, while Drw asks for the non-zero rule with
    // fill mode 1.
    path.setFillRule(Qt::WindingFill);
    return path;
}

// Red is the lowest byte: 0xFF203040 becomes red 0x40, green 0x30, blue 0x20.
QColor QtColor(uint32_t color) {
    return QColor(color & 255, color >> 8 & 255, color >> 16 & 255);
}

// Bits of the first benchmark argument, so 3 asks for both fill and stroke.
enum Part { kFill = 1, kStroke = 2 };

void Drw(benchmark::State& state) {
    std::vector<uint8_t> bits(kWidth * kHeight * 3);
    const DrawBitmap bitmap = {0, 0, kWidth, kHeight, kDrawRgb24, kWidth * 3, bits.data()};
    for (auto _ : state) {
        DrawContext* const context = drwCreate(&bitmap);
        for (const Shape& shape : Shapes()) {
            DrawSolidBrush* const brush = drwCreateSolidBrush(shape.color);
            // The exclusive or flips the top bit of each colour channel and keeps alpha, so
            // 0xFF203040 is stroked with 0xFFA0B0C0. The miter factor 4 counts half widths, which
            // equals the limit of 2 whole widths that a QPen has by default.
            const DrawPenSpec spec = {
                shape.penWidth, shape.color ^ 0x808080, kDrawCapButt, kDrawJoinMiter, 4, 0, 0, nullptr};
            DrawPen* const pen = drwCreatePen(&spec);
            drwBeginShape(context, 1, 1, nullptr);
            drwSetBrush(context, state.range(0) & kFill ? brush : nullptr);
            if (state.range(0) & kStroke)
                drwSetPen(context, pen);
            Trace(context, shape);
            drwEndShape(context);
            // Takes the pen out of the context's state before it is deleted, since the context
            // keeps pointers and no copy.
            drwSetPens(context, nullptr, 0);
            drwDeleteObject(pen);
            drwDeleteObject(brush);
        }
        drwDestroy(context);
    }
}

void QtRaster(benchmark::State& state) {
    QImage image(kWidth, kHeight, QImage::Format(state.range(1)));
    // A new QImage has undefined pixels.
    image.fill(0);
    for (auto _ : state) {
        QPainter painter(&image);
        painter.setRenderHint(QPainter::Antialiasing);
        for (const Shape& shape : Shapes()) {
            // Made inside the timed loop on purpose of equal work: Drw traces its outlines there
            // too.
            const QPainterPath path = QtPath(shape);
            if (state.range(0) & kFill)
                painter.fillPath(path, QtColor(shape.color));
            if (state.range(0) & kStroke)
                painter.strokePath(path, QPen(QtColor(shape.color ^ 0x808080), shape.penWidth, Qt::SolidLine,
                                              Qt::FlatCap, Qt::MiterJoin));
        }
    }
}

// Context and brush are made outside the loop, and the shape has the same size for every side, so
// a time that grows with the side comes from the canvas.
void DrwOneShape(benchmark::State& state) {
    const auto side = static_cast<int32_t>(state.range(0));
    std::vector<uint8_t> bits(size_t(side) * side * 3);
    const DrawBitmap bitmap = {0, 0, side, side, kDrawRgb24, side * 3, bits.data()};
    DrawContext* const context = drwCreate(&bitmap);
    DrawSolidBrush* const brush = drwCreateSolidBrush(0xFF203040);
    for (auto _ : state) {
        drwBeginShape(context, 1, 1, nullptr);
        drwSetBrush(context, brush);
        // Two half circles of radius 20 make a full one around (side - 30, side - 10). Its lowest
        // 10 rows lie below the canvas: for side 100 it spans rows 70 to 110 and is cut at 100.
        drwMoveTo(context, side - 10, side - 10);
        drwArcTo(context, 20, 20, 0, 0, 1, side - 50, side - 10);
        drwArcTo(context, 20, 20, 0, 0, 1, side - 10, side - 10);
        drwEndShape(context);
    }
    drwDeleteObject(brush);
    drwDestroy(context);
}

} // namespace

BENCHMARK(Drw)
    ->ArgName("part")
    ->Arg(kFill)
    ->Arg(kStroke)
    ->Arg(kFill | kStroke)
    ->Unit(benchmark::kMillisecond);
// Three parts times two formats give six runs; RGB888 has three bytes a pixel, as the canvas of
// Drw has.
BENCHMARK(QtRaster)
    ->ArgNames({"part", "format"})
    ->ArgsProduct({{kFill, kStroke, kFill | kStroke}, {QImage::Format_RGB888, QImage::Format_RGB32}})
    ->Unit(benchmark::kMillisecond);
BENCHMARK(DrwOneShape)->Arg(100)->Arg(1000)->Arg(10000);
