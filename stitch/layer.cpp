/*
 * Creates layers, each an image with a mask of the pixels it covers, and copies covered pixels
 * from one to another. Both layers have a place in common coordinates, from which Paste derives
 * the positions in each.
 */
#include "stitch/layer.h"

#include "stitch/parallel.h"

#include <cstring>

int Layer::Create(const RECT& place, COLORREF colour) {
    if (IsEmpty(place) || image.Create(RectWidth(place), RectHeight(place)) || image.FillColor(colour) ||
        image.Lock())
        return kStitchNoMemory;
    mask = CoverageMask(RectWidth(place), RectHeight(place));
    mask.place = place;
    return 0;
}

// Sets the bits from one index up to, not including, the other, lowest bit first. From 3 to 20,
// bits 3 to 7 are set singly, 8 to 15 as a whole byte, and 16 to 19 singly.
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

void Paste(const Layer& source, const RECT& region, Layer& target) {
    const RECT area = Intersection(Intersection(region, source.Place()), target.Place());
    const RECT &from = source.Place(), &to = target.Place();
    constexpr int kRows = 32;
    // Blocks share no rows, so no two write the same pixels. 70 rows make 3 blocks, the last with
    // 6 rows.
    ParallelFor((RectHeight(area) + kRows - 1) / kRows, [&](int block) {
        const int first = area.top + block * kRows, last = std::min<int>(first + kRows, area.bottom);
        for (int y = first; y < last; y++) {
            uint8_t* covered = target.mask.Row(y - to.top);
            ForEachRun(source.mask.Row(y - from.top), area.left - from.left, area.right - from.left,
                       [&](int start, int end) {
                           const int x = start + from.left;
                           std::memcpy(target.Pixel(x, y), source.Pixel(x, y), 3 * size_t(end - start));
                           SetRun(covered, x - to.left, x - to.left + end - start);
                       });
        }
    });
}
