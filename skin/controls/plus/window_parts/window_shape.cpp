/*
 * Takes a mask apart into four corners and puts them together again around a window of another
 * size. Build scans from the middle of the mask to find where its straight edges end, and stores
 * for each corner three polygon points and the pixel rows of the corner box. MadeRegion sets these
 * at the corners of the window, joins the points into one polygon and adds the rows. The region is
 * made once and then kept, so mask, size and origin have to arrive before it is first asked for.
 */
#include "skin/controls/plus/window_parts/window_shape.h"

#include "platform/rects.h"

#include <vector>

namespace {

// From this size on, the middle pixel has neighbours on all sides within the mask.
constexpr int kSmallestMask = 4;
constexpr POINT kLeft = {-1, 0}, kUp = {0, -1}, kRight = {1, 0}, kDown = {0, 1};

// 0 outside.
int ValueAt(const PixelSpan& mask, int32_t x, int32_t y) {
    if (!Contains(RectAt({}, mask.size), {x, y}))
        return 0;
    // Without pixels the mask has one value throughout, of which the low byte counts.
    return mask.pixels ? mask.pixels[y * mask.stride + x] : static_cast<uint8_t>(mask.value);
}

// The last pixel up to which the line and its two neighbours stay as they are at the start. At the right and
// below it ends one pixel before the border, which is where a full mask gives the whole window.
POINT Scan(const PixelSpan& mask, POINT start, POINT step) {
    // The neighbours lie across the direction of the step: above and below for a step to the side,
    // left and right for one up or down.
    const auto cross = [&](POINT at) {
        return std::array{ValueAt(mask, at.x - step.y, at.y - step.x), ValueAt(mask, at.x, at.y),
                          ValueAt(mask, at.x + step.y, at.y + step.x)};
    };
    const RECT reach = {0, 0, mask.size.cx - 1, mask.size.cy - 1};
    for (POINT at = start;;) {
        const POINT next = {at.x + step.x, at.y + step.y};
        if (!Contains(reach, next) || cross(next) != cross(start))
            return at;
        at = next;
    }
}

// For each row of the box, the first run of the window's pixels that is met from the outer side.
ObjectRef RowsOf(const PixelSpan& mask, const RECT& box, bool isLeftCorner) {
    const int32_t width = std::max(WidthOf(box), 0);
    std::vector<RegionRow> rows;
    for (int32_t y = box.top; y < box.bottom; y++) {
        const auto isSet = [&](int32_t i) {
            return ValueAt(mask, isLeftCorner ? box.left + i : box.right - 1 - i, y);
        };
        // Counted from the outer side, which for a right corner means from the right.
        int32_t first = 0;
        while (first < width && !isSet(first))
            first++;
        int32_t end = first;
        while (end < width && isSet(end))
            end++;
        // Turns the count from the right back into one from the left: in a box 2 wide, a run from
        // 1 to 2 becomes 0 to 1. Rows without a set pixel are added too, empty, because AddRows
        // finds y by adding up heights.
        rows.push_back(isLeftCorner ? RegionRow{first, end, 1} : RegionRow{width - end, width - first, 1});
    }
    const auto count = static_cast<int32_t>(rows.size());
    // Points into the local rows, so the receiver has to use them during the call, as AddRows
    // does.
    const RegionRowRecord record = {sizeof(record), 1, count, count * int32_t{sizeof(RegionRow)}, {},
                                    rows.data()};
    ObjectRef vector = ObjectRef::New(kClassRegionVector);
    Send(vector, kRegionAddRows, 0, &record);
    return vector;
}

} // namespace

// ---- Region vector

Word RegionVector::Handle(const Call& call) {
    switch (call.message) {
    case kRegionAddRows:
        if (const RegionRowRecord* record = call.B(kRegionAddRows))
            AddRows(*record);
        return 1;
    case kRegionGet:
        return call.Answer(kRegionGet, region_.Get());
    }
    return call.Base();
}

void RegionVector::AddRows(const RegionRowRecord& record) {
    // Starts at y = 0 on each call, so a second record would lie over the first and not below it.
    for (int32_t i = 0, y = 0; i < record.rowCount; y += record.rows[i++].height) {
        const RegionRow& row = record.rows[i];
        Region added(CreateRectRgn(row.left, y, row.right, y + row.height));
        if (region_)
            CombineRgn(region_.Get(), region_.Get(), added.Get(), RGN_OR);
        else
            region_ = added;
    }
}

// ---- Shape builder

Word ShapeBuilder::Handle(const Call& call) {
    switch (call.message) {
    case kSetSize:
    case kElementSetSpec:
        if (const SIZE* size = call.B(kSetSize))
            size_ = *size;
        return call.message == kSetSize ? call.Base() : Word(1);
    case kElementPlace:
        if (const POINT* origin = call.B(kElementPlace))
            origin_ = *origin;
        return 1;
    case kShapeGetRegion:
        return call.Answer(kShapeGetRegion, MadeRegion());
    case kShapeBuild:
        Build(call.B(kShapeBuild));
        break;
    }
    return call.Base();
}

void ShapeBuilder::Build(ZelObject image) {
    // Without a usable mask the corners keep their zero points and no rows, and MadeRegion gives
    // the plain rectangle of the window.
    if (!image || Send(image, kImageIsColor))
        return;
    PixelSpan pixels = {};
    POINT first = {};
    SpanExtra extra = {};
    PixelAccess access = {&pixels, &first, &extra, kReadPixels};
    Send(image, kImageLock, 0, &access);
    // The size stays zero if the lock fills in nothing, which this turns down as well. The pixels
    // are read only between lock and unlock.
    if (pixels.size.cx >= kSmallestMask && pixels.size.cy >= kSmallestMask)
        Build(pixels);
    Send(image, kImageUnlock, 0, &extra);
}

// From the middle to each edge, and along it to where the corners begin.
void ShapeBuilder::Build(const PixelSpan& mask) {
    const auto [width, height] = mask.size;
    const POINT middle = {width / 2 - 1, height / 2 - 1};
    const POINT left = Scan(mask, middle, kLeft), top = Scan(mask, middle, kUp);
    const POINT right = Scan(mask, middle, kRight), bottom = Scan(mask, middle, kDown);
    // Counts from the right edge, as zero or less: in a mask 12 wide, a scan that ends at x = 10
    // gives 0 and one that ends at 8 gives -2.
    const auto fromRight = [&](POINT point) { return point.x - mask.size.cx + 2; };
    const auto fromBottom = [&](POINT point) { return point.y - mask.size.cy + 2; };

    // Where the straight parts of the two edges end.
    const POINT topLeft = {Scan(mask, top, kLeft).x, Scan(mask, left, kUp).y};
    const POINT topRight = {fromRight(Scan(mask, top, kRight)), Scan(mask, right, kUp).y};
    const POINT bottomRight = {fromRight(Scan(mask, bottom, kRight)), fromBottom(Scan(mask, right, kDown))};
    const POINT bottomLeft = {Scan(mask, bottom, kLeft).x, fromBottom(Scan(mask, left, kDown))};

    // With {3, 3} the points are {0, 3}, {3, 3} and {3, 0}: the polygon leaves the corner out, and
    // the rows of the box from 0 to 4 fill it.
    corners_[kTopLeft] = {{{{left.x, topLeft.y}, topLeft, {topLeft.x, top.y}}},
                          RowsOf(mask, {0, 0, topLeft.x + 1, topLeft.y + 1}, true),
                          {0, 0}};
    // The offset takes the rows, which count from their box, to where that box begins, measured
    // from the window's right edge.
    corners_[kTopRight] = {{{{topRight.x, top.y}, topRight, {fromRight(right), topRight.y}}},
                           RowsOf(mask, {width + topRight.x, 0, width, topRight.y + 1}, false),
                           {topRight.x, 0}};
    corners_[kBottomRight] = {
        {{{fromRight(right), bottomRight.y}, bottomRight, {bottomRight.x, fromBottom(bottom)}}},
        RowsOf(mask, {width + bottomRight.x, height + bottomRight.y, width, height}, false),
        bottomRight};
    corners_[kBottomLeft] = {{{{bottomLeft.x, fromBottom(bottom)}, bottomLeft, {left.x, bottomLeft.y}}},
                             RowsOf(mask, {0, height + bottomLeft.y, bottomLeft.x + 1, height}, true),
                             {0, bottomLeft.y}};
}

HRGN ShapeBuilder::MadeRegion() {
    if (region_)
        return region_.Get();
    const RECT window = RectAt(origin_, size_);
    // In the order of Corner, clockwise, so that the points make one outline without crossings.
    const POINT places[kCorners] = {{window.left, window.top},
                                    {window.right, window.top},
                                    {window.right, window.bottom},
                                    {window.left, window.bottom}};
    std::vector<POINT> polygon;
    for (int corner = 0; corner < kCorners; corner++)
        for (const POINT& point : corners_[corner].points)
            polygon.push_back({places[corner].x + point.x, places[corner].y + point.y});
    region_ = Region(CreatePolygonRgn(polygon.data(), static_cast<int>(polygon.size()), WINDING));

    for (int corner = 0; corner < kCorners; corner++) {
        // The region still belongs to the vector, so it is moved only for the union and then moved
        // back.
        const HRGN rows = Send(corners_[corner].rows, kRegionGet);
        const POINT at = {places[corner].x + corners_[corner].offset.x,
                          places[corner].y + corners_[corner].offset.y};
        // A corner box without height has no rows and therefore no region.
        if (!rows || OffsetRgn(rows, at.x, at.y) == ERROR)
            continue;
        CombineRgn(region_.Get(), region_.Get(), rows, RGN_OR);
        OffsetRgn(rows, -at.x, -at.y);
    }
    return region_.Get();
}
