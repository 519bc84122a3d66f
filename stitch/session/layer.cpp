/*
 * Makes layers and copies covered pixels from one to another. Both public forms of Paste end in
 * the private one, which clips the region to both places and copies each row run by run. Regions
 * and places are in canvas coordinates, and each access to a row subtracts the corner of the
 * picture it belongs to.
 */
#include "stitch/session/layer.h"

#include "stitch/session/rows.h"

#include <cstring>

Layer::Layer(const RECT& place, COLORREF colour) {
    if (IsEmpty(place))
        throw CodedError(kStitchNoMemory);
    image.Create(WidthOf(place), HeightOf(place));
    image.FillColor(colour);
    mask = CoverageMask(WidthOf(place), HeightOf(place));
    mask.place = place;
}

// Single bits up to a byte's edge, then whole bytes, then the rest: 3 to 21 sets bits 3 to 7, one
// byte, and bits 16 to 20. Bits outside the run keep their values.
void SetRun(uint8_t* bits, int from, int to) {
    for (; from < to && from & 7; from++)
        bits[from >> 3] |= static_cast<uint8_t>(1 << (from & 7));
    if (const int whole = (to - from) >> 3; whole > 0) {
        std::memset(bits + (from >> 3), 0xFF, whole);
        from += 8 * whole;
    }
    for (; from < to; from++)
        bits[from >> 3] |= static_cast<uint8_t>(1 << (from & 7));
}

static void Paste(const Layer& source, const RECT& region, CImage& target, const RECT& place,
                  CoverageMask* mask) {
    const RECT& held = source.Place();
    const RECT area = Intersect(Intersect(region, held), place);
    ForRows(area.top, area.bottom, [&](int y) {
        // The mask counts columns from the layer's own left edge.
        ForEachRun(source.mask.Row(y - held.top), area.left - held.left, area.right - held.left,
                   [&](int from, int to) {
                       // With the source at 100 and the target at 40, column 5 of the source is
                       // column 65 of the target.
                       const int at = from + held.left - place.left;
                       std::memcpy(target.Row(y - place.top) + 3 * at, source.Pixel(from + held.left, y),
                                   3 * size_t(to - from));
                       // Only what was copied is marked, so the target's earlier coverage remains.
                       if (mask)
                           SetRun(mask->Row(y - place.top), at, at + to - from);
                   });
    });
}

void Paste(const Layer& source, const RECT& region, CImage& target, const RECT& place) {
    Paste(source, region, target, place, nullptr);
}

void Paste(const Layer& source, const RECT& region, Layer& target) {
    Paste(source, region, target.image, target.Place(), &target.mask);
}
