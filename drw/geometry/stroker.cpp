#include "drw/geometry/stroker.h"

#include "drw/geometry/matrices.h"
#include "drw/geometry/normals.h"

#include <cmath>

namespace {

constexpr size_t kNone = SIZE_MAX;
constexpr double kEndless = 1e300;
constexpr ClipBox kEverything = {-kEndless, kEndless, -kEndless, kEndless};
constexpr int32_t kMostHalvings = 12; // enough for curves a million pixels wide

// What rounding leaves between two points that were meant to be one has no direction that a pen could follow.
bool IsDust(DrawPoint from, DrawPoint to) {
    constexpr double kDust = 1e-6;
    return std::abs(to.x - from.x) < kDust && std::abs(to.y - from.y) < kDust;
}

bool IsSame(DrawPoint a, DrawPoint b) {
    return a.x == b.x && a.y == b.y;
}

double Cross(DrawPoint a, DrawPoint b) {
    return a.x * b.y - a.y * b.x;
}

double Dot(DrawPoint a, DrawPoint b) {
    return a.x * b.x + a.y * b.y;
}

} // namespace

void Stroker::Dashes::Next() {
    used = 0;
    if (++index >= count)
        index = 1;
}

void Stroker::Dashes::Skip(double length) {
    if (!table || !(length > 0))
        return;
    length = std::fmod(length, table[0]);
    while (length >= table[index] - used) {
        length -= table[index] - used;
        Next();
    }
    used += length;
}

void Stroker::SetSpace(const DrawMatrix& linear, int32_t pixelsPerUnit) {
    linear_ = inverse_ = linear;
    hasSpace_ = InvertLinearPart(inverse_);
    for (const DrawMatrix& m : {linear_, inverse_})
        hasSpace_ &= std::isfinite(m.a) && std::isfinite(m.b) && std::isfinite(m.c) && std::isfinite(m.d);
    pixelsPerUnit_ = pixelsPerUnit;
    pixels_ = pixelsPerUnit * std::sqrt(std::abs(linear.a * linear.d - linear.b * linear.c));
}

void Stroker::SetPen(const DrawPen* pen, ShapeLines* outline) {
    pen_ = pen;
    outline_ = outline;
}

void Stroker::MoveTo(DrawPoint point) {
    at_ = point;
    isFirst_ = true;
}

void Stroker::StartDashes() {
    dashes_ = {};
    if (pen_->dashCount > 1) {
        dashes_.table = pen_->dashes;
        dashes_.count = pen_->dashCount;
        const double into = std::fmod(pen_->dashOffset, pen_->dashes[0]);
        dashes_.Skip(into < 0 ? into + pen_->dashes[0] : into);
    }
}

void Stroker::LineTo(DrawPoint point) {
    if (IsDust(at_, point))
        return;
    const DrawPoint direction = InPenSpace(at_, point);
    Enter(direction);
    DrawPiece(at_, point, false);
    Leave(point, direction);
}

template <size_t size>
void Stroker::CurveTo(const Curve<size>& curve) {
    std::array<DrawPoint, size - 1> legs;
    size_t legCount = 0;
    for (size_t i = 1; i < size; i++)
        if (!IsDust(curve[i - 1], curve[i]))
            legs[legCount++] = InPenSpace(curve[i - 1], curve[i]);
    if (legCount == 0)
        return;
    const DrawPoint lastLeg = legs[legCount - 1];
    Enter(legs.front());

    // The outer side of the stroke has to be smooth, too: it turns as far as the curve itself, but on a
    // greater radius.
    double turn = 0;
    for (size_t i = 1; i < legCount; i++) {
        const DrawPoint before = Normal(legs[i - 1], 1), after = Normal(legs[i], 1);
        turn += std::hypot(after.x - before.x, after.y - before.y);
    }
    const double swing = pixels_ * HalfWidth() * turn * turn / 3;
    const int32_t halvings = HalvingsOf(std::max(pixelsPerUnit_ * Pull(curve), swing));

    DrawPoint from = at_;
    // Dashes need the length of what can't be seen, too.
    Flatten(dashes_.table ? kEverything : WithinReach(), curve, std::min(halvings, kMostHalvings),
            [&](DrawPoint to) {
                DrawPiece(from, to, true);
                from = to;
            });
    // The last line may still lead ahead where the curve has just turned back. A round cap belongs to both.
    if (const DrawPoint normal = Normal(lastLeg, HalfWidth());
        isOpen_ && !(pen_->cap == kDrawCapRound && RoundTip(curve.back(), normal)))
        Pivot(curve.back(), normal, kEndless);
    Leave(curve.back(), lastLeg);
}
template void Stroker::CurveTo(const Curve<3>&);
template void Stroker::CurveTo(const Curve<4>&);

void Stroker::Finish(bool closed) {
    if (isOpen_ && startIsPending_ && closed) {
        const Joint joint = Join(at_, direction_, startDirection_);
        AdvanceRight(joint.rightEnd);
        AdvanceLeft(joint.leftEnd);
        (*outline_)[firstRight_].from = joint.rightStart;
        (*outline_)[firstLeft_].to = joint.leftStart;
        isOpen_ = startIsPending_ = false;
    }
    if (isOpen_)
        Close(at_, Normal(direction_, HalfWidth()));
    if (startIsPending_)
        Cap(pen_->cap, start_, Normal(startDirection_, HalfWidth()), -1);
    startIsPending_ = false;
    isFirst_ = true;
}

DrawPoint Stroker::Offset(DrawPoint p, DrawPoint offset, double times) const {
    return {p.x + times * (linear_.a * offset.x + linear_.b * offset.y),
            p.y + times * (linear_.c * offset.x + linear_.d * offset.y)};
}

DrawPoint Stroker::InPenSpace(DrawPoint from, DrawPoint to) const {
    const double dx = to.x - from.x, dy = to.y - from.y;
    return {inverse_.a * dx + inverse_.b * dy, inverse_.c * dx + inverse_.d * dy};
}

void Stroker::Add(DrawPoint from, DrawPoint to) {
    if (!IsSame(from, to))
        outline_->push_back({from, to, 1});
}

// Cut at its highest or lowest point, if that lies between its ends.
void Stroker::AddCurve(DrawPoint from, DrawPoint control, DrawPoint to) {
    if ((control.y < from.y) != (control.y < to.y) || control.y == from.y || control.y == to.y)
        return AddMonotone({from, control, to});
    const double t = (from.y - control.y) / (from.y + to.y - 2 * control.y);
    const auto between = [t](DrawPoint a, DrawPoint b) {
        return DrawPoint{a.x + t * (b.x - a.x), a.y + t * (b.y - a.y)};
    };
    const DrawPoint first = between(from, control), second = between(control, to);
    const DrawPoint top = between(first, second);
    AddMonotone({from, first, top});
    AddMonotone({top, second, to});
}

void Stroker::AddMonotone(const Curve<3>& curve) {
    DrawPoint from = curve[0];
    constexpr int32_t kMost = 7; // enough for pens 20,000 pixels wide
    Flatten(view_, curve, std::min(HalvingsOf(Pull(curve)), kMost), [&](DrawPoint to) {
        Add(from, to);
        from = to;
    });
}

void Stroker::AdvanceRight(DrawPoint to) {
    if (startIsPending_ && firstRight_ == kNone) {
        outline_->push_back({right_, to, 1});
        firstRight_ = outline_->size() - 1;
    } else {
        Add(right_, to);
    }
    right_ = to;
}

void Stroker::AdvanceLeft(DrawPoint to) {
    if (startIsPending_ && firstLeft_ == kNone) {
        outline_->push_back({to, left_, 1});
        firstLeft_ = outline_->size() - 1;
    } else {
        Add(to, left_);
    }
    left_ = to;
}

// Leads from the left to the right side at the start of a dash, and back at its end.
void Stroker::Cap(uint16_t shape, DrawPoint point, DrawPoint normal, double forwards) {
    const DrawPoint ahead = {forwards * normal.y, -forwards * normal.x};
    const DrawPoint first = Offset(point, normal, forwards), last = Offset(point, normal, -forwards);
    const DrawPoint firstCorner = Offset(first, ahead), lastCorner = Offset(last, ahead);
    switch (shape) {
    case kDrawCapRound: {
        const DrawPoint tip = Offset(point, ahead);
        AddCurve(first, firstCorner, tip);
        AddCurve(tip, lastCorner, last);
        break;
    }
    case kDrawCapSquare:
        Add(first, firstCorner);
        Add(firstCorner, lastCorner);
        Add(lastCorner, last);
        break;
    default:
        Add(first, last);
    }
}

// `before` and `after` are the directions of both pieces.
Stroker::Joint Stroker::Join(DrawPoint point, DrawPoint before, DrawPoint after) {
    const double half = HalfWidth();
    const DrawPoint n1 = Normal(before, 1), n2 = Normal(after, 1);
    const DrawPoint end = Normal(before, half), start = Normal(after, half);
    Joint joint = {Offset(point, end), Offset(point, end, -1), Offset(point, start),
                   Offset(point, start, -1)};
    const double turn = Cross(n1, n2); // above 0 to the right
    const bool isSharp = std::abs(turn) > 0.0625 || Dot(n1, n2) < 0;

    if (isSharp && pen_->join != kDrawJoinMiter && pen_->join != kDrawJoinBevel) {
        const uint16_t shape = pen_->join == kDrawJoinRound ? uint16_t(kDrawCapRound) : pen_->cap;
        Cap(shape, point, end, 1);
        Cap(shape, point, start, -1);
        return joint;
    }
    if (pen_->join == kDrawJoinMiter && std::abs(turn) > 0.0625 && pen_->miterLimit > 0) {
        const DrawPoint middle = {(n1.x + n2.x) / 2, (n1.y + n2.y) / 2};
        const double stretch = half / Dot(middle, middle);
        const DrawPoint tip = {middle.x * stretch, middle.y * stretch};
        const DrawPoint beyond = {tip.x - half * middle.x, tip.y - half * middle.y};
        const double limit = pen_->miterLimit;
        if (std::abs(tip.x) <= limit && std::abs(tip.y) <= limit && std::hypot(beyond.x, beyond.y) <= limit) {
            if (turn > 0) {
                joint.leftEnd = joint.leftStart = Offset(point, tip, -1);
            } else {
                joint.rightEnd = joint.rightStart = Offset(point, tip);
            }
        }
    }
    // The inner side goes through the point itself: the direct way would cut a hole into pieces that are
    // shorter than the pen is wide.
    if (turn > 0) {
        Add(joint.rightEnd, point);
        Add(point, joint.rightStart);
        Add(joint.leftStart, joint.leftEnd);
    } else {
        Add(joint.leftStart, point);
        Add(point, joint.leftEnd);
        Add(joint.rightEnd, joint.rightStart);
    }
    return joint;
}

void Stroker::Open(DrawPoint point, DrawPoint normal) {
    isOpen_ = true;
    right_ = Offset(point, normal);
    left_ = Offset(point, normal, -1);
    lastNormal_ = normal;
    lastLength_ = kEndless;
}

void Stroker::Close(DrawPoint point, DrawPoint normal) {
    AdvanceRight(Offset(point, normal));
    AdvanceLeft(Offset(point, normal, -1));
    Cap(pen_->cap, point, normal, 1);
    isOpen_ = false;
}

// A piece of the path begins: its outline goes on from the last piece, or starts here.
void Stroker::Enter(DrawPoint direction) {
    if (isFirst_)
        StartDashes();
    const DrawPoint normal = Normal(direction, HalfWidth());
    if (isOpen_) {
        const Joint joint = Join(at_, direction_, direction);
        AdvanceRight(joint.rightEnd);
        AdvanceLeft(joint.leftEnd);
        Open(at_, normal);
        right_ = joint.rightStart;
        left_ = joint.leftStart;
    } else if (dashes_.IsDrawn()) {
        Open(at_, normal);
        if (isFirst_) {
            startIsPending_ = true;
            start_ = at_;
            startDirection_ = direction;
            firstRight_ = firstLeft_ = kNone;
        } else {
            Cap(pen_->cap, at_, normal, -1);
        }
    }
    isFirst_ = false;
}

void Stroker::Leave(DrawPoint point, DrawPoint direction) {
    at_ = point;
    direction_ = direction;
}

// On the inner side of a turn the way back goes through the point itself where the pieces are shorter than
// the pen swings: the direct way would cut a hole into them.
void Stroker::Pivot(DrawPoint point, DrawPoint normal, double length) {
    const double turn = Cross(lastNormal_, normal);
    if (std::abs(turn) > HalfWidth() * std::min(length, lastLength_))
        turn > 0 ? AdvanceRight(point) : AdvanceLeft(point);
}

// Where a curve has a tip, so has the pen. Answers false where it has none.
bool Stroker::RoundTip(DrawPoint point, DrawPoint normal) {
    const double half = HalfWidth();
    if (pixels_ * (half - Dot(lastNormal_, normal) / half) <= 1 || IsEndless())
        return false;
    AdvanceRight(Offset(point, lastNormal_));
    AdvanceLeft(Offset(point, lastNormal_, -1));
    Cap(kDrawCapRound, point, lastNormal_, 1);
    Open(point, normal);
    Cap(kDrawCapRound, point, normal, -1);
    return true;
}

// Both sides swing round to the normal of the next line of a curve.
void Stroker::Turn(DrawPoint point, DrawPoint normal, double length) {
    if (RoundTip(point, normal))
        return;
    Pivot(point, normal, length);
    AdvanceRight(Offset(point, normal));
    AdvanceLeft(Offset(point, normal, -1));
}

// The sides of a line are drawn when its end is known, those of the lines of a curve at once.
void Stroker::DrawPiece(DrawPoint from, DrawPoint to, bool isCurve) {
    const DrawPoint direction = InPenSpace(from, to);
    if (direction.x == 0 && direction.y == 0)
        return;
    const DrawPoint normal = Normal(direction, HalfWidth());
    if (!dashes_.table && !isCurve)
        return;
    const double length = std::hypot(direction.x, direction.y);
    if (isOpen_ && isCurve)
        Turn(from, normal, length);
    if (dashes_.table)
        DrawDashes(from, to, normal, length);
    if (isOpen_ && isCurve) {
        AdvanceRight(Offset(to, normal));
        AdvanceLeft(Offset(to, normal, -1));
    }
    lastNormal_ = normal;
    lastLength_ = length;
}

void Stroker::DrawDashes(DrawPoint from, DrawPoint to, DrawPoint normal, double length) {
    const auto pointAt = [&](double at) {
        const double t = at / length;
        return DrawPoint{from.x + t * (to.x - from.x), from.y + t * (to.y - from.y)};
    };
    const auto [begin, end] = VisiblePart(from, to);
    double at = begin * length;
    if (at > 0) {
        if (isOpen_)
            Close(from, normal);
        dashes_.Skip(at);
    }
    const double dust = 1e-9 * length; // what rounding leaves of the length is no dash
    const double stop = end * length - dust;
    while (at < stop) {
        if (IsEndless()) {
            dashes_ = {};
            if (!isOpen_)
                Open(pointAt(at), normal), Cap(pen_->cap, pointAt(at), normal, -1);
            return;
        }
        const bool isDrawn = dashes_.IsDrawn();
        if (isDrawn && !isOpen_) {
            Open(pointAt(at), normal);
            Cap(pen_->cap, pointAt(at), normal, -1);
        }
        const double rest = dashes_.table[dashes_.index] - dashes_.used;
        if (rest > length - at + dust) {
            dashes_.used += length - at;
            return;
        }
        at += rest;
        if (isDrawn)
            Close(pointAt(at), normal);
        dashes_.Next();
    }
    if (end < 1 && at < length) {
        if (isOpen_)
            Close(pointAt(at), normal);
        dashes_.Skip(length - at);
    }
}

// Where the pen can reach the view from.
ClipBox Stroker::WithinReach() const {
    const double reach = 2 * std::max(HalfWidth(), pen_->miterLimit);
    const double across = reach * (std::abs(linear_.a) + std::abs(linear_.b));
    const double down = reach * (std::abs(linear_.c) + std::abs(linear_.d));
    return {view_.xmin - across, view_.xmax + across, view_.ymin - down, view_.ymax + down};
}

// The part of a line that lies within reach, from 0 to 1.
std::pair<double, double> Stroker::VisiblePart(DrawPoint from, DrawPoint to) const {
    const ClipBox box = WithinReach();
    double begin = 0, end = 1;
    const auto cut = [&](double start, double way, double low, double high) {
        if (way == 0) {
            if (start < low || start > high)
                end = begin;
            return;
        }
        const double first = (low - start) / way, last = (high - start) / way;
        begin = std::max(begin, std::min(first, last));
        end = std::min(end, std::max(first, last));
    };
    cut(from.x, to.x - from.x, box.xmin, box.xmax);
    cut(from.y, to.y - from.y, box.ymin, box.ymax);
    return begin < end ? std::pair(begin, end) : std::pair(1.0, 1.0);
}
