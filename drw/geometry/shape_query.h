// Private: answers a question about a shape from the lines that would be painted.
#pragma once

#include "drw/geometry/shape_lines.h"
#include "drw/pixels/canvas.h"

#include <optional>

class ShapeQuery {
public:
    // Null, or a question without data or of no known type, asks nothing.
    ShapeQuery(const DrawQuery* query, bool evenOdd);

    explicit operator bool() const { return type_ != 0; }

    // What of a dashed line plays a part in the answer, in units.
    ClipBox View(int32_t unitSize) const;

    void AddFill(const ShapeLines& lines, int32_t unitSize);
    void AddOutline(const ShapeLines& lines, int32_t unitSize);

    // 1 when the shape covers the point, or when its box is not empty. The box ends up in canvas coordinates.
    int32_t Answer(const DrawCanvasDesc& canvas);

private:
    int32_t CountAtPoint(const ShapeLines& lines, int32_t unitSize) const;
    void WidenBox(const ShapeLines& lines, int32_t unitSize);

    int32_t type_ = 0;
    bool evenOdd_;
    DrawPoint point_ = {};
    DrawBox* box_ = nullptr;
    int32_t fillCount_ = 0;
    bool isOnOutline_ = false;
};
