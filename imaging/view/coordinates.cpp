// From one coordinate space to another. Zoomed values are cut towards zero, so that points between zoom steps
// do not come back to where they were.
#include "imaging/view/view.h"

namespace {

// Multiplies in 64 bits before dividing, so the product of two 32-bit numbers fits. With factor 1
// and divisor 2, 5 becomes 2 and comes back as 4, and -3 becomes -1, not -2. The origin comes off
// after the division, so it is in units of the result.
int32_t Scale(int64_t value, int32_t factor, int32_t divisor, int32_t origin = 0) {
    return static_cast<int32_t>((factor == divisor ? value : value * factor / divisor) - origin);
}

// Points may be anywhere; sums that no coordinate can hold wrap around.
POINT Moved(POINT point, int64_t dx, int64_t dy) {
    return {static_cast<int32_t>(point.x + dx), static_cast<int32_t>(point.y + dy)};
}

template <class Object, class Convert>
void ConvertPoints(typename Object::Kind* handle, POINT* points, int32_t count, Convert convert) {
    // Converts in place. An unknown handle, null points or a count below 1 change nothing.
    auto object = Find<Object>(handle);
    for (int32_t i = 0; object && points && i < count; ++i)
        points[i] = convert(*object, points[i]);
}

} // namespace

// The scroll is in zoomed pixels and must be added before the zoom is undone. At 2 to 1 with a
// scroll of 10, view x 4 becomes (4 + 10) / 2 = 7.
POINT CView::ToPicture(POINT point) const {
    return {Scale(int64_t{point.x} + scroll.x, zoom.denominator, zoom.numerator),
            Scale(int64_t{point.y} + scroll.y, zoom.denominator, zoom.numerator)};
}

// The other way round: zoom first, then take the scroll off, so 7 becomes 7 * 2 - 10 = 4.
POINT CView::ToView(POINT point) const {
    return {Scale(point.x, zoom.numerator, zoom.denominator, scroll.x),
            Scale(point.y, zoom.numerator, zoom.denominator, scroll.y)};
}

RECT CView::ToPicture(const RECT& area) const {
    const POINT first = ToPicture(POINT{area.left, area.top}),
                end = ToPicture(POINT{area.right, area.bottom});
    return {first.x, first.y, end.x, end.y};
}

// Both corners are cut like points, so a small rectangle can become empty: at 1 to 4 without
// scroll, 1 to 3 gives 0 to 0.
RECT CView::ToView(const RECT& pictureRect) const {
    const POINT first = ToView(POINT{pictureRect.left, pictureRect.top}),
                end = ToView(POINT{pictureRect.right, pictureRect.bottom});
    return {first.x, first.y, end.x, end.y};
}

// ---- Exports

void zelVPtoPP(ZelView* view, POINT* points, int32_t count) {
    ConvertPoints<CView>(view, points, count,
                         [](const CView& from, POINT point) { return from.ToPicture(point); });
}

void zelPPtoVP(ZelView* view, POINT* points, int32_t count) {
    ConvertPoints<CView>(view, points, count, [](const CView& to, POINT point) { return to.ToView(point); });
}

void zelLPtoPP(ZelLayer* layer, POINT* points, int32_t count) {
    ConvertPoints<CLayer>(layer, points, count, [](const CLayer& from, POINT point) {
        return Moved(point, from.rect.left, from.rect.top);
    });
}

void zelPPtoLP(ZelLayer* layer, POINT* points, int32_t count) {
    ConvertPoints<CLayer>(layer, points, count, [](const CLayer& to, POINT point) {
        // Widened before the sign changes, because the smallest 32-bit number has no positive
        // counterpart.
        return Moved(point, -int64_t{to.rect.left}, -int64_t{to.rect.top});
    });
}

void zelVPtoLP(ZelView* view, ZelLayer* layer, POINT* points, int32_t count) {
    // Both handles are checked before the first step; otherwise an unknown layer would leave the
    // points halfway, in picture coordinates.
    if (!Find<CView>(view) || !Find<CLayer>(layer))
        return;
    zelVPtoPP(view, points, count);
    zelPPtoLP(layer, points, count);
}

void zelLPtoVP(ZelLayer* layer, ZelView* view, POINT* points, int32_t count) {
    // Checked first for the same reason: the points go through picture coordinates in two steps.
    if (!Find<CView>(view) || !Find<CLayer>(layer))
        return;
    zelLPtoPP(layer, points, count);
    zelPPtoVP(view, points, count);
}
