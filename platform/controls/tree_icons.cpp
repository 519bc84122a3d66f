/*
 * Draws each icon as a few open lines on a square grid, which the painter then moves and scales
 * into its place. DrawTreeIcon only looks up the lines of an icon; DrawIconLines does the drawing
 * and takes lines from other callers too.
 */
#include "platform/controls/tree_icons.h"

#include <QPainter>

namespace {

constexpr double kGrid = 24;
constexpr double kLineWidth = 1.5;

// Lines through points of the grid.
QList<QPolygonF> LinesOf(TreeIcon icon) {
    // The last point repeats the first, because drawPolyline doesn't close a shape by itself.
    const QPolygonF folder({{3, 18.5}, {3, 5.5}, {9, 5.5}, {11, 8}, {21, 8}, {21, 18.5}, {3, 18.5}});
    const QPolygonF box(QRectF(4, 4, 16, 16));
    switch (icon) {
    case TreeIcon::kFolder:
    case TreeIcon::kOpenFolder:
        return {folder};
    case TreeIcon::kFolderLink:
        return {folder, QPolygonF({QPointF(8, 13.2), QPointF(16, 13.2)}),
                QPolygonF({{13.5, 10.7}, {16, 13.2}, {13.5, 15.7}})};
    case TreeIcon::kFile:
        return {QPolygonF({{6, 3.5}, {14, 3.5}, {18, 7.5}, {18, 20.5}, {6, 20.5}, {6, 3.5}})};
    case TreeIcon::kTrash:
        return {QPolygonF({QPointF(4.5, 7), QPointF(19.5, 7)}),
                QPolygonF({{9.5, 7}, {9.5, 4}, {14.5, 4}, {14.5, 7}}),
                QPolygonF({{6.5, 7}, {7.5, 20}, {16.5, 20}, {17.5, 7}})};
    case TreeIcon::kClosedBranch:
        return {QPolygonF({{9.5, 6}, {15.5, 12}, {9.5, 18}})};
    case TreeIcon::kOpenBranch:
        return {QPolygonF({{6, 9.5}, {12, 15.5}, {18, 9.5}})};
    case TreeIcon::kEmptyBox:
        return {box};
    case TreeIcon::kCheckedBox:
        return {box, QPolygonF({{7.5, 12.5}, {10.5, 15.5}, {16.5, 9}})};
    }
    // A value outside the enumeration has no lines and draws nothing.
    return {};
}

} // namespace

void DrawTreeIcon(QPainter& painter, TreeIcon icon, const QRect& place, const QColor& color) {
    DrawIconLines(painter, LinesOf(icon), place, color);
}

void DrawIconLines(QPainter& painter, const QList<QPolygonF>& lines, const QRect& place,
                   const QColor& color) {
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    // Centres the square from top to bottom: in a place 16 wide and 24 high it starts 4 lower.
    painter.translate(place.left(), place.top() + (place.height() - place.width()) / 2);
    // Both directions use the width, so the icon isn't distorted. The pen is scaled too: at a
    // width of 16 its 1.5 becomes one pixel.
    painter.scale(place.width() / kGrid, place.width() / kGrid);
    painter.setPen(QPen(color, kLineWidth, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    for (const QPolygonF& line : lines)
        painter.drawPolyline(line);
    painter.restore();
}
