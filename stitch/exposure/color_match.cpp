/*
 * Fits the picture's colours to the canvas where both are covered, then rewrites the picture in
 * place. Small averaged copies of the region first show what moved; the counting of levels skips
 * those marks and burnt-out pixels, and the histograms yield one tone table for each channel. The
 * tables change the covered pixels outside the region too. All comparing must be over before the
 * first pixel is rewritten.
 */
#include "stitch/exposure/color_match.h"

#include "stitch/exposure/exposure_curve.h"
#include "stitch/exposure/moved_things.h"
#include "stitch/session/rows.h"

#include <vector>

namespace {

constexpr int kChannels = 3;
// The sum decides, not each channel: 255, 255, 243 makes 753 and counts as burnt out, 250, 250,
// 250 makes 750 and doesn't.
constexpr int kBurntOut = 3 * 251; // sum of the channels
constexpr int kNearWhite = 32;     // levels

struct Histograms {
    Histogram canvas[kChannels] = {}, picture[kChannels] = {};
};

// What stands in only one of the two. The marks begin at the corner of the region, and are of a level that
// keeps them few.
PixelMarks FindMoved(const Layer& canvas, const Layer& picture, const RECT& area) {
    // Halves the region until its longer side is at most 200 cells: 1000 pixels need level 3,
    // which gives 125.
    constexpr int kLargestSide = 200;
    int level = 0;
    while (std::max(WidthOf(area), HeightOf(area)) >> level > kLargestSide)
        level++;
    PicturesTogether together(WidthOf(area) >> level, HeightOf(area) >> level);
    // From level 2 on a cell is sampled at 4 by 4 points, however large it is: at level 3 it is 8
    // wide and the step is 2.
    const int step = std::max((1 << level) / 4, 1), side = 1 << level;
    const auto isCovered = [](const Layer& layer, int x, int y) {
        return layer.mask.Get(x - layer.Place().left, y - layer.Place().top);
    };
    for (int i = 0; i < together.width * together.height; i++) {
        const int left = area.left + (i % together.width << level),
                  top = area.top + (i / together.width << level);
        int sums[2 * kChannels] = {}, count = 0;
        for (int y = top; y < top + side; y += step)
            for (int x = left; x < left + side; x += step) {
                // Both means come from the same points; a cell without a shared one stays unset.
                if (!isCovered(canvas, x, y) || !isCovered(picture, x, y))
                    continue;
                count++;
                for (int c = 0; c < kChannels; c++) {
                    sums[c] += canvas.Pixel(x, y)[c];
                    sums[kChannels + c] += picture.Pixel(x, y)[c];
                }
            }
        uint8_t means[2 * kChannels];
        for (int c = 0; c < 2 * kChannels && count; c++)
            means[c] = uint8_t(sums[c] / count);
        if (count)
            together.Set(i, means, means + kChannels);
    }
    return FindMovedThings(together, level);
}

void CountRow(const Layer& canvas, const Layer& picture, const RECT& area, const PixelMarks& moved, int y,
              Histograms& counts) {
    const RECT &a = canvas.Place(), &b = picture.Place();
    // Runs of the canvas mask are cut by those of the picture's mask. Each mask counts from its
    // own left edge, so a run passes through the shared coordinates on its way from one to the
    // other.
    ForEachRun(canvas.mask.Row(y - a.top), area.left - a.left, area.right - a.left, [&](int start, int end) {
        const int x0 = start + a.left, x1 = end + a.left;
        ForEachRun(picture.mask.Row(y - b.top), x0 - b.left, x1 - b.left, [&](int from, int to) {
            const uint8_t* p = canvas.Pixel(from + b.left, y);
            const uint8_t* q = picture.Pixel(from + b.left, y);
            for (int i = from; i < to; i++, p += 3, q += 3) {
                if (p[0] + p[1] + p[2] >= kBurntOut || q[0] + q[1] + q[2] >= kBurntOut ||
                    moved.Has(i + b.left - area.left, y - area.top, 0))
                    continue;
#pragma GCC unroll 3
                for (int c = 0; c < kChannels; c++) {
                    counts.canvas[c][p[c]]++;
                    counts.picture[c][q[c]]++;
                }
            }
        });
    });
}

void ApplyTables(const ToneTable* tables, uint8_t* pixel, int count) {
    for (; count > 0; count--, pixel += kChannels) {
        const uint8_t blue = tables[0][pixel[0]], green = tables[1][pixel[1]], red = tables[2][pixel[2]];
        pixel[0] = blue;
        pixel[1] = green;
        pixel[2] = red;
    }
}

} // namespace

void MatchColours(const Layer& canvas, const RECT& overlap, Layer& picture) {
    const RECT area = Intersect(Intersect(overlap, canvas.Place()), picture.Place());
    if (IsEmpty(area))
        return;
    const PixelMarks moved = FindMoved(canvas, picture, area);
    // Each piece of rows counts into histograms of its own, without a lock. That holds only while
    // rows of one piece don't run at the same time.
    std::vector<Histograms> parts(DivideUp(HeightOf(area), kRowsPerPiece));
    ForRows(area.top, area.bottom,
            [&](int y) { CountRow(canvas, picture, area, moved, y, parts[(y - area.top) / kRowsPerPiece]); });
    ToneTable tables[kChannels];
    for (int c = 0; c < kChannels; c++) {
        Histogram target{}, source{};
        for (const Histograms& part : parts)
            for (int v = 0; v < 256; v++) {
                target[v] += part.canvas[c][v];
                source[v] += part.picture[c][v];
            }
        // The last 32 levels are then drawn back towards themselves, fully at 255: if 240 maps to
        // 208, it ends at 240 - 32 * 15 / 32 = 225.
        tables[c] = FitToneTable(target, source);
        // Burnt-out pixels had no say in this: white stays white.
        for (int v = 256 - kNearWhite; v < 256; v++)
            tables[c][v] = static_cast<uint8_t>(v + (tables[c][v] - v) * (255 - v) / kNearWhite);
    }
    const RECT& place = picture.Place();
    ForRows(0, HeightOf(place), [&](int y) {
        ForEachRun(picture.mask.Row(y), 0, WidthOf(place), [&](int from, int to) {
            ApplyTables(tables, picture.image.Row(y) + kChannels * from, to - from);
        });
    });
}
