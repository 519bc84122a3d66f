// Private: turns the path that a pen follows into the outline that it leaves. Every dash is one closed
// outline that runs with the fill on its right side up the one edge of the pen and down the other, so that
// its inside has a count above 0.
#pragma once

#include "drw/geometry/flatten.h"
#include "drw/geometry/shape_lines.h"

class Stroker {
public:
    // `linear` maps the space in which pens are measured to units; its translation plays no part. Nothing is
    // drawn while it can't be inverted. pixelsPerUnit says how fine curves have to be.
    void SetSpace(const DrawMatrix& linear, int32_t pixelsPerUnit);

    // Dashes that lie wholly outside are skipped. In units.
    void SetView(const ClipBox& view) { view_ = view; }

    // Between two paths: after Finish and before MoveTo. Without a pen nothing is drawn.
    void SetPen(const DrawPen* pen, ShapeLines* outline);
    bool IsDrawing() const { return pen_ && hasSpace_; }

    // All points are in units. MoveTo leaves the pen alone: its owner may free it between two shapes.
    void MoveTo(DrawPoint point);
    void LineTo(DrawPoint point);
    template <size_t size>
    void CurveTo(const Curve<size>& curve); // from the last point

    // Joins the end to the start if the path is closed, and gives them caps if not.
    void Finish(bool closed);

private:
    // Where two pieces meet: the ends of the first and the starts of the second on both sides of the pen.
    struct Joint {
        DrawPoint rightEnd, leftEnd, rightStart, leftStart;
    };
    struct Dashes {
        const double* table = nullptr; // null for a solid line
        int32_t count = 0;
        int32_t index = 1; // odd while drawing
        double used = 0;   // of that entry

        bool IsDrawn() const { return !table || index % 2; }
        void Next();
        void Skip(double length);
    };

    // An outline of more lines comes from a pattern too fine, or a pen too wide, to be seen. From there on
    // dashes are drawn solid and tips of curves flat.
    bool IsEndless() const { return outline_->size() > 1 << 20; }

    DrawPoint Offset(DrawPoint p, DrawPoint offset, double times = 1) const;
    DrawPoint InPenSpace(DrawPoint from, DrawPoint to) const;
    double HalfWidth() const { return pen_->width * 0.5; }

    void Add(DrawPoint from, DrawPoint to);
    void AddCurve(DrawPoint from, DrawPoint control, DrawPoint to);
    void AddMonotone(const Curve<3>& curve);
    void AdvanceRight(DrawPoint to);
    void AdvanceLeft(DrawPoint to);

    void Cap(uint16_t shape, DrawPoint point, DrawPoint normal, double forwards);
    Joint Join(DrawPoint point, DrawPoint before, DrawPoint after);
    void Open(DrawPoint point, DrawPoint normal);
    void Close(DrawPoint point, DrawPoint normal);

    void StartDashes();
    void Enter(DrawPoint direction);
    void Leave(DrawPoint point, DrawPoint direction);
    void Pivot(DrawPoint point, DrawPoint normal, double length);
    bool RoundTip(DrawPoint point, DrawPoint normal);
    void Turn(DrawPoint point, DrawPoint normal, double length);
    void DrawPiece(DrawPoint from, DrawPoint to, bool isCurve);
    void DrawDashes(DrawPoint from, DrawPoint to, DrawPoint normal, double length);
    ClipBox WithinReach() const;
    std::pair<double, double> VisiblePart(DrawPoint from, DrawPoint to) const;

    DrawMatrix linear_;
    DrawMatrix inverse_;
    bool hasSpace_ = true;
    int32_t pixelsPerUnit_ = 1;
    double pixels_ = 1; // in a length of 1 in pen space
    ClipBox view_;

    const DrawPen* pen_ = nullptr;
    ShapeLines* outline_ = nullptr;
    Dashes dashes_;

    DrawPoint at_ = {};
    DrawPoint direction_ = {}; // in which the path arrived there

    bool isOpen_ = false; // a dash is being drawn, and both its sides have come this far:
    DrawPoint right_ = {};
    DrawPoint left_ = {};
    DrawPoint lastNormal_ = {}; // of the piece that led there
    double lastLength_ = 0;

    // The start of a path gets its cap or join at the end, when it is known whether the path is closed.
    bool isFirst_ = true;
    bool startIsPending_ = false;
    DrawPoint start_ = {};
    DrawPoint startDirection_ = {};
    size_t firstRight_ = 0; // the lines of the outline that begin and end at the start
    size_t firstLeft_ = 0;
};
