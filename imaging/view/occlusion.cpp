/*
 * Divides an area of the zoomed picture into rectangles and finds for each the highest layer that
 * surely hides all below it, or 0 when there is none. VisibleParts sets aside what lies outside
 * the picture; Split then goes down from the top layer and calls itself for what a covering layer
 * leaves over.
 */
#include "imaging/view/occlusion.h"

#include "imaging/render/layer_blending.h"
#include "imaging/render/stack_drawing.h"

#include <cmath>

namespace {

// A mask, an effect or less than full opacity may let lower layers show through.
bool IsOpaque(const CLayer& layer) {
    return layer.opacity == 255 && !layer.mask && !layer.extraMask && !layer.effect &&
           layer.contentKind != kContentOutline;
}

// What a layer covers for certain: scaling softens its edges.
RECT CoveredBy(const CLayer& layer, ZoomFactor zoom) {
    const double scale = static_cast<double>(zoom.numerator) / zoom.denominator;
    // The margin is 1 at scale 0.5, 2 at 1 and 3 at 2.5. A layer from 0 to 100 at scale 1 thus
    // counts as covering 2 to 98.
    const auto edge = static_cast<int32_t>(std::floor(scale)) + 1;
    // ToSource undoes a zoom, so the swapped fraction applies it.
    const RECT zoomed = ToSource(layer.rect, {zoom.denominator, zoom.numerator});
    return {zoomed.left + edge, zoomed.top + edge, zoomed.right - edge, zoomed.bottom - edge};
}

// Whether every block of an area is there. Nothing is drawn where one is missing.
bool IsWhole(const CLayer& layer, const RECT& pictureRect) {
    const CDataLayer* data = layer.Data();
    bool isWhole = data != nullptr;
    if (data)
        data->ForCellsOf(layer.ToLayer(Intersect(pictureRect, layer.rect)),
                         [&](int32_t cell) { isWhole &= data->BlockAt(cell) != nullptr; });
    return isWhole;
}

// The position is the highest layer still to be tried; those above have been dealt with for this
// area.
void Split(const CView& view, const RECT& area, int32_t position, std::vector<VisiblePart>& parts) {
    if (IsEmpty(area))
        return;
    for (; position > 0; --position) {
        const CLayer* layer = view.Picture()->Layer(position);
        if (!layer || !IsShown(*layer, position, &view.visibility) || !IsOpaque(*layer))
            continue;
        const RECT covered = Intersect(area, CoveredBy(*layer, view.zoom));
        if (IsEmpty(covered) || !IsWhole(*layer, ToSource(covered, view.zoom)))
            continue;
        parts.push_back({covered, position});
        // This layer surely covers nothing of the rest, so the search goes on one below it.
        for (const RECT& rest : Around(area, covered))
            Split(view, rest, position - 1, parts);
        return;
    }
    parts.push_back({area, 0});
}

} // namespace

RECT ZoomedPicture(const CPicture& picture, ZoomFactor zoom) {
    // Rounds up so that a partly covered last pixel counts: 101 pixels at 1 to 2 give 51.
    return {0, 0, static_cast<int32_t>(DivideUp(int64_t{picture.width} * zoom.numerator, zoom.denominator)),
            static_cast<int32_t>(DivideUp(int64_t{picture.height} * zoom.numerator, zoom.denominator))};
}

std::vector<VisiblePart> VisibleParts(const CView& view, const RECT& area) {
    const CPicture& picture = *view.Picture();
    const RECT inside = Intersect(area, ZoomedPicture(picture, view.zoom));
    std::vector<VisiblePart> parts;
    // No layer is looked for outside the picture, so these parts get 0 at once.
    for (const RECT& outside : Around(area, inside))
        if (!IsEmpty(outside))
            parts.push_back({outside, 0});
    Split(view, inside, picture.LayerCount(), parts);
    return parts;
}
