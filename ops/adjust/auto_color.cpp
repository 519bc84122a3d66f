// Removes a colour cast: of the colours that are frequent, the one nearest to grey is made grey.
#include "ops/adjust/adjust.h"
#include "ops/frame/color_models.h"
#include "ops/frame/operation.h"
#include "ops/frame/tables.h"

using namespace ops;

namespace {

constexpr int32_t kSide = 256, kNeutral = 127;
constexpr int32_t kBlackLuma = 16, kWhiteLuma = 240;           // these and beyond say nothing of a cast
// Both products are cut to whole pixels: of 1,000,000 pixels, a peak needs more than 1000 and its
// centroid more than 10.
constexpr double kPeakShare = 0.001, kCentroidShare = 0.00001; // of the pixels
// Up to about ten million pixels this is the stricter of the two limits on the centroid, as
// 0.00001 of them is then no more than 100.
constexpr int64_t kFewestInCentroid = 100;
// These are the ratios 0.299 / 0.587 and 0.114 / 0.587 of the luma weights, so a green shift
// against red and blue cancels their effect on the luma.
constexpr double kGreenPerRed = 0.5094, kGreenPerBlue = 0.1942; // keep the luma

struct Chroma {
    int32_t red, blue; // differences from the luma

    // Unique as long as both differences lie in 0 to 255; neutral is 127 * 256 + 127 = 32639.
    int32_t Index() const { return red * kSide + blue; }
};

using ChromaCounts = std::vector<int64_t>;

ChromaCounts CountChroma(ZelLayer* layer, const Progress& progress) {
    // Each core adds to a table of its own, so the blocks need no lock; the tables are summed
    // afterwards.
    PerCore<ChromaCounts> counts([] { return ChromaCounts(kSide * kSide); });
    ScanBlocks(layer, {.progress = progress, .cancelEvery = 1}, [&](const Pixels& block) {
        counts.Use([&](ChromaCounts& own) {
            block.ForEachPixel([&](const uint8_t* pixel) {
                const auto [luma, red, blue] = SplitLumaChroma(RgbAt(pixel));
                // The comparison adds 1 or 0: lumas 17 to 239 count, 16 and 240 do not.
                own[Chroma{red, blue}.Index()] += luma > kBlackLuma && luma < kWhiteLuma;
            });
        });
    });
    ChromaCounts sums(kSide * kSide);
    for (const ChromaCounts& own : counts.All())
        std::ranges::transform(sums, own, sums.begin(), std::plus());
    return sums;
}

// visit(cell) for the 3 x 3 cells around one; the edge is repeated.
template <class Visit>
void ForNeighbours(Chroma centre, Visit visit) {
    for (int32_t red = centre.red - 1; red <= centre.red + 1; ++red)
        for (int32_t blue = centre.blue - 1; blue <= centre.blue + 1; ++blue) {
            // The weights are 4 for the centre, 2 beside it and 1 at the corners, 16 in all. They
            // come from the unclamped position, so a repeated edge cell is visited again with the
            // weight of the place it stands in for.
            const int32_t weight = (red == centre.red ? 2 : 1) * (blue == centre.blue ? 2 : 1);
            visit(Chroma{std::clamp(red, 0, kSide - 1), std::clamp(blue, 0, kSide - 1)}, weight);
        }
}

ChromaCounts Smoothed(const ChromaCounts& counts) {
    ChromaCounts smooth(counts.size());
    for (int32_t i = 0; i < kSide * kSide; ++i) {
        ForNeighbours({i / kSide, i % kSide},
                      [&](Chroma cell, int32_t weight) { smooth[i] += weight * counts[cell.Index()]; });
        // Divides by the sum of the weights and drops the remainder: a lone cell of 3 gives 12 /
        // 16 = 0 and vanishes, one of 4 leaves 1.
        smooth[i] /= 16;
    }
    return smooth;
}

bool IsPeak(const ChromaCounts& counts, Chroma centre) {
    int32_t asHigh = 0;
    ForNeighbours(centre,
                  [&](Chroma cell, int32_t) { asHigh += counts[cell.Index()] >= counts[centre.Index()]; });
    // The centre counts itself, so 1 means that it is strictly above its eight neighbours; two
    // equal cells side by side are no peak. On the edge the centre would be visited repeatedly and
    // fail, hence the caller's loops from 1 to 254.
    return asHigh == 1;
}

Chroma PeakNearestToGrey(const ChromaCounts& counts, int64_t fewest) {
    Chroma peak{kNeutral, kNeutral};
    int32_t nearest = 2 * kNeutral * kNeutral;
    for (int32_t red = 1; red < kSide - 1; ++red)
        for (int32_t blue = 1; blue < kSide - 1; ++blue) {
            const Chroma cell{red, blue};
            const int32_t distance =
                (red - kNeutral) * (red - kNeutral) + (blue - kNeutral) * (blue - kNeutral);
            // The cheap tests come first. Of peaks equally far from grey the first one met stays,
            // and if none qualifies the result is neutral.
            if (distance < nearest && counts[cell.Index()] > fewest && IsPeak(counts, cell)) {
                nearest = distance;
                peak = cell;
            }
        }
    return peak;
}

// Neutral when too few pixels speak for it.
Chroma CastOf(const ChromaCounts& counts, int64_t pixels) {
    int64_t sum = 0, red = 0, blue = 0;
    ForNeighbours(PeakNearestToGrey(counts, static_cast<int64_t>(kPeakShare * pixels)),
                  [&](Chroma cell, int32_t) {
                      const int64_t count = counts[cell.Index()];
                      sum += count;
                      red += count * cell.red;
                      blue += count * cell.blue;
                  });
    // Also keeps the division below from a sum of zero.
    if (sum <= static_cast<int64_t>(kCentroidShare * pixels) || sum <= kFewestInCentroid)
        return {kNeutral, kNeutral};
    return {static_cast<int32_t>(red / sum), static_cast<int32_t>(blue / sum)};
}

ByteTable Shifted(double shift) {
    return TableOf([&](int32_t value) { return value + shift; });
}

} // namespace

ZelLayer* zopAutoColor(ZelLayer* layer, FilterProgress* progress, int32_t* error) {
    return Operation(error, [&] {
        CheckLayer(layer, kColor24);

        const Progress whole(progress);
        const Chroma cast = CastOf(Smoothed(CountChroma(layer, whole.Share(0, 2, 3))), AreaOf(layer));
        // A cast of red 132 and blue 122 gives shifts of -10 and 10, and green then moves by 5.094
        // - 1.942 = 3.152.
        const int32_t red = 2 * (kNeutral - cast.red), blue = 2 * (kNeutral - cast.blue);
        const ChannelTables tables{Shifted(blue), Shifted(-(kGreenPerRed * red + kGreenPerBlue * blue)),
                                   Shifted(red)};
        return MapThrough(layer, tables, {whole.Share(2, 3, 3)});
    });
}
