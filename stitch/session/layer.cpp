#include "stitch/session/layer.h"

#include "stitch/session/rows.h"

#include <cstring>

Layer::Layer(const RECT& place, COLORREF colour) {
    if (IsEmpty(place))
        throw CodedError(kStitchNoMemory);
    image.Create(WidthOf(place), HeightOf(place));
    image.Lock();
    image.FillColor(colour);
    mask = CoverageMask(WidthOf(place), HeightOf(place));
    mask.place = place;
}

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

// Calls copy(y, from, to) for each run of covered canvas pixels.
template <class Copy>
static void ForEachCovered(const Layer& source, const RECT& area, Copy copy) {
    const RECT& place = source.Place();
    ForRows(area.top, area.bottom, [&](int y) {
        ForEachRun(source.mask.Row(y - place.top), area.left - place.left, area.right - place.left,
                   [&](int from, int to) { copy(y, from + place.left, to + place.left); });
    });
}

void Paste(const Layer& source, const RECT& region, CImage& target, const RECT& place) {
    const RECT area = Intersect(Intersect(region, source.Place()), place);
    ForEachCovered(source, area, [&](int y, int from, int to) {
        std::memcpy(target.Row(y - place.top) + 3 * (from - place.left), source.Pixel(from, y),
                    3 * size_t(to - from));
    });
}

void Paste(const Layer& source, const RECT& region, Layer& target) {
    const RECT& place = target.Place();
    Paste(source, region, target.image, place);
    const RECT area = Intersect(Intersect(region, source.Place()), place);
    ForEachCovered(source, area, [&](int y, int from, int to) {
        SetRun(target.mask.Row(y - place.top), from - place.left, to - place.left);
    });
}
