// Regions over QRegion.
#include "platform/drawing/regions.h"
#include "platform/drawing/drawing_object_private.h"
#include "platform/drawing/pixel_shapes.h"

#include <algorithm>
#include <cstring>
#include <limits>

// Corners may come in either order; the far edges lie outside.
static QRect Box(int left, int top, int right, int bottom) {
    // Both corners of a QRect belong to it, hence the - 1: 10, 10, 0, 0 covers 0 to 9 each way.
    // Equal edges give a width or height of 0, which is empty.
    return QRect(QPoint(std::min(left, right), std::min(top, bottom)),
                 QPoint(std::max(left, right) - 1, std::max(top, bottom) - 1));
}

static QRect Box(const RECT& rectangle) {
    return Box(rectangle.left, rectangle.top, rectangle.right, rectangle.bottom);
}

// An empty set of pixels is kept as an object like any other, so an empty shape is not reported as
// null here.
HRGN MakeRegion(const QRegion& pixels) {
    auto region = std::make_shared<RegionObject>();
    region->pixels = pixels;
    return KeepDrawingObject(std::move(region));
}

// Empty is tested first, since it has no rectangles and would otherwise count as complex.
int RegionKind(const QRegion& pixels) {
    return pixels.isEmpty() ? NULLREGION : pixels.rectCount() == 1 ? SIMPLEREGION : COMPLEXREGION;
}

HRGN CreateRectRgn(int left, int top, int right, int bottom) {
    return MakeRegion(Box(left, top, right, bottom));
}

HRGN CreateRectRgnIndirect(const RECT* rectangle) {
    return rectangle ? MakeRegion(Box(*rectangle)) : nullptr;
}

// Round shapes end one pixel before the right and bottom edges. Callers add 1 to the size of a window for
// that.
HRGN CreateRoundRectRgn(int left, int top, int right, int bottom, int width, int height) {
    // For 0, 0, 21, 13 the box is 0 to 19 by 0 to 11. When nothing is left, RoundedPixels is
    // skipped and the region is empty. The box is its own bounds, so nothing is cut.
    const QRect box = Box(left, top, right, bottom).adjusted(0, 0, -1, -1);
    return MakeRegion(box.isEmpty() ? QRegion() : RoundedPixels(box, QSize(width, height), box));
}

HRGN CreateEllipticRgn(int left, int top, int right, int bottom) {
    // A request of 1 x 1 leaves nothing here and gives an empty region.
    const QRect box = Box(left, top, right, bottom).adjusted(0, 0, -1, -1);
    return MakeRegion(box.isEmpty() ? QRegion() : EllipsePixels(box, box));
}

// Two points are accepted, though they enclose no pixels and give an empty region. Any fill mode
// but WINDING counts as alternate.
HRGN CreatePolygonRgn(const POINT* points, int count, int fillMode) {
    if (!points || count < 2) {
        return nullptr;
    }
    QPolygonF polygon;
    for (int i = 0; i < count; ++i) {
        polygon.append(QPointF(points[i].x, points[i].y));
    }
    const QRect bounds = polygon.boundingRect().toAlignedRect();
    return MakeRegion(
        PolygonPixels({polygon}, fillMode == WINDING ? Qt::WindingFill : Qt::OddEvenFill, bounds));
}

// Replaces the pixels inside the existing object, so the handle stays the same.
BOOL SetRectRgn(HRGN region, int left, int top, int right, int bottom) {
    const auto found = Find<RegionObject>(region);
    if (found) {
        found->pixels = Box(left, top, right, bottom);
    }
    return found != nullptr;
}

int CombineRgn(HRGN target, HRGN first, HRGN second, int mode) {
    const auto result = Find<RegionObject>(target);
    const auto a = Find<RegionObject>(first);
    // With RGN_COPY the second handle is not looked up and may be null; a stands in for it to pass
    // the check.
    const auto b = mode == RGN_COPY ? a : Find<RegionObject>(second);
    if (!result || !a || !b) {
        return ERROR;
    }
    switch (mode) {
    case RGN_AND:
        // The operators build a new region before it is assigned, so the target may be a source as
        // well.
        result->pixels = a->pixels & b->pixels;
        break;
    case RGN_OR:
        result->pixels = a->pixels | b->pixels;
        break;
    case RGN_XOR:
        result->pixels = a->pixels ^ b->pixels;
        break;
    case RGN_DIFF:
        result->pixels = a->pixels - b->pixels;
        break;
    case RGN_COPY:
        result->pixels = a->pixels;
        break;
    default:
        return ERROR;
    }
    return RegionKind(result->pixels);
}

int OffsetRgn(HRGN region, int x, int y) {
    const auto found = Find<RegionObject>(region);
    if (!found) {
        return ERROR;
    }
    found->pixels.translate(x, y);
    return RegionKind(found->pixels);
}

// Turns inclusive ends into open ones: 0 to 9 becomes 0, 10. An empty box becomes all zeros,
// wherever it lay.
RECT ToRecord(const QRect& box) {
    return box.isEmpty() ? RECT{0, 0, 0, 0} : RECT{box.left(), box.top(), box.right() + 1, box.bottom() + 1};
}

int GetRgnBox(HRGN region, RECT* box) {
    const auto found = Find<RegionObject>(region);
    if (!found || !box) {
        return ERROR;
    }
    *box = ToRecord(found->pixels.boundingRect());
    return RegionKind(found->pixels);
}

BOOL RectInRegion(HRGN region, const RECT* rectangle) {
    const auto found = Find<RegionObject>(region);
    return found && rectangle && found->pixels.intersects(Box(*rectangle));
}

BOOL PtInRegion(HRGN region, int x, int y) {
    const auto found = Find<RegionObject>(region);
    return found && found->pixels.contains(QPoint(x, y));
}

// Compares the pixels, not the handles; a handle that is not found equals nothing, not even
// itself.
BOOL EqualRgn(HRGN first, HRGN second) {
    const auto a = Find<RegionObject>(first), b = Find<RegionObject>(second);
    return a && b && a->pixels == b->pixels;
}

DWORD GetRegionData(HRGN region, DWORD size, RGNDATA* data) {
    const auto found = Find<RegionObject>(region);
    if (!found) {
        return 0;
    }
    const auto count = static_cast<DWORD>(found->pixels.rectCount());
    const size_t needed = sizeof(RGNDATAHEADER) + count * sizeof(RECT);
    // Checked before the cast, so a size beyond a DWORD gives 0 and not a cut value.
    if (needed > std::numeric_limits<DWORD>::max()) {
        return 0;
    }
    if (data && size >= needed) {
        data->rdh = {sizeof(RGNDATAHEADER), RDH_RECTANGLES, count, static_cast<DWORD>(count * sizeof(RECT)),
                     ToRecord(found->pixels.boundingRect())};
        char* to = data->Buffer;
        for (const QRect& rectangle : found->pixels) {
            const RECT record = ToRecord(rectangle);
            // Buffer is an array of char without the alignment of a RECT, so each record is copied
            // as bytes.
            std::memcpy(to, &record, sizeof record);
            to += sizeof record;
        }
    }
    // The same size comes back whether or not anything was written; the caller has to compare it
    // with its own.
    return static_cast<DWORD>(needed);
}
