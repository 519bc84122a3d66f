/*
 * Paints icon drawings and boxes onto 16-bit pictures and cuts these into 8-bit planes. A picture
 * from NewPicture takes its layers in the order of the calls to Draw and the box functions, and
 * CutPicture reads the result. The painting functions open a QPainter of their own and blend with
 * what is there, so they share nothing but the picture. Within one Draw, the pen, the dashes and
 * turned axes last from command to command. CutPicture reads raw 64-bit pixels and so depends on
 * the format that NewPicture chooses.
 */
#include "skin/compiler/drawing.h"

#include <QPainter>
#include <QPainterPath>
#include <algorithm>
#include <optional>

namespace {

QColor ToQt(Color color) {
    return {color.red, color.green, color.blue, color.alpha};
}

// In a picture 20 wide, left 2 and right 3 leave 15. grown moves all sides outwards, or inwards
// when negative: with 1 the area starts at 1 and is 17 wide. Round corners change by the same
// amount, down to 0, while square ones stay square.
QPainterPath PathOf(const QImage& picture, const Box& box, double grown = 0) {
    QPainterPath path;
    const QRectF area(box.left - grown, box.top - grown, picture.width() - box.left - box.right + 2 * grown,
                      picture.height() - box.top - box.bottom + 2 * grown);
    const double corners = box.corners > 0 ? std::max(box.corners + grown, 0.0) : 0;
    path.addRoundedRect(area, corners, corners);
    return path;
}

// One drawing, word by word.
class Drawer {
public:
    Drawer(QPainter& painter, const Definitions& definitions, Pen pen, const Place& place)
        : painter_(painter), definitions_(definitions), pen_(pen), place_(place) {}

    void Run(const std::vector<Word>& words) {
        std::vector<std::string> command;
        for (const Word& word : words) {
            std::string text = word.text;
            const bool isLast = !text.empty() && text.back() == ';';
            if (isLast)
                text.pop_back();
            if (!text.empty())
                command.push_back(text);
            if (isLast && !command.empty())
                RunOne(std::exchange(command, {}));
        }
        if (!command.empty())
            RunOne(command);
    }

private:
    [[noreturn]] void Fail(const std::string& command) const {
        throw SourceError(place_, "'" + command + "' can't be drawn like this");
    }

    void RunOne(const std::vector<std::string>& command) {
        const std::string& word = command[0];
        if (word == "in" && command.size() == 2) {
            // With a halo the pen keeps its colour, so that all parts merge into one silhouette.
            // The named colour isn't even looked up then.
            if (pen_.halo == 0)
                pen_.color = definitions_.FindColor({command[1]}, place_);
            return;
        }
        if (word == "wide" && command.size() == 2) {
            pen_.width = ReadReal(command[1], place_);
            return;
        }
        if (word == "dashes" && command.size() == 3) {
            drawn_ = ReadReal(command[1], place_);
            free_ = ReadReal(command[2], place_);
            return;
        }
        std::vector<QPointF> points;
        std::vector<double> numbers;
        // A comma makes a point, and the rest are numbers, collected apart. So 'ring 8,8 5' and
        // 'ring 5 8,8' mean the same, and the branches below go by the two counts.
        for (size_t i = 1; i < command.size(); i++) {
            const size_t comma = command[i].find(',');
            if (comma == std::string::npos)
                numbers.push_back(Number(command[i]));
            else
                points.emplace_back(Number(command[i].substr(0, comma)),
                                    Number(command[i].substr(comma + 1)));
        }
        QPainterPath path;
        if ((word == "line" || word == "stitch" || word == "shape" || word == "fill") && points.size() > 1 &&
            numbers.empty()) {
            path.moveTo(points[0]);
            for (size_t i = 1; i < points.size(); i++)
                path.lineTo(points[i]);
            if (word == "shape" || word == "fill")
                path.closeSubpath();
            word == "fill" ? Fill(path) : Stroke(path, word == "stitch");
        } else if (word == "curve" && points.size() == 3 && numbers.empty()) {
            path.moveTo(points[0]);
            path.quadTo(points[1], points[2]);
            Stroke(path);
        } else if ((word == "ring" || word == "dot") && points.size() == 1 && numbers.size() == 1) {
            path.addEllipse(points[0], numbers[0], numbers[0]);
            word == "dot" ? Fill(path) : Stroke(path);
        } else if ((word == "box" || word == "block") && points.size() == 2 && numbers.size() <= 1) {
            const double corners = numbers.empty() ? 0 : numbers[0];
            // The second point is a size, not the opposite corner: 'box 2,3 10,6' reaches from 2,3
            // to 12,9.
            path.addRoundedRect({points[0], QSizeF(points[1].x(), points[1].y())}, corners, corners);
            word == "block" ? Fill(path) : Stroke(path);
        } else if ((word == "arc" || word == "pie") && points.size() == 1 && numbers.size() == 3) {
            const double radius = numbers[0];
            const QRectF circle(points[0].x() - radius, points[0].y() - radius, 2 * radius, 2 * radius);
            // Qt counts the other way round.
            if (word == "pie")
                path.moveTo(points[0]);
            else
                path.arcMoveTo(circle, -numbers[1]);
            // The numbers are radius, first and last angle, in degrees clockwise from three
            // o'clock. 'arc 8,8 6 0 90' starts at 0 and sweeps by -90, down to six o'clock. A
            // pie's path stands at the centre, so arcTo first adds the straight line to the start
            // of the arc.
            path.arcTo(circle, -numbers[1], numbers[1] - numbers[2]);
            word == "pie" ? Fill(path) : Stroke(path);
        } else if (word == "turn" && points.size() == 1 && numbers.size() == 1) {
            // Moves the point to the origin, turns and moves back, so the point itself stays in
            // place. Later commands are turned as well, and another turn adds to this one.
            painter_.translate(points[0]);
            painter_.rotate(numbers[0]);
            painter_.translate(-points[0]);
        } else {
            Fail(word);
        }
    }

    double Number(const std::string& text) const {
        return ReadReal(text.starts_with('.') ? "0" + text : text, place_);
    }

    void Fill(const QPainterPath& path) {
        painter_.fillPath(path, ToQt(pen_.color));
        // Half of a stroke falls inside the shape, so it takes twice the halo to widen the shape
        // by one.
        if (pen_.halo > 0)
            painter_.strokePath(
                path, {ToQt(pen_.color), 2 * pen_.halo, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin});
    }

    void Stroke(const QPainterPath& path, bool isDashed = false) {
        QPen pen(ToQt(pen_.color), pen_.width + 2 * pen_.halo, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin);
        if (isDashed) {
            // Round caps would reach into the gaps. Qt measures dashes in pen widths, hence the
            // division: without a halo, 2.2 at width 1.5 is about 1.47 widths.
            pen.setCapStyle(Qt::FlatCap);
            pen.setDashPattern({drawn_ / pen_.width, free_ / pen_.width});
        }
        painter_.strokePath(path, pen);
    }

    QPainter& painter_;
    const Definitions& definitions_;
    Pen pen_;
    const Place& place_;
    double drawn_ = 2.2, free_ = 1.6; // of dashed lines
};

} // namespace

// 16 bits a channel, so that colours come back whole from under their transparency.
QImage NewPicture(int width, int height) {
    QImage picture(width, height, QImage::Format_RGBA64_Premultiplied);
    picture.fill(Qt::transparent);
    return picture;
}

void Draw(QImage& picture, const Definitions& definitions, const std::vector<Word>& words, double scale,
          Pen pen, const Place& place) {
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.scale(scale, scale);
    Drawer(painter, definitions, pen, place).Run(words);
}

void FillBox(QImage& picture, const Box& box, Color top, Color bottom) {
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    QLinearGradient gradient(0, box.top, 0, picture.height() - box.bottom);
    gradient.setColorAt(0, ToQt(top));
    gradient.setColorAt(1, ToQt(bottom));
    painter.fillPath(PathOf(picture, box), top == bottom ? QBrush(ToQt(top)) : QBrush(gradient));
}

void FillBox(QImage& picture, const Box& box, Color color) {
    FillBox(picture, box, color, color);
}

void OutlineBox(QImage& picture, const Box& box, Color color, double width) {
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    const QPainterPath inside = PathOf(picture, box, -width);
    painter.fillPath(PathOf(picture, box).subtracted(inside), ToQt(color));
}

void ShadeBox(QImage& picture, const Box& box, Color color, int width) {
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    QColor part = ToQt(color);
    // The layers add up. With width 4 they reach 3.5, 2.5, 1.5 and 0.5 beyond the box, at a
    // quarter of the alpha: next to the edge all four overlap, farthest out one is left. They
    // cover the box itself too, so what stands on the shade is painted later. width must be above
    // 0.
    part.setAlphaF(part.alphaF() / static_cast<float>(width));
    for (int grown = width; grown > 0; grown--)
        painter.fillPath(PathOf(picture, box, grown - 0.5), part);
}

// Scaling mixes the colours of transparent pixels into their neighbours.
static std::optional<QRgba64> ShownAtOrBeside(const QImage& picture, int x, int y) {
    for (const int dy : {0, -1, 1})
        for (const int dx : {0, -1, 1}) {
            if (!picture.valid(x + dx, y + dy))
                continue;
            const QRgba64 pixel = reinterpret_cast<const QRgba64*>(picture.constScanLine(y + dy))[x + dx];
            // An alpha that rounds to 0 in 8 bits counts as not showing. Premultiplied colours are
            // darkened by their alpha, which is undone here because the planes keep colour and
            // alpha apart.
            if (pixel.alpha8())
                return pixel.unpremultiplied();
        }
    return std::nullopt;
}

Planes CutPicture(const QImage& picture, int left, int top, int width, int height) {
    Planes planes;
    planes.width = width;
    planes.height = height;
    // Where nothing shows, the colour goes on, which packs well.
    QRgba64 color = QRgba64::fromRgba64(0);
    for (int y = top; y < top + height; y++) {
        const auto* row = reinterpret_cast<const QRgba64*>(picture.constScanLine(y));
        for (int x = left; x < left + width; x++) {
            // The colour may come from a neighbour, even one outside the area, but alpha is the
            // pixel's own. If only pixel 3 shows and is red, pixel 4 takes red from beside it and
            // pixel 5 from the round before. This goes on across the ends of rows.
            color = ShownAtOrBeside(picture, x, y).value_or(color);
            planes.red += static_cast<char>(color.red8());
            planes.green += static_cast<char>(color.green8());
            planes.blue += static_cast<char>(color.blue8());
            planes.alpha += static_cast<char>(row[x].alpha8());
        }
    }
    return planes;
}
