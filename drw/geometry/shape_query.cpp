/*
 * Gathers lines into one answer: the constructor picks a point or box question, AddFill and
 * AddOutline add to the counts or widen the caller's box, and Answer settles it. Test the object
 * as a bool before the other calls, because without a question the box pointer is null. Call
 * Answer once and last, since it shifts the box in place.
 */
#include "drw/geometry/shape_query.h"

#include <algorithm>

ShapeQuery::ShapeQuery(const DrawQuery* query, bool evenOdd) : evenOdd_(evenOdd) {
    if (!query || !query->data)
        return;
    if (query->type == kDrawQueryPoint) {
        point_ = *static_cast<const DrawPoint*>(query->data);
    } else if (query->type == kDrawQueryBox) {
        // The box starts inside out, so that the first point sets all four sides. It stays the
        // caller's and must live until Answer.
        box_ = static_cast<DrawBox*>(query->data);
        *box_ = {1e30, 1e30, -1e30, -1e30};
    } else {
        return;
    }
    type_ = query->type;
}

ClipBox ShapeQuery::View(int32_t unitSize) const {
    if (type_ == kDrawQueryPoint)
        return {point_.x / unitSize, point_.x / unitSize, point_.y / unitSize, point_.y / unitSize};
    return {-1e30, 1e30, -1e30, 1e30};
}

void ShapeQuery::AddFill(const ShapeLines& lines, int32_t unitSize) {
    if (type_ == kDrawQueryPoint) {
        fillCount_ += CountAtPoint(lines, unitSize);
    } else {
        WidenBox(lines, unitSize);
    }
}

void ShapeQuery::AddOutline(const ShapeLines& lines, int32_t unitSize) {
    if (type_ == kDrawQueryPoint) {
        // Kept apart from the fill count, where an outline's weight could cancel the fill's.
        isOnOutline_ |= CountAtPoint(lines, unitSize) != 0;
    } else {
        WidenBox(lines, unitSize);
    }
}

int32_t ShapeQuery::Answer(const DrawCanvasDesc& canvas) {
    // A count of 2 is outside under the even-odd rule and inside otherwise.
    if (type_ == kDrawQueryPoint)
        return isOnOutline_ || (evenOdd_ ? fillCount_ & 1 : fillCount_ != 0);
    const bool isEmpty = !(box_->xmin < box_->xmax && box_->ymin < box_->ymax);
    box_->xmin += canvas.x;
    box_->xmax += canvas.x;
    box_->ymin += canvas.y;
    box_->ymax += canvas.y;
    return !isEmpty;
}

// Adds up the lines that cross the point's row at or left of it. The lower end of a line is not part of it.
int32_t ShapeQuery::CountAtPoint(const ShapeLines& lines, int32_t unitSize) const {
    const DrawPoint p = {point_.x / unitSize, point_.y / unitSize};
    int32_t count = 0;
    for (const ShapeLine& line : lines) {
        const DrawPoint& a = line.from;
        const DrawPoint& b = line.to;
        // A corner between two descending lines counts once, and level lines are skipped, so the
        // division below is never by 0.
        if (!(std::min(a.y, b.y) <= p.y && p.y < std::max(a.y, b.y)))
            continue;
        // From (0, 0) to (4, 8) the line crosses row 4 at x = 2, so it counts for the point (3,
        // 4).
        if (a.x + (p.y - a.y) * (b.x - a.x) / (b.y - a.y) <= p.x)
            count += a.y < b.y ? line.weight : -line.weight;
    }
    return count;
}

void ShapeQuery::WidenBox(const ShapeLines& lines, int32_t unitSize) {
    for (const ShapeLine& line : lines)
        for (const DrawPoint& p : {line.from, line.to}) {
            box_->xmin = std::min(box_->xmin, unitSize * p.x);
            box_->xmax = std::max(box_->xmax, unitSize * p.x);
            box_->ymin = std::min(box_->ymin, unitSize * p.y);
            box_->ymax = std::max(box_->ymax, unitSize * p.y);
        }
}
