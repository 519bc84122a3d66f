// Painters on the surfaces of device contexts. Qt paints into rows that run downwards in 24 and 32 bits.
// Everything else is painted as a copy of the pixels concerned, which is then written back.
#include "platform/drawing/painting.h"
#include "platform/drawing/drawing_budget.h"
#include "platform/drawing/pixel_rows.h"
#include "platform/drawing/pixel_shapes.h"

#include <algorithm>
#include <cmath>

// Halves round upwards: 2.5 becomes 3 and -2.5 becomes -2. NaN has to be caught first, as casting
// it to int is undefined. The limit of 2^28 leaves room for later sums in an int.
QPoint PixelAt(const QPointF& point) {
    const auto whole = [](double value) {
        constexpr double kFarthest = 1 << 28;
        return std::isnan(value)
                   ? 0
                   : static_cast<int>(std::floor(std::clamp(value, -kFarthest, kFarthest) + 0.5));
    };
    return QPoint(whole(point.x()), whole(point.y()));
}

QRegion RectanglePixels(const PlatformDeviceContext& context, double left, double top, double right,
                        double bottom) {
    const QTransform mapping = context.state.mapping.ToDevice();
    // Without rotation or shear two opposite corners are enough. The mapping may mirror, so they
    // are sorted, and 1 is taken off because QRect includes its second point: edges 10 and 20
    // cover pixels 10 to 19, and equal edges cover nothing.
    if (mapping.type() <= QTransform::TxScale) {
        const QPoint a = PixelAt(mapping.map(QPointF(left, top))),
                     b = PixelAt(mapping.map(QPointF(right, bottom)));
        return QRect(QPoint(std::min(a.x(), b.x()), std::min(a.y(), b.y())),
                     QPoint(std::max(a.x(), b.x()) - 1, std::max(a.y(), b.y()) - 1));
    }
    // A turned rectangle becomes a polygon. Only this way is the result limited to the bounds of
    // what can be drawn on.
    const QPolygonF corners = mapping.map(QPolygonF(QRectF(QPointF(left, top), QPointF(right, bottom))));
    return PolygonPixels({corners}, Qt::WindingFill, context.Drawable().boundingRect());
}

QRegion RegionPixels(const PlatformDeviceContext& context, const QRegion& region) {
    const QTransform mapping = context.state.mapping.ToDevice();
    // A mere shift moves the region as a whole; any other mapping has to convert its rectangles
    // one by one.
    if (mapping.type() <= QTransform::TxTranslate) {
        return region.translated(PixelAt(QPointF(mapping.dx(), mapping.dy())));
    }
    QRegion pixels;
    for (const QRect& part : region) {
        // QRect's right and bottom are the last pixels inside, while RectanglePixels expects the
        // edges behind them, hence the added 1.
        pixels |= RectanglePixels(context, part.left(), part.top(), part.right() + 1.0, part.bottom() + 1.0);
    }
    return pixels;
}

int CombineClip(PlatformDeviceContext& context, const QRegion& pixels, int mode) {
    std::optional<QRegion>& clip = context.state.clip;
    // Intersecting with no clip is the same as setting one. The other modes need something to
    // start from and take the drawable area when there is no clip.
    if (mode == RGN_COPY || (mode == RGN_AND && !clip)) {
        clip = pixels;
    } else {
        QRegion before = clip ? *clip : context.Drawable();
        switch (mode) {
        case RGN_AND:
            clip = before & pixels;
            break;
        case RGN_OR:
            clip = before | pixels;
            break;
        case RGN_XOR:
            clip = before ^ pixels;
            break;
        case RGN_DIFF:
            clip = before - pixels;
            break;
        default:
            // An unknown mode leaves the clip as it was.
            return ERROR;
        }
    }
    const QRegion drawable = context.Drawable();
    // Charges for the complexity of the new area. The answer is not looked at, since the clip is
    // already in place.
    DrawingBudget::Spend(int64_t{16} * drawable.rectCount());
    // Describes what can be drawn on now, which may be less than the clip.
    return RegionKind(drawable);
}

QColor ToColour(COLORREF colour) {
    return QColor(GetRValue(colour), GetGValue(colour), GetBValue(colour));
}

void TellDrawn(const PlatformDeviceContext& context, const QRect& changed) {
    if (context.surface->drawn && !changed.isEmpty()) {
        context.surface->drawn(changed);
    }
}

// Locks the surface and paints the pixels, in the picture's coordinates; tells the surface when all is done.
static void PaintPixels(PlatformDeviceContext& context, const QRegion& pixels,
                        const std::function<void(QPainter&)>& draw) {
    if (pixels.isEmpty()) {
        return;
    }
    int64_t area = 0;
    for (const QRect& part : pixels) {
        // The 64 for each rectangle makes many tiny ones count: 1000 single pixels cost 65000, not
        // 1000.
        area += int64_t{part.width()} * part.height() + 64;
    }
    DrawingSurface& surface = *context.surface;
    const QRect box = pixels.boundingRect().translated(context.origin);
    {
        Guard guard(surface.lock);
        const QRect there = box & surface.image.rect(); // a window may have shrunk meanwhile
        if (there.isEmpty()) {
            return;
        }
        const bool isStraight = !surface.bottomUp && surface.image.depth() >= 24;
        // Painting by way of a copy also pays for the whole bounding box. A full 100 by 50
        // rectangle costs 5064 on a straight surface and 10064 on another. If the budget refuses,
        // nothing is painted and the surface is not told.
        const int64_t copied = isStraight ? 0 : int64_t{there.width()} * there.height();
        if (!DrawingBudget::Spend(area + copied)) {
            return;
        }
        if (isStraight) {
            QPainter painter(&surface.image);
            // `draw` works in device coordinates, and the origin is where these begin in the
            // surface's image.
            painter.translate(context.origin);
            draw(painter);
        } else {
            PixelRows rows(surface);
            QImage copy(there.size(), QImage::Format_RGB32);
            for (int y = 0; y < there.height(); ++y) {
                rows.Read(there.x(), there.y() + y, there.width(),
                          reinterpret_cast<uint32_t*>(copy.scanLine(y)));
            }
            {
                QPainter painter(&copy);
                // The copy starts at `there`, not at the image's corner. With the origin at (30,
                // 40) and `there` at (35, 42) the shift is (-5, -2), so device pixel (5, 2) lands
                // on the copy's first pixel.
                painter.translate(context.origin - there.topLeft());
                draw(painter);
            }
            // The painter has ended with its block, so the copy is complete. The whole box goes
            // back, also pixels that were not painted; for those PixelRows::Write keeps palette
            // indexes whose colour is unchanged.
            for (int y = 0; y < there.height(); ++y) {
                rows.Write(there.x(), there.y() + y, there.width(),
                           reinterpret_cast<const uint32_t*>(copy.constScanLine(y)));
            }
        }
    }
    // Comes after the guard's block, so the callback does not run under the lock taken here. The
    // box may reach beyond an image that has shrunk.
    TellDrawn(context, box);
}

void Paint(PlatformDeviceContext& context, const QRect& bounds, const std::function<void(QPainter&)>& draw) {
    const QRegion drawable = context.Drawable() & bounds;
    PaintPixels(context, drawable, [&](QPainter& painter) {
        // Set before `draw` runs, so callers that narrow the clip must intersect with it;
        // replacing it would let them paint outside the drawable area.
        painter.setClipRegion(drawable);
        draw(painter);
    });
}

static QPainter::CompositionMode CompositionMode(int mixMode) {
    // Indexed by the R2_ number, which runs from 1 to 16; entry 0 is only a filler. R2_COPYPEN
    // uses SourceOver and not a plain copy, so the transparent gaps of a hatch leave the
    // background visible.
    constexpr QPainter::CompositionMode kModes[] = {QPainter::CompositionMode_SourceOver,
                                                    QPainter::RasterOp_ClearDestination,
                                                    QPainter::RasterOp_NotSourceAndNotDestination,
                                                    QPainter::RasterOp_NotSourceAndDestination,
                                                    QPainter::RasterOp_NotSource,
                                                    QPainter::RasterOp_SourceAndNotDestination,
                                                    QPainter::RasterOp_NotDestination,
                                                    QPainter::RasterOp_SourceXorDestination,
                                                    QPainter::RasterOp_NotSourceOrNotDestination,
                                                    QPainter::RasterOp_SourceAndDestination,
                                                    QPainter::RasterOp_NotSourceXorDestination,
                                                    QPainter::CompositionMode_Destination,
                                                    QPainter::RasterOp_NotSourceOrDestination,
                                                    QPainter::CompositionMode_SourceOver,
                                                    QPainter::RasterOp_SourceOrNotDestination,
                                                    QPainter::RasterOp_SourceOrDestination,
                                                    QPainter::RasterOp_SetDestination};
    return mixMode >= R2_BLACK && mixMode <= R2_WHITE ? kModes[mixMode] : kModes[R2_COPYPEN];
}

QImage BrushTile(const PlatformDeviceContext& context, const BrushObject& brush) {
    const DrawingState& state = context.state;
    if (brush.kind == BrushObject::Pattern) {
        QImage tile = brush.pattern->surface->Unshared();
        if (tile.depth() == 1) { // black and white stand for the context's text and background colour
            tile.setColorTable({ToColour(state.textColour).rgb(), ToColour(state.backgroundColour).rgb()});
        }
        return tile.convertToFormat(QImage::Format_ARGB32_Premultiplied);
    }
    // Rows of 8 pixels: horizontal, vertical, falling and rising lines, and both crosses.
    constexpr uint8_t kHatches[6][8] = {
        {0, 0, 0, 0xFF, 0, 0, 0, 0},          {8, 8, 8, 8, 8, 8, 8, 8},
        {0x80, 0x40, 0x20, 0x10, 8, 4, 2, 1}, {1, 2, 4, 8, 0x10, 0x20, 0x40, 0x80},
        {8, 8, 8, 0xFF, 8, 8, 8, 8},          {0x81, 0x42, 0x24, 0x18, 0x18, 0x24, 0x42, 0x81}};
    // A hatch outside the table takes the nearest row: 9 gives the diagonal cross.
    const uint8_t* rows = kHatches[std::clamp(brush.hatch, 0, 5)];
    // In transparent mode a gap is 0, with no alpha, so SourceOver leaves the pixel below alone.
    const QRgb gap = state.backgroundMode == OPAQUE ? ToColour(state.backgroundColour).rgb() : 0;
    QImage tile(8, 8, QImage::Format_ARGB32_Premultiplied);
    for (int y = 0; y < 8; ++y) {
        for (int x = 0; x < 8; ++x) {
            // The highest bit is the leftmost pixel: 0x80 in the first row of the falling line
            // sets x = 0, and 0x40 in the next sets x = 1.
            tile.setPixel(x, y, rows[y] >> (7 - x) & 1 ? ToColour(brush.colour).rgb() : gap);
        }
    }
    return tile;
}

void FillPixels(PlatformDeviceContext& context, const QRegion& pixels, const BrushObject& brush,
                int mixMode) {
    if (brush.kind == BrushObject::None || mixMode == R2_NOP) {
        return;
    }
    const QBrush fill =
        brush.kind == BrushObject::Solid ? QBrush(ToColour(brush.colour)) : QBrush(BrushTile(context, brush));
    const QRegion drawn = context.Drawable() & pixels;
    PaintPixels(context, drawn, [&](QPainter& painter) {
        painter.setCompositionMode(CompositionMode(mixMode));
        // Ties the pattern to the context and not to the filled shape, so neighbouring fills join
        // without a seam.
        painter.setBrushOrigin(context.state.brushOrigin);
        // A region's rectangles do not overlap, so modes such as XOR touch each pixel once.
        for (const QRect& rectangle : drawn) {
            painter.fillRect(rectangle, fill);
        }
    });
}

void FillPixels(PlatformDeviceContext& context, const QRegion& pixels, COLORREF colour, int mixMode) {
    // Only the colour is set; the kind stays at BrushObject's default.
    BrushObject brush;
    brush.colour = colour;
    FillPixels(context, pixels, brush, mixMode);
}
