/*
 * Turns a standard icon number into an icon that is drawn anew for each size asked for. Most icons
 * are lists of lines on a square grid with its middle at 12, 12; folder and file come from the
 * tree's icons. Either kind becomes a drawing function, which an icon engine keeps together with
 * its colour.
 */
#include "platform/controls/dialog_icons.h"
#include "platform/controls/native_look.h"
#include "platform/controls/tree_icons.h"
#include "platform/drawing/painting.h"

#include <QIconEngine>
#include <QPainter>
#include <QPainterPath>

namespace {

// A COLORREF has blue in its high byte and red in its low one: 0x858AF0 is red F0, green 8A, blue
// 85.
constexpr COLORREF kErrorColor = 0x858AF0, kWarningColor = 0x5AC6E8;

using Lines = QList<QPolygonF>;
using Drawing = std::function<void(QPainter&, const QRect&, const QColor&)>;

class DrawnIcon : public QIconEngine {
public:
    DrawnIcon(Drawing drawing, COLORREF color) : drawing_(std::move(drawing)), color_(color) {}

    // The icon that asks for the copy owns it.
    QIconEngine* clone() const override { return new DrawnIcon(drawing_, color_); }
    // A disabled icon takes the colour of edges; the other modes look alike.
    void paint(QPainter* painter, const QRect& place, QIcon::Mode mode, QIcon::State) override {
        drawing_(*painter, place, ToColour(mode == QIcon::Disabled ? kNativeEdge : color_));
    }
    QPixmap pixmap(const QSize& size, QIcon::Mode mode, QIcon::State state) override {
        QPixmap picture(size);
        // A new pixmap holds undefined pixels, and the lines cover only a few of them.
        picture.fill(Qt::transparent);
        QPainter painter(&picture);
        paint(&painter, picture.rect(), mode, state);
        return picture;
    }

private:
    const Drawing drawing_;
    const COLORREF color_;
};

// The icon owns the engine. The lines are captured by value, because the icon is drawn long after
// this call has returned.
QIcon Of(Lines lines, COLORREF color = kNativeText) {
    return QIcon(new DrawnIcon([lines](QPainter& painter, const QRect& place,
                                       const QColor& ink) { DrawIconLines(painter, lines, place, ink); },
                               color));
}

QIcon Of(TreeIcon icon) {
    return QIcon(new DrawnIcon([icon](QPainter& painter, const QRect& place,
                                      const QColor& ink) { DrawTreeIcon(painter, icon, place, ink); },
                               kNativeSoftText));
}

QPolygonF Line(std::initializer_list<QPointF> points) {
    return QList<QPointF>(points);
}

// Qt cuts curves with a fineness that suits the size of the path as given. So a radius of 9 is cut
// as one of 144 and the points are then shrunk by 16; cut at its own size, the circle would show
// corners in a large icon.
QPolygonF Ring(QPointF middle, double radius) {
    constexpr double kFineness = 16; // curves are cut into lines about a unit long
    QPainterPath path;
    path.addEllipse(middle * kFineness, radius * kFineness, radius * kFineness);
    return QTransform::fromScale(1 / kFineness, 1 / kFineness).map(path.toFillPolygon());
}

} // namespace

QIcon DialogIcon(QStyle::StandardPixmap which) {
    const QPolygonF disc = Ring({12, 12}, 9);
    // A ring so small that its outline alone looks like a filled dot.
    const auto dot = [](double y) { return Ring({12, y}, 0.3); };
    switch (which) {
    case QStyle::SP_DirIcon:
        return Of(TreeIcon::kFolder);
    case QStyle::SP_FileIcon:
        return Of(TreeIcon::kFile);
    case QStyle::SP_ArrowBack:
        // First the shaft, then the head as one line through the tip, so that both meet at 5, 12.
        return Of({Line({{19, 12}, {5, 12}}), Line({{11, 6}, {5, 12}, {11, 18}})});
    case QStyle::SP_ArrowForward:
        return Of({Line({{5, 12}, {19, 12}}), Line({{13, 6}, {19, 12}, {13, 18}})});
    case QStyle::SP_FileDialogToParent:
        return Of({Line({{12, 19}, {12, 5}}), Line({{6, 11}, {12, 5}, {18, 11}})});
    case QStyle::SP_FileDialogNewFolder:
        return Of({Line({{12, 4.5}, {12, 19.5}}), Line({{4.5, 12}, {19.5, 12}})});
    case QStyle::SP_FileDialogListView:
        // Each rectangle turns into a closed polygon of its four corners.
        return Of({QRectF(4, 4, 6, 6), QRectF(14, 4, 6, 6), QRectF(4, 14, 6, 6), QRectF(14, 14, 6, 6)});
    case QStyle::SP_FileDialogDetailedView:
        return Of({Line({{4, 6}, {20, 6}}), Line({{4, 12}, {20, 12}}), Line({{4, 18}, {20, 18}})});
    case QStyle::SP_MessageBoxCritical:
        return Of({disc, Line({{8.5, 8.5}, {15.5, 15.5}}), Line({{15.5, 8.5}, {8.5, 15.5}})}, kErrorColor);
    case QStyle::SP_MessageBoxWarning:
        // The triangle ends at the point where it began, which closes its outline.
        return Of(
            {Line({{12, 3.5}, {21.5, 20}, {2.5, 20}, {12, 3.5}}), Line({{12, 9.5}, {12, 14.5}}), dot(17.2)},
            kWarningColor);
    case QStyle::SP_MessageBoxQuestion:
        return Of({disc, dot(17),
                   Line({{9.3, 9.8},
                         {10, 7.9},
                         {12, 7.1},
                         {14, 7.9},
                         {14.7, 9.8},
                         {13.4, 12.1},
                         {12, 13.2},
                         {12, 14.3}})});
    case QStyle::SP_MessageBoxInformation:
        return Of({disc, Line({{12, 11}, {12, 16.5}}), dot(7.7)});
    default:
        return {};
    }
}
