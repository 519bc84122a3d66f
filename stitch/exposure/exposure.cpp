// One fit for the whole stitch: neighbours are to look alike, and each change costs something, so that errors
// don't add up over a long row, and light that really changed goes on changing.
#include "stitch/exposure/exposure.h"

#include "stitch/align/transforms.h"
#include "stitch/exposure/light.h"
#include "stitch/session/rows.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <deque>
#include <tuple>

namespace {

constexpr int kChannels = 3;

using Gains = std::array<double, kChannels>; // blue, green, red

// The light that one picture shows where the other is burnt out.
struct BesideWhite {
    struct Sum {
        double light = 0, count = 0; // of its logarithms, and how many

        void Add(uint8_t level) {
            light += LogarithmOfLight(level);
            count++;
        }
    };
    Sum inAll, inAny; // where all channels are burnt out, and where any is

    void Add(const uint8_t* white, const uint8_t* other) {
        const bool isWhite = *std::min_element(white, white + kChannels) >= kBurntOut;
        for (int c = 0; c < kChannels; c++)
            if (white[c] >= kBurntOut) {
                inAny.Add(other[c]);
                if (isWhite)
                    inAll.Add(other[c]);
            }
    }
};

// What must be added to a picture's gains, less its neighbour's, for both to look alike; and how much that
// counts.
struct Step {
    Gains gains{};
    double weight = 0;
    BesideWhite whiteHere, whiteThere; // the neighbour beside the picture's white, and the reverse
};

// A pixel of a picture and the neighbour's over it.
struct PixelPair {
    const uint8_t *here, *there;
};

// People who walked on, and edges that lie a little wrong, soon hardly count.
void FitStep(const std::vector<PixelPair>& pixels, Step& step) {
    constexpr int kRounds = 12;
    constexpr double kFarOff = 0.08;
    constexpr double kDoubt = 0.0005; // keeps noise in what is nearly black from passing for light
    for (int round = 0; round < kRounds; round++) {
        // Both meet half way, so that it doesn't matter which of them is the neighbour.
        double here[kChannels][256], there[kChannels][256];
        for (int c = 0; c < kChannels; c++)
            for (int v = 0; v < 256; v++) {
                here[c][v] = Lit(v / 255.0, step.gains[c] / 2);
                there[c][v] = Lit(v / 255.0, -step.gains[c] / 2);
            }
        Gains sums{}, slopes{};
        step.weight = 0;
        for (const PixelPair& pixel : pixels) {
            double off[kChannels], slope[kChannels], most = 0;
            for (int c = 0; c < kChannels; c++) {
                const double a = here[c][pixel.here[c]], b = there[c][pixel.there[c]];
                off[c] = b - a;
                slope[c] = (a * (1 - a) + b * (1 - b)) / 2;
                most = std::max(most, std::abs(off[c]));
            }
            const double weight = 1 / (1 + std::pow(most / kFarOff, 4));
            for (int c = 0; c < kChannels; c++) {
                sums[c] += weight * slope[c] * off[c];
                slopes[c] += weight * slope[c] * slope[c];
            }
            step.weight += weight;
        }
        for (int c = 0; c < kChannels; c++)
            if (const double doubt = kDoubt * step.weight; doubt > 0)
                step.gains[c] += (sums[c] - doubt * step.gains[c]) / (slopes[c] + doubt);
    }
}

Step Compare(const StitchSession& session, const GridPair& pair, const CImage& here, const CImage& there) {
    Step step;
    std::vector<PixelPair> pixels;
    int shared = 0;
    for (int y = 0; y < there.Height(); y++)
        for (int x = 0; x < there.Width(); x++) {
            const POINT place = PlaceInPicture(session, pair, session.coarsestLevel, {x, y});
            if (!Contains({0, 0, here.Width(), here.Height()}, place))
                continue;
            const uint8_t *a = here.Row(place.y) + kChannels * place.x, *b = there.Row(y) + kChannels * x;
            shared++;
            step.whiteHere.Add(a, b);
            step.whiteThere.Add(b, a);
            if (std::max(*std::max_element(a, a + kChannels), *std::max_element(b, b + kChannels)) <
                kBurntOut)
                pixels.push_back({a, b});
        }
    FitStep(pixels, step);
    step.weight /= std::max(shared, 1); // burnt-out pixels tell nothing
    return step;
}

// Least squares: the matrix becomes the unit matrix, and what stands behind it the solution.
void Solve(std::vector<std::vector<double>>& rows) {
    for (size_t i = 0; i < rows.size(); i++) {
        for (size_t k = rows[i].size(); k-- > i;)
            rows[i][k] /= rows[i][i];
        for (size_t other = 0; other < rows.size(); other++)
            if (const double factor = rows[other][i]; other != i && factor != 0)
                for (size_t k = i; k < rows[i].size(); k++)
                    rows[other][k] -= factor * rows[i][k];
    }
}

} // namespace

void EqualizeExposure(StitchSession& session, bool quiet) {
    constexpr double kGlints = 0.03; // so few of a picture's pixels stay white
    constexpr double kFarDarker = 0.85;
    constexpr double kPrice = 0.1, kPriceBesideReference = 0.001, kPriceOfReference = 1e9;
    ImageGrid& grid = session.grid;
    std::deque<LevelPicture> pictures;
    for (int i = 0; i < grid.count; i++)
        pictures.emplace_back(session, grid.entries[i], session.coarsestLevel);
    std::vector<GridPair> pairs = grid.Pairs();
    // Rows of tiles also hang together by other columns, and a ring in any case.
    if (std::ranges::any_of(pairs, [&](const GridPair& pair) {
            return IsEmpty(pair.Link().overlapHere) && grid.mode != kLayoutRing &&
                   (grid.mode != kLayoutTiles || pair.toRight);
        }))
        throw CodedError(kStitchFailed);
    std::erase_if(pairs, [](const GridPair& pair) { return !pair.Link().Joins(); });

    const auto indexOf = [&](const ImageEntry* entry) { return size_t(entry - grid.entries.data()); };
    const int count = int(pairs.size());
    std::vector<Step> steps(count);
    const auto compare = [&](int i) {
        steps[i] = Compare(session, pairs[i], *pictures[indexOf(pairs[i].picture)],
                           *pictures[indexOf(pairs[i].neighbour)]);
    };
    quiet ? ParallelFor(count, compare) : ParallelFor(count, {80, 100}, compare);

    // An equation for each picture: the matrix, and behind it a column for each channel.
    std::vector<std::vector<double>> rows(grid.count, std::vector<double>(grid.count + kChannels));
    const bool isMarked = std::ranges::any_of(grid.entries, &ImageEntry::isReference);
    for (int i = 0; i < grid.count; i++)
        rows[i][i] = grid.entries[i].isReference ? kPriceOfReference
                     : isMarked                  ? kPriceBesideReference
                                                 : kPrice;
    for (int i = 0; i < count; i++) {
        const size_t here = indexOf(pairs[i].picture), there = indexOf(pairs[i].neighbour);
        for (const auto& [a, b, weight] :
             {std::tuple(here, there, steps[i].weight), std::tuple(there, here, -steps[i].weight)}) {
            rows[a][a] += steps[i].weight;
            rows[a][b] -= steps[i].weight;
            for (int c = 0; c < kChannels; c++)
                rows[a][grid.count + c] += weight * steps[i].gains[c];
        }
    }
    Solve(rows);
    const auto gainOf = [&](size_t picture, int c) { return rows[picture][grid.count + c]; };

    // What is burnt out in one picture only is darkened with what lies around it. The whitest neighbour
    // counts. In a blue sky near the sun only blue is burnt out, and nothing is white yet: that counts only
    // where the neighbour is far darker, as it was exposed otherwise.
    std::vector<double> whites(grid.count);
    for (int i = 0; i < count; i++) {
        const size_t here = indexOf(pairs[i].picture), there = indexOf(pairs[i].neighbour);
        for (const auto& [own, other, beside] :
             {std::tuple(here, there, steps[i].whiteHere), std::tuple(there, here, steps[i].whiteThere)})
            for (const auto& [sum, most] :
                 {std::pair(beside.inAll, 1.0), std::pair(beside.inAny, kFarDarker)})
                if (sum.count > kGlints * kChannels * pictures[own]->Width() * pictures[own]->Height())
                    if (const double level = Lit(0.5, sum.light / sum.count + gainOf(other, 1));
                        level <= most)
                        whites[own] = std::max(whites[own], level);
    }
    for (int i = 0; i < grid.count; i++) {
        double white = whites[i] > 0 ? whites[i] : 1;
        for (int c = 0; c < kChannels; c++)
            white = std::max(white, Lit(0.5, gainOf(i, c)) / 0.5); // no darker than middle tones get
        for (int c = 0; c < kChannels; c++)
            for (int v = 0; v < 256; v++) {
                const double level = v / 255.0, lit = Lit(level, gainOf(i, c));
                grid.entries[i].exposure[c][v] =
                    uint8_t(std::lround(255 * (level > 0.5 ? std::min(lit, white * level) : lit)));
            }
    }
}
